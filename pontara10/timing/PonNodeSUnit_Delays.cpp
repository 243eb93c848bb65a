#include "CommonExceptionsUnit.h"
#include "LaneGroupRecord.h"
#include "PonCalcNetworkUnit.h"
#include "PonErrorCheck.h"
#include "PonGrapHelpUnit.h"
#include "PonNodeSUnit.h"
#include <algorithm>

namespace {

// Totals of delay by volume; one lane group without a delay makes the average impossible.
struct DelaySum {
    double volume = 0, delay = 0;
    bool valid = true;

    void Add(double groupVolume, double groupDelay) {
        volume += groupVolume;
        if (groupDelay < 0)
            valid = false;
        else
            delay += groupDelay * groupVolume;
    }
    double Average(double otherwise) const {
        if (!valid) return otherwise;
        return volume > 0 ? delay / volume : 0;
    }
};

int Total(int64_t delays) { // saturated signals have more than 32 bits of it
    return static_cast<int>(std::clamp<int64_t>(delays, INT32_MIN, INT32_MAX));
}

template <typename Action> void ForEachLoadedLaneGroup(const TSSignal& signal, Action action) {
    ForEachLaneGroup(signal, [&](TSLaneGroup& group) {
        if (group.mLGTotalVolume != 0) action(group);
    });
}

} // namespace

// ---- for the optimisers ----

int OffsetDelayWeight(const TSLaneGroup& group) {
    constexpr int kOfReferencePhase = 10;
    const OptRunState& run = CalcNetwork(group.GetLaneGroupNet()).mOptRun;
    const auto isReference = [&](SIM_ProtPermPhaseType use) {
        return group.SPlan()->IsRefPhase(group.PhaseId(use, 0));
    };
    const bool weighted = run.InOffsetOpt && run.UseOffsetWeight &&
                          (isReference(SIM_PROTECTED) || isReference(SIM_PERMITTED));
    return weighted ? kOfReferencePhase : 1;
}

int TSSignal::CalcSignalNodeDelay() const {
    int64_t total = 0;
    ForEachLaneGroup(*this, [&](const TSLaneGroup& group) {
        total += OffsetDelayWeight(group) *
                 (int64_t{group.mDelayLG[0][kFlowPasses]} + group.mDelayLG[1][kFlowPasses]);
    });
    return Total(total);
}

int TSSignal::RememberDelays() {
    ForEachLoadedLaneGroup(
        *this, [](TSLaneGroup& group) { group.mSavedDelayValue = group.mLaneGroupDelay; });
    return CountDelays();
}

int TSSignal::CountDelays() const {
    int64_t total = 0;
    ForEachLoadedLaneGroup(*this,
                           [&](const TSLaneGroup& group) { total += group.mLaneGroupDelay; });
    return Total(total);
}

void TSSignal::ReportDelayImprovement(TErrorCheckBase& log) const {
    constexpr int kWorthTelling = 1800, kWorthTellingOfGroup = 900; // vehicle-seconds an hour
    int64_t reduction = 0;
    ForEachLoadedLaneGroup(*this, [&](const TSLaneGroup& group) {
        reduction += group.mSavedDelayValue - group.mLaneGroupDelay;
    });
    if (reduction > kWorthTelling)
        log.AddLogI("Info", 0, mNodeId,
                    "Intersection delay is reduced by " + std::to_string(reduction) + " veh-s/hr!");

    ForEachLoadedLaneGroup(*this, [&](const TSLaneGroup& group) {
        const int before = group.mSavedDelayValue, now = group.mLaneGroupDelay;
        if (before - now <= kWorthTellingOfGroup && 2 * int64_t{now} >= before) return;
        const int counted = group.GetLGVolSpec(VOL_ADJ_GROWTH), volume = counted == 0 ? 1 : counted;
        const auto perVehicle = [&](int delay) {
            return FixedToStr(static_cast<int32_t>(int64_t{delay} * 10 / volume), 1);
        };
        log.AddLogLG("Info", 0, group.mLaneGroupDirection, group.mLaneGroupApproachId, mNodeId,
                     "Delay is reduced from " + perVehicle(before) + " to " + perVehicle(now) +
                         " seconds per vehicle!");
    });
}

// ---- level of service ----

void TSSignal::GetIntLOS(double& delay, std::string& los) {
    constexpr double kNoDelay = 9999;
    DelaySum sum;
    ForEachLoadedLaneGroup(*this, [&](TSLaneGroup& group) {
        if (GetAdjacentNodeId(group.mLaneGroupApproachId) <= 0) return;
        DelayInfo info;
        group.CalcLGDelays(info);
        sum.Add(group.mLGTotalVolume, info.mTotalDelay);
    });
    delay = sum.Average(kNoDelay);
    los = DelayToLOS(delay);
}

double TSSignal::KeptDelay() {
    if (mKeptDelay) return *mKeptDelay;
    double delay = 0;
    std::string los;
    GetIntLOS(delay, los);
    if (!mSignal_NeedsMOE) mKeptDelay = delay;
    return delay;
}

// ---- HCM 2000 ----

void TSSignal::CalcHCMDelay() {
    constexpr double kInvalid = -1;
    DelaySum intersection;
    try {
        SPlan()->CalcAvgActGreens();
        mSignal_HCM_Cycle = SPlan()->actCycles[kAveraged] / 10.0;
        ForEachApproach(*this, [&](TSApproach& approach) {
            DelaySum sum;
            ForEachLaneGroup(approach, [&](TSLaneGroup& group) {
                group.CalcLaneGroupHCMDelay();
                sum.Add(group.mLGTotalVolume, group.HCM_Delay);
            });
            approach.HCM_Delay = sum.Average(kInvalid);
            intersection.volume += sum.volume;
            intersection.delay += sum.delay;
            intersection.valid = intersection.valid && sum.valid;
        });
    } catch (std::exception& error) { RaisePreparedException(error, "TSSignal.CalcHCMDelay"); }
    mSignal_HCM_Delay = intersection.Average(kInvalid);
}

// The critical movements: at every moment at which phases begin, the one that needs most of its
// green.
void TSSignal::HCMfindCritVCs() {
    std::vector<TSLaneGroup::CriticalTransition> transitions;
    for (int p = 1; p <= kMaxPhaseId; ++p)
        if (const TSPhase* phase = SPlan()->GetPhaseObject(p);
            phase && phase->actinfo[kAveraged].nActualSplit10 > 0) {
            const int time = phase->actinfo[kAveraged].mActInfoPhaseOffset;
            const auto place = std::ranges::lower_bound(transitions, time, {},
                                                        &TSLaneGroup::CriticalTransition::time);
            if (place == transitions.end() || place->time != time)
                transitions.insert(place, {.time = time});
        }
    ForEachLaneGroup(*this, [&](TSLaneGroup& group) { group.calcVSRatios(transitions); });
    mSignal_HCM_SumVS = 0;
    for (const TSLaneGroup::CriticalTransition& transition : transitions) {
        mSignal_HCM_SumVS += transition.maxVS;
        if (transition.group) transition.group->critLG[transition.kind] = true;
    }
    mSignal_HCM_Lost = HCMLostTime() / 10.0;
}

int TSSignal::HCMLostTime() const {
    const auto adjustment = [&](int phase) {
        int largest = 0;
        bool found = false;
        ForEachLaneGroup(*this, [&](const TSLaneGroup& group) {
            if (!PhaseIdsBlockHasId(group.ProtPhases(), phase)) return;
            largest = found ? std::max(largest, group.mLostTimeAdjust) : group.mLostTimeAdjust;
            found = true;
        });
        return largest;
    };
    int total = 0;
    for (const auto& barrier : SPlan()->mTimePlaneBarRingPosPhases) {
        int longest = 0;
        for (const auto& ring : barrier) {
            int time = 0;
            for (const int p : ring)
                if (const TSPhase* phase = p > 0 ? SPlan()->GetPhaseObject(p) : nullptr)
                    time += phase->PhaseYelPlusRedTime() + adjustment(p);
            longest = std::max(longest, time);
        }
        total += longest;
    }
    return total;
}
