#include "snmp/TableWords.h"

// The maker's objects. Groups and columns follow the maker's blocks of the database in their order;
// the scalars before a table count its rows.
namespace caldrin::object_table {
namespace {

Row Phase(StateField field) {
    return Number(field, 0, kPhases);
}
Row Phases(StateField field) {
    return Text(field, kFixedText, kPhases);
}
Row Assignment(StateField field, int maximum = 255) {
    return Number(field, 0, maximum).Handler(kIoAssignment);
}
StateField Part(StateField whole, size_t offset, size_t size = 1) {
    return {Place(whole.at + offset), size};
}

void DescribePhases(TableBuilder& t) {
    t.Group("1", {{2, Constant(3)},
                  {3, Constant(8)},
                  {5, Constant(8)},
                  {7, Constant(2)},
                  {9, Constant(2)},
                  {11, Constant(16)}});
    t.Group("1.1.1",
            {{1, Index()},
             {2, Number(DB(phasePrivate[0].options))},
             {3, Phase(DB(phasePrivate[0].phaseNonConcurrent))},
             {4, Number(DB(phasePrivate[0].addedStartTime))},
             {5, Phase(DB(phasePrivate[0].startNextPhase))},
             {6, Phase(DB(phasePrivate[0].pedestrianPhase))},
             {7, Number(DB(phasePrivate[0].program.omitPhases))},
             {8, Phases(DB(phasePrivate[0].program.callPhases))},
             {9, Phases(DB(phasePrivate[0].program.redirect))},
             {{10, 12}, Constant(0)}},
            EACH(database.phasePrivate));
    t.Group("1.4.1",
            {{1, Index()},
             {2, Index(2)},
             {3, Number(DB(alternateTimes[0][0].phaseWalk))},
             {4, Number(DB(alternateTimes[0][0].phasePedestrianClear))},
             {5, Number(DB(alternateTimes[0][0].phaseMinimumGreen))},
             {6, Number(DB(alternateTimes[0][0].phasePassage))},
             {7, Number(DB(alternateTimes[0][0].phaseMaximum1), 0, 999)},
             {8, Number(DB(alternateTimes[0][0].phaseMaximum2), 0, 999)},
             {9, Number(DB(alternateTimes[0][0].phaseYellowChange))},
             {10, Number(DB(alternateTimes[0][0].phaseRedClear))},
             {11, Phase(DB(alternateTimes[0][0].phase))}},
            EACH(database.alternateTimes));
    t.Group("1.6.1",
            {{1, Index()},
             {2, Index(2)},
             {3, Number(DB(alternateOptions[0][0].phaseOptions))},
             {4, Number(DB(alternateOptions[0][0].privateOptions))},
             {5, Phase(DB(alternateOptions[0][0].phaseNonConcurrent))},
             {6, Phase(DB(alternateOptions[0][0].secondNonConcurrent))},
             {7, Phase(DB(alternateOptions[0][0].phase))}},
            EACH(database.alternateOptions));
    t.Group("1.8.1",
            {{1, Index()},
             {2, Index(2)},
             {3, Number(DB(alternateCallInhibit[0][0].program.omitPhases))},
             {4, Phases(DB(alternateCallInhibit[0][0].program.callPhases))},
             {5, Phases(DB(alternateCallInhibit[0][0].program.redirect))},
             {6, Phase(DB(alternateCallInhibit[0][0].phase))}},
            EACH(database.alternateCallInhibit));
    t.Group(
        "1.10.1",
        {{1, Index()}, {2, Phase(DB(extraGreen[0].phase))}, {3, Number(DB(extraGreen[0].seconds))}},
        EACH(database.extraGreen));
    t.Group("1.12.1",
            {{1, Index()},
             {2, Number(DB(phaseWalkRecord[0].walk2Time))},
             {3, Number(DB(phaseWalkRecord[0].phaseBikeClearance))},
             {4, Number(DB(phaseWalkRecord[0].phaseGreenFlash))},
             {5, Number(DB(phaseWalkRecord[0].phasePedClearTime))}},
            EACH(database.phaseWalkRecord));
}

void DescribeDetectors(TableBuilder& t) {
    t.Group("2", {{2, Constant(3)},
                  {3, Constant(16)},
                  {5, Constant(3)},
                  {6, Constant(8)},
                  {8, Number(DB(detectorSettings.volOccPeriodMinutes))},
                  {9, Number(DB(detectorSettings.detectorFaultHandling))}});
    t.Group("2.1.1",
            {{1, Index()},
             {2, Number(DB(enhancedDetector[0].detectorModeAndIntervals))},
             {3, Phase(DB(enhancedDetector[0].detectorDelayPhaseA))},
             {4, Phase(DB(enhancedDetector[0].detectorDelayPhaseB))},
             {5, Number(DB(enhancedDetector[0].detectorInputSource), 0, kDetectors)}},
            EACH(database.enhancedDetector));
    t.Group("2.4.1",
            {{1, Index()},
             {2, Index(2)},
             {3, Number(DB(alternateDetectors[0][0].record.vehicleDetectorOptions))},
             {4, Phase(DB(alternateDetectors[0][0].record.vehicleDetectorCallPhase))},
             {5, Phase(DB(alternateDetectors[0][0].record.vehicleDetectorSwitchPhase))},
             {6, Number(DB(alternateDetectors[0][0].record.vehicleDetectorDelay))},
             {7, Number(DB(alternateDetectors[0][0].record.vehicleDetectorExtend))},
             {8, Number(DB(alternateDetectors[0][0].record.vehicleDetectorQueueLimit))},
             {9, Number(DB(alternateDetectors[0][0].record.vehicleDetectorNoActivity))},
             {10, Number(DB(alternateDetectors[0][0].record.vehicleDetectorMaxPresence))},
             {11, Number(DB(alternateDetectors[0][0].record.vehicleDetectorErraticCounts))},
             {12, Number(DB(alternateDetectors[0][0].record.vehicleDetectorFailTime))},
             {13, Number(DB(alternateDetectors[0][0].enhanced.detectorModeAndIntervals))},
             {14, Phase(DB(alternateDetectors[0][0].enhanced.detectorDelayPhaseA))},
             {15, Phase(DB(alternateDetectors[0][0].enhanced.detectorDelayPhaseB))},
             {16, Number(DB(alternateDetectors[0][0].enhanced.detectorInputSource), 0, kDetectors)},
             {17, Number(DB(alternateDetectors[0][0].detector), 0, kDetectors)}},
            EACH(database.alternateDetectors));
    t.Group("2.7.1",
            {{1, Index()},
             {2, Index(2)},
             {3, Phase(DB(alternatePedDetectors[0][0].record.pedestrianDetectorCallPhase))},
             {4, Number(DB(alternatePedDetectors[0][0].record.pedestrianDetectorNoActivity))},
             {5, Number(DB(alternatePedDetectors[0][0].record.pedestrianDetectorMaxPresence))},
             {6, Number(DB(alternatePedDetectors[0][0].record.pedestrianDetectorErraticCounts))},
             {7, Number(DB(alternatePedDetectors[0][0].detector), 0, kPedDetectors)}},
            EACH(database.alternatePedDetectors));
}

void DescribeUnitAndCoordination(TableBuilder& t) {
    t.Group("3", {{1, Number(DB(unit.localFlashMode), 0, 1).Flags(kTwoNumbers)},
                  {2, Number(DB(unit.allowShortYellow), 0, 1)},
                  {3, Number(DB(unit.slowClearanceEnable), 0, 1)},
                  {4, Number(DB(unit.manualControlTimeout))},
                  {5, Number(DB(unit.unitRunEnable), 0, 1)},
                  {6, Number(DB(unit.allRedStartTime))},
                  {7, Number(DB(unit.sequenceModeSetting), 0, 4).Flags(kTransactionOnly)},
                  {8, Number(DB(unit.startWithoutPedCalls), 0, 1)},
                  {9, Number(DB(unit.diamondModeSetting), 0, 2)},
                  {10, Number(DB(unit.stopTimeOverPreempt), 0, 1)},
                  {11, Number(DB(unit.freeSequenceNumber), 0, kSequences)},
                  {12, Number(DB(unit.clearanceDecision), 0, 2)},
                  {13, Number(DB(unit.featureProfile))}});
    t.Zeros("3", {{14, 24}, {26, 31}, {33, 39}}, kTagInteger);
    t.Group("3.25.1",
            {{1, Index()},
             {2, Number(DB(monitorPermissives[0]))},
             {3, Number(DB(monitorChannelMap[0]), 0, kChannels).Stride(1)}},
            EACH(database.monitorPermissives));
    for (int column = 1; column <= int(sizeof(CoordOptions)); ++column)
        t.Group("4", {{column, Number(Part(DB(coordOptions), column - 1))}});
    t.Group("4.12.1",
            {{1, Index()},
             {2, Number(DB(patternOptions[0].fastPercent), 0, 99)},
             {3, Number(DB(patternOptions[0].slowPercent), 0, 99)},
             {4, Number(DB(patternOptions[0].dwell))},
             {5, Phase(DB(patternOptions[0].fastDisablePhases[0]))},
             {6, Phase(DB(patternOptions[0].fastDisablePhases[1]))},
             {7, Phase(DB(patternOptions[0].fastDisablePhases[2]))},
             {8, Phase(DB(patternOptions[0].fastDisablePhases[3]))},
             {9, Number(DB(patternOptions[0].earlyYield))},
             {10, Number(DB(patternOptions[0].patternFlags))},
             {11, Number(DB(patternOptions[0].returnHold), 0, 1)},
             {13, Number(DB(patternOptions[0].phaseOptionsSet), 0, 8)},
             {14, Number(DB(patternOptions[0].phaseTimesSet), 0, 3)},
             {15, Number(DB(patternOptions[0].detectorGroupSet), 0, 3)},
             {16, Number(DB(patternOptions[0].callInhibitSet), 0, 2)},
             {17, Number(DB(patternOptions[0].overlapsOff))},
             {18, Number(DB(patternOptions[0].diamondMode), 0, 3)}},
            EACH(database.patternOptions));
    t.Group("4.13.1",
            {{1, Index()},
             {2, Number(DB(interconnectPatternTable[0].offsetInput), 1, 3).Type(kFromZero)},
             {3, Number(DB(interconnectPatternTable[0].planCode), 1, 16).Type(kFromZero)},
             {{4, 5}, Constant(0)}},
            EACH(database.interconnectPatternTable));
    t.Group("5.1.1", {{1, Index()}, {2, Number(DB(dayPlanLink[0]), 0, 32)}},
            EACH(database.dayPlanLink));
    t.Group("7.1.1", {{1, Index()}, {2, Number(DB(ringControlSet[0]), 1, 2).Type(kFromZero)}},
            EACH(database.ringControlSet));
}

void DescribePreempts(TableBuilder& t) {
    t.Group("6", {{2, Constant(kPriorityRequests)},
                  {4, Number(DB(preemptOutputsShown))},
                  {5, Number(DB(option15001))}});
    t.Group("6.1.1",
            {{1, Index()},
             {2, Number(DB(preemptOptions[0].preemptOptions))},
             {3, Number(DB(preemptOptions[0].preemptExtendCall))},
             {4, Number(DB(preemptOptions[0].preemptDwellPattern))},
             {5, Number(DB(preemptOptions[0].preemptOutputMode))},
             {7, Number(DB(preemptOptions[0].preemptExitClearance.pedClear))},
             {8, Number(DB(preemptOptions[0].preemptExitClearance.yellow))},
             {9, Number(DB(preemptOptions[0].preemptExitClearance.red))},
             {10, Number(DB(preemptOptions[0].preemptAfterValue))}},
            EACH(database.preemptOptions));
    t.Group("6.1.1", {{11, Number(DB(preemptDwell[0].preemptAllRedOption))}},
            EACH(database.preemptDwell));
    t.Group("6.3.1",
            {{1, Index()},
             {2, Number(DB(priorityRecord[0].serviceTime))},
             {3, Number(DB(priorityRecord[0].maximumGreen))},
             {4, Number(DB(priorityRecord[0].options))},
             {5, Phases(DB(priorityRecord[0].priorityPhases))},
             {6, Number(DB(priorityRecord[0].holdOffTime))},
             {7, Number(DB(priorityRecord[0].alternateTiming))}},
            EACH(database.priorityRecord));
}

void DescribeOverlaps(TableBuilder& t) {
    for (int column = 1; column <= 4; ++column)
        t.Group("9", {{column, Number(Part(DB(overlapSettings), column))}});
    t.Group("9", {{6, Constant(3)}, {7, Constant(4)}});
    t.Group("9.5.1",
            {{1, Index()},
             {2, Phases(DB(overlapConflicts[0].overlapConflictPhases))},
             {3, Phases(DB(overlapConflicts[0].overlapConflictOverlaps))},
             {4, Phases(DB(overlapConflicts[0].overlapConflictPeds))},
             {7, Constant(0)}},
            EACH(database.overlapConflicts));
    t.Group("9.5.1",
            {{5, Number(DB(overlapOptions[0].overlapOptions))},
             {6, Phases(DB(overlapOptions[0].overlapNoTrailPhases))}},
            EACH(database.overlapOptions));
    // an overlap record, its conflicts, the overlap's number
    const StateField program = DB(overlapPrograms);
    t.Group("9.8.1",
            {{1, Index()},
             {2, Index(2)},
             {3, Phases(Part(program, 0, 8))},
             {4, Phases(Part(program, 8, 8))},
             {5, Number(Part(program, 16))},
             {6, Number(Part(program, 17))},
             {7, Number(Part(program, 18))},
             {8, Number(Part(program, 19))},
             {9, Phases(Part(program, 20, 8))},
             {10, Phases(Part(program, 28, 8))},
             {11, Phases(Part(program, 36, 8))},
             {12, Number(Part(program, 44), 0, kOverlaps)}},
            {Level{3, sizeof(ControllerDatabase::overlapPrograms[0])},
             Level{4, sizeof(ControllerDatabase::overlapPrograms[0][0])}});
}

void DescribeCabinet(TableBuilder& t) {
    for (int column = 1; column <= 4; ++column)
        t.Group("8", {{column, Assignment(Part(DB(ioModes), column - 1))}});
    t.Group("8.5.1",
            {{1, Index()},
             {2, Number(DB(channelEnhancedParams[0].channelFlashColours))},
             {3, Number(DB(channelEnhancedParams[0].channelFyaOutput))}},
            EACH(database.channelEnhancedParams));
    t.Group("36", {{1, Constant(20)}});
    t.Group("36.2.1",
            {{1, Index()},
             {2, Number(DB(ioLogicTable[0].logicTarget))},
             {3, Number(DB(ioLogicTable[0].logicSource1))},
             {4, Number(DB(ioLogicTable[0].logicSource2))},
             {5, Number(DB(ioLogicTable[0].logicSource3))},
             {6, Number(DB(ioLogicTable[0].logicFlags))},
             {7, Number(DB(ioLogicTable[0].logicOp2))},
             {8, Number(DB(ioLogicTable[0].logicOp3))},
             {9, Number(DB(ioLogicTable[0].logicTimerMode))},
             {10, Number(DB(ioLogicTable[0].logicTime))}},
            EACH(database.ioLogicTable));
    const StateField maps[] = {
        DB(userMaps.userInputMapType2),       DB(userMaps.userInputMapDConnector),
        DB(userMaps.userInputMapType1),       DB(userMaps.userOutputMapType2),
        DB(userMaps.userOutputMapDConnector), DB(userMaps.userOutputMapType1)};
    for (int map = 0; map < 6; ++map) {
        const auto pins = uint8_t(maps[map].size / 2);
        const int lastCode = (map < 3 ? +kInputFunctions : +kOutputFunctions) - 1;
        t.Group("36", {{3 + 2 * map, Constant(pins)}});
        t.Group("36." + std::to_string(4 + 2 * map) + ".1",
                {{1, Index()}, {2, Assignment(Part(maps[map], 0, 2), lastCode)}}, {Level{pins, 2}});
    }
}

// What other models of the maker keep; here it reads 0.
void DescribeUnkept(TableBuilder& t) {
    const auto zeros = [&](std::string_view name, std::initializer_list<Columns> columns) {
        t.Zeros(name, columns, kTagInteger);
    };
    zeros("4", {16});
    zeros("4.17.1", {{1, 3}});
    zeros("5.2.1", {1});
    zeros("8", {{6, 8}});
    zeros("8.9.1", {{1, 2}});
    for (const char* scalar : {"11.1", "11.2", "11.3", "11.4", "11.5", "11.6", "32.14", "32.15",
                               "32.16", "32.17", "32.18", "32.20", "32.21", "35"})
        zeros(scalar, {1});
    zeros("32", {{1, 4}, 6, 8, 10, 12});
    zeros("32.7.1", {1});
    zeros("32.9.1", {{1, 2}, {4, 5}});
    zeros("32.11.1", {{1, 2}});
    zeros("32.13.1", {{1, 6}});
    zeros("32.19", {{1, 4}});
    zeros("33", {{1, 4}, 6, 8});
    zeros("33.5.1", {{1, 2}});
    zeros("33.7.1", {{1, 2}});
    zeros("35.2.1", {{1, 6}});
    t.Under(NemaOid("3.2.12"));
    zeros("3.30.1.1", {{1, 11}});
    zeros("3.30.2.1", {{1, 4}});
    zeros("5.1.2.1", {{1, 5}});
    zeros("5.1.3.1", {{1, 2}});
}

} // namespace

void DescribeMakerObjects(TableBuilder& t) {
    t.Under(NemaOid("3.2"));
    constexpr uint16_t kAccessObject = kHidden | kBareScalar;
    t.Group("2", {{1, Special(kMemoryWindow, kTagOctets, kAccessObject)},
                  {2, Special(kBufferUpload, kTagOctets, kAccessObject)},
                  {3, Special(kTerminalPassThrough, kTagOctets, kAccessObject)}});
    t.Group("12.4.1.2.1", {{2, Special(kDynamicData, kTagOctets, kHidden)}},
            {Level{kDynamicObjects}});
    t.Under(NemaOid("3.2.12.1"));
    DescribePhases(t);
    DescribeDetectors(t);
    DescribeUnitAndCoordination(t);
    DescribePreempts(t);
    DescribeOverlaps(t);
    DescribeCabinet(t);
    for (const char* texts :
         {"11.1.2.1", "11.2.2.1", "11.3.2.1", "11.4.2.1", "11.5.2.1", "11.6.2.1"})
        t.Group(texts,
                {{1, Text(WORK(snmp.nothing)).ReadOnly().Flags(kSparse).Handler(kNeverPresent)}},
                {Level{5}, Level{5}});
    t.Group("32.5.1", {{1, Index().Flags(kTwoNumbers)}, {2, Constant(0)}}, {Level{8}});
    DescribeUnkept(t);
}

} // namespace caldrin::object_table
