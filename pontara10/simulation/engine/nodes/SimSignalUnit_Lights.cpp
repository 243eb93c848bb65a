// The signalised node: from phases to lamps, and from lamps to what a movement sees.
#include "SimSignalUnit.h"

namespace quillon {

void TSignalized::LightNodeSignalsBoxes() {
    if (AskController() || !mHeadsAreLit) LightHeads();
    for (TLink* link : Links())
        if (!std::exchange(link->mLampsAreSeen, true)) ShowLanesTheirLamps(*link);
}

bool TSignalized::AskController() {
    bool changed = false;
    for (PhaseLight& light : mPhaseLights) {
        int duration = 0;
        bool isNext = false;
        const SIM_SignalIndicationEnum indication =
            mSignalController->GetIndicationForLights(light.phase, duration, isNext);
        if (indication == light.indication && isNext == light.isNext) continue;
        light = {light.phase, indication, isNext};
        changed = true;
    }
    return changed;
}

void TSignalized::LightHeads() {
    for (TLink* link : Links()) {
        link->mLampsAreSeen = false;
        const int approach = link->mLinkApproachId;
        const auto &mainArm = drawn.mSignalsBoxesArms[approach],
                   &islandArm = drawn.mPorkchopSignalsBoxesArms[approach];
        mLaneLights[approach].resize(static_cast<std::size_t>(link->mLinkLanesNumberAtExit));
        for (int lane = 0; LaneLight & light : mLaneLights[approach]) {
            SIM_SignalsBox* island = islandArm ? islandArm->Head(lane) : nullptr;
            light = {};
            for (SIM_SignalsBox* head : {mainArm ? mainArm->Head(lane) : nullptr, island})
                if (head) light.lamp = LightLaneSignalsBox(approach, *head);
            ++lane;
        }
    }
    mHeadsAreLit = true;
    mHeadsAreRead = false;
}

int TSignalized::LightLaneSignalsBox(int approach, SIM_SignalsBox& head) const {
    const SIM_SignalBoxDirections& serves = head.GetSignalsBoxDirections();
    return head.LightBulbsByIndication(approach, MovementSignalStatus(approach, serves[0]),
                                       MovementSignalStatus(approach, serves[1]), serves,
                                       mSignalController->Plan());
}

// A right turn without lanes goes by the phases of the lanes that it shares.
SIM_TrafficSignalEnumSet TSignalized::MovementSignalStatus(int approach,
                                                           DirectionEnum direction) const {
    if (direction == LN_NONE) return {};
    const TCApproach& leg = *Stored().GetApproach(approach);
    const int prime = leg.FindPrimeDirection();
    const auto hasLanes = [&leg](int movement) {
        return leg.GetLaneGroup(movement) && leg.GetLaneGroup(movement)->mLaneGroupLanesNumber > 0;
    };
    int serving = leg.GetLaneGroup(direction) ? direction : prime;
    while (serving > prime && !hasLanes(serving)) --serving;
    const TCLaneGroup* group = leg.GetLaneGroup(serving);
    if (!group) return NA_TRAFFIC_SIGNAL;

    const auto bits = [this](const SIM_PhaseIdsBlock& phases,
                             SIM_TrafficSignalEnum green) -> SIM_TrafficSignalEnumSet {
        // yellow and red follow green in both enumerations
        const int shown = ListIndication(phases);
        if (shown > INDICATION_RED) return {};
        return static_cast<SIM_TrafficSignalEnum>(green + shown);
    };
    SIM_TrafficSignalEnumSet status = bits(group->PermPhases(), PERM_GREEN_TRAFFIC_SIGNAL) +
                                      bits(group->ProtPhases(), PROT_GREEN_TRAFFIC_SIGNAL);
    if (serving < direction) status += bits(group->ProtPhases(), PERM_GREEN_TRAFFIC_SIGNAL);
    return status;
}

namespace {

// Until the phase has cleared
int TimeLeft(const TSignalController& controller, int phase) {
    if (phase == 0) return 0;
    int duration = 0;
    bool isNext = false;
    const TCPhase& times = *controller.Plan().GetCPhaseObject(phase);
    switch (controller.GetIndicationForLights(phase, duration, isNext)) {
    case INDICATION_GREEN: return std::numeric_limits<int>::max();
    case INDICATION_YELLOW: return times.PhaseYelPlusRedTime() - duration;
    case INDICATION_RED: return times.mPhaseAllRedtime - duration;
    default: return 0;
    }
}

// All rings cross a barrier together. Within it each changes its phases at its own time.
bool TakesOver(const TSignalController& controller, int next, int phase) {
    const TCTimePlan& plan = controller.Plan();
    return plan.mTimePlanBarriers[next] != plan.mTimePlanBarriers[phase] ||
           TimeLeft(controller, controller.mActivePhase[plan.mTimePlanRings[next]]) <=
               TimeLeft(controller, phase);
}

} // namespace

// The best that any of the phases shows. A movement that goes on in the next phase stays green
// through the clearance.
SIM_SignalIndicationEnum TSignalized::ListIndication(const SIM_PhaseIdsBlock& phases) const {
    constexpr int kFree = -1;
    SIM_SignalIndicationEnum best = INDICATION_BLANK_RED;
    int serving = 0, next = 0;
    for (const int phase : phases.ids) {
        if (phase == 0) break;
        if (phase == kFree) return INDICATION_GREEN;
        int duration = 0;
        bool isNext = false;
        const auto shown = mSignalController->GetIndicationForLights(phase, duration, isNext);
        if (shown < best) serving = phase;
        best = std::min(best, shown);
        if (isNext) next = phase;
    }
    return serving > 0 && next > 0 && TakesOver(*mSignalController, next, serving)
               ? INDICATION_GREEN
               : best;
}

void TSignalized::ShowLanesTheirLamps(const TLink& link) const {
    const std::vector<LaneLight>& lanes = mLaneLights[link.mLinkApproachId];
    for (TVehicle* vehicle = link.FirstSortedVeh(); vehicle; vehicle = vehicle->mNextVeh) {
        if (!link.HasLane(vehicle->mLaneId)) continue;
        const LaneLight& light = lanes[static_cast<std::size_t>(vehicle->mLaneId)];
        if (light.lamp) vehicle->mCurLaneDirIndStatus = *light.lamp;
    }
}

void TSignalized::ReadNodeTrafficSignals() {
    if (!std::exchange(mHeadsAreRead, true)) return drawn.UpdateNodeTrafficSignals(true);
    for (const TLink* link : Links()) {
        const auto& shown = drawn.mNodeTrafficSignals[link->mLinkApproachId];
        auto& durations = drawn.mNodeSignalsDuration[link->mLinkApproachId];
        for (int movement = LN_U_TURN; movement <= LN_RIGHT_TURN_2; ++movement)
            durations[movement] += shown[movement] != NA_TRAFFIC_SIGNAL;
    }
}

} // namespace quillon
