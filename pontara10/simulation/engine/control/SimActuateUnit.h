#pragma once
#include "SimActStatisticsUnit.h"
#include <vector>

struct LaneDetectInfo;

namespace quillon {

constexpr int kPlacesCalls = 1, kExtendsGreen = 2; // bits of a detector's type

// A ring-and-barrier controller. Detectors, pedestrians and recalls call phases; a green ends when
// its gap or its maximum has run; each ring serves its called phases in order, and all cross a
// barrier together.
//
//                  barrier 1   barrier 2
//     ring 1      |  1    2  |  3    4  |
//     ring 2      |  5    6  |  7    8  |
//
// Under coordination the reference phases hold until their point in the cycle, and give way only to
// calls that stand within a permissive window, which may be one tick wide: the order of the steps
// of a tick matters.
class TActuatedController : public TSignalController {
public:
    // What `mNextBarrier` holds beside the barriers 1 to 4
    static constexpr int kToRest = 0; // nobody calls
    static constexpr int kStayInBarrier = -1;
    static constexpr int kStayGreen = -2; // nobody calls but who is green
    static constexpr int kNoPhase = -1;   // in `mNextPhase`: none is chosen ahead of the barrier

    TActuatedController(SimContext& context, const TCNode& node);

    SIM_SignalIndicationEnum GetIndicationForLights(int phase, int& duration,
                                                    bool& isNext) const override;
    bool ControllerPedestrianWalkSignal(int phase) const override;
    void GetSigStat(TActStat& state, int node) const override;
    void SetOverlap(int phase, int otherPhase) override;
    void SetControllerTime(int32_t time) override;
    void BeginInterval(bool bClear) override;
    void IncrementControllerTime() override;
    void EndInterval() override;
    void WriteControllerHistoryRecord(TTrafHistoryManager& history, bool b3d) const override;
    void ReadControllerHistoryRecord(SIM_HistoryRecordType tag,
                                     std::span<const uint8_t> bytes) override;
    void WriteStats(std::ostream& file) const override { stats.WriteToStream(file); }
    void WriteStatsTail(std::ostream& file) const override { stats.WriteTail(file); }
    void ReadStats(std::istream& file, int run) override { stats.ReadRunStats(file, run); }
    void ReadStatsTail(std::istream& file, int run) override { stats.ReadRunTail(file, run); }
    void AverageRuns(int runs) override { stats.AverageRunStats(runs); }
    TActuatedController* AsActuated() override { return this; }

    // Calls, in every tick anew. Where those of a lane are in force already, nobody need look at
    // its detectors.
    virtual bool CallsPlaced(const LaneDetectInfo& lane) const;
    // 0 to 4, occupied; answers CallsPlaced
    virtual bool PlaceDetectorCall(const LaneDetectInfo& lane, int detector);
    virtual void PedCall(int phase);
    virtual void UpdateControlDetectors();
    void SetStaticInfo(); // sequence and settings from the plan
    bool HasPassedForceOff(const TActPhase& phase) const;

    ByPhase<TActPhase> mActPhases;
    bool bCoordinated = false;
    bool bTransitioning = false; // longer or shorter splits take it to the offset of a new timing
    bool bTransShort = false;
    int32_t mCurrentBarrier = 0; // 0 at rest
    int32_t mNextBarrier = kToRest;
    TActStatistics stats;

protected:
    void CollectNodeCalls(); // from the pedestrians and detectors of all its nodes

private:
    template <typename Visit> void ForEachNode(Visit visit); // that it signals

    // Approached: open, or about to open before the greens can clear
    enum class Windows { Ignored, Kept, Approached };
    using Ring = std::vector<int>; // its phases in one barrier, in order

    TActPhase* Active(int ring) {
        return mActivePhase[ring] > 0 ? &mActPhases[mActivePhase[ring]] : nullptr;
    }
    const TActPhase* Active(int ring) const {
        return mActivePhase[ring] > 0 ? &mActPhases[mActivePhase[ring]] : nullptr;
    }
    bool Runs(int phase) const {
        return mActPhases.Holds(phase) && mActPhases[phase].mActPhaseIsActive;
    }
    bool ShowsGreen(int phase) const { return Runs(phase) && mActPhases[phase].IsGreen(); }
    bool KeepsTheCycle() const { return bCoordinated && !bTransitioning; }
    uint32_t PhasesWith(eDynamicPhaseState flag) const;
    bool FitsThePlan(const SIM_ActuatedNodeRecord& record) const;

    // SimActuateUnit.cpp
    void TakeSettings(TActPhase& phase, const TCPhase& stored);
    void PutIntoSplit(TActPhase& phase, int elapsed, int split);
    bool TimeRings();
    void CrossBarrier();
    void TerminatePhases();
    void StartRingPhase(int ring, int phase);
    void EndGreen(TActPhase& phase);
    SIM_ActStatisticsIntvl& Counted(); // of the current interval
    void RecordPhaseEnd(const TActPhase& phase);
    bool RestsThroughCycle(const TActPhase& phase);
    void RecordCycleEnd(int dwell);

    // _Barriers.cpp
    bool MayBeServed(int phase, Windows windows) const;
    int FirstPhaseInRing(int ring) const;
    template <typename Found> int FindLaterPhase(int ring, Windows windows, Found found) const;
    int PartnerToReserve(int ring) const;
    bool IsBoundToCross() const;
    int NextPhaseInRing(int ring, Windows windows) const;
    void PassOnTo(int ring, int next, Windows windows);
    int LongestClearance() const; // of the active phases
    int NextBarrier(Windows windows) const;
    int BarrierOfNextCycle(Windows windows) const;
    std::optional<int> TimeToBarrier(Windows windows) const;
    void PresetNextBarrierPhases();
    bool OverlapsActivePhase(int phase) const;

    // _Coordination.cpp
    bool HasOnePhaseBesideReference(int ring) const { // or it is the reference phase itself
        return bCoordinated && mCurrentBarrier == barrCoord &&
               mPhaseSeq[barrCoord][ring].size() == 1;
    }
    bool AllRingsInCoordPhase() const;
    bool InPermissiveWindow(int phase) const {
        return mWindows[phase].Holds(mControllerCycleTime, mSignalControllerCycle) ||
               HasClosedBehindLateGreen(phase);
    }
    bool HasClosedBehindLateGreen(int phase) const;
    void SetPermissiveWindows();
    void FindCycleStart();
    void ChangeTimePlan();
    void KeepLeadingPhasesServed();
    void EndReserviceBehind(int ring);
    int OffsetError() const;
    int SetTransitionSplits(bool shorten);
    void StartTransition();
    void CheckTransitionEnd();
    void EndTransition();

    // From the plan
    std::vector<TActPhase*> mPlanPhases;
    IndexedArray<ByRing<Ring>, 1, 4> mPhaseSeq; // [barrier][ring]
    int32_t maxBarr = 1, maxRing = 1;
    int32_t barrCoord = 0; // of the reference phases
    bool referenceIsAlone = false;
    int32_t cycleStart = -1; // where the first of them begins
    struct Window {
        int from = 0, to = 0; // both included
        int earliest = 0;     // from here on it may follow another phase
        bool Holds(int clock, int cycle) const {
            return ModCycle(to - from, cycle) >= ModCycle(clock - from, cycle);
        }
    };
    ByPhase<Window> mWindows{};
    int32_t windowClearance = 0; // the reference phases' longest, by which the windows open earlier
    ByPhase<uint32_t> overlapArray{}; // the phases that serve a movement of this one

    // phases that a new timing makes lag in mid-barrier: each gives way to its partner once
    uint32_t reserviceLeading = 0;
    ByRing<bool> mRingIsReady{}; // in this tick: its clearance has run

    // For the statistics, in network time
    struct Green {
        bool started = false;
        int32_t startTime = 0;
        sActTermCode code;
    };
    ByPhase<Green> recordPhases{};
    bool bInCycle = false;
    int32_t timeCStart = 0, timeDwell = 0;
};

} // namespace quillon
