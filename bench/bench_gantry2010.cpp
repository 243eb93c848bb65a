// A signalised intersection with twelve lane groups: under 2 ms.
#include "../tests/gantry2010/TestIntersection.h"
#include <benchmark/benchmark.h>

static void TwelveLaneGroups(benchmark::State& state) {
    TestIntersection i;
    i->maxIterations = int(state.range(0));
    for (const int through : {2, 4, 6, 8})
        i.ProtectedLeft(through, "Pr/Pm"), i.Lanes(through, 1, 2, 1),
            i.Volumes(through, 150, 800, 120);
    i->IntInitialQueN[1][2] = 5; // brings the saturated pass too
    const T_HCM_SIGNAL_IN input = *i;
    for (auto _ : state) {
        T_HCM_SIGNAL_IN record = input;
        benchmark::DoNotOptimize(HCM_Signalized(&record));
    }
}
BENCHMARK(TwelveLaneGroups)->Arg(10)->Arg(100)->Unit(benchmark::kMicrosecond);
