// The trip-generation program with a made-up catalogue of 4,350 rates, and a project of 5
// alternatives of 6 phases with 10 land uses and 6 periods each.
#include "Prompts.h"
#include "ResultView.h"
#include "StartWindows.h"
#include "TemporaryFolder.h"
#include "xml.h"
#include <benchmark/benchmark.h>

using namespace harbek;

namespace {

constexpr int kRates = 4350;
constexpr Id kPeriods[] = {1, 3, 4, 6, 8, 9}, kDays[] = {3, 2, 5, 6, 8, 9, 10, 11, 12, 1};

// Rates for title after title on weekdays, then for the other days.
struct LargeCatalogue : TemporaryFolder {
    LargeCatalogue() {
        const auto shipped =
            std::filesystem::path(__FILE__).parent_path() / "../resources/harbek10/catalogue";
        std::filesystem::copy(shipped, path);
        SqlConnection database;
        const Rows titles =
            TdmData(database, Prompts(), path).Query("SELECT * FROM TitleUnit GROUP BY TitleID");
        std::ostringstream lines;
        lines << "RateID,VersionID,TitleID,CategoryID,ICGroupID,UnitID,DOWID,PeriodID,NoOfStudies,"
                 "DistIn,DistOut,AvgRate,RateMin,"
                 "RateMax,StdDev,HasEquation,EqTypeID,Coefficient,Intercept\n";
        for (std::size_t i = 0; i < kRates; ++i) {
            const SqlRow& title = titles[i / 6 % titles.size()];
            lines << i + 1 << ",4," << title.Text("TitleID") << ',' << title.Text("CategoryID")
                  << ',' << title.Text("ICGroupID") << ',' << title.Text("UnitID") << ','
                  << kDays[i / 6 / titles.size()] << ',' << kPeriods[i % 6] << ",9,45,55,"
                  << 0.5 + i % 37 * 0.1 << ",0.1,9.9,1.2,1," << 1 + i % 2 << ",0.8,1.5\n";
        }
        PutFile(path / "Rate.csv", lines.str());
        PutFile(path / "luVersion.csv",
                FileContent(path / "luVersion.csv") + "4,MADE,Made-up Manual,1\n");
    }
};

struct LargeProject {
    LargeProject() {
        data.FProject = {
            .DataVersionName = "Made-up Manual", .IcID = kCustomSource, .Name = "Large"};
        data.DoInsertProjectRecord();
        for (Id src = 1; src <= 6; ++src)
            for (Id dest = 1; dest <= 6; ++dest)
                for (Id time = 1; time <= 4; ++time)
                    data.DoInsertCustomICRate({src, dest}, time, {0.07, 0.05});
        for (int a = 0; a < 5; ++a) {
            alternative =
                data.DoInsertAlternativeRecord(data.FProject.ProjectID, std::to_string(a), Today());
            for (int p = 0; p < 6; ++p) {
                const Id phase =
                    data.DoInsertPhaseRecord(alternative, std::to_string(p), Today() + p);
                for (int use = 0; use < 10; ++use) AddLandUse(phase, use, (use * 7 + p) * 6 + 1);
            }
        }
    }
    void AddLandUse(Id phase, int number, Id firstRate) {
        landUse = data.DoAddLandUse(phase, std::to_string(number), 50 + number);
        for (int period = 0; period < 6; ++period) {
            data.DoInsertRlRateRecord(landUse, {firstRate + period, 1, period % 3 == 0});
            const PassByRate passBy{
                data.DoGetLUTitleID(landUse), kUserVersion, {kWeekday, kPeriods[period]}, 0.2};
            data.DoInsertLandUsePassByRecord(landUse, data.DoInsertPassByRecord(passBy));
        }
    }
    void Edit() { data.DoUpdateLandUse(landUse, ++size, "Edited"); }

    LargeCatalogue catalogue;
    SqlConnection database;
    TdmData data{database, Prompts(), catalogue.path};
    Id alternative = 0, landUse = 0;
    int size = 0;
};

void DatabaseStands(benchmark::State& state) {
    const LargeCatalogue catalogue;
    for (auto _ : state) {
        SqlConnection database;
        state.counters["rates"] = static_cast<double>(
            TdmData(database, Prompts(), catalogue.path).Int("SELECT count(*) FROM Rate"));
    }
}

void SaveProject(benchmark::State& state) {
    LargeProject project;
    for (auto _ : state) {
        project.Edit();
        DoXMLWriteProject(project.data, project.catalogue / "large.hbf");
    }
}

void ResultViewAfterAnEdit(benchmark::State& state, NodeKind kind) {
    StartWindows();
    LargeProject project;
    ResultView view(project.data);
    view.resize(900, 600);
    view.FillCaptureLists();
    for (auto _ : state) {
        project.Edit();
        view.Show({kind, project.alternative});
        benchmark::DoNotOptimize(view.grab());
    }
}

} // namespace

BENCHMARK(DatabaseStands)->Unit(benchmark::kMillisecond);
BENCHMARK(SaveProject)->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(ResultViewAfterAnEdit, trips, NodeKind::Alternative)
    ->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(ResultViewAfterAnEdit, times, NodeKind::AlternativeTimes)
    ->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(ResultViewAfterAnEdit, capture, NodeKind::AlternativeCapture)
    ->Unit(benchmark::kMillisecond);
