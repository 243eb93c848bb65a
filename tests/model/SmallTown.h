#pragma once
#include "NetworkBuilder.h"
#include "PonDetectTemplUnit.h"

// A little of everything that a network's file can hold:
//
//            21         22                   24
//             |          |                    |
//     31 ---- 1 -------- 2 ~~~ 3 (bend) ----- 4 (roundabout) ---- 5 (stop) ---- 32     Main Street
//             |          |                    |                   |
//            11         12                   14                  15
//
// Signals 1 and 2 share a controller; the link from 2 to 3 is a curve.
inline void MakeSmallTown(TCNetwork& net) {
    NetworkBuilder town(net);
    town.Signal(1, 0, 0);
    town.Signal(2, 600, 0);
    town.Bend(3, 1200, 100);
    town.Roundabout(4, 1900, 0, 1, 28, 60);
    town.Stop(5, 2600, 0);
    for (const auto& [id, x] : {std::pair{11, 0}, {12, 600}, {14, 1900}, {15, 2600}})
        town.External(id, x, -800);
    for (const auto& [id, x] : {std::pair{21, 0}, {22, 600}, {24, 1900}}) town.External(id, x, 800);
    town.External(31, -900, 0);
    town.External(32, 3500, 0);
    town.Street("Main Street", 35, {31, 1, 2, 3, 4, 5, 32});
    town.Street("Rue du Ch\xE2teau", 25, {11, 1, 21}); // in the files' code page
    town.Street("Oak Avenue", 30, {12, 2, 22});
    town.Street("Mill Road", 30, {14, 4, 24});
    town.Street("Elm Lane", 25, {15, 5});
    town.Connect();

    for (const int signal : {1, 2}) {
        for (const char* leg : {"EB", "WB"}) {
            town.Leg(signal, leg, {1, 120}, {2, 760}, {0, 80, true});
            town.Bays(signal, leg, 150, 0);
        }
        for (const char* leg : {"NB", "SB"})
            town.Leg(signal, leg, {0, 60, true}, {1, 210}, {0, 90, true});
    }
    town.ShareController({1, 2});
    for (const int signal : {1, 2})
        town.Timing(signal, ACT_COORDINATED_CONTROLLER_TYPE, 12,
                    {{2, 45}, {4, 35}, {6, 45}, {8, 35}});
    for (const char* leg : {"EB", "WB", "NB", "SB"})
        town.Leg(4, leg, {0, 70, true}, {1, 400}, {0, 50, true});
    town.Leg(5, "EB", {0, 0}, {1, 480}, {0, 25, true});
    town.Leg(5, "WB", {0, 30, true}, {1, 450}, {0, 0});
    town.Leg(5, "NB", {1, 40}, {0, 0}, {0, 35, true});
    town.Control(5, "EB", UNSIGNAL_FREE);
    town.Control(5, "WB", UNSIGNAL_FREE);
    town.Approach(2, "WB").AddRemoveCurve();

    TCLaneGroup& through = *net.GetApprch(1, 4)->GetLaneGroup(LN_THRU);
    net.AddTemplate("Advance loops")->SetnumDetects(3);
    through.SetDetectsFromTemplate(net.detectTemplates.back().get());
    net.NetNode(1)->description = "Beside the caf\xE9; poles from 1987";
    net.NetNode(5)->mNodeZone = "East";
    net.FileDesc = "\xC9tude du centre";
    net.analyst = "J. Nu\xF1"
                  "ez";
    net.mTIALines = {{"<TIA>", "", std::string(40000, 'x'), "</TIA>"}};
}
