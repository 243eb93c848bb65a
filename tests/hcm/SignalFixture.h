#pragma once
#include "HcmSignalAnalysis.h"
#include "NetworkBuilder.h"
#include "PonNetworkSUnit.h"
#include "PonNodeSUnit.h"
#include "PonPhasesUnit.h"
#include "TemporaryFolder.h"
#include <gtest/gtest.h>

// Signal 1 with a fixed cycle of 100 s. North-south is the main street: NB runs in phase 2, EB in
// 4, SB in 6, WB in 8. Every turn has a lane of its own, left turns lead and are protected only;
// yellow 3.5 s, all-red 1 s; the peak-hour factor is 1 and 2 % are heavy vehicles.
class TestSignal {
public:
    enum class Legs {
        Four,
        NoNorthLeg,      // NB is the stem of a T, and all left turns are permitted
        NorthwestForEast // NB has two left turns and SB two right turns
    };

    explicit TestSignal(Legs legs = Legs::Four) {
        NetTrans trans(net, false);
        build.Signal(1, 0, 0);
        if (legs == Legs::Four) {
            build.Crossroads(1, 800, {.south = 2, .north = 3, .west = 4, .east = 5});
            build.Leg(1, "SB", {1, 85}, {2, 540}, {1, 70});
        } else if (legs == Legs::NorthwestForEast) {
            for (const auto& [id, x, y] :
                 {std::tuple{2, 0, -800}, {3, 0, 800}, {4, -800, 0}, {5, -600, 600}})
                build.External(id, x, y);
            build.Street("Main Street", 30, {2, 1, 3});
            build.Street("Oak Street", 30, {4, 1});
            build.Street("Elm Street", 30, {5, 1});
            build.Connect();
            build.Leg(1, "SB", {}, {2, 540}, {1, 70});
            build.Leg(1, "SE", {1, 75}, {}, {1, 110});
            Group("NB", LN_LEFT_TURN_2).mLaneGroupLanesNumber = 1;
            Group("NB", LN_LEFT_TURN_2).mLaneGroupVolume = 60;
        } else {
            build.External(2, 0, -800);
            build.External(4, -800, 0);
            build.External(5, 800, 0);
            build.Street("Main Street", 30, {2, 1});
            build.Street("Oak Street", 30, {4, 1, 5});
            build.Connect();
        }
        build.Leg(1, "NB", {1, 130}, {2, 710}, {1, 95});
        build.Leg(1, "EB", {1, 60}, {1, 310}, {1, 45});
        if (legs != Legs::NorthwestForEast) build.Leg(1, "WB", {1, 75}, {1, 260}, {1, 110});
        if (legs == Legs::Four)
            build.Timing(1, ACT_COORDINATED_CONTROLLER_TYPE, 0,
                         {{1, 15}, {2, 40}, {3, 14}, {4, 31}, {5, 18}, {6, 37}, {7, 13}, {8, 32}});
        else if (legs == Legs::NoNorthLeg)
            build.Timing(1, ACT_COORDINATED_CONTROLLER_TYPE, 0, {{2, 40}, {4, 60}, {8, 60}});
        else
            build.Timing(1, ACT_COORDINATED_CONTROLLER_TYPE, 0,
                         {{2, 55}, {4, 45}, {5, 18}, {6, 37}, {8, 45}});
        ForEachLaneGroup(Node(), [&](TCLaneGroup& group) {
            group.mPeakHourFactor = 100;
            if (group.mLaneGroupDirection == LN_LEFT_TURN && legs == Legs::Four)
                group.SetPhases(group.ProtPhases(), {}, false);
        });
        if (legs == Legs::NoNorthLeg) Phases("NB", LN_LEFT_TURN, {2}, {});
        if (legs == Legs::NorthwestForEast)
            for (const auto& [leg, phase] : {std::pair{"NB", 2}, {"EB", 4}, {"SE", 6}, {"SB", 8}})
                for (int turn = LN_LEFT_TURN_2; turn <= LN_RIGHT_TURN_2; ++turn)
                    if (Leg(leg).GetLaneGroup(turn))
                        turn == LN_THRU || phase == 4 || phase == 6
                            ? Phases(leg, turn, {phase}, {})
                            : Phases(leg, turn, {}, {phase});
        for (int id = 1; id <= 8; ++id)
            if (TCPhase* phase = Plan().GetCPhaseObject(id)) {
                phase->mPhaseYellowTime = 35;
                phase->mPhaseAllRedtime = 10;
            }
        Node().SetNodeData(PRETIMED_CONTROLLER_TYPE, itControlType);
        Node().AddToNodeCurrentChanges({dirVol, dirLane, dirTiming});
        trans.end();
        net.mNetworkIsChanged = false;
    }

    TSSignal& Node() { return *AsSignal(net.NetNode(1)); }
    TCTimePlan& Plan() { return *Node().Plan(); }
    TCPhase& Phase(int id) { return *Plan().GetCPhaseObject(id); }
    TCApproach& Leg(const std::string& name) { return build.Approach(1, name); }
    TCLaneGroup& Group(const std::string& name, int direction) {
        return *Leg(name).GetLaneGroup(direction);
    }

    void Phases(const std::string& name, int direction, std::array<int, 4> prot,
                std::array<int, 4> perm) {
        Group(name, direction).SetPhases({{prot}}, {{perm}}, false);
    }
    void Lanes(const std::string& name, NetworkBuilder::Movement left,
               NetworkBuilder::Movement thru, NetworkBuilder::Movement right) {
        const NodeEdit edit(Node(), {dirLane, dirVol});
        build.Leg(1, name, left, thru, right);
    }

    template <class E> std::string Analyse(UserIs user = UserIs::Absent) {
        std::string message = "not set";
        HcmSignalAnalysis<E>::PerformComputation(&Node(), user == UserIs::Present, message);
        return message;
    }
    template <class E> const SignalResults<E>& Results() {
        EXPECT_EQ(Analyse<E>(), "");
        return SignalResults<E>::Of(Node());
    }

    std::string Bytes() {
        const TemporaryFolder folder;
        net.SaveFile(folder / "net.pon", TCNetwork::SaveMode::Copy);
        return FileContent(folder / "net.pon");
    }

private:
    struct Host : IEditorHost {
        bool IsLoaded(const TCNetwork&) const override { return true; }
    } host;

public:
    TSNetwork net{host};
    NetworkBuilder build{net};
};
