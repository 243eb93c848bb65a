#include "EditorNetwork.h"
#include "MapLabels.h"
#include "NetworkBuilder.h"
#include "NetworkGenerator.h"
#include "NodeImage.h"
#include "PonPhasesUnit.h"
#include "TemporaryFolder.h"
#include <gtest/gtest.h>
#include <random>

namespace {

std::string Bytes(TSNetwork& net) {
    const TemporaryFolder folder;
    net.SaveFile(folder / "net.pon", TCNetwork::SaveMode::Copy, TCNetwork::FileFormat::Current);
    return FileContent(folder / "net.pon");
}

// Where two files differ first, for a message that can be read.
testing::AssertionResult Same(const std::string& now, const std::string& wanted) {
    if (now == wanted) return testing::AssertionSuccess();
    const size_t at = static_cast<size_t>(
        std::mismatch(now.begin(), now.end(), wanted.begin(), wanted.end()).first - now.begin());
    return testing::AssertionFailure()
           << now.size() << " bytes for " << wanted.size() << ", from byte " << at << " on";
}

// What every part of the program relies on, whatever users do; empty when it holds.
std::string Disorder(const TSNetwork& net) {
    for (int id = 1; id <= kMaxNodeId; ++id) {
        const TCNode* node = net.NetNode(id);
        if (!node) continue;
        const std::string where = " at node " + std::to_string(id);
        if (node->mNodeId != id || id > net.mMaxNodeId || node->NumberOfNotNilApproaches() == 0)
            return "a lost node" + where;
        if (node->IsSignal())
            for (const int other : node->Plan()->NodeIds())
                if (!net.NetNode(other) || net.NetNode(other)->Plan() != node->Plan())
                    return "a plan that is not shared" + where;
        for (const auto& approach : node->mApproachs) {
            const TCApproach* reverse = approach ? approach->ReverseApp() : nullptr;
            if (approach && (!reverse || reverse->ReverseApp() != approach.get()))
                return "half a link" + where;
            for (int movement = LN_U_TURN; approach && movement <= LN_RIGHT_TURN_2; ++movement)
                if (const TCLaneGroup* group = approach->GetLaneGroup(movement);
                    group && group->mDestinationNodeId !=
                                 node->GetAdjacentNodeId(group->mDestinationApproachId))
                    return "a movement to elsewhere" + where;
        }
    }
    return {};
}

// Somebody who tries everything.
class RestlessUser {
public:
    RestlessUser(EditorNetwork& edited, unsigned seed)
        : editor(edited), net(edited.net), random(seed) {}

    bool deletesOften = false;

    void SpreadTraffic() { // light and uneven, so that nobody's green is at its limit
        const NetTrans traffic(net);
        for (TCNode* node : net.Nodes())
            ForEachLaneGroup(
                *node, [this](TSLaneGroup& group) { group.SetData(Pick(0, 30) * 10, itVolume); });
    }

    std::string EditSomething() {
        const int id = AnyNode();
        TCNode* node = net.NetNode(id);
        TSSignal *signal = AnySignal(), *other = AnySignal();
        int kind = node ? Pick(0, 15) : 15;
        if (node && deletesOften && Pick(0, 3) == 0) kind = Pick(0, 1);
        switch (kind) {
        case 0: net.DeleteNode(id, false); break;
        case 1: net.DeleteLink(id, Pick(1, 9)); break;
        case 2: net.MoveNetworkNode(id, AnyPoint()); break;
        case 3: node->SetNodeData(Pick(1, net.mMaxNodeId + 5), itNodeNumber); break;
        case 4: net.convertUnits(!net.mIsMetric); break;
        case 5:
            if (node->IsIntersection())
                net.ChangeNodeControlType(id, Pick(0, 1) ? PRETIMED_CONTROLLER_TYPE
                                                         : UNSIGNALLED_CONTROLLER_TYPE);
            break;
        case 6:
            if (signal) signal->SetNodeData(10 * Pick(60, 120), itCycle);
            break;
        case 7:
            if (signal && other) signal->SPlan()->Adopt(other->mNodeId);
            break;
        case 8:
            if (signal) signal->SPlan()->MakeUnique(signal->mNodeId);
            break;
        case 9:
            ForEachApproach(*node, [this](TSApproach& leg) {
                leg.SetData(Pick(0, 60), static_cast<eAprItem>(Pick(0, itTWLTL)));
            });
            break;
        case 10:
        case 11:
            ForEachLaneGroup(*node, [this](TSLaneGroup& group) {
                group.SetData(Pick(0, 3) * 10, static_cast<eLGItem>(Pick(itVolume, itPercShared)));
            });
            break;
        case 12:
            for (int phase = 1; signal && phase <= kMaxPhaseId; ++phase)
                if (TSPhase* object = signal->SPlan()->GetPhaseObject(phase))
                    object->SetPhaseData(Pick(0, 200),
                                         static_cast<ePhItem>(Pick(itMinGreen, itPhaseWeightDelay)),
                                         Pick(0, 1));
            break;
        case 13: net.SetAllLnGrps(Pick(0, 900), itVolume, "%any%", {}); break;
        case 14: net.DefaultNetSets({}, {SIM_NET_DEFAULTS, SIM_DETECTOR_TEMPLATES}); break;
        default: { // often on from where another street ends
            const PointInfo from = node && Pick(0, 1) ? node->mCNodePoint : AnyPoint(),
                            to = AnyPoint();
            editor.Line(from.x, from.y, to.x, to.y);
        }
        }
        return "edit " + std::to_string(kind) + " of node " + std::to_string(id);
    }

private:
    int Pick(int from, int to) { return std::uniform_int_distribution(from, to)(random); }
    int AnyNode() {
        for (int tries = 0; tries < 200; ++tries)
            if (const int id = Pick(1, std::max<int>(net.mMaxNodeId, 1)); net.NetNode(id))
                return id;
        return 0;
    }
    TSSignal* AnySignal() {
        for (int tries = 0; tries < 20; ++tries)
            if (TSSignal* signal = AsSignal(net.NetNode(AnyNode()))) return signal;
        return nullptr;
    }
    PointInfo AnyPoint() {
        const TCNode* node = Pick(0, 1) ? net.NetNode(AnyNode()) : nullptr;
        const PointInfo near = node ? node->mCNodePoint : PointInfo{};
        return {near.x + Pick(-900, 900), near.y + Pick(-900, 900), 0};
    }

    EditorNetwork& editor;
    TSNetwork& net;
    std::mt19937 random;
};

// Calculation and map go by what an edit says of itself: the nodes that it changed in silence.
std::vector<int> Unannounced(const NetworkImage& before, const TSNetwork& net) {
    std::vector<int> ids;
    if (!net.mNetworkCurChanges.Empty()) return ids; // of everything
    for (const int id : before.DifferingNodes(net))
        if (const TCNode* node = net.NetNode(id);
            node && (node->mNodeCurChanges + node->mNodeChangedFlags).Empty())
            ids.push_back(id);
    return ids;
}

using Figures = std::map<int, std::vector<int>>; // by signal

Figures FiguresOf(TSNetwork& net) {
    net.CalcNetMOEs(0);
    Figures figures;
    for (TCNode* node : net.Nodes())
        if (AsSignal(node))
            ForEachLaneGroup(*node, [&all = figures[node->mNodeId]](const TSLaneGroup& group) {
                all.insert(all.end(),
                           {group.mLaneGroupDelay, group.blockDelay, group.stops, group.vehsCutoff,
                            group.GetSatFlowRateProt(), group.GetSatFlowRatePerm()});
            });
    return figures;
}

Figures WithNaturalCycles(TSNetwork& net) {
    Figures figures = FiguresOf(net);
    net.CalcNatCycs(0);
    for (auto& [id, all] : figures) all.push_back(net.NetNode(id)->Plan()->mNaturalCycle);
    return figures;
}

Figures FiguresOfAWholeCalculation(TSNetwork& net) {
    NetTrans whole(net, false);
    // traces and routes every platoon anew
    net.AddToNetworkCurChanges(NET_CHANGED_ATTACHED_DXF);
    whole.end();
    return FiguresOf(net);
}

} // namespace

// Whatever is done, in any order, can be undone to the byte, and done again.
TEST(Editing, HundredMixedEditsGoBackAndForth) {
    for (const unsigned seed : {1u, 2u}) {
        EditorNetwork editor;
        TSNetwork& net = editor.net;
        MakeGridNetwork(net, 2, 2);
        net.undoMang.Clear();
        RestlessUser user(editor, seed);
        std::vector<std::string> states{Bytes(net)};
        for (int i = 0; i < 100; ++i) {
            try {
                NetTrans trans(net); // several edits of one command are one step
                NetworkImage before;
                before.Take(net);
                const std::string edit = user.EditSomething();
                EXPECT_EQ(Unannounced(before, net), std::vector<int>()) << edit;
                trans.end();
            } catch (const std::exception&) {} // a value that does not fit
            ASSERT_EQ(Disorder(net), "") << "after edit " << i << " of seed " << seed;
            if (std::string now = Bytes(net); now != states.back())
                states.push_back(std::move(now));
        }
        ASSERT_GT(states.size(), 50u);
        const size_t last = states.size() - 1;
        // A step may have changed nothing that is stored: then the next one follows.
        const auto go = [&](size_t from, size_t to, auto canStep, auto step) {
            while (from != to && canStep()) {
                step();
                const std::string now = Bytes(net);
                if (now == states[from]) continue;
                from = from < to ? from + 1 : from - 1;
                ASSERT_TRUE(Same(now, states[from])) << "state " << from << " of seed " << seed;
            }
            EXPECT_EQ(from, to) << "seed " << seed;
        };
        go(
            last, 0, [&] { return net.undoMang.CanUndo(); }, [&] { net.undoMang.PerformUndo(); });
        go(
            0, last, [&] { return net.undoMang.CanRedo(); }, [&] { net.undoMang.PerformRedo(); });
        if (HasFatalFailure()) return;
    }
}

// An edit recalculates only what it reaches, and nobody can tell. MIXED_EDITS=10000 tries that
// many.
TEST(Editing, MixedEditsGiveTheFiguresOfTheFileOpenedAgain) {
    constexpr int kEditsOfTown = 15;
    const char* const wanted = std::getenv("MIXED_EDITS");
    const int towns = wanted ? std::atoi(wanted) / kEditsOfTown + 1 : 3;
    const TemporaryFolder folder;
    for (int town = 1; town <= towns && !HasFailure(); ++town) {
        EditorNetwork editor;
        TSNetwork& net = editor.net;
        MakeGridNetwork(net, 2 + town % 3, 3);
        RestlessUser user(editor, static_cast<unsigned>(town));
        user.deletesOften = town % 2;
        user.SpreadTraffic();
        for (int i = 0; i < kEditsOfTown; ++i) {
            try {
                NetTrans trans(net);
                user.EditSomething();
                trans.end();
            } catch (const std::exception&) { continue; } // a value that does not fit
            const Figures told = WithNaturalCycles(net);
            net.SaveFile(folder / "net.pon", TCNetwork::SaveMode::Copy);
            EditorNetwork again;
            again.net.OpenFile(folder / "net.pon", true);
            ASSERT_EQ(told, WithNaturalCycles(again.net)) << "edit " << i << " in town " << town;
        }
    }
}

// Four signals in a row: when the second leaves the cycle, the third sends other platoons on to the
// fourth, though it shares its plan with the first.
TEST(Editing, EverySignalOfAPlanPassesOnWhatChangesUpstream) {
    EditorNetwork editor;
    TSNetwork& net = editor.net;
    MakeGridNetwork(net, 1, 4);
    constexpr int kFirst = 6, kSecond = 7, kThird = 8, kFourth = 9;
    AsSignal(net.NetNode(kFirst))->SPlan()->Adopt(kThird);
    const Figures before = FiguresOf(net);
    AsSignal(net.NetNode(kSecond))->SetNodeData(1120, itCycle);
    const Figures after = FiguresOf(net);
    EXPECT_NE(after.at(kFourth), before.at(kFourth));
    EXPECT_EQ(after, FiguresOfAWholeCalculation(net));
}

// The queue of the second one fills the short one-way street between them.
TEST(Editing, ASignalIsNoLongerBlockedByOneThatIsGone) {
    constexpr int kFirst = 4, kSecond = 5;
    for (const auto control : {UNSIGNALLED_CONTROLLER_TYPE, CIRCLE_CONTROLLER_TYPE}) {
        EditorNetwork editor;
        TSNetwork& net = editor.net;
        MakeGridNetwork(net, 1, 2);
        net.MoveNetworkNode(kSecond, {200, 0, 0});
        NetTrans trans(net);
        NetworkBuilder town(net);
        for (const int node : {kFirst, kSecond}) {
            town.Leg(node, "EB", {0, 0}, {2, 1100}, {0, 0});
            town.Leg(node, "WB", {0, 0}, {0, 0}, {0, 0});
            net.NetNode(node)->AddToNodeCurrentChanges({dirVol, dirLane});
        }
        trans.end();
        const Figures before = FiguresOf(net);
        net.ChangeNodeControlType(kSecond, control);
        const Figures after = FiguresOf(net);
        EXPECT_NE(after.at(kFirst), before.at(kFirst));
        EXPECT_EQ(after, FiguresOfAWholeCalculation(net));
    }
}

// Left turns wait for pedestrians, who have less room where the street behind them has one lane. In
// the present cycle the opposing queue outlasts them anyway, in shorter ones it doesn't.
TEST(Editing, ANaturalCycleFollowsLanesThatMakeNoDifferenceToThePresentOne) {
    EditorNetwork editor;
    TSNetwork& net = editor.net;
    for (const int y : {0, 1000}) editor.Line(-1000, y, 1000, y);
    editor.Line(0, -1000, 0, 2000);
    const int id = net.NodeInPoint({0, 0, 0}), next = net.NodeInPoint({0, 1000, 0});
    net.ChangeNodeControlType(id, PRETIMED_CONTROLLER_TYPE);
    NetTrans trans(net);
    NetworkBuilder town(net);
    for (const char* leg : {"EB", "WB"}) town.Leg(id, leg, {1, 210}, {2, 1400}, {0, 20});
    for (const char* leg : {"NB", "SB"}) town.Leg(id, leg, {1, 20}, {1, 200}, {0, 20});
    town.Leg(next, "NB", {0, 50}, {1, 50}, {1, 50});
    for (const char* leg : {"EB", "WB"})
        net.NetNode(id)->GetLG(NetworkBuilder::Slot(leg), LN_LEFT_TURN)->SetData(200, itPeds);
    for (const int node : {id, next}) net.NetNode(node)->AddToNodeCurrentChanges({dirVol, dirLane});
    trans.end();
    AsSignal(net.NetNode(id))->SetNodeData(1800, itCycle);

    const Figures before = WithNaturalCycles(net);
    net.DeleteLink(next, NetworkBuilder::Slot("WB")); // with the lane that turned into it
    const Figures after = WithNaturalCycles(net);
    EXPECT_NE(after.at(id), before.at(id));
    const TemporaryFolder folder;
    ASSERT_TRUE(editor.SaveAs(folder / "net.pon"));
    EditorNetwork again;
    again.net.OpenFile(folder / "net.pon", true);
    EXPECT_EQ(after, WithNaturalCycles(again.net));
}

// The map works out only those factors anew that an edit has reached.
TEST(Editing, CoordFactorsOnTheMapAreThoseOfAnEmptyMap) {
    EditorNetwork editor;
    TSNetwork& net = editor.net;
    net.mMapNodeInfoType = giCFNatural;
    const auto factors = [&net] {
        net.MakeDiagramScene(0);
        std::vector<int> all;
        for (TCNode* node : net.Nodes())
            if (AsSignal(node))
                ForEachApproach(*node, [&all](const TSApproach& approach) {
                    all.push_back(approach.mApproachCoordFactor);
                });
        return all;
    };
    MakeGridNetwork(net, 3, 3);
    RestlessUser user(editor, 5);
    for (int i = 0; i < 8; ++i) {
        try {
            NetTrans trans(net);
            user.EditSomething();
            trans.end();
        } catch (const std::exception&) { continue; } // a value that does not fit
        const auto shown = factors();
        for (TCNode* node : net.Nodes())
            ForEachApproach(*node, [](TSApproach& approach) { approach.mShownCoordFactor = {}; });
        ASSERT_EQ(shown, factors()) << "after edit " << i;
    }
}

// A network of this size is compared with its last step by several threads.
TEST(Editing, WhatNobodyAnnouncedIsUndoneAnywhereInALargeNetwork) {
    EditorNetwork editor;
    TSNetwork& net = editor.net;
    for (int street = 0; street < 135; ++street) editor.Line(0, 200 * street, 1000, 200 * street);
    ASSERT_EQ(net.mMaxNodeId, 270);
    const std::string before = Bytes(net);
    NetTrans trans(net);
    net.SaveForUndo(1);
    for (TCNode* node : net.Nodes()) node->description = "changed";
    trans.end();
    net.undoMang.PerformUndo();
    EXPECT_TRUE(Same(Bytes(net), before));
}
