#pragma once
#include "FirmwareClock.h"
#include "StoredRecords.h"

// The records of the controller's database. Numbers in fields count from 1 and 0 is "none"; a list
// ends at its first 0.
namespace caldrin {

using namespace firmware;

constexpr int kPhases = 16, kRings = 4, kOverlaps = 16, kChannels = 24, kDetectors = 64,
              kPedDetectors = 8;
constexpr int kPatterns = 48, kSplits = 32, kSequences = 16, kPreempts = 6, kPriorityRequests = 4;
constexpr uint8_t kPatternFree = 254, kPatternFlash = 255;
enum SequenceMode : uint8_t {
    kUserSequenceMode,
    kStandardEightMode,
    kQuadSequenceMode,
    kEightInSequenceMode,
    kDiamondSequenceMode
};
enum DiamondMode : uint8_t { kFourPhase, kThreePhase, kSeparate };

struct UnitRecord {
    uint8_t keypadStopTimeEnable, panelTimeoutMinutes, panelBeepOff, systemMasterMode;
    uint8_t displayUnits; // bit 0: metric
    uint8_t reserved9[31];
    uint8_t unitStartupFlash; // seconds
    uint8_t unitAutoPedestrianClear;
    uint8_t unitRedRevert; // tenths
    uint8_t localFlashMode, allowShortYellow, slowClearanceEnable;
    uint8_t manualControlTimeout; // minutes
    uint8_t unitRunEnable;
    uint8_t allRedStartTime;     // tenths
    uint8_t sequenceModeSetting; // 0 USER, 1 STD8, 2 QSeq, 3 8Seq, 4 diamond
    uint8_t startWithoutPedCalls, diamondModeSetting, stopTimeOverPreempt, freeSequenceNumber,
        clearanceDecision, featureProfile;
    uint8_t reserved56[32];
};

enum PhaseOption : uint16_t {
    kPhaseEnabled = 1 << 0,
    kFlashEntry = 1 << 1,
    kFlashExit = 1 << 2,
    kNonActuated1 = 1 << 3,
    kNonActuated2 = 1 << 4,
    kNonLockMemory = 1 << 5,
    kMinimumRecall = 1 << 6,
    kMaximumRecall = 1 << 7,
    kPedRecall = 1 << 8,
    kSoftRecall = 1 << 9,
    kDualEntry = 1 << 10,
    kSimultaneousGapDisable = 1 << 11,
    kGuaranteedPassage = 1 << 12,
    kRestInWalk = 1 << 13,
    kConditionalService = 1 << 14,
    kAddedInitialCalculation = 1 << 15,
};
enum PhaseStartup : uint8_t {
    kStartOther = 1,
    kStartNotOn,
    kStartGreenWalk,
    kStartGreenNoWalk,
    kStartYellow,
    kStartRedClear
};

struct PhaseRecord {
    uint8_t phaseWalk, phasePedestrianClear, phaseMinimumGreen;                  // seconds
    uint8_t phasePassage;                                                        // tenths
    Le16 phaseMaximum1, phaseMaximum2;                                           // seconds
    uint8_t phaseYellowChange, phaseRedClear, phaseRedRevert, phaseAddedInitial; // tenths
    uint8_t phaseMaximumInitial, phaseTimeBeforeReduction;                       // seconds
    uint8_t phaseCarsBeforeReduction;
    uint8_t phaseTimeToReduce;              // seconds
    uint8_t phaseReduceBy, phaseMinimumGap; // tenths
    Le16 phaseDynamicMaxLimit;              // seconds
    uint8_t phaseDynamicMaxStep;            // tenths
    uint8_t phaseStartup;
    Le16 phaseOptions;
    uint8_t phaseRing, reserved;
    uint8_t phaseConcurrency[8];
};

struct CallInhibitProgram { // in force while its phase times
    Le16 omitPhases;
    uint8_t callPhases[4];
    struct {
        uint8_t from, to;
    } redirect[4];
};
enum PhasePrivateOption : uint8_t {
    pedClearIntoYellow = 1 << 1,
    kSkipsRedWithoutCall = 1 << 2,
    kNeverRests = 1 << 3,
    kInhibitsMaximum = 1 << 5,
    addedStartTimeOn = 1 << 6,
};
struct PhasePrivateRecord { // the maker's block A
    uint8_t options, phaseNonConcurrent, addedStartTime;
    uint8_t startNextPhase;  // follows a start in this phase's clearance
    uint8_t pedestrianPhase; // whose heads show this phase's walk; 0: its own
    uint8_t reserved;
    CallInhibitProgram program;
};
struct PhaseWalkRecord {                         // the maker's block B
    uint8_t walk2Time;                           // seconds
    uint8_t phaseBikeClearance, phaseGreenFlash; // tenths
    uint8_t phasePedClearTime; // seconds; the clearance runs longer only while "Ped Ext" is on; 0:
                               // always whole
    uint8_t furtherTimes[16];
};

struct ExtraGreenRecord { // for an advance warning sign: the phase's green goes on so long after it
                          // has been ended
    uint8_t phase, seconds;
};

struct AlternatePhaseTimes {
    uint8_t phaseWalk, phasePedestrianClear, phaseMinimumGreen, phasePassage;
    Le16 phaseMaximum1, phaseMaximum2;
    uint8_t phaseYellowChange, phaseRedClear, phase, spare;
};
struct AlternatePhaseOptions {
    Le16 phaseOptions;
    uint8_t privateOptions, phaseNonConcurrent, secondNonConcurrent, phase;
};
struct AlternateCallInhibit {
    CallInhibitProgram program;
    uint8_t phase, spare;
};
struct AlternateWalkTimes {
    uint8_t phase, spare;
    PhaseWalkRecord times;
};

struct SequenceRecord {
    uint8_t sequenceData[kRings][8];
};
struct Port1Record {
    uint8_t port1DevicePresent, port1Frame40Enable;
};

struct VehicleDetectorRecord {
    uint8_t vehicleDetectorOptions; // bits: volume, occupancy, yellow lock, red lock, passage,
                                    // added initial, queue, call
    uint8_t vehicleDetectorCallPhase, vehicleDetectorSwitchPhase, reserved;
    Le16 vehicleDetectorDelay;                                     // tenths
    uint8_t vehicleDetectorExtend;                                 // tenths
    uint8_t vehicleDetectorQueueLimit;                             // seconds
    uint8_t vehicleDetectorNoActivity, vehicleDetectorMaxPresence; // minutes
    uint8_t vehicleDetectorErraticCounts;                          // a minute
    uint8_t vehicleDetectorFailTime;                               // seconds
};
struct EnhancedDetectorRecord {
    uint8_t detectorModeAndIntervals, detectorDelayPhaseA, detectorDelayPhaseB, detectorInputSource;
};
struct PedDetectorRecord {
    uint8_t pedestrianDetectorCallPhase, pedestrianDetectorNoActivity,
        pedestrianDetectorMaxPresence, pedestrianDetectorErraticCounts;
};
struct AlternateDetector {
    VehicleDetectorRecord record;
    EnhancedDetectorRecord enhanced;
    uint8_t detector, spare;
};
struct AlternatePedDetector {
    PedDetectorRecord record;
    uint8_t detector, spare;
};
struct DetectorSettings {
    uint8_t volumeOccupancyPeriod, volOccPeriodMinutes, detectorFaultHandling;
};
struct SpeedTrapRecord {
    uint8_t speedTrapUpDetector, speedTrapDownDetector, speedTrapZoneLength, speedTrapLoopCarLength;
};

struct CoordModes {
    uint8_t coordOperationalMode, coordCorrectionMode, coordMaximumMode, coordForceMode;
};
struct CoordOptions {
    uint8_t forceOffPlusMode, interconnectSelectEnable, stopInWalk;
    uint8_t walkRecycleMode, autoErrorReset, maxInhibitLatch;
    uint8_t yieldOptions; // the low half: seconds by which the coordinated phase yields later, with
                          // bit 7 earlier
    uint8_t walkRemainingThreshold; // seconds
    uint8_t further[2], systemControlEnable;
};
struct PatternRecord {
    Le16 patternCycleTime, patternOffsetTime; // seconds
    uint8_t patternSplitNumber, patternSequenceNumber;
};
enum PatternFlag : uint8_t {
    kOffsetAtEndOfGreen = 1 << 0,
    kPatternNonActuated1 = 1 << 1,
    kPatternMaximum2 = 1 << 2,
    kMaximumIsSplit = 1 << 3,
    kVehiclesUntilOwnStart = 1 << 4,
    kPedsUntilOwnStart = 1 << 5,
    kSplitsArePercent = 1 << 6,
};
struct PatternOptionsRecord {
    uint8_t fastPercent, slowPercent, dwell, fastDisablePhases[4], earlyYield, patternFlags,
        returnHold, further;
    uint8_t phaseOptionsSet, phaseTimesSet, detectorGroupSet, callInhibitSet;
    uint8_t overlapsOff; // bits
    uint8_t diamondMode; // from 1
    uint8_t spare;
};
struct SplitEntry {
    Le16 splitTime; // seconds
    uint8_t splitMode, splitCoordPhase;
};
struct SplitRecord {
    SplitEntry phase[kPhases];
};
struct InterconnectPattern {
    uint8_t offsetInput, planCode; // both from 0
};

struct MonitorSettings {
    uint8_t preemptInputMode, reserved;
    Le16 cycleFaultTime; // seconds, as the next two; 0: computed
    uint8_t trackClearTime, dwellEntryTime;
    uint8_t cycleFailureFlashes, pedYellowShowsPreempt, preemptInvertInputs;
};
struct PreemptRecord { // times in seconds
    uint8_t preemptControl, preemptLink;
    Le16 preemptDelay, preemptMinimumDuration;
    uint8_t preemptMinimumGreen, preemptMinimumWalk, preemptEnterPedClear, preemptTrackGreen,
        preemptDwellGreen, reserved;
    Le16 preemptMaximumPresence;
    uint8_t preemptTrackPhase[4], preemptCyclingPhase[12], preemptCyclingPed[8],
        preemptExitPhase[4];
};
struct PreemptOptionsRecord {
    uint8_t preemptOptions, preemptExtendCall, preemptDwellPattern, preemptOutputMode;
    uint8_t preemptTrackOverlap[12], preemptCyclingOverlap[12];
    struct {
        uint8_t pedClear, yellow, red;
    } preemptExitClearance;
    uint8_t preemptAfterValue;
};
struct PreemptDwellRecord {
    uint8_t reserved0, preemptAllRedOption;
    uint8_t preemptEnterYellowChange, preemptEnterRedClear, preemptTrackYellowChange,
        preemptTrackRedClear; // tenths
    uint8_t reserved6[2], preemptDwellPhase[4], reserved12[2], preemptDwellPed[4], reserved18[2];
    uint8_t preemptDwellOverlap[16], reserved36[16];
};
struct PriorityRecord {
    uint8_t reserved0, serviceTime, maximumGreen;
    uint8_t options; // bits 0-1: priorityMode
    uint8_t priorityPhases[12];
    Le16 holdOffTime;
    uint8_t reserved18, furtherOptions, alternateTiming, reserved21[3];
};

enum ChannelControlType : uint8_t { kVehicleChannel = 2, kPedChannel = 3, kOverlapChannel = 4 };
struct ChannelRecord {
    uint8_t channelControlSource, channelControlType, channelFlash, channelDim;
};
struct EnhancedChannelRecord {
    uint8_t channelFlashColours, reserved1[2], channelFyaOutput, reserved4[8];
};

struct IoModes {
    uint8_t dConnectorMapMode, option15547, c1IoMode, biuMapMode, linkStatusMode;
};
struct BiuMap {
    Le16 input[40], spare1, output[40], spare2;
};
struct UserIoMaps { // a function code for each pin
    Le16 userInputMapType2[72], spare1, userInputMapDConnector[48], spare2, userInputMapType1[64],
        spare3;
    Le16 userOutputMapType2[94], spare4, userOutputMapDConnector[11], spare5,
        userOutputMapType1[64], spare6;
};
struct IoLogicRecord {
    Le16 logicTarget, logicSource1, logicSource2, logicSource3;
    uint8_t logicFlags, logicOp2, logicOp3, logicTimerMode, logicTime, spare;
};

struct OverlapSettings {
    uint8_t option17748;
    uint8_t overlapLockInhibit;  // greens do not wait for overlaps that clear,
    uint8_t overlapConflictLock; // but for those that list them as conflicting
    uint8_t option17751, overlapParentClearance;
};
struct OverlapRecord {
    uint8_t overlapIncludedPhases[8], overlapModifierPhases[8], overlapType;
    uint8_t overlapTrailGreen;                   // seconds
    uint8_t overlapTrailYellow, overlapTrailRed; // tenths
};
struct OverlapConflictRecord {
    uint8_t overlapConflictPhases[8], overlapConflictOverlaps[8], overlapConflictPeds[8];
};
struct OverlapOptionsRecord {
    uint8_t overlapOptions, reserved1[5], overlapNoTrailPhases[8], reserved14[8];
};

struct FlashSettings {
    uint8_t flashInputSource, autoFlashMode, reserved[32];
    uint8_t autoFlashYellowPhases[12], autoFlashYellowOverlaps[12];
    uint8_t autoFlashClearYellow, autoFlashClearRed; // tenths
};

struct CommSettings {
    Le16 unitBackupTime; // seconds
    Le16 controllerAddress, lenientScalarWord, groupAddress;
    uint8_t dialDigits[12], reserved[12];
    uint8_t dialTimeoutSeconds, relayHoldSeconds, dialEnable;
};

struct EventSettings {
    uint8_t patternEventEnable, preemptEventLogEnable, option20226, option20227;
    uint8_t pointOfInput4, pointOfInput5, option20230;
};
struct InputMapRecord {
    uint8_t point, flags;
    Le16 source;
};
struct ImageTriggers {
    Le32 triggerOffset[2], triggerMask[2], triggerValue[2];
    uint8_t triggerFunction[2], triggerFlags, spare;
};

struct EventClassRecord {
    uint8_t eventClassLimit, reserved;
    Le32 eventClassClearTime;
    uint8_t eventClassDescription[40], spare[2];
};
struct EventLogEntry {
    uint8_t eventLogClass, eventLogNumber;
    Le16 eventLogID;
    Le32 eventLogTime;
    uint8_t eventLogValue[16];
};
struct EventConfigRecord {
    uint8_t eventConfigClass, eventConfigMode;
    Le<int32_t> eventConfigCompareValue, eventConfigCompareValue2;
    ObjectReference eventConfigCompareOID, eventConfigLogOID;
    uint8_t eventConfigAction, spare;
};

enum EventType : uint8_t {
    kPointEvent = 1,
    kPreemptEvent = 4,
    kDetectorEvent = 8,
    kCoordinationEvent = 10
};
struct EventRecord {
    uint8_t type;
    BcdTime time;
    Le16 controllerAddress;
    uint8_t detail[6];
};
struct EventLogs {
    Le16 eventLogIndex, recentEventIndex,
        detectorLogIndex; // octets; those of the two logs count from 9
    uint8_t eventLogOverflow, detectorLogOverflow;
    EventRecord eventLogArea[40], detectorLogArea[50], recentEventArea[10];
};

} // namespace caldrin
