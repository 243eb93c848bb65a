#include "BicycleCalc.h"
#include "HcsFiles.h"
#include "MapLabels.h"
#include "NetworkGenerator.h"
#include "PedCalc.h"
#include "PonSignalUnit.h"
#include "RecordingPaintDevice.h"
#include "TemporaryFolder.h"
#include "TestFolders.h"
#include "Town.h"
#include <random>

using testing::ElementsAre;

namespace {

struct MapOfTown : testing::Test, Town {
    std::string Label(eGridInfo info, int node = 1) {
        net.mMapNodeInfoType = info;
        host.Figures()->PrepareLabels(net);
        return host.Figures()->Label(Node(node));
    }
    std::vector<std::string> Rows(eTextType type, int leg) {
        net.mMapDiagramType = type;
        host.Figures()->PrepareDiagrams(net);
        std::vector<std::string> rows;
        for (const int movement : {LN_LEFT_TURN, LN_THRU, LN_RIGHT_TURN})
            if (Leg(leg).GetLG(movement))
                rows.push_back(host.Figures()->RowText(Group(leg, movement)));
        return rows;
    }
    static std::vector<std::string> Words(const SIM_Scene& scene) {
        constexpr int far = 100000;
        RecordingPaintDevice device;
        scene.PaintScene({-far, far, far, -far, 1, 1, nullptr, 0}, device, RasterOp::Copy,
                         NoColour);
        std::vector<std::string> words;
        for (const auto& figure : device.figures)
            if (figure.kind == RecordingPaintDevice::Kind::Text) words.push_back(figure.text);
        return words;
    }
};

} // namespace

TEST_F(MapOfTown, TwoWayStopShowsEachMovementTheLaneThatItUses) {
    LayPublishedTee(*this, 240, 160);
    EXPECT_EQ(Label(giHCM2010IntDelay) + " " + Label(giHCM6thIntDelay), "4.1 4.1");
    EXPECT_EQ(Label(giHCM6thLOSNode), "");
    EXPECT_EQ(Label(giAverageDelay), "U");
    EXPECT_THAT(Rows(ttHCM2010Delay, NB), ElementsAre("14.9", "14.9"));
    EXPECT_THAT(Rows(ttHCM6thLOS, WB), ElementsAre("A", "-"));
    EXPECT_THAT(Rows(ttHCM6thDelay, WB), ElementsAre("8.3", "-"));
    EXPECT_THAT(Rows(ttVC, NB), ElementsAre("0.31", "0.31"));

    Change([&] { build.Leg(1, "NB", {1, 40}, {}, {1, 120}); });
    EXPECT_THAT(Rows(ttHCM2010LOS, NB), ElementsAre("C", "B")); // 40 of 268, 120 of 760
    Change([&] { Signs({}); });
    EXPECT_EQ(Label(giHCM2010IntDelay), "");
    EXPECT_THAT(Rows(ttHCM2010LOS, NB), ElementsAre("", ""));
}

// Traffic against a full lane can't turn left, and closes its own lane to those who cross.
TEST_F(MapOfTown, AMovementShowsItsLaneThatNeverMoves) {
    Change([&] {
        build.Stop(1, 0, 0);
        Crossroads();
        Signs({NB, SB});
        for (const char* leg : {"EB", "WB"}) build.Leg(1, leg, {1, 20}, {1, 300}, {0, 20, true});
        build.Leg(1, "NB", {0, 20, true}, {2, 60}, {0, 10, true});
        build.Leg(1, "SB", {}, {1, 900}, {});
    });
    EXPECT_THAT(Rows(ttHCM6thDelay, NB), ElementsAre("-", "-", testing::StartsWith("1")));
    EXPECT_THAT(Rows(ttHCM6thLOS, NB), ElementsAre("-", "-", "C"));
}

TEST_F(MapOfTown, AllWhoLeaveAnExitRampByItsOneLaneWaitAlike) {
    Change([&] {
        build.Stop(1, 0, 0);
        Crossroads();
        Signs({NB, SB});
        for (const char* leg : {"EB", "WB"}) build.Leg(1, leg, {}, {1, 300}, {});
        build.Leg(1, "NB", {}, {}, {});
        build.Leg(1, "SB", {1, 90}, {0, 5}, {0, 150});
    });
    for (const bool allWay : {false, true}) {
        if (allWay) Signs({EB, WB, NB, SB});
        const std::vector<std::string> rows = Rows(ttHCM6thDelay, SB);
        EXPECT_GT(std::atof(rows.front().c_str()), 5);
        EXPECT_THAT(rows, testing::Each(rows.front()));
    }
}

TEST_F(MapOfTown, AllWayStop) {
    LayPublishedAllWayTee(*this, 100, 0);
    EXPECT_EQ(Label(giLOS) + Label(giHCM2010LOSNode) + Label(giHCM6thLOSNode), "BBB");
    Change([&] { build.Leg(1, "EB", {1, 20}, {1, 420}, {}); });
    EXPECT_THAT(Rows(ttHCM6thLOS, EB), ElementsAre("A", "C"));
}

TEST_F(MapOfTown, Roundabout) {
    LayPublishedRoundabout(*this);
    EXPECT_EQ(Label(giHCM6thIntDelay) + Label(giHCM6thLOSNode) + Label(giHCM2010LOSNode), "17.5CD");
    EXPECT_THAT(Rows(ttHCM6thLOS, NB), ElementsAre("C", "", ""));
    EXPECT_THAT(Rows(ttVC, NB), ElementsAre("", testing::Not(""), ""));
}

TEST_F(MapOfTown, ScenesFollowAnEditUpstreamAndLeaveTheFileAsItWas) {
    LayBehindSignal(*this, OT_SIGNAL);
    const TemporaryFolder folder;
    const auto saved = [&] {
        net.SaveFile(folder / "town.pon", TCNetwork::SaveMode::Copy);
        return FileContent(folder / "town.pon");
    };
    net.mMapNodeInfoType = giHCM6thIntDelay;
    net.mMapDiagramType = ttHCM2010Delay;
    PartedScene streets;
    const auto shows = [&] {
        net.Drawn().Terrain().UpdateNetworkScene(streets);
        net.MakeDiagramScene(0);
        const std::string through = host.Figures()->RowText(Group(EB, LN_THRU));
        EXPECT_THAT(Words(streets), testing::Contains(through));
        EXPECT_THAT(Words(*net.mDiagramScene),
                    ElementsAre(host.Figures()->Label(Node(1)), host.Figures()->Label(Node(2))));
        return std::stod(through);
    };
    net.Drawn().Terrain();
    const std::string before = saved();
    const double atSameOffset = shows();
    EXPECT_TRUE(saved() == before);
    Node(2).SetNodeData(400, itOffset); // its platoon now comes on red
    EXPECT_GT(shows(), 1.5 * atSameOffset);
    net.undoMang.PerformUndo();
    EXPECT_EQ(shows(), atSameOffset);
}

TEST_F(MapOfTown, EveryIntersectionOfTheSamplesHasFigures) {
    for (const char* sample : {"Harbor Boulevard.pon", "Downtown.pon"}) {
        ASSERT_EQ(net.OpenFile(SampleFile(sample), true), TSNetwork::OpenResult::Opened);
        for (const auto& [info, type] :
             {std::pair{giHCM2010IntDelay, ttHCM2010LOS}, {giHCM6thIntDelay, ttHCM6thVC}}) {
            net.mMapNodeInfoType = info;
            net.mMapDiagramType = type;
            host.Figures()->PrepareLabels(net);
            host.Figures()->PrepareDiagrams(net);
            for (TCNode* node : net.Nodes())
                if (node->IsIntersection())
                    EXPECT_TRUE(std::atof(host.Figures()->Label(*node).c_str()) > 0 &&
                                host.Figures()->HasResults(*node))
                        << sample << " " << node->mNodeId;
        }
    }
}

// As on the page: the signal says nothing of a turn round an island, but its user may.
TEST_F(MapOfTown, ATurnRoundAnIslandHasTheDelayThatIsEnteredForIt) {
    LayBehindSignal(*this, OT_SIGNAL);
    TCLaneGroup& turn = Group(EB, LN_RIGHT_TURN);
    Change([&] {
        Leg(EB).mRightChannelType = 1;
        turn.mLaneGroupVolume = 120;
        turn.mHCM6thIntUnsigDelayN = 3850;
    });
    for (const auto& [counts, delay, level] :
         {std::tuple{false, "0.0", "N/A"}, {true, "38.5", "D"}}) {
        Change([&] { turn.mHCM6thUnsigDelayChooseToInclude = counts; });
        EXPECT_EQ(Rows(ttHCM6thDelay, EB).back(), delay);
        EXPECT_EQ(Rows(ttHCM6thLOS, EB).back(), level);
        EXPECT_EQ(Rows(ttHCM6thVC, EB).back(), "N/A");
    }
}

TEST_F(MapOfTown, OnlyWhatChangedIsAnalysedAgain) {
    MakeGridNetwork(net, 4, 4);
    const auto analyses = [&] {
        const int before = host.Figures()->AnalysesSoFar();
        EXPECT_NE(Label(giHCM2010IntDelay, 6), "");
        return host.Figures()->AnalysesSoFar() - before;
    };
    EXPECT_EQ(analyses(), 16);
    net.mFeetPer4Points *= 2;
    net.CalcNetMOEs(0);
    EXPECT_EQ(analyses(), 0);
    Group(EB, LN_THRU, 6).SetData(9, itInitialQueue);
    EXPECT_EQ(analyses(), 3); // the corner and its two neighbours
    net.mAnalysisPeriodMins = 30;
    EXPECT_EQ(analyses(), 16);
}

// Whatever is typed, every analysis ends without an exception and gives numbers.
TEST_F(MapOfTown, ExtremeValues) {
    std::mt19937 random(16);
    const auto oneOf = [&](std::initializer_list<int> values) {
        return static_cast<int16_t>(values.begin()[random() % values.size()]);
    };
    for (int round = 0; round < 45; ++round) {
        net.ClearUpdate();
        if (round % 3 == 0)
            LayPublishedRoundabout(*this);
        else
            LayBehindSignal(*this, round % 9 == 1 ? OT_SIGNAL : OT_UNSIG);
        Change([&] {
            if (round % 6 == 2) Signs({NB, SB, EB, WB});
            ForEachApproach(Node(), [&](TCApproach& leg) {
                leg.mRightChannelType = static_cast<uint8_t>(oneOf({0, 0, 0, 1, 2, 3}));
                leg.mApproachSpeed = oneOf({1, 30, 90});
                leg.TWLTL = oneOf({0, 0, 1});
                leg.mStorageLength[SIM_RIGHT] = oneOf({0, 30, 900});
                leg.mCrosswalkRightCornerRadius = static_cast<uint16_t>(oneOf({0, -1}));
                leg.mCrosswalkLeftCornerLeavingPedFlow = leg.mBicycleFlowRate =
                    static_cast<uint16_t>(oneOf({0, -1}));
            });
            ForEachLaneGroup(Node(), [&](TCLaneGroup& group) {
                if (group.mLaneGroupDirection != LN_U_TURN)
                    group.mLaneGroupLanesNumber = oneOf({0, 0, 1, 1});
                group.mLaneGroupVolume = oneOf({0, 0, 1, 150, 1700, 9999});
                group.mLaneGroupConflictPeds = oneOf({0, 0, 3000});
                group.mIsSharedBySettings = static_cast<uint8_t>(oneOf({0, 1}));
                group.mHeavyVehicles = oneOf({0, 100});
            });
            net.mPedSpeed = oneOf({0, 4});
        });
        std::string texts =
            Label(giAverageDelay) + Label(giHCM2010IntDelay) + Label(giHCM6thIntDelay);
        for (const eTextType type :
             {ttDelay, ttVC, ttHCM2010Delay, ttHCM2010VC, ttHCM6thDelay, ttHCM6thVC})
            for (const int leg : {NB, SB, EB, WB})
                for (const std::string& row : Rows(type, leg)) texts += " " + row;
        EXPECT_THAT(texts, testing::Not(testing::ContainsRegex("nan|inf|NAN|INF"))) << round;
        if (!Node().IsSignal()) {
            WriteUnsignalizedFile(Node());
            continue;
        }
        WriteSignalizedFile(*AsSignal(&Node()));
        const auto* drawn = static_cast<const TSignalized*>(net.Drawn().Node(1));
        SIM_HCM6thBicycle cyclists;
        EXPECT_TRUE(SIM_HCM6thPed().Calculate(drawn) && cyclists.ReadBikeParameters(drawn) &&
                    cyclists.Calculate(drawn));
    }
    EXPECT_THAT(host.log,
                testing::Each(testing::HasSubstr("Invalid roundabout lane configuration.")));
}
