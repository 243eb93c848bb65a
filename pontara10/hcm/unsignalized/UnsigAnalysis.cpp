#include "UnsigAnalysis.h"
#include "CommonExceptionsUnit.h"
#include "DrawnNetwork.h"
#include "PonApproachIds.h"
#include "PonNetworkSUnit.h"
#include "RoundaboutCalc.h"
#include <cmath>

namespace {

void ClearResults(TCUnsig& node) {
    node.mNodeDelay = 0;
    ForEachLaneGroup(node, [](LaneGroupUnsignalised& results) { results = {}; });
    ForEachApproach(node, [](TSApproach& leg) {
        leg.UNSPedRate = leg.UNSFlaredRight = leg.UNS_totLanes = 0;
        leg.UNSPedWidth = leg.UNSPedBlockage = leg.UNS_Dist = leg.mUnsigApproachDelay = 0;
        leg.UNS_VolCrossing = leg.UNS_VolTotal = 0;
        leg.mUnsigLaneVolume = leg.UNSLaneVolumeLeft = leg.UNSLaneVolumeRight =
            leg.UNSLaneVolumeHV = {};
        leg.UNS_cSH = leg.UNS_Vc = leg.UNS_Queue = leg.mUnsigLaneDelay = leg.UNS_hAdj =
            leg.UNS_hDFinal = leg.UNS_Capacity = {};
    });
}

// The user's value where there is one; else the computed one, which the sheets then show.
double HeadwayInUse(SIM_Overridable& tenths, double computed) {
    if (IsOverridden(tenths)) return OverridableValue(tenths) / 10.0;
    tenths = OverridableRaw(std::clamp<int>(Round(10 * computed), 0, kOverridableValueMask));
    return computed;
}

} // namespace

void PerformUnsigCalc(TCUnsig& node) {
    THCMUnsigAnalysis().PerformHCMCalc(node);
}

double GetUnsigMaxVC(const TCUnsig& node) {
    double highest = 0;
    ForEachLaneGroup(node, [&](const TSLaneGroup& group) { // one may have no lane
        highest = std::max(highest, group.uns_volCap);
    });
    ForEachApproach(node, [&](const TSApproach& approach) {
        highest =
            std::max(highest, node.UNS_IntType == uCircle ? approach.UNS_Vc[1]
                                                          : std::ranges::max(approach.UNS_Vc));
    });
    return highest;
}

bool THCMUnsigAnalysis::CheckLaneCount(const TCNode* node) {
    return node && std::ranges::any_of(node->mApproachs, [](const auto& leg) {
               return leg && leg->mAppSourceNodeId > 0 && leg->ApproachLanesNumber() > 0;
           });
}

void THCMUnsigAnalysis::IsAllWayCheck(TCUnsig& node) try {
    node.UNS_IntType = uTooMany;
    const DataDirections legs(node);
    if (legs.IsNorthSouthFree())
        node.UNS_IntType = u2WayNS;
    else
        node.UNS_IntType = legs.IsEastWestFree() ? u2WayEW : uAllWay;
} catch (TPonError& error) { RaisePreparedException(error, "THCMUnsigAnalysis.IsAllWayCheck"); }

void THCMUnsigAnalysis::PerformHCMCalc(TCUnsig& intersection) try {
    *this = {};
    node = &intersection;
    dirs = DataDirections(intersection);
    ClearResults(intersection);
    node->UNS_IntType = Classify();
    switch (node->UNS_IntType) {
    case uCircle: CalcRoundabout(); break;
    case uAllWay: CalcAllWay(); break;
    case u2WayNS:
    case u2WayEW: CalcTwoWay(); break;
    default: break;
    }
} catch (TPonError& error) {
    intersection.UNS_IntType = uTooMany;
    RaisePreparedException(error, "THCMUnsigAnalysis.PerformHCMCalc");
}

eUnsigType THCMUnsigAnalysis::Classify() {
    if (node->mUnsigNodeType == CIRCLE_CONTROLLER_TYPE) return uCircle;
    if (dirs.HasFifthLeg()) return uTooMany;
    const bool northSouth = dirs.IsNorthSouthFree();
    if (!northSouth && !dirs.IsEastWestFree()) return uAllWay;
    if (northSouth) majorStreet = DataDirections::MajorStreet::NorthSouth;
    for (const Slot slot : DataDirections::kSlots)
        if (dirs.HasSign(slot) && dirs.IsFree(slot) == IsMinor(slot)) return uInvalidSign;
    return northSouth ? u2WayNS : u2WayEW;
}

double THCMUnsigAnalysis::Hours() const {
    return std::max(node->GetNodeNet().mAnalysisPeriodMins, 1) / 60.0;
}

double THCMUnsigAnalysis::PotentialCapacity(double conflictingFlow, Headways headways) {
    if (headways.followUp <= 0) return 0;
    if (conflictingFlow == 0) return 3600 / headways.followUp;
    return conflictingFlow * std::exp(-conflictingFlow * headways.critical / 3600) /
           (1 - std::exp(-conflictingFlow * headways.followUp / 3600));
}

// ---- movements and lanes, of both kinds of stop control ----

void THCMUnsigAnalysis::NumberMovements() {
    dirs.ForEachLeg([&](Slot slot, TSApproach& approach) {
        crosswalks[13 + Position(slot)] = &approach;
        approach.UNS_totLanes = approach.ApproachLanesNumber();
        dirs.ForEachTurn(slot, [&](SIM_MovementType turn, TSLaneGroup& group) {
            group.UNSMovementNumber = DataDirections::MovementNumber(Position(slot), turn);
            group.UNSHourlyFlowRate = group.mPHFAdjustedVol;
            movementLGs[group.UNSMovementNumber] = &group;
        });
        const TSLaneGroup* uTurn = approach.GetLG(LN_U_TURN);
        if (TSLaneGroup* carrier = CarrierOfUTurns(slot); uTurn && carrier)
            carrier->UNSHourlyFlowRate += uTurn->mPHFAdjustedVol;
    });
}

// They give way as the left turns do, and take the lane farthest to the left.
TSLaneGroup* THCMUnsigAnalysis::CarrierOfUTurns(Slot slot) const {
    for (const SIM_MovementType turn : DataDirections::kTurns)
        if (TSLaneGroup* group = dirs.Group(slot, turn)) return group;
    return nullptr;
}

int THCMUnsigAnalysis::AssignLanes(Slot slot, const TSApproach& approach) {
    int used = 0;
    for (const SIM_MovementType turn : DataDirections::kTurns) {
        const TSLaneGroup* group = dirs.Group(slot, turn);
        if (!group) continue;
        const DirectionEnum movement = group->mLaneGroupDirection;
        const auto join = [&](int lane) {
            if (lane >= 1 && lane <= kMostLanes) laneChannels[slot][lane] += movement;
        };
        // also where nobody but U-turns waits with the left turns
        const bool shares = approach.LaneGroupIsSharedWithMain(movement) ||
                            (group->mLaneGroupLanesNumber == 0 && group->UNSHourlyFlowRate > 0);
        if (shares && movement > LN_THRU) join(used);
        for (int own = 0; own < group->mLaneGroupLanesNumber; ++own) join(++used);
        // a flare is no lane
        if (turn == SIM_RIGHT_MOVEMENT && approach.UNSFlaredRight > 0) join(--used);
        if (used > kMostLanes) return kMostLanes;
        if (shares && movement <= LN_THRU) join(used + 1);
    }
    return used;
}

// A lane that a movement has to itself takes twice as much of it as one that it shares.
void THCMUnsigAnalysis::AssignLaneFlows() {
    dirs.ForEachLeg([&](Slot slot, TSApproach& approach) {
        const int lanes = AssignLanes(slot, approach);
        dirs.ForEachTurn(slot, [&](SIM_MovementType turn, TSLaneGroup& group) {
            const auto weight = [&](int lane) {
                const LaneMovements served = laneChannels[slot][lane];
                if (served == group.mLaneGroupDirection) return 2;
                return served.Has(group.mLaneGroupDirection) ? 1 : 0;
            };
            int weights = 0;
            for (int lane = 1; lane <= lanes; ++lane) weights += weight(lane);
            for (int lane = 1; lane <= lanes && weights > 0; ++lane) {
                const double flow = group.UNSHourlyFlowRate * weight(lane) / weights;
                group.mLGLaneVolume[lane] = flow;
                approach.mUnsigLaneVolume[lane] += flow;
                approach.UNSLaneVolumeHV[lane] += flow * group.mHeavyVehicles / 100;
                if (turn == SIM_LEFT_MOVEMENT) approach.UNSLaneVolumeLeft[lane] = flow;
                if (turn == SIM_RIGHT_MOVEMENT) approach.UNSLaneVolumeRight[lane] = flow;
            }
        });
    });
}

// ---- two-way stops ----

void THCMUnsigAnalysis::CalcTwoWay() {
    NumberMovements();
    medianStorage = MedianStorage();
    bool tooManyLanes = false;
    dirs.ForEachLeg([&](Slot slot, TSApproach& approach) {
        MeasureLanes(slot, approach);
        tooManyLanes |= approach.UNS_totLanes > kMostLanes;
    });
    if (tooManyLanes) {
        ClearResults(*node);
        node->UNS_IntType = uTooManyLanes;
        return;
    }
    for (const int through : {2, 5})
        b4Lane |= movementLGs[through] && movementLGs[through]->mLaneGroupLanesNumber > 1;
    AssignLaneFlows();
    CalcPedestrianBlockage();
    CalcUpstreamSignals();
    for (const Slot slot : DataDirections::kSlots)
        dirs.ForEachTurn(slot, [&](SIM_MovementType turn, TSLaneGroup& group) {
            group.UNSTwoStage = medianStorage > 0 && IsMinor(slot) && turn != SIM_RIGHT_MOVEMENT;
            SetGapParameters(slot, group);
        });
    CalcMovementCapacities();
    CalcSharedLanes();
    dirs.ForEachLeg([&](Slot slot, TSApproach& approach) {
        if (!IsMinor(slot)) CalcMajorLeftDelays(slot, approach);
    });
    CalcApproachDelays();
}

int THCMUnsigAnalysis::MedianStorage() const {
    constexpr int kInTwoWayLeftTurnLane = 2;
    const int vehicleLength = node->GetNodeNet().mVehLength;
    int vehicles = 0;
    dirs.ForEachLeg([&](Slot slot, const TSApproach& approach) {
        if (IsMinor(slot)) return;
        if (vehicleLength > 0)
            vehicles = std::max(vehicles, OverridableValue(approach.FMedianWidth) / vehicleLength);
        if (approach.TWLTL >= 1) vehicles = std::max(vehicles, kInTwoWayLeftTurnLane);
    });
    return vehicles;
}

void THCMUnsigAnalysis::MeasureLanes(Slot slot, TSApproach& approach) const {
    const TCNetwork& net = node->GetNodeNet();
    dirs.ForEachTurn(slot, [&](SIM_MovementType, const TSLaneGroup& group) {
        approach.UNSPedWidth += group.mLaneGroupLanesNumber * group.mLaneWidth;
    });
    if (approach.UNS_totLanes > 0) approach.UNSPedWidth /= approach.UNS_totLanes;
    if (net.mIsMetric) approach.UNSPedWidth /= 10;

    const TSLaneGroup* right = dirs.Group(slot, SIM_RIGHT_MOVEMENT);
    const bool hasBay = right && right->mLaneGroupLanesNumber > 0 &&
                        OverridableValue(approach.mFStorageLanes[SIM_RIGHT]) > 0;
    if (!IsMinor(slot) || !hasBay || net.mVehLength <= 0) return;
    approach.UNSFlaredRight =
        Round(static_cast<double>(approach.mStorageLength[SIM_RIGHT]) / net.mVehLength);
    if (approach.UNSFlaredRight > 0) --approach.UNS_totLanes;
}

// Pedestrians are counted with the turns that meet them, and belong to the leg that they cross.
void THCMUnsigAnalysis::CalcPedestrianBlockage() const {
    constexpr double kMostBlocked = 0.8;
    for (const Slot slot : DataDirections::kSlots)
        dirs.ForEachTurn(slot, [&](SIM_MovementType turn, const TSLaneGroup& group) {
            if (group.mLaneGroupDirection == LN_THRU) return;
            int32_t& crossing = dirs.Approach(DataDirections::Destination(slot, turn))->UNSPedRate;
            crossing = std::max<int32_t>(crossing, group.mLaneGroupConflictPeds);
        });
    const double speed = node->GetNodeNet().mPedSpeed;
    dirs.ForEachLeg([&](Slot, TSApproach& leg) {
        if (speed > 0)
            leg.UNSPedBlockage =
                std::min(kMostBlocked, leg.UNSPedRate * leg.UNSPedWidth / (speed * 3600));
    });
}

void THCMUnsigAnalysis::SetGapParameters(Slot slot, TSLaneGroup& group) const {
    struct Base {
        double twoLanes, fourLanes; // the critical headway, by the major street
        double followUp, gradeFactor;
    };
    constexpr Base kMajor[] = {{4.1, 4.1, 2.2, 0}, {5, 5, 3, 1}, {5, 5, 3, 1}};
    constexpr Base kMinor[] = {{7.1, 7.5, 3.5, 0.2}, {6.5, 6.5, 4.0, 0.2}, {6.2, 6.9, 3.3, 0.1}};
    constexpr double kWithoutOpposingLeg = 0.7;

    const int turn = (group.UNSMovementNumber - 1) % 3;
    const Base& base = (IsMinor(slot) ? kMinor : kMajor)[turn];
    const double heavyVehicles = group.mHeavyVehicles / 100.0;
    double critical = (b4Lane ? base.fourLanes : base.twoLanes) + heavyVehicles * (b4Lane ? 2 : 1) +
                      dirs.Approach(slot)->mGrade / 100.0 * base.gradeFactor;
    if (IsMinor(slot) && turn == SIM_LEFT_MOVEMENT &&
        !dirs.Approach(DataDirections::Destination(slot, SIM_THRU_MOVEMENT)))
        critical -= kWithoutOpposingLeg;
    critical = HeadwayInUse(group.FTC, critical);
    group.UNS_tC = {{critical, critical - 1, critical - 1}};
    group.UNS_tF = HeadwayInUse(group.FTF, base.followUp + heavyVehicles * (b4Lane ? 1.0 : 0.9));
}

// ---- roundabouts ----

void THCMUnsigAnalysis::CalcRoundabout() const {
    constexpr IndexedArray<Headways, 1, 2> kUpperAndLowerBound{{{{4.1, 2.6}, {4.6, 3.1}}}};
    ForEachApproach(*node, [&](TSApproach& entry) {
        ForEachLaneGroup(entry, [&](TSLaneGroup& group) {
            group.UNSHourlyFlowRate = group.mPHFAdjustedVol;
            if (entry.LaneGroupIsRightChannel(group.mLaneGroupDirection)) return;
            entry.UNS_VolTotal += group.UNSHourlyFlowRate;
            // Traffic circulates against the clockwise steps of the compass.
            for (int steps = 7;
                 steps > ApproachStepsBetween(entry.mApproachId, group.mDestinationApproachId);
                 --steps)
                if (TSApproach* passed = SApproach(*node, RotateApproach(entry.mApproachId, steps)))
                    passed->UNS_VolCrossing += group.UNSHourlyFlowRate;
        });
    });
    ForEachApproach(*node, [&](TSApproach& entry) {
        for (const int bound : {1, 2}) {
            const double capacity =
                PotentialCapacity(entry.UNS_VolCrossing, kUpperAndLowerBound[bound]);
            entry.UNS_cSH[bound] = capacity;
            entry.UNS_Vc[bound] = capacity > 0 ? entry.UNS_VolTotal / capacity : kNoCapacity;
        }
    });
    FindFullEntries();
}

// These bounds of capacity tell no delays. A full entry has those of the later method.
void THCMUnsigAnalysis::FindFullEntries() const {
    RoundaboutCalc<Hcm2010> circle(static_cast<TSNetwork&>(node->GetNodeNet()).Drawn().Terrain());
    if (!circle.Analyse(node->mNodeId).empty()) return;
    ForEachLaneGroup(*node, [&](TSLaneGroup& group) {
        const HCM2010_SIM_RoundaboutLeg& leg = circle.mRoundaboutLegs[group.mLaneGroupApproachId];
        if (leg.mMaxVolumeToCapacity <= 1) return;
        group.UNS_Delay = leg.mApproachDelay;
        double unserved = 0;
        for (const auto& lane : leg.mRoundaboutLanes)
            unserved += lane.mVehFlowRate * UnservedShare(lane.mVolumeToCapacity);
        group.unservedShare = unserved / leg.mApproachVehFlowRate;
    });
}
