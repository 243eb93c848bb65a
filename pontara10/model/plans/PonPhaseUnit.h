#pragma once
#include "PonBaseUnit.h"
#include "PonTimingBlocks.h"

enum eTermCode {
    tcSkip,
    tcMin,
    tcGap,
    tcSimGap,
    tcHold,
    tcMax,
    tcPed,
    tcMaxRecall,
    tcDwell,
    tcCoordinated
};

// How a phase ran in one evaluated cycle, tenths of a second.
struct TActInfo {
    bool bSkip = false, bWalk = false;
    int32_t mActInfoPhaseOffset = 0, mQueueClear10 = 0, nGapTime10 = 0, nUnusedTime10 = 0,
            nDwellTime10 = 0;
    int32_t nActualSplit10 = 0;
    eTermCode tcTermCode = tcSkip;

    void clear(); // the last three stay
    int GetSplit() const { return bSkip ? 0 : nActualSplit10; }
};

// One phase 1..32 of a plan. Times are tenths of a second.
class TCPhase : public TBaseClass, public PhaseBlock {
public:
    eObjType objectType() const override { return OT_PHASE; }
    std::span<std::byte> Block() override { return BytesOf<PhaseBlock>(*this); }
    // The plan owns its phases: create them through TCTimePlan::CreateNewPhase.
    void CreateB(TBaseClass* plan, int id, TCNetwork& net) override;
    void CreateSimple(TCNetwork& net); // without a plan
    void CreateFromFile(RecordReader& reader, int size) override;
    void Install(std::unique_ptr<TBaseClass> self, RecordReader& reader) override;
    void clear() override;
    virtual void AssignPhase(const TCPhase& source);
    void LeaveNetwork() { mPhaseNet = nullptr; }

    TCTimePlan* PhasePlan() const { return mPhaseTimePlan; }
    TCNetwork& GetPhaseNet() const { return *mPhaseNet; }
    void SetMins();
    int GetGreen() const { return maxSplit - PhaseYelPlusRedTime(); }
    int PhaseYelPlusRedTime() const { return mPhaseYellowTime + mPhaseAllRedtime; }
    int GetExtendedSplitFinishTime() const;

    static const char* RecallName(int recall); // "None", "Min", "Ped", "Max", "C-Max", "C-Min"

protected:
    TCTimePlan* mPhaseTimePlan = nullptr;
    TCNetwork* mPhaseNet = nullptr;
};
