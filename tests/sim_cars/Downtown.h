#pragma once
#include "DividedTown.h"
#include "Junctions.h"

namespace quillon {

// Square blocks of two-way streets, alike at every corner
struct Downtown {
    int side = 5;     // intersections
    int apart = 250;  // feet
    int lanes = 2;    // each way
    int volume = 720; // vehicles an hour on each leg
    int left = 17;    // percent; as many as 17 turn right
    bool bays = false, islands = false;
    DividedTown::Control control = DividedTown::FourSignals;

    void operator()(NetworkBuilder& builder, TCNetwork&) const {
        const auto node = [](int column, int row) { return 1 + 10 * row + column; };
        const bool signals = control <= DividedTown::FourSignals;
        for (int row = 0; row < side; ++row)
            for (int column = 0; column < side; ++column)
                builder.Node(signals ? OT_SIGNAL : OT_UNSIG, node(column, row), column * apart,
                             row * apart);
        const int first = -800, last = (side - 1) * apart + 800;
        int edge = 1000;
        for (int at = 0; at < side; ++at)
            for (const bool across : {true, false}) {
                std::vector<int> nodes{edge++};
                for (int i = 0; i < side; ++i) nodes.push_back(across ? node(i, at) : node(at, i));
                nodes.push_back(edge++);
                const auto end = [&](int id, int along) {
                    builder.External(id, across ? along : at * apart, across ? at * apart : along);
                };
                end(nodes.front(), first);
                end(nodes.back(), last);
                builder.Street(across ? "Street" : "Avenue", 30, nodes);
            }
        builder.Connect();
        for (int row = 0; row < side; ++row)
            for (int column = 0; column < side; ++column) Equip(builder, node(column, row));
    }

private:
    void Equip(NetworkBuilder& builder, int node) const {
        const int toLeft = volume * left / 100, toRight = volume * 17 / 100;
        for (const std::string leg : junctions::kLegs) {
            builder.Leg(node, leg, {bays, toLeft, !bays}, {lanes, volume - toLeft - toRight},
                        {0, toRight, true});
            if (bays) builder.Bays(node, leg, apart / 2, 0);
            if (control == DividedTown::StopOnSideStreets && (leg == "EB" || leg == "WB"))
                builder.Control(node, leg, UNSIGNAL_FREE);
            if (!islands) continue;
            builder.Approach(node, leg).mRightChannelType = 1; // yield
            builder.Approach(node, leg).RightRadius = 45;
        }
        if (control <= DividedTown::FourSignals)
            builder.Timing(node, PRETIMED_CONTROLLER_TYPE, 0, {{2, 35}, {4, 35}, {6, 35}, {8, 35}});
    }
};

} // namespace quillon
