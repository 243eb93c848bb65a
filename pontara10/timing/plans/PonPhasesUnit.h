#pragma once
#include "PonEngineTypes.h"
#include <vector>

class TSLaneGroup;
class TSTimePlan;

// A phase with its results for each scenario. Times are tenths of a second.
class TSPhase : public TCPhase {
public:
    void AssignPhase(const TCPhase& source) override;

    TSTimePlan* SPlan() const; // null for a phase on its own
    TCNetwork& SPhaseNet() const { return GetPhaseNet(); }
    int MinSplitAllowed() const { return PhaseYelPlusRedTime() + 20; }
    void UpdatePhaseMaxSplit(); // from the maximum green that a file brought; without one the split
                                // stays

    // Every edit of a phase. Related settings follow, so that greens, walks and splits fit into one
    // another.
    void SetPhaseData(int dat, ePhItem item, bool resetMins = false);

    // Scenario results (PonPhasesUnit_Scenarios.cpp); slots 1 to 5, and 6 for the average
    void SetActPretimed(int scenario);
    int GetActSplit(int scenario) const { return actinfo[scenario].GetSplit(); }
    int GetActGreen(int scenario) const;
    void CalcAvgActGreens();
    // How the phase runs in a scenario. ringStart moves on by its split; answers whether it is
    // served.
    bool SkipGap(int cycle, int scenario, sFlowRecalcs flags, int& ringStart, int pass);
    int ExtendQueueClearTime(int ringStart, int cycle, int pass, int scenario, int split) const;
    struct Demand {
        int queue = 0;    // left over from other cycles, a profile volume
        int vehicles = 0; // an hour
        int calls = 0;    // an hour, with pedestrians
    };
    Demand CallingDemand(int cycle, int scenario) const;

    IndexedArray<TActInfo, 1, 6> actinfo;
    std::vector<TSLaneGroup*> lgListExtend; // whose detectors extend the phase
    std::vector<TSLaneGroup*> lgListCall;   // whose detectors call it
    int16_t mSPhaseDatMaxGreen = 0;         // as set since the last recalculation, 0 for none

private:
    enum eCheck { chMinGreen, chPedestrian, chGreenFromSplit, chSplit };
    using sChecks = EnumSet<eCheck>;
    sChecks FlagMinSplitChecks() const;
    void RunChecks(sChecks checks);
    template <typename Field> bool Store(Field& field, int value, ChangeEnumsSet changes);
    void SetRecall(int value, sChecks& checks);
    void SetLagging(bool lagging);
    TSPhase* Partner() const;
    bool IsSkipped(const Demand& demand, int cycle, int split, int travelTime, int scenario,
                   int recall) const;
    bool IsWalkServed(int cycle, int split, int scenario) const;
    void EndScenarioSplit(TActInfo& info, int ringStart, int recall) const;
};
