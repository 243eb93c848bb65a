#include "timing/coord/Coordination.h"
#include <optional>

// Applies the points of the cycle to the rings. Each point acts while the local time equals it.
namespace caldrin {

namespace {

constexpr uint8_t kPedOmitted = 63;

// The cycle is taken up where the phases that are timing would have begun.
void StartCoordination(Working& work) {
    CoordState& coord = work.coord;
    std::optional<int> start;
    for (int ring = 0; ring < kRings; ++ring) {
        const int phase = work.rings.ringNextPhase[ring] ? work.rings.ringNextPhase[ring]
                                                         : work.rings.ringCurrentPhase[ring];
        if (!IsPhaseNumber(phase)) continue;
        int point = coord.phaseForceOff[phase - 1] -
                    work.plan.loadedSplits.phase[phase - 1].splitTime - coord.coordClearance;
        if (point < 0) point += coord.cycleNow;
        if (point >= 0) start = std::min(start.value_or(point), point);
    }
    coord.masterStart = coord.localStart = coord.cycleNow - 1;
    if (start.value_or(0) <= coord.localStart) {
        coord.localUp = uint16_t(start.value_or(0));
        coord.localCount = coord.localStart - coord.localUp;
        coord.localHundredths = 100;
    }
    coord.coordStartPending = 0;
    coord.coordActive = work.detectors.profileRestart = kOn;
}

void Yield(CoordState& coord) {
    for (int p = 0; p < kPhases; ++p) {
        if (coord.phaseYield[p] == coord.localTime) coord.coordPhaseOmit[p] = 0;
        if (coord.phasePedYield[p] == coord.localTime)
            coord.coordPedOmit[p] = coord.coordPedOmit2[p] = 0;
    }
}

void EndPermissives(CoordState& coord) {
    for (int p = 0; p < kPhases; ++p) {
        if (coord.phaseVehPermissiveEnd[p] == coord.localTime) coord.coordPhaseOmit[p] = kOn;
        if (coord.phasePedPermissiveEnd[p] == coord.localTime) coord.coordPedOmit[p] = kPedOmitted;
        if (coord.phasePedPermissiveEnd2[p] == coord.localTime)
            coord.coordPedOmit2[p] = kPedOmitted;
    }
}

int GreenPhaseOf(const RingState& rings, int ring) {
    const int phase = rings.ringCurrentPhase[ring];
    return IsPhaseNumber(phase) && rings.phaseGreenOn[phase - 1] ? phase : 0;
}

void ForceOff(Working& work, int ring) {
    CoordState& coord = work.coord;
    const int p = GreenPhaseOf(work.rings, ring) - 1, now = coord.localTime;
    const bool due = p >= 0 && now == coord.phaseForceOff[p];
    // else a green that ends while the cycle waits for it would stop the cycle for good
    if (p < 0) coord.ringPedActive[ring] = 0;
    if (p < 0 || (!due && now == coord.phaseVehPermissiveEnd[p])) {
        coord.ringForceOff[ring] = coord.ringMaxInhibit[ring] = 0;
        return;
    }
    const bool waitsForWalk =
        due && work.stopInWalkNow() && !(work.plan.phaseTableNow[p].phaseOptions & kRestInWalk);
    coord.ringPedActive[ring] =
        waitsForWalk ? work.rings.phaseWalkOn[p] | work.rings.phasePedClearOn[p] : 0;
    if (due) coord.ringForceOff[ring] = kOn;
    if (now == coord.phaseForceOffCopy[p])
        coord.ringMaxInhibit[ring] = kOn;
    else if (!work.maxInhibitLatchNow())
        coord.ringMaxInhibit[ring] = 0;
}

bool HoldsItsKeyPhase(const Working& work, int ring) {
    const CoordState& coord = work.coord;
    const int phase = GreenPhaseOf(work.rings, ring), now = coord.localTime;
    if (!phase || !work.plan.returnHoldNow()) return false;
    const int from = coord.earlyYieldStart[ring], to = coord.earlyYieldEnd[ring];
    if (work.plan.earlyYieldNow() &&
        !(from <= to ? from < now && now < to : from < now || now < to))
        return false;

    const auto has = [&work](int p, unsigned options) {
        return p <= kPhases && work.plan.phaseTableNow[p - 1].phaseOptions & options;
    };
    const bool inPairs = work.now.unit.sequenceModeSetting == kStandardEightMode ||
                         work.now.unit.sequenceModeSetting == kQuadSequenceMode;
    if (coord.ringCoordPhase[ring])
        return phase == coord.ringCoordPhase[ring] &&
               (!inPairs || has(phase, kMinimumRecall | kMaximumRecall));
    const int reference = coord.ringReferencePhase[ring];
    if (!has(phase, kMinimumRecall)) return false;
    if (!inPairs) return reference == phase;
    return phase % 2 == 0 ? reference == phase || reference == phase - 1
                          : reference == phase && !has(phase + 1, kMinimumRecall);
}

uint16_t SyncStatus(const CoordState& coord) {
    if (!coord.coordActive) return 0;
    if (coord.correctShort) return 1;
    return coord.correctLong ? 2 : 3;
}

} // namespace

// Four passes make one round; only the last waits for the next arming.
void CoordRingControl(Controller& c) {
    CoordState& coord = c.work.coord;
    coord.coordCycleStatus = coord.localUp;
    coord.coordSyncStatus = SyncStatus(coord);
    if (!coord.coordActive) {
        for (auto* flags :
             {&coord.ringForceOff, &coord.ringMaxInhibit, &coord.ringHold, &coord.ringPedActive})
            Clear(*flags);
        ClearCoordinatorOmits(coord);
        c.tasks.Finish();
        if (coord.coordStartPending && coord.coordCalcState == kPointsStand)
            StartCoordination(c.work);
        return;
    }
    switch (coord.coordPass = (coord.coordPass + 1) % 4) {
    case 0: return Yield(coord);
    case 1: EndPermissives(coord); [[fallthrough]];
    case 2:
        for (int ring = 0; ring < kRings; ++ring) ForceOff(c.work, ring);
        return;
    default:
        for (int ring = 0; ring < kRings; ++ring)
            coord.ringHold[ring] = HoldsItsKeyPhase(c.work, ring) ? kOn : 0;
        c.tasks.Finish();
    }
}

// A walk may start anew once the phases on the other side of the barrier can no longer be served in
// this cycle.
void UpdateWalkRecyclePermission(Controller& c) {
    CoordState& coord = c.work.coord;
    const int mode = c.work.walkRecycleModeNow(), first = mode == 2 ? 0 : 2;
    const auto omitted = [&](int offset) {
        return coord.coordPhaseOmit[first + offset] || coord.phaseDisabled[first + offset];
    };
    const bool inhibited = c.work.rings.sequenceMode <= kStandardEightMode &&
                           (mode == 2 || mode == 3) && omitted(0) && omitted(1) && omitted(4) &&
                           omitted(5);
    if (!inhibited || !coord.recycleGroupOmitted)
        coord.ringWalkRecycle[0] = coord.ringWalkRecycle[1] = inhibited ? kOn : 0;
    coord.recycleGroupOmitted = inhibited;
}

} // namespace caldrin
