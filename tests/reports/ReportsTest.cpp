#include "Folders.h"
#include "LogLines.h"
#include "NetworkBuilder.h"
#include "PonArtLOSUnit.h"
#include "PonReportSetupFrm.h"
#include "ProtectedFolder.h"
#include "ReportFixture.h"
#include "ReportOptionsPanel.h"
#include "ReportPanels.h"
#include <QtTest>

using testing::ElementsAre;
using testing::HasSubstr;
using testing::Not;

namespace {

// Two pretimed signals 1,320 ft apart on Main Street, 35 mph.
class Reports : public ReportFixture {
protected:
    Reports() {
        NetTrans building(net, false);
        NetworkBuilder build(net);
        for (const int node : {1, 2}) {
            build.Signal(node, 1320 * node, 0);
            build.External(10 + node, 1320 * node, -800);
            build.External(20 + node, 1320 * node, 800);
            build.Street(node == 1 ? "Oak" : "Elm", 30, {10 + node, node, 20 + node});
        }
        build.External(3, 0, 0);
        build.External(4, 3960, 0);
        build.Street("Main", 35, {3, 1, 2, 4});
        build.Connect();
        for (const int node : {1, 2}) {
            build.Leg(node, "EB", {1, 60}, {2, 700}, {0, 45, true});
            build.Leg(node, "WB", {1, 35}, {2, 520}, {1, 80});
            build.Leg(node, "NB", {0, 25, true}, {1, 210}, {0, 30, true});
            build.Leg(node, "SB", {1, 55}, {1, 160}, {0, 0});
            build.Timing(node, PRETIMED_CONTROLLER_TYPE, 12 * node,
                         {{2, 50}, {4, 30}, {6, 50}, {8, 30}});
        }
        building.end();
    }
};

TEST_F(Reports, ATextFileHasItsHeaderPaddedLabelsAndAFormFeedBetweenIntersections) {
    info.header = {"%REPORT_title%", "", "%report_title2%", "", "", "", "", "Page %page% %page%"};
    info.page1 = 5;
    net.NetNode(1)->description = "Counted in May\r\n\r\nSchool nearby";
    const std::string text = Text(rptInt3);
    EXPECT_TRUE(text.starts_with(
        "Volume\r\n1: Oak & Main\r\n\r\n\r\nLane Group            \t\tEBL\tEBT\tEBR\tWBL"))
        << text;
    EXPECT_THAT(text, HasSubstr("Description: Counted in May\r\nSchool nearby\r\n"));
    EXPECT_THAT(text, HasSubstr("\tPage 5 %page%\r\n\f\r\nVolume\r\n2: Elm & Main"));
    EXPECT_TRUE(text.ends_with("\tPage 6 %page%\r\n"));
}

TEST_F(Reports, CellsHoldWhatWasEntered) {
    net.NetNode(1)->GetLG(4, LN_THRU)->SetData(1234, itProtSat);
    const std::string text = Text(rptInt1, 1);
    const std::pair<const char*, Cells> rows[] = {
        {"Lane Configurations", {"1", "2>", "0", "1", "2", "1", "0", "<1>", "0", "1", "1", "0"}},
        {"Traffic Volume (vph)",
         {"60", "700", "45", "35", "520", "80", "25", "210", "30", "55", "160", "0"}},
        // each movement / 0.92, then summed where it shares: 761 + 49, and 27 + 228 + 33
        {"Lane Group Flow (vph)",
         {"65", "810", "0", "38", "565", "87", "0", "288", "0", "60", "174", "0"}},
        {"Link Distance (ft)", {"", "1320", "", "", "1320", "", "", "800", "", "", "800", ""}},
        {"Travel Time (s)", {"", "25.7", "", "", "25.7", "", "", "18.2", "", "", "18.2", ""}}};
    for (const auto& [label, cells] : rows) EXPECT_EQ(Row(text, label), cells) << label;
    EXPECT_EQ(Row(text, "Total Split (%)").at(1), "37.5%"); // phase 4: 30 of 80 s
    EXPECT_EQ(Row(text, "Satd. Flow (prot)").at(1), "*1234");
    EXPECT_THAT(text, HasSubstr("*    User Entered Value"));
    EXPECT_THAT(text, HasSubstr("Offset: 12 (15%), Referenced to phase 2:"));
    EXPECT_THAT(text, Not(HasSubstr("Grade (%)"))); // unused
    EXPECT_THAT(Text(rptInt1, 2), Not(HasSubstr("User Entered Value")));
    NetworkBuilder(net).Timing(2, PRETIMED_CONTROLLER_TYPE, 75,
                               {{2, 50}, {4, 30}, {6, 50}, {8, 30}});
    EXPECT_THAT(Text(rptInt1, 2), HasSubstr("Offset: 75 (94%)"));
}

TEST_F(Reports, PhasesTellWhenTheyStartAndYield) {
    const TCPhase& phase = *net.NetNode(2)->Plan()->GetCPhaseObject(2);
    ASSERT_EQ(phase.PhaseYelPlusRedTime(), 40);
    const std::string text = Text(rptPhase, 2); // offset 24 s, splits 50 and 30 s
    EXPECT_THAT(Row(text, "Start Time (s)"), ElementsAre("24", "74", "24", "74"));
    EXPECT_THAT(Row(text, "Yield/Force Off (s)"), ElementsAre("70", "20", "70", "20"));
    EXPECT_THAT(Row(text, "Local Yield (s)"), ElementsAre("46", "76", "46", "76"));
}

// Only a phase that serves pedestrians in each cycle ends with their walk.
TEST_F(Reports, OlderControllersYieldBeforeTheFlashingDontWalk) {
    TCPhase& side = *net.NetNode(2)->Plan()->GetCPhaseObject(4);
    side.mIsPedestrianPhase = true;
    side.mFlashDontWalkTime = 110;
    for (const auto& [recall, yield] :
         {std::pair{NO_RECALL, "20"}, {MIN_RECALL, "20"}, {PED_RECALL, "9"}, {MAX_RECALL, "9"}}) {
        side.mPhaseRecall = recall;
        EXPECT_EQ(Row(Text(rptPhase, 2), "Yield/Force Off 170(s)").at(1), yield) << recall;
    }
}

TEST_F(Reports, MeasuresAddUpAlongAnArterial) {
    info.FArterials[rptNet1] = {"MAIN"};
    const std::string text = Text(rptNet1);
    EXPECT_THAT(Row(text, "Direction"), ElementsAre("EB", "WB", "All"));
    // 805 and 635 vehicles, each on two links of a quarter of a mile
    EXPECT_THAT(Row(text, "Distance Traveled (mi)"), ElementsAre("402", "318", "720"));
    EXPECT_THAT(Row(text, "Number of Intersections"), ElementsAre("2"));
}

TEST_F(Reports, APartOfAStreetSaysWhichItIs) {
    net.NetNode(1)->mNodeZone = "WEST";
    net.NetNode(2)->mNodeZone = "EAST";
    ASSERT_TRUE(net.SaveFileEx(folder / "Plan A.pon", false));
    info.FReportFileNames = {folder / "Plan A.pon"};
    for (const TReportType type : {rptArt, rptNet2, rptFile2})
        info.FArterials[type] = {"Oak", "Main"};
    info.FArterials[rptNet1] = {"Oak"};
    info.FMOEReportDetail[rptNet1] = MoeDetail::Arterial;
    const struct {
        const char* zone;
        int node;
        const char *ofMain, *ofArterial;
        bool hasOak;
    } cases[] = {{"%any%", 0, "Main", "Main", true},
                 {"%any%", 2, "Main at 2: Elm & Main", "Main", false},
                 {"WEST", 0, "Main, Zone WEST", "Main, Zone WEST", true},
                 {"EAST", 0, "Main, Zone EAST", "Main, Zone EAST", false}};
    for (const auto& [zone, node, ofMain, ofArterial, hasOak] : cases) {
        info.FCurZone = zone;
        for (const TReportType type : {rptNet2, rptFile2}) {
            const std::string text = Text(type, node);
            EXPECT_THAT(text, HasSubstr("\r\n" + std::string(ofMain) + "\r\n"));
            EXPECT_EQ(text.find("\r\nOak") != std::string::npos, hasOak) << text;
        }
        EXPECT_THAT(Text(rptArt, node), HasSubstr("EB " + std::string(ofArterial) + "\r\n"));
        EXPECT_EQ(ReasonForNoPages(rptNet1, info, net).empty(), hasOak || node != 0) << zone;
    }
    info.FArterials[rptNet1].clear();
    EXPECT_EQ(ReasonForNoPages(rptNet1, info, net), "No arterial is marked in its options.");
}

TEST_F(Reports, ASegmentEndsWhereTheStreetItselfMustStopOrYield) {
    info.FArterials[rptArt] = {"Main"};
    const auto atElm = [&](SIM_ControlTypeEnum control, SIM_UnsigAproachType sign) {
        net.ChangeNodeControlType(2, control);
        if (control == UNSIGNALLED_CONTROLLER_TYPE)
            for (const int leg : {4, 6}) net.NetNode(2)->GetApproach(leg)->SetData(sign, itUnsig);
        const std::string text = Text(rptArt);
        const Cells elm = Row(text, "Elm"), total = Row(text, "Total");
        return std::pair(elm.empty() ? "" : elm.at(4), total.at(total.size() - 3));
    };
    // two links of a quarter of a mile
    EXPECT_EQ(atElm(PRETIMED_CONTROLLER_TYPE, {}).second, "0.50");
    EXPECT_EQ(atElm(CIRCLE_CONTROLLER_TYPE, {}),
              std::pair(std::string("5.0"), std::string("0.50")));
    EXPECT_EQ(Row(Text(rptNet2, 2), "Total Delay / Veh (s/v)"), Cells(5, "5"));
    for (const int leg : {4, 6})
        net.NetNode(2)->GetLG(leg, LN_THRU)->SetData(1, IT_LANE_GROUP_LANES);
    net.NetNode(2)->GetLG(6, LN_RIGHT_TURN)->SetData(0, IT_LANE_GROUP_LANES);
    const auto [delay, distance] = atElm(UNSIGNALLED_CONTROLLER_TYPE, UNSIGNAL_STOP);
    EXPECT_GT(std::stod(delay), 10);
    EXPECT_EQ(distance, "0.50");
    EXPECT_EQ(atElm(UNSIGNALLED_CONTROLLER_TYPE, UNSIGNAL_FREE),
              std::pair(std::string(), std::string("0.25")));

    // On a one-way street nobody comes to the sign of the other direction.
    TCApproach& westbound = *net.NetNode(2)->GetApproach(6);
    westbound.SetData(UNSIGNAL_STOP, itUnsig);
    EXPECT_NE(Row(Text(rptArt), "Elm"), Cells());
    for (const int turn : {LN_LEFT_TURN, LN_THRU, LN_RIGHT_TURN})
        for (const eLGItem item : {IT_LANE_GROUP_LANES, itVolume})
            westbound.GetLaneGroup(turn)->SetData(0, item);
    EXPECT_EQ(Row(Text(rptArt), "Elm"), Cells());
}

TEST_F(Reports, ATotalLeavesOutAndNamesWhereSomeTrafficHasNoDelay) {
    const std::string complete = Text(rptNet2);
    net.NetNode(2)->GetLG(2, LN_THRU)->SetData(0, IT_LANE_GROUP_LANES);
    info.FArterials[rptArt] = {"Elm"};
    const std::string text = Text(rptNet2), delay = "Total Delay (hr)";
    EXPECT_EQ(Row(Text(rptNet2, 2), delay).back(), "Err");
    EXPECT_THAT(Row(text, "Without Intersections"), ElementsAre("#2"));
    EXPECT_LT(text.find("Without Intersections"), text.rfind(delay)); // said first
    const std::string queues = Text(rptInt6, 2);
    for (const char* label : {"Queue Length 50th (ft)", "Reduced v/c Ratio"})
        EXPECT_THAT(Row(queues, label), testing::Contains("Err")) << label;
    const Cells elm = Row(Text(rptArt), "Main");
    EXPECT_EQ(elm.back(), "F");
    EXPECT_THAT(elm, testing::Contains("Err"));
}

TEST_F(Reports, WhereNothingHasADelayATotalTellsTheRest) {
    info.FArterials[rptNet1] = {"Oak"};
    const auto figures = [this](const char* label) {
        const std::string network = Text(rptNet2), street = Text(rptNet1);
        return std::pair(Row(network.substr(network.find("Network Totals")), label).back(),
                         Row(street, label).front()); // northbound
    };
    const auto distances = figures("Distance Traveled (mi)");
    for (const int node : {1, 2})
        net.NetNode(node)->GetLG(2, LN_THRU)->SetData(0, IT_LANE_GROUP_LANES);
    EXPECT_EQ(figures("Distance Traveled (mi)"), distances);
    EXPECT_EQ(figures("Total Delay (hr)"), std::pair(std::string("Err"), std::string("Err")));
}

// Eastbound at node 2, the queue of busy cycles is no longer than the median one, but it grows.
TEST_F(Reports, AGrowingQueueIsMarkedWhateverItsLength) {
    {
        const NetTrans busy(net, false);
        NetworkBuilder build(net);
        build.Leg(1, "EB", {1, 60}, {2, 1500}, {0, 45, true});
        build.Leg(2, "EB", {1, 60}, {2, 1600}, {0, 45, true});
        build.Timing(1, PRETIMED_CONTROLLER_TYPE, 0, {{2, 30}, {4, 50}, {6, 30}, {8, 50}});
        build.Timing(2, PRETIMED_CONTROLLER_TYPE, 30, {{2, 30}, {4, 50}, {6, 30}, {8, 50}});
        for (TCNode* node : {net.NetNode(1), net.NetNode(2)})
            node->AddToNodeCurrentChanges({dirVol, dirLane, dirTiming});
    }
    const std::string queues = Text(rptInt6, 2);
    EXPECT_EQ(Row(queues, "Queue Length 95th (ft)").at(1),
              "#" + Row(queues, "Queue Length 50th (ft)").at(1));
}

TEST_F(Reports, AnArterialsRunningTimeComesFromItsClassAndLength) {
    info.FArterials[rptArt] = {"main"};
    const std::string text = Text(rptArt);
    EXPECT_LT(text.find("Arterial Level of Service: EB main"),
              text.find("Arterial Level of Service: WB main"));
    const Cells oak = Row(text, "Oak"); // class III at 35 mph: 120 s a mile
    EXPECT_THAT(Cells(oak.begin(), oak.begin() + 4), ElementsAre("III", "", "35", "30.0"));

    // a quarter of a mile; the table has no speed below 25 mph, and no entered travel time counts
    TCApproach& eastbound = *net.NetNode(1)->GetApproach(4);
    for (const auto& [mph, travelTime, running] : {std::tuple{25, 0, "38.2"},
                                                   {24, 0, "38.2"},
                                                   {20, 0, "45.0"},
                                                   {20, 900, "45.0"},
                                                   {15, 200, "60.0"}}) {
        eastbound.SetData(mph, itSpeed);
        if (travelTime > 0) eastbound.SetData(travelTime, itTravelTime);
        EXPECT_EQ(Row(Text(rptArt), "Oak").at(3), running) << mph;
    }

    TArtLOSInfo segment(true);
    segment.aclass = 2, segment.dist = 5000, segment.time1 = 350,
    segment.delay = 150; // 36 km/h are 22.5 mph
    SIM_ReportRows rows;
    segment.outputLine(rows);
    EXPECT_EQ(rows.Row(0), "\t\tII\6\6\00635.0\00615.0\00650.0\0060.50\00636.0\6C");
    EXPECT_EQ(ArterialClass(6000, 1240, 10, false), 4); // 33 mph, signals 600 ft apart
    EXPECT_EQ(ArterialClass(7000, 1446, 10, false), 3);
}

TEST_F(Reports, AComparisonNamesAFileThatCannotBeReadAndLeavesTheOpenNetworkAlone) {
    ASSERT_TRUE(net.SaveFileEx(folder / "Plan A.pon", false));
    ASSERT_EQ(net.OpenFile(folder / "Plan A.pon"), TSNetwork::OpenResult::Opened);
    PutFile(folder / "Plan B.pon", "no network");
    info.FReportFileNames = {folder / "Plan A.pon", folder / "Plan B.pon",
                             SampleFile("Downtown.pon")};
    const LogLines log;
    const std::string text = Text(rptFile1);
    EXPECT_THAT(Row(text, "Scenario #"), ElementsAre("1", "2"));
    EXPECT_EQ(Row(text, "Most Popular Cycle (s)").at(0), "80");
    EXPECT_THAT(log.lines, testing::Contains(HasSubstr("Plan B.pon\" can't be read")));
    EXPECT_EQ(net.NetworkFileName, folder / "Plan A.pon");
    EXPECT_TRUE(net.SDWIsLocked());
}

TEST_F(Reports, AComparisonTakesTheOpenNetworkAsItStands) {
    ASSERT_TRUE(net.SaveFileEx(folder / "Plan A.pon", false));
    ASSERT_EQ(net.OpenFile(folder / "Plan A.pon"), TSNetwork::OpenResult::Opened);
    std::filesystem::copy(folder / "Plan A.pon", folder / "Plan B.pon");
    info.FReportFileNames = {folder / "Plan A.pon", folder / "Plan B.pon"};
    const auto delays = [&] { return Row(Text(rptFile1), "Total Delay (hr)"); };
    const Cells before = delays();
    EXPECT_EQ(before.at(0), before.at(1)) << "open or read from its file";

    const std::string saved = FileContent(folder / "Plan A.pon");
    net.NetNode(1)->GetLG(4, LN_THRU)->SetData(1500, itVolume);
    ASSERT_TRUE(net.mNetworkIsChanged);
    const ScriptedPrompts none{};
    const Cells after = delays();
    EXPECT_GT(std::stod(after.at(0)), std::stod(before.at(0)));
    EXPECT_EQ(after.at(1), before.at(1));
    EXPECT_EQ(FileContent(folder / "Plan A.pon"), saved);
}

TEST_F(Reports, AnAlternativeIsNotBetterForAnIntersectionThatItCannotTell) {
    info.FReportFileNames = {folder / "Plan A.pon", folder / "Plan B.pon"};
    const auto delays = [&] { return Row(Text(rptFile1), "Total Delay (hr)"); };
    const auto miles = [&] { return Row(Text(rptFile1), "Distance Traveled (mi)"); };
    ASSERT_TRUE(net.SaveFileEx(folder / "Plan A.pon", false));
    const std::string complete = delays().at(0), travelled = miles().at(0);
    net.NetNode(2)->GetLG(2, LN_THRU)->SetData(0, IT_LANE_GROUP_LANES);
    ASSERT_TRUE(net.SaveFileEx(folder / "Plan B.pon", false));
    EXPECT_THAT(delays(), ElementsAre(complete, "Err"));
    EXPECT_THAT(miles(), ElementsAre(travelled, travelled));
    std::filesystem::copy_file(folder / "Plan B.pon", folder / "Plan A.pon",
                               std::filesystem::copy_options::overwrite_existing);
    EXPECT_THAT(delays(), Not(testing::Contains("Err")));

    // The other one can't tell the first intersection, either: the second is still left out of
    // both.
    const std::string ofFirst = miles().at(0);
    net.NetNode(1)->GetLG(2, LN_THRU)->SetData(0, IT_LANE_GROUP_LANES);
    ASSERT_TRUE(net.SaveFileEx(folder / "Plan B.pon", false));
    EXPECT_THAT(miles(), ElementsAre(ofFirst, ofFirst));

    const std::string elm = Text(rptFile1, 2);
    EXPECT_THAT(elm, HasSubstr("2: Elm & Main"));
    EXPECT_THAT(Row(elm, "Number of Intersections"), ElementsAre("1", "1"));
    EXPECT_NE(Row(elm, "Distance Traveled (mi)").at(0), "0") << "nothing else is there";
}

TEST_F(Reports, AComparedIntersectionIsTheSameWhateverItsNumber) {
    info.FReportFileNames = {folder / "Plan A.pon", folder / "Plan B.pon"};
    const auto travelled = [&] { return Row(Text(rptFile1, 2), "Distance Traveled (mi)"); };
    ASSERT_TRUE(net.SaveFileEx(folder / "Plan A.pon", false));
    ASSERT_TRUE(net.SaveFileEx(folder / "Plan B.pon", false));
    const Cells same = travelled();
    IEditorHost quiet;
    TSNetwork renumbered(quiet);
    ASSERT_EQ(renumbered.OpenFile(folder / "Plan B.pon"), TSNetwork::OpenResult::Opened);
    renumbered.ChangeNetNodeId(1, 2); // both change places
    ASSERT_TRUE(renumbered.SaveFileEx(folder / "Plan B.pon", false));
    EXPECT_EQ(travelled(), same);
    // nobody stands there any more, so its number tells
    renumbered.ChangeNetNodeId(1, 2);
    renumbered.NetNode(2)->mCNodePoint.x += 200;
    ASSERT_TRUE(renumbered.SaveFileEx(folder / "Plan B.pon", false));
    EXPECT_NE(travelled().at(1), "0");
}

// A free street where paths cross, and a stop sign that lets nobody through
TEST_F(Reports, WhatNoMethodTellsIsNotNone) {
    info.FMOEReportOptions[rptNet2] += {Moe::TotalStops, Moe::Unserved};
    net.ChangeNodeControlType(2, UNSIGNALLED_CONTROLLER_TYPE);
    const auto all = [&](const char* label) { return Row(Text(rptNet2, 2), label).back(); };
    const auto setSigns = [&](SIM_UnsigAproachType ofElm) {
        for (const int leg : {2, 4, 6, 8})
            net.NetNode(2)->GetApproach(leg)->SetData(leg == 2 || leg == 8 ? ofElm : UNSIGNAL_FREE,
                                                      itUnsig);
    };
    setSigns(UNSIGNAL_FREE);
    EXPECT_EQ(all("Stops  (#)"), "Err");
    EXPECT_EQ(all("Unserved Vehicles (#)"), "Err");
    setSigns(UNSIGNAL_STOP);
    for (const int leg : {4, 6}) net.NetNode(2)->GetLG(leg, LN_THRU)->SetData(4000, itVolume);
    EXPECT_EQ(all("Total Delay (hr)"), "Err");
    EXPECT_EQ(all("Unserved Vehicles (#)"), "Err");
    EXPECT_NE(all("Stops  (#)"), "Err");
}

TEST_F(Reports, ComparedNamesAreAsLongAsTheirColumnsAllow) {
    for (const char* name : {"Existing PM peak", "MMMMMMMMMMMMMMMMMMMM"}) {
        net.altern = name;
        info.FReportFileNames.push_back(folder / (std::string(name) + ".pon"));
        ASSERT_TRUE(net.SaveFileEx(info.FReportFileNames.back(), false));
    }
    const Cells names = Row(Text(rptFile1), "Alternative");
    EXPECT_EQ(names.at(0), "Existing PM"); // 43 points of Arial Narrow in a column of 50
    EXPECT_LE(names.at(1).size(), 7u) << "the neighbour's would be written over";
}

TEST_F(Reports, ComparedNamesThatBeginAlikeGoOnBelow) {
    for (const char* name : {"Canal diamond, one lane", "Canal diamond, two lanes"}) {
        net.altern = name;
        info.FReportFileNames.push_back(folder / (std::string(name) + ".pon"));
        ASSERT_TRUE(net.SaveFileEx(info.FReportFileNames.back(), false));
    }
    const std::string text = Text(rptFile1);
    const std::string below = text.substr(text.find("Alternative  "));
    EXPECT_THAT(below, HasSubstr("one"));
    EXPECT_THAT(below, HasSubstr("two"));
}

TEST_F(Reports, StreetsThatBeginAlikeCanBeToldApart) {
    NetTrans renaming(net, false);
    for (const int node : {1, 2})
        for (const int leg : {2, 8})
            net.NetNode(node)->GetApproach(leg)->mApproachName =
                node == 1 ? "Old Harbor Road Northbound Ramps" : "Old Harbor Road Northside";
    renaming.end();
    info.FArterials[rptArt] = {"Main"};
    const std::string text = Text(rptArt);
    EXPECT_THAT(text, HasSubstr("Ramps"));
    EXPECT_THAT(text, HasSubstr("Northside"));
}

TEST_F(Reports, TheJournalOfWorkingTimesHasItsHeading) {
    struct Tracked : IReportHost {
        void DoReportTimeTracker(SIM_ReportRows& rows) override {
            rows.Clear();
            rows.NoColumnHeader();
            for (const char* heading : {"Journal", "Users"}) {
                rows.StartNewSection();
                rows.AddRowString(heading);
            }
        }
    } tracked;
    info.FReportTypeSet = rptTimeTracker;
    TReportWriter(info, net, tracked).DoRunReport(folder / "report.txt");
    EXPECT_THAT(FileContent(folder / "report.txt"), HasSubstr("Journal\r\n\r\nUsers"));
}

TEST_F(Reports, AFailingSectionLeavesTheOlderFileAndTheNextReportPrints) {
    struct Failing : IReportHost {
        void DoReportTimeTracker(SIM_ReportRows&) override { throw RangeError("broken"); }
    } failing;
    const std::string before = Text(rptInt2);
    info.FReportTypeSet = {rptInt3, rptTimeTracker};
    EXPECT_ANY_THROW(TReportWriter(info, net, failing).DoRunReport(folder / "report.txt"));
    EXPECT_EQ(FileContent(folder / "report.txt"), before);
    EXPECT_EQ(QApplication::overrideCursor(), nullptr);
    EXPECT_THAT(Text(rptInt3), HasSubstr("Peak Hour Factor"));
}

TEST_F(Reports, ASignalWithoutANaturalCycleCostsOnlyItsOwnLinks) {
    AsSignal(net.NetNode(1))->SPlan()->GetPhaseObject(2)->mPhaseAllRedtime = 32760;
    const LogLines log;
    EXPECT_THAT(Text({rptInt3, rptCoordinatability, rptNat}), HasSubstr("Peak Hour Factor"));
    EXPECT_THAT(log.lines, testing::Contains(HasSubstr(
                               "The coordinatability at node #1 could not be calculated")));
}

QImage Preview(TReportWriter& writer, int page) {
    QImage image(425, 550, QImage::Format_RGB32);
    image.fill(Qt::white);
    QPainter canvas(&image);
    canvas.setWindow(QRect({0, 0}, ChosenPrinter().Dots()));
    writer.DoSetPreview(true);
    writer.DoSetPreviewPage(page);
    writer.DoRunReport({}, &canvas);
    return image;
}

TEST_F(Reports, ADescriptionIsPrintedToItsEnd) {
    info.FReportTypeSet = rptInt3;
    info.FReportNodeId = 1;
    std::string text;
    while (text.size() < 400) text += "counted in May ";
    const auto page = [&](const char* end) {
        net.NetNode(1)->description = text + end;
        TReportWriter writer(info, net, reportHost);
        return Preview(writer, 1);
    };
    EXPECT_NE(page("and again in June"), page("and again in July"));
}

TEST_F(Reports, APreviewPageIsTheSameHoweverItWasReached) {
    info.FReportTypeSet = {rptInt1, rptICU, rptACStart, rptCoordinatability, rptNet2};
    TReportWriter leafed(info, net, reportHost);
    Preview(leafed, 9999);
    const int pages = leafed.DoCurOutputPage();
    EXPECT_THAT(FileContent(Pdf(info.FReportTypeSet, folder / "all.pdf")),
                HasSubstr("/Count " + std::to_string(pages) + "\n"));
    for (int page = pages; page >= 1; --page) {
        TReportWriter fresh(info, net, reportHost);
        EXPECT_EQ(Preview(leafed, page), Preview(fresh, page)) << page;
    }
}

// Under a description that grows line by line it goes down until less than a line is left.
TEST_F(Reports, ASplitDiagramThatFitsStaysOnThePage) {
    info.FReportTypeSet = rptInt1;
    info.FReportNodeId = 1;
    info.header = {}; // nor a footer: the rule that ends the page is its lowest mark
    const auto roomBelow = [this](int lines) {
        net.NetNode(1)->description.clear();
        while (lines-- > 0) net.NetNode(1)->description += "counted in May\r\n";
        TReportWriter writer(info, net, reportHost);
        const QImage page = Preview(writer, 2);
        int y = page.height() - 1;
        const auto skip = [&](bool blank) {
            const int from = y;
            const auto isMarked = [&] {
                for (int x = 0; x < page.width(); ++x)
                    if (page.pixelColor(x, y).lightness() < 200) return true;
                return false;
            };
            while (y > 0 && isMarked() != blank) --y;
            return from - y;
        };
        skip(true);
        skip(false);
        return skip(true);
    };
    const int line = roomBelow(1) - roomBelow(2);
    EXPECT_GT(line, 0);
    int left = roomBelow(2);
    for (int lines = 3, room = 0; (room = roomBelow(lines)) < left; ++lines) left = room;
    EXPECT_LE(left, line);
}

TEST_F(Reports, EveryReportOfTheSamplesEndsWithAnyFontAndChangesNothing) {
    for (const auto& [sample, points] :
         {std::pair{"Harbor Boulevard.pon", 10}, {"Downtown.pon", 200}}) {
        Open(sample);
        Text({rptHCMUnsig, rptHCM2010SignalizedPedestrians, rptHCM2010TWSCDetail,
              rptHCM2010TWSCPedestrians, rptHCM6thSignalizedPedestrians, rptHCM6thTWSCDetail,
              rptHCM6thTWSCPedestrians}); // results that the file keeps are up to date from here on
        net.SaveFile(folder / "before.pon", TCNetwork::SaveMode::Copy);
        info.FontSizes[kBodyFont] = points;
        info.FReportNodeId = points == 10 ? 0 : 1;
        info.FArterials.fill(net.ListArterials());
        const TReportSet all = TReportInfo::GetReportTypeSetAsInt64(-1);
        EXPECT_TRUE(FileContent(Pdf(all, folder / "all.pdf")).starts_with("%PDF"));
        net.SaveFile(folder / "after.pon", TCNetwork::SaveMode::Copy);
        EXPECT_TRUE(FileContent(folder / "before.pon") == FileContent(folder / "after.pon"))
            << sample;
    }
}

TEST_F(Reports, TheDialogKeepsWhatWasChosenForTheNetwork) {
    ASSERT_TRUE(net.SaveFileEx(folder / "Main.pon", false));
    TfrmReportSetup dialog(nullptr, net, reportHost);
    dialog.FReportSelectionParameters = "measures of effectiveness";
    const ScriptedPrompts prompts{{.files = {folder / "chosen.txt"}}};
    QTimer::singleShot(0, [&] {
        auto* options =
            static_cast<ReportOptionsPanel*>(dialog.findChild<QStackedWidget*>()->currentWidget());
        options->ArtList->findItems("Main", Qt::MatchExactly).at(0)->setSelected(true);
        auto* tree = dialog.findChild<QTreeWidget*>();
        tree->setCurrentItem(tree->findItems("Coordinatability Factors", Qt::MatchRecursive).at(0));
        QTest::keyClick(tree, Qt::Key_Space, Qt::ControlModifier);
        for (QPushButton* button : dialog.findChildren<QPushButton*>())
            if (button->text() == "Save &Text") button->click();
    });
    dialog.Show(0);
    EXPECT_THAT(FileContent(folder / "chosen.txt"), HasSubstr("Link: Main, Oak"));

    TReportInfo stored(net);
    stored.ReadFromIni(TReportFormat::Source::Network);
    EXPECT_EQ(TReportInfo::SetReportTypeSetAsInt64(stored.FReportTypeSet),
              (int64_t{1} << 25) + (int64_t{1} << 34));
    EXPECT_THAT(stored.FArterials[rptNet1], ElementsAre("Main"));
    EXPECT_EQ(stored.FIntReportOptions[rptInt1].ToBits(), 0x23FFu);
    EXPECT_EQ(stored.FMOEReportOptions[rptFile1].ToBits(), 0x6E8u);
}

TEST_F(Reports, ACopiedProjectComparesItsOwnAlternatives) {
    for (const char* name : {"Elm/Plan B.pon", "Elm 2/Plan B.pon"}) PutFile(folder / name, "");
    net.NetworkFileName = folder / "Elm/Plan A.pon";
    TReportInfo chosen(net);
    chosen.FReportFileNames = {folder / "Elm/Plan B.pon"};
    chosen.WriteToIni();
    std::filesystem::copy(folder / "Elm/Plan A.sim", folder / "Elm 2/Plan A.sim");
    net.NetworkFileName = folder / "Elm 2/Plan A.pon";
    struct : ScriptedPrompts {
        using ScriptedPrompts::ScriptedPrompts;
        std::vector<std::filesystem::path> OpenFiles(FilePrompt& prompt) override {
            offeredNetworks = prompt.folder;
            return ScriptedPrompts::OpenFiles(prompt);
        }
        std::filesystem::path offeredNetworks;
    } prompts{{.files = {folder / "Elm 2/Plan B.pon"}}, {.files = {folder / "report.txt"}}};
    TfrmReportSetup dialog(nullptr, net, reportHost);
    dialog.FReportSelectionParameters = "multi file comparisons";
    QTimer::singleShot(0, [&] {
        for (QPushButton* button : dialog.findChildren<QPushButton*>())
            if (button->text() == "Save &Text") button->click();
    });
    dialog.Show(0);
    EXPECT_EQ(prompts.offeredNetworks, folder / "Elm 2");
}

TEST_F(Reports, SomebodyElsesNetworkIsReportedWithoutAWordAboutItsFolder) {
    Open("Downtown.pon");
    const std::filesystem::path own = GetDefaultDocumentsFolder() / "report.txt";
    const ProtectedFolder study(folder.path);
    const LogLines log;
    const ScriptedPrompts prompts{{.files = {own}}}; // any further question fails the test
    TfrmReportSetup dialog(nullptr, net, reportHost);
    QTimer::singleShot(0, [&] {
        for (QPushButton* button : dialog.findChildren<QPushButton*>())
            if (button->text() == "Save &Text") button->click();
    });
    dialog.Show(1);
    EXPECT_THAT(FileContent(own), HasSubstr("Lanes, Volumes, Timings"));
    EXPECT_THAT(log.lines, testing::Contains(HasSubstr("choice of reports could not be saved")));
    EXPECT_TRUE(study.IsAsItWas());
}

// Neither is there a roundabout nor is an arterial marked, and a study's report is no text.
TEST_F(Reports, TheDialogTellsWhatHasNothingToPrintAndStays) {
    TfrmReportSetup dialog(nullptr, net, reportHost);
    ScriptedPrompts prompts{{}, {}, {}, {}, {.files = {folder / "chosen.txt"}}};
    const auto choose = [&](const char* group, const char* report, Qt::KeyboardModifiers held) {
        auto* tree = dialog.findChild<QTreeWidget*>();
        for (QTreeWidgetItem* item : tree->findItems(report, Qt::MatchRecursive))
            if (item->parent() && item->parent()->text(0) == group) tree->setCurrentItem(item);
        QTest::keyClick(tree, Qt::Key_Space, held);
    };
    const auto saveText = [&] {
        for (QPushButton* button : dialog.findChildren<QPushButton*>())
            if (button->text() == "Save &Text") button->click();
    };
    QTimer::singleShot(0, [&] {
        choose("Traffic Impact Analysis", "Distribution", {});
        choose("Actuated", "Details", Qt::ControlModifier);
        saveText();
        choose("HCM 6th Roundabout", "Detail", {});
        choose("Other", "Arterial Level of Service", Qt::ControlModifier);
        saveText();
        EXPECT_TRUE(dialog.isVisible());
        choose("Intersection", "Volumes", Qt::ControlModifier);
        ReportScopeBox* scope = nullptr;
        for (QGroupBox* box : dialog.findChildren<QGroupBox*>())
            if (auto* found = dynamic_cast<ReportScopeBox*>(box)) scope = found;
        scope->ZoneRad->setChecked(true);
        scope->ZoneList->setEditText(",NORTH"); // one of these is there
        saveText();
        scope->NetRad->setChecked(true);
        saveText();
    });
    dialog.Show(0);
    ASSERT_EQ(prompts.asked.size(), 5u);
    EXPECT_EQ(prompts.asked[2], "There is no zone \"NORTH\".");
    EXPECT_THAT(prompts.asked[0], HasSubstr("not saved as text"));
    for (const int question : {1, 3}) {
        EXPECT_THAT(prompts.asked[question],
                    HasSubstr("HCM 6th Roundabout, Detail: There is no roundabout."));
        EXPECT_THAT(prompts.asked[question], HasSubstr("No arterial is marked in its options."));
    }
    EXPECT_THAT(FileContent(folder / "chosen.txt"), testing::StartsWith("Volume"));
}

} // namespace
