#pragma once
#include "database/DatabaseRecords.h"
#include "database/MasterRecords.h"
#include <algorithm>

namespace caldrin {

// Everything that configures one controller, byte for byte as its file holds it. Tables are indexed
// from 0; the names of reserved bytes give their offset.
struct ControllerDatabase {
    Le16 databaseSignature, databaseChecksum;
    UnitRecord unit;
    PhaseRecord phase[kPhases];
    PhasePrivateRecord phasePrivate[kPhases];
    AlternatePhaseTimes alternateTimes[3][8];
    AlternatePhaseOptions alternateOptions[8][8];
    AlternateCallInhibit alternateCallInhibit[2][8];
    ExtraGreenRecord extraGreen[2];
    PhaseWalkRecord phaseWalkRecord[kPhases];
    AlternateWalkTimes alternateWalkTimes[3][8];
    uint8_t reserved2732[512];
    SequenceRecord sequence[kSequences];
    uint8_t ringControlSet[kRings], reserved3760[128], serialBusRetryTime, reserved3889[31];
    Port1Record port1[18];
    Le16 monitorPermissives[16];
    uint8_t monitorChannelMap[24], reserved4012[24];

    DetectorSettings detectorSettings;
    uint8_t reserved4039[31];
    AlternateDetector alternateDetectors[3][16];
    VehicleDetectorRecord vehicleDetector[kDetectors];
    uint8_t reserved5702[768];
    EnhancedDetectorRecord enhancedDetector[kDetectors];
    uint8_t reserved6726[256];
    SpeedTrapRecord speedTrap[16];
    uint8_t reserved7046[512], specialOutputsFromFunctions, reserved7559[31];
    PedDetectorRecord pedDetector[kPedDetectors];
    AlternatePedDetector alternatePedDetectors[3][8];
    uint8_t reserved7766[64];

    CoordModes coordModes;
    uint8_t reserved7834[32];
    CoordOptions coordOptions;
    uint8_t reserved7877[63];
    PatternRecord pattern[kPatterns];
    PatternOptionsRecord patternOptions[kPatterns];
    SplitRecord split[kSplits];
    InterconnectPattern interconnectPatternTable[32];
    uint8_t reserved11204[192];

    Le16 timebaseAscPatternSync; // minutes after midnight
    ClockSettings clock;
    uint8_t reserved11410[28];
    ScheduleRecord schedule[100];
    uint8_t dayPlanLink[32];
    DayPlan dayPlan[32];
    TimeBaseAction action[100];

    MonitorSettings monitorSettings;
    uint8_t reserved14115[33];
    PreemptRecord preempt[kPreempts];
    PreemptOptionsRecord preemptOptions[kPreempts];
    PriorityRecord priorityRecord[kPriorityRequests];
    PreemptDwellRecord preemptDwell[kPreempts];
    uint8_t preemptOutputsShown, option15001, reserved15002[32];

    ChannelRecord channel[kChannels];
    uint8_t reserved15130[32];
    EnhancedChannelRecord channelEnhancedParams[kChannels];
    uint8_t reserved15450[96];
    IoModes ioModes;
    uint8_t reserved15551[31];
    BiuMap biuMap[4];
    UserIoMaps userMaps;
    IoLogicRecord ioLogicTable[20];
    uint8_t reserved17236[512];

    OverlapSettings overlapSettings;
    uint8_t reserved17753[31];
    OverlapRecord overlap[kOverlaps];
    OverlapConflictRecord overlapConflicts[kOverlaps];
    uint8_t overlapPrograms[3][4][46];
    OverlapOptionsRecord overlapOptions[kOverlaps];
    uint8_t overlapIncludeTwelve, reserved19393[17];
    FlashSettings flash;
    uint8_t reserved19470[32];

    AccessCodeRecord accessCodeTable[64];
    CommSettings comm;
    uint8_t reserved19793[31];
    PortSettings ports;
    uint8_t reserved20160[64];

    EventSettings eventSettings;
    uint8_t reserved20231[31];
    InputMapRecord inputMaps[16];
    uint8_t reserved20326[32], eventLogEnableMask[16], eventUploadMask[16], reserved20390[2120];
    uint8_t slowClearancePhases[4], reserved22514[494]; // their red clearance counts at half speed
    ImageTriggers imageTriggers;
    uint8_t reserved23036[7970];

    EventClassRecord eventClass[7];
    EventLogEntry eventLog[255];
    EventConfigRecord eventConfig[50];
    DynamicObjects dynamicObjects;
    Le16 dynamicObjectPersistence, dynamicObjectTableConfigID;
    Communities communities;
    uint8_t snmpEnableAuthenTraps, reserved45713;
    LinkTimers linkTimers[4];
    // sysContact, sysName, sysLocation
    uint8_t systemText[3][64], reserved45970[157], systemTextLength[3];
    CommunityLengths communityLengths;
    uint8_t reserved46138[80];

    MasterDatabase master;
    uint8_t reserved52708[2];

    // From here on the controller writes for itself, and a transaction leaves it alone.
    Le16 globalSetIDParameter;
    uint8_t signatureKnown, reserved52713;
    uint8_t skippedPhases[2], skippedPattern, reserved52717; // phases 9-16, then 1-8
    EventLogs logs;
    AlarmLog alarmLog;
    uint8_t reserved57528[10];
    BcdTime lastRunTime;
    uint8_t reserved57545;
};

#define LIES_AT(field, offset) static_assert(offsetof(ControllerDatabase, field) == offset)
LIES_AT(unit.unitRunEnable, 47);
LIES_AT(phase, 88);
LIES_AT(extraGreen, 1880);
LIES_AT(phaseWalkRecord, 1884);
LIES_AT(sequence, 3244);
LIES_AT(serialBusRetryTime, 3888);
LIES_AT(monitorPermissives, 3956);
LIES_AT(vehicleDetector, 4934);
LIES_AT(pedDetector, 7590);
LIES_AT(coordOptions.systemControlEnable, 7876);
LIES_AT(split, 9092);
LIES_AT(clock, 11398);
LIES_AT(dayPlan, 12270);
LIES_AT(preempt, 14148);
LIES_AT(preemptDwell[0].preemptDwellOverlap, 14708);
LIES_AT(preemptOutputsShown, 15000);
LIES_AT(channel, 15034);
LIES_AT(ioModes, 15546);
LIES_AT(ioLogicTable, 16956);
LIES_AT(overlap, 17784);
LIES_AT(flash.autoFlashClearRed, 19469);
LIES_AT(comm.dialEnable, 19792);
LIES_AT(ports.portFunction, 19984);
LIES_AT(inputMaps, 20262);
LIES_AT(slowClearancePhases, 22510);
LIES_AT(imageTriggers, 23008);
LIES_AT(eventLog, 31342);
LIES_AT(communities, 45616);
LIES_AT(communityLengths, 46130);
LIES_AT(master.masterEnable, 48254);
LIES_AT(master.fallback.command, 48470);
LIES_AT(master.manualCommand, 48926);
LIES_AT(master.localIpAddress, 52580);
LIES_AT(logs, 52718);
LIES_AT(alarmLog.alarmLogWriteIndex, 57526);
#undef LIES_AT
static_assert(sizeof(ControllerDatabase) == 57546);

// Whether so many bytes from that offset hold any of an access code or a community.
constexpr bool HoldsSecret(int64_t offset, int64_t length) {
    constexpr ByteRange kSecrets[] = {{19502, 19757}, {45616, 45711}, {46130, 46137}};
    return std::ranges::any_of(kSecrets, [=](ByteRange secret) {
        return offset <= secret.last && offset + length > secret.first;
    });
}

} // namespace caldrin
