#pragma once
#include <cstdint>
#include <span>
#include <unordered_map>
#include <vector>

class TCNetwork;
class TSLaneGroup;
class TSTimePlan;

// The network's delay score, which the offset searches make small: see
// TSSignal::CalcSignalNodeDelay.
int64_t TotalSignalDelay(const TCNetwork& net);

// The same while timings are tried, thousands of times in a run. It recalculates the two scenarios
// that count, and only the lane groups that a changed platoon reaches, so a trial costs the same in
// a network of any size. The other scenarios are out of date afterwards: the plans that were tried
// must be marked as changed and recalculated in the end.
//
// The network must be calculated when this is made, and keep its lanes and the inputs of its lane
// groups while it lives.
class DelayScore {
public:
    explicit DelayScore(const TCNetwork& network);

    int64_t Reread(); // after the network was recalculated by somebody else
    int64_t RecalcTotalSignalDelay(std::span<TSTimePlan* const> changed);

private:
    struct Group {
        TSLaneGroup* group;
        int weight;
        std::vector<Group*> fed{}; // by its departures
        uint64_t listedIn = 0;     // the last round that has it on its list
    };
    void Propagate(std::span<TSTimePlan* const> changed, int scenario);
    void List(Group& group);

    const TCNetwork& net;
    std::unordered_map<const TSLaneGroup*, Group> groups; // those with traffic
    std::vector<Group*> listed;
    uint64_t round = 0;
    int64_t total = 0;
};
