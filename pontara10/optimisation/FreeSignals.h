#pragma once
#include "IndexedArray.h"
#include "PonModelTypes.h"
#include <map>

class TCNetwork;
class TSTimePlan;

// How the free signals of a network are controlled. Being coordinated changes their recalls:
// whoever is freed again gets them back.
class FreeSignals {
public:
    explicit FreeSignals(const TCNetwork& net);
    void Free(TSTimePlan& plan) const; // of this network or of a copy

private:
    struct Control {
        SIM_ControlTypeEnum type;
        IndexedArray<SIM_RecallTypeEnum, 1, kMaxPhaseId> recalls;
    };
    std::map<int, Control> former; // by the plan's first node
};
