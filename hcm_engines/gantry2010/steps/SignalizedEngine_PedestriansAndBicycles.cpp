#include "SignalizedEngine.h"
#include <cmath>

// Share of the time that pedestrians fill the conflict zone, from their flow during the pedestrian
// green (p/h).
static float PedestrianOccupancy(float flow) {
    const double v = std::min(5000.0f, flow);
    return float(v <= 1000 ? v / 2000 : v / 10000 + 0.4);
}

// Turning vehicles can pass beside the people in the conflict zone when there are more lanes to
// turn into than lanes to turn from.
static float TurnFactor(float occupied, bool spareLane) {
    return std::max(0.01f, float(1 - (spareLane ? 0.6 * occupied : double(occupied))));
}

static bool HasSpareLane(const SignalizedState& s, int turn) {
    int receiving = 0; // the through movement whose road the turn enters
    switch (turn) {
    case 1:
    case 12: receiving = 4; break;
    case 3:
    case 14: receiving = 6; break;
    case 5:
    case 16: receiving = 8; break;
    case 7:
    case 18: receiving = 2; break;
    default: return false;
    }
    return std::trunc(s.IntReceivedLanesN[receiving]) > float(std::max(1, s.IntLanesN[turn]));
}

static float PedestrianGreen(const SignalizedState& s, int phase, float green) {
    const float pedestrians = s.PhasePedGreenN[phase];
    return pedestrians > 0 && pedestrians < green ? pedestrians : green;
}

void SignalizedEngine::SetProportionOnGreen() {
    for (int movement = 1; movement <= 18; ++movement) {
        const float green = std::max(0.0f, EffectiveGreen(TimerOfMovement(movement), movement));
        IntPortionOnGreenN[movement] =
            IntVolumeN[movement] > 0
                ? std::min(1.0f, Ratio(green * IntPlatoonRatioN[movement], CycleLength))
                : 0;
    }
}

void SignalizedEngine::SetPedBikeFactors() {
    for (int timer = 1; timer <= 8; ++timer) {
        const TimerMovements m = MovementsOf(timer);
        if (!m.HasLanes()) continue;
        const OpposingTraffic opposing = OpposingMovements(timer, m.L);
        const auto set = [&](int movement, float factor) {
            IntPedBikeSatFlowAdjN[movement] = factor;
        };
        switch (m.mode) {
        case LeftMode::ProtectedPermitted:
            if (m.lanesL > 0) set(m.L, PermittedLeftPedBikeFactor(timer, m.L, opposing));
            break;
        case LeftMode::Protected:
            if (m.lanesL > 0) set(m.L, 1);
            break;
        case LeftMode::None:
            if (m.shared < 0) break;
            if (m.shared > 0) set(m.L, PermittedLeftPedBikeFactor(timer, m.L, opposing));
            set(m.R, RightPedBikeFactor(m));
            break;
        case LeftMode::Permitted:
            set(m.L, PermittedLeftPedBikeFactor(timer, m.L, opposing));
            set(m.R, RightPedBikeFactor(m));
            break;
        case LeftMode::Split:
            set(m.L, ProtectedLeftPedBikeFactor(m, opposing));
            set(m.R, RightPedBikeFactor(m));
            break;
        case LeftMode::Unknown: break;
        }
    }
}

// Pedestrians conflict with a permitted left turn only once the opposing queue has cleared, and
// then in its gaps.
float SignalizedEngine::PermittedLeftPedBikeFactor(int timer, int left,
                                                   const OpposingTraffic& opposing) const {
    if (IntVolumeN[left] <= 0 || PhaseMinGreenN[opposing.through] <= 0) return 1;
    const float green = std::max(ShortestGreen, TimerPermEffGreen[timer]);
    const float pedGreen = PedestrianGreen(*this, opposing.through, green);
    // s, until the opposing queue has cleared
    const float queue = std::max(0.0f, green - TimerPermServeTime[timer]);
    if (queue >= pedGreen) return 1;

    const float during =
        PedestrianOccupancy(IntPedVolumeN[opposing.through] * CycleLength / pedGreen);
    const float afterQueue = float((1 - 0.5 * queue / pedGreen) * during);
    float occupied = std::exp(-opposing.flow / 720) * afterQueue;
    if (green > queue) occupied *= (pedGreen - queue) / (green - queue);
    return TurnFactor(occupied, HasSpareLane(*this, left));
}

float SignalizedEngine::ProtectedLeftPedBikeFactor(const TimerMovements& m,
                                                   const OpposingTraffic& opposing) const {
    if (m.vL <= 0 || PhaseMinGreenN[m.phase] <= 0 || opposing.approachFlow >= 0.001f) return 1;
    const float green = std::max(PhaseMinGreenN[m.phase], EffectiveGreen(m.timer, m.L));
    const float pedGreen = PedestrianGreen(*this, m.phase, green);
    const float occupied =
        PedestrianOccupancy(IntPedVolumeN[opposing.through] * CycleLength / pedGreen) * pedGreen /
        green;
    return TurnFactor(occupied, HasSpareLane(*this, m.L));
}

float SignalizedEngine::RightPedBikeFactor(const TimerMovements& m) const {
    if (m.vR <= 0 || PhaseMinGreenN[m.phase] <= 0) return 1;
    const float green = std::max(PhaseMinGreenN[m.phase], EffectiveGreen(m.timer, m.R));
    const float pedGreen = PedestrianGreen(*this, m.phase, green);
    const float pedestrians =
        PedestrianOccupancy(IntPedVolumeN[m.T] * CycleLength / pedGreen) * pedGreen / green;
    const float bicycleFlow = std::min(1900.0f, IntBikeVolumeN[m.T] * CycleLength / green);
    const float bicycles = bicycleFlow >= 1 ? bicycleFlow / 2700 + 0.02f : 0;
    return TurnFactor(pedestrians + bicycles - pedestrians * bicycles, HasSpareLane(*this, m.R));
}
