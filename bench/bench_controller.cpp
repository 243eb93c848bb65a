#include "ControllerRig.h"
#include <benchmark/benchmark.h>
#include <random>

// Within 1 s: an hour of an eight-phase intersection with traffic on every approach.
static void EmulatedHour(benchmark::State& state) {
    caldrin::ControllerRig rig;
    rig.Start();
    std::minstd_rand random;
    for (auto _ : state)
        for (int second = 0; second < 3600; ++second) {
            for (int detector = 1; detector <= caldrin::kDetectors; detector += 4) rig.Detector(detector, random() % 4 == 0);
            rig.Seconds(1);
        }
}
BENCHMARK(EmulatedHour)->Unit(benchmark::kMillisecond);
