#include "Gantry2010.h"
#include "SignalizedEngine.h"

namespace {

constexpr int Refused = 2;

template <std::size_t N> bool Terminated(const RecordText (&texts)[N]) {
    return std::all_of(std::begin(texts), std::end(texts),
                       [](const RecordText& text) { return text.view().size() < sizeof text; });
}

bool CanFollow(const T_HCM_SIGNAL_IN& r) {
    const auto within = [](int value, int last) { return value >= 0 && value <= last; };
    if (r.maxIterations < 1 || r.maxIterations > 100 || r.MultiPeriod > 4) return false;
    for (const int(&served)[4] : r.TimerPhaseAssign[1])
        if (!within(served[0], 8) || !within(served[1], 18) || !within(served[2], 18) ||
            !within(served[3], 18))
            return false;
    if (std::any_of(std::begin(r.TimerProtPermWithShared[1]),
                    std::end(r.TimerProtPermWithShared[1]), [](int timer) { return timer > 8; }))
        return false;
    return r.AreaType[1].view().size() < sizeof(RecordText) &&
           r.Phase2Direction[1].view().size() < sizeof(RecordText) &&
           Terminated(r.PhaseMovementN[1]) && Terminated(r.PhaseSequenceN[1]) &&
           Terminated(r.PhaseLeftModeN[1]) && Terminated(r.IntRightLaneInfluenceN[1]) &&
           Terminated(r.IntLaneGroupVolumeUseN[1]) && Terminated(r.IntLaneAssignN[1]) &&
           Terminated(r.IntParkingPresenceN[1]) &&
           std::all_of(std::begin(r.TimerGroupAssignedLanes[1]),
                       std::end(r.TimerGroupAssignedLanes[1]),
                       [](const RecordText(&labels)[4]) { return Terminated(labels); });
}

} // namespace

extern "C" [[gnu::visibility("default")]] int HCM_Signalized(T_HCM_SIGNAL_IN* record) {
    if (!record || !CanFollow(*record)) return Refused;
    SignalizedEngine engine(*record);
    engine.Compute();
    engine.WriteResults(*record);
    return 0;
}
