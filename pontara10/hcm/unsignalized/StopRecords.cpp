#include "StopRecords.h"

int SharedCodeOfMovement(const TCApproach& approach, int movement) {
    int right = 0, left = 0;
    approach.GetShareDirections(movement, right, left);
    const auto shares = [&](int neighbour) {
        const TCLaneGroup* group = approach.GetLaneGroup(neighbour);
        return group && group->mIsSharedBySettings;
    };
    return (shares(left) ? 1 : 0) + (shares(right) ? 2 : 0);
}

bool HasTrafficWithoutLanes(const TCApproach& approach) {
    return approach.ApproachLanesNumber() == 0 && !OnlyLeadsAway(approach);
}

int SharedTrafficPercent(const TCApproach& approach, int movement) {
    const TCLaneGroup* group = approach.GetLaneGroup(movement);
    const bool shares =
        group && group->mLaneGroupLanesNumber > 0 && approach.LaneGroupIsSharedWithMain(movement);
    return shares ? OverridableValue(group->FPercShared) : 0;
}
