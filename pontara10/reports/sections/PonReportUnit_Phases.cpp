// A timing plan phase by phase, as it is entered into a controller.
#include "ForceOffs.h"
#include "PonGrapHelpUnit.h"
#include "PonReportUnit.h"

namespace {

struct PhaseColumn {
    const TSTimePlan& plan;
    const TSPhase& phase;

    int Number() const { return phase.mPhaseId; }
    bool ServesPedestrians() const { return phase.mIsPedestrianPhase; }
    std::string InCycle(int time) const { return TenthsToStr(ModCycle(time, plan.mTimePlanCycle)); }
    std::string Local(int time) const { return InCycle(time - plan.GetTimePlanOffset()); }
    std::pair<std::string, int> MovementAndNode() const {
        int node = 0;
        std::string movement = plan.PhaseStr(Number(), node);
        return {movement, node};
    }
};

std::string SplitShare(PhaseColumn& c) {
    return c.plan.mTimePlanCycle > 0
               ? Tenths(MulDiv(c.phase.maxSplit, 1000, c.plan.mTimePlanCycle)) + "%"
               : "";
}

std::vector<TableRow<PhaseColumn>> PhaseRows(bool sharedPlan) {
    using Column = PhaseColumn;
    const auto time = [](int16_t PhaseBlock::*field) {
        return [=](Column& c) { return TenthsToStr(c.phase.*field); };
    };
    return {
        {"Phase Number", [](Column& c) { return Whole(c.Number()); }},
        {.label = "Node Number",
         .cell = [](Column& c) { return Whole(c.MovementAndNode().second); },
         .shown = sharedPlan},
        {"Movement", [](Column& c) { return c.MovementAndNode().first; }},
        {"Lead/Lag", [](Column& c) { return LeadOrLag(c.plan, c.Number()); }},
        {"Lead-Lag Optimize", [](Column& c) { return LeadLagOptimised(c.plan, c.Number()); }},
        {"Recall Mode", [](Column& c) { return RecallOf(c.plan, c.Number()); }},
        {"Maximum Split (s)", time(&PhaseBlock::maxSplit)},
        {"Maximum Split (%)", SplitShare},
        {"Minimum Split (s)", time(&PhaseBlock::minSplit)},
        {"Yellow Time (s)", time(&PhaseBlock::mPhaseYellowTime)},
        {"All-Red Time (s)", time(&PhaseBlock::mPhaseAllRedtime)},
        {"Minimum Initial (s)", time(&PhaseBlock::mPhaseMinGreen)},
        {"Vehicle Extension (s)", time(&PhaseBlock::mVehicleExtension10)},
        {"Minimum Gap (s)", time(&PhaseBlock::mMinimumGap10)},
        {"Time Before Reduce (s)", time(&PhaseBlock::mTimeBeforeReduce)},
        {"Time To Reduce (s)", time(&PhaseBlock::mTimeToReduce)},
        {"Walk Time (s)", time(&PhaseBlock::mWalkTime), &Column::ServesPedestrians},
        {"Flash Don't Walk (s)", time(&PhaseBlock::mFlashDontWalkTime), &Column::ServesPedestrians},
        {"Dual Entry", [](Column& c) { return YesNo(c.phase.mPhaseDualEntry); }},
        {"Inhibit Max", [](Column& c) { return YesNo(c.phase.mPhaseInhibitMax); }},
        {"Start Time (s)", time(&PhaseBlock::mPhaseOffset)},
        {"End Time (s)", [](Column& c) { return c.InCycle(c.phase.GetExtendedSplitFinishTime()); }},
        {"Yield/Force Off (s)", [](Column& c) { return TenthsToStr(ForceOff(c.phase)); }},
        {"Yield/Force Off 170(s)", [](Column& c) { return TenthsToStr(ForceOff170(c.phase)); }},
        {"Local Start Time (s)", [](Column& c) { return c.Local(c.phase.mPhaseOffset); }},
        {"Local Yield (s)", [](Column& c) { return c.Local(ForceOff(c.phase)); }},
        {"Local Yield 170(s)", [](Column& c) { return c.Local(ForceOff170(c.phase)); }}};
}

} // namespace

void TReportWriter::DoTimingReport(TCNode& node) {
    if (PrintsUnderAnotherNode(node)) return;
    const TSTimePlan& plan = *AsSignal(&node)->SPlan();
    BeginSection(node, "Timing Report, Sorted By Phase");
    FReportImage.bPhaseReport = FReportImage.bDoColumnPic = true;
    DoSetupColumns(rptPhase, {}, node);
    std::vector<PhaseColumn> columns;
    for (const ReportColumn& column : FReportImage.columns)
        columns.push_back({plan, *plan.GetPhaseObject(column.mReportColumnParam)});
    AddTable(FReportImage, PhaseRows(plan.mTimePlanNodeNumber > 1), columns);

    const std::string toFigure = "\t" + ColumnEnds(3);
    FReportImage.AddLine("Intersection Summary", lfNewSection);
    FReportImage.AddLine("Cycle Length" + toFigure + TenthsToStr(plan.mTimePlanCycle));
    FReportImage.AddLine("Control Type" + toFigure + ControlTypeName(node));
    FReportImage.AddLine("Natural Cycle" + toFigure + TenthsToStr(plan.mNaturalCycle));
    if (!RunsFree(plan)) FReportImage.AddLine(BuildOffsetText(plan));
    FReportImage.nSplitPicRow = FReportImage.UsedRows();
    RenderSection(node);
}
