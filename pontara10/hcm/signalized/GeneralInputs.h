#pragma once
#include "SignalReading.h"

// How an approach's left turn is signalled, as the engine is told it at the left and at the through
// movement; empty: untold.
struct LeftModes {
    std::string_view left, thru;
};
// at the left movement
constexpr std::string_view kProtectedMode = "Prot.", kProtectedPermittedMode = "Pr/Pm";
constexpr std::string_view kPermittedMode = "Perm.", kSplitMode = "Split", kOwnPhaseMode = "--";

LeftModes GetCurrentMovementLeftMode(const ApproachSlots& slots, int localApproachIndex);
std::string_view GetPhaseLeftModeN(const ApproachSlots& slots, int phase);

// The reader of area type, direction of phase 2, lead and lag, left-turn modes and overlaps.
template <class E> struct GeneralInputs {
    static void GetGeneralInputs(const SignalReading<E>& reading);
};

using SignalHCM2010SupportGeneralInputs = GeneralInputs<Hcm2010>;
using SignalHCM6thSupportGeneralInputs = GeneralInputs<Hcm6th>;
