#include "SimIntersectionUnit.h"
#include "SimSchedulerUnit.h"
#include "SimVehTypesUnit.h"

// The ten links ahead of a vehicle, the lanes that it will take on them, and its choice among the
// lanes of the next.
namespace quillon {

void TVehicle::SetRouteLink(int step) {
    if (step == 1) {
        mVehRouteLinks[1] = FindLink(mNodeId, mLinkId);
        return;
    }
    const TLink* before = mVehRouteLinks[step - 1];
    mVehRouteLinks[step] =
        before ? before->NextLinkByDirection(mVehRouteDirections[step - 1]) : nullptr;
}

void TVehicle::DiceRouteDirection(int step) {
    mVehRouteDirections[step] = LN_NA;
    if (!mVehRouteLinks[step]) return;
    int origin = kPedApproach; // stands for the link itself
    for (int before = 1; before < step; ++before)
        if (mVehRouteLinks[before]->node.IsIntersection())
            origin = mVehRouteLinks[before]->mLinkApproachId;
    const eFleet fleet = types.IsHeavyType(mVehicleType) ? FL_HV : FL_CAR;
    mVehRouteDirections[step] =
        mVehRouteLinks[step]->DiceLinkLaneEnum(fleet, origin, sim.random.random3600(), 3600);
}

void TVehicle::SetRouteSpeeds() {
    if (!mVehRouteLinks[1]) return;
    const TCApproach& approach = Link().app();
    mHWFactor = approach.appHeadway;
    if (Link().node.IsIntersection()) {
        const TCLaneGroup* group = approach.GetLaneGroup(RouteDirection(1));
        mHWFactor = group ? OverridableValue(group->mFheadwayFact) : 100;
    }
    if (mHWFactor < 1) mHWFactor = 100;

    mIslandSteps = {};
    mNextEntry = {};
    for (int step = 1; step <= kRouteSteps && mVehRouteLinks[step]; ++step) {
        const TLink& link = *mVehRouteLinks[step];
        const DirectionEnum direction = mVehRouteDirections[step];
        mVehRouteLinksSpeed[step] =
            std::max(types.GetSpeedFactor(mDriverType) * link.GetLinkSpeed() / 100, 1.0);
        mVehRouteTurnSpeed[step] = std::max(link.GetTurnSpeed(direction, mDriverType), 1.0);
        mIslandSteps[step] =
            link.mBuiltOutgoingRTIsland && direction == link.app().FindRightestDirection();
    }
    mRouteChangeLaneDistances.BuildLaneChangeDistances(mVehRouteLinks, mVehRouteDirections,
                                                       types.mDriverTypes[mDriverType], motion);
}

// ---- tracing ----

RoutePosition TVehicle::TraceRoute(int step, double dist, int laneOffset) const {
    if (!mVehRouteLinks[step]) return {};
    const LaneChangeTable& table = mRouteChangeLaneDistances;
    const bool known = laneOffset == 0 && mNextEntry.curve && mNextEntry.fromLane == mLaneId &&
                       mNextEntry.choice == mDestLanesChoiceIndex;
    RoutePosition at{.link = &Link(), .dist = dist, .lane = mLaneId + laneOffset};
    if (known)
        at = {mVehRouteLinks[2], mNextEntry.curve, dist - mNextEntry.linkToLink, mNextEntry.lane,
              mNextEntry.nodePath};
    for (int from = known ? 2 : 1; from < step; ++from) {
        const DirectionEnum direction = mVehRouteDirections[from];
        const int sourceId =
            std::min(std::max(at.lane, table.LeftRouteLane(from)), table.RightRouteLane(from));
        const TLane* source = at.link->HasLane(sourceId) ? &at.link->Lane(sourceId) : nullptr;
        const int leftmost = source ? source->mMinDestLaneId[direction] : -1;
        if (leftmost < 0) return NoAllowableLane(*at.link);

        const bool chosen = from == 1 && sourceId == mLaneId;
        const int wanted = chosen ? leftmost + mDestLanesChoiceIndex
                                  : std::max(leftmost, table.LeftPositionLane(from + 1));
        at.lane = std::min(wanted, source->mMaxDestLaneId[direction]);
        at.nodePath = source->mDestCurveIds[direction][at.lane];
        if (at.nodePath < 0) return NoAllowableLane(*at.link);
        at.link = mVehRouteLinks[from + 1];
        at.curve = at.link->Lane(at.lane).mLaneEntryNodePaths[at.nodePath].get();
        at.dist -= at.curve->mSourceLaneEntryToDestLaneEntry;
        if (from == 1 && laneOffset == 0)
            mNextEntry = {at.curve,        at.curve->mSourceLaneEntryToDestLaneEntry,
                          int8_t(at.lane), int8_t(at.nodePath),
                          int8_t(mLaneId), uint8_t(mDestLanesChoiceIndex)};
    }
    return at;
}

RoutePosition TVehicle::NoAllowableLane(const TLink& link) const {
    sim.Log("Vehicle", "ID:" + std::to_string(mVehicleId) +
                           " Has no allowable lane. Node:" + std::to_string(link.mLinkNodeId) +
                           " Dir:" + kApproachNames[static_cast<size_t>(link.mLinkApproachId)]);
    sim.gScheduler.StopScheduler();
    return {};
}

int TVehicle::GetDownCurveDist() const {
    const TNodePathCurve* curve = GetRouteLinkPosition(2, Moment::EndOfTick).curve;
    return curve ? curve->mCurveLength : 0;
}

// ---- another way ----

// Where streets are full, those at the heads of the queues may wait for one another, and so may
// those who stand beside a queue because of a later turn. So they go wherever their own lane leads
// and there is room, rather to the right than to the left, and from there as others do.
void TVehicle::TakeAnotherWay() {
    const ByRouteStep<DirectionEnum> former = mVehRouteDirections;
    const TLink& link = Link();
    const int toNode = Nearest(link.DistanceToPathCurveEntry(mLaneId, false, mVehLinkDistance));
    for (int turn = LN_RIGHT_TURN_2; turn >= LN_U_TURN; --turn) {
        const TLink* next = link.NextLinkByDirection(turn);
        if (!next || !link.Lane(mLaneId).Serves(turn) || link.mVolumes.BothFleets(turn) == 0)
            continue;
        mVehRouteDirections[1] = static_cast<DirectionEnum>(turn);
        for (int step = 2; step <= kRouteSteps; ++step) {
            SetRouteLink(step);
            DiceRouteDirection(step);
        }
        SetRouteSpeeds();
        if (!InDirectionToRTI(1) && MandatoryLaneDecision(toNode) == 0 && HasRoomDownstream(1))
            return UnApprove(1);
    }
    mVehRouteDirections = former;
    for (int step = 2; step <= kRouteSteps; ++step) SetRouteLink(step);
    SetRouteSpeeds();
    ChooseDestLane(LaneChoice::ByRoute);
}

// ---- the lane on the next link ----

void TVehicle::ChooseDestLane(LaneChoice choice) {
    const DirectionEnum direction = mVehRouteDirections[1];
    if (!IsTurn(direction)) return;
    if (mLaneId < 0) {
        mDestLanesChoiceIndex = 0;
        return;
    }
    const TLane& lane = Link().Lane(mLaneId);
    const int first = lane.mMinDestLaneId[direction];
    int left = first, right = lane.mMaxDestLaneId[direction];
    const bool turnsRight = direction >= LN_RIGHT_TURN;
    const TLink* next = mVehRouteLinks[2];
    const bool keepsRight = next && (turnsRight || next->road.mMergeRightAddedLanesNumber > 0);
    if (left < right) {
        const LaneChangeTable& table = mRouteChangeLaneDistances;
        left = std::clamp(keepsRight ? table.LeftReachableLane(2) : table.LeftPositionLane(2), left,
                          right);
        right = std::clamp(keepsRight ? table.RightReachableLane(2) : table.RightPositionLane(2),
                           left, right);
    }
    int chosen = turnsRight ? right : left;
    if (left < right && choice == LaneChoice::ByCount && !keepsRight)
        chosen = NextLinkLaneChoiceByVehCount(first, left, right);
    if (chosen >= 0 || first < 0) mDestLanesChoiceIndex = chosen - first;
}

int TVehicle::NextLinkLaneChoiceByVehCount(int first_dest_lane_id, int min_dest_lane_id,
                                           int max_dest_lane_id) {
    constexpr int safeGap = 60;
    LaneCounts counts{};
    CountVehiclesByDestLane(counts, {.step = 2,
                                     .leftLane = min_dest_lane_id,
                                     .rightLane = max_dest_lane_id,
                                     .near = -10000,
                                     .far = mVehRouteLinksSpeed[2] * 5});
    int best = min_dest_lane_id;
    for (int lane = best + 1; lane <= max_dest_lane_id; ++lane)
        if (counts[lane] < counts[best]) best = lane;

    const int before = std::exchange(mDestLanesChoiceIndex, best - first_dest_lane_id);
    if (before == mDestLanesChoiceIndex) return best;
    TimeToStopBar(1); // the node will ask
    TNode& node = Link().node;
    const GapRequest request{.route_step = 1,
                             .required_gap_time = safeGap,
                             .required_priority = MAIN_PRIORITY,
                             .update_app_dir = false};
    const bool refused =
        (node.IsIntersection() &&
         static_cast<TIntersection&>(node).VehHasConflict(*this, request)) ||
        (RouteStepIsApproved(1) && mVehSpeed - SpeedForRouteStep(2, mVehSpeed) > motion.FIRM_DECEL);
    if (!refused) return best;
    mDestLanesChoiceIndex = before;
    return -1;
}

void TVehicle::CountVehiclesByDestLane(LaneCounts& counts, CountedStretch stretch) const {
    const TLink* link = mVehRouteLinks[stretch.step];
    if (!link) return;
    const double limit = mVehRouteLinksSpeed[stretch.step];
    const int left = std::max(stretch.leftLane, 0),
              right = std::min(stretch.rightLane, link->mLinkLanesNumberAtExit - 1);
    IndexedArray<double, 0, kMaxLanes> slowest;
    for (int lane = left; lane <= right; ++lane) {
        counts[lane] = 0;
        slowest[lane] = limit;
    }
    const auto count = [&](const TVehicle& other, int lane) {
        ++counts[lane];
        slowest[lane] = std::min(slowest[lane], other.mVehSpeed);
    };

    const TVehicle* from = stretch.step == 1 ? mNextVeh : link->FirstSortedVeh();
    for (const TVehicle* other = from; other && other->mVehLinkDistance <= stretch.far;
         other = other->mNextVeh)
        if (const int lane = other->HeadedLane();
            other->mVehLinkDistance > stretch.near && lane >= left && lane <= right)
            count(*other, lane);

    bool reachesBeyond = stretch.far > link->mInputLinkLength;
    for (int step = stretch.step + 1; reachesBeyond && step <= stretch.step + 2; ++step) {
        reachesBeyond = false;
        for (int lane = left; lane <= right; ++lane) {
            const RoutePosition at = GetRouteLinkPosition(step, Moment::Now, lane - mLaneId);
            if (!at.link) break;
            const double remaining = stretch.far - (mVehLinkDistance - at.dist);
            for (const TVehicle* other = at.link->FirstSortedVeh();
                 other && other->mVehLinkDistance <= remaining; other = other->mNextVeh)
                if (other->mVehLinkDistance > at.dist && other->HeadedLane() == at.lane)
                    count(*other, lane);
            reachesBeyond |= remaining > at.link->mInputLinkLength;
        }
    }

    for (int lane = left; lane <= right; ++lane)
        if (counts[lane] > 0 && slowest[lane] < limit)
            counts[lane] *= Nearest(10 * (limit - slowest[lane]) / limit);
}

} // namespace quillon
