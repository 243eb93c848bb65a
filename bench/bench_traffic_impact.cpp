// A route across 15 x 15 equal blocks within 0.1 s; 40 routes through 2,000 intersections within
// the same; the window on 500 intersections within 1 s; the check after an edit costs nothing
// without developments.
#include "FakeMainWindow.h"
#include "NetworkGenerator.h"
#include "PonMainDM.h"
#include "PonMapFrm.h"
#include "PonRoutingUnit.h"
#include "PonTIAFrm.h"
#include "PonTIAIntegrationDM.h"
#include "PonTIAIntegrityThreadUnit.h"
#include "Progress.h"
#include "StartWindows.h"
#include <benchmark/benchmark.h>

namespace {

struct Town {
    Town(int rows, int columns) {
        net.ClearUpdate();
        MakeGridNetwork(net, rows, columns);
        study.ReadStudy(std::nullopt);
    }
    void Develop() { // ten origins along the southern edge, two driveways in the far corner
        study.dmTIA.PossMove = DoBuildMovementTable(net);
        study.dmTIA.dmTIADevelopment.DoDevelopmentInsert({});
        DevelopmentTrips trips = Trips();
        for (int node = 1; node <= 10; ++node) trips.AddSitePoint(SiteKind::Origin, node);
        for (const int back : {0, 1}) trips.AddSitePoint(SiteKind::Driveway, net.mMaxNodeId - back);
        study.dmTIA.InsManualTG(study.dmTIA.dmTIADevelopment.FCurrentDevelopment.ID,
                                TripGeneration::Of(600, 400, 0));
        IProgress silent;
        trips.DoCalcRoutes(silent);
        trips.DoCalcDistribution();
        CalcMovementVolumes(study.dmTIA, net);
    }
    DevelopmentTrips Trips() {
        return {study.dmTIA, net, study.dmTIA.dmTIADevelopment.FCurrentDevelopment.ID};
    }

    TdmMain database;
    TrafficImpactStudy study{database.conSqlite};
    IEditorHost host;
    TSNetwork net{host};
};

void RouteAcrossTheGrid(benchmark::State& state) {
    StartWindows();
    Town town(15, 15);
    const MovementTable table = DoBuildMovementTable(town.net);
    for (auto _ : state)
        state.counters["nodes"] = double(
            FindRoutePath(table, town.net, 1, town.net.mMaxNodeId, true, state.range(0)).size());
}
BENCHMARK(RouteAcrossTheGrid)->ArgName("byTime")->Arg(0)->Arg(1)->Unit(benchmark::kMillisecond);

void FindFortyRoutes(benchmark::State& state) {
    StartWindows();
    Town town(static_cast<int>(state.range(0)), static_cast<int>(state.range(1)));
    town.Develop();
    IProgress silent;
    for (auto _ : state) town.Trips().DoCalcRoutes(silent);
}
BENCHMARK(FindFortyRoutes)->Args({20, 25})->Args({40, 50})->Unit(benchmark::kMillisecond);

void OpenTheWindow(benchmark::State& state) {
    struct MainWithMap : FakeMainWindow {
        using FakeMainWindow::FakeMainWindow;
        TChildForm* ChildForm(eChildWindow) const override { return map; }
        TChildForm* map = nullptr;
    };
    StartWindows();
    Town town(20, 25);
    town.Develop();
    MainWithMap main(town.net);
    main.map = new TMapWnd(main);
    for (auto _ : state) {
        TfrmTIA window(main, town.study);
        window.CheckIntegrity();
        window.show();
        window.grab();
    }
    delete main.map;
}
BENCHMARK(OpenTheWindow)->Unit(benchmark::kMillisecond)->Iterations(3)->MeasureProcessCPUTime();

void CheckAfterAnEdit(benchmark::State& state) {
    StartWindows();
    Town town(20, 25);
    if (state.range(0)) town.Develop();
    for (auto _ : state) benchmark::DoNotOptimize(CheckTIAIntegrity(town.study.dmTIA, town.net));
}
BENCHMARK(CheckAfterAnEdit)->ArgName("developments")->Arg(0)->Arg(1)->Unit(benchmark::kMicrosecond);

} // namespace
