// Measures of effectiveness, summed up from lane groups to the whole network.
#include "PonGrapHelpUnit.h"
#include "PonReportUnit.h"

namespace {

using ByApproach = IndexedArray<MoeSum, 1, 9>;

// Where an arterial bends, its diagonal approaches count for the busier of the directions beside
// them.
void FoldDiagonals(ByApproach& directions) {
    constexpr int kPasses = 3;
    for (int pass = 0; pass < kPasses; ++pass)
        for (int d = 1; d <= 9; ++d) {
            MoeSum &own = directions[d], &next = directions[RotateApproach(d, 1)],
                   &before = directions[RotateApproach(d, -1)];
            MoeSum& busier = next.unVolume > before.unVolume ? next : before;
            if (own.unVolume > 0 && next.unVolume != before.unVolume &&
                busier.unVolume > own.unVolume)
                busier.Add(std::exchange(own, {}));
        }
}

MoeTable ArterialTable(const std::string& title, ByApproach directions) {
    FoldDiagonals(directions);
    MoeTable table{MoeTableKind::Directions, title};
    MoeSum total;
    for (int place = 1; place <= 9; ++place) {
        const int d = ApproachIdAtColumn(place);
        if (directions[d].unVolume <= 0 && directions[d].leftOut.empty()) continue;
        table.columns.push_back({kApproachNames[d], directions[d]});
        total.Add(directions[d]);
    }
    table.columns.push_back({"All", total});
    return table;
}

} // namespace

void TReportWriter::PrintMOETable(TReportType report, MoeTable table) {
    table.kind == MoeTableKind::LaneGroups ? FPrintContext->StdTabs() : FPrintContext->WideTabs();
    FPrintContext->SelectFont(FReportInfo, kBodyFont);
    table.Fill(FReportImage, *FPrintContext, FReportInfo.FMOEReportOptions[report],
               Net().mIsMetric);
    Render();
}

void TReportWriter::PrintIntersectionMOEs(TReportType report, const TCNode& node,
                                          const std::vector<ApproachMeasures>& approaches) {
    const EnumSet<MoeDetail> detail = FReportInfo.FMOEReportDetail[report];
    MoeTable byGroup{MoeTableKind::LaneGroups, node.GetIntNameEx(true)},
        byApproach{MoeTableKind::Approaches, byGroup.title};
    for (const ApproachMeasures& measures : approaches) {
        const int d = measures.approach.mApproachId;
        for (const auto& [movement, moe] : measures.byMovement)
            byGroup.columns.push_back({MovementName(d, movement), moe});
        if (detail.Has(MoeDetail::Approach) && measures.total.unVolume > 0)
            byApproach.columns.push_back({kApproachNames[d], measures.total});
    }
    const bool groupTable = detail.Has(MoeDetail::LaneGroup);
    const bool approachTable =
        detail.Has(MoeDetail::Approach) || (detail.Has(MoeDetail::Intersection) && !groupTable);
    if (detail.Has(MoeDetail::Intersection))
        (approachTable ? byApproach : byGroup).columns.push_back({"All", TotalOf(approaches)});
    if (groupTable) PrintMOETable(report, byGroup);
    if (approachTable) PrintMOETable(report, byApproach);
}

void TReportWriter::DoMOEReport(TReportType report) {
    const EnumSet<MoeDetail> detail = FReportInfo.FMOEReportDetail[report];
    const bool ofNodes =
        detail.HasAny({MoeDetail::LaneGroup, MoeDetail::Approach, MoeDetail::Intersection});
    const int onlyNode = ofNodes ? FReportInfo.FReportNodeId : 0;
    const std::vector<std::string>& names = FReportInfo.FArterials[report];
    FPrintContext->StartNewPage();
    FPrintContext->SetTitle(ReportTitle(report));
    FPrintContext->SetTitle2("");

    MoeSum total;
    std::vector<ByApproach> arterials(names.size());
    for (TCNode* node : Net().Nodes()) {
        if (!node->IsIntersection() ||
            !Net().IsIntInScope(node->mNodeId, FReportInfo.FCurZone, onlyNode))
            continue;
        if (FPrintContext->IsPastPreviewPage()) return;
        const std::vector<ApproachMeasures> approaches = MeasuresOf(*node);
        PrintIntersectionMOEs(report, *node, approaches);
        total.Add(node->mNodeId, TotalOf(approaches));
        for (const ApproachMeasures& measures : approaches)
            for (std::size_t k = 0; k < names.size(); ++k)
                if (StreetNameMatches(measures.approach.mApproachName, names[k]))
                    arterials[k][measures.approach.mApproachId].Add(node->mNodeId, measures.total);
    }

    if (detail.Has(MoeDetail::Arterial))
        for (std::size_t k = 0; k < names.size(); ++k)
            if (std::ranges::any_of(arterials[k], &MoeSum::hasNodes))
                PrintMOETable(report, ArterialTable(StreetTitle(names[k], FReportInfo.FCurZone,
                                                                Net().NetNode(onlyNode)),
                                                    arterials[k]));
    if (detail.Has(MoeDetail::Total) && onlyNode < 1) {
        TStatTracker stats;
        stats.setInfo(Net(), FReportInfo.FCurZone);
        PrintMOETable(
            report,
            {MoeTableKind::Total, TotalsTitle(FReportInfo.FCurZone), {{"", total, &stats}}});
    }
}
