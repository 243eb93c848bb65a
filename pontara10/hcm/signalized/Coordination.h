#pragma once
#include "PonDirections.h"

class TCNode;
struct HCM6thApproachInformationT;

// What the signal upstream of an approach sends towards a node. It holds nothing: every answer
// comes from the network as it stands. Both editions ask the same.
class Coordination {
public:
    Coordination() = default;
    // clears what the record says about the upstream signal
    explicit Coordination(HCM6thApproachInformationT& approach);

    // The upstream signal of a free approach of a two-way stop. `approachCounter` counts the node's
    // existing approaches from 0.
    static void PopulateUpstreamParametersForCurrentApproach(HCM6thApproachInformationT& approach,
                                                             const TCNode& inputNode,
                                                             int approachCounter);
    // The platoon ratio of a signal's approach, 0.33 to 2; 1 without a coordinated signal upstream.
    // All its movements have the same.
    static float GetPlatoonRate(const TCNode& node, int approach, DirectionEnum movement = LN_THRU);
};

using CoordinationHCM2010 = Coordination;
using CoordinationHCM6th = Coordination;
