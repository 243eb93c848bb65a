#include "SimLinkUnit.h"
#include "PonCircleUnit.h"
#include "SimNetworkUnit.h"
#include "SimNodestUnit.h"
#include "SimSchedulerUnit.h"
#include "SimVehicleUnit.h"
#include "SimVehTypesUnit.h"

namespace quillon {

// ---- vehicles beyond the stop bar ----

void DownLaneVehicles::AddDownLaneList(const Vehicle& vehicle) {
    if (mDownLaneVehNumber < mVehicles.size)
        mVehicles[mDownLaneVehNumber++] = vehicle;
    else
        *std::ranges::max_element(mVehicles, {}, &Vehicle::position) = vehicle;
}

DownLaneVehicles::Vehicle DownLaneVehicles::GetDownLaneList(double position) const {
    Vehicle nearest;
    for (int i = 0; i < mDownLaneVehNumber; ++i) {
        const Vehicle& vehicle = mVehicles[i];
        if (vehicle.position > position &&
            (nearest.id == -1 || vehicle.position < nearest.position))
            nearest = vehicle;
    }
    return nearest;
}

// ---- the link ----

// From the stop bar back to where an island begins
static int IslandToStopBar(const ::TLink& drawn) {
    if (!drawn.mBuiltOutgoingRTIsland) return 0;
    const LineInfo exit = drawn.GetLinkExitLine();
    return exit.length - PointToStation(exit, drawn.mRTOutStartLeftPoint).station;
}

TLink::TLink(SimContext& context, TNode& owner, ::TLink& drawn)
    : mInputLinkLength(drawn.mInputLinkLength), mLinkNodeId(drawn.mLinkNodeId),
      mLinkApproachId(drawn.mLinkApproachId), mLinkLanesNumberAtExit(drawn.mLinkLanesNumberAtExit),
      mLinkExitToNode(drawn.mLinkExitToNode), mDownRTIToNodeDist(drawn.mDownRTIToNodeDist),
      mUpNodeToRTIDist(drawn.mUpNodeToRTIDist), RTSplitDist(IslandToStopBar(drawn)),
      mExitingCircle(drawn.mExitingCircle), mBuiltOutgoingRTIsland(drawn.mBuiltOutgoingRTIsland),
      road(drawn), node(owner), sim(context),
      mLaneTraffic(static_cast<std::size_t>(drawn.mLinkLanesNumberAtExit)),
      mOrigDirections(drawn.mOrigDirections), mPedestrians(context, drawn) {
    for (int lane = 0; lane < mLinkLanesNumberAtExit; ++lane)
        mSetbacks[lane] = {Lane(lane).mLaneExitToCurveEntryNegativeDist,
                           Lane(lane).mLaneExitToRTICurveEntryDist};
    MakeStatistics();
}

void TLink::Connect() {
    const auto trafficOf = [this](const ::TLink* drawn) {
        return drawn ? sim.gSimTerrain.Link(drawn->mLinkNodeId, drawn->mLinkApproachId) : nullptr;
    };
    for (int movement = LN_U_TURN; movement <= LN_RIGHT_TURN_2; ++movement)
        mNextLinks[movement] = trafficOf(road.NextLinkByDirection(movement));
    mReverseLink = trafficOf(road.GetReverseLink());
    const TNode* upstream = UpstreamNode();
    mIsInsideCrossing =
        upstream && upstream->IsIntersection() && node.IsIntersection() &&
        mInputLinkLength < sim.gVehicleTypes.MAX_VEH_LENGTH10 + sim.motion.STANDSTILL_GAP;
    mLinkSpeed = road.GetLinkSpeed();
    mPedestrians.SetPedestrianTimes();
    TakeDetectors();
}

TNode* TLink::UpstreamNode() const {
    const ::TNode* drawn = road.UpstreamNode();
    return drawn ? sim.gSimTerrain.Node(drawn->mNodeId) : nullptr;
}

double TLink::GetTurnSpeed(DirectionEnum direction, int driverType) const {
    if (road.mOwnerTObject->kind == DrawnKind::Circle)
        return static_cast<const ::TCircle&>(*road.mOwnerTObject).speedLimit;
    const int factor = sim.gVehicleTypes.GetSpeedFactor(driverType);
    if (direction == LN_NONE || direction == LN_THRU || direction > LN_RIGHT_TURN_2)
        return factor * mLinkSpeed / 100;
    const TCLaneGroup* group = app().GetLaneGroup(direction);
    const double typed =
        10.0 * (group && group->mTurnSpeed != 0 ? group->mTurnSpeed : sim.net.defSpeed[0]);
    return (sim.net.mIsMetric ? typed / 0.36 : typed * 1.46667) * factor / 100;
}

bool TLink::EntryPathBeforeRTStop(int lane, int path, double distance) const {
    if (!HasLane(lane) || path < 0 || path >= Lane(lane).mLaneEntryCurvesNumber) return false;
    const TNodePathCurve& curve = *Lane(lane).mLaneEntryNodePaths[path];
    return curve.kind == PathKind::RightTurnArc && curve.mRTLaneStopFromLaneEntry > distance;
}

// ---- its vehicles ----

TVehSortedList& TLink::ListOf(int lane) {
    if (lane >= 0) return *this;
    return lane == kWaitingTopLane ? mWaitingTopVehicles : mWaitingMidVehicles;
}

void TLink::AddVehicleToLInk(int lane, TVehicle& vehicle) {
    mLampsAreSeen = false;
    if (lane >= 0)
        Add(vehicle);
    else
        ListOf(lane).AddCreateTime(vehicle);
}

void TLink::RemoveVehicle(int lane, TVehicle& vehicle) {
    if (!ListOf(lane).Remove(vehicle)) sim.Log("Simulate", "Vehicle not in link list.");
}

void TLink::ClearLinkVehLists() {
    for (const int lane : {0, kWaitingTopLane, kWaitingMidLane}) ListOf(lane).ClearVehList();
}

void TLink::ClearNodeLists() {
    mPendingVehList.Clear();
    mApprovedVehList.Clear();
    mPorkChopVehList.Clear();
}

void TLink::AddDownLaneList(int lane, const DownLaneVehicles::Vehicle& vehicle) {
    DownLaneVehicles& leaving = mLaneTraffic.at(static_cast<std::size_t>(lane)).leaving;
    if (!(mLanesWithDownList >> lane & 1)) leaving.Clear();
    mLanesWithDownList |= 1u << lane;
    leaving.AddDownLaneList(vehicle);
}

void TLink::GetLinkVehicleAhead(SIM_NeighborVehArray& found, const AheadSearch& search) const {
    found = {};
    const double from = mExitingCircle ? std::max(search.minDistance, 0.0) : search.minDistance;
    const auto isAhead = [&](double distance) {
        return distance >= from || (search.linkLength > 0 && distance < 0);
    };
    TVehicle* other = search.first ? search.first : FirstSortedVeh();
    while (other && !(isAhead(other->mVehLinkDistance) && other->mVehicleId != search.ignoredId))
        other = other->mNextVeh;

    for (; other && other->mVehLinkDistance <= search.maxDistance; other = other->mNextVeh) {
        if (other->mVehicleId == search.ignoredId) continue;
        if (other->IsOnIsland() && !EntryPathBeforeRTStop(search.lane, search.pathId, from))
            continue;
        if (search.inDirectionToRTI && !other->InDirectionToRTI(1) &&
            other->Rear() >= DistanceToPathCurveEntry(other->mLaneId, false, RTSplitDist))
            continue; // beyond where the island's lanes turn away
        if (other->SetVehAsNeighbor(found, {.lane = search.lane})) return;
    }
}

void TLink::GetVehicleBehind(SIM_NeighborVehArray& found, const BehindSearch& search) const {
    found = {};
    TVehicle* other = search.first ? search.first : LastSortedVeh();
    while (other && other->mVehLinkDistance >= search.distance) other = other->mPrevVeh;
    for (; other; other = other->mPrevVeh) {
        if (other->mVehicleId == search.ignoredId || (search.onRTI && other->OnRTIPathLane()))
            continue;
        if (other->SetVehAsNeighbor(found, {.lane = search.lane,
                                            .use_detail = search.useDetail,
                                            .veh_behind = search.vehBehind}))
            return;
    }
}

// ---- its demand ----

void TLink::SetVol() {
    if (!sim.gSimTerrain.errorCheck) return;
    const TCNode& stored = *road.mOwnerTObject->mTCNode;
    mVolumes.SetVol(stored, mLinkApproachId, sim.gScheduler.GetCurIntvl());
    for (int movement = LN_U_TURN; stored.IsIntersection() && movement <= LN_RIGHT_TURN_2;
         ++movement) {
        if (mVolumes.BothFleets(movement) == 0 || road.DirectionLanesExist(movement)) continue;
        LogSimMovementError(sim.net, "Error 500", "Volume for movement but no lanes.", mLinkNodeId,
                            movement, mLinkApproachId);
        sim.gSimTerrain.SetInvalid();
    }
}

void TLink::AddLinkTraffic(int interval) {
    const auto arrives = [this](int volume) {
        return volume > 0 && sim.random.random36000() < volume;
    };
    for (const eFleet fleet : {FL_CAR, FL_HV}) {
        if (arrives(mVolumes.mVolAddTop[fleet]) && !Arrive(interval, fleet, kWaitingTopLane))
            return;
        if (arrives(mVolumes.mVolAdd[fleet]) &&
            !WithRoomMidBlock().Arrive(interval, fleet, kWaitingMidLane))
            return;
    }
    mPedestrians.Step();
    TryEnterWaitingVehicles();
}

// A street that bends at its stop bar has its middle before the bend, unless there is no room
// either.
TLink& TLink::WithRoomMidBlock() {
    const TNode* upstream = mInputLinkLength < 0 ? UpstreamNode() : nullptr;
    if (!upstream || upstream->IsIntersection()) return *this;
    for (TLink* before : upstream->Links()) {
        if (before->NextLinkByDirection(LN_THRU) != this) continue;
        TLink& middle = before->WithRoomMidBlock();
        return middle.mInputLinkLength < 0 ? *this : middle;
    }
    return *this;
}

bool TLink::Arrive(int interval, eFleet fleet, int lane) {
    TVehicle* vehicle = sim.gSimTerrain.addVehicle();
    if (!vehicle) {
        sim.Log("memory", "Failure to create vehicle");
        return false;
    }
    const Distance start{lane == kWaitingTopLane ? 0 : mInputLinkLength / 2};
    vehicle->create(*this, lane, Speed{GetAdjSpeed(app()) * 10.0}, start, LN_NONE, fleet);
    if (sim.gSimTerrain.bRecording) {
        const int movement = CountedMovement(vehicle->RouteDirection(1));
        mDirectionsStatInfo[movement]->IncrementVehicleNumber(interval, true);
        mChangeDirectionsStatInfo[LN_THRU][movement]->IncrementVehicleNumber(interval, true);
        vehicle->mStopped = true; // a wait to enter is no stop
    }
    vehicle->AddToLink();
    return true;
}

void TLink::TryEnterWaitingVehicles() {
    for (const TVehSortedList* waiting : {&mWaitingMidVehicles, &mWaitingTopVehicles})
        if (TVehicle* first = waiting->FirstSortedVeh())
            first->TryToEnter(waiting->SortedListSize() > 1);
}

} // namespace quillon
