#include "Arithmetic.h"
#include "PonArrivalUnit.h"
#include "PonProbabilityUnit.h"
#include "Wrapping.h"
#include <algorithm>

// What actuated phases and lane groups ask of an arrival profile: queues, their clearance and
// gap-out.

int32_t TFlowPattern::ExpectedArrivalsEx(int32_t start10, int32_t duration10,
                                         const TFlowPattern& depAlt) const {
    int arriving = FindInterval(start10, 0), leaving = depAlt.FindInterval(start10, 0);
    int64_t queue = 0;
    for (int32_t t = start10, left = duration10; left > 0;) {
        const int64_t surplus = int64_t{At(arriving).rate} - depAlt.At(leaving).rate;
        const int32_t toArriving = TimeToIntervalEnd(arriving, t);
        const int32_t toLeaving =
            ModCycleNonZero(depAlt.At(depAlt.NextInterval(leaving)).start - t, mFlowCycle);
        const int32_t step = std::min({left, toArriving, toLeaving});
        if (step == 0) break;
        if (toArriving == step) arriving = NextInterval(arriving);
        if (toLeaving == step) leaving = depAlt.NextInterval(leaving);
        queue = std::max<int64_t>(queue + step * surplus, 0);
        left -= step;
        t = ModCycle(t + step, mFlowCycle);
    }
    return Narrow<int32_t>(queue);
}

int32_t TFlowPattern::QueueClearTime(int32_t start10, int32_t initialQueue,
                                     int32_t clear_rate) const {
    constexpr int32_t kLongest = 800;
    if (initialQueue == 0) return 0;
    int64_t queue = initialQueue;
    int32_t elapsed = 0, t = start10;
    for (int i = FindInterval(start10, 0); elapsed < kLongest; i = NextInterval(i)) {
        const int32_t held = std::min(TimeToIntervalEnd(i, t), kLongest - elapsed);
        if (held == 0) break;
        const int64_t growth = int64_t{At(i).rate} - clear_rate;
        if (queue + held * growth < 0) return elapsed + static_cast<int32_t>(queue / -growth);
        queue += held * growth;
        elapsed += held;
        t = At(NextInterval(i)).start;
    }
    return elapsed;
}

int32_t TFlowPattern::FindYellowCutoff(int32_t bef, int32_t dur,
                                       const TFlowPattern& arrives) const {
    if (mFlowCycle <= 0) return 0;
    double sum = 0;
    for (int i = 0; i < mFlowIntervalsNumber; ++i) {
        const int32_t before = At(PrevInterval(i)).rate, rate = At(i).rate;
        const bool greenEnds = rate < before && (rate == 0 || rate < 0.7 * before);
        if (greenEnds) sum += arrives.VolumeInWindow(ModCycle(At(i).start - bef, mFlowCycle), dur);
    }
    return Round(sum / mFlowCycle);
}

namespace {

// The gap that ends a phase: from the largest, held for a while, down to the smallest.
struct GapReduction {
    int32_t largest, smallest; // tenths
    int32_t before, during;    // seconds

    int32_t At(int32_t second) const {
        if (second < before) return largest;
        if (second >= before + during) return smallest;
        return largest + MulDiv(smallest - largest, second - before, during);
    }
};

constexpr int32_t kSomeoneCertain = 144000; // 4 vehicles

int32_t SomeoneComes(int64_t volume) {
    return PoissonAtLeast(1, static_cast<double>(volume) / TFlowPattern::kVehicle);
}

} // namespace

// The first whole second at which the phase is more likely to have ended than to be still extended.
int32_t TFlowPattern::TimeToGap10(int32_t start10, int32_t nMaxGap10, int32_t nTimeBefore,
                                  int32_t nTimeTo, int32_t nMinGap10, int32_t nMaxTime10) const {
    constexpr int32_t kLongestGap = 200, kLongestGreen = 1000;
    const GapReduction gap{std::clamp(nMaxGap10, -kLongestGap, kLongestGap),
                           std::clamp(nMinGap10, -kLongestGap, kLongestGap), nTimeBefore, nTimeTo};
    const int32_t latest = std::min(nMaxTime10, kLongestGreen);
    if (mFlowIntervalsNumber == 1) {
        const int64_t rate = At(0).rate;
        if (rate * gap.largest < kSomeoneLikely) return 0;
        if (rate * gap.smallest > kSomeoneCertain) return nMaxTime10;
    }
    // Arrivals from tenth `from` to before tenth `to` of the green. Nothing counts from before the
    // first gap.
    const int32_t earliest = -gap.At(0);
    const auto arrivals = [&](int32_t from, int32_t to) -> int64_t {
        from = std::max(from, earliest);
        return from < to ? VolumeInWindow(start10 + from, to - from) : 0;
    };

    int32_t extending = 10000; // the chance that the phase still runs
    if (earliest < 0 && latest >= 0) {
        const int64_t volume = arrivals(earliest, 0);
        if (volume < kSomeoneLikely) return 0;
        extending = SomeoneComes(volume);
    }
    for (int32_t t = 10; t <= latest; t += 10) {
        const int32_t g = std::max(gap.At(t / 10), 1);
        const int64_t called =
            arrivals(t - g, t - 10) + int64_t{std::max(g - 10, 0)} * (kVehicle / g);
        if (called >= kSomeoneCertain) continue;
        const int32_t noCall = 10000 - SomeoneComes(called),
                      nobodyNow = 10000 - SomeoneComes(arrivals(t - 10, t));
        extending = MulDiv(extending, 10000 - MulDiv(noCall, nobodyNow, 10000), 10000);
        if (extending < 5000) return t;
    }
    return nMaxTime10;
}
