#pragma once
#include "database/StationRecords.h"
#include "FirmwareClock.h"

namespace feyland {

// Everything that configures one station, byte for byte as its file holds it. Tables are indexed
// from 0; the names of reserved bytes give their offset.
struct StationDatabase {
    Le16 databaseSignature, databaseChecksum;

    // Settings of the kind that a controller has too.
    uint8_t reserved4, operatingMode;
    Le16 holdTime; // seconds that a write of the clock and status bytes counts as central contact;
                   // 0: 999
    uint8_t syslogLevel, clockSaving;
    uint8_t reserved10[54];
    TimeBaseAction timebaseAscAction[kActions];
    AccessCodeRecord accessCodeTable[64];
    Counted<127> routeText[kRoutes];
    Counted<16> storedName; // these three are only stored
    Counted<127> storedText;
    Le16 storedNumber;
    uint8_t reserved1279[6897];
    PatternExtension patternExtension[kPatterns];
    uint8_t reserved9040[27422];
    DynamicObjects dynamicObjects;
    Le16 dynamicObjectPersistence, dynamicObjectTableConfigID;
    Communities communities;
    uint8_t reserved43712[2];
    LinkTimers linkTimers[4];
    // sysContact, sysName, sysLocation
    uint8_t systemText[3][64], reserved43970[157], systemTextLength[3];
    CommunityLengths communityLengths;
    uint8_t reserved44138[80];

    // The station area.
    Le32 startSentinel;
    SectionSetup sectionSetup[kSections];
    uint8_t reserved44480[48];
    IntersectionSetup intersectionSetup[kIntersections];
    uint8_t reserved48752[120];
    CommandSlot commandSetup[kSections][kCommandSlots];
    uint8_t reserved49232[40];
    MessageObject messageObject[kMessageObjects];
    uint8_t reserved50504[120];
    MessageDefinition messageDefinition[kMessageDefinitions];
    uint8_t reserved55808[120];
    Counted<40> messageCommunity[kMessageDefinitions];
    uint8_t reserved56420[48];
    RouteRecord route[kRoutes];
    uint8_t reserved57700[120];
    ControlMode controlMode[kSections];
    uint8_t reserved57868[32];
    Le16 reSync; // minute of the day
    PatternEntry pattern[kSections][kPatterns];
    uint8_t reserved58190[60];
    ActionTask actionTable[kActions][kActionTasks];
    uint8_t reserved61250[60];

    SensorRecord sensor[kSensors];
    uint8_t reserved61886[60];
    Le16 ssmVolOccPeriod[kSections]; // seconds
    uint8_t reserved61952[4];
    DetectorGroupRecord detectorGroup[kSections][kDetectorGroups];
    uint8_t reserved62226[28];
    SensorCell groupSensors[kSections][kDetectorGroups][kGroupSensors];
    uint8_t reserved62686[44];
    ChannelInputs channelInputs[kSections][kChannels];
    uint8_t reserved62802[8];
    // by cycle, offset and split level
    LevelOutput levelsToOutput[kSections][kLevels][kLevels][kLevels];
    uint8_t reserved65402[120];
    LevelEntry queueLevels[kSections][kLevels];
    uint8_t reserved65630[120];
    LevelEntry occupancyLevels[kSections][kLevels];
    uint8_t reserved65858[120];
    LevelEntry nonArterialLevels[kSections][kLevels];
    uint8_t reserved66086[120];
    Threshold thresholds[kSections][kChannels][kLevels];
    uint8_t reserved66638[48];
    SignatureRecord signatureTable[kSections][kSignatures];
    uint8_t reserved67262[56];
    SignatureValue signatureValues[kSections][kSignatures][kSamples];
    uint8_t reserved69622[120];
    SensorCell sampleSources[kSections][kSamples];
    uint8_t reserved69790[120];
    SignatureWeight signatureWeights[kSections][kSignatures][kSamples];
    uint8_t reserved71062[120];

    uint8_t unitByte; // only reported
    uint8_t reserved71183;
    Le16 backupTime; // seconds that a central override outlasts the last request
    AlgorithmRecord algorithm[kSections];
    RetryTimes retryTimes[kHardwarePorts];
    ScheduleRecord scheduleSetup[kScheduleEntries];
    uint8_t dayPlanLink[kDayPlans];
    DayPlan dayPlanSetup[kDayPlans];
    GeneralParms generalParms;
    uint8_t reserved73164[329];
    uint8_t panelTimeOut; // minutes
    uint8_t panelFlag;
    char generalSpare[32];
    uint8_t run;
    DstParameters dstParameters;
    uint8_t reserved73537[28];
    PortParms portParms[8];
    AsyncChannelRecord asyncChannel[4];
    SyncPortRecord syncChannel[4];
    uint8_t reserved73725[257];
    // the station's own, then the two central systems that may send it requests
    NetworkRecord network[4];
    char commSpare[64];
    AdaptiveConfig adaptive;
    uint8_t systemEnable; // of the adaptive operation
    uint8_t reserved86495;
    char buildText[32];
    uint8_t reserved86528[46];
    PortFunctionRecord portFunction[8];
    Le32 endSentinel;
    uint8_t reserved86658[2];

    // From byte 86665 on the station writes for itself, and a transaction leaves it alone.
    uint8_t reserved86660[6];
    Le16 globalSetIDParameter;
    BcdTime savedClock; // every minute, with clockSaving
    uint8_t reserved86675[4821];
};

constexpr uint32_t kStationArea = offsetof(StationDatabase, startSentinel),
                   kStationAreaSize = 42442;

#define LIES_AT(field, offset) static_assert(offsetof(StationDatabase, field) == offset)
LIES_AT(operatingMode, 5);
LIES_AT(patternExtension[0].longWay, 8177);
LIES_AT(dynamicObjects, 36462);
LIES_AT(communities, 43616);
LIES_AT(communityLengths, 44130);
LIES_AT(startSentinel, 44218);
LIES_AT(sectionSetup, 44222);
LIES_AT(intersectionSetup, 44528);
LIES_AT(commandSetup, 48872);
LIES_AT(messageObject, 49272);
LIES_AT(messageDefinition, 50624);
LIES_AT(messageCommunity, 55928);
LIES_AT(route, 56468);
LIES_AT(controlMode, 57820);
LIES_AT(reSync, 57900);
LIES_AT(pattern, 57902);
LIES_AT(actionTable, 58250);
LIES_AT(sensor, 61310);
LIES_AT(ssmVolOccPeriod, 61946);
LIES_AT(detectorGroup, 61956);
LIES_AT(groupSensors, 62254);
LIES_AT(channelInputs, 62730);
LIES_AT(levelsToOutput, 62810);
LIES_AT(queueLevels, 65522);
LIES_AT(occupancyLevels, 65750);
LIES_AT(nonArterialLevels, 65978);
LIES_AT(thresholds, 66206);
LIES_AT(signatureTable, 66686);
LIES_AT(signatureValues, 67318);
LIES_AT(sampleSources, 69742);
LIES_AT(signatureWeights, 69910);
LIES_AT(unitByte, 71182);
LIES_AT(backupTime, 71184);
LIES_AT(algorithm, 71186);
LIES_AT(retryTimes, 71198);
LIES_AT(scheduleSetup, 71222);
LIES_AT(dayPlanLink, 71982);
LIES_AT(dayPlanSetup, 72006);
LIES_AT(generalParms, 73158);
LIES_AT(panelTimeOut, 73493);
LIES_AT(panelFlag, 73494);
LIES_AT(generalSpare, 73495);
LIES_AT(run, 73527);
LIES_AT(dstParameters, 73528);
LIES_AT(portParms, 73565);
LIES_AT(asyncChannel, 73645);
LIES_AT(syncChannel, 73685);
LIES_AT(network, 73982);
LIES_AT(commSpare, 74078);
LIES_AT(adaptive, 74142);
LIES_AT(systemEnable, 86494);
LIES_AT(buildText, 86496);
LIES_AT(portFunction, 86574);
LIES_AT(endSentinel, 86654);
LIES_AT(network[0].requestPort, 74000);
LIES_AT(reserved86660, kStationArea + kStationAreaSize);
#undef LIES_AT
static_assert(sizeof(StationDatabase) == 91496);

} // namespace feyland
