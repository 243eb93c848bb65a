#pragma once
#include "SignalizedState.h"
#include <algorithm>
#include <initializer_list>
#include <memory>
#include <vector>

// Zero where there is nothing to divide by: an empty lane group, a phase without green, a cycle of
// no length.
inline float Ratio(float part, float whole) {
    return whole > 0 ? part / whole : 0;
}

constexpr float ShortestGreen = 0.1f; // s

// A timer's phase with the left, through and right movements that it serves. Movement 0 is none.
struct TimerMovements {
    int timer, phase;
    int L, T, R;
    int lanesL, lanesT, lanesR; // of their own; 0 for a turn that uses the through lanes
    float vL, vT, vR;           // veh/h
    LeftMode mode;
    int shared; // timer that holds the protected part of a left turn in a shared lane

    bool HasLanes() const { return int64_t{lanesL} + lanesT + lanesR > 0; }
    // The slot of those in whose lanes a slot's movement waits
    int WaitsWith(int slot) const {
        return (slot == 1 && lanesL == 0) || (slot == 3 && lanesR == 0) ? 2 : slot;
    }
};

// What a left turn meets. Zero for a timer without one.
struct OpposingTraffic {
    int through = 0, throughTimer = 0;
    int left = 0, leftTimer = 0;
    int protectedTimer = 0;                  // of the subject left turn
    int ownThrough = 0, ownThroughTimer = 0; // beside the subject left turn
    // veh/h: what the left turn must yield to, and the whole approach
    float flow = 0, approachFlow = 0;
};

// The shared left-turn lane while a left turn waits in it.
struct BlockedLane {
    float time = 0;       // s
    float satFlow = 0;    // veh/h
    float equivalent = 0; // through cars per left turn
};

// Headways at the detectors, bunched exponential: by timer and lane group, slot 0 for the timer as
// a whole.
struct ArrivalHeadways {
    float phi[9][4] = {};    // free vehicles, 0 to 1
    float lambda[9][4] = {}; // flow-rate parameter, veh/s
    float delta[9][4] = {};  // headway within a bunch, s
    float flow[9][4] = {};   // veh/s
    float callFlow[9] = {};  // veh/s that call the phase
};

// A queue at the end of a piece of the cycle, and how long into the piece it lasts.
struct QueueEnd {
    float queue, clears;
};
struct QueueSpan {
    float from, to, duration;
};

// Per-lane arrivals of a lane group as its queue polygon draws them.
struct LaneArrivals {
    float demand;                 // veh/h
    float onGreen = 0, onRed = 0; // veh/s
};

// A part [from, to) of the cycle with its rate in veh/s; a later part covers an earlier one.
struct RateSpan {
    float from, to, rate;
};

// The three parts of a permitted green in a shared lane: until the first left turn blocks it,
// blocked, and unblocked.
struct SharedGreen {
    float beforeBlock, blocked, unblocked; // s
};

// How the through lanes divide among the movements that use them.
struct SharedLaneLayout {
    float shareL, shareR;                         // turns in the shared lanes
    float volume;                                 // veh/h, of all movements in the through lanes
    float satLeft, satThrough, satRight, satOnly; // veh/h/ln; satOnly: a single lane without turns
};

// Vehicles that a period begins with, by the lanes in which they wait: a turn without any waits in
// the through lanes.
struct QueuesAtStart {
    float left, through, right;
};

class SignalizedEngine;

// The period as it would be if the vehicles that wait in some lanes at its start never got fewer
struct LastingQueue {
    int timer, slot;
    float share; // of the period, until they have gone
    std::unique_ptr<SignalizedEngine> run;
};

// Forming a lane group names it and counts its lanes; the iterations refresh its flows.
enum class Layout { Form, Refresh };

// The HCM 2010 analysis of one signalised intersection. One object serves one call; the steps run
// in the order of Compute.
class SignalizedEngine : public SignalizedState {
public:
    using SignalizedState::SignalizedState;

    void Compute();
    void WriteResults(T_HCM_SIGNAL_IN& output) const { output = record; }

    void IterationStep(bool lastIteration);

    // Periods and passes
    void SetTimerGreensAndCycle();
    void StartPeriod(int period);
    QueuesAtStart QueuesBefore(int period, const TimerMovements& m) const;
    void SetInitialQueues(int period);
    std::vector<LastingQueue> LetQueuesLast(int period, const T_HCM_SIGNAL_IN& start) const;
    void Saturate(const TimerMovements& m, int slot);
    void AddCostOfQueues(const std::vector<LastingQueue>& queues);

    // Who serves, opposes and accompanies whom
    TimerMovements MovementsOf(int timer) const;
    int TimerOfMovement(int movement) const;
    int OverlapLeftPhase(int rightMovement) const;
    OpposingTraffic OpposingMovements(int timer, int left) const;
    int CriticalSharedSlot(int timer) const;
    float LostTime(int timer, float lostTime, float extension) const;
    float EffectiveGreen(int timer, int movement) const; // may be negative
    float GreenFor(int timer, int movement) const {
        return std::max(ShortestGreen, EffectiveGreen(timer, movement));
    }
    float EffectiveGreenOf(int timer, float lostTime, float extension) const;
    float PermittedServiceTime(int timer, int opposingTimer, int greenTimer, float extension) const;
    float OpposingQueueClears(int opposingTimer) const;

    // Lane groups and saturation flows
    void FormLaneGroups();
    void LayOutSharedLanes(const TimerMovements& m, const SharedLaneLayout& lanes, Layout kind);
    void SetLaneGroup(int timer, int slot, std::string_view label, float satFlow, int lanes,
                      float volume, Layout kind);

    float DetectorHeadway(int phase, int movement) const;
    float ParkingBusFactor(float lanes, int movement, int second = 0) const;
    float PermittedLeftSatFlow(float opposingFlow) const;
    float PedBikeFactor(int movement) const;
    float ExclusiveRightFlow(int right) const; // veh/h/ln
    void SetPermittedSaturationFlows();
    BlockedLane SharedLaneBlockingFlow(int left, float satFlow, float shareOfLefts,
                                       float permittedGreen, float unblocked,
                                       float beforeBlock) const;
    void PermittedLeftFlows(const TimerMovements& m, float opposingFlow,
                            float opposingApproachFlow);
    void ProtectedRightTurnFlows();
    void SharedLaneFlows(const TimerMovements& m, float greenPermitted, float greenOther,
                         float opposingFlow, float opposingApproachFlow, int laneCase);
    void SharedRightLaneFlows(const TimerMovements& m);

    // What changes with the greens, in every iteration
    void SetProportionOnGreen();
    void SetPedBikeFactors();
    float PermittedLeftPedBikeFactor(int timer, int left, const OpposingTraffic& opposing) const;
    float ProtectedLeftPedBikeFactor(const TimerMovements& m,
                                     const OpposingTraffic& opposing) const;
    float RightPedBikeFactor(const TimerMovements& m) const;
    void SetPermittedLeftPeriods();
    void SetTimeToFirstBlockage();
    float TimeToFirstBlockageOf(const TimerMovements& m) const;

    // Queues over a cycle
    void AccumulateQueues(bool lastIteration);
    float PolygonUniformDelay(float demand, float capacity,
                              std::initializer_list<QueueSpan> spans) const;
    void SinglePhasePolygon(bool last, int timer, int slot, int movement, float green);
    void PermittedLeftPolygon(bool last, int timer, int left, float permittedGreen);
    void ProtPermLeftPolygon(bool last, const TimerMovements& m, float permittedGreen,
                             float protectedGreen);
    void SharedLeftPolygons(bool last, const TimerMovements& m, int phase, float permittedGreen,
                            float otherGreen, int laneCase);
    void SharedSingleGreenPolygons(bool last, const TimerMovements& m, float green, int laneCase);
    void RightTurnOverlapPolygon(bool last, int timer, int phase, int right, float green);

    // Stops and the largest queue, from cumulative arrivals and departures
    float StopLossTime(int movement) const;
    void CountStops(int timer, int slot, int movement, float demand,
                    std::initializer_list<RateSpan> arrivals,
                    std::initializer_list<RateSpan> service, float queued);
    void SinglePhaseStops(int timer, int slot, int movement, const LaneArrivals& a, float satFlow,
                          float green);
    void PermittedLeftStops(int timer, int left, const LaneArrivals& a, float unblocked,
                            float permittedGreen);
    void SharedPermittedLeftStops(int timer, int left, const LaneArrivals& a,
                                  const float (&satFlow)[3], const SharedGreen& green,
                                  float queued);
    void ProtPermLeftStops(int timer, int left, Sequence sequence, const LaneArrivals& a,
                           float protectedFlow, float unblocked, float permittedGreen,
                           float protectedGreen, float queued);
    void SharedProtPermLeftStops(int timer, int left, Sequence sequence, const LaneArrivals& a,
                                 const float (&satFlow)[3], float protectedFlow,
                                 const SharedGreen& green, float protectedGreen, float queued);
    void RightOverlapStops(int timer, int state, const LaneArrivals& a, float satFlow, float green,
                           float redBetween, float queued);

    // Actuated control
    ArrivalHeadways SetArrivalHeadways() const;
    void MaxAllowableHeadways(const float (&slotFlows)[9][4]);
    void SetPhaseDurations(const ArrivalHeadways& arrivals);

    // Results of a period
    void DelayBehindQueues();
    void IncrementalDelayAndQueue();
    float IncrementalDelay(float capacity, float x, float k, float filter) const;
    float IncrementalDelayFactor(int timer, float x) const;
    void PercentileQueueAndStorage();
    void FinishPeriodResults();

private:
    void ForgetLaneGroups();
    void StartWithLongestGreens();
    void EstimateServiceTimes();

    void SetThroughValues(const TimerMovements& m);
    void SetRightValues(const TimerMovements& m);
    void SetBlockedPeriodFlow(const TimerMovements& m);

    void Iterate();
    void DrawQueues(bool last, const TimerMovements& m);
    void DrawSingleGreen(bool last, int timer, int slot, int movement, float portionOnGreen,
                         float green, float red, float longestGreen);
    float LongestGreen(int timer, int movement) const;
    float GreenExtensionLeft(int timer) const;
    LaneArrivals Arrivals(float demand, float portionOnGreen, float green, float red) const;
    void DrawSharedPermittedLane(bool last, const TimerMovements& m, float portionOnGreen,
                                 const SharedGreen& green, float permittedGreen, float red);
    void DrawSharedProtPermLane(bool last, const TimerMovements& m, Sequence sequence,
                                float portionOnGreen, const SharedGreen& green,
                                float permittedGreen, float protectedGreen, float red);
    float PortionOnGreenWith(const TimerMovements& m, int slot, bool lefts, bool rights) const;

    float EstimatePhaseDuration(int timer, const ArrivalHeadways& arrivals);
    void LengthenRing(int firstTimer, float seconds);
    void SetCoordinatedCycle();
    void BalanceBarrier(int firstTimer);
};

// Fixed relations of the movement numbers.
int OpposingPartner(int movement); // left turn and the through movement that opposes it
int ApproachPartner(int movement); // left turn and the through movement beside it; for a right turn
                                   // its through movement
float CycleRemainder(float time, float cycle);
// rate: discharge less arrivals, veh/s
QueueEnd QueuePiece(float queue, float rate, float duration);
