#include "OffsetSearch.h"
#include "Progress.h"
#include <algorithm>
#include <array>

namespace {

// Works in whole seconds.
class OffsetSearch {
public:
    OffsetSearch(int seconds, const std::function<int64_t(int)>& measureAt, IProgress& window)
        : cycle(std::clamp(seconds, 0, kLongestCycle)), measure(measureAt), progress(window) {
        delays.fill(kNotMeasured);
    }

    OffsetChoice Run(int step) {
        if (CoarsePass() && step < kCoarse && MediumPass() && step < kMedium)
            FinePass(step >= 2 ? 2 : 1);
        return best;
    }

private:
    static constexpr int kLongestCycle = 360, kCoarse = 8, kMedium = 4;

    bool CoarsePass() {
        for (int offset = 0; offset < cycle; offset += kCoarse) {
            Measure(offset);
            if (progress.CheckForCancel()) return false;
        }
        return true;
    }

    bool MediumPass() {
        const auto [least, second, third] = ThreeSmallestDelays();
        if (least == third) return false; // a flat curve
        // the last interval ends where the cycle begins
        At((cycle + kCoarse - 1) / kCoarse * kCoarse) = At(0);
        for (int from = 0; from + kMedium < cycle; from += kCoarse) {
            if (std::min(At(from), At(from + kCoarse)) > third) continue;
            Measure(from + kMedium);
            if (progress.CheckForCancel()) return false;
        }
        return true;
    }

    void FinePass(int step) {
        const auto [least, second, third] = ThreeSmallestDelays();
        if (least == third) return;
        for (int from = 0; from < cycle; from += kMedium) {
            if (std::min(At(from), At(from + kMedium)) >= third) continue;
            for (int offset = from + step; offset < std::min(from + kMedium, cycle); offset += step)
                Measure(offset);
            if (progress.CheckForCancel()) return;
        }
    }

    void Measure(int offset) {
        const int64_t delay = At(offset) = measure(10 * offset);
        if (delay >= best.delay) return;
        best = {10 * offset, delay};
        progress.UpdateDelay(static_cast<int32_t>(std::min<int64_t>(delay, INT32_MAX)));
    }

    std::array<int64_t, 3> ThreeSmallestDelays() const {
        std::array<int64_t, 3> smallest{kNotMeasured, kNotMeasured, kNotMeasured};
        std::partial_sort_copy(delays.begin(), delays.begin() + cycle, smallest.begin(),
                               smallest.end());
        if (smallest[2] == kNotMeasured) smallest[2] = smallest[1];
        return smallest;
    }

    int64_t& At(int offset) { return delays[static_cast<size_t>(offset)]; }

    const int cycle;
    const std::function<int64_t(int)>& measure;
    IProgress& progress;
    std::array<int64_t, kLongestCycle + 2 * kCoarse> delays;
    OffsetChoice best;
};

} // namespace

OffsetChoice FindMinDelayOffset(int cycle, int step, const std::function<int64_t(int)>& measure,
                                IProgress& progress) {
    return OffsetSearch(cycle / 10, measure, progress).Run(step / 10);
}
