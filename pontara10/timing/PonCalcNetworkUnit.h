#pragma once
#include "PonEngineTypes.h"
#include "PonMOECalcUnit.h"
#include "PonNetworkUnit.h"
#include "Progress.h"
#include <functional>
#include <memory>

class TSLaneGroup;
class TSTimePlan;

// Calculation-side objects for every kind of record.
const ObjClasses& CalculationClasses();

// What an optimisation keeps of a lane group beside its measures of effectiveness.
struct TNonMOEData {
    int32_t LGTotalVolume = 0;
    std::string ZoneName, Queue50, Queue95, Queue50Note, Queue95Note;
    double ActEffGr = 0, TotalSplit = 0; // seconds
    std::string ProtPhase, PermPhase;
    double WeightValue = 1;
    int32_t nLanes = 0;
    double TotalDelayVPS = 0; // seconds a vehicle
};

using TOptMOEData = TMOEReportInfo; // the database keeps every one of them

// Takes in what a candidate cycle gives, lane group by lane group: the database of an optimisation.
class IOptimisationRecords {
public:
    virtual ~IOptimisationRecords() = default;
    struct Place {
        int cycle, node, approach;
        std::string movement; // "LT": what the lane group carries
    };
    virtual void MOENetInfo(const Place& place, const TOptMOEData& measures,
                            const TNonMOEData& more) = 0;
    virtual void SetTimingFilter() {}
    virtual void WriteTimingData() {}
};

enum SIM_NetOptimizationState { ioOff, ioIncr, ioOpt };

// How deep transactions are nested. Several networks share one where an edit spans them.
struct TransDepth {
    int level = 0;
    unsigned epoch = 0; // grows when every level was closed by force
};

// A network that calculates itself: the end of its outermost transaction recalculates what the
// edits have touched. It has no undo and no windows; the editor's network adds them through the
// protected hooks.
class TCalcNetwork : public TCNetwork {
public:
    explicit TCalcNetwork(INetworkHost& host = SilentHost(),
                          std::shared_ptr<TransDepth> depth = std::make_shared<TransDepth>());

    void BeginTrans(bool undo) override;
    void EndTrans(EFlags how) override;
    void AbandonTrans() override;
    unsigned TransEpoch() const override { return mDepth->epoch; }
    int GetTimesIn() const { return mDepth->level; }
    void AddToNetworkCurChanges(NetworkChangeEnumsSet changes) override {
        mNetworkCurChanges += changes;
    }
    void copyData(const TCNetwork& source) override;

    void RecalculateNetwork(bool flows);
    void SettleLinks(); // gives nodes whose links came or went their kind and their lane groups;
                        // the recalculation does it, too
    void RecalcFlows();
    void CalcNatCycs(int node);          // 0 for all
    void CalcNetMOEs(int node) override; // 0 for all

    // "LT", the movements that it carries
    static std::string BuildLaneMovementStr(const TSLaneGroup& lngrp);

    // PonCalcNetworkUnit_Moe.cpp: the measures of one candidate cycle, in total, by zone and by
    // intersection. Zones as in NodeInZone.
    void CalculateMOENetInfo(TCicleOptimizationMOEInfo& moe, int cycle, const std::string& zones,
                             IOptimisationRecords& records,
                             const std::function<void(const TProgressInfo&)>& progress);

    // Offsets of the signals at this cycle, measured from a master (0: find one).
    virtual void AdjustOffsets2(int /*cycle*/, int /*master*/, bool /*inRecalculation*/) {}
    virtual void AdjustAllCycleOffsets(bool /*inRecalculation*/) {}

    NetworkChangeEnumsSet mNetworkCurChanges;   // of the open transaction
    NetworkChangeEnumsSet mNetworkChangedFlags; // since the outermost one began
    SIM_NetOptimizationState mNetOptimizationState = ioOff;
    OptRunState mOptRun;

protected:
    virtual void BeginUndoRecord() {}
    virtual void EndUndoRecord() {}
    // All that the transaction stores is stored. An edit announces its nodes; a recalculation or a
    // failure may have changed any.
    virtual void Settled(bool /*anywhere*/) {}
    virtual void UpdateViews() {}           // while the change flags still stand
    virtual void LGCleanUp(int /*node*/) {} // after links came or went

    NodeChanges mResultChanges; // what leaves the signals, and how long they let it wait

private:
    struct Piece;
    std::vector<Piece> FindStale(bool all);
    void RefreshLegs(const std::vector<Piece>& stale);
    void Calculate(std::vector<Piece>& stale);
    void SettleTiming(const Piece& piece);
    void ReferenceOffsets(bool settingsChanged);
    void HandOverChanges(TCNode& node);
    void CalcODFlows();

    std::shared_ptr<TransDepth> mDepth;
    int mRefreshes = 0; // under way, one inside another
};

inline TCalcNetwork& CalcNetwork(TCNetwork& net) {
    return static_cast<TCalcNetwork&>(net);
}

// What cannot be calculated is reported and stops nothing else.
void ReportNotCalculated(const std::string& what, const std::exception& error);
