#pragma once
#include "PonLaneCurveUnit.h"
#include <memory>

class TCNode;
class TLink;

using SIM_DirectionEnumSet = EnumSet<DirectionEnum, uint16_t>;

// The detectors of one lane, in world units.
struct LaneDetectInfo {
    SIM_PhaseIdsBlock mDetectorExtendPhases{};
    int32_t mDetectorSwitchPhase = 0;
    int32_t mDetectorsNumber = 0;
    IndexedArray<DetectorRecord, 0, 4> mDetectors{};
};

constexpr int kMaxLanes = 32;           // of a link
constexpr int kMaxLaneEntryCurves = 33; // paths that end in one lane

// One lane of a link, 0 the leftmost.
class TLane {
public:
    TLane(const TCNode& node, TLink& link, int lane);

    LineInfo GetVector() const; // from entry to stop bar
    bool Serves(int movement) const {
        return mLaneDirectionsSet.Has(static_cast<DirectionEnum>(movement));
    }

    int32_t mLaneId;
    TLink* mLink;
    PointInfo mLaneEntryPoint{}, mLaneExitPoint{};
    int32_t mWidth = 0;
    int32_t mOffset = 0;
    SIM_DirectionEnumSet mLaneDirectionsSet;
    int32_t mLaneStorageLength = 0; // of the bay that it belongs to; 0 for a lane of full length
    int32_t mTaper = 0;
    int32_t mLaneEntryCurvesNumber = 0;
    int32_t mLaneExitToCurveEntryNegativeDist = 0, mLaneExitToRTICurveEntryDist = 0;
    IndexedArray<int32_t, 1, 6> mMinDestLaneId, mMaxDestLaneId; // by movement; -1 for none
    // by movement and lane of destination
    IndexedArray<IndexedArray<int32_t, 0, kMaxLanes - 1>, 1, 6> mDestCurveIds;
    // that end in this lane
    IndexedArray<std::unique_ptr<TNodePathCurve>, 0, kMaxLaneEntryCurves - 1> mLaneEntryNodePaths;
    LaneDetectInfo mLDI;
    IndexedArray<int32_t, 1, 6> mDestNodeId{}, mDestAppId{};

private:
    void TakeLaneGroups(const TCNode& node);
    void TakeBend(const TCNode& node);
};
