#include "AllWayStop.h"
#include "StopControlRecords.h"
#include "TwoWayStop.h"
#include <benchmark/benchmark.h>

// One call on one core: two-way stop below 50 µs, all-way stop with two lanes on each of four legs
// below 500 µs.

static void TwoWayStop(benchmark::State& state) {
    const TwoWayStopRecord record = makeTwoWayStop();
    for (const char* name : {"EB", "WB"})
        addApproach(*record, name, 0, {{"U", 0, 5}, {"L", 1, 60}, {"T", 2, 500, 2}, {"R", 0, 80}});
    for (const char* name : {"NB", "SB"})
        addApproach(*record, name, 1, {{"L", 1, 30}, {"T", 1, 40, 2}, {"R", 0, 90}})
            .numberOfVehiclesInMedianStorage = 1;
    for (auto _ : state)
        benchmark::DoNotOptimize(pylon::computeTwoWayStop(*record, pylon::hcm6thTexts));
}
BENCHMARK(TwoWayStop)->Unit(benchmark::kMicrosecond);

static void AllWayStopTwoLanes(benchmark::State& state) {
    const AllWayStopRecord record = makeAllWayStop();
    for (const char* name : {"NB", "EB", "SB", "WB"})
        addApproach(*record, name, {{"L", 0, 60}, {"T", 2, 350, 3}, {"R", 0, 60}});
    for (auto _ : state)
        benchmark::DoNotOptimize(stilt::computeAllWayStop(*record, stilt::hcm6thTexts));
}
BENCHMARK(AllWayStopTwoLanes)->Unit(benchmark::kMicrosecond);
