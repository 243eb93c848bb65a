#pragma once
#include "PonNodeSUnit.h"
#include <utility>
#include <vector>

// Keeps a plan and what its signals compute while timings are tried out, and puts everything back
// on every way out. The objects stay the same ones: whoever points at an approach or a phase still
// may.
class TrialTiming {
public:
    // whether the trial computes what leaves the signals
    enum class Departures : uint8_t { Stay, Change };
    explicit TrialTiming(TSTimePlan& timePlan, Departures departures = Departures::Stay);
    ~TrialTiming();
    void Keep() { kept = true; } // the trial has succeeded and stays
    TrialTiming(const TrialTiming&) = delete;
    TrialTiming& operator=(const TrialTiming&) = delete;

private:
    struct Phase {
        int id;
        PhaseBlock block;
        IndexedArray<TActInfo, 1, 6> actinfo;
    };
    struct Signal {
        TSSignal* signal;
        ChangeEnumsSet changes;
        bool needsMOE, needsRecalc;
    };
    struct Approach {
        TSApproach* approach;
        ApproachBlock block;
    };
    TSTimePlan& plan;
    bool kept = false;
    const TimePlanBlock planBlock;
    const TimePlanResults planResults;
    std::vector<Phase> phases;
    std::vector<Signal> signals;
    std::vector<Approach> approaches;
    std::vector<std::pair<TSLaneGroup*, LaneGroupState>> groups;
    std::vector<std::pair<TSLaneGroup*, DepartureProfiles>> departed;
};
