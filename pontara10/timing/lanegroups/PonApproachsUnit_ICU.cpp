// Approaches: volumes and saturation flows for the intersection capacity utilisation.
#include "PonApproachIds.h"
#include "PonNodeSUnit.h"
#include "PonTIAVolumes.h"
#include <algorithm>
#include <cmath>

namespace {

double LaneUtilisation(int movement, int lanes) {
    if (lanes < 2) return 1;
    if (movement < LN_THRU) return 0.971;
    if (movement > LN_THRU) return 0.885;
    return lanes == 2 ? 0.952 : 0.908;
}

// Moves the volumes of shared lanes to the lane groups that carry them, and finds the saturation
// flows of what results.
class CapacityFactors {
public:
    explicit CapacityFactors(TSApproach& a_approach)
        : approach(a_approach), net(a_approach.GetApproachNet()) {}

    void Calculate() {
        ForEachLaneGroup(approach, [&](TSLaneGroup& group) { Begin(group); });
        for (int m = LN_U_TURN; m <= LN_LEFT_TURN; ++m) ShareLeft(m);
        for (int m = LN_RIGHT_TURN_2; m >= LN_RIGHT_TURN; --m) ShareRight(m);
        ForEachLaneGroup(approach, [&](TSLaneGroup& group) { SaturationFlows(group); });
        Pedestrians();
    }

private:
    struct Lanes {
        int combined = 0, separate = 0;
        double leftIn = 0, rightIn = 0; // volumes of other movements
    };
    TSLaneGroup* Group(int m) const { return approach.GetLG(m); }
    bool IsShared(int m) const {
        const TSLaneGroup* group = Group(m);
        return group && group->ICUVolAdjusted != 0 && approach.LaneGroupIsSharedWithMain(m);
    }

    void Begin(TSLaneGroup& group) {
        const int m = group.mLaneGroupDirection, count = group.mLaneGroupLanesNumber;
        group.ICUVolAdjusted = GetTIAGrownVolume(group);
        group.ICUVolCombined = group.ICUVolSepLeft = group.ICUVolSepLeft2 = group.ICUVolAdjusted;
        group.ICULaneUtFact = LaneUtilisation(m, count);
        group.ICUPedIntf = 0;
        lanes[m] = {.combined = count, .separate = count};
    }

    void ShareLeft(int m) {
        if (!IsShared(m)) return;
        int into = m + 1;
        while (into <= LN_THRU && !(Group(into) && Group(into)->mLaneGroupLanesNumber > 0)) ++into;
        if (into > LN_THRU) return;
        TSLaneGroup &from = *Group(m), &to = *Group(into);
        lanes[into].leftIn += from.ICUVolCombined;
        to.ICUVolCombined += std::exchange(from.ICUVolCombined, 0);
        if (into < LN_THRU)
            to.ICUVolSepLeft += std::exchange(from.ICUVolSepLeft, 0);
        else
            ++lanes[m].separate;
        lanes[into].combined += std::exchange(lanes[m].combined, 0);
    }

    void ShareRight(int m) {
        if (!IsShared(m)) return;
        int into = m - 1;
        while (into > LN_U_TURN && !(Group(into) && Group(into)->mLaneGroupLanesNumber > 0)) --into;
        if (into == LN_U_TURN) return;
        TSLaneGroup &from = *Group(m), &to = *Group(into);
        const int own = from.mLaneGroupLanesNumber;
        double moved = 0.5 / (own + 0.5) * from.ICUVolCombined;
        if (own > 0) moved = std::min(moved, 0.5 * from.ICUVolAdjusted);
        from.ICUVolCombined -= moved;
        from.ICUVolSepLeft -= moved;
        to.ICUVolCombined += moved;
        to.ICUVolSepLeft += moved;
        lanes[into].rightIn += moved;
    }

    void SaturationFlows(TSLaneGroup& group) const {
        const int m = group.mLaneGroupDirection;
        const Lanes& used = lanes[m];
        const double volume = group.ICUVolCombined, right = volume > 0 ? used.rightIn / volume : 0;
        double factor = 1, separate = 1;
        if (m > LN_THRU) {
            factor = separate = 0.85;
        } else if (m < LN_THRU) {
            factor = separate = right == 0 ? 0.95 : (1 - 0.05 * (1 - right)) * (1 - 0.15 * right);
        } else {
            if (volume > 0) factor = (1 - 0.15 * right) * (1 - 0.05 * used.leftIn / volume);
            if (group.ICUVolSepLeft > 0) separate = 1 - 0.15 * used.rightIn / group.ICUVolSepLeft;
        }
        const double lane =
            group.mIdealFlow * (approach.Node().bCBD ? 0.9 : 1) * group.ICULaneUtFact;
        const int ownLanes = group.mLaneGroupLanesNumber + approach.LaneGroupIsSharedWithMain(m);
        group.ICUTurnFactor = factor;
        group.ICUSatFlow = used.combined * lane * factor;
        group.ICUSatFlowSep = used.separate * lane * separate;
        group.ICUSatFlowSep2 = ownLanes * lane * separate;
    }

    // Seconds of green that right turns lose to people on the crosswalk.
    double Interference(double pedestrians) const {
        return 24 - 8 * std::exp(-pedestrians * (net.refCycle - 8) / 7200.0) -
               16 * std::exp(-4 * pedestrians / 7200.0);
    }

    bool CalledByButton() const {
        const TCTimePlan* plan = approach.Node().Plan();
        if (!plan) return true;
        const auto recalled = [plan](const SIM_PhaseIdsBlock& phases) {
            return std::ranges::any_of(phases.ids, [plan](int phase) {
                return phase > 0 && plan->GetRecall(phase) >= PED_RECALL;
            });
        };
        for (const int m : {+LN_LEFT_TURN, Group(LN_THRU) ? +LN_THRU : +LN_RIGHT_TURN})
            if (const TSLaneGroup* group = Group(m);
                group && (recalled(group->ProtPhases()) || recalled(group->PermPhases())))
                return false;
        return true;
    }

    void Pedestrians() {
        int pedestrians = 0;
        for (const int m : {LN_RIGHT_TURN, LN_RIGHT_TURN_2})
            if (const TSLaneGroup* group = Group(m))
                pedestrians = std::max<int>(pedestrians, group->mLaneGroupConflictPeds);
        approach.ICUPedFreq = 0;
        if (pedestrians <= 0) return;
        ForEachLaneGroup(approach, [&](TSLaneGroup& group) {
            const int m = group.mLaneGroupDirection;
            if (m > LN_THRU && group.mLaneGroupConflictPeds > 0)
                group.ICUPedIntf = Interference(group.mLaneGroupConflictPeds);
            else if (m <= LN_THRU && lanes[m].rightIn > 0)
                group.ICUPedIntf =
                    Interference(pedestrians) * lanes[m].rightIn / group.ICUVolCombined;
        });
        approach.ICUPedButton = CalledByButton();
        approach.ICUPedFreq =
            approach.ICUPedButton ? 1 - std::exp(-pedestrians * net.refCycle / 3600.0) : 1;
    }

    TSApproach& approach;
    const TCNetwork& net;
    IndexedArray<Lanes, 1, 6> lanes{};
};

// Left turns can be protected when they have lanes of their own.
bool LeftsStandAside(const TSApproach& approach) {
    const TSLaneGroup* through = approach.GetLG(LN_THRU);
    if (!through || through->mLaneGroupLanesNumber <= 0) return true;
    for (int m = LN_LEFT_TURN; m >= LN_U_TURN; --m) {
        const TSLaneGroup* left = approach.GetLG(m);
        if (!left) continue;
        if (approach.LaneGroupIsSharedWithMain(m)) return false;
        if (left->mLaneGroupLanesNumber > 0) break;
    }
    return true;
}

} // namespace

void TSApproach::CalcICUFactors() {
    CapacityFactors(*this).Calculate();
    TSApproach* opposite = SApproach(Node(), OppositeApproach(mApproachId));
    // the pair is settled once, from here with the higher id
    if (opposite && opposite->mApproachId >= mApproachId) return;
    ICUProtAllowed = ICUPermAllowedB = false;
    if (!opposite) return;
    ICUProtAllowed = opposite->ICUProtAllowed =
        LeftsStandAside(*this) && LeftsStandAside(*opposite);
    constexpr int kFewEnough = 120; // vehicles an hour that turn left out of the through lanes
    const auto few = [](const TSLaneGroup* through) {
        return !through || through->ICUVolSepLeft <= kFewEnough;
    };
    const TSLaneGroup* through = GetLG(LN_THRU);
    opposite->ICUPermAllowedB = through && few(through);
    ICUPermAllowedB = through && few(opposite->GetLG(LN_THRU));
}

void TSApproach::CalcICUFactors2() {
    ICUSplitRefTime = ICUSplitAdjRef = 0;
    ForEachLaneGroup(*this, [](TSLaneGroup& group) { group.CalcICUTimes(); });
}
