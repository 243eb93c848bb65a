// A split that is typed into the timing sheet of one among 2,000 signals is answered in sheet and map within 60 ms.
#include "NetworkGenerator.h"
#include "PonMainFrm.h"
#include "PonMapFrm.h"
#include "PonTimingFrm.h"
#include <benchmark/benchmark.h>
#include <QApplication>
#include <QTemporaryDir>

namespace {

constexpr int kEastbound = 4, kSignalInTheMiddle = 1117, kTotalSplitRow = 14;

enum class MapShows { Volumes, Delays };

void EditSplit(benchmark::State& state, MapShows shown) {
    static const QTemporaryDir home;
    for (const char* variable : {"HOME", "XDG_CONFIG_HOME", "XDG_DATA_HOME"}) qputenv(variable, home.path().toUtf8());
    qputenv("QT_QPA_PLATFORM", "offscreen");
    static int count = 0;
    [[maybe_unused]] static const auto* application = new QApplication(count, nullptr);
    TfrmPontaraMain window;
    window.Start();
    window.resize(1600, 1000);
    TSNetwork& net = *window.FLoadedNetwork;
    NetTrans trans(net, false);
    MakeGridNetwork(net, 40, 50);
    net.mMapDiagramType = shown == MapShows::Delays ? ttDelay : ttVolumes;
    net.mMapNodeInfoType = shown == MapShows::Delays ? giLOS : giNone;
    net.AddToNetworkCurChanges(NET_CHANGED_NEW_OR_OLD);
    trans.end();
    dynamic_cast<IMapWindow&>(*window.ChildForm(cwMap)).ZoomToInt(kSignalInTheMiddle);
    window.DoOpenPropertyForm(cwMap, kSignalInTheMiddle, kEastbound, true, fvSidePanel);
    window.DoOpenPropertyForm(cwTiming, kSignalInTheMiddle, kEastbound, true, fvSidePanel);
    TPropSheet& sheet = dynamic_cast<TTimingWnd&>(*window.GetCurrentChildForm()).GetPropSheet();
    QApplication::processEvents();

    int split = 300;
    for (auto _ : state) {
        split = split == 300 ? 340 : 300;
        sheet.OnPostChange(2, kTotalSplitRow, split, {});
        QApplication::processEvents(); // paints
        if (sheet.GetCells(2, kTotalSplitRow) != std::to_string(split / 10) + ".0")
            state.SkipWithError("the split was not taken");
    }
}
BENCHMARK_CAPTURE(EditSplit, VolumesOnTheMap, MapShows::Volumes)->Unit(benchmark::kMillisecond)->Iterations(20);
BENCHMARK_CAPTURE(EditSplit, DelaysOnTheMap, MapShows::Delays)->Unit(benchmark::kMillisecond)->Iterations(20);

} // namespace
