#include "SimIntersectionUnit.h"
#include "SimNetManagerUnit.h"
#include "SimVehTypesUnit.h"

// Right turns round an island. They leave their link before its stop bar, and so belong to the next
// link, when they come to the island's own stop line:
//
//      ----------------|   node
//      --------.  /\            their way, approved as step 0
//               \/__\|
//                `-. x          x: mRTLaneStopFromLaneEntry
//                   |  |        the link that they enter
namespace quillon {

namespace {

// an approach's mRightChannelType
enum RightChannel { kNoChannel, kYieldChannel, kFreeChannel, kStopChannel, kSignalChannel };

// An island keeps its channel when its signal is taken away. Then its drivers yield.
int ChannelOf(const TLink& link) {
    const int channel = link.app().mRightChannelType;
    const bool lacksSignal = link.node.kind != DrawnKind::Signalised;
    return channel == kSignalChannel && lacksSignal ? kYieldChannel : channel;
}

constexpr int kRedLamp = 1; // as mCurLaneDirIndStatus; 0 is none

// Whether somebody on the street is too close behind the place where an island's way joins it
class IslandMerge {
public:
    IslandMerge(const TVehicle& vehicle, const SimContext& context)
        : v(vehicle), link(*vehicle.mRoute.mLinks[1]), sim(context) {}

    bool RTIMergeHasConflict(int gap) const {
        constexpr int perLane = 250; // the nearer the lane is to the island, the less one needs
        const double needed =
            v.mRoute.mLinksSpeed[1] / 10 * std::min(gap, sim.motion.MAX_GAP_TIME - 1) / 10 + 100;
        for (int lane = v.mLaneId; lane < link.mLinkLanesNumberAtExit; ++lane) {
            const TNodePathCurve* path =
                link.Lane(lane).mLaneEntryNodePaths[v.mVehNodePathId].get();
            if (!path) continue;
            const Coming coming = FindComing(lane, MergeStart(*path));
            if (!coming.vehicle || coming.node != v.mLastNodeId ||
                coming.approach == v.mLastLinkId || coming.vehicle->mVehSpeed <= 0)
                continue;
            const double distance = coming.distance + coming.vehicle->mVehLength +
                                    (link.mLinkLanesNumberAtExit - lane) * perLane;
            if (distance / 10 < needed) return true;
        }
        return false;
    }

private:
    struct Coming {
        const TVehicle* vehicle = nullptr;
        int node = 0, approach = 0; // that it comes by
        double distance = 0;
    };

    static int MergeStart(const TNodePathCurve& path) {
        const auto* arc = path.kind == PathKind::RightTurnArc
                              ? static_cast<const TNodeRTPathCurve*>(&path)
                              : nullptr;
        return -(path.mNodePathExitToLaneEntry +
                 (arc ? Nearest(arc->mRadius * arc->mEndStretchAngle) : 0));
    }

    Coming FindComing(int lane, int mergeStart) const {
        if (const TVehicle* inNode = FindRTIMergeVehicle(link, mergeStart, lane))
            return {inNode, inNode->mLastNodeId, inNode->mLastLinkId,
                    std::abs(mergeStart - inNode->mVehLinkDistance)};
        const TVehicle* other = FindBeforeNode(lane);
        if (!other || other->InDirectionToRTI(1)) return {};
        const double toNode = other->mRoute.mLinks[1]->DistanceToPathCurveEntry(
            other->mLaneId, false, other->mVehLinkDistance);
        const int setback = link.Lane(lane).mLaneExitToCurveEntryNegativeDist;
        return {other, other->mNodeId, other->mLinkId,
                toNode + std::abs(mergeStart) + std::abs(setback)};
    }

    const TVehicle* FindBeforeNode(int lane) const {
        const TLink* reverse = link.GetReverseLink();
        if (!reverse) return nullptr;
        for (const TLink* feeder : reverse->node.Links()) {
            if (feeder->mLinkNodeId == v.mLastNodeId && feeder->mLinkApproachId == v.mLastLinkId)
                continue;
            for (int from = 0; from < feeder->mLinkLanesNumberAtExit; ++from)
                for (int movement = LN_U_TURN; movement <= LN_RIGHT_TURN_2; ++movement) {
                    const TLane& source = feeder->Lane(from);
                    const int left = source.mMinDestLaneId[movement],
                              right = source.mMaxDestLaneId[movement];
                    if (!LeadsHere(source, movement) || left < 0 ||
                        (left != right && (v.mLaneId < left || v.mLaneId > right)))
                        continue;
                    if (const TVehicle* other = FindRTIMergeVehicle(
                            *feeder, feeder->mInputLinkLength + 200, left == right ? lane : from))
                        return other;
                }
        }
        return nullptr;
    }

    bool LeadsHere(const TLane& source, int movement) const {
        return source.mDestNodeId[movement] == link.mLinkNodeId &&
               source.mDestAppId[movement] == link.app().mReverseApproachId;
    }

    const TVehicle* FindRTIMergeVehicle(const TLink& searched, double dist, int lane) const {
        BehindSearch search{.distance = dist,
                            .lane = lane,
                            .ignoredId = v.mVehicleId,
                            .onRTI = true,
                            .vehBehind = true};
        for (SIM_NeighborVehArray found;;) {
            searched.GetVehicleBehind(found, search);
            TVehicle* other = found[kSameLaneNeighbour];
            if (!other || (&searched == &link ? CrossesNodeInto(*other, lane)
                                              : WillTurnInto(*other, searched, lane)))
                return other;
            search.distance = other->mVehLinkDistance;
            search.ignoredId = other->mVehicleId;
            search.first = other;
            search.onRTI = other->IsOnIsland();
        }
    }

    bool CrossesNodeInto(const TVehicle& other, int lane) const {
        if (&other == &v || other.mLastLinkId == v.mLastLinkId ||
            !sim.gSimTerrain.Link(other.mLastNodeId, other.mLastLinkId))
            return false;
        const TLane& own = link.Lane(other.mLaneId);
        for (int id = 0; id < own.mLaneEntryCurvesNumber; ++id)
            if (const TNodePathCurve& path = *own.mLaneEntryNodePaths[id];
                path.mCurveDirection == other.mLastDir) {
                if (lane <= path.mDestinLaneId) return true;
                break;
            }
        return other.mLastMinDestLaneId == other.mLastMaxDestLaneId &&
               other.mLastMinDestLaneId != -1 && other.mLaneId == lane && !other.IsOnIsland();
    }

    bool WillTurnInto(const TVehicle& other, const TLink& feeder, int lane) const {
        const DirectionEnum movement = other.mRoute.mDirections[1];
        const TLane& source = feeder.Lane(other.mLaneId);
        return IsTurn(movement) && LeadsHere(source, movement) &&
               source.mMaxDestLaneId[movement] >= lane && other.mCurLaneDirIndStatus != kRedLamp &&
               !IsHeldByStopSign(other, feeder);
    }

    static bool IsHeldByStopSign(const TVehicle& other, const TLink& feeder) {
        return feeder.node.kind != DrawnKind::Signalised &&
               feeder.app().mApproachUnsigType == UNSIGNAL_STOP && !other.RouteStepIsApproved(1);
    }

    const TVehicle& v;
    const TLink& link;
    const SimContext& sim;
};

// What its sign or signal has the first vehicle on an island's way do in this tick
class IslandStopLine {
public:
    IslandStopLine(const TIntersection& intersection, TVehicle& vehicle)
        : node(intersection), v(vehicle), motion(intersection.sim.motion),
          toLine((vehicle.mIslandPath->mRTLaneStopFromLaneEntry - vehicle.mVehLinkDistance) / 10) {}

    void Yield() {
        if (!IsAtLine()) return;
        if (HasConflict())
            Hold();
        else
            Release(Accelerated());
    }

    void Stop() {
        ComeToStop();
        if (HasStopped() && !HasConflict()) Release(Accelerated() - v.mVehSpeed);
        if (v.mWait_RT_Stopbar) v.mHas_Made_RT_Stop = true;
    }

    void ObeySignal(bool green, bool noTurnOnRed) {
        if (green) {
            if (!HasConflict()) Release(v.mVehSpeed <= 0 ? Accelerated() : v.mVehSpeed);
        } else {
            ComeToStop();
            if (HasStopped() && !HasConflict() && !noTurnOnRed) Release(Accelerated());
        }
        if (IsAtLine() && v.mVehSpeed == 0 &&
            (v.mCurLaneDirIndStatus == 0 || v.mCurLaneDirIndStatus == kRedLamp))
            v.mWait_RT_Stopbar = true;
        if (v.mWait_RT_Stopbar) v.mHas_Made_RT_Stop = true;
    }

private:
    // Or would be beyond it after this tick
    bool IsAtLine() const {
        return v.mWait_RT_Stopbar || toLine <= std::max(2.0, v.mVehSpeed / 100);
    }
    bool HasStopped() const { return v.mWait_RT_Stopbar && v.mHas_Made_RT_Stop; }
    double Accelerated() const {
        return v.mVehSpeed + node.sim.gVehicleTypes.GetMaxSpeedAccel(v.mVehicleType, v.mVehSpeed);
    }

    bool HasConflict() {
        const int gap = node.GetGap(v, RIGHT_GAP_TYPE, v.mRoute.mLinks[1]) + v.TimeToStopBar(1);
        if (!IslandMerge(v, node.sim).RTIMergeHasConflict(gap)) return false;
        v.mVehFlags -= {VF_APPROVED_0, VF_APPROVED_1};
        return true;
    }

    void ComeToStop() {
        constexpr double rolling = 5;
        if (v.mWait_RT_Stopbar || toLine > motion.gStopZoneDist) return;
        if (!v.mHas_Made_RT_Stop && v.mVehSpeed - motion.NORMAL_DECEL > rolling)
            v.mVehSpeed -= motion.NORMAL_DECEL;
        if (IsAtLine()) Hold();
    }

    void Hold() {
        v.mWait_RT_Stopbar = true;
        v.mVehSpeed = 0;
    }

    void Release(double speed) {
        v.mWait_RT_Stopbar = false;
        v.mRTI_Approve_No_Conflict = true;
        v.mVehSpeed = speed;
        v.mVehFlags += VF_APPROVED_0;
    }

    const TIntersection& node;
    TVehicle& v;
    const MotionConstants& motion;
    const double toLine; // feet, or tenths of a metre
};

bool MayGoRoundIsland(const TIntersection& node, const TLink& link, const TVehInfo& entry) {
    TVehicle& veh = node.Vehicle(entry);
    const MotionConstants& motion = node.sim.motion;
    const RoutePosition beyond = veh.GetRouteLinkPosition(entry.mVehRouteStep + 1);
    if (!beyond.curve) return false;
    const double toLine = beyond.curve->mRTLaneStopFromLaneEntry - beyond.dist;
    if (toLine > motion.gStopZoneDist && veh.mVehSpeed == 0) return false;

    const bool onIsland = entry.mVehRouteStep == 0,
               atLine = onIsland && toLine <= motion.gStopZoneDist;
    const auto canEnter = [&](int lane) {
        return veh.CanEnterLink(lane, motion.NORMAL_DECEL, TVehicle::Entering::OnIsland);
    };
    switch (ChannelOf(link)) {
    case kYieldChannel:
        if (!onIsland || toLine > motion.NEAR_STOPBAR_DIST) return false;
        for (int lane = beyond.lane; lane < beyond.link->mLinkLanesNumberAtExit; ++lane)
            if (!canEnter(lane)) return false;
        return true;
    case kStopChannel: return atLine && veh.mVehSpeed <= 0 && canEnter(beyond.lane);
    case kSignalChannel:
        return node.VehNoticesGreen(veh, link.mLinkApproachId, entry.mVehDirection) &&
               canEnter(beyond.lane);
    default: return true;
    }
}

} // namespace

void TIntersection::ApproveVehsOnPorkchops() {
    for (TLink* link : Links())
        for (int index = 0,
                 count = link->mBuiltOutgoingRTIsland ? link->mPendingVehList.Count() : 0;
             index < count; ++index) {
            const TVehInfo entry = link->mPendingVehList.GetListVehInfo(index);
            if (Vehicle(entry).InDirectionToRTI(entry.mVehRouteStep) &&
                MayGoRoundIsland(*this, *link, entry))
                Vehicle(entry).ApproveVeh(entry.mVehRouteStep);
        }
}

void TIntersection::ManageVehiclesOnRTI() {
    for (const TLink* link : Links()) {
        const TLink* entered =
            link->mBuiltOutgoingRTIsland
                ? sim.gSimTerrain.Link(link->road.mRTIDestNodeId, link->road.mRTIDestApproachId)
                : nullptr;
        if (!entered) continue;
        for (const TVehInfo& entry : entered->mPorkChopVehList) {
            TVehicle& veh = Vehicle(entry);
            const TVehicle* ahead = veh.GetVehInFront({.LookLink = entered,
                                                       .SourceVehLaneId = veh.mLaneId,
                                                       .TargetLaneId = veh.mLaneId,
                                                       .SourceLinkDist = veh.mVehLinkDistance,
                                                       .OnRTI = true});
            if (ahead && ahead->IsOnIsland()) continue;

            IslandStopLine line(*this, veh);
            const TCLaneGroup* rightTurn = link->app().GetLaneGroup(LN_RIGHT_TURN);
            switch (ChannelOf(*link)) {
            case kYieldChannel:
            case kFreeChannel: line.Yield(); break;
            case kStopChannel: line.Stop(); break;
            case kSignalChannel:
                line.ObeySignal(VehNoticesGreen(veh, link->mLinkApproachId, entry.mVehDirection),
                                rightTurn && rightTurn->mNoRTOR);
                break;
            default: break;
            }
        }
    }
}

} // namespace quillon
