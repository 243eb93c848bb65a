// A year of quarter-hour counts for 20 intersections: 700,800 records, to be scanned within 3 s.
#include "DataFileScan.h"
#include "NetworkBuilder.h"
#include "PonVolumeFileUnit.h"
#include "TemporaryFolder.h"
#include <benchmark/benchmark.h>

namespace {

constexpr int kIntersections = 20;

struct CountedYear {
    CountedYear() {
        NetworkBuilder town(net);
        for (int id = 1; id <= kIntersections; ++id) town.Stop(id, 1000 * id, 0);
        std::string text =
            "Turning Movement Count\r\n15 Minute "
            "Counts\r\nDATE,TIME,INTID,NBL,NBT,NBR,SBL,SBT,SBR,EBL,EBT,EBR,WBL,WBT,WBR\r\n";
        for (int day = 42370; day < 42370 + 365; ++day)
            for (int quarter = 0; quarter < 96; ++quarter)
                for (int id = 1; id <= kIntersections; ++id) {
                    text += DateToFileText(day) + "," +
                            std::to_string(quarter / 4 * 100 + quarter % 4 * 15) + "," +
                            std::to_string(id);
                    for (int column = 1; column <= 12; ++column)
                        text += "," + std::to_string((day + quarter * column + id) % 170);
                    text += "\r\n";
                }
        PutFile(file, text);
    }
    TCNetwork net;
    TemporaryFolder folder;
    const std::filesystem::path file = folder / "VOLUME.CSV";
};

void ScanAYearOfCounts(benchmark::State& state) {
    CountedYear year;
    for (auto _ : state) {
        DataFileScan scan;
        for (scan.BeginVolumes(year.file, vsCSV); scan.InScan();) scan.ScanStep();
        state.counters["days"] = scan.dateList.Len();
    }
}
BENCHMARK(ScanAYearOfCounts)->Unit(benchmark::kMillisecond)->Iterations(1);

void ReadTheWeekdaysOfAYear(benchmark::State& state) {
    CountedYear year;
    for (auto _ : state) {
        TVolumeFile counts(year.net);
        counts.SetFilter({.dow = {Mon, Tue, Wed, Thu, Fri}});
        state.counters["records"] = counts.ReadFiles(year.file, vsCSV);
    }
}
BENCHMARK(ReadTheWeekdaysOfAYear)->Unit(benchmark::kMillisecond)->Iterations(1);

} // namespace
