// The figures of the Highway Capacity Manual on the map of a town of 2,025 signals.
#include "AnalysingHost.h"
#include "DrawnNetwork.h"
#include "NetworkGenerator.h"
#include "PonNodeSUnit.h"
#include <benchmark/benchmark.h>

namespace {

void LabelsAfterOneEdit(benchmark::State& state, eGridInfo labels) {
    constexpr int kInTheMiddle = 1100, kEastbound = 4;
    AnalysingHost host;
    TSNetwork net(host);
    MakeGridNetwork(net, 45, 45);
    net.mMapNodeInfoType = labels;
    net.MakeDiagramScene(0);
    const int before = host.Figures()->AnalysesSoFar();
    int volume = 400;
    for (auto _ : state) {
        state.PauseTiming();
        net.NetNode(kInTheMiddle)->GetLG(kEastbound, LN_THRU)->SetData(volume += 20, itVolume);
        state.ResumeTiming();
        net.MakeDiagramScene(0);
    }
    state.counters["analyses"] = benchmark::Counter(host.Figures()->AnalysesSoFar() - before,
                                                    benchmark::Counter::kAvgIterations);
}
BENCHMARK_CAPTURE(LabelsAfterOneEdit, Hcm2010, giHCM2010IntDelay)
    ->Iterations(10)
    ->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(LabelsAfterOneEdit, Hcm6th, giHCM6thIntDelay)
    ->Iterations(10)
    ->Unit(benchmark::kMillisecond);

// All that a map has to work out which shows such figures for the first time.
void FirstFigures(benchmark::State& state, eGridInfo labels, eTextType diagrams) {
    IEditorHost host;
    TSNetwork net(host);
    MakeGridNetwork(net, 45, 45);
    net.Drawn().Terrain();
    net.mMapNodeInfoType = labels;
    net.mMapDiagramType = diagrams;
    for (auto _ : state) {
        AnalysedFigures figures;
        figures.PrepareLabels(net);
        figures.PrepareDiagrams(net);
    }
}
BENCHMARK_CAPTURE(FirstFigures, LabelsOf2010, giHCM2010IntDelay, ttNone)
    ->UseRealTime()
    ->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(FirstFigures, LabelsOf6th, giHCM6thIntDelay, ttNone)
    ->UseRealTime()
    ->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(FirstFigures, DiagramsOf6th, giNone, ttHCM6thDelay)
    ->UseRealTime()
    ->Unit(benchmark::kMillisecond);

} // namespace
