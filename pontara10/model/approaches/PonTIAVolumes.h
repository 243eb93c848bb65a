#pragma once

class TCApproach;
class TCLaneGroup;

// Volumes with what a traffic-impact study adds to them, vehicles per hour: plain arithmetic on the
// lane group and its network, which hold the study's results. Without a study the future volume is
// the volume as counted.
int GetTIADevelopmentVolume(const TCLaneGroup& group);
int GetVolumeWithTIA(const TCLaneGroup& group);
bool CarriesTraffic(const TCLaneGroup& group); // counted, or of a study alone
// A leg without lanes and traffic towards the intersection. It has nobody to stop or to judge.
bool OnlyLeadsAway(const TCApproach& approach);
int GetTIAFutureVolume(const TCLaneGroup* group);   // grown to the year of the chosen scenario
double GetTIAGrownVolume(const TCLaneGroup& group); // and by its growth factor, unrounded
int GetTIAAdjustedFlow(const TCLaneGroup& group);   // by growth and peak hour factor
