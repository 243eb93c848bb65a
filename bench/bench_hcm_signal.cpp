// A signal in a coordinated town, from its node to its results: under 2 ms by HCM 2010, under 4 ms
// by the 6th edition.
#include "HcmSignalAnalysis.h"
#include "modelHCM6th.h"
#include "NetworkGenerator.h"
#include "PonNetworkSUnit.h"
#include "PonNodeSUnit.h"
#include <benchmark/benchmark.h>

template <typename Analysis> static void Measure(benchmark::State& state, Analysis analyse) {
    constexpr int kMiddleSignal = 11;
    IEditorHost host;
    TSNetwork net(host);
    MakeGridNetwork(net, 3, 3);
    for (auto _ : state)
        if (const std::string message = analyse(AsSignal(net.NetNode(kMiddleSignal)));
            !message.empty())
            state.SkipWithError(message.c_str());
}

template <class E> static void NodeToResults(benchmark::State& state) {
    Measure(state, [](TSSignal* signal) {
        std::string message;
        HcmSignalAnalysis<E>::PerformComputation(signal, false, message);
        return message;
    });
}
BENCHMARK(NodeToResults<Hcm2010>)->Unit(benchmark::kMicrosecond);
BENCHMARK(NodeToResults<Hcm6th>)->Unit(benchmark::kMicrosecond);

static void NodeToResultsByModel(benchmark::State& state) {
    THCM6thModel model;
    Measure(state, [&](TSSignal* signal) { return model.SetNode(signal, false); });
}
BENCHMARK(NodeToResultsByModel)->Unit(benchmark::kMicrosecond);
