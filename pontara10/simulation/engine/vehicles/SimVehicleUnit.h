#pragma once
#include "ISimWindow.h"
#include "PonApproachIds.h"
#include "SimLinkUnit.h"
#include "VehicleFlags.h"
#include "VehicleRoute.h"
#include <array>

class SIM_SignalsBox;

namespace quillon {

constexpr int kWatchedSteps = 4;          // links ahead on which it knows its leaders
constexpr double kFarthest = 134217727.0; // along a link

// in a SIM_NeighborVehArray
constexpr int kSameLaneNeighbour = 1, kRightNeighbour = 2, kLeftNeighbour = 3;

// Round for the estimates of every tick, where a result beyond all reason is only "very far" or
// "very late".
inline int Nearest(double value) {
    constexpr double most = 1e8, wholeNumbersOnly = 0x1.8p52;
    return static_cast<int>((value > -most ? std::min(value, most) : -most) + wholeNumbersOnly -
                            wholeNumbersOnly);
}

// Ticks from now in which a vehicle is on a crosswalk
struct CrossingTimes {
    int enter_time = -1, exit_time = -1;
    int lane_id = 0;
};

CrossingTimes WidenedForSafety(CrossingTimes times); // the more, the further off

// What the box of information shows of a vehicle
struct TVehStat {
    std::array<bool, 4> bApproved{};
    double dist = 0; // to the stop line: feet, or tenths of a metre
    int32_t driverType = 0, vehType = 0, payment = 0;
    int32_t lane = 0, mDestLane = 0;
    int32_t node = 0, upNode = 0;
    double mVehSpeed = 0, mVehAccel = 0;
    sVehFlags mVehFlags;
    ByRouteStep<DirectionEnum> turns_array{};
};

// Where a vehicle is, and how fast. In few bytes: what others read of it in every tick lies
// together.
struct VehicleState {
    double mVehLinkDistance = 0; // of its front
    double mVehSpeed = 0;
    double mVehLaneOffset = 0; // 0 to 1 lanes to the right of mLaneId, while it changes
    int16_t mNodeId = 0;       // 0: not in the network yet, or no more
    int16_t mLaneId = kWaitingTopLane;
    int8_t mLinkId = 0;
    int8_t mVehNodePathId = -1;
};

// A vehicle with its driver. Lengths are tenths of a foot or centimetres, speeds those a second,
// accelerations the speed gained in a tick of 0.1 s. Lane 0 is the leftmost.
//
//            link of step 1                    node                 link of step 2
//     0 ----------------------- stop bar ~~~ node path ~~~ 0 -----------------------
//        mVehLinkDistance >= 0               < 0: it is on the next link already
//
// A tick has two phases. Every vehicle computes its new state from what the others were at the
// start (Simulate); then all take theirs over (MoveToNewPos). Nobody enters a node without its
// approval, for which vehicles line up in UpdateGapTimes.
class alignas(64) TVehicle : public VehicleState {
public:
    // a blank one: `create` starts it, or playback fills it from records
    TVehicle(SimContext& context, int id);
    TVehicle(const TVehicle&) = delete;
    TVehicle& operator=(const TVehicle&) = delete;

    // ---- Life ----
    // Arrives at a link, to wait at its top or mid-block; LN_NONE has the first turn diced.
    void create(TLink& link, int a_lane, Speed a_speed, Distance dist, DirectionEnum direction,
                eFleet fl);
    bool JustEntered() const { return mPrev.mNodeId == 0 || mPrev.mLaneId < 0; }
    bool IsOnLane() const { return mNodeId != 0 && mLaneId >= 0; }
    void AddToLink();
    bool TryToEnter(bool traffic); // `traffic`: others wait behind it
    void computeInternals();       // what a history doesn't keep, so that it can drive on

    // ---- The tick, in its order ----
    // finds its leaders, and lines up at the nodes from this step on
    void UpdateGapTimes(int route_step);
    void AddToDownLaneList();
    void Simulate();
    void MoveToNewPos();

    // ---- Route ----
    TLink& Link() const { return *mRoute.mLinks[1]; }
    DirectionEnum RouteDirection(int turn) const { return mRoute.RouteDirection(turn); }
    enum class Moment { Now, EndOfTick };
    // `d_lane` supposes it so many lanes further right. A route that no lane allows stops the
    // scheduler.
    RoutePosition GetRouteLinkPosition(int route_step, Moment moment = Moment::Now,
                                       int d_lane = 0) const;
    const TNodePathCurve* GetUpCurve(int veh_route_step) const {
        return GetRouteLinkPosition(veh_route_step).curve;
    }
    int GetDownCurveDist() const; // the length of the path through the next node
    double Lateral() const { return mLaneId + mVehLaneOffset; }
    int HeadedLane() const { return mLaneChangeTime10 > 0 ? mLaneId + 1 : mLaneId; }
    double Rear() const { return mVehLinkDistance - mVehLength; }

    // ---- The node path by which it entered its lane; it keeps that until it changes lanes ----
    const TNodePathCurve* CurNodePath() const { return mCurNodePath; }
    int CurNodePathSourceAppId() const { return mCurNodePath->mSourceApproachId; }
    DirectionEnum CurNodePathDirection() const { return mCurNodePath->mCurveDirection; }
    TLink& PathSource() const { return *mPathSource; } // where it begins
    int CurNodePathPercCleared() const;
    int PercCleared(const TNodePathCurve& path, double rear) const;

    // ---- Right-turn islands ----
    bool OnRTIPathLane() const { return mIslandPath != nullptr; }
    bool VehOnRTI(double dist) const {
        return mIslandPath && mIslandPath->mRTLaneStopFromLaneEntry > dist;
    }
    bool IsOnIsland() const { return VehOnRTI(mVehLinkDistance); }
    bool InDirectionToRTI(int route_step) const {
        return route_step == 0 ? OnRTIPathLane() : mRoute.mIslandSteps[route_step];
    }
    bool BeforeRTIStopZone() const;

    // ---- Approvals, of the steps 0 to 3 ----
    bool RouteStepIsApproved(int route_step) const { return mVehFlags.IsApproved(route_step); }
    bool RouteStepIsCondApproved(int route_step) const {
        return mVehFlags.IsCondApproved(route_step);
    }
    // False without room beyond the node. It lines up at once at the nodes that follow: lists of
    // links may grow.
    bool ApproveVeh(int veh_route_step);
    void CondApproveVeh(int veh_route_step);
    void UnApprove(int veh_route_step); // and all later steps
    bool HasWaitedLong() const;         // at the line, for room beyond the node
    bool WaitsToChangeLanes() const { return mVehSpeed == 0 && mVehFlags.Has(VF_LC_MAND); }
    bool HasRoomDownstream(int step);                  // it would not have to stop inside the node
    void CheckLeadersApproval(int step, double point); // who loses theirs takes its own along

    // ---- Speeds and times ----
    // For the end of this tick: following a target that moves, or stopping at one that stands.
    // Below 0 for one behind it.
    double MaxSpeedToTarget(Speed target_speed, Distance dist_to_target) const;
    double MaxSpeedToStop(double dist) const { return MaxSpeedToTarget(Speed{0}, Distance{dist}); }
    double FollowSpeed(const TVehicle& leader, double ownPosition) const; // on the leader's link
    double SpeedForRouteStep(int step, double reachable); // all that the step asks for
    double LookAheadDist() const;
    double getYellowStopDist10(double spd) const;
    double MinStopDist10(double spd) const;
    int TimeToStopBar(int step) {
        return mTimeToStopBar[step] == kNotEstimated ? EstimateTimeToStopBar(step)
                                                     : mTimeToStopBar[step];
    }
    enum class Crosswalk { AtEntry, AtExit }; // of the node
    enum class Place { BeforeNode, InNode };
    CrossingTimes GetPassPedCrossingTimes(Crosswalk crosswalk, Place place,
                                          int veh_route_step) const;

    // ---- Neighbours and gaps ----
    enum class Entering { ChangingLanes, OnIsland, AddingTraffic };
    bool CanEnterLink(int lane, double max_deceleration, Entering entering);
    struct FrontSearch {
        const TLink* LookLink = nullptr;
        int SourceVehLaneId = 0, TargetLaneId = 0;
        double SourceLinkDist = 0;
        bool InDirectionRTI = false, OnRTI = false;
    };
    TVehicle* GetVehInFront(const FrontSearch& search) const;
    void FindSideNeighbours(SIM_NeighborVehArray& slots, int lane, bool toIsland) const;
    // Up to where its lane will be free behind it, once it and those ahead have stopped; beyond
    // `limit` is of no interest.
    double ClearDistanceAhead(int depth, double limit) const;
    struct Subject { // who looks for neighbours
        int lane = 0;
        double lane_offset = 0, lane_change_time = 0;
        bool use_detail = true, veh_behind = false;
    };
    // Takes a free slot if it overlaps the subject's lane; true when that is the slot of the same
    // lane.
    bool SetVehAsNeighbor(SIM_NeighborVehArray& neighbor_vehs, const Subject& subject);

    // ---- History ----
    // at the start of a slice, when those who have left are freed
    void SaveCurVehPositionToPrevious();
    void WriteVehHistoryRecord(TTrafHistoryManager& hist) const;
    // Takes a link or a position record. False for one that doesn't fit the network; the vehicle is
    // then of no use.
    bool ReadVehHistoryRecord(SIM_HistoryRecordType tag, std::span<const uint8_t> ptr);
    bool GetVehicle3DRecord(TVehicle3D& record) const; // false when it can't be drawn
    // Feet or metres, and seconds
    float GetUnitVehLength() const;
    float GetUnitVehWidth() const;
    float GetUnitVehSpeed() const;
    float GetUnitVehAccel() const; // the mean since the slice began

    // ---- Drawing, at a percentage of the way from the start of the slice to now ----
    bool CanBeDrawn(int interplt) const;
    struct VehLine {
        LineInfoF line; // from the rear axle to the front axle
        DirectionEnum colourClass = LN_NONE;
    };
    VehLine GetVehLine(int interplt) const;
    TDrawInfo GetDrawInfo(int interplt, bool prn) const;
    void draw(SIM_Scene& image, SceneRef sty, int interplt, bool prn, int z, bool bFlash,
              const MapSight& sight = {}) const;
    bool PtOnVehicle(int interplt, const PointInfo& pt) const;
    TVehStat GetVehStat() const;

    // What others read of it in every tick comes first, behind its present state.
    uint16_t mVehicleId = 0;
    TVehicle *mNextVeh = nullptr, *mPrevVeh = nullptr; // in its link's list: downstream, upstream
    int32_t mVehLength = 0;
    sVehFlags mVehFlags;
    const TNodePathCurve* mIslandPath = nullptr; // its node path, if that goes round an island
    double mLaneChangeTime10 = 0; // ticks done; above 0 to the right, below 0 to the left
    int32_t mDriverType = 0, mVehicleType = 0;
    int32_t mCurLaneDirIndStatus = 0; // which lamp of its lane's signal head decides

    VehicleState mNew; // at the end of the tick
    sVehFlags mNewVehFlags;
    int32_t mOptionalLaneChangeTimer = 0; // ticks until it may change lanes to pass
    double mMaxVehSpeed = 0;              // had nothing held it up; only while recording
    bool mStopped = false, mOLC_Requested = false;
    // at an island's stop line
    bool mWait_RT_Stopbar = false, mHas_Made_RT_Stop = false, mRTI_Approve_No_Conflict = false;

private:
    const TNodePathCurve* mCurNodePath = nullptr;
    TLink* mPathSource = nullptr;

public:
    double mOrigTurnSpeed = 1; // of the node path that it is on
    double mDistToZero = 0;    // from the start of that path to the lane's entry
    SimContext& sim;
    const TVehicleTypes& types;
    const MotionConstants& motion;

    // Those who line up at a node know their time to it; the many who queue behind them estimate it
    // only when asked.
    static constexpr int32_t kNotEstimated = 1'000'000'000;
    IndexedArray<int32_t, 1, kWatchedSteps> mTimeToStopBar{};
    IndexedArray<double, 1, kWatchedSteps> mDistToStopBar{};
    // its leaders in this tick
    IndexedArray<SIM_NeighborVehArray, 1, kWatchedSteps> mRouteNeighborVehs{};
    VehicleRoute mRoute;

    // The link that it left last
    TLink* mPrevLink = nullptr;
    int32_t mLastNodeId = 0, mLastLinkId = 0;
    int32_t mLinkBeforeLastId = kPedApproach; // the approach that it came there by, or none
    int32_t mLastLaneId = -1, mLastMinDestLaneId = -1, mLastMaxDestLaneId = -1;
    DirectionEnum mLastDir = LN_NONE;

    int32_t mVehCreateTime = 0;
    int32_t mGreenReact = 0;  // since when it waits to enter the network, a street or a lane
    int32_t mAtLineSince = 0; // ... at the head of its lane, for room beyond the node
    int32_t mSneakWaitRedTimeCounter = 0;
    int32_t mPayment = 1;

    VehicleState mPrev; // at the start of the slice
    DirectionEnum mPrevRouteDirection = LN_NONE;

private:
    TLink* FindLink(int node, int approach) const;
    void TakeNodePath(int nodePath, const TLink& link);
    void EnterNodePath();
    void RememberLinkLeft();
    int NewOptionalLaneChangeTimer() const;
    void AdvanceLaneChange();
    void AskAnewFromNewLane();

    void DiceRoute(int from);
    void StopForLackOfLane(int step, VehicleRoute::Start start) const;
    void TakeAnotherWay();
    enum class LaneChoice { ByRoute, ByCount };
    void ChooseDestLane(LaneChoice choice);
    void CalcDistTimeToStopBar(int step, int lane, double dist);
    int EstimateTimeToStopBar(int step);

    void WithdrawApprovals(sVehFlags& flags, int step);
    enum class Room { IsThere, IsTaken, StreetIsFull }; // behind the crossing
    Room AskForRoom(int step);
    void WaitAtLine(Room room);
    void WaitForLane();

    bool TakeLinkRecord(const SIM_VehLinkRecord& record);
    bool TakePositionRecord(const SIM_VehPositionRecord& record);
    struct LanePair {
        int from, to;
    };
    LanePair LanesFromTo() const;
};

inline RoutePosition TVehicle::GetRouteLinkPosition(int route_step, Moment moment,
                                                    int d_lane) const {
    const double dist = moment == Moment::Now ? mVehLinkDistance : mNew.mVehLinkDistance;
    if (route_step == 1) return {mRoute.mLinks[1], mCurNodePath, dist, mLaneId, mVehNodePathId};
    const VehicleRoute::Start start{dist, mLaneId, d_lane};
    const RoutePosition at = mRoute.PositionAt(route_step, start);
    if (!at.link && mRoute.mLinks[route_step]) StopForLackOfLane(route_step, start);
    return at;
}

} // namespace quillon
