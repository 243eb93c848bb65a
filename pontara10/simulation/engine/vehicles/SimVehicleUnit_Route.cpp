#include "SimIntersectionUnit.h"
#include "SimLaneGaps.h"
#include "SimSchedulerUnit.h"
#include "SimVehTypesUnit.h"

// How a vehicle chooses its way, and among the lanes of the next link.
namespace quillon {

void TVehicle::DiceRoute(int from) {
    mRoute.DiceRouteDirections(from, types.IsHeavyType(mVehicleType) ? FL_HV : FL_CAR);
    mRoute.SetRouteSpeeds(mDriverType);
}

void TVehicle::StopForLackOfLane(int step, VehicleRoute::Start start) const {
    while (!mRoute.PositionAt(--step, start).link) {} // up to where it still has one
    const TLink& link = *mRoute.mLinks[step];
    sim.Log("Vehicle", "ID:" + std::to_string(mVehicleId) +
                           " Has no allowable lane. Node:" + std::to_string(link.mLinkNodeId) +
                           " Dir:" + kApproachNames[static_cast<size_t>(link.mLinkApproachId)]);
    sim.gScheduler.StopScheduler();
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
    const VehicleRoute former = mRoute;
    const TLink& link = Link();
    const int toNode = Nearest(link.DistanceToPathCurveEntry(mLaneId, false, mVehLinkDistance));
    for (int turn = LN_RIGHT_TURN_2; turn >= LN_U_TURN; --turn) {
        const TLink* next = link.NextLinkByDirection(turn);
        if (!next || !link.Lane(mLaneId).Serves(turn) || link.mVolumes.BothFleets(turn) == 0)
            continue;
        mRoute.mDirections[1] = static_cast<DirectionEnum>(turn);
        DiceRoute(2);
        if (!InDirectionToRTI(1) &&
            mRoute.mChangeLaneDistances.MandatoryLaneDecision(mLaneId, toNode) == 0 &&
            HasRoomDownstream(1))
            return UnApprove(1);
    }
    mRoute = former;
    ChooseDestLane(LaneChoice::ByRoute);
}

// ---- the lane on the next link ----

LaneCounts CountVehiclesByDestLane(const TVehicle& v, CountedStretch stretch) {
    LaneCounts counts{};
    const TLink* link = v.mRoute.mLinks[stretch.step];
    if (!link) return counts;
    const double limit = v.mRoute.mLinksSpeed[stretch.step];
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

    const TVehicle* from = stretch.step == 1 ? v.mNextVeh : link->FirstSortedVeh();
    for (const TVehicle* other = from; other && other->mVehLinkDistance <= stretch.far;
         other = other->mNextVeh)
        if (const int lane = other->HeadedLane();
            other->mVehLinkDistance > stretch.near && lane >= left && lane <= right)
            count(*other, lane);

    bool reachesBeyond = stretch.far > link->mInputLinkLength;
    for (int step = stretch.step + 1; reachesBeyond && step <= stretch.step + 2; ++step) {
        reachesBeyond = false;
        for (int lane = left; lane <= right; ++lane) {
            const RoutePosition at =
                v.GetRouteLinkPosition(step, TVehicle::Moment::Now, lane - v.mLaneId);
            if (!at.link) break;
            const double remaining = stretch.far - (v.mVehLinkDistance - at.dist);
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
    return counts;
}

static int NextLinkLaneChoiceByVehCount(TVehicle& v, int first_dest_lane_id, int min_dest_lane_id,
                                        int max_dest_lane_id) {
    constexpr int safeGap = 60;
    const LaneCounts counts = CountVehiclesByDestLane(v, {.step = 2,
                                                          .leftLane = min_dest_lane_id,
                                                          .rightLane = max_dest_lane_id,
                                                          .near = -10000,
                                                          .far = v.mRoute.mLinksSpeed[2] * 5});
    int best = min_dest_lane_id;
    for (int lane = best + 1; lane <= max_dest_lane_id; ++lane)
        if (counts[lane] < counts[best]) best = lane;

    const int before = std::exchange(v.mRoute.mDestLanesChoiceIndex, best - first_dest_lane_id);
    if (before == v.mRoute.mDestLanesChoiceIndex) return best;
    v.TimeToStopBar(1); // the node will ask
    TNode& node = v.Link().node;
    const GapRequest request{.route_step = 1,
                             .required_gap_time = safeGap,
                             .required_priority = MAIN_PRIORITY,
                             .update_app_dir = false};
    const bool refused =
        (node.IsIntersection() && static_cast<TIntersection&>(node).VehHasConflict(v, request)) ||
        (v.RouteStepIsApproved(1) &&
         v.mVehSpeed - v.SpeedForRouteStep(2, v.mVehSpeed) > v.motion.FIRM_DECEL);
    if (!refused) return best;
    v.mRoute.mDestLanesChoiceIndex = before;
    return -1;
}

void TVehicle::ChooseDestLane(LaneChoice choice) {
    const DirectionEnum direction = mRoute.mDirections[1];
    if (!IsTurn(direction)) return;
    if (mLaneId < 0) {
        mRoute.mDestLanesChoiceIndex = 0;
        return;
    }
    const TLane& lane = Link().Lane(mLaneId);
    const int first = lane.mMinDestLaneId[direction];
    int left = first, right = lane.mMaxDestLaneId[direction];
    const bool turnsRight = direction >= LN_RIGHT_TURN;
    const TLink* next = mRoute.mLinks[2];
    const bool keepsRight = next && (turnsRight || next->road.mMergeRightAddedLanesNumber > 0);
    if (left < right) {
        const LaneChangeTable& table = mRoute.mChangeLaneDistances;
        left = std::clamp(keepsRight ? table.LeftReachableLane(2) : table.LeftPositionLane(2), left,
                          right);
        right = std::clamp(keepsRight ? table.RightReachableLane(2) : table.RightPositionLane(2),
                           left, right);
    }
    int chosen = turnsRight ? right : left;
    if (left < right && choice == LaneChoice::ByCount && !keepsRight)
        chosen = NextLinkLaneChoiceByVehCount(*this, first, left, right);
    if (chosen >= 0 || first < 0) mRoute.mDestLanesChoiceIndex = chosen - first;
}

} // namespace quillon
