#pragma once
#include "NetworkBuilder.h"

//            12
//             |
//     11 ---- 1 ---- 2 (stop) ---- 14       900 ft from node to node
//             |      |
//            13     15
inline void LayMainStreet(NetworkBuilder& town) {
    town.Signal(1, 0, 0);
    town.Stop(2, 900, 0);
    town.External(11, -900, 0);
    town.External(12, 0, 900);
    town.External(13, 0, -900);
    town.External(14, 1800, 0);
    town.External(15, 900, -900);
    town.Street("Main Street", 35, {11, 1, 2, 14});
    town.Street("Oak Avenue", 30, {12, 1, 13});
    town.Street("Elm Lane", 30, {2, 15});
    town.Connect();
}
