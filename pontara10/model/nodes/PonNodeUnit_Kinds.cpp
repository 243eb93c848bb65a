#include "CodePageText.h"
#include "MainStreet.h"
#include "NumberTexts.h"
#include "PathsMeet.h"
#include "PonApproachIds.h"
#include "PonNodeUnit.h"
#include "PonTIAVolumes.h"
#include <algorithm>
#include <array>
#include <vector>

// ---- intersections ----

TCIntersection::~TCIntersection() = default;

std::string TCIntersection::GetIntName(bool display) const {
    std::array<std::string, 10> names;
    std::array<bool, 10> combined{};
    for (int slot = 1; slot <= 9; ++slot)
        if (const TCApproach* approach = GetApproach(slot);
            approach && !approach->GetApproachFlag(AF_HIDE_NAME_IN_REPORT))
            names[slot] = approach->mApproachName;

    // A street that goes on is named once; one that changes its name is named by both: "Oak/Elm".
    for (int slot = 1; slot <= 9; ++slot)
        for (int later = slot + 1; later <= 9 && !names[slot].empty(); ++later)
            if (SameText(names[slot], names[later])) {
                names[later].clear();
                combined[slot] = true;
            }
    for (int slot = 1; slot <= 9; ++slot) {
        const int through = FindClassicThruApproachId(slot);
        if (names[slot].empty() || combined[slot] || names[through].empty() || combined[through])
            continue;
        names[slot] += "/" + names[through];
        names[through].clear();
        combined[slot] = combined[through] = true;
    }

    const char* const separator = display ? " && " : " & ";
    std::string text;
    for (const std::string& name : names)
        if (!name.empty()) text += (text.empty() ? "" : separator) + name;
    return text;
}

std::string TCIntersection::GetIntNameEx(bool withNumber) const {
    const std::string id = IntToAnsiStr(mNodeId), name = GetIntName(false);
    if (withNumber) return id + ": " + (name.empty() ? "Int" : name);
    return name.empty() ? "Int #" + id : name;
}

void TCIntersection::Get3Names(std::string& name1, std::string& name2, std::string& name3) const {
    std::vector<std::string> names; // in the order of the reports' columns
    int first = 0;
    for (int column = 1; column <= 9; ++column) {
        const int slot = ApproachIdAtColumn(column);
        if (GetAdjacentNodeId(slot) <= 0 || GetApproachName(slot).empty()) continue;
        if (first == 0) first = slot;
        names.push_back(GetApproachName(slot));
    }
    const auto firstOther = [&](const std::string& a, const std::string& b) {
        const auto found = std::ranges::find_if(
            names, [&](const std::string& name) { return name != a && name != b; });
        return found == names.end() ? std::string() : *found;
    };
    name1 = names.empty() ? "" : names.front();
    const TCLaneGroup* turn = GetLG(first, LN_LEFT_TURN);
    if (!turn) turn = GetLG(first, LN_RIGHT_TURN);
    name2 = turn ? GetApproachName(turn->mDestinationApproachId) : "";
    if (name2 == name1) name2 = firstOther(name1, name1);
    name3 = firstOther(name1, name2);
}

void TCIntersection::RecalcStage1(int stage) {
    TCNode::RecalcStage1(stage);
    const auto calculate = mNodeNet->Classes().CalcIntersectionAdjustedFlows;
    if (!Plan() && calculate) calculate(*this);
}

// ---- stops, yields and roundabouts ----

void TCUnsig::CreateFromFile(RecordReader& reader, int size) {
    TCIntersection::CreateFromFile(reader, size);
    if (!IsUnsignalizedControlType(mUnsigNodeType)) mUnsigNodeType = UNSIGNALLED_CONTROLLER_TYPE;
}

void TCUnsig::clear() {
    TCIntersection::clear();
    if (mUnsigNodeType != CIRCLE_CONTROLLER_TYPE) mUnsigNodeType = UNSIGNALLED_CONTROLLER_TYPE;
}

void TCUnsig::Convert(TCNetwork& owner, TCNode& source) {
    TCIntersection::Convert(owner, source);
    if (!IsUnsignalizedControlType(mUnsigNodeType)) mUnsigNodeType = UNSIGNALLED_CONTROLLER_TYPE;
    if (mUnsigNodeType != CIRCLE_CONTROLLER_TYPE || source.IsUnsig()) return;
    for (const auto& approach : mApproachs)
        if (approach) approach->mApproachUnsigType = UNSIGNAL_YIELD;
}

void TCUnsig::SetNodeData(int value, SIM_DataTypeEnum item) {
    if (item != itControlType) return TCIntersection::SetNodeData(value, item);
    const auto type = static_cast<SIM_ControlTypeEnum>(value);
    if (type == mUnsigNodeType) return;
    NetTrans trans(*mNodeNet);
    SaveForUndo();
    mUnsigNodeType = type;
    for (const auto& approach : mApproachs) {
        if (!approach) continue;
        SIM_UnsigAproachType& sign = approach->mApproachUnsigType;
        int8_t& before = approach->mSignBeforeRoundaboutDiff;
        if (type == CIRCLE_CONTROLLER_TYPE) {
            before = static_cast<int8_t>(sign - UNSIGNAL_STOP);
            sign = UNSIGNAL_YIELD;
        } else {
            sign = static_cast<SIM_UnsigAproachType>(UNSIGNAL_STOP + before);
        }
    }
    AddToNodeCurrentChanges(dirLane);
    trans.end();
}

void TCUnsig::RecalcStage1(int stage) {
    TCIntersection::RecalcStage1(stage);
    for (const auto& approach : mApproachs) {
        if (!approach) continue;
        for (const auto& group : approach->lngrps)
            if (group)
                group->mPHFAdjustedVol =
                    static_cast<int16_t>(std::clamp(GetTIAAdjustedFlow(*group), -32768, 32767));
    }
}

bool TCUnsig::KnowsDelays() const {
    if (UNS_IntType <= uAllWay || UNS_IntType == uCircle) return true;
    // Streets that only merge or part need no signs.
    std::vector<const TCLaneGroup*> driven;
    for (const auto& approach : mApproachs)
        for (int movement = LN_U_TURN; approach && movement <= LN_RIGHT_TURN_2; ++movement)
            if (const TCLaneGroup* group = approach->GetLaneGroup(movement);
                group && CarriesTraffic(*group)) {
                if (approach->mApproachUnsigType != UNSIGNAL_FREE) return false;
                driven.push_back(group);
            }
    return std::ranges::none_of(driven, [&driven](const TCLaneGroup* one) {
        return std::ranges::any_of(driven, [one](const TCLaneGroup* other) {
            return PathsMeet(*one, *other) &&
                   one->mDestinationApproachId != other->mDestinationApproachId;
        });
    });
}

bool TCUnsig::AllowQuick(const TCNode& other) const {
    return other.IsUnsig() && TCIntersection::AllowQuick(other);
}

// ---- signals ----

TCSignal::~TCSignal() {
    if (mSignalTimePlan) mSignalTimePlan->RemoveRef(mNodeId);
}

void TCSignal::CreateB(TBaseClass* owner, int id, TCNetwork& net) {
    TCIntersection::CreateB(owner, id, net);
    MakeOwnPlan();
}

void TCSignal::MakeOwnPlan() {
    std::shared_ptr<TCTimePlan> plan(
        static_cast<TCTimePlan*>(mNodeNet->Make(OT_TIME_PLAN).release()));
    plan->CreateB(mNodeNet, mNodeId, *mNodeNet);
    mSignalTimePlan = std::move(plan);
}

void TCSignal::writeChildren(DBufferedFile& file) {
    TCIntersection::writeChildren(file);
    // After the last of its signals, so that a reader knows them all.
    if (mSignalTimePlan && mSignalTimePlan->NodeIds().back() == mNodeId)
        mSignalTimePlan->WriteToFile(file);
}

void TCSignal::Convert(TCNetwork& owner, TCNode& source) {
    TCIntersection::Convert(owner, source);
    if (!source.IsSignal()) { // its movements may have phases of a signal that it was before
        FindMainStreet(*mSignalTimePlan);
        return;
    }
    auto& former = static_cast<TCSignal&>(source);
    if (mSignalTimePlan) mSignalTimePlan->RemoveRef(mNodeId);
    mSignalTimePlan = std::move(former.mSignalTimePlan);
}

bool TCSignal::AllowQuick(const TCNode& other) const {
    if (!other.IsSignal() || !TCIntersection::AllowQuick(other)) return false;
    const TCTimePlan* twin = other.Plan();
    return mSignalTimePlan && twin ? mSignalTimePlan->AllowQuick(*twin)
                                   : mSignalTimePlan.get() == twin;
}

void TCSignal::RemoveInactivePhases() {
    for (const auto& approach : mApproachs) {
        if (!approach) continue;
        for (const auto& group : approach->lngrps)
            if (group) group->RemoveInactivePhases(*mSignalTimePlan);
    }
}

// ---- bends ----

std::string TCBend::GetIntName(bool /*display*/) const {
    return "Bend";
}

std::string TCBend::GetIntNameEx(bool withNumber) const {
    const std::string id = IntToAnsiStr(mNodeId);
    return withNumber ? id + ": Bend" : "Bend #" + id;
}

int TCBend::FindClassicThruApproachId(int entry) const {
    if (!IsApproachId(entry)) return 0;
    for (int slot = 1; slot <= 9; ++slot)
        if (slot != entry && mApproachs[slot]) return slot;
    return 0;
}

void TCBend::MarkApproachsAsNew() {
    for (int slot = 1; slot <= 9; ++slot)
        if (TCApproach* approach = GetApproach(slot))
            approach->mNewApproachLanesNumber = GetLinkMainLanesNumber(slot, false);
}
