#pragma once
#include "EnumSet.h"
#include "IndexedArray.h"
#include "PonModelTypes.h"
#include "PonPhaseUnit.h"
#include <cstdint>
#include <string>

// What the calculation passes around. Times are tenths of a second, volumes and rates vehicles an
// hour, total delays vehicle-seconds an hour, unless a name says otherwise.
//
// Working profiles and queue counters are local values: they are small, and no two calculations can
// disturb each other.

// Actuated control is judged by five cycles, from a calm one to a busy one. Slot 6 holds their
// averaged timing.
enum SIM_ActuatedPercentile : uint8_t {
    SIM_0_TH_PERCENTILE = 0, // the plan's cycle with uniform arrivals
    SIM_10_TH_PERCENTILE = 1,
    SIM_30_TH_PERCENTILE = 2,
    SIM_50_TH_PERCENTILE = 3,
    SIM_70_TH_PERCENTILE = 4,
    SIM_90_TH_PERCENTILE = 5,
    SIM_100_TH_PERCENTILE = 6,
};
constexpr int kScenarios = 5, kFlowPasses = 4;
constexpr int kAveraged = SIM_100_TH_PERCENTILE;

constexpr int PercentileOf(int scenario) {
    constexpr IndexedArray<int, 0, 6> kPercent{{0, 10, 30, 50, 70, 90, 100}};
    return kPercent[scenario];
}

// Given to a setter: back to the value that the program finds by itself. What has none stays as it
// is.
constexpr int kBackToComputed = -9999;

constexpr int kGreenStarts = 25; // after its phase begins: drivers react, the first vehicle moves
// instead of a cycle: the times of an actuated plan do not start over
constexpr int kEndlessWrap = 32767;

// ---- flags ----
enum eFlowRecalc { frActInfoInternals, frIncOpt, fr35Only };
using sFlowRecalcs = EnumSet<eFlowRecalc>;

enum eCheckCong {
    CongSuck,
    CongBlock,
    CongStoreLeft,
    CongStoreRight,
    CongStoreByLeft,
    CongStoreByRight
};
using sCheckCong = EnumSet<eCheckCong>;

enum eGetDelayopt {
    gdDoStops,    // count stops and what the yellow cuts off
    gdUseMax,     // greens with maximum recall
    gdDisconnect, // uniform arrivals instead of the upstream platoons
    gdNotCalced,  // the fixed-time green
    gdUseAvgGreen,
    gdAddOver, // a minute of delay and a stop for every vehicle that is not served
};
using sGetDelayopts = EnumSet<eGetDelayopt>;

// Items of TSPhase::SetPhaseData.
enum ePhItem {
    itMinGreen,
    itmaxGreen,
    itMinSplit,
    itmaxSplit,
    ityellowTime,
    itAllRedTime,
    itLagging,
    itSwappable,
    itPhaseWeightDelay,
    itMaxExt10,
    itMinExt10,
    itTimeBeforeReduce,
    itTimeToReduce,
    itRecall,
    itPedPhase,
    itWalkTime,
    itDontWalkTime,
    itNumPeds,
    itDualEntry,
    itInhibitMax,
};

// ---- results ----
struct DelayInfo {
    double gr10 = 0; // effective green
    int32_t cyc10 = 0;
    double cap = 0;    // with the greens that the traffic calls for; not TBlockingInfo::cap
    double x = 0;      // volume to capacity; -1 without capacity
    double delay1 = 0; // from here on seconds a vehicle: uniform,
    double delay2 = 0; // incremental,
    double delayControl = 0;
    double delayBlock = 0;
    double mTotalDelay = 0; // control and blocking
};

struct TMOEInfo {
    int32_t mMOEWaiting = 0; // queue at the end of the cycle, a profile volume
    int32_t mMOEAverageDelayPerDecaSec = 0;
    int32_t mMOEAverageFlowRate = 0;
    int32_t mMOEStops = 0; // of the cycle, vehicles x 3600
    int32_t cyc10 = 0;
    int32_t cutOff = 0;
};

// What a movement's queue takes from one of the upstream movements that feed it, summed over the
// trials.
struct UpBlockRecord {
    int32_t mNodeId = 0;
    int32_t mApproachId = 0;
    DirectionEnum mDirection = LN_NONE;
    IndexedArray<int32_t, 1, kScenarios> mCapacityLoss{};
    IndexedArray<int32_t, 1, kScenarios> mGreenLoss{};
    int32_t mCapacity = 0; // with maximum recall
    int32_t mGreen = 0;
    int32_t mCycle = 0;
};

struct TBlockingInfo {
    int32_t cap = 0;        // as if all phases had maximum recall; v/c goes by DelayInfo::cap
    int32_t reducedCap = 0; // the largest of the three
    int32_t reducedCapStarve = 0;
    int32_t reducedCapSpill = 0;
    int32_t reducedCapStore = 0;
    double reducedVC = 0;
    double blockingDelay = 0;             // seconds a vehicle
    IndexedArray<bool, 1, 3> bBlocking{}; // starvation, storage, spillback matter
};

// ---- timings ----
// What each phase needs, by phase and level; the levels are the scenarios.
using TSplitReq = IndexedArray<IndexedArray<int32_t, 0, 6>, 1, kMaxPhaseId>;

// A complete timing as files and other programs give it.
struct TimePlanInput {
    int32_t cycle = 0; // 0: no fixed cycle
    IndexedArray<uint8_t, 1, kMaxPhaseId> leads{};
    IndexedArray<int32_t, 1, kMaxPhaseId> splits{};
    int32_t offset = 0;
    IndexedArray<int32_t, 1, 4> refPhases{};
    eRefPos refTo = refGreen;
    int32_t clearance = 0;   // from there to the end of the split, when the plan was written
    int32_t endingPhase = 0; // whose split that was; 0: that of the phase that gives the offset now

    int32_t EndOfReference() const { return offset + clearance; }
};

// The lead/lag pairs of a plan that may change places. A combination has a bit for each pair that
// is reversed.
struct TTimePlanSwapPhaseRecord {
    static constexpr int kMaxPairs = 17;
    int32_t mSwapPhaseNumber = 0;
    IndexedArray<int32_t, 0, kMaxPairs - 1> mSwapPhase1{}; // the earlier position
    IndexedArray<int32_t, 0, kMaxPairs - 1> mSwapPhase2{};
    int32_t mCurSwapPhaseBits = 0;
};

// The run of an optimisation, always there; the calculation reads nothing else about it.
struct OptRunState {
    bool InOpt = false;
    // delay weights: 1 none, 2 reference phases by Weight, 3 each phase by its own
    int PhaseChoice = 1;
    int Weight = 10; // tenths
    bool InOffsetOpt = false;
    bool UseOffsetWeight = false;
    bool WriteTiming = false;
    std::string RunDate, RunTime;
};
