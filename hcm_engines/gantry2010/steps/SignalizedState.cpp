#include "SignalizedState.h"

LeftMode LeftModeOf(std::string_view text) {
    if (text == "Prot.") return LeftMode::Protected;
    if (text == "Perm.") return LeftMode::Permitted;
    if (text == "Pr/Pm") return LeftMode::ProtectedPermitted;
    if (text == "Split") return LeftMode::Split;
    if (text == "--") return LeftMode::None;
    return LeftMode::Unknown;
}

Sequence SequenceOf(std::string_view text) {
    if (text.empty()) return Sequence::None;
    if (text == "Lead") return Sequence::Lead;
    if (text == "Lag") return Sequence::Lag;
    return Sequence::Unknown;
}

void SignalizedState::LoadInput(const T_HCM_SIGNAL_IN& input) {
    record = input;
    for (int phase = 0; phase <= 8; ++phase) {
        PhaseLeftMode[phase] = LeftModeOf(record.PhaseLeftModeN[1][phase].view());
        PhaseSequence[phase] = SequenceOf(record.PhaseSequenceN[1][phase].view());
    }
    std::copy(std::begin(IntParkBusSatFlowAdjN), std::end(IntParkBusSatFlowAdjN),
              GivenParkBusFactorN);
    // A left turn that moved to the through movement's timer leaves its own without a phase. That
    // phase, which has the number of the left turn, still runs there.
    for (int timer = 1; timer <= 8; ++timer) {
        const int moved = TimerProtPermWithShared[timer], left = TimerPhaseAssign[timer][1];
        if (moved > 0 && TimerPhaseAssign[moved][0] == 0 && left <= 8)
            TimerPhaseAssign[moved][0] = left;
    }
}
