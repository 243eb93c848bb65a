// A town of 2,000 coordinated signals: everything anew in under 4 s, one changed volume in under 50
// ms, delays and stops included. "MB" is what it takes in memory.
#include "NetworkGenerator.h"
#include "PonCalcNetworkUnit.h"
#include "PonNodeSUnit.h"
#include <benchmark/benchmark.h>
#include <malloc.h>

namespace {

double MemoryInUse() {
    const auto info = ::mallinfo2();
    return static_cast<double>(info.uordblks + info.hblkhd) / 1e6;
}

struct CalculatedTown {
    CalculatedTown() {
        const double before = MemoryInUse();
        MakeGridNetwork(net, 40, 50);
        net.CalcNetMOEs(0);
        megabytes = MemoryInUse() - before;
    }
    TCalcNetwork net;
    double megabytes;
};

CalculatedTown& TownAndItsMemory() {
    static const auto town = std::make_unique<CalculatedTown>();
    return *town;
}

TCalcNetwork& Town() {
    return TownAndItsMemory().net;
}

void RecalculateEverything(benchmark::State& state) {
    TCalcNetwork& net = Town();
    for (auto _ : state) {
        NetTrans trans(net, false);
        for (int id = 1; id <= net.mMaxNodeId; ++id)
            if (TCNode* node = net.NetNode(id))
                node->AddToNodeCurrentChanges({dirVol, dirLane, dirTiming});
        trans.end();
        net.CalcNetMOEs(0);
    }
    state.counters["MB"] = TownAndItsMemory().megabytes;
}
BENCHMARK(RecalculateEverything)->Unit(benchmark::kMillisecond)->UseRealTime();

void ChangeOneVolume(benchmark::State& state) {
    TCalcNetwork& net = Town();
    TSLaneGroup* group = nullptr;
    int seen = 0;
    for (int id = 1; id <= net.mMaxNodeId && !group; ++id)
        if (const TSSignal* signal = AsSignal(net.NetNode(id)); signal && ++seen == 1025)
            ForEachLaneGroup(*signal, [&](TSLaneGroup& loaded) {
                if (loaded.mLaneGroupVolume > 0) group = &loaded;
            });
    int volume = group->mLaneGroupVolume;
    for (auto _ : state) {
        group->SetData(volume ^= 1, itVolume);
        net.CalcNetMOEs(0);
    }
}
BENCHMARK(ChangeOneVolume)->Unit(benchmark::kMillisecond);

} // namespace
