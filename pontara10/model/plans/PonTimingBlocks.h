#pragma once
#include "CodePageText.h"
#include "PonModelTypes.h"
#include "PonPoints.h"
#include <cstddef>

// The stored fields of phases, timing plans and detector templates.
// The fields lie in memory as they lie in the file, so a block is copied whole, never field by
// field, and grows only at its end. Flags are bytes, since a file may hold any value. Doubles may
// lie unaligned: take no references to them.

#pragma pack(push, 1)

// The ring-and-barrier layout: [barrier][ring][position], 0 where no phase stands.
using BarRingPosPhases = IndexedArray<IndexedArray<IndexedArray<int16_t, 1, 4>, 1, 4>, 1, 4>;

struct alignas(2) PhaseBlock {
    int32_t dataStart;
    int16_t mPhaseId;         // phase number 1..32
    int16_t mNodeId;          // first node of the phase's plan
    int16_t mPhaseMinGreen;   // minimum green
    int16_t minSplit;         // minimum split
    int16_t maxSplit;         // maximum split (the split of a fixed-time plan)
    int16_t mPhaseOffset;     // start of the phase within the cycle
    int16_t mPhaseYellowTime; // yellow
    int16_t mPhaseAllRedtime; // all-red
    uint8_t bSwappable;       // lead and lag of this phase may be swapped
    uint8_t pad1;
    int16_t mVehicleExtension10;     // vehicle extension
    int16_t mMinimumGap10;           // minimum gap
    int16_t mTimeBeforeReduce;       // time before reduce
    int16_t mTimeToReduce;           // time to reduce
    SIM_RecallTypeEnum mPhaseRecall; // recall (SIM_RecallTypeEnum)
    uint8_t pad2;
    int16_t mWalkTime;          // walk
    int16_t mFlashDontWalkTime; // flashing don't walk
    int16_t nNumPeds;           // pedestrian calls
    uint8_t mIsPedestrianPhase; // the phase serves pedestrians
    uint8_t pad3;
    int32_t mExtendedSplit;   // split as extended by the actuated evaluation
    uint8_t mPhaseInhibitMax; // inhibit max (fixed force-off)
    uint8_t mPhaseDualEntry;  // dual entry
    uint8_t pad4[2];
    int32_t maxReduceTr;       // reduction limit; reset to 0 and otherwise untouched by the model
    int32_t maxExtendTr;       // extension limit; reset to 0 and otherwise untouched by the model
    int16_t mPhaseWeightDelay; // weight of this phase's delay in optimisation
    uint8_t futureUse[68];
};
static_assert(sizeof(PhaseBlock) == 126);
static_assert(offsetof(PhaseBlock, minSplit) == 10);
static_assert(offsetof(PhaseBlock, mTimeBeforeReduce) == 26);
static_assert(offsetof(PhaseBlock, mExtendedSplit) == 40);

struct alignas(4) TimePlanBlock {
    int32_t dataStart;
    int32_t mTimePlanNodeNumber; // number of signals sharing the plan, 1..8
    // their node ids in ascending order; unused entries 0
    IndexedArray<int32_t, 1, 8> mTimePlanNodesIds;
    SIM_ControlTypeEnum mTimePlanControlType; // SIM_ControlTypeEnum
    uint8_t pad1;
    BarRingPosPhases mTimePlaneBarRingPosPhases; // phase at [barrier][ring][position], 0: none
    uint8_t pad2[2];
    // ring of phase 1..32, 0 when the phase is not in the layout
    IndexedArray<int32_t, 1, 32> mTimePlanRings;
    IndexedArray<int32_t, 1, 32> mTimePlanBarriers; // barrier of phase 1..32
    // position (1..4) of phase 1..32 within its ring and barrier
    IndexedArray<int32_t, 1, 32> mTimePlanPhasePosn;
    uint8_t bUnused;
    uint8_t pad3;
    IndexedArray<int16_t, 1, 4> mRingsRefPhaseIds; // reference phase of ring 1..4, 0 = none
    int16_t mTimePlanCycle;                        // cycle length
    eRefPos RefPos;                                // offset reference point (eRefPos)
    uint8_t mTimePlanIsLocked;                     // timings locked against optimisation
    uint8_t mFirstNodeIsMaster;                    // the first node is the master of the group
    uint8_t pad4;
    // 0 pedestrian-only phases, 1 hold phases
    IndexedArray<SIM_PhaseIdsBlock, 0, 1> mTimePlanPedHoldPhases;
    int32_t mTimePlanMainStreetOrientation; // row of the network's mTemplateMovementPhaseIds
    uint8_t SequencePlan;                   // sSequencePlan
    uint8_t pad5;
    int16_t mNaturalCycle;  // natural cycle found by the calculation side
    uint8_t unused[32];     // zero
    eYieldPoint YieldPoint; // eYieldPoint: ypSingle, ypFlexible, ypLate
    uint8_t pad6[3];
    int32_t mFlashingYellowArrowBits; // flashing-yellow-arrow bits, see Algorithms
    uint8_t mFlashDontWalk;           // controller option: flashing don't walk
    uint8_t mStopInWalk;              // controller option: stop in walk
    uint8_t mNoReactionDelayOnYellow; // controller option: no reaction delay on yellow
    uint8_t pad7;
    uint8_t futureUse[340];
};
static_assert(sizeof(TimePlanBlock) == 996);
static_assert(offsetof(TimePlanBlock, mTimePlanCycle) == 566);
static_assert(offsetof(TimePlanBlock, mNaturalCycle) == 610);
static_assert(offsetof(TimePlanBlock, futureUse) == 656);

struct alignas(4) DetectTemplateBlock {
    int32_t dataStart;
    int32_t mDetectsNumber; // number of detectors in use, 0..5
    ShortText<15> name;     // template name: length byte, then up to 15 single-byte characters
    // detectors 1..5, detector 1 closest to the stop bar
    IndexedArray<DetectorRecord, 1, 5> Detects;
};
static_assert(sizeof(DetectTemplateBlock) == 104);

#pragma pack(pop)
