#include "LegMatch.h"
#include "PonNodeUnit.h"

LegMatch::LegMatch(const TCNode& node, const ByLeg& wanted) {
    ByLeg open = wanted;
    for (int leg = 1; leg <= 9; ++leg)
        for (int& neighbour : open)
            if (neighbour > 0 && neighbour == node.GetAdjacentNodeId(leg))
                neighbours[leg] = std::exchange(neighbour, 0);
    for (int leg = 1; leg <= 9; ++leg)
        if (neighbours[leg] == 0 && node.GetAdjacentNodeId(leg) > 0)
            neighbours[leg] = std::exchange(open[leg], 0);
    std::ranges::copy_if(open, std::back_inserter(added),
                         [](int neighbour) { return neighbour > 0; });
}
