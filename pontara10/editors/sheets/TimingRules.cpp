#include "TimingRules.h"
#include "ActivityLog.h"
#include "PonGrapHelpUnit.h"
#include "PonNodeSUnit.h"

std::vector<std::string> TurnTypeChoices(int movement) {
    if (movement >= LN_RIGHT_TURN)
        return {"Perm", "Reserved", "Prot", "pm+ov", "pt+ov", "Over", "Free"};
    return {"Split", "Perm", "Prot", "pm+pt", "Reserved", "D.Pm", "D.P+P"};
}

std::vector<std::string> OffsetReferenceNames() {
    return {"Begin of Green", "Begin of Yellow", "Begin of Red", "TS2 - 1st Green", "170 style"};
}

std::vector<std::string> YieldPointNames() {
    return {"Single", "Flexible", "By Phase"};
}

std::string RecallText(const TCTimePlan& plan, int phase) {
    return TCPhase::RecallName(plan.GetRecall(phase));
}

std::vector<std::string> RecallChoices(const TCTimePlan& plan, int phase) {
    if (plan.GetRecall(phase) >= COORD_RECALL) return {"C-Max", "C-Min"};
    return {"None", "Min", "Ped", "Max"};
}

std::optional<int> RecallByName(const std::string& name) {
    for (int recall = NO_RECALL; recall <= COORD_MIN_RECALL; ++recall)
        if (name == TCPhase::RecallName(recall)) return recall;
    return std::nullopt;
}

int SplitFloor(const TCPhase& phase) {
    const int crossing = phase.mIsPedestrianPhase ? phase.mWalkTime + phase.mFlashDontWalkTime : 0;
    return phase.PhaseYelPlusRedTime() + std::max<int>(phase.mPhaseMinGreen, crossing);
}

bool ReadPhaseList(const std::string& text, std::span<int32_t> phases) {
    for (std::string rest = text, word; !rest.empty();) {
        NextToken(rest, word, " +,");
        const auto begins = [&](std::string_view whole) {
            return SameText(whole.substr(0, word.size()), word);
        };
        const bool number =
            word.size() <= 2 && word.find_first_not_of("0123456789") == std::string::npos;
        if (number ? StrToIntLoose(word) <= kMaxPhaseId : begins("Free") || begins("None"))
            continue;
        return false;
    }
    StrToPhaseList(text, phases);
    return true;
}

namespace {

void AddWarnings(TSSignal& signal, PlanWarnings& warnings) {
    ForEachLaneGroup(signal, [&](TSLaneGroup& group) {
        const int approach = group.mLaneGroupApproachId, movement = group.mLaneGroupDirection;
        if (group.LaneGroupApproach().IsPhaseable(movement))
            for (const SIM_ProtPermPhaseType use : {SIM_PROTECTED, SIM_PERMITTED})
                warnings.conflict |= signal.PhaseBlockConflicts(
                    group.mControlPhaseIds[use].ids.items, use, approach, movement);
        if (group.mLGTotalVolume <= 0) return;
        DelayInfo delays;
        group.CalcVCRatioAct(delays);
        bool left = false, right = false;
        const int percent = delays.x < 0 ? -1 : group.CheckForDefactoLane(left, right);
        warnings.capacity |= percent < 0 || percent >= 100;
    });
}

} // namespace

PlanWarnings WarningsOf(TSSignal& signal) {
    PlanWarnings warnings;
    for (int id = 1; id <= kMaxPhaseId; ++id)
        if (const TCPhase* phase = signal.Plan()->GetCPhaseObject(id))
            warnings.minimum |=
                phase->maxSplit < phase->minSplit || phase->minSplit < SplitFloor(*phase);
    AddWarnings(signal, warnings);
    return warnings;
}

PlanWarnings WarningsOfPlan(TSSignal& signal) {
    PlanWarnings warnings = WarningsOf(signal);
    for (TSSignal* other : signal.SPlan()->Signals())
        if (other != &signal) AddWarnings(*other, warnings);
    return warnings;
}

bool RefusedAsLocked(const TCNode* node) {
    if (!node || !node->Plan() || !node->Plan()->mTimePlanIsLocked) return false;
    AddToActivityLog("Timing", "Timings locked, value can't be changed");
    return true;
}
