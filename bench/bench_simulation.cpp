#include "Folders.h"
#include "NetworkGenerator.h"
#include "SimulationRig.h"
#include <benchmark/benchmark.h>
#include <sys/resource.h>

namespace {

using namespace quillon;

// A square grid of signals
void BuildGrid(SimulationRig& run, int side) {
    // with the data files
    static const std::filesystem::path programs = ProgramFolder().parent_path() / "bin";
    SetProgramFolder(programs);
    run.Build([&](NetworkBuilder&, TCNetwork& net) {
        MakeGridNetwork(net, side, side);
        for (TCNode* node : net.Nodes())
            for (int leg = 1; node->IsSignal() && leg <= 9; ++leg)
                if (TCApproach* approach = node->GetApproach(leg)) {
                    // from its edges a large grid would take long to fill
                    approach->PercMidBlock = 25;
                    approach->GetLaneGroup(LN_THRU)->mLaneGroupVolume = 650;
                }
    });
}

// 100 signals, 3,000 vehicles: 2.5 million updates a second. 60,000 vehicles: more than ten ticks a
// second in under 500 MB, at half that rate or more.
void RecordGrid(benchmark::State& state) {
    SimulationRig run;
    BuildGrid(run, static_cast<int>(state.range(0)));
    TScheduler& scheduler = run.scheduler;
    run.Schedule(300, 3600);
    scheduler.StartRecordMode();
    while (scheduler.IsSeeding()) scheduler.DoWork();

    double updates = 0, ticks = 0, best = 0;
    for (auto _ : state) {
        const std::clock_t begun = std::clock();
        scheduler.DoWork();
        const double seconds = double(std::clock() - begun) / CLOCKS_PER_SEC;
        state.PauseTiming();
        const int moved = kTicksPerSlice * scheduler.GetCountInfo().active;
        best = std::max(best, moved / seconds); // tells more on a machine that has other work
        updates += moved;
        ticks += kTicksPerSlice;
        state.ResumeTiming();
    }
    if (scheduler.mSchedMode != SCHEDULER_RECORD)
        state.SkipWithError(run.log.empty() ? "stopped" : run.log.back().c_str());
    rusage usage{};
    ::getrusage(RUSAGE_SELF, &usage);
    state.counters = {{"vehicles", updates / ticks},
                      {"updates", {updates, benchmark::Counter::kIsRate}},
                      {"best", best},
                      {"ticks", {ticks, benchmark::Counter::kIsRate}},
                      {"MB", static_cast<double>(usage.ru_maxrss) / 1024}};
}
BENCHMARK(RecordGrid)->Arg(6)->Arg(10)->Iterations(400)->Unit(benchmark::kMillisecond);
BENCHMARK(RecordGrid)->Arg(24)->Arg(46)->Iterations(40)->Unit(benchmark::kMillisecond);

// Ten minutes of 36 signals, and the network's own run after them
void RecordEightRuns(benchmark::State& state) {
    SimulationRig run;
    BuildGrid(run, 6);
    for (auto _ : state) {
        run.Schedule(180, 600);
        run.scheduler.mSchedState += SHED_STATE_REPORT_WHEN_DONE;
        run.scheduler.RecordMultiple(8, 1);
        run.Finish();
    }
    if (run.scheduler.mHistoryManager.ListRuns().size() != 8 || !run.scheduler.DataAvailable())
        state.SkipWithError(run.log.empty() ? "stopped" : run.log.back().c_str());
}
BENCHMARK(RecordEightRuns)->Iterations(1)->UseRealTime()->Unit(benchmark::kSecond);

} // namespace
