#include "SignalizedEngine.h"
#include <array>
#include <cmath>

// Time that a stop costs a vehicle, s. The power has been in the method's results from the start;
// with a product the same stop at 35 mi/h would cost 11 s instead of 0.8 s, and no filed queue
// length could be reproduced.
float SignalizedEngine::StopLossTime(int movement) const {
    const float limit = IntSpeedLimitN[movement];
    if (!(limit > 0 && DecelRate > 0 && AccelRate > 0)) return 0;
    const float speed = 0.9f * (0.47f * limit + 25.6f); // mi/h
    if (speed <= StopSpeed) return 0;
    const double power = 2 * (1 / AccelRate + 1 / DecelRate) / speed;
    return float(11.0 / 15 * std::pow(double(speed - StopSpeed), power));
}

// Replays a cycle in steps of 0.1 s as cumulative arrivals and departures, each moved by half the
// time that a stop costs. Vehicles between the two curves have waited at least that long: they have
// stopped.
void SignalizedEngine::CountStops(int timer, int slot, int movement, float demand,
                                  std::initializer_list<RateSpan> arrivals,
                                  std::initializer_list<RateSpan> service, float queued) {
    constexpr int longest = 5000; // 500 s; what a longer cycle has beyond it is not replayed
    using Curve = std::array<float, longest + 2>;
    TimerGroupStopRate[timer][slot] = TimerGroupUniformQueue[timer][slot] = 0;
    const float C = CycleLength;
    if (!(C > 0)) return;
    const auto step = [](float time) {
        const double steps = 10.0 * time + 0.499;
        // also for times that are no numbers
        return steps > 0 ? int(std::min(steps, double(longest))) : 0;
    };
    const int steps = step(C);
    const float half = StopLossTime(movement) / 2, perCycle = demand / 3600 * C;

    const auto rateAt = [](const std::initializer_list<RateSpan>& spans, float time) {
        float rate = 0;
        for (const RateSpan& span : spans)
            if (time >= span.from && time < span.to) rate = span.rate;
        return rate;
    };
    Curve arrived, left, stopped, released;
    arrived[0] = queued;
    left[0] = 0;
    for (int k = 0; k <= steps; ++k) {
        const float time = float(k) / 10;
        arrived[k + 1] = arrived[k] + 0.1f * rateAt(arrivals, time);
        left[k + 1] = std::min(left[k] + 0.1f * rateAt(service, time), arrived[k + 1]);
    }
    for (int k = 0; k <= steps; ++k) {
        const float before = float(k) / 10 - half, after = float(k) / 10 + half;
        stopped[k] = arrived[step(CycleRemainder(before, C))] - (before < 0 ? perCycle : 0);
        released[k] = left[step(CycleRemainder(after, C))] + (after >= C ? perCycle : 0);
    }

    float sum = 0, most = 0, count = stopped[0];
    const auto waiting = [&](int k) { // vehicles wait over the whole step that ends at k
        return k <= steps && stopped[k] - released[k] > -0.0001f &&
               stopped[k - 1] - released[k - 1] >= 0;
    };
    for (int k = 1; k <= steps; ++k) {
        if (!waiting(k)) {
            count = 0;
            continue;
        }
        count += stopped[k] - stopped[k - 1];
        if (waiting(k + 1)) continue;
        sum += count;
        most = std::max(most, count);
    }
    TimerGroupStopRate[timer][slot] = sum / (perCycle + 0.0001f);
    TimerGroupUniformQueue[timer][slot] = most;
}

void SignalizedEngine::SinglePhaseStops(int timer, int slot, int movement, const LaneArrivals& a,
                                        float satFlow, float green) {
    const float C = CycleLength, red = C - green;
    CountStops(timer, slot, movement, a.demand, {{0, red, a.onRed}, {red, C, a.onGreen}},
               {{red, C, satFlow / 3600}}, 0);
}

// Left turns that wait in the intersection leave within 0.1 s when the green ends.
void SignalizedEngine::PermittedLeftStops(int timer, int left, const LaneArrivals& a,
                                          float unblocked, float permittedGreen) {
    const float C = CycleLength, red = C - permittedGreen, served = TimerPermSatFlow[timer] / 3600;
    CountStops(timer, 1, left, a.demand, {{0, red, a.onRed}, {red, C, a.onGreen}},
               {{red, C - unblocked, TimerGdiffSatFlow[timer] / 3600},
                {C - unblocked, C - 0.1f, served},
                {C - 0.1f, C, Sneakers / 0.1f + served}},
               0);
}

void SignalizedEngine::SharedPermittedLeftStops(int timer, int left, const LaneArrivals& a,
                                                const float (&satFlow)[3], const SharedGreen& green,
                                                float queued) {
    const float C = CycleLength, red = C - green.beforeBlock - green.blocked - green.unblocked;
    const float blocked = red + green.beforeBlock, unblocked = blocked + green.blocked;
    const float sneakers = TimerPortionLeftsInsideLane[timer] + 1;
    CountStops(timer, 1, left, a.demand, {{0, red, a.onRed}, {red, C, a.onGreen}},
               {{red, blocked, satFlow[0] / 3600},
                {blocked, unblocked, satFlow[1] / 3600},
                {unblocked, C - 0.1f, satFlow[2] / 3600},
                {C - 0.1f, C, sneakers / 0.1f + satFlow[2] / 3600}},
               queued);
}

void SignalizedEngine::ProtPermLeftStops(int timer, int left, Sequence sequence,
                                         const LaneArrivals& a, float protectedFlow,
                                         float unblocked, float permittedGreen,
                                         float protectedGreen, float queued) {
    const float C = CycleLength, protectedStart = C - protectedGreen;
    const float blockedRate = TimerGdiffSatFlow[timer] / 3600,
                permittedRate = TimerPermSatFlow[timer] / 3600;
    const float protectedRate = protectedFlow / 3600;
    const std::initializer_list<RateSpan> arrivals = {{0, protectedStart, a.onRed},
                                                      {protectedStart, C, a.onGreen}};
    if (sequence == Sequence::Lead) // the cycle starts with the permitted period, which follows the
                                    // protected green
        CountStops(timer, 1, left, a.demand, arrivals,
                   {{0, permittedGreen - unblocked, blockedRate},
                    {permittedGreen - unblocked, permittedGreen, permittedRate},
                    {permittedGreen, permittedGreen + 0.1f, Sneakers / 0.1f},
                    {protectedStart, C, protectedRate}},
                   queued);
    else
        CountStops(timer, 1, left, a.demand, arrivals,
                   {{C - permittedGreen - protectedGreen, protectedStart - unblocked, blockedRate},
                    {protectedStart - unblocked, protectedStart, permittedRate},
                    {protectedStart, protectedStart + 0.1f, Sneakers / 0.1f + protectedRate},
                    {protectedStart + 0.1f, C, protectedRate}},
                   queued);
}

void SignalizedEngine::SharedProtPermLeftStops(int timer, int left, Sequence sequence,
                                               const LaneArrivals& a, const float (&satFlow)[3],
                                               float protectedFlow, const SharedGreen& green,
                                               float protectedGreen, float queued) {
    const float C = CycleLength, protectedStart = C - protectedGreen,
                protectedRate = protectedFlow / 3600;
    const float permittedGreen = green.beforeBlock + green.blocked + green.unblocked;
    const float sneakers = (TimerPortionLeftsInsideLane[timer] + 1) / 0.1f;
    const bool leads = sequence == Sequence::Lead;
    const float start = leads ? 0 : protectedStart - permittedGreen; // of the permitted period
    const float blocked = start + green.beforeBlock, unblocked = blocked + green.blocked,
                end = start + permittedGreen;
    if (leads)
        CountStops(
            timer, 1, left, a.demand,
            {{0, end, a.onGreen}, {end, protectedStart, a.onRed}, {protectedStart, C, a.onGreen}},
            {{start, blocked, satFlow[0] / 3600},
             {blocked, unblocked, satFlow[1] / 3600},
             {unblocked, end, satFlow[2] / 3600},
             {end, end + 0.1f, sneakers},
             {protectedStart, C, protectedRate}},
            queued);
    else
        CountStops(timer, 1, left, a.demand, {{0, start, a.onRed}, {start, C, a.onGreen}},
                   {{start, blocked, satFlow[0] / 3600},
                    {blocked, unblocked, satFlow[1] / 3600},
                    {unblocked, end, satFlow[2] / 3600},
                    {protectedStart, protectedStart + 0.1f, sneakers + protectedRate},
                    {protectedStart + 0.1f, C, protectedRate}},
                   queued);
}

// The cycle starts with the right turn's own green. States: 1 the overlap follows at once, 2 and 3
// after a part of the red, 4 it ends the cycle.
void SignalizedEngine::RightOverlapStops(int timer, int state, const LaneArrivals& a, float satFlow,
                                         float green, float redBetween, float queued) {
    const float C = CycleLength, overlap = TimerProtRTEffGreen[timer];
    float start = green + redBetween;
    if (state == 1) start = green;
    if (state == 4) start = C - overlap;
    CountStops(
        timer, 3, TimerPhaseAssign[timer][3], a.demand,
        {{0, green, a.onGreen}, {green, C, a.onRed}},
        {{0, green, satFlow / 3600}, {start, start + overlap, TimerProtRTSatFlow[timer] / 3600}},
        queued);
}
