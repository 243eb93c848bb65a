// Combined data files: the links. Each line is one item of a node, with a column for each leg.
#include "CodePageText.h"
#include "LegMatch.h"
#include "NumberTexts.h"
#include "PonApproachIds.h"
#include "PonApproachsUnit.h"
#include "PonCombinedFileUnit.h"
#include "PonNetworkSUnit.h"

namespace {

// Legs 1 to 9 without the centre.
template <typename Action> void ForLegs(Action action) {
    for (int d = 1; d <= 9; ++d)
        if (d != kPedApproach) action(d);
}

// How an item's text becomes its value.
enum class Form {
    Neighbour, // read before everything else
    Lanes,
    Name,
    Number,
    Distance,
    Computed,         // the user's value has a "*" in front
    ComputedDistance, // the same
    CurveX,
    CurveY,
    CurveZ,
    Flag,
};

struct LinkRecord {
    const char* name;
    Form form;
    eAprItem item = itSpeed;
    int decimals = 0;
    SIM_Overridable& (*field)(ApproachBlock&) = nullptr; // of the computed ones
    int (*value)(const TSApproach&) = nullptr;           // of the others
    int least = std::numeric_limits<int>::min(), most = std::numeric_limits<int>::max();
};
template <int Type> SIM_Overridable& LaneChange(ApproachBlock& block) {
    return block.mLaneChangeDists[Type];
}
constexpr LinkRecord kRecords[] = {
    {"Up ID", Form::Neighbour},
    {"Lanes", Form::Lanes, IT_TRAVEL_LANES},
    {"Name", Form::Name},
    {"Distance", Form::ComputedDistance, itDistance, 0,
     [](ApproachBlock& b) -> SIM_Overridable& { return b.mInputApproachLinkDistance; }},
    {"Speed", Form::Number, itSpeed, 0, nullptr,
     [](const TSApproach& a) { return a.mApproachSpeed; }},
    {"Time", Form::Computed, itTravelTime, 1,
     [](ApproachBlock& b) -> SIM_Overridable& { return b.FTravelTime; }},
    {"Grade", Form::Number, itGrade, 0, nullptr, [](const TSApproach& a) { return a.mGrade; }},
    {"Median", Form::ComputedDistance, itMedian, 0,
     [](ApproachBlock& b) -> SIM_Overridable& { return b.FMedianWidth; }},
    {"Offset", Form::Distance, itCLOffset, 0, nullptr,
     [](const TSApproach& a) { return a.mInputLinkOffset; }, -9999, 9999},
    {"TWLTL", Form::Number, itTWLTL, 0, nullptr, [](const TSApproach& a) { return a.TWLTL; }},
    {"Crosswalk Width", Form::Distance, itCWWidth, 0, nullptr,
     [](const TSApproach& a) { return a.CWWidth; }, 0, 9999},
    {"Mandatory Distance", Form::ComputedDistance, itLaneChange0, 0, LaneChange<0>},
    {"Mandatory Distance2", Form::ComputedDistance, itLaneChange1, 0, LaneChange<1>},
    {"Positioning Distance", Form::ComputedDistance, itLaneChange2, 0, LaneChange<2>},
    {"Positioning Distance2", Form::ComputedDistance, itLaneChange3, 0, LaneChange<3>},
    {"Curve Pt X", Form::CurveX},
    {"Curve Pt Y", Form::CurveY},
    {"Curve Pt Z", Form::CurveZ},
    {"Link Is Hidden", Form::Flag, itLinkIsHidden, 0, nullptr,
     [](const TSApproach& a) -> int { return a.GetApproachFlag(AF_HIDE_LINK); }},
    {"Street Name Is Hidden", Form::Flag, itHideNameInTitle, 0, nullptr,
     [](const TSApproach& a) -> int { return a.GetApproachFlag(AF_HIDE_STREET_NAME); }},
};
constexpr int kNeighbours = 1; // the record that names them

std::vector<std::string> Names() {
    std::vector<std::string> names;
    for (const LinkRecord& record : kRecords) names.emplace_back(record.name);
    return names;
}
const LinkRecord& Record(int number) {
    return kRecords[number - 1];
}

void Change(TSApproach& approach, ChangeEnumsSet changes) {
    approach.Node().SaveForUndo();
    approach.Node().AddToNodeCurrentChanges(changes);
}

// The link's curve is that of both directions; each line brings the control point next to its own
// node.
void SetCurve(TSApproach& approach, int32_t PointInfo::*coordinate, const std::string& text,
              int value) {
    TCApproach* reverse = approach.ReverseApp();
    const auto bend = [&](bool curved) {
        for (TCApproach* side : {static_cast<TCApproach*>(&approach), reverse}) {
            if (!side) continue;
            Change(static_cast<TSApproach&>(*side), {dirLane, dirSetLGs});
            side->mApproachIsCurved = curved;
        }
    };
    if (text.empty()) {
        if (coordinate != &PointInfo::z && approach.mApproachIsCurved) bend(false);
        return;
    }
    if (coordinate != &PointInfo::z) {
        if (!approach.mApproachIsCurved) approach.AddRemoveCurve(); // which places both handles
        bend(true);
    }
    PointInfo point = approach.mBezierPoint1;
    point.*coordinate = value;
    if (coordinate == &PointInfo::x) point.z = approach.Node().mCNodePoint.z;
    LimitToWorld(point);
    Change(approach, dirLane);
    approach.mBezierPoint1 = point;
    if (!reverse) return;
    reverse->Node().SaveForUndo();
    reverse->mBezierPoint2 = point;
}

// What the user entered stays his, also where it is what the program would compute just now.
void SetEntered(TSApproach& approach, const LinkRecord& record, int value) {
    approach.SetData(value, record.item);
    const SIM_Overridable& field = record.field(approach);
    if (IsOverridden(field) || value < 0 || value > static_cast<int>(kOverridableValueMask)) return;
    Change(approach, dirLane);
    record.field(approach) = MakeOverridden(value);
}

} // namespace

TLinkFile::TLinkFile(TSNetwork& edited) : TCombinedSection(edited, ttLink, Names()) {}

bool TLinkFile::VInScope(int node) const {
    return network.NetNode(node) != nullptr;
}

void TLinkFile::VAddFields(int node) {
    if (node == 0) {
        for (int id = 1; id <= network.mMaxNodeId; ++id)
            if (IsSelected(id)) VAddFields(id);
        return;
    }
    Use(faIntID);
    Use(faRecordName);
    ForLegs([&](int d) {
        if (network.NetNode(node)->GetAdjacentNodeId(d) > 0) Use(LinkField(d));
    });
}

// ---- writing ----

void TLinkFile::VAddRecord(int id, int number) {
    const TCNode& node = *network.NetNode(id);
    const LinkRecord& record = Record(number);
    bool linked = false;
    SetFieldIntFA(faIntID, id);
    SetFieldFA(faRecordName, record.name);
    ForEachApproach(node, [&](TSApproach& approach) {
        if (approach.mAppSourceNodeId <= 0) return;
        linked = true;
        const int distances = network.MetDec();
        std::string text;
        switch (record.form) {
        case Form::Neighbour: text = std::to_string(approach.mAppSourceNodeId); break;
        case Form::Lanes:
            if (node.IsIntersection()) {
                text = std::to_string(approach.ApproachLanesNumber());
            } else {
                text = approach.mInputApproachLanesNumberPlus1 > 0 ? "*" : "";
                text += std::to_string(node.GetLinkMainLanesNumber(approach.mApproachId, false));
            }
            break;
        case Form::Name: text = approach.mApproachName; break;
        case Form::Number: text = std::to_string(record.value(approach)); break;
        case Form::Distance: text = Distance(record.value(approach)); break;
        case Form::Computed:
            text = OverridableFixedToStr(record.field(approach), record.decimals);
            break;
        case Form::ComputedDistance:
            text = OverridableFixedToStr(record.field(approach), distances);
            break;
        case Form::CurveX:
            text = approach.mApproachIsCurved ? Distance(approach.mBezierPoint1.x) : "";
            break;
        case Form::CurveY:
            text = approach.mApproachIsCurved ? Distance(approach.mBezierPoint1.y) : "";
            break;
        case Form::CurveZ:
            text = approach.mApproachIsCurved ? Distance(approach.mBezierPoint1.z) : "";
            break;
        case Form::Flag: text = record.value(approach) ? "true" : "false"; break;
        }
        SetFieldFA(LinkField(approach.mApproachId), text);
    });
    if (linked) WriteLine();
}

// ---- reading ----

void TLinkFile::ReadLinkSection(bool merge) {
    if (!merge) {
        const std::size_t begin = strm->position;
        const int line = strm->line;
        nPass = 1;
        ReadSection();
        LogLonelyNodes(network);
        network.SettleLinks(); // the data that follow need the lane groups
        strm->position = begin;
        strm->line = line;
    }
    nPass = 2;
    ReadSection();
}

void TLinkFile::LogLonelyNodes(TSNetwork& network) {
    for (int id = 1; id <= network.mMaxNodeId; ++id)
        if (const TCNode* node = network.NetNode(id); node && node->NumberOfNotNilApproaches() == 0)
            network.Host().Log("Data",
                               "Node #" + std::to_string(id) + " has no link and is left out.");
}

void TLinkFile::VProcessReadRecord(int id, const std::string& /*text*/) {
    TCNode* node = network.NetNode(id);
    const int record = CurrentRecord();
    namesNeighbours = namesNeighbours || record == kNeighbours;
    if (!node || record == 0 || (nPass == 1) != (record == kNeighbours)) return;
    if (record == kNeighbours) return ConnectNode(*node);
    node->SaveForUndo();
    ForEachApproach(*node, [&](TSApproach& approach) {
        const SIM_FieldEnum field = LinkField(approach.mApproachId);
        if (approach.mAppSourceNodeId > 0 && HasField(field))
            TakeValue([&] { ReadValue(approach, record, GetFieldFA(field)); });
    });
    node->AddToNodeCurrentChanges(dirLane);
}

void TLinkFile::ReadValue(TSApproach& approach, int number, const std::string& text) {
    const LinkRecord& record = Record(number);
    const int distances = network.MetDec();
    int value = 0;
    switch (record.form) {
    case Form::Lanes:
        if (approach.Node().IsIntersection()) return; // these are its lane groups'
        if (!ReadOverriddenStr(text, 0, value)) return approach.SetData(0, record.item);
        Change(approach, dirLane);
        approach.mInputApproachLanesNumberPlus1 =
            static_cast<int16_t>(std::clamp(value, 0, 100) + 1);
        return;
    case Form::Name:
        if (text.empty() || approach.mApproachName == text) return;
        Change(approach, dirLane);
        approach.mApproachName = text;
        return;
    case Form::Computed:
    case Form::ComputedDistance:
        if (ReadOverriddenStr(text, record.form == Form::Computed ? record.decimals : distances,
                              value))
            SetEntered(approach, record, value);
        else if (record.item != itDistance || namesNeighbours)
            approach.SetData(kBackToComputed, record.item);
        return;
    case Form::CurveX: return SetCurve(approach, &PointInfo::x, text, ReadDistance(text));
    case Form::CurveY: return SetCurve(approach, &PointInfo::y, text, ReadDistance(text));
    case Form::CurveZ: return SetCurve(approach, &PointInfo::z, text, ReadDistance(text));
    default: break;
    }
    if (text.empty()) return;
    switch (record.form) {
    case Form::Number:
        return approach.SetData(record.item == itSpeed ? ReadSpeed(text) : StrToIntLoose(text),
                                record.item);
    case Form::Distance:
        return approach.SetData(StrToFixed(text, distances, record.least, false, record.most),
                                record.item);
    case Form::Flag:
        Change(approach, dirLane);
        return approach.SetApproachFlag(record.item == itLinkIsHidden ? AF_HIDE_LINK
                                                                      : AF_HIDE_STREET_NAME,
                                        SameText(text, "true"));
    default: return;
    }
}

// ---- who is linked to whom ----

// The line names the neighbour in each direction. Legs that lead there already keep their lane
// groups.
void TLinkFile::ConnectNode(TCNode& node) {
    const int id = node.mNodeId;
    LegMatch::ByLeg wanted{};
    node.SaveForUndo();
    ForLegs([&](int d) {
        const int neighbour = GetFieldIntFA(LinkField(d));
        if (neighbour != id && network.NetNode(neighbour)) wanted[d] = neighbour;
    });
    const LegMatch match(node, wanted);

    // A link has two ends: what changes here changes there.
    const auto connect = [&](int neighbour) {
        TCNode& far = *network.NetNode(neighbour);
        for (const auto& [to, from] : {std::pair{&node, neighbour}, {&far, id}})
            if (to->FindApproachIdFromNode(from) == 0 && to->NumberOfNotNilApproaches() >= 8)
                ThrowRangeError("ninth link");
        node.AddApproachFromNode(neighbour, 0, false);
        far.AddApproachFromNode(id, 0, false);
    };
    ForLegs([&](int k) {
        const int present = node.GetAdjacentNodeId(k), next = match.neighbours[k];
        if (present <= 0 || present == next) return;
        node.ChangeAdjacentNode(present, next);
        if (TCNode* former = network.NetNode(present)) former->RemoveApproachFromNode(id);
        if (next != 0) TakeValue([&] { connect(next); });
    });
    for (const int neighbour : match.added) TakeValue([&] { connect(neighbour); });
    ForLegs([&](int d) {
        const int slot = wanted[d] != 0 ? node.FindApproachIdFromNode(wanted[d]) : 0;
        if (slot != 0) node.GetApproach(slot)->mForcedApproachId = static_cast<uint8_t>(d);
    });
    node.AddToNodeCurrentChanges(dirSetLGs);
}
