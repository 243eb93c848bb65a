// Two-way stops: the capacity of every movement that gives way, rank by rank.
#include "UnsigAnalysis.h"
#include <cmath>

namespace {

constexpr int kOneStage = 0, kFirstStage = 1, kSecondStage = 2;

// The intersection is the same when it is turned half round. Formulas are written for a movement of
// the first major or the first minor leg (1, 7, 8, 9); this gives the movement or crosswalk that
// plays the same part for one of the second legs.
int SeenFrom(int movement, int other) {
    constexpr IndexedArray<int, 1, 16> kTurnedRound{
        {4, 5, 6, 1, 2, 3, 10, 11, 12, 7, 8, 9, 14, 13, 16, 15}};
    return kTurnedRound[movement] < movement ? kTurnedRound[other] : other;
}

int FirstLegTwin(int movement) {
    return SeenFrom(movement, movement);
}

bool CrossesBothDirections(int movement) {
    return FirstLegTwin(movement) == 7 || FirstLegTwin(movement) == 8;
}

double QueueFreeProbability(double flow, double capacity) {
    return capacity > 0 ? std::max(0.0, 1 - flow / capacity) : 0;
}

bool LeavesIntoTwoLanes(const TSLaneGroup& group) {
    const TCApproach* exit = group.GetNode().GetApproach(group.mDestinationApproachId);
    const TCApproach* receiving = exit ? exit->ReverseApp() : nullptr;
    return receiving && receiving->ApproachLanesNumberWithoutStorage() >= 2;
}

} // namespace

double THCMUnsigAnalysis::MovementFlow(int movement, Share share) const {
    if (crosswalks.Holds(movement))
        return crosswalks[movement] ? crosswalks[movement]->UNSPedRate : 0;
    const TSLaneGroup* group = movementLGs[movement];
    if (!group) return 0;
    const TSApproach& approach = group->SLaneGroupSApproach();
    const double flow = group->UNSHourlyFlowRate;
    const int lanes = group->mLaneGroupLanesNumber;
    const bool channelised = approach.LaneGroupIsRightChannel(group->mLaneGroupDirection);
    switch (share) {
    case Share::All: break;
    case Share::UnlessChannelised: return channelised ? 0 : flow;
    case Share::HalfIfShared: return lanes <= 0 ? flow / 2 : 0;
    case Share::OfOneLane: return flow / std::max(lanes, 1);
    case Share::OfOpposingRightTurn:
        if (channelised) return 0;
        if (approach.UNSFlaredRight <= 0) return flow;
        return LeavesIntoTwoLanes(*group) ? 0 : flow / 2;
    case Share::HalfIfSingleLane: return approach.ApproachLanesNumber() > 1 ? 0 : flow / 2;
    }
    return flow;
}

double THCMUnsigAnalysis::PedImpedance(int movement, Crosswalks which) const {
    const auto clear = [&](int crosswalk) {
        const TSApproach* leg = crosswalks[SeenFrom(movement, crosswalk)];
        return leg ? 1 - leg->UNSPedBlockage : 1;
    };
    const int twin = FirstLegTwin(movement);
    if (twin == 1) return clear(16);
    const auto secondCrosswalk = [twin] {
        if (twin == 7) return 13;
        return twin == 8 ? 16 : 14;
    };
    const double first = clear(15), second = clear(secondCrosswalk());
    if (which == Crosswalks::First) return first;
    return which == Crosswalks::Second ? second : first * second;
}

double THCMUnsigAnalysis::MovementImpedance(int movement) const {
    return movementLGs[movement] ? movementLGs[movement]->UNS_p0 : 1;
}

double THCMUnsigAnalysis::MovementImpedanceStage1(int movement) const {
    return movementLGs[movement] ? movementLGs[movement]->UNS_p0I : 1;
}

void THCMUnsigAnalysis::SetConflictingVolumes(TSLaneGroup& group) const {
    using enum Share;
    const int movement = group.UNSMovementNumber;
    const auto v = [&](int other, Share share = All) {
        return MovementFlow(SeenFrom(movement, other), share);
    };
    const auto inTwoStages = [&](double farSide) {
        const double nearSide = 2 * v(1) + v(2) + v(3, HalfIfShared) + v(15);
        group.UNS_Vc = {{nearSide + farSide, nearSide, farSide}};
    };
    switch (FirstLegTwin(movement)) {
    case 1: group.UNS_Vc[kOneStage] = v(5) + v(6, UnlessChannelised) + v(16); break;
    case 9: group.UNS_Vc[kOneStage] = v(2, OfOneLane) + v(3, HalfIfShared) + v(15) + v(14); break;
    case 8: inTwoStages(2 * v(4) + v(5) + v(6, UnlessChannelised) + v(16)); break;
    case 7:
        inTwoStages(2 * v(4) + v(5, OfOneLane) + v(6, HalfIfSingleLane) +
                    v(12, OfOpposingRightTurn) + 0.5 * v(11) + v(13));
        break;
    }
}

// The potential capacity in the time that platoons leave.
double THCMUnsigAnalysis::UnblockedCapacity(TSLaneGroup& group, int stage) const {
    const int movement = group.UNSMovementNumber;
    const double unblocked = group.UNS_px[stage];
    const Headways headways{group.UNS_tC[stage], group.UNS_tF};
    if (unblocked >= 1 || unblocked <= 0) {
        group.UNS_Vcu[stage] = group.UNS_Vc[stage];
        return PotentialCapacity(group.UNS_Vc[stage], headways);
    }
    const int met = FirstLegTwin(movement) == 1 || stage == kSecondStage ? 5 : 2;
    const double inPlatoons = stage == kOneStage && CrossesBothDirections(movement)
                                  ? sat_main[5] * plat[5] + sat_main[2] * plat[2]
                                  : (1 - unblocked) * sat_main[SeenFrom(movement, met)];
    group.UNS_Vcu[stage] = std::max(0.0, (group.UNS_Vc[stage] - inPlatoons) / unblocked);
    return PotentialCapacity(group.UNS_Vcu[stage], headways) * unblocked;
}

// For the queues of movements of a higher rank.
double THCMUnsigAnalysis::AdjustmentFactor(int movement) const {
    if (!CrossesBothDirections(movement)) return 1;
    const double majorLefts = MovementImpedance(1) * MovementImpedance(4);
    if (FirstLegTwin(movement) == 8 || !movementLGs[SeenFrom(movement, 8)]) return majorLefts;
    const int opposing = SeenFrom(movement, 11);
    const double independent = majorLefts * MovementImpedance(opposing) * PedImpedance(opposing);
    const double correlated =
        0.65 * independent - independent / (independent + 3) + 0.6 * std::sqrt(independent);
    return correlated * MovementImpedance(SeenFrom(movement, 12));
}

void THCMUnsigAnalysis::CalcTwoStageCapacity(TSLaneGroup& group) const {
    const int movement = group.UNSMovementNumber;
    const auto queueFree = [&](int other) { return MovementImpedance(SeenFrom(movement, other)); };
    const double opposing = FirstLegTwin(movement) == 7
                                ? queueFree(12) * MovementImpedanceStage1(SeenFrom(movement, 11))
                                : 1;
    const double first = UnblockedCapacity(group, kFirstStage) * queueFree(1) *
                         PedImpedance(movement, Crosswalks::First);
    const double second = UnblockedCapacity(group, kSecondStage) * queueFree(4) * opposing *
                          PedImpedance(movement, Crosswalks::Second);
    // major left turns wait in the median too
    const double leftOfSecond = second - MovementFlow(SeenFrom(movement, 1));
    // who crosses at once passes the first stage, too
    const double oneStage = group.UNS_cM = std::min(group.UNS_cM, first);

    if (leftOfSecond - oneStage > 0) {
        const double y = (first - oneStage) / (leftOfSecond - oneStage);
        const double m = medianStorage, a = 1 - 0.32 * std::exp(-1.3 * m);
        const double total =
            y == 1 ? a / (m + 1) * (m * leftOfSecond + oneStage)
                   : a / (std::pow(y, m + 1) - 1) *
                         (y * (std::pow(y, m) - 1) * leftOfSecond + (y - 1) * oneStage);
        // nobody has to wait in the median
        if (std::isfinite(total)) group.UNS_cM = std::max(total, oneStage);
    }
    group.UNS_p0 = QueueFreeProbability(group.UNSHourlyFlowRate, group.UNS_cM);
    group.UNS_p0I = first > 0 ? QueueFreeProbability(group.UNSHourlyFlowRate, first) : group.UNS_p0;
}

void THCMUnsigAnalysis::CalcMovementCapacities() const {
    for (TSLaneGroup* group : movementLGs)
        if (group) group->UNS_cM = PotentialCapacity(0, {group->UNS_tC[kOneStage], group->UNS_tF});
    for (const int movement : {1, 4, 9, 12, 8, 11, 7, 10}) { // by rank
        TSLaneGroup* group = movementLGs[movement];
        if (!group) continue;
        SetConflictingVolumes(*group);
        group->UNS_cM = UnblockedCapacity(*group, kOneStage) * AdjustmentFactor(movement) *
                        PedImpedance(movement);
        group->UNS_p0 = group->UNS_p0I =
            QueueFreeProbability(group->UNSHourlyFlowRate, group->UNS_cM);
        if (group->UNSTwoStage) CalcTwoStageCapacity(*group);
    }
}
