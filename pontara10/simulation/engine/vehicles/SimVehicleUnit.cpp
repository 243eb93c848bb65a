#include "SimVehicleUnit.h"
#include "SimNetManagerUnit.h"
#include "SimNodestUnit.h"
#include "SimVehTypesUnit.h"

// A vehicle's life: how it arrives, enters a lane, takes over its new position and passes from link
// to link.
namespace quillon {

TVehicle::TVehicle(SimContext& context, int id)
    : mVehicleId(Narrow<uint16_t>(id)), sim(context), types(context.gVehicleTypes),
      motion(context.motion) {}

TLink* TVehicle::FindLink(int node, int approach) const {
    return sim.gSimTerrain.Link(node, approach);
}

void TVehicle::TakeNodePath(int nodePath, const TLink& link) {
    const bool exists = link.HasLane(mLaneId) && nodePath >= 0 &&
                        nodePath < link.Lane(mLaneId).mLaneEntryCurvesNumber;
    mCurNodePath = exists ? link.Lane(mLaneId).mLaneEntryNodePaths[nodePath].get() : nullptr;
    mVehNodePathId = mCurNodePath ? nodePath : -1;
    mPathSource = mCurNodePath
                      ? FindLink(mCurNodePath->mPathNodeId, mCurNodePath->mSourceApproachId)
                      : nullptr;
    mIslandPath =
        mCurNodePath && mCurNodePath->kind == PathKind::RightTurnArc ? mCurNodePath : nullptr;
}

// ---- arriving ----

void TVehicle::create(TLink& link, int a_lane, Speed a_speed, Distance dist,
                      DirectionEnum direction, eFleet fl) {
    mVehCreateTime = sim.gSimTerrain.NetworkTime();
    mNodeId = Narrow<int16_t>(mLastNodeId = link.mLinkNodeId);
    mLinkId = Narrow<int8_t>(mLastLinkId = link.mLinkApproachId);
    mLaneId = Narrow<int16_t>(a_lane);
    mVehLinkDistance = dist.value;
    mNew = *this;

    const TVehicleTypes::Drawn drawn = types.RandomDriverAndVehType(fl, sim.random);
    mDriverType = drawn.driver;
    mVehicleType = drawn.type;
    mPayment = types.RandomPayment(mVehicleType, sim.random);
    mVehLength = types.GetVehLength(mVehicleType);

    mRoute.mLinks[1] = &link;
    mRoute.mDirections[1] = direction;
    DiceRoute(direction == LN_NONE ? 1 : 2);
    ChooseDestLane(LaneChoice::ByRoute);
    mVehSpeed = mMaxVehSpeed = types.GetSpeedFactor(mDriverType) * a_speed.value / 100;
    mOptionalLaneChangeTimer = NewOptionalLaneChangeTimer();
}

void TVehicle::computeInternals() {
    mNew = *this;
    mRouteNeighborVehs = {};
    if (mNodeId == 0) return;
    mRoute.mLinks[1] = FindLink(mNodeId, mLinkId);
    mRoute.FollowDirections();
    mRoute.SetRouteSpeeds(mDriverType);
    if (mCurNodePath)
        mOrigTurnSpeed =
            std::max(PathSource().GetTurnSpeed(CurNodePathDirection(), mDriverType), 1.0);
}

int TVehicle::NewOptionalLaneChangeTimer() const {
    const TDriverTypeInfo& driver = types.mDriverTypes[mDriverType];
    const int spread = Round(sim.random.Random(100) *
                                 (driver.AvgLaneChangeTime * driver.LaneChangeVariance) / 100.0 -
                             50);
    return static_cast<int>(spread / 100.0 + driver.AvgLaneChangeTime) * 10;
}

void TVehicle::AddToLink() {
    if (TLink* link = FindLink(mNodeId, mLinkId)) link->AddVehicleToLInk(mLaneId, *this);
}

// ---- entering a lane ----

// Somebody stands where the newcomer will be within a second, and must change into that lane: he
// would never get there if newcomers kept closing the gap.
static bool IsAwaitedBeside(const TVehicle& v, int lane) {
    const double reach = v.mVehLinkDistance + v.mVehSpeed + v.motion.STANDSTILL_GAP;
    for (const TVehicle* other = v.Link().FirstSortedVeh();
         other && other->mVehLinkDistance < reach + v.types.MAX_VEH_LENGTH10;
         other = other->mNextVeh)
        if (other->mVehSpeed < v.motion.STOP_SPEED && other->mVehFlags.Has(VF_LC_MAND) &&
            other->mLaneId + other->mVehFlags.WishedSide() == lane &&
            other->mVehLinkDistance > v.mVehLinkDistance && other->Rear() < reach)
            return true;
    return false;
}

static bool TryEntryLane(TVehicle& v, int lane, int headwayBonus) {
    const TLink& link = v.Link();
    double changeBy = link.mInputLinkLength - v.mRoute.mChangeLaneDistances.LaneChangeCost(1, lane);
    if (changeBy < v.mVehLinkDistance) changeBy = v.mVehLinkDistance + 1;
    double speed = std::min(
        v.mVehSpeed, std::sqrt(20 * v.motion.NORMAL_DECEL * (changeBy - v.mVehLinkDistance)));

    SIM_NeighborVehArray ahead;
    link.GetLinkVehicleAhead(ahead, {.lane = lane,
                                     .minDistance = v.mVehLinkDistance,
                                     .maxDistance = kFarthest,
                                     .ignoredId = v.mVehicleId});
    double freeUpTo = kFarthest;
    for (const TVehicle* leader : ahead) {
        if (!leader) continue;
        freeUpTo = std::min(freeUpTo, leader->Rear() - v.motion.STANDSTILL_GAP);
        speed = std::min(speed, leader->mVehSpeed);
    }
    if (freeUpTo < v.mVehLinkDistance) return false;
    speed = std::max(speed, v.motion.STOP_SPEED);
    const double headway =
        v.types.HeadwayAtSpeed(v.mDriverType, v.mRoute.mHWFactor, speed) - 20 + headwayBonus;
    if (freeUpTo - v.mVehLinkDistance < headway * speed / 100) return false;

    v.mVehSpeed = speed; // for the next lane and the next try too
    return !IsAwaitedBeside(v, lane) &&
           v.CanEnterLink(lane, v.motion.MAX_DECEL, TVehicle::Entering::AddingTraffic);
}

bool TVehicle::TryToEnter(bool traffic) {
    // ticks, after which any lane will do from which the route can still be followed
    constexpr int patience = 40;
    mNew = *this;
    mNewVehFlags = mVehFlags;
    const int now = sim.gSimTerrain.NetworkTime();
    if (now < mGreenReact || mGreenReact == 0) mGreenReact = now;
    const bool relaxed = traffic || now - mGreenReact > patience;
    const TLink& link = Link();
    const double reach =
        mLaneId == kWaitingTopLane ? link.mInputLinkLength : link.mInputLinkLength / 2;

    const auto isReachable = [&](int lane) {
        const int storage = link.Lane(lane).mLaneStorageLength;
        const LaneChangeDistances needed = mRoute.mChangeLaneDistances.At(1, lane);
        return (storage <= 0 || storage >= reach) &&
               reach >= (relaxed ? needed.third : needed.first);
    };

    int first = -1, last = -1;
    for (int lane = 0; lane < link.mLinkLanesNumberAtExit; ++lane)
        if (isReachable(lane)) {
            if (first < 0) first = lane;
            last = lane;
        }
    // Drivers spread over the lanes by their type: each accepts a slightly shorter headway in one
    // of them.
    const int preferred = first + Round(mDriverType * (last - first) / 10.0);
    const int inPreferred = first == last ? 0 : -2, elsewhere = mDriverType > 3 ? 4 : 8;
    for (int lane = std::max(first, 0); lane <= last; ++lane) {
        const int bonus = lane == preferred ? inPreferred : elsewhere;
        if (isReachable(lane) && TryEntryLane(*this, lane, bonus)) {
            mNew.mVehSpeed = mVehSpeed;
            mNew.mLaneId = lane;
            return true;
        }
    }
    mMaxVehSpeed = mVehSpeed;
    return false;
}

// ---- passing a node ----

void TVehicle::RememberLinkLeft() {
    mLastNodeId = mNodeId;
    mLinkBeforeLastId = std::exchange(mLastLinkId, mLinkId);
    mLastDir = mRoute.mDirections[1];
    mLastLaneId = mLaneId;
    const TLane& lane = Link().Lane(mLaneId);
    mLastMinDestLaneId = IsTurn(mLastDir) ? lane.mMinDestLaneId[mLastDir] : -1;
    mLastMaxDestLaneId = IsTurn(mLastDir) ? lane.mMaxDestLaneId[mLastDir] : -1;
}

namespace {

// Signals and wishes end at the node, and every approval becomes that of the step before.
sVehFlags FlagsBeyondNode(sVehFlags before, bool roundIsland) {
    constexpr uint32_t endAtNode = (1u << (VF_LANE_CALCED + 1)) - 1;
    sVehFlags flags = before.Without(sVehFlags::FromBits(endAtNode));
    if (before.Has(VF_APPROVED_1) && roundIsland) flags += VF_APPROVED_0;
    if (before.Has(VF_APPROVED_2)) {
        flags += VF_APPROVED_1;
        if (before.Has(VF_APPROVED_3))
            flags += VF_APPROVED_2;
        else if (before.Has(VF_COND_APPROVED_3))
            flags += VF_COND_APPROVED_2;
    } else if (before.Has(VF_COND_APPROVED_2))
        flags += VF_COND_APPROVED_1;
    return flags;
}

} // namespace

void TVehicle::EnterNodePath() {
    const RoutePosition next = GetRouteLinkPosition(2, Moment::EndOfTick);
    if (!next.curve) {
        mNew.mNodeId = 0;
        return;
    }
    mPrevLink = &Link();
    mDistToZero = next.curve->mSourceLaneEntryToDestLaneEntry -
                  Link().DistanceToPathCurveEntry(mLaneId, false, 0);
    mOrigTurnSpeed = mRoute.mTurnSpeed[1];
    mNewVehFlags = FlagsBeyondNode(mNewVehFlags, InDirectionToRTI(1));
    mNewVehFlags -= VF_WAITS_FOR_STREET;
    mNew.mNodeId = next.link->mLinkNodeId;
    mNew.mLinkId = next.link->mLinkApproachId;
    mNew.mLaneId = next.lane;
    mNew.mVehNodePathId = next.nodePath;
    mNew.mVehLinkDistance = next.dist;
    mNew.mVehLaneOffset = mLaneChangeTime10 = 0;
}

// ---- the end of the tick ----

static void CountOnNextLink(const TVehicle& v, int interval) {
    const TLink& next = *v.mRoute.mLinks[2];
    for (const auto* statistics :
         {&next.mDirectionsStatInfo[v.RouteDirection(2)],
          &next.mChangeDirectionsStatInfo[next.TurnIn(v.mLinkId)][v.RouteDirection(2)],
          &next.mLanesStatInfo[v.mNew.mLaneId]})
        (*statistics)->IncrementVehicleNumber(interval, false);
}

static void AddTickStatistics(const TVehicle& v, int interval, bool left, bool entering,
                              bool waiting) {
    TLink& link = v.Link();
    const double advance = v.mNew.mVehLinkDistance - v.mVehLinkDistance;
    const double moved = advance >= 0 ? advance : (v.mVehSpeed + v.mNew.mVehSpeed) / 20;
    TVehStatInfo tick{.tickVehCurSpeed = waiting ? 0 : v.mVehSpeed,
                      .tickVehMaxSpeed = v.mMaxVehSpeed,
                      .tickMovedDistance = waiting ? 0 : moved,
                      .tickVehAccel = waiting ? 0 : v.mNew.mVehSpeed - v.mVehSpeed,
                      .tickVehType = v.mVehicleType,
                      .tickWaitToEnter = waiting,
                      .tickExitLink = left,
                      .tickJustEntered = entering,
                      .tickExitNet = left && v.mNew.mNodeId == 0,
                      .tickAddStop = v.mNew.mVehSpeed < v.motion.STOP_SPEED && !v.mStopped};
    if (v.IsOnIsland() && !left) // has left its link, but waits for the turn at that link's end
        v.PathSource().AddLinkVehicleStat(interval, tick,
                                          {.direction = v.CurNodePathDirection(),
                                           .lastLinkId = v.mLinkBeforeLastId,
                                           .lane = v.CurNodePath()->mSourceLaneId});
    else
        link.AddLinkVehicleStat(interval, tick,
                                {.direction = v.RouteDirection(1),
                                 .lastLinkId = v.mLastLinkId,
                                 .lane = entering ? v.mNew.mLaneId : v.mLaneId});
    if (v.mVehSpeed < v.motion.STOP_SPEED && !waiting && v.mNewVehFlags.Has(VF_LN_QUEUE))
        link.AddLaneQueue(interval, v.HeadedLane(),
                          {.frontToLinkEnd = link.mInputLinkLength - v.mVehLinkDistance,
                           .vehicleLength = double(v.mVehLength)});
    if (left && v.mNew.mNodeId > 0) CountOnNextLink(v, interval);
}

void TVehicle::MoveToNewPos() {
    if (mNodeId == 0) return;
    const bool waiting = mLaneId < 0;
    const bool nodeChanged = mNodeId != mNew.mNodeId;
    const bool laneChanged = !nodeChanged && mLaneId != mNew.mLaneId;
    const bool entering = waiting && laneChanged;
    TLink& link = Link();

    if (nodeChanged || entering) link.RemoveVehicle(mLaneId, *this);
    if (mNew.mVehSpeed >= motion.GO_SPEED) mNewVehFlags -= VF_LN_QUEUE;
    if (sim.gSimTerrain.bRecording)
        AddTickStatistics(*this, sim.gSimTerrain.mCurSimulationInterval, nodeChanged, entering,
                          waiting);
    if (mNew.mVehSpeed <= motion.STOP_SPEED) mStopped = true;
    if (mNew.mVehSpeed >= motion.GO_SPEED) mStopped = false;
    if (mNew.mLaneId < 0) return;

    if (nodeChanged) RememberLinkLeft();
    if (nodeChanged || entering || mNew.mVehSpeed >= motion.GO_SPEED)
        mGreenReact = mAtLineSince = 0;
    VehicleState::operator=(mNew);
    mVehFlags = mNewVehFlags;
    if (mNodeId == 0) return;

    if (nodeChanged) {
        mRoute.PassNode();
        DiceRoute(kRouteSteps);
        TakeNodePath(mNew.mVehNodePathId, Link());
    } else if (laneChanged) {
        TakeNodePath(mNew.mVehNodePathId = -1, link);
        link.mLampsAreSeen = false;
    }

    if (nodeChanged || entering)
        Link().AddVehicleToLInk(mLaneId, *this);
    else if ((mNextVeh && mNextVeh->mVehLinkDistance < mVehLinkDistance) ||
             (mPrevVeh && mPrevVeh->mVehLinkDistance > mVehLinkDistance))
        link.Resort(*this);
    if (nodeChanged || laneChanged) ChooseDestLane(LaneChoice::ByRoute);
}

} // namespace quillon
