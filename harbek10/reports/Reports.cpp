#include "Reports.h"
#include "Arithmetic.h"
#include "BandedPreview.h"
#include "Controls.h"
#include "Folders.h"
#include "NumberInput.h"
#include "ProgressFrm.h"
#include "Templates.h"
#include "WaitCursor.h"

namespace harbek {
namespace {

QString Number(int64_t value) {
    return QString::number(value);
}

ReportSource SourceOf(const Rows& rows) {
    ReportSource source = ReportSource::Of(rows);
    for (std::size_t row = 0; row < rows.size(); ++row)
        for (int column = 0; column < rows[row].Count(); ++column)
            if (const auto* real = std::get_if<double>(&rows[row][column]))
                source.rows[row][column] = NumberText(*real);
    return source;
}

void Rewrite(ReportSource& source, const QString& column,
             const std::function<QString(const QString&)>& text) {
    for (QStringList& row : source.rows) {
        QString& cell = row[source.columns.indexOf(column)];
        cell = text(cell);
    }
}

ReportSource SourceOf(const std::vector<ICGroupRow>& groups) {
    ReportSource source{{"Category", "IntEnter", "ExtEnter", "TotEnter", "PerEnter", "IntExit",
                         "ExtExit", "TotExit", "PerExit"}};
    for (const ICGroupRow& g : groups)
        source.rows.push_back({Shown(g.Category), Number(g.IntEnter), Number(g.ExtEnter()),
                               Number(g.TotEnter), Shown(g.PerEnter()), Number(g.IntExit),
                               Number(g.ExtExit()), Number(g.TotExit), Shown(g.PerExit())});
    return source;
}

void SetTotals(ReportData& content, int column, const std::string& time,
               const PhaseTotals& totals) {
    const std::pair<const char*, TripCount> lines[] = {{"v", totals.unadjusted},
                                                       {"ic", totals.internalCapture},
                                                       {"apb", totals.passBy},
                                                       {"avt", totals.added}};
    for (const auto& [stem, trips] : lines)
        for (int figure = 3 * column - 2; const int value : {trips.enter, trips.exit, trips.total})
            content.variables[stem + Number(figure++)] = Number(value);
    const int percent = totals.unadjusted.total < 1
                            ? 0
                            : Round(totals.internalCapture.total * 100.0 / totals.unadjusted.total);
    content.variables["ICPercent" + Number(column)] =
        "Total " + Shown(time) + " Internal Capture = " + Number(percent) + " Percent";
}

} // namespace

void ShowReport(QWidget* owner, TdmData& data,
                const std::function<TripReport(TfrmReports&)>& prepare) {
    TripReport report = [&] {
        const WaitCursor waiting;
        TfrmReports reports(data, owner);
        return prepare(reports);
    }();
    const std::filesystem::path& file = data.FProject.FileName;
    BandedPreview(owner, std::move(report.pages), report.title,
                  file.empty() ? GetDefaultDocumentsFolder() : file.parent_path())
        .exec();
}

// ---- what all reports say ----

static const char* YearOf(Id version) {
    switch (version) {
    case 1: return ", 2008";
    case kNinthEdition: return ", 2012";
    default: return "";
    }
}

std::string TfrmReports::DataVersionLine() {
    const Id version = dmData.FProject.DataVersion;
    if (dmData.Int("SELECT 1 FROM vw_ProjectRate WHERE VersionID = ? AND VersionStd", version))
        return "Source: Institute of Transportation Engineers,  " +
               dmData.DoGetVersionSource(version) + YearOf(version);
    std::string sources;
    for (const SqlRow& row : dmData.Query("SELECT DISTINCT VersionSource FROM vw_ProjectRate WHERE "
                                          "RateID IS NOT NULL ORDER BY 1"))
        sources += (sources.empty() ? "Source: " : ", ") + row.Text(0);
    return sources;
}

ReportData TfrmReports::Variables() {
    return {{{"ProjectName", Shown(dmData.FProject.Name)},
             {"OpenDate", DateText(dmData.FProject.OpenDate)},
             {"AnalysisDate", DateText(dmData.FProject.AnalDate)},
             {"DataVersion", Shown(DataVersionLine())}}};
}

// ---- land uses and notes ----

TripReport TfrmReports::DoLUDetailReport(const NamedList& landUses) {
    TripReport report{"Detailed Land Use Data"};
    const ReportLayout layout = frxDetLU();
    ReportData content = Variables();
    for (const auto& [id, name] : landUses) {
        const Rows described = dmData.DoGetLandUseInformation(id);
        const auto field = [&](const char* column) {
            return described.empty() ? "" : Figure(column, "").text(described.front());
        };
        content.variables["LandUse"] =
            "For " + field("UnitSize") + " " + field("UnitName") + " of " + Shown(name);
        content.variables["Title3"] = "( " + field("Code") + " ) " + field("TitleName");
        content.variables["Scope"] = field("AlternativeName") + " / " + field("PhaseName");
        ReportSource& rates = content.sources["frxDetLUDataSet"] =
            SourceOf(dmData.DoLUDetailReportQry1(id));
        Rewrite(rates, "UseEquation",
                [](const QString& flag) { return flag == "1" ? "True" : "False"; });
        report.pages.Prepare(layout, content);
    }
    return report;
}

TripReport TfrmReports::DoNoteReport() {
    TripReport report{"Project Notes"};
    ReportData content = Variables();
    ReportSource& notes = content.sources["frxNoteData"] = SourceOf(dmData.qryNote());
    Rewrite(notes, "NoteText", [](const QString& text) { return text.trimmed(); });
    report.pages.Prepare(frxNote(), content);
    return report;
}

// ---- internal capture ----

TripReport TfrmReports::DoIntCaptureReport(const Scope& scope) {
    TripReport report{"Internal Capture Report"};
    ReportData content = Variables();
    const Id source = dmData.FProject.IcID;
    content.variables["Title"] =
        Shown("AM & PM Peak Hour" +
              (dmData.LacksCaptureRates(source) ? " - " + dmData.CaptureSourceLabel(source) : ""));
    const std::string phase =
        scope.level == ResultLevel::Phase ? " / " + dmData.DoGetPhaseName(scope.phs) : "";
    content.variables["ReportName"] = Shown(dmData.DoGetAlternativeName(scope.alt) + phase);
    content.sources["frxIntCaptureDS1"] =
        SourceOf(dmData.DoCalcICTrip(scope, {kWeekday, kAmStreet}));
    content.sources["frxIntCaptureDS2"] =
        SourceOf(dmData.DoCalcICTrip(scope, {kWeekday, kPmStreet}));
    report.pages.Prepare(frxIntCapture(), content);
    return report;
}

ReportSource TfrmReports::MatrixSource(Id icTime, TdmData::CaptureSide side) {
    ReportSource source{{"Col0"}, {{""}}};
    for (const SqlRow& group : dmData.CaptureMatrix(dmData.FProject.IcID, icTime, side)) {
        source.columns << "Col" + Number(source.columns.size());
        source.rows.front() << Shown(group.Text("Col0"));
        QStringList cells{Shown(group.Text("Col0"))};
        for (int column = 2; column < group.Count(); ++column)
            cells << (group.IsNull(column) ? "" : ShownNumber(group.Real(column), 2));
        source.rows.push_back(cells);
    }
    return source;
}

TripReport TfrmReports::DoICReport() {
    TripReport report{"Internal Trip Capture Rates"};
    ReportData content = Variables();
    for (const Named& time : dmData.CaptureTimesOf(dmData.FProject.IcID)) {
        content.variables["Source"] = Shown(
            "Source : " + dmData.CaptureSourceLabel(dmData.FProject.IcID) + " - " + time.name);
        content.sources["frxDBDataset1"] = MatrixSource(time.id, TdmData::CaptureSide::Exiting);
        content.sources["frxDBDataset2"] = MatrixSource(time.id, TdmData::CaptureSide::Entering);
        report.pages.Prepare(frxICReport(), content);
    }
    return report;
}

TripReport TfrmReports::DoProxOccReport(Id alternative) {
    TripReport report{"Internal Capture Proximity & Vehicle Occupancy Report"};
    ReportData content = Variables();
    content.variables["Scope"] = Shown(dmData.DoGetAlternativeName(alternative));
    content.sources["frxDBDataset1"] = SourceOf(dmData.qryOcc(alternative));
    content.sources["frxDBDataset2"] = SourceOf(dmData.qryProx(alternative));
    report.pages.Prepare(frxProxOccReport(), content);
    return report;
}

// ---- driveways ----

TripReport TfrmReports::DoDrive1Report(const Scope& scope) {
    TfrmProgress progress(owner);
    progress.setWindowTitle("Report Processing");
    progress.ShowProgress(false);
    progress.SetTitle("Loading Driveway Distribution...");

    const std::vector<TimePeriod> times = dmData.DoSetupTimePeriodListAlt(scope.alt);
    progress.SetMaxCount(static_cast<int>(times.size()) + 1);
    ReportSource shares{{"DrivewayID", "Name", "PctIn", "PctOut", "TripsIn", "TripsOut"}},
        notWhole{{"Name", "Text"}};
    for (int step = 1; const TimePeriod& time : times) {
        progress.SetPosition(step++);
        const TripCount added = dmData.DoResultPhaseQuery(scope, time).PhaseTotDataSet.added;
        const Rows driveways = dmData.qryDriveways(scope.alt, scope.phs, time, added);
        if (const std::string all = TdmData::DistributedShare(driveways); !all.empty())
            notWhole.rows.push_back({Shown(time.name), Shown(all)});
        for (const SqlRow& share : driveways)
            shares.rows.push_back({Number(share.Int("DrivewayID")), Shown(time.name),
                                   Number(share.Int("PctIn")), Number(share.Int("PctOut")),
                                   Number(share.Int("Enter")), Number(share.Int("Exit"))});
    }

    const std::string alternative = dmData.DoGetAlternativeName(scope.alt);
    const std::string phase =
        scope.level == ResultLevel::Phase ? " / " + dmData.DoGetPhaseName(scope.phs) : "";
    ReportData content = Variables();
    content.variables["Title1"] = Shown("Driveway Report : " + alternative + phase);
    content.variables["Title2"] =
        scope.level == ResultLevel::Phase
            ? "Trips of this phase alone, without pass-by trips, which use the driveways, too"
            : "Without pass-by trips, which use the driveways, too";
    content.variables["Alternative"] = Shown(alternative);
    content.sources["frxDBDataset1"] = SourceOf(dmData.DoGetDrivewayList(scope.alt, scope.phs));
    content.sources["frxDBDataset2"] = shares;
    content.sources["Shares"] = notWhole;
    TripReport report{"Driveway Report"};
    report.pages.Prepare(frxDrive1(), content);
    progress.EndProgress();
    return report;
}

// ---- summaries ----

void TfrmReports::AddSummary(TripReport& report, const Scope& scope,
                             const std::vector<TimeSlot>& columns) {
    ReportData content = Variables();
    content.variables["AlternativeName"] = Shown(dmData.DoGetAlternativeName(scope.alt));
    if (scope.level != ResultLevel::Alternative)
        content.variables["PhaseName"] =
            Shown((scope.level == ResultLevel::ThroughPhase ? "(Through) " : "") +
                  dmData.DoGetPhaseName(scope.phs));
    ReportSource& landUses = content.sources["frxCustDataSet"] =
        SourceOf(dmData.DoCustReportQry(scope, columns));
    ReportSource& withoutRate = content.sources["WithoutRate"] = {{"Time", "LandUses"}, {}};
    for (int column = 1; const TimeSlot& time : columns) {
        QStringList uncounted;
        for (const QStringList& landUse : landUses.rows)
            if (landUse[landUses.columns.indexOf("Enter" + Number(column))].isEmpty())
                uncounted << landUse[landUses.columns.indexOf("LandUseName")];
        if (!uncounted.isEmpty())
            withoutRate.rows.push_back({Shown(dmData.NameOf(time)), uncounted.join(", ")});
        content.variables[columns.size() == 1 ? "Title" : "Head" + Number(column)] =
            Shown(dmData.NameOf(time));
        Rewrite(landUses, "Cust" + Number(column),
                [](const QString& mark) { return mark == " " ? "" : "\u2713"; });
        SetTotals(content, column++, dmData.NameOf(time),
                  dmData.DoResultPhaseQuery(scope, time).PhaseTotDataSet);
    }
    report.pages.Prepare(frxCustom(static_cast<int>(columns.size())), content);
}

TripReport TfrmReports::DoCustReport(const Scope& scope, const std::vector<TimeSlot>& columns) {
    TripReport report{"Trip Generation Summary"};
    AddSummary(report, scope, columns);
    return report;
}

TripReport TfrmReports::DoMultiTime(const Scope& scope) {
    TripReport report{"Trip Generation Summary"};
    for (const TimePeriod& time : dmData.TimePeriodsOf(scope)) AddSummary(report, scope, {time});
    return report;
}

} // namespace harbek
