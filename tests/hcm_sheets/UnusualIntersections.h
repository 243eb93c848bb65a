#pragma once
#include "NetworkBuilder.h"
#include <optional>
#include <vector>

// Intersections at the edge of what the manual's methods know. `delay` is that of the whole
// intersection in seconds a vehicle, from separate models of the methods: two-way and all-way stops
// are alike in both editions. It is absent where the method has to refuse, and kNone where some of
// the traffic has no capacity.
struct UnusualIntersection {
    enum Kind { Stops, Roundabout, Signal };
    struct Leg {
        const char* name; // by the direction of its traffic
        SIM_UnsigAproachType sign;
        NetworkBuilder::Movement left{}, through{}, right{};
        int island = 0; // right turns pass one and then yield (1) or go on (2)
    };
    struct Delay {
        double in2010, in6th;
        Delay(double both) : in2010(both), in6th(both) {}
        Delay(double first, double second) : in2010(first), in6th(second) {}
    };
    static constexpr double kNone = -1;

    const char* what;
    Kind kind;
    std::optional<Delay> delay;
    std::vector<Leg> legs;
    std::vector<NetworkBuilder::Split> phases{};
};

const std::vector<UnusualIntersection>& UnusualIntersections();

// Lays them out as one network, far from one another; the k-th is node k + 1.
void LayUnusualIntersections(TCNetwork& net);
