#include "SignalizedEngine.h"
#include <cmath>

// Left turns 1, 3, 5, 7 face the through movements 2, 4, 6, 8 of the same pair and stand beside 6,
// 8, 2, 4.
int OpposingPartner(int movement) {
    if (movement < 1 || movement > 8) return 0;
    return movement % 2 ? movement + 1 : movement - 1;
}

int ApproachPartner(int movement) {
    constexpr int partner[] = {0, 6, 5, 8, 7, 2, 1, 4, 3};
    if (movement > 10) return movement - 10;
    return movement >= 1 && movement <= 8 ? partner[movement] : 0;
}

// What is left of a time after whole cycles, to the millisecond; a whole number of cycles before 0
// leaves one cycle.
float CycleRemainder(float time, float cycle) {
    if (!(cycle > 0)) return 0;
    const float cycles = time / cycle;
    const float whole = std::trunc(cycles < 0 ? cycles - 1 : cycles);
    const double milliseconds = double((cycles - whole) * cycle) * 1000 + 0.5;
    return float(std::trunc(milliseconds < 0 ? milliseconds - 1 : milliseconds)) / 1000;
}

TimerMovements SignalizedEngine::MovementsOf(int timer) const {
    const int(&a)[4] = TimerPhaseAssign[timer];
    return {timer,
            a[0],
            a[1],
            a[2],
            a[3],
            IntLanesN[a[1]],
            IntLanesN[a[2]],
            IntLanesN[a[3]],
            IntVolumeN[a[1]],
            IntVolumeN[a[2]],
            IntVolumeN[a[3]],
            PhaseLeftMode[a[0]],
            TimerProtPermWithShared[timer]};
}

int SignalizedEngine::TimerOfMovement(int movement) const {
    for (int timer = 8; timer >= 1; --timer)
        for (int slot = 1; slot <= 3; ++slot)
            if (TimerPhaseAssign[timer][slot] == movement) return timer;
    return 0;
}

// The left-turn phase of the cross street during which a right turn can run protected.
int SignalizedEngine::OverlapLeftPhase(int rightMovement) const {
    const int flag = IsIntersectionGeometryInClockwiseOrientation;
    if (flag != 0 && flag != 1) return 0;
    switch (rightMovement) {
    case 12: return flag ? 7 : 3;
    case 14: return flag ? 1 : 5;
    case 16: return flag ? 3 : 7;
    case 18: return flag ? 5 : 1;
    default: return 0;
    }
}

OpposingTraffic SignalizedEngine::OpposingMovements(int timer, int left) const {
    OpposingTraffic o;
    if (left <= 0) return o;
    o.through = OpposingPartner(left);
    o.throughTimer = TimerOfMovement(o.through);
    o.left = ApproachPartner(o.through);
    o.leftTimer = TimerOfMovement(o.left);
    if (const int moved = TimerProtPermWithShared[o.leftTimer]; moved > 0) {
        o.leftTimer = moved;
        o.left = TimerPhaseAssign[moved][0];
    }
    o.protectedTimer = TimerProtPermWithShared[timer] > 0 ? TimerProtPermWithShared[timer] : timer;
    o.ownThrough = ApproachPartner(left);
    o.ownThroughTimer = TimerOfMovement(o.ownThrough);

    const int right = o.through + 10;
    const bool rightApart = IntRightLaneInfluenceN[left] == "No" && IntLanesN[right] > 0;
    o.flow = IntOriginalVolumeN[o.through] + (rightApart ? 0 : IntOriginalVolumeN[right]);
    o.approachFlow = IntVolumeN[o.left] + IntVolumeN[o.through] + IntVolumeN[right];
    return o;
}

// Among the movements in the shared through lanes, the one whose queue is the last to clear.
int SignalizedEngine::CriticalSharedSlot(int timer) const {
    const TimerMovements m = MovementsOf(timer);
    const float(&clears)[4] = TimerQueClearTime[timer];
    int slot = 2;
    float latest = IntStartUpLostTimeN[m.T] + clears[2];
    if (const float right = IntStartUpLostTimeN[m.R] + clears[3];
        right > latest && m.R > 0 && m.lanesR == 0) {
        slot = 3;
        latest = right;
    }
    if (IntStartUpLostTimeN[m.L] + clears[1] > latest && m.L > 0 && m.lanesL == 0 && m.lanesT == 1)
        slot = 1;
    return slot;
}

// From the start of the opposing green until the opposing queue has cleared.
float SignalizedEngine::OpposingQueueClears(int opposingTimer) const {
    const int slot = CriticalSharedSlot(opposingTimer);
    return IntStartUpLostTimeN[TimerPhaseAssign[opposingTimer][slot]] +
           TimerQueClearTime[opposingTimer][slot];
}

// Usually as much is won at the end of a green as is lost at its start. What is lost beyond that is
// lost only in the cycles in which somebody calls the phase; the average green has the others, too.
float SignalizedEngine::LostTime(int timer, float lostTime, float extension) const {
    const float more = lostTime - extension;
    return more > 0 ? more * CalledCycles[timer] : more;
}

float SignalizedEngine::EffectiveGreen(int timer, int movement) const {
    return TimerDuration[timer] - TimerIntergreen[timer] -
           LostTime(timer, IntStartUpLostTimeN[movement], IntEndUseN[movement]);
}

float SignalizedEngine::EffectiveGreenOf(int timer, float lostTime, float extension) const {
    return std::max(ShortestGreen, TimerDuration[timer] - TimerIntergreen[timer] -
                                       LostTime(timer, lostTime, extension));
}

// The part of a permitted green that the opposing queue leaves, within the green that the timer
// has.
float SignalizedEngine::PermittedServiceTime(int timer, int opposingTimer, int greenTimer,
                                             float extension) const {
    const float free = TimerDuration[greenTimer] - OpposingQueueClears(opposingTimer) -
                       TimerIntergreen[greenTimer] + extension;
    return std::min(std::max(0.0f, free), TimerPermEffGreen[timer]);
}

// Time between detector calls that a vehicle needs to cross the detection zone.
float SignalizedEngine::DetectorHeadway(int phase, int movement) const {
    const float zone = IntDetectorLengthN[movement], limit = IntSpeedLimitN[movement];
    if (limit <= 0) return 0;
    if (zone == 1) return PhasePassTimeN[phase];
    if (!(zone > 1)) return 0;
    const float heavy = IntPctHeavyVehN[movement] / 100;
    const float vehicle =
        (1 - heavy) * StoredCarLength + heavy * StoredTruckLength - DistBetweenStoredVeh;
    const float speed = 0.9f * (0.47f * limit + 25.6f) * 5280 / 3600; // ft/s
    return PhasePassTimeN[phase] + (vehicle + zone) / speed;
}

float SignalizedEngine::ParkingBusFactor(float lanes, int movement, int second) const {
    if (!(lanes > 0)) return 1;
    const float buses = IntBusStopRateN[movement] + (second > 0 ? IntBusStopRateN[second] : 0);
    const float blocked = std::max(0.05f, (lanes - 14.4f * buses / 3600) / lanes);
    if (!(IntParkingPresenceN[movement] == "Yes")) return blocked;
    const float manoeuvres =
        IntParkingManeuversN[movement] + (second > 0 ? IntParkingManeuversN[second] : 0);
    return blocked * std::max(0.05f, (lanes - 0.1f - 18 * manoeuvres / 3600) / lanes);
}

// Gap acceptance against the opposing flow, per lane.
float SignalizedEngine::PermittedLeftSatFlow(float opposingFlow) const {
    const double v = std::max(0.01f, opposingFlow);
    const double satFlow = v * std::exp(-v * CriticalLeftTurnGap / 3600) /
                           -std::expm1(-v * FollowUpLeftTurnGap_excl / 3600);
    return std::max(1.0f, float(satFlow));
}
