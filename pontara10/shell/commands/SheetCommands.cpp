#include "SheetCommands.h"
#include "ActivityLog.h"
#include "PonDetectTempFrm.h"
#include "PonMainFrm.h"
#include "PonNetsetFrm.h"
#include "PonNodeSUnit.h"
#include "PonPhaseTempFrm.h"
#include "PonRingBarrFrm.h"
#include "PonTimeClusterFrm.h"

namespace {

// The current signal's, unless it is locked.
TSTimePlan* PlanToEdit(const TfrmPontaraMain& main, const char* whenLocked) {
    TSTimePlan* plan = main.CurrentSignal() ? main.CurrentSignal()->SPlan() : nullptr;
    if (!plan || !plan->mTimePlanIsLocked) return plan;
    AddToActivityLog("Timing", whenLocked);
    return nullptr;
}

} // namespace

void EditNetworkSettings(TfrmPontaraMain& main) {
    TNetSettings(&main, *main.FLoadedNetwork).Show(main.DoGetCurFormType());
}

void EditPhaseTemplates(TfrmPontaraMain& main) {
    TPhaseTempWnd(&main, *main.FLoadedNetwork).Show();
}

void EditDetectorTemplates(TfrmPontaraMain& main) {
    TDetectTempWnd(&main, *main.FLoadedNetwork).Show();
}

void EditRingsAndBarriers(TfrmPontaraMain& main) {
    if (TSTimePlan* plan = PlanToEdit(main, "Timings locked, rings and barriers can't be set."))
        TRingBarrWnd(&main, [&main] { main.ShowUserGuide(); }).Show(*plan);
}

void EditClusters(TfrmPontaraMain& main) {
    if (TSTimePlan* plan = PlanToEdit(main, "Timings locked, clusters can't be set."))
        TTimingClusterWnd(&main, main).Show(*plan);
}
