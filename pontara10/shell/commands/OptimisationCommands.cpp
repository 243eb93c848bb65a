#include "OptimisationCommands.h"
#include "OffsetOptimiser.h"
#include "PonAppendFrm.h"
#include "PonMainFrm.h"
#include "PonOptCyclesFrm.h"
#include "PonOptOffsetFrm.h"
#include "PonPartitionFrm.h"
#include "RunControls.h"

namespace {

void OnUnlockedSignal(TfrmPontaraMain& main, const char* name,
                      std::function<void(TSSignal&)> optimize) {
    main.On(name, [&main, optimize = std::move(optimize)] {
        TSSignal* signal = main.CurrentSignal();
        if (!signal) return;
        if (signal->Plan()->mTimePlanIsLocked)
            return main.DoSetStatus("Timings locked, value can't be changed", clRed);
        optimize(*signal);
    });
}

} // namespace

void ConnectOptimisationCommands(TfrmPontaraMain& main) {
    TSNetwork& net = *main.FLoadedNetwork;
    OnUnlockedSignal(main, "dxbOptSplits",
                     [](TSSignal& signal) { signal.SetNodeData(0, itCycle); });
    OnUnlockedSignal(main, "dxbOptCycle", [&net](TSSignal& signal) {
        net.CalcNatCycs(signal.mNodeId);
        signal.SetNodeData(signal.SPlan()->mNaturalCycle, itCycle);
    });
    OnUnlockedSignal(main, "dxbOptOffset", [&main, &net](TSSignal& signal) {
        main.DoSetStatus("Optimizing Intersection", clBlack);
        RunProgress progress(&main);
        OptimizeIntersectionOffset(net, *signal.SPlan(), progress);
        main.DoSetStatus("Done", clBlack);
    });

    main.On("dxbPartition", [&main] { TfrmPartitionNetwork(&main).Show(main); });
    main.On("dxbNetCycle", [&main, &net] {
        if (main.AskSaveChanges(false)) TOptCycleWnd(&main, net, main.OptResults()).exec();
    });
    main.On("dxbNetOffsets", [&main, &net] {
        if (main.AskSaveChanges(false)) TOptOffsetWnd(&main, net).exec();
    });
    main.On("dxbAppendFiles", [&main, &net] {
        std::string arterial, zone;
        main.DoGetCurrentArt(arterial, zone);
        TfrmAppend(&main, net, main.OptResults(), main.DoGetCurrentI(), zone).exec();
    });
}
