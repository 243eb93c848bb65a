// Combined data files: timing plans and their phases. A plan that several signals share stands at
// the first of them.
#include "CodePageText.h"
#include "ForceOffs.h"
#include "MainStreet.h"
#include "NumberTexts.h"
#include "PonCombinedFileUnit.h"
#include "PonNetworkSUnit.h"
#include "PonNodeSUnit.h"
#include "PonTimePlansUnit.h"
#include "Wrapping.h"

namespace {

TSTimePlan* PlanOf(const TSNetwork& network, int node) {
    const TSSignal* signal = AsSignal(network.NetNode(node));
    return signal ? signal->SPlan() : nullptr;
}
// The plan that is written or read with this node, null for one that belongs to another node.
TSTimePlan* FirstPlanOf(const TSNetwork& network, int node) {
    TSTimePlan* plan = PlanOf(network, node);
    return plan && plan->mTimePlanNodesIds[1] == node ? plan : nullptr;
}

// ---- settings of a plan ----

int Fixed(const std::string& text, int decimals, int least, int most) {
    return StrToFixed(text, decimals, least, false, most);
}

// 206 are phases 2 and 6, 2060408 four of them.
std::string ReferencePhases(const TSTimePlan& plan) {
    std::string text;
    for (const int phase : plan.mRingsRefPhaseIds)
        if (phase > 0 && plan.GetPhaseObject(phase))
            text += IntToStrZeroPad(phase, text.empty() ? 1 : 2);
    return text.empty() ? "0" : text;
}
void StageReferencePhases(const std::string& text, TTempDat& staged) {
    staged.refPhases = {};
    int entry = 0;
    for (int unit = 1'000'000; unit > 0; unit /= 100)
        if (const int phase = StrToIntLoose(text) / unit % 100; phase >= 1 && phase <= kMaxPhaseId)
            staged.refPhases[++entry] = phase;
}

struct PlanSetting {
    const char* name;
    std::string (*text)(const TSTimePlan&);
    void (*read)(TSTimePlan&, const std::string&, TTempDat&); // null: follows from the phases
};
constexpr PlanSetting kPlanSettings[] = {
    {"Control Type", [](const TSTimePlan& p) { return std::to_string(p.mTimePlanControlType); },
     [](TSTimePlan& p, const std::string& t, TTempDat& staged) {
         const int type = Fixed(t, 0, 0, NTCIP_CONTROLLER_TYPE);
         p.mTimePlanControlType = type == NTCIP_CONTROLLER_TYPE
                                      ? NTCIP_CONTROLLER_TYPE
                                      : static_cast<SIM_ControlTypeEnum>(
                                            std::min<int>(type, ACT_COORDINATED_CONTROLLER_TYPE));
         staged.controlType = p.mTimePlanControlType;
     }},
    {"Cycle Length", [](const TSTimePlan& p) { return FixedToStr(p.mTimePlanCycle, 1); }, nullptr},
    {"Lock Timings", [](const TSTimePlan& p) { return std::to_string(p.mTimePlanIsLocked != 0); },
     [](TSTimePlan& p, const std::string& t, TTempDat& staged) {
         staged.bLock = Fixed(t, 0, 0, 1) != 0;
         if (!staged.bLock) p.mTimePlanIsLocked = false;
     }},
    {"Referenced To", [](const TSTimePlan& p) { return std::to_string(p.RefPos); },
     [](TSTimePlan& p, const std::string& t, TTempDat&) {
         p.RefPos = static_cast<eRefPos>(Fixed(t, 0, refGreen, ref170));
     }},
    {"Reference Phase", ReferencePhases,
     [](TSTimePlan&, const std::string& t, TTempDat& staged) { StageReferencePhases(t, staged); }},
    {"Offset", [](const TSTimePlan& p) { return FixedToStr(p.GetTimePlanOffset(), 1); },
     [](TSTimePlan& p, const std::string& t, TTempDat&) {
         p.mDesiredOffset = Fixed(t, 1, 0, 9999);
     }},
    {"Master", [](const TSTimePlan& p) { return std::to_string(p.mFirstNodeIsMaster != 0); },
     [](TSTimePlan& p, const std::string& t, TTempDat&) {
         p.mFirstNodeIsMaster = Fixed(t, 0, 0, 1) != 0;
     }},
    {"Yield", [](const TSTimePlan& p) { return std::to_string(p.YieldPoint); },
     [](TSTimePlan& p, const std::string& t, TTempDat&) {
         p.YieldPoint = static_cast<eYieldPoint>(Fixed(t, 0, ypSingle, ypLate));
     }},
};

} // namespace

bool TTimePlanFile::VInScope(int node) const {
    return PlanOf(network, node) != nullptr;
}

void TTimePlanFile::VAddFields(int /*node*/) {
    if (!groupBy.Has(grpByRec)) Use(faRecordName);
    if (!groupBy.Has(grpByInt)) Use(faIntID);
}

void TTimePlanFile::AddGroup(int node, int only, int record) {
    if (node == 0) return TCombinedSection::AddGroup(node, only, record);
    const TSTimePlan* plan = FirstPlanOf(network, node);
    if (!plan) return;
    const auto write = [&](const std::string& name, const std::string& value) {
        WriteString(name + "," + std::to_string(node) + "," + value);
    };
    for (const PlanSetting& setting : kPlanSettings) write(setting.name, setting.text(*plan));
    for (int k = 0; k < 8; ++k) {
        const int member = plan->mTimePlanNodesIds[k + 1];
        write("Node " + std::to_string(k), std::to_string(member));
        if (member == 0) break;
    }
}

void TTimePlanFile::VProcessReadRecord(int node, const std::string& /*text*/) {
    TSTimePlan* plan = PlanOf(network, node);
    if (!plan) return;
    const std::string name = LowerCase(GetFieldFA(faRecordName));
    const std::string& value = GetFieldFA(faData0);
    const bool member = name.starts_with("node ");
    const auto* setting =
        std::find_if(std::begin(kPlanSettings), std::end(kPlanSettings),
                     [&](const PlanSetting& known) { return SameText(known.name, name); });
    if (!member && (setting == std::end(kPlanSettings) || !setting->read)) return;

    // The plan of another node stays as it is.
    if (plan->mTimePlanNodesIds[1] != node)
        plan = static_cast<TSTimePlan*>(plan->MakeUnique(node).get());
    plan->saveForUndo();
    plan->AddToTimePlanChanges(dirTiming);
    if (!member)
        setting->read(*plan, value, staging.Of(node));
    else if (const int other = StrToIntLoose(value); other != 0 && other != node)
        plan->Adopt(other);
}

void TTimePlanFile::FinishPlans(TSNetwork& network, const TTempDatTable& staging) {
    for (int id = 1; id <= network.mMaxNodeId; ++id) {
        const TTempDat* staged = staging.Find(id);
        TSTimePlan* plan = staged ? FirstPlanOf(network, id) : nullptr;
        if (!plan || (staged->refPhases[1] == 0 && !staged->bLock && !staged->controlType))
            continue;
        plan->saveForUndo();
        if (staged->controlType) plan->mTimePlanControlType = *staged->controlType;
        if (staged->controlType == PRETIMED_CONTROLLER_TYPE) plan->SetPhaseControls(true);
        if (staged->refPhases[1] != 0) plan->SetRefPhases(staged->refPhases.items);
        if (staged->bLock) plan->mTimePlanIsLocked = true;
        plan->AddToTimePlanChanges(dirTiming);
    }
}

void TTimePlanFile::FindMainStreets(TSNetwork& network) {
    for (int id = 1; id <= network.mMaxNodeId; ++id)
        if (TSTimePlan* plan = FirstPlanOf(network, id)) FindMainStreet(*plan);
}

// ---- phases ----

namespace {

using Text = std::optional<std::string>;

int Local(const TSPhase& phase, int time) { // from the plan's offset
    return ModCycle(time - phase.SPlan()->GetTimePlanOffset(), phase.SPlan()->mTimePlanCycle);
}

constexpr int kPedestriansCall = 4;
int RecallCode(const TSPhase& phase) {
    const TSTimePlan& plan = *phase.SPlan();
    const int recall = plan.GetRecall(phase.mPhaseId);
    if (recall == COORD_RECALL || recall == COORD_MIN_RECALL)
        return phase.mPhaseRecall == MIN_RECALL ? MIN_RECALL : MAX_RECALL;
    return phase.mPhaseRecall == PED_RECALL && plan.TimePlanControlTypeIsActuated()
               ? kPedestriansCall
               : phase.mPhaseRecall;
}

enum class Read { Rings, Value, Pedestrians, Calls, Flag, Start, Not };

struct PhaseRecord {
    const char* name;
    int (*value)(const TSPhase&);
    Read read;
    ePhItem item = itMinGreen;
    int decimals = 1, least = 0, most = 0;
};
constexpr PhaseRecord kRecords[] = {
    {"BRP", nullptr, Read::Rings},
    {"MinGreen", [](const TSPhase& p) -> int { return p.mPhaseMinGreen; }, Read::Value, itMinGreen,
     1, 0, 500},
    {"MaxGreen", [](const TSPhase& p) { return p.GetGreen(); }, Read::Value, itmaxGreen, 1, 0,
     2000},
    {"VehExt", [](const TSPhase& p) -> int { return p.mVehicleExtension10; }, Read::Value,
     itMaxExt10, 1, 2, 500},
    {"TimeBeforeReduce", [](const TSPhase& p) -> int { return p.mTimeBeforeReduce; }, Read::Value,
     itTimeBeforeReduce, 1, 0, 1000},
    {"TimeToReduce", [](const TSPhase& p) -> int { return p.mTimeToReduce; }, Read::Value,
     itTimeToReduce, 1, 0, 1000},
    {"MinGap", [](const TSPhase& p) -> int { return p.mMinimumGap10; }, Read::Value, itMinExt10, 1,
     2, 500},
    {"Yellow", [](const TSPhase& p) -> int { return p.mPhaseYellowTime; }, Read::Value,
     ityellowTime, 1, 0, 500},
    {"AllRed", [](const TSPhase& p) -> int { return p.mPhaseAllRedtime; }, Read::Value,
     itAllRedTime, 1, 0, 500},
    {"Recall", RecallCode, Read::Value, itRecall, 0, 0, 5},
    {"Walk", [](const TSPhase& p) -> int { return p.mWalkTime; }, Read::Pedestrians, itWalkTime, 1,
     0, 500},
    {"DontWalk", [](const TSPhase& p) -> int { return p.mFlashDontWalkTime; }, Read::Pedestrians,
     itDontWalkTime, 1, 0, 500},
    {"PedCalls", [](const TSPhase& p) -> int { return p.nNumPeds; }, Read::Calls, itNumPeds, 0, 0,
     2000},
    {"MinSplit", [](const TSPhase& p) -> int { return p.minSplit; }, Read::Value, itMinSplit, 1, 0,
     2000},
    {"DualEntry", [](const TSPhase& p) -> int { return p.mPhaseDualEntry != 0; }, Read::Flag,
     itDualEntry, 0, 0, 2000},
    {"InhibitMax", [](const TSPhase& p) -> int { return p.mPhaseInhibitMax != 0; }, Read::Flag,
     itInhibitMax, 0, 0, 2000},
    {"Start", [](const TSPhase& p) -> int { return p.mPhaseOffset; }, Read::Start, itMinGreen, 1, 0,
     2000},
    {"End", [](const TSPhase& p) { return p.GetExtendedSplitFinishTime(); }, Read::Not},
    {"Yield", ForceOff, Read::Not},
    {"Yield170", ForceOff170, Read::Not},
    {"LocalStart", [](const TSPhase& p) { return Local(p, p.mPhaseOffset); }, Read::Not},
    {"LocalYield", [](const TSPhase& p) { return Local(p, ForceOff(p)); }, Read::Not},
    {"LocalYield170", [](const TSPhase& p) { return Local(p, ForceOff170(p)); }, Read::Not},
    {"ActGreen", [](const TSPhase& p) { return p.GetActGreen(kAveraged); }, Read::Not},
};

std::vector<std::string> Names() {
    std::vector<std::string> names;
    for (const PhaseRecord& record : kRecords) names.emplace_back(record.name);
    return names;
}

bool IsOfPedestrians(const PhaseRecord& record) {
    return record.read == Read::Pedestrians || record.read == Read::Calls;
}

} // namespace

TPhasingFile::TPhasingFile(TSNetwork& edited) : TCombinedSection(edited, ttPhasing, Names()) {}

bool TPhasingFile::VInScope(int node) const {
    return PlanOf(network, node) != nullptr;
}

void TPhasingFile::VAddFields(int node) {
    if (node == 0) {
        for (int id = 1; id <= network.mMaxNodeId; ++id)
            if (IsSelected(id)) VAddFields(id);
        return;
    }
    Use(faRecordName);
    Use(faIntID);
    const TSTimePlan& plan = *PlanOf(network, node);
    const bool nonStandard = sSequencePlan::FromBits(plan.SequencePlan).Has(spNonStandard);
    for (int phase = 1; phase <= kMaxPhaseId; ++phase)
        if (plan.mTimePlanRings[phase] > 0 &&
            (phase <= 8 || nonStandard || plan.GetPhaseObject(phase)))
            Use(PhasingFieldOfPhase(phase));
}

void TPhasingFile::VAddRecord(int node, int number) {
    const TSTimePlan* plan = FirstPlanOf(network, node);
    if (!plan) return;
    const PhaseRecord& record = kRecords[number - 1];
    SetFieldFA(faRecordName, record.name);
    SetFieldIntFA(faIntID, node);
    for (int id = 1; id <= kMaxPhaseId; ++id) {
        const SIM_FieldEnum field = PhasingFieldOfPhase(id);
        const TSPhase* phase = plan->GetPhaseObject(id);
        if (record.read == Read::Rings) {
            if (const int ring = plan->mTimePlanRings[id]; ring > 0)
                SetFieldIntFA(field, plan->mTimePlanBarriers[id] * 100 + ring * 10 +
                                         plan->mTimePlanPhasePosn[id]);
        } else if (phase && (!IsOfPedestrians(record) || phase->mIsPedestrianPhase)) {
            if (record.decimals == 0)
                SetFieldIntFA(field, record.value(*phase));
            else
                SetFieldInt10FA(field, record.value(*phase));
        }
    }
    WriteLine();
    ++recsDone;
}

void TPhasingFile::VProcessReadRecord(int node, const std::string& /*text*/) {
    const int number = CurrentRecord();
    TSTimePlan* plan = FirstPlanOf(network, node);
    if (number == 0 || !plan || plan->mTimePlanIsLocked) return;
    const PhaseRecord& record = kRecords[number - 1];
    plan->saveForUndo();
    if (record.read == Read::Rings) ReadRings(*plan);
    const auto readValues = [&] {
        for (int id = 1; id <= kMaxPhaseId; ++id) {
            const SIM_FieldEnum field = PhasingFieldOfPhase(id);
            if (HasField(field))
                TakeValue([&] { ReadPhaseValue(*plan, number, id, GetFieldFA(field)); });
        }
    };
    readValues();
    // One of them may have changed the kind of control, and with it the recalls of the main street.
    if (record.item == itRecall) readValues();
    plan->AddToTimePlanChanges(DIR_READ_KTDF_PHASE);
    ++recsDone;
}

void TPhasingFile::ReadPhaseValue(TSTimePlan& plan, int number, int id, const std::string& text) {
    const PhaseRecord& record = kRecords[number - 1];
    const bool given = !text.empty();
    int value = Fixed(text, record.decimals, record.least, record.most);
    if (record.read == Read::Not || record.read == Read::Rings) return;
    const bool makesPhase = record.read == Read::Value || IsOfPedestrians(record);
    if (makesPhase && given && plan.mTimePlanRings[id] > 0 && !plan.GetPhaseObject(id))
        plan.CreateNewPhase(id);
    TSPhase* phase = plan.GetPhaseObject(id);
    if (!phase) return;
    switch (record.read) {
    case Read::Value:
        if (record.item == itRecall && value == kPedestriansCall) value = PED_RECALL;
        if (given) phase->SetPhaseData(value, record.item);
        break;
    case Read::Flag:
        if (given) phase->SetPhaseData(value, record.item);
        break;
    case Read::Pedestrians: // a phase without them keeps its times for the day when it gets some
        if (given) phase->SetPhaseData(value, record.item);
        phase->SetPhaseData(value > 0, itPedPhase);
        break;
    case Read::Calls:
        if (given) phase->SetPhaseData(value, record.item);
        phase->SetPhaseData(given, itPedPhase);
        break;
    case Read::Start:
        if (!given) break;
        phase->mPhaseOffset = static_cast<int16_t>(value);
        if (plan.mPhaseWithStart == 0 || plan.IsRefPhase(id)) plan.mPhaseWithStart = id;
        plan.AddToTimePlanChanges(dirTiming);
        break;
    default: break;
    }
}

// Each cell names barrier, ring and position: 112.
void TPhasingFile::ReadRings(TSTimePlan& plan) {
    const BarRingPosPhases former = plan.mTimePlaneBarRingPosPhases;
    BarRingPosPhases table{};
    for (int id = 1; id <= kMaxPhaseId; ++id) {
        const std::string& cell = GetFieldFA(PhasingFieldOfPhase(id));
        const auto digit = [&](std::size_t at) { return cell.size() >= 3 ? cell[at] - '0' : 0; };
        const int barrier = digit(0), ring = digit(1), position = digit(2);
        const auto fits = [](int place) { return place >= 1 && place <= 4; };
        if (fits(barrier) && fits(ring) && fits(position))
            table[barrier][ring][position] = static_cast<int16_t>(id);
    }
    // A file without columns for the later phases says nothing against the standard places that
    // they have.
    BarRingPosPhases completed = table;
    for (int b = 1; b <= 4; ++b)
        for (int r = 1; r <= 4; ++r)
            for (int k = 1; k <= 4; ++k)
                if (const int id = former[b][r][k];
                    id > 0 && !HasField(PhasingFieldOfPhase(id)) && completed[b][r][k] == 0)
                    completed[b][r][k] = static_cast<int16_t>(id);
    if (!TCTimePlan::ClassifyPhaseSequence(completed).Has(spNonStandard)) table = completed;

    plan.mTimePlaneBarRingPosPhases = table;
    plan.UpdRingBarrs();
    plan.SequencePlan = TCTimePlan::ClassifyPhaseSequence(table).ToBits();
    plan.mSequenceIsStored = true;
    plan.AddToTimePlanChanges({dirPhase, dirStartsCycle});
}
