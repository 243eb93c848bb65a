#pragma once
#include "PonArrivalUnit.h"
#include "PonEngineTypes.h"

class TCApproach;
class TCLaneGroup;
class TCNetwork;
class TCNode;
class TSLaneGroup;

// The flow of a scenario, where `volume` is that of the whole hour.
int ScenarioVolume(int volume, int s, int cycle10);

constexpr int kDensestArrivals = 2; // times the average flow

// Where the vehicles of one movement come from and when they arrive: the upstream movements that
// feed its link, each with its share and travel time. Entry 0 is what cannot be traced; it arrives
// evenly over the cycle.
class TInpFlow {
public:
    static constexpr int kMaxInputs = 15;

    TInpFlow() = default;
    explicit TInpFlow(TCNetwork& a_net) : net(&a_net) {}

    int numFlows() const { return nUsed; } // entry 0 counts
    TSLaneGroup* GetLGInp(int n) const;    // 1 to 15

    // cycFilter: a cycle (only signals that are coordinated with it are traced), minus the first
    // node of an actuated plan (only its own signals), or 0 for all.
    void FindInputs(TCNetwork& a_net, int cycFilter, TCApproach& app, int lg);
    void FilterInputs(TCNetwork& a_net, int upCycle10, bool upActuated, int s);

    // The arrivals of `vol` vehicles an hour, from the departures upstream after the given pass.
    void GetArrivalFlow(int vol, int s, int cyc10, TFlowPattern& arrv, bool doubleAllowed,
                        bool adjVol, int pass) const;
    // The same as if everybody upstream left at saturation flow throughout the green. Who is not
    // coordinated, or can't be traced, comes in groups as well.
    void GetArrivalSats(int vol, int s, int cyc10, TFlowPattern& arrv, int pass) const;

    TCNode* FindMax(TCNetwork& a_net, bool& upActuated) const; // the node of the largest input
    double FindHCMI() const;                                   // upstream filtering factor
    bool IsDouble(int cyc10, int s, int pass) const;           // an input runs at twice the cycle
    int GetArriveVer(int s, int pass, bool& changed) const;

    IndexedArray<DirectionEnum, 1, kMaxInputs> LGs{};       // the lane group that carries it
    IndexedArray<DirectionEnum, 1, kMaxInputs> movements{}; // the movement itself
    IndexedArray<int32_t, 1, kMaxInputs> mNodeIds{};
    IndexedArray<int32_t, 1, kMaxInputs> Dirs{};
    IndexedArray<int32_t, 0, kMaxInputs> tDelay{};
    IndexedArray<int32_t, 0, kMaxInputs> perc10000{};
    int32_t nUsed = 0;
    TCNetwork* net = nullptr;

private:
    struct Trace; // one step of the search upstream
    void CollectInputs(const Trace& trace, int depth);
    void AddInput(const TCLaneGroup& group, int movement, int time, int share);
    void AddUntracedShare(int share) { perc10000[0] += share; }
};
