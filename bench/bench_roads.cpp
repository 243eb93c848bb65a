#include "NetworkGenerator.h"
#include "PonNetworkTerrain.h"
#include "PonNodestUnit.h"
#include "QPainterDevice.h"
#include "StartWindows.h"
#include <benchmark/benchmark.h>
#include <QImage>
#include <QPainter>

namespace {

void Refresh(TCNetwork& net) {
    for (int id = 1; id <= net.mMaxNodeId; ++id)
        if (TCNode* node = net.NetNode(id)) node->RecalcStage1(3);
}

void BuildDrawnNetwork(benchmark::State& state) { // 2,000 intersections: under 500 ms
    TCNetwork net;
    MakeGridNetwork(net, 40, 50);
    Refresh(net);
    SIM_NetworkTerrain terrain(net);
    for (auto _ : state) terrain.MakeTerrainFromNetwork(false);
}
BENCHMARK(BuildDrawnNetwork)->Unit(benchmark::kMillisecond);

void RedrawAfterAnEdit(benchmark::State& state) { // of one intersection among 2,000
    TCNetwork net;
    MakeGridNetwork(net, 40, 50);
    Refresh(net);
    SIM_NetworkTerrain terrain(net);
    terrain.MakeTerrainFromNetwork(false);
    int id = net.mMaxNodeId / 2;
    while (!net.NetNode(id) || !net.NetNode(id)->IsSignal()) ++id;
    net.NetNode(id)->mNodeChangedFlags = dirLane;
    for (auto _ : state) terrain.MakePartialNetwork();
}
BENCHMARK(RedrawAfterAnEdit)->Unit(benchmark::kMillisecond);

// 100 intersections in full detail at 1600 x 1000: under 16 ms
void PaintView(benchmark::State& state) {
    StartWindows();
    TCNetwork net;
    MakeGridNetwork(net, 10, 10);
    Refresh(net);
    SIM_NetworkTerrain terrain(net);
    terrain.MakeTerrainFromNetwork(false);
    SIM_Scene scene;
    terrain.MakeNetworkScene(scene, false);
    net.FindExts();
    QImage image(1600, 1000, QImage::Format_RGB32);
    const int width = (net.mNetMaxX - net.mNetMinX) * 10,
              height = (net.mNetMaxY - net.mNetMinY) * 10;
    for (auto _ : state) {
        QPainter painter(&image);
        painter.setRenderHint(QPainter::Antialiasing);
        QPainterDevice device(painter);
        const WorldInfo world{net.mNetMinX * 10,
                              net.mNetMaxY * 10,
                              net.mNetMaxX * 10,
                              net.mNetMinY * 10,
                              1000,
                              std::max(width, height),
                              &device,
                              0};
        scene.PaintScene(world, device, RasterOp::Copy, NoColour);
    }
}
BENCHMARK(PaintView)->Unit(benchmark::kMillisecond);

} // namespace
