#include "DataDirections.h"
#include "PonApproachIds.h"
#include "PonNodeSUnit.h"
#include "StopRecords.h"
#include "UsUnits.h"

DataDirections::DataDirections(const TCNode& node) {
    std::array<int, 6> dirs{};
    node.MapDataDirs(dirs);
    hasFifthLeg = dirs[4] != 0;
    for (const Slot slot : kSlots) approaches[slot] = SApproach(node, dirs[slot]);
    for (const bool entered : {true, false})
        if (std::ranges::none_of(hasSign, std::identity()))
            ForEachLeg([&](Slot slot, const TSApproach& approach) {
                hasSign[slot] = !entered || !OnlyLeadsAway(approach);
            });
    ForEachLeg([&](Slot slot, const TSApproach& approach) {
        for (const SIM_MovementType turn : kTurns) {
            const int exit = dirs[Destination(slot, turn)];
            for (int movement = LN_LEFT_TURN_2;
                 movement <= LN_RIGHT_TURN_2 && exit != 0 && !lgMap[slot][turn]; ++movement)
                if (TSLaneGroup* group = approach.GetLG(movement);
                    group && group->mDestinationApproachId == exit)
                    lgMap[slot][turn] = group;
        }
    });
}

DataDirections::Slot DataDirections::Destination(Slot from, SIM_MovementType turn) {
    constexpr Slot kDestinations[4][3] = {{Eastbound, Southbound, Westbound},
                                          {Westbound, Northbound, Eastbound},
                                          {Southbound, Westbound, Northbound},
                                          {Northbound, Eastbound, Southbound}};
    return kDestinations[from][turn];
}

int DataDirections::Position(Slot slot, MajorStreet major) {
    constexpr int kEastWestMajor[] = {2, 3, 0, 1}, kNorthSouthMajor[] = {0, 1, 3, 2};
    return major == MajorStreet::EastWest ? kEastWestMajor[slot] : kNorthSouthMajor[slot];
}

std::optional<NearSignal> NearSignal::Of(const TSApproach& approach) {
    constexpr int kQuarterMile = 1320;
    const TCNode& node = approach.Node();
    NearSignal found{};
    found.signal = AsSignal(node.GetNodeNet().NetNode(
        node.FindNextIntersection(approach.mApproachId, found.entry, false)));
    if (!found.signal) return std::nullopt;
    found.travelTime = node.GetTimeDistEx(approach.mApproachId, found.feet, false);
    if (node.GetNodeNet().mIsMetric) found.feet = Round(found.feet * us_units::kFeetPerDecimetre);
    return found.feet < kQuarterMile ? std::optional(found) : std::nullopt;
}

int NearSignal::StraightApproach() const {
    return signal->FindClassicThruApproachId(entry);
}

TSLaneGroup* NearSignal::GroupFrom(int approach) const {
    const TCApproach* leg = signal->GetApproach(approach);
    return leg ? SLaneGroup(*signal, approach, leg->FindDirectionToApproach(entry)) : nullptr;
}

std::vector<TSLaneGroup*> NearSignal::TurningGroups(int straightApproach) const {
    std::vector<TSLaneGroup*> groups;
    for (int steps = 1; steps <= 4; ++steps) {
        const int approach = RotateApproach(straightApproach, steps);
        if (approach == entry) break;
        if (TSLaneGroup* group = GroupFrom(approach); group && group->mLGTotalVolume > 0)
            groups.push_back(group);
    }
    return groups;
}
