#include "Folders.h"
#include "NetworkGenerator.h"
#include "SimMap.h"
#include "SimulationRig.h"
#include "StartWindows.h"
#include <benchmark/benchmark.h>

namespace {

using namespace quillon;

// A recorded run on a grid of signals, all of it in view on a screen of 1920 x 1000.
class ShownRun : public SimulationRig {
public:
    ShownRun(int side, int seconds) {
        Build([&](NetworkBuilder&, TCNetwork& made) {
            MakeGridNetwork(made, side, side);
            for (TCNode* node : made.Nodes())
                for (int leg = 1; node->IsSignal() && leg <= 9; ++leg)
                    if (TCApproach* approach = node->GetApproach(leg)) {
                        approach->PercMidBlock = 25;
                        approach->GetLaneGroup(LN_THRU)->mLaneGroupVolume = 650;
                    }
        });
        Schedule(300, seconds);
        Record();
        panel.resize(1920, 1000);
        panel.show();
        net.FindExts();
        const RectInfo range = net.Range();
        panel.SetPos({range.L * 10, range.t * 10},
                     (range.t - range.b) * 10 * 4 / panel.height() + 1);
        map.RenewStreets();
        map.RedrawBackground();
        shows = true;
    }

    bool ShowsMap() const override { return shows; }
    MapSight Sight() const override { return map.Sight(); }
    void UpdatePaintMap(std::unique_ptr<SIM_Scene> traffic) override {
        map.ShowTraffic(std::move(traffic));
        map.ComposeMap();
    }

    bool shows = false;
    TMapPanel6 panel;
    SimMap map{panel, scheduler};
};

void StartProgram() {
    if (qApp) return;
    StartWindows();
    SetProgramFolder(ProgramFolder().parent_path() / "bin"); // with the vehicles' shapes
}

// With 3,000 vehicles in view: under 25 ms.
void PaintTraffic(benchmark::State& state) {
    StartProgram();
    ShownRun run(10, 60);
    for (auto _ : state) run.scheduler.PaintDynamic(40);
    state.counters["vehicles"] = run.scheduler.GetCountInfo().active;
    if (const char* file = std::getenv("PICTURE")) run.panel.mMapPanelImage.save(file);
}
BENCHMARK(PaintTraffic)->Iterations(100)->MeasureProcessCPUTime()->Unit(benchmark::kMillisecond);

// To anywhere in an hour, with its picture: under 50 ms.
void SeekInAnHour(benchmark::State& state) {
    StartProgram();
    ShownRun run(5, 3600);
    int32_t offset = 0;
    for (auto _ : state)
        run.scheduler.SeekSchedulerTime(OFFSET_FROM_START_TIME,
                                        offset = (offset + 13'755) % 36'000);
    state.counters["vehicles"] = run.scheduler.GetCountInfo().active;
}
BENCHMARK(SeekInAnHour)->Iterations(100)->MeasureProcessCPUTime()->Unit(benchmark::kMillisecond);

} // namespace
