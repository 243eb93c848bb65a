#pragma once
#include "SimLaneChangeTable.h"
#include "SimUnits.h"

class TNodePathCurve;

namespace quillon {

// Where a vehicle stands as seen from a link of its route, and the lane and path by which it will
// enter that.
struct RoutePosition {
    TLink* link = nullptr; // none: the way ends before
    const TNodePathCurve* curve = nullptr;
    double dist = 0; // from the lane's entry, negative before it
    int lane = 0;
    int nodePath = -1;
};

// The way of a vehicle: the link that it is on, which is step 1, and those that follow. Each has
// the turn at its end, the speeds that the driver wants, and the lanes that serve the rest of the
// way.
class VehicleRoute {
public:
    // From a first link on, the turns lead to the others.
    void DiceRouteDirections(int from, eFleet fleet); // from that step's turn on
    void FollowDirections();                          // with all turns known
    void PassNode();                                  // then the last step is to be diced
    void SetRouteSpeeds(int driver);                  // and lanes, once the links have changed

    // who makes no turn counts as going straight on
    DirectionEnum RouteDirection(int step) const {
        return IsTurn(mDirections[step]) ? mDirections[step] : LN_THRU;
    }

    struct Start { // on the first link
        double dist;
        int lane;
        int aside = 0; // supposes it so many lanes further right
    };
    // No link: the route ends before that step, or its lanes don't lead there.
    RoutePosition PositionAt(int step, Start start) const;
    const TNodePathCurve* NextCurve() const { return mNextEntry.curve; } // if known

private:
    void SetRouteLink(int step);

    struct Entry { // into the link of step 2, as found last
        const TNodePathCurve* curve;
        int32_t linkToLink;
        int8_t lane, nodePath;
        int8_t fromLane; // for which it holds
        uint8_t choice;
    };
    mutable Entry mNextEntry{};

public:
    int32_t mDestLanesChoiceIndex = 0; // on the next link, from the leftmost lane that it may reach
    ByRouteStep<TLink*> mLinks{};
    ByRouteStep<DirectionEnum> mDirections{};
    ByRouteStep<bool> mIslandSteps{};                // the turn goes round an island
    int32_t mHWFactor = 100;                         // percent of the driver's headways
    ByRouteStep<double> mLinksSpeed{}, mTurnSpeed{}; // at least 1
    LaneChangeTable mChangeLaneDistances;
};

} // namespace quillon
