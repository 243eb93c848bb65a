#pragma once
#include "IndexedArray.h"
#include "PonDirections.h"
#include "SimNames.h"
#include <span>
#include <vector>

namespace quillon {

struct MotionConstants;
struct TDriverTypeInfo;

// A vehicle knows its way ten links ahead. Step 1 is the link that it is on; a step's direction is
// the turn at its end.
constexpr int kRouteSteps = 10;
template <typename T> using ByRouteStep = IndexedArray<T, 1, kRouteSteps>;

// Other directions end the route.
constexpr bool IsTurn(DirectionEnum direction) {
    return direction <= LN_RIGHT_TURN_2;
}

// How far before the end of its link a lane is left, for the sake of the route. All 0 in a lane
// that may be kept.
struct LaneChangeDistances {
    int32_t first = 0;  // from here the driver looks for a better lane
    int32_t second = 0; // from here the change is mandatory
    int32_t third = 0;  // by here it should be done
    bool operator==(const LaneChangeDistances&) const = default;
};

// The distances of every lane along one vehicle's route. A step without a link, and a lane that is
// not there, answer 0.
class LaneChangeTable {
public:
    void BuildLaneChangeDistances(const ByRouteStep<TLink*>& links,
                                  const ByRouteStep<DirectionEnum>& directions,
                                  const TDriverTypeInfo& driver, const MotionConstants& motion);

    std::span<const LaneChangeDistances> Lanes(int step) const {
        return {mLanes.data() + mSteps[step].start, mSteps[step].lanes};
    }
    LaneChangeDistances At(int step, int lane) const {
        const auto lanes = Lanes(step);
        return static_cast<size_t>(lane) < lanes.size() ? lanes[static_cast<size_t>(lane)]
                                                        : LaneChangeDistances{};
    }
    // The third distance; a little more in every other lane, so that two who want each other's lane
    // don't stand level.
    int LaneChangeCost(int step, int lane) const {
        const int third = At(step, lane).third;
        return third > 0 && lane % 2 == 0 ? third + 5 : third;
    }

    // On the first link, so far before its end: -1 must go to the left, 0 may stay, 1 to the right
    int MandatoryLaneDecision(int lane, int remaining) const;

    // The outermost lanes from which the step's turn is made, or else the nearest to it
    int LeftRouteLane(int step) const { return mSteps[step].leftRoute; }
    int RightRouteLane(int step) const { return mSteps[step].rightRoute; }
    // ... that a driver would stay in on entering the link
    int LeftPositionLane(int step) const { return mSteps[step].leftPosition; }
    int RightPositionLane(int step) const { return mSteps[step].rightPosition; }
    // ... that leave room for the changes needed, bays aside
    int LeftReachableLane(int step) const { return mSteps[step].leftReachable; }
    int RightReachableLane(int step) const { return mSteps[step].rightReachable; }

private:
    class Builder;
    struct Step {
        uint16_t start = 0;
        uint8_t lanes = 0;
        int8_t leftRoute = 0, rightRoute = 0, leftPosition = 0, rightPosition = 0,
               leftReachable = 0, rightReachable = 0;
    };
    std::vector<LaneChangeDistances> mLanes; // step after step
    ByRouteStep<Step> mSteps{};
};

} // namespace quillon
