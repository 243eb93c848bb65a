#include "SimNetManagerUnit.h"
#include "SimSignalUnit.h"
#include "SimVehTypesUnit.h"

// Who may enter a node, and who goes first.
//
// Streets may be drawn as two, one for each direction, and stop signs may follow each other
// closely. Then several nodes are one crossing, and on the short links inside it everybody may be
// in the way:
//
//                      |      ^
//                      v      |
//     main street  <---[ node 2 ]---<---
//                      |      ^
//                      v      |        inside the crossing there is hardly room for a car
//                      |      |
//     main street  >---[ node 1 ]--->---
//                      |      ^
//                      v      |
//                     side street
//
// 1. Whoever enters a node has its place beyond it, behind those who will stop there (`FitsInto`).
// 2. Whoever enters a crossing has its place on each link up to the first one behind the crossing
//    (`AskForRoom`).
// 3. Those inside can pass one another wherever signs and signals hold them: nobody will stop with
//    its tail in another's way (`HeedWayOf`), nor behind another's tail (`HeedTailOf`). So nobody
//    inside waits for anybody else inside, and the way out is free.
// 4. Who has waited for two minutes goes first, the longest one before the others
//    (`HeedImpatient`): the next place in its street is kept for it, also while it has red, and the
//    next turn in a crossing while it has not.
// 5. Who has stood before a full street for a minute, or before a crossing for four, takes another
//    way, if its lane has one (`WaitAtLine`), and so does who has waited for a full lane for two
//    (`WaitForLane`).
namespace quillon {

static constexpr int kLongWait = 1200; // ticks

static double RearWhenHeld(const TVehicle& v, const RoutePosition& at) {
    return at.link->DistanceToPathCurveEntry(at.lane, false, 0) - v.motion.gStopZoneDist -
           v.mVehLength;
}

// Whether this vehicle, held at the end of that step's link, stands over the first half of the path
// that another one takes from the same lane.
static bool IsHeldBefore(const TVehicle& v, const TNodePathCurve& path, int step) {
    if (v.RouteStepIsApproved(step)) return false;
    const RoutePosition held = v.GetRouteLinkPosition(step);
    return held.curve &&
           held.curve->mSourceLaneEntryToDestLaneEntry + RearWhenHeld(v, held) -
                   v.motion.STANDSTILL_GAP <
               path.mSourceLaneEntryToCurveEntry + path.mSourceLaneExitToDestLaneEntry / 2.0;
}

// Finds out whether a vehicle has room on the link beyond a node.
class RoomDownstream {
public:
    enum class Asks { FromOutside, InsideCrossing };

    RoomDownstream(const TVehicle& vehicle, int routeStep, const RoutePosition& beyond,
                   int vehiclesInNode, Asks asks)
        : v(vehicle), motion(vehicle.motion), from(*v.mRoute.mLinks[routeStep]),
          direction(v.mRoute.mDirections[routeStep]), path(*beyond.curve), link(*beyond.link),
          lane(beyond.lane), ownRoom(v.mVehLength + motion.STANDSTILL_GAP),
          extra(beyond.curve->mNodePathExitToLaneEntry + vehiclesInNode * ownRoom), need(ownRoom),
          space(std::max<double>(link.mInputLinkLength + extra, ownRoom)),
          cleared(link.mIsInsideCrossing ? v.PercCleared(path, RearWhenHeld(v, beyond)) : 100) {
        if (asks == Asks::FromOutside)
            HeedThoseLetIn();
        else // who comes from outside has left room for this vehicle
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
                        // Who still drives round leaves by himself; the queue in the street counts.
                        if (feeder->mExitingCircle && inside->mVehLinkDistance <= 0) continue;
                        if (inside->CurNodePath() && inside->Rear() < 0)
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

    // What counts is the signal, not whether the driver has reacted to it: quicker drivers would
    // always be there before a slow one.
    static bool HasRed(const TLink& approach, const TVehicle& first) {
        if (approach.node.kind != DrawnKind::Signalised) return false;
        const auto& shown =
            static_cast<const TSignalized&>(approach.node).drawn.mNodeTrafficSignals;
        return !kGreenSignals.Has(shown[approach.mLinkApproachId][first.mRoute.mDirections[1]]);
    }

    // Looks at the other's way from the node at the end of that step's link on.
    void HeedWayOf(const TVehicle& other, int step, Way way) {
        for (; &other != &v && step < kRouteSteps && other.mRoute.mLinks[step + 1]; ++step) {
            const TLink& next = *other.mRoute.mLinks[step + 1];
            if (&next == &link) CountRoomFor(other, step + 1);
            if (way == Way::NextLink) return;
            const TLink& approach = *other.mRoute.mLinks[step];
            if (cleared < 100 && &approach.node == &from.node &&
                Node().PercToClear(approach, other.mRoute.mDirections[step], from, direction) >
                    cleared)
                inTheWay = true;
            if (!next.mIsInsideCrossing) return;
            HeedTailOf(other, step, approach, other.mRoute.mDirections[step]);
        }
    }

    // The other is held at the node after that step's, and this vehicle would have to wait behind
    // it.
    void HeedTailOf(const TVehicle& other, int step, const TLink& approach, DirectionEnum turn) {
        if (&approach.node != &from.node || other.RouteStepIsApproved(step + 1)) return;
        const RoutePosition held = other.GetRouteLinkPosition(step + 1);
        if (!held.curve) return;
        const bool follows = &approach == &from && held.curve != &path &&
                             held.curve->mSourceLaneId == path.mSourceLaneId;
        // who goes round an island has left the others' way before the stop bar
        if (follows ? !other.InDirectionToRTI(step) && IsHeldBefore(other, path, step + 1)
                    : Node().PercToClear(from, direction, approach, turn) >
                          other.PercCleared(*held.curve, RearWhenHeld(other, held)))
            inTheWay = true;
    }

    const TIntersection& Node() const { return static_cast<const TIntersection&>(from.node); }

    void CountRoomFor(const TVehicle& other, int step) {
        const bool passes = other.RouteStepIsApproved(step);
        if ((passes && link.node.kind != DrawnKind::Bend) ||
            other.GetRouteLinkPosition(step).lane != lane)
            return;
        (passes ? beforeBend : need) += other.mVehLength + motion.STANDSTILL_GAP;
        if (passes) return;
        ++ahead;
        const int leftBays = link.road.mLeftStorageLanesNum,
                  rightBays = link.road.mRightStorageLanesNum;
        const LaneChangeTable& table = other.mRoute.mChangeLaneDistances;
        someGoRight |= rightBays > 0 && lane == link.mLinkLanesNumberAtExit - rightBays - 1 &&
                       lane < table.LeftRouteLane(step);
        someGoLeft |= leftBays > 0 && lane == leftBays && table.RightRouteLane(step) < lane;
    }

    bool FitsInto(int searched) {
        SIM_NeighborVehArray found;
        link.GetLinkVehicleAhead(
            found, {.lane = searched,
                    .minDistance = -kFarthest,
                    .maxDistance = double(beforeBend + need + v.types.MAX_VEH_LENGTH10),
                    .ignoredId = v.mVehicleId});
        for (const TVehicle* last : found) {
            if (!last) continue;
            const double clear = last->ClearDistanceAhead(ahead + 1, beforeBend + need + 1 - extra);
            if (clear < link.mInputLinkLength) space = std::min(space, clear + extra - beforeBend);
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
    const int extra; // the vehicle may also stand this far before the lane's entry
    int need;
    // of those who will pass the bend at the link's end, and need it where a queue reaches back
    // over that
    int beforeBend = 0;
    double space;
    const int cleared;       // percent of its path in the node, when the next node holds it
    bool inTheWay = false;   // another is in this vehicle's way, or this one would be in another's
    bool isPromised = false; // the place is kept for one who has waited longer
    int ahead = 0;           // vehicles let in before that will stop in the same lane
    bool someGoLeft = false, someGoRight = false; // some of these go on into a bay
    const TVehicle* endOfQueue = nullptr;         // the vehicle that leaves no room
    int fullLane = 0;
};

bool TVehicle::HasRoomDownstream(int step) {
    return AskForRoom(step) == Room::IsThere;
}

TVehicle::Room TVehicle::AskForRoom(int step) {
    // Higher rules let a vehicle in behind so many others, less one, that stand in the node.
    constexpr int entersBlocked = 1;
    ChooseDestLane(LaneChoice::ByCount);
    for (int at = step; at < kRouteSteps; ++at) {
        const TLink* link = mRoute.mLinks[at];
        if (!link) return Room::IsThere;
        const TCLaneGroup* group = link->app().GetLaneGroup(mRoute.mDirections[at]);
        if (!group || group->mEnterBlockedIntersection == entersBlocked) return Room::IsThere;
        const int rule = group->mEnterBlockedIntersection;
        const RoutePosition beyond = GetRouteLinkPosition(at + 1);
        if (!beyond.curve) return Room::IsThere;
        // Two roundabouts, each full of drivers who want to go to the other, would lock.
        if (link->node.kind == DrawnKind::Circle && beyond.link->node.kind != DrawnKind::Circle)
            return Room::IsThere;
        const bool isInside = mRoute.mLinks[step]->mIsInsideCrossing;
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

// The wait begins with the first call and ends when the vehicle is under way again.
static bool HasWaited(TVehicle& v, int ticks) {
    const int now = v.sim.gSimTerrain.NetworkTime();
    if (v.mGreenReact == 0) v.mGreenReact = now;
    return now - v.mGreenReact > ticks && now % 10 == 0;
}

void TVehicle::WaitAtLine(Room room) {
    constexpr int patience = 600, patienceAtCrossing = 2400; // ticks
    const int now = sim.gSimTerrain.NetworkTime();
    if (mAtLineSince == 0) mAtLineSince = now;
    const bool isImpatient = HasWaited(*this, patience), streetIsFull = room == Room::StreetIsFull;
    mVehFlags -= VF_WAITS_FOR_STREET;
    if (streetIsFull) mVehFlags += VF_WAITS_FOR_STREET;
    if (isImpatient && (streetIsFull || now - mAtLineSince > patienceAtCrossing)) TakeAnotherWay();
}

// For a vehicle that has nobody ahead but can't change lanes, as the lane that it wants is full.
void TVehicle::WaitForLane() {
    const TVehicle* leader = mRouteNeighborVehs[1][kSameLaneNeighbour];
    if (leader && leader->Rear() < mVehLinkDistance + 2 * motion.STANDSTILL_GAP) return;
    if (HasWaited(*this, kLongWait)) TakeAnotherWay();
}

bool TVehicle::HasWaitedLong() const {
    return mGreenReact != 0 && sim.gSimTerrain.NetworkTime() - mGreenReact > kLongWait;
}

} // namespace quillon
