#pragma once
class TCNetwork;

// A town of this many streets in each direction, 500 feet apart, with a signal at every crossing
// and a road out at every end: rows x columns signals with four full legs, each on a plan of eight
// phases.
void MakeGridNetwork(TCNetwork& net, int rows, int columns);
