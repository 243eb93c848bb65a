#pragma once
#include "ControlTypes.h"
#include "EnumSet.h"
#include "IndexedArray.h"
#include "Overridable.h"
#include "PonDirections.h"
#include "PonPoints.h"
#include <algorithm>
#include <cstdint>

// Enumerations and small records of the stored network. Their numbers are in files: never renumber.

enum eObjType : uint8_t {
    OT_BASE = 0,
    OT_END_FILE = 1,
    OT_NET = 2,
    OT_NODE = 3,
    OT_INT = 4,
    OT_APP = 5,
    OT_LG = 6,
    OT_BEND = 7,
    OT_SIGNAL = 8,
    OT_UNSIG = 9,
    OT_PHASE = 10,
    OT_TIME_PLAN = 11,
    OT_DETECT_TEMPLATE = 12,
    OT_BLOCK_INFO = 13,
    OT_ROUTE = 14,
};

enum SIM_UnsigAproachType : uint8_t { UNSIGNAL_FREE = 0, UNSIGNAL_STOP = 1, UNSIGNAL_YIELD = 2 };

enum SIM_RecallTypeEnum : uint8_t {
    NO_RECALL = 0,
    MIN_RECALL = 1,
    PED_RECALL = 2,
    MAX_RECALL = 3,
    COORD_RECALL = 4,
    COORD_MIN_RECALL = 5,
    VERIED_RECALL = 6,
};

// The point of the reference phase at which a plan's offset is measured.
enum eRefPos : uint8_t { refGreen = 0, refYellow = 1, refRed = 2, refFirstGreen = 3, ref170 = 4 };
enum eYieldPoint : uint8_t { ypSingle = 0, ypFlexible = 1, ypLate = 2 };
enum eCoordinationMode { cmFixed = 0, cmFloat = 1, cmCustom = 2, cmNone = 3 };

enum eSequencePlan { spAuto, spNonStandard, sp1256, sp3478 };
using sSequencePlan = EnumSet<eSequencePlan, uint8_t>;

enum eTSPercent : uint8_t { ts10 = 0, ts30 = 1, ts50 = 2, ts70 = 3, ts90 = 4, tsMax = 5 };
enum eTSSetOpt {
    ShowUp,
    ShowDown,
    ShowLeftsUp,
    ShowLeftsDown,
    ShowSuper,
    ShowDelays,
    ShowBand,
    showLinksUp,
    showLinksDown,
    newFormat,
    tsPrintColor,
    tsSquashShort,
    ShowBlock,
    legendOff,
};
using sTSSetOpts = EnumSet<eTSSetOpt, uint16_t>;

enum SIM_StorageType { STORAGE_NONE = 0, STORAGE_LEFT = 1, STORAGE_THRU = 2, STORAGE_RIGHT = 3 };
enum SIM_ChangeLaneDistanceType {
    CHANGE_LANE_MAND_DIST = 0,
    CHANGE_LANE_TRY_DIST = 1,
    CHANGE_LANE_MAND_DIST_2 = 2,
    CHANGE_LANE_TRY_DIST_2 = 3,
};
enum SIM_ApproachFlagEnum {
    AF_HIDE_STREET_NAME = 0,
    AF_HIDE_LINK = 1,
    AF_HIDE_NAME_IN_REPORT = 2,
    AF_CROSSWALK_IS_CLOSED = 3,
    AF_CURBE_IS_PRESENT = 4,
    AF_BIKE_VEHICLE_PARKED = 5,
};
enum SIM_ProtPermPhaseType { SIM_PROTECTED = 0, SIM_PERMITTED = 1 };
enum SIM_MovementType { SIM_LEFT_MOVEMENT = 0, SIM_THRU_MOVEMENT = 1, SIM_RIGHT_MOVEMENT = 2 };

// Seen from an approach: SIM_RIGHT is forward in the counter-clockwise order of the legs.
enum SIM_SideEnum { SIM_LEFT = 0, SIM_RIGHT = 1 };

// What an edit has touched. All but `dirTrivial` and `dirMapView` have the figures calculated anew:
// saturation flows, queues and delays of the node and of whoever depends on it. Behind the colon
// stands what else is: the timing (cycle and starts of phases, from the splits), the offsets
// (counted from the master signal), the roads (their shape on the map).
enum eNodeChange {
    dirVol,              // volumes: timing, roads
    dirLane,             // lanes, and what else saturation flows depend on: timing, roads
    dirTiming,           // times of the plan: timing, offsets
    dirAct,              // what the length of actuated greens depends on: offsets
    dirPhase,            // the phases of movements: timing, offsets
    dirSetPhases,        // movements came or went: order of the phases, timing, roads
    dirExtFlow,          // links to other nodes, or results there: roads
    dirSetSplits,        // whatever the splits depend on: the splits, timing
    dirStartsCycle,      // splits: timing, offsets
    dirTrivial,          // what nobody calculates with: nothing
    dirNewInt,           // a node or street is new or has moved: roads
    dirLoad,             // the node comes from a file, which is no change of it: roads
    dirUnsig,            // signs: nothing else
    dirMapView,          // what only the map shows: its picture
    dirSetLGs,           // streets came, went or moved: legs, movements, timing, roads
    DIR_READ_KTDF_PHASE, // phases were read from a data file: their splits
    NODE_CHANGE_PED,     // pedestrians: nothing else
};
using ChangeEnumsSet = EnumSet<eNodeChange>;

enum eNetworkChange {
    NET_CHANGED_DELETED_NODE,
    NET_CHANGED_NEW_OR_OLD,
    NET_CHANGED_ATTACHED_DXF,
    NET_CHANGED_NET_SETTINGS,
    NET_CHANGED_MAP_SETTINGS,
    NET_CHANGED_ZOOM,
    NET_CHANGED_UNITS,
    NET_CHANGED_TS_SCALE,
    NET_CHANGED_BMP,
    NET_CHANGED_DET_TEMP,
    NET_DONT_SET_DIRTY,
    NET_CHANGED_SCENARIO, // which counts and timings it holds; nothing is calculated with that
};
using NetworkChangeEnumsSet = EnumSet<eNetworkChange, uint16_t>;

// How a transaction ends.
enum eTransEnd {
    efRecalc,   // recalculate although an outer transaction is open
    efForceOut, // close every open level
    efNoRecalc,
    efNoUpdate, // no refresh of windows
    efNoFlows,
    efInUndo, // the change is itself an undo or belongs to no undo step
};
using EFlags = EnumSet<eTransEnd>;

enum eMergeOption { moByID, moLane, moVolume, moTiming, moScenario, moTemplate };
using sMergeOptions = EnumSet<eMergeOption>;

enum eVolAdjust { VOL_ADJ_GROWTH, VOL_ADJ_PHF };
using sVolAdjusts = EnumSet<eVolAdjust>;

enum ePhaseType { lglPerm, lglProt, lglByVol, lglByLane, lglByMove, lglExtend, lglCall };
using sPhaseType = EnumSet<ePhaseType>;

enum eUnsigType { u2WayNS, u2WayEW, uAllWay, uTooMany, uInvalidSign, uTooManyLanes, uCircle };

// Kinds of nodes that a list of names takes in.
enum SIM_StatTypeEnum {
    SIG_STAT_TYPE,
    UNSIG_STAT_TYPE,
    BEND_STAT_TYPE,
    EXT_STAT_TYPE,
    NODE_NUM_STAT_TYPE,
    MULTI_STAT_TYPE
};
using SIM_StatTypeEnumSet = EnumSet<SIM_StatTypeEnum>;

// Items of TCNode::SetNodeData and the plan's setters.
enum SIM_DataTypeEnum {
    itFixed,
    itCBD,
    itCycle,
    itMaxCycle,
    itRefPhase,
    itRefPos,
    itMasterInt,
    itControlType,
    itControlTypeSoft,
    itNodeNumber,
    itOffset,
    itInRad,
    itOutRad,
    itNLanes,
    itCircSpeed,
    itColor,
    itElevation,
    itX,
    itY,
    itYield,
    itFlashingYellowArrow,
    itFlashDontWalk,
    itStopInWalk,
    itNoReactionDelayOnYellow,
    itSneakersPerCycle,
    itCoordinationMode,
};

// Items of TCApproach::SetData.
enum eAprItem {
    itSpeed,
    itMidBlock,
    itGrade,
    itUnsig,
    IT_TRAVEL_LANES,
    itDropSide,
    itAppHeadway,
    itStorageLength,
    itStorageLengthRt,
    itStorageLanes,
    itStorageLanesRt,
    itTaper,
    itTaperRt,
    itForceDir,
    itTravelTime,
    itDistance,
    itExitlanes,
    itChannel,
    itCurbRadius,
    itAddLane,
    itLaneChange0,
    itLaneChange1,
    itLaneChange2,
    itLaneChange3,
    itMedian,
    itCLOffset,
    itCWWidth,
    itTWLTL,
    itHCM2010NumberVehiclesInMedianStorage,
    itLinkIsHidden,
    itHideNameInTitle,
    itConflictingCircleLanes,
    itHCM2010RoundaboutCriticalHeadwayLeft,
    itHCM2010RoundaboutCriticalHeadwayRight,
    itHCM2010RoundaboutFollowUpHeadway,
    itHCM6thRoundaboutCriticalHeadwayLeft,
    itHCM6thRoundaboutCriticalHeadwayRight,
    itHCM6thRoundaboutCriticalHeadwayByPass,
    itHCM6thRoundaboutFollowUpHeadwayLeft,
    itHCM6thRoundaboutFollowUpHeadwayRight,
    itHCM6thRoundaboutFollowUpHeadwayByPass,
    itHCM2010LeftBayLength,
    itHCM2010ThruBayLength,
    itHCM2010RightBayLength,
    itHCM6thLeftBayLength,
    itHCM6thThruBayLength,
    itHCM6thRightBayLength,
    itHCM6thNumberVehiclesInMedianStorage,
};

// Items of TCLaneGroup::SetData.
enum eLGItem {
    itVolume,
    itPhf,
    itGrowth,
    itBusStops,
    itPeds,
    itBikes,
    itHCM2010RightTurnInfluence,
    itIsParking,
    itNumParking,
    itHeavyVehicles,
    IT_LANE_GROUP_LANES,
    itLaneWidth,
    IT_SHARED,
    itIdealFlow,
    itDetectMax,
    itDetectLast,
    itAdjVol,
    itRTOR,
    itLaneUtil,
    itPercShared,
    itProtRT,
    itProtLT,
    itPermLT,
    itPermSat,
    itProtSat,
    itRTORSat,
    itTurnSpeed,
    itHeadwayFact,
    itLostAdjust,
    itTC,
    itTF,
    itAlignment,
    itGridlock,
    itNumDetects,
    itExtendPhase,
    itSwitchPhase,
    itDetectTemplate,
    itDetectPosition,
    itDetectSize,
    itDetectFlags,
    itExtend,
    itDelay,
    itQueue,
    itInitialQueue,
    itHCM2010PlatoonRatio,
    itUpstreamFilteringFactor,
    itHCM2010RTORVolume,
    itStartUpLostTime,
    itIdeal,
    itHCM2010CriticalHeadway,
    itHCM2010CriticalHeadwayStage1,
    itHCM2010CriticalHeadwayStage2,
    itHCM2010FollowUpHeadway,
    itHCM6thUnSigDelay,
    itHCM6thRightTurnInfluence,
    itHCM6thRTORVolume,
    itHCM6thPlatoonRatio,
    itHCM6thCriticalHeadway,
    itHCM6thCriticalHeadwayStage1,
    itHCM6thCriticalHeadwayStage2,
    itHCM6thFollowUpHeadway,
};

#pragma pack(push, 1)

// Up to four phases 1..32, packed from the first entry; 0 ends the list, -1 in front means "free of
// signal control".
struct alignas(4) SIM_PhaseIdsBlock {
    IndexedArray<int32_t, 0, 3> ids;

    int32_t& operator[](int i) { return ids[i]; }
    int32_t operator[](int i) const { return ids[i]; }
    bool operator==(const SIM_PhaseIdsBlock&) const = default;
};

struct alignas(4) SIM_ControlPhaseIds {
    IndexedArray<SIM_PhaseIdsBlock, SIM_PROTECTED, SIM_PERMITTED> blocks;

    SIM_PhaseIdsBlock& operator[](int type) { return blocks[type]; }
    const SIM_PhaseIdsBlock& operator[](int type) const { return blocks[type]; }
};

// Lengths are measured from the stop bar upstream.
struct alignas(2) DetectorRecord {
    int16_t mDetectorPosition; // of the end next to the stop bar
    int16_t mDetectorSize;
    uint8_t channels[4];
    int16_t mDetectorType; // bit 0 places calls, bit 1 extends the green
    int16_t mDetectorExtendTicks;
    int16_t Delay;
    int16_t queue; // silent after this much green
};
static_assert(sizeof(DetectorRecord) == 16);

#pragma pack(pop)

constexpr int kMaxNodeId = 9999;
constexpr int kMaxPhaseId = 32;
// feet or decimetres: far beyond what a sheet takes; wider ones overflow the flows
constexpr int kWidestLane = 100;

// Network coordinates reach so far that ten times their differences, the drawn network's units,
// still fit 32 bits.
constexpr int kWorldLimit = 107'000'000;
inline void LimitToWorld(PointInfo& point) {
    for (int32_t* coordinate : {&point.x, &point.y, &point.z})
        *coordinate = std::clamp(*coordinate, -kWorldLimit, kWorldLimit);
}
