#pragma once
#include "NetworkBuilder.h"
#include <functional>
#include <ostream>

// One intersection of each kind, node 300, with uneven volumes well below what it can carry.
// Lengths are feet, or decimetres.
namespace quillon::junctions {

constexpr int kNode = 300;
constexpr const char* kLegs[] = {"NB", "SB", "EB", "WB"};

struct Junction {
    const char* name;
    std::function<void(NetworkBuilder&, TCNetwork&)> build;
    friend void PrintTo(const Junction& junction, std::ostream* out) { *out << junction.name; }
};

inline void Streets(NetworkBuilder& builder, const TCNetwork& net) {
    builder.Crossroads(kNode, net.mIsMetric ? 3000 : 1000,
                       {.south = 2, .north = 4, .west = 5, .east = 3});
    for (TCNode* node : net.Nodes())
        for (int slot = 1; net.mIsMetric && slot <= 9; ++slot)
            if (TCApproach* leg = node->GetApproach(slot)) leg->mApproachSpeed = 50;
}

inline void TwoPhases(NetworkBuilder& builder) {
    builder.Timing(kNode, PRETIMED_CONTROLLER_TYPE, 0, {{2, 36}, {4, 34}, {6, 36}, {8, 34}});
}

inline void Pedestrians(NetworkBuilder& builder, int anHour) {
    for (const char* leg : kLegs)
        builder.Approach(kNode, leg).GetLaneGroup(LN_RIGHT_TURN)->mLaneGroupConflictPeds =
            int16_t(anHour);
}

inline void TwoWayStop(NetworkBuilder& builder, TCNetwork& net) {
    builder.Stop(kNode, 5000, 5000);
    Streets(builder, net);
    for (const char* leg : {"EB", "WB"}) {
        builder.Leg(kNode, leg, {1, 55}, {1, 330}, {0, 45, true});
        builder.Bays(kNode, leg, 150 * net.MetricCoeff(), 0);
        builder.Control(kNode, leg, UNSIGNAL_FREE);
    }
    for (const char* leg : {"NB", "SB"})
        builder.Leg(kNode, leg, {0, 35, true}, {1, 40}, {0, 60, true});
}

inline void AllWayStop(NetworkBuilder& builder, TCNetwork& net) {
    builder.Stop(kNode, 5000, 5000);
    Streets(builder, net);
    for (const char* leg : kLegs) builder.Leg(kNode, leg, {0, 45, true}, {1, 170}, {0, 35, true});
}

inline void Roundabout(NetworkBuilder& builder, TCNetwork& net, int lanes) {
    builder.Roundabout(kNode, 5000, 5000, lanes, 45 * net.MetricCoeff(),
                       (47 + 16 * lanes) * net.MetricCoeff());
    Streets(builder, net);
    for (const char* leg : kLegs) {
        builder.Leg(kNode, leg, {0, 70 * lanes, true}, {lanes, 200 * lanes}, {0, 60 * lanes, true});
        builder.Control(kNode, leg, UNSIGNAL_YIELD);
    }
}

// Left turns wait for a gap; right turns go on red.
inline void Signal(NetworkBuilder& builder, TCNetwork& net) {
    builder.Signal(kNode, 5000, 5000);
    Streets(builder, net);
    for (const char* leg : kLegs) {
        builder.Leg(kNode, leg, {1, 70}, {2, 640}, {1, 130});
        builder.Bays(kNode, leg, 200 * net.MetricCoeff(), 150 * net.MetricCoeff());
    }
    TwoPhases(builder);
}

// 1 yield, 2 free, 3 stop, 4 signal
inline void Islands(NetworkBuilder& builder, const TCNetwork& net, int channel) {
    for (const char* leg : kLegs) {
        TCApproach& approach = builder.Approach(kNode, leg);
        approach.mRightChannelType = uint8_t(channel);
        approach.RightRadius = 70 * net.MetricCoeff();
    }
}

inline std::vector<Junction> All() {
    const auto islands = [](int channel, bool noTurnOnRed = false) {
        return [=](NetworkBuilder& builder, TCNetwork& net) {
            Signal(builder, net);
            Islands(builder, net, channel);
            for (const char* leg : kLegs)
                builder.Approach(kNode, leg).GetLaneGroup(LN_RIGHT_TURN)->mNoRTOR = noTurnOnRed;
            TwoPhases(builder);
        };
    };
    const auto withPedestrians = [](auto junction) {
        return [=](NetworkBuilder& builder, TCNetwork& net) {
            junction(builder, net);
            Pedestrians(builder, 90);
        };
    };
    const auto oneLane = [](NetworkBuilder& builder, TCNetwork& net) {
        Roundabout(builder, net, 1);
    };
    return {{"TwoWayStop", TwoWayStop},
            {"AllWayStop", AllWayStop},
            {"AllWayStopWithPedestrians", withPedestrians(AllWayStop)},
            {"Roundabout", oneLane},
            {"RoundaboutWithPedestrians", withPedestrians(oneLane)},
            {"TwoLaneRoundabout",
             [](NetworkBuilder& builder, TCNetwork& net) { Roundabout(builder, net, 2); }},
            {"Signal", Signal},
            {"SignalWithPedestrians", withPedestrians(Signal)},
            {"YieldIslands", islands(1)},
            {"FreeIslands", islands(2)},
            {"StopIslands", islands(3)},
            {"SignalIslands", islands(4)},
            {"SignalIslandsWithoutTurnOnRed", islands(4, true)}};
}

} // namespace quillon::junctions
