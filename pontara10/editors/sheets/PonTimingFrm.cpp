#include "PonTimingFrm.h"
#include "CommonRows.h"
#include "PonGrapHelpUnit.h"
#include "PonNetworkSUnit.h"
#include "PonNodeEditFrm.h"
#include "PonNodeSUnit.h"
#include "SignalRows.h"
#include "TimingResultRows.h"
#include "TimingRules.h"

namespace {

// ---- a signal ----

bool AtProtectedPermittedLeft(Cell c) {
    return c.group && AtPhaseable(c) && TCTimePlan::FlashingYellowArrowAllowed(c.movement) &&
           c.group->ProtPhases()[0] > 0 && c.group->PermPhases()[0] > 0;
}

void StoreFlashingYellow(Cell c, const Entry& entry) {
    TSTimePlan& plan = *AsSignal(c.node)->SPlan();
    int32_t bits = plan.mFlashingYellowArrowBits;
    TCTimePlan::SetFlashingYellowArrow(c.approachId, c.movement, bits, entry.value != 0);
    plan.SetTimePlanData(bits, itFlashingYellowArrow);
}

constexpr RowLimits kTotalSplitLimits{30, 30000};

int TotalSplitOf(Cell c) {
    const TSTimePlan& plan = *AsSignal(c.node)->SPlan();
    if (c.group) return plan.GetMaxSplit(c.group->ProtPhases(), c.group->PermPhases());
    return plan.GetMaxSplit(plan.mTimePlanPedHoldPhases[IsHoldColumnId(c.approachId)], {});
}

// Only the prime phase changes; the movement's other phases keep this much.
int SplitOfOtherPhases(Cell c) {
    return TotalSplitOf(c) - PrimePhaseOf(c)->maxSplit;
}

int LeastTotalSplit(Cell c) {
    const TSPhase& prime = *PrimePhaseOf(c);
    return std::max<int>(prime.minSplit, SplitFloor(prime)) + SplitOfOtherPhases(c);
}

void StoreTotalSplit(Cell c, const Entry& entry) {
    const bool percent = entry.text.find('%') != std::string::npos;
    const int64_t total =
        percent ? int64_t{entry.value} * c.node->Plan()->mTimePlanCycle / 1000 : entry.value;
    const auto limited =
        static_cast<int>(std::clamp<int64_t>(total, kTotalSplitLimits.min, kTotalSplitLimits.max));
    PrimePhaseOf(c)->SetPhaseData(limited - SplitOfOtherPhases(c), itmaxSplit);
}

SheetRows SignalSettingRows() {
    SheetRow minimumSplit = rows::MinimumSplit();
    minimumSplit.tip = "Minimum Split (min green + Y + AR, or W + FDW + Y + AR) (3 to 840 s)";
    return {
        rows::TurnType(),
        rows::ProtectedPhases(),
        rows::PermittedPhases(),
        {.label = "Permitted Flashing Yellow",
         .tip = "Check to allow Permitted Flashing Yellow",
         .type = riCheck,
         .where = AtProtectedPermittedLeft,
         .show =
             [](Cell c) {
                 return c.node->Plan()->GetFlashingYellowArrow(c.approachId, c.movement);
             },
         .store = StoreFlashingYellow},
        rows::DetectorPhases(),
        rows::SwitchPhase(),
        rows::LeadingDetector(),
        rows::TrailingDetector(),
        rows::MinimumInitial(),
        minimumSplit,
        {.label = "Total Split (s)",
         .tip = "Sum of Maximum Splits for movement, includes Y+AR (3 to 840 s)",
         .type = riPercentOK,
         .decimals = 1,
         .limits = kTotalSplitLimits,
         .where = [](Cell c) { return PrimePhaseOf(c) != nullptr; },
         .show = TotalSplitOf,
         .store = StoreTotalSplit,
         .floor = LeastTotalSplit},
        rows::YellowTime(),
        rows::AllRedTime(),
        rows::LostTimeAdjust(),
        rows::LaggingPhase(),
        rows::AllowLeadLagOptimize(),
        rows::RecallMode(),
        rows::SpeedLimit(),
    };
}

// ---- signs ----

SheetRow SignControl() {
    return {.label = "Sign Control",
            .tip = "Sign Control for unsignalized intersection approach.",
            .type = riCombo,
            .choices = {"Free", "Stop", "Yield"},
            .where = AtMainMovement,
            .show = [](Cell c) { return static_cast<int>(c.approach->mApproachUnsigType); },
            .store = itUnsig};
}

SheetRows StopSettingRows() {
    SheetRow median = rows::MedianWidth();
    median.tip = "Width of median (left lanes are in median) (0 to 100 ft)";
    median.metric.tip = "Width of median (left lanes are in median) (0.0 to 30.0 m)";
    return {SignControl(), median, rows::TwoWayLeftTurnLane(), rows::RightTurnChannelized()};
}

SheetRows RoundaboutSettingRows() {
    return {
        SignControl(),
        {.label = "Max Exit Lanes",
         .tip = "Maximum number of exit lanes",
         .type = riNumber,
         .limits = {1, 3},
         .where = AtMainMovement,
         .show = [](Cell c) { return c.approach->mRoundaboutMaxExitLaneId + 1; },
         .store = [](Cell c,
                     const Entry& entry) { c.approach->SetData(entry.value - 1, itExitlanes); }},
        rows::RightTurnChannelized(),
    };
}

const char* WhyNotAnalysed(eUnsigType type) {
    switch (type) {
    case uTooMany: return "Too many legs for unsignalized analysis.";
    case uInvalidSign: return "Invalid sign control for unsignalized analysis.";
    case uTooManyLanes: return "Too many lanes for unsignalized analysis.";
    default: return nullptr;
    }
}

const char* TitleFor(const TCNode& node) {
    if (node.IsSignal()) return "TIMING SETTINGS";
    return node.GetControlType() == CIRCLE_CONTROLLER_TYPE ? "SIGNING SETTINGS"
                                                           : "HCM 2000 SIGNING SETTINGS";
}

} // namespace

TTimingWnd::TTimingWnd(IMainWindow& main)
    : SignalGridSheet(main, "TTimingWnd", "TIMING SETTINGS", new TNodeEditWnd(main)) {}

void TTimingWnd::Calculate() {
    SignalGridSheet::Calculate();
    const TCUnsig* analysed = mPropFormNetwork->UnsignalisedResults(*Node());
    mStopType = analysed ? analysed->UNS_IntType : uCircle;
    mPropSheet->SetCells(0, 0, TitleFor(*Node()));
}

SheetRows TTimingWnd::Rows() const {
    const SheetRows common = {rows::Lanes(), rows::TrafficVolume(), rows::FutureVolume()};
    if (TSSignal* signal = AsSignal(Node()))
        return Joined({common, SignalSettingRows(), SignalResultRows(*signal)});
    if (Node()->GetControlType() == CIRCLE_CONTROLLER_TYPE)
        return Joined({common, RoundaboutSettingRows()});
    return Joined({common, StopSettingRows(), StopControlRows(mStopType)});
}

void TTimingWnd::Filled() {
    SignalGridSheet::Filled();
    if (const char* reason = WhyNotAnalysed(mStopType)) {
        Main.DoSetStatus(reason, clRed);
        mPropFormError = reason;
    }
}
