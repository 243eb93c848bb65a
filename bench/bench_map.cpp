// The map of 2,000 signals: a repaint is to take less than 16 ms with a hundred of them in view,
// less than 50 ms with all. Other figures are to be there within 20 ms, the answer to an edit
// within 150 ms.
#include "MapLabels.h"
#include "MapMainWindow.h"
#include "NetworkGenerator.h"
#include "StartWindows.h"
#include <benchmark/benchmark.h>

namespace {

constexpr int kRows = 40, kColumns = 50, kBlock = 500; // feet

MapMainWindow& Town() {
    StartWindows();
    static MapMainWindow* const main = [] {
        auto* made = new MapMainWindow;
        made->panel.resize(1400, 900);
        NetTrans trans(made->net, false);
        MakeGridNetwork(made->net, kRows, kColumns);
        made->net.AddToNetworkCurChanges(NET_CHANGED_NEW_OR_OLD);
        trans.end();
        return made;
    }();
    return *main;
}

// Shows so many signals across the window.
void Show(TMapPanel6& panel, int across) {
    LineInfo window;
    window.p1 = {kBlock * 10, kBlock * 10};
    window.p2 = {kBlock * (10 + across), kBlock * (10 + across * 9 / 14)};
    panel.DoZoomWindow(window);
}

void Zoomed(benchmark::State& state) { // the whole picture
    TMapPanel6& panel = *Town().map->MapPanel1;
    Show(panel, static_cast<int>(state.range(0)));
    const int scale = panel.GetScle();
    int other = 0;
    for (auto _ : state) panel.DoZoomScale(scale + (++other & 1));
}
BENCHMARK(Zoomed)->Arg(3)->Arg(12)->Unit(benchmark::kMillisecond);

void ZoomedToAll(benchmark::State& state) {
    TMapPanel6& panel = *Town().map->MapPanel1;
    panel.ZoomAll();
    const int scale = panel.GetScle();
    int other = 0;
    for (auto _ : state) panel.DoZoomScale(scale + (++other & 1));
}
BENCHMARK(ZoomedToAll)->Unit(benchmark::kMillisecond);

void Panned(benchmark::State& state) { // ten pixels each way
    TMapPanel6& panel = *Town().map->MapPanel1;
    Show(panel, static_cast<int>(state.range(0)));
    const int step = panel.GetScle() * 10 / 4;
    int sign = 1;
    for (auto _ : state) {
        sign = -sign;
        panel.SetScrollAbs(step * sign, step * sign);
    }
}
BENCHMARK(Panned)->Arg(12)->Arg(50)->Unit(benchmark::kMillisecond);

// What the map shows beside the network while a node is moved.
void Display(TSNetwork& net, eTextType diagram, eGridInfo information) {
    NetTrans trans(net, false);
    net.mMapDiagramType = diagram;
    net.mMapNodeInfoType = information;
    net.AddToNetworkCurChanges(NET_CHANGED_MAP_SETTINGS);
    trans.end();
}

void MovedNode(benchmark::State& state) { // the edit, its recalculation and the refreshed map
    MapMainWindow& main = Town();
    Show(*main.map->MapPanel1, 12);
    Display(main.net, static_cast<eTextType>(state.range(0)),
            static_cast<eGridInfo>(state.range(1)));
    const int node = main.net.NodeInPoint({kBlock * 15, kBlock * 15, 0});
    int moves = 0;
    for (auto _ : state)
        main.net.MoveNetworkNode(node, {kBlock * 15 + (++moves & 1) * 30, kBlock * 15, 0});
}
BENCHMARK(MovedNode)
    ->ArgNames({"diagram", "information"})
    ->Args({ttVolumes, giNone})
    ->Args({ttGreen, giCycles})
    ->Args({ttDelay, giAverageDelay})
    ->Args({ttNone, giCFCurrent})
    ->Unit(benchmark::kMillisecond);

void SwitchedInformation(benchmark::State& state) { // at the nodes
    MapMainWindow& main = Town();
    Show(*main.map->MapPanel1, 12);
    bool zones = false;
    for (auto _ : state) Display(main.net, ttVolumes, (zones = !zones) ? giZones : giNodeNumber);
}
BENCHMARK(SwitchedInformation)->Unit(benchmark::kMillisecond);

void SwitchedDiagrams(benchmark::State& state) { // at the movements
    MapMainWindow& main = Town();
    Show(*main.map->MapPanel1, 12);
    const auto other = static_cast<eTextType>(state.range(0));
    bool volumes = false;
    for (auto _ : state) Display(main.net, (volumes = !volumes) ? ttVolumes : other, giNone);
}
BENCHMARK(SwitchedDiagrams)
    ->ArgName("diagram")
    ->Arg(ttNone)
    ->Arg(ttSpeed)
    ->Arg(ttDelay)
    ->UseRealTime()
    ->Unit(benchmark::kMillisecond);

void TypedVolume(benchmark::State& state) { // with the coordinatability of every link on the map
    MapMainWindow& main = Town();
    Show(*main.map->MapPanel1, 12);
    Display(main.net, ttVolumes, static_cast<eGridInfo>(state.range(0)));
    constexpr int kEastbound = 4;
    const int node = main.net.NodeInPoint({kBlock * 15, kBlock * 15, 0});
    int volume = 480;
    for (auto _ : state)
        main.net.NetNode(node)->GetLG(kEastbound, LN_THRU)->SetData(volume ^= 32, itVolume);
}
BENCHMARK(TypedVolume)
    ->ArgName("information")
    ->Arg(giCFCurrent)
    ->Arg(giCFNatural)
    ->UseRealTime()
    ->Unit(benchmark::kMillisecond);

void DeletedNode(benchmark::State& state) {
    MapMainWindow& main = Town();
    Show(*main.map->MapPanel1, 12);
    Display(main.net, ttVolumes, giNone);
    const int node = main.net.NodeInPoint({kBlock * 15, kBlock * 15, 0});
    for (auto _ : state) {
        main.net.DeleteNode(node, false);
        state.PauseTiming();
        main.net.undoMang.PerformUndo();
        state.ResumeTiming();
    }
}
BENCHMARK(DeletedNode)->UseRealTime()->Unit(benchmark::kMillisecond);

} // namespace
