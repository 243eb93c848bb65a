#include "SimCircleUnit.h"
#include "SimLaneGaps.h"
#include "SimNetManagerUnit.h"
#include "SimVehTypesUnit.h"

// How fast a vehicle will be at the end of the tick.
namespace quillon {

namespace {

constexpr double Square(double value) {
    return value * value;
}

// Whom a driver lets in: the bold ones only those who must change lanes, the mildest everybody.
sVehFlags CourtesyMask(int boldness, eVehFlags merge) {
    if (boldness >= 6) return {merge, VF_LC_MAND, VF_LC_ANTIC};
    if (boldness >= 1) return {merge, VF_LC_ANTIC};
    return merge;
}

} // namespace

// ---- the laws ----

double TVehicle::LookAheadDist() const {
    return std::max(mVehSpeed, Link().GetLinkSpeed()) * 7;
}

double TVehicle::MaxSpeedToTarget(Speed target_speed, Distance dist_to_target) const {
    const double speed = mVehSpeed, target = target_speed.value, dist = dist_to_target.value;
    if (LookAheadDist() < dist) return speed + 3 * motion.ACCEL_STEP;
    if (dist < 0) return speed - motion.MAX_DECEL;

    double accel = 0;
    if (target >= motion.MOVING_TARGET_SPEED) {
        const double headway = types.HeadwayAtSpeed(mDriverType, mRoute.mHWFactor, speed);
        double spare = dist - speed * headway / 100;
        if (target < speed) spare += (Square(target) - Square(speed)) / (20 * motion.NORMAL_DECEL);
        // of the headway's distance
        const double thousandths = spare * 100000 / (std::max(speed, 1.0) * headway);
        accel = thousandths >= -300 ? thousandths * motion.MAX_DECEL * 2 / 3000
                                    : ((thousandths + 300) * 8 / 7000 - 0.2) * motion.MAX_DECEL;
    } else {
        const double room = dist - 2 * speed / 10 - 10;
        const auto couldStop = [&](int more) {
            return Square(speed + more * motion.ACCEL_STEP) < motion.NORMAL_DECEL * 20 * room;
        };
        int steps = 0;
        while (steps < 3 && couldStop(steps + 1)) ++steps;
        accel = steps * motion.ACCEL_STEP;
        if (accel == 0) {
            const double braking = dist - speed / 10 - 10;
            accel = braking <= 0 ? -motion.MAX_DECEL : -Square(speed) / (20 * braking);
        }
    }
    return std::max(speed + std::clamp(accel, -motion.MAX_DECEL, 3 * motion.ACCEL_STEP), 0.0);
}

double TVehicle::FollowSpeed(const TVehicle& leader, double ownPosition) const {
    return MaxSpeedToTarget(Speed{leader.mVehSpeed},
                            Distance{leader.Rear() - motion.STANDSTILL_GAP - ownPosition});
}

double TVehicle::getYellowStopDist10(double spd) const {
    return Square(spd) / (20 * types.GetYellowDecel(mDriverType)) + mVehSpeed / 10;
}

double TVehicle::MinStopDist10(double spd) const {
    return Square(spd) / (20 * motion.MAX_DECEL);
}

static double StopWithinSpeed(const TVehicle& v, double dist) {
    double speed = v.mVehSpeed + v.motion.QUICK_ACCEL;
    if (dist > 0)
        speed = std::min(std::sqrt(std::max(0.0, (dist - speed / 10) * 20 * v.motion.HARD_DECEL)),
                         speed);
    return std::max(v.mVehSpeed - v.motion.MAX_DECEL, speed);
}

static double DecelEnvelopeSpeed(const TVehicle& v, Distance dist, Speed target) {
    const double speed =
        dist.value > 0 ? std::sqrt(20 * v.motion.NORMAL_DECEL * dist.value + Square(target.value))
                       : target.value;
    return std::max(v.mVehSpeed - v.motion.FIRM_DECEL, speed);
}

// To where the island's way branches off, also for one who is not in its lane yet: further on there
// is no way to its stop line.
static double DistanceToIsland(const VehicleRoute& route, int step, int lane, double dist) {
    const LaneChangeTable& table = route.mChangeLaneDistances;
    return route.mLinks[step]->DistanceToPathCurveEntry(
        std::min(std::max(lane, table.LeftRouteLane(step)), table.RightRouteLane(step)), true,
        dist);
}

// ---- the limits along the route ----

// Lowers a speed by all that one step of the route asks for. Each limit answers whether the speed
// is still above what the vehicle could brake to in this tick; once it is not, the rest needn't be
// asked.
class RouteStepSpeed {
public:
    RouteStepSpeed(TVehicle& vehicle, int routeStep, const RoutePosition& position,
                   double reachable)
        : v(vehicle), motion(vehicle.motion), step(routeStep), at(position), link(*position.link),
          toIsland(vehicle.InDirectionToRTI(routeStep)), longest(vehicle.types.MAX_VEH_LENGTH10),
          floor(std::max(vehicle.mVehSpeed - motion.MAX_DECEL, 0.0)),
          look(reachable + Square(reachable) / (20 * motion.NORMAL_DECEL)), speed(reachable) {}

    double Find() {
        if (KeepLinkSpeedAndLeaders() && StopAtStopBar() && FollowIntoNode() && MergeInNode() &&
            FollowInsideNode() && TakeTheTurn() && BeCourteous() && MakeLaneChangeInTime())
            LookThroughNode();
        return std::max(speed, floor);
    }

private:
    bool Limit(double limit) {
        speed = std::min(speed, limit);
        return speed > floor;
    }
    bool SlowForLaneChange() {
        return Limit(std::max(v.mVehSpeed - motion.HARD_DECEL, motion.CRAWL_SPEED));
    }
    double ToPathEnd() const { return -at.curve->mNodePathExitToLaneEntry - at.dist; }
    int IslandSetback() const { return link.mDownRTIToNodeDist - link.mLinkExitToNode; }

    bool KeepLinkSpeedAndLeaders() {
        const double wanted = v.mRoute.mLinksSpeed[step];
        if (wanted < speed)
            Limit(at.curve && ToPathEnd() > 0
                      ? std::sqrt(Square(wanted) + 20 * motion.NORMAL_DECEL * ToPathEnd())
                      : wanted);
        const double point = at.dist + look + longest;
        const bool anyLeader = LeaderSpeedLimit(point);
        if (anyLeader) v.CheckLeadersApproval(step, point);
        return speed > floor;
    }

    bool LeaderSpeedLimit(double point) {
        // Who changes lanes at a walking pace creeps past those in the lane that it leaves.
        const bool creeps = v.mLaneChangeTime10 != 0 && v.mVehSpeed <= motion.STOP_SPEED;
        bool any = false;
        for (const TVehicle* leader : v.mRouteNeighborVehs[step]) {
            if (!leader || leader->mVehLinkDistance > point) continue;
            any = true;
            const bool passed = creeps && leader->mVehLaneOffset == 0 &&
                                (v.mLaneChangeTime10 < 0) == (leader->mLaneId > at.lane);
            const double behind = v.FollowSpeed(*leader, at.dist);
            Limit(passed ? std::max(behind, motion.STOP_SPEED) : behind);
        }
        return any;
    }

    bool StopAtStopBar() {
        toNode = toIsland ? DistanceToIsland(v.mRoute, step, at.lane, at.dist) - IslandSetback()
                          : link.DistanceToPathCurveEntry(at.lane, false, at.dist);
        if (toIsland || toNode >= look || !IsTurn(v.mRoute.mDirections[step]) ||
            v.RouteStepIsApproved(step) || v.TimeToStopBar(step) >= motion.MAX_GAP_TIME)
            return true;
        return Limit(v.RouteStepIsCondApproved(step) ? StopWithinSpeed(v, toNode)
                                                     : v.MaxSpeedToStop(toNode));
    }

    // Behind one who has left the same lane, wherever that is bound, over the first half of the
    // path
    bool FollowIntoNode() {
        if (step != 1 || longest + look + IslandSetback() <= toNode ||
            v.mRouteNeighborVehs[1][kLeftNeighbour])
            return true;
        const DownLaneVehicles::Vehicle ahead = link.GetDownLaneList(at.lane, at.dist);
        const TNodePathCurve* path = ahead.position > 0 ? v.GetUpCurve(2) : nullptr;
        if (!path || path->mSourceLaneEntryToDestLaneEntry - ahead.position <=
                         path->mSourceLaneExitToDestLaneEntry / 2)
            return true;
        return Limit(v.MaxSpeedToTarget(Speed{ahead.speed}, Distance{ahead.position - at.dist}));
    }

    // Where another lane leads into the same one beyond the node: at the stop bar it must be behind
    // whoever is ahead of it there and doesn't stand to change lanes.
    bool MergeInNode() {
        if (step != 1 || toIsland || toNode >= look || !v.RouteStepIsApproved(1)) return true;
        const RoutePosition beyond = v.GetRouteLinkPosition(2);
        for (const TVehicle* other = v.mNextVeh; other && beyond.link; other = other->mNextVeh) {
            if (other->mLaneId == at.lane || !other->RouteStepIsApproved(1) ||
                other->WaitsToChangeLanes())
                continue;
            const RoutePosition theirs = other->GetRouteLinkPosition(2);
            if (theirs.link != beyond.link || theirs.lane != beyond.lane) continue;
            const double room =
                theirs.dist - other->mVehLength - motion.STANDSTILL_GAP - beyond.dist;
            const double behind = v.MaxSpeedToTarget(Speed{other->mVehSpeed}, Distance{room});
            if (!Limit(std::max(behind, v.MaxSpeedToStop(toNode)))) return false;
        }
        return true;
    }

    bool FollowInsideNode() {
        if (step != 1 || !at.curve || at.dist >= 0) return true;
        const TNodePathCurve& path = *at.curve;
        const TLink& source = v.PathSource();
        const double position = path.mSourceLaneEntryToDestLaneEntry + at.dist;
        const DownLaneVehicles::Vehicle ahead =
            source.GetDownLaneList(path.mSourceLaneId, position);
        const double intoNode =
            ahead.position - (path.mLaneExitToNodePathEntry + source.mInputLinkLength);
        if (ahead.position <= 0 || intoNode >= path.mSourceLaneExitToDestLaneEntry / 2) return true;
        if (Limit(v.MaxSpeedToTarget(Speed{ahead.speed}, Distance{ahead.position - position})))
            return true;
        if (speed == 0) v.mNewVehFlags -= VF_APPROVED_0;
        return false;
    }

    bool TakeTheTurn() {
        if (!at.curve || ToPathEnd() < 0) return true;
        const TNodePathCurve& path = *at.curve;
        Limit(GetVehPathSpeed(path, v, step, Distance{at.dist}, Speed{floor}, v.sim));
        const double turnSpeed = step == 1 ? v.mOrigTurnSpeed : v.mRoute.mTurnSpeed[step - 1];
        const double toCurve =
            path.mSourceLaneEntryToCurveEntry - (path.mSourceLaneEntryToDestLaneEntry + at.dist);
        if (turnSpeed < speed) Limit(DecelEnvelopeSpeed(v, Distance{toCurve}, Speed{turnSpeed}));
        const double toIslandStop = path.mRTLaneStopFromLaneEntry - at.dist;
        if (path.kind == PathKind::RightTurnArc && !v.RouteStepIsApproved(step - 1) &&
            toIslandStop > 0)
            Limit(v.MaxSpeedToStop(toIslandStop));
        return speed > floor;
    }

    // Fits into the lane that it wants, and lets in those who want its own.
    bool BeCourteous() {
        const int wish = step == 1 ? v.mNewVehFlags.WishedSide() : 0;
        if (wish == 0 && (link.mLanesWantingLeft | link.mLanesWantingRight) == 0) return true;
        NeighbourYield yield(v, speed);
        if (wish != 0 && speed >= SlowestForWish())
            yield.YieldToLaneVehicles(at.lane + wish, {}, wish > 0);

        const int lane = step == 1 ? v.HeadedLane() : at.lane;
        for (const int side : {-1, 1}) {
            if (side == wish || !link.HasLane(lane + side)) continue;
            const eVehFlags towardsUs = side < 0 ? VF_MERGE_RIGHT : VF_MERGE_LEFT;
            if (step == 1)
                yield.YieldToLaneVehicles(lane + side, CourtesyMask(v.mDriverType, towardsUs),
                                          side > 0);
            else
                yield.YieldToLaneVehiclesOnLink(
                    link, lane + side, CourtesyMask(v.mDriverType - 1, towardsUs), at.dist);
        }
        slowed = yield.slowed;
        return Limit(yield.limit);
    }

    double SlowestForWish() const {
        if (v.mNewVehFlags.Has(VF_LC_MAND)) return floor;
        if (v.mNewVehFlags.Has(VF_LC_ANTIC)) return 2 * motion.CRAWL_SPEED;
        return v.mRoute.mLinksSpeed[1] * 2 / 3;
    }

    bool MakeLaneChangeInTime() {
        const LaneChangeTable& table = v.mRoute.mChangeLaneDistances;
        const bool changing = step == 1 && v.mVehLaneOffset > 0;
        if (slowed && speed > motion.CRAWL_SPEED) {
            const int cost = table.LaneChangeCost(step, changing ? v.HeadedLane() : at.lane);
            if (cost > 0 && at.dist + look >= link.mInputLinkLength - cost && !SlowForLaneChange())
                return false;
        }
        if (!changing) return true;

        double room =
            toNode - table.LaneChangeCost(1, v.mLaneChangeTime10 >= 0 ? at.lane + 1 : at.lane);
        if (room < 0) room = 1;
        double clearUpTo = link.mInputLinkLength;
        for (const TVehicle* leader : v.mRouteNeighborVehs[1])
            if (leader)
                clearUpTo = std::min(clearUpTo, leader->ClearDistanceAhead(1, at.dist + look + 1));
        if (clearUpTo > at.dist) room = std::min(room, clearUpTo - at.dist);
        const double needed = (motion.LANE_CHANGE_TICKS + v.mLaneChangeTime10) / 10 * v.mVehSpeed;
        return room <= 0 || room > look || needed <= room || SlowForLaneChange();
    }

    void LookThroughNode() {
        const bool passes = step <= kApprovalSteps && (toIsland || v.mNewVehFlags.IsApproved(step));
        if (passes && longest + look > toNode && IsTurn(v.mRoute.mDirections[step]) &&
            Square(speed) / (20 * motion.NORMAL_DECEL) >= toNode - longest)
            Limit(v.SpeedForRouteStep(step + 1, speed));
    }

    TVehicle& v;
    const MotionConstants& motion;
    const int step;
    const RoutePosition& at;
    const TLink& link;
    const bool toIsland;
    const int longest;
    const double floor;
    const double look; // a second at the reachable speed, and a gentle stop from it
    double speed;
    double toNode = 0;
    bool slowed = false; // for somebody in another lane
};

double TVehicle::SpeedForRouteStep(int step, double reachable) {
    const RoutePosition at = GetRouteLinkPosition(step);
    return at.link ? RouteStepSpeed(*this, step, at, reachable).Find() : reachable;
}

// ---- for the statistics ----

static double UnconstrainedSpeed(const TVehicle& v) {
    double speed =
        std::min(v.mRoute.mLinksSpeed[1],
                 v.mMaxVehSpeed + v.types.GetMaxSpeedAccel(v.mVehicleType, v.mMaxVehSpeed));
    if (v.RouteDirection(1) != LN_THRU)
        speed = std::min(
            speed, DecelEnvelopeSpeed(v, Distance{v.Link().mInputLinkLength - v.mVehLinkDistance},
                                      Speed{v.mRoute.mTurnSpeed[1]}));
    if (v.CurNodePath() &&
        v.mVehLinkDistance < std::min(0, -v.CurNodePath()->mNodePathExitToLaneEntry))
        speed = std::min(speed, v.mOrigTurnSpeed);
    return speed;
}

static bool IsInQueue(const TVehicle& v) {
    if (v.mNew.mVehSpeed >= v.motion.STOP_SPEED) return false;
    if (v.Link().mInputLinkLength - v.mVehLinkDistance < v.motion.NEAR_STOPBAR_DIST) return true;
    return std::ranges::any_of(v.mRouteNeighborVehs[1], [&v](const TVehicle* leader) {
        return leader &&
               (leader->mVehFlags.Has(VF_LN_QUEUE) ||
                (leader->mVehSpeed == 0 && !v.OnRTIPathLane())) &&
               leader->Rear() - v.motion.QUEUE_GAP_DIST <= v.mVehLinkDistance;
    });
}

// ---- the tick ----

void TVehicle::Simulate() {
    if (!IsOnLane()) return;
    const TLink& link = Link();
    if (WaitsToChangeLanes()) WaitForLane();
    mNew = *this;
    mNewVehFlags = mVehFlags;
    if (!IsTurn(mRoute.mDirections[1])) mNewVehFlags += VF_APPROVED_1;
    AdvanceLaneChange();
    AskAnewFromNewLane();

    if (mVehSpeed < 0) mVehSpeed = 0;
    mNew.mVehSpeed =
        SpeedForRouteStep(1, mVehSpeed + types.GetMaxSpeedAccel(mVehicleType, mVehSpeed));
    if (mNew.mVehSpeed < 0.1) mNew.mVehSpeed = 0;
    if (mVehSpeed < 0.1) mVehSpeed = 0;
    if (!IsOnIsland()) mWait_RT_Stopbar = mHas_Made_RT_Stop = mRTI_Approve_No_Conflict = false;
    // held up after its release, it needs a new one
    if (!mNewVehFlags.IsApproved(0)) mRTI_Approve_No_Conflict = false;
    if (!mWait_RT_Stopbar)
        mNew.mVehLinkDistance = mVehLinkDistance + (mVehSpeed + mNew.mVehSpeed) / 20;

    if (mNew.mVehSpeed == 0) {
        mNewVehFlags -= VF_COND_APPROVED_1;
        // it would hold up whoever has to let it into the other lane
        if (mNewVehFlags.Has(VF_LC_MAND)) mNewVehFlags.UnApproveFrom(1);
    }
    if (mVehSpeed - motion.NORMAL_DECEL / 2 > mNew.mVehSpeed || mNew.mVehSpeed < motion.STOP_SPEED)
        mNewVehFlags += VF_BREAK;
    else
        mNewVehFlags -= VF_BREAK;
    if (sim.gSimTerrain.bRecording) {
        mMaxVehSpeed = UnconstrainedSpeed(*this);
        if (!mVehFlags.Has(VF_LN_QUEUE) && IsInQueue(*this)) mNewVehFlags += VF_LN_QUEUE;
    }

    if (mRoute.mDirections[1] == LN_SINK && mNew.mVehLinkDistance > link.mInputLinkLength / 2)
        mNew.mNodeId = 0;
    const double toNode =
        InDirectionToRTI(1) ? DistanceToIsland(mRoute, 1, mLaneId, mNew.mVehLinkDistance)
                            : link.DistanceToPathCurveEntry(mLaneId, false, mNew.mVehLinkDistance);
    if (toNode < 0) EnterNodePath();
}

} // namespace quillon
