#include "SimIntersectionUnit.h"
#include "SimNetManagerUnit.h"
#include "SimVehTypesUnit.h"

// A vehicle's side of passing a node: whom it follows, where it lines up, and what it does with an
// approval.
namespace quillon {

namespace {

constexpr int kLongestApproval = 99; // ticks before the stop bar

TIntersection* IntersectionAtEndOf(const TLink& link) {
    return link.node.IsIntersection() ? static_cast<TIntersection*>(&link.node) : nullptr;
}

bool SomebodyIsReady(const TLink* link) {
    return link && (link->mPedestrians.mPedestrianIsReady[SIM_LEFT_TO_RIGHT] ||
                    link->mPedestrians.mPedestrianIsReady[SIM_RIGHT_TO_LEFT]);
}

} // namespace

// ---- approvals ----

bool TVehicle::ApproveVeh(int veh_route_step) {
    const int step = veh_route_step;
    // it may have lost the one before in this very tick
    if (step > kApprovalSteps || (step > 1 && !RouteStepIsApproved(step - 1))) return false;
    if (step > 0) {
        const Room room = AskForRoom(step);
        if (room != Room::IsThere) {
            if (step == 1 && mVehSpeed == 0) WaitAtLine(room);
            return false;
        }
    }
    mVehFlags.Approve(step);
    if (step > 0) UpdateGapTimes(step);
    return true;
}

void TVehicle::CondApproveVeh(int veh_route_step) {
    if (veh_route_step <= kApprovalSteps) mVehFlags.CondApprove(veh_route_step);
}

void TVehicle::UnApprove(int veh_route_step) {
    WithdrawApprovals(mVehFlags, std::min(veh_route_step, kApprovalSteps));
}

// Who has to stop at a node needs room before it, or must not pass the earlier ones either.
void TVehicle::WithdrawApprovals(sVehFlags& flags, int step) {
    flags.UnApproveFrom(step);
    for (int earlier = 1; earlier < step; ++earlier)
        if (!HasRoomDownstream(earlier)) return flags.UnApproveFrom(earlier);
}

void TVehicle::CheckLeadersApproval(int step, double point) {
    for (const TVehicle* leader : mRouteNeighborVehs[step]) {
        if (!leader || leader->mVehLinkDistance > point) continue;
        if (step == 1 && OnRTIPathLane() && RouteStepIsApproved(0) && leader->OnRTIPathLane() &&
            !leader->RouteStepIsApproved(0))
            mNewVehFlags.UnApproveFrom(0);
        if (step > kApprovalSteps || InDirectionToRTI(step)) continue;
        if ((mNewVehFlags.IsApproved(step) || RouteStepIsApproved(step)) &&
            mNewVehFlags.IsApprovedFrom(step) && !leader->RouteStepIsApproved(1))
            WithdrawApprovals(mNewVehFlags, step);
        if (RouteStepIsCondApproved(step) && !leader->RouteStepIsCondApproved(1))
            mNewVehFlags.UnCondApprove(step);
    }
}

// ---- leaders ----

bool TVehicle::SetVehAsNeighbor(SIM_NeighborVehArray& neighbor_vehs, const Subject& subject) {
    constexpr double inLane = 0.375, overlapping = 0.75, countsAsInLane = 0.3; // lane widths
    double aside = Lateral() - (subject.lane + subject.lane_offset);
    if (!subject.use_detail && (aside == 0 || std::abs(aside) == 1))
        aside = countsAsInLane;
    else if (subject.veh_behind && IsTurn(mRoute.mDirections[1]) && Link().HasLane(mLaneId) &&
             Link().Lane(mLaneId).mMinDestLaneId[mRoute.mDirections[1]] >= subject.lane)
        aside = countsAsInLane;

    if (std::abs(aside) >= 1) return false;
    if (std::abs(aside) >= inLane) {
        const bool comesCloser = aside > 0 ? mLaneChangeTime10 < 0 && subject.lane_change_time >= 0
                                           : mLaneChangeTime10 > 0 && subject.lane_change_time <= 0;
        TVehicle*& slot = neighbor_vehs[aside > 0 ? kRightNeighbour : kLeftNeighbour];
        if (!slot && (std::abs(aside) < overlapping || comesCloser)) slot = this;
        return false;
    }
    if (neighbor_vehs[kSameLaneNeighbour]) return false;
    const auto hidesIt = [&](const TVehicle* nearer) {
        return nearer && std::abs(nearer->Lateral() - Lateral()) < overlapping;
    };
    if (!subject.use_detail ||
        (!hidesIt(neighbor_vehs[kLeftNeighbour]) && !hidesIt(neighbor_vehs[kRightNeighbour])))
        neighbor_vehs[kSameLaneNeighbour] = this;
    return true;
}

void TVehicle::FindSideNeighbours(SIM_NeighborVehArray& slots, int lane, bool toIsland) const {
    slots = {};
    if (!mNextVeh) return;
    const TLink& link = Link();
    const bool onIsland = IsOnIsland(), seesStreet = !onIsland || !BeforeRTIStopZone();
    const bool turnsAway =
        toIsland && link.HasLane(lane) && link.Lane(lane).Serves(RouteDirection(1));
    const double split =
        turnsAway ? link.DistanceToPathCurveEntry(lane, false, link.RTSplitDist) : kFarthest;
    const Subject subject{
        .lane = lane, .lane_offset = mVehLaneOffset, .lane_change_time = mLaneChangeTime10};
    for (TVehicle* other = mNextVeh; other; other = other->mNextVeh) {
        if (other->IsOnIsland() ? !onIsland : !seesStreet) continue;
        if (other->Rear() >= split && !other->InDirectionToRTI(1)) continue;
        // on the circle its table says who is ahead
        if (link.mExitingCircle && other->mVehLinkDistance <= 0) continue;
        if (other->SetVehAsNeighbor(slots, subject)) return;
    }
}

// ---- lining up ----

// Who stands at the curb doesn't step out in front of a vehicle that is under way.
static void HoldBackPedestrians(const TVehicle& v, TLink& source, DirectionEnum direction,
                                TVehicle::Place place, int step) {
    constexpr int near = 50, nearOnCircle = 30; // ticks
    if (const TIntersection* node = IntersectionAtEndOf(source);
        !node || !node->mPedestriansAreReady)
        return;
    const bool slowOnCircle = place == TVehicle::Place::InNode &&
                              source.node.kind == DrawnKind::Circle &&
                              v.mVehSpeed < 2 * v.motion.GO_SPEED;
    using enum TVehicle::Crosswalk;
    for (const TVehicle::Crosswalk crosswalk : {AtEntry, AtExit}) {
        const bool atExit = crosswalk == AtExit;
        TLink* link =
            atExit ? source.node.GetLink(source.road.mDestinationApproachIds[direction]) : &source;
        if (!SomebodyIsReady(link)) continue;
        const CrossingTimes own = v.GetPassPedCrossingTimes(crosswalk, place, step);
        if (own.enter_time > (slowOnCircle ? nearOnCircle : near)) continue;
        LinkPedestrians& pedestrians = link->mPedestrians;
        for (const int way : {SIM_LEFT_TO_RIGHT, SIM_RIGHT_TO_LEFT}) {
            const auto theirs =
                pedestrians.GetPedEnterExitLaneTime(way, SIM_READY_PED, own.lane_id, atExit, true);
            if (own.exit_time < theirs.entry || theirs.exit < own.enter_time) continue;
            pedestrians.mPedestrianIsReady[way] = false;
            pedestrians.mPedestrianYields[way] |= slowOnCircle;
        }
    }
}

// `islandIsFree`: the vehicle is bound for an island, and nobody is between.
static void FindLeaders(TVehicle& v, int step, const RoutePosition& at, bool toIsland,
                        bool islandIsFree) {
    SIM_NeighborVehArray& leaders = v.mRouteNeighborVehs[step];
    if (step == 1) return v.FindSideNeighbours(leaders, at.lane, toIsland);
    if (!islandIsFree)
        return at.link->GetLinkVehicleAhead(leaders, {.lane = at.lane,
                                                      .minDistance = -kFarthest,
                                                      .maxDistance = kFarthest,
                                                      .ignoredId = v.mVehicleId,
                                                      .inDirectionToRTI = toIsland,
                                                      .pathId = at.nodePath});
    for (TVehicle* other = at.link->FirstSortedVeh(); other && !leaders[kSameLaneNeighbour];
         other = other->mNextVeh)
        if (other != &v && other->mLaneId == at.lane && other->IsOnIsland())
            leaders[kSameLaneNeighbour] = other;
}

static void LineUp(TVehicle& v, int step, TLink& link, bool toIsland) {
    if (v.RouteStepIsApproved(step) && v.TimeToStopBar(step) > kLongestApproval) v.UnApprove(step);
    if (step == 1 && v.IsOnIsland() && !v.mRTI_Approve_No_Conflict)
        link.mPorkChopVehList.AddListVehInfo(v.mVehicleId, 1, v.CurNodePathDirection());

    const DirectionEnum direction = v.mRoute.mDirections[step];
    if (v.RouteStepIsApproved(step)) {
        link.mApprovedVehList.AddListVehInfo(v.mVehicleId, step, direction);
        if (!IsTurn(direction) || v.InDirectionToRTI(step) || !link.node.IsIntersection()) return;
        IntersectionAtEndOf(link)->mGaps.UpdateNodePathTime(link.mLinkApproachId, direction,
                                                            v.mTimeToStopBar[step]);
        return HoldBackPedestrians(v, link, direction, TVehicle::Place::BeforeNode, step);
    }

    if (v.mDistToStopBar[step] >= v.motion.NEAR_STOPBAR_DIST && v.mVehSpeed <= v.motion.GO_SPEED)
        return;
    const auto waits = [](const TVehicle* leader) {
        return leader && !leader->RouteStepIsApproved(1);
    };
    if ((toIsland || std::ranges::none_of(v.mRouteNeighborVehs[step], waits)) &&
        v.TimeToStopBar(step) < v.motion.MAX_GAP_TIME)
        link.mPendingVehList.AddListVehInfo(v.mVehicleId, step, direction);
}

void TVehicle::UpdateGapTimes(int route_step) {
    if (!IsOnLane()) return;
    bool islandIsFree = InDirectionToRTI(1);
    if (islandIsFree) {
        FindSideNeighbours(mRouteNeighborVehs[1], mLaneId, true);
        islandIsFree = !mRouteNeighborVehs[1][kSameLaneNeighbour] && GetUpCurve(2);
    }
    if (route_step == 1 && OnRTIPathLane() && !islandIsFree && !RouteStepIsApproved(0))
        PathSource().mPendingVehList.AddListVehInfo(mVehicleId, 0, CurNodePathDirection());

    for (int step = route_step; step <= kWatchedSteps; ++step) mRouteNeighborVehs[step] = {};
    for (int step = route_step; step <= kWatchedSteps; ++step) {
        const RoutePosition at = GetRouteLinkPosition(step);
        if (!at.link) break;
        CalcDistTimeToStopBar(step, at.lane, at.dist);
        const bool toIsland = islandIsFree || InDirectionToRTI(step);
        FindLeaders(*this, step, at, toIsland, islandIsFree);
        if (step > kApprovalSteps || (step > 1 && !RouteStepIsApproved(step - 1))) break;
        LineUp(*this, step, *at.link, toIsland);
        if ((!RouteStepIsApproved(step) && !InDirectionToRTI(step)) ||
            TimeToStopBar(step) > kLongestApproval)
            break;
    }
    if (route_step == 1 && mCurNodePath && !OnRTIPathLane() && Rear() < 0) {
        TLink& source = PathSource();
        if (TIntersection* node = IntersectionAtEndOf(source))
            node->mGaps.UpdatePathPercCleared(CurNodePathSourceAppId(), CurNodePathDirection(),
                                              CurNodePathPercCleared());
        HoldBackPedestrians(*this, source, CurNodePathDirection(), Place::InNode, 1);
    }
}

} // namespace quillon
