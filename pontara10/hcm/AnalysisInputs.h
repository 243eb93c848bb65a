#pragma once
#include <cstdint>
#include <vector>

class TCNetwork;
class TCNode;

// Fingerprints of all that the analysis of an intersection reads: the network's settings, the node,
// and the streets up to and with the next signals. While a node's stays the same, so do its
// results, however the network was edited, undone or replaced. For a network that doesn't change
// while this lives, but for the nodes that are named to Reread.
class AnalysisInputs {
public:
    explicit AnalysisInputs(const TCNetwork& network);

    void ReadAllNodes(); // quicker than one by one, for who will ask about most of them
    uint64_t Of(const TCNode& intersection);
    // an analysis keeps some of its results among the node's stored fields
    void Reread(const TCNode& node);

private:
    struct Streets {            // that lead to an intersection
        std::vector<int> nodes; // on them, with the intersection; empty until it is asked for
        uint64_t travel = 0;    // of their times and distances
    };
    uint64_t OfNodeAlone(int id);
    const Streets& StreetsTo(const TCNode& intersection);

    const TCNetwork& net;
    uint64_t settings;
    std::vector<uint64_t> nodes;  // by id; 0 until it is asked for
    std::vector<Streets> streets; // by id
};
