#include "TIAMovementTable.h"
#include "DrawnNetwork.h"
#include "PonLaneGroupUnit.h"
#include "PonLinkLaneUnit.h"
#include "PonLinkUnit.h"
#include "PonNetworkSUnit.h"
#include "PonNodestUnit.h"

void MovementTable::Add(const PossibleMovements& movement) {
    if (IsMovePossible(movement.FromNode, movement.ThruNode, movement.ToNode)) return;
    const int place = static_cast<int>(movements.size());
    movements.push_back(movement);
    byLink[LinkKey(movement.FromNode, movement.ThruNode)].push_back(place);
    byNode[movement.ThruNode].push_back(place);
}

std::span<const int> MovementTable::After(int from, int through) const {
    const auto found = byLink.find(LinkKey(from, through));
    return found == byLink.end() ? std::span<const int>() : found->second;
}

const PossibleMovements* MovementTable::FindMovement(int from, int through, int to) const {
    for (const int place : After(from, through))
        if (movements[place].ToNode == to) return &movements[place];
    return nullptr;
}

bool MovementTable::Allows(const RouteList& path) const {
    for (std::size_t i = 2; i < path.size(); ++i)
        if (!IsMovePossible(path[i - 2], path[i - 1], path[i])) return false;
    return true;
}

int MovementTable::StraightOn(int from, int through) const {
    for (const int place : After(from, through))
        if (const PossibleMovements& way = movements[place]; way.Move == LN_THRU || way.IsBend)
            return way.ToNode;
    return 0;
}

// A lane that left and right turns share points straight on, too, into a street that only comes
// from there.
static bool MayEnter(const TNode& from, int leg) {
    const TLink* street = from.GetReverseLink(leg);
    return !street || street->mLinkMainLanesNumber > 0;
}

static void AddMovements(MovementTable& table, const TNode& drawn, const TCApproach& approach) {
    const TCNode& node = *drawn.mTCNode;
    const TLink& link = *drawn.GetLink(approach.mApproachId);
    PossibleMovements entry{.FromNode = approach.mAppSourceNodeId,
                            .ThruNode = node.mNodeId,
                            .Appr = approach.mApproachId,
                            .Time = approach.CalcTravelTime() / 10.0,
                            .Dist = static_cast<double>(approach.FindLinkDistanceBetweenNodes()),
                            .IsBend = node.IsBend()};
    for (const auto& lane : link.mLanes)
        for (int movement = LN_U_TURN; lane && movement <= LN_RIGHT_TURN_2; ++movement) {
            if (!lane->Serves(movement) || !MayEnter(drawn, link.mDestinationApproachIds[movement]))
                continue;
            const TCLaneGroup* group = approach.GetLaneGroup(movement);
            entry.Move = static_cast<DirectionEnum>(movement);
            entry.ToNode = link.mDestinationNodeIds[movement];
            entry.PHFVol = group && !entry.IsBend ? group->mLaneGroupVolume : 0;
            table.Add(entry);
        }
}

MovementTable DoBuildMovementTable(TSNetwork& net) {
    MovementTable table;
    SIM_NetworkTerrain& terrain = net.Drawn().Terrain();
    for (int id = 1; id <= net.mMaxNodeId; ++id) {
        const TCNode* node = net.NetNode(id);
        const TNode* drawn = node && node->IsIntersectionOrBend() ? terrain.DrawnNode(id) : nullptr;
        for (int slot = 1; drawn && slot <= 9; ++slot)
            if (drawn->GetLink(slot) && node->GetApproach(slot))
                AddMovements(table, *drawn, *node->GetApproach(slot));
    }
    return table;
}
