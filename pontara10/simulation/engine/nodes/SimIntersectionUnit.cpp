#include "SimIntersectionUnit.h"
#include "PonSignalUnit.h"
#include "PonUnsignalUnit.h"
#include "SimHistoryUnit.h"
#include "SimNetManagerUnit.h"
#include "SimVehTypesUnit.h"

// Who may cross an intersection when: gaps, and the movements whose paths meet.
namespace quillon {

namespace {

// The percentage of its path that a vehicle of another movement must have cleared; 0 where the two
// don't meet. By the compass steps from the subject's approach to its exit, from that approach to
// the other's (1 to 7), and from there to the other's exit.
// clang-format off
constexpr uint8_t ConflictPercCleared[8][7][8] = {
    {{50, 50, 50, 50, 60, 80, 80, 50}, {50, 50, 50, 60, 80, 90, 40, 50}, { 0,  0,  0, 80, 90, 50, 50, 50},
     { 0,  0,  0,  0, 50, 50,  0,  0}, { 0,  0,  0, 50, 60, 60,  0,  0}, {80, 90, 50, 40, 40, 40,  0,  0},
     {90, 70, 50, 50, 40, 40,  0,  0}},
    {{50, 50, 50, 60, 70, 80, 90,  0}, {50, 50, 50, 50, 90, 90, 50, 50}, { 0,  0,  0,  0,  0,  0,  0,  0},
     { 0,  0,  0,  0, 80, 50,  0,  0}, { 0,  0,  0, 80, 50,  0,  0,  0}, {90, 90, 80, 50, 40,  0,  0,  0},
     {90, 90, 60, 60,  0,  0,  0,  0}},
    {{50, 50, 50, 60, 70, 90, 90,  0}, {50, 50, 50, 70, 90, 90,  0,  0}, { 0,  0,  0,  0,  0,  0,  0,  0},
     { 0,  0,  0,  0, 40, 50, 50,  0}, { 0,  0,  0, 40, 40, 50,  0,  0}, {90, 90, 80, 80, 50,  0,  0,  0},
     {90, 90, 60, 50,  0,  0,  0,  0}},
    {{50, 50, 50, 60, 70, 80, 90,  0}, {50, 50, 60, 70, 80, 90,  0,  0}, {50, 50, 60, 80, 90,  0,  0,  0},
     { 0,  0,  0,  0, 40, 40, 40, 50}, { 0,  0,  0, 80, 60, 40, 50,  0}, {90, 90, 90, 80, 60, 50,  0,  0},
     {90, 90, 80, 60, 50,  0,  0,  0}},
    {{ 0,  0,  0, 50, 80, 90, 90,  0}, { 0,  0, 50, 80, 90, 90,  0,  0}, {60, 50, 80, 90, 90,  0,  0,  0},
     {80, 80, 90, 90,  0,  0,  0,  0}, { 0,  0,  0, 70, 70, 60, 60, 50}, { 0,  0, 50, 60, 40, 40, 60, 60},
     {90, 90, 70, 60, 50, 50, 50, 50}},
    {{ 0,  0,  0,  0, 50, 90, 90,  0}, { 0,  0,  0, 50, 90, 90,  0,  0}, {50, 50, 50, 90, 90,  0,  0,  0},
     {50, 50, 90, 90,  0,  0,  0,  0}, {70, 90, 90,  0,  0,  0,  0,  0}, {90, 90, 80, 70, 50, 50, 50, 50},
     {90, 80, 50, 40, 40, 40, 50, 60}},
    {{ 0,  0,  0, 40, 50, 70, 90,  0}, { 0,  0,  0,  0, 80, 90,  0,  0}, { 0,  0,  0, 80, 90,  0,  0,  0},
     {80, 80, 80, 90,  0,  0,  0,  0}, {80, 80, 90,  0,  0,  0,  0,  0}, {90, 90,  0,  0,  0,  0,  0,  0},
     {90, 90, 60, 50, 50, 50, 50, 50}},
    {{ 0,  0,  0,  0,  0,  0, 90,  0}, { 0,  0,  0,  0,  0, 90,  0,  0}, { 0,  0,  0,  0, 90,  0,  0,  0},
     { 0,  0,  0, 90,  0,  0,  0,  0}, { 0,  0, 90,  0,  0,  0,  0,  0}, { 0, 90,  0,  0,  0,  0,  0,  0},
     {90,  0,  0,  0,  0,  0,  0,  0}},
};
// clang-format on

struct CriticalGap {
    int base;      // ticks
    int allowance; // of the time across the node, that the base already holds
};
constexpr CriticalGap kCriticalGaps[] = {{30, 36}, {39, 36}, {34, 19}, {29, 46}}; // by eGapType

constexpr int kClearedAtAllWayStop = 60; // percent

} // namespace

TIntersection::TIntersection(SimContext& context, ::TNode& drawn) : TNode(context, drawn) {
    for (const TLink* from : Links())
        for (const TLink* to : Links()) FindConflicts(from->mLinkApproachId, to->mLinkApproachId);
}

void TIntersection::FindConflicts(int approach, int exit) {
    const int ownSteps = ApproachStepsBetween(approach, exit);
    for (int apart = 1; apart <= 7; ++apart) {
        TLink* other = GetLink(RotateApproach(approach, apart));
        for (uint8_t steps = 0; other && steps <= 7; ++steps) {
            const int otherExit = RotateApproach(other->mLinkApproachId, steps);
            const int direction =
                GetLink(otherExit) ? other->app().FindDirectionToApproach(otherExit) : LN_NONE;
            const uint8_t percent = ConflictPercCleared[ownSteps][apart - 1][steps];
            if (direction != LN_NONE && other->road.DirectionLanesExist(direction) && percent != 0)
                mConflicts[approach][ownSteps].push_back({other,
                                                          static_cast<DirectionEnum>(direction),
                                                          percent, steps, otherExit == exit});
        }
    }
}

int TIntersection::PercToClear(const TLink& from, DirectionEnum direction, const TLink& other,
                               DirectionEnum otherDirection) const {
    const TCLaneGroup* group = from.app().GetLaneGroup(direction);
    if (!group || !GetLink(group->mDestinationApproachId)) return 0;
    const auto& met =
        mConflicts[from.mLinkApproachId]
                  [ApproachStepsBetween(from.mLinkApproachId, group->mDestinationApproachId)];
    const auto found = std::ranges::find_if(met, [&](const Conflict& conflict) {
        return conflict.link == &other && conflict.direction == otherDirection;
    });
    return found == met.end() ? 0 : PercToClear(*found);
}

int TIntersection::PercToClear(const Conflict& conflict) const {
    return static_cast<const ::TIntersection&>(road).mAllWaysStop ? kClearedAtAllWayStop
                                                                  : conflict.percCleared;
}

TVehicle& TIntersection::Vehicle(const TVehInfo& entry) const {
    return *sim.gSimTerrain.GetNetworkVehicle(entry.vehID);
}

void TIntersection::ClearGapTimes() {
    mGaps.Clear();
    mPedestriansAreReady = false;
    for (TLink* link : Links()) {
        link->mPedestrians.SetPedestrianReadiness();
        for (const bool ready : link->mPedestrians.mPedestrianIsReady)
            mPedestriansAreReady |= ready;
    }
    TNode::ClearGapTimes();
}

int TIntersection::GetGap(const TVehicle& veh, eGapType gt, const TLink* CurveLink) const {
    const CriticalGap& gap = kCriticalGaps[gt];
    const int across =
        (CurveLink ? CurveLink->road.mRTICurveLength : veh.GetDownCurveDist()) + veh.mVehLength;
    const int ticksAcross = Nearest(10.0 * across / veh.mRoute.mTurnSpeed[1]);
    return MulDiv(gap.base + std::max(ticksAcross - gap.allowance, 0),
                  sim.gVehicleTypes.mDriverTypes[veh.mDriverType].gapFactor, 100);
}

// ---- conflicts ----

// One vehicle's movement against pedestrians and all other movements of the node
class ConflictTest {
public:
    ConflictTest(TIntersection& intersection, const TVehicle& vehicle, const GapRequest& gapRequest,
                 const TLink& entryLink, const TLink& exitLeg)
        : node(intersection), v(vehicle), motion(intersection.sim.motion), request(gapRequest),
          entry(entryLink), exit(exitLeg),
          gap(std::min(request.required_gap_time, motion.MAX_GAP_TIME - 1)),
          ownSteps(ApproachStepsBetween(entry.mLinkApproachId, exit.mLinkApproachId)),
          beyond(vehicle.GetRouteLinkPosition(request.route_step + 1)) {}

    bool MeetsPedestrians() const {
        return MeetsPedestriansOn(entry, TVehicle::Crosswalk::AtEntry) ||
               MeetsPedestriansOn(exit, TVehicle::Crosswalk::AtExit);
    }

    // Right turns come into its exit from an island under their own arrow. Who has green himself
    // finds his gap among them.
    bool MeetsProtectedRightTurn() const {
        if (request.required_priority != RTOR_PRIORITY) return false;
        const TLink* next = beyond.link;
        if (!next || node.kind != DrawnKind::Signalised || next->node.kind != DrawnKind::Signalised)
            return false;
        if (!next->road.DirectionLanesExist(LN_RIGHT_TURN) &&
            !next->road.DirectionLanesExist(LN_RIGHT_TURN_2))
            return false;
        const auto feeder = std::ranges::find_if(node.Links(), [next](const TLink* link) {
            return link->road.mRTIDestNodeId == next->mLinkNodeId &&
                   link->road.mRTIDestApproachId == next->mLinkApproachId;
        });
        if (feeder == node.Links().end()) return false;
        const auto& arm = static_cast<const ::TSignalized&>(node.road)
                              .mPorkchopSignalsBoxesArms[(*feeder)->mLinkApproachId];
        for (int lane = 1; arm && lane < kMaxLanes; ++lane)
            if (const SIM_SignalsBox* head = arm->Head(lane)) {
                bool lit = false;
                for (int bulb = 2; bulb <= std::min(head->mBulbsNumber, 5); ++bulb)
                    lit |= head->mBulbs[bulb].mIsLighted;
                return lit && head->mSignalsBoxType == PROTECTED_RIGHT_BOX_TYPE;
            }
        return false;
    }

    bool MeetsVehicles() {
        const TLink* mergingWith = nullptr;
        for (const TIntersection::Conflict& other :
             node.mConflicts[entry.mLinkApproachId][ownSteps]) {
            const bool busy = ConflictingMovementBusy(other);
            if (busy) {
                // U-turns sweep all lanes
                const bool lanesDecide = other.sameExit && ownSteps != 0 && other.steps != 0;
                if (!lanesDecide) return true;
                mergingWith = other.link;
            }
            const bool merging = mergingWith == other.link;
            if (merging && CannotMerge(other)) return true;
            const bool somebodyIsComing =
                !busy &&
                node.mGaps.mPathVehGapTimes[other.link->mLinkApproachId][other.direction] < 100;
            if (request.update_app_dir && (!merging || somebodyCouldStop || somebodyIsComing))
                node.mIntersectionCondApproveDirections.AddCondApproveDirection(
                    other.link->mLinkApproachId, other.direction);
        }
        return false;
    }

private:
    bool MeetsPedestriansOn(const TLink& link, TVehicle::Crosswalk crosswalk) const {
        const LinkPedestrians& pedestrians = link.mPedestrians;
        if (pedestrians.mPedestrianRemainLife == decltype(pedestrians.mPedestrianRemainLife){})
            return false;
        const CrossingTimes times =
            v.GetPassPedCrossingTimes(crosswalk, TVehicle::Place::BeforeNode, request.route_step);
        return pedestrians.ConflictingWithPedestrian(
            times.enter_time, times.exit_time, times.lane_id,
            crosswalk == TVehicle::Crosswalk::AtExit, true);
    }

    bool ConflictingMovementBusy(const TIntersection::Conflict& other) const {
        const int approach = other.link->mLinkApproachId;
        if (node.mGaps.mPathVehGapTimes[approach][other.direction] < gap ||
            node.mGaps.GetPathPercCleared(approach, other.direction) < node.PercToClear(other))
            return true;
        return !request.bPedApprove &&
               std::ranges::any_of(other.link->mPendingVehList, [&](const TVehInfo& waiting) {
                   return waiting.priority > request.required_priority &&
                          waiting.mVehDirection == other.direction &&
                          node.Vehicle(waiting).mTimeToStopBar[waiting.mVehRouteStep] < gap;
               });
    }

    // ---- two movements into one street ----

    struct Lanes {
        int left, right;
        bool Has(int lane) const { return lane >= left && lane <= right; }
    };

    bool Brakes(const TVehicle& who, double newSpeed) const {
        return who.mVehSpeed - newSpeed > motion.NORMAL_DECEL;
    }

    // Only those are in the way who take the subject's lane, or one on the side that the subject
    // comes from.
    bool CannotMerge(const TIntersection::Conflict& other) {
        if (!beyond.link) return false;
        const Lanes lanes = ownSteps > other.steps
                                ? Lanes{beyond.lane, beyond.link->mLinkLanesNumberAtExit - 1}
                                : Lanes{0, beyond.lane};
        const auto inLanes = [&](const TVehInfo& listed, RoutePosition& at) {
            at = node.Vehicle(listed).GetRouteLinkPosition(listed.mVehRouteStep + 1);
            return at.link == beyond.link && lanes.Has(at.lane);
        };
        if (MeetsSomebodyInNode(lanes)) return true;
        RoutePosition at;
        for (const TVehInfo& approved : other.link->mApprovedVehList)
            if (inLanes(approved, at) && MeetsApproved(approved, at)) return true;
        for (const TVehInfo& waiting : other.link->mPendingVehList) {
            if (waiting.priority <= request.required_priority || !inLanes(waiting, at)) continue;
            const TVehicle& first = node.Vehicle(waiting);
            const double stopping =
                first.MaxSpeedToStop(first.mDistToStopBar[waiting.mVehRouteStep]);
            if (Brakes(first, stopping) || stopping <= 0) return true;
        }
        return false;
    }

    bool MeetsSomebodyInNode(Lanes lanes) const {
        for (const TVehicle* other = beyond.link->FirstSortedVeh(); other;
             other = other->mNextVeh) {
            if (!lanes.Has(other->mLaneId)) continue;
            if (other->Rear() >= 0) break;
            if (!other->CurNodePath() || other->CurNodePathSourceAppId() == entry.mLinkApproachId)
                continue;
            const double ahead = other->mVehLinkDistance - beyond.dist;
            if (other->mLaneId != beyond.lane || ahead < motion.gVehicleLookDist ||
                Brakes(v, v.MaxSpeedToTarget(Speed{other->mVehSpeed}, Distance{ahead})))
                return true;
        }
        return false;
    }

    bool MeetsApproved(const TVehInfo& approved, const RoutePosition& at) {
        const TVehicle& other = node.Vehicle(approved);
        if (at.lane != beyond.lane) {
            if (Brakes(other, other.MaxSpeedToStop(other.mDistToStopBar[approved.mVehRouteStep])))
                return true;
            somebodyCouldStop = true;
            return false;
        }
        const double lead = beyond.dist - at.dist;
        if (std::abs(lead) < motion.gVehicleLookDist) return true;
        const TVehicle& follower = lead > 0 ? other : v;
        return Brakes(follower,
                      follower.MaxSpeedToTarget(Speed{v.mVehSpeed}, Distance{std::abs(lead)}));
    }

    TIntersection& node;
    const TVehicle& v;
    const MotionConstants& motion;
    const GapRequest& request;
    const TLink &entry, &exit; // both end at this node
    const int gap;
    const int ownSteps;
    const RoutePosition beyond;
    bool somebodyCouldStop = false;
};

bool TIntersection::VehHasConflict(TVehicle& veh, const GapRequest& request) {
    if (request.update_app_dir) mIntersectionCondApproveDirections.ClearCondApproveDirections();
    const TLink* link = veh.mRoute.mLinks[request.route_step];
    if (!link || &link->node != this) return true;
    const DirectionEnum direction = veh.mRoute.mDirections[request.route_step];
    if (!IsTurn(direction)) return false;
    const TCLaneGroup* group = link->app().GetLaneGroup(direction);
    const TLink* exit = group ? GetLink(group->mDestinationApproachId) : nullptr;
    if (!exit) return true;

    ConflictTest test(*this, veh, request, *link, *exit);
    return test.MeetsPedestrians() || test.MeetsProtectedRightTurn() || test.MeetsVehicles();
}

// ---- approvals ----

void TIntersection::CondApprove() {
    if (mIntersectionCondApproveDirections.mNoApprovedDirections) return;
    for (const TLink* link : Links()) {
        const SIM_DirectionEnumSet crossed =
            mIntersectionCondApproveDirections.mCondApproveDirections[link->mLinkApproachId];
        if (crossed.Empty()) continue;
        for (const TVehInfo& entry : link->mApprovedVehList) {
            TVehicle& veh = Vehicle(entry);
            if (veh.RouteStepIsApproved(entry.mVehRouteStep) &&
                crossed.Has(veh.RouteDirection(entry.mVehRouteStep)))
                veh.CondApproveVeh(entry.mVehRouteStep);
        }
    }
}

bool TIntersection::ApprovePending(TLink& link, int index) {
    const TVehInfo entry = link.mPendingVehList.GetListVehInfo(index);
    const bool approved = Vehicle(entry).ApproveVeh(entry.mVehRouteStep);
    if (approved)
        CondApprove();
    else
        link.mPendingVehList.GetListVehInfo(index).priority = NONE_PRIORITY;
    return approved;
}

void TIntersection::AddToHistory2(TTrafHistoryManager& hist, bool b3d) {
    if (pedWaiting5 && !b3d) {
        SIM_PedestrianRecord record{.node = Narrow<int16_t>(mNodeId), .link = kPedApproach};
        record.pedPosns[SIM_READY_PED][SIM_LEFT_TO_RIGHT] = 1;
        hist.AddRecord(record);
    }
    TNode::WriteNodeHistoryRecord(hist, b3d);
}

} // namespace quillon
