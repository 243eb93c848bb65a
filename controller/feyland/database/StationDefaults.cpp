#include "database/StationDefaults.h"
#include "host/Routines.h"

namespace feyland {
namespace {

constexpr uint32_t kSentinel = 0xFEEDC0DE;

struct ReservedRun {
    uint32_t offset, size;
    uint8_t fill;
};
#define RUN(field, fill)                                                                           \
    ReservedRun {                                                                                  \
        offsetof(StationDatabase, field), sizeof StationDatabase::field, fill                      \
    }
constexpr ReservedRun kBehindObjects = RUN(reserved50504, 255),
                      kBehindDefinitions = RUN(reserved55808, 238);
constexpr ReservedRun kRewrittenAtStartUp[] = {RUN(reserved57700, 238), RUN(reserved57868, 255),
                                               RUN(reserved61886, 255)};
constexpr ReservedRun kOtherRuns[] = {
    RUN(reserved44480, 255), RUN(reserved48752, 255), RUN(reserved49232, 255),
    RUN(reserved56420, 221), RUN(reserved58190, 255), RUN(reserved61250, 238),
    RUN(reserved61952, 238), RUN(reserved62226, 204), RUN(reserved62686, 204),
    RUN(reserved62802, 238), RUN(reserved65402, 170), RUN(reserved65630, 255),
    RUN(reserved65858, 255), RUN(reserved66086, 255), RUN(reserved66638, 204),
    RUN(reserved67262, 255), RUN(reserved69622, 238), RUN(reserved69790, 238),
    RUN(reserved71062, 238),
};
#undef RUN

void Fill(StationDatabase& db, ReservedRun run) {
    std::ranges::fill(BytesOf(db).subspan(run.offset, run.size), run.fill);
}

// Below the NEMA enterprise: the controller's object, then the station's.
constexpr std::pair<std::string_view, std::string_view> kMessageObjectNames[] = {
    {"4.2.6.3.1", "4.2.6.3.1"},             // 1 global time
    {"4.2.1.4.15", "4.2.10.10.1.1.20"},     // 2 cycle timer
    {"4.2.1.4.14", "4.2.10.10.1.1.15"},     // 3 commanded pattern
    {"4.2.1.3.14.1.3", "4.2.10.10.1.1.16"}, // 4 commanded special functions
    {"4.2.1.4.10", "4.2.10.9.1.1.1"},       // 5 local pattern
    {"4.2.1.3.9", "4.2.10.9.1.1.2"},        // 6 short alarm status
    {"4.2.1.3.8", "4.2.10.9.1.1.3"},        // 7 alarm status 1
    {"4.2.1.3.7", "4.2.10.9.1.1.4"},        // 8 alarm status 2
    {"4.2.1.3.5", "4.2.10.9.1.1.5"},        // 9 control status
    {"4.2.6.4.7", "4.2.10.9.1.1.6"},        // 10 sync status
    {"4.2.1.4.13", "4.2.10.9.1.1.7"},       // 11 sync status, noted
    {"4.2.1.3.14.1.4", "4.2.10.9.1.1.8"},   // 12 local special functions
    {"4.2.6.1.1", "4.2.10.9.1.1.9"},        // 13 status word 2
    {"4.1.2.2.2", "4.2.10.9.1.1.10"},       // 14 status word 3
    {"4.2.1.2.5.1", "4.2.10.13.2.1.4"},     // 15 sensor sequence
    {"4.2.1.2.5.2", "4.2.10.13.2.1.5"},     // 16 sensor period
    {"4.2.1.2.5.4.1.1", "4.2.10.13.2.1.6"}, // 17 sensor volume
    {"4.2.1.2.5.4.1.2", "4.2.10.13.2.1.9"}, // 18 sensor occupancy
    {"3.2.12.6.1.1.1", "3.2.12.6.2.1.1.1"}, // 19 adaptive status
    {"3.2.12.6.1.1.2", "3.2.12.6.2.1.1.2"}, // 20 adaptive configuration
    {"3.2.12.6.1.2.1", "3.2.12.6.2.1.1.3"}, // 21 adaptive command
};

// Fills a definition's slots one after another.
class DefinitionWriter {
public:
    explicit DefinitionWriter(MessageDefinition& definition) : next(definition.variable) {}

    DefinitionWriter& Add(uint8_t object, uint8_t sslIndex = 0, uint8_t ssmIndex = 0) {
        *next++ = {
            .sslIndex = {1, {sslIndex}}, .ssmIndex = {1, {ssmIndex}}, .objectNumber = object};
        return *this;
    }
    void AddSpecialFunctions(uint8_t object) {
        for (uint8_t function = 1; function <= 8; ++function) Add(object, function);
    }
    DefinitionWriter& AddSensor(uint8_t sensor, uint8_t detector) {
        return Add(15, 0, sensor)
            .Add(16, 0, sensor)
            .Add(17, detector, sensor)
            .Add(18, detector, sensor);
    }

private:
    MessageVariable* next;
};

template <size_t Capacity>
void SetNumberedName(Counted<Capacity>& name, const char* format, int number) {
    char text[32];
    std::snprintf(text, sizeof text, format, number);
    name.SetText(text);
}

void DefaultCommandSlots(std::span<CommandSlot, kCommandSlots> slots, bool adaptive) {
    constexpr uint8_t kEveryMinute = 2, kEveryQuarterHour = 9, kWhenTriggered = 14;
    const uint8_t timeClass = adaptive ? kWhenTriggered : kEveryQuarterHour,
                  pollClass = adaptive ? kWhenTriggered : kEveryMinute;
    const auto slot = [](uint8_t destination, uint8_t definition, uint8_t frequency,
                         uint8_t operation) {
        return CommandSlot{0, destination, definition, frequency, operation, kT2NPN};
    };
    const CommandSlot used[] = {
        slot(kWholeSection, 1, timeClass, kSnmpSet),
        slot(kWholeSection, 2, kWhenTriggered, kSnmpSet),
        slot(kWholeSection, 3, kWhenTriggered, kSnmpSet),
        slot(kWholeSection, 4, kWhenTriggered, kSnmpSet),
        slot(kEachIntersection, 5, pollClass, kSnmpGet),
        slot(kEachIntersection, 6, pollClass, kSnmpGet),
        slot(kEachIntersection, 7, kWhenTriggered, kSnmpGet),
        slot(kEachIntersection, 8, kWhenTriggered, kSnmpGet),
        slot(kEachIntersection, 9, kWhenTriggered, kSnmpSet),
    };
    std::ranges::fill(slots, slot(kSlotOff, 1, kEveryMinute, kSnmpGet));
    std::ranges::copy(used, slots.begin());
}

void DefaultSectionControl(StationDatabase& db, int section) {
    SetNumberedName(db.sectionSetup[section].sectionDescription, "Section %02d", section + 1);
    db.controlMode[section] = {.manualOperationEnable = kEnabled,
                               .manualSpecFunctEnable = kEnabled,
                               .centralOperationEnable = kDisabled,
                               .centralSpecFunctEnable = kDisabled,
                               .ssmSystemSyncControlEnable = kDisabled,
                               .minIntersectionsActive = 1,
                               .intersectionFailTime = 300};
    std::ranges::fill(db.pattern[section], PatternEntry{.patternLength = 30});
    db.algorithm[section] = {.sectionAlgorithm = 2, .sectionAlgorithmPeriod = 240};
}

void DefaultSectionDetection(StationDatabase& db, int section) {
    constexpr uint8_t kInputs[kChannels][2] = {{1, 2},        {3, 4},        {5, 6},
                                               {7, kNoGroup}, {8, kNoGroup}, {9, kNoGroup}};
    db.ssmVolOccPeriod[section] = 60;
    for (uint8_t group = 1; group <= kDetectorGroups; ++group)
        db.detectorGroup[section][group - 1] = {.groupNumber = group,
                                                .detectorGroupMinSensors = 1,
                                                .detectorGroupMinSamples = 1,
                                                .detectorGroupDataType = 1,
                                                .detectorGroupOutputSelect = 1,
                                                .detectorGroupSmoothFactor = 100};
    for (int channel = 0; channel < kChannels; ++channel) {
        db.channelInputs[section][channel] = {kInputs[channel][0], kInputs[channel][1], 0xEDFE};
        std::ranges::fill(db.thresholds[section][channel], Threshold{.inUpValue = 1});
    }
    for (LevelEntry* table :
         {db.queueLevels[section], db.occupancyLevels[section], db.nonArterialLevels[section]})
        for (uint8_t level = 1; level <= kLevels; ++level)
            table[level - 1] = {.levelNumber = level};
    for (uint8_t number = 0; number < kSignatures; ++number)
        db.signatureTable[section][number] = {
            .number = number, .minDetectors = 2, .minSamples = 2, .algorithm = 2};
}

void DefaultIntersections(StationDatabase& db) {
    for (int number = 1; IntersectionSetup & intersection : db.intersectionSetup) {
        intersection = {.ifType = kUDPIP, .ifPhysAddress = kEnet0, .udpPort = 161};
        SetNumberedName(intersection.intersectionDescription, "Intersection %02d", number++);
    }
    std::ranges::fill(
        db.sensor, SensorRecord{.sensorSourceVolumeFactor = 10, .sensorSourceOccWeighting = 100});
}

void DefaultActions(StationDatabase& db) {
    for (auto& action : db.actionTable)
        for (uint8_t task = 1; task <= kActionTasks; ++task)
            action[task - 1] = {.taskNumber = task,
                                .actionEnable = kDisabled,
                                .actionSpecFuncEnable = kDisabled,
                                .adaptiveActionEnable = 1};
}

void DefaultPorts(StationDatabase& db) {
    std::ranges::fill(db.retryTimes, RetryTimes{.timeout = 32, .retries = 2});
    for (char digit = '0'; PortParms & port : db.portParms)
        port = {.baud = 3, .fcm = 6, .name = {'s', 'p', 'a', 'r', 'e', digit++}, .mark = '*'};
    for (uint8_t line = 0; line < 4; ++line) {
        const char digit = char('0' + line);
        db.asyncChannel[line] = {.hardwarePort = uint8_t(line + 1)};
        db.syncChannel[line] = {.name = {'S', 'P', 'A', 'R', 'E', digit}, .flag = 1, .mark = '*'};
        Copy(db.network[line].tag, {'t', 'r', 'a', digit});
    }
}

void DefaultUnit(StationDatabase& db) {
    db.unitByte = 6;
    db.backupTime = 900;
    db.panelTimeOut = 240;
    db.run = 1;
    db.dstParameters.dstEnable = 3;
    std::string_view("COMGEN_SPARE").copy(db.generalSpare, sizeof db.generalSpare);
    db.generalSpare[11] = '*';
    std::string_view("COMM_SPARE       ").copy(db.commSpare, sizeof db.commSpare);
    db.commSpare[15] = '*';
    std::snprintf(db.buildText, sizeof db.buildText, "BUILD %s on %s, %s", "230", "06/01/11",
                  "10:02:22");
}

} // namespace

void FMSdatabaseDefault(Station& s) {
    StationDatabase& db = s.db;
    db.startSentinel = db.endSentinel = kSentinel;
    for (const ReservedRun& run : kOtherRuns) Fill(db, run);
    for (int section = 0; section < kSections; ++section) {
        DefaultSectionControl(db, section);
        DefaultCommandSlots(db.commandSetup[section],
                            s.work.unit.operatingMode == kAdaptiveOperatingMode);
        DefaultSectionDetection(db, section);
    }
    DefaultIntersections(db);
    DefaultActions(db);
    DefaultPorts(db);
    DefaultUnit(db);
    FMSmsgObjectsDefault(s);
    FMSmsgDefsDefault(s, MessageForm::Standard);
    for (auto& community : db.messageCommunity) community.SetText(s.communities.master);
    std::ranges::fill(db.route, RouteRecord{.secondByte = 5});
    ResetRoutesAndMarks(s);
    ResetSectionStatus(s);
    ResetSensorSamples(s);
}

void SetAgentDefaults(Station& s) {
    SetCommunityNames(s.db.communities, s.db.communityLengths, s.communities.admin,
                      s.communities.user);
    for (DynamicObjectConfig& object : s.db.dynamicObjects.config)
        object.dynObjConfigStatus = kDynamicEmpty;
}

void FMSmsgObjectsDefault(Station& s) {
    const auto store = [](Counted<21>& field, std::string_view name) {
        SnmpValue encoded;
        OidToBer(NemaOid(name), encoded);
        field.SetOctets(encoded.Octets());
    };
    Clear(s.db.messageObject);
    for (MessageObject* object = s.db.messageObject; const auto& [ssl, ssm] : kMessageObjectNames) {
        store(object->sslOid, ssl);
        store(object++->ssmOid, ssm);
    }
    Fill(s.db, kBehindObjects);
}

void FMSmsgDefsDefault(Station& s, MessageForm form) {
    const auto definition = [&](int number) {
        return DefinitionWriter(s.db.messageDefinition[number - 1]);
    };
    Fill(s.db, kBehindDefinitions);
    Clear(s.db.messageDefinition);
    definition(1).Add(1);
    definition(2).Add(2);
    definition(3).Add(3);
    definition(4).AddSpecialFunctions(4);
    DefinitionWriter status = definition(5).Add(5).Add(6).Add(7).Add(8).Add(9);
    if (form == MessageForm::Short)
        status.Add(11);
    else
        status.Add(10).Add(11).Add(13).Add(14).AddSpecialFunctions(12);
    definition(6).AddSensor(1, 4).AddSensor(2, 2);
    definition(7).Add(19);
    definition(8).Add(20);
    definition(9).Add(21);
}

void ResetRoutesAndMarks(Station& s) {
    for (const ReservedRun& run : kRewrittenAtStartUp) Fill(s.db, run);
    for (RouteRecord& route : s.db.route) {
        std::ranges::fill(route.firstMark, 255);
        std::ranges::fill(route.secondMark, 170);
    }
    std::ranges::fill(s.work.snmp.route, RouteStatus{.secondByte = 1});
}

} // namespace feyland
