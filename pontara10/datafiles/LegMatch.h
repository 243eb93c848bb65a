#pragma once
#include "IndexedArray.h"
#include <vector>

class TCNode;

// How a node's legs become those that a file names. A leg stays with its neighbour wherever the
// file lists it; one that has lost its neighbour takes the new one of its own direction, and so
// keeps its lanes and volumes.
struct LegMatch {
    using ByLeg = IndexedArray<int, 1, 9>;
    // the neighbour in each direction, 0 for none
    LegMatch(const TCNode& node, const ByLeg& wanted);

    ByLeg neighbours{};     // of each present leg; 0: it goes
    std::vector<int> added; // neighbours that need a new leg
};
