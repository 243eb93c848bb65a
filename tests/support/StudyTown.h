#pragma once
#include "NetworkBuilder.h"

// A town for traffic impact studies. From 13 to the driveway 20 the way over 4 is shorter, the way
// over 1 quicker.
//
//          17          18
//     13 -- 3 -------- 4 --- 14    North Street, 20 mph
//           |           |
//     11 -- 1 --------- 2 -- 12    Main Street, 45 mph
//          15           5          a bend
//                        20
inline void MakeStudyTown(TCNetwork& net) {
    NetTrans trans(net, false);
    NetworkBuilder town(net);
    struct Place {
        int id, x, y;
    };
    for (const auto [id, x, y] : {Place{1, 0, 0}, {2, 1000, 0}, {3, 0, 800}, {4, 900, 800}})
        town.Signal(id, x, y);
    for (const auto [id, x, y] : {Place{11, -600, 0},
                                  {12, 1600, 0},
                                  {13, -600, 800},
                                  {14, 1600, 800},
                                  {15, 0, -600},
                                  {17, 0, 1400},
                                  {18, 900, 1400},
                                  {20, 1100, -800}})
        town.External(id, x, y);
    town.Bend(5, 1000, -400);
    town.Street("Main Street", 45, {11, 1, 2, 12});
    town.Street("North Street", 20, {13, 3, 4, 14});
    town.Street("West Avenue", 30, {15, 1, 3, 17});
    town.Street("East Avenue", 30, {20, 5, 2, 4, 18});
    town.Connect();
    for (int node = 1; node <= 4; ++node) {
        for (const char* leg : {"NB", "SB", "EB", "WB"})
            town.Leg(node, leg, {1, 10}, {1, 100}, {1, 15});
        town.Timing(node, PRETIMED_CONTROLLER_TYPE, 0, {{2, 40}, {4, 30}, {6, 40}, {8, 30}});
    }
    town.Leg(1, "EB", {1, 70}, {2, 600}, {1, 90});
    town.Leg(1, "WB", {1, 40}, {2, 450}, {1, 30});
    town.Leg(2, "EB", {1, 55}, {2, 640}, {1, 35});
    town.Leg(2, "WB", {1, 45}, {2, 360}, {1, 25});
    town.Leg(3, "EB", {1, 20}, {1, 200}, {1, 110});
    town.Leg(3, "WB", {1, 10}, {1, 50}, {1, 15});
    trans.end();
}
