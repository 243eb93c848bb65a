#pragma once
#include "database/DatabaseRecords.h"

// What the system master keeps in the database.
namespace caldrin {

constexpr int kLocals = 32, kSystemDetectors = 48, kAlarmPoints = 128;

struct DetectorFigures {
    uint8_t volume, occupancy;
};
struct SystemDetectorRecord {
    struct Source {
        Le16 localAddress;
        uint8_t detector;
    } source[2];
    uint8_t smoothing; // percent that the old value keeps
    DetectorFigures scale;
    struct {
        DetectorFigures high, low;
    } limits[3];
    DetectorFigures substitute[3], weight;
    uint8_t group, spare[2];
};

struct LevelBoundary { // between a level and the next; 0: off
    uint8_t down, up;
};
struct LocalRecord {
    Le16 address, udpPort;
};
struct SystemCommand {
    uint8_t pattern, second, third, systemPlan, offset;
};
struct SystemPlanRecord {
    uint8_t limitSet, offsetAdjust, mode;
};
struct OffsetAdjustRecord {
    uint8_t cycle, shift;
};
struct SystemAction {
    SystemCommand command;
    uint8_t reserved[7];
};
struct FallbackSettings {
    uint8_t threshold[10]; // failed requests, failed locals, failed detectors, then unused ones
    uint8_t evaluationMinutes, reserved;
    SystemCommand command[10];
};

struct MasterDatabase { // the names of reserved bytes give their offset in the whole database
    SystemDetectorRecord systemDetectorTable[kSystemDetectors];
    uint8_t reserved47754[32];
    // split level; cycle level, or 6 for the second pattern; offset level
    uint8_t patternMatrix[5][12][6];
    uint8_t splitOfCycle[16], reserved48162[16];
    uint8_t cycleOverride[6], secondOverride, reserved48185[18];
    LevelBoundary cycleThresholds[6], offsetThresholds[6], splitThresholds[5];
    uint8_t reserved48237[17];
    uint8_t masterEnable, trpHoldMinutes, sampleIntervalMinutes, reserved48257[41];
    LocalRecord localTable[kLocals];
    uint8_t reserved48426[32];
    FallbackSettings fallback;
    uint8_t reserved48520[22];
    SystemPlanRecord systemPlans[31];
    uint8_t reserved48635[161];
    OffsetAdjustRecord offsetAdjust[65]; // by pattern number
    SystemCommand manualCommand;
    uint8_t alarmEnableMask[16], alarmSystemLogMask[16], reserved48963;
    ScheduleRecord systemSchedule[100];
    uint8_t reserved49764[16], systemDayPlanLink[32];
    DayPlan systemDayPlans[32];
    uint8_t reserved51348[64];
    SystemAction systemActions[97];
    uint8_t reserved52576[4];
    Ipv4Address localIpAddress[kLocals];
};

struct AlarmLog {
    uint8_t header[9];
    EventRecord record[199];
    uint8_t reserved[7], alarmLogWriteIndex, alarmLogCount;
};

} // namespace caldrin
