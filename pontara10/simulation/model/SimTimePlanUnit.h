#pragma once
#include "PonEngineTypes.h"
#include "PonTimePlanUnit.h"
#include "SimNames.h"

namespace quillon {

class TQuillonSPhase : public TCPhase {
public:
    DataSum CheckSum() const;
};

// A timing plan that a timing file may change between the intervals of a run, and that can go back
// to what was loaded. Times are tenths of a second.
class TQuillonSTimePlan : public TCTimePlan {
public:
    TQuillonSPhase* GetPhase(int phase) const {
        return static_cast<TQuillonSPhase*>(GetCPhaseObject(phase));
    }
    DataSum CheckSum() const;

    // The plan holds the new timing at once; a running controller works from its own copy until it
    // has changed over.
    void SetTimePlan(const TimePlanInput& input) override;
    void SetNoNextTimePlan() { mNextTimePlanIsSet = mNextTimePlanIsChanged = false; }
    bool NextTimePlanChanged() const { return mNextTimePlanIsSet && mNextTimePlanIsChanged; }

    // from 0, barrier by barrier; the cycle follows the phases
    void LayOutPhases(const std::string& logKind);
    void ShiftPhaseOffsets(int shift);

    void BackStore();
    void RestoreBack();

    bool mNextTimePlanIsSet = false;     // the coming interval has a timing from the file
    bool mNextTimePlanIsChanged = false; // which differs from the running one

private:
    void TakeSplit(int phase, const TimePlanInput& input);

    SIM_ControlTypeEnum ControlTypeBackStore = PRETIMED_CONTROLLER_TYPE;
    int32_t cycleBackStore = 0;
    eRefPos RefPosBackStore = refGreen;
    decltype(TimePlanBlock::mRingsRefPhaseIds) refPhasesBackStore{};
    BarRingPosPhases phaseSeqBackStore{};
    IndexedArray<int32_t, 1, kMaxPhaseId> phPosnBackStore{}, SplitBackStore{}, startBackStore{},
        mSavedExtendedSplit{};
};

} // namespace quillon
