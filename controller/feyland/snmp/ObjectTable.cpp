#include "snmp/ObjectTable.h"
#include "snmp/ObjectRows.h"
#include "state/StationState.h"

namespace feyland {
namespace {

using namespace firmware::rows;
using State = StationState;

// Constants and index columns take a SET, which changes nothing.
Row Writable(Row row) {
    row.access = kReadWrite;
    if (row.indexColumn) row.maximum = 255;
    return row;
}
Row Count(int value) {
    return Writable(Constant(value));
}
Row Key(uint8_t ofLevel = 1) {
    return Writable(Index(ofLevel));
}
Row Switch(StateField field, int maximum = kEnabled) {
    return Number(field, kDisabled, maximum);
}
Row Characters(Row text, int lowest, int highest) {
    return text.minimum = lowest, text.maximum = highest, text;
}
Row CountedUpTo(StateField field, size_t octets) {
    return Text({field.at, octets}, kCountedText);
}

void DescribeInternetObjects(TableBuilder& t) {
    t.Under(ParseOid("1.3.6.1.2.1"));
    const auto systemText = [](int n) {
        return Text({DB(systemText).at + 64 * n, 63}, kDisplayText, 127)
            .Flags(kZeroAfterReturn)
            .Lengths({DB(systemTextLength).at + n});
    };
    const Row noIdentifier = Text(WORK(snmp.nothing), kTagOid).ReadOnly();
    t.Group("1", {{1, Text(WORK(snmp.sysDescr)).ReadOnly()},
                  {2, noIdentifier},
                  {3, Constant(0, kTagTimeTicks)},
                  {4, systemText(0)},
                  {5, systemText(1)},
                  {6, systemText(2)},
                  {7, Constant(0)}});
    t.Zeros("2", {1});
    t.Zeros("2.2.1", {{1, 22}});
    t.Zeros("4", {{1, 19}, 23});
    t.Zeros("4.20.1", {{1, 5}});
    t.Zeros("4.21.1", {{1, 13}});
    t.Zeros("5", {{1, 26}});
    t.Zeros("6", {{1, 12}, {14, 15}});
    t.Zeros("6.13.1", {{1, 5}});
    t.Group("7", {{1, Status(FIELD(module.linkCounter[2]), kTagCounter)},
                  {2, Constant(0, kTagCounter)},
                  {3, Computed(kUdpErrors, 4, kTagCounter)},
                  {4, Status(FIELD(module.linkCounter[0]), kTagCounter)}});
    t.Zeros("8", {{1, 4}, 6});
    t.Zeros("8.5.1", {{1, 15}});

    const auto timer = [](StateField field) { return Number(field, 0, INT32_MAX); };
    t.Group("10.16.1.1",
            {{1, Key()},
             {9, timer(DB(linkTimers[0].lapbAdmnT1AckTimer))},
             {10, timer(DB(linkTimers[0].lapbAdmnT2AckDelayTimer))},
             {11, timer(DB(linkTimers[0].lapbAdmnT3DisconnectTimer))},
             {12, timer(DB(linkTimers[0].lapbAdmnT4IdleTimer))}},
            EACH(database.linkTimers));
    t.Group("10.16.2.1", {{1, Key()}, {4, Constant(0)}, {5, Constant(0)}, {13, noIdentifier}},
            {Level{4}});
    t.Object("10.33.1", Count(4));
    t.Group("10.33.2.1",
            {{1, Key()},
             {2, Constant(1)},
             {5, Computed(kSerialSpeed, 2)},
             {6, Computed(kSerialSpeed, 2)}},
            {Level{4}});
    t.Group("10.33.3.1", {{1, Key()}, {7, Constant(0, kTagCounter)}, {8, Constant(0, kTagCounter)}},
            {Level{4}});
}

void DescribeMakerObjects(TableBuilder& t) {
    t.Under(NemaOid("3.2"));
    constexpr uint16_t kMaintenance = kHidden | kBareScalar;
    t.Group("2", {{1, Special(kMemoryObject, kTagOctets, kMaintenance)},
                  {2, Special(kBufferObject, kTagOctets, kMaintenance)},
                  {3, Special(kConsoleObject, kTagOctets, kMaintenance)}});
    t.Zeros("12.4.1", {1});
    t.Zeros("12.4.1.2.1", {1});
    t.Group("12.4.1.2.1", {{2, Special(kDynamicData, kTagOctets, kHidden)}},
            {Level{kDynamicObjects}});
    t.Group("12.6.2.1.1",
            {{1, CountedUpTo(WORK(adaptive.areas[0].status), 120)},
             {2, CountedUpTo(WORK(adaptive.areas[0].configuration), 120)},
             {3, CountedUpTo(WORK(adaptive.areas[0].command), 120)}},
            EACH(work.adaptive.areas));
    t.Object("12.6.2.2.1.1", CountedText(WORK(snmp.storedCharacter)));
}

void DescribeProtocolObjects(TableBuilder& t) {
    t.Under(NemaOid("4.1"));
    t.Zeros("1.7.2.1", {{1, 6}, {8, 12}, 15, {17, 18}, {20, 25}, {27, 28}, {31, 36}});
    t.Zeros("1.7.3.1", {{1, 2}, 6, {8, 12}, {15, 18}, {20, 28}, {31, 36}});
    t.Group("2.2", {{1, Number(DB(dynamicObjectPersistence))},
                    {2, Status(DB(dynamicObjectTableConfigID))}});
    t.Group("3.1.1",
            {{1, Key()},
             {2, Key(2)},
             {3, Text(DB(dynamicObjects.dynObjVariable[0][0]), kReference).Handler(kDynamicEntry)}},
            EACH(database.dynamicObjects.dynObjVariable));
    t.Group("3.3.1",
            {{1, CountedText(DB(dynamicObjects.config[0].dynObjConfigOwner))},
             {2, Special(kDynamicStatus, kTagInteger)}},
            EACH(database.dynamicObjects.config));
}

void DescribeGlobalObjects(TableBuilder& t) {
    t.Under(NemaOid("4.2"));
    t.Group("1.5", {{1, Number(DB(dstParameters.timeBaseSyncRef))},
                    {4, Status(WORK(sections.timeBase.FMScurOID))}});
    t.Group("1.5.3.1",
            {{1, Key()},
             {2, Number(DB(timebaseAscAction[0].timebaseAscPattern))},
             {3, Number(DB(timebaseAscAction[0].timebaseAscAuxillaryFunction))},
             {4, Number(DB(timebaseAscAction[0].timebaseAscSpecialFunction))}},
            EACH(database.timebaseAscAction));

    t.Group("6.1", {{1, Status(DB(globalSetIDParameter))}, {2, Count(1)}});
    t.Group("6.1.3.1",
            {{1, Index()},
             {2, Text(WORK(snmp.moduleNode), kTagOid).ReadOnly()},
             {3, Text(WORK(snmp.moduleMake)).ReadOnly()},
             {4, Text(WORK(snmp.moduleModel)).ReadOnly()},
             {5, Text(WORK(snmp.moduleVersion)).ReadOnly()},
             {6, Constant(1)}},
            {Level{1}});
    t.Object("6.2.1", Special(kTransactionMode, kTagInteger));
    t.Group("6.3", {{1, Number(WORK(frame.clock.reportedLocalSeconds))
                            .Type(kTagCounter)
                            .Handler(kGlobalTime, kSideEffects)},
                    {2, Number(DB(dstParameters.dstEnable), 1, 3)}});
    t.Group(
        "6.3.3.2.1",
        {{1, Key()},
         {2, Number(DB(scheduleSetup[0].timeBaseScheduleMonth))},
         {3, Number(DB(scheduleSetup[0].timeBaseScheduleDay))},
         {4, Number(DB(scheduleSetup[0].timeBaseScheduleDate))},
         {5, Number(DB(scheduleSetup[0].timeBaseScheduleDayPlan), 1, kDayPlans).Type(kFromZero)}},
        EACH(database.scheduleSetup));
    t.Group("6.3.3.5.1",
            {{1, Key()},
             {3, Number(DB(dayPlanSetup[0].event[0].dayPlanHour), 0, 23)},
             {4, Number(DB(dayPlanSetup[0].event[0].dayPlanMinute), 0, 59)},
             {5, Special(kDayPlanAction, kTagOid)}},
            LevelsOf<DayPlanEvent[kDayPlans][16]>());
    t.Object("6.3.3.7", Computed(kDayPlanStatus, 4));

    t.Group("6.5", {{1, Text(DB(communities.communityNameAdmin))
                            .Lengths(DB(communityLengths.admin), 8)
                            .Flags(kAdminOnly)},
                    {2, Count(4).Flags(kAdminOnly)}});
    t.Group("6.5.3.1",
            {{1, Key().Flags(kAdminOnly)},
             {2, Text(DB(communities.user[0].communityNameUser))
                     .Lengths(DB(communityLengths.user), 6)
                     .Flags(kAdminOnly)},
             {3, Number(DB(communities.user[0].communityNameAccessMask))
                     .Type(kTagGauge)
                     .Flags(kAdminOnly)}},
            EACH(database.communities.user));
    t.Zeros("6.7", {{1, 2}});
    t.Zeros("6.7.3.1", {{1, 7}});
}

void DescribeAddressesAndMessages(TableBuilder& t) {
    const auto description = [](StateField field) {
        return Characters(CountedText(field), 32, 127);
    };
    t.Object("1.1", Count(kSections));
    t.Group("1.2.1",
            {{1, Key()},
             {2, Number(DB(sectionSetup[0].sectionAddress)).Type(kTagIpAddress)},
             {3, description(DB(sectionSetup[0].sectionDescription))}},
            EACH(database.sectionSetup));
    t.Object("2.1", Count(kIntersections));
    t.Group("2.2.1",
            {{1, Key()},
             {2, Number(DB(intersectionSetup[0].intersectionAddress)).Type(kTagIpAddress)},
             {3, Number(DB(intersectionSetup[0].intersectionSection), 0, kSections)},
             {4, CountedText(DB(intersectionSetup[0].intersectionDescription))}},
            EACH(database.intersectionSetup));
    t.Object("3.1", Count(kCommandSlots));
    t.Group("3.2.1",
            {{1, Key(2)},
             {2, Number(DB(commandSetup[0][0].commandIntersection)).Handler(kCommandColumn)},
             {3, Number(DB(commandSetup[0][0].commandMsgDefNumber), 1).Handler(kCommandColumn)},
             {4, Number(DB(commandSetup[0][0].commandFrequency), 1, 15)},
             {5, Number(DB(commandSetup[0][0].commandOpCode), kSnmpGet, kStmpSetNoReply)
                     .Handler(kCommandColumn)},
             {6, Number(DB(commandSetup[0][0].commandTransProtocol), kT2NPN, kUDPIP)}},
            EACH(database.commandSetup));
    t.Object("4.1", Count(kMessageObjects));
    t.Group("4.2.1",
            {{1, Key()},
             {2, CountedUpTo(DB(messageObject[0].sslOid), 18).Handler(kMessageObjectColumn)},
             {3, CountedUpTo(DB(messageObject[0].ssmOid), 18).Handler(kMessageObjectColumn)}},
            EACH(database.messageObject));
    t.Group("5", {{1, Count(kMessageDefinitions)}, {2, Count(kMessageVariables)}});
    t.Group("5.3.1",
            {{1, Key()},
             {2, Key(2)},
             {3, Number(DB(messageDefinition[0].variable[0].objectNumber), 1, kMessageObjects)
                     .Handler(kDefinitionColumn)},
             {4, CountedUpTo(DB(messageDefinition[0].variable[0].sslIndex), 4)
                     .Handler(kVariableIndex, kSpecialStore)},
             {5, CountedUpTo(DB(messageDefinition[0].variable[0].ssmIndex), 4)
                     .Handler(kDefinitionColumn)}},
            LevelsOf<MessageVariable[kMessageDefinitions][kMessageVariables]>());
    t.Group("6.1.1",
            {{1, CountedText(DB(messageCommunity[0])).Handler(kDefinitionCommunity)},
             {2, Number(WORK(sections.msgDefStatus[0]), 1, 3)
                     .Stride(1)
                     .Handler(kDefinitionStatus, kSpecialStore)}},
            EACH(database.messageCommunity));
    t.Object("7", Count(kRoutes));
    t.Group("8.1",
            {{1, Key()},
             {2, CountedText(DB(routeText[0])).Stride(sizeof StationDatabase::routeText[0])},
             {4, Number(DB(route[0].firstByte))},
             {5, Number(DB(route[0].secondByte))}},
            EACH(database.route));
    t.Group("8.1",
            {{3, Number(WORK(snmp.route[0].firstCounter)).Type(kTagCounter)},
             {6, CountedText(WORK(snmp.route[0].text))},
             {7, Number(WORK(snmp.route[0].secondCounter)).Type(kTagCounter)},
             {8, Number(WORK(snmp.route[0].firstByte))},
             {9, Number(WORK(snmp.route[0].secondByte))}},
            EACH(work.snmp.route));
}

void DescribeSectionControl(TableBuilder& t) {
    t.Group("9.1.1",
            {{1, Status(WORK(sections.intersection[0].localPattern))},
             {2, Status(WORK(sections.intersection[0].shortAlarmStatus))},
             {3, Status(WORK(sections.intersection[0].unitAlarmStatus1))},
             {4, Status(WORK(sections.intersection[0].unitAlarmStatus2))},
             {5, Status(WORK(sections.intersection[0].unitControlStatus))},
             {6, Status(WORK(sections.intersection[0].localSyncStatus))},
             {7, Status(WORK(sections.intersection[0].localSyncStatus)).Handler(kSyncStatus)},
             {8, Special(kLocalSpecFunct, kTagInteger)},
             {9, Status(WORK(sections.intersection[0].localStatusWord2))},
             {10, Status(WORK(sections.intersection[0].localStatusWord3))},
             {11, Status(WORK(sections.intersection[0].commStatus))}},
            EACH(work.sections.intersection));
    t.Group("10.1.1",
            {{1, Switch(DB(controlMode[0].manualOperationEnable))},
             {2, Number(DB(controlMode[0].manualOperation))},
             {3, Switch(DB(controlMode[0].manualSpecFunctEnable))},
             {4, Number(DB(controlMode[0].manualSpecFunct))},
             {5, Switch(DB(controlMode[0].centralOperationEnable))},
             {6, Number(DB(controlMode[0].centralOperation))},
             {7, Switch(DB(controlMode[0].centralSpecFunctEnable))},
             {8, Number(DB(controlMode[0].centralSpecFunct))},
             {19, Switch(DB(controlMode[0].ssmSystemSyncControlEnable))},
             {21, Number(DB(controlMode[0].minIntersectionsActive), 1)},
             {22, Number(DB(controlMode[0].intersectionFailTime))}},
            EACH(database.controlMode));
    t.Group("10.1.1",
            {{9, Status(WORK(sections.status[0].timebasePatternState))},
             {10, Status(WORK(sections.status[0].timebasePattern))},
             {11, Status(WORK(sections.status[0].timebaseSpecFunctState))},
             {12, Status(WORK(sections.status[0].timebaseSpecFunct))},
             {13, Status(WORK(sections.status[0].algorithmPattern))},
             {14, Status(WORK(sections.status[0].algorithmSpecFunct))},
             {15, Status(WORK(sections.status[0].commandedPattern))},
             {16, Status(WORK(sections.status[0].commandedSpecFunct))},
             {17, Status(WORK(sections.status[0].sectionMode))},
             {18, Status(WORK(sections.status[0].specFunctMode))},
             {20, Status(WORK(sections.status[0].cycleTimer))},
             {23, Status(WORK(sections.status[0].badPatternCount))}},
            EACH(work.sections.status));
    t.Group("11", {{1, Number(DB(reSync)).Handler(kReSync, kSpecialStore)}, {2, Count(kPatterns)}});
    t.Group("11.3.1", {{2, Number(DB(pattern[0][0].patternLength))}}, EACH(database.pattern));
    t.Group("12", {{1, Count(kActions)}, {2, Count(kActionTasks)}});
    t.Group("12.3.1",
            {{1, Key()},
             {2, Key(2)},
             {3, Text(DB(actionTable[0][0].sectionMask), kFixedText)},
             {4, Switch(DB(actionTable[0][0].actionEnable), kEnabledWithOverride)},
             {5, Number(DB(actionTable[0][0].actionOperation))},
             {6, Switch(DB(actionTable[0][0].actionSpecFuncEnable), kEnabledWithOverride)},
             {7, Number(DB(actionTable[0][0].actionSpecFunct))}},
            EACH(database.actionTable));
    t.Group("24", {{1, Status(DB(unitByte))}, {2, Number(DB(backupTime))}});
    t.Group("25.1.1",
            {{1, Number(DB(algorithm[0].sectionAlgorithm), 1, 5)},
             {2, Number(DB(algorithm[0].sectionAlgorithmPeriod))}},
            EACH(database.algorithm));
    t.Group("26", {{1, Characters(CountedText(DB(storedName)), 2, 16)},
                   {2, Characters(CountedText(DB(storedText)), 2, 126)},
                   {3, Number(DB(storedNumber))}});
}

void DescribeSensors(TableBuilder& t) {
    t.Object("13.1", Count(kSensors));
    t.Group("13.2.1",
            {{1, Key()},
             {2, Number(DB(sensor[0].sensorSourceIntersection))},
             {3, Number(DB(sensor[0].sensorSourceDetNumber))},
             {7, Number(DB(sensor[0].sensorSourceVolumeFactor), 1, 80)},
             {11, Number(DB(sensor[0].sensorSourceOccWeighting), 1)}},
            EACH(database.sensor));
    t.Group("13.2.1",
            {{4, Status(WORK(sensors.sample[0].sensorSequence))},
             {5, Number(WORK(sensors.sample[0].sensorPeriod), 1, 9999).ReadOnly()},
             {6, Status(WORK(sensors.sample[0].sensorVolume))},
             {8, Status(WORK(sensors.sample[0].sensorNormVolume))},
             {9, Status(WORK(sensors.sample[0].sensorOccupancy))},
             {10, Number(WORK(sensors.sample[0].sensorOccPercent), 0, 100).ReadOnly()},
             {12, Status(WORK(sensors.sample[0].sensorOccWeighted))},
             {13, Status(WORK(sensors.sample[0].sensorStatus))}},
            EACH(work.sensors.sample));
    t.Group("14.1.1", {{1, Number(DB(ssmVolOccPeriod[0]), 0, 9999)}},
            EACH(database.ssmVolOccPeriod));
    t.Group("15.1.1",
            {{1, Number(DB(detectorGroup[0][0].groupNumber), 1, kDetectorGroups)},
             {2, Number(DB(detectorGroup[0][0].detectorGroupMinSensors))},
             {3, Number(DB(detectorGroup[0][0].detectorGroupMinSamples), 0, kGroupSensors)},
             {4, Number(DB(detectorGroup[0][0].detectorGroupDataType), 1, 3)},
             {5, Number(DB(detectorGroup[0][0].detectorGroupOutputSelect), 1, 2)},
             {6, Number(DB(detectorGroup[0][0].detectorGroupSmoothFactor), 1, 100)},
             {7, Number(DB(detectorGroup[0][0].detectorGroupUpdatePredictor))}},
            EACH(database.detectorGroup));
    t.Group("15.2.1",
            {{1, Number(WORK(sensors.groupOutputs[0][0].output), 0, 510)},
             {2, Number(WORK(sensors.groupOutputs[0][0].smoothed), 0, 510)}},
            EACH(work.sensors.groupOutputs));
    t.Object("16.1", Count(kGroupSensors));
    t.Group("16.2.1", {{1, Key(3)}, {2, Number(DB(groupSensors[0][0][0].sensor))}},
            EACH(database.groupSensors));
}

void DescribeThresholds(TableBuilder& t) {
    t.Group("17.1.1",
            {{1, Key(2)},
             {2, Number(DB(channelInputs[0][0].input1), 1, kDetectorGroups)},
             {3, Number(DB(channelInputs[0][0].input2), 1, kNoGroup)}},
            EACH(database.channelInputs));
    for (int channel = 0; channel < kChannels; ++channel)
        t.Group("17.2.1",
                {{1 + channel, Status({WORK(sensors.channelOutputs[0].value).at + channel, 1})},
                 {7 + channel, Status({WORK(sensors.channelOutputs[0].level).at + channel, 1})}},
                EACH(work.sensors.channelOutputs));
    t.Group("18", {{1, Count(kLevels)}, {2, Count(kLevels)}, {3, Count(kLevels)}});
    t.Group("18.4.1",
            {{1, Key(2)},
             {2, Key(3)},
             {3, Key(4)},
             {4, Number(DB(levelsToOutput[0][0][0][0].pattern))},
             {5, Number(DB(levelsToOutput[0][0][0][0].specFunct))}},
            EACH(database.levelsToOutput));
    const auto levelTable = [&](std::string_view name, Row index, StateField table) {
        const auto column = [&](Place offset) { return Number({table.at + offset, 1}); };
        t.Group(name,
                {{1, index},
                 {2, column(offsetof(LevelEntry, cycleLevel))},
                 {3, column(offsetof(LevelEntry, splitLevel))},
                 {4, column(offsetof(LevelEntry, offsetLevel))}},
                EACH(database.queueLevels));
    };
    t.Object("19.1", Count(kLevels));
    levelTable("19.2.1", Index(2), DB(queueLevels));
    levelTable("19.3.1", Key(2), DB(occupancyLevels));
    levelTable("19.4.1", Key(2), DB(nonArterialLevels));
    t.Group("20.1.1",
            {{1, Key(2)},
             {2, Key(3)},
             {3, Number(DB(thresholds[0][0][0].inUpValue))},
             {4, Number(DB(thresholds[0][0][0].lowerValue))}},
            EACH(database.thresholds));
}

void DescribeSignatures(TableBuilder& t) {
    t.Group("21", {{1, Count(kSignatures)}, {2, Count(kSamples)}});
    t.Group("21.3.1",
            {{1, Key(2)},
             {2, Number(DB(signatureTable[0][0].minDetectors))},
             {3, Number(DB(signatureTable[0][0].minSamples), 0, 16)},
             {4, Number(DB(signatureTable[0][0].algorithm), 1, 3)},
             {5, Number(DB(signatureTable[0][0].patternOut))},
             {6, Number(DB(signatureTable[0][0].specFunctOut))}},
            EACH(database.signatureTable));
    t.Group("22.1.1",
            {{1, Key(3)},
             {2, Number(DB(signatureValues[0][0][0].volume))},
             {3, Number(DB(signatureValues[0][0][0].occupancy), 0, 100)}},
            EACH(database.signatureValues));
    t.Group("23.1.1", {{1, Number(DB(sampleSources[0][0].sensor))}}, EACH(database.sampleSources));
    t.Group("23.2.1",
            {{1, Status(WORK(sensors.signatureResult[0].pattern))},
             {2, Status(WORK(sensors.signatureResult[0].specFunct))},
             {3, Status(WORK(sensors.signatureResult[0].signature))}},
            EACH(work.sensors.signatureResult));
    t.Group("23.3.1", {{1, Number(DB(signatureWeights[0][0][0].weight), 1, 100)}},
            EACH(database.signatureWeights));
}

std::vector<SnmpObject> DescribeObjects() {
    TableBuilder table;
    DescribeInternetObjects(table);
    DescribeMakerObjects(table);
    DescribeProtocolObjects(table);
    DescribeGlobalObjects(table);
    table.Under(NemaOid("4.2.10"));
    DescribeAddressesAndMessages(table);
    DescribeSectionControl(table);
    DescribeSensors(table);
    DescribeThresholds(table);
    DescribeSignatures(table);
    return std::move(table.objects);
}

} // namespace

const ObjectTable& StationObjectTable() {
    // Never destroyed: a host's threads may step their stations while the process ends.
    static const auto& table = *new ObjectTable(DescribeObjects());
    return table;
}

} // namespace feyland
