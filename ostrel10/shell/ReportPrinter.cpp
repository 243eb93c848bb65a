#include "ReportPrinter.h"
#include "Brindle.h"
#include "CodePageText.h"
#include "CommonExceptionsUnit.h"
#include "Prompts.h"
#include "SafeFileWriter.h"
#include "StoredText.h"
#include "TabFrame.h"
#include "WaitCursor.h"
#include <QBuffer>

namespace ostrel {
namespace {

std::string WriteDibFile(const std::string& file, const QImage& picture) { // empty, or why not
    QBuffer bitmap;
    if (!picture.convertToFormat(QImage::Format_RGB888).save(&bitmap, "BMP"))
        return "The chart could not be drawn.";
    return FromDisplay(
        ReplaceFile(file, {bitmap.data().constData(), static_cast<size_t>(bitmap.size())}));
}

const char* CumulativeStem(int32_t mode) {
    switch (mode) {
    case kCalifornia2012: return "CumulativeReport_California";
    case kFederal2009: return "CumulativeReport_2009";
    default: return "CumulativeReport_2003";
    }
}

} // namespace

void ReportPrinter::PrintReport(std::string_view stem) {
    Intersection* const current[] = {document.GetCurrentIntersection()};
    const std::unique_ptr<Report> report = MakeReport(stem);
    if (current[0] && report && Write(*report, current)) OpenReport(report->stem, current[0]);
}

void ReportPrinter::WriteCumulativeReports() {
    Intersection* const current[] = {document.GetCurrentIntersection()};
    if (!current[0] || !Write(*MakeReport("Summary"), current)) return;
    for (const WarrantRow& row : WarrantRows()) {
        const std::unique_ptr<Report> report = MakeReport(row.stem);
        if (report && report->IsOffered() && !Write(*report, current)) return;
    }
    OpenReport(CumulativeStem(GetWarrantRuleSetMode()), current[0]);
}

void ReportPrinter::PrintReport(Report& report, std::span<Intersection* const> intersections) {
    Intersection* const current = document.GetCurrentIntersection();
    bool written = false;
    Guarded([&] { written = Write(report, intersections); });
    document.SetCurrentIntersection(nullptr, current);
    if (written) OpenReport(report.stem, nullptr);
}

int ReportPrinter::StepsOfAnIntersection(const Report& report) {
    if (report.key == "matrix" || report.key == "summary") return 8;
    return report.key == "warrant7" ? 2 : 1;
}

bool ReportPrinter::Write(Report& report, std::span<Intersection* const> intersections) {
    std::string error;
    try {
        const WaitCursor wait;
        document.FinishAnalysis();
        const Subscription charts = report.AddListener([&](Intersection* intersection) {
            if (error.empty()) error = SaveChartBitmaps(report.stem, *intersection);
        });
        if (!report.WriteData(document.GetStudy(), intersections)) error = report.error;
    } catch (const PropertyException& unset) { error = unset.Message; }
    if (!error.empty())
        Prompts().Message({.text = "The report could not be written.\n" + error, .type = mtError});
    return error.empty();
}

std::string ReportPrinter::SaveChartBitmaps(const std::string& stem, Intersection& intersection) {
    if (document.GetCurrentIntersection() != &intersection)
        document.SetCurrentIntersection(nullptr, &intersection);
    DocView* page = pages.PageOf(stem);
    if (!page) return "";
    // its page still shows whichever came last
    for (const WarrantRow& row : WarrantRows())
        if (StemOf(row) == stem && !Includes(intersection, row.warrant)) {
            GetWarrantRuleSet().Evaluate(row.warrant);
            document.UpdateAllViews(nullptr, kResultsReady);
        }
    int chart = 0;
    for (const QImage& picture : page->ChartImages())
        if (std::string error = WriteDibFile(ChartFile(stem, intersection, chart++), picture);
            !error.empty())
            return error;
    return "";
}

void ReportPrinter::OpenReport(const std::string& stem, const Intersection* only) {
    const std::filesystem::path study = document.GetTitle();
    QString subject =
        only ? ShownText(only->GetName()) : QString::fromStdString(study.stem().string());
    if (subject.isEmpty()) subject = "Intersection " + QString::number(only->id.value);
    subject.replace('/', '-'); // as in "1st/Main"
    OfferPdf(study.parent_path().string().data(), (subject.toStdString() + ' ' + stem).data());
    CloseBrindle(); // or it would go on showing the last report
    OpenBrindle((GetReportsFolder() + stem + ".rpt").data(), !only);
}

} // namespace ostrel
