// The cycle optimisation as its dialog proposes it, 50 to 150 s in steps of 10, on a town of 100
// signals of eight phases: 11 cycles.
#include "CycleRun.h"
#include "NetworkGenerator.h"
#include "PonNetworkSUnit.h"
#include "PonOptDM.h"
#include "Progress.h"
#include <benchmark/benchmark.h>

namespace {

struct LoadedHost : IEditorHost {
    bool IsLoaded(const TCNetwork&) const override { return true; }
};

void TryElevenCycles(benchmark::State& state) {
    LoadedHost host;
    TSNetwork net(host);
    MakeGridNetwork(net, 10, 10);
    TdmMain database;
    TdmOpt records(database, net);
    IProgress progress;
    for (auto _ : state)
        if (TryCycles(net, records, {}, progress).size() != 11) state.SkipWithError("incomplete");
}
BENCHMARK(TryElevenCycles)->Unit(benchmark::kSecond)->Iterations(1)->UseRealTime();

} // namespace
