#include "LinkVolumes.h"
#include "PonNodeUnit.h"
#include "PonProbabilityUnit.h"
#include "SimInterval.h"

namespace quillon {

namespace {

// keeps all sums within 32 bits; a link admits a vehicle a tick at most
constexpr int kHighestVolume = 1000000;

int Percent(int value) {
    return std::clamp(value, 0, 100);
}

int Bounded(int64_t volume) {
    return static_cast<int>(std::clamp<int64_t>(volume, 0, kHighestVolume));
}

// MulDiv for products of three
int Scaled(int64_t value, int64_t factor, int64_t divisor) {
    return Bounded((value * factor + divisor / 2) / divisor);
}

struct LegOfNode {
    const TCNode* node; // none
    int approach;
};

LegOfNode NextIntersection(const TCNode& from, int leg) {
    int facing = from.GetReverseApproachId(leg);
    const TCNode* end =
        from.GetNodeNet().FindBendFirstIntersection(from.GetAdjacentNodeId(leg), facing);
    return {end && end->IsIntersection() ? end : nullptr, facing};
}

// What leaves an intersection by a leg, having come by another.
int VolumeInto(LegOfNode exit, int origin, eFleet fleet, const TInterval& interval) {
    if (exit.node->GetAdjacentNodeId(origin) <= 0) return 0;
    const TCApproach& approach = *exit.node->GetApproach(origin);
    const TCLaneGroup* group =
        approach.GetLaneGroup(approach.FindDirectionToApproach(exit.approach));
    return group ? IntervalLaneGroupVolume(*group, fleet, interval) : 0;
}

// One pass of proportional fitting, over rows or columns. True when all were near their targets
// already.
template <typename Targets, typename Cell> bool FitLines(const Targets& targets, Cell cell) {
    constexpr int kNear = 2;
    bool fits = true;
    for (int line = 1; line <= 9; ++line) {
        int sum = 0;
        for (int i = 1; i <= 9; ++i) sum += cell(line, i);
        if (targets[line] == 0 || std::abs(targets[line] - sum) <= kNear) continue;
        fits = false;
        for (int i = 1; i <= 9; ++i)
            cell(line, i) = Scaled(cell(line, i), targets[line], std::max(sum, 1));
    }
    return fits;
}

int OriginWeight(const TCNode& node, int approach, int direction, int origin) {
    if (direction >= LN_MID) return node.GetApproach(approach)->sinkWtFact[origin];
    const TCLaneGroup* group = node.GetLG(approach, direction);
    return group ? group->wtFact[origin] : 0;
}

} // namespace

int IntervalLaneGroupVolume(const TCLaneGroup& group, eFleet fleet, const TInterval& interval) {
    const sVolAdjusts adjusts = interval.mIntervalVolAdjusts;
    const int peakHourFactor = std::max<int>(group.mPeakHourFactor, 1);
    int volume = Bounded(group.mLaneGroupVolume);
    if (adjusts.Has(vaGrowth)) volume = Bounded(MulDiv(volume, group.growthFactor, 100));
    if (adjusts.Has(vaPHF)) // the peak quarter of an hour
        volume = Bounded(MulDiv(volume, 100, peakHourFactor));
    else if (adjusts.Has(vaAntiPHF)) // the other three
        volume = Bounded(Round(volume * (1 - (100.0 / peakHourFactor - 1) / 3)));
    if (adjusts.Has(vaPercentile))
        volume = PercentileVolume(volume, interval.mIntervalPercentile, interval.mIntvlDuration);
    const int heavy = MulDiv(volume, Percent(group.mHeavyVehicles), 100);
    return fleet == FL_HV ? heavy : volume - heavy;
}

int UpstreamIntervalVolume(const TCNode& node, int approach, eFleet fleet,
                           const TInterval& interval) {
    const LegOfNode exit = NextIntersection(node, approach);
    if (!exit.node) return 0;
    int volume = 0;
    for (int origin = 1; origin <= 9; ++origin) volume += VolumeInto(exit, origin, fleet, interval);
    return volume;
}

void LinkVolumes::SetVol(const TCNode& node, int approach, const TInterval& interval) {
    mVolAddTop = mVolAdd = mVolUp = mVolDown = {};
    mVolDest = {};
    mUseOD = false;
    const TCNode* upstream = node.GetNodeNet().NetNode(node.GetAdjacentNodeId(approach));
    for (const eFleet fleet : {FL_CAR, FL_HV}) {
        const Demand demand{node, approach, upstream, fleet, interval};
        if (node.IsIntersection())
            SetIntersectionVolumes(demand);
        else
            SetPassingVolumes(demand);
        mVolTot[fleet] = mVolDown[fleet] + mVolDest[fleet][LN_EXIT] + mVolDest[fleet][LN_SINK];
        if (node.IsIntersection() && node.GetApproach(approach)->bLinkWeights)
            BalanceOriginDestination(demand);
    }
}

// The movements say what must arrive. What upstream doesn't deliver is made mid-block, what it
// delivers beyond ends there.
void LinkVolumes::SetIntersectionVolumes(const Demand& demand) {
    const auto& [node, approach, upstream, fleet, interval] = demand;
    int &down = mVolDown[fleet], &up = mVolUp[fleet], &added = mVolAdd[fleet];
    for (int movement = LN_U_TURN; movement <= LN_RIGHT_TURN_2; ++movement)
        if (const TCLaneGroup* group = node.GetLG(approach, movement))
            down += mVolDest[fleet][movement] = IntervalLaneGroupVolume(*group, fleet, interval);
    if (!upstream || !upstream->IsIntersectionOrBend()) {
        mVolAddTop[fleet] = down;
        return;
    }
    added = MulDiv(down, Percent(node.GetApproach(approach)->PercMidBlock), 100);
    const bool fedFromEdge = upstream->IsBend() && !NextIntersection(node, approach).node;
    up = fedFromEdge ? down - added : UpstreamIntervalVolume(node, approach, fleet, interval);
    added = std::max(added, down - up);
    mVolDest[fleet][LN_SINK] = up - down + added;
}

// Bends that begin at the edge of the network carry what the first intersection downstream asks
// for.
void LinkVolumes::SetPassingVolumes(const Demand& demand) {
    const auto& [node, approach, upstream, fleet, interval] = demand;
    mVolUp[fleet] = UpstreamIntervalVolume(node, approach, fleet, interval);
    if (!node.IsBend()) {
        mVolDest[fleet][LN_EXIT] = mVolUp[fleet];
        return;
    }
    const LegOfNode ahead = NextIntersection(node, node.FindClassicThruApproachId(approach));
    const TCApproach* served = ahead.node ? ahead.node->GetApproach(ahead.approach) : nullptr;
    if (served && !NextIntersection(node, approach).node) {
        int volume = 0;
        for (const auto& group : served->lngrps)
            if (group) volume += IntervalLaneGroupVolume(*group, fleet, interval);
        (upstream && upstream->IsBend() ? mVolUp : mVolAddTop)[fleet] =
            MulDiv(volume, 100 - Percent(served->PercMidBlock), 100);
    }
    mVolDest[fleet][LN_THRU] = mVolDown[fleet] = mVolUp[fleet] + mVolAddTop[fleet];
}

// Spreads the movements over the origins by the user's weights, so that both keep their volumes.
void LinkVolumes::BalanceOriginDestination(const Demand& demand) {
    const auto& [node, approach, upstream, fleet, interval] = demand;
    const LegOfNode exit = NextIntersection(node, approach);
    mUseOD = exit.node != nullptr;
    if (!mUseOD) return;
    ByOrigin origins{};
    for (int origin = 1; origin <= 9; ++origin)
        origins[origin] =
            origin == kOwnOrigin ? mVolAdd[fleet] : VolumeInto(exit, origin, fleet, interval);

    auto& table = mVolDestOD[fleet];
    const auto& destinations = mVolDest[fleet];
    const int64_t total = std::max(mVolTot[fleet], 1);
    for (int direction = LN_U_TURN; direction <= LN_SINK; ++direction)
        for (int origin = 1; origin <= 9; ++origin) {
            const int64_t weight = OriginWeight(node, approach, direction, origin);
            table[direction][origin] =
                Scaled(weight * destinations[direction], origins[origin], total * 100);
        }
    for (int round = 0; round < 5; ++round)
        if (FitLines(
                destinations,
                [&](int direction, int origin) -> int32_t& { return table[direction][origin]; }) ||
            FitLines(origins, [&](int origin, int direction) -> int32_t& {
                return table[direction][origin];
            }))
            break;

    for (int origin = 1; origin <= 9; ++origin) {
        if (origins[origin] == 0) continue;
        mVolTotOD[fleet][origin] = 0;
        for (const ByOrigin& row : table) mVolTotOD[fleet][origin] += row[origin];
    }
    if (origins[kOwnOrigin] >= 10) return; // fewer can't be divided
    for (int direction = LN_U_TURN; direction <= LN_SINK; ++direction)
        table[direction][kOwnOrigin] = destinations[direction];
    mVolTotOD[fleet][kOwnOrigin] = mVolTot[fleet];
}

DirectionEnum LinkVolumes::DiceLinkLaneEnum(eFleet fleet, int origin, int randomValue,
                                            int randomInterval) const {
    const int total = mUseOD ? mVolTotOD[fleet][origin] : mVolTot[fleet];
    if (total < 1) return LN_EXIT;
    int place = std::clamp(MulDiv(randomValue, total, randomInterval), 0, total - 1);
    for (int direction = LN_U_TURN; direction <= LN_SINK; ++direction) {
        place -= mUseOD ? mVolDestOD[fleet][direction][origin] : mVolDest[fleet][direction];
        if (place < 0) return static_cast<DirectionEnum>(direction);
    }
    return LN_EXIT;
}

} // namespace quillon
