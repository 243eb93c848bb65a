#pragma once
#include "NetworkBuilder.h"
#include "PonCalcNetworkUnit.h"
#include "PonNodeSUnit.h"

// Settings that keep the figures simple: no turns on red, no trucks, even hours, clearance 4 s.
inline void SetReferenceValues(TCNetwork& net) {
    net.netCycle = 900;
    net.yellowTime = 35;
    net.allRedTime = 5;
    net.minSplit = net.minSplitThru = 200;
    net.DefRefTo = refGreen;
    net.defRefPhase = 206;
    net.mDefaultControl = PRETIMED_CONTROLLER_TYPE;
    net.mDefaultPeakHourFactor = 100;
    net.DefHV = 0;
    net.DefWidth = 12;
    net.mBaseSaturationFlowRate = 1900;
    net.defNoRTOR = true;
    net.mVehLength = 25;
    net.mAnalysisPeriodMins = 15;
    net.refCycle = 120;
    net.defPedPhases = false;
    net.defLostTimeAdjust = 0;
    net.maxCycle = 1500;
}

// One signal with a road on each side, only through traffic, 50 s of north-south green and
// clearance, 40 s of east-west. Small enough to follow every figure by hand.
//
//                 SBT 600, one lane
//   EBT 500, one lane     WBT 700, one lane        phases 2 NBT, 6 SBT, 4 EBT, 8 WBT
//                 NBT 1000, two lanes
struct N1 {
    N1() {
        SetReferenceValues(net);
        NetTrans trans(net, false);
        NetworkBuilder town(net);
        town.Signal(5, 0, 0);
        town.Crossroads(5, 2000, {.south = 1, .north = 2, .west = 3, .east = 4});
        town.Leg(5, "NB", {0, 0}, {2, 1000}, {0, 0});
        town.Leg(5, "SB", {0, 0}, {1, 600}, {0, 0});
        town.Leg(5, "EB", {0, 0}, {1, 500}, {0, 0});
        town.Leg(5, "WB", {0, 0}, {1, 700}, {0, 0});
        town.Timing(5, PRETIMED_CONTROLLER_TYPE, 0, {{2, 50}, {6, 50}, {4, 40}, {8, 40}});
        for (const int phase : {2, 4, 6, 8})
            plan().GetPhaseObject(phase)->mPhaseRecall = MAX_RECALL;
        signal().AddToNodeCurrentChanges({dirVol, dirLane, dirPhase});
        trans.end();
    }

    TSSignal& signal() { return *AsSignal(net.NetNode(5)); }
    TSTimePlan& plan() { return *signal().SPlan(); }
    TSPhase& phase(int id) { return *plan().GetPhaseObject(id); }
    TSLaneGroup& through(const char* approach) {
        return *SLaneGroup(signal(), NetworkBuilder::Slot(approach), LN_THRU);
    }

    TCalcNetwork net;
};

// Two such signals in a row on Main Street, `distance` feet apart. Node 6 stands north of node 5
// and begins its green `offset` seconds later. Two lanes each way, and a side street with one.
struct TwoSignals {
    TwoSignals(int distance, int offset, int volume) {
        SetReferenceValues(net);
        NetTrans trans(net, false);
        NetworkBuilder town(net);
        town.Signal(5, 0, 0);
        town.Signal(6, 0, distance);
        town.External(1, 0, -2000);
        town.External(2, 0, distance + 2000);
        town.Street("Main Street", 30, {1, 5, 6, 2});
        for (const int signal : {5, 6}) {
            const int y = signal == 6 ? distance : 0;
            town.External(10 * signal, -2000, y);
            town.External(10 * signal + 1, 2000, y);
            town.Street("Street " + std::to_string(signal), 30,
                        {10 * signal, signal, 10 * signal + 1});
        }
        town.Connect();
        for (const int signal : {5, 6}) {
            for (const char* leg : {"NB", "SB"}) town.Leg(signal, leg, {0, 0}, {2, volume}, {0, 0});
            for (const char* leg : {"EB", "WB"}) town.Leg(signal, leg, {0, 0}, {1, 500}, {0, 0});
            town.Timing(signal, PRETIMED_CONTROLLER_TYPE, signal == 6 ? offset : 0,
                        {{2, 50}, {6, 50}, {4, 40}, {8, 40}});
            this->signal(signal).AddToNodeCurrentChanges({dirVol, dirLane, dirPhase});
        }
        trans.end();
    }

    TSSignal& signal(int id) { return *AsSignal(net.NetNode(id)); }
    TSLaneGroup& northbound(int id) {
        return *SLaneGroup(signal(id), NetworkBuilder::Slot("NB"), LN_THRU);
    }

    TCalcNetwork net;
};
