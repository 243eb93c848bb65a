#pragma once
#include "LinkTraffic.h"
#include "PonNodestUnit.h"

// For each path through an intersection the smallest gap time, in tenths of a second, and the smallest share of its
// conflict area that is clear, in percent, of what vehicles reported since the last Clear. 100 while nobody has.
struct PathGaps {
    PathGaps() { Clear(); }
    void Clear();
    void UpdateNodePathTime(int approach, int movement, int gapTime);
    void UpdatePathPercCleared(int approach, int movement, int percent);

    IndexedArray<IndexedArray<int32_t, 1, 6>, 1, 9> mPathPercCleared, mPathVehGapTimes;
};

// The traffic of a drawn node while a run is recorded. It stands beside the node and ends before it.
class NodeTraffic {
public:
    explicit NodeTraffic(TNode& node, const TrafficClasses& classes = {});

    void ClearGapTimes(); // before vehicles report and line up anew
    void ClearPeds();
    void SetNodeTime(int32_t time);
    void BeginInterval(bool clear);
    void EndInterval();

    std::vector<PedestrianFigure> NodePaintDynamic(int interpolation, int z) const; // at the node's own height

    // A moment of the run; the 3D graphics file gets figures and lamps, the history what it takes to play on.
    void WriteNodeHistoryRecord(TTrafHistoryManager& history, bool for3d);
    void ReadNodeHistoryRecord(SIM_HistoryRecordType tag, std::span<const uint8_t> bytes);

    void WriteStats(std::ostream& file) const;
    void ReadStats(std::istream& file, int run);
    void averageRuns(int runs);
    void WriteLinkInfos(std::ostream& file) const;

    TNode& mNode;
    IndexedArray<std::unique_ptr<LinkTraffic>, 1, 9> mLinks;
    PathGaps mGaps;
    std::unique_ptr<TVehInfoList> mCircleVehList; // who drives round a roundabout
    int32_t mCurApproachToApprove = 1;            // whose turn it is to go after a stop
    bool pedWaiting5 = false;                     // at the pedestrians' own place at the node

private:
    void AddToHistory2(TTrafHistoryManager& history, bool for3d);
    TSignalController* Controller() const; // that this node speaks for
    template <typename Action> void ForEachLink(Action action) const {
        for (const auto& link : mLinks)
            if (link) action(*link);
    }
};
