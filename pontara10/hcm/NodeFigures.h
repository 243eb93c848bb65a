#pragma once
#include "HcmSignalAnalysis.h"
#include <optional>
#include <string>
#include <vector>

class TCNode;
class TCUnsig;
class TSNetwork;

// The results of one intersection as the map writes them. Nobody is asked anything; a node that its
// method refuses has none.

struct Figures {
    std::string delay, level, ratio;
    bool operator==(const Figures&) const = default;
};

struct NodeFigures {
    struct Row {
        int approach, movement;
        Figures figures;
        bool operator==(const Row&) const = default;
    };

    Figures ofNode;
    std::vector<Row> rows;

    bool operator==(const NodeFigures&) const = default;
};

NodeFigures Hcm2000Figures(TCUnsig& node);

// The figures of one of the later editions. Compute, which takes the longest, may run beside that
// of other nodes; the network must stay as it is until the last of them has finished.
template <class E> class EditionFigures {
public:
    // The settings view's method gives signals no rows. The parameters are a signal's to work with.
    EditionFigures(TSNetwork& network, TCNode& node, SignalMethod method,
                   SignalParameters<E>& parameters);
    void Compute();
    NodeFigures Finish();

private:
    TSNetwork& network;
    TCNode& node;
    const SignalMethod method;
    std::optional<HcmSignalAnalysis<E>> signal;
};
