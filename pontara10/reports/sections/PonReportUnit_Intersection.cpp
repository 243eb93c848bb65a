#include "IntersectionRows.h"
#include "PonGrapHelpUnit.h"
#include "PonReportUnit.h"

void TReportWriter::DoIntReport(TReportType report, TCNode& node) {
    constexpr auto kAllButDetectors = TRowSkipOptions::FromBits((1u << roDetect1) - 1);
    const TReportOptions options = FReportInfo.FIntReportOptions[report];
    BeginSection(node, ReportTitle(report));
    DoSetupColumns(report, options, node);
    auto columns = Columns<IntersectionColumn>();
    for (IntersectionColumn& column : columns) column.options = options;

    TRowSkipOptions groupsInUse = UsedRowOptions(node);
    if (!options.Has(irSkipUnused)) groupsInUse += kAllButDetectors;
    AddTable(FReportImage, IntersectionRows(options, node, groupsInUse), columns);
    WriteIntSummary(options, node);
    FinishIntReport(report, node);
}

void TReportWriter::WriteIntSummary(TReportOptions options, TCNode& node) {
    const bool timing = options.HasAny({irLOS, irTimingInputs, irVCDelay, irActuatedInputs});
    const bool delays = options.HasAny({irLOS, irVCDelay});
    TSSignal* signal = AsSignal(&node);
    TSTimePlan* plan = signal ? signal->SPlan() : nullptr;
    const auto add = [this](const std::string& line) { FReportImage.AddLine(line); };

    FReportImage.AddLine("Intersection Summary", lfNewSection);
    if (options.Has(irLaneInputs)) add(node.bCBD ? "Area Type:\tCBD" : "Area Type:\tOther");
    if (plan && timing) {
        add("Cycle Length: " + TenthsToStr(plan->mTimePlanCycle));
        add("Actuated Cycle Length: " + TenthsToStr(plan->GetAvarageActCycle()));
        if (!RunsFree(*plan)) add(BuildOffsetText(*plan));
    }
    if (plan && options.Has(irTimingInputs))
        add("Natural Cycle: " + TenthsToStr(plan->mNaturalCycle));
    if (timing) add(std::string("Control Type: ") + ControlTypeName(node));
    if (plan && delays) {
        double delay = 0;
        std::string level;
        signal->GetIntLOS(delay, level);
        add("Maximum v/c Ratio: " + FloatToStrErr(2, plan->findMaxVC()));
        add("Intersection Signal Delay: " + FloatToStrErr(1, delay) +
            "\t\t\t\t\tIntersection LOS: " + level);
    }
    if (delays) {
        add(IcuLine(node, "Intersection Capacity Utilization ", "\t\t\t\tICU Level of Service "));
        add("Analysis Period (min) " + IntToAnsiStr(Net().mAnalysisPeriodMins));
    }
    if (plan && RunsFree(*plan) && options.Has(irActuatedGreens))
        for (int s = kScenarios; s >= 1; --s)
            add(IntToAnsiStr(PercentileOf(s)) +
                "th %ile Actuated Cycle: " + TenthsToStr(plan->actCycles[s]));
    DoNodeDescription(node);
}

void TReportWriter::FinishIntReport(TReportType report, TCNode& node) {
    AddLegend(FReportImage, FFootNotes);
    if (node.IsSignal() && FReportInfo.FIntReportOptions[report].HasAny({irLOS, irTimingInputs}))
        FReportImage.nSplitPicRow = FReportImage.UsedRows();
    FReportImage.bDoColumnPic = true;
    RenderSection(node);
}

// The calculation of the left-turn factor writes its own steps into the column.
void TReportWriter::DoPermittedLeftWorksheet(TCNode& node) {
    constexpr const char* kLabels[] = {"Lane Group",
                                       "Cycle Length (s)",
                                       "Actual Green",
                                       "Eff. Green",
                                       "Opp. Eff. Green",
                                       "Lanes",
                                       "Opp. Lanes",
                                       "Adj. LT Flow",
                                       "Prop Left Turns",
                                       "Prop LT Opp.",
                                       "Adj. Opp. Flow",
                                       "Total Lost Time",
                                       "LTC",
                                       "Volc",
                                       "Rpo",
                                       "gf",
                                       "qro",
                                       "gq",
                                       "gu",
                                       "n",
                                       "PTHo",
                                       "EL1",
                                       "PL",
                                       "fmin",
                                       "fm",
                                       "EL2",
                                       "Gdiff",
                                       "fLT"};
    DoSetupColumns(rptLeft, {}, node);
    if (FReportImage.columns.empty()) return;
    BeginSection(node, "Supplemental Worksheet For Permitted Left Turns");
    DoSetupColumns(rptLeft, {}, node);
    for (const char* label : kLabels) FReportImage.AddRowString(label);
    FReportImage.SetSectionBottom();
    FReportImage.AddTabs();
    for (const MovementColumn& column : Columns()) {
        FReportImage.StartColumn();
        FReportImage.SetCurFirstRow();
        TSLaneGroup* lefts = nullptr;
        const LaneGroupState before(*column.group);
        column.group->CalcLeftFactor(&FReportImage, true,
                                     column.group->AssignedLeftVolumeProportion(lefts), false);
        before.RestoreTo(*column.group);
    }
    FReportImage.bDoColumnPic = true;
    RenderSection(node);
}
