#include "VehicleRoute.h"
#include "SimIntersectionUnit.h"
#include "SimVehTypesUnit.h"

namespace quillon {

// ---- the turns ----

void VehicleRoute::DiceRouteDirections(int from, eFleet fleet) {
    int origin = kPedApproach; // stands for the link itself
    for (int step = 1; step <= kRouteSteps; ++step) {
        if (step >= from) SetRouteLink(step);
        TLink* link = mLinks[step];
        if (step >= from)
            mDirections[step] =
                link ? link->DiceLinkLaneEnum(fleet, origin, link->sim.random.random3600(), 3600)
                     : LN_NA;
        if (link && link->node.IsIntersection()) origin = link->mLinkApproachId;
    }
}

void VehicleRoute::FollowDirections() {
    for (int step = 1; step <= kRouteSteps; ++step) {
        SetRouteLink(step);
        const TLink* link = mLinks[step];
        if (IsTurn(mDirections[step]) && !(link && link->NextLinkByDirection(mDirections[step])))
            mDirections[step] = LN_EXIT; // a damaged history
    }
}

void VehicleRoute::PassNode() {
    std::shift_left(mLinks.begin(), mLinks.end(), 1);
    std::shift_left(mDirections.begin(), mDirections.end(), 1);
}

void VehicleRoute::SetRouteLink(int step) {
    if (step == 1) return;
    const TLink* before = mLinks[step - 1];
    mLinks[step] = before ? before->NextLinkByDirection(mDirections[step - 1]) : nullptr;
}

void VehicleRoute::SetRouteSpeeds(int driver) {
    if (!mLinks[1]) return;
    const SimContext& sim = mLinks[1]->sim;
    const TVehicleTypes& types = sim.gVehicleTypes;
    const TCApproach& approach = mLinks[1]->app();
    mHWFactor = approach.appHeadway;
    if (mLinks[1]->node.IsIntersection()) {
        const TCLaneGroup* group = approach.GetLaneGroup(RouteDirection(1));
        mHWFactor = group ? OverridableValue(group->mFheadwayFact) : 100;
    }
    if (mHWFactor < 1) mHWFactor = 100;

    mIslandSteps = {};
    mNextEntry = {};
    for (int step = 1; step <= kRouteSteps && mLinks[step]; ++step) {
        const TLink& link = *mLinks[step];
        const DirectionEnum direction = mDirections[step];
        mLinksSpeed[step] = std::max(types.GetSpeedFactor(driver) * link.GetLinkSpeed() / 100, 1.0);
        mTurnSpeed[step] = std::max(link.GetTurnSpeed(direction, driver), 1.0);
        mIslandSteps[step] =
            link.mBuiltOutgoingRTIsland && direction == link.app().FindRightestDirection();
    }
    mChangeLaneDistances.BuildLaneChangeDistances(mLinks, mDirections, types.mDriverTypes[driver],
                                                  sim.motion);
}

// ---- the lanes ----

RoutePosition VehicleRoute::PositionAt(int step, Start start) const {
    if (!mLinks[step]) return {};
    const bool known = start.aside == 0 && mNextEntry.curve && mNextEntry.fromLane == start.lane &&
                       mNextEntry.choice == mDestLanesChoiceIndex;
    RoutePosition at{.link = mLinks[1], .dist = start.dist, .lane = start.lane + start.aside};
    if (known)
        at = {mLinks[2], mNextEntry.curve, start.dist - mNextEntry.linkToLink, mNextEntry.lane,
              mNextEntry.nodePath};
    for (int from = known ? 2 : 1; from < step; ++from) {
        const DirectionEnum direction = mDirections[from];
        const int sourceId = std::min(std::max(at.lane, mChangeLaneDistances.LeftRouteLane(from)),
                                      mChangeLaneDistances.RightRouteLane(from));
        const TLane* source = at.link->HasLane(sourceId) ? &at.link->Lane(sourceId) : nullptr;
        const int leftmost = source ? source->mMinDestLaneId[direction] : -1;
        if (leftmost < 0) return {};

        const bool chosen = from == 1 && sourceId == start.lane;
        const int wanted =
            chosen ? leftmost + mDestLanesChoiceIndex
                   : std::max(leftmost, mChangeLaneDistances.LeftPositionLane(from + 1));
        at.lane = std::min(wanted, source->mMaxDestLaneId[direction]);
        at.nodePath = source->mDestCurveIds[direction][at.lane];
        if (at.nodePath < 0) return {};
        at.link = mLinks[from + 1];
        at.curve = at.link->Lane(at.lane).mLaneEntryNodePaths[at.nodePath].get();
        at.dist -= at.curve->mSourceLaneEntryToDestLaneEntry;
        if (from == 1 && start.aside == 0)
            mNextEntry = {at.curve,           at.curve->mSourceLaneEntryToDestLaneEntry,
                          int8_t(at.lane),    int8_t(at.nodePath),
                          int8_t(start.lane), uint8_t(mDestLanesChoiceIndex)};
    }
    return at;
}

} // namespace quillon
