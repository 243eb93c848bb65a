#pragma once
#include "NetworkBuilder.h"
#include "PonApproachIds.h"

// Junctions that are hard to draw, each around the origin.

// Two streets and a third that joins them at a skew angle
inline void MakeFiveLegs(TCNetwork& net) {
    NetworkBuilder town(net);
    town.Signal(1, 0, 0);
    town.External(2, 0, -900);
    town.External(3, 0, 900);
    town.External(4, -900, -60);
    town.External(5, 900, 60);
    town.External(6, -650, 600);
    town.Street("Broad Street", 35, {4, 1, 5});
    town.Street("High Street", 30, {2, 1, 3});
    town.Street("Old Mill Lane", 25, {6, 1});
    town.Connect();
    for (const char* leg : {"EB", "WB"}) {
        town.Leg(1, leg, {1, 120}, {2, 760}, {0, 80, true});
        town.Bays(1, leg, 150, 0);
    }
    for (const char* leg : {"NB", "SB"}) town.Leg(1, leg, {0, 60, true}, {1, 210}, {0, 90, true});
    TCApproach& lane = *net.GetApprch(1, net.NetNode(1)->FindApproachIdFromNode(6));
    TCLaneGroup& main = *lane.GetLaneGroup(LN_LEFT_TURN);
    main.mLaneGroupLanesNumber = 1;
    main.mLaneGroupVolume = 180;
    town.Timing(1, ACT_COORDINATED_CONTROLLER_TYPE, 0, {{2, 45}, {4, 35}, {6, 45}, {8, 35}});
}

// A roundabout of two lanes with a bypass for one right turn
inline void MakeRoundabout(TCNetwork& net) {
    NetworkBuilder town(net);
    town.Roundabout(1, 0, 0, 2, 60, 92);
    town.External(2, 0, -900);
    town.External(3, 0, 900);
    town.External(4, -900, 0);
    town.External(5, 900, 0);
    town.Street("Broad Street", 35, {4, 1, 5});
    town.Street("High Street", 30, {2, 1, 3});
    town.Connect();
    for (const char* leg : {"EB", "WB", "SB"}) town.Leg(1, leg, {0, 120, true}, {2, 760}, {0, 80, true});
    town.Leg(1, "NB", {0, 120, true}, {2, 400}, {1, 380});
    town.Approach(1, "NB").mRightChannelType = 2;
    town.Approach(1, "NB").RightRadius = 150;
    for (const auto& leg : net.NetNode(1)->mApproachs)
        if (leg) leg->mRoundaboutMaxExitLaneId = 1; // traffic leaves in two lanes
}

// Signals on a curve of an arterial, right turns behind islands
inline void MakeIslands(TCNetwork& net) {
    NetworkBuilder town(net);
    town.Signal(1, 0, 0);
    town.Signal(2, 900, 250);
    for (const auto& [id, x, y] : {std::tuple{11, 0, -900}, {21, 0, 900}, {12, 950, -700}, {22, 850, 1100}})
        town.External(id, x, y);
    town.External(31, -900, 0);
    town.External(32, 1750, 600);
    town.Street("River Road", 45, {31, 1, 2, 32});
    town.Street("First Street", 30, {11, 1, 21});
    town.Street("Second Street", 30, {12, 2, 22});
    town.Connect();
    for (const int signal : {1, 2})
        for (const auto& leg : net.NetNode(signal)->mApproachs) {
            if (!leg) continue;
            const std::string name = kApproachNames[static_cast<std::size_t>(leg->mApproachId)];
            town.Leg(signal, name, {1, 150}, {2, 700}, {1, 260});
            town.Bays(signal, name, 200, 200);
            leg->mRightChannelType = signal == 1 ? 4 : 1; // a signal, a yield sign
            leg->RightRadius = 60;
        }
    for (const int signal : {1, 2})
        town.Timing(signal, PRETIMED_CONTROLLER_TYPE, 0,
                    {{1, 15}, {2, 40}, {3, 15}, {4, 30}, {5, 15}, {6, 40}, {7, 15}, {8, 30}});
    net.GetApprch(2, net.NetNode(2)->FindApproachIdFromNode(1))->AddRemoveCurve();
}

// A street that turns a corner, and one that turns sharply back
inline void MakeBends(TCNetwork& net) {
    NetworkBuilder town(net);
    town.Bend(1, 0, 0);
    town.Bend(2, 0, 700);
    town.External(3, -900, 0);
    town.External(4, -600, 400);
    town.Street("Corner Street", 30, {3, 1, 2, 4});
    town.Connect();
    for (const auto& node : net.nodes)
        for (int d = 1; node && d <= 9; ++d)
            if (TCApproach* leg = node->GetApproach(d)) leg->mInputApproachLanesNumberPlus1 = 3;
}
