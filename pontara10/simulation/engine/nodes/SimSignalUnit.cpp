// The signalised node: its controller, its tick, its records.
#include "SimSignalUnit.h"
#include "PonImageFileUnit.h"
#include "SimActuateUnit.h"
#include "SimHistoryUnit.h"
#include "SimNetManagerUnit.h"
#include "SimVehTypesUnit.h"

namespace quillon {

TSignalized::TSignalized(SimContext& context, ::TSignalized& node)
    : TIntersection(context, node), drawn(node) {
    TakeController();
}

void TSignalized::UpdateNode() {
    TIntersection::UpdateNode();
    TakeController();
}

void TSignalized::TakeController() {
    mSignalController = std::static_pointer_cast<TSignalController>(drawn.mSignalController);
    mActuatedController = mSignalController->AsActuated();
    mPhaseLights.clear();
    for (int phase = 1; phase <= kMaxPhaseId; ++phase)
        if (mSignalController->Plan().GetCPhaseObject(phase)) mPhaseLights.push_back({phase});
    mHeadsAreLit = false;
}

// ---- time ----

void TSignalized::SetNodeTime(int32_t t) {
    if (OwnsController()) mSignalController->SetControllerTime(t);
    drawn.mNodeTrafficSignals = {};
    drawn.mNodeSignalsDuration = {};
    LightNodeSignalsBoxes();
    drawn.UpdateNodeTrafficSignals(false);
}

void TSignalized::BeginInterval(bool bClear) {
    if (OwnsController()) mSignalController->BeginInterval(bClear);
}

void TSignalized::EndInterval() {
    if (OwnsController()) mSignalController->EndInterval();
}

void TSignalized::IncrementNodeTime() {
    if (OwnsController()) mSignalController->IncrementControllerTime();
    LightNodeSignalsBoxes();
    ReadNodeTrafficSignals();
    mIntersectionCondApproveDirections.ClearCondApproveDirections();
    ApproveSignalVehicles();
}

void TSignalized::UpdateNodeDetectors() {
    for (const TLink* link : Links()) {
        const auto& ready = link->mPedestrians.mPedestrianIsReady;
        const int phase = link->road.mLinkPedestrianPhase;
        if ((ready[SIM_LEFT_TO_RIGHT] || ready[SIM_RIGHT_TO_LEFT]) && phase > 0 &&
            mActuatedController->mActPhases[phase].bPedPhase)
            mActuatedController->PedCall(phase);
        link->UpdateLinkDetectors(*mActuatedController);
    }
}

bool TSignalized::VehNoticesGreen(const TVehicle& veh, int approach, int direction) const {
    return kGreenSignals.Has(drawn.mNodeTrafficSignals[approach][direction]) &&
           drawn.mNodeSignalsDuration[approach][direction] >=
               sim.gVehicleTypes.mDriverTypes[veh.mDriverType].greenReact;
}

bool TSignalized::PtOnSomething(const PointInfo& point, eObType& obType, int& id) const {
    int storedType = 0;
    if (!drawn.PtOnSomething(point, storedType, id)) return false;
    obType = otAct;
    return true;
}

// ---- history and statistics ----

void TSignalized::WriteNodeHistoryRecord(TTrafHistoryManager& hist, bool b3d) {
    if (OwnsController()) mSignalController->WriteControllerHistoryRecord(hist, b3d);
    AddToHistory2(hist, b3d);
    if (!b3d) return;
    LightNodeSignalsBoxes();
    const auto sink = [&hist](const void* bytes, int count) { hist.AddRecord0(bytes, count); };
    DImageHistory lamps(sink, drawn.Terrain().settings.visible.items);
    drawn.DrawNodeSignalsBoxesBulbs(lamps);
}

void TSignalized::ReadNodeHistoryRecord(SIM_HistoryRecordType tag, std::span<const uint8_t> ptr) {
    mSignalController->ReadControllerHistoryRecord(tag, ptr);
    TIntersection::ReadNodeHistoryRecord(tag, ptr);
}

void TSignalized::WriteStats(std::ostream& bf) const {
    if (OwnsController()) mSignalController->WriteStats(bf);
    TIntersection::WriteStats(bf);
}

void TSignalized::ReadStats(std::istream& bf, int run) {
    if (OwnsController()) mSignalController->ReadStats(bf, run);
    TIntersection::ReadStats(bf, run);
}

void TSignalized::WriteStatsTail(std::ostream& bf) const {
    if (OwnsController()) mSignalController->WriteStatsTail(bf);
}

void TSignalized::ReadStatsTail(std::istream& bf, int run) {
    if (OwnsController()) mSignalController->ReadStatsTail(bf, run);
}

void TSignalized::averageRuns(int runs) {
    if (OwnsController()) mSignalController->AverageRuns(runs);
    TIntersection::averageRuns(runs);
}

} // namespace quillon
