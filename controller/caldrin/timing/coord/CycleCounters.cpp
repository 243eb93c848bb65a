#include "timing/coord/Coordination.h"

// The time-of-day counter places the cycle on the clock, the master counter follows it, and the
// local counter is kept the offset behind the master's by longer or shorter seconds, or by a dwell
// at local zero.
namespace caldrin {

namespace {

constexpr int kHundredthsStep = 10, kSixtiethsStep = 6, kDefaultCycle = 30;

// True when the divider's second has ended; the next one is `length` long.
template <class Divider> bool SecondEnds(Divider& divider, int step, int length) {
    const bool ends = divider <= step;
    divider = Divider(divider - step + (ends ? length : 0));
    return ends;
}

bool SyncPhaseActive(const Working& work) {
    for (int ring = 0; ring < kRings; ++ring) {
        const int next = work.rings.ringNextPhase[ring];
        if (Lists(work.plan.patternOptionsNow.fastDisablePhases,
                  next ? next : work.rings.ringCurrentPhase[ring]))
            return true;
    }
    return false;
}

int LengthOfLocalSecond(const Working& work) {
    const CoordState& coord = work.coord;
    if (coord.correctShort && !SyncPhaseActive(work)) return 100 - (coord.fastPercentNow & 31);
    if (coord.correctLong && coord.slowPercentNow & 63) return 100 + (coord.slowPercentNow & 63);
    int wanted = (coord.masterCount + coord.offsetNow) * 100 + coord.masterHundredths;
    if (coord.cycleNow) wanted %= coord.cycleNow * 100;
    const int local = coord.localCount * 100 + coord.localHundredths;
    return 100 + (wanted > local) - (wanted < local);
}

void RunLocalCycleTimer(Working& work) {
    CoordState& coord = work.coord;
    if (AnySet(coord.ringPedActive) || (coord.dwellActive && coord.dwellLeft)) return;
    if (!SecondEnds(coord.localHundredths, kHundredthsStep, LengthOfLocalSecond(work))) return;
    if (coord.localCount > 0) {
        --coord.localCount;
        if (coord.localUp <= coord.localMax) ++coord.localUp;
        return;
    }
    coord.localCount = coord.localStart = coord.localMax;
    coord.localUp = 0;
    const bool sequenceWaits = coord.coordActive && !coord.sequenceChangeWait &&
                               work.plan.sequenceLoaded != work.plan.sequenceInEffect;
    coord.sequenceChangeWait = sequenceWaits ? 2 : 0;
    coord.coordCalcState = sequenceWaits ? kPointsStand : kPlanDue;
    coord.dwellLeft = coord.dwellNow;
    coord.dwellDivider = 60;
}

void RunMasterCycleTimer(CoordState& coord) {
    if (!SecondEnds(coord.masterHundredths, kHundredthsStep, 100)) return;
    if (coord.masterCount > 0)
        --coord.masterCount;
    else if (coord.cycleNow)
        coord.masterCount = coord.masterStart = coord.cycleNow - 1;
}

void RunCoordSecondTimers(CoordState& coord) {
    if (SecondEnds(coord.dwellDivider, kSixtiethsStep, 60) && coord.dwellLeft > 0 &&
        --coord.dwellLeft == 0)
        coord.dwellActive = 0;
    if (SecondEnds(coord.todDivider, kSixtiethsStep, 60)) {
        if (coord.todCount > 0)
            --coord.todCount, ++coord.todUp;
        else
            coord.todUp = 0, coord.todCount = coord.todMax, coord.syncPulse = 10;
    }
    CountDown(coord.syncPulse);
    if (coord.resyncDelay > 0)
        CountDown(coord.resyncDelay, kSixtiethsStep);
    else if (coord.resyncTenths < 9990)
        ++coord.resyncTenths;
}

// ---- the correction ----

int OffsetInEffect(Working& work, int cycle) {
    CoordState& coord = work.coord;
    return coord.offsetTarget =
               work.now.coordOptions.systemControlEnable
                   ? uint16_t((coord.offsetNow + work.plan.offsetAdjustment) % cycle)
                   : coord.offsetNow;
}

int CycleOrDefault(const CoordState& coord) {
    return coord.cycleNow ? coord.cycleNow : kDefaultCycle;
}

void EndCorrection(CoordState& coord) {
    coord.correctShort = coord.correctLong = coord.dwellLeft = coord.dwellActive = 0;
}

// Answers whether the master counter is to start anew now.
bool FollowSyncSource(Working& work) {
    CoordState& coord = work.coord;
    if (coord.cycleCandidate == coord.cycleNow) coord.offsetNow = coord.offsetCandidate;
    coord.cyclePrev = coord.cycleNow;
    coord.todMax = uint16_t(CycleOrDefault(coord) - 1);
    if (coord.cycleNow == 0) coord.localMax = coord.todMax;

    const bool interconnected = work.now.coordOptions.interconnectSelectEnable;
    coord.timeBaseSync = !interconnected || coord.resyncSettled ? kOn : 0;
    if (coord.timeBaseSync && !std::exchange(coord.syncPulsePrev, coord.syncPulse) &&
        coord.syncPulse)
        coord.syncEdge = kOn;
    if (!std::exchange(coord.resyncRequest, 0)) return coord.timeBaseSync && coord.syncEdge;
    coord.resyncDelay = 60;
    coord.resyncTenths = coord.calcsSinceResync = coord.resyncSettled = 0;
    if (interconnected) coord.timeBaseSync = 0;
    return interconnected || coord.syncEdge;
}

void SyncMaster(CoordState& coord) {
    coord.masterStart = coord.masterCount ? coord.cycleNow - 1 : 0;
    if (coord.masterCount) coord.masterCount = coord.masterHundredths = 0;
    coord.syncEdge = 0;
}

void WatchCorrection(Working& work) {
    CoordState& coord = work.coord;
    if (CycleOffsetError(coord) != OffsetInEffect(work, CycleOrDefault(coord))) return;
    const int behind = coord.masterHundredths - coord.localHundredths;
    if ((coord.correctLong ? behind : -behind) < 30) EndCorrection(coord);
}

void ChooseCorrection(Working& work) {
    CoordState& coord = work.coord;
    if (coord.coordStartPending) return EndCorrection(coord);
    const PatternOptionsRecord& options = work.plan.loadedPatternOptions;
    const int cycle = CycleOrDefault(coord);
    const int fast = coord.fastPercentNow = options.fastPercent,
              slow = coord.slowPercentNow = std::min<uint8_t>(options.slowPercent, 50);
    coord.dwellNow = options.dwell;
    if (fast || slow) coord.dwellActive = coord.dwellLeft = 0;
    coord.shortWayLimit = uint16_t(fast && slow ? cycle * fast / (fast + slow) : cycle / 2);
    coord.longWayLimit = uint16_t(fast && slow ? cycle - coord.shortWayLimit : cycle / 2);

    const int late = CycleOffsetError(coord) - OffsetInEffect(work, cycle);
    if (late == 0) return EndCorrection(coord);
    if (!fast && !slow) return void(coord.dwellActive = kOn);
    const bool longWayIsQuicker =
        late >= 0 ? late >= coord.shortWayLimit : -late < coord.longWayLimit;
    const bool lengthen = longWayIsQuicker ? slow != 0 : fast == 0;
    coord.correctLong = lengthen ? kOn : 0;
    coord.correctShort = lengthen ? 0 : kOn;
}

} // namespace

int CycleOffsetError(const CoordState& coord) {
    const int cycle = coord.cycleNow;
    if (cycle == 0) return 0;
    const int lag = ((cycle + coord.localCount - coord.masterCount) * 100 + coord.localHundredths -
                     coord.masterHundredths + 50) /
                    100 % cycle;
    return lag < 0 ? lag + cycle : lag;
}

void UpdateCoordTimers(Controller& c) {
    RunLocalCycleTimer(c.work);
    RunMasterCycleTimer(c.work.coord);
    RunCoordSecondTimers(c.work.coord);
}

void SyncMasterToTimeOfDay(Controller& c) {
    CoordState& coord = c.work.coord;
    if (coord.todMax == 0) return;
    const bool sameCycle = std::exchange(coord.todMaxSynced, coord.todMax) == coord.todMax;
    if (sameCycle && !std::exchange(coord.clockChanged, 0)) return;
    const BcdTime& now = c.work.frame.clock.clockBcd;
    constexpr int kDay = 86400;
    const int sinceReference = FromBcd(now.hour) * 3600 + FromBcd(now.minute) * 60 +
                               FromBcd(now.second) - c.work.now.syncReference * 60;
    const int position = (sinceReference % kDay + kDay) % kDay % (coord.todMax + 1);
    if (position >= 1000) return void(coord.coordFault = kClockOutOfRange);
    // Each new hour asks, since daylight saving may have begun. Mostly the counter is right, and
    // only has yet to end its second in this tick.
    const int counted = (coord.todUp + (coord.todDivider <= kSixtiethsStep)) % (coord.todMax + 1);
    if (sameCycle && counted == position) return;
    coord.todUp = uint16_t(position);
    coord.todCount = coord.todMax - coord.todUp;
    coord.todDivider = 60;
    if (!coord.timeBaseSync) return;
    coord.masterCount = coord.todCount;
    coord.masterStart = coord.todMax;
    coord.masterHundredths = 100;
}

void DecideCorrection(Controller& c) {
    CoordState& coord = c.work.coord;
    const bool masterStartsAnew = coord.coordCalcState == kPointsStand && FollowSyncSource(c.work);
    if (masterStartsAnew) SyncMaster(coord);
    !masterStartsAnew && (coord.correctShort || coord.correctLong) ? WatchCorrection(c.work)
                                                                   : ChooseCorrection(c.work);
}

} // namespace caldrin
