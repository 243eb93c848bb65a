#include "SignalMovement.h"
#include "HcmSignalAnalysis.h"
#include "PonNodeSUnit.h"
#include "ResultRow.h"

namespace {
constexpr int kMostVehicles = 9999, kMostLanes = 9;
}

template <class E> std::optional<SignalMovement> SignalMovement::Of(const TCLaneGroup& group) {
    const TSSignal* signal = AsSignal(&group.GetNode());
    const int number = SignalParseData<E>::GetCurrentLocalIndex(signal, &group);
    if (number <= 0) return std::nullopt;
    return SignalMovement{SignalResults<E>::Of(*signal), number};
}

template <class E>
std::optional<SignalMovement> SignalMovement::ThroughOf(const TCApproach& approach) {
    const TSSignal* signal = AsSignal(&approach.Node());
    if (!signal) return std::nullopt;
    const SignalResults<E>& results = SignalResults<E>::Of(*signal);
    const int k = results.LocalApproachOf(approach.mApproachId);
    if (k == 0) return std::nullopt;
    return SignalMovement{results, ThruMovement(k)};
}

template std::optional<SignalMovement> SignalMovement::Of<Hcm2010>(const TCLaneGroup&);
template std::optional<SignalMovement> SignalMovement::Of<Hcm6th>(const TCLaneGroup&);
template std::optional<SignalMovement> SignalMovement::ThroughOf<Hcm2010>(const TCApproach&);
template std::optional<SignalMovement> SignalMovement::ThroughOf<Hcm6th>(const TCApproach&);

int SignalMovement::FlowRate() const {
    return std::min(Scaled(values.IntVolumeN[1][number], 0), kMostVehicles);
}

int SignalMovement::Lanes() const {
    return std::min(values.IntLanesN[1][number], kMostLanes);
}

int SignalMovement::Capacity() const {
    return std::min(Scaled(values.IntCapacityN[1][number], 0), kMostVehicles);
}

int SignalMovement::VolumeToCapacity() const {
    return Scaled(values.GetVolumeToCapacity(number), 3);
}

int SignalMovement::PlatoonRatio() const {
    return Scaled(RoundToDecimals(values.GetMovementPlatoonRatio(number), 2), 2);
}

int SignalMovement::PedestrianGreen() const {
    return Scaled(values.PhasePedGreenN[1][Through()], 1);
}

bool AnyVolumeAboveCapacity(const SignalValues& values) {
    for (int movement = 1; movement <= kLastMovement; ++movement)
        if (values.IntVolumeN[1][movement] > values.IntCapacityN[1][movement]) return true;
    return false;
}

bool ClearanceKept(const SignalValues& values, int timer) {
    constexpr double kTolerance = 0.05; // times are entered in tenths
    const int phase = values.TimerPhaseAssign[1][timer][0];
    if (phase < 1 || phase > kNemaPhases) return true;
    const double entered = values.PhaseYellowN[1][phase] + values.PhaseRedClearN[1][phase];
    return std::abs(entered - values.TimerIntergreen[1][timer]) < kTolerance;
}

bool ClearanceChanged(const SignalValues& values) {
    for (int timer = 1; timer <= 8; ++timer)
        if (!ClearanceKept(values, timer)) return true;
    return false;
}
