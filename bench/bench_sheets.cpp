// A split in the timing sheet, or a volume in an HCM sheet, of one among 2,000 signals is answered
// in sheet and map within 60 ms.
#include "MapLabels.h"
#include "NetworkGenerator.h"
#include "PonMainFrm.h"
#include "PonTimingFrm.h"
#include "StartWindows.h"
#include "viewHCM6th.h"
#include <benchmark/benchmark.h>
#include <QApplication>
#include <QTemporaryDir>

namespace {

constexpr int kEastbound = 4, kSignalInTheMiddle = 1117, kTotalSplitRow = 14, kVolumeRow = 2;

struct MapShows {
    eTextType diagrams;
    eGridInfo labels;
};
constexpr MapShows kVolumes{ttVolumes, giNone}, kDelays{ttDelay, giLOS};
constexpr MapShows k2010Delays{ttHCM2010Delay, giHCM2010LOSNode},
    k6thDelays{ttHCM6thDelay, giHCM6thLOSNode};

// "CPU" is that of the main thread, which others help with painting and with reading all nodes.
void Edits(benchmark::internal::Benchmark* run) {
    run->Unit(benchmark::kMillisecond)->Iterations(20);
}

// The main window on the grid, with a sheet of the signal in the middle beside the map.
std::unique_ptr<TfrmPontaraMain> WindowWith(eChildWindow sheet, MapShows shown) {
    static const QTemporaryDir home;
    for (const char* variable : {"HOME", "XDG_CONFIG_HOME", "XDG_DATA_HOME"})
        qputenv(variable, home.path().toUtf8());
    StartWindows();
    auto window = std::make_unique<TfrmPontaraMain>();
    window->Start();
    window->resize(1600, 1000);
    TSNetwork& net = *window->FLoadedNetwork;
    NetTrans trans(net, false);
    MakeGridNetwork(net, 40, 50);
    net.mMapDiagramType = shown.diagrams;
    net.mMapNodeInfoType = shown.labels;
    net.AddToNetworkCurChanges(NET_CHANGED_NEW_OR_OLD);
    trans.end();
    dynamic_cast<IMapWindow&>(*window->ChildForm(cwMap)).ZoomToInt(kSignalInTheMiddle);
    window->DoOpenPropertyForm(cwMap, kSignalInTheMiddle, kEastbound, true, fvSidePanel);
    window->DoOpenPropertyForm(sheet, kSignalInTheMiddle, kEastbound, true, fvSidePanel);
    QApplication::processEvents();
    return window;
}

void EditSplit(benchmark::State& state, MapShows shown) {
    const auto window = WindowWith(cwTiming, shown);
    TPropSheet& sheet = dynamic_cast<TTimingWnd&>(*window->GetCurrentChildForm()).GetPropSheet();
    int split = 300;
    for (auto _ : state) {
        split = split == 300 ? 340 : 300;
        sheet.OnPostChange(2, kTotalSplitRow, split, {});
        QApplication::processEvents(); // paints
        if (sheet.GetCells(2, kTotalSplitRow) != std::to_string(split / 10) + ".0")
            state.SkipWithError("the split was not taken");
    }
}
BENCHMARK_CAPTURE(EditSplit, VolumesOnTheMap, kVolumes)->Apply(Edits);
BENCHMARK_CAPTURE(EditSplit, DelaysOnTheMap, kDelays)->Apply(Edits);

void EditHcmVolume(benchmark::State& state, eChildWindow kind, MapShows shown) {
    const auto window = WindowWith(kind, shown);
    auto* screen = dynamic_cast<TviewHCM6thForm*>(window->GetCurrentChildForm());
    TPropSheet& sheet =
        screen ? screen->Grid()
               : dynamic_cast<TPropForm&>(*window->GetCurrentChildForm()).GetPropSheet();
    int volume = 500;
    for (auto _ : state) {
        volume = volume == 500 ? 560 : 500;
        sheet.OnPostChange(2, kVolumeRow, volume, std::to_string(volume));
        QApplication::processEvents();
        if (sheet.GetCells(2, kVolumeRow) != std::to_string(volume))
            state.SkipWithError("the volume was not taken");
    }
}
BENCHMARK_CAPTURE(EditHcmVolume, In2010, cwHCM2010AutoForm, kVolumes)->Apply(Edits);
BENCHMARK_CAPTURE(EditHcmVolume, In2010WithDelays, cwHCM2010AutoForm, kDelays)->Apply(Edits);
BENCHMARK_CAPTURE(EditHcmVolume, In2010WithItsOwnDelays, cwHCM2010AutoForm, k2010Delays)
    ->Apply(Edits);
BENCHMARK_CAPTURE(EditHcmVolume, In6thEdition, cwDXHCM6thAuto, kVolumes)->Apply(Edits);
BENCHMARK_CAPTURE(EditHcmVolume, In6thEditionWithDelays, cwDXHCM6thAuto, kDelays)->Apply(Edits);
BENCHMARK_CAPTURE(EditHcmVolume, In6thEditionWithItsOwnDelays, cwDXHCM6thAuto, k6thDelays)
    ->Apply(Edits);

} // namespace
