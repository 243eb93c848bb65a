// Stop control: from the capacities of movements to those of lanes, and to delays and queues.
#include "QueueingFormulas.h"
#include "UnsigAnalysis.h"

namespace {

constexpr double kFreeLaneCapacity = 1700;
constexpr EnumSet<SIM_MovementType> kAllTurns{SIM_LEFT_MOVEMENT, SIM_THRU_MOVEMENT,
                                              SIM_RIGHT_MOVEMENT};
constexpr double kHighestRatio = 3; // beyond it delays and queues mean nothing

double Ratio(double flow, double capacity) {
    if (capacity > 0) return std::min(flow / capacity, THCMUnsigAnalysis::kNoCapacity);
    return flow > 0 ? THCMUnsigAnalysis::kNoCapacity : 0;
}

double MeanDelay(double sum, double flow, bool allServed) {
    if (!allServed) return THCMUnsigAnalysis::kNoCapacity;
    return flow > 0 ? sum / flow : 0;
}

void SetUnhindered(TSApproach& approach, int lane) {
    approach.UNS_cSH[lane] = kFreeLaneCapacity;
    approach.mUnsigLaneDelay[lane] = approach.UNS_Queue[lane] = 0;
}

// The share of a shared lane's other traffic that comes to wait behind a left turn.
double ShareHeldUp(const TSLaneGroup& left, double otherFlow) {
    const double queued = 1 - left.UNS_p0;
    if (queued == 0) return 0;
    if (otherFlow == kFreeLaneCapacity) return 1;
    return std::clamp(queued / (1 - otherFlow / kFreeLaneCapacity), 0.0, 1.0);
}

} // namespace

double THCMUnsigAnalysis::ControlDelay(Load load) const {
    if (load.capacity <= 0) return load.flow == 0 ? 0 : kNoCapacity;
    const SignQueue queue{3600 / load.capacity, load.flow / load.capacity, Hours()};
    return std::fmin(queue.headway + queue.Waiting() + kSlowingForSign, kNoCapacity);
}

double THCMUnsigAnalysis::Queue95(Load load) const {
    if (load.capacity <= 0) return load.flow == 0 ? 0 : kNoCapacity;
    return std::fmin(SignQueue{3600 / load.capacity, load.flow / load.capacity, Hours()}.Length95(),
                     kNoCapacity);
}

// ---- the minor street ----

THCMUnsigAnalysis::Load THCMUnsigAnalysis::SharedLoad(Slot slot, int lane, Turns turns) const {
    double flow = 0, occupied = 0;
    bool blocked = false;
    dirs.ForEachTurn(slot, [&](SIM_MovementType turn, const TSLaneGroup& group) {
        const double part = group.mLGLaneVolume[lane];
        if (part <= 0 || !turns.Has(turn)) return;
        flow += part;
        if (group.UNS_cM > 0)
            occupied += part / group.UNS_cM;
        else
            blocked = true;
    });
    if (blocked) return {0, flow};
    return {occupied != 0 ? flow / occupied : kFreeLaneCapacity, flow};
}

// Raises the lane's capacity towards that of two lanes. Where the flare holds the whole queue, the
// answer is their delay.
std::optional<double> THCMUnsigAnalysis::WidenByFlare(Slot slot, int lane) const {
    TSApproach& approach = *dirs.Approach(slot);
    const Load others = SharedLoad(slot, lane, {SIM_LEFT_MOVEMENT, SIM_THRU_MOVEMENT}),
               right = SharedLoad(slot, lane, SIM_RIGHT_MOVEMENT);
    if (others.flow == 0 || right.flow == 0) return std::nullopt; // nobody to part from

    const double othersDelay = ControlDelay(others), rightDelay = ControlDelay(right);
    const int needed = Round(others.flow * std::max(othersDelay, rightDelay) / 3600 + 1);
    const double separate = std::min((1 + right.flow / others.flow) * others.capacity,
                                     (1 + others.flow / right.flow) * right.capacity);
    double& capacity = approach.UNS_cSH[lane];
    if (approach.UNSFlaredRight < needed) {
        capacity += (separate - capacity) * approach.UNSFlaredRight / needed;
        return std::nullopt;
    }
    capacity = separate;
    return (others.flow * othersDelay + right.flow * rightDelay) / (others.flow + right.flow);
}

void THCMUnsigAnalysis::CalcSharedLanes() const {
    dirs.ForEachLeg([&](Slot slot, TSApproach& approach) {
        for (int lane = 1; lane <= approach.UNS_totLanes && IsMinor(slot); ++lane) {
            const double flow = approach.mUnsigLaneVolume[lane];
            if (flow == 0) {
                SetUnhindered(approach, lane);
                continue;
            }
            approach.UNS_cSH[lane] = SharedLoad(slot, lane, kAllTurns).capacity;
            const bool flared = approach.UNSFlaredRight > 0 && lane == approach.UNS_totLanes;
            const std::optional<double> delayOfTwoLanes =
                flared ? WidenByFlare(slot, lane) : std::nullopt;
            const Load load{approach.UNS_cSH[lane], flow};
            approach.UNS_Vc[lane] = Ratio(flow, load.capacity);
            const bool overloaded = approach.UNS_Vc[lane] > kHighestRatio;
            approach.mUnsigLaneDelay[lane] =
                overloaded ? kNoCapacity : delayOfTwoLanes.value_or(ControlDelay(load));
            approach.UNS_Queue[lane] = overloaded ? kNoCapacity : Queue95(load);
        }
    });
}

// ---- the major street ----

void THCMUnsigAnalysis::CalcMajorLeftDelays(Slot slot, TSApproach& approach) const {
    TSLaneGroup* left = dirs.Group(slot, SIM_LEFT_MOVEMENT);
    if (left) {
        const Load load{left->UNS_cM, left->UNSHourlyFlowRate};
        approach.UNS_cSH[1] = load.capacity;
        approach.UNS_Vc[1] = left->uns_volCap = Ratio(load.flow, load.capacity);
        approach.mUnsigLaneDelay[1] = left->UNS_Delay = ControlDelay(load);
        approach.UNS_Queue[1] = left->UNS_Queue = Queue95(load);
    }
    for (int lane = 1; lane <= approach.UNS_totLanes; ++lane) {
        const double flow = approach.mUnsigLaneVolume[lane];
        const LaneMovements served = laneChannels[slot][lane];
        if (flow == 0 || !left || !served.Has(left->mLaneGroupDirection)) {
            SetUnhindered(approach, lane);
            approach.UNS_Vc[lane] = flow / kFreeLaneCapacity;
            continue;
        }
        approach.UNS_Queue[lane] = approach.UNS_Queue[1];
        approach.UNS_cSH[lane] = approach.UNS_cSH[1];
        approach.UNS_Vc[lane] = approach.UNS_Vc[1];

        const double turning = left->mLGLaneVolume[lane];
        // nobody behind it gets on
        const bool blocked = turning > 0 && left->UNS_Delay >= kNoCapacity;
        const double behindLeft = ShareHeldUp(*left, flow - turning) * approach.mUnsigLaneDelay[1];
        dirs.ForEachTurn(slot, [&](SIM_MovementType, TSLaneGroup& group) {
            if (&group == left || group.mLGLaneVolume[lane] <= 0) return;
            group.UNS_Delay =
                blocked ? kNoCapacity
                        : behindLeft * group.mLGLaneVolume[lane] / group.UNSHourlyFlowRate;
        });
        approach.mUnsigLaneDelay[lane] =
            blocked ? kNoCapacity
                    : (left->UNS_Delay * turning + (flow - turning) * behindLeft) / flow;
    }
}

// ---- movements, approaches and the node ----

// Gives each movement the mean delay and the worst queue and ratio of its lanes. On the free street
// it has its delay already: nobody there waits for more than the left turns before him. False when
// traffic has no lane.
bool THCMUnsigAnalysis::SpreadLaneResults(Slot slot, const TSApproach& approach) const {
    bool allHaveLanes = true;
    const bool isFree = dirs.IsFree(slot);
    dirs.ForEachTurn(slot, [&](SIM_MovementType turn, TSLaneGroup& group) {
        double delay = 0, unserved = 0;
        bool served = true;
        for (int lane = 1; lane <= approach.UNS_totLanes; ++lane) {
            if (group.mLGLaneVolume[lane] == 0) continue;
            unserved += group.mLGLaneVolume[lane] * UnservedShare(approach.UNS_Vc[lane]);
            if (isFree && turn == SIM_LEFT_MOVEMENT) continue;
            served &= approach.mUnsigLaneDelay[lane] < kNoCapacity;
            delay += group.mLGLaneVolume[lane] * approach.mUnsigLaneDelay[lane];
            group.UNS_Queue = std::max(group.UNS_Queue, approach.UNS_Queue[lane]);
            group.uns_volCap = std::max(group.uns_volCap, approach.UNS_Vc[lane]);
        }
        if (group.UNSHourlyFlowRate <= 0) return;
        group.unservedShare = unserved / group.UNSHourlyFlowRate;
        if (!isFree) group.UNS_Delay = MeanDelay(delay, group.UNSHourlyFlowRate, served);
        if (std::ranges::max(group.mLGLaneVolume) > 0) return;
        group.UNS_Delay = group.UNS_Queue = group.uns_volCap = kNoCapacity;
        allHaveLanes = false;
    });
    return allHaveLanes;
}

void THCMUnsigAnalysis::CalcApproachDelays() const {
    double nodeDelay = 0, nodeFlow = 0;
    bool allServed = true;
    dirs.ForEachLeg([&](Slot slot, TSApproach& approach) {
        bool served = SpreadLaneResults(slot, approach);
        TSLaneGroup* uTurn = approach.GetLG(LN_U_TURN);
        if (const TSLaneGroup* carrier = CarrierOfUTurns(slot); uTurn && carrier) {
            uTurn->UNS_Delay = carrier->UNS_Delay;
            uTurn->unservedShare = carrier->unservedShare;
        }
        double delay = 0, flow = 0;
        for (int lane = 1; lane <= approach.UNS_totLanes; ++lane) {
            if (approach.mUnsigLaneVolume[lane] == 0) continue;
            delay += approach.mUnsigLaneDelay[lane] * approach.mUnsigLaneVolume[lane];
            flow += approach.mUnsigLaneVolume[lane];
            served &= approach.UNS_cSH[lane] != 0 && approach.mUnsigLaneDelay[lane] < kNoCapacity;
        }
        approach.mUnsigApproachDelay = MeanDelay(delay, flow, served);
        nodeDelay += delay;
        nodeFlow += flow;
        allServed &= served;
    });
    node->mNodeDelay = MeanDelay(nodeDelay, nodeFlow, allServed);
}
