// The offset optimisation as its dialog proposes it (three passes, with lead and lag) on signals of
// eight phases: 20 within 3 s, 100 within 20 s, and at 1,000 at most twice as long a signal as at
// 100.
#include "NetworkGenerator.h"
#include "OffsetPasses.h"
#include "PonErrorCheck.h"
#include "SavedTimings.h"
#include <benchmark/benchmark.h>

namespace {

struct LoadedHost : IEditorHost {
    bool IsLoaded(const TCNetwork&) const override { return true; }
};

struct NoFindings : TErrorCheckBase {
    void AddFinding(const std::string&, int, int, const std::string&) override {}
};

void OptimiseOffsets(benchmark::State& state) {
    LoadedHost host;
    TSNetwork net(host);
    MakeGridNetwork(net, static_cast<int>(state.range(0)), static_cast<int>(state.range(1)));
    IProgress progress;
    NoFindings log;
    for (auto _ : state) OptimizeNetworkOffsets(net, {}, progress, log);
    state.counters["a signal"] = {double(state.range(0) * state.range(1)),
                                  benchmark::Counter::kIsRate | benchmark::Counter::kInvert};
}
BENCHMARK(OptimiseOffsets)
    ->Args({1, 20})
    ->Args({4, 5})
    ->Args({1, 100})
    ->Args({10, 10})
    ->Args({25, 40})
    ->Unit(benchmark::kSecond)
    ->Iterations(1)
    ->UseRealTime();

} // namespace
