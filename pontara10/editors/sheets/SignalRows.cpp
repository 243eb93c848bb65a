#include "SignalRows.h"
#include "PlanDrag.h"
#include "PonGrapHelpUnit.h"
#include "PonNodeSUnit.h"
#include "Prompts.h"
#include "TimingRules.h"

bool AtPhaseable(Cell c) {
    return c.node->IsSignal() &&
           (c.approachId >= kPedColumnId || (c.group && c.approach->IsPhaseable(c.movement)));
}

bool AtPedestrianPhase(Cell c) {
    return c.phase && c.phase->mIsPedestrianPhase;
}

TSPhase* PrimePhaseOf(Cell c) {
    if (!AtPhaseable(c)) return nullptr;
    const TSSignal& signal = *AsSignal(c.node);
    const int phase = signal.GetPrimePhaseId(c.approachId, c.movement).phase;
    return phase > 0 ? signal.SPlan()->GetPhaseObject(phase) : nullptr;
}

namespace {

bool AtPhaseableMovement(Cell c) {
    return c.group && AtPhaseable(c);
}

bool AtPhaseableLanes(Cell c) {
    return AtLanes(c) && AtPhaseable(c);
}

bool AtLeadLagPhase(Cell c) {
    return c.phase && HasLeadLagPartner(*c.node->Plan(), c.phase->mPhaseId);
}

CellValue ShowTurnType(Cell c) {
    constexpr int kNotApplicable = 6;
    const int type = AsSignal(c.node)->GetLaneGroupTurnType(c.approachId, c.movement);
    return type == kNotApplicable ? Blank() : TCSignal::TurnTypeName(type);
}

CellValue ShowPhases(Cell c, SIM_ProtPermPhaseType use) {
    const SIM_PhaseIdsBlock& phases =
        c.group ? c.group->mControlPhaseIds[use]
                : c.node->Plan()->mTimePlanPedHoldPhases[IsHoldColumnId(c.approachId)];
    return RedIf(
        AsSignal(c.node)->PhaseBlockConflicts(phases.ids.items, use, c.approachId, c.movement),
        PhaseListToStr(phases.ids.items, " "));
}

// They get a walk. Nobody but pedestrians calls a phase of their own, so without push buttons it
// comes in every cycle.
void StorePedestrianPhases(TSTimePlan& plan, const SIM_PhaseIdsBlock& phases) {
    NetTrans trans(plan.GetTimePlanNet());
    const SIM_PhaseIdsBlock former = plan.mTimePlanPedHoldPhases[0];
    plan.SetPedHoldPhases(0, phases);
    for (const int id : phases.ids) {
        TSPhase* phase = id > 0 ? plan.GetPhaseObject(id) : nullptr;
        if (!phase || PhaseIdsBlockHasId(former, id)) continue;
        phase->SetPhaseData(true, itPedPhase);
        const bool ownPhase = plan.GetLGList(id, {lglPerm, lglProt, lglByMove}).empty();
        if (ownPhase && phase->nNumPeds == 0 && phase->mPhaseRecall == NO_RECALL)
            phase->SetPhaseData(PED_RECALL, itRecall);
    }
    trans.end();
}

void StorePhases(Cell c, const Entry& entry, SIM_ProtPermPhaseType use) {
    SIM_ControlPhaseIds phases = c.group ? c.group->mControlPhaseIds : SIM_ControlPhaseIds{};
    if (!ReadPhaseList(entry.text, phases[use].ids.items)) return;
    if (c.group)
        c.group->SetPhases(phases[SIM_PROTECTED], phases[SIM_PERMITTED],
                           c.group->mIsFlashingYellowArrow);
    else if (IsHoldColumnId(c.approachId))
        c.node->Plan()->SetPedHoldPhases(1, phases[use]);
    else
        StorePedestrianPhases(*AsSignal(c.node)->SPlan(), phases[use]);
}

// ---- the phases that a movement's detectors serve ----

bool ConfirmExtendPhase() {
    return DontAskMessageDlg(
               "Detector Phase is not normally overridden.\n"
               "To change the phase for this movement, use the Permitted or Protected Phase row.\n"
               "Normally this field is only used for movements served by 2 or more phases.\n"
               "Press OK to continue.",
               mtInformation, mbOK | mbCancel, "ExtendPhase") == mrOk;
}

void RestoreDetectorPhases(Cell c) {
    if (c.group->IsExtendDefault() || !ConfirmExtendPhase()) return;
    const NodeEdit edit(*c.node, dirTiming);
    c.group->SetExtendPhases();
}

CellValue ShowDetectorPhases(Cell c) {
    const std::string phases = PhaseListToStr(c.group->mExtendPhaseIdsBlock.ids.items, " ");
    return RedIf(!c.group->IsExtendDefault(), phases.empty() ? "None" : phases);
}

void StoreDetectorPhases(Cell c, const Entry& entry) {
    if (entry.text.empty()) return RestoreDetectorPhases(c);
    SIM_PhaseIdsBlock phases{};
    if (!ReadPhaseList(entry.text, phases.ids.items) || !ConfirmExtendPhase()) return;
    for (int32_t& phase : phases.ids) phase = std::max(phase, 0); // no detector extends "Free"
    const NodeEdit edit(*c.node, dirTiming);
    c.group->mExtendPhaseIdsBlock = phases;
}

void StoreSwitchPhase(Cell c, const Entry& entry) {
    if (!ConfirmExtendPhase()) return;
    const NodeEdit edit(*c.node, dirTiming);
    c.group->mLGSwitchPhase = entry.value;
}

void StoreRecall(Cell c, const Entry& entry) {
    if (const std::optional<int> recall = RecallByName(entry.text))
        c.phase->SetPhaseData(*recall, itRecall);
}

} // namespace

namespace rows {

SheetRow TurnType() {
    return {.label = "Turn Type",
            .tip = "Left or Right Turn Treatment",
            .type = riComboDyn,
            .where = AtMovement,
            .show = ShowTurnType,
            .store =
                [](Cell c, const Entry& entry) {
                    AsSignal(c.node)->SetLaneGroupTurnType(c.approachId, c.movement, entry.text);
                },
            .offer = [](Cell c) { return TurnTypeChoices(c.movement); }};
}

SheetRow ProtectedPhases() {
    return {.label = "Protected Phases",
            .tip = "Enter Protected Phase Number(s) for movement",
            .type = riStringErr,
            .limits = {0, kPhaseListLength},
            .where = AtPhaseable,
            .show = [](Cell c) { return ShowPhases(c, SIM_PROTECTED); },
            .store = [](Cell c, const Entry& entry) { StorePhases(c, entry, SIM_PROTECTED); }};
}

SheetRow PermittedPhases() {
    return {.label = "Permitted Phases",
            .tip = "Enter Permitted Phase Number(s) for movement",
            .type = riStringErr,
            .limits = {0, kPhaseListLength},
            .where = AtPhaseableMovement,
            .show = [](Cell c) { return ShowPhases(c, SIM_PERMITTED); },
            .store = [](Cell c, const Entry& entry) { StorePhases(c, entry, SIM_PERMITTED); }};
}

SheetRow DetectorPhases() {
    return {.label = "Detector Phases",
            .tip = "Detector calls and extends these phase(s).",
            .type = riStringErr,
            .limits = {0, kPhaseListLength},
            .where = AtPhaseableMovement,
            .show = ShowDetectorPhases,
            .store = StoreDetectorPhases,
            .revert = RestoreDetectorPhases};
}

SheetRow SwitchPhase() {
    return {
        .label = "Switch Phase",
        .tip = "Alternate phase number to extend.",
        .type = riOverride,
        .limits = {0, kMaxPhaseId},
        .where = AtPhaseableMovement,
        .show = [](Cell c) { return RedIf(!c.group->IsExtendDefault(), c.group->mLGSwitchPhase); },
        .store = StoreSwitchPhase,
        .revert = RestoreDetectorPhases};
}

SheetRow LeadingDetector() {
    return {.label = "Leading Detector (ft)",
            .tip = "Leading Advanced Extension Detector to stop bar, in feet",
            .type = riNumber,
            .limits = {0, 900},
            .metric = {.label = "Leading Detector (m)",
                       .tip = "Leading Advanced Extension Detector to stop bar, in meters",
                       .decimals = 1,
                       .limits = {0, 2700}},
            .where = AtPhaseableLanes,
            .show = [](Cell c) { return c.group->mLeadingDetectorPositionPlusSize; },
            .store = itDetectMax};
}

SheetRow TrailingDetector() {
    return {
        .label = "Trailing Detector (ft)",
        .tip = "Distance of final detector to stop bar (ft), queue detectors excluded",
        .type = riNumber,
        .limits = {-10, 900},
        .metric = {.label = "Trailing Detector (m)",
                   .tip = "Trailing of final detector to stop bar (m), queue detectors excluded",
                   .decimals = 1,
                   .limits = {-2, 2700}},
        .where = AtPhaseableLanes,
        .show = [](Cell c) { return c.group->mTrailingDetectorPosition; },
        .store = itDetectLast};
}

SheetRow LostTimeAdjust() {
    return {.label = "Lost Time Adjust (s)",
            .tip = "Sum of Startup Lost time less Extension into Yellow time (s). (-5 to +3 s)",
            .type = riDecimal,
            .decimals = 1,
            .limits = {-50, 30},
            .where = AtPhaseableLanes,
            .show = [](Cell c) { return c.group->mLostTimeAdjust; },
            .store = itLostAdjust};
}

SheetRow MinimumInitial() {
    return {.label = "Minimum Initial (s)",
            .tip = "Minimum Initial Green Time, also called Minimum Green Time",
            .type = riDecimal,
            .decimals = 1,
            .limits = {10, 8400},
            .where = AtPhase,
            .show = [](Cell c) { return c.phase->mPhaseMinGreen; },
            .store = itMinGreen};
}

SheetRow MinimumSplit() {
    return {.label = "Minimum Split (s)",
            .tip = "Minimum Split (min green + Y + AR, or W + FDW + Y + AR) (3 to 50 s)",
            .type = riDecimal,
            .decimals = 1,
            .limits = {30, 8400},
            .where = AtPhase,
            .show = [](Cell c) { return c.phase->minSplit; },
            .store = itMinSplit,
            .floor = [](Cell c) { return SplitFloor(*c.phase); }};
}

SheetRow MaximumSplit() {
    return {.label = "Maximum Split (s)",
            .tip = "Maximum Split, includes Green+Y+AR",
            .type = riDecimal,
            .decimals = 1,
            .limits = {30, 30000},
            .where = AtPhase,
            .show = [](Cell c) { return c.phase->maxSplit; },
            .store = itmaxSplit,
            .floor = [](Cell c) { return std::max<int>(c.phase->minSplit, SplitFloor(*c.phase)); }};
}

SheetRow YellowTime() {
    return {.label = "Yellow Time (s)",
            .tip = "Yellow time for phase(s). (2 to 10 s)",
            .type = riDecimal,
            .decimals = 1,
            .limits = {20, 100},
            .where = AtPhase,
            .show = [](Cell c) { return c.phase->mPhaseYellowTime; },
            .store = ityellowTime};
}

SheetRow AllRedTime() {
    return {.label = "All-Red Time (s)",
            .tip = "All-Red time for phase(s). (0 to 120 s)",
            .type = riDecimal,
            .decimals = 1,
            .limits = {0, 1200},
            .where = AtPhase,
            .show = [](Cell c) { return c.phase->mPhaseAllRedtime; },
            .store = itAllRedTime};
}

SheetRow LaggingPhase() {
    return {.label = "Lagging Phase?",
            .tip = "Check On to have this phase come after its phase partner.",
            .type = riCheck,
            .where = AtLeadLagPhase,
            .show = [](Cell c) { return c.node->Plan()->GetLagging(c.phase->mPhaseId); },
            .store = itLagging};
}

SheetRow AllowLeadLagOptimize() {
    return {.label = "Allow Lead/Lag Optimize?",
            .tip = "Check on to allow Pontara to optimize phase order.",
            .type = riCheck,
            .where = AtLeadLagPhase,
            .show = [](Cell c) { return c.phase->bSwappable; },
            .store = itSwappable};
}

SheetRow PhaseWeight() {
    return {.label = "Optimize Phs Weights - Delays",
            .tip = "Optimize Phase Weights (Delays).",
            .type = riDecimal,
            .decimals = 1,
            .limits = {1, 50},
            .where = AtPhase,
            .show = [](Cell c) { return c.phase->mPhaseWeightDelay; },
            .store = itPhaseWeightDelay};
}

SheetRow VehicleExtension() {
    return {.label = "Vehicle Extension (s)",
            .tip = "Vehicle Extension or Maximum Gap (Time Detector extends green.)",
            .type = riDecimal,
            .decimals = 1,
            .limits = {2, 80},
            .where = AtPhase,
            .show = [](Cell c) { return c.phase->mVehicleExtension10; },
            .store = itMaxExt10};
}

SheetRow MinimumGap() {
    return {.label = "Minimum Gap (s)",
            .tip = "The gap time after reduction. Used with Volume-Density operation.",
            .type = riDecimal,
            .decimals = 1,
            .limits = {2, 80},
            .where = AtPhase,
            .show = [](Cell c) { return c.phase->mMinimumGap10; },
            .store = itMinExt10};
}

SheetRow TimeBeforeReduce() {
    return {.label = "Time Before Reduce (s)",
            .tip = "Time before gap time is reduced. Volume-Density operation",
            .type = riDecimal,
            .decimals = 1,
            .limits = {0, 1200},
            .where = AtPhase,
            .show = [](Cell c) { return c.phase->mTimeBeforeReduce; },
            .store = itTimeBeforeReduce};
}

SheetRow TimeToReduce() {
    return {.label = "Time To Reduce (s)",
            .tip = "Time to reduce gap to minimum. Volume-Density operation",
            .type = riDecimal,
            .decimals = 1,
            .limits = {0, 1200},
            .where = AtPhase,
            .show = [](Cell c) { return c.phase->mTimeToReduce; },
            .store = itTimeToReduce};
}

SheetRow RecallMode() {
    return {.label = "Recall Mode",
            .tip = "Determines if the phase will appear every cycle and for how long.",
            .type = riComboDyn,
            .where = AtPhase,
            .show = [](Cell c) { return RecallText(*c.node->Plan(), c.phase->mPhaseId); },
            .store = StoreRecall,
            .offer = [](Cell c) { return RecallChoices(*c.node->Plan(), c.phase->mPhaseId); }};
}

SheetRow WalkTime() {
    return {.label = "Walk Time (s)",
            .tip = "The time required for a pedestrian walk interval.",
            .type = riDecimal,
            .decimals = 1,
            .limits = {0, 900},
            .where = AtPedestrianPhase,
            .show = [](Cell c) { return c.phase->mWalkTime; },
            .store = itWalkTime};
}

SheetRow FlashDontWalk() {
    return {.label = "Flash Don't Walk (s)",
            .tip = "The time required for a pedestrian flashing don't walk interval.",
            .type = riDecimal,
            .decimals = 1,
            .limits = {0, 900},
            .where = AtPedestrianPhase,
            .show = [](Cell c) { return c.phase->mFlashDontWalkTime; },
            .store = itDontWalkTime};
}

SheetRow DualEntry() {
    return {.label = "Dual Entry?",
            .tip = "Check On, for this phase come on when servicing other ring.",
            .type = riCheck,
            .where = AtPhase,
            .show = [](Cell c) { return c.phase->mPhaseDualEntry; },
            .store = itDualEntry};
}

SheetRow FixedForceOff() {
    return {.label = "Fixed Force Off?",
            .tip = "Check if Force Off is fixed and uncheck if Force Off Floats.",
            .type = riCheck,
            .where = AtPhase,
            .show = [](Cell c) { return c.phase->mPhaseInhibitMax; },
            .store = itInhibitMax};
}

} // namespace rows
