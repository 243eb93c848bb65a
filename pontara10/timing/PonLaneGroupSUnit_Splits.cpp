// Lane groups: the phases that serve them, and how much green they ask for.
#include "IntegerGeometry.h"
#include "PonApproachIds.h"
#include "PonCalcNetworkUnit.h"
#include "PonGrapHelpUnit.h"
#include "PonLaneGroupSUnit.h"
#include "PonNodeSUnit.h"
#include "PonTimePlansUnit.h"
#include <algorithm>

// ---- phases ----

namespace {

// The left turn that shares the group's lanes.
const TSLaneGroup* FindSharedLeft(const TSLaneGroup& group) {
    if (group.mLaneGroupDirection > LN_THRU) return nullptr;
    const TSApproach& approach = group.SLaneGroupSApproach();
    for (int movement = group.mLaneGroupDirection - 1; movement >= LN_U_TURN; --movement) {
        const TSLaneGroup* left = approach.GetLG(movement);
        if (!left) continue;
        if (left->mLaneGroupVolume > 0 && approach.LaneGroupIsSharedWithMain(movement)) return left;
        if (left->mLaneGroupLanesNumber > 0) return nullptr;
    }
    return nullptr;
}

} // namespace

void TSLaneGroup::AddLGPhase(int phase, SIM_ProtPermPhaseType kind, int satFlow) {
    if (phase == 0) return;
    if (phase < 0) { // free of the signal
        mLGFreeSatFlowRate = std::max<int>(mLGFreeSatFlowRate, satFlow);
        return;
    }
    for (int i = 0; i < kMaxLGPhases; ++i) {
        if (mLGPhaseIds[i] == phase) {
            mLGPhaseSatFlowRate[i] = std::max<int>(mLGPhaseSatFlowRate[i], satFlow);
            if (kind == SIM_PROTECTED) mLGPhaseProtPerm[i] = SIM_PROTECTED;
            return;
        }
        if (mLGPhaseIds[i] == 0) {
            mLGPhaseIds[i] = phase;
            mLGPhaseSatFlowRate[i] = satFlow;
            mLGPhaseProtPerm[i] = kind;
            return;
        }
    }
}

void TSLaneGroup::UpdateLGPhases() {
    mLGFreeSatFlowRate = GetSatFlowRateRTOR();
    mLGPhaseIds.fill(0);
    mLGPhaseSatFlowRate.fill(0);
    const auto add = [this](const SIM_PhaseIdsBlock& phases, SIM_ProtPermPhaseType kind, int satFlow) {
        for (const int phase : phases.ids) {
            if (phase == 0) break;
            AddLGPhase(phase, kind, satFlow);
        }
    };

    const int permitted = PermPhases()[0];
    const TSLaneGroup* left = FindSharedLeft(*this);
    if (!left || (permitted != 0 && !PhaseIdsBlockContains(permitted, ProtPhases()))) {
        add(ProtPhases(), SIM_PROTECTED, GetSatFlowRateProt());
        add(PermPhases(), SIM_PERMITTED, GetSatFlowRatePerm());
        return;
    }
    // A left turn that waits for its own phase stands in the way until then: a lane is lost.
    constexpr int kLane = 1800;
    const int besideLeft = left->PermPhases()[0] != 0 ? GetSatFlowRatePerm() : std::max(GetSatFlowRatePerm() - kLane, 0);
    add(ProtPhases(), SIM_PERMITTED, besideLeft);
    add(PermPhases(), SIM_PERMITTED, besideLeft);
    add(left->ProtPhases(), SIM_PROTECTED, GetSatFlowRateProt());
}

// ---- capacity utilisation ----

namespace {

constexpr double kNoTime = 9999;

// The reference times of one lane group, seconds of the network's reference cycle.
class ReferenceTimes {
public:
    explicit ReferenceTimes(TSLaneGroup& laneGroup)
        : group(laneGroup), approach(laneGroup.SLaneGroupSApproach()), movement(laneGroup.mLaneGroupDirection),
          cycle(std::max<int>(laneGroup.GetLaneGroupNet().refCycle, 1)), lanes(std::max<int>(laneGroup.mLaneGroupLanesNumber, 1)),
          volume(laneGroup.ICUVolCombined), satFlow(laneGroup.ICUSatFlow), lost(std::max(laneGroup.GetLostTime10() / 10.0, 4.0)) {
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
        const int phase = group.ProtPhases()[0] != 0 ? group.ProtPhases()[0] : group.PermPhases()[0];
        const TSPhase* object = plan && phase >= 1 ? plan->GetPhaseObject(phase) : nullptr;
        if (!object) return;
        walk = object->mIsPedestrianPhase ? (object->mWalkTime + object->mFlashDontWalkTime) / 10.0 : 0;
        minGreen = std::max(object->mPhaseMinGreen / 10.0, 4.0);
    }

    double TimeFor(double vehicles, double rate, double more) const {
        if (rate != 0) return vehicles / rate * cycle + more;
        return vehicles == 0 ? 0 : kNoTime;
    }
    // With clearance and the pedestrians of those cycles that have some.
    double Adjusted(double time) const {
        const double walkers = approach.ICUPedFreq;
        return (1 - walkers) * std::max(minGreen, time) + lost + walkers * std::max({walk, minGreen, time});
    }

    void Protected() {
        const IntersectionICU* node = ICUOf(group.GetNode());
        const bool diamond = node && node->ICUDiamondI > 0;
        group.ICUProtRefTime =
            !approach.ICUProtAllowed && movement <= LN_THRU && !diamond ? kNoTime : TimeFor(volume, satFlow, group.ICUPedIntf);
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
        const double equivalent =
            (0.8 * leftShare + 0.5 - 0.3 * leftShare * leftShare) / ((1 + leftShare) * 4 / cycle + OpposingLefts());
        group.ICUAdjSatA = satFlow / ((equivalent - 1) * leftShare + 1) / lanes;
        group.ICUPermRefTimeA =
            group.ICUAdjSatA != 0 ? TimeFor(laneVolume, group.ICUAdjSatA, group.ICUPedIntf) : TimeFor(volume, 0, 0);
        if (lanes > 1 && satFlow > 0)
            group.ICUPermRefTimeA = std::max(group.ICUPermRefTimeA, TimeFor(volume, satFlow, group.ICUPedIntf));
    }

    // The share of left turns on a single opposing lane: while they wait, ours can go.
    double OpposingLefts() const {
        const TSApproach* opposing = SApproach(group.GetNode(), OppositeApproach(approach.mApproachId));
        if (!opposing || opposing->ApproachLanesNumber() != 1) return 0;
        double left = 0, all = 0;
        ForEachLaneGroup(*opposing, [&](const TSLaneGroup& other) {
            all += other.ICUVolAdjusted;
            if (other.mLaneGroupDirection <= LN_LEFT_TURN) left += other.ICUVolAdjusted;
        });
        return all > 0 ? left / all : 0.5;
    }

    // Option B: left turns have a lane of their own, and two of them clear at the end of every green.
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
        group.ICUAdjSatB = volume > group.ICUVolSepLeft ? (lanes - 1) * group.ICUSatFlowSep / lanes : satFlow;
        group.ICUPermRefTimeB =
            satFlow != 0 ? TimeFor(volume - kTurnsAtTheEnd * group.ICUAdjSatB / cycle, satFlow, more) : TimeFor(volume, 0, 0);
    }

    // The through group speaks for its approach: the better option of the two, each by its slowest movement.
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
        group.ICUSplitRefSeperate = TimeFor(group.ICUVolSepLeft2, group.ICUSatFlowSep2, group.ICUPedIntf);
        approach.ICUSplitRefTime = std::max({approach.ICUSplitRefTime, group.ICUSplitRefSeperate, group.ICUSplitRefCombined});
        const bool unused = approach.ICUPedFreq == 0 && approach.ICUSplitRefTime == 0;
        approach.ICUSplitAdjRef = unused ? 0 : Adjusted(approach.ICUSplitRefTime);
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

// ---- splits ----

namespace {

// The phase whose length follows the group's demand.
const TSPhase* DemandedPhase(const TSLaneGroup& group, const TSTimePlan& plan) {
    const int extended = group.mExtendPhaseIdsBlock[0];
    if (const TSPhase* phase = extended > 0 ? plan.GetPhaseObject(extended) : nullptr) return phase;
    const int served = group.ProtPhases()[0] != 0 ? group.ProtPhases()[0] : group.PermPhases()[0];
    return served > 0 ? plan.GetPhaseObject(served) : nullptr;
}

// Delay on phases of more weight counts for more: their rate looks smaller.
int WeightedRate(int rate, const TSTimePlan& plan, const TSPhase& phase, const OptRunState& run) {
    if (!run.InOpt) return rate;
    int weight = 10; // tenths
    if (run.PhaseChoice == 2 && plan.IsRefPhase(phase.mPhaseId) && !plan.TimePlanControlTypeIsActuated()) weight = run.Weight;
    if (run.PhaseChoice == 3) weight = phase.mPhaseWeightDelay;
    return weight > 0 ? Round(rate * 10.0 / weight) : rate;
}

} // namespace

void TSLaneGroup::GetSplitReqd(TSplitReq& spltReq, int pass) {
    Calculate([&] { FindSplitRequirement(spltReq, pass); });
}

void TSLaneGroup::FindSplitRequirement(TSplitReq& spltReq, int pass) const {
    const TSTimePlan& plan = *SPlan();
    const TSPhase* phase = DemandedPhase(*this, plan);
    if (!phase) return;
    const bool listed = std::find(mLGPhaseIds.begin(), mLGPhaseIds.end(), phase->mPhaseId) != mLGPhaseIds.end();
    const int ownRate = listed ? capForPhase(phase->mPhaseId) : mLGPhaseSatFlowRate[0];
    const int rate = WeightedRate(ownRate, plan, *phase, CalcNetwork(GetLaneGroupNet()).mOptRun);
    if (rate <= 0) return;

    int volume = mLGTotalVolume;
    const bool single =
        mLGPhaseIds[1] == 0 && (mLGPhaseIds[0] == 0 || mLGFreeSatFlowRate <= 0) && (pass <= 1 || GetSatFlowRateRTOR() <= 0);
    if (!single && pass <= 1) {
        volume /= 2;
    } else if (!single) {
        TGreenFlowPattern greens;
        MakeGreenArray(greens);
        const int green = std::max<int>(phase->mExtendedSplit - phase->PhaseYelPlusRedTime() - mLostTimeAdjust, 0);
        if (const int all = greens.FindFlowPatternTotalVolume(); all > 0)
            volume = static_cast<int>(double(green) * rate / all * volume);
    }

    const int cycle = plan.mTimePlanCycle;
    auto& required = spltReq[phase->mPhaseId];
    const auto raise = [&](int level, int green) {
        const int split = std::min(GetLostTime10() + green + 10, cycle);
        required[level] = std::max<int>(required[level], split);
        return split;
    };
    raise(3, MulDiv(volume, cycle, rate));
    raise(2, MulDiv(MulChk(95, volume), cycle, MulChk(100, rate)));
    raise(1, MulDiv(MulChk(90, volume), cycle, MulChk(100, rate)));
    // Busier cycles: 0.6 and 1.6 standard deviations more arrivals.
    const int deviation10 = std::max(IntSqrt(MulDiv(volume, cycle, TFlowPattern::kVehicle) * 100), 5);
    raise(4, MulDiv(volume + MulDiv(deviation10, 2160, cycle), cycle, rate));
    const int busiest = raise(5, MulDiv(volume + MulDiv(deviation10, 5760, cycle), cycle, rate));
    required[6] = std::max<int>(required[6], 4 * busiest);
}

// ---- critical movements ----

// What the group would need of the time between every two transitions. The highest ratio makes it critical there.
void TSLaneGroup::calcVSRatios(std::vector<CriticalTransition>& transitions) {
    critLG.fill(false);
    TGreenFlowPattern greens;
    MakePhaseArrayHCM(greens, SIM_PROTECTED, true, true);
    const double protectedFlow = greens.FindFlowPatternTotalVolume();
    MakePhaseArrayHCM(greens, 2, true, true);
    const double flow = greens.FindFlowPatternTotalVolume();
    const auto ratio = [&](int kind, double served) {
        return flow > 0 && HCM_SatFlow[kind] > 0 ? HCM_Volume / HCM_SatFlow[kind] * served / flow : 0;
    };
    vsRatios[SIM_PROTECTED] = ratio(SIM_PROTECTED, protectedFlow);
    vsRatios[SIM_PERMITTED] = ratio(SIM_PERMITTED, flow - protectedFlow);

    constexpr int kGreenStarts = 25; // after a transition
    for (size_t i = 0; i < transitions.size(); ++i) {
        CriticalTransition& transition = transitions[i];
        const int start = transition.time, next = transitions[(i + 1) % transitions.size()].time;
        const int rate = greens.GetFlowRateAtTime(start + kGreenStarts);
        if (rate <= 0) continue;
        const int highest = std::max(greens.GetFlowRateAtTime(start), rate);
        const double needed = HCM_Volume / highest * greens.FlowVolumeBetweenTimes(start, next) / (flow > 0 ? flow : 1);
        if (needed <= transition.maxVS) continue;
        const bool wasGreen = greens.GetFlowRateAtTime(start + kGreenStarts - 1) > 0;
        const bool isProtected = highest == Round(HCM_SatFlow[SIM_PROTECTED]) && ProtPhases()[0] != 0;
        transition = {start, needed, wasGreen ? 0 : GetLostTime10(), this, isProtected ? SIM_PROTECTED : SIM_PERMITTED};
    }
}

// ---- trials ----

LaneGroupState::LaneGroupState(const TSLaneGroup& group)
    : block(group), flows(group), hcm(group),
      receivingLanes(group.mReceivingLanes), factors{group.mLaneWidthFactor, group.mHeavyVehFactor,    group.mApproachGradeFactor,
                                                     group.mParkingFactor,   group.mBusBlockingFactor, group.mAreaTypeFactor} {}

void LaneGroupState::RestoreTo(TSLaneGroup& group) const {
    static_cast<LaneGroupBlock&>(group) = block;
    static_cast<LaneGroupFlows&>(group) = flows;
    static_cast<LaneGroupHCM&>(group) = hcm;
    group.mReceivingLanes = receivingLanes;
    group.mLaneWidthFactor = factors[0];
    group.mHeavyVehFactor = factors[1];
    group.mApproachGradeFactor = factors[2];
    group.mParkingFactor = factors[3];
    group.mBusBlockingFactor = factors[4];
    group.mAreaTypeFactor = factors[5];
}

namespace {

double RatioNow(const TSLaneGroup& group) {
    DelayInfo info;
    group.CalcVCRatioAct(info);
    return info.x;
}

// The ratio that a lane would have if only the turning volume used it; the movements from `first` to `last` go elsewhere.
double RatioOfTurnLane(TSLaneGroup& group, int volume, int first, int last) {
    const struct Trial {
        explicit Trial(TSLaneGroup& g) : group(g), before(g) {}
        ~Trial() { before.RestoreTo(group); }
        TSLaneGroup& group;
        const LaneGroupState before;
    } trial(group);
    group.mLGTotalVolume = volume;
    for (int movement = first; movement <= last; ++movement) group.mAssignedSharedVolumes[movement] = 0;
    group.mLaneGroupLanesNumber = 1;
    group.CalcAdjustedSat(3);
    group.UpdateLGPhases();
    return RatioNow(group);
}

} // namespace

int TSLaneGroup::CheckForDefactoLane(bool& bLeft, bool& bRight) {
    bLeft = bRight = false;
    const double present = RatioNow(*this);
    int result = Round(100 * present);
    if (mLaneGroupLanesNumber <= 1 || mAssignedSharedVolumes[mLaneGroupDirection] == TotalAssignedLGVolume()) return result;
    const auto isTurnLane = [present](double ratio) { return ratio > 0.85 && ratio > present + 0.02; };

    TCLaneGroup* farthest = nullptr;
    if (const int volume = laneGrpVolR(farthest); volume > 0)
        if (const double ratio = RatioOfTurnLane(*this, volume, LN_U_TURN, mLaneGroupDirection); isTurnLane(ratio)) {
            result = Round(100 * ratio);
            bRight = true;
        }
    if (const int volume = laneGrpVolL(farthest); volume > 0)
        if (const double ratio = RatioOfTurnLane(*this, volume, mLaneGroupDirection, LN_RIGHT_TURN_2); isTurnLane(ratio)) {
            result = std::max(result, Round(100 * ratio));
            bLeft = true;
        }
    return result;
}
