#include "SignalizedEngine.h"

void SignalizedEngine::SetTimerGreensAndCycle() {
    for (int phase = 1; phase <= 8; ++phase)
        PhaseIntergreenN[phase] = PhaseYellowN[phase] + PhaseRedClearN[phase];
    float ring[2] = {};
    for (int timer = 1; timer <= 8; ++timer) {
        const int phase = TimerPhaseAssign[timer][0];
        TimerMaxGreen[timer] = PhaseMaxGreenN[phase];
        ring[timer > 4] += PhaseMaxGreenN[phase] + PhaseIntergreenN[phase];
    }
    CycleLength = std::max(ring[0], ring[1]);
}

// Stage 1 starts a period, stage 2 its pass under the real demand, stage 3 follows the last period.
void SignalizedEngine::CarryPeriodState(int stage, int period) {
    const bool counted = MultiPeriod > 0;
    for (int movement = 1; movement <= 18; ++movement) {
        if (counted) {
            if (stage < 3)
                IntVolumeN[movement] = Ratio(IntMultiPeriodCountN[period][movement], AnalysisTime);
        } else if (stage == 1) {
            IntOriginalVolumeN[movement] = IntVolumeN[movement];
        } else {
            IntVolumeN[movement] = IntOriginalVolumeN[movement];
        }
        if (stage == 1) IntSaturatedCapacityN[movement] = 0;
        if (stage == 2) IntSaturatedCapacityN[movement] = IntCapacityN[movement];
    }
    if (stage == 3) return;

    if (stage == 1)
        std::fill_n(&IntApproachDelay[1], 8, 0.0f), std::fill_n(&IntApproachVolume[1], 8, 0.0f);
    for (int timer = 1; timer <= 8; ++timer)
        for (int slot = 1; slot <= 3; ++slot) {
            if (stage == 2) {
                TimerGroupSaturatedDelay[timer][slot] = TimerGroupUniformDelay[timer][slot];
                TimerGroupSaturatedQueue[timer][slot] = TimerGroupUniformQueue[timer][slot];
                TimerGroupSaturatedCapacity[timer][slot] = TimerGroupCapacity[timer][slot];
                TimerGroupStopRateSat[timer][slot] = TimerGroupStopRate[timer][slot];
                continue;
            }
            for (auto* results :
                 {&TimerGroupSaturatedDelay, &TimerGroupSaturatedQueue,
                  &TimerGroupSaturatedCapacity, &TimerGroupFilterFactor, &TimerGroupIncDelay,
                  &TimerGroupIncQueue, &TimerGroupStorageRatio, &TimerGroupQueFactor,
                  &TimerGroupQ3Queue, &TimerGroupD3Delay, &TimerGroupQueClearTime,
                  &TimerGroupIncStopRate, &TimerGroupQ3StopRate, &TimerGroupStopRateSat})
                (*results)[timer][slot] = 0;
        }
}

void SignalizedEngine::SetInitialQueues(int period) {
    for (int timer = 1; timer <= 8; ++timer) {
        const TimerMovements m = MovementsOf(timer);
        if (!m.HasLanes()) continue;
        const float(&left)[4] = TimerGroupFinalQue[timer];
        const bool first = period == 1;
        // queue in the lanes of the through movement
        float pooled = first ? IntInitialQueN[m.T] : left[2];
        if (!first && m.lanesL == 0) pooled += left[1];
        if (!first && m.lanesR == 0) pooled += left[3];
        const auto share = [&](int slot) {
            return m.lanesT > 0 ? pooled * float(TimerGroupLanes[timer][slot]) / float(m.lanesT)
                                : 0.0f;
        };
        const auto own = [&](int movement, int slot) {
            return first ? IntInitialQueN[movement] : left[slot];
        };
        float(&initial)[4] = TimerGroupInitialQue[timer];
        initial[1] = m.lanesL > 0 ? own(m.L, 1) : share(1);
        if (m.lanesT > 0) initial[2] = share(2);
        initial[3] = m.lanesR > 0 ? own(m.R, 3) : share(3);
    }
}

// With vehicles queued at the start, the period is first run with the queued movements at
// saturation.
bool SignalizedEngine::PrepareSaturationPass(int period) {
    constexpr float saturation = 1800; // veh/h/ln
    bool needed = false;
    for (int timer = 1; timer <= 8; ++timer) {
        const TimerMovements m = MovementsOf(timer);
        if (!m.HasLanes()) continue;
        const bool sharesL = m.lanesL == 0 && m.vL > 0, sharesR = m.lanesR == 0 && m.vR > 0;
        const float volume = m.vT + (sharesL ? m.vL : 0) + (sharesR ? m.vR : 0);
        const float sharedLanes = float(std::min(int(sharesL) + int(sharesR), m.lanesT));
        const auto inSharedLanes = [&](float v) {
            return Ratio(v * saturation, volume) * sharedLanes;
        };

        if (period == 1) {
            const auto saturate = [&](int movement, int lanes, float v) {
                if (v <= 0 || IntInitialQueN[movement] <= 0) return;
                needed = true;
                IntVolumeN[movement] = lanes > 0 ? float(lanes) * saturation : inSharedLanes(v);
            };
            saturate(m.L, m.lanesL, m.vL);
            saturate(m.T, m.lanesT, m.vT);
            saturate(m.R, m.lanesR, m.vR);
            continue;
        }

        const float(&left)[4] = TimerGroupFinalQue[timer];
        const float pooled =
            left[2] + (m.lanesL == 0 ? left[1] : 0) + (m.lanesR == 0 ? left[3] : 0);
        const bool throughQueued = m.lanesT > 0 && pooled > 0;
        const auto saturateTurn = [&](int movement, int lanes, float v, float own) {
            if (v <= 0 || !(lanes > 0 ? own > 0 : lanes == 0 && throughQueued)) return;
            needed = true;
            IntVolumeN[movement] = lanes > 0 ? float(lanes) * saturation : inSharedLanes(v);
        };
        saturateTurn(m.L, m.lanesL, m.vL, left[1]);
        if (throughQueued && m.vT > 0) {
            needed = true;
            IntVolumeN[m.T] = inSharedLanes(m.vT) + (float(m.lanesT) - sharedLanes) * saturation;
        }
        saturateTurn(m.R, m.lanesR, m.vR, left[3]);
    }
    return needed;
}

float SignalizedEngine::UnmetDemandDurations(float (&hours)[9][4]) const {
    float sum = 0;
    int queued = 0;
    for (auto& row : hours) std::fill(std::begin(row), std::end(row), 0.0f);
    for (int timer = 1; timer <= 8; ++timer)
        for (int slot = 1; slot <= 3; ++slot) {
            const float capacity = TimerGroupSaturatedCapacity[timer][slot],
                        v = TimerGroupVolume[timer][slot];
            if (capacity <= 0 || v <= 0 || TimerGroupLanes[timer][slot] < 1) continue;
            float& duration = hours[timer][slot];
            duration = capacity <= v ? AnalysisTime
                                     : std::min(AnalysisTime,
                                                TimerGroupInitialQue[timer][slot] / (capacity - v));
            if (duration > 0) sum += duration, ++queued;
        }
    return queued ? sum / float(queued) : 0;
}

void SignalizedEngine::BlendSaturatedCapacity() {
    float hours[9][4];
    const float mean = UnmetDemandDurations(hours);
    for (int timer = 1; timer <= 8; ++timer)
        for (int slot = 1; slot <= 3; ++slot) {
            const int movement = TimerPhaseAssign[timer][slot];
            const float share =
                Ratio(hours[timer][slot] > 0 ? hours[timer][slot] : mean, AnalysisTime);
            IntCapacityN[movement] =
                IntSaturatedCapacityN[movement] * share + (1 - share) * IntCapacityN[movement];
        }
}
