#include "monitor/Monitors.h"

namespace caldrin {

namespace {

// A free cycle has ended when every ring has gone back in its sequence.
bool CycleGoesOn(Working& work) {
    CycleRecorder& cycles = work.monitor.cycles;
    if (work.coord.coordActive) return work.coord.localUp;
    if (!cycles.collecting || cycles.cycleStep == 254) return false;
    uint8_t ringValue[kRings] = {};
    bool progress = false;
    for (int ring = 0; ring < kRings; ++ring) {
        const int phase = work.rings.ringCurrentPhase[ring];
        if (!BitOf(phase)) continue;
        ringValue[ring] = work.plan.phaseRingPosition[phase - 1];
        progress |= ringValue[ring] >= cycles.ringMax[ring];
        cycles.ringMax[ring] = std::max(cycles.ringMax[ring], ringValue[ring]);
    }
    if (!progress) Copy(cycles.ringMax, ringValue);
    return progress;
}

// False: this service of the phase is over already.
bool NoteService(uint8_t& start, uint8_t& end, uint8_t step, uint8_t (&masks)[3][2], int ring,
                 int index) {
    if (end == step && ring < 3) masks[ring][index < 8] |= 1 << index % 8;
    if (end != step && end != 0) return false;
    if (end == 0) start = step + 1;
    end = step + 1;
    return true;
}

// False: a third service has ended a free cycle.
bool CollectStep(Working& work) {
    CycleRecorder& cycles = work.monitor.cycles;
    CycleRecord& record = cycles.record;
    const uint8_t step = cycles.cycleStep++ & 0xFF;
    for (int ring = 0; ring < kRings; ++ring) {
        const int p = work.rings.ringCurrentPhase[ring] - 1;
        if (!BitOf(p + 1) ||
            NoteService(record.firstStart[p], record.firstEnd[p], step, record.firstMasks, ring,
                        p) ||
            NoteService(record.secondStart[p], record.secondEnd[p], step, record.secondMasks, ring,
                        p) ||
            work.coord.coordActive)
            continue;
        --cycles.cycleStep;
        return false;
    }
    return true;
}

void EndCycle(Working& work) {
    CycleRecorder& cycles = work.monitor.cycles;
    cycles.lastLength = cycles.record.stepCount = ++cycles.cycleStep & 0xFF;
    CycleRecord& summary = cycles.summary = cycles.record;
    for (int p = 0; p < kPhases; ++p) {
        summary.firstEnd[p] += summary.firstEnd[p] != 0;
        summary.secondEnd[p] += summary.secondEnd[p] != 0;
        cycles.servedSteps[p] = summary.firstEnd[p] - summary.firstStart[p] + summary.secondEnd[p] -
                                summary.secondStart[p];
    }
    Append(cycles.log, work.remote.uploadBuffer[kCycleLogBuffer], summary);
    Copy(cycles.lastMasks, summary.firstMasks);
    cycles.collecting = 0;
    ++cycles.cycleCount;
}

} // namespace

void UpdateCycleRecord(Controller& c) {
    const CoordState& coord = c.work.coord;
    CycleRecorder& cycles = c.work.monitor.cycles;
    if (CycleGoesOn(c.work) && (!cycles.collecting || CollectStep(c.work))) return;
    if (cycles.collecting && cycles.cycleStep > 1) EndCycle(c.work);
    if (std::exchange(cycles.collecting, kOn)) return;
    cycles.cycleStep = 0;
    cycles.record = {.time = c.frame.clock.clockBcd,
                     .cycleCount = cycles.cycleCount,
                     .pattern = coord.coordActive ? coord.patternInEffect : kPatternFree,
                     .offset = uint8_t(coord.offsetNow)};
}

} // namespace caldrin
