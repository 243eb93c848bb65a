#include "PhaseSettings.h"
#include "GeneralInputs.h"
#include "PonNodeSUnit.h"
#include "SignalQuestions.h"
#include "TurnTypes.h"

namespace {

constexpr int kShortestMinGreen = 20; // tenths of a second
constexpr const char* kShortenWalkQuestion =
    "Pedestrian interval has to be less than phase max green. Press OK to reduce "
    "pedestrian interval to phase max green, Cancel to review.";
enum TimerSlot { PhaseSlot, LeftSlot, ThruSlot, RightSlot };

float Seconds(int tenths) {
    return static_cast<float>(tenths) / 10;
}

bool ServesApproach(const ApproachSlots& slots, int k, int phase) {
    const auto runs = [phase](const TCLaneGroup* group) {
        return group &&
               (group->HasPhase(phase, SIM_PROTECTED) || group->HasPhase(phase, SIM_PERMITTED));
    };
    return runs(slots.ColumnLeftLaneGroups[k]) || runs(slots.ColumnThruLaneGroups[k]) ||
           runs(slots.ColumnRightLaneGroups[k]);
}

// The plan's phase that the engine knows as this one; null where the engine is to have none.
const TCPhase* TimingOf(const ApproachSlots& slots, int phase) {
    if (GetPhaseLeftModeN(slots, phase).empty()) return nullptr;
    const int k = LookupLocalApproachIndex(phase);
    if (ServesApproach(slots, k, phase))
        return slots.ColumnApproaches[k]->Node().Plan()->GetCPhaseObject(phase);
    // The plan may know the green of a street that ends here by the number of its left turn.
    const TCLaneGroup* left = slots.IsStem(k) ? slots.ColumnLeftLaneGroups[k] : nullptr;
    return left ? SinglePrimePhase(*left) : nullptr;
}

// Tenths of a second. The plan may give the left turn of a stem a phase beside that of its street,
// and the shorter one of them goes on until the other ends.
int LongestGreen10(const ApproachSlots& slots, int phase, const TCPhase& timing) {
    return slots.IsStem(LookupLocalApproachIndex(phase))
               ? std::max(timing.mExtendedSplit - timing.PhaseYelPlusRedTime(), 0)
               : MaxGreen10(timing);
}

std::string CheckMinGreen(const ApproachSlots& slots, int phase, const TCPhase& timing) {
    if (timing.mPhaseMinGreen < kShortestMinGreen)
        return "Min green cannot be less than 2 seconds, (Phase " + std::to_string(phase) + ").";
    return timing.mPhaseMinGreen > LongestGreen10(slots, phase, timing)
               ? "Min green cannot be greater than Max Green."
               : "";
}

bool WalkOutlastsGreen(const ApproachSlots& slots, int phase, const TCPhase& timing) {
    return !IsLeftMovement(phase) && PedGreen10(timing) > LongestGreen10(slots, phase, timing);
}

bool Leads(const TCTimePlan& plan, int first, int second) {
    if (!plan.GetCPhaseObject(first) || !plan.GetCPhaseObject(second)) return true;
    for (const auto& barrier : plan.mTimePlaneBarRingPosPhases)
        for (const auto& ring : barrier)
            for (const int phase : ring)
                if (phase == first || phase == second) return phase == first;
    return true;
}

int TimerOf(const TCTimePlan& plan, int phase) {
    const int left = IsLeftMovement(phase) ? phase : phase - 1, thru = left + 1;
    if (Leads(plan, left, thru)) return phase;
    return phase == left ? thru : left;
}

} // namespace

int MaxGreen10(const TCPhase& phase) {
    return std::max(phase.GetGreen(), 0);
}

int PedGreen10(const TCPhase& phase) {
    return phase.mIsPedestrianPhase ? phase.mWalkTime + phase.mFlashDontWalkTime : 0;
}

TCPhase* SinglePrimePhase(const TCLaneGroup& group) {
    const auto& node = static_cast<const TSSignal&>(group.GetNode());
    const TSSignal::PrimePhase prime =
        node.GetPrimePhaseId(group.mLaneGroupApproachId, group.mLaneGroupDirection);
    return prime.single && prime.phase > 0 ? node.Plan()->GetCPhaseObject(prime.phase) : nullptr;
}

template <class E> std::string PhaseSettings<E>::GetPhaseSettings(const SignalReading<E>& reading) {
    for (int phase = 1; phase <= kNemaPhases; ++phase) {
        const TCPhase* timing = TimingOf(reading.slots, phase);
        if (!timing) continue;
        if (std::string message = CheckMinGreen(reading.slots, phase, *timing);
            !message.empty() && !reading.caller.IsModel())
            return message;
        if (WalkOutlastsGreen(reading.slots, phase, *timing) && !MayShortenWalk(reading))
            return "Pedestrian Green has to be less than Phase Max Green.";
        ReadPhase(reading, phase, *timing);
    }
    AssignTimers(reading);
    JoinSharedLeftTurns(reading);
    return {};
}

template <class E>
bool PhaseSettings<E>::viewmodelDoGetPhaseSettings(const TSSignal& currentNode,
                                                   std::string& aDlgMsg) {
    if (!currentNode.Plan()) {
        aDlgMsg = "Time Plan not provided";
        return false;
    }
    ApproachSlots slots;
    aDlgMsg = slots.IdentifyApproachesAndLaneGroupsAtCurrentIntersection(currentNode, kMethodOf<E>);
    for (int phase = 1; aDlgMsg.empty() && phase <= kNemaPhases; ++phase) {
        const TCPhase* timing = TimingOf(slots, phase);
        if (!timing) continue;
        aDlgMsg = CheckMinGreen(slots, phase, *timing);
        if (aDlgMsg.empty() && WalkOutlastsGreen(slots, phase, *timing) &&
            !(currentNode.*E::fields.approved.reducedPedGreen))
            aDlgMsg = kShortenWalkQuestion;
    }
    return aDlgMsg.empty();
}

template <class E> bool PhaseSettings<E>::MayShortenWalk(const SignalReading<E>& reading) {
    uint8_t& approved = reading.node.*E::fields.approved.reducedPedGreen;
    if (approved || reading.caller.IsModel()) return true;
    if (!reading.caller.MayAsk()) return E::is6th;
    if (!E::is6th && !UserAgrees(kShortenWalkQuestion)) return false;
    approved = true;
    reading.node.GetNodeNet().mNetworkIsChanged = true;
    return true;
}

template <class E>
void PhaseSettings<E>::ReadPhase(const SignalReading<E>& reading, int phase,
                                 const TCPhase& timing) {
    auto& in = reading.parameters;
    const bool isLeft = IsLeftMovement(phase);
    const int maxGreen = LongestGreen10(reading.slots, phase, timing);
    in.PhasePassTimeN[1][phase] = Seconds(timing.mVehicleExtension10);
    in.PhaseMaxGreenN[1][phase] = Seconds(maxGreen);
    in.PhaseMinGreenN[1][phase] = Seconds(timing.mPhaseMinGreen);
    in.PhaseYellowN[1][phase] = Seconds(timing.mPhaseYellowTime);
    in.PhaseRedClearN[1][phase] = Seconds(timing.mPhaseAllRedtime);
    if constexpr (E::is6th) in.PhaseIntergreenN[1][phase] = Seconds(timing.PhaseYelPlusRedTime());
    in.PhasePedGreenN[1][phase] = isLeft ? 0 : Seconds(std::min(PedGreen10(timing), maxGreen));

    const int recall = reading.node.Plan()->GetRecall(timing.mPhaseId);
    in.PhaseRecall2MaxN[1][phase] = recall == MAX_RECALL || (recall >= COORD_RECALL && !isLeft);
    in.PhaseRecall2PedN[1][phase] = recall == PED_RECALL;
    in.PhaseRecallOnN[1][phase] = timing.mPhaseRecall == MIN_RECALL;
    in.PhaseDualEntryN[1][phase] = timing.mPhaseDualEntry != 0;

    const TCLaneGroup* left = reading.slots.ColumnLeftLaneGroups[LookupLocalApproachIndex(phase)];
    const int leftType = left ? TurnTypeOf(*left) : PROHIB_TURN_TYPE;
    in.PhaseDallasN[1][phase] = leftType == D_PERM_TURN_TYPE || leftType == D_PERM_PROT_TURN_TYPE;
}

template <class E> void PhaseSettings<E>::AssignTimers(const SignalReading<E>& reading) {
    const TCTimePlan& plan = *reading.node.Plan();
    auto& timers = reading.parameters.TimerPhaseAssign[1];
    for (const int k : kLocalApproaches) {
        const int left = LeftMovement(k), thru = ThruMovement(k);
        const auto runThru = [&](int timer) {
            timers[timer][PhaseSlot] = timers[timer][ThruSlot] = thru;
            timers[timer][RightSlot] = RightMovement(k);
        };
        const auto runAll = [&](int timer) {
            runThru(timer);
            timers[timer][LeftSlot] = left;
        };
        const LeftModes modes = GetCurrentMovementLeftMode(reading.slots, k);
        if (!reading.slots.ColumnApproaches[k] || reading.slots.IsLocalApproachSplit(k)) {
            runAll(std::min(left, thru)); // in ring 1, where it follows or precedes its opposite
        } else if (!modes.left.empty()) {
            runThru(TimerOf(plan, thru));
            timers[TimerOf(plan, left)][PhaseSlot] = timers[TimerOf(plan, left)][LeftSlot] = left;
        } else if (!modes.thru.empty()) {
            runAll(TimerOf(plan, thru));
        }
    }
}

// A protected and permitted left turn without a lane belongs to the timer of the lanes that it
// shares.
template <class E> void PhaseSettings<E>::JoinSharedLeftTurns(const SignalReading<E>& reading) {
    auto& in = reading.parameters;
    auto& timers = in.TimerPhaseAssign[1];
    for (const int k : kLocalApproaches) {
        const int left = LeftMovement(k), own = TimerOf(*reading.node.Plan(), left);
        if (!(in.PhaseLeftModeN[1][left] == kProtectedPermittedMode) ||
            in.IntLanesN[1][left] >= 1 || timers[own][LeftSlot] != left)
            continue;
        const int shared = TimerOf(*reading.node.Plan(), ThruMovement(k));
        if (timers[shared][ThruSlot] != ThruMovement(k)) continue;
        timers[shared][LeftSlot] = left;
        timers[own][PhaseSlot] = timers[own][LeftSlot] = 0;
        in.TimerProtPermWithShared[1][shared] = own;
    }
}

template class PhaseSettings<Hcm2010>;
template class PhaseSettings<Hcm6th>;
