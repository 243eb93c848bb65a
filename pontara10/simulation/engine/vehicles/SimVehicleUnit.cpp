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

    for (int step = 1; step <= kRouteSteps; ++step) {
        SetRouteLink(step);
        if (step == 1 && direction != LN_NONE)
            mVehRouteDirections[1] = direction;
        else
            DiceRouteDirection(step);
    }
    SetRouteSpeeds();
    ChooseDestLane(LaneChoice::ByRoute);
    mVehSpeed = mMaxVehSpeed = types.GetSpeedFactor(mDriverType) * a_speed.value / 100;
    mOptionalLaneChangeTimer = NewOptionalLaneChangeTimer();
}

void TVehicle::computeInternals() {
    mNew = *this;
    mRouteNeighborVehs = {};
    if (mNodeId == 0) return;
    for (int step = 1; step <= kRouteSteps; ++step) {
        SetRouteLink(step);
        DirectionEnum& direction = mVehRouteDirections[step];
        const TLink* link = mVehRouteLinks[step];
        if (IsTurn(direction) && !(link && link->NextLinkByDirection(direction)))
            direction = LN_EXIT; // a damaged history
    }
    SetRouteSpeeds();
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

bool TVehicle::LaneReachableAtDist(int lane, bool useThird, double dist) const {
    const int storage = Link().Lane(lane).mLaneStorageLength;
    if (storage > 0 && storage < dist) return false;
    const LaneChangeDistances needed = mRouteChangeLaneDistances.At(1, lane);
    return dist >= (useThird ? needed.third : needed.first);
}

bool TVehicle::TryToEnter(bool traffic) {
    constexpr int patience =
        40; // ticks, after which any lane will do from which the route can still be followed
    mNew = *this;
    mNewVehFlags = mVehFlags;
    const int now = sim.gSimTerrain.NetworkTime();
    if (now < mGreenReact || mGreenReact == 0) mGreenReact = now;
    const bool relaxed = traffic || now - mGreenReact > patience;
    const TLink& link = Link();
    const double reach =
        mLaneId == kWaitingTopLane ? link.mInputLinkLength : link.mInputLinkLength / 2;

    int first = -1, last = -1;
    for (int lane = 0; lane < link.mLinkLanesNumberAtExit; ++lane)
        if (LaneReachableAtDist(lane, relaxed, reach)) {
            if (first < 0) first = lane;
            last = lane;
        }
    // Drivers spread over the lanes by their type: each accepts a slightly shorter headway in one
    // of them.
    const int preferred = first + Round(mDriverType * (last - first) / 10.0);
    const int inPreferred = first == last ? 0 : -2, elsewhere = mDriverType > 3 ? 4 : 8;
    for (int lane = std::max(first, 0); lane <= last; ++lane) {
        const int bonus = lane == preferred ? inPreferred : elsewhere;
        if (LaneReachableAtDist(lane, relaxed, reach) && TryEntryLane(lane, bonus)) {
            mNew.mVehSpeed = mVehSpeed;
            mNew.mLaneId = lane;
            return true;
        }
    }
    mMaxVehSpeed = mVehSpeed;
    return false;
}

// Somebody stands where the newcomer will be within a second, and must change into that lane: he
// would never get there if newcomers kept closing the gap.
bool TVehicle::IsAwaitedBeside(int lane) const {
    const double reach = mVehLinkDistance + mVehSpeed + motion.STANDSTILL_GAP;
    for (const TVehicle* other = Link().FirstSortedVeh();
         other && other->mVehLinkDistance < reach + types.MAX_VEH_LENGTH10; other = other->mNextVeh)
        if (other->mVehSpeed < motion.STOP_SPEED && other->mVehFlags.Has(VF_LC_MAND) &&
            other->mLaneId + WishedSide(other->mVehFlags) == lane &&
            other->mVehLinkDistance > mVehLinkDistance && other->Rear() < reach)
            return true;
    return false;
}

bool TVehicle::TryEntryLane(int lane, int headwayBonus) {
    const TLink& link = Link();
    double changeBy = link.mInputLinkLength - mRouteChangeLaneDistances.LaneChangeCost(1, lane);
    if (changeBy < mVehLinkDistance) changeBy = mVehLinkDistance + 1;
    double speed =
        std::min(mVehSpeed, std::sqrt(20 * motion.NORMAL_DECEL * (changeBy - mVehLinkDistance)));

    SIM_NeighborVehArray ahead;
    link.GetLinkVehicleAhead(ahead, {.lane = lane,
                                     .minDistance = mVehLinkDistance,
                                     .maxDistance = kFarthest,
                                     .ignoredId = mVehicleId});
    double freeUpTo = kFarthest;
    for (const TVehicle* leader : ahead) {
        if (!leader) continue;
        freeUpTo = std::min(freeUpTo, leader->Rear() - motion.STANDSTILL_GAP);
        speed = std::min(speed, leader->mVehSpeed);
    }
    if (freeUpTo < mVehLinkDistance) return false;
    speed = std::max(speed, motion.STOP_SPEED);
    const double headway = types.HeadwayAtSpeed(mDriverType, mHWFactor, speed) - 20 + headwayBonus;
    if (freeUpTo - mVehLinkDistance < headway * speed / 100) return false;

    mVehSpeed = speed; // for the next lane and the next try too
    return !IsAwaitedBeside(lane) && CanEnterLink(lane, motion.MAX_DECEL, Entering::AddingTraffic);
}

// ---- passing a node ----

void TVehicle::RememberLinkLeft() {
    mLastNodeId = mNodeId;
    mLastLinkId = mLastApproachId = mLinkId;
    mLastDir = mVehRouteDirections[1];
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
    mOrigTurnSpeed = mVehRouteTurnSpeed[1];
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
        AddTickStatistics(sim.gSimTerrain.mCurSimulationInterval, nodeChanged, entering, waiting);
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
        std::shift_left(mVehRouteLinks.begin(), mVehRouteLinks.end(), 1);
        std::shift_left(mVehRouteDirections.begin(), mVehRouteDirections.end(), 1);
        SetRouteLink(kRouteSteps);
        DiceRouteDirection(kRouteSteps);
        SetRouteSpeeds();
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

void TVehicle::AddTickStatistics(int interval, bool left, bool entering, bool waiting) {
    TLink& link = Link();
    const double advance = mNew.mVehLinkDistance - mVehLinkDistance;
    const double moved = advance >= 0 ? advance : (mVehSpeed + mNew.mVehSpeed) / 20;
    TVehStatInfo tick{.tickVehCurSpeed = waiting ? 0 : mVehSpeed,
                      .tickVehMaxSpeed = mMaxVehSpeed,
                      .tickMovedDistance = waiting ? 0 : moved,
                      .tickVehAccel = waiting ? 0 : mNew.mVehSpeed - mVehSpeed,
                      .tickVehType = mVehicleType,
                      .tickWaitToEnter = waiting,
                      .tickExitLink = left,
                      .tickJustEntered = entering,
                      .tickExitNet = left && mNew.mNodeId == 0,
                      .tickAddStop = mNew.mVehSpeed < motion.STOP_SPEED && !mStopped};
    link.AddLinkVehicleStat(interval, tick,
                            {.direction = RouteDirection(1),
                             .lastLinkId = mLastLinkId,
                             .lane = entering ? mNew.mLaneId : mLaneId});
    if (mVehSpeed < motion.STOP_SPEED && !waiting && mNewVehFlags.Has(VF_LN_QUEUE))
        link.AddLaneQueue(interval, HeadedLane(),
                          {.frontToLinkEnd = link.mInputLinkLength - mVehLinkDistance,
                           .vehicleLength = double(mVehLength)});
    if (left && mNew.mNodeId > 0) CountOnNextLink(interval);
}

void TVehicle::CountOnNextLink(int interval) const {
    const TLink& next = *mVehRouteLinks[2];
    const int side = std::clamp(RouteDirection(1), LN_LEFT_TURN, LN_RIGHT_TURN);
    for (const auto* statistics : {&next.mDirectionsStatInfo[RouteDirection(2)],
                                   &next.mChangeDirectionsStatInfo[side][RouteDirection(2)],
                                   &next.mLanesStatInfo[mNew.mLaneId]})
        (*statistics)->IncrementVehicleNumber(interval, false);
}

} // namespace quillon
