#include "SignalizedEngine.h"
#include <utility>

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
        if (stage == 1) UsualVolume[movement] = IntVolumeN[movement];
        if (stage == 1) IntSaturatedCapacityN[movement] = 0;
        if (stage == 2) IntSaturatedCapacityN[movement] = IntCapacityN[movement];
    }
    if (stage == 3) return;

    if (stage == 1)
        std::fill_n(&IntApproachDelay[1], 8, 0.0f), std::fill_n(&IntApproachVolume[1], 8, 0.0f);
    if (stage == 2) {
        std::copy(std::begin(TimerDuration), std::end(TimerDuration), TimerSaturatedDuration);
        SaturatedCycleLength = CycleLength;
    }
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

// What waits at the start in the lanes of each lane group's movement.
QueuesAtStart SignalizedEngine::QueuesBefore(int period, const TimerMovements& m) const {
    const auto of = [&](int movement, int slot) {
        return period == 1 ? IntInitialQueN[movement] : TimerGroupFinalQue[m.timer][slot];
    };
    QueuesAtStart queues{of(m.L, 1), of(m.T, 2), of(m.R, 3)};
    if (m.lanesL == 0) queues.through += std::exchange(queues.left, 0.0f);
    if (m.lanesR == 0) queues.through += std::exchange(queues.right, 0.0f);
    return queues;
}

void SignalizedEngine::SetInitialQueues(int period) {
    for (int timer = 1; timer <= 8; ++timer) {
        const TimerMovements m = MovementsOf(timer);
        if (!m.HasLanes()) continue;
        const QueuesAtStart queues = QueuesBefore(period, m);
        const auto share = [&](int slot) {
            return m.lanesT > 0
                       ? queues.through * float(TimerGroupLanes[timer][slot]) / float(m.lanesT)
                       : 0.0f;
        };
        float(&initial)[4] = TimerGroupInitialQue[timer];
        initial[1] = m.lanesL > 0 ? queues.left : share(1);
        if (m.lanesT > 0) initial[2] = share(2);
        initial[3] = m.lanesR > 0 ? queues.right : share(3);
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

        const QueuesAtStart queues = QueuesBefore(period, m);
        const bool throughQueued = m.lanesT > 0 && queues.through > 0;
        const auto saturateTurn = [&](int movement, int lanes, float v, float own) {
            if (v <= 0 || !(lanes > 0 ? own > 0 : lanes == 0 && throughQueued)) return;
            needed = true;
            IntVolumeN[movement] = lanes > 0 ? float(lanes) * saturation : inSharedLanes(v);
        };
        saturateTurn(m.L, m.lanesL, m.vL, queues.left);
        // More left turns than usual would only close their lane to those who can use another.
        if (sharesL && m.lanesT > 1 && m.mode != LeftMode::Split) IntVolumeN[m.L] = m.vL;
        if (throughQueued && m.vT > 0) {
            needed = true;
            IntVolumeN[m.T] = inSharedLanes(m.vT) + (float(m.lanesT) - sharedLanes) * saturation;
        }
        saturateTurn(m.R, m.lanesR, m.vR, queues.right);
    }
    return needed;
}

// Whether a longer green of one timer leaves less of the cycle to another. The last one that a ring
// runs in its half of a barrier goes on until the other ring has ended there, too.
bool SignalizedEngine::TakesGreenFrom(int longer, int timer) const {
    const auto half = [](int t) { return (t - 1) / 2 % 2; };
    const bool isLast = timer % 2 == 0 || TimerPhaseAssign[timer + 1][0] == 0,
               sideBySide = half(longer) == half(timer) && (longer > 4) != (timer > 4);
    return longer != timer && !(isLast && sideBySide);
}

QueueInfluence SignalizedEngine::InfluenceOfInitialQueues() const {
    float own[9][4] = {}; // h until the lane group's queue has cleared
    for (int timer = 1; timer <= 8; ++timer)
        for (int slot = 1; slot <= 3; ++slot) {
            const float queue = TimerGroupInitialQue[timer][slot];
            // 0 without a first pass
            const float saturated = TimerGroupSaturatedCapacity[timer][slot];
            if (!(queue > 0 && saturated > 0)) continue;
            const float spare = std::max(saturated, TimerGroupCapacity[timer][slot]) -
                                TimerGroupVolume[timer][slot];
            own[timer][slot] = spare > 0 ? std::min(AnalysisTime, queue / spare) : AnalysisTime;
        }

    // The mean of the queues that take green from a timer, by their vehicles and what they take
    const auto others = [&](int timer) {
        float sum = 0, weights = 0;
        for (int t = 1; t <= 8; ++t) {
            const float taken = std::max(0.0f, TimerSaturatedDuration[t] - TimerDuration[t]);
            for (int s = 1; s <= 3 && TakesGreenFrom(t, timer); ++s) {
                const float weight = own[t][s] > 0 ? TimerGroupInitialQue[t][s] * taken : 0;
                sum += weight * own[t][s];
                weights += weight;
            }
        }
        return Ratio(sum, weights);
    };
    QueueInfluence influence;
    for (int timer = 1; timer <= 8; ++timer)
        for (int slot = 1; slot <= 3; ++slot) {
            float &held = influence.held[timer][slot], &queued = influence.queued[timer][slot];
            // A left turn that gives way is held up by those that it faces, and by no others.
            if (slot == 1 && TimerPermEffGreen[timer] > 0) {
                const int opposing =
                    OpposingMovements(timer, TimerPhaseAssign[timer][1]).throughTimer;
                held = queued = own[opposing][CriticalSharedSlot(opposing)];
            } else {
                held = others(timer);
                queued = own[timer][slot] > 0 ? own[timer][slot] : held;
            }
        }
    return influence;
}
