#include "GeneralInputs.h"
#include "PonApproachIds.h"
#include "PonNodeSUnit.h"

namespace {

std::string_view SequenceText(const TCTimePlan& plan, const ApproachSlots& slots, int phase) {
    if (!plan.GetCPhaseObject(phase)) return {};
    if (!IsLeftMovement(phase)) return "--";
    if (!slots.ColumnApproaches[LookupLocalApproachIndex(phase)]) return {};
    const int position = plan.mTimePlanPhasePosn[phase];
    if (position == 1) return "Lead";
    return position == 2 ? "Lag" : "";
}

bool RunTogether(const TCTimePlan& plan, int one, int other) {
    const TCPhase *a = plan.GetCPhaseObject(one), *b = plan.GetCPhaseObject(other);
    return a && b && a->mPhaseOffset == b->mPhaseOffset && a->mExtendedSplit == b->mExtendedSplit;
}

} // namespace

LeftModes GetCurrentMovementLeftMode(const ApproachSlots& slots, int localApproachIndex) {
    if (!slots.ColumnApproaches[localApproachIndex]) return {};
    if (slots.IsStem(localApproachIndex)) return {{}, kSplitMode};

    const auto [leftPerm, leftProt, thruProt] = slots.AssignPhases(localApproachIndex);
    if (leftPerm == 0 && leftProt == 0 && thruProt != 0) return {{}, kPermittedMode};
    if (slots.IsApproachSplitPhased(localApproachIndex)) return {{}, kSplitMode};
    // Where nobody comes towards it, its own phase may last as long as that of the others.
    if (leftProt != 0 && slots.IsCurrentApproachTerminating(localApproachIndex) &&
        RunTogether(*slots.ColumnApproaches[localApproachIndex]->Node().Plan(), leftProt, thruProt))
        return {{}, kSplitMode};
    if (leftProt != 0)
        return leftProt == thruProt
                   ? LeftModes{}
                   : LeftModes{leftPerm == 0 ? kProtectedMode : kProtectedPermittedMode,
                               kOwnPhaseMode};
    return {{}, slots.IsLocalApproachSplit(localApproachIndex) ? kSplitMode : kPermittedMode};
}

std::string_view GetPhaseLeftModeN(const ApproachSlots& slots, int phase) {
    const LeftModes modes = GetCurrentMovementLeftMode(slots, LookupLocalApproachIndex(phase));
    return IsLeftMovement(phase) ? modes.left : modes.thru;
}

template <class E> void GeneralInputs<E>::GetGeneralInputs(const SignalReading<E>& reading) {
    const auto& [node, slots, caller, parameters] = reading;
    const char* area = node.bCBD ? "CBD" : "Other";
    const char* direction =
        slots.ColumnApproaches[1]
            ? kApproachNames.at(static_cast<std::size_t>(slots.GetApproachIndex(1)))
            : "";
    if constexpr (E::is6th) {
        parameters.AreaType = area;
        parameters.Phase2Direction = direction;
    } else {
        parameters.AreaType[1] = area;
        parameters.Phase2Direction[1] = direction;
    }

    for (int phase = 1; phase <= kNemaPhases; ++phase) {
        parameters.PhaseSequenceN[1][phase] = SequenceText(*node.Plan(), slots, phase);
        parameters.PhaseLeftModeN[1][phase] = GetPhaseLeftModeN(slots, phase);
    }

    // An overlap runs with the left turn out of the street that it enters.
    for (const int k : kLocalApproaches) {
        const TCLaneGroup* right = slots.ColumnRightLaneGroups[k];
        if (!right || !IsOverlapTurn(*right)) continue;
        const bool counterClockwise = slots.AreCurrentNodeApproachesCounterClockwise();
        // in spite of its name
        parameters.IsIntersectionGeometryInClockwiseOrientation = counterClockwise;
        parameters.PhaseProtRightN[1][NemaPhase(ThruMovement(k) + (counterClockwise ? 5 : 1))] = 1;
    }
}

template struct GeneralInputs<Hcm2010>;
template struct GeneralInputs<Hcm6th>;
