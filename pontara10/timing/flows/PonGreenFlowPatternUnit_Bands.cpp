// Greens of phases as indications, and the bands of an arterial.
#include "PonArtListUnit.h"
#include "PonGreenFlowPatternUnit.h"
#include "PonNodeSUnit.h"
#include "PonPhasesUnit.h"

void TGreenFlowPattern::AddGreenTS(const TSPhase& phase, int s) {
    const int clearance = phase.PhaseYelPlusRedTime();
    int start = phase.mPhaseOffset, split = phase.mExtendedSplit;
    if (s != SIM_100_TH_PERCENTILE) {
        const TActInfo& info = phase.actinfo[s];
        if (info.bSkip) return;
        start = info.mActInfoPhaseOffset;
        split = info.nActualSplit10;
    }
    RaiseToMinimumFlowRate(start, split - clearance, 2);
    RaiseToMinimumFlowRate(start + split - clearance, clearance, 1);
}

void TGreenFlowPattern::AddGreenMD(const TSPhase& phase) {
    RaiseToMinimumFlowRate(phase.mPhaseOffset, phase.mExtendedSplit - phase.PhaseYelPlusRedTime(),
                           1);
}

namespace {

// Signals whose cycle fits the first one's: equal, or all half, or all double, but not both of
// them.
class CompatibleCycles {
public:
    explicit CompatibleCycles(const TSTimePlan& start)
        : actuated(start.TimePlanControlTypeIsActuated()), firstNode(start.mTimePlanNodesIds[1]),
          cycle(start.mTimePlanCycle) {}

    bool Takes(const TSTimePlan& plan) {
        if (plan.TimePlanControlTypeIsActuated() != actuated) return false;
        if (actuated && plan.mTimePlanNodesIds[1] != firstNode) return false;
        if (plan.mTimePlanCycle == cycle) return true;
        if (plan.mTimePlanCycle == 2 * cycle && !hasHalf) return hasDouble = true;
        if (2 * plan.mTimePlanCycle == cycle && !hasDouble) return hasHalf = true;
        return false;
    }
    int CommonCycle() const { return hasDouble ? 2 * cycle : cycle; }

private:
    const bool actuated;
    const int firstNode, cycle;
    bool hasDouble = false, hasHalf = false;
};

} // namespace

void TGreenFlowPattern::CalcBandwidth(TArtList& art_list, int nde, int dir, int s, bool bArterial,
                                      const std::string& nme, const std::string& zne) {
    art_list.BuildArterialList(nde, dir, nme, zne);
    ClearFlowPattern(1000);
    const int count = art_list.Count();
    const auto signalAt = [&](int j) { return AsSignal(art_list.GetArterialNode(j)); };

    int entry = 0;
    while (entry < count && (art_list.node(entry).nde != nde ||
                             art_list.node(entry).mNodeArterialForwardAppId != dir))
        ++entry;
    if (entry == count) entry = 0;
    art_list.node(0).delT = 0;
    for (int j = 1; j < count; ++j) {
        const TSApproach* approach = art_list.GetApp(j);
        art_list.node(j).delT =
            art_list.node(j - 1).delT + (approach ? OverridableValue(approach->FTravelTime) : 0);
    }

    int start = entry; // at a bend or a sign the next signal counts
    const TCNode* place = art_list.GetArterialNode(entry);
    const bool passes = place && (place->IsBend() || place->IsUnsig());
    while (start < count && passes && !signalAt(start)) ++start;
    if (start == count || !signalAt(start) || !signalAt(start)->SPlan()) return;
    CompatibleCycles cycles(*signalAt(start)->SPlan());
    int first = start, last = start;
    for (int j = start - 1; j >= 0 && art_list.GetNodeArterialForwardAppId(j) != 0; --j) {
        const TSSignal* signal = signalAt(j);
        if (!signal) continue;
        if (!cycles.Takes(*signal->SPlan())) break;
        first = j;
        if (!bArterial) break;
    }
    for (int j = start + 1; j < count && bArterial; ++j) {
        const TSSignal* signal = signalAt(j);
        if (!signal) continue;
        if (!cycles.Takes(*signal->SPlan())) break;
        last = j;
    }
    if (first >= last) return;

    for (int j = first; j <= last; ++j) {
        if (!signalAt(j)) continue;
        const TSApproach& approach = *art_list.GetApp(j);
        const int leaves = art_list.GetNodeArterialBackwardAppId(j);
        const int movement =
            leaves > 0 ? approach.FindDirectionToApproach(leaves) : approach.FindPrimeDirection();
        const TSLaneGroup* group = movement > 0 ? approach.GetLG(movement) : nullptr;
        TGreenFlowPattern green;
        green.ClearFlowPattern(cycles.CommonCycle());
        if (group) group->MakeGreenArrayTS(green, s, false);
        if (2 * green.mFlowCycle == cycles.CommonCycle()) green.DoubleCyc();
        green.OffsetFlowPattern(-art_list.node(j).delT);
        if (j == first)
            CopyFlowPattern(green);
        else
            BinaryAndWithSourceFlow(green);
    }
    OffsetFlowPattern(art_list.node(entry).delT);
}
