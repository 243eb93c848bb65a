// The level of service along arterials, a table for each direction.
#include "ArterialDirections.h"
#include "PonArtLOSUnit.h"
#include "PonReportUnit.h"
#include <ranges>

namespace {

int ClassOf(const ArterialDirection& direction, bool metric) {
    return ArterialClass(direction.distance, direction.time,
                         static_cast<int>(direction.stops.size()), metric);
}

void FillTable(TReportImage& image, TPrintContext& context, const std::string& name,
               const std::string& zone, const ArterialDirection& direction, bool metric) {
    image.clear();
    image.title = std::string("Arterial Level of Service: ") +
                  kApproachNames[direction.mainApproach] + " " + StreetTitle(name, zone);
    image.NoColumnHeader();
    TArtLOSInfo total(metric);
    image.AddLine(total.Heading(), lfNewSection1);
    image.AddLine(total.SecondHeading(), lfNewSection2);
    for (const auto& [node, approach] : direction.stops) {
        const int movement = node->GetArterialDirectionWithVolume(approach, name);
        if (!node->GetLG(approach, movement)) continue;
        TArtLOSInfo segment(metric);
        segment.SetData(*node, approach, movement, ClassOf(direction, metric));
        const std::vector<std::string> names =
            context.LinesWithin(context.tabPos.at(1) * 19 / 20, segment.name);
        if (image.UsedRows() + std::ssize(names) >= SIM_ReportRows::kRows) continue;
        segment.name = names.front();
        segment.outputLine(image);
        for (const std::string& rest : names | std::views::drop(1)) image.AddRowString(rest);
        total.Add(segment);
    }
    image.AddCurRowFormat(lfLine);
    total.outputLine(image);
}

} // namespace

void TReportWriter::DoArterialLOSReport() {
    constexpr int kLinesKeptTogether = 10;
    FPrintContext->StartNewPage();
    FPrintContext->SetTitle("Arterial Level of Service");
    FPrintContext->SetTitle2("");
    FPrintContext->Tabs10();
    for (const std::string& name : FReportInfo.FArterials[rptArt])
        for (const ArterialDirection& direction :
             DirectionsOfArterial(Net(), name, FReportInfo.FCurZone, FReportInfo.FReportNodeId)) {
            FPrintContext->NewPageForLines(kLinesKeptTogether);
            FPrintContext->SelectFont(FReportInfo, kBodyFont);
            FillTable(FReportImage, *FPrintContext, name, FReportInfo.FCurZone, direction,
                      Net().mIsMetric);
            Render();
        }
}
