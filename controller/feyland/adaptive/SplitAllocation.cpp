#include "adaptive/SplitAllocation.h"
#include <algorithm>

namespace feyland {
namespace {

// The smaller of two figures of which 0 means "none".
int SmallerNonzero(int a, int b) {
    return a && b ? std::min(a, b) : a + b;
}

struct PhaseEntry { // all 0: the phase is not used
    int current = 0, target = 0, minimum = 0, maximum = 0;
    bool slack = false; // it takes spare seconds before others do

    // Both per mille of the target; both 0 when the phase can't grow.
    int Shortfall() const { return current < target ? (target - current) * 1000 / target : 0; }
    int Excess() const {
        if (current >= maximum) return 0;
        if (slack || current == target) return 1;
        return current > target ? (current - target) * 1000 / target : 0;
    }
};

struct Ring {
    PhaseEntry first, second;

    bool Used() const { return first.minimum || second.minimum; }
    int Sum() const { return first.current + second.current; }
    int Capacity() const { return first.maximum + second.maximum; }
    int Shortfall() const { return std::max(first.Shortfall(), second.Shortfall()); }
    int Excess() const { return SmallerNonzero(first.Excess(), second.Excess()); }

    bool GiveSecond() {
        if (const int shortfall = Shortfall())
            ++(first.Shortfall() == shortfall ? first : second).current;
        else if (const int excess = Excess())
            ++(first.Excess() == excess ? first : second).current;
        else
            return false;
        return true;
    }
    bool FillTo(int length) {
        while (Used() && Sum() < length)
            if (!GiveSecond()) return false;
        return true;
    }
};

struct Barrier {
    Ring ring[2];

    int Length() const { return std::max(ring[0].Sum(), ring[1].Sum()); }
    bool CanGrow() const {
        return Length() < SmallerNonzero(ring[0].Capacity(), ring[1].Capacity());
    }
    bool FillTo(int length) { return ring[0].FillTo(length) && ring[1].FillTo(length); }
    std::pair<int, int> Rank() const { // the lower is served first
        return {-std::max(ring[0].Shortfall(), ring[1].Shortfall()),
                SmallerNonzero(ring[0].Excess(), ring[1].Excess())};
    }
};

class SplitExchange {
public:
    PhaseEntry& operator[](int phase) {
        Ring& ring = barrier[phase / 2 % 2].ring[phase / 4];
        return phase % 2 ? ring.second : ring.first;
    }

    bool Fit(int cycleLength) {
        for (Barrier& each : barrier)
            if (!each.FillTo(each.Length())) return false;
        while (Length() < cycleLength) {
            const bool secondRanksFirst = barrier[1].Rank() < barrier[0].Rank();
            Barrier& growing =
                barrier[barrier[secondRanksFirst].CanGrow() ? secondRanksFirst : !secondRanksFirst];
            if (!growing.CanGrow() || !growing.FillTo(growing.Length() + 1)) return false;
        }
        return Length() == cycleLength;
    }

private:
    int Length() const { return barrier[0].Length() + barrier[1].Length(); }

    Barrier barrier[2];
};

bool WithinLimits(Ssl ssl, const SplitRequest& request) {
    const auto [cycleLength, coordPhase, greenBand, mode] = request;
    if (cycleLength < SG_SL_MinCycle(ssl) || cycleLength > SG_SL_MaxCycle(ssl)) return false;
    if (coordPhase == 0 || std::ranges::count(ssl.config.coordPhase, coordPhase) == 0) return false;
    if (greenBand == 0) return true;
    return coordPhase <= kSslPhases &&
           greenBand >= std::max(ssl.record.minSplit[coordPhase - 1], ssl.config.minGreenBand) &&
           greenBand <= std::min(ssl.config.maxSplit[coordPhase - 1], ssl.config.maxGreenBand);
}

// -1: no phase demands anything.
int CriticalMovement(const SslRecord& record) {
    const uint8_t* largest = std::ranges::max_element(record.demandSplit);
    return *largest ? int(largest - record.demandSplit) : -1;
}

int RateLimitedDemand(Ssl ssl, int phase) {
    const int demand = ssl.record.demandSplit[phase];
    const int previous = ssl.record.sentPattern.splits[phase],
              rateLimit = ssl.config.rateLimit[phase];
    return previous ? std::clamp(demand, previous - rateLimit, previous + rateLimit) : demand;
}

} // namespace

int CycleOfSplits(const uint8_t (&splits)[kSslPhases]) {
    return std::max(splits[0] + splits[1], splits[4] + splits[5]) +
           std::max(splits[2] + splits[3], splits[6] + splits[7]);
}

int SG_SL_MinCycle(Ssl ssl) {
    return std::max(
        {CycleOfSplits(ssl.record.minSplit), kShortestCycle, int(ssl.config.minCycleTime)});
}

int SG_SL_MaxCycle(Ssl ssl) {
    const auto room = [&](int phase) {
        const int minimum = ssl.record.minSplit[phase];
        return minimum ? std::max<int>(ssl.config.maxSplit[phase], minimum) : 0;
    };
    const auto barrier = [&](int first) { // a ring without phases sets no limit
        return SmallerNonzero(room(first) + room(first + 1), room(first + 4) + room(first + 5));
    };
    // An SSL that reports no phases fails by itself, when it gets no splits.
    const int filled = SmallerNonzero(barrier(0) + barrier(2), kLongestCycle);
    return std::min<int>(filled, ssl.config.maxCycleTime);
}

int SplitForOtherRing(Ssl ssl, int phase, const uint8_t (&splits)[kSslPhases]) {
    const int neighbour = phase ^ 1, opposite = phase ^ 4;
    const int minimum = ssl.record.minSplit[neighbour];
    const int mostOfNeighbour =
        minimum ? std::max<int>(ssl.config.maxSplit[neighbour], minimum) : 0;
    return splits[opposite] + splits[opposite ^ 1] - mostOfNeighbour;
}

bool SG_SL_CalcSplits(Ssl ssl, const SplitRequest& request) {
    if (!WithinLimits(ssl, request)) return false;
    const int critMovementIndex =
        request.mode == kCriticalMovement ? CriticalMovement(ssl.record) : -1;
    SplitExchange splitExchange;
    for (int phase = 0; phase < kSslPhases; ++phase) {
        int minimum = ssl.record.minSplit[phase];
        if (minimum == 0) continue;
        int maximum = std::max<int>(ssl.config.maxSplit[phase], minimum);
        const int target = RateLimitedDemand(ssl, phase);
        if (request.greenBand && phase == request.coordPhase - 1)
            minimum = maximum = request.greenBand;
        if (phase == critMovementIndex)
            minimum = maximum = std::max(
                target, std::min(SplitForOtherRing(ssl, phase, ssl.record.minSplit), maximum));
        splitExchange[phase] = {.current = minimum,
                                .target = std::clamp(target, minimum, maximum),
                                .minimum = minimum,
                                .maximum = maximum,
                                .slack = (ssl.config.options[phase] & 1) != 0};
    }
    if (!splitExchange.Fit(request.cycleLength)) return false;
    for (int phase = 0; phase < kSslPhases; ++phase)
        ssl.record.calcSplits[phase] = uint8_t(splitExchange[phase].current);
    return true;
}

} // namespace feyland
