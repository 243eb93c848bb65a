// Phases: how they run in the scenarios of actuated control.
#include "PonGreenFlowPatternUnit.h"
#include "PonLaneGroupSUnit.h"
#include "PonPhasesUnit.h"
#include "PonProbabilityUnit.h"
#include "PonTimePlansUnit.h"
#include "Wrapping.h"
#include <algorithm>

namespace {

constexpr int kLongestClearance = 800; // of a queue

TFlowPattern Uniform(int cycle, int rate) {
    TFlowPattern flow;
    flow.SetUniform(cycle, rate);
    return flow;
}

} // namespace

void TSPhase::SetActPretimed(int scenario) {
    TActInfo& info = actinfo[scenario];
    const int32_t unused = info.nUnusedTime10;
    info.clear();
    info.bWalk = true;
    info.mActInfoPhaseOffset = mPhaseOffset;
    info.nUnusedTime10 = unused;
    info.nActualSplit10 = mExtendedSplit;
    info.tcTermCode = tcMaxRecall;
}

int TSPhase::GetActGreen(int scenario) const {
    const int split = GetActSplit(scenario);
    return split > 0 ? split - PhaseYelPlusRedTime() : split;
}

void TSPhase::CalcAvgActGreens() {
    double cycles = 0, ratios = 0;
    for (int s = 1; s <= kScenarios; ++s) {
        const int cycle = SPlan()->actCycles[s];
        if (cycle <= 0) continue;
        cycles += cycle;
        ratios += static_cast<double>(GetActGreen(s)) / cycle;
    }
    // mean cycle x mean share of green
    const double green = cycles * ratios / (kScenarios * kScenarios);
    TActInfo& average = actinfo[kAveraged];
    average.bSkip = cycles * ratios < 50.1;
    average.nActualSplit10 = average.bSkip ? 0 : Round(green) + PhaseYelPlusRedTime();
}

TSPhase::Demand TSPhase::CallingDemand(int cycle, int scenario) const {
    Demand demand;
    for (const TSLaneGroup* group : lgListCall) {
        demand.queue += group->overFlowQueue[scenario];
        demand.vehicles += group->adjVols[scenario];
    }
    demand.calls = demand.vehicles;
    if (mIsPedestrianPhase && nNumPeds > 0 && SPlan()->GetRecall(mPhaseId) < PED_RECALL)
        demand.calls += PercentileVolume(nNumPeds, PercentileOf(scenario), cycle);
    return demand;
}

int TSPhase::ExtendQueueClearTime(int ringStart, int cycle, int pass, int scenario,
                                  int split) const {
    const int green = split - PhaseYelPlusRedTime();
    const int red = cycle - green + kGreenStarts;
    int longest = kGreenStarts;
    for (const TSLaneGroup* group : lgListExtend) {
        const int volume = group->adjVols[scenario], leftOver = group->overFlowQueue[scenario];
        const TFlowPattern arrivals = Uniform(cycle, volume);
        TGreenFlowPattern otherGreens;
        group->BuildOtherGreens(cycle, scenario, mPhaseId, pass, otherGreens);
        const int queue = otherGreens.OneIntervalWithNoFlowRate()
                              ? AddChk(MulChk(red, volume), leftOver)
                              : AddChk(arrivals.ExpectedArrivalsEx(
                                           ModCycle(ringStart + green, cycle), red, otherGreens),
                                       leftOver);
        const int clears = arrivals.QueueClearTime(ModCycle(ringStart + kGreenStarts, cycle), queue,
                                                   group->capForPhase(mPhaseId));
        longest = std::max(longest, clears + kGreenStarts);
    }
    return longest;
}

// Without recall the phase waits for a call. In the busiest scenario any traffic at all calls it.
bool TSPhase::IsSkipped(const Demand& demand, int cycle, int split, int travelTime, int scenario,
                        int recall) const {
    if (recall != NO_RECALL) return false;
    if (scenario == SIM_90_TH_PERCENTILE && demand.calls > 0) return false;
    const int red = cycle - (split - PhaseYelPlusRedTime()) + travelTime;
    return int64_t{red} * demand.calls + demand.queue < TFlowPattern::kSomeoneLikely;
}

bool TSPhase::IsWalkServed(int cycle, int split, int scenario) const {
    if (!mIsPedestrianPhase) return false;
    if (SPlan()->GetRecall(mPhaseId) >= PED_RECALL) return true;
    if (nNumPeds <= 0) return false;
    if (scenario == SIM_90_TH_PERCENTILE) return true;
    const int dontWalk = cycle - (split - mFlashDontWalkTime);
    return int64_t{PercentileVolume(nNumPeds, PercentileOf(scenario), cycle)} * dontWalk >=
           TFlowPattern::kSomeoneLikely;
}

bool TSPhase::SkipGap(int cycle, int scenario, sFlowRecalcs /*flags*/, int& ringStart, int pass) {
    const TSTimePlan& plan = *SPlan();
    const bool actuated = plan.TimePlanControlTypeIsActuated();
    const int recall = plan.GetRecall(mPhaseId);
    const int wrap = actuated ? kEndlessWrap : plan.mTimePlanCycle;
    TActInfo& info = actinfo[scenario];

    int travelTime = 0, crossTime = 0; // from the detector to the stop bar, and over the detector
    for (const TSLaneGroup* group : lgListExtend) {
        travelTime = std::max(travelTime, group->MaxTravelTIme());
        crossTime = std::max(crossTime, group->CrossTravelTIme());
    }
    if (!actuated) cycle = plan.mTimePlanCycle;
    const Demand demand = CallingDemand(cycle, scenario);
    const int split = pass == 1 ? maxSplit : info.nActualSplit10;
    cycle = std::max(cycle, split + 10);
    info.bSkip = IsSkipped(demand, cycle, split, travelTime, scenario, recall);

    info.mQueueClear10 = ExtendQueueClearTime(ringStart, cycle, pass, scenario, split);
    if (info.mQueueClear10 >= kLongestClearance + kGreenStarts)
        info.mQueueClear10 = std::max(GetGreen(), kLongestClearance);

    const int passage = mVehicleExtension10 + crossTime;
    const bool gapShrinks = mTimeBeforeReduce + mTimeToReduce > 0;
    const int smallestGap = gapShrinks ? mMinimumGap10 + crossTime : passage;
    const auto secondsLeft = [&info](int time10) { return (time10 - info.mQueueClear10) / 10; };
    info.nGapTime10 =
        Uniform(cycle, demand.vehicles)
            .TimeToGap10(ModCycle(ringStart + info.mQueueClear10 + travelTime, wrap), passage,
                         secondsLeft(mTimeBeforeReduce), secondsLeft(mTimeToReduce), smallestGap,
                         std::max(GetGreen() - info.mQueueClear10, 500));
    info.nUnusedTime10 = std::max(mVehicleExtension10 - (travelTime - crossTime), -1);
    info.nDwellTime10 = 0;

    info.bWalk = IsWalkServed(cycle, split, scenario);
    if (info.bWalk) info.bSkip = false;
    info.mActInfoPhaseOffset = ringStart;
    EndScenarioSplit(info, ringStart, recall);
    if (!info.bSkip) ringStart = ModCycle(ringStart + info.nActualSplit10, wrap);
    return !info.bSkip;
}

// What ends the phase: its gap, unless a minimum, its maximum, a recall or a walk says otherwise.
void TSPhase::EndScenarioSplit(TActInfo& info, int ringStart, int recall) const {
    const TSTimePlan& plan = *SPlan();
    const bool actuated = plan.TimePlanControlTypeIsActuated();
    const int clearance = PhaseYelPlusRedTime();
    const auto end = [&info](int split, eTermCode code) {
        info.nActualSplit10 = split;
        info.tcTermCode = code;
    };

    end(info.mQueueClear10 + info.nGapTime10 + info.nUnusedTime10 + clearance, tcGap);
    if (mPhaseMinGreen + clearance >= info.nActualSplit10) end(mPhaseMinGreen + clearance, tcMin);
    // A fixed force-off lies at one place in the cycle, however early the phase began.
    const int latest =
        mPhaseInhibitMax && !actuated
            ? ModCycleNonZero(GetExtendedSplitFinishTime() - ringStart, plan.mTimePlanCycle)
            : maxSplit;
    if (info.nActualSplit10 >= latest) end(latest, tcMax);
    if (mPhaseRecall == MAX_RECALL) end(latest, tcMaxRecall);
    if (recall == COORD_RECALL) end(latest, tcCoordinated);
    const int pedestrians = mWalkTime + mFlashDontWalkTime + clearance;
    if (info.bWalk && pedestrians > info.nActualSplit10)
        end(actuated ? pedestrians : std::min(pedestrians, latest), tcPed);
}
