#include "PonNodeSUnit.h"
#include "Wrapping.h"
#include <algorithm>
#include <cmath>

// ---- profiles of saturation flow ----

void TSSignal::MakeGreenArray(int approach, int movement, TGreenFlowPattern& grn) const {
    const TSLaneGroup* group = SLaneGroup(*this, approach, movement);
    const TSTimePlan* plan = SPlan();
    if (!group || !plan) return;
    grn.ClearFlowPattern(plan->mTimePlanCycle);
    if (group->mLGFreeSatFlowRate > 0)
        grn.AddFlowToTimeSegment(0, plan->mTimePlanCycle, group->mLGFreeSatFlowRate);
    const int lost = group->GetLostTime10();
    for (int slot = 0; slot < kMaxLGPhases && group->mLGPhaseIds[slot] != 0; ++slot)
        AddGreenFlow(grn, approach, movement, slot, lost, false);
    grn.BridgeGaps(lost, group->mLGFreeSatFlowRate);
}

void TSSignal::AddGreenFlow(TGreenFlowPattern& grn, int approach, int movement, int slot,
                            int lost10, bool unitRates) const {
    const TSLaneGroup& group = *SLaneGroup(*this, approach, movement);
    const TSPhase* phase = SPlan()->GetPhaseObject(group.mLGPhaseIds[slot]);
    if (!phase) return;
    const int rate = unitRates ? 2 - group.mLGPhaseProtPerm[slot] : group.mLGPhaseSatFlowRate[slot];
    grn.RaiseToMinimumFlowRate(phase->mPhaseOffset + kGreenStarts, phase->mExtendedSplit - lost10,
                               rate);
}

void TSSignal::AddGreenFlowAct(TGreenFlowPattern& grn, int approach, int movement, int slot,
                               int rate, int lost10, int s, SIM_RecallTypeEnum recall) const {
    const TSTimePlan& plan = *SPlan();
    const TSPhase* phase =
        plan.GetPhaseObject(SLaneGroup(*this, approach, movement)->mLGPhaseIds[slot]);
    if (!phase) return;
    const TActInfo& run = phase->actinfo[s];
    if (recall == NO_RECALL) {
        if (!run.bSkip)
            grn.RaiseToMinimumFlowRate(run.mActInfoPhaseOffset + kGreenStarts,
                                       run.nActualSplit10 - lost10, rate);
        return;
    }
    int split = run.nActualSplit10;
    if (recall == MAX_RECALL) split = std::max(split, phase->mExtendedSplit);
    int duration = split - lost10;
    if (plan.TimePlanControlTypeIsActuated()) duration = std::min(duration, grn.mFlowCycle);
    grn.RaiseToMinimumFlowRate(ModCycle(run.mActInfoPhaseOffset, plan.actCycles[s]) + kGreenStarts,
                               duration, rate);
}

// ---- turns on red ----

namespace {

// How many vehicles of one lane group can turn on red, movement by movement.
class TurnsOnRed {
public:
    TurnsOnRed(const TSSignal& a_signal, TSLaneGroup& a_group)
        : signal(a_signal), group(a_group), approach(a_group.mLaneGroupApproachId) {
        signal.CalcSigIntervals(intervals, false);
        signal.MakeGreenArray(approach, group.mLaneGroupDirection, green);
        red = std::max(green.mFlowCycle - green.TotalTimeFlowRateOverBase(0), 100);
        for (int d = 1; d <= 9; ++d) legs += signal.GetApproach(d) != nullptr;
    }

    int Flow(int movement) const {
        const TCLaneGroup* turn = signal.GetLG(approach, movement);
        if (group.mAssignedSharedVolumes[movement] == 0 || !turn || turn->mNoRTOR ||
            !turn->PossibleTurnOnRed())
            return 0;
        return ThroughGaps(movement, ConflictingFlows(*turn));
    }

private:
    using ByInterval = IndexedArray<double, 0, 32>; // vehicles an hour

    static int BusiestLane(const TSLaneGroup& of) {
        return of.mLaneGroupLanesNumber <= 1
                   ? of.mLGTotalVolume
                   : MulDiv(of.mLGTotalVolume, 100,
                            OverridableValue(of.mLaneUtilFactorOv) * of.mLaneGroupLanesNumber);
    }
    bool IsLaneBeside(const TSLaneGroup* other) const {
        return other && other->mLaneGroupLanesNumber > 0;
    }

    // Vehicles that wait for their green in front keep those back that could turn.
    int BlockingLimit(int movement) const {
        constexpr int kNothingBlocks = 9999;
        const int own = group.mLaneGroupDirection, turning = group.mAssignedSharedVolumes[movement];
        const double vehicle = group.GetLaneGroupNet().mVehLength;
        double storage = 0;
        int blocking = 0;
        if (movement == own) {
            const int side = own < LN_RIGHT_TURN ? 0 : 1;
            const TSApproach& leg = group.SLaneGroupSApproach();
            const bool bay =
                leg.mStorageLength[side] > 0 &&
                OverridableValue(leg.mFStorageLanes[side]) >= group.mLaneGroupLanesNumber;
            storage = bay ? leg.mStorageLength[side] : 10 * vehicle;
            const TSLaneGroup* beside = nullptr;
            if (own < LN_RIGHT_TURN)
                for (int m = own + 1; m <= LN_THRU && !IsLaneBeside(beside); ++m)
                    beside = SLaneGroup(signal, approach, m);
            else
                for (int m = own - 1; m >= LN_LEFT_TURN && !IsLaneBeside(beside); --m)
                    beside = SLaneGroup(signal, approach, m);
            if (IsLaneBeside(beside))
                blocking = std::max(
                    BusiestLane(*beside) - beside->mAssignedSharedVolumes[own],
                    (beside->mLGTotalVolume - beside->mAssignedSharedVolumes[movement]) / 5);
        } else {
            blocking = std::max(BusiestLane(group) - turning, (group.mLGTotalVolume - turning) / 5);
        }
        if (blocking <= 0) return kNothingBlocks;
        const double limit =
            DivChk(turning, blocking) * (DivChk(storage, vehicle) + 1) * 36000 / red;
        return limit < turning ? Round(limit) : turning;
    }

    // Who has green while the turn has red: vehicles that enter the same leg, pedestrians in front
    // of them.
    ByInterval ConflictingFlows(const TCLaneGroup& turn) const {
        ByInterval conflicts{};
        const auto addWhereGreen = [&](const TGreenFlowPattern& profile, auto flow) {
            for (int k = 0; k < intervals.mSigIntervalsNumber; ++k)
                if (const int rate =
                        profile.GetFlowRateAtTime(intervals.intervals[k].finishTime + kGreenStarts);
                    rate > 0)
                    conflicts[k] += flow(rate);
        };
        ForEachApproach(signal, [&](TSApproach& other) {
            if (other.mApproachId == approach) return;
            const int merging = other.FindDirectionToApproach(turn.mDestinationApproachId);
            if (merging != 0) {
                ForEachLaneGroup(other, [&](TSLaneGroup& source) {
                    if (source.mAssignedSharedVolumes[merging] == 0) return;
                    addWhereGreen(Departures(source, merging), [](int rate) { return rate; });
                });
            }
            const int crossing = other.FindDirectionToApproach(approach);
            const TSLaneGroup* walkers = // entered at turns
                crossing != 0 && crossing != LN_THRU ? other.GetLG(crossing) : nullptr;
            const TSLaneGroup* beside = merging != 0 ? other.GetLG(merging) : nullptr;
            if (!walkers || walkers->mLaneGroupConflictPeds == 0 || !beside) return;
            TGreenFlowPattern walk;
            beside->MakeGreenArrayMD(walk);
            const int walkTime = walk.TotalTimeFlowRateOverBase(0);
            if (walkTime <= 0) return;
            const int pedestrians =
                MulDiv(walkers->mLaneGroupConflictPeds, walk.mFlowCycle, walkTime);
            addWhereGreen(walk, [&](int) { return 2 * pedestrians; });
        });
        return conflicts;
    }

    TGreenFlowPattern Departures(TSLaneGroup& source, int movement) const {
        const bool free =
            source.PhaseId(SIM_PROTECTED, 0) < 0 || source.PhaseId(SIM_PERMITTED, 0) < 0;
        const FreeFlowInstead onlyIfFree(source, free ? source.mLGFreeSatFlowRate : 0);
        TGreenFlowPattern profile;
        signal.MakeGreenArray(source.mLaneGroupApproachId, source.mLaneGroupDirection, profile);
        if (const int average = profile.FindAvarageFlowRate(); average > 0)
            profile.MulDivFlowPattern(source.mAssignedSharedVolumes[movement], average);
        return profile;
    }

    int ThroughGaps(int movement, const ByInterval& conflicts) const {
        constexpr double kCriticalGap = 6.2, kFollowUp = 3.3; // seconds
        double vehicles = 0;
        int time = 0, clearance = 0;
        for (int k = 0; k < intervals.mSigIntervalsNumber; ++k) {
            if (green.GetFlowRateAtTime(intervals.intervals[k].finishTime + kGreenStarts) != 0)
                continue;
            int yellowPlusRed = 0;
            const int next = intervals.GetNextSigIntervalGreenTime(k, yellowPlusRed);
            if (next <= 0) continue;
            const double flow = conflicts[k];
            double capacity = flow == 0 ? 3600 / kFollowUp
                                        : flow * std::exp(-kCriticalGap * flow / 3600) /
                                              (1 - std::exp(-kFollowUp * flow / 3600));
            if (movement == group.mLaneGroupDirection && group.mLaneGroupLanesNumber > 1)
                capacity *=
                    OverridableValue(group.mLaneUtilFactorOv) * group.mLaneGroupLanesNumber / 100.0;
            vehicles += next * std::min<double>(capacity, group.GetSatFlowRateProt());
            time += next;
            clearance += yellowPlusRed;
        }
        int flow = std::min(BlockingLimit(movement), time > 0 ? Round(vehicles / time) : 0);
        const bool shared = group.mAssignedSharedVolumes[LN_THRU] > 0 &&
                            group.mAssignedSharedVolumes[LN_RIGHT_TURN] > 0;
        constexpr int kThreeLegs = 3;
        if (!shared && legs != kThreeLegs) // some turn while the others clear the intersection
            flow = std::max(flow, Round((clearance - 30) / 10.0 / kFollowUp * 3600 /
                                        DivChk(green.mFlowCycle, 10)));
        // Where others use the lane, what is left over serves nobody.
        const int turning = group.mAssignedSharedVolumes[movement];
        return group.mLGTotalVolume > turning ? std::min(flow, turning) : flow;
    }

    const TSSignal& signal;
    TSLaneGroup& group;
    const int approach;
    TSigIntervals intervals;
    TGreenFlowPattern green;
    int red = 0, legs = 0; // red in tenths
};

} // namespace

// Each lane group's free flow follows at once: the others would take one above its turns on red for
// a free movement.
void TSSignal::CalcNodeRTORCap() {
    ForEachLaneGroup(*this, [&](TSLaneGroup& group) {
        CalcLGRTORSat(group.mLaneGroupApproachId, group.mLaneGroupDirection);
        group.UpdateLGPhases();
    });
}

void TSSignal::CalcLGRTORSat(int approach, int movement) {
    TSLaneGroup* group = SLaneGroup(*this, approach, movement);
    if (!group || IsOverridden(group->mSatFlowRateRTOR)) return;
    group->mSatFlowRateRTOR = {};
    const FreeFlowInstead none(*group, 0);
    int total = 0;
    if (group->mLaneGroupLanesNumber > 0 &&
        std::ranges::any_of(group->mAssignedSharedVolumes,
                            [](int volume) { return volume != 0; })) {
        const TurnsOnRed turns(*this, *group);
        for (int m = LN_LEFT_TURN_2; m <= LN_RIGHT_TURN_2; ++m) total += turns.Flow(m);
    }
    group->mSatFlowRateRTOR = OverridableRaw(total);
}
