#include "SignalizedEngine.h"
#include <cmath>

// Those who come behind an initial queue, and behind what demand leaves over
void SignalizedEngine::DelayBehindQueues() {
    const float T = AnalysisTime;
    for (int timer = 1; timer <= 8; ++timer) {
        if (!MovementsOf(timer).HasLanes()) continue;
        for (int slot = 1; slot <= 3; ++slot) {
            // An initial queue has the green that it asks for.
            const float c =
                std::max(TimerGroupCapacity[timer][slot], TimerGroupSaturatedCapacity[timer][slot]);
            const float v = TimerGroupVolume[timer][slot];
            const int lanes = TimerGroupLanes[timer][slot];
            float final = 0, delay = 0, stops = 0, queue = 0, clears = 0;
            if (c > 0 && v > 0 && lanes > 0 && T > 0) {
                const float initial = TimerGroupInitialQue[timer][slot];
                const float unmet = c > v ? std::min(T, initial / (c - v)) : T; // hours
                // the queue that demand alone would leave
                const float overflow = c > v ? 0 : (v - c) * T;
                // A queue that has cleared is none: the next period runs differently for the least
                // remainder.
                final = unmet < T ? 0 : std::max(0.0f, initial + (v - c) * unmet);
                const float waiting = unmet * (initial + final - overflow) / 2; // vehicle hours
                delay = 3600 / (v * T) *
                        (waiting + (final * final - overflow * overflow) / (2 * c) -
                         initial * initial / (2 * c));
                stops = Ratio(waiting / T, v / 3600 * CycleLength);
                queue = waiting / T / float(lanes);
                clears = final / c + unmet;
            }
            TimerGroupFinalQue[timer][slot] = final;
            TimerGroupD3Delay[timer][slot] = delay;
            TimerGroupQ3StopRate[timer][slot] = stops;
            TimerGroupQ3Queue[timer][slot] = queue;
            TimerGroupQueClearTime[timer][slot] = clears;
        }
    }
}

// How far actuated control evens out random arrivals: 0.5 not at all.
float SignalizedEngine::IncrementalDelayFactor(int timer, float x) const {
    const int phase = TimerPhaseAssign[timer][0];
    if (PhaseRecall2MaxN[phase] == 1) return 0.5f;
    const double passage = PhasePassTimeN[phase];
    const float least =
        std::max(0.04f, float(0.00889 * passage * passage * passage +
                              (0.354 * passage - 0.375 - 0.091 * passage * passage)));
    return std::min(0.5f, std::max(least, (1 - 2 * least) * (x - 0.5f) + least));
}

float SignalizedEngine::IncrementalDelay(float capacity, float x, float k, float filter) const {
    if (!(capacity > 0 && AnalysisTime > 0)) return 0;
    const double over = x - 1.0;
    const float random = 8 * k * filter * x / (AnalysisTime * capacity);
    return float(900 * AnalysisTime * (over + std::sqrt(over * over + random)));
}

void SignalizedEngine::IncrementalDelayAndQueue() {
    for (int timer = 1; timer <= 8; ++timer)
        for (int slot = 1; slot <= 3; ++slot) {
            const float v = TimerGroupVolume[timer][slot], c = TimerGroupCapacity[timer][slot];
            const int lanes = TimerGroupLanes[timer][slot];
            float delay = 0, queued = 0;
            if (v > 0 && lanes >= 1) {
                const float k = IncrementalDelayFactor(
                    timer, v / (TimerGroupAvailCapacity[timer][slot] + 0.0001f));
                delay =
                    IncrementalDelay(c, v / (c + 0.0001f), k, TimerGroupFilterFactor[timer][slot]);
                queued = c / 3600 * delay;
            }
            TimerGroupIncDelay[timer][slot] = delay;
            TimerGroupIncStopRate[timer][slot] = Ratio(queued, v / 3600 * CycleLength);
            TimerGroupIncQueue[timer][slot] = Ratio(queued, float(lanes));
        }
}

static double StandardNormalQuantile(int percent) {
    switch (percent) {
    case 85: return 1.04;
    case 90: return 1.28;
    case 95: return 1.64;
    default: return 0;
    }
}

void SignalizedEngine::PercentileQueueAndStorage() {
    const double z = StandardNormalQuantile(QueLengthPercent);
    const auto vehicleLength = [&](int movement) {
        const float heavy = IntPctHeavyVehN[movement] / 100;
        return (1 - heavy) * StoredCarLength + heavy * StoredTruckLength;
    };
    for (int timer = 1; timer <= 8; ++timer)
        for (int slot = 1; slot <= 3; ++slot) {
            const int movement = TimerPhaseAssign[timer][slot];
            if (movement <= 0) continue;
            const float queue =
                TimerGroupUniformQueue[timer][slot] + TimerGroupIncQueue[timer][slot];
            const float filter = TimerGroupFilterFactor[timer][slot];
            double factor = 1 + z * std::sqrt(filter >= 0 ? Ratio(filter, queue) : 0);
            const float x =
                TimerGroupVolume[timer][slot] / (TimerGroupCapacity[timer][slot] + 0.0001f);
            if (x >= 1) {
                const double green =
                    Ratio(std::max(0.0f, EffectiveGreen(timer, movement)), CycleLength);
                factor +=
                    0.6 * std::pow(z, 0.24 * std::pow(green, 0.33 * (1 - std::exp(2.0 - 2 * x))));
            }
            TimerGroupQueFactor[timer][slot] = float(std::min(1.8, factor));

            float ratio = 0;
            // whose bay the queue fills
            const int stored = IntLanesN[movement] >= 1 ? movement : ApproachPartner(movement);
            if (IntLanesN[movement] >= 1 || TimerGroupLanes[timer][slot] >= 1)
                ratio =
                    (queue * TimerGroupQueFactor[timer][slot] + TimerGroupQ3Queue[timer][slot]) *
                    vehicleLength(stored) / (IntBayLengthN[stored] + 0.001f);
            TimerGroupStorageRatio[timer][slot] = ratio;
        }
}

void SignalizedEngine::FinishPeriodResults() {
    for (int timer = 1; timer <= 8; ++timer) {
        if (!MovementsOf(timer).HasLanes()) continue;
        for (int slot = 1; slot <= 3; ++slot)
            if (TimerGroupVolume[timer][slot] > 0)
                TimerGroupFilterFactor[timer][slot] =
                    IntFilterFactorN[TimerPhaseAssign[timer][slot]];
    }
    IncrementalDelayAndQueue();
    PercentileQueueAndStorage();

    constexpr int approachOf[19] = {0, 6, 2, 8, 4, 2, 6, 4, 8, 0, 0, 0, 2, 0, 4, 0, 6, 0, 8};
    float delay[9] = {}, stops[9] = {}, volume[9] = {};
    for (int movement = 1; movement <= 18; ++movement) {
        const int timer = TimerOfMovement(movement), approach = approachOf[movement];
        for (int slot = 1; timer > 0 && slot <= 3; ++slot) {
            if (TimerPhaseAssign[timer][slot] != movement) continue;
            const float v = TimerGroupVolume[timer][slot];
            delay[approach] +=
                (TimerGroupIncDelay[timer][slot] + TimerGroupUniformDelay[timer][slot] +
                 TimerGroupD3Delay[timer][slot]) *
                v;
            stops[approach] +=
                (TimerGroupIncStopRate[timer][slot] + TimerGroupStopRate[timer][slot] +
                 TimerGroupQ3StopRate[timer][slot]) *
                v;
            volume[approach] += v;
        }
    }
    for (const int approach : {2, 4, 6, 8}) {
        IntApproachVolume[approach] = volume[approach];
        IntApproachDelay[approach] = float(delay[approach] / (volume[approach] + 0.0001));
        IntApproachStopRate[approach] = float(stops[approach] / (volume[approach] + 0.0001));
    }
}
