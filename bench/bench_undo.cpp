// One edit with its undo step in a network of 2,000 signals: about 2 ms without recalculation, most
// of it to see what analyses have stored since the last step. A hundred steps take less memory than
// the network.
#include "NetworkGenerator.h"
#include "PonNetworkSUnit.h"
#include "PonNodeSUnit.h"
#include <benchmark/benchmark.h>
#include <malloc.h>

namespace {

struct LoadedHost : IEditorHost {
    bool IsLoaded(const TCNetwork&) const override { return true; }
};

double MemoryInUse() {
    return static_cast<double>(::mallinfo2().uordblks);
}

void EditWithUndo(benchmark::State& state) {
    const EFlags how = state.range(0) != 0 ? EFlags() : EFlags{efNoRecalc, efNoUpdate};
    LoadedHost host;
    const double empty = MemoryInUse();
    TSNetwork net(host);
    MakeGridNetwork(net, 40, 50);
    net.undoMang.Clear();
    int id = 0, speed = 30;
    const auto edit = [&] {
        TCNode* node = nullptr;
        while (!node || !node->IsSignal()) node = net.NetNode(id = id % net.mMaxNodeId + 1);
        NetTrans trans(net);
        node->GetApproach(2)->SetData(speed = speed == 30 ? 35 : 30, itSpeed);
        trans.end(how);
    };
    edit(); // the first one has everything to calculate
    const double before = MemoryInUse();
    int steps = 0;
    for (auto _ : state) {
        edit();
        if (++steps == 100)
            state.counters["steps/network"] = (MemoryInUse() - before) / (before - empty);
    }
}
BENCHMARK(EditWithUndo)
    ->ArgName("recalculated")
    ->Arg(0)
    ->Arg(1)
    ->Unit(benchmark::kMicrosecond)
    ->Iterations(100);

} // namespace
