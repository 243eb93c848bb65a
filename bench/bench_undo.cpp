// One edit with its undo step in a network of 2,000 signals: under 1 ms. A hundred steps take less memory than the network.
#include "NetworkGenerator.h"
#include "PonNetworkSUnit.h"
#include "PonNodeSUnit.h"
#include <benchmark/benchmark.h>
#include <malloc.h>

namespace {

struct LoadedHost : IEditorHost {
    bool IsLoaded(const TCNetwork&) const override { return true; }
};

size_t MemoryInUse() {
    return ::mallinfo2().uordblks;
}

void EditWithUndo(benchmark::State& state) {
    LoadedHost host;
    const size_t before = MemoryInUse();
    TSNetwork net(host);
    MakeGridNetwork(net, 40, 50);
    const size_t network = MemoryInUse() - before;
    int id = 0, speed = 30;
    size_t steps = 0;
    for (auto _ : state) {
        TCNode* node = nullptr;
        while (!node || !node->IsSignal()) node = net.NetNode(id = id % net.mMaxNodeId + 1);
        TCApproach* approach = node->GetApproach(2);
        NetTrans trans(net);
        approach->SetData(speed = speed == 30 ? 35 : 30, itSpeed);
        trans.end({efNoRecalc, efNoUpdate});
        if (++steps == 100)
            state.counters["steps/network"] =
                static_cast<double>(MemoryInUse() - before - network) / static_cast<double>(network);
    }
}
BENCHMARK(EditWithUndo)->Unit(benchmark::kMicrosecond)->Iterations(400);

} // namespace
