#pragma once
#include "NetworkBuilder.h"

namespace quillon {

// A town centre whose streets are divided, each drawn as two that run one way. Where they cross,
// four intersections lie `apart` feet from one another:
//
//        ||     ||             ||     ||
//    <== NW <== NE <==     <== NW <== NE <==
//    ==> SW ==> SE ==>     ==> SW ==> SE ==>
//        ||     ||             ||     ||
struct DividedTown {
    enum Control { OneSignal, FourSignals, AllWayStops, StopOnSideStreets };
    int apart;   // feet
    int through; // vehicles an hour on each street into a crossing; a third as many turn, either
                 // way
    Control control;
    int columns = 2, rows = 2;
    int lanes = 1;

    void operator()(NetworkBuilder& builder, TCNetwork& net) const {
        constexpr int block = 500;
        const auto corner = [](int column, int row, int east, int north) {
            return 1 + 4 * (10 * row + column) + 2 * north + east;
        };
        int edge = 1000;
        for (int row = 0; row < rows; ++row)
            for (int column = 0; column < columns; ++column)
                for (const int north : {0, 1})
                    for (const int east : {0, 1})
                        builder.Node(control <= FourSignals ? OT_SIGNAL : OT_UNSIG,
                                     corner(column, row, east, north),
                                     column * block + east * apart, row * block + north * apart);
        const auto street = [&](const char* name, int length, auto nodeAt, PointInfo2D way) {
            std::vector<int> nodes;
            for (int at = 0; at < length; ++at)
                for (const int second : {0, 1}) nodes.push_back(nodeAt(at, second));
            const PointInfo first = net.NetNode(nodes.front())->mCNodePoint,
                            last = net.NetNode(nodes.back())->mCNodePoint;
            builder.External(edge, first.x - 600 * way.x, first.y - 600 * way.y);
            builder.External(edge + 1, last.x + 600 * way.x, last.y + 600 * way.y);
            nodes.insert(nodes.begin(), edge++);
            nodes.push_back(edge++);
            builder.Street(name, 30, nodes);
        };
        for (int row = 0; row < rows; ++row)
            for (const int north : {0, 1})
                street("Main Street", columns,
                       [&](int at, int second) { return corner(at, row, second, north); }, {1, 0});
        for (int column = 0; column < columns; ++column)
            for (const int east : {0, 1})
                street("Boulevard", rows,
                       [&](int at, int second) { return corner(column, at, east, second); },
                       {0, 1});
        builder.Connect();
        for (int row = 0; row < rows; ++row)
            for (int column = 0; column < columns; ++column) {
                std::vector<int> nodes;
                for (const int north : {0, 1})
                    for (const int east : {0, 1}) {
                        nodes.push_back(corner(column, row, east, north));
                        Equip(builder, nodes.back(), east, north);
                    }
                if (control > FourSignals) continue;
                for (const int node : nodes)
                    builder.Timing(node, PRETIMED_CONTROLLER_TYPE, 0,
                                   {{2, 35}, {4, 35}, {6, 35}, {8, 35}});
                if (control == OneSignal) builder.ShareController(nodes);
            }
    }

private:
    // Northbound traffic drives in the east, westbound traffic in the north.
    void Equip(NetworkBuilder& builder, int node, int east, int north) const {
        const std::string upDown = east ? "NB" : "SB", across = north ? "WB" : "EB";
        // whoever comes from the crossing's other corner has turned already, or goes straight on
        const bool upDownIsInside = east == north, acrossIsInside = east != north;
        const int turns = through / 3;
        for (const std::string name : {"NB", "SB", "EB", "WB"}) {
            if (name != upDown && name != across) {
                builder.Leg(node, name, {0, 0}, {0, 0}, {0, 0});
                continue;
            }
            const bool inside = name == upDown ? upDownIsInside : acrossIsInside;
            // where the cross street runs to the left, one turns left from inside the crossing
            if (inside)
                builder.Leg(node, name, {0, turns, true}, {lanes, through + turns}, {0, 0});
            else
                builder.Leg(node, name, {0, 0}, {lanes, through + turns}, {0, turns, true});
            if (control == StopOnSideStreets && name == across)
                builder.Control(node, name, UNSIGNAL_FREE);
        }
    }
};

// Only the main street is drawn as two. The side street has a lane each way, and hardly room for a
// car between the signals.
struct Boulevard {
    int apart;      // feet
    int main, side; // vehicles an hour each way
    int trucks = 2; // percent

    void operator()(NetworkBuilder& builder, TCNetwork& net) const {
        net.DefHV = trucks;
        for (const int carriageway : {1, 2}) {
            const int y = (carriageway - 1) * apart, start = carriageway == 1 ? -1500 : 1500;
            builder.Signal(carriageway, 0, y);
            builder.External(10 * carriageway, start, y);
            builder.External(10 * carriageway + 1, -start, y);
            builder.Street("Boulevard", 35, {10 * carriageway, carriageway, 10 * carriageway + 1});
        }
        builder.External(31, 0, -1000);
        builder.External(32, 0, 1000);
        builder.Street("Side Street", 30, {31, 1, 2, 32});
        builder.Connect();
        const int turns = side / 4;
        for (const auto& [node, along, against, in, out] :
             {std::tuple{1, "EB", "WB", "NB", "SB"}, {2, "WB", "EB", "SB", "NB"}}) {
            builder.Leg(node, along, {0, turns, true}, {2, main}, {0, turns, true});
            builder.Leg(node, against, {0, 0}, {0, 0}, {0, 0});
            builder.Leg(node, in, {0, 0}, {1, side}, {0, turns, true});
            builder.Leg(node, out, {0, turns, true}, {1, side}, {0, 0});
            builder.Timing(node, PRETIMED_CONTROLLER_TYPE, 0, {{2, 45}, {4, 30}, {6, 45}, {8, 30}});
        }
        builder.ShareController({1, 2});
    }
};

} // namespace quillon
