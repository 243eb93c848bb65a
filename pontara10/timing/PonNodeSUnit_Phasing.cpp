#include "PathsMeet.h"
#include "PhaseLists.h"
#include "PonNodeSUnit.h"
#include "Wrapping.h"

// ---- intervals ----

void TSSignal::CalcSigIntervals(TSigIntervals& intervals, bool actuated) const {
    const TSTimePlan& plan = *SPlan();
    intervals.Start(actuated ? plan.actCycles[kAveraged] : plan.mTimePlanCycle,
                    plan.GetRefOffset(actuated));
    const auto forServedPhases = [&](auto action) {
        for (int p = 1; p <= kMaxPhaseId; ++p) {
            const TSPhase* phase = plan.GetPhaseObject(p);
            if (!phase) continue;
            const int start =
                actuated ? phase->actinfo[kAveraged].mActInfoPhaseOffset : phase->mPhaseOffset;
            const int duration = actuated ? phase->GetActSplit(kAveraged) : phase->mExtendedSplit;
            if (duration != 0) action(*phase, start, duration);
        }
    };
    forServedPhases([&](const TSPhase& phase, int start, int duration) {
        intervals.UpdateOrAddSigInterval(ModCycle(start + duration, intervals.mSigIntervalsCycle),
                                         phase.PhaseYelPlusRedTime(), phase.mPhaseAllRedtime);
    });
    forServedPhases([&](const TSPhase& phase, int start, int duration) {
        intervals.SetSigIntervalsRingPhase(phase.mPhaseId, start,
                                           plan.mTimePlanRings[phase.mPhaseId], duration);
    });
}

// ---- the phase that stands for a movement ----

TSSignal::PrimePhase TSSignal::GetPrimePhaseId(int approach, int movement) const {
    SIM_ControlPhaseIds phases{};
    if (approach >= kPedColumnId)
        phases[SIM_PROTECTED] = SPlan()->mTimePlanPedHoldPhases[IsHoldColumnId(approach) ? 1 : 0];
    else if (const TSLaneGroup* group = GetSSignalLaneGroup(approach, movement))
        phases = group->mControlPhaseIds;
    for (const SIM_PhaseIdsBlock& greens : phases.blocks) { // protected ones first
        int prime = 0;
        for (const int phase : greens.ids)
            if (phase > 0) prime = phase;
        if (prime != 0) return {prime, greens[1] <= 0};
    }
    return {};
}

// ---- conflicts ----

bool TSSignal::PhaseConflicts(int phase, SIM_ProtPermPhaseType use, int approach,
                              int movement) const {
    const TSTimePlan& plan = *SPlan();
    const TSLaneGroup& group = *GetSSignalLaneGroup(approach, movement);
    const int ring = phase >= 1 ? plan.mTimePlanRings[phase] : 1;
    const int barrier = phase >= 1 ? plan.mTimePlanBarriers[phase] : 1;

    const auto conflictsWith = [&](const SIM_PhaseIdsBlock& phases) {
        for (int i = 0; i < 4; ++i) {
            const int other = phases[i];
            if (other == 0) continue;
            // a free movement never stops
            if (other == phase || other < 0 || phase < 0) return true;
            if (plan.mTimePlanRings[other] != ring && plan.mTimePlanBarriers[other] == barrier)
                return true;
        }
        return false;
    };

    bool found = false;
    ForEachLaneGroup(*this, [&](const TSLaneGroup& other) {
        for (const SIM_ProtPermPhaseType green : {SIM_PROTECTED, SIM_PERMITTED})
            found = found || (Collide(group, use, other, green) &&
                              conflictsWith(other.mControlPhaseIds[green]));
    });
    return found;
}

bool TSSignal::PhaseBlockConflicts(std::span<const int32_t> phases, SIM_ProtPermPhaseType use,
                                   int approach, int movement) const {
    if (approach > 9) return false;
    for (const int phase : phases)
        if ((phase > 0 || phase == -1) && PhaseConflicts(phase, use, approach, movement))
            return true;
    return false;
}

// ---- the main street changes its direction ----

namespace {

// The phases that the approaches of a signal get when the other street becomes the main one.
class Rephasing {
public:
    Rephasing(const TSSignal& a_signal, int a_orientation)
        : signal(a_signal), orientation(a_orientation) {}

    TSSignal::PhaseMapping Map() const {
        TSSignal::PhaseMapping mapping{};
        ForEachApproach(signal, [&](TSApproach& approach) {
            const int main = approach.FindMainDirection();
            const TSLaneGroup* through = main >= 1 && main <= 6 ? approach.GetLG(main) : nullptr;
            if (!through) return;
            auto& phases = mapping[approach.mApproachId];
            for (int m = main - 1; m >= 1; --m)
                if (approach.GetLG(m) && approach.IsPhaseable(m))
                    phases[m] = Left(*approach.GetLG(m), *through);
            for (int m = main + 1; m <= 6; ++m)
                if (approach.GetLG(m) && approach.IsPhaseable(m))
                    phases[m] = Right(*approach.GetLG(m), *through);
            phases[main] = {};
            if (approach.IsPhaseable(main) || Prot(*through) >= 1)
                phases[main][SIM_PROTECTED][0] = ThroughPhase(*through);
        });
        return mapping;
    }

private:
    static int Prot(const TCLaneGroup& group) { return group.PhaseId(SIM_PROTECTED, 0); }
    int ThroughPhase(const TCLaneGroup& group) const {
        return signal.GetMovementPhaseId(orientation, group.mLaneGroupApproachId,
                                         SIM_THRU_MOVEMENT);
    }
    int LeftPhase(const TCLaneGroup& group) const {
        return signal.GetMovementPhaseId(orientation, group.mLaneGroupApproachId,
                                         SIM_LEFT_MOVEMENT);
    }

    int ProtectedPhase(const TCLaneGroup& left, const TCLaneGroup& main) const {
        return Prot(left) == Prot(main) ? ThroughPhase(main) : LeftPhase(left);
    }

    SIM_ControlPhaseIds Left(const TSLaneGroup& left, const TSLaneGroup& through) const {
        SIM_ControlPhaseIds phases{};
        const TCLaneGroup* opposing =
            signal.ReverseLaneGroup(through.mLaneGroupApproachId, through.mLaneGroupDirection);
        const int prot = Prot(left), perm = left.PhaseId(SIM_PERMITTED, 0);
        if (prot < 0)
            phases[SIM_PROTECTED][0] = prot;
        else if (prot > 0)
            phases[SIM_PROTECTED][0] = ProtectedPhase(left, through);
        if (perm == 0)
            phases[SIM_PERMITTED][0] = prot == 0 ? ThroughPhase(through) : 0;
        else if (perm > 0 && perm == Prot(through))
            phases[SIM_PERMITTED][0] = ThroughPhase(through);
        else if (perm > 0 && opposing && perm == Prot(*opposing))
            phases[SIM_PERMITTED][0] = ThroughPhase(*opposing);
        else if (perm > 0 && Prot(through) == 0) // of an exit ramp nobody drives straight on
            phases[SIM_PERMITTED][0] = ThroughPhase(through);
        else
            phases[SIM_PERMITTED][0] = perm;
        return phases;
    }

    SIM_ControlPhaseIds Right(const TSLaneGroup& right, const TSLaneGroup& through) const {
        SIM_ControlPhaseIds phases{};
        // A right turn may overlap with the left turn out of the leg that it enters.
        const TCLaneGroup* overlapping =
            signal.ReverseLaneGroup(right.mLaneGroupApproachId, right.mLaneGroupDirection);
        const auto mapped = [&](int phase) {
            if (phase <= 0) return phase;
            if (phase == Prot(through)) return ThroughPhase(through);
            if (!overlapping || phase != Prot(*overlapping)) return phase;
            // Out of the stem of a T, the left turn itself is the main movement.
            const TCApproach& leg = overlapping->LaneGroupApproach();
            const TCLaneGroup* main = leg.GetLaneGroup(leg.FindMainDirection());
            return ProtectedPhase(*overlapping, main ? *main : *overlapping);
        };
        for (int i = 0; i < 4; ++i)
            for (const int kind : {SIM_PROTECTED, SIM_PERMITTED})
                phases[kind][i] = mapped(right.mControlPhaseIds[kind][i]);
        const bool unphased = right.PhaseId(SIM_PERMITTED, 0) == 0 && Prot(right) == 0;
        const bool free = phases[SIM_PERMITTED][0] < 0;
        if (unphased || (!free && phases[SIM_PROTECTED][0] == 0 && phases[SIM_PERMITTED][1] == 0))
            phases[SIM_PERMITTED][0] = ThroughPhase(through);
        return phases;
    }

    const TSSignal& signal;
    int orientation;
};

} // namespace

void TSSignal::SwitchMainStreetOrientation(int orientation) {
    const PhaseMapping mapping = Rephasing(*this, orientation).Map();
    NetTrans trans(GetNodeNet());
    SPlan()->saveForUndo();
    SPlan()->mTimePlanMainStreetOrientation = orientation;
    ApplyPhaseMapping(mapping);
    trans.end();
}

void TSSignal::ApplyPhaseMapping(PhaseMapping mapping) {
    TSTimePlan& plan = *SPlan();
    NetTrans trans(GetNodeNet());
    plan.saveForUndo();

    // Phases take the settings of those that they replace, as these were before.
    IndexedArray<std::unique_ptr<TSPhase>, 1, kMaxPhaseId> former;
    IndexedArray<bool, 1, kMaxPhaseId> kept{};
    for (int p = 1; p <= kMaxPhaseId; ++p)
        if (const TSPhase* phase = plan.GetPhaseObject(p)) {
            former[p] = std::make_unique<TSPhase>();
            former[p]->CreateSimple(GetNodeNet());
            former[p]->AssignPhase(*phase);
        }
    const auto runs = [&](int phase) {
        return phase <= kMaxPhaseId && plan.mTimePlanRings[phase] != 0;
    };
    const auto replace = [&](int before, int now) {
        if (!plan.GetPhaseObject(now)) plan.CreateNewPhase(now);
        if (before == now) kept[now] = true;
        if ((before != now && kept[now]) || before <= 0 || before > kMaxPhaseId || !former[before])
            return;
        TSPhase& phase = *plan.GetPhaseObject(now);
        const SIM_RecallTypeEnum recall = phase.mPhaseRecall;
        phase.AssignPhase(*former[before]);
        phase.mPhaseId = static_cast<int16_t>(now);
        // A coordinated phase keeps its recall when other movements take it, and passes it on to
        // none.
        if (plan.IsRefPhase(now) || plan.IsRefPhase(before)) phase.mPhaseRecall = recall;
    };

    ForEachLaneGroup(*this, [&](TSLaneGroup& group) {
        const bool extendsOwnPhases = group.IsExtendDefault();
        for (const int kind : {SIM_PROTECTED, SIM_PERMITTED}) {
            SIM_PhaseIdsBlock& phases =
                mapping[group.mLaneGroupApproachId][group.mLaneGroupDirection][kind];
            for (int i = 3; i >= 0; --i) {
                const int phase = phases[i];
                if (phase <= 0) continue; // none, or a free movement
                if (runs(phase))
                    replace(group.mControlPhaseIds[kind][i], phase);
                else
                    PhaseIdsBlockDelete(phases, i);
            }
            group.mControlPhaseIds[kind] = phases;
        }
        if (extendsOwnPhases) group.SetExtendPhases();
    });
    plan.AddToTimePlanChanges(dirSetPhases);
    trans.end();
}
