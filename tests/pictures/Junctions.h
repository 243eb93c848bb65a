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
    for (const char* leg : {"EB", "WB", "SB"})
        town.Leg(1, leg, {0, 120, true}, {2, 760}, {0, 80, true});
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
    for (const auto& [id, x, y] :
         {std::tuple{11, 0, -900}, {21, 0, 900}, {12, 950, -700}, {22, 850, 1100}})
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
    for (TCNode* node : net.Nodes())
        for (int d = 1; d <= 9; ++d)
            if (TCApproach* leg = node->GetApproach(d)) leg->mInputApproachLanesNumberPlus1 = 3;
}

// Six streets meet at one signal
inline void MakeSixLegs(TCNetwork& net) {
    NetworkBuilder town(net);
    town.Signal(1, 0, 0);
    const std::tuple<int, int, int> ends[] = {{2, 900, 0},  {3, 450, 780},   {4, -450, 780},
                                              {5, -900, 0}, {6, -450, -780}, {7, 450, -780}};
    for (const auto& [id, x, y] : ends) town.External(id, x, y);
    town.Street("Broad Street", 35, {5, 1, 2});
    town.Street("Elm Street", 30, {6, 1, 3});
    town.Street("Oak Street", 30, {7, 1, 4});
    town.Connect();
    for (const auto& leg : net.NetNode(1)->mApproachs) {
        if (!leg) continue;
        for (const auto& group : leg->lngrps) {
            if (!group) continue;
            const bool main = group.get() == leg->GetLaneGroup(leg->FindPrimeDirection());
            group->mLaneGroupLanesNumber = main ? 2 : 0;
            group->mLaneGroupVolume = main ? 500 : 60;
            group->mIsSharedBySettings = !main;
        }
    }
    town.Timing(1, PRETIMED_CONTROLLER_TYPE, 0, {{2, 45}, {4, 35}, {6, 45}, {8, 35}});
}

// A T, then two side streets that miss each other by eighty feet
inline void MakeTees(TCNetwork& net) {
    NetworkBuilder town(net);
    town.Signal(1, -500, 0);
    town.Stop(2, 300, 0);
    town.Stop(3, 380, 0);
    for (const auto& [id, x, y] : {std::tuple{11, -500, -700},
                                   {12, 300, 700},
                                   {13, 380, -700},
                                   {21, -1300, 0},
                                   {22, 1100, 0}})
        town.External(id, x, y);
    town.Street("Main Street", 35, {21, 1, 2, 3, 22});
    town.Street("Elm Street", 30, {11, 1});
    town.Street("Oak Street", 30, {12, 2});
    town.Street("Ash Street", 30, {13, 3});
    town.Connect();
    town.Leg(1, "EB", {0, 0}, {2, 600}, {1, 90});
    town.Leg(1, "WB", {1, 120}, {2, 600}, {0, 0});
    town.Leg(1, "NB", {1, 120}, {0, 0}, {1, 100});
    town.Bays(1, "EB", 0, 150);
    town.Bays(1, "WB", 150, 0);
    town.Timing(1, PRETIMED_CONTROLLER_TYPE, 0, {{1, 15}, {2, 30}, {4, 30}, {6, 45}});
    for (const int node : {2, 3})
        for (const char* leg : {"EB", "WB"}) {
            town.Leg(node, leg, {0, 40, true}, {2, 500}, {0, 30, true});
            town.Control(node, leg, UNSIGNAL_FREE);
        }
    town.Leg(2, "SB", {0, 40, true}, {0, 0}, {1, 30});
    town.Leg(3, "NB", {0, 40, true}, {0, 0}, {1, 30});
}

// A pair of one-way streets with three lanes each crosses a two-way street
inline void MakeOneWayPair(TCNetwork& net) {
    NetworkBuilder town(net);
    town.Signal(1, 0, 0);
    town.Signal(2, 0, 300);
    for (const auto& [id, x, y] : {std::tuple{11, -800, 0},
                                   {12, 800, 0},
                                   {13, 0, -700},
                                   {21, -800, 300},
                                   {22, 800, 300},
                                   {23, 0, 1000}})
        town.External(id, x, y);
    town.Street("First Street", 30, {11, 1, 12});
    town.Street("Second Street", 30, {21, 2, 22});
    town.Street("High Street", 30, {13, 1, 2, 23});
    town.Connect();
    town.Leg(1, "EB", {1, 80}, {2, 900}, {1, 90});
    town.Leg(1, "WB", {0, 0}, {0, 0}, {0, 0});
    town.Leg(2, "WB", {1, 80}, {2, 900}, {1, 90});
    town.Leg(2, "EB", {0, 0}, {0, 0}, {0, 0});
    town.Leg(1, "NB", {0, 0}, {1, 200}, {0, 40, true});
    town.Leg(1, "SB", {1, 40}, {1, 200}, {0, 0});
    town.Leg(2, "NB", {1, 40}, {1, 200}, {0, 0});
    town.Leg(2, "SB", {0, 0}, {1, 200}, {0, 40, true});
    for (const auto& [node, from] : {std::pair{11, 1}, {22, 2}})
        net.GetApprch(node, net.NetNode(node)->FindApproachIdFromNode(from))
            ->mInputApproachLanesNumberPlus1 = 1;
    for (const int node : {1, 2})
        town.Timing(node, PRETIMED_CONTROLLER_TYPE, 0, {{2, 40}, {4, 30}, {6, 40}, {8, 30}});
}

// A freeway over a diamond interchange, whose two signals stand close together
inline void MakeInterchange(TCNetwork& net) {
    NetworkBuilder town(net);
    town.Signal(1, -110, 0);
    town.Signal(2, 110, 0);
    for (const auto& [id, x, y] : {std::tuple{11, -900, 0},
                                   {12, 900, 0},
                                   {13, -150, 900},
                                   {14, -150, -900},
                                   {15, 150, 900},
                                   {16, 150, -900}})
        town.External(id, x, y);
    town.External(21, 0, -1200).mCNodePoint.z = 25;
    town.External(22, 0, 1200).mCNodePoint.z = 25;
    town.Street("Market Street", 35, {11, 1, 2, 12});
    town.Street("Southbound Ramps", 35, {13, 1, 14});
    town.Street("Northbound Ramps", 35, {16, 2, 15});
    town.Street("Coast Freeway", 65, {21, 22});
    town.Connect();
    town.Leg(1, "EB", {0, 0}, {2, 500}, {1, 250});
    town.Leg(1, "WB", {1, 260}, {2, 500}, {0, 0});
    town.Leg(2, "WB", {0, 0}, {2, 500}, {1, 250});
    town.Leg(2, "EB", {1, 260}, {2, 500}, {0, 0});
    town.Leg(1, "SB", {1, 150}, {0, 10, true}, {1, 160});
    town.Leg(2, "NB", {1, 150}, {0, 10, true}, {1, 160});
    town.Leg(1, "NB", {0, 0}, {0, 0}, {0, 0});
    town.Leg(2, "SB", {0, 0}, {0, 0}, {0, 0});
    for (const auto& [node, from] : {std::pair{13, 1}, {16, 2}})
        net.GetApprch(node, net.NetNode(node)->FindApproachIdFromNode(from))
            ->mInputApproachLanesNumberPlus1 = 1;
    for (const auto& [node, from] : {std::pair{21, 22}, {22, 21}})
        net.GetApprch(node, net.NetNode(node)->FindApproachIdFromNode(from))
            ->mInputApproachLanesNumberPlus1 = 4;
    for (const int node : {1, 2})
        town.Timing(node, PRETIMED_CONTROLLER_TYPE, 0,
                    {{1, 15}, {2, 30}, {4, 30}, {5, 15}, {6, 30}, {8, 30}});
}

// Roundabouts of one, two and three lanes; a curve leads into the first one
inline void MakeCircles(TCNetwork& net) {
    NetworkBuilder town(net);
    town.Roundabout(1, 0, 0, 1, 25, 45);
    town.Roundabout(2, 900, 0, 2, 60, 92);
    town.Roundabout(3, 1900, 0, 3, 120, 165);
    for (const auto& [id, x, y] : {std::tuple{11, -900, 500},
                                   {12, 0, -700},
                                   {21, 900, -700},
                                   {22, 950, 700},
                                   {31, 1900, -800},
                                   {32, 1900, 800},
                                   {33, 2900, 0}})
        town.External(id, x, y);
    town.Street("Lake Road", 35, {11, 1, 2, 3, 33});
    town.Street("Mill Lane", 30, {12, 1});
    town.Street("Park Road", 30, {21, 2, 22});
    town.Street("Ring Road", 45, {31, 3, 32});
    town.Connect();
    for (const int node : {1, 2, 3})
        for (const auto& leg : net.NetNode(node)->mApproachs) {
            if (!leg) continue;
            leg->mRoundaboutMaxExitLaneId = node - 1;
            const int movement = leg->GetLaneGroup(LN_THRU) ? LN_THRU : leg->FindPrimeDirection();
            if (TCLaneGroup* main = leg->GetLaneGroup(movement))
                main->mLaneGroupLanesNumber = static_cast<int16_t>(node);
            for (const auto& group : leg->lngrps)
                if (group && group->mLaneGroupLanesNumber == 0)
                    group->mLaneGroupVolume = 50, group->mIsSharedBySettings = true;
        }
    TCApproach& curve = *net.GetApprch(1, net.NetNode(1)->FindApproachIdFromNode(11));
    curve.SetCurvePoint({-450, 0, 0}, false);
    curve.SetCurvePoint({-900, 100, 0}, true);
}

// A quarter of a circle with turn bays at its end, and an S
inline void MakeCurves(TCNetwork& net) {
    NetworkBuilder town(net);
    town.Signal(1, 0, 0);
    for (const auto& [id, x, y] :
         {std::tuple{2, 900, 900}, {3, -1200, 300}, {4, 0, -700}, {5, 0, 700}})
        town.External(id, x, y);
    town.Street("Curve Road", 35, {3, 1, 2});
    town.Street("High Street", 30, {4, 1, 5});
    town.Connect();
    for (const auto& leg : net.NetNode(1)->mApproachs) {
        if (!leg) continue;
        const std::string name = kApproachNames[static_cast<std::size_t>(leg->mApproachId)];
        town.Leg(1, name, {1, 150}, {2, 700}, {1, 160});
        town.Bays(1, name, 200, 150);
    }
    TCApproach& quarter = *net.GetApprch(1, net.NetNode(1)->FindApproachIdFromNode(2));
    quarter.SetCurvePoint({500, 0, 0}, false);
    quarter.SetCurvePoint({900, 400, 0}, true);
    TCApproach& twice = *net.GetApprch(1, net.NetNode(1)->FindApproachIdFromNode(3));
    twice.SetCurvePoint({-600, 0, 0}, false);
    twice.SetCurvePoint({-600, 300, 0}, true);
    town.Timing(1, PRETIMED_CONTROLLER_TYPE, 0,
                {{1, 15}, {2, 40}, {3, 15}, {4, 30}, {5, 15}, {6, 40}, {7, 15}, {8, 30}});
}

// Lanes end at bends: the right one, the left one, and begin again
inline void MakeLaneDrops(TCNetwork& net) {
    NetworkBuilder town(net);
    town.External(1, -900, 0);
    town.Bend(2, -300, 0);
    town.Bend(3, 300, 60);
    town.External(4, 900, 60);
    town.Street("Valley Road", 45, {1, 2, 3, 4});
    town.Connect();
    const std::tuple<int, int, int> lanes[] = {{2, 1, 4}, {3, 2, 3}, {4, 3, 2},
                                               {3, 4, 2}, {2, 3, 3}, {1, 2, 4}};
    for (const auto& [to, from, count] : lanes)
        net.GetApprch(to, net.NetNode(to)->FindApproachIdFromNode(from))
            ->mInputApproachLanesNumberPlus1 = count + 1;
    net.GetApprch(3, net.NetNode(3)->FindApproachIdFromNode(2))->bDropLeft = true;
}

// Signals only 40, 70 and 100 feet apart
inline void MakeShortLinks(TCNetwork& net) {
    NetworkBuilder town(net);
    const std::pair<int, int> signals[] = {{1, 0}, {2, 40}, {3, 110}, {4, 210}};
    for (const auto& [id, x] : signals) {
        town.Signal(id, x, 0);
        town.External(10 + id, x, -500);
        town.External(20 + id, x, 500);
    }
    town.External(31, -600, 0);
    town.External(32, 800, 0);
    town.Street("Main Street", 30, {31, 1, 2, 3, 4, 32});
    for (const auto& [id, x] : signals)
        town.Street(std::to_string(id) + "th Avenue", 30, {10 + id, id, 20 + id});
    town.Connect();
    for (const auto& [id, x] : signals) {
        for (const char* leg : {"EB", "WB"})
            town.Leg(id, leg, {0, 50, true}, {1, 400}, {0, 50, true});
        for (const char* leg : {"NB", "SB"})
            town.Leg(id, leg, {0, 50, true}, {1, 200}, {0, 50, true});
        town.Timing(id, PRETIMED_CONTROLLER_TYPE, 0, {{2, 40}, {4, 30}, {6, 40}, {8, 30}});
    }
}

// A road that joins another at three degrees, and one at one degree
inline void MakeMerges(TCNetwork& net) {
    NetworkBuilder town(net);
    town.Stop(1, 0, 0);
    town.Stop(2, 1500, 0);
    for (const auto& [id, x, y] :
         {std::tuple{11, -1500, 0}, {12, 3000, 0}, {13, -1500, -79}, {14, 500, -18}})
        town.External(id, x, y);
    town.Street("Freeway", 55, {11, 1, 2, 12});
    town.Street("First Ramp", 45, {13, 1});
    town.Street("Second Ramp", 45, {14, 2});
    town.Connect();
    for (const int node : {1, 2})
        for (const auto& leg : net.NetNode(node)->mApproachs) {
            TCLaneGroup* main = leg ? leg->GetLaneGroup(leg->FindPrimeDirection()) : nullptr;
            if (!main) continue;
            main->mLaneGroupLanesNumber = 2;
            main->mLaneGroupVolume = 900;
        }
}

struct Junction {
    const char* name;
    void (*make)(TCNetwork&);
};
constexpr Junction kJunctions[] = {
    {"fivelegs", MakeFiveLegs}, {"roundabout", MakeRoundabout},   {"islands", MakeIslands},
    {"bends", MakeBends},       {"sixlegs", MakeSixLegs},         {"tees", MakeTees},
    {"oneway", MakeOneWayPair}, {"interchange", MakeInterchange}, {"circles", MakeCircles},
    {"curves", MakeCurves},     {"drops", MakeLaneDrops},         {"short", MakeShortLinks},
    {"merges", MakeMerges},
};
