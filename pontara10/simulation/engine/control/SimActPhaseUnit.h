#pragma once
#include "SimSignalControllerUnit.h"

namespace quillon {

// Why a green ended
enum eActTermCode : uint8_t { tcMax, tcMin, tcPed, tcCoord };
using sActTermCode = EnumSet<eActTermCode, uint8_t>;

// The bits are in history files.
enum eDynamicPhaseState : uint8_t {
    dpPedCall,
    dpVehCall,  // placed anew in every tick, but for a phase that keeps its calls
    dpSkipLag,  // was passed over in this barrier for want of a call
    dpDone,     // may be terminated
    dpDoingPed, // walk or flashing don't walk is timing
    dpGapOut,
    dpYield,     // coordination lets it max out
    dpDelayCall, // a detector with a delay is occupied
};
using SIM_DynamicPhaseState = EnumSet<eDynamicPhaseState, uint8_t>;

// the timers lie in memory as they lie in a history file
using TDynamicPhase = SIM_DynamicPhaseRecord;

// One phase of an actuated controller: its settings, and the timers that take it through green,
// yellow and all-red. It raises flags; the controller starts and terminates it. Times are ticks.
//
//     blank --StartActPhase--> green --TerminateActPhase--> yellow --> red --> blank
class TActPhase {
public:
    static constexpr int kLongestTimer = 30000;

    SIM_DynamicPhaseState State() const {
        return SIM_DynamicPhaseState::FromBits(dynamicInfo.mPhaseState);
    }
    void SetState(SIM_DynamicPhaseState state) { dynamicInfo.mPhaseState = state.ToBits(); }
    bool Has(eDynamicPhaseState flag) const { return State().Has(flag); }
    void Add(SIM_DynamicPhaseState flags) { SetState(State() + flags); }
    void Remove(SIM_DynamicPhaseState flags) { SetState(State().Without(flags)); }
    SIM_SignalIndicationEnum Indication() const {
        return static_cast<SIM_SignalIndicationEnum>(dynamicInfo.mSignalIndication);
    }
    void Show(SIM_SignalIndicationEnum indication) {
        dynamicInfo.mSignalIndication = static_cast<uint8_t>(indication);
    }

    bool IsGreen() const { return Indication() == INDICATION_GREEN; }
    bool IsCoordinated() const { return mRecallType >= COORD_RECALL; }
    bool IsPhaseCalling() const {
        return mRecallType != NO_RECALL || State().HasAny({dpPedCall, dpVehCall});
    }
    int ClearanceTime() const { return yellow10 + allred10; }
    int MaxGreen() const { return maxSplit10 - ClearanceTime(); }
    int GetCurrentClock() const; // what the controller's would be if the phase ran on time
    int RemainingTime() const;   // at most, until its clearance ends

    void ClearDynInfo();
    // At the start of every tick only the calls of its recall are left, and before its green those
    // of vehicles that no detector sees any more.
    void UpdatePhaseState(bool keepsCalls = false);
    void PlaceCall(int extension);
    void CountCallTimers(); // after the detectors have called
    void StartActPhase();
    // A tick of a ring's active phase. True once its clearance has run; it then waits in red for
    // the other rings, for three seconds at most, and not at all when the controller goes to rest.
    bool IncrementActPhase(int nextBarrier, sActTermCode& termCode);
    void TerminateActPhase();
    void ResetCounters(); // of a coordinated phase that is still green when its turn comes again
    void WalkAnew();      // beside the green that goes on; its maximum is not renewed
    void ResetSkipLag() { Remove(dpSkipLag); }

    TDynamicPhase dynamicInfo{.mSignalIndication = INDICATION_BLANK_RED};
    const TActuatedController* controller = nullptr;
    // In this tick: its force-off point had passed, but those who cross beside it or its minimum
    // kept it green.
    bool endsLate = false;

    int32_t nemaPhase = 0;
    bool mActPhaseIsActive = false; // the plan has it
    SIM_RecallTypeEnum mRecallType = NO_RECALL;
    bool bLagging = false;
    bool dualEntry = false;               // comes up without a call rather than leave its ring idle
    bool inhibitMax = false;              // under coordination it runs to its force-off point
    int32_t offset10 = 0, forceOff10 = 0; // in the cycle
    int32_t minGreen10 = 0, maxSplit10 = 0, yellow10 = 0, allred10 = 0;
    // The gap stays at its maximum for the time before, and falls to its minimum over the time to
    // reduce.
    int32_t maxGap10 = 0, minGap10 = 0, TimeBefore10 = 0, TimeTo10 = 0;
    bool bPedPhase = false;
    int32_t WalkTime10 = 0, DontWalkTime10 = 0;

private:
    bool PedestriansWait() const {
        return bPedPhase && (mRecallType == PED_RECALL || Has(dpPedCall));
    }
    int AllowedGap() const;
    void TimeGreen(sActTermCode& termCode);
    bool ReachesYield() const;
    bool MaxesOut() const;
};

} // namespace quillon
