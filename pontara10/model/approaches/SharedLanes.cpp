#include "SharedLanes.h"
#include "PonNodeUnit.h"
#include "PonTIAVolumes.h"

int MovementWithSharedLanes(const TCApproach& approach) {
    const int main = approach.FindPrimeDirection();
    const auto hasLanes = [&](int movement) {
        const TCLaneGroup* group = approach.GetLaneGroup(movement);
        return group && group->mLaneGroupLanesNumber > 0;
    };
    if (!hasLanes(main) && GetTIAFutureVolume(approach.GetLaneGroup(main)) == 0)
        for (const int turn : {LN_LEFT_TURN, LN_RIGHT_TURN, LN_LEFT_TURN_2, LN_RIGHT_TURN_2})
            if (hasLanes(turn)) return turn;
    return main;
}
