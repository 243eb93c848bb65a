#pragma once
#include <cstddef>
#include <cstdint>
#include <cstring>
#include <span>

// What a recorded run holds for every half second. A record begins with its type, which fixes its
// length, and (but for the end of a slice) the id of its vehicle or node.
enum SIM_HistoryRecordType : uint8_t {
    SIM_UNDEFINED_RECORD,
    SIM_VEH_START_RECORD,
    SIM_VEH_POSITION_RECORD,
    SIM_VEH_LINK_RECORD,
    SIM_VEH_REMOVE_RECORD,
    SIM_END_SLICE_RECORD,
    SIM_PRETIMED_NODE_RECORD,
    SIM_ACTUATED_NODE_RECORD,
    SIM_UNSIG_NODE_RECORD,
    SIM_PED_LINK_RECORD,
    SIM_CI_CONTROLLER_RECORD,
    SIM_TOLL_PLAZA_RECORD,
};

// by type
constexpr std::size_t kHistoryRecordLengths[] = {2, 3, 46, 24, 3, 1, 44, 256, 4, 16, 75, 31};

// Times are tenths of a second, distances tenths of a foot or centimetres. What stands by ring or
// phase begins with the first.
#pragma pack(push, 1)

struct SIM_VehIdRecord { // SIM_VEH_START_RECORD, SIM_VEH_REMOVE_RECORD
    SIM_HistoryRecordType tag = SIM_VEH_START_RECORD;
    uint16_t id = 0;
};

struct SIM_VehLinkRecord {
    SIM_HistoryRecordType tag = SIM_VEH_LINK_RECORD;
    uint16_t id = 0;
    int32_t createTime = 0;
    int16_t typeCode = 0; // ten times the vehicle type, and the driver type
    int16_t node = 0;
    uint8_t link = 0, lastLink = 0;
    uint8_t payment = 0;
    uint8_t directions[10] = {}; // at the end of this link and of the following ones
};

struct SIM_VehPositionRecord { // follows its vehicle's link record
    SIM_HistoryRecordType tag = SIM_VEH_POSITION_RECORD;
    uint16_t id = 0;
    double distance = 0;     // from the link's entry; negative on the path that leads to it
    double lanePosition = 0; // the lane, and the part of the way to the next one on the right
    double speed = 0;
    uint8_t destLanesChoice = 0;
    int8_t nodePath = -1;
    int32_t greenReact = 0;
    int8_t sneakWaitRedTime = 0;
    double laneChangeTime = 0;
    uint32_t flags = 0;
};

struct SIM_PretimedNodeRecord {
    SIM_HistoryRecordType tag = SIM_PRETIMED_NODE_RECORD;
    int16_t node = 0;
    int16_t mControllerCycleTime = 0;
    uint8_t mPretimedSignalInd[4] = {};
    int16_t mPretimedPhasesDuration[4] = {};
    uint8_t mActivePhase[4] = {}, mNextPhase[4] = {};
    int16_t mSignalControllerCycle = 0;
    int16_t mPhaseForceOffTime[4] = {}, mPhaseMaxGreenLength[4] = {};
    uint8_t mTransitionState = 0;
};

struct SIM_DynamicPhaseRecord {
    uint8_t mPhaseState = 0;
    int16_t GapTimer10 = 0, mPhaseExtendTicks = 0, mPhaseDelayTicks = 0, nGreenTime10 = 0,
            nMaxTimer10 = 0, nPedTimer10 = 0;
    uint8_t mSignalIndication = 0;
};

struct SIM_ActuatedNodeRecord {
    SIM_HistoryRecordType tag = SIM_ACTUATED_NODE_RECORD;
    int16_t node = 0;
    uint8_t mActivePhase[4] = {};
    int8_t mNextPhase[4] = {};
    uint8_t mCurrentBarrier = 0;
    int8_t mNextBarrier = 0;
    uint8_t reserved1 = 0;
    int16_t mControllerCycleTime = 0;
    int32_t mSignalControllerCycle = 0;
    uint8_t reserved2 = 0;
    SIM_DynamicPhaseRecord activePhases[4];            // of the rings that have one
    uint32_t vehCalls = 0, pedCalls = 0, skipLags = 0; // bit 0 for phase 1
    int32_t reserviceLeading = 0;
    int16_t maxSplit10[32] = {}, forceOff10[32] = {};
    uint8_t mRecallType[32] = {};
    uint8_t bCoordinated = 0, bTransitioning = 0, bTransShort = 0;
};

struct SIM_UnsigNodeRecord {
    SIM_HistoryRecordType mUnsigNodeTag = SIM_UNSIG_NODE_RECORD;
    int16_t node = 0;
    uint8_t approach = 0; // whose turn it is
};

struct SIM_PedestrianRecord {
    SIM_HistoryRecordType mLinkPedNodeTag = SIM_PED_LINK_RECORD;
    int16_t node = 0;
    uint8_t link = 0; // the leg that is crossed, or 5 for the pedestrians' own place at the node
    uint16_t pedPosns[3][2] = {}; // tenths of a second that the first, the last and the ready one
                                  // still need; by direction
};

struct SIM_CIControllerRecord {
    SIM_HistoryRecordType mControllerTag = SIM_CI_CONTROLLER_RECORD;
    int16_t node = 0;
    uint8_t channels[16] = {};
    uint8_t phaseCalls[16] = {};
    uint8_t pedCalls[8] = {};
    int16_t phaseClocks[16] = {};
};

// In the 3D graphics file records begin as those of a drawing do.
struct TVehicle3D {
    int16_t mVehicle3DTag = 'V';
    int16_t size = 123;
    uint16_t id = 0;
    uint8_t vehType = 0, driverType = 0; // from 1
    uint8_t payment = 0;
    int16_t node = 0, upNode = 0;
    int16_t speed3d = 0, accel10 = 0;
    int16_t width = 0, length = 0;
    uint8_t lane = 0, destLane = 0;
    uint32_t flags = 0;
    int32_t color = 0;
    double mVehFrontRearAxles[2][3] = {};  // x, y and z of the front axle, then of the rear axle
    double mPrevFrontRearAxles[2][3] = {}; // half a second ago
};

struct TPedInfo {
    int16_t mPedInfoTag = 'D';
    int16_t size = 6; // readers take the whole record whatever this says
    int32_t id = -1;
    int16_t node = 0;
    int16_t speed = 0; // world units a second; 0 while standing
    int16_t frame = 0; // of six steps
    int16_t reserved = 0;
    double pts[2][3] = {}; // where the pedestrian was half a second ago, and is now; one who stands
                           // faces the second point
};

#pragma pack(pop)

static_assert(sizeof(SIM_VehIdRecord) == 3 && sizeof(SIM_VehLinkRecord) == 24 &&
              sizeof(SIM_VehPositionRecord) == 46);
static_assert(offsetof(SIM_VehLinkRecord, directions) == 14 &&
              offsetof(SIM_VehPositionRecord, laneChangeTime) == 34);
static_assert(sizeof(SIM_PretimedNodeRecord) == 44 &&
              offsetof(SIM_PretimedNodeRecord, mSignalControllerCycle) == 25);
static_assert(sizeof(SIM_ActuatedNodeRecord) == 256 &&
              offsetof(SIM_ActuatedNodeRecord, activePhases) == 21);
static_assert(offsetof(SIM_ActuatedNodeRecord, vehCalls) == 77 &&
              offsetof(SIM_ActuatedNodeRecord, mRecallType) == 221);
static_assert(sizeof(TVehicle3D) == 127 && offsetof(TVehicle3D, mVehFrontRearAxles) == 31);
static_assert(sizeof(SIM_UnsigNodeRecord) == 4 && sizeof(SIM_PedestrianRecord) == 16 &&
              sizeof(SIM_CIControllerRecord) == 75);
static_assert(offsetof(SIM_PedestrianRecord, pedPosns) == 4 &&
              offsetof(SIM_CIControllerRecord, phaseClocks) == 43);
static_assert(sizeof(TPedInfo) == 64 && offsetof(TPedInfo, pts) == 16);

// False where the file breaks off inside the record.
template <typename Record> bool TakeRecord(std::span<const uint8_t> bytes, Record& record) {
    if (bytes.size() < sizeof record) return false;
    std::memcpy(&record, bytes.data(), sizeof record);
    return true;
}
