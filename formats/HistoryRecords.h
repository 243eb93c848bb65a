#pragma once
#include <cstddef>
#include <cstdint>
#include <cstring>
#include <span>

// What a recorded run holds for every half second. A record begins with its type, which fixes its length, and (but for the
// end of a slice) the id of its vehicle or node.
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

#pragma pack(push, 1)

struct SIM_UnsigNodeRecord {
    SIM_HistoryRecordType mUnsigNodeTag = SIM_UNSIG_NODE_RECORD;
    int16_t node = 0;
    uint8_t approach = 0; // whose turn it is
};

struct SIM_PedestrianRecord {
    SIM_HistoryRecordType mLinkPedNodeTag = SIM_PED_LINK_RECORD;
    int16_t node = 0;
    uint8_t link = 0;             // the leg that is crossed, or 5 for the pedestrians' own place at the node
    uint16_t pedPosns[3][2] = {}; // tenths of a second that the first, the last and the ready one still need; by direction
};

struct SIM_CIControllerRecord {
    SIM_HistoryRecordType mControllerTag = SIM_CI_CONTROLLER_RECORD;
    int16_t node = 0;
    uint8_t channels[16] = {};
    uint8_t phaseCalls[16] = {};
    uint8_t pedCalls[7] = {};
    uint8_t reserved = 0;
    int16_t phaseClocks[16] = {};
};

// A pedestrian in the 3D graphics file, where records begin as those of a drawing do.
struct TPedInfo {
    int16_t mPedInfoTag = 'D';
    int16_t size = 6; // readers take the whole record whatever this says
    int32_t id = -1;
    int16_t node = 0;
    int16_t speed = 0; // world units a second; 0 while standing
    int16_t frame = 0; // of six steps
    int16_t reserved = 0;
    double pts[2][3] = {}; // where the pedestrian was half a second ago, and is now; one who stands faces the second point
};

#pragma pack(pop)

static_assert(sizeof(SIM_UnsigNodeRecord) == 4 && sizeof(SIM_PedestrianRecord) == 16 && sizeof(SIM_CIControllerRecord) == 75);
static_assert(offsetof(SIM_PedestrianRecord, pedPosns) == 4 && offsetof(SIM_CIControllerRecord, phaseClocks) == 43);
static_assert(sizeof(TPedInfo) == 64 && offsetof(TPedInfo, pts) == 16);

// False where the file breaks off inside the record.
template <typename Record> bool TakeRecord(std::span<const uint8_t> bytes, Record& record) {
    if (bytes.size() < sizeof record) return false;
    std::memcpy(&record, bytes.data(), sizeof record);
    return true;
}
