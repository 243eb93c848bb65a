#include "NetworkGenerator.h"
#include "SimulationRig.h"
#include <benchmark/benchmark.h>
#include <sys/resource.h>

namespace {

using namespace quillon;

// Recording on a square grid of signals. 100 signals, 3,000 vehicles: 2.5 million updates a second. 60,000 vehicles: more
// than ten ticks a second in under 500 MB, at half that rate or more.
void RecordGrid(benchmark::State& state) {
    const auto side = static_cast<int>(state.range(0));
    SimulationRig run;
    run.Build([&](NetworkBuilder&, TCNetwork& net) { MakeGridNetwork(net, side, side); });
    TScheduler& scheduler = run.scheduler;
    run.Schedule(60, 3600);
    // A large grid would take long to fill from its edges.
    for (const auto& node : run.net.nodes)
        for (int leg = 1; node && leg <= 9; ++leg)
            if (TCApproach* approach = node->GetApproach(leg)) approach->PercMidBlock = 25;
    scheduler.mScheduledIntervals[0].mIntvlDuration = 3000;
    scheduler.NormalizeIntervals();
    scheduler.StartRecordMode();
    while (scheduler.IsSeeding()) scheduler.DoWork();

    double updates = 0, ticks = 0;
    for (auto _ : state) {
        scheduler.DoWork();
        state.PauseTiming();
        updates += kTicksPerSlice * scheduler.GetCountInfo().active;
        ticks += kTicksPerSlice;
        state.ResumeTiming();
    }
    if (scheduler.mSchedMode != SCHEDULER_RECORD) state.SkipWithError(run.log.empty() ? "stopped" : run.log.back().c_str());
    rusage usage{};
    ::getrusage(RUSAGE_SELF, &usage);
    state.counters = {{"vehicles", updates / ticks},
                      {"updates", {updates, benchmark::Counter::kIsRate}},
                      {"ticks", {ticks, benchmark::Counter::kIsRate}},
                      {"MB", static_cast<double>(usage.ru_maxrss) / 1024}};
}
BENCHMARK(RecordGrid)->Arg(6)->Arg(10)->Iterations(400)->Unit(benchmark::kMillisecond);
BENCHMARK(RecordGrid)->Arg(24)->Arg(46)->Iterations(40)->Unit(benchmark::kMillisecond);

} // namespace
