#include "SimIntersectionUnit.h"
#include "SimNetManagerUnit.h"
#include "SimVehTypesUnit.h"

// A vehicle's side of passing a node: whom it follows, where it lines up, and what it does with an
// approval.
namespace quillon {

namespace {

constexpr int kLongestApproval = 99; // ticks before the stop bar

constexpr eVehFlags StepFlag(eVehFlags ofStep0, int step) {
    return static_cast<eVehFlags>(ofStep0 + step);
}

constexpr sVehFlags FromStepOn(eVehFlags ofStep0, int step) {
    return sVehFlags::FromBits((0xFu << step & 0xFu) << ofStep0);
}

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
    mVehFlags += StepFlag(VF_APPROVED_0, step);
    mVehFlags -= StepFlag(VF_COND_APPROVED_0, step);
    if (step > 0) UpdateGapTimes(step);
    return true;
}

void TVehicle::CondApproveVeh(int veh_route_step) {
    if (veh_route_step > kApprovalSteps) return;
    mVehFlags -=
        FromStepOn(VF_APPROVED_0, veh_route_step) + FromStepOn(VF_COND_APPROVED_0, veh_route_step);
    mVehFlags += StepFlag(VF_COND_APPROVED_0, veh_route_step);
}

void TVehicle::UnApprove(int veh_route_step) {
    WithdrawApprovals(mVehFlags, std::min(veh_route_step, kApprovalSteps));
}

// Who has to stop at a node needs room before it, or must not pass the earlier ones either.
void TVehicle::WithdrawApprovals(sVehFlags& flags, int step) {
    flags -= FromStepOn(VF_APPROVED_0, step);
    for (int earlier = 1; earlier < step; ++earlier)
        if (!HasRoomDownstream(earlier)) {
            flags -= FromStepOn(VF_APPROVED_0, earlier);
            return;
        }
}

void TVehicle::CheckLeadersApproval(int step, double point) {
    for (const TVehicle* leader : mRouteNeighborVehs[step]) {
        if (!leader || leader->mVehLinkDistance > point) continue;
        if (step == 1 && OnRTIPathLane() && RouteStepIsApproved(0) && leader->OnRTIPathLane() &&
            !leader->RouteStepIsApproved(0))
            mNewVehFlags -= FromStepOn(VF_APPROVED_0, 0);
        if (step > kApprovalSteps || InDirectionToRTI(step)) continue;
        if ((NewRouteStepIsApproved(step) || RouteStepIsApproved(step)) &&
            mNewVehFlags.HasAny(FromStepOn(VF_APPROVED_0, step)) && !leader->RouteStepIsApproved(1))
            WithdrawApprovals(mNewVehFlags, step);
        if (RouteStepIsCondApproved(step) && !leader->RouteStepIsCondApproved(1))
            mNewVehFlags -= StepFlag(VF_COND_APPROVED_0, step);
    }
}

// ---- leaders ----

bool TVehicle::SetVehAsNeighbor(SIM_NeighborVehArray& neighbor_vehs, const Subject& subject) {
    constexpr double inLane = 0.375, overlapping = 0.75, countsAsInLane = 0.3; // lane widths
    double aside = Lateral() - (subject.lane + subject.lane_offset);
    if (!subject.use_detail && (aside == 0 || std::abs(aside) == 1))
        aside = countsAsInLane;
    else if (subject.veh_behind && IsTurn(mVehRouteDirections[1]) && Link().HasLane(mLaneId) &&
             Link().Lane(mLaneId).mMinDestLaneId[mVehRouteDirections[1]] >= subject.lane)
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

// `islandIsFree`: the vehicle is bound for an island, and nobody is between.
void TVehicle::FindLeaders(int step, const RoutePosition& at, bool toIsland, bool islandIsFree) {
    SIM_NeighborVehArray& leaders = mRouteNeighborVehs[step];
    if (step == 1) return FindSideNeighbours(leaders, at.lane, toIsland);
    if (!islandIsFree)
        return at.link->GetLinkVehicleAhead(leaders, {.lane = at.lane,
                                                      .minDistance = -kFarthest,
                                                      .maxDistance = kFarthest,
                                                      .ignoredId = mVehicleId,
                                                      .inDirectionToRTI = toIsland,
                                                      .pathId = at.nodePath});
    for (TVehicle* other = at.link->FirstSortedVeh(); other && !leaders[kSameLaneNeighbour];
         other = other->mNextVeh)
        if (other != this && other->mLaneId == at.lane && other->IsOnIsland())
            leaders[kSameLaneNeighbour] = other;
}

// ---- lining up ----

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
        FindLeaders(step, at, toIsland, islandIsFree);
        if (step > kApprovalSteps || (step > 1 && !RouteStepIsApproved(step - 1))) break;
        LineUp(step, *at.link, toIsland);
        if ((!RouteStepIsApproved(step) && !InDirectionToRTI(step)) ||
            TimeToStopBar(step) > kLongestApproval)
            break;
    }
    if (route_step == 1 && mCurNodePath && !OnRTIPathLane() && Rear() < 0) {
        ReportPathPercCleared();
        ClearReadyPedestriansOnPath();
    }
}

void TVehicle::LineUp(int step, TLink& link, bool toIsland) {
    if (RouteStepIsApproved(step) && TimeToStopBar(step) > kLongestApproval) UnApprove(step);
    if (step == 1 && IsOnIsland() && !mRTI_Approve_No_Conflict)
        link.mPorkChopVehList.AddListVehInfo(mVehicleId, 1, CurNodePathDirection());

    const DirectionEnum direction = mVehRouteDirections[step];
    if (RouteStepIsApproved(step)) {
        link.mApprovedVehList.AddListVehInfo(mVehicleId, step, direction);
        if (!IsTurn(direction) || InDirectionToRTI(step) || !link.node.IsIntersection()) return;
        ReportNodePathTime(step);
        ClearReadyPedestriansAhead(step);
        return;
    }

    if (mDistToStopBar[step] >= motion.NEAR_STOPBAR_DIST && mVehSpeed <= motion.GO_SPEED) return;
    const auto waits = [](const TVehicle* leader) {
        return leader && !leader->RouteStepIsApproved(1);
    };
    if ((toIsland || std::ranges::none_of(mRouteNeighborVehs[step], waits)) &&
        TimeToStopBar(step) < motion.MAX_GAP_TIME)
        link.mPendingVehList.AddListVehInfo(mVehicleId, step, direction);
}

// ---- what the node learns ----

void TVehicle::ReportNodePathTime(int step) const {
    const TLink& link = *mVehRouteLinks[step];
    IntersectionAtEndOf(link)->mGaps.UpdateNodePathTime(
        link.mLinkApproachId, mVehRouteDirections[step], mTimeToStopBar[step]);
}

void TVehicle::ReportPathPercCleared() const {
    if (TIntersection* node = IntersectionAtEndOf(PathSource()))
        node->mGaps.UpdatePathPercCleared(CurNodePathSourceAppId(), CurNodePathDirection(),
                                          CurNodePathPercCleared());
}

void TVehicle::ClearReadyPedestriansOnPath() const {
    HoldBackPedestrians(PathSource(), CurNodePathDirection(), Place::InNode, 1);
}

void TVehicle::ClearReadyPedestriansAhead(int step) const {
    HoldBackPedestrians(*mVehRouteLinks[step], mVehRouteDirections[step], Place::BeforeNode, step);
}

// Who stands at the curb doesn't step out in front of a vehicle that is under way.
void TVehicle::HoldBackPedestrians(TLink& source, DirectionEnum direction, Place place,
                                   int step) const {
    constexpr int near = 50, nearOnCircle = 30; // ticks
    if (const TIntersection* node = IntersectionAtEndOf(source);
        !node || !node->mPedestriansAreReady)
        return;
    const bool slowOnCircle = place == Place::InNode && source.node.kind == DrawnKind::Circle &&
                              mVehSpeed < 2 * motion.GO_SPEED;
    for (const Crosswalk crosswalk : {Crosswalk::AtEntry, Crosswalk::AtExit}) {
        const bool atExit = crosswalk == Crosswalk::AtExit;
        TLink* link =
            atExit ? source.node.GetLink(source.road.mDestinationApproachIds[direction]) : &source;
        if (!SomebodyIsReady(link)) continue;
        const CrossingTimes own = GetPassPedCrossingTimes(crosswalk, place, step);
        if (own.enter_time > (slowOnCircle ? nearOnCircle : near)) continue;
        LinkPedestrians& pedestrians = link->mPedestrians;
        for (const int way : {SIM_LEFT_TO_RIGHT, SIM_RIGHT_TO_LEFT}) {
            const auto theirs =
                pedestrians.GetPedEnterExitLaneTime(way, SIM_READY_PED, own.lane_id, atExit, true);
            if (own.exit_time >= theirs.entry && theirs.exit >= own.enter_time)
                pedestrians.mPedestrianIsReady[way] = false;
        }
    }
}

} // namespace quillon
