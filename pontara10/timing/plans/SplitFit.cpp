#include "SplitFit.h"
#include "PonTimePlansUnit.h"
#include <algorithm>

namespace {

class SplitFit {
public:
    explicit SplitFit(TSTimePlan& timePlan) : plan(timePlan) {}

    bool Run(int cycle) {
        int least = 0, present = 0;
        for (int b = 1; b <= 4; ++b) {
            least += Length(b, &SplitFit::Least);
            present += Length(b, &SplitFit::Split);
        }
        if (std::min(least, present) > cycle) return false;
        for (int excess = present - cycle; excess > 0;) {
            constexpr int kSecond = 10; // what was in whole seconds stays so
            const int taken = Shorten(LongestBeyondNeed(), std::min(excess, kSecond));
            excess -= taken;
        }
        return true;
    }

private:
    using Time = int (SplitFit::*)(int phase) const;
    int Split(int phase) const { return plan.GetPhaseObject(phase)->maxSplit; }
    int Least(int phase) const {
        const TSPhase& object = *plan.GetPhaseObject(phase);
        return std::max<int>(object.minSplit, object.MinSplitAllowed());
    }
    int Spare(int phase) const { return Split(phase) - Least(phase); }

    template <typename Action> void ForPhases(int barrier, int ring, Action action) const {
        for (const int phase : plan.mTimePlaneBarRingPosPhases[barrier][ring])
            if (phase != 0 && plan.GetPhaseObject(phase)) action(phase);
    }
    int Sum(int barrier, int ring, Time time) const {
        int sum = 0;
        ForPhases(barrier, ring, [&](int phase) { sum += (this->*time)(phase); });
        return sum;
    }
    int Length(int barrier, Time time) const {
        int longest = 0;
        for (int r = 1; r <= 4; ++r) longest = std::max(longest, Sum(barrier, r, time));
        return longest;
    }
    int BeyondNeed(int barrier) const {
        return Length(barrier, &SplitFit::Split) - Length(barrier, &SplitFit::Least);
    }
    int LongestBeyondNeed() const {
        return std::ranges::max({1, 2, 3, 4}, {}, [this](int b) { return BeyondNeed(b); });
    }

    // Every ring of a barrier that would reach beyond its new end gives time. Answers how much.
    int Shorten(int barrier, int by) {
        by = std::min(by, BeyondNeed(barrier));
        const int length = Length(barrier, &SplitFit::Split) - by;
        for (int r = 1; r <= 4; ++r)
            for (int over = Sum(barrier, r, &SplitFit::Split) - length; over > 0;) {
                int richest = 0;
                ForPhases(barrier, r, [&](int phase) {
                    if (richest == 0 || Spare(phase) > Spare(richest)) richest = phase;
                });
                const int given = std::min(over, Spare(richest));
                TSPhase& phase = *plan.GetPhaseObject(richest);
                phase.maxSplit = static_cast<int16_t>(phase.maxSplit - given);
                over -= given;
            }
        return by;
    }

    TSTimePlan& plan;
};

} // namespace

bool FitSplitsInto(TSTimePlan& plan, int cycle) {
    return SplitFit(plan).Run(cycle);
}
