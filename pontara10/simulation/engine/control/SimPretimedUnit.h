#pragma once
#include "SimSignalControllerUnit.h"
#include <vector>

namespace quillon {

// A new timing waits until the old one reaches the start of its reference phases. The greens then
// rest until the new one shows its own. Any other green ends with its clearance first.
enum eTransState : uint8_t { TS_NONE, TS_TIME_PLAN_CHANGED, TS_ON_PONTARA_POINT };

// Fixed time: but for a change of timing, what each ring shows follows from the clock alone.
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
    struct Moment { // of a ring in the running timing
        int phase = 0, next = 0;
        SIM_SignalIndicationEnum shown = INDICATION_BLANK_RED;
        int duration = 0, greenLeft = 0;
        int forceOff = 0, maxGreen = 0;
    };
    void LoadPlanTiming();
    ByRing<Moment> MomentsAt(int clock) const;
    void TakeNewTiming();
    bool ReferencePhasesAreGreen(const ByRing<Moment>& planned) const;
    void Show(int ring, const Moment& moment);
    void Follow(const ByRing<Moment>& planned);
    bool KeepsPhase(int ring, const Moment& planned);
    bool MayBegin(const Moment& planned) const;
    bool HasMinimumAhead(const Moment& planned) const;
    void Rest(int ring);
    bool EndPhase(int ring);

    // The running timing; the plan may hold the next one already.
    struct Phase {
        int id, ring, clearance, allRed;
    };
    std::vector<Phase> mPhases; // that have a split
    ByPhase<int32_t> mPhaseOffsets{}, mPhaseSplits{};
    int32_t mMaxRefPhaseOffset = 0; // where timings change over
    int32_t mLongestClearance = 0;

    // Of each ring's active phase
    ByRing<SIM_SignalIndicationEnum> mPretimedSignalInd{};
    ByRing<int32_t> mPretimedPhasesDuration{}, mPhaseForceOffTime{}, mPhaseMaxGreenLength{};
};

} // namespace quillon
