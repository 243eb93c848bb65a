#include "PonLayoutFileUnit.h"
#include "NumberTexts.h"
#include "PonApproachIds.h"
#include "PonNetworkSUnit.h"

namespace {

constexpr int kSignal = 0, kStop = 3, kRoundabout = 4; // TYPE; 1 is the end of a street, 2 a bend
constexpr int kDirections[] = {1, 2, 3, 4, 6, 7, 8, 9};

bool HasRoomForLeg(const TCNode& node) {
    return node.NumberOfNotNilApproaches() < std::ssize(kDirections);
}

} // namespace

TLayoutFile::TLayoutFile(TSNetwork& edited) : TSmartTextFile(edited, ttLayout), network(edited) {}

// ---- writing ----

void TLayoutFile::VAddFields(int node) {
    if (!groupBy.Has(grpByInt)) Use(faIntID);
    if (bCSV) Use(faIntName);
    for (int id = 1; id <= net.mMaxNodeId; ++id) {
        const TCNode* written = IsInHeading(id, node) ? net.NetNode(id) : nullptr;
        for (const int d : kDirections) {
            if (!written || written->GetAdjacentNodeId(d) <= 0) continue;
            Use(LegIdField(d));
            if (bCSV) Use(LegNameField(d));
        }
    }
}

void TLayoutFile::VAddRecord(int id, int /*record*/) {
    const TCNode* node = net.NetNode(id);
    if (!node) return;
    const bool roundabout = node->IsUnsig() && node->mUnsigNodeType == CIRCLE_CONTROLLER_TYPE;
    SetFieldIntFA(faIntID, id);
    SetFieldFA(faIntName, node->GetIntNameEx(false));
    SetFieldIntFA(faNodeType, roundabout ? kRoundabout : TCNode::GetIntType(*node));
    SetFieldFA(faX, net.FormatDist(node->mCNodePoint.x));
    SetFieldFA(faY, net.FormatDist(node->mCNodePoint.y));
    for (const int d : kDirections) {
        if (node->GetAdjacentNodeId(d) <= 0) continue;
        SetFieldIntFA(LegIdField(d), node->GetAdjacentNodeId(d));
        SetFieldFA(LegNameField(d), node->GetApproachName(d));
    }
    WriteLine();
    ++recsDone;
}

// ---- reading ----

int TLayoutFile::ReadLayout(const std::filesystem::path& file) {
    const auto read = [&](Pass pass) {
        nPass = pass;
        recsDone = 0;
        ReadData(file);
    };
    SetFilter({.bAddInts = true});
    read(Measuring);
    if (coordinates.AreDegrees()) {
        net.Host().Log("Read Layout", CoordinateCheck::kInDegrees);
        return 0;
    }
    if (recsDone == 0 || !FitsOnOneMap()) return 0;

    NetTrans trans(network);
    read(Placing);
    read(Linking);
    MakeLinksTwoWay(); // before nodes take their kinds from their links, which would cost a signal
                       // its timing
    network.SettleLinks();
    read(Directing);
    network.AddToNetworkCurChanges(NET_CHANGED_UNITS);
    trans.end();
    return recsDone;
}

void TLayoutFile::VProcessReadRecord(int id, const std::string& /*text*/) {
    TCNode* node = net.NetNode(id);
    if (const auto point = RecordPoint(); point && nPass == Measuring) {
        Widen(*point);
        coordinates.Add(LeadingNumber(GetFieldFA(faX)), LeadingNumber(GetFieldFA(faY)));
        placed.insert(id);
    }
    if (nPass == Placing) PlaceNode(id);
    if (nPass == Linking && node) {
        LinkNode(*node);
        SetKind(id);
    }
    if (nPass == Directing && node) DirectLegs(*node);
    ++recsDone;
}

std::optional<PointInfo> TLayoutFile::RecordPoint() const {
    if (GetFieldFA(faX).empty() || GetFieldFA(faY).empty()) return {};
    PointInfo point{net.GetDist(GetFieldFA(faX)), net.GetDist(GetFieldFA(faY))};
    LimitToWorld(point);
    return point;
}

// A neighbour that doesn't exist is none; in a direction without a column the present one stays.
LegMatch::ByLeg TLayoutFile::RecordNeighbours(const TCNode& node) const {
    LegMatch::ByLeg neighbours{};
    for (const int d : kDirections)
        if (const int id = GetFieldIntFA(LegIdField(d)); id != node.mNodeId && net.NetNode(id))
            neighbours[d] = id;
    for (const int d : kDirections)
        if (const int present = node.GetAdjacentNodeId(d);
            !HasField(LegIdField(d)) && std::ranges::count(neighbours, present) == 0)
            neighbours[d] = present;
    return neighbours;
}

void TLayoutFile::Widen(const PointInfo& point) {
    const bool first = maxX < minX;
    minX = first ? point.x : std::min(minX, point.x);
    maxX = first ? point.x : std::max(maxX, point.x);
    minY = first ? point.y : std::min(minY, point.y);
    maxY = first ? point.y : std::max(maxY, point.y);
}

// A file in another system of coordinates than the nodes that it leaves out would tear the network
// apart.
bool TLayoutFile::FitsOnOneMap() {
    constexpr int kWidest = 200'000;
    for (TCNode* node : net.Nodes())
        if (!placed.contains(node->mNodeId)) Widen(node->mCNodePoint);
    if (placed.empty() || (maxX - minX <= kWidest && maxY - minY <= kWidest)) return true;
    for (const char* line : {net.mIsMetric ? "Difference in coordinates exceeds 20 km"
                                           : "Difference in coordinates exceeds 200,000 ft",
                             "Operation aborted.", "To translate map, use \"Transform Map\"",
                             "or provide new coordinates for ALL nodes."})
        net.Host().Log("Read Layout", line);
    return false;
}

void TLayoutFile::PlaceNode(int id) {
    const auto point = RecordPoint();
    if (!point) return;
    if (!net.NetNode(id)) {
        network.UndoAddInt(id, true);
        network.Build(OT_NODE, id);
    }
    TCNode& node = *net.NetNode(id);
    for (const int d : kDirections) // their links to it change with it
        if (TCNode* neighbour = net.NetNode(node.GetAdjacentNodeId(d))) {
            neighbour->SaveForUndo();
            neighbour->AddToNodeCurrentChanges(dirSetLGs);
        }
    node.SaveForUndo();
    node.MoveBy(*point, PointInfo(node.mCNodePoint));
    node.AddToNodeCurrentChanges(dirSetLGs);
}

void TLayoutFile::LinkNode(TCNode& node) {
    node.SaveForUndo();
    const LegMatch::ByLeg wanted = RecordNeighbours(node);
    const LegMatch match(node, wanted);
    for (const int leg : kDirections)
        if (const int present = node.GetAdjacentNodeId(leg); present > 0)
            node.ChangeAdjacentNode(present, match.neighbours[leg]);
    for (const int neighbour : match.added) node.AddApproachFromNode(neighbour, 0, false);
    for (const int d : kDirections)
        if (TCApproach* leg =
                wanted[d] > 0 ? node.GetApproach(node.FindApproachIdFromNode(wanted[d])) : nullptr;
            leg && HasField(LegNameField(d)))
            leg->mApproachName = GetFieldFA(LegNameField(d));
    node.AddToNodeCurrentChanges(dirSetLGs);
    if (!match.added.empty()) node.ExchangeApproachesByAzimuth();
}

void TLayoutFile::SetKind(int id) {
    if (GetFieldFA(faNodeType).empty()) return;
    const int type = GetFieldIntFA(faNodeType);
    if (type == kStop) network.ChangeNodeControlType(id, UNSIGNALLED_CONTROLLER_TYPE);
    if (type == kRoundabout) network.ChangeNodeControlType(id, CIRCLE_CONTROLLER_TYPE);
    if (type == kSignal && net.NetNode(id)->IsUnsig())
        network.ChangeNodeControlType(id, net.mDefaultControl);
}

// A link that only one end names gets its other end, unless it comes from the end of a street whose
// place at the far node another has taken.
void TLayoutFile::MakeLinksTwoWay() {
    for (TCNode* node : net.Nodes())
        for (const int leg : kDirections) {
            TCNode* far = node ? net.NetNode(node->GetAdjacentNodeId(leg)) : nullptr;
            if (!far || far->FindApproachIdFromNode(node->mNodeId) != 0) continue;
            const bool replaced = node->NumberOfNotNilApproaches() == 1 &&
                                  far->GetAdjacentNodeId(OppositeApproach(leg)) > 0;
            if (replaced || !HasRoomForLeg(*far))
                node->RemoveApproachFromNode(far->mNodeId);
            else
                far->AddApproachFromNode(node->mNodeId, 0, false);
        }
}

void TLayoutFile::DirectLegs(const TCNode& node) {
    for (const int d : kDirections) {
        const int neighbour = GetFieldIntFA(LegIdField(d));
        const int slot = neighbour > 0 ? node.FindApproachIdFromNode(neighbour) : 0;
        if (slot != 0 && slot != d) node.GetApproach(slot)->SetData(d, itForceDir);
    }
}
