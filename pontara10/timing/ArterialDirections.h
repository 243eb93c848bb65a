#pragma once
#include "PonArtListUnit.h"

// An arterial in one direction of travel, as reports list it.
struct ArterialDirection {
    std::vector<TArtList::Stop> stops;
    int distance = 0, time = 0; // of the links that lead to them: network units, tenths of a second
    int mainApproach = 0;       // the compass direction of the longest stretch
};

// The directions of the named street that carry traffic, eastbound before westbound and northbound
// before southbound. The street is found at an intersection in scope (a node, or with 0 the zones);
// its stops are the signals, and where it must itself stop or yield.
std::vector<ArterialDirection> DirectionsOfArterial(TCNetwork& net, const std::string& name,
                                                    const std::string& zones, int node);
