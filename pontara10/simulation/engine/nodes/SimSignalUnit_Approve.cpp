// The signalised node: who may enter it.
#include "SimSignalUnit.h"
#include "SimVehTypesUnit.h"

namespace quillon {

namespace {

constexpr SIM_TrafficSignalEnumSet kYellowSignals{PROT_YELLOW_TRAFFIC_SIGNAL,
                                                  PERM_YELLOW_TRAFFIC_SIGNAL};
constexpr SIM_TrafficSignalEnumSet kRedSignals{PROT_RED_TRAFFIC_SIGNAL, PERM_RED_TRAFFIC_SIGNAL};
constexpr int kGapAtGreen = 40;        // ticks that through and right-turning traffic needs free
constexpr int kLongestSneak = 9;       // ticks into the red; driver type n gives up after n
constexpr int kSecondSneakerDelay = 5; // ticks that the one behind has less
constexpr int kSneakersHaveLeft = 30;  // ticks into the red
constexpr int kGreenLamp = 3;

// One approach in one tick. Times are ticks.
class SignalApproval {
public:
    SignalApproval(TSignalized& signal, TLink& approach)
        : node(signal), link(approach), types(signal.sim.gVehicleTypes), motion(signal.sim.motion),
          shown(signal.drawn.mNodeTrafficSignals[approach.mLinkApproachId]),
          duration(signal.drawn.mNodeSignalsDuration[approach.mLinkApproachId]) {}

    // Of those who were approved in the green, whoever can still stop does.
    void WithdrawApprovals() {
        for (int i = 0; i < link.mApprovedVehList.Count(); ++i) {
            const TVehInfo entry = link.mApprovedVehList.GetListVehInfo(i);
            if (entry.mVehRouteStep < 1 || !shown.Holds(entry.mVehDirection)) continue;
            if (TVehicle& veh = node.Vehicle(entry);
                StopsNow(veh, DistanceToCrossing(veh, entry.mVehRouteStep), entry.mVehDirection))
                veh.UnApprove(entry.mVehRouteStep);
        }
    }

    void ApprovePending(SIM_PriorityEnum pass) {
        for (int i = 0; i < link.mPendingVehList.Count(); ++i) { // the list may grow
            TVehInfo& entry = link.mPendingVehList.GetListVehInfo(i);
            const int step = entry.mVehRouteStep;
            const DirectionEnum movement = entry.mVehDirection;
            if (step < 1 || !shown.Holds(movement) || !SignalSuits(pass, movement) ||
                !LaneGroupSuits(pass, movement))
                continue;
            TVehicle& veh = node.Vehicle(entry);
            if (!veh.InDirectionToRTI(step) && !veh.RouteStepIsApproved(step) &&
                MayGo({veh, entry, step, movement}, pass))
                node.ApprovePending(link, i);
        }
    }

private:
    struct Waiting {
        TVehicle& veh;
        TVehInfo& entry; // with a priority, lower ones give way to it
        int step;
        DirectionEnum movement;
    };

    // Between two lights there is hardly room: who is in there, or can't stop before, drives out.
    static double DistanceToCrossing(const TVehicle& veh, int step) {
        while (step > 0 && veh.mRoute.mLinks[step]->mIsInsideCrossing) --step;
        return step > 0 ? veh.mDistToStopBar[step] : 0;
    }

    bool StopsNow(const TVehicle& veh, double distance, DirectionEnum movement) const {
        const SIM_TrafficSignalEnum signal = shown[movement];
        const int since = duration[movement];
        if (kYellowSignals.Has(signal))
            return since >= types.minYellowReact && since <= types.maxYellowReact &&
                   StopsAtYellow(veh, distance, since);
        // Who was held up on its last yards comes too late.
        const bool sneaks = movement < LN_THRU && signal == PERM_RED_TRAFFIC_SIGNAL;
        return kRedSignals.Has(signal) && since == (sneaks ? kSneakersHaveLeft : 0) &&
               veh.getYellowStopDist10(veh.mVehSpeed) <= distance;
    }

    bool StopsAtYellow(const TVehicle& veh, double distance, int yellow) const {
        if (node.mSignalController->Plan().mNoReactionDelayOnYellow == 1)
            return veh.MinStopDist10(veh.mVehSpeed) <= distance;
        return (distance >= motion.NEAR_STOPBAR_DIST || veh.mVehSpeed <= 0) &&
               yellow == types.mDriverTypes[veh.mDriverType].yellowReact &&
               veh.getYellowStopDist10(veh.mVehSpeed) <= distance;
    }

    bool SignalSuits(SIM_PriorityEnum pass, int movement) const {
        const SIM_TrafficSignalEnum signal = shown[movement];
        switch (pass) {
        case SNEAK_LEFT_RED_PRIORITY:
            return movement < LN_THRU && kRedSignals.Has(signal) &&
                   duration[movement] <= kLongestSneak;
        case MAIN_PRIORITY: return movement >= LN_THRU && kGreenSignals.Has(signal);
        case MAIN_LEFT_PRIORITY:
            return movement < LN_THRU &&
                   (!kRedSignals.Has(signal) ||
                    (movement == LN_LEFT_TURN && signal == PERM_RED_TRAFFIC_SIGNAL));
        default:
            return movement > LN_U_TURN &&
                   (signal == PERM_RED_TRAFFIC_SIGNAL || signal == STOP_TRAFFIC_SIGNAL);
        }
    }
    bool LaneGroupSuits(SIM_PriorityEnum pass, int movement) const {
        const TCLaneGroup* group = link.app().GetLaneGroup(movement);
        return group && (pass != RTOR_PRIORITY || (!group->mNoRTOR && group->PossibleTurnOnRed()));
    }

    bool MayGo(const Waiting& who, SIM_PriorityEnum pass) {
        if (pass == RTOR_PRIORITY) return MayTurnOnRed(who);
        const SIM_TrafficSignalEnum signal = shown[who.movement];
        if (kGreenSignals.Has(signal) && !HasReacted(who)) {
            who.entry.priority = pass;
            return false;
        }
        if (pass == MAIN_PRIORITY || signal == PROT_GREEN_TRAFFIC_SIGNAL) {
            who.entry.priority = pass;
            return !node.VehHasConflict(
                who.veh,
                {who.step, pass == MAIN_PRIORITY ? kGapAtGreen : Gap(who, LEFT_MAIN_GAP_TYPE),
                 pass});
        }
        const bool onGreenBall = signal == PERM_RED_TRAFFIC_SIGNAL &&
                                 who.movement == LN_LEFT_TURN &&
                                 who.veh.mCurLaneDirIndStatus == kGreenLamp;
        return signal == PERM_GREEN_TRAFFIC_SIGNAL || onGreenBall ? FindsGapInOncoming(who, pass)
                                                                  : MaySneak(who, pass);
    }

    // A permitted left turn that finds none waits inside the node, and so may the one behind it.
    bool FindsGapInOncoming(const Waiting& who, SIM_PriorityEnum pass) {
        TVehicle& veh = who.veh;
        if (!HasReacted(who) || veh.mDistToStopBar[who.step] > motion.NEAR_STOPBAR_DIST)
            return false;
        who.entry.priority = pass;
        veh.mVehFlags -= VF_WAIT_SNEAK;
        if (!node.VehHasConflict(veh, {who.step, Gap(who, LEFT_MAIN_GAP_TYPE), pass})) return true;
        veh.mVehFlags += VF_WAIT_SNEAK;
        veh.mSneakWaitRedTimeCounter = 0;
        if (TVehicle* behind = who.step == 1 ? Follower(veh) : nullptr;
            behind && behind->mDistToStopBar[1] <= motion.NEAR_STOPBAR_DIST) {
            behind->mVehFlags += VF_WAIT_SNEAK;
            behind->mSneakWaitRedTimeCounter = kSecondSneakerDelay;
        }
        return false;
    }

    // They leave in the yellow or the first moment of red.
    bool MaySneak(const Waiting& who, SIM_PriorityEnum pass) {
        TVehicle& veh = who.veh;
        if (!veh.mVehFlags.Has(VF_WAIT_SNEAK)) return false;
        const bool red = shown[who.movement] == PERM_RED_TRAFFIC_SIGNAL;
        if (red && duration[who.movement] >= veh.mDriverType - veh.mSneakWaitRedTimeCounter) {
            veh.mVehFlags -= VF_WAIT_SNEAK;
            return false;
        }
        who.entry.priority = pass;
        if (node.VehHasConflict(veh, {who.step, Gap(who, LEFT_MAIN_GAP_TYPE),
                                      red ? SNEAK_LEFT_RED_PRIORITY : MAIN_LEFT_PRIORITY}))
            return false;
        veh.mVehFlags -= VF_WAIT_SNEAK;
        return true;
    }

    bool MayTurnOnRed(const Waiting& who) {
        const double distance = who.veh.mDistToStopBar[who.step];
        const bool ready = link.app().GetLaneGroup(who.movement)->IsFree()
                               ? distance <= motion.NEAR_STOPBAR_DIST
                               : who.veh.mVehSpeed <= 0 && distance <= motion.gStopZoneDist;
        if (!ready) return false;
        who.entry.priority = RTOR_PRIORITY;
        return !node.VehHasConflict(who.veh, {who.step, Gap(who, RIGHT_GAP_TYPE), RTOR_PRIORITY});
    }

    bool HasReacted(const Waiting& who) const {
        return duration[who.movement] >= types.mDriverTypes[who.veh.mDriverType].greenReact;
    }
    int Gap(const Waiting& who, eGapType type) const {
        return node.GetGap(who.veh, type) + who.veh.mTimeToStopBar[who.step];
    }
    static TVehicle* Follower(const TVehicle& veh) {
        TVehicle* behind = veh.mPrevVeh;
        while (behind && behind->mLaneId != veh.mLaneId) behind = behind->mPrevVeh;
        return behind;
    }

    TSignalized& node;
    TLink& link;
    const TVehicleTypes& types;
    const MotionConstants& motion;
    const IndexedArray<SIM_TrafficSignalEnum, 1, 6>& shown; // by movement
    const IndexedArray<int32_t, 1, 6>& duration;
};

} // namespace

void TSignalized::ApproveSignalVehicles() {
    for (TLink* link : Links()) SignalApproval(*this, *link).WithdrawApprovals();
    ApproveVehsOnPorkchops();
    ManageVehiclesOnRTI();
    for (const SIM_PriorityEnum pass :
         {SNEAK_LEFT_RED_PRIORITY, MAIN_PRIORITY, MAIN_LEFT_PRIORITY, RTOR_PRIORITY})
        for (TLink* link : Links())
            if (link->mPendingVehList.Count() > 0)
                SignalApproval(*this, *link).ApprovePending(pass);
}

} // namespace quillon
