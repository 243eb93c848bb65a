#pragma once
#include <optional>

class TCApproach;
class TCLaneGroup;

// The width that road works leave to an approach, in the 6th edition. Feet in every network.

double PresentApproachWidth(const TCApproach& approach); // of all its lanes
double WorkZoneWidth(const TCApproach& approach); // what the user has entered, else the present one
// none: the present one, as it changes
void SetWorkZoneWidth(TCApproach& approach, std::optional<double> feet);

// what the user has entered, else all that it has now
int LanesOpenDuringWorkZone(const TCLaneGroup& group);
int OpenLanes(const TCLaneGroup& group); // now, with a work zone or without
