#pragma once
#include "HcmEditions.h"
#include <string>
#include <vector>

class TCNode;
class TCUnsig;
class THCM6thModel;
class TSNetwork;
class TSSignal;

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
template <class E> NodeFigures EditionFigures(TSNetwork& network, TCNode& node);
// as its settings view has them, without rows
NodeFigures Hcm6thLabelFigures(THCM6thModel& model, TSSignal& signal);
