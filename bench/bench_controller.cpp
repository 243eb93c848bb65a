#include "ControllerRig.h"
#include <benchmark/benchmark.h>

// An hour of an eight-phase intersection with calls all round: within a second.
static void EmulatedHour(benchmark::State& state) {
    caldrin::ControllerRig rig;
    rig.Start([](caldrin::ControllerDatabase& db) {
        db.coordModes.coordOperationalMode = caldrin::kPatternFree;
    });
    for (auto _ : state)
        for (int second = 0; second < 3600; ++second) {
            rig.Detector(second * 8 % 64 + 1, second % 3);
            rig.Seconds(1);
        }
}
BENCHMARK(EmulatedHour)->Unit(benchmark::kMillisecond);
