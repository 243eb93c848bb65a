#pragma once
#include "HistoryRecords.h"
#include "PonSignalControllerUnit.h"
#include "SimContext.h"
#include "SimTimePlanUnit.h"
#include "Wrapping.h"
#include <iosfwd>

namespace quillon {

class TTrafHistoryManager;

constexpr int kRings = 4;
template <typename T> using ByRing = IndexedArray<T, 1, kRings>;
template <typename T> using ByPhase = IndexedArray<T, 1, kMaxPhaseId>;

constexpr uint32_t PhaseBit(int phase) {
    return 1u << (phase - 1);
}

enum ePedInterval { pedDontWalk, pedWalk, pedFlashingDontWalk };

// What a phase shows at a moment of its split, and since when.
struct MomentOfSplit {
    SIM_SignalIndicationEnum shown;
    int since; // the split's begin
};
MomentOfSplit AtMomentOfSplit(int elapsed, int yellowFrom, int redFrom);

// The state of a running controller, for who shows it. Times are ticks.
struct TActStat {
    bool bActuated = false, bCoordinated = false;
    bool bTrans = false; // on its way to another timing
    int32_t clk10 = 0, cycle = 0;
    uint32_t calls = 0, pedCalls = 0; // see PhaseBit
    ByPhase<int32_t> ciState{};       // the channels of a real controller

    // Of each ring's active phase
    ByRing<int32_t> activePhases{}; // 0 for none
    ByRing<std::string> dirs{};     // "EBTL"
    ByRing<SIM_SignalIndicationEnum> ind{
        {INDICATION_BLANK_RED, INDICATION_BLANK_RED, INDICATION_BLANK_RED, INDICATION_BLANK_RED}};
    ByRing<int32_t> nElapsedTime10{}; // in that indication
    ByRing<int32_t> minGreens{}, maxGreens{}, forceOffs{};
    ByRing<int32_t> gap10s{{-1, -1, -1, -1}}; // -1: none, or gapped out
    ByRing<ePedInterval> pedItvl{};
    ByRing<int32_t> pedTime10{}; // that is left of it
    ByRing<SIM_RecallTypeEnum> recalls{};

    void SetPedestrianTime(int ring, int elapsed, int walk, int dontWalk); // since the walk began
};

// Runs the signals of one timing plan. All nodes of the plan share it and ask it for indications;
// only the first of them passes on ticks, intervals, records and statistics, so that each happens
// once. Times are ticks of a tenth of a second.
class TSignalController : public ::TSignalController {
public:
    TSignalController(SimContext& context, const TCNode& node);

    // `duration` is that of the indication so far. `isNext` is set, and never cleared, when the
    // phase comes next in its ring.
    SIM_SignalIndicationEnum GetIndicationForLights(int phase, int& duration,
                                                    bool& isNext) const override = 0;
    virtual SIM_SignalIndicationEnum GetIndicationForVehicles(int phase, int& duration,
                                                              bool& isNext) const {
        return GetIndicationForLights(phase, duration, isNext);
    }
    bool ControllerPedestrianWalkSignal(int phase) const override = 0;
    virtual void GetSigStat(TActStat& state, int node) const = 0;

    // to what the plan gives at this network time
    void SetControllerTime(int32_t time) override = 0;
    virtual void BeginInterval(bool bClear) = 0; // `bClear`: a run begins
    virtual void IncrementControllerTime() = 0;
    virtual void EndInterval() {}

    // Nothing goes into the 3D graphics file. A record of another kind, or with a value that can't
    // be, is ignored.
    virtual void WriteControllerHistoryRecord(TTrafHistoryManager& history, bool b3d) const = 0;
    virtual void ReadControllerHistoryRecord(SIM_HistoryRecordType tag,
                                             std::span<const uint8_t> bytes) = 0;

    // See TActStatistics; only actuated controllers have any.
    virtual void WriteStats(std::ostream&) const {}
    virtual void WriteStatsTail(std::ostream&) const {}
    virtual void ReadStats(std::istream&, int /*run*/) {}
    virtual void ReadStatsTail(std::istream&, int /*run*/) {}
    virtual void AverageRuns(int /*runs*/) {}

    virtual TActuatedController* AsActuated() { return nullptr; }
    // holds a serial port, which its end gives back
    virtual bool UsesTestBox() const { return false; }
    TQuillonSTimePlan& Plan() const { return *mPlan; }
    int OwningNode() const { return mSignalControllerNodeIds[0]; }

    IndexedArray<int32_t, 0, 7> mSignalControllerNodeIds{};
    int32_t mControllerNodeNumber = 0;
    int32_t mSignalControllerCycle = 0;
    int32_t mControllerCycleTime = 0; // the clock, within the cycle
    ByRing<int32_t> mActivePhase{};   // 0 for none
    ByRing<int32_t> mNextPhase{};     // 0 while it is not decided

protected:
    int InCycle(int time) const { return ModCycle(time, mSignalControllerCycle); }
    bool HasPhase(int phase) const; // of any number; only one with a place in a ring can run
    // Whatever a damaged file holds, times stay within what records and sums can take.
    static int16_t Limited(int time) {
        return static_cast<int16_t>(std::clamp(time, -32768, 32767));
    }

    SimContext& sim;

private:
    const std::shared_ptr<TQuillonSTimePlan> mPlan; // stays while the network is read anew
};

// A new one of the kind that the plan of this, its first node, asks for.
std::shared_ptr<::TSignalController> MakeSignalController(SimContext& context, TCNode& node);

} // namespace quillon
