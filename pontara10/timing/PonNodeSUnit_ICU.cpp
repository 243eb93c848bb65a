#include "PonApproachIds.h"
#include "PonNodeSUnit.h"
#include "PonTIAVolumes.h"
#include <algorithm>
#include <optional>

// How much of a reference cycle the critical movements need. Opposite approaches share their time:
// one after the other, both lefts protected, or all at once. A right turn is compared with
// everything that it conflicts with.

namespace {

constexpr double kNoTime = 9999;

bool IsRightTurn(const TCLaneGroup& group) {
    return group.mLaneGroupDirection >= LN_RIGHT_TURN;
}

// ---- do two movements cross or merge? ----

// A left or through lane group stands for the turns as well that share its lanes.
std::vector<int> Destinations(const TSLaneGroup& group) {
    std::vector<int> destinations{group.mDestinationApproachId};
    if (IsRightTurn(group)) return destinations;
    const TSApproach& approach = group.SLaneGroupSApproach();
    for (int m = group.mLaneGroupDirection - 1; m >= 1; --m) {
        const TSLaneGroup* turn = approach.GetLG(m);
        if (!turn) continue;
        if (!approach.LaneGroupIsSharedWithMain(m)) break;
        destinations.push_back(turn->mDestinationApproachId);
    }
    return destinations;
}

bool ICUMovementsConflict(const TSLaneGroup& one, const TSLaneGroup& other) {
    const int from = one.mLaneGroupApproachId, otherFrom = other.mLaneGroupApproachId;
    if (from == otherFrom) return false;
    const int source = ApproachStepsBetween(from, otherFrom);
    for (const int x : Destinations(one))
        for (const int y : Destinations(other)) {
            const int exit = ApproachStepsBetween(from, x),
                      otherExit = ApproachStepsBetween(from, y);
            if (exit == otherExit || (source < exit && exit < otherExit) ||
                (otherExit < exit && exit < source) ||
                (exit >= 4 && source > exit && otherExit > exit))
                return true;
        }
    const int exit = ApproachStepsBetween(otherFrom, other.mDestinationApproachId);
    return exit >= 4 && ApproachStepsBetween(otherFrom, from) > exit &&
           ApproachStepsBetween(otherFrom, one.mDestinationApproachId) > exit;
}

// ---- an intersection on its own ----

class CapacityUse {
public:
    CapacityUse(TCNode& a_node, IntersectionICU& a_icu) : node(a_node), icu(a_icu) {}

    void Calculate() {
        ForEachApproach(node, [](TSApproach& approach) { approach.CalcICUFactors(); });
        ForEachApproach(node, [](TSApproach& approach) { approach.CalcICUFactors2(); });
        icu.ICUCombined = 0;
        ForEachPair([&](TSApproach& approach, TSApproach* opposite) {
            icu.ICUCombined += PairTime(approach, opposite);
        });
        icu.ICUCombined = std::min(icu.ICUCombined, kNoTime);
        icu.ICUTotal = icu.ICUCombined;
        ForEachLaneGroup(node, [&](TSLaneGroup& group) {
            if (IsRightTurn(group)) RightTurn(group);
        });
    }

private:
    template <typename Action> void ForEachPair(Action action) const {
        ForEachApproach(node, [&](TSApproach& approach) {
            TSApproach* opposite = SApproach(node, OppositeApproach(approach.mApproachId));
            if (!opposite || opposite->mApproachId >= approach.mApproachId)
                action(approach, opposite);
        });
    }

    static double LeftTime(const TSApproach& approach) {
        double time = 0;
        for (int m = LN_U_TURN; m <= LN_LEFT_TURN; ++m)
            if (const TSLaneGroup* group = approach.GetLG(m))
                time = std::max(time, group->ICUProtAdjRef);
        return time;
    }
    static double ThroughTime(const TSApproach& approach) {
        const TSLaneGroup* through = approach.GetLG(LN_THRU);
        return through ? through->ICUProtAdjRef : 0;
    }

    double PairTime(TSApproach& approach, TSApproach* opposite) {
        const int i = approach.mApproachId;
        icu.ICUPermTime[i] = icu.ICUProtTime[i] = kNoTime;
        icu.ICUSplitTime[i] = approach.ICUSplitAdjRef;
        if (opposite) {
            icu.ICUSplitTime[i] = std::min(icu.ICUSplitTime[i] + opposite->ICUSplitAdjRef, kNoTime);
            if (approach.ICUProtAllowed)
                icu.ICUProtTime[i] =
                    std::min(kNoTime, std::max(LeftTime(approach) + ThroughTime(*opposite),
                                               LeftTime(*opposite) + ThroughTime(approach)));
            const TSLaneGroup *through = approach.GetLG(LN_THRU),
                              *oncoming = opposite->GetLG(LN_THRU);
            if (through && oncoming)
                icu.ICUPermTime[i] = std::max(through->ICUPermAdjRef, oncoming->ICUPermAdjRef);
        }
        icu.ICUDirTime[i] = std::min({icu.ICUSplitTime[i], icu.ICUProtTime[i], icu.ICUPermTime[i]});
        if (opposite) icu.ICUDirTime[opposite->mApproachId] = icu.ICUDirTime[i];
        return icu.ICUDirTime[i];
    }

    // The first approach with such a movement, 10 once there are two.
    static void Record(int32_t& direction, uint8_t& movement, const TSLaneGroup& conflicting) {
        constexpr int kSeveral = 10;
        if (direction != 0 && direction != conflicting.mLaneGroupApproachId) {
            direction = kSeveral;
            return;
        }
        direction = conflicting.mLaneGroupApproachId;
        movement = conflicting.mLaneGroupDirection;
    }

    // The time of what conflicts with the right turn, and with a second one when given, on a pair
    // of approaches.
    double CrossingTime(const TSApproach& one, const TSApproach* opposite, const TSLaneGroup& right,
                        const TSLaneGroup* second) {
        struct Side {
            const TSApproach* approach;
            double left = 0, through = 0;
            bool found = false;
        };
        Side sides[] = {{.approach = &one}, {.approach = opposite}};
        const int from = right.mLaneGroupApproachId, turn = right.mLaneGroupDirection;
        for (Side& side : sides) {
            for (int m = LN_U_TURN; side.approach && m <= LN_THRU; ++m) {
                const TSLaneGroup* group = side.approach->GetLG(m);
                if (!group || group->ICUVolCombined == 0 || !ICUMovementsConflict(*group, right) ||
                    (second && !ICUMovementsConflict(*group, *second)))
                    continue;
                side.found = true;
                if (m == LN_THRU) {
                    side.through = group->ICUProtAdjRef;
                    Record(icu.ICUCrossThruDir[from][turn], icu.ICUCrossThruLG[from][turn], *group);
                } else {
                    side.left = std::max(side.left, group->ICUProtAdjRef);
                    Record(icu.ICUOnLeftDir[from][turn], icu.ICUOnLeftLG[from][turn], *group);
                }
            }
        }
        if (!sides[0].found && !sides[1].found) return 0;
        const bool protectedLefts = one.ICUProtAllowed || (opposite && opposite->ICUProtAllowed);
        const double prot = protectedLefts ? std::max(sides[0].left + sides[1].through,
                                                      sides[1].left + sides[0].through)
                                           : kNoTime;
        double split = 0, perm = 0;
        for (const Side& side : sides) {
            if (!side.found) continue;
            split += side.approach->ICUSplitAdjRef;
            if (const TSLaneGroup* through = side.approach->GetLG(LN_THRU))
                perm = std::max(perm, through->ICUPermAdjRef);
        }
        return std::min({prot, split, perm, kNoTime});
    }

    void RightTurn(TSLaneGroup& right) {
        const int from = right.mLaneGroupApproachId, turn = right.mLaneGroupDirection;
        icu.ICUCrossThruDir[from][turn] = icu.ICUOnLeftDir[from][turn] = 0;
        icu.ICUCrossThruLG[from][turn] = icu.ICUOnLeftLG[from][turn] = 0;
        icu.ICUCrossThruRef[from][turn] = icu.ICUOnLeftRef[from][turn] =
            icu.ICURightTimeSum[from][turn] = 0;
        double& sum = icu.ICURightTimeSum[from][turn];
        if (right.ICUProtRefTime == 0) return;
        if (node.IsSignal() && right.IsFree()) {
            sum = right.ICUProtAdjRef;
            return;
        }
        double own = right.ICUProtAdjRef;
        ForEachPair([&](TSApproach& approach, TSApproach* opposite) {
            const double time = CrossingTime(approach, opposite, right, nullptr);
            const bool entered =
                approach.mApproachId == right.mDestinationApproachId ||
                OppositeApproach(approach.mApproachId) == right.mDestinationApproachId;
            double& crossing = (entered ? icu.ICUCrossThruRef : icu.ICUOnLeftRef)[from][turn];
            crossing = std::min(crossing + time, kNoTime);
            own += time;
        });
        sum = std::min(own, kNoTime);
        ForEachLaneGroup(node, [&](TSLaneGroup& other) {
            if (&other == &right || !IsRightTurn(other) || other.ICUProtAdjRef == 0 ||
                !ICUMovementsConflict(right, other))
                return;
            double both = right.ICUProtAdjRef + other.ICUProtAdjRef;
            ForEachPair([&](TSApproach& approach, TSApproach* opposite) {
                both += CrossingTime(approach, opposite, right, &other);
            });
            sum = std::max(sum, std::min(both, kNoTime));
        });
        icu.ICUTotal = std::max(icu.ICUTotal, sum);
    }

    TCNode& node;
    IntersectionICU& icu;
};

// ---- the two signals of a diamond interchange ----

using DiamondLegs = IndexedArray<int32_t, 0, 3>; // the inner link, then where its left, through and
                                                 // right turns lead

// The inner link's left turn enters an on-ramp, nothing turns right, and nobody turns left from the
// far side.
std::optional<DiamondLegs> DiamondEnd(const TCNode& node, int inner) {
    const TSApproach* link = SApproach(node, inner);
    if (!link || link->GetLG(LN_LEFT_TURN_2) || link->GetLG(LN_RIGHT_TURN_2)) return {};
    const TSLaneGroup *left = link->GetLG(LN_LEFT_TURN), *through = link->GetLG(LN_THRU),
                      *right = link->GetLG(LN_RIGHT_TURN);
    if (left) {
        if (CarriesTraffic(*left) && left->mLaneGroupLanesNumber == 0) return {};
        if (const TSApproach* ramp = SApproach(node, left->mDestinationApproachId)) {
            const TSLaneGroup* offRamp = ramp->GetLG(LN_THRU);
            if (ramp->ApproachLanesNumber() > 0 || (offRamp && CarriesTraffic(*offRamp))) return {};
        }
    }
    if (right && (CarriesTraffic(*right) || right->mLaneGroupLanesNumber >= 1)) return {};
    if (through)
        if (const TCLaneGroup* oncomingLeft =
                node.GetLG(through->mDestinationApproachId, LN_LEFT_TURN);
            oncomingLeft &&
            (CarriesTraffic(*oncomingLeft) || oncomingLeft->mLaneGroupLanesNumber >= 1))
            return {};
    const auto leads = [](const TSLaneGroup* group) {
        return group ? group->mDestinationApproachId : 0;
    };
    return DiamondLegs{{inner, leads(left), leads(through), leads(right)}};
}

void FindDiamondPartner(TCNode& node, IntersectionICU& icu) {
    icu.ICUDiamondI = 0;
    icu.ICUDiamondD = {};
    int only = 0; // two signals on one controller are each other's only partner
    if (const TCTimePlan* plan = node.Plan(); plan && plan->NodeIds().size() == 2)
        only = plan->NodeIds()[plan->NodeIds()[0] == node.mNodeId ? 1 : 0];
    for (int d = 1; d <= 9; ++d) {
        int entry = 0;
        const int id = node.FindNextIntersection(d, entry, true);
        TCNode* other = id != node.mNodeId && (only == 0 || id == only)
                            ? node.GetNodeNet().NetNode(id)
                            : nullptr;
        IntersectionICU* partner = other ? ICUOf(*other) : nullptr;
        if (!partner) continue;
        const auto here = DiamondEnd(node, d), there = DiamondEnd(*other, entry);
        if (!here || !there) continue;
        icu.ICUDiamondI = id;
        icu.ICUDiamondD = *here;
        partner->ICUDiamondI = node.mNodeId;
        partner->ICUDiamondD = *there;
    }
}

class DiamondUse {
public:
    DiamondUse(TCNode& node, IntersectionICU& icu, TCNode& other, IntersectionICU& otherIcu)
        : net(node.GetNodeNet()), ends{{node, icu}, {other, otherIcu}} {}

    void Calculate() {
        for (const End& end : ends) {
            ForEachApproach(end.node, [](TSApproach& approach) { approach.CalcICUFactors(); });
            ForEachApproach(end.node, [](TSApproach& approach) { approach.CalcICUFactors2(); });
        }
        for (const End& end : ends) Storage(end);
        Operations(ends[0], ends[1]);
        Operations(ends[1], ends[0]);

        IntersectionICU &here = ends[0].icu, &there = ends[1].icu;
        const double travel = there.icuTravelTime = here.icuTravelTime;
        const auto leading = [&](const IntersectionICU& end) {
            return std::max(2 * travel, end.ICUDRamp) + end.ICUDArt - std::min(end.ICUDArt, travel);
        };
        const double leadingTime = std::min(leading(here) + leading(there), kNoTime),
                     laggingTime = std::max(here.ICUDIso, there.ICUDIso);
        const bool offStores = here.icuVStoreOff < 1 && there.icuVStoreOff < 1;
        const bool leftStores = here.icuVStoreLt < 1 && there.icuVStoreLt < 1;
        const double time = offStores ? std::min(leadingTime, laggingTime) : leadingTime;
        for (const End& end : ends) {
            end.icu.ICUDLeading = leadingTime;
            end.icu.ICUDLagging = laggingTime;
            end.icu.ICUDLaggingAllowed = leftStores && offStores;
            end.icu.ICUDLeadLagAllowed = offStores;
            end.icu.ICUTotal = time;
        }
    }

private:
    struct End {
        TCNode& node;
        IntersectionICU& icu;
    };

    void Storage(const End& end) const {
        const TSApproach& link = *SApproach(end.node, end.icu.ICUDiamondD[0]);
        const double length = link.ApproachLengthAdj80(), vehicle = net.mVehLength;
        const int bay = link.mStorageLength[0];
        const auto lanes = [&](int m) {
            return link.GetLG(m) ? link.GetLG(m)->mLaneGroupLanesNumber : 0;
        };
        double left = length * lanes(LN_LEFT_TURN);
        if (bay > 0 && link.GetLG(LN_LEFT_TURN)) left = lanes(LN_LEFT_TURN) * bay + length - bay;
        end.icu.icuStoreTh = std::max(1.0, DivChk(length * lanes(LN_THRU), vehicle));
        end.icu.icuStoreLt = std::max(1.0, DivChk(left, vehicle));
        int distance = 0;
        end.icu.icuTravelTime = end.node.GetTimeDistEx(link.mApproachId, distance, true) / 10.0;
    }

    // By the legs of DiamondLegs and where their traffic turns, left, through or right: who moves
    // in each operation of one end.
    enum Turn : uint8_t { Left, Through, Right };
    enum Part : uint8_t { No, Yes, UnlessFree };
    struct Operation {
        double IntersectionICU::*time;
        Part parts[4][3];
    };
    static constexpr Operation kOperations[] = {
        {&IntersectionICU::ICUDIso1,
         {{Yes, No, No}, {No, No, No}, {No, Yes, UnlessFree}, {Yes, Yes, No}}},
        {&IntersectionICU::ICUDIso2,
         {{No, Yes, No}, {No, No, No}, {No, No, No}, {Yes, Yes, UnlessFree}}},
        {&IntersectionICU::ICUDArt,
         {{No, No, No}, {No, No, No}, {No, Yes, UnlessFree}, {No, No, No}}},
        {&IntersectionICU::ICUDRamp,
         {{No, No, No}, {No, No, No}, {No, No, No}, {Yes, Yes, UnlessFree}}},
    };

    void Operations(const End& end, const End& partner) const {
        IntersectionICU& icu = end.icu;
        icu.icuVStoreTh = icu.icuVStoreLt = icu.icuVStoreOff = 0;
        // A turn is known by the leg that it leads to: a slanting ramp may have two to one side.
        const auto forGroups = [&](int leg, auto action) {
            if (const TSApproach* approach = SApproach(end.node, icu.ICUDiamondD[leg]))
                for (const Turn turn : {Left, Through, Right})
                    if (const int m = approach->FindDirectionToApproach(
                            icu.ICUDiamondD[(leg + 1 + turn) % 4]))
                        action(*approach->GetLG(m), turn);
        };
        for (int leg = 0; leg <= 3; ++leg)
            forGroups(leg, [&](TSLaneGroup& group, Turn turn) {
                const double vehicles = net.refCycle * group.ICUVolAdjusted / 3600;
                group.ICUV90 = vehicles + 1.28 * std::sqrt(vehicles);
                if (leg == 0 && turn == Left) icu.icuVStoreLt = group.ICUV90 / icu.icuStoreLt;
                if (leg == 0 && turn == Through) icu.icuVStoreTh = group.ICUV90 / icu.icuStoreTh;
                if (leg == 3 && turn == Left)
                    icu.icuVStoreOff = group.ICUV90 / partner.icu.icuStoreTh;
            });
        for (const Operation& operation : kOperations) {
            icu.*operation.time = 0;
            for (int leg = 0; leg <= 3; ++leg) {
                double longest = 0;
                forGroups(leg, [&](const TSLaneGroup& group, Turn turn) {
                    const Part part = operation.parts[leg][turn];
                    if (part == Yes || (part == UnlessFree && !group.IsFree()))
                        longest = std::max(longest, group.ICUProtAdjRef);
                });
                icu.*operation.time = std::min(icu.*operation.time + longest, kNoTime);
            }
        }
        icu.ICUDIso = std::max(icu.ICUDIso1, icu.ICUDIso2);
    }

    const TCNetwork& net;
    const End ends[2];
};

} // namespace

IntersectionICU* ICUOf(TCNode& node) {
    if (node.IsSignal()) return &static_cast<TSSignal&>(node);
    return node.IsUnsig() ? &static_cast<TSUnsig&>(node) : nullptr;
}

void CalcIntersectionICU(TCNode& intersection) {
    IntersectionICU* icu = ICUOf(intersection);
    if (!icu) return;
    FindDiamondPartner(intersection, *icu);
    IntersectionICU* partner = nullptr;
    if (icu->ICUDiamondI > 0) {
        TCNode& other = *intersection.GetNodeNet().NetNode(icu->ICUDiamondI);
        partner = ICUOf(other);
        DiamondUse(intersection, *icu, other, *partner).Calculate();
    } else {
        CapacityUse(intersection, *icu).Calculate();
    }
    constexpr double kNoCapacity = 99.99;
    const int cycle = intersection.GetNodeNet().refCycle;
    icu->ICUTotal = icu->ICUTotal >= kNoTime || cycle <= 0 ? kNoCapacity : icu->ICUTotal / cycle;
    if (partner) partner->ICUTotal = icu->ICUTotal;
}

char UnsigLOSByDelay(double seconds) {
    constexpr double kLongest[] = {10, 15, 25, 35, 50};
    char letter = 'A';
    for (const double longest : kLongest) letter = static_cast<char>(letter + (seconds > longest));
    return letter;
}

char ICULevelOfService(double icu) {
    constexpr double kLimits[] = {0.55, 0.64, 0.73, 0.82, 0.91, 1.00, 1.09};
    return static_cast<char>('A' + (std::ranges::lower_bound(kLimits, icu) - std::begin(kLimits)));
}
