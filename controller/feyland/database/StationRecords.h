#pragma once
#include "StoredRecords.h"
#include <algorithm>

// The records of the station's own tables, as its database file holds them. Any byte may hold any
// value: whoever uses one as an index checks it first.
namespace feyland {

using namespace firmware;

constexpr int kSections = 3, kIntersections = 48, kCommandSlots = 12;
constexpr int kMessageObjects = 28, kMessageDefinitions = 12, kMessageVariables = 24, kRoutes = 4;
constexpr int kPatterns = 48, kActions = 100, kActionTasks = 3, kScheduleEntries = 95,
              kDayPlans = 24;
constexpr int kSensors = 96, kDetectorGroups = 9, kGroupSensors = 8, kChannels = 6, kLevels = 6;
constexpr int kSignatures = 24, kSamples = 8;
constexpr int kHardwarePorts = 6, kSslPositions = 20, kPhases = 8, kPaths = 4, kDetectorLists = 4;

enum Enable : uint8_t { kDisabled = 1, kEnabled = 2, kEnabledWithOverride = 3 };
enum Transport : uint8_t { kT2NPN = 1, kUDPIP, kPMPIP };
enum HardwarePort : uint8_t { kAsync1, kAsync2, kAsync3, kAsync4, kEnet0 };
enum Operation : uint8_t { kSnmpGet = 1, kSnmpSet, kStmpGet, kStmpSet, kStmpSetNoReply };
enum Destination : uint8_t { kSlotOff = 0, kEachIntersection = 254, kWholeSection = 255 };
constexpr uint8_t kNoGroup = 10; // as a channel's input

// A length, then room for `Capacity` octets.
template <size_t Capacity> struct Counted {
    uint8_t length, octets[Capacity];

    ConstBytes Octets() const { return {octets, std::min<size_t>(length, Capacity)}; }
    std::string_view Text() const {
        return {reinterpret_cast<const char*>(octets), Octets().size()};
    }
    void SetOctets(ConstBytes content) { // cut to the room, which is filled up with zeros
        *this = {uint8_t(std::min(content.size(), Capacity))};
        std::copy_n(content.begin(), length, octets);
    }
    void SetText(std::string_view text) {
        SetOctets({reinterpret_cast<const uint8_t*>(text.data()), text.size()});
    }
};

struct SectionSetup {
    Le32 sectionAddress; // 10.0.0.1 is 0x0A000001
    Counted<64> sectionDescription;
    uint8_t terminator, reserved[16];
};

struct IntersectionSetup {
    Le32 intersectionAddress;
    uint8_t intersectionSection; // from 1; 0: in none
    Le16 stationID;
    uint8_t ifType;        // Transport
    uint8_t ifPhysAddress; // HardwarePort
    Le16 udpPort;
    Counted<64> intersectionDescription;
    uint8_t terminator, reserved[11];
};

struct CommandSlot {
    uint8_t spare;
    uint8_t commandIntersection; // Destination; any other: the section's first intersection
    uint8_t commandMsgDefNumber, commandFrequency;
    uint8_t commandOpCode;        // Operation
    uint8_t commandTransProtocol; // Transport
    uint8_t reserved[4];
};

// An object of the intersection's controller and the station's object that goes with it, as BER
// content.
struct MessageObject {
    Counted<21> sslOid, ssmOid;
};
struct MessageVariable {
    Counted<5> sslIndex, ssmIndex; // no SSL index: the slot is empty
    uint8_t objectNumber;          // from 1; 0: none
    uint8_t reserved[5];
};
struct MessageDefinition {
    MessageVariable variable[kMessageVariables];
};

struct RouteRecord { // its text is too long to stand between the marks: StationDatabase::routeText
    uint8_t firstByte, secondByte, reserved2[66], firstMark[4], reserved72[116], secondMark[4],
        reserved192[116];
};

struct ControlMode {
    uint8_t manualOperationEnable, manualOperation, manualSpecFunctEnable, manualSpecFunct;
    uint8_t centralOperationEnable, centralOperation, centralSpecFunctEnable, centralSpecFunct;
    uint8_t ssmSystemSyncControlEnable, minIntersectionsActive;
    Le16 intersectionFailTime; // seconds
    uint8_t reserved[4];
};

struct PatternEntry {
    uint8_t patternLength, spare; // seconds
};

struct PatternExtension { // a controller's transition limits, in percent; only stored
    uint8_t shortWay, longWay, reserved[16];
};

struct ActionTask {
    uint8_t sectionMask[2]; // highest byte first; bit 0: section 1
    uint8_t taskNumber, spare;
    uint8_t actionEnable, actionOperation, actionSpecFuncEnable, actionSpecFunct,
        adaptiveActionEnable;
    uint8_t reserved;
};

struct SensorRecord {
    uint8_t sensorSourceIntersection, sensorSourceDetNumber; // from 1; 0: none
    uint8_t sensorSourceVolumeFactor, sensorSourceOccWeighting;
    uint8_t reserved[2];
};

struct DetectorGroupRecord {
    uint8_t groupNumber, detectorGroupMinSensors, detectorGroupMinSamples, detectorGroupDataType,
        detectorGroupOutputSelect;
    uint8_t detectorGroupSmoothFactor, detectorGroupUpdatePredictor; // percent
    uint8_t reserved[3];
};
struct SensorCell {
    uint8_t sensor, spare; // of a group from 1, 0: none; of a sample from 0
};

struct ChannelInputs {
    uint8_t input1, input2; // detector groups from 1, or kNoGroup
    Le16 mark;
};
struct Threshold {
    uint8_t inUpValue, lowerValue, reserved[2]; // a lower value of 0: unset
};
struct LevelOutput {
    uint8_t pattern, specFunct, reserved[2];
};
struct LevelEntry {
    uint8_t levelNumber, cycleLevel, splitLevel, offsetLevel, reserved[2];
};

struct SignatureRecord {
    uint8_t number, minDetectors, minSamples, algorithm, patternOut, specFunctOut, reserved[2];
};
struct SignatureValue {
    Le16 volume;
    uint8_t occupancy, spare;
};
struct SignatureWeight {
    uint8_t weight, spare;
};

struct AlgorithmRecord {
    uint8_t sectionAlgorithm, spare;
    Le16 sectionAlgorithmPeriod; // seconds; 0: the section's ssmVolOccPeriod
};

struct RetryTimes {
    uint8_t timeout, retries, reserved[2]; // the time-out in runs of the station task
};

struct GeneralParms {
    Le16 stationID, groupID, masterID;
};

struct DstParameters {
    Le16 timeBaseSyncRef;
    uint8_t dstEnable;      // 3: with both months set, daylight saving applies
    uint8_t sign, timeZone; // 1: west; hours
    uint8_t startMon, startWeek, endMon, endWeek;
};

struct PortParms {
    uint8_t baud, fcm;
    char name[7], mark;
};
struct SyncPortRecord {
    uint8_t hardwarePort;
    char name[7];
    uint8_t flag;
    char mark;
};
struct NetworkRecord {
    Ipv4Address address, mask, broadcast, gateway;
    Le16 port;
    Le16 requestPort; // of the first record: where file requests arrive; 0: nowhere
    char tag[4];
};

struct SsmConfig {
    uint8_t sslNum[kSslPositions]; // intersections from 1; 0: the position is empty
    uint8_t ssmMode;
};
struct SslConfig {
    uint8_t options[kPhases], targetSaturation[kPhases], maxSplit[kPhases], rateLimit[kPhases];
    uint8_t maxCycleTime, minCycleTime, detSmooth, detUpPred;
    uint8_t greenUtilDets[kPhases][kDetectorLists], arrivalDets[kPhases][kDetectorLists];
    uint8_t maxGreenBand, minGreenBand;
    uint8_t coordPhase[kPaths], upstreamInt[kPaths], lagTime[kPaths], maxStartReduce[kPaths],
        maxStartIncrease[kPaths];
    uint8_t pphases[kPaths];
    uint8_t maxUtilization;
    uint8_t reserved[129];
};
struct AdaptiveConfig {
    SsmConfig ssm[kSections];
    uint8_t spare;
    SslConfig ssl[kIntersections];
};

} // namespace feyland
