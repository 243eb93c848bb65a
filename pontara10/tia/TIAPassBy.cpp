#include "TIAPassBy.h"
#include "PonNodeUnit.h"
#include "PonTIADM.h"
#include <set>

static const TCNode* NextNode(const TCNetwork& net, const TCNode& node, int previous) {
    for (const auto& approach : node.mApproachs)
        if (approach && approach->mAppSourceNodeId != previous)
            if (const TCNode* next = net.NetNode(approach->mAppSourceNodeId)) return next;
    return nullptr;
}

std::optional<DrivewayConnection> DoFindFirstIntersection(const TCNetwork& net, int node) {
    std::set<int> visited;
    int previous = 0;
    for (const TCNode* at = net.NetNode(node); at && visited.insert(at->mNodeId).second;) {
        const TCNode* next = NextNode(net, *at, previous);
        if (next && next->IsIntersection())
            return DrivewayConnection{next, at->mNodeId, next->FindApproachIdFromNode(at->mNodeId)};
        previous = at->mNodeId;
        at = next;
    }
    return std::nullopt;
}

// Whether the traffic of an approach can turn in, come out again and go straight on. On the way
// from or to another driveway of the development only those pass by who were counted.
static bool IsPassByApproach(const MovementTable& table, const DrivewayConnection& connection,
                             int approach, std::span<const DrivewayConnection> driveways) {
    const TCNode& node = *connection.intersection;
    const int opposite = 10 - approach, side = connection.approach;
    if (!node.GetApproach(approach) || !node.GetApproach(opposite)) return false;
    if (approach == side || opposite == side) return false;
    const int from = node.GetAdjacentNodeId(approach), to = node.GetAdjacentNodeId(opposite);
    const PossibleMovements* straight = table.FindMovement(from, node.mNodeId, to);
    const auto liesThere = [&](const DrivewayConnection& driveway) {
        return driveway.intersection == &node &&
               (driveway.nodeBefore == from || driveway.nodeBefore == to);
    };
    return straight && table.IsMovePossible(from, node.mNodeId, connection.nodeBefore) &&
           table.IsMovePossible(connection.nodeBefore, node.mNodeId, to) &&
           (straight->PHFVol > 0 || std::ranges::none_of(driveways, liesThere));
}

std::string GetDrivewayApproaches(const MovementTable& table, const TCNetwork& net, int node,
                                  std::span<const DrivewayConnection> driveways) {
    const std::optional<DrivewayConnection> connection = DoFindFirstIntersection(net, node);
    if (!connection) return "NA";
    std::string directions;
    for (int approach = 1; approach <= 9; ++approach)
        if (connection->intersection->GetReverseApproachId(approach) != 0 &&
            IsPassByApproach(table, *connection, approach, driveways))
            directions += (directions.empty() ? "" : ",") + std::string(ApproachDirText(approach));
    return directions.empty() ? "NA" : directions;
}
