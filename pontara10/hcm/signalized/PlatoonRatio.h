#pragma once

class TCNode;

// How the platoons of an upstream signal meet a green. Times are whole seconds; halves are rounded
// up.

// Vehicles a lane and cycle that come from the signal `up` and go straight through the node; 0
// where a street doesn't go on.
int PlatoonSize(const TCNode& node, const TCNode& up);

// How long a platoon takes to pass, `distance` feet after it has started from a queue. The link's
// speed is in feet a second.
int PlatoonDuration(int vehicles, int distance, int speed);

struct TimeWindow {
    int start, duration;
};
// Both come back with every cycle. Drivers adapt: before the overlap is measured, each of the two
// moves towards the nearest start of the other by a tenth of its duration.
int PlatoonOverlap(TimeWindow platoon, TimeWindow green, int cycle);

struct CyclePair {
    int node, upstream; // one of them a multiple of the other
};
// 0 to 100, of all platoons
int PercentArrivingOnGreen(TimeWindow platoon, TimeWindow green, CyclePair cycles);
