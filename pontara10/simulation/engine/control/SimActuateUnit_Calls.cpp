// The actuated controller: calls of detectors and pedestrians, and what it shows.
#include "SimActuateUnit.h"
#include "SimNetManagerUnit.h"
#include "SimSignalUnit.h"

namespace quillon {

namespace {

// A queue detector falls silent after its share of the green. Only a lane's first detector has a
// queue time or a delay.
bool Extends(const DetectorRecord& detector, bool first, const TActPhase& green) {
    return (detector.mDetectorType & kExtendsGreen) &&
           !(first && detector.queue > 0 && green.dynamicInfo.nGreenTime10 >= detector.queue);
}

} // namespace

// ---- calls ----

void TActuatedController::UpdateControlDetectors() {
    uint32_t calledFromAfar = 0;
    ForEachNode([&](const TSignalized& node) {
        for (const TLink* link : node.Links()) calledFromAfar |= link->PhasesCalledFromAfar();
    });
    for (TActPhase* phase : mPlanPhases)
        phase->UpdatePhaseState(calledFromAfar & PhaseBit(phase->nemaPhase));
    CollectNodeCalls();
    for (TActPhase* phase : mPlanPhases) phase->CountCallTimers();
}

template <typename Visit> void TActuatedController::ForEachNode(Visit visit) {
    for (int i = 0; i < mControllerNodeNumber; ++i)
        if (TNode* node = sim.gSimTerrain.Node(mSignalControllerNodeIds[i]);
            node && node->kind == DrawnKind::Signalised)
            visit(static_cast<TSignalized&>(*node));
}

void TActuatedController::CollectNodeCalls() {
    ForEachNode([](TSignalized& node) { node.UpdateNodeDetectors(); });
}

void TActuatedController::PedCall(int id) {
    if (!Runs(id)) return;
    TActPhase& phase = mActPhases[id];
    phase.Add(dpPedCall);
    // A green that nobody else wants would rest beside the button for ever. In the cycle it
    // walks anew as its own split begins, as the reference phases do.
    const bool nobodyElseCalls = mNextBarrier == kStayGreen || mNextBarrier == kToRest;
    const bool inTime =
        !KeepsTheCycle() || (!phase.IsCoordinated() && phase.offset10 == mControllerCycleTime);
    if (inTime && nobodyElseCalls && phase.IsGreen() && phase.bPedPhase && !phase.Has(dpDoingPed))
        phase.WalkAnew();
}

// While its switch phase is green, a lane extends that instead of calling its own phases.
bool TActuatedController::PlaceDetectorCall(const LaneDetectInfo& lane, int number) {
    const DetectorRecord& detector = lane.mDetectors[number];
    const bool first = number == 0, switched = ShowsGreen(lane.mDetectorSwitchPhase);
    bool placed = false, extended = false;
    for (const int id : lane.mDetectorExtendPhases.ids) {
        if (id == 0) break;
        if (!Runs(id)) continue;
        TActPhase& phase = mActPhases[id];
        if (phase.IsGreen()) {
            if (!Extends(detector, first, phase)) return placed && CallsPlaced(lane);
            extended = true;
        } else if (!(detector.mDetectorType & kPlacesCalls) || switched) {
            continue;
        } else if (first && detector.Delay > 0) {
            phase.Add(dpDelayCall);
            if (phase.dynamicInfo.mPhaseDelayTicks < detector.Delay) continue;
        }
        phase.PlaceCall(detector.mDetectorExtendTicks);
        placed = true;
    }
    if (switched && !extended && Extends(detector, first, mActPhases[lane.mDetectorSwitchPhase])) {
        mActPhases[lane.mDetectorSwitchPhase].PlaceCall(detector.mDetectorExtendTicks);
        placed = true;
    }
    return placed && CallsPlaced(lane);
}

bool TActuatedController::CallsPlaced(const LaneDetectInfo& lane) const {
    int extension = 0;
    for (int number = 0; number < lane.mDetectorsNumber; ++number)
        extension = std::max<int>(extension, lane.mDetectors[number].mDetectorExtendTicks);
    const auto isExtended = [extension](const TActPhase& phase) {
        return phase.dynamicInfo.mPhaseExtendTicks >= std::max(extension, 1);
    };

    const bool switched = ShowsGreen(lane.mDetectorSwitchPhase);
    bool anyGreen = false;
    for (const int id : lane.mDetectorExtendPhases.ids) {
        if (id == 0) break;
        if (!Runs(id)) continue;
        const TActPhase& phase = mActPhases[id];
        anyGreen = anyGreen || phase.IsGreen();
        if (!isExtended(phase) && !(extension == 0 && phase.Has(dpVehCall)) &&
            !(switched && !phase.IsGreen()))
            return false;
    }
    return anyGreen || !switched || isExtended(mActPhases[lane.mDetectorSwitchPhase]);
}

// ---- answers ----

SIM_SignalIndicationEnum TActuatedController::GetIndicationForLights(int phase, int& duration,
                                                                     bool& isNext) const {
    duration = 0;
    if (!Runs(phase)) return INDICATION_BLANK_RED;
    const int ring = Plan().mTimePlanRings[phase];
    if (mNextPhase[ring] == phase) isNext = true;
    if (mActivePhase[ring] != phase) return INDICATION_BLANK_RED;
    duration = mActPhases[phase].dynamicInfo.nGreenTime10;
    return mActPhases[phase].Indication();
}

bool TActuatedController::ControllerPedestrianWalkSignal(int phase) const {
    return ShowsGreen(phase) &&
           mActPhases[phase].dynamicInfo.nPedTimer10 <= mActPhases[phase].WalkTime10;
}

uint32_t TActuatedController::PhasesWith(eDynamicPhaseState flag) const {
    uint32_t phases = 0;
    for (const TActPhase* phase : mPlanPhases)
        if (phase->Has(flag)) phases |= PhaseBit(phase->nemaPhase);
    return phases;
}

void TActuatedController::GetSigStat(TActStat& state, int node) const {
    state = {.bActuated = true,
             .bCoordinated = bCoordinated,
             .bTrans = bTransitioning,
             .clk10 = mControllerCycleTime,
             .cycle = mSignalControllerCycle,
             .calls = PhasesWith(dpVehCall),
             .pedCalls = PhasesWith(dpPedCall),
             .activePhases = mActivePhase};
    for (int ring = 1; ring <= kRings; ++ring) {
        const TActPhase* phase = Active(ring);
        if (!phase) continue;
        int served = node;
        state.dirs[ring] = Plan().PhaseStr(phase->nemaPhase, served);
        state.ind[ring] = phase->Indication();
        state.nElapsedTime10[ring] = phase->dynamicInfo.nGreenTime10;
        state.minGreens[ring] = phase->minGreen10;
        state.maxGreens[ring] = phase->MaxGreen();
        state.forceOffs[ring] = phase->forceOff10;
        state.gap10s[ring] = phase->Has(dpGapOut) ? -1 : phase->dynamicInfo.GapTimer10;
        state.recalls[ring] = phase->mRecallType;
        if (phase->Has(dpDoingPed))
            state.SetPedestrianTime(ring, phase->dynamicInfo.nPedTimer10, phase->WalkTime10,
                                    phase->DontWalkTime10);
    }
}

} // namespace quillon
