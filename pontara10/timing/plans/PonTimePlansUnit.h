#pragma once
#include "NodesRead.h"
#include "PonEngineTypes.h"
#include "PonPhasesUnit.h"
#include "PonTimePlanUnit.h"
#include <memory>
#include <vector>

class TErrorCheckBase;
class TSLaneGroup;
class TSSignal;

// What the calculation finds about a plan. A copy of the plan carries it along.
struct TimePlanResults {
    IndexedArray<int32_t, 1, 6> actCycles{}; // of each scenario; 6 of the averaged timing
    IndexedArray<int32_t, 1, kScenarios> DwellTime10{};
    bool bNeedsNC = false;               // the natural cycle is out of date
    NodesRead mFactorsRead, mInputsRead; // by RecalcIntFactors and FindInputs
    // The phases in use, packed: [barrier][ring][position]
    IndexedArray<IndexedArray<IndexedArray<int32_t, 1, 4>, 1, 4>, 1, 4>
        mDynamicBarrierRingPosPhases{};
    IndexedArray<int32_t, 1, kMaxPhaseId> dynPhPosn{}; // a phase's position there, 0 for none
    IndexedArray<int32_t, 1, 4> dynRefPhase{};         // by ring
    IndexedArray<bool, 1, kMaxPhaseId> bIsRefPhase{};
};

// The timing of up to eight signals with all that turns splits into a running signal: start times
// around rings and barriers, offsets, the scenarios of actuated control, optimised splits and the
// natural cycle.
class TSTimePlan : public TCTimePlan, public TimePlanResults {
public:
    void Assign(TCNetwork& owner, const TCTimePlan& source) override;

    TSPhase* GetPhaseObject(int phase) const {
        return static_cast<TSPhase*>(GetCPhaseObject(phase));
    }
    int DynamicPhaseId(int barrier, int ring, int position) const {
        return mDynamicBarrierRingPosPhases[barrier][ring][position];
    }
    int LastPhaseOf(int barrier, int ring) const; // 0 for none
    std::vector<TSSignal*> Signals() const;
    // All lane groups of all its nodes that carry volume.
    std::vector<TSLaneGroup*> LoadedLaneGroups() const;

    // Phases, start times and offset
    bool AddRemovePhases();
    void setDynPhases();
    void SetCYcle();
    int GetRefPhaseOld() const; // 206 for phases 2 and 6
    int GetRefOffset(bool actuated) const;
    int GetMinCycle() const;
    int GetMaxSplit(const SIM_PhaseIdsBlock& prot, const SIM_PhaseIdsBlock& perm) const;
    void SetOffsetForInt(int time);
    void IncreaseTimePlanOffset(int change, bool inRecalculation);
    void UpdateMaxSplit();                      // from the maximum greens that a file brought
    void ForgetFileInput();                     // once it has been applied, later edits count
    void TakeFileInput(const TSTimePlan& from); // a copy begins without

    // Edits (PonTimePlansUnit_Edits.cpp)
    void SetTimePlanData(int dat, SIM_DataTypeEnum item);
    void SetTimePlan(const TimePlanInput& input) override;
    void UpdateTimePlanControllerType(bool coordinated);
    void Adopt(int nodeId); // the node shares this plan from now on
    struct SplitLimits {
        int min, max;
        int minBarrier; // below it the barrier stays where it is
    };
    SplitLimits GetMinMaxSplit(int phase) const;
    void SetSingleSplit(int phase, int split, bool keepOffset);

    // Recalculation (PonTimePlansUnit_Scenarios.cpp), stage 1 to 3: 1 and 2 prepare splits, 3 is
    // the full one
    void RecalcIntFactors(int stage);
    void SetTimePlanNodesNeedToRecalc();
    void RecalcFloatDeparts();
    void FindInputs(); // where the arrivals of its signals come from

    // The scenarios of actuated control (same file)
    void FindPhaseLgLists();
    void calcOverQueues();
    void SkipGapWrapper();
    void RunScenarios();
    void MatchGreensAndFlows();
    void SkipGap(int pass, sFlowRecalcs flags, int cycle, int scenario);
    int GetYieldPoint(int phase) const;
    void DwellTimeAdjust(int scenario);
    int GetDwellTime(int scenario, int& start) const;
    void CalcAvgActGreens();
    int GetAvarageActCycle() const;
    double findMaxVC(); // 9999 when a lane group has no capacity

    // Split optimisation (PonTimePlansUnit_Splits.cpp); answers 2 to 5, the highest scenario whose
    // needs fit
    int OptimizeSplits(int cycle); // 0: the present one
    void GetSplitRequirements(TSplitReq& requirements, int iteration);
    int AllocateSplits(int iteration);
    static int CycleTargetPercentile(int cycle);
    void CalcNaturalCyc();

    // Lead and lag (PonTimePlansUnit_LeadLag.cpp)
    bool IsImproveable(bool phasesOptimised, int& swappable, int& fixed) const;
    bool IsOptable(bool phaseOrder) const;
    void BuildSwapPhaseRecord(TTimePlanSwapPhaseRecord& record, bool phaseOrder, bool force) const;
    bool SwapToLLCombo(TTimePlanSwapPhaseRecord& record, int combination, bool recalculate,
                       uint32_t& phaseSet);
    void ReportPhaseChanges(uint32_t phaseSet, TErrorCheckBase& log) const;

    // What a file brought, until the recalculation that ends its reading
    int32_t mDesiredOffset = -1;
    int mPhaseWithStart = 0; // else it keeps the start that the file gave it
    bool mSequenceIsStored = false;

private:
    friend class RingWalk;
    friend class SplitAllocation;
    bool MayOrderPhases() const;
    void SetAutoPhaseSequence();
    void ChooseReference(std::span<const int> phases);
    void FindReferencePhases();
    int NextBarrier(int barrier) const;
};
