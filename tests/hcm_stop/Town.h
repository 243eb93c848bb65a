#pragma once
#include "AnalysingHost.h"
#include "DrawnNetwork.h"
#include "NetworkBuilder.h"
#include "PonApproachIds.h"
#include "PonNodeSUnit.h"
#include <gmock/gmock.h>

constexpr int NB = 2, EB = 4, WB = 6, SB = 8;

// An edited network with the analyses. Its node 1 is the one that tests look at.
struct Town {
    struct Host : AnalysingHost {
        void Log(const std::string& category, const std::string& text) override {
            log.push_back(category + ": " + text);
        }
        void Status(const std::string& text) override { status = text; }
        bool IsLoaded(const TCNetwork&) const override { return true; }
        std::vector<std::string> log;
        std::string status;
    };

    Town() { net.ClearUpdate(); }

    // Typed in one step, after which everything is calculated anew.
    template <typename Edit> void Change(Edit edit) {
        NetTrans trans(net, false);
        edit();
        for (TCNode* node : net.Nodes())
            node->AddToNodeCurrentChanges({dirLane, dirVol, dirTiming, dirUnsig});
        trans.end();
    }
    void Crossroads() {
        build.Crossroads(1, 900, {.south = 11, .north = 12, .west = 13, .east = 14});
    }
    void Tee(int stem) { // from the south (NB) or the north (SB)
        build.External(11, 0, stem == NB ? -900 : 900);
        build.External(13, -900, 0);
        build.External(14, 900, 0);
        build.Street("Oak Street", 30, {13, 1, 14});
        build.Street("Elm Lane", 30, {1, 11});
        build.Connect();
    }
    void Signs(std::initializer_list<int> stopped, int node = 1) {
        ForEachApproach(*net.NetNode(node), [&](TCApproach& leg) {
            leg.mApproachUnsigType =
                std::ranges::count(stopped, leg.mApproachId) ? UNSIGNAL_STOP : UNSIGNAL_FREE;
        });
    }
    void Traffic(int peakHourFactor, int heavyVehicles) {
        for (TCNode* node : net.Nodes())
            ForEachLaneGroup(*node, [&](TCLaneGroup& group) {
                group.mPeakHourFactor = static_cast<int16_t>(peakHourFactor);
                group.mHeavyVehicles = heavyVehicles;
            });
    }

    TCNode& Node(int id = 1) { return *net.NetNode(id); }
    TCUnsig& Stop(int id = 1) { return static_cast<TCUnsig&>(Node(id)); }
    TSApproach& Leg(int approach, int node = 1) { return *SApproach(Node(node), approach); }
    TSLaneGroup& Group(int approach, int movement, int node = 1) {
        return *SLaneGroup(Node(node), approach, movement);
    }

    Host host;
    TSNetwork net{host};
    NetworkBuilder build{net};
};

// The manual's T intersection; the westbound left turn is 150 in its 2000 edition and 160 later.
inline void LayPublishedTee(Town& town, int eastbound, int westboundLeft) {
    town.Change([&] {
        town.build.Stop(1, 0, 0);
        town.Tee(NB);
        town.Signs({NB});
        town.build.Leg(1, "EB", {}, {1, eastbound}, {0, 40, true});
        town.build.Leg(1, "WB", {1, westboundLeft}, {1, 300}, {});
        town.build.Leg(1, "NB", {1, 40}, {}, {0, 120, true});
        town.Traffic(100, 10);
    });
}

// The manual's all-way stop at a T.
inline void LayPublishedAllWayTee(Town& town, int peakHourFactor, int heavyVehicles) {
    town.Change([&] {
        town.build.Stop(1, 0, 0);
        town.Tee(SB);
        town.Signs({EB, WB, SB});
        town.build.Leg(1, "EB", {0, 50, true}, {1, 300}, {});
        town.build.Leg(1, "WB", {}, {1, 300}, {0, 100, true});
        town.build.Leg(1, "SB", {1, 100}, {}, {0, 50, true});
        town.Traffic(peakHourFactor, heavyVehicles);
    });
}

// The manual's single-lane roundabout, with a free bypass from the north and a yielding one from
// the east.
inline void LayPublishedRoundabout(Town& town) {
    town.Change([&] {
        town.build.Roundabout(1, 0, 0, 1, 40, 56);
        town.Crossroads();
        town.build.Leg(1, "NB", {0, 105, true}, {1, 210}, {0, 50, true});
        town.build.Leg(1, "SB", {0, 175, true}, {1, 95}, {1, 580});
        town.build.Leg(1, "EB", {0, 190, true}, {1, 280}, {0, 85, true});
        town.build.Leg(1, "WB", {0, 110, true}, {1, 395}, {1, 610});
        for (const auto& [leg, uTurns] : {std::pair{NB, 30}, {SB, 20}, {EB, 50}, {WB, 20}}) {
            town.Group(leg, LN_U_TURN).mLaneGroupVolume = static_cast<int16_t>(uTurns);
            town.Group(leg, LN_U_TURN).mIsSharedBySettings = true;
        }
        town.Leg(SB).mRightChannelType = 2;
        town.Leg(WB).mRightChannelType = 1;
        town.Group(EB, LN_RIGHT_TURN).mLaneGroupConflictPeds = 50; // they cross the south leg
        town.Traffic(94, 2);
    });
}

//            22             12
//             |              |
//     21 ---- 2 -- 3 bend -- 1 ---- 14       a pretimed signal 600 ft west of node 1,
//             |              |               whose kind is given
//            23             11
inline void LayBehindSignal(Town& town, eObjType kind) {
    town.Change([&] {
        NetworkBuilder& build = town.build;
        build.Node(kind, 1, 0, 0);
        build.Signal(2, -600, 0);
        build.Bend(3, -250, 0);
        for (const auto& [id, x, y] : {std::tuple{11, 0, -900},
                                       {12, 0, 900},
                                       {14, 900, 0},
                                       {21, -1500, 0},
                                       {22, -600, 900},
                                       {23, -600, -900}})
            build.External(id, x, y);
        build.Street("Oak Street", 30, {21, 2, 3, 1, 14});
        build.Street("Elm Lane", 30, {11, 1, 12});
        build.Street("Main Street", 30, {23, 2, 22});
        build.Connect();
        for (const int node : {1, 2}) {
            build.Leg(node, "EB", {1, 0}, {2, 1400}, {1, 0});
            build.Leg(node, "WB", {1, 60}, {2, 500}, {0, 30, true});
            build.Leg(node, "NB", {1, 45}, {1, 20}, {0, 0, true});
            build.Leg(node, "SB", {0, 0, true}, {1, 15}, {0, 35, true});
        }
        if (kind == OT_UNSIG) town.Signs({NB, SB});
        for (const int node : {1, 2}) {
            if (!town.Node(node).IsSignal()) continue;
            town.Node(node).Plan()->mTimePlanMainStreetOrientation = 1;
            build.Timing(node, PRETIMED_CONTROLLER_TYPE, 12, {{2, 45}, {4, 35}, {6, 45}, {8, 35}});
        }
        town.Traffic(100, 0);
    });
}
