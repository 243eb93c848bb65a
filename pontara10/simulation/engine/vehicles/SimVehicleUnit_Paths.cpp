#include "SimVehicleUnit.h"
#include "SimVehTypesUnit.h"

// Where a vehicle is on its way through a node, and when it will be at stop bars and crosswalks.
namespace quillon {

int TVehicle::CurNodePathPercCleared() const {
    return PercCleared(*mCurNodePath, Rear() + mVehSpeed / 2);
}

int TVehicle::PercCleared(const TNodePathCurve& path, double rear) const {
    const int usable = path.mCurveLength - 2 * motion.PATH_END_MARGIN;
    const double cleared = path.mSourceLaneExitToDestLaneEntry -
                           std::max(0, path.mLaneExitToNodePathEntry) - motion.PATH_END_MARGIN +
                           rear;
    if (cleared <= 0) return 0;
    return cleared >= usable ? 100 : Nearest(cleared * 100 / usable);
}

bool TVehicle::BeforeRTIStopZone() const {
    return VehOnRTI(mVehLinkDistance + motion.NEAR_STOPBAR_DIST);
}

void TVehicle::AddToDownLaneList() {
    if (!IsOnLane()) return;
    TLink& link = Link();
    if (mVehFlags.Has(VF_MERGE_LEFT)) link.mLanesWantingLeft |= 1u << mLaneId;
    if (mVehFlags.Has(VF_MERGE_RIGHT)) link.mLanesWantingRight |= 1u << mLaneId;

    const double keptClear = Rear() - motion.STANDSTILL_GAP;
    // who stands at the end of a queue may reach back into the node a little
    const int tolerated = mVehSpeed == 0 ? motion.STANDSTILL_GAP : 0;
    if (const TNodePathCurve* path = mCurNodePath;
        path && Rear() <= -path->mNodePathExitToLaneEntry - tolerated) {
        const int toEntry = path->mSourceLaneEntryToDestLaneEntry;
        // Round an island it is in nobody's way beyond the stop bar, unless another street lies
        // between.
        if (mIslandPath && CurNodePathDirection() == LN_RIGHT_TURN &&
            toEntry + Rear() > PathSource().mInputLinkLength)
            return;
        PathSource().AddDownLaneList(path->mSourceLaneId, {.position = toEntry + keptClear,
                                                           .speed = mVehSpeed,
                                                           .onIsland = OnRTIPathLane(),
                                                           .id = mVehicleId});
    } else if (link.mBuiltOutgoingRTIsland && !InDirectionToRTI(1)) {
        // it may stand where the island's way branches off
        const double toNode = link.DistanceToPathCurveEntry(mLaneId, false, Rear());
        if (toNode > link.RTSplitDist && toNode <= link.mDownRTIToNodeDist - link.mLinkExitToNode)
            link.AddDownLaneList(
                mLaneId,
                {.position = keptClear, .speed = mVehSpeed, .onIsland = true, .id = mVehicleId});
    }
}

// ---- stop bars ----

void TVehicle::CalcDistTimeToStopBar(int step, int lane, double dist) {
    const TLink& link = *mRoute.mLinks[step];
    const auto inLane = [&](int id) {
        return link.DistanceToPathCurveEntry(id, InDirectionToRTI(step), dist);
    };
    // Changing to the right it still stops at its old lane's line, and a sign must see it there
    // when that is the nearer one.
    double toStopBar = step == 1 && mLaneChangeTime10 > 0 ? std::min(inLane(lane), inLane(lane + 1))
                                                          : inLane(lane);
    if (step == 1 && InDirectionToRTI(1)) {
        if (const RoutePosition next = GetRouteLinkPosition(2, Moment::EndOfTick); next.curve) {
            toStopBar += next.curve->mCurveLength - std::abs(next.curve->mNodePathExitToLaneEntry);
            next.link->road.mRTICurveLength = next.curve->mCurveLength;
            next.link->road.mRTINodePathExitToLaneEntry = next.curve->mNodePathExitToLaneEntry;
            next.link->road.mRTIRTLaneStopFromLaneEntry = next.curve->mRTLaneStopFromLaneEntry;
        }
    } else if (step == 1 && VehOnRTI(dist))
        toStopBar = mIslandPath->mRTLaneStopFromLaneEntry - dist;

    mDistToStopBar[step] = toStopBar;
    mTimeToStopBar[step] = kNotEstimated;
}

// Along a step's link, with nothing in the way: up to the link's speed if there is room, and down
// to that of the turn.
static int TicksToStopBar(const TVehicle& v, int step, Speed from, Distance dist) {
    const double length = dist.value, start = from.value;
    if (length < 0) return 0;
    const double cruise = v.mRoute.mLinksSpeed[step],
                 turn = std::min(v.mRoute.mTurnSpeed[step], cruise);
    const double accel =
        std::max(v.types.GetMaxSpeedAccel(v.mVehicleType, v.mVehSpeed), v.motion.ACCEL_STEP);
    const double slowing = Nearest((cruise * cruise - turn * turn) / (20 * v.motion.NORMAL_DECEL));
    const double speedingUp = Nearest((cruise * cruise - start * start) / (20 * accel));
    if (slowing + speedingUp <= length)
        return Nearest((length - slowing - speedingUp) * 10 / cruise) +
               Nearest(20 * speedingUp / (cruise + start) + 20 * slowing / (cruise + turn));

    const auto ticksEndingAt = [=](double end) { return Nearest(length * 20 / (start + end)); };
    if (start > turn) return ticksEndingAt(turn);
    const double toTurnSpeed = (turn * turn - start * start) / (20 * accel);
    if (start < turn && Nearest(toTurnSpeed) >= length) {
        const auto speedAfter = [=](int ticks) { return std::max(start + ticks * accel, accel); };
        return ticksEndingAt(speedAfter(ticksEndingAt(speedAfter(ticksEndingAt(turn)))));
    }
    return Nearest((turn - start) / accel + (length - toTurnSpeed) * 10 / turn);
}

int TVehicle::EstimateTimeToStopBar(int step) {
    if (step == 1)
        return mTimeToStopBar[1] = TicksToStopBar(*this, 1, Speed{std::max(mVehSpeed, 0.0)},
                                                  Distance{mDistToStopBar[1]});
    const Distance along{mDistToStopBar[step] - mDistToStopBar[step - 1]};
    return mTimeToStopBar[step] =
               TimeToStopBar(step - 1) +
               TicksToStopBar(*this, step, Speed{mRoute.mTurnSpeed[step - 1]}, along);
}

// ---- crosswalks ----

static int TravelTimeTo(const TVehicle& v, Speed target, Distance dist) {
    const double top = target.value, speed = std::max(v.mVehSpeed, 0.0), tenfold = dist.value * 10;
    if (speed >= top) return Nearest(tenfold / top);
    const double accel = v.types.GetMaxSpeedAccel(v.mVehicleType, speed) / 2;
    const auto meanSpeedOver = [=](double ticks) {
        const double mean = accel * ticks / 2 + speed;
        return mean > top || mean == 0 ? (2 * top + speed) / 3 : mean;
    };
    return Nearest(tenfold /
                   meanSpeedOver(tenfold / meanSpeedOver(Nearest(tenfold / ((top + speed) / 2)))));
}

static int WidenedExitTime(int exit) { // in ticks
    if (exit > 80) return exit * 2;
    if (exit > 60) return exit * 3 / 2;
    if (exit > 30) return exit * 4 / 3;
    return exit > 10 ? exit * 11 / 10 : exit;
}

CrossingTimes WidenedForSafety(CrossingTimes times) {
    times.exit_time = WidenedExitTime(times.exit_time);
    if (times.enter_time > 10)
        times.enter_time = static_cast<int>(int64_t{times.enter_time} * 9 / 10);
    return times;
}

CrossingTimes TVehicle::GetPassPedCrossingTimes(Crosswalk crosswalk, Place place,
                                                int veh_route_step) const {
    constexpr int early = 5, late = 10;
    const int step = veh_route_step, margin = motion.PATH_END_MARGIN;
    const Speed speed{place == Place::InNode && step <= 1 ? mOrigTurnSpeed
                                                          : mRoute.mTurnSpeed[step]};
    const auto ticksFor = [&](double dist) { return TravelTimeTo(*this, speed, Distance{dist}); };
    CrossingTimes times;
    if (place == Place::InNode && crosswalk == Crosswalk::AtExit) {
        const int pathEnd = mCurNodePath ? -mCurNodePath->mNodePathExitToLaneEntry : 0;
        times = {std::max(ticksFor(pathEnd - margin - mVehLinkDistance) - early, 0),
                 ticksFor(-Rear()) + late, mLaneId};
    } else if (place == Place::InNode) {
        if (!mCurNodePath) return times;
        times.lane_id = mCurNodePath->mSourceLaneId;
        if (const double left = margin - mCurNodePath->mSourceLaneExitToDestLaneEntry - Rear();
            left > 0)
            times.exit_time = ticksFor(left) + late;
    } else if (crosswalk == Crosswalk::AtExit) {
        const RoutePosition before = GetRouteLinkPosition(step),
                            beyond = GetRouteLinkPosition(step + 1);
        if (!beyond.curve) return times;
        const int across = before.link->Lane(before.lane).mLaneExitToCurveEntryNegativeDist +
                           beyond.curve->mSourceLaneExitToDestLaneEntry;
        const int atStopBar = mTimeToStopBar[step];
        times = {atStopBar + std::max(ticksFor(across - margin) - early, 0),
                 atStopBar + ticksFor(mVehLength + across) + late, beyond.lane};
    } else {
        const int atStopBar = mTimeToStopBar[step];
        times = {atStopBar,
                 atStopBar + Nearest((mVehLength + margin) * 10 / mRoute.mTurnSpeed[1]) + late,
                 HeadedLane()};
    }
    return WidenedForSafety(times);
}

} // namespace quillon
