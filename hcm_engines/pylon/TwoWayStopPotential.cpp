#include "TwoWayStopPotential.h"
#include <algorithm>
#include <cmath>

namespace pylon {

// What the formula below comes to when the conflicting flow vanishes.
static double unopposedCapacity(double followUpHeadway) {
    return followUpHeadway > 0 ? roundHalfUp(3600 / followUpHeadway) : notComputed;
}

double potentialCapacity(double conflictingFlow, double criticalHeadway, double followUpHeadway) {
    if (conflictingFlow == notComputed || criticalHeadway == notComputed ||
        followUpHeadway == notComputed)
        return notComputed;
    const double used = 1 - std::exp(-conflictingFlow * followUpHeadway / 3600);
    if (used == 0) return unopposedCapacity(followUpHeadway);
    return roundHalfUp(conflictingFlow * std::exp(-conflictingFlow * criticalHeadway / 3600) /
                       used);
}

namespace {

enum Turn { uTurn, leftTurn, through, rightTurn };
enum Stage { singleStage, stage1, stage2 };

// Seconds a cycle; near is the major approach on the movement's own side, for a major movement its
// own approach.
struct Platoons {
    double near, far, both;
    double nearCycle, farCycle;
};

double shareOfCycle(double time, double cycle) {
    return time <= 0 || cycle <= 0 ? notComputed : std::min(1.0, time / cycle);
}

struct PlatoonBlocking {
    bool major;
    const Platoons& platoons;
    bool upstreamSignalsCount;
    double maxMajorThroughLanes;

    // Whether platoons take time from this stage; entered is the user's proportion, -1.0 for none.
    bool applies(Turn turn, Stage stage, double entered) const {
        if (!upstreamSignalsCount) return false;
        if (entered > 0) return true;
        if (major) return platoons.far > 0;
        if (turn == rightTurn) return platoons.near > 0;
        if (turn == uTurn) return false;
        if (stage == stage1) return platoons.near > 0;
        if (stage == stage2) return platoons.far > 0;
        const bool comparable = platoons.nearCycle <= 0 || platoons.farCycle <= 0 ||
                                platoons.nearCycle == platoons.farCycle;
        return platoons.both > 0 && comparable;
    }

    double blockedProportion(Turn turn, Stage stage, const double* entered) const {
        const auto share = [&](double time, double cycle) {
            return entered ? *entered : shareOfCycle(time, cycle);
        };
        if (major) {
            const bool yields = turn == uTurn || turn == leftTurn;
            return yields && stage == singleStage ? share(platoons.far, platoons.farCycle)
                                                  : notComputed;
        }
        if (turn == rightTurn)
            return stage == singleStage ? share(platoons.near, platoons.nearCycle) : notComputed;
        if (turn == uTurn) return notComputed;
        if (stage == stage1) return share(platoons.near, platoons.nearCycle);
        if (stage == stage2) return share(platoons.far, platoons.farCycle);
        if (platoons.nearCycle <= 0 && platoons.farCycle <= 0) return notComputed;
        return share(platoons.both, platoons.farCycle > 0 ? platoons.farCycle : platoons.nearCycle);
    }
};

struct StageValues {
    double capacity = notComputed;
    double blocked;
    bool allInPlatoon = false;
};

StageValues computeStage(const PlatoonBlocking& blocking, const Movement& movement, Turn turn,
                         Stage stage, double conflictingFlow, double criticalHeadway,
                         double blocked) {
    StageValues result{.blocked = blocked};
    const double followUp = movement._followUpHeadway;
    if (conflictingFlow == notComputed || criticalHeadway == notComputed || followUp == notComputed)
        return result;

    const bool entered = movement.hasPropTimeBlockedBeenOverWritten;
    if (!blocking.applies(turn, stage, entered ? blocked : notComputed)) {
        result.capacity = potentialCapacity(conflictingFlow, criticalHeadway, followUp);
        return result;
    }
    const double proportion = blocking.blockedProportion(turn, stage, entered ? &blocked : nullptr);
    if (proportion == notComputed) return result;
    result.blocked = proportion;
    if (proportion >= 1) return result;

    // What arrives outside the platoons is spread over the time that they leave.
    const double inPlatoons = 1.5 * 1000 * blocking.maxMajorThroughLanes * proportion;
    result.allInPlatoon = !(conflictingFlow > inPlatoons);
    const double unblockedFlow =
        result.allInPlatoon ? 1.0 : (conflictingFlow - inPlatoons) / (1 - proportion);
    const double capacity = potentialCapacity(unblockedFlow, criticalHeadway, followUp);
    if (capacity != notComputed) result.capacity = (1 - proportion) * capacity;
    return result;
}

void computeMovement(const PlatoonBlocking& blocking, const Approach& approach, Movement& m,
                     Turn turn) {
    if (!movementExists(approach, m)) return;
    if (!m.hasPropTimeBlockedBeenOverWritten) {
        const double unblocked =
            blocking.major && (turn == through || turn == rightTurn) ? notComputed : 0;
        m.proportionTimeBlockedByPlatoon = unblocked;
        m.proportionTimeBlockedByPlatoon_stage1 = m.proportionTimeBlockedByPlatoon_stage2 =
            unblocked;
    }
    const StageValues single = computeStage(blocking, m, turn, singleStage, m._conflictingFlowRate,
                                            m._criticalHeadway, m.proportionTimeBlockedByPlatoon);
    const StageValues first =
        computeStage(blocking, m, turn, stage1, m._conflictingFlowRate_stage1,
                     m._criticalHeadway_stage1, m.proportionTimeBlockedByPlatoon_stage1);
    const StageValues second =
        computeStage(blocking, m, turn, stage2, m._conflictingFlowRate_stage2,
                     m._criticalHeadway_stage2, m.proportionTimeBlockedByPlatoon_stage2);
    m._potentialCapacity = single.capacity;
    m._potentialCapacity_stage1 = first.capacity;
    m._potentialCapacity_stage2 = second.capacity;
    m.proportionTimeBlockedByPlatoon = single.blocked;
    m.proportionTimeBlockedByPlatoon_stage1 = first.blocked;
    m.proportionTimeBlockedByPlatoon_stage2 = second.blocked;
    if (single.allInPlatoon || first.allInPlatoon || second.allInPlatoon)
        m.isAllConflictingVolumeInPlatoon = true;
}

double throughLanes(const Approach& major) {
    return approachPresent(major) ? std::max(double(major.movementThru.numberOfLanes), 0.0) : 0;
}

} // namespace

void computePotentialCapacities(Intersection& node) {
    Approach &major1 = node.majorApproach1, &major2 = node.majorApproach2;
    const double time1 = platoonPassageTime(major1, node.vehicleLength),
                 time2 = platoonPassageTime(major2, node.vehicleLength);
    const double both = combinedPlatoonTime(node, time1, time2);
    const double cycle1 = major1.cycleLengthOfUpstreamSignal,
                 cycle2 = major2.cycleLengthOfUpstreamSignal;
    const Platoons seenFrom1{time1, time2, both, cycle1, cycle2},
        seenFrom2{time2, time1, both, cycle2, cycle1};
    const double maxMajorThroughLanes = std::max(throughLanes(major1), throughLanes(major2));

    const auto prepareApproachMovements = [&](Approach& approach, bool major,
                                              const Platoons& platoons) {
        if (!approachPresent(approach)) return;
        const PlatoonBlocking blocking{
            major, platoons, node.isUpstreamSignalIncludedInAnalysis != 0, maxMajorThroughLanes};
        if (major) computeMovement(blocking, approach, approach.movementU, uTurn);
        computeMovement(blocking, approach, approach.movementLeft, leftTurn);
        computeMovement(blocking, approach, approach.movementThru, through);
        computeMovement(blocking, approach, approach.movementRight, rightTurn);
    };
    prepareApproachMovements(major1, true, seenFrom1);
    prepareApproachMovements(major2, true, seenFrom2);
    prepareApproachMovements(node.minorApproach1, false, seenFrom1);
    prepareApproachMovements(node.minorApproach2, false, seenFrom2);
}

} // namespace pylon
