#include "SimCircleUnit.h"
#include "SimNetManagerUnit.h"
#include "Wrapping.h"
#include <numbers>

namespace quillon {

namespace {

using std::numbers::pi;
constexpr int kHeedsPedestrians = 50; // ticks before the crosswalk of its exit

double Turn(double angle) { // 0 to 2 pi
    Mod(angle);
    return angle;
}
double Swing(double angle) { // -pi to pi
    ModPM(angle);
    return angle;
}

const TCircleNodePathCurve* CirclePath(const TNodePathCurve* path) {
    return path && path->kind == PathKind::Circle ? static_cast<const TCircleNodePathCurve*>(path)
                                                  : nullptr;
}

TVehInfo PlaceOnCircle(const TVehicle& veh, const TCircleNodePathCurve& path, double dist) {
    TVehInfo place{.vehID = veh.mVehicleId, .speed = veh.mVehSpeed, .length = veh.mVehLength};
    path.GetCirclePathVehInfo(dist, veh.mVehSpeed, veh.mVehLength, place);
    return place;
}

int HeadedLane(const TVehInfo& place) {
    return place.mVehListItemLane + place.mVehLaneChange;
}

// The leg whose exit one who enters has to cross at once; 0 when that is its own exit.
int CrossedExit(const ::TCircle& circle, const TVehInfo& place) {
    const int next = circle.mRightDirectAppId[place.mCircleEntryApproachId];
    return next == place.mCircleExitApproachId ? 0 : next;
}

bool MeetsPedestrians(const TLink* leg, const CrossingTimes& times, TVehicle::Crosswalk crosswalk,
                      bool aboutToStartToo) {
    const bool atExit = crosswalk == TVehicle::Crosswalk::AtExit;
    return leg && (!atExit || times.enter_time < kHeedsPedestrians) &&
           leg->mPedestrians.ConflictingWithPedestrian(times.enter_time, times.exit_time,
                                                       times.lane_id, atExit, aboutToStartToo);
}

// One who wants to enter, against where each of the others will be by then
class CircleEntry {
public:
    CircleEntry(const TCircle& roundabout, const TVehicle& vehicle, const TVehInfo& place,
                int timeToStopBar)
        : node(roundabout), circle(roundabout.circle), motion(roundabout.sim.motion), v(vehicle),
          own(place), ticks(timeToStopBar), radius(roundabout.InnerLaneRadius()),
          crossed(CrossedExit(circle, place)) {
        const double room = v.mVehLength + motion.STANDSTILL_GAP;
        const double speed =
            std::min<double>(circle.speedLimit, v.mVehSpeed + 20 * motion.QUICK_ACCEL);
        const double entry = circle.mEntryPointArcAngle[own.mCircleEntryApproachId];
        const double exit = circle.mAngleFromAdjacentNode[own.mCircleExitApproachId];
        tail = own.angle + room / radius;
        clearOfSameExit = Turn((room + 0.2 * speed) / radius);
        clearOfOtherExit =
            std::min(clearOfSameExit, std::max(Turn(own.angle - exit), Turn(entry - exit)));
        clearOfEntry = Turn(tail - entry) + room / radius;
    }

    bool IsInTheWay(const TVehInfo& other) const {
        const bool sameEntry = other.mCircleEntryApproachId == own.mCircleEntryApproachId;
        const bool keepsApart = HeadedLane(other) < own.mVehListItemLane ||
                                (sameEntry && other.mVehListItemLane != own.mVehListItemLane);
        if ((keepsApart && other.mCircleExitApproachId != crossed) ||
            other.mCircleExitApproachId == own.mCircleEntryApproachId)
            return false;

        const int slowest =
            Nearest((std::max(other.speed - ticks * motion.NORMAL_DECEL, 0.0) + other.speed) / 2);
        const double otherTail = Turn(
            other.angle + (other.length + motion.STANDSTILL_GAP - ticks * slowest / 10.0) / radius);
        if (Turn(otherTail - tail) < Sweep(other, otherTail) && MustBrake(other)) return true;
        if (other.bTailInExit) return false;
        const double lead = Turn(tail - otherTail);
        return lead < (other.mCircleExitApproachId == own.mCircleExitApproachId
                           ? clearOfSameExit
                           : clearOfOtherExit) ||
               (lead < clearOfEntry && lead + 2 * other.speed / radius < clearOfEntry);
    }

private:
    // The arc that the other covers from its tail until two seconds after this one has entered, or
    // to its exit
    double Sweep(const TVehInfo& other, double otherTail) const {
        const double meanSpeed =
            (std::max(other.speed - ticks * motion.NORMAL_DECEL, other.speed / 2) + other.speed) /
            2;
        const double driven =
            Turn(otherTail - (other.angle - (ticks + 20) * meanSpeed / 10 / radius));
        if (other.mCircleExitApproachId == own.mCircleExitApproachId) return driven;
        const double exit = circle.mExitPointArcAngle[other.mCircleExitApproachId],
                     toExit = Turn(otherTail - exit);
        const bool hasLeft =
            other.bInExit || (toExit > 3 * pi / 2 && Turn(other.angle - exit) < pi / 2);
        return hasLeft ? 0 : std::min(toExit, driven);
    }

    bool MustBrake(const TVehInfo& other) const {
        const TVehicle& follower = node.Vehicle(other);
        const Distance behind{double(Nearest(radius * Swing(other.angle - own.angle)))};
        return follower.MaxSpeedToTarget(Speed{v.mVehSpeed}, behind) <
               std::max(follower.mVehSpeed - motion.HARD_DECEL, 1.0);
    }

    const TCircle& node;
    const ::TCircle& circle;
    const MotionConstants& motion;
    const TVehicle& v;
    const TVehInfo& own;
    const int ticks;
    const double radius;
    const int crossed;
    double tail = 0; // angles: of its tail with the gap behind, and how far ahead of that the
                     // others' tails must be
    double clearOfSameExit = 0, clearOfOtherExit = 0, clearOfEntry = 0;
};

// One who is on its way through the roundabout, behind the others of the table
class CircleFollowing {
public:
    CircleFollowing(const TCircle& roundabout, const TVehicle& vehicle,
                    const TCircleNodePathCurve& ownPath, double dist)
        : node(roundabout), circle(roundabout.circle), motion(roundabout.sim.motion), v(vehicle),
          path(ownPath), own(PlaceOnCircle(vehicle, ownPath, dist)) {
        const double radius = node.GetInsideRadius();
        const double toExit = Turn(own.angle - circle.mExitPointArcAngle[path.mExitApproachId]) +
                              motion.gVehicleLookDist / radius;
        look = std::min((3 * v.mVehSpeed + motion.gVehicleLookDist) / radius,
                        own.bInEntry ? std::max(toExit, pi) : std::min(toExit, 1.8 * pi));
    }

    // Nothing for one who is no leader
    std::optional<double> SpeedBehind(const TVehInfo& other) const {
        if (other.vehID == own.vehID) return {};
        double ahead = Swing(own.angle - other.angle);
        if (ahead < 0 || ahead > look ||
            (ahead == 0 && own.mVehListItemLane > other.mVehListItemLane))
            return {};
        if (!SharesWay(other)) return SpeedBeforeCrossing(other, ahead);
        if (own.bInEntry && other.bInExit &&
            own.mCircleEntryApproachId == other.mCircleExitApproachId && ahead < pi)
            ahead += 2 * pi;

        const int gap = GapTo(other, ahead);
        const bool sameLeg = own.mCircleEntryApproachId == other.mCircleEntryApproachId;
        if (own.bInEntry && other.bInEntry && sameLeg && gap <= 0) return {};
        const double speed = FollowSpeed(other, gap);
        const bool joining = own.bInEntry != other.bInEntry || (own.bInEntry && !sameLeg);
        const double toLine = joining ? AngleToWaitLine(other) : -1;
        return toLine >= 0
                   ? std::max(speed,
                              v.MaxSpeedToStop(Nearest(circle.CircleLaneCenterRadius(0) * toLine)))
                   : speed;
    }

private:
    int GapTo(const TVehInfo& other, double ahead) const {
        return Nearest(circle.CircleLaneCenterRadius(own.mVehListItemLane) * ahead - other.length -
                       motion.STANDSTILL_GAP);
    }
    double FollowSpeed(const TVehInfo& other, int gap) const {
        return gap < 0 ? 0 : v.MaxSpeedToTarget(Speed{other.speed}, Distance{double(gap)});
    }

    // Where one of the two leaves the circle across the lane in which the other drives on, whoever
    // is behind comes no further than that exit until the other is clear of it.
    std::optional<double> SpeedBeforeCrossing(const TVehInfo& other, double ahead) const {
        if (own.mVehListItemLane == other.mVehListItemLane) return {};
        const bool leaves = own.mVehListItemLane < other.mVehListItemLane;
        const TVehInfo &inner = leaves ? own : other, &outer = leaves ? other : own;
        if (!leaves && WaitsAcross(other, ahead))
            return FollowSpeed(other, GapToLeaving(other, ahead));
        if (!PassesExitOf(outer, inner) ||
            (inner.bTailInExit && (leaves || IsClearOf(inner, outer))))
            return {};
        const double toExit =
            circle.CircleLaneCenterRadius(outer.mVehListItemLane) *
                Swing(own.angle - circle.mExitPointArcAngle[inner.mCircleExitApproachId]) -
            motion.STANDSTILL_GAP;
        const double speed = FollowSpeed(other, GapTo(other, ahead));
        return toExit >= 0 ? std::max(speed, v.MaxSpeedToStop(toExit)) : speed;
    }

    // Somebody ahead stands in an exit that this one has reached, too, and is not bound for
    bool WaitsAcross(const TVehInfo& leaving, double ahead) const {
        return leaving.bInExit && leaving.mCircleExitApproachId != own.mCircleEntryApproachId &&
               leaving.mCircleExitApproachId != own.mCircleExitApproachId &&
               Turn(own.angle - circle.mExitPointArcAngle[own.mCircleExitApproachId]) > ahead &&
               !IsClearOf(leaving, own);
    }

    // With its tail, on its way to a later one
    bool PassesExitOf(const TVehInfo& outer, const TVehInfo& inner) const {
        if (inner.mCircleExitApproachId == outer.mCircleEntryApproachId) return false;
        const double tail =
            outer.angle + (outer.length + motion.STANDSTILL_GAP) /
                              double(circle.CircleLaneCenterRadius(outer.mVehListItemLane));
        const auto toExit = [&](const TVehInfo& of) {
            return Turn(tail - circle.mExitPointArcAngle[of.mCircleExitApproachId]);
        };
        return toExit(inner) < toExit(outer);
    }

    // From the middle of the circle to the tail of one who leaves; nothing before it has entered
    std::optional<PointInfoF> TailOf(const TVehInfo& leaving) const {
        const TVehicle& vehicle = node.Vehicle(leaving);
        if (!CirclePath(vehicle.CurNodePath())) return {};
        PointInfoF tail, direction;
        vehicle.CurNodePath()->GetCurveUpPoint(vehicle.Rear(), tail, direction);
        return PointInfoF{tail.x - circle.mNodePoint.x, tail.y - circle.mNodePoint.y};
    }

    // The tail has crossed the other's lane.
    bool IsClearOf(const TVehInfo& leaving, const TVehInfo& outer) const {
        const std::optional<PointInfoF> tail = TailOf(leaving);
        return tail && std::hypot(tail->x, tail->y) >
                           circle.CircleLaneCenterRadius(outer.mVehListItemLane) +
                               circle.mCircleLaneWidth / 2;
    }

    // It stands aslant on its way out, with its tail further back than its length says.
    int GapToLeaving(const TVehInfo& other, double ahead) const {
        const int gap = GapTo(other, ahead);
        const std::optional<PointInfoF> tail = TailOf(other);
        const double toTail = tail ? Swing(own.angle - std::atan2(tail->x, tail->y)) : -1;
        if (toTail < 0) return gap;
        return std::min(gap, Nearest(circle.CircleLaneCenterRadius(own.mVehListItemLane) * toTail -
                                     motion.STANDSTILL_GAP));
    }

    bool SharesWay(const TVehInfo& other) const {
        const bool sameExit = other.mCircleExitApproachId == own.mCircleExitApproachId;
        if (other.bTailInEntry && other.mCircleEntryApproachId == path.mExitApproachId)
            return false;
        if ((own.bInExit && (!sameExit || own.bInEntry)) ||
            (other.bTailInExit && !sameExit && own.mVehListItemLane != other.mVehListItemLane))
            return false;
        return (sameExit && node.Vehicle(other).mLaneId == path.mDestinLaneId) || LanesMeet(other);
    }

    bool LanesMeet(const TVehInfo& other) const {
        const int lane = own.mVehListItemLane, otherLane = other.mVehListItemLane;
        if (other.bTailInEntry && own.bInEntry)
            return own.mCircleEntryApproachId == other.mCircleEntryApproachId
                       ? lane == otherLane
                       : HeadedLane(own) >= otherLane;
        if (other.bTailInEntry)
            return own.mCircleExitApproachId == CrossedExit(circle, other) ||
                   HeadedLane(own) >= otherLane;
        if (own.bInEntry)
            return other.mCircleExitApproachId == CrossedExit(circle, own) ||
                   (HeadedLane(other) >= lane &&
                    (lane >= otherLane || otherLane < circle.mCircleLanesNumber));
        return lane == otherLane || HeadedLane(own) == otherLane || HeadedLane(other) == lane;
    }

    // Up to where the entry and the circle are apart it may drive on whatever the other does.
    double AngleToWaitLine(const TVehInfo& other) const {
        const int lane = own.mVehListItemLane;
        const double onCircle =
            Swing(own.angle - circle.mCircleWaitAngle[other.mCircleEntryApproachId][lane]);
        if (!own.bInEntry) return onCircle;
        const double onEntry =
            Swing(own.angle - circle.mEntryWaitAngle[own.mCircleEntryApproachId][lane]);
        if (!other.bTailInEntry) return onEntry;
        return std::max(onEntry, onCircle) < 0 ? pi / 2 : std::max(onEntry, onCircle);
    }

    const TCircle& node;
    const ::TCircle& circle;
    const MotionConstants& motion;
    const TVehicle& v;
    const TCircleNodePathCurve& path;
    const TVehInfo own;
    double look = 0; // an angle
};

} // namespace

// ---- the table ----

void TCircle::ClearGapTimes() {
    mCircleVehList.Clear();
    TIntersection::ClearGapTimes();
}

void TCircle::Track(const TVehicle& veh, const TNodePathCurve* path, double dist) {
    if (CirclePath(path))
        mCircleVehList.AddListVehInfo(veh.mVehicleId, 0, LN_NONE) =
            PlaceOnCircle(veh, *CirclePath(path), dist);
}

void TCircle::SetupTrackingTable() {
    const MotionConstants& motion = sim.motion;
    mCircleVehList.Clear();
    for (const TLink* link : Links()) {
        const TLink* leaving = link->GetReverseLink();
        for (const TVehicle* veh = leaving ? leaving->FirstSortedVeh() : nullptr;
             veh && veh->mVehLinkDistance < motion.gVehicleLookDist - motion.PATH_END_MARGIN;
             veh = veh->mNextVeh)
            if (veh->Rear() < -motion.PATH_END_MARGIN)
                Track(*veh, veh->CurNodePath(), veh->mVehLinkDistance);
        for (const TVehInfo& entry : link->mApprovedVehList) {
            const TVehicle& veh = Vehicle(entry);
            if (veh.mDistToStopBar[entry.mVehRouteStep] / GetInsideRadius() > pi) continue;
            const RoutePosition beyond = veh.GetRouteLinkPosition(entry.mVehRouteStep + 1);
            Track(veh, beyond.curve, beyond.dist);
        }
    }
}

// ---- entering ----

void TCircle::IncrementNodeTime() {
    for (TLink* link : Links())
        for (int index = link->mPendingVehList.Count() - 1; index >= 0; --index) {
            const TVehInfo entry = link->mPendingVehList.GetListVehInfo(index);
            if (IsReadyToEnter(Vehicle(entry), link->mLinkApproachId, entry.mVehRouteStep))
                Vehicle(entry).ApproveVeh(entry.mVehRouteStep);
        }
}

bool TCircle::IsReadyToEnter(const TVehicle& veh, int approach, int step) const {
    constexpr int rollingUp = 20; // ticks
    if (Control(approach) == UNSIGNAL_FREE) return true;
    const MotionConstants& motion = sim.motion;
    const double dist = veh.mDistToStopBar[step];
    const int ticks = veh.mTimeToStopBar[step];
    const bool rolls = Control(approach) == UNSIGNAL_YIELD && dist <= motion.NEAR_STOPBAR_DIST &&
                       ticks <= rollingUp && veh.mVehSpeed >= motion.STOP_SPEED;
    return (rolls || dist <= motion.gStopZoneDist) && !CircleEntryHasConflict(veh, step, ticks);
}

bool TCircle::CircleEntryHasConflict(const TVehicle& veh, int step, int timeToStopBar) const {
    const RoutePosition beyond = veh.GetRouteLinkPosition(step + 1);
    const TCircleNodePathCurve* path = CirclePath(beyond.curve);
    if (!path) return false;
    for (const auto crosswalk : {TVehicle::Crosswalk::AtEntry, TVehicle::Crosswalk::AtExit}) {
        const TLink* leg =
            GetLink(crosswalk == TVehicle::Crosswalk::AtEntry ? path->mSourceApproachId
                                                              : path->mExitApproachId);
        if (MeetsPedestrians(
                leg, veh.GetPassPedCrossingTimes(crosswalk, TVehicle::Place::BeforeNode, step),
                crosswalk, true))
            return true;
    }
    const TVehInfo place = PlaceOnCircle(veh, *path, beyond.dist);
    const CircleEntry entry(*this, veh, place, timeToStopBar);
    return std::ranges::any_of(mCircleVehList, [&](const TVehInfo& other) {
        return other.vehID != place.vehID && entry.IsInTheWay(other);
    });
}

// ---- driving round ----

double GetVehPathSpeed(const TNodePathCurve& path, const TVehicle& veh, int tn, Distance dist,
                       Speed minSpeed, const SimContext& sim) {
    constexpr double noLimit = 9999;
    const TCircleNodePathCurve* circlePath = CirclePath(&path);
    if (!circlePath) return noLimit;
    const auto& node = static_cast<const TCircle&>(*sim.gSimTerrain.Node(path.mPathNodeId));
    const CircleFollowing following(node, veh, *circlePath, dist.value);
    double speed = std::max(node.circle.speedLimit, 1);
    for (const TVehInfo& other : node.mCircleVehList)
        if (const std::optional<double> behind = following.SpeedBehind(other)) {
            speed = std::min(speed, *behind);
            if (speed <= minSpeed.value) return speed;
        }

    const double toCrosswalk =
        -path.mNodePathExitToLaneEntry - sim.motion.PATH_END_MARGIN - dist.value;
    constexpr auto atExit = TVehicle::Crosswalk::AtExit;
    if (toCrosswalk >= 0 &&
        MeetsPedestrians(node.GetLink(circlePath->mExitApproachId),
                         veh.GetPassPedCrossingTimes(atExit, TVehicle::Place::InNode, tn), atExit,
                         false))
        speed = std::min(speed, veh.MaxSpeedToStop(toCrosswalk));
    return speed;
}

} // namespace quillon
