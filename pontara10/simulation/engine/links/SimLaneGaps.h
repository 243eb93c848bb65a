#pragma once
#include "SimVehicleUnit.h"

// How a vehicle looks at the lanes beside its own. Nothing here changes any vehicle, and all is
// made for the moment.
namespace quillon {

// Lowers a speed so that the vehicle falls in behind somebody of another lane. With flags, only
// those count who are in that lane and have them all; without, everybody who reaches into it.
class NeighbourYield {
public:
    NeighbourYield(const TVehicle& vehicle, double speed) : limit(speed), v(vehicle) {}

    // Both answer whom it yields to. Of two who are exactly level, the one goes first who looks to
    // the right.
    const TVehicle* YieldToLaneVehicles(int lane, sVehFlags mask, bool toTheRight);
    const TVehicle* YieldToLaneVehiclesOnLink(const TLink& link, int lane, sVehFlags mask,
                                              double position); // further on

    double limit;
    bool slowed = false;

private:
    template <typename Test>
    const TVehicle* FindNearest(const TLink& link, int lane, sVehFlags mask, double position,
                                Test test) const;
    bool WillBeAhead(const TVehicle& other, bool ownWish, bool toTheRight) const;
    void FallBehind(const TVehicle& other, double position);
    bool IsAlongside(const TVehicle& other, double position) const;

    const TVehicle& v;
};

// The vehicles ahead of one on a stretch of its route, by the lane that they are in or move to.
// Slow ones weigh more.
struct CountedStretch {
    int step, leftLane, rightLane;
    double near, far;
};
using LaneCounts = IndexedArray<int, 0, kMaxLanes>;
LaneCounts CountVehiclesByDestLane(const TVehicle& v, CountedStretch stretch);

// Who would be ahead of a vehicle and who behind it in another lane
struct LaneGaps {
    struct Side {
        TVehicle* vehicle = nullptr;
        double gap = 0; // from bumper to bumper
        bool acceptable = true;
        bool onOtherLink = false;
    } leader, follower;
    bool Possible() const { return leader.acceptable && follower.acceptable; }
};

// A source lane below 0 is a waiting list.
LaneGaps CheckLaneGaps(const TVehicle& vehicle, int sourceLane, int targetLane,
                       bool onIsland = false);

} // namespace quillon
