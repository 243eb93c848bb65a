#include "snmp/ObjectTable.h"
#include "snmp/TableWords.h"

namespace caldrin {
namespace {

using namespace object_table;

void DescribeInternetObjects(TableBuilder& t) {
    t.Under(ParseOid("1.3.6.1.2.1"));
    const auto systemText = [](int n) {
        return Text({DB(systemText).at + 64 * n, 63}, kDisplayText, 127)
            .Lengths({DB(systemTextLength).at + n});
    };
    t.Group("1", {{1, Text(WORK(snmp.sysDescr)).ReadOnly()},
                  {2, Text(WORK(snmp.nothing), kTagOid).ReadOnly()},
                  {3, Constant(0, kTagTimeTicks)},
                  {4, systemText(0)},
                  {5, systemText(1)},
                  {6, systemText(2)},
                  {7, Constant(0)}});
    t.Group("7", {{1, Status(FIELD(instance.datagramsIn), kTagCounter)},
                  {2, Constant(0, kTagCounter)},
                  {3, Status(FIELD(instance.datagramsDropped), kTagCounter)},
                  {4, Status(FIELD(instance.datagramsOut), kTagCounter)}});
    t.Group("7.5.1",
            {{1, Computed(kUdpGroup, 4, kTagIpAddress)}, {2, Status(DB(ports.ip[0].port))}},
            {Level{1}});
    const auto timer = [](StateField field) { return Number(field, 0, INT32_MAX); };
    t.Group("10.16.1.1",
            {{1, Index()},
             {9, timer(DB(linkTimers[0].lapbAdmnT1AckTimer))},
             {10, timer(DB(linkTimers[0].lapbAdmnT2AckDelayTimer))},
             {11, timer(DB(linkTimers[0].lapbAdmnT3DisconnectTimer))},
             {12, timer(DB(linkTimers[0].lapbAdmnT4IdleTimer))}},
            EACH(database.linkTimers));
    t.Group(
        "10.16.2.1",
        {{1, Index()}, {{4, 5}, Constant(0)}, {13, Text(WORK(snmp.nothing), kTagOid).ReadOnly()}},
        {Level{4}});
    t.Object("10.33.1", Constant(4));
    t.Group("10.33.2.1",
            {{1, Index()},
             {2, Constant(1)},
             {5, Computed(kRs232Port, 2)},
             {6, Computed(kRs232Port, 2)}},
            {Level{4}});
    t.Group("10.33.3.1", {{1, Index()}, {{7, 8}, Constant(0, kTagCounter)}}, {Level{4}});
    t.Zeros("11", {{1, 5}, {8, 13}, {15, 22}, {24, 29}});
    t.Group("11", {{6, Status(WORK(snmp.agent.snmpInASNParseErrs), kTagCounter)},
                   {14, Status(WORK(snmp.agent.snmpInTotalSetVars), kTagCounter)},
                   {30, Number(DB(snmpEnableAuthenTraps), 1, 2).Type(kFromZero)}});
}

void DescribePhasesAndDetectors(TableBuilder& t) {
    t.Group("1", {{1, Constant(kPhases)}, {3, Constant(2)}});
    const auto longTime = [](StateField field) { return Number(field, 0, 999).OneOctetInBlocks(); };
    t.Group("1.2.1",
            {{1, Index()},
             {2, Number(DB(phase[0].phaseWalk))},
             {3, Number(DB(phase[0].phasePedestrianClear))},
             {4, Number(DB(phase[0].phaseMinimumGreen))},
             {5, Number(DB(phase[0].phasePassage))},
             {6, longTime(DB(phase[0].phaseMaximum1))},
             {7, longTime(DB(phase[0].phaseMaximum2))},
             {8, Number(DB(phase[0].phaseYellowChange))},
             {9, Number(DB(phase[0].phaseRedClear))},
             {10, Number(DB(phase[0].phaseRedRevert))},
             {11, Number(DB(phase[0].phaseAddedInitial))},
             {12, Number(DB(phase[0].phaseMaximumInitial))},
             {13, Number(DB(phase[0].phaseTimeBeforeReduction))},
             {14, Number(DB(phase[0].phaseCarsBeforeReduction))},
             {15, Number(DB(phase[0].phaseTimeToReduce))},
             {16, Number(DB(phase[0].phaseReduceBy))},
             {17, Number(DB(phase[0].phaseMinimumGap))},
             {18, longTime(DB(phase[0].phaseDynamicMaxLimit))},
             {19, Number(DB(phase[0].phaseDynamicMaxStep))},
             {20, Number(DB(phase[0].phaseStartup), 1, 6).Flags(kTransactionOnly)},
             {21, Number(DB(phase[0].phaseOptions)).Flags(kTransactionOnly)},
             {22, Number(DB(phase[0].phaseRing), 0, kRings).Flags(kTransactionOnly)},
             {23, List(DB(phase[0].phaseConcurrency))}},
            EACH(database.phase));
    t.Group("1.4.1", {{1, Index()}, {{2, 11}, Computed(kPhaseStatusGroup)}}, {Level{2}});
    t.Group("1.5.1",
            {{1, Index()},
             {2, Control(WORK(remote.controls.phaseControlGroupPhaseOmit[0]))},
             {3, Control(WORK(remote.controls.phaseControlGroupPedOmit[0]))},
             {4, Control(WORK(remote.controls.phaseControlGroupHold[0]))},
             {5, Control(WORK(remote.controls.phaseControlGroupForceOff[0]))},
             {6, Control(WORK(remote.controls.phaseControlGroupVehCall[0]))},
             {7, Control(WORK(remote.controls.phaseControlGroupPedCall[0]))}},
            EACH(work.remote.controls.phaseControlGroupPhaseOmit));

    t.Group("2", {{1, Constant(kDetectors)}, {3, Constant(8)}, {6, Constant(kPedDetectors)}});
    t.Group("2.2.1",
            {{1, Index()},
             {2, Number(DB(vehicleDetector[0].vehicleDetectorOptions))},
             {4, Number(DB(vehicleDetector[0].vehicleDetectorCallPhase), 0, kPhases)},
             {5, Number(DB(vehicleDetector[0].vehicleDetectorSwitchPhase), 0, kPhases)},
             {6, Number(DB(vehicleDetector[0].vehicleDetectorDelay))},
             {7, Number(DB(vehicleDetector[0].vehicleDetectorExtend))},
             {8, Number(DB(vehicleDetector[0].vehicleDetectorQueueLimit))},
             {9, Number(DB(vehicleDetector[0].vehicleDetectorNoActivity))},
             {10, Number(DB(vehicleDetector[0].vehicleDetectorMaxPresence))},
             {11, Number(DB(vehicleDetector[0].vehicleDetectorErraticCounts))},
             {12, Number(DB(vehicleDetector[0].vehicleDetectorFailTime))}},
            EACH(database.vehicleDetector));
    t.Group("2.2.1",
            {{13, Status(WORK(detectors.status[0].alarms))},
             {14, Status(WORK(detectors.status[0].reportedFaults))},
             {15, Number(WORK(detectors.status[0].resetRequest), 0, 1)}},
            EACH(work.detectors.status));
    t.Group("2.4.1",
            {{1, Index()},
             {2, Status(WORK(detectors.detectorGroupStatus[0].groupActive))},
             {3, Status(WORK(detectors.detectorGroupStatus[0].groupAlarm))}},
            EACH(work.detectors.detectorGroupStatus));
    t.Group("2.5", {{1, Status(WORK(detectors.volumeOccupancySequence))},
                    {2, Number(DB(detectorSettings.volumeOccupancyPeriod))},
                    {3, Status(WORK(detectors.activeVolumeOccupancyDetectors))}});
    t.Group(
        "2.5.4.1",
        {{1, Status(WORK(detectors.detectorVolume[0])).Flags(kSparse).Handler(kDetectorSample)},
         {2, Status(WORK(detectors.detectorOccupancy[0])).Flags(kSparse).Handler(kDetectorSample)}},
        EACH(work.detectors.detectorVolume));
    t.Group("2.7.1",
            {{1, Index()},
             {2, Number(DB(pedDetector[0].pedestrianDetectorCallPhase), 0, kPhases)},
             {3, Number(DB(pedDetector[0].pedestrianDetectorNoActivity))},
             {4, Number(DB(pedDetector[0].pedestrianDetectorMaxPresence))},
             {5, Number(DB(pedDetector[0].pedestrianDetectorErraticCounts))}},
            EACH(database.pedDetector));
    t.Group("2.7.1", {{6, Status(WORK(detectors.pedStatus[0].alarms))}},
            EACH(work.detectors.pedStatus));
}

void DescribeUnitAndCoordination(TableBuilder& t) {
    t.Group("3", {{1, Number(DB(unit.unitStartupFlash))},
                  {2, Number(DB(unit.unitAutoPedestrianClear), 1, 2).Type(kFromZero)},
                  {3, Number(DB(comm.unitBackupTime))},
                  {4, Number(DB(unit.unitRedRevert))},
                  {5, Status(WORK(monitor.unitControlStatus))},
                  {6, Status(WORK(monitor.unitFlashStatus))},
                  {7, Status(WORK(monitor.unitAlarmStatus2))},
                  {8, Status(WORK(monitor.unitAlarmStatus1))},
                  {9, Status(WORK(monitor.shortAlarmStatus))},
                  {10, Control(WORK(remote.controls.unitControl))},
                  {11, Constant(2)},
                  {13, Constant(24)}});
    t.Group("3.12.1", {{1, Index()}, {2, Computed(kAlarmGroup)}}, {Level{2}});
    t.Group("3.14.1",
            {{1, Index()},
             {3, Number(WORK(remote.controls.specialFunctionOutputControl[0]), 0, 1)},
             {4, Computed(kSpecialFunctionStatus)}},
            EACH(work.remote.controls.specialFunctionOutputControl));
    t.Group("4", {{1, Number(DB(coordModes.coordOperationalMode))},
                  {2, Number(DB(coordModes.coordCorrectionMode), 1, 4)},
                  {3, Number(DB(coordModes.coordMaximumMode), 1, 4)},
                  {4, Number(DB(coordModes.coordForceMode), 1, 3)},
                  {5, Constant(kPatterns)},
                  {6, Constant(2)},
                  {8, Constant(kSplits)},
                  {10, Status(WORK(monitor.coordPatternStatus))},
                  {11, Status(WORK(coord.localFreeStatus))},
                  {12, Status(WORK(coord.coordCycleStatus))},
                  {13, Status(WORK(coord.coordSyncStatus))},
                  {14, Control(WORK(remote.controls.systemPatternControl))},
                  {15, Number(WORK(remote.systemSyncControl)).Handler(kSystemSync, kSideEffects)}});
    t.Group("4.7.1",
            {{1, Index()},
             {2, Number(DB(pattern[0].patternCycleTime), 0, 999)},
             {3, Number(DB(pattern[0].patternOffsetTime), 0, 999)},
             {4, Number(DB(pattern[0].patternSplitNumber), 0, kSplits)},
             {5, Number(DB(pattern[0].patternSequenceNumber), 1, kSequences)}},
            EACH(database.pattern));
    t.Group("4.9.1",
            {{1, Index()},
             {2, Index(2)},
             {3, Number(DB(split[0].phase[0].splitTime), 0, 999)},
             {4, Number(DB(split[0].phase[0].splitMode), 1, 10)},
             {5, Number(DB(split[0].phase[0].splitCoordPhase), 0, 1)}},
            LevelsOf<SplitEntry[kSplits][kPhases]>());
    t.Group("5", {{1, Number(DB(timebaseAscPatternSync))},
                  {2, Constant(100)},
                  {4, Status(WORK(timeBase.activeActionNumber))}});
    t.Group("5.3.1",
            {{1, Index()},
             {2, Number(DB(action[0].timebaseAscPattern))},
             {3, Number(DB(action[0].timebaseAscAuxillaryFunction))},
             {4, Number(DB(action[0].timebaseAscSpecialFunction))}},
            EACH(database.action));
}

void DescribePreemptsAndOutputs(TableBuilder& t) {
    t.Object("6.1", Constant(kPreempts));
    t.Group("6.2.1",
            {{1, Index()},
             {2, Number(DB(preempt[0].preemptControl))},
             {3, Number(DB(preempt[0].preemptLink), 0, kPreempts)},
             {4, Number(DB(preempt[0].preemptDelay))},
             {5, Number(DB(preempt[0].preemptMinimumDuration))},
             {6, Number(DB(preempt[0].preemptMinimumGreen))},
             {7, Number(DB(preempt[0].preemptMinimumWalk))},
             {8, Number(DB(preempt[0].preemptEnterPedClear))},
             {9, Number(DB(preempt[0].preemptTrackGreen))},
             {10, Number(DB(preempt[0].preemptDwellGreen))},
             {11, Number(DB(preempt[0].preemptMaximumPresence))},
             {12, List(DB(preempt[0].preemptTrackPhase))},
             {15, List(DB(preempt[0].preemptExitPhase))},
             {19, List(DB(preempt[0].preemptCyclingPhase))},
             {20, List(DB(preempt[0].preemptCyclingPed))}},
            EACH(database.preempt));
    t.Group("6.2.1", {{16, Status(WORK(preempt.preemptState[0]))}},
            EACH(work.preempt.preemptState));
    t.Group("6.2.1",
            {{17, List(DB(preemptOptions[0].preemptTrackOverlap))},
             {21, List(DB(preemptOptions[0].preemptCyclingOverlap))}},
            EACH(database.preemptOptions));
    t.Group("6.2.1",
            {{13, List(DB(preemptDwell[0].preemptDwellPhase))},
             {14, List(DB(preemptDwell[0].preemptDwellPed))},
             {18, List(DB(preemptDwell[0].preemptDwellOverlap))},
             {22, Number(DB(preemptDwell[0].preemptEnterYellowChange))},
             {23, Number(DB(preemptDwell[0].preemptEnterRedClear))},
             {24, Number(DB(preemptDwell[0].preemptTrackYellowChange))},
             {25, Number(DB(preemptDwell[0].preemptTrackRedClear))}},
            EACH(database.preemptDwell));
    t.Group("6.3.1", {{1, Index()}, {2, Control(WORK(remote.controls.preemptControlState[0]), 1)}},
            EACH(work.remote.controls.preemptControlState));
    t.Group("7", {{1, Constant(kRings)}, {2, Constant(kSequences)}, {4, Constant(1)}});
    t.Group("7.3.1", {{1, Index()}, {2, Index(2)}, {3, List(DB(sequence[0].sequenceData[0]))}},
            {Level{kSequences, sizeof(SequenceRecord)}, Level{kRings, 8}});
    t.Group("7.5.1",
            {{1, Index()},
             {2, Control(WORK(remote.controls.ringControlGroupStopTime))},
             {3, Control(WORK(remote.controls.ringControlGroupForceOff))},
             {4, Control(WORK(remote.controls.ringControlGroupMax2))},
             {5, Control(WORK(remote.controls.ringControlGroupMaxInhibit))},
             {6, Control(WORK(remote.controls.ringControlGroupPedRecycle))},
             {7, Control(WORK(remote.controls.ringControlGroupRedRest))},
             {8, Control(WORK(remote.controls.ringControlGroupOmitRedClear))}},
            {Level{1}});
    t.Group("7.6.1", {{1, Computed(kRingStatus)}}, {Level{kRings}});
    t.Group("8", {{1, Constant(kChannels)}, {3, Constant(3)}});
    t.Group("8.2.1",
            {{1, Index()},
             {2, Number(DB(channel[0].channelControlSource), 0, 16)},
             {3, Number(DB(channel[0].channelControlType), 1, 4)},
             {4, Number(DB(channel[0].channelFlash))},
             {5, Number(DB(channel[0].channelDim))}},
            EACH(database.channel));
    t.Group("8.4.1", {{1, Index()}, {{2, 4}, Computed(kChannelStatusGroup)}}, {Level{3}});
    t.Group("9", {{1, Constant(kOverlaps)}, {3, Constant(2)}});
    t.Group("9.2.1",
            {{1, Index()},
             {2, Number(DB(overlap[0].overlapType), 1, 10)},
             {3, List(DB(overlap[0].overlapIncludedPhases))},
             {4, List(DB(overlap[0].overlapModifierPhases))},
             {5, Number(DB(overlap[0].overlapTrailGreen))},
             {6, Number(DB(overlap[0].overlapTrailYellow))},
             {7, Number(DB(overlap[0].overlapTrailRed))}},
            EACH(database.overlap));
    t.Group("9.4.1", {{1, Index()}, {{2, 4}, Computed(kOverlapStatusGroup)}}, {Level{2}});
    t.Object("10.1", Constant(18));
    t.Group("10.2.1",
            {{1, Index()},
             {2, Number(DB(port1[0].port1DevicePresent), 0, 1)},
             {3, Number(DB(port1[0].port1Frame40Enable), 0, 1)},
             {{4, 5}, Constant(0)}},
            EACH(database.port1));
    t.Group("11", {{1, Text(WORK(snmp.blockGetControl), kFixedText).Handler(kBlockGetControl)},
                   {2, Special(kBlockData, kTagOctets, kHidden | kTransactionOnly)},
                   {3, Status(WORK(snmp.blockErrorStatus))}});
}

void DescribeProtocolObjects(TableBuilder& t) {
    t.Under(NemaOid("4.1"));
    t.Object("1.7.1.1", Constant(1023));
    t.Zeros("1.7.2.1", {{1, 6}, {8, 12}, 15, {17, 18}, {20, 25}, {27, 28}, {31, 36}});
    t.Zeros("1.7.3.1", {{1, 2}, 6, {8, 12}, {15, 18}, {20, 28}, {31, 36}});
    t.Group("2.2", {{1, Number(DB(dynamicObjectPersistence))},
                    {2, Status(DB(dynamicObjectTableConfigID))}});
    t.Zeros("2.3", {1}, kTagInteger);
    t.Zeros("2.3.2.1", {1, 3}, kTagInteger);
    t.Group(
        "3.1.1",
        {{1, Index()},
         {2, Index(2)},
         {3,
          Text(DB(dynamicObjects.dynObjVariable[0][0]), kReference).Handler(kDynObjectVariable)}},
        EACH(database.dynamicObjects.dynObjVariable));
    t.Group("3.3.1",
            {{1, CountedText({DB(dynamicObjects.config[0].dynObjConfigOwner).at, 40})},
             {2, Special(kDynamicStatus, kTagInteger)}},
            EACH(database.dynamicObjects.config));
}

void DescribeGlobalObjects(TableBuilder& t) {
    t.Under(NemaOid("4.2.6"));
    t.Group("1", {{1, Status(DB(globalSetIDParameter))},
                  {2, Constant(1)},
                  {4, Text(WORK(snmp.controllerBaseStandards))
                          .ReadOnly()
                          .Lengths(WORK(snmp.baseStandardsLength))}});
    t.Group("1.3.1",
            {{1, Index()},
             {2, Text(WORK(snmp.moduleNode), kTagOid).ReadOnly()},
             {3, Text(WORK(snmp.moduleMake)).ReadOnly()},
             {4, Text(WORK(snmp.moduleModel)).ReadOnly()},
             {5, Text(WORK(snmp.moduleVersion)).ReadOnly()},
             {6, Constant(1)}},
            {Level{1}});
    t.Group("2", {{1, Special(kCreateTransaction, kTagInteger)},
                  {6, Status(WORK(snmp.dbVerifyStatus))},
                  {7, CountedText(WORK(snmp.dbVerifyError)).ReadOnly()}});
    t.Group("3", {{1, Number(WORK(frame.clock.reportedLocalSeconds))
                          .Type(kTagCounter)
                          .Handler(kGlobalTime, kSideEffects)},
                  {2, Number(DB(clock.globalDaylightSaving), 1, 3)},
                  {5, Number(DB(clock.controllerStandardTimeZone), -43200, 43200).Type(kSigned)},
                  {6, Status(WORK(frame.clock.reportedLocalSeconds), kTagCounter)}});
    t.Group("3.3", {{1, Constant(100)},
                    {3, Constant(32)},
                    {4, Constant(16)},
                    {6, Status(WORK(timeBase.activeDayPlanNumber))},
                    {7, Computed(kScheduleStatus, 2)}});
    t.Group("3.3.2.1",
            {{1, Index()},
             {2, Number(DB(schedule[0].timeBaseScheduleMonth))},
             {3, Number(DB(schedule[0].timeBaseScheduleDay))},
             {4, Number(DB(schedule[0].timeBaseScheduleDate))},
             {5, Number(DB(schedule[0].timeBaseScheduleDayPlan), 1, 32).Type(kFromZero)}},
            EACH(database.schedule));
    t.Group("3.3.5.1",
            {{1, Index()},
             {2, Index(2)},
             {3, Number(DB(dayPlan[0].event[0].dayPlanHour), 0, 23)},
             {4, Number(DB(dayPlan[0].event[0].dayPlanMinute), 0, 59)},
             {5, Special(kDayPlanAction, kTagOid)}},
            LevelsOf<DayPlanEvent[32][16]>());

    const auto anyInteger = [](StateField field) {
        return Number(field, INT32_MIN, INT32_MAX).Type(kSigned);
    };
    const auto logged = [](Row row) {
        return row.ReadOnly().Flags(kSparse).Handler(kEventLogEntry);
    };
    t.Group(
        "4",
        {{1, Constant(50)}, {3, Constant(255)}, {5, Constant(7)}, {7, Computed(kEventCount, 2)}});
    t.Group("4.2.1",
            {{1, Index()},
             {2, Number(DB(eventConfig[0].eventConfigClass), 0, 7)},
             {3, Number(DB(eventConfig[0].eventConfigMode), 0, 7)},
             {4, anyInteger(DB(eventConfig[0].eventConfigCompareValue))},
             {5, anyInteger(DB(eventConfig[0].eventConfigCompareValue2))},
             {6, Text(DB(eventConfig[0].eventConfigCompareOID), kReference)},
             {7, Text(DB(eventConfig[0].eventConfigLogOID), kReference)},
             {8, Number(DB(eventConfig[0].eventConfigAction), 0, 3)},
             {9, Constant(0)}},
            EACH(database.eventConfig));
    t.Group("4.4.1",
            {{1, logged(Index())},
             {2, logged(Index(2))},
             {3, logged(Number(DB(eventLog[0].eventLogID)))},
             {4, logged(Status(DB(eventLog[0].eventLogTime), kTagCounter))},
             {5, logged(Text(DB(eventLog[0].eventLogValue), kOpaqueItem))}},
            {Level{7}, Level{127}});
    t.Group("4.6.1",
            {{1, Index()},
             {2, Number(DB(eventClass[0].eventClassLimit))},
             {3, Number(DB(eventClass[0].eventClassClearTime)).Type(kTagCounter)},
             {4, Text(DB(eventClass[0].eventClassDescription))},
             {5, Status(WORK(log.eventClassNumRowsInLog[0])).Stride(1)},
             {6, Constant(0)}},
            EACH(database.eventClass));

    t.Group("5", {{1, Text(DB(communities.communityNameAdmin))
                          .Lengths(DB(communityLengths.admin), 8)
                          .Flags(kAdminOnly)},
                  {2, Constant(4).Flags(kAdminOnly)}});
    t.Group("5.3.1",
            {{1, Index().Flags(kAdminOnly)},
             {2, Text(DB(communities.user[0].communityNameUser))
                     .Lengths(DB(communityLengths.user), 6)
                     .Flags(kAdminOnly)},
             {3, Number(DB(communities.user[0].communityNameAccessMask))
                     .Type(kTagGauge)
                     .Flags(kAdminOnly)}},
            EACH(database.communities.user));
}

std::vector<SnmpObject> DescribeObjects() {
    TableBuilder table;
    DescribeInternetObjects(table);
    DescribeMakerObjects(table);
    DescribeProtocolObjects(table);
    table.Under(NemaOid("4.2.1"));
    DescribePhasesAndDetectors(table);
    DescribeUnitAndCoordination(table);
    DescribePreemptsAndOutputs(table);
    DescribeGlobalObjects(table);
    return std::move(table.objects);
}

} // namespace

const ObjectTable& ControllerObjects() {
    // Never destroyed: a host's threads may step their controllers while the process ends.
    static const auto& table = *new ObjectTable(DescribeObjects());
    return table;
}

} // namespace caldrin
