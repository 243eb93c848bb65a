#include "PonErrorCheckUnit.h"
#include "ActivityLog.h"
#include "CodingRules.h"
#include "Folders.h"
#include "NeighbourCycles.h"
#include "PonNodeSUnit.h"
#include "PonSigIntervalsUnit.h"
#include "PonTIAVolumes.h"
#include "PonTimePlansUnit.h"
#include "YellowTraps.h"
#include <algorithm>
#include <array>

namespace {

constexpr int kEverything = 15;

// One node. Times are tenths of a second.
class NodeCheck {
public:
    NodeCheck(TErrorCheckBase& findings, eChkType kind, sErrorOptions options,
              const TCNetwork& network, const TCNode& node, int current, const std::string& zones)
        : log(findings), kind(kind), options(options), network(network), node(node),
          id(node.mNodeId), current(current), zones(zones),
          signal(node.IsSignal() ? &static_cast<const TSSignal&>(node) : nullptr) {}

    void Run() {
        if (node.IsIntersection()) {
            ForEachLeg([this](TSApproach& leg) { CheckLeg(leg); });
            ForEachLeg([this](TSApproach& leg) { CheckMovements(leg); });
        }
        if (signal) {
            if (kind == chPontara) CheckConflicts();
            CheckPhases();
            if (kind == chHCS) CheckSingleRing();
            CheckReferencePhases();
            CheckCycle();
        } else if (node.IsIntersection() && kind == chHCS) {
            CheckSigns();
        }
        if (signal && options.Has(eoBlocking))
            ForEachLeg([this](TSApproach& leg) {
                ForEachLaneGroup(leg, [this](TSLaneGroup& group) { group.blockingErrors(log); });
            });
    }

private:
    template <typename Action> void ForEachLeg(Action action) const {
        ForEachApproach(node, [&](TSApproach& leg) {
            if (leg.mAppSourceNodeId > 0) action(leg);
        });
    }
    void Report(const char* type, int message, const TCApproach& leg, const char* text) {
        log.AddLogD(type, message, leg.mApproachId, id, text);
    }
    void Report(const char* type, int message, const TCLaneGroup& group, const char* text) {
        log.AddLogLG(type, message, group.mLaneGroupDirection, group.mLaneGroupApproachId, id,
                     text);
    }
    void Report(const char* type, int message, int phase, const char* text) {
        int served = id;
        log.AddLogPh(type, message, signal->SPlan()->PhaseStr(phase, served), phase, id, text);
    }

    // ---- legs ----

    void CheckLeg(TSApproach& leg) {
        if (kind == chPontara && options.Has(eoVolume)) CheckBalance(leg);
        ForEachLaneGroup(leg, [&](TSLaneGroup& group) {
            if (options.Has(eoVolume) && CarriesTraffic(group) &&
                group.mLaneGroupLanesNumber == 0 && !group.mIsSharedBySettings &&
                !UsesLaneOfOtherTurn(leg, group.mLaneGroupDirection))
                Report("Warning", 102, group,
                       "Turning Volume entered with no turning or shared lane.");
        });
        if (leg.ApproachLanesNumber() > 0 && leg.ApproachLanesNumberWithoutStorage() == 0)
            Report("Error", 212, leg, "No lanes WITHOUT storage are specified.");
        ForEachLaneGroup(leg, [&](TSLaneGroup& group) { CheckBay(leg, group); });
    }

    // Second turns and U-turns run in the lanes of the turn beside them.
    static bool UsesLaneOfOtherTurn(const TSApproach& leg, int movement) {
        const int inward = movement < LN_THRU ? 1 : -1;
        for (int next = movement + inward; movement != LN_THRU && next != LN_THRU; next += inward)
            if (const TCLaneGroup* turn = leg.GetLG(next);
                turn && (turn->mLaneGroupLanesNumber > 0 || turn->mIsSharedBySettings))
                return true;
        return false;
    }

    // What the intersection upstream sends has to arrive, but for the traffic of the block between.
    void CheckBalance(const TSApproach& leg) {
        int entrySlot = 0;
        const int next = node.FindNextIntersection(leg.mApproachId, entrySlot, true);
        if (next == 0 || !network.IsIntInScope(next, zones, current)) return;
        const int sent = leg.ApproachEntryVolume(false);
        const int received = MulDiv(leg.ApproachExitVolume(false), 100 - leg.PercMidBlock, 100);
        if (sent > 0 && received == 0)
            Report("Error", 205, leg, "Volume sent to intersection, not received.");
        else if (sent == 0 && received > 0)
            Report("Error", 206, leg, "Volume received at intersection, not sent.");
        else if (sent < 0.7 * received)
            Report("Warning", 100, leg, "Volume received at intersection, less than 70% sent.");
        else if (sent > 2 * received)
            Report("Warning", 101, leg, "Volume received at intersection, more than 200% sent.");
    }

    void CheckBay(const TSApproach& leg, const TSLaneGroup& group) {
        const SIM_StorageType side = leg.StorageType(group.mLaneGroupDirection);
        if (!options.Has(eoTiming) || group.mLaneGroupLanesNumber <= 0 ||
            (side != STORAGE_LEFT && side != STORAGE_RIGHT))
            return;
        const int bay = leg.mStorageLength[side == STORAGE_RIGHT];
        if (bay <= 0) return;
        if (BayExceedsLink(leg, side == STORAGE_RIGHT))
            Report("Error", 207, group, "Storage length exceeds link length.");
        if (signal && bay < group.mLeadingDetectorPositionPlusSize)
            Report("Error", 208, group, "Leading Detector setting exceeds storage.");
    }

    // ---- movements ----

    // Two findings about detectors explain what would follow on the same leg.
    void CheckMovements(TSApproach& leg) {
        for (int movement = LN_U_TURN; movement <= LN_RIGHT_TURN_2; ++movement)
            if (TSLaneGroup* group = leg.GetLG(movement); group && !CheckMovement(leg, *group))
                return;
    }

    bool CheckMovement(TSApproach& leg, TSLaneGroup& group) {
        if (signal && group.mLaneGroupLanesNumber > 0 && options.Has(eoTiming) &&
            !CheckDetectors(group))
            return false;
        if (options.Has(eoVolume) && HasVolumeWithoutCapacity(group))
            Report("Error", 231, group, "Volume with no capacity.");
        if (!signal) return true;
        CheckGreen(group);
        if (options.Has(eoTiming) && leg.IsPhaseable(group.mLaneGroupDirection) &&
            !CheckDetectorPhase(group))
            return false;
        if (options.Has(eoTiming) && IsProtectedWithoutLane(leg, group))
            Report("Warning", 122, group, "Protected left without left lane is inefficient.");
        if (options.Has(eoTiming) && IsYellowTrap(group))
            Report("Warning", 123, group,
                   "Possible trapping, lagging left turn with oncoming permitted lefts.");
        return true;
    }

    bool CheckDetectors(const TSLaneGroup& group) {
        if (LeadingDetectorTrails(group))
            Report("Error", 220, group,
                   "Leading Detector setting is less than Trailing Detector setting.");
        if (LeadingDetectorExceedsLink(group))
            Report("Error", 221, group, "Leading Detector exceeds link distance.");
        const int extended = group.mExtendPhaseIdsBlock[0];
        const TCPhase* phase = extended > 0 ? signal->SPlan()->GetCPhaseObject(extended) : nullptr;
        if (!phase || !ReducesGapOverLongZone(group, *phase, 2 * network.mVehLength)) return true;
        Report("Warning", 129, group,
               "Volume Density operation not recommended with long detection zone.");
        return false;
    }

    void CheckGreen(TSLaneGroup& group) {
        DelayInfo delay;
        group.CalcVCRatioAct(delay);
        const bool timing = options.Has(eoTiming);
        if (group.mLGTotalVolume > 0) {
            if (delay.x >= 1 && options.Has(eoCapacity) && kind == chPontara)
                Report("Warning", 108, group, "Volume exceeds capacity.");
            if (timing && delay.gr10 == 0)
                Report("Error", 230, group, "Volume with no green time.");
            bool left = false, right = false;
            if (timing) group.CheckForDefactoLane(left, right);
            if (left)
                Report("Warning", 109, group,
                       "De facto Left Turn Lane, delays and v/c values not correct.");
            if (right)
                Report("Warning", 110, group,
                       "De facto Right Turn Lane, delays and v/c values not correct.");
        } else if (group.mLaneGroupLanesNumber > 0 && timing && delay.gr10 == 0) {
            Report("Error", 232, group, "Lanes with no green time.");
        }
        if (timing && (CarriesTraffic(group) || group.mLGTotalVolume > 0) &&
            group.GetLostTime10() < 30)
            Report("Error", 245, group, "Total Lost time less than 3.");
    }

    bool CheckDetectorPhase(const TSLaneGroup& group) {
        const TSTimePlan& plan = *signal->SPlan();
        const int detectorPhase = group.mExtendPhaseIdsBlock[0];
        const auto anyPhase = [&group](auto test) {
            for (const SIM_ProtPermPhaseType type : {SIM_PROTECTED, SIM_PERMITTED})
                for (int position = 0; position < 4; ++position)
                    if (test(group.PhaseId(type, position))) return true;
            return false;
        };
        if (detectorPhase == 0) {
            const auto needsNone = [&plan](int phase) {
                return phase == -1 || (phase > 0 && plan.GetCPhaseObject(phase) &&
                                       plan.GetRecall(phase) == MAX_RECALL);
            };
            if (!anyPhase(needsNone))
                Report("Warning", 112, group,
                       "Detector Phase is blank, but movement does not have max recall.");
        } else if (detectorPhase > 0 && !plan.GetCPhaseObject(detectorPhase)) {
            Report("Error", 253, group, "Detector Phase is not in use.");
        } else if (detectorPhase > 0 &&
                   !anyPhase([=](int phase) { return phase == detectorPhase || phase == -1; })) {
            Report("Warning", 111, group, "Detector phase is not a phase for lane group.");
            return false;
        }
        return true;
    }

    std::string TurnType(const TCLaneGroup& group) const {
        return TCSignal::TurnTypeName(
            signal->GetLaneGroupTurnType(group.mLaneGroupApproachId, group.mLaneGroupDirection));
    }

    // The movements beside it may run with the same phases and give it their lane.
    bool IsProtectedWithoutLane(const TSApproach& leg, const TSLaneGroup& group) const {
        const int opposed = leg.GetConjMovement();
        if (group.mLaneGroupDirection >= opposed || group.mLaneGroupLanesNumber > 0 ||
            TurnType(group) != "Prot")
            return false;
        for (int movement = group.mLaneGroupDirection + 1;
             movement <= std::min<int>(opposed, LN_RIGHT_TURN); ++movement) {
            const TSLaneGroup* other = leg.GetLG(movement);
            if (other && other->mLaneGroupLanesNumber > 0 &&
                group.HasSamePhaseIds(SIM_PROTECTED, *other, SIM_PROTECTED) &&
                group.HasSamePhaseIds(SIM_PERMITTED, *other, SIM_PERMITTED))
                return false;
        }
        return true;
    }

    // ---- phases ----

    void CheckConflicts() {
        if (!options.Has(eoTiming)) return;
        ForEachLaneGroup(*signal, [this](const TSLaneGroup& group) {
            const int approach = group.mLaneGroupApproachId, movement = group.mLaneGroupDirection;
            if (!group.LaneGroupApproach().IsPhaseable(movement)) return;
            for (const SIM_ProtPermPhaseType use : {SIM_PROTECTED, SIM_PERMITTED})
                if (signal->PhaseBlockConflicts(group.mControlPhaseIds[use].ids.items, use,
                                                approach, movement))
                    return Report("Error", 254, group, "Phase conflict between lane groups.");
        });
    }

    void CheckPhases() {
        static constexpr PhaseFinding kFindings[] = {
            {PhaseFault::BelowMinimumSplit, "Error", 240, "Split less than Minimum Split."},
            {PhaseFault::BelowMinimumInitial, "Error", 241,
             "Split less than Minimum Initial + Yellow + All Red."},
            {PhaseFault::HardlyAnyGreen, "Error", 243, "Split less than Yellow + All Red + 3."},
            {PhaseFault::ShortClearance, "Error", 244, "Yellow + All Red time less than 3."},
            {PhaseFault::ShortAllRed, "Warning", 128, "All Red time less than 0.5."},
            {PhaseFault::PedestriansExceedSplit, "Error", 246,
             "Pedestrian timing + Yellow + All Red exceeds max split."},
            {PhaseFault::PedestriansExceedMinimumSplit, "Error", 248,
             "Pedestrian timing exceeds Min Split."},
            {PhaseFault::GapAboveExtension, "Warning", 126,
             "Minimum Gap is greater than Vehicle Extension."},
        };
        if (!options.Has(eoTiming)) return;
        for (int number = 1; number <= kMaxPhaseId; ++number) {
            const TCPhase* phase = signal->SPlan()->GetCPhaseObject(number);
            for (const PhaseFinding& finding : kFindings)
                if (phase && HasFault(*phase, finding.fault))
                    Report(finding.type, finding.code, number, finding.text);
        }
    }

    void CheckSingleRing() {
        TSigIntervals intervals;
        signal->CalcSigIntervals(intervals, false);
        if (intervals.SquashSigIntervals())
            log.AddLogI("Warning", 124, id,
                        "Phases must be changed for conversion to single ring timing.");
    }

    void CheckReferencePhases() {
        const TSTimePlan& plan = *signal->SPlan();
        if (!options.Has(eoTiming) || plan.mTimePlanControlType == ACTUATED_CONTROLLER_TYPE ||
            plan.mTimePlanControlType == SEMI_CONTROLLER_TYPE)
            return;
        if (plan.GetRefPhaseOld() == 0)
            log.AddLogI("Error", 250, id, "Reference phase not assigned.");
        else
            ReportReferencePhases(plan, id, log);
    }

    void CheckCycle() {
        const TSTimePlan& plan = *signal->SPlan();
        if (kind == chPontara && options.Has(eoTiming) && plan.mTimePlanNodesIds[1] == id &&
            !plan.TimePlanControlTypeIsActuated() && CyclesAround(plan) == NeighbourCycles::Other)
            log.AddLogI("Warning", 113, id,
                        "Cycle length fits none of the neighboring coordinated signals.");
    }

    // ---- signs ----

    void CheckSigns() {
        constexpr const char* kMissing[] = {
            "SB has sign control but NB does not.", "NB has sign control but SB does not.",
            "WB has sign control but EB does not.", "EB has sign control but WB does not."};
        std::array<int, 4> slots{}; // northbound, southbound, eastbound, westbound
        node.MapDataDirs(slots);
        std::array<const TCApproach*, 4> legs{};
        std::ranges::transform(slots, legs.begin(), [this](int slot) {
            return slot > 0 ? node.GetApproach(slot) : nullptr;
        });
        const auto isFree = [&legs](int leg) {
            return legs[leg] && legs[leg]->mApproachUnsigType == UNSIGNAL_FREE;
        };

        if ((isFree(0) || isFree(1)) && (isFree(2) || isFree(3)))
            log.AddLogI("Error", 301, id, "Conflicting approaches have no sign control.");
        for (int leg = 0; leg < 4; ++leg)
            if (const int opposite = leg ^ 1; isFree(leg) && legs[opposite] && !isFree(opposite))
                log.AddLogI("Error", 302, id, kMissing[leg]);

        const bool allWay = !isFree(0) && !isFree(1) && !isFree(2) && !isFree(3);
        for (const TCApproach* leg : legs) {
            if (!leg || leg->ApproachLanesNumber() <= (allWay ? 2 : 3)) continue;
            if (allWay)
                Report("Error", 304, *leg,
                       "All way stops can not have more than 2 lanes per leg in HCS.");
            else
                Report("Error", 305, *leg,
                       "Two way stops can not have more than 3 lanes per leg in HCS.");
        }
    }

    TErrorCheckBase& log;
    const eChkType kind;
    const sErrorOptions options;
    const TCNetwork& network;
    const TCNode& node;
    const int id, current;
    const std::string& zones;
    const TSSignal* signal; // null at other nodes
};

} // namespace

void TPontaraErrorCheck::CheckPontaraForErrors(const TCNetwork& Network, int CurI,
                                               const std::string& CurZone) {
    const auto options = sErrorOptions::FromBits(
        static_cast<uint8_t>(Settings().ReadInteger("Error60", "ErrorOpts", kEverything)));
    found = 0;
    try {
        for (int id = 1; id <= Network.mMaxNodeId; ++id)
            CheckPontaraNodeForErrors(chPontara, options, Network, id, CurI, CurZone);
        if (found == 0) AddLog("Info", 0, "No errors");
    } catch (const std::exception& problem) { AddToActivityLog("ErrChk", problem.what()); }
}

void TPontaraErrorCheck::CheckPontaraNodeForErrors(eChkType ChkType, sErrorOptions ChkOpts,
                                                   const TCNetwork& Network, int NodeId, int CurI,
                                                   const std::string& CurZone) {
    const TCNode* node = Network.NetNode(NodeId);
    if (node && Network.IsIntInScope(NodeId, CurZone, CurI))
        NodeCheck(*this, ChkType, ChkOpts, Network, *node, CurI, CurZone).Run();
}

void TPontaraErrorCheck::AddFinding(const std::string& type, int id, int node,
                                    const std::string& text) {
    ++found;
    receiver.AddLogI(type, id, node, text);
}
