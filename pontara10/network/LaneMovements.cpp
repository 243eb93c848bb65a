#include "LaneMovements.h"
#include "PonApproachsUnit.h"
#include <algorithm>

std::vector<int> ServedMovements(const TSApproach& approach, int movement, int lane) {
    std::vector<int> served{movement};
    const auto addShared = [&](int step) {
        for (int next = movement + step; next >= LN_U_TURN && next <= LN_RIGHT_TURN_2;
             next += step) {
            const TSLaneGroup* group = approach.GetLG(next);
            if (group && group->mLaneGroupLanesNumber > 0) return;
            if (group && approach.LaneGroupIsSharedWithMain(next) &&
                approach.GetShareMainDirection(next) == movement)
                served.push_back(next);
        }
    };
    if (lane == 0) addShared(-1);
    if (lane == approach.GetLG(movement)->mLaneGroupLanesNumber - 1) addShared(1);
    std::sort(served.begin(), served.end());
    return served;
}
