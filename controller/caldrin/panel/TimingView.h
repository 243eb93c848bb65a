#pragma once
#include "state/ControllerState.h"

// The running controller as its status screens see it.
namespace caldrin {

struct RingView {                       // a timer is the elapsed part of the time beside it
    int ringActivePhase, ringNextPhase; // 0: none
    bool ringPedService;                // its walk leads the green
    bool ringPedPending;                // its pedestrian clearance outlasts the green
    bool ringPedClearExtended, ringDelayWalk;
    int ringPedTimer, ringPedTime; // seconds, as the next two lines
    int ringMinTimer, ringMinTime;
    int ringMaxElapsed, ringMaxTime;
    bool ringMinHold, ringWarning, ringMax2;
    int ringTermReason;            // a GreenTermination
    int ringGapTimer, ringGapTime; // of the added initial
    bool ringActuatedTime;
    int ringTimeToActuate; // tenths, as the next line
    int ringChangeTimer, ringChangeTime, ringBikeClear;
    int ringRestState, ringLastCar; // a RingStatus, a PassageState
    bool ringForce1, ringForce2;    // by the ring's controls, by a preemption
    bool ringStopTime;
};

struct PhaseView {
    bool phaseOmit; // it is not enabled
    bool phaseGreen, phaseTerminating, phaseWalk, phaseWalk2, phasePedClear;
    int phasePedClearTime; // seconds, as the next
    int phaseMaxExtensionTime;
    bool phaseMaxExtension; // its dynamic maximum has risen
    int vehRedState;        // 1 minimum recall, 2 maximum recall
    bool vehInhibit, vehExtend, vehExtend2, vehLock1, vehLock2, vehCallView0, vehCallView1;
    bool pedInhibit, pedRed, pedActive, pedLock, pedCall;
};

struct OverlapView {
    bool green, yellow;
    int timer, time; // seconds in green, else tenths
};

struct TimingView {
    RingView ring[kRings];
    PhaseView phase[kPhases];
    OverlapView overlap[kOverlaps];
    bool walkStatusSuppress; // no walk is shown in the street

    int activeSequence, sequenceKind, diamondMode, diamondNext;
    bool coordActive, maximumFloats, stopTimeInput, transLonger, transShorter, transDwell;
    int localCycleTimer, coordState, coordFault, coordFaultValue; // coordState: a LocalFreeStatus

    // preemptState: a PreemptStep
    int activePreempt, preemptState, preemptMinTimer, preemptDuration;
    bool preemptBusRemap, preemptBusFlag; // it is called at its own input, at a priority input
    int flashState, flashReason;          // a PreemptKind, a PreemptSeqState
    bool leadTrailActive, manualEnable;
};

TimingView ViewTiming(const Working& work);

} // namespace caldrin
