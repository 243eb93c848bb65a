#pragma once
#include "database/DatabaseRecords.h"

namespace caldrin {

enum LocalFreeStatus : uint8_t {
    kFreeOther = 1,
    kNotFree,
    kFreeByCommand,
    kFreeInTransition,
    kFreeByInput,
    kFreeByPattern,
    kFreeBadPlan,
    kFreeBadCycle,
    kFreeBadSplit,
    kFreeBadOffset,
    kFreeAfterFailure,
};
constexpr const char* kFreeStatusNames[] = {"",         "OTHER",    "CoorActv", "COMMAND",
                                            "TRANS",    "INPUT",    "PATTERN",  "PlanERR",
                                            "CycleERR", "SplitERR", "OfsetERR", "FAILED"};

enum CoordFault : uint8_t {
    kCoordOk,
    kSumIsZero,
    kSumIsNotCycle,
    kSumTooLarge,
    kBadSplitNumber,
    kBarrierDiffers,
    kSplitTooShort,
    kNotConcurrent,
    kNoCoordPhase,
    kTwoCoordPhases,
    kTooFastCorrection = 11,
    kStopTimeActive = 13,
    kManualControlActive,
    kClockOutOfRange,
    kSplitIsZero = 17,
};
constexpr const char* kCoordFaultTexts[] = {
    " OK       ", " SUM EQ 0 ", "SUM NE CYC", "SUM>MAXCYC", " PATRN BAD", " BARRIER  ",
    " SPLIT TIM", "NOT CONCUR", "NO COOR PH", "2 COOR PHS", "PATTRN BAD", " TRANS FST",
    " TOD FLASH", " STOP TIME", " MAN CONTL", " RTC BAD  ", " SPLT 9-16", " SPLIT=0  "};

// After local zero the plan task takes a waiting pattern into effect; then the points of the cycle
// are worked out in two runs.
enum CoordCalcState : uint8_t { kPointsStand, kPermissivesDue, kForceOffsDue, kPlanDue };

constexpr int16_t kNever = 999; // a point that no cycle reaches

// What a master that commands the phases one by one asks for. It counts while it is the control
// source.
constexpr uint8_t kDirectControlSource = 3;
struct DirectControl {
    uint8_t controlSource;
    uint8_t vehicleCall[kPhases], pedCall[kPhases], omit[kPhases], hold[kPhases],
        ringForceOff[kRings];
};

// Coordination. Times are seconds.
struct CoordState {
    // The pattern's checks
    uint8_t coordActive, coordStartPending, localFreeStatus, coordFault, coordFaultData;
    uint8_t patternCandidate, patternRecheck, cycleZeroFlag, phaseDisabled[kPhases];
    int16_t cycleCandidate, offsetCandidate;

    // The pattern in effect, and its points in the local cycle
    uint8_t coordCalcState, patternInEffect, patternInEffectPrev, patternChangeCount,
        cycleStartHold;
    uint16_t cycleNow, cyclePrev, offsetNow;
    uint8_t phaseClearanceSecs[kPhases], coordClearance, minClearance;
    int16_t phaseSplitNow[kPhases], phaseSplitGreen[kPhases], phaseForceOff[kPhases],
        phaseForceOffCopy[kPhases];
    int16_t phaseYield[kPhases], phasePedYield[kPhases], phaseWalkEnd[kPhases];
    int16_t phaseVehPermissiveEnd[kPhases], phasePedPermissiveEnd[kPhases],
        phasePedPermissiveEnd2[kPhases];
    uint8_t ringCoordPhase[kRings], ringCoordPosition[kRings], ringReferencePhase[kRings],
        ringAligned[kRings], ringLagReference[kRings];
    int16_t earlyYieldStart[kRings], earlyYieldEnd[kRings];

    // What the rings obey
    uint8_t coordPass, ringForceOff[kRings], ringMaxInhibit[kRings], ringPedActive[kRings],
        ringHold[kRings];
    uint8_t coordPhaseOmit[kPhases], coordPedOmit[kPhases], coordPedOmit2[kPhases],
        coordPhaseRecall[kPhases];
    DirectControl direct;
    uint8_t ringWalkRecycle[kRings], recycleGroupOmitted;
    uint16_t coordCycleStatus, coordSyncStatus;

    // The three cycle counters. "Count" runs down, "Up" up; dividers are in sixtieths.
    uint16_t localCount, localUp, localMax, localStart;
    uint16_t localTime; // localUp as the plan task last saw it
    uint8_t localHundredths, sequenceChangeWait;
    uint16_t masterHundredths, masterCount, masterStart;
    uint16_t todCount, todUp, todMax, todMaxSynced, syncPulse, syncPulsePrev;
    uint8_t todDivider, syncEdge, clockChanged;

    // Getting into step
    uint8_t correctShort, correctLong, dwellActive, dwellLeft, dwellDivider, fastPercentNow,
        slowPercentNow, dwellNow;
    uint16_t shortWayLimit, longWayLimit, offsetTarget, resyncTenths;
    uint8_t resyncDelay, resyncRequest, calcsSinceResync, resyncSettled, timeBaseSync;

    // The hard-wired interconnect
    uint8_t interconnectCode, interconnectOffset, interconnectPattern, offsetInputsSeen[3],
        outputOffset, outputCode;

    // The diamond interchange
    uint8_t diamondChangeActive, diamondAwait5or9, diamondAwait1or13, diamondChangeOmit[kPhases],
        diamondChangeCall[kPhases];
    uint8_t diamondCall[kPhases], diamondOmit[kPhases], interiorLatchA, interiorLatchB;
};

} // namespace caldrin
