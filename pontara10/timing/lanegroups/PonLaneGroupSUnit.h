#pragma once
#include "PonGreenFlowPatternUnit.h"
#include "PonInpFlowUnit.h"
#include "PonLaneGroupResults.h"
#include "PonLaneGroupUnit.h"
#include "PonMOECalcUnit.h"
#include "PonQueueCounterUnit.h"
#include <array>
#include <vector>

class SIM_ReportRows;
class TErrorCheckBase;
class TSApproach;
class TSSignal;
class TSTimePlan;

// A lane group with everything that the calculation finds about it: the phases that serve it, its
// saturation flows, the platoons that arrive and leave in every scenario, queues, delays and what
// congestion takes away.
//
// Where s stands, it is a scenario 1 to 5; pass is a flow pass 1 to 4.
class TSLaneGroup : public TCLaneGroup,
                    public LaneGroupFlows,
                    public LaneGroupICU,
                    public LaneGroupUnsignalised,
                    public LaneGroupHCM {
public:
    void CreateB(TBaseClass* ownerApproach, int movement, TCNetwork& net) override;
    void CreateFromFile(RecordReader& reader, int size) override;
    void clear() override;
    void Assign(TCApproach& owner, const TCLaneGroup& source) override;
    void SetData(int value, eLGItem item) override;

    TCNetwork& GetLaneGroupNet() const { return LaneGroupNet(); }
    TSApproach& SLaneGroupSApproach() const;
    TSSignal* Signal() const;  // null at other nodes
    TSTimePlan* SPlan() const; // the signal's
    // that of the opposing flow whose movement leads to this approach; null for none
    TSLaneGroup* OpposingGroup() const;
    bool RunsWith(const TCLaneGroup& other) const; // by their first phases

    // ---- movement, volumes (PonLaneGroupSUnit.cpp; SetData in PonLaneGroupSUnit_Edits.cpp) ----
    void SetWeightFactor(int fact, int d);
    double AssignedLeftVolumeProportion(TSLaneGroup*& assign_left_lg) const;
    bool IsPermMovement() const;
    bool IsProtMovement() const;
    int meteredVolume(int perc, int phfx, int cyc10, bool& bMeter) const;
    void IsConstrained();

    // ---- saturation flows (PonLaneGroupSUnit_Saturation.cpp) ----
    void SetControlPhaseIds();
    void CalcAdjustedSat(int stage);
    bool GivesWay() const;     // to opposing traffic
    bool WaitsForGaps() const; // then its flow depends on the greens
    double EstimatedSharedLeftTurnFactor() const;
    double CalcLeftFactor(SIM_ReportRows* asa, bool bDoRept, double assign_left_vol_prop,
                          bool bHCM);
    // pm 2: both kinds
    void MakePhaseArrayHCM(TGreenFlowPattern& grn, int pm, bool bEffective, bool bSats,
                           int s = kAveraged) const;
    void MakePhaseArray(TGreenFlowPattern& grn, int pm, bool bEffective) const;

    // ---- HCM 2000 (PonLaneGroupSUnit_HCM.cpp) ----
    void CalcHCMSat();
    void Calc_PedBike(double pLT, double pRT, bool bHCM);
    void CalcHCM_PF();
    void CalcLaneGroupHCMDelay();

    // ---- phases, splits (PonLaneGroupSUnit_Splits.cpp) ----
    void UpdateLGPhases();
    void AddLGPhase(int phase, SIM_ProtPermPhaseType kind, int satFlow);
    void GetSplitReqd(TSplitReq& spltReq, int pass);
    struct CriticalTransition {
        int time = 0;
        double maxVS = 0;
        int lost = 0;
        TSLaneGroup* group = nullptr;
        int kind = 0; // SIM_PROTECTED or SIM_PERMITTED
    };
    void calcVSRatios(std::vector<CriticalTransition>& transitions);
    int CheckForDefactoLane(bool& bLeft, bool& bRight); // v/c in percent
    void CalcICUTimes();                                // PonLaneGroupSUnit_ICU.cpp

    // ---- greens, arrivals, departures (PonLaneGroupSUnit_Flows.cpp) ----
    void MakeGreenArray(TGreenFlowPattern& grn) const; // fixed time
    void MakeGreenArrayAct(TGreenFlowPattern& grn, int s, SIM_RecallTypeEnum recall) const;
    void MakeGreenArrayTS(TGreenFlowPattern& grn, int s, bool bLeft) const;
    void MakeGreenArrayMD(TGreenFlowPattern& grn) const;
    void BuildOtherGreens(int cyc, int s, int ph, int pass, TGreenFlowPattern& grn) const;
    int capForPhase(int p) const;
    void GetArrivals(int cyc10, int s, int pass, TFlowPattern& arrFlows) const;
    void GetArrivalSats(int cyc10, int s, int pass, TFlowPattern& sats) const;
    bool SetDeparts(int cyc, TSSignal& signal, int s, int pass);

    // ---- queues (PonLaneGroupSUnit_Queues.cpp) ----
    // Runs arrivals through a green. dep may be null; waiting is the queue at the start, if queues
    // are evaluated, and at the end. Delay in vehicle-seconds an hour.
    void RouteThrough(const TFlowPattern& arr, const TGreenFlowPattern& grn, TFlowPattern* dep,
                      bool countStops, bool evalQueues, int& delay, int& stops, int& waiting,
                      TQueueInfo& qi) const;
    struct QueueLengths {
        // 50th and 95th percentile; negative when the cycle does not clear them
        IndexedArray<int32_t, 0, 1> maxQueues{};
        bool metered = false;
    };
    QueueLengths CalcQueueInfo(bool bDisconnect, bool bNotCalced);
    void CalcOverQueues();
    void PercentileVolumes(int cycle);
    void CalcCongBlock(int s, int pass, const TFlowPattern& arrFlows,
                       const TGreenFlowPattern& green, const TInpFlow& inputs, TQueueInfo& qi,
                       int offset);

    // ---- congestion (PonLaneGroupSUnit_Congestion.cpp) ----
    int calcCongestion(const TGreenFlowPattern& green, int s, int pass, int typ, TFlowPattern* blk);
    void calcCongestionWrap();
    void GetCapCycGr(int& cap, int& cyc, double& gr) const;
    int BlockingReducedCap(TSLaneGroup*& lngrp) const;
    void BlockingInfo(TBlockingInfo& bi) const;
    void blockingDelay(); // sets blockDelay
    DirectionEnum StoreBlockedBy() const;
    void GetBlockingTime(int typ, int s, TFlowPattern& blk); // 1 starvation, 2 storage, 3 spillback
    void blockingErrors(TErrorCheckBase& el);

    // ---- ratios, delays, measures (PonLaneGroupSUnit_Delays.cpp) ----
    void CalcVCRatio(DelayInfo& di) const;
    void CalcVCRatioAct(DelayInfo& di) const;
    void CalcLGDelays(DelayInfo& di);
    void GetMOEInfo(int s, sGetDelayopts opts, TMOEInfo& mi); // s 0 to 5
    void CalcMOEs();
    void GetDelay2(double& capTot, double& dp2Tot, double& stop2, bool bNotCalced) const;
    double del2(double x, double cap) const;
    double QuickDelay2(int vol, int cap, int g10, int cyc10) const;
    int GetGrCap() const;
    void UpdateMoeReportInfo(TMOEReportInfo& info, bool bDisconnect, bool bCalced);
    std::string GetMovementString(DirectionEnum aDirection) const; // "NBL"
    std::string GetDirectionString() const; // "LT", the movements that it carries

    DepartureProfiles depFlows;
    TFlowPattern mLaneGroupArrivalFlows;
    TInpFlow inpFlow;

private:
    // Runs a step of the calculation. A lane group that fails is reported, once until its next
    // recalculation, and stops no other.
    template <typename Step> bool Calculate(Step step) {
        try {
            step();
            return true;
        } catch (const std::exception& error) {
            ReportFailure(error);
            return false;
        }
    }
    void ReportFailure(const std::exception& error);
    bool failureReported = false;

    void FindConstraint();
    void FindOverflow();
    void FindSplitRequirement(TSplitReq& spltReq, int pass) const;
    void FindQueueLengths(QueueLengths& lengths, bool bDisconnect, bool bNotCalced) const;
    void FindDelays(DelayInfo& di);
    void FindReportMeasures(TMOEReportInfo& info, bool bDisconnect, bool bCalced);
    void FindSaturationFlows(bool hcm, bool estimated);
    void FindDepartures(int cyc, TSSignal& signal, int s, int pass);
    void ForgetCongestion(int s);
    void FindMeasures(int volume);
    void FindHCMDelay();
    int CalcStarvation(const TGreenFlowPattern& green, int s, int pass, TFlowPattern* blk);
    int CalcSpillback(const TGreenFlowPattern& green, int s, int pass, TFlowPattern* blk);
    void SweepOffsets(TGreenFlowPattern green, int s, int pass, const TInpFlow& inputs,
                      TQueueInfo& queue, TFlowPattern* blk);
};

// What a lane group holds before volumes, lanes or timings are tried out on it.
struct LaneGroupState {
    explicit LaneGroupState(const TSLaneGroup& group);
    void RestoreTo(TSLaneGroup& group) const;

    LaneGroupBlock block;
    LaneGroupFlows flows;
    LaneGroupHCM hcm;
    int32_t receivingLanes;
    std::array<double, 6> factors;
};

// Leaves no trace of what is tried out while it lives.
struct LaneGroupTrial {
    explicit LaneGroupTrial(TSLaneGroup& g) : group(g), before(g) {}
    ~LaneGroupTrial() { before.RestoreTo(group); }
    TSLaneGroup& group;
    const LaneGroupState before;
};

// Trial values of a lane group's free flow end with the scope.
class FreeFlowInstead {
public:
    FreeFlowInstead(TSLaneGroup& a_group, int rate)
        : group(a_group), former(a_group.mLGFreeSatFlowRate) {
        group.mLGFreeSatFlowRate = rate;
    }
    ~FreeFlowInstead() { group.mLGFreeSatFlowRate = former; }
    FreeFlowInstead(const FreeFlowInstead&) = delete;
    FreeFlowInstead& operator=(const FreeFlowInstead&) = delete;

private:
    TSLaneGroup& group;
    int former;
};
