#include "TemporaryFolder.h"
#include "TolvarHost.h"
#include <benchmark/benchmark.h>

// One second of 255 eight-phase controllers with calls all round, stepped tenth by tenth: within
// 250 ms of processor time.
static void SecondOf255Controllers(benchmark::State& state) {
    constexpr int kControllers = 255, kHost = 1000, kEightPhaseDefaults = 309;
    const TemporaryFolder folder;
    std::string devices;
    for (int id = 1; id <= kControllers; ++id)
        devices += "<device type='asc'><id>" + std::to_string(id) + "</id><database>" +
                   std::to_string(id) + ".dat</database></device>";
    PutFile(folder / "vc.xml", "<transportation>" + devices + "</transportation>");

    const TolvarHost host(PROGRAM_FOLDER, folder.path);
    for (int id = 1; id <= kControllers; ++id) host.Set(id, kEightPhaseDefaults, 0, 1);
    host.InitControl(kHost, kTypeNull, 0, 0);
    host.Run(kHost, 100);

    int tenth = 0, greens = 0;
    for (auto _ : state)
        for (const int end = tenth + 10; tenth < end; ++tenth) {
            host.Run(kHost, 1);
            for (int id = 1; id <= kControllers; ++id) {
                host.Set(id, kCodeDetectorInput, tenth % 3, (tenth + id) % 64 + 1);
                for (int channel = 1; channel <= 8; ++channel)
                    greens += host.Get(id, kCodeChannelState, channel) == 4;
            }
        }
    state.counters["greens"] = double(greens) / tenth / kControllers;
}
BENCHMARK(SecondOf255Controllers)
    ->Unit(benchmark::kMillisecond)
    ->MeasureProcessCPUTime()
    ->Iterations(120);
