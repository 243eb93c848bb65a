#include "PonGreenFlowPatternUnit.h"
#include <algorithm>

void TGreenFlowPattern::BridgeGaps(int32_t lost, int32_t base_flow_rate) {
    if (mFlowIntervalsNumber == 1) return;
    bool changed = false;
    for (int i = 0; i < mFlowIntervalsNumber; ++i) {
        const int32_t before = At(PrevInterval(i)).rate, after = At(NextInterval(i)).rate;
        if (At(i).rate != base_flow_rate || before <= base_flow_rate || after != before ||
            IntervalDuration(i) != lost)
            continue;
        At(i).rate = before;
        changed = true;
    }
    if (changed) MergeEqualRates();
}

int64_t TGreenFlowPattern::WeightBefore(int drop) const {
    int32_t lowest = At(PrevInterval(drop)).rate;
    int64_t weight = 0;
    int i = drop;
    do {
        i = PrevInterval(i);
        lowest = std::min(lowest, At(i).rate);
        weight += int64_t{IntervalDuration(i)} * lowest;
    } while (i != drop && lowest != 0);
    return weight;
}

int64_t TGreenFlowPattern::WeightAfter(int rise) const {
    int32_t lowest = At(rise).rate;
    int64_t weight = 0;
    int i = rise;
    do {
        weight += int64_t{IntervalDuration(i)} * lowest;
        i = NextInterval(i);
        lowest = std::min(lowest, At(i).rate);
    } while (i != rise && lowest != 0);
    return weight;
}

int32_t TGreenFlowPattern::FindBeginPulse() const {
    int best = 0, rises = 0;
    for (int i = 0; i < mFlowIntervalsNumber; ++i) {
        if (!IsRise(i)) continue;
        ++rises;
        best = i;
    }
    if (rises < 2) return At(best).start;
    int64_t heaviest = rises;
    for (int i = 0; i < mFlowIntervalsNumber; ++i) {
        if (!IsRise(i)) continue;
        const int64_t weight = WeightAfter(i);
        if (weight <= heaviest) continue;
        heaviest = weight;
        best = i;
    }
    return At(best).start;
}

// Of equal pulses the later one is the best. Whenever a pulse takes the lead, the former leader
// becomes the second.
TGreenFlowPattern::PulseEnds TGreenFlowPattern::FindPulseEnds() const {
    int drops = 0;
    PulseEnds ends{0, -1};
    for (int i = 0; i < mFlowIntervalsNumber; ++i) {
        if (!IsDrop(i)) continue;
        ++drops;
        ends.best = i;
    }
    if (drops < 2) return ends;
    int64_t heaviest = drops;
    for (int i = 0; i < mFlowIntervalsNumber; ++i) {
        if (!IsDrop(i)) continue;
        const int64_t weight = WeightBefore(i);
        if (weight < heaviest) continue;
        heaviest = weight;
        ends = {i, ends.best};
    }
    return ends;
}

int32_t TGreenFlowPattern::FindEndPulse() const {
    return At(FindPulseEnds().best).start;
}

int32_t TGreenFlowPattern::FindEndPulse(const TFlowPattern& arrivals) const {
    const PulseEnds ends = FindPulseEnds();
    const int32_t best = At(ends.best).start;
    if (ends.second < 0 || WeightBefore(ends.second) < WeightBefore(ends.best)) return best;
    const int32_t second = At(ends.second).start;
    const bool fewerFollow = arrivals.FlowVolumeBetweenTimes(best, second) <
                             arrivals.FlowVolumeBetweenTimes(second, best);
    return fewerFollow ? second : best;
}

int32_t TGreenFlowPattern::Find2ndEndPulse() const {
    const int second = FindPulseEnds().second;
    return second < 0 ? -1 : At(second).start;
}
