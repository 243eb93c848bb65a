#include "SimActPhaseUnit.h"
#include "SimActuateUnit.h"

namespace quillon {

namespace {

int16_t OneMore(int timer) {
    return static_cast<int16_t>(std::min(timer + 1, TActPhase::kLongestTimer));
}

} // namespace

// ---- calls ----

void TActPhase::UpdatePhaseState(bool keepsCalls) {
    Remove(dpDelayCall);
    if (!keepsCalls || IsGreen()) Remove(dpVehCall);
    if (mRecallType == NO_RECALL) return;
    if (Indication() == INDICATION_BLANK_RED || mRecallType == MAX_RECALL ||
        mRecallType == COORD_RECALL)
        Add(dpVehCall);
    if (mRecallType == PED_RECALL) Add(dpPedCall);
}

void TActPhase::PlaceCall(int extension) {
    Add(dpVehCall);
    if (extension > dynamicInfo.mPhaseExtendTicks)
        dynamicInfo.mPhaseExtendTicks = static_cast<int16_t>(extension);
}

void TActPhase::CountCallTimers() {
    if (dynamicInfo.mPhaseExtendTicks > 0) {
        --dynamicInfo.mPhaseExtendTicks;
        Add(dpVehCall);
    }
    dynamicInfo.mPhaseDelayTicks = Has(dpDelayCall) ? OneMore(dynamicInfo.mPhaseDelayTicks) : 0;
}

// ---- green, yellow, red ----

void TActPhase::ClearDynInfo() {
    dynamicInfo = {.mSignalIndication = INDICATION_BLANK_RED};
}

void TActPhase::StartActPhase() {
    const bool walk = PedestriansWait(), called = Has(dpVehCall);
    SetState({});
    if (walk) Add(dpDoingPed);
    if (called) Add(dpVehCall);
    dynamicInfo.GapTimer10 = static_cast<int16_t>(maxGap10);
    dynamicInfo.nGreenTime10 = dynamicInfo.nMaxTimer10 = dynamicInfo.nPedTimer10 = 0;
    endsLate = false;
    Show(INDICATION_GREEN);
}

void TActPhase::TerminateActPhase() {
    Show(INDICATION_YELLOW);
    dynamicInfo.nGreenTime10 = 0;
}

bool TActPhase::IncrementActPhase(int nextBarrier, sActTermCode& termCode) {
    constexpr int kLongestWaitInRed = 30;
    dynamicInfo.nGreenTime10 = OneMore(dynamicInfo.nGreenTime10);
    if (IsGreen()) {
        TimeGreen(termCode);
        return false;
    }
    if (Indication() == INDICATION_YELLOW && dynamicInfo.nGreenTime10 >= yellow10) {
        Show(INDICATION_RED);
        dynamicInfo.nGreenTime10 = 0;
    }
    if (Indication() != INDICATION_RED || dynamicInfo.nGreenTime10 < allred10) return false;
    if (nextBarrier == TActuatedController::kToRest ||
        dynamicInfo.nGreenTime10 >= allred10 + kLongestWaitInRed)
        Show(INDICATION_BLANK_RED);
    return true;
}

void TActPhase::TimeGreen(sActTermCode& termCode) {
    TDynamicPhase& timers = dynamicInfo;
    endsLate = Has(dpYield) && !Has(dpDone);
    timers.nMaxTimer10 = OneMore(timers.nMaxTimer10);
    timers.nPedTimer10 = OneMore(timers.nPedTimer10);
    if (timers.GapTimer10 > 0) --timers.GapTimer10;
    if (Has(dpVehCall) && !Has(dpGapOut))
        timers.GapTimer10 = static_cast<int16_t>(std::max<int>(timers.GapTimer10, AllowedGap()));
    const bool hadMinimum = timers.nGreenTime10 >= minGreen10;
    if (timers.GapTimer10 <= 0 && hadMinimum && timers.nMaxTimer10 >= minGreen10) Add(dpGapOut);

    if (Has(dpDoingPed)) {
        if (timers.nPedTimer10 < WalkTime10) Remove(dpPedCall);
        if (timers.nPedTimer10 >= WalkTime10 + DontWalkTime10) Remove(dpDoingPed);
        termCode += tcPed;
    }
    if (controller->bCoordinated && ReachesYield()) Add(dpYield);
    if (!hadMinimum || Has(dpDoingPed)) {
        endsLate = Has(dpYield);
        return;
    }

    if (MaxesOut()) {
        Add(dpDone);
        termCode += tcMax;
    }
    if (Has(dpGapOut) && (mRecallType < MAX_RECALL || mRecallType == COORD_MIN_RECALL)) Add(dpDone);
}

int TActPhase::AllowedGap() const {
    const int reducing = dynamicInfo.nMaxTimer10 - TimeBefore10;
    if (TimeBefore10 + TimeTo10 == 0 || reducing < 0) return maxGap10;
    return reducing >= TimeTo10 ? minGap10
                                : maxGap10 - MulDiv(maxGap10 - minGap10, reducing, TimeTo10);
}

// At its force-off point; from the start when it comes up so late that this has passed.
bool TActPhase::ReachesYield() const {
    if (!inhibitMax) return dynamicInfo.nMaxTimer10 >= MaxGreen();
    return ModCycle(controller->mControllerCycleTime - forceOff10,
                    controller->mSignalControllerCycle) == 0 ||
           (dynamicInfo.nGreenTime10 == 1 && controller->HasPassedForceOff(*this));
}

// In the cycle a green ends at its force-off point, though it began late.
bool TActPhase::MaxesOut() const {
    const bool keepsCycle = controller->bCoordinated && !controller->bTransitioning;
    if (keepsCycle && inhibitMax) return Has(dpYield);
    return dynamicInfo.nMaxTimer10 >= MaxGreen() && (!keepsCycle || Has(dpYield));
}

void TActPhase::WalkAnew() {
    Remove(dpDone);
    dynamicInfo.nPedTimer10 = 0;
    Add(dpDoingPed);
}

void TActPhase::ResetCounters() {
    Remove({dpDone, dpYield}); // they were of the cycle before
    if (PedestriansWait() && !Has(dpDoingPed)) {
        WalkAnew();
    } else if (mRecallType >= PED_RECALL && mRecallType != COORD_MIN_RECALL) {
        return;
    }
    Remove(dpGapOut);
    dynamicInfo.nMaxTimer10 = 0;
}

// ---- where it stands ----

int TActPhase::GetCurrentClock() const {
    switch (Indication()) {
    case INDICATION_GREEN: return offset10 + dynamicInfo.nMaxTimer10;
    case INDICATION_YELLOW: return forceOff10 + dynamicInfo.nGreenTime10;
    case INDICATION_RED: return forceOff10 + yellow10 + dynamicInfo.nGreenTime10;
    default: return 0;
    }
}

int TActPhase::RemainingTime() const {
    if (Indication() == INDICATION_YELLOW) return ClearanceTime() - dynamicInfo.nGreenTime10;
    if (Indication() == INDICATION_RED) return allred10 - dynamicInfo.nGreenTime10;
    if (!IsGreen()) return 0;
    if (Has(dpDone)) return ClearanceTime();
    int green = MaxGreen() - dynamicInfo.nMaxTimer10;
    if (controller->bCoordinated && !controller->bTransitioning && inhibitMax && !Has(dpYield))
        green = std::max(minGreen10 - dynamicInfo.nGreenTime10,
                         ModCycle(forceOff10 - controller->mControllerCycleTime,
                                  controller->mSignalControllerCycle));
    if (Has(dpDoingPed))
        green = std::max(green, WalkTime10 + DontWalkTime10 - dynamicInfo.nPedTimer10);
    return green + ClearanceTime();
}

} // namespace quillon
