#include "AllWayStopBasics.h"
#include "HcmRounding.h"
#include <limits>

namespace stilt {

namespace {

constexpr int directions = 8, tableLanes = 10;

// Legs by their place in an approach's clockwise list, which begins with the approach itself.
constexpr int ownLeg = 0, oppositeLeg = 4;
bool isDiagonal(int direction) {
    return direction % 2 == 1;
}

void clearTables(Approach& a) {
    for (int k = 0; k < directions; ++k) {
        a.table_DoMovementsExistAtApproach[k] = false;
        a.table_NumberOfLanes[k] = 0;
        a.table_SharedCode[k] = 4;
        a.table_PeakHourFactor[k] = a.table_GrowthRate[k] = a.table_TrafficInSharedLane[k] = 0;
    }
    for (int lane = 0; lane < tableLanes; ++lane)
        for (int k = 0; k < directions; ++k) {
            a.table_Relationship_Movement_Lane[lane][k] = a.table_PrimaryMovement_Lane[lane][k] =
                false;
            a.table_Volumes_Movement_Lane[lane][k] = 0;
        }
}

void SortLegNames(Approach& a) {
    const auto own = std::find(ring.begin(), ring.end(), a.recordName.view());
    const std::size_t first = own == ring.end() ? 0 : static_cast<std::size_t>(own - ring.begin());
    for (std::size_t k = 0; k < directions; ++k)
        a.sortedApproachesRecordNames[k] = ring[(first + k) % directions];
}

std::span<const Movement> movementsOf(const Approach& a) {
    return {a.movementsAtIntersection,
            static_cast<std::size_t>(std::clamp(int{a.numberOfMovements}, 0, 8))};
}

void FillDirectionTables(Approach& a) {
    for (const Movement& movement : movementsOf(a))
        for (int k = 0; k < directions; ++k) {
            if (!(movement.destinationApproachRecordName == a.sortedApproachesRecordNames[k]))
                continue;
            a.table_DoMovementsExistAtApproach[k] = true;
            a.table_PeakHourFactor[k] = movement.peakHourFactor;
            a.table_GrowthRate[k] = movement.growthFactor / 100;
            a.table_TrafficInSharedLane[k] = movement.trafficInSharedLane;
            if (movement.numberOfLanes <= 0) continue;
            a.table_NumberOfLanes[k] = movement.numberOfLanes;
            a.table_SharedCode[k] = movement.sharedCode;
        }
}

// Own lanes from the left, in the order of the legs; the outer ones also carry the neighbours that
// share them.
void AssignLanesToMovements(Approach& a) {
    const auto firstExisting = [&](int from, int to) {
        while (from < to && !a.table_DoMovementsExistAtApproach[from]) ++from;
        return from;
    };
    int next = 0;
    for (int k = 0; k < directions; ++k) {
        const int first = next,
                  last = first + std::min(int{a.table_NumberOfLanes[k]}, tableLanes - first) - 1;
        if (last < first) continue;
        next = last + 1;
        for (int lane = first; lane <= last; ++lane)
            a.table_Relationship_Movement_Lane[lane][k] = a.table_PrimaryMovement_Lane[lane][k] =
                true;

        const int shared = a.table_SharedCode[k];
        if (shared == 1 || shared == 3) {
            const bool uTurns = a.table_DoMovementsExistAtApproach[ownLeg] && first == 0;
            if (uTurns) a.table_Relationship_Movement_Lane[0][ownLeg] = true;
            const int left = firstExisting(1, k);
            if (left < k && !(uTurns && shared == 3))
                a.table_Relationship_Movement_Lane[first][left] = true;
        }
        if (shared == 2 || shared == 3) {
            const int right = firstExisting(k + 1, directions);
            if (right < directions) a.table_Relationship_Movement_Lane[last][right] = true;
        }
    }
}

int lanesCarrying(const Approach& a, int direction) {
    int lanes = 0;
    for (int lane = 0; lane < tableLanes; ++lane)
        lanes += a.table_Relationship_Movement_Lane[lane][direction] != 0;
    return lanes;
}

// What no lane carries yet joins the nearest lane of the next movement on its right, else on its
// left.
void AssignMovementsWithoutLanes(Approach& a) {
    for (int k = 0; k < directions; ++k) {
        if (!a.table_DoMovementsExistAtApproach[k] || lanesCarrying(a, k) > 0) continue;
        const auto usable = [&](int d) {
            return a.table_DoMovementsExistAtApproach[d] && a.table_NumberOfLanes[d] > 0;
        };
        int host = k;
        while (host < directions && !usable(host)) ++host;
        const bool onRight = host < directions;
        if (!onRight)
            for (host = k; host >= 0 && !usable(host);) --host;
        if (host < 0) continue;

        int lane = 0;
        while (lane < tableLanes && !a.table_Relationship_Movement_Lane[lane][host]) ++lane;
        if (!onRight) lane += std::min(int{a.table_NumberOfLanes[host]}, tableLanes) - 1;
        if (lane < tableLanes) a.table_Relationship_Movement_Lane[lane][k] = true;
    }
}

bool carriesOthers(const Approach& a, int lane, int direction) {
    for (int k = 0; k < directions; ++k)
        if (k != direction && a.table_Relationship_Movement_Lane[lane][k]) return true;
    return false;
}

double LaneShareOfMovement(const Approach& a, int lane, int direction) {
    const int carrying = lanesCarrying(a, direction);
    if (carrying == 1) return 1;

    int own = 0;
    for (int l = 0; l < tableLanes; ++l) own += a.table_PrimaryMovement_Lane[l][direction] != 0;
    const double inJoined = a.table_TrafficInSharedLane[direction] / 100;
    if (inJoined != 0 && own > 0 && own < carrying)
        return a.table_PrimaryMovement_Lane[lane][direction] ? (1 - inJoined) / own
                                                             : inJoined / (carrying - own);

    // A lane that carries nothing else takes twice what a shared one does.
    const auto weight = [&](int l) { return carriesOthers(a, l, direction) ? 1.0 : 2.0; };
    double total = 0;
    for (int l = 0; l < tableLanes; ++l)
        if (a.table_Relationship_Movement_Lane[l][direction]) total += weight(l);
    return weight(lane) / total;
}

const Movement* movementTo(const Approach& a, int direction) {
    for (const Movement& movement : movementsOf(a))
        if (movement.destinationApproachRecordName == a.sortedApproachesRecordNames[direction])
            return &movement;
    return nullptr;
}

void MovementVolumeToDirection(Approach& a) {
    for (int lane = 0; lane < laneCount(a); ++lane)
        for (int k = 0; k < directions; ++k)
            if (const Movement* movement = movementTo(a, k);
                movement && a.table_Relationship_Movement_Lane[lane][k])
                a.table_Volumes_Movement_Lane[lane][k] =
                    movement->volume * LaneShareOfMovement(a, lane, k);
}

double heavyVehiclesIn(const Approach& a, int lane) {
    double vehicles = 0, heavyVehicles = 0;
    for (int k = 0; k < directions; ++k)
        if (const Movement* movement = movementTo(a, k)) {
            const double volume = a.table_Volumes_Movement_Lane[lane][k];
            vehicles += volume;
            heavyVehicles += volume * movement->proportionHeavyVehicles;
        }
    return vehicles > 0 ? heavyVehicles / vehicles : 0;
}

void ComputeLaneFlowRates(Approach& a) {
    for (int lane = 0; lane < laneCount(a); ++lane) {
        double flow = 0, volume = 0;
        for (int k = 0; k < directions; ++k) {
            if (a.table_PeakHourFactor[k] == 0) continue;
            volume += a.table_Volumes_Movement_Lane[lane][k];
            flow += a.table_Volumes_Movement_Lane[lane][k] / a.table_PeakHourFactor[k] *
                    a.table_GrowthRate[k];
        }
        constexpr double most = std::numeric_limits<std::int32_t>::max();
        a.lanesAtIntersection[lane].laneFlowRate = flow;
        a.lanesAtIntersection[lane].laneVolume =
            volume > -most && volume < most ? static_cast<std::int32_t>(roundHalfUp(volume)) : 0;
    }
}

// The approach with the most lanes among some legs of the clockwise list.
const Approach* widest(Intersection& node, const Approach& a, int from, int to) {
    const Approach* found = nullptr;
    for (int k = from; k <= to; ++k) {
        const Approach* const other =
            FindApproachByName(node, a.sortedApproachesRecordNames[k].view());
        if (other && other->numberOfLanes > (found ? int{found->numberOfLanes} : 0)) found = other;
    }
    return found;
}

// By lanes: own, of the opposing approach, of the wider conflicting one. Where nobody crosses it is
// the group for one conflicting lane; the manual has none, and without a group there is no headway.
int GeometryGroupOf(int approaches, int own, int opposing, int conflicting) {
    constexpr int groups[3][4][4] = {
        {{1, 1, 2, 7}, {1, 1, 2, 7}, {5, 5, 6, 8}, {7, 7, 8, 8}},
        {{7, 7, 7, 8}, {7, 7, 7, 8}, {7, 7, 7, 8}, {8, 8, 8, 8}},
        {{7, 7, 7, 7}, {7, 7, 7, 7}, {7, 7, 8, 8}, {7, 7, 8, 8}},
    };
    if (own == 0) return 0;
    if (own == 1 && opposing == 2 && conflicting == 2 && approaches != 4)
        return approaches == 3 ? 4 : 0;
    return groups[own - 1][opposing][conflicting];
}

void FindConflictingApproaches(Intersection& node, Approach& a) {
    const auto lanesOfNamed = [](const Approach* from, CompassName& name) {
        name.fill(from ? from->recordName.view() : "     ");
        return from ? laneCount(*from) : 0;
    };
    const Approach* const left = widest(node, a, ownLeg + 1, oppositeLeg - 1);
    const Approach* const opposing = widest(node, a, oppositeLeg, oppositeLeg);
    const Approach* const right = widest(node, a, oppositeLeg + 1, directions - 1);
    a.numberOfLanes_ConflictingLeft = lanesOfNamed(left, a.ApproachRecordName_conflictingLeft);
    a.numberOfLanes_Opposing = lanesOfNamed(opposing, a.ApproachRecordName_Opposing);
    a.numberOfLanes_ConflictingRight = lanesOfNamed(right, a.ApproachRecordName_conflictingRight);
    a.GeometryGroupCode = GeometryGroupOf(
        node.numberOfApproaches, laneCount(a), a.numberOfLanes_Opposing,
        std::max(int{a.numberOfLanes_ConflictingLeft}, int{a.numberOfLanes_ConflictingRight}));
}

// Seconds that left turns, right turns and heavy vehicles add to the saturation headway.
struct HeadwayAdjustment {
    double left, right, heavyVehicles;
};
HeadwayAdjustment HeadwayAdjustmentOf(int geometryGroup) {
    if (geometryGroup == 0) return {0, 0, 0};
    if (geometryGroup < 7) return {0.2, -0.6, 1.7};
    return {0.5, -0.7, 1.7};
}

void ComputeHeadwayAdjustments(Approach& a) {
    const HeadwayAdjustment by = HeadwayAdjustmentOf(a.GeometryGroupCode);
    for (int i = 0; i < laneCount(a); ++i) {
        const auto volume = [&](int direction) {
            return double{a.table_Volumes_Movement_Lane[i][direction]};
        };
        const double left = volume(1) + volume(2) + volume(3),
                     right = volume(5) + volume(6) + volume(7);
        const double total = left + volume(oppositeLeg) + right;
        Lane& lane = a.lanesAtIntersection[i];
        lane.proportionLeft = total > 0 ? left / total : 0;
        lane.proportionRight = total > 0 ? right / total : 0;
        lane.proportionThrough = 1 - lane.proportionLeft - lane.proportionRight;
        if (lane.proportionHeavyVehicles < 0) lane.proportionHeavyVehicles = heavyVehiclesIn(a, i);
        lane.headwayAdjustment = by.left * lane.proportionLeft + by.right * lane.proportionRight +
                                 by.heavyVehicles * lane.proportionHeavyVehicles;
    }
}

} // namespace

bool prepareLanes(Intersection& node) {
    const std::span approaches = approachesOf(node);
    bool hasDiagonalLeg = false;
    for (Approach& a : approaches) {
        clearTables(a);
        SortLegNames(a);
        FillDirectionTables(a);
        AssignLanesToMovements(a);
        AssignMovementsWithoutLanes(a);
        MovementVolumeToDirection(a);
        ComputeLaneFlowRates(a);
        for (int k = 0; k < directions; ++k)
            hasDiagonalLeg |= isDiagonal(k) && a.table_DoMovementsExistAtApproach[k];
    }
    for (Approach& a : approaches) {
        FindConflictingApproaches(node, a);
        ComputeHeadwayAdjustments(a);
    }
    return hasDiagonalLeg;
}

} // namespace stilt
