#include "TwoWaySupport.h"
#include "Coordination.h"
#include "GeneralNumber.h"
#include "HcmEngines.h"
#include "HcmRounding.h"
#include "NumberTexts.h"
#include "PonApproachsUnit.h"
#include "UpstreamWalk.h"
#include "UsUnits.h"

namespace {

using ApproachRecord = HCM6thApproachInformationT;
using MovementRecord = HCM6thMovementInformationT;

constexpr double kNotComputed = -1, kOverCapacity = -2;

// Of a free approach the through lanes where it has some, of others all but those for U-turns.
int CountApproachLanes(const TCApproach& approach) {
    const auto lanes = [&](int movement) {
        return approach.Node().GetLanes(approach.mApproachId, movement);
    };
    if (approach.mApproachUnsigType == UNSIGNAL_FREE && lanes(LN_THRU) > 0) return lanes(LN_THRU);
    return approach.ApproachLanesNumber() - lanes(LN_U_TURN);
}

int CountEntering(const TCNode& node, SIM_UnsigAproachType control) {
    return static_cast<int>(std::ranges::count_if(node.mApproachs, [=](const auto& leg) {
        return leg && leg->mApproachUnsigType == control && !OnlyLeadsAway(*leg);
    }));
}

// ---- filling the record ----

int WholeFeet(const TCNetwork& net, int length) {
    return net.mIsMetric ? static_cast<int>(roundHalfUp(length / 10.0 * us_units::kFeetPerMetre))
                         : length;
}

bool IsMovementSharedInto(const TCApproach& approach, int movement) {
    const auto neighbourShares = [&](int step, int code) {
        for (int next = movement + step; next >= LN_LEFT_TURN_2 && next <= LN_RIGHT_TURN_2;
             next += step)
            if (approach.GetLaneGroup(next))
                return (SharedCodeOfMovement(approach, next) & code) != 0;
        return false;
    };
    return movement != LN_U_TURN && (neighbourShares(-1, 2) || neighbourShares(1, 1));
}

bool IsListed(const TCLaneGroup& group) {
    constexpr int kFreeChannel = 2;
    const TCApproach& approach = group.LaneGroupApproach();
    if (group.mLaneGroupDirection >= LN_RIGHT_TURN && approach.mRightChannelType == kFreeChannel)
        return false;
    return group.mLaneGroupLanesNumber > 0 || GetTIAFutureVolume(&group) > 0 ||
           IsMovementSharedInto(approach, group.mLaneGroupDirection);
}

void FillUserValues(MovementRecord& record, const TCLaneGroup& group, const HcmEdition& edition) {
    const auto entered = [&](const HeadwayFields& headway, RecordBool& flag) {
        flag = group.*headway.byUser != 0;
        return flag ? headway.seconds.get(group) : 0;
    };
    record._criticalHeadway = entered(edition.criticalHeadway, record.didUserChangeCriticalHeadway);
    record._criticalHeadway_stage1 =
        entered(edition.criticalHeadwayStage1, record.didUserChangeCriticalHeadwayStage1);
    record._criticalHeadway_stage2 =
        entered(edition.criticalHeadwayStage2, record.didUserChangeCriticalHeadwayStage2);
    record._followUpHeadway = entered(edition.followUpHeadway, record.didUserChangeFollowUpHeadway);
    record.hasPropTimeBlockedBeenOverWritten = group.*edition.didUserChangeValue != 0;
    record.proportionTimeBlockedByPlatoon =
        record.hasPropTimeBlockedBeenOverWritten
            ? OverridableValue(group.*edition.blockageTimeOrPlatoonRatio) / 100.0
            : kNotComputed;
}

void FillMovement(MovementRecord& record, const TCLaneGroup& group, const HcmEdition& edition) {
    const TCApproach& approach = group.LaneGroupApproach();
    DescribeMovement(record, group);
    record.peds = group.mLaneGroupConflictPeds;
    record.peakHourFactor = group.GetPeakHourFactor();
    record.proportionOfHeavyVehicles = group.mHeavyVehicles;
    record.width = WholeFeet(group.LaneGroupNet(), group.mLaneWidth);
    record.grade = approach.mGrade;
    record.rightChannelized = approach.mRightChannelType;
    record.rightRadius = WholeFeet(group.LaneGroupNet(), approach.RightRadius);
    FillUserValues(record, group, edition);
}

void FillApproach(ApproachRecord& record, const TCApproach& approach, const HcmEdition& edition) {
    record.numberOfLanes = CountApproachLanes(approach);
    record.controlDelay_approach = kNotComputed;
    record.recordName = kApproachNames[static_cast<std::size_t>(approach.mApproachId)];
    record.median = WholeFeet(approach.ApproachNet(), OverridableValue(approach.FMedianWidth));
    record.numberOfVehiclesInMedianStorage = OverridableValue(approach.*edition.vehiclesInMedian);
    record.flagDidUserOverrideNumberOfVehiclesInMedianStorage =
        IsOverridden(approach.*edition.vehiclesInMedian);
    record.twoWayLeftTurnLane = approach.TWLTL;
    record.pedVolume = approach.mPedVolumeCrossingLeg;
    record.signControl = approach.mApproachUnsigType;
    ForEachLaneGroup(approach, [&](const TCLaneGroup& group) {
        if (IsListed(group))
            FillMovement(record.movementsAtIntersection[record.numberOfMovements++], group,
                         edition);
    });
}

// The engine takes a major approach without traffic for none.
void EnsureMajorThroughVolume(HCM6th_TWSC_IN& record) {
    for (ApproachRecord& approach : record.IntersectionInformation.approachesAtIntersection) {
        if (approach.signControl != UNSIGNAL_FREE || approach.numberOfLanes <= 0) continue;
        int64_t volume = 0;
        for (const MovementRecord& movement : approach.movementsAtIntersection)
            volume += movement.volume;
        for (MovementRecord& movement : approach.movementsAtIntersection)
            if (volume == 0 && TurnLetter(movement) == 'T') movement.volume = 1;
    }
}

// ---- what the lane groups keep ----

void ReadBackBlockedProportions(TCLaneGroup& group, const MovementRecord& computed,
                                const HcmEdition& edition) {
    if (group.*edition.didUserChangeValue) return;
    const double blocked = computed.proportionTimeBlockedByPlatoon;
    group.*edition.blockageTimeOrPlatoonRatio =
        blocked == kNotComputed ? OverridableRaw(-1)
                                : MakeOverridden(Round(roundHalfUp(100 * blocked)));
}

void ReadBackHeadways(TCLaneGroup& group, const MovementRecord& computed,
                      const HcmEdition& edition) {
    const auto keep = [&](const HeadwayFields& headway, double seconds) {
        if (!(group.*headway.byUser)) headway.seconds.set(group, seconds);
    };
    keep(edition.criticalHeadway, computed._criticalHeadway);
    keep(edition.criticalHeadwayStage1, computed._criticalHeadway_stage1);
    keep(edition.criticalHeadwayStage2, computed._criticalHeadway_stage2);
    keep(edition.followUpHeadway, computed._followUpHeadway);
}

// ---- texts ----

std::string FormatResultValue(double value, const std::string& text) {
    if (value < 0) return "-"; // a code: no delay, or no capacity
    return value == 0 ? "" : text;
}

std::string ResultText(StopDataType type, double delay, char level, double ratio) {
    switch (type) {
    case sdtDelay: return FormatResultValue(delay, FloatToStrFixed(1, delay));
    case sdtLevelOfService: return {level};
    case sdtVolumeToCapacity: return FormatResultValue(ratio, General(ratio));
    }
    return "N/A";
}

// For the codes that stand in place of a result.
std::string Symbol(bool& notes, double code) {
    if (code == kNotComputed) return "-";
    notes = true;
    return code == kOverCapacity ? "~" : "+";
}

} // namespace

template <class E>
std::string TwoWaySupport<E>::IsCurrentIntersectionTwoWayStop(const TCNode& node) {
    if (!node.IsUnsig()) return "Intersection is not unsignalized.";
    const std::string unsupported = std::string(E::shortName) + " research does not support ";
    const int legs = CountApproaches(node, UNSIGNAL_FREE) + CountApproaches(node, UNSIGNAL_STOP);
    if (legs > 4) return unsupported + "more than 4 approaches at the intersection.";
    if (CountEntering(node, UNSIGNAL_YIELD) > 0) return unsupported + "yield signs.";
    const int free = CountEntering(node, UNSIGNAL_FREE), stop = CountEntering(node, UNSIGNAL_STOP);
    if (free == 0 || stop == 0 || free > 2 || stop > 2)
        return unsupported + "the number of Free / Stop approaches.";
    for (const auto& leg : node.mApproachs) {
        if (!leg) continue;
        if (leg->mApproachUnsigType == UNSIGNAL_STOP && CountApproachLanes(*leg) > 3)
            return unsupported + "more than three lanes on the " +
                   (E::is6th ? "minor street" : "minor-street") + " approach.";
        if (HasTrafficWithoutLanes(*leg)) return std::string(E::shortName) + kTrafficWithoutLanes;
    }
    return {};
}

template <class E>
int TwoWaySupport<E>::InitializeIntersectionData(const TCNode* node,
                                                 std::unique_ptr<HCM6th_TWSC_IN>& record) {
    constexpr int kUnsignalised = 3;
    if (!node) return 0;
    if (record)
        *record = {};
    else
        record = std::make_unique<HCM6th_TWSC_IN>();
    const TCNetwork& net = node->GetNodeNet();
    HCM6thIntersectionInformationT& intersection = record->IntersectionInformation;
    record->concernedIntersectionID = node->mNodeId;
    intersection.nodeType = kUnsignalised;
    intersection.lenghtOfAnalysisPeriod = net.mAnalysisPeriodMins / 60.0;
    intersection.isUpstreamSignalIncludedInAnalysis = node->mHCMUseUpstreamSignal != 0;
    intersection.vehicleLength =
        net.mIsMetric ? net.mVehLength / 10.0 * us_units::kFeetPerMetre : net.mVehLength;
    intersection.pedSpeed = net.mPedSpeed * (net.mIsMetric ? us_units::kFeetPerMetre : 1);
    intersection.controlDelay_intersection = kNotComputed;

    int lanes = 0, position = -1;
    ForEachApproach(*node, [&](const TCApproach& approach) {
        ++position; // among all legs, also those that only lead away
        if (CountApproachLanes(approach) <= 0) return;
        ApproachRecord& entry =
            intersection.approachesAtIntersection[intersection.numberOfApproaches++];
        FillApproach(entry, approach, E::fields);
        Coordination::PopulateUpstreamParametersForCurrentApproach(entry, *node, position);
        lanes += approach.ApproachLanesNumber();
    });
    return lanes;
}

template <class E>
int TwoWaySupport<E>::CallTwoWayStopDLL(TCNode& node, HCM6th_TWSC_IN& record, int lanes) {
    constexpr int kRefused = 1;
    if (lanes <= 0) return -1;
    EnsureMajorThroughVolume(record);
    const HcmEngines& engines = ProgramHcmEngines();
    const int answer = (E::is6th ? engines.twoWayStop6th : engines.twoWayStop2010)(&record);
    if (answer == kRefused) return answer;
    ForEachLaneGroup(node, [&](TCLaneGroup& group) {
        const ApproachRecord* slot = GetCorrespondingApproach(group.mLaneGroupApproachId, record);
        if (!slot) return;
        const MovementRecord& computed =
            MovementSlotOfLaneGroup(*slot, group.LaneGroupApproach(), group.mLaneGroupDirection);
        ReadBackBlockedProportions(group, computed, E::fields);
        ReadBackHeadways(group, computed, E::fields);
    });
    return answer;
}

template class TwoWaySupport<Hcm2010>;
template class TwoWaySupport<Hcm6th>;

const ApproachRecord* TwoWayResults::GetCorrespondingApproach(int approach,
                                                              const HCM6th_TWSC_IN& record) {
    if (!IsApproachId(approach)) return nullptr;
    const HCM6thIntersectionInformationT& roles = record.IntersectionInformation;
    for (const ApproachRecord* slot : {&roles.majorApproach1, &roles.majorApproach2,
                                       &roles.minorApproach1, &roles.minorApproach2})
        if (slot->recordName == kApproachNames[static_cast<std::size_t>(approach)]) return slot;
    return nullptr;
}

const MovementRecord& TwoWayResults::MovementSlotOfLaneGroup(const ApproachRecord& slot,
                                                             const TCApproach& approach,
                                                             int movement) {
    if (movement == LN_U_TURN) return slot.movementU;
    // Where nobody goes straight on, the nearer of two turns to one side stands there.
    const bool standsForThru =
        slot.movementThru.recordName == MovementName(approach.mApproachId, movement);
    if (movement == LN_THRU || standsForThru) return slot.movementThru;
    return movement < LN_THRU ? slot.movementLeft : slot.movementRight;
}

std::string TwoWayResults::GetDataToBeDisplayedForCurrentLaneGroup(const ApproachRecord& slot,
                                                                   int lane,
                                                                   const TCApproach& approach,
                                                                   StopDataType type,
                                                                   int movement) {
    if (slot.signControl == UNSIGNAL_FREE) {
        const MovementRecord& results = MovementSlotOfLaneGroup(slot, approach, movement);
        if (movement == LN_U_TURN) return {};
        return ResultText(type, results.delay_Movement, results.LOS_Movement,
                          results.volumeToCapacityRatio);
    }
    if (slot.signControl != UNSIGNAL_STOP || lane < 0 ||
        lane >= std::ssize(slot.levelOfService_lane))
        return "N/A";
    return ResultText(type, slot.delayMinorApproach_Lane[lane], slot.levelOfService_lane[lane],
                      slot.volumeToCapacityRatio[lane]);
}

std::string TwoWayResults::PrefixSymbols_Capacity(bool& notes, bool allInPlatoons, double volume,
                                                  double capacity) {
    if (capacity <= 0) return Symbol(notes, capacity == 0 ? kNotComputed : capacity);
    const std::string signs =
        std::string(capacity < volume ? "~ " : "") + (allInPlatoons ? "* " : "");
    notes |= !signs.empty();
    return signs + General(capacity);
}

std::string TwoWayResults::PrefixSymbols_VCRatio(bool& notes, double ratio) {
    return ratio < 0 ? Symbol(notes, ratio) : General(ratio);
}

std::string TwoWayResults::DelayText(double seconds) {
    return (seconds > kLongDelay ? "$ " : "") + FloatToStrFixed(1, seconds);
}

std::string TwoWayResults::PrefixSymbols_Delay(bool& notes, double delay) {
    return delay < 0 ? Symbol(notes, delay) : DelayText(delay);
}

std::string TwoWayResults::PrefixSymbols_LOS(bool& notes, const std::string& level) {
    if (level != "N") return level;
    notes = true;
    return "+";
}

std::string TwoWayResults::PrefixSymbols_QueueLength(bool& notes, double queue) {
    if (queue >= 0) return General(queue);
    return queue == kNotComputed || queue == kOverCapacity ? Symbol(notes, queue) : "";
}

std::string HCM6thTWSCPedNodeCompliance::IsCurrentNodeCompliant(const TCNode* node) {
    if (!node) return "Not compliant.";
    if (CountApproaches(*node, UNSIGNAL_FREE) <= 2) return {};
    return "Computation is not defined for more than two FREE approaches at the intersection.";
}
