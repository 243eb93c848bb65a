#pragma once
#include "PonApproachsUnit.h"
#include "PonEngineTypes.h"
#include "PonNodeUnit.h"
#include "PonSigIntervalsUnit.h"
#include "PonTimePlansUnit.h"

class TErrorCheckBase;

// Intersection capacity utilisation, seconds of the reference cycle; 9999 for a time that cannot be
// met.
struct IntersectionICU {
    template <typename T> using ByApproach = IndexedArray<T, 1, 9>;
    // [approach][movement 5, 6]
    template <typename T> using ByRightTurn = IndexedArray<IndexedArray<T, 5, 6>, 1, 9>;

    ByApproach<double> ICUSplitTime{}, ICUProtTime{}, ICUPermTime{}, ICUDirTime{};
    double ICUCombined = 0;
    ByRightTurn<int32_t> ICUCrossThruDir{};
    ByRightTurn<uint8_t> ICUCrossThruLG{};
    ByRightTurn<double> ICUCrossThruRef{};
    ByRightTurn<int32_t> ICUOnLeftDir{};
    ByRightTurn<uint8_t> ICUOnLeftLG{};
    ByRightTurn<double> ICUOnLeftRef{};
    ByRightTurn<double> ICURightTimeSum{};
    double ICUTotal = 0; // a ratio; 99.99 when there is no time for it

    int32_t ICUDiamondI = 0; // the other signal of a diamond interchange
    // the inner link, then where its left, through and right turns lead
    IndexedArray<int32_t, 0, 3> ICUDiamondD{};
    double ICUDIso1 = 0, ICUDIso2 = 0, ICUDArt = 0, ICUDRamp = 0, ICUDIso = 0, ICUDLeading = 0,
           ICUDLagging = 0;
    bool ICUDLaggingAllowed = false, ICUDLeadLagAllowed = false;
    double icuTravelTime = 0, icuStoreTh = 0, icuStoreLt = 0, icuVStoreTh = 0, icuVStoreLt = 0,
           icuVStoreOff = 0;
};

// A signal with its side of the calculation. The plan drives it; see TSTimePlan::RecalcIntFactors.
class TSSignal : public TCSignal, public IntersectionICU {
public:
    void clear() override;
    void Assign(TCNetwork& owner, const TCNode& source) override;
    std::string NodeZoneName() const override; // that of the plan's first node
    void SetNodeData(int value, SIM_DataTypeEnum item) override;
    void RecalcStage1(int stage) override;
    void RecalcStage2(int stage) override;

    TSTimePlan* SPlan() const { return static_cast<TSTimePlan*>(Plan()); }
    // outside 1 to 9, 1 to 6 a RangeError
    TSLaneGroup* GetSSignalLaneGroup(int approach, int movement) const;
    void UpdateNodeLGPhases();

    // Departures and measures
    void SetDeparts(sFlowRecalcs flags, int pass);
    void ListUpstreamSignals(); // once the inputs of its lane groups are known
    bool neighborNeedsRecalc() const;
    void SetNeedsMOE() {
        mSignal_NeedsMOE = true;
        ++mSignal_ResultsAge;
        mKeptDelay.reset();
    }
    void CalcNodeMOEs();

    // Phasing as a whole (PonNodeSUnit_Phasing.cpp)
    void CalcSigIntervals(TSigIntervals& intervals, bool actuated) const;
    struct PrimePhase {
        int phase = 0; // 0 for none
        bool single = true;
    };
    // approach 10: pedestrian phases, 11: hold phases
    PrimePhase GetPrimePhaseId(int approach, int movement) const;
    bool PhaseConflicts(int phase, SIM_ProtPermPhaseType use, int approach, int movement) const;
    bool PhaseBlockConflicts(std::span<const int32_t> phases, SIM_ProtPermPhaseType use,
                             int approach, int movement) const;
    void SwitchMainStreetOrientation(int orientation); // 0 north-south, 1 east-west
    using PhaseMapping = IndexedArray<IndexedArray<SIM_ControlPhaseIds, 1, 6>, 1, 9>;
    void ApplyPhaseMapping(PhaseMapping mapping);

    // Delays (PonNodeSUnit_Delays.cpp)
    int CalcSignalNodeDelay() const;
    void GetIntLOS(double& delay, std::string& los);
    double KeptDelay(); // that delay, found anew only when the results have changed: for labels on
                        // all signals
    int RememberDelays();
    int CountDelays() const;
    void ReportDelayImprovement(TErrorCheckBase& log) const;
    void CalcHCMDelay();
    void HCMfindCritVCs();
    int HCMLostTime() const;

    // Greens and turns on red (PonNodeSUnit_Greens.cpp)
    void MakeGreenArray(int approach, int movement, TGreenFlowPattern& grn) const;
    void AddGreenFlow(TGreenFlowPattern& grn, int approach, int movement, int slot, int lost10,
                      bool unitRates) const;
    void AddGreenFlowAct(TGreenFlowPattern& grn, int approach, int movement, int slot, int rate,
                         int lost10, int s, SIM_RecallTypeEnum recall) const;
    void CalcNodeRTORCap();
    void CalcLGRTORSat(int approach, int movement);

    std::vector<int> mUpstreamSignals; // whose platoons arrive here
    NodesRead mMeasuresRead;           // by CalcNodeMOEs
    bool mSignal_NeedsMOE = false;
    unsigned mSignal_ResultsAge = 0; // tells whoever shows results whether they have changed
    bool mSignal_NeedsRecalc = false;
    std::optional<double> mKeptDelay;
    double mSignal_HCM_Delay = 0; // seconds a vehicle; -1 when a lane group has none
    double mSignal_HCM_Cycle = 0; // seconds
    double mSignal_HCM_Lost = 0;  // seconds
    double mSignal_HCM_SumVS = 0;
    std::unique_ptr<INodeResults> mHCM2010, mHCM6th; // of the last analysis
};

class TSUnsig : public TCUnsig, public IntersectionICU {};

inline TSSignal* AsSignal(TCNode* node) {
    return node && node->IsSignal() ? static_cast<TSSignal*>(node) : nullptr;
}

// Adjusted flows of an intersection without a plan.
void CalcIntersectionAdjustedFlows(TCIntersection& intersection);

// Capacity utilisation of a signal or an unsignalised intersection (PonNodeSUnit_ICU.cpp)
IntersectionICU* ICUOf(TCNode& node); // null for other nodes
void CalcIntersectionICU(TCNode& intersection);
char ICULevelOfService(double icu);
char UnsigLOSByDelay(double seconds); // of stop-controlled movements and intersections
