// Lane groups: the green that they need for the intersection capacity utilisation.
#include "PonApproachIds.h"
#include "PonNodeSUnit.h"
#include <algorithm>

namespace {

constexpr double kNoTime = 9999;

// The reference times of one lane group, seconds of the network's reference cycle.
class ReferenceTimes {
public:
    explicit ReferenceTimes(TSLaneGroup& laneGroup)
        : group(laneGroup), approach(laneGroup.SLaneGroupSApproach()),
          movement(laneGroup.mLaneGroupDirection),
          cycle(std::max<int>(laneGroup.GetLaneGroupNet().refCycle, 1)),
          lanes(std::max<int>(laneGroup.mLaneGroupLanesNumber, 1)),
          volume(laneGroup.ICUVolCombined), satFlow(laneGroup.ICUSatFlow),
          lost(std::max(laneGroup.GetLostTime10() / 10.0, 4.0)) {
        FindGreens();
    }

    void Run() {
        Protected();
        PermittedFromSharedLanes();
        PermittedFromOwnLane();
        Permitted();
        if (movement <= LN_THRU) Split();
    }

private:
    bool IsLeft() const { return movement <= LN_LEFT_TURN; }

    void FindGreens() {
        const TSTimePlan* plan = group.Signal() ? group.SPlan() : nullptr;
        const int phase =
            group.ProtPhases()[0] != 0 ? group.ProtPhases()[0] : group.PermPhases()[0];
        const TSPhase* object = plan && phase >= 1 ? plan->GetPhaseObject(phase) : nullptr;
        if (!object) return;
        walk = object->mIsPedestrianPhase ? (object->mWalkTime + object->mFlashDontWalkTime) / 10.0
                                          : 0;
        minGreen = std::max(object->mPhaseMinGreen / 10.0, 4.0);
    }

    double TimeFor(double vehicles, double rate, double more) const {
        if (rate != 0) return vehicles / rate * cycle + more;
        return vehicles == 0 ? 0 : kNoTime;
    }
    // With clearance and the pedestrians of those cycles that have some.
    double Adjusted(double time) const {
        const double walkers = approach.ICUPedFreq;
        const double adjusted = (1 - walkers) * std::max(minGreen, time) + lost +
                                walkers * std::max({walk, minGreen, time});
        return std::min(adjusted, kNoTime);
    }

    void Protected() {
        const IntersectionICU* node = ICUOf(group.GetNode());
        const bool diamond = node && node->ICUDiamondI > 0;
        group.ICUProtRefTime = !approach.ICUProtAllowed && movement <= LN_THRU && !diamond
                                   ? kNoTime
                                   : TimeFor(volume, satFlow, group.ICUPedIntf);
        if (satFlow == 0 || group.ICUProtRefTime == kNoTime)
            group.ICUProtAdjRef = group.ICUProtRefTime;
        else if (movement < approach.FindPrimeDirection())
            group.ICUProtAdjRef = std::max(minGreen, group.ICUProtRefTime) + lost;
        else
            group.ICUProtAdjRef = Adjusted(group.ICUProtRefTime);
    }

    // Option A: left turns wait in the through lanes. Everybody in the worst lane waits with them.
    void PermittedFromSharedLanes() {
        double leftShare = 1, laneVolume = volume / lanes;
        if (!IsLeft()) {
            const double left = volume - group.ICUVolSepLeft;
            const double share = left > 0 ? left / volume : 0;
            laneVolume = volume * std::max(share, (4 * share + 1) / lanes - 4 * share);
            leftShare = laneVolume > 0 ? share * volume / laneVolume : 0;
        }
        const double equivalent = (0.8 * leftShare + 0.5 - 0.3 * leftShare * leftShare) /
                                  ((1 + leftShare) * 4 / cycle + OpposingLefts());
        group.ICUAdjSatA = satFlow / ((equivalent - 1) * leftShare + 1) / lanes;
        group.ICUPermRefTimeA = group.ICUAdjSatA != 0
                                    ? TimeFor(laneVolume, group.ICUAdjSatA, group.ICUPedIntf)
                                    : TimeFor(volume, 0, 0);
        if (lanes > 1 && satFlow > 0)
            group.ICUPermRefTimeA =
                std::max(group.ICUPermRefTimeA, TimeFor(volume, satFlow, group.ICUPedIntf));
    }

    // The share of left turns on a single opposing lane: while they wait, ours can go.
    double OpposingLefts() const {
        const TSApproach* opposing =
            SApproach(group.GetNode(), OppositeApproach(approach.mApproachId));
        if (!opposing || opposing->ApproachLanesNumber() != 1) return 0;
        double left = 0, all = 0;
        ForEachLaneGroup(*opposing, [&](const TSLaneGroup& other) {
            all += other.ICUVolAdjusted;
            if (other.mLaneGroupDirection <= LN_LEFT_TURN) left += other.ICUVolAdjusted;
        });
        return all > 0 ? left / all : 0.5;
    }

    // Option B: left turns have a lane of their own, and two of them clear at the end of every
    // green.
    void PermittedFromOwnLane() {
        constexpr double kTurnsAtTheEnd = 8;
        group.ICUAdjSatB = 0;
        group.ICUPermRefTimeB = kNoTime;
        if (!approach.ICUPermAllowedB) return;
        const double more = kTurnsAtTheEnd + group.ICUPedIntf;
        if (IsLeft()) {
            group.ICUPermRefTimeB = TimeFor(group.ICUVolSepLeft, group.ICUSatFlowSep, more);
            return;
        }
        group.ICUAdjSatB =
            volume > group.ICUVolSepLeft ? (lanes - 1) * group.ICUSatFlowSep / lanes : satFlow;
        group.ICUPermRefTimeB =
            satFlow != 0
                ? TimeFor(volume - kTurnsAtTheEnd * group.ICUAdjSatB / cycle, satFlow, more)
                : TimeFor(volume, 0, 0);
    }

    // The through group speaks for its approach: the better option of the two, each by its slowest
    // movement.
    void Permitted() {
        group.ICUPermRefTime = group.ICUPermAdjRef = kNoTime;
        if (movement != LN_THRU) return;
        double shared = 0, own = 0;
        for (int m = LN_U_TURN; m <= LN_THRU; ++m) {
            const TSLaneGroup* other = approach.GetLG(m);
            if (!other) continue;
            if (other->ICUVolSepLeft > 0) own = std::max(own, other->ICUPermRefTimeB);
            if (other->ICUVolCombined > 0) shared = std::max(shared, other->ICUPermRefTimeA);
        }
        group.ICUPermRefTime = std::min(shared, own);
        if (group.ICUPermRefTime < kNoTime) group.ICUPermAdjRef = Adjusted(group.ICUPermRefTime);
    }

    // The approach with a phase of its own.
    void Split() {
        group.ICUSplitRefCombined = TimeFor(volume, satFlow, group.ICUPedIntf);
        group.ICUSplitRefSeperate =
            TimeFor(group.ICUVolSepLeft2, group.ICUSatFlowSep2, group.ICUPedIntf);
        approach.ICUSplitRefTime = std::max(
            {approach.ICUSplitRefTime, group.ICUSplitRefSeperate, group.ICUSplitRefCombined});
        const bool unused = approach.ICUPedFreq == 0 && approach.ICUSplitRefTime == 0;
        approach.ICUSplitAdjRef = unused ? 0 : Adjusted(approach.ICUSplitRefTime);
        if (approach.ICUSplitRefTime >= kNoTime) approach.ICUSplitAdjRef = kNoTime;
    }

    TSLaneGroup& group;
    TSApproach& approach;
    const int movement;
    const double cycle, lanes, volume, satFlow, lost;
    double minGreen = 4, walk = 16;
};

} // namespace

void TSLaneGroup::CalcICUTimes() {
    ReferenceTimes(*this).Run();
}
