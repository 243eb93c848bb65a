#pragma once
#include "ApproachSlots.h"
#include <optional>

// The method wants every movement in whole lanes of its own or in those of the through movement. An
// approach whose turns have lanes of their own and share another one besides is given to it as the
// nearest such approach: traffic spreads until the lanes are equally full, and the shared lane then
// counts as a through lane or as one more turn lane.

// What a turning vehicle counts in a through lane
constexpr double equivalentLeftInThruLane = 1.4, equivalentRightInThruLane = 1.5;

template <typename T> struct ByTurn {
    T left{}, thru{}, right{};
    bool operator==(const ByTurn&) const = default;
};

struct SharedApproach {
    ByTurn<double> volumes; // veh/h
    ByTurn<int> lanes;
    // its lanes carry some of the next movement on that side
    bool thruSharesLeft = false, thruSharesRight = false;
};

struct AdjustedApproach {
    ByTurn<int> volumes, lanes;
};

// Lanes as the driver sees them, left to right; "L+" is one or more such lanes.
enum class SharedLaneCase {
    Case1 = 1, // L+ LTR R+
    Case2,     // LTR R+
    Case3,     // L+ LTR
    Case4,     // L+ LT .. TR R+
    Case5,     // L+ LT ..
    Case6,     // .. TR R+
    Case7,     // L+ LR R+
    Case8,     // L+ LR
    Case9,     // LR R+
    Case10     // LR
};

// Of an approach whose turns share lanes, by those that are open. Whether anybody turns doesn't
// matter.
std::optional<SharedLaneCase> SelectAdjustmentCase(const ApproachSlots& slots, int k,
                                                   const ByTurn<int>& lanes);

class AdjustLanesAndVolume {
public:
    AdjustLanesAndVolume(SharedLaneCase geometry, const SharedApproach& approach);

    AdjustedApproach execute() const;

private:
    struct Estimate {
        ByTurn<double> volumes;
        ByTurn<int> lanes;
    };
    ByTurn<double> SharedLaneVolumes() const;
    ByTurn<double> GetSharedLaneLeftsAndRights() const;
    ByTurn<double> SharedWithLeftLanes() const;
    ByTurn<double> SharedWithRightLanes() const;
    Estimate BetweenTurnLanes(ByTurn<double> shared) const;
    Estimate OuterThruLanes(ByTurn<double> shared) const;
    Estimate BesideLeftLanes(ByTurn<double> shared) const;
    Estimate BesideRightLanes(ByTurn<double> shared) const;
    Estimate Estimated() const;

    SharedLaneCase geometry;
    double VL, VT, VR; // volumes
    int NL, NT, NR;    // lanes
    bool thruSharesLeft, thruSharesRight;
};

using THCM2010_AdjustLanesAndVolume = AdjustLanesAndVolume;
using THCM6th_AdjustLanesAndVolume = AdjustLanesAndVolume;
