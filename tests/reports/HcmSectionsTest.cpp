#include "ReportFixture.h"
#include "SignalFixture.h"
#include "Town.h"
#include <QRegularExpression>

using testing::Contains;
using testing::ElementsAre;
using testing::HasSubstr;
using testing::Not;

namespace {

constexpr TReportSet kOf2010{
    rptHCM2010SignalizedDetail, rptHCM2010SignalizedSummary,     rptHCM2010RoundaboutDetail,
    rptHCM2010AWSCDetail,       rptHCM2010SignalizedPedestrians, rptHCM2010SignalizedBicycles,
    rptHCM2010TWSCDetail,       rptHCM2010TWSCPedestrians};
constexpr TReportSet kOf6th{
    rptHCM6thSignalizedDetail, rptHCM6thSignalizedSummary,     rptHCM6thRoundaboutDetail,
    rptHCM6thAWSCDetail,       rptHCM6thSignalizedPedestrians, rptHCM6thSignalizedBicycles,
    rptHCM6thTWSCDetail,       rptHCM6thTWSCPedestrians};

class HcmSections : public ReportFixture {
protected:
    void Print(TSNetwork& built, TReportSet reports) {
        TReportInfo chosen(built);
        chosen.FReportTypeSet = reports;
        chosen.FReportNodeId = 1;
        TReportWriter(chosen, built, reportHost).DoRunReport(folder / "report.txt");
        text = ReadWholeFile(folder / "report.txt");
    }

    // The cell of a row under a heading of the table that begins with `table`.
    std::string Cell(const std::string& table, const std::string& heading,
                     const std::string& label) const {
        const std::string below =
            text.substr(std::min(text.find("\n" + table), text.size() - 1) + 1);
        const Cells headings = Row(below, QString::fromStdString(table).trimmed().toStdString()),
                    cells = Row(below, label);
        const auto column = std::ranges::find(headings, heading) - headings.begin();
        return column < std::ssize(cells) ? cells[column] : "(none)";
    }
    std::string Movement(const std::string& name, const std::string& label) const {
        return Cell("Movement", name, label);
    }

    std::string text;
    Town town;
};

// NBT has 710 veh/h in two lanes and 35.5 s of green in 100 s: s = 1870 x 2 x 0.95, d1 = 50 x
// 0.645^2 / (1 - 710 / s).
TEST_F(HcmSections, ASignalsSummaryFollowsTheManual) {
    TestSignal signal;
    Print(signal.net, rptHCM6thSignalizedSummary);
    for (const auto& [label, figure] : {std::pair{"Adj Sat Flow, veh/h/ln", "1870"},
                                        {"Cap, veh/h", "1262"},
                                        {"V/C Ratio(X)", "0.56"},
                                        {"Uniform Delay (d), s/veh", "26.0"},
                                        {"Incr Delay (d2), s/veh", "1.8"},
                                        {"LnGrp Delay(d),s/veh", "27.8"},
                                        {"LnGrp LOS", "C"},
                                        {"Approach Vol, veh/h", "935"},
                                        {"Ped-Bike Adj(A_pbT)", ""},
                                        {"Prop In Lane", ""},
                                        {"Work Zone On Approach", "No"}})
        EXPECT_EQ(Movement("NBT", label), figure) << label;
    EXPECT_EQ(Movement("NBL", "Approach Vol, veh/h") + Movement("NBL", "Prop In Lane"), "1.00");
    EXPECT_THAT(Row(text, "Phs Duration (G+Y+Rc), s"),
                ElementsAre("15.0", "40.0", "14.0", "31.0", "18.0", "37.0", "13.0", "32.0"));
    EXPECT_THAT(text, Not(HasSubstr("Notes")));

    Print(signal.net, rptHCM2010SignalizedSummary); // s = 1900 / 1.02 a lane
    EXPECT_EQ(Movement("NBT", "Cap, veh/h") + " " + Movement("NBT", "Adj No. of Lanes") + " " +
                  Movement("NBR", "Number"),
              "1256 2 12");
}

TEST_F(HcmSections, ASignalsPageSaysWhichTurnsShareTheirFigures) {
    TestSignal signal(TestSignal::Legs::NorthwestForEast);
    for (const TReportType report : {rptHCM2010SignalizedSummary, rptHCM6thSignalizedDetail}) {
        Print(signal.net, report);
        EXPECT_EQ(Movement("NBL", "Adj Flow Rate, veh/h"), "190");
        EXPECT_THAT(text, HasSubstr("Movements [NBL, NBL2] are analyzed as one lane group."));
    }
}

TEST_F(HcmSections, ASignalsDetailHasEightTimersAndItsNotes) {
    TestSignal signal(TestSignal::Legs::NoNorthLeg);
    signal.Phase(8).mPhaseYellowTime = 45; // the engine gives phase 4 the same
    signal.Node().*kHcm6th.approved.ignoreUTurns = true;
    signal.Leg("EB").SetData(2, itChannel);
    Print(signal.net, rptHCM6thSignalizedDetail);
    EXPECT_THAT(Row(text, "Timer:"), ElementsAre("", "1", "2", "3", "4", "5", "6", "7", "8"));
    EXPECT_THAT(Row(text, "Change Period (Y+Rc), s"),
                ElementsAre("", "", "4.5", "", "* 5.5", "", "", "", "5.5"));
    EXPECT_EQ(Movement("EBR", "Cap, veh/h") + Movement("EBR", "Ln Grp LOS") +
                  Movement("EBR", "Ln Grp Delay, s/veh"),
              "0.0");
    for (const char* note : {"User approved ignoring U-Turning movement.",
                             "* HCM 6th Edition computational engine requires equal",
                             "Unsignalized Delay for [EBR] is excluded from calculations"})
        EXPECT_THAT(text, HasSubstr(note));

    signal.Group("EB", LN_RIGHT_TURN).mHCM6thUnsigDelayChooseToInclude = true;
    signal.Group("EB", LN_RIGHT_TURN).mHCM6thIntUnsigDelayN = 1234;
    Print(signal.net, rptHCM6thSignalizedDetail);
    EXPECT_EQ(Movement("EBR", "Ln Grp Delay, s/veh") + Movement("EBR", "Ln Grp LOS"), "12.3B");
    EXPECT_THAT(text, HasSubstr("[EBR] is included in"));
    Print(signal.net, rptHCM2010SignalizedDetail); // it knows no such delay
    EXPECT_THAT(text, HasSubstr("[EBR] is excluded from"));
}

// Timer 7 has phase 8, and 8 the lagging left turn, which leaves its green together with phase 4.
TEST_F(HcmSections, AStarStandsAtTheTimerWhoseClearanceTheEngineHasChanged) {
    TestSignal signal;
    static_cast<TSPhase&>(signal.Phase(7)).SetPhaseData(1, itLagging);
    signal.Phase(4).mPhaseYellowTime = 45;
    Print(signal.net, rptHCM6thSignalizedDetail);
    EXPECT_THAT(Row(text, "Change Period (Y+Rc), s"),
                ElementsAre("", "4.5", "4.5", "4.5", "5.5", "4.5", "4.5", "4.5", "* 5.5"));
}

TEST_F(HcmSections, AMovementInItsNeighboursLanesHasNoLaneGroupOfItsOwn) {
    TestSignal signal;
    signal.Lanes("WB", {1, 75}, {1, 260}, {0, 110, true});
    for (const TReportType report : {rptHCM2010SignalizedSummary, rptHCM6thSignalizedSummary}) {
        Print(signal.net, report);
        EXPECT_EQ(Movement("WBR", "Grp Volume(v), veh/h"), "370");
        for (const char* ofGroup : {"Grp Volume(v), veh/h", "Grp Sat Flow(s),veh/h/ln",
                                    "Lane Grp Cap(c), veh/h", "Uniform Delay (d), s/veh"})
            EXPECT_EQ(Movement("WBT", ofGroup), "") << ofGroup;
        for (const char* shared : {"V/C Ratio(X)", "LnGrp Delay(d),s/veh", "LnGrp LOS"})
            EXPECT_EQ(Movement("WBT", shared), Movement("WBR", shared)) << shared;
    }
}

TEST_F(HcmSections, WhoeverTravelsAmongManyTurnsHasTheirFigures) {
    TestSignal signal;
    for (const HcmEdition* edition : kHcmEditions)
        signal.Node().*edition->approved.volumeAdjustments = true;
    signal.Node().SetLaneGroupTurnType(WB, LN_LEFT_TURN, "Perm");
    signal.Lanes("WB", {0, 50, true}, {1, 10}, {1, 700, true});
    for (const TReportType report : {rptHCM2010SignalizedSummary, rptHCM6thSignalizedSummary}) {
        Print(signal.net, report);
        for (const char* shared : {"V/C Ratio(X)", "LnGrp Delay(d),s/veh", "LnGrp LOS"})
            for (const char* movement : {"WBL", "WBT"})
                EXPECT_EQ(Movement(movement, shared), Movement("WBR", shared)) << shared;
    }
}

// A ramp with a lane that turns sharply left and one that turns right
TEST_F(HcmSections, AnApproachHasItsVolumeAlsoWhereNobodyTakesItsMainMovement) {
    for (const PointInfo& end :
         {PointInfo{-800, 0, 0}, {800, 0, 0}, {0, 800, 0}, {-600, -600, 0}}) {
        LineInfo street;
        street.p2 = end;
        town.net.AddLine(street, false);
    }
    town.net.ChangeNodeControlType(1, PRETIMED_CONTROLLER_TYPE);
    for (const auto& [movement, volume] : {std::pair{LN_LEFT_TURN_2, 178}, {LN_RIGHT_TURN, 330}}) {
        TCLaneGroup& group = *town.build.Approach(1, "NE").GetLaneGroup(movement);
        group.SetData(volume, itVolume);
        group.SetData(100, itPhf);
        group.SetData(1, IT_LANE_GROUP_LANES);
    }
    for (const TReportType report : {rptHCM2010SignalizedSummary, rptHCM6thSignalizedSummary}) {
        Print(town.net, report);
        EXPECT_EQ(Movement("NEL2", "Approach Vol, veh/h"), "508");
    }
    EXPECT_EQ(Movement("NEL2", "Work Zone On Approach"), "No");
}

TEST_F(HcmSections, ARefusedSignalPrintsTheReasonAndNoFormerFigures) {
    TestSignal signal;
    signal.Results<Hcm2010>();
    signal.Phases("NB", LN_THRU, {2, 4}, {});
    const std::string reason = signal.Analyse<Hcm2010>();
    ASSERT_NE(reason, "");
    Print(signal.net, {rptHCM2010SignalizedSummary, rptHCM2010SignalizedDetail});
    EXPECT_THAT(text, HasSubstr(reason));
    EXPECT_THAT(text, Not(HasSubstr("Ctrl Delay")));
}

TEST_F(HcmSections, ATwoWayStopHasTheManualsFigures) {
    LayPublishedTee(town, 240, 160);
    for (const TReportType report : {rptHCM2010TWSCDetail, rptHCM6thTWSCDetail}) {
        Print(town.net, report);
        EXPECT_EQ(Row(text, "Int Delay, s/veh").front(), "4.1");
        EXPECT_EQ(Movement("WBL", "Conflicting Flow All") + " " +
                      Movement("WBL", "Pot Cap-1 Maneuver"),
                  "280 1238");
        EXPECT_EQ(Movement("NBL", "Critical Hdwy") + " " + Movement("NBL", "Mov Cap-1 Maneuver"),
                  "6.5 268");
        EXPECT_EQ(Movement("WBL", "Major/Minor") + Movement("WBT", "Major/Minor") +
                      Movement("WBL", "HCM LOS"),
                  "Major2");
        EXPECT_EQ(Movement("NBL", "HCM LOS") + Movement("NBL", "Peak Hour Factor"), "B100");
        EXPECT_EQ(Cell("Minor Lane/Major Mvmt", "NBLn1", "Capacity (veh/h)"), "521");
        EXPECT_EQ(Cell("Minor Lane/Major Mvmt", "WBL", "HCM Control Delay (s)"), "8.3");
        EXPECT_THAT(text, Not(HasSubstr("Notes")));
    }
    town.Change([&] { town.Group(NB, LN_LEFT_TURN).mLaneGroupVolume = 900; });
    Print(town.net, rptHCM6thTWSCDetail);
    EXPECT_EQ(Movement("NBL", "Mov Cap-1 Maneuver"), "~ 268");
    EXPECT_THAT(Movement("NBL", "HCM Control Delay, s"), testing::StartsWith("$ "));
    EXPECT_THAT(text, HasSubstr("~: Volume exceeds capacity"));
}

// The on-ramp leaves at a slant, so that the off-ramp's traffic turns left twice.
TEST_F(HcmSections, TheVolumesUnderAStopSignAreThoseOfAllTurns) {
    constexpr int SW = 9;
    town.Change([&] {
        town.build.Stop(1, 0, 0);
        town.build.External(11, 0, -900);
        town.build.External(12, 0, 900);
        town.build.External(13, -900, 0);
        town.build.External(14, 700, 700);
        town.build.Street("Main Street", 30, {11, 1, 12});
        town.build.Street("Ramps", 30, {13, 1, 14});
        town.build.Connect();
        town.build.Leg(1, "NB", {}, {1, 410}, {0, 50, true});
        town.build.Leg(1, "SB", {1, 80}, {1, 340}, {});
        town.build.Leg(1, "EB", {}, {}, {0, 45, true});
        town.build.Leg(1, "SW", {}, {}, {});
        town.Group(EB, LN_LEFT_TURN_2).mLaneGroupLanesNumber = 1;
        town.Group(EB, LN_LEFT_TURN_2).mLaneGroupVolume = 60;
    });
    const auto turns = [&](TReportType report) {
        Print(town.net, report);
        return Movement("EBL2", "Traffic Vol, veh/h") + " " + Movement("EBL", "Traffic Vol, veh/h");
    };
    town.Signs({EB, SW});
    EXPECT_EQ(turns(rptHCM2010TWSCDetail), "60 0");
    EXPECT_EQ(turns(rptHCM6thTWSCDetail), "60 0");
    town.Signs({EB, SW, NB, SB});
    EXPECT_EQ(turns(rptHCM6thAWSCDetail), "60 0");
    EXPECT_NE(Movement("EBL2", "HCM Control Delay"), "");
}

TEST_F(HcmSections, ATwoWayStopHasItsBaysInMetres) {
    LayPublishedTee(town, 240, 160);
    town.Change([&] {
        town.build.Bays(1, "WB", 200, 0);
        town.Leg(WB).mFStorageLanes[SIM_LEFT] = MakeOverridden(1);
    });
    Print(town.net, rptHCM2010TWSCDetail);
    EXPECT_EQ(Movement("WBL", "Storage Length"), "200");
    town.net.convertUnits(true);
    Print(town.net, rptHCM2010TWSCDetail);
    EXPECT_EQ(Movement("WBL", "Storage Length"), "61.0");
}

// 900 left turns from the side street have room for some 270.
TEST_F(HcmSections, WhereTrafficHasNoDelayNoSumOfDelaysIsTold) {
    LayPublishedTee(town, 240, 160);
    const auto total = [&] {
        Print(town.net, {rptHCMUnsig, rptNet1});
        return Row(text, "Average Delay").back() + " " + Row(text, "Total Delay (hr)").at(0);
    };
    EXPECT_EQ(total(), "4.1 1"); // (160 x 8.3 + 160 x 14.9) / 900
    town.Change([&] { town.Group(NB, LN_LEFT_TURN).mLaneGroupVolume = 900; });
    EXPECT_EQ(total(), "Err Err");
}

TEST_F(HcmSections, EveryFreeApproachHasItsCrosswalks) {
    LayPublishedTee(town, 240, 160);
    town.Signs({}); // more than one image holds
    Print(town.net, {rptHCM6thTWSCPedestrians, rptHCM6thTWSCDetail});
    EXPECT_EQ(QString::fromLatin1(text).count("Avg Ped Delay (s)"), 3);
    EXPECT_THAT(text, HasSubstr("does not support the number of Free / Stop approaches."));
    const double length = std::stod(Row(text, "Length (ft)").at(1));
    EXPECT_NEAR(std::stod(Row(text, "Critical Headway (s)").at(1)), length / 4 + 3, 0.01);
    EXPECT_THAT(text, Not(HasSubstr("Notes")));
    town.Change([&] { town.Group(EB, LN_THRU).mLaneGroupVolume = 3000; });
    Print(town.net, rptHCM6thTWSCPedestrians);
    EXPECT_THAT(text, HasSubstr("\t$ "));
    EXPECT_THAT(text, HasSubstr("$: Delay exceeds 300s"));
}

// Nobody comes against the stem of a T.
TEST_F(HcmSections, AnOptionThatAnApproachDoesNotHaveIsNoError) {
    LayPublishedTee(town, 240, 160);
    Print(town.net, rptICU);
    EXPECT_THAT(Row(text, "Permitted Option (s)"), Contains("NA"));
    EXPECT_THAT(text, Not(HasSubstr("Err")));
}

TEST_F(HcmSections, AnAllWayStopLeavesOutThePeakInALongPeriod) {
    LayPublishedAllWayTee(town, 95, 2);
    Print(town.net, rptHCM6thAWSCDetail);
    EXPECT_NEAR(std::stod(Row(text, "Intersection Delay, s/veh").front()), 12.8, 0.15);
    EXPECT_EQ(Movement("EBT", "Lane Configurations") + " " + Movement("EBT", "Peak Hour Factor") +
                  " " + Movement("EBT", "Mvmt Flow"),
              "<1 0.95 316");
    EXPECT_EQ(Movement("EBL", "Opposing Approach") + Movement("EBT", "Opposing Approach"), "WB");
    EXPECT_EQ(Cell("Lane  ", "EBLn1", "Vol Left, %"), "14%");

    town.net.mAnalysisPeriodMins = 60;
    town.Group(EB, LN_THRU).growthFactor = 120;
    Print(town.net, rptHCM2010AWSCDetail);
    EXPECT_EQ(Movement("EBT", "Peak Hour Factor") + " " + Movement("EBT", "Mvmt Flow"), "1.00 360");
    town.Signs({SB});
    Print(town.net, rptHCM2010TWSCDetail);
    EXPECT_EQ(Movement("EBT", "Peak Hour Factor") + " " + Movement("EBT", "Mvmt Flow"), "100 360");
}

TEST_F(HcmSections, ARoundaboutHasThreeColumnsToALeg) {
    LayPublishedRoundabout(town);
    Print(town.net, rptHCM6thRoundaboutDetail);
    EXPECT_EQ(Row(text, "Intersection Delay, s/veh").front() +
                  Row(text, "Intersection LOS").front(),
              "17.5C");
    EXPECT_THAT(Row(text, "Approach"),
                ElementsAre("", "EB", "", "", "WB", "", "", "NB", "", "", "SB", ""));
    EXPECT_THAT(Row(text, "Lane"), ElementsAre("Left", "", "", "Left", "", "Bypass", "Left", "", "",
                                               "Left", "", "Bypass"));
    EXPECT_EQ(Row(text, "Cap Entry, veh/h").at(5) + Row(text, "RT Channelized").at(5) +
                  Row(text, "Critical Headway, s").at(5),
              "851Yield");
    EXPECT_EQ(Row(text, "Follow-Up Headway, s").at(0), "2.609");
}

TEST_F(HcmSections, EachKindOfNodeGetsItsOwnSectionsInOrder) {
    Open("Harbor Boulevard.pon");
    const auto titles = [&](int node, TReportSet reports) {
        Cells found;
        for (const QString& line : QString::fromLatin1(Text(reports, node)).split("\r\n"))
            if (line.contains(
                    QRegularExpression("^HCM (2010|6th) (Edition |Signal|AWSC|TWSC|Roundabout)")))
                found.push_back(line.section('\t', 0, 0).section(' ', 2).toStdString());
        return found;
    };
    EXPECT_THAT(titles(1, kOf2010), ElementsAre("Signalized Intersection Capacity Analysis",
                                                "Signalized Intersection Summary",
                                                "Signals-Pedestrians", "Signals-Bicycles"));
    EXPECT_THAT(titles(2, kOf6th), ElementsAre("TWSC", "Edition TWSC-Pedestrians"));
    EXPECT_THAT(titles(9, kOf6th), ElementsAre("Roundabout"));
    EXPECT_THAT(titles(11, kOf2010), ElementsAre("AWSC"));

    net.convertUnits(true);
    text = Text(kOf6th, 1);
    EXPECT_THAT(Row(text, "Crosswalk Width (m)"), Contains("3.66"));
    EXPECT_THAT(Row(text, "Through Lane Width (m)"), Contains(testing::StartsWith("3.")));
    info.FReportNodeId = 0;
    EXPECT_GT(std::filesystem::file_size(Pdf(kOf6th, folder / "all.pdf")), 10000u);
}

} // namespace
