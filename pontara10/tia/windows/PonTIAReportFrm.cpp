#include "PonTIAReportFrm.h"
#include "BandedPreview.h"
#include "PonNetworkSUnit.h"
#include "PonNodeUnit.h"
#include "PonTIADM.h"
#include "PonTIAIntegrityThreadUnit.h"
#include "StoredText.h"
#include "TIAStatements.h"

namespace {

constexpr const char *kDrivewayTitle = "TIA Driveway Distribution Report",
                     *kImpactedTitle = "TIA Impacted Intersection Report";

constexpr const char* kPage = R"(
page portrait margin=28.8
columns 65l 35r
pageheader
  row size=11 | [Text1] | [Text2]
  row | [Text3] | [Text4]
  row ink=#c00000 if=OutOfSync | [OutOfSync]
  rule
  gap 6
pagefooter
  rule
  row | [Text5] | [Text6]
  row | [Text7] | Page [Page#]
)";

constexpr const char* frxDriveway = R"(
columns 9c 43l 14r 10r 14r 10r
columnheader
  row bold fill=#e6e6e6 | | | {center span=2} To | {center span=2} From
  row bold fill=#e6e6e6 | Origin # | Route | Distribution % | Trips | Distribution % | Trips
master Driveways
  gap 8
  columns 55l 45r
  row bold | Driveway: [DrivewayID]   [DrivewayDesc] | Development: [Name]
  rule
detail ViewTrips link=DevID,DrivewayID
  columns 9c 43l 14r 10r 14r 10r
  row | [OriginID] | [Route] | [InDisp] | [VolIn] | [OutDisp] | [VolOut]
master MiscountedTrips
  gap 8
  row ink=#c00000 | [Name]: [Trips]
summary
  gap 8
  row left | Without pass-by trips, which use the driveways, too
)";

constexpr const char* frxImpacted = R"(
columns 12c 88l
columnheader
  row bold fill=#e6e6e6 | Node | Description
  gap 3
master frxImpactedDS
  row | [NodeID] | [Name]
)";

} // namespace

TfrmTIAReport::TfrmTIAReport(QWidget* window, TdmTIA& tables, TSNetwork& network,
                             HeaderVariables ofNetwork)
    : owner(window), dmTIA(tables), Net(network), variables(std::move(ofNetwork)) {}

QString TfrmTIAReport::CheckForHeaderMacros(const QString& text, const QString& title) const {
    HeaderMacros macros = NetworkMacros(variables);
    macros.insert(macros.begin(), {{"%report_title%", title}, {"%report_title2%", ""}});
    return ExpandMacros(text, macros, Qt::CaseInsensitive, MacroPlaces::All);
}

// The page texts, with their macros replaced, in place of [Text1] to [Text7]: only there does a
// page know its number.
ReportRun TfrmTIAReport::Pages(const char* layout, ReportData data, const QString& title,
                               const PageTexts& texts) const {
    ReportLayout page = ReportLayout::Parse(QString(kPage) + layout);
    for (std::vector<ReportLine>* band : {&page.pageHeader, &page.pageFooter})
        for (ReportLine& line : *band)
            for (ReportCell& cell : line.cells)
                if (cell.text.startsWith("[Text"))
                    cell.text = CheckForHeaderMacros(
                                    ShownText(texts.at(cell.text[5].digitValue() - 1)), title)
                                    .replace("[", "[[")
                                    .replace("%page%", "[Page#]", Qt::CaseInsensitive);
    data.variables["OutOfSync"] = QString::fromStdString(CheckTIAIntegrity(dmTIA, Net));
    ReportRun run;
    run.Prepare(page, data);
    return run;
}

ReportRun TfrmTIAReport::DrivewayPages(const PageTexts& texts) {
    ReportData data;
    data.sources["Driveways"] = ReportSource::Of(dmTIA.Rows(qryDriveway));
    data.sources["ViewTrips"] = ReportSource::Of(dmTIA.Rows(qryViewTrips));
    ReportSource& miscounted = data.sources["MiscountedTrips"] = {{"Name", "Trips"}, {}};
    for (const TDevelopment& development : dmTIA.dmTIADevelopment.Developments())
        if (const std::string trips = dmTIA.MiscountedTrips(development.ID);
            development.Include && !trips.empty())
            miscounted.rows.push_back(
                {QString::fromStdString(development.Name), QString::fromStdString(trips)});
    return Pages(frxDriveway, std::move(data), kDrivewayTitle, texts);
}

ReportRun TfrmTIAReport::ImpactedPages(const PageTexts& texts) {
    ReportData data;
    ReportSource& ImpactedDS = data.sources["frxImpactedDS"] = {{"NodeID", "Name"}, {}};
    for (const SqlRow& row : dmTIA.Rows(qryPathNode)) {
        const TCNode* node = Net.NetNode(IntOf(row, "NodeID"));
        if (node && node->IsIntersection())
            ImpactedDS.rows.push_back({QString::number(row.Int("NodeID")),
                                       ShownText(TCNode::GetIntersectionName(*node))});
    }
    return Pages(frxImpacted, std::move(data), kImpactedTitle, texts);
}

void TfrmTIAReport::PrintOrShow(bool print, ReportRun pages, const QString& title) const {
    const std::filesystem::path folder = variables.filename.parent_path();
    if (print)
        PrintBandedReport(owner, pages, ReportTarget::Printer, title, folder);
    else
        BandedPreview(owner, std::move(pages), title, folder).exec();
}

void TfrmTIAReport::DoDrivewayReport(bool print, const PageTexts& texts) {
    PrintOrShow(print, DrivewayPages(texts), kDrivewayTitle);
}

void TfrmTIAReport::DoImpactedReport(bool print, const PageTexts& texts) {
    PrintOrShow(print, ImpactedPages(texts), kImpactedTitle);
}
