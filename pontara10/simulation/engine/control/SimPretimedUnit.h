#pragma once
#include "SimSignalControllerUnit.h"
#include <vector>

namespace quillon {

// A new timing waits until the old one reaches the start of its reference phases; the signals then
// dwell there until the new one has come to its own.
enum eTransState : uint8_t { TS_NONE, TS_TIME_PLAN_CHANGED, TS_ON_PONTARA_POINT };

// Fixed time: what each ring shows follows from the clock alone.
class TPretimedController : public TSignalController {
public:
    TPretimedController(SimContext& context, const TCNode& node);

    SIM_SignalIndicationEnum GetIndicationForLights(int phase, int& duration,
                                                    bool& isNext) const override;
    bool ControllerPedestrianWalkSignal(int phase) const override;
    void GetSigStat(TActStat& state, int node) const override;
    void SetControllerTime(int32_t time) override;
    void BeginInterval(bool bClear) override;
    void IncrementControllerTime() override;
    void WriteControllerHistoryRecord(TTrafHistoryManager& history, bool b3d) const override;
    void ReadControllerHistoryRecord(SIM_HistoryRecordType tag,
                                     std::span<const uint8_t> bytes) override;

    eTransState mTransitionState = TS_NONE;

private:
    void LoadPlanTiming();
    void ComputeIndications(int clock);
    void SetNextPhasesAt(int clock);
    void ChangeOver();

    // The running timing; the plan may hold the next one already.
    struct Phase {
        int id, ring, clearance, allRed;
    };
    std::vector<Phase> mPhases; // that have a split
    ByPhase<int32_t> mPhaseOffsets{}, mPhaseSplits{};
    int32_t mMaxRefPhaseOffset = 0; // where timings change over

    // Of each ring's active phase
    ByRing<SIM_SignalIndicationEnum> mPretimedSignalInd{};
    ByRing<int32_t> mPretimedPhasesDuration{}, mPhaseForceOffTime{}, mPhaseMaxGreenLength{};
};

} // namespace quillon
