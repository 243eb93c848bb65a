#include "SimNetManagerUnit.h"
#include "SimSignalUnit.h"
#include "SimVehTypesUnit.h"

// A vehicle's side of passing a node: whom it follows, where it lines up, and what it does with an
// approval.
namespace quillon {

namespace {

constexpr int kLongestApproval = 99; // ticks before the stop bar
constexpr int kLongWait = 1200;      // ticks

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

// ---- who may enter a node, and who goes first ----
//
// Who may stand beyond it without being in anybody's way: on a street, behind those who will stop
// there. Where streets are drawn as two, or stop signs follow each other closely, several nodes are
// one crossing, and on the short links inside it everybody may be in the way. So whoever enters
// that has its place on each link up to the first one behind it, and those inside can pass one
// another wherever signs and signals hold them. Then nobody inside waits for anybody else inside,
// and the way out is free.
//
// Who has waited for two minutes goes first, the longest one before the others: the next place in
// its street is kept for it, also while it has red, and the next turn in a crossing while it has
// not. Who stands before a full street takes another way after a minute, if its lane has one.

double TVehicle::RearWhenHeld(const RoutePosition& at) const {
    return at.link->DistanceToPathCurveEntry(at.lane, false, 0) - motion.gStopZoneDist - mVehLength;
}

// On that step's link, over the first half of the path of one who has come from the same lane
bool TVehicle::IsHeldBefore(const TNodePathCurve& path, int step) const {
    if (RouteStepIsApproved(step)) return false;
    const RoutePosition held = GetRouteLinkPosition(step);
    return held.curve &&
           held.curve->mSourceLaneEntryToDestLaneEntry + RearWhenHeld(held) -
                   motion.STANDSTILL_GAP <
               path.mSourceLaneEntryToCurveEntry + path.mSourceLaneExitToDestLaneEntry / 2.0;
}

// Room for a vehicle on the link beyond a node
class RoomDownstream {
public:
    enum class Asks { FromOutside, InsideCrossing };

    RoomDownstream(const TVehicle& vehicle, int routeStep, const RoutePosition& beyond,
                   int vehiclesInNode, Asks asks)
        : v(vehicle), motion(vehicle.motion), from(*v.mVehRouteLinks[routeStep]),
          direction(v.mVehRouteDirections[routeStep]), path(*beyond.curve), link(*beyond.link),
          lane(beyond.lane), ownRoom(v.mVehLength + motion.STANDSTILL_GAP),
          extra(beyond.curve->mNodePathExitToLaneEntry + vehiclesInNode * ownRoom), need(ownRoom),
          space(std::max<double>(link.mInputLinkLength + extra, ownRoom)),
          cleared(link.mIsInsideCrossing ? v.PercCleared(path, v.RearWhenHeld(beyond)) : 100) {
        if (asks == Asks::FromOutside)
            HeedThoseLetIn();
        else // the others have counted with it
            for (const TLink* feeder : from.node.Links()) HeedApproved(*feeder, Way::NextLink);
    }

    bool IsThere() {
        constexpr int mostAhead = 3;
        return !inTheWay && !isPromised && ahead <= mostAhead && need <= space && FitsInto(lane) &&
               (!someGoRight || FitsInto(lane + 1)) && (!someGoLeft || FitsInto(lane - 1));
    }

    bool IsFull() const { return !inTheWay; }

    // A queue that leaves room for nobody counts as reaching the link's entry.
    void NoteFullLane() const {
        const SIM_NetworkTerrain& terrain = v.sim.gSimTerrain;
        if (endOfQueue && terrain.bRecording && endOfQueue->mVehSpeed < motion.STOP_SPEED &&
            endOfQueue->mVehFlags.Has(VF_LN_QUEUE) && ownRoom >= space)
            link.AddLaneQueue(terrain.mCurSimulationInterval, fullLane,
                              {.frontToLinkEnd = link.mInputLinkLength - motion.QUEUE_GAP_DIST,
                               .vehicleLength = double(motion.QUEUE_GAP_DIST)});
    }

private:
    enum class Way { NextLink, OutOfCrossing };

    void HeedThoseLetIn() {
        for (const TNode* node : from.node.Crossing())
            for (const TLink* feeder : node->Links())
                if (feeder->mIsInsideCrossing)
                    for (const TVehicle* inside = feeder->FirstSortedVeh(); inside;
                         inside = inside->mNextVeh) {
                        if (inside->mCurNodePath && inside->Rear() < 0)
                            HeedTailOf(*inside, 0, inside->PathSource(),
                                       inside->CurNodePathDirection());
                        HeedWayOf(*inside, 1, Way::OutOfCrossing);
                    }
                else {
                    HeedApproved(*feeder, Way::OutOfCrossing);
                    HeedImpatient(*feeder);
                }
    }

    void HeedApproved(const TLink& feeder, Way way) {
        for (const TVehInfo& entry : feeder.mApprovedVehList)
            HeedWayOf(*v.sim.gSimTerrain.GetNetworkVehicle(entry.vehID), entry.mVehRouteStep, way);
    }

    void HeedImpatient(const TLink& feeder) {
        for (const TVehInfo& entry : feeder.mPendingVehList) {
            const TVehicle& other = *v.sim.gSimTerrain.GetNetworkVehicle(entry.vehID);
            if (entry.mVehRouteStep != 1 || other.RouteStepIsApproved(1) ||
                !other.HasWaitedLong() ||
                (v.mGreenReact != 0 && v.mGreenReact <= other.mGreenReact))
                continue;
            const RoutePosition next = other.GetRouteLinkPosition(2);
            if (other.mVehFlags.Has(VF_WAITS_FOR_STREET))
                isPromised |= next.link == &link && next.lane == lane;
            else if (!HasRed(feeder, other))
                HeedWayOf(other, 1, Way::OutOfCrossing);
        }
    }

    // Others see its green at once, or the quicker ones would always be there before it.
    static bool HasRed(const TLink& approach, const TVehicle& first) {
        if (approach.node.kind != DrawnKind::Signalised) return false;
        const auto& shown =
            static_cast<const TSignalized&>(approach.node).drawn.mNodeTrafficSignals;
        return !kGreenSignals.Has(shown[approach.mLinkApproachId][first.mVehRouteDirections[1]]);
    }

    // From the node at the end of that step's link on
    void HeedWayOf(const TVehicle& other, int step, Way way) {
        for (; &other != &v && step < kRouteSteps && other.mVehRouteLinks[step + 1]; ++step) {
            const TLink& next = *other.mVehRouteLinks[step + 1];
            if (&next == &link) CountIfItWillStop(other, step + 1);
            if (way == Way::NextLink) return;
            const TLink& approach = *other.mVehRouteLinks[step];
            if (cleared < 100 && &approach.node == &from.node &&
                Node().PercToClear(approach, other.mVehRouteDirections[step], from, direction) >
                    cleared)
                inTheWay = true;
            if (!next.mIsInsideCrossing) return;
            HeedTailOf(other, step, approach, other.mVehRouteDirections[step]);
        }
    }

    // It would have to wait behind one who is held at the node after that step's.
    void HeedTailOf(const TVehicle& other, int step, const TLink& approach, DirectionEnum turn) {
        if (&approach.node != &from.node || other.RouteStepIsApproved(step + 1)) return;
        const RoutePosition held = other.GetRouteLinkPosition(step + 1);
        if (!held.curve) return;
        const bool follows = &approach == &from && turn != direction &&
                             held.curve->mSourceLaneId == path.mSourceLaneId;
        if (follows ? other.IsHeldBefore(path, step + 1)
                    : Node().PercToClear(from, direction, approach, turn) >
                          other.PercCleared(*held.curve, other.RearWhenHeld(held)))
            inTheWay = true;
    }

    const TIntersection& Node() const { return static_cast<const TIntersection&>(from.node); }

    void CountIfItWillStop(const TVehicle& other, int step) {
        if (other.RouteStepIsApproved(step) || other.GetRouteLinkPosition(step).lane != lane)
            return;
        need += other.mVehLength + motion.STANDSTILL_GAP;
        ++ahead;
        const int leftBays = link.road.mLeftStorageLanesNum,
                  rightBays = link.road.mRightStorageLanesNum;
        const LaneChangeTable& table = other.mRouteChangeLaneDistances;
        someGoRight |= rightBays > 0 && lane == link.mLinkLanesNumberAtExit - rightBays - 1 &&
                       lane < table.LeftRouteLane(step);
        someGoLeft |= leftBays > 0 && lane == leftBays && table.RightRouteLane(step) < lane;
    }

    bool FitsInto(int searched) {
        SIM_NeighborVehArray found;
        link.GetLinkVehicleAhead(found, {.lane = searched,
                                         .minDistance = -kFarthest,
                                         .maxDistance = double(need + v.types.MAX_VEH_LENGTH10),
                                         .ignoredId = v.mVehicleId});
        for (const TVehicle* last : found) {
            if (!last) continue;
            const double clear = last->ClearDistanceAhead(ahead + 1, need + 1 - extra);
            if (clear < link.mInputLinkLength) space = std::min(space, clear + extra);
            if (space >= need) continue;
            endOfQueue = last;
            fullLane = searched;
            return false;
        }
        return true;
    }

    const TVehicle& v;
    const MotionConstants& motion;
    const TLink& from;
    const DirectionEnum direction;
    const TNodePathCurve& path;
    TLink& link;
    const int lane, ownRoom;
    const int extra; // before the lane's entry, where it may stand
    int need;
    double space;
    const int cleared;       // percent of its path in the node, when it is held at the next one
    bool inTheWay = false;   // somebody is, or it would be in somebody's
    bool isPromised = false; // to one who has waited longer
    int ahead = 0;           // let in, and bound to stop in the same lane
    bool someGoLeft = false, someGoRight = false; // of those, into a bay
    const TVehicle* endOfQueue = nullptr;         // what leaves it no room
    int fullLane = 0;
};

bool TVehicle::HasRoomDownstream(int step) {
    return AskForRoom(step) == Room::IsThere;
}

TVehicle::Room TVehicle::AskForRoom(int step) {
    // above it: with so many vehicles, less one, standing in the node
    constexpr int entersBlocked = 1;
    ChooseDestLane(LaneChoice::ByCount);
    for (int at = step; at < kRouteSteps; ++at) {
        const TLink* link = mVehRouteLinks[at];
        if (!link || link->node.kind == DrawnKind::Circle) return Room::IsThere;
        const TCLaneGroup* group = link->app().GetLaneGroup(mVehRouteDirections[at]);
        if (!group || group->mEnterBlockedIntersection == entersBlocked) return Room::IsThere;
        const int rule = group->mEnterBlockedIntersection;
        const RoutePosition beyond = GetRouteLinkPosition(at + 1);
        if (!beyond.curve) return Room::IsThere;
        const bool isInside = mVehRouteLinks[step]->mIsInsideCrossing;
        RoomDownstream room(*this, at, beyond, rule == 2 || rule == 3 ? rule - 1 : 0,
                            isInside ? RoomDownstream::Asks::InsideCrossing
                                     : RoomDownstream::Asks::FromOutside);
        if (!room.IsThere()) {
            room.NoteFullLane();
            return room.IsFull() && !beyond.link->mIsInsideCrossing ? Room::StreetIsFull
                                                                    : Room::IsTaken;
        }
        if (isInside || !beyond.link->mIsInsideCrossing) return Room::IsThere;
    }
    return Room::IsThere;
}

void TVehicle::WaitAtLine(Room room) {
    constexpr int patience = 600; // ticks
    const bool isImpatient = HasWaited(patience);
    mVehFlags -= VF_WAITS_FOR_STREET;
    if (room != Room::StreetIsFull) return;
    mVehFlags += VF_WAITS_FOR_STREET;
    if (isImpatient) TakeAnotherWay();
}

// Nobody is ahead, and the lane that it wants is full.
void TVehicle::WaitForLane() {
    const TVehicle* leader = mRouteNeighborVehs[1][kSameLaneNeighbour];
    if (leader && leader->Rear() < mVehLinkDistance + 2 * motion.STANDSTILL_GAP) return;
    if (HasWaited(kLongWait)) TakeAnotherWay();
}

// From the first call on, until it is under way again
bool TVehicle::HasWaited(int ticks) {
    const int now = sim.gSimTerrain.NetworkTime();
    if (mGreenReact == 0) mGreenReact = now;
    return now - mGreenReact > ticks && now % 10 == 0;
}

bool TVehicle::HasWaitedLong() const {
    return mGreenReact != 0 && sim.gSimTerrain.NetworkTime() - mGreenReact > kLongWait;
}

// ---- leaders ----

bool TVehicle::SetVehAsNeighbor(SIM_NeighborVehArray& neighbor_vehs, const Subject& subject) {
    constexpr double inLane = 0.375, overlapping = 0.75, countsAsInLane = 0.3; // lane widths
    double aside = Lateral() - (subject.lane + subject.lane_offset);
    if (!subject.use_detail && (aside == 0 || std::abs(aside) == 1))
        aside = countsAsInLane;
    else if (subject.veh_behind && IsTurn(mVehRouteDirections[1]) && Link().HasLane(mCurLaneId) &&
             Link().Lane(mCurLaneId).mMinDestLaneId[mVehRouteDirections[1]] >= subject.lane)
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
        if (other != this && other->mCurLaneId == at.lane && other->IsOnIsland())
            leaders[kSameLaneNeighbour] = other;
}

// ---- lining up ----

void TVehicle::UpdateGapTimes(int route_step) {
    if (!IsOnLane()) return;
    bool islandIsFree = InDirectionToRTI(1);
    if (islandIsFree) {
        FindSideNeighbours(mRouteNeighborVehs[1], mCurLaneId, true);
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
