// Plans: splits for a cycle from what the lane groups need, and the cycle that the intersection
// would choose by itself.
#include "PonCalcNetworkUnit.h"
#include "PonGrapHelpUnit.h"
#include "PonNodeSUnit.h"
#include "PonTimePlansUnit.h"
#include "TrialTiming.h"
#include <algorithm>

namespace {

int WholeSeconds(int time10) {
    return time10 / 10 * 10;
}

} // namespace

int TSTimePlan::OptimizeSplits(int cycle) {
    constexpr int kIterations = 5; // splits change the flows that they serve
    NetTrans trans(*mTimePlanNet);
    saveForUndo();            // with the former cycle
    TrialTiming trial(*this); // an error on the way gives the former splits back
    int offset = GetTimePlanOffset();
    if (cycle > 0 && cycle != mTimePlanCycle) {
        mTimePlanCycle = Narrow<int16_t>(cycle);
        offset = 0;
    }
    int result = 0;
    for (int iteration = 1; iteration <= kIterations; ++iteration) {
        RecalcIntFactors(iteration == 1 ? 1 : 2);
        result = AllocateSplits(iteration);
    }
    RecalcIntFactors(3);
    SetOffsetForInt(offset);
    trial.Keep();
    trans.end();
    return result;
}

void TSTimePlan::GetSplitRequirements(TSplitReq& requirements, int iteration) {
    requirements = {};
    for (int phase = 1; phase <= kMaxPhaseId; ++phase)
        if (const TSPhase* object = GetPhaseObject(phase))
            requirements[phase].fill(std::max<int>(object->minSplit, 0));
    for (TSLaneGroup* group : LoadedLaneGroups()) group->GetSplitReqd(requirements, iteration);
    for (int phase = 1; phase <= kMaxPhaseId; ++phase) {
        const TSPhase* object = GetPhaseObject(phase);
        if (!object) continue;
        for (int level = 1; level <= 6; ++level) {
            int32_t& required = requirements[phase][level];
            // halfway to the former splits
            if (iteration > 1) required = Round(required * 0.5 + object->maxSplit * 0.5);
            if (object->minSplit % 10 == 0) required = WholeSeconds(required);
        }
    }
}

// Deals the cycle out. The highest scenario whose needs fit is served in full, the next one in
// part; rings of a barrier end together; what is left goes to all phases in whole seconds, and the
// rest of it to the reference phases.
class SplitAllocation {
public:
    SplitAllocation(TSTimePlan& timePlan, const TSplitReq& required)
        : plan(timePlan), requirements(required), cycle(timePlan.mTimePlanCycle) {}

    int Run() {
        const int result = ChooseScenario();
        for (int b = 1; b <= 4; ++b) FillBarrier(b);
        if (slots > 0) ShareSpareTime();
        return result;
    }

private:
    const IndexedArray<int32_t, 1, 4>& Ring(int barrier, int ring) const {
        return plan.mDynamicBarrierRingPosPhases[barrier][ring];
    }
    template <typename Value> int RingSum(int barrier, int ring, Value value) const {
        int sum = 0;
        for (const int phase : Ring(barrier, ring))
            if (phase != 0) sum += value(phase);
        return sum;
    }
    int Needs(int barrier, int ring, int level) const {
        return RingSum(barrier, ring, [&](int phase) { return requirements[phase][level]; });
    }
    int BarrierFor(int barrier, int level) const {
        int longest = 0;
        for (int r = 1; r <= 4; ++r) longest = std::max(longest, Needs(barrier, r, level));
        return longest;
    }
    int CycleFor(int level) const {
        int total = 0;
        for (int b = 1; b <= 4; ++b) total += BarrierFor(b, level);
        return total;
    }

    int ChooseScenario() {
        scenario = 5;
        while (scenario > 0 && CycleFor(scenario) > cycle) --scenario;
        const int total = CycleFor(scenario);
        slack = cycle - total;
        step = CycleFor(scenario + 1) - total;
        if (step <= 0) {
            slack = 0;
            step = 1;
        }
        return scenario >= 3 && total <= cycle ? scenario : 2;
    }

    // The part of what the next scenario would add that a ring gets. Beyond the highest one this is
    // more than all of it: a ring whose needs grow faster than its barrier ends with that.
    struct Part {
        int of, whole;
    };
    Part PartFor(int barrier, int ring) const {
        const int own = Needs(barrier, ring, scenario),
                  growth = Needs(barrier, ring, scenario + 1) - own,
                  start = BarrierFor(barrier, scenario),
                  later = BarrierFor(barrier, scenario + 1) - start;
        const int room = start + static_cast<int>(int64_t{later} * slack / step) - own;
        const bool overtakes = growth > 0 && int64_t{growth} * slack / step > room;
        return overtakes ? Part{room, growth} : Part{slack, step};
    }

    // What the scenario needs, with a part of what the next one would add.
    int InterpolateSplit(int phase, Part part) const {
        const int required = requirements[phase][scenario],
                  more = requirements[phase][scenario + 1] - required;
        return std::max(
            WholeSeconds(required + static_cast<int>(int64_t{more} * part.of / part.whole)),
            required);
    }

    void FillBarrier(int barrier) {
        IndexedArray<int, 1, 4> ringEnd;
        int most = 0;
        const int start = end;
        for (int r = 1; r <= 4; ++r) {
            int count = 0;
            const Part part = PartFor(barrier, r);
            for (const int phase : Ring(barrier, r))
                if (phase != 0) {
                    splits[phase] = InterpolateSplit(phase, part);
                    ++count;
                }
            ringEnd[r] = start + RingSum(barrier, r, [&](int phase) { return splits[phase]; });
            end = std::max(end, ringEnd[r]);
            most = std::max(most, count);
            phasesInRing[barrier][r] = count;
        }
        for (int r = 1; r <= 4; ++r)
            if (ringEnd[r] < end) Lengthen(barrier, r, end - ringEnd[r]);
        slots += most;
    }

    // A shorter ring first takes the needs of the highest scenario that it can, then its through
    // phase takes the rest.
    void Lengthen(int barrier, int ring, int missing) {
        const int present = RingSum(barrier, ring, [&](int phase) { return splits[phase]; });
        if (present == 0) return;
        int last = 0, lastThrough = 0;
        for (const int phase : Ring(barrier, ring)) {
            if (phase == 0) continue;
            last = phase;
            if (IsEven(phase) && phase <= 8) lastThrough = phase;
        }
        for (int level = 5; level >= scenario && phasesInRing[barrier][ring] > 1; --level) {
            const int needed = Needs(barrier, ring, level);
            if (needed - present > missing) continue;
            if (const int first = Ring(barrier, ring)[1];
                requirements[first][level] >= splits[first]) {
                for (const int phase : Ring(barrier, ring))
                    if (phase != 0) splits[phase] = requirements[phase][level];
                missing -= needed - present;
            }
            break;
        }
        splits[lastThrough != 0 ? lastThrough : last] += missing;
    }

    void ShareSpareTime() {
        const int spare = cycle - end;
        int share =
            WholeSeconds(spare >= 0 ? std::min(spare / slots, 20) : -((slots - 1 - spare) / slots));
        int rest = spare - (slots - 1) * share;
        share += WholeSeconds(rest / slots);
        rest = spare - (slots - 1) * share;

        for (int b = 1; b <= 4; ++b) {
            const int most = *std::max_element(phasesInRing[b].begin(), phasesInRing[b].end());
            for (int r = 1; r <= 4; ++r)
                for (int position = 1; position <= phasesInRing[b][r]; ++position) {
                    const int phase = Ring(b, r)[position];
                    TSPhase& object = *plan.GetPhaseObject(phase);
                    int split = splits[phase] + (plan.bIsRefPhase[phase] ? rest : share);
                    if (position == phasesInRing[b][r]) split += (most - position) * share;
                    // the cycle grows instead
                    object.maxSplit = Narrow<int16_t>(std::max(split, object.MinSplitAllowed()));
                }
        }
    }

    TSTimePlan& plan;
    const TSplitReq& requirements;
    const int cycle;
    int scenario = 0;
    int slack = 0, step = 1; // beyond the scenario, and from it to the next one
    int end = 0;             // of the barriers so far
    int slots = 0;           // phases one after the other around the cycle
    IndexedArray<int, 1, kMaxPhaseId> splits{};
    IndexedArray<IndexedArray<int, 1, 4>, 1, 4> phasesInRing{}; // [barrier][ring]
};

int TSTimePlan::AllocateSplits(int iteration) {
    saveForUndo();
    TSplitReq requirements;
    GetSplitRequirements(requirements, iteration);
    const int result = SplitAllocation(*this, requirements).Run();
    SetCYcle();
    for (TSSignal* signal : Signals()) signal->AddToNodeCurrentChanges(dirTiming);
    return result;
}

// ---- natural cycle ----

int TSTimePlan::CycleTargetPercentile(int cycle) {
    if (cycle <= 600) return SIM_90_TH_PERCENTILE;
    return cycle <= 900 ? SIM_70_TH_PERCENTILE : SIM_50_TH_PERCENTILE;
}

namespace {

constexpr double kWorstScore = 1e101;

int NextCandidate(int cycle) {
    cycle += 50;
    if (cycle >= 850) cycle += 50;
    if (cycle >= 1900) cycle += 100;
    return cycle;
}

// Delay and stops of the plan as if it stood alone, and its highest ratio of volume to capacity.
struct Score {
    double delay = 0;
    double highestVC = 0;
};
Score ScoreTiming(const TSTimePlan& plan) {
    TMOEReportInfo sum;
    Score score;
    for (TSLaneGroup* group : plan.LoadedLaneGroups()) {
        TMOEReportInfo one;
        group->UpdateMoeReportInfo(one, true, false);
        sum.AddMOEReportInfo(one);
        DelayInfo ratio;
        group->CalcVCRatio(ratio);
        score.highestVC = std::max(score.highestVC, ratio.x);
    }
    score.delay = sum.MOEDelayScore();
    return score;
}

} // namespace

// Cycles are tried from the shortest one on until one serves its scenario; the best of those before
// it wins, unless the last of them overloads somebody.
void TSTimePlan::CalcNaturalCyc() {
    constexpr int kShortestTrial = 400;
    const int longest = mTimePlanNet->maxCycle;
    int natural = 0;
    NetTrans trans(*mTimePlanNet, false);
    setDynPhases();
    {
        const TrialTiming trial(*this);
        int cycle = (std::max(GetMinCycle(), kShortestTrial) + 49) / 50 * 50;
        int result = OptimizeSplits(cycle);
        natural = cycle;
        int bestCycle = 0, bestVCCycle = 0;
        double best = kWorstScore, latest = kWorstScore, lowestVC = 1.1, latestVC = 0;
        while (CycleTargetPercentile(cycle) > result && cycle <= longest) {
            const Score score = ScoreTiming(*this);
            latest = score.delay;
            latestVC = score.highestVC;
            if (latest < best) {
                best = latest;
                bestCycle = cycle;
            }
            if (score.highestVC < lowestVC) {
                lowestVC = score.highestVC;
                bestVCCycle = cycle;
            }
            natural = cycle;
            cycle = NextCandidate(cycle);
            result = OptimizeSplits(cycle);
        }
        if (best < latest)
            natural = bestCycle;
        else if (natural == longest && bestVCCycle > 0)
            natural = bestVCCycle;
        else if (latestVC > 1 && cycle <= longest)
            natural = cycle;
    }
    mNaturalCycle = Narrow<int16_t>(natural);
    FindPhaseLgLists();
    trans.end({efNoRecalc, efInUndo});
}
