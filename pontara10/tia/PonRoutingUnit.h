#pragma once
#include "TIAMovementTable.h"

class TCNetwork;

// The cheapest way between an origin and a driveway, by the links' lengths or by their travel
// times; empty where the lanes allow none. An inbound route begins at the origin. Of equal ways the
// one that heads most directly for its end wins.
RouteList FindRoutePath(const MovementTable& table, const TCNetwork& net, int origin, int driveway,
                        bool inbound, bool byTime);

double NodeDistance(const TCNetwork& net, int a, int b); // tenfold; 0 where it can't be told
// degrees; 90 where it can't be told
double NodeAngle(const TCNetwork& net, int at, int one, int other);
