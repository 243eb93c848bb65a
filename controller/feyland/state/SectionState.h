#pragma once
#include "ScheduleSearch.h"

// What the station knows at run time of its three sections and 48 intersections. Tables are indexed
// from 0.
namespace feyland {

enum SectionMode : uint8_t {
    kModeTransition,
    kModeOther,
    kModeTimebaseRevert,
    kModeAlgorithm,
    kModeTimebase,
    kModeCentral,
    kModeManual,
    kModeFailed,
};
enum TimebaseState : uint8_t { kNoTimebase = 1, kTimebaseInEffect, kAlgorithmReplaces };
enum CommStatus : uint8_t { kRequestOutstanding = 1, kNoResponse, kResponded, kNotAttempted };

// Command slots are numbered from 1; these have a fixed role.
enum CommandSlotNumber : uint8_t {
    kTimeSlot = 1,
    kSyncSlot,
    kPatternSlot,
    kSpecFunctSlot,
    kStatusSlot,
    kDetectorSlot,
    kAdaptiveStatusSlot,
    kAdaptiveConfigSlot,
    kAdaptiveCommandSlot,
};

constexpr uint8_t kSyncOff = 255;     // of a cycle timer
constexpr uint8_t kControlBackup = 4; // the control status of an intersection that reports nothing

// Special functions are bit sets: bit k-1 is function k.
struct SectionStatus {
    uint8_t timebasePatternState, timebasePattern, timebaseSpecFunctState, timebaseSpecFunct;
    uint8_t algorithmPattern, algorithmSpecFunct;
    uint8_t commandedPattern, commandedSpecFunct;
    uint8_t sectionMode, specFunctMode;
    uint8_t cycleTimer, badPatternCount;
    uint8_t spare[4];
};
static_assert(sizeof(SectionStatus) == 16);

struct SectionTimers {
    uint16_t patternFailSeconds;
    int32_t lastLoggedMode; // -1: none yet
    uint8_t hasCommanded;   // since the start; before, another system may command the intersections
};

struct SectionControl {
    uint8_t adaptiveMode; // as the time base gives it
    uint8_t syncRequest, sentAlgorithmPattern;
    uint32_t algorithmSeconds, algorithmRequest;
    uint8_t commandPending[12]; // by command slot
};

// As the intersection's answers left it.
struct IntersectionStatus {
    uint8_t localPattern, shortAlarmStatus, unitAlarmStatus1, unitAlarmStatus2, unitControlStatus;
    uint16_t localSpare, localSyncStatus;
    uint8_t localSpecFunct;
    uint16_t localStatusWord2, localStatusWord3;
    uint8_t commStatus, almStat;
};

struct IntersectionCounters {
    int32_t silenceSeconds; // advanced once a minute
    uint32_t badPatternLogs, badSpecFunctLogs;
    uint16_t requestCount, responseCount;
};

struct TimeKeeping {
    uint32_t stationSeconds, lastSecond; // local time
    uint32_t secondBefore;               // the one seen before lastSecond
    uint32_t secondOfDay, minuteOfDay;
    uint8_t dueFlags[14]; // by frequency class 1-13; they hold for one run of the station task
};

struct TimeBaseStatus {
    // with the schedule entry and the day plan in force, both from 0
    firmware::ScheduleSearch search;
    uint8_t dayPlanEvent; // from 0
    uint8_t FMScurOID;    // the action in force; 0: none
    uint16_t currentEventMinute, lastEventMinute;
};

struct StatusSnapshot {
    SectionStatus section[3];
    struct Sensor {
        uint8_t volume, occupancy, status;
    } sensor[96];
};

struct SectionState {
    SectionStatus status[3];
    SectionTimers timers[3];
    SectionControl control[3];
    IntersectionStatus intersection[48];
    IntersectionCounters counters[48];
    uint8_t msgDefStatus[12]; // 1: the message definition may be used
    TimeKeeping time;
    TimeBaseStatus timeBase;
    StatusSnapshot snapshot;
};

} // namespace feyland
