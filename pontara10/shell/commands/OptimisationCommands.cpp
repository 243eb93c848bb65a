#include "OptimisationCommands.h"
#include "OffsetOptimiser.h"
#include "PonAppendFrm.h"
#include "PonMainFrm.h"
#include "PonOptCyclesFrm.h"
#include "PonOptOffsetFrm.h"
#include "PonPartitionFrm.h"
#include "RunControls.h"

// The current signal, unless there is none or its timings are locked.
static TSSignal* SignalToOptimize(TfrmPontaraMain& main) {
    TSSignal* signal = main.CurrentSignal();
    if (!signal || !signal->Plan()->mTimePlanIsLocked) return signal;
    main.DoSetStatus("Timings locked, value can't be changed", clRed);
    return nullptr;
}

void OptimizeSplits(TfrmPontaraMain& main) {
    if (TSSignal* signal = SignalToOptimize(main)) signal->SetNodeData(0, itCycle);
}

void OptimizeCycleLength(TfrmPontaraMain& main) {
    TSSignal* signal = SignalToOptimize(main);
    if (!signal) return;
    main.FLoadedNetwork->CalcNatCycs(signal->mNodeId);
    signal->SetNodeData(signal->SPlan()->mNaturalCycle, itCycle);
}

void OptimizeOffset(TfrmPontaraMain& main) {
    TSSignal* signal = SignalToOptimize(main);
    if (!signal) return;
    main.DoSetStatus("Optimizing Intersection", clBlack);
    RunProgress progress(&main);
    OptimizeIntersectionOffset(*main.FLoadedNetwork, *signal->SPlan(), progress);
    main.DoSetStatus("Done", clBlack);
}

void PartitionNetwork(TfrmPontaraMain& main) {
    TfrmPartitionNetwork(&main).Show(main);
}

void OptimizeNetworkCycle(TfrmPontaraMain& main) {
    if (main.AskSaveChanges(false))
        TOptCycleWnd(&main, *main.FLoadedNetwork, main.OptResults()).exec();
}

void OptimizeNetworkOffsets(TfrmPontaraMain& main) {
    if (main.AskSaveChanges(false)) TOptOffsetWnd(&main, *main.FLoadedNetwork).exec();
}

void AppendResults(TfrmPontaraMain& main) {
    std::string arterial, zone;
    main.DoGetCurrentArt(arterial, zone);
    TfrmAppend(&main, *main.FLoadedNetwork, main.OptResults(), main.DoGetCurrentI(), zone).exec();
}
