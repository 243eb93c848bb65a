#include "ActivityLog.h"
#include "Dialogs.h"
#include "ReportPanels.h"
#include "ScriptedPrompts.h"
#include "SimActuateUnit.h"
#include "SimReportUnit.h"
#include "SimReportwnFrm.h"
#include "SimSignalUnit.h"
#include "SimulationTest.h"
#include <QCheckBox>
#include <QComboBox>
#include <QRegularExpression>

namespace quillon {
namespace {

using testing::HasSubstr;
using testing::Not;

constexpr sReportOptions kAllMoes = sReportOptions::FromBits(0x0C7FFF80);

class SimReports : public SimulationTest {
protected:
    // West to east: 1, a bend 2, the signals 3 and 4, a bend 5, and 6.
    void BuildStreet(bool metric = false) {
        Build(
            [](NetworkBuilder& builder, TCNetwork&) {
                builder.External(1, 0, 0);
                builder.Bend(2, 600, 0);
                builder.Signal(3, 2200, 0);
                builder.Signal(4, 5300, 0);
                builder.Bend(5, 6000, 0);
                builder.External(6, 6600, 0);
                builder.Street("Main St", 30, {1, 2, 3, 4, 5, 6});
                for (const auto& [node, name] :
                     {std::pair{3, "A Cross Street With a Long Name"}, {4, "Oak"}}) {
                    builder.External(10 + node, node == 3 ? 2200 : 5300, -900);
                    builder.External(20 + node, node == 3 ? 2200 : 5300, 900);
                    builder.Street(name, 30, {10 + node, node, 20 + node});
                }
                builder.Connect();
                for (const int node : {3, 4}) {
                    for (const char* leg : {"NB", "SB", "EB", "WB"})
                        builder.Leg(node, leg, {0, 0}, {1, 300}, {0, 70, true});
                    builder.Timing(node,
                                   node == 3 ? PRETIMED_CONTROLLER_TYPE
                                             : static_cast<SIM_ControlTypeEnum>(1),
                                   0, {{2, 32}, {4, 28}, {6, 32}, {8, 28}});
                }
            },
            metric);
        Schedule(60, 120);
        wanted.emplace(net);
        for (const TLink* link : scheduler.Links())
            for (const auto& movement : link->mDirectionsStatInfo)
                if (movement)
                    movement->mStatInfoSum.mIntvlStatInfoTimeCounted =
                        kBusy.mIntvlStatInfoTimeCounted;
    }

    // The text file with one "|" between cells
    std::string Report(sReportOptions options) {
        wanted->Options = options;
        TReportWriter writer(*wanted, scheduler);
        if (writer.DoLoadMultiRunStats()) writer.DoReport(File(".txt"));
        return Text();
    }
    std::string Text() {
        return QString::fromStdString(FileContent(File(".txt")))
            .remove('\r')
            .replace(QRegularExpression(" *\t\t?"), "|")
            .toStdString();
    }
    static std::vector<int> Figures(const std::string& report, const std::string& label) {
        std::vector<int> figures;
        for (const QString& cell : QString::fromStdString(report)
                                       .section(("\n" + label + "|").c_str(), 1)
                                       .section('\n', 0, 0)
                                       .split('|'))
            figures.push_back(cell.toInt());
        return figures;
    }

    TIntvlStatInfo& Through(int node, const char* leg) {
        return Link(node, leg).mDirectionsStatInfo[LN_THRU]->mStatInfoSum;
    }
    TIntvlStatInfo& Lane(int node, const char* leg) {
        return Link(node, leg).mLanesStatInfo[0]->mStatInfoSum;
    }

    static constexpr TIntvlStatInfo kBusy{.mInitVehsNumber = 11,
                                          .mCurVehsNumber = 14,
                                          .mInitWaitingToEnterVehsNumber = 3,
                                          .mWaitingToEnterVehsNumber = 7,
                                          .mEnteredVehsNumber = 213,
                                          .mExitedVehsNumber = 207,
                                          .mEnteredNetVehNumber = 150,
                                          .mExitedNetVehNumber = 90,
                                          .mServedVehsNumber = 221,
                                          .mIntvlDist = 3'456'000,
                                          .mIntvlTime = 171'000,
                                          .mIntvlOnLinkTime = 158'000,
                                          .mIntvlMaxSpeedDelay = 75'300,
                                          .mIntvlWaitToEnterDelay = 13'000,
                                          .mIntvlStopDelay = 52'700,
                                          .stops = 163,
                                          .fuel = 31'400'000,
                                          .HC = 236'000,
                                          .CO = 8'124'000,
                                          .NOx = 777'000,
                                          .mIntvlStatInfoTimeCounted = 9000,
                                          .linkDistPlus = 16'400,
                                          .inputVol = 870};
    std::optional<TReportInfo> wanted;
};

TEST_F(SimReports, MeasuresAreWorkedOutInEitherUnit) {
    BuildStreet();
    Through(3, "EB") = Lane(3, "EB") = kBusy;
    wanted->IntSel = 3;
    wanted->section = sctApp;
    std::string report = Report(kAllMoes + rptMOE);
    for (const char* row :
         {"Approach|EB|All",
          "Denied Delay (hr)|0.4|",  // 1300 s
          "Denied Del/Veh (s)|5.9|", // for 220
          "Total Delay (hr)|2.1|",   // 7530 s
          "Total Del/Veh (s)|34.1|", // for 221
          "Stop Delay (hr)|1.5|",    "Stop Del/Veh (s)|23.8|", "Total Stops|163|",
          "Stop/Veh|0.74|",
          "Travel Dist (mi)|65.5|", // 345,600 ft
          "Travel Time (hr)|4.8|",  // 4.75, to the even digit
          "Avg Speed (mph)|15|",    // in 4.389 h
          "Fuel Used (gal)|3.1|",    "Fuel Eff. (mpg)|20.8|",  "HC Emissions (g)|24|",
          "CO Emissions (g)|812|",   "NOx Emissions (g)|78|",  "Vehicles Entered|213|",
          "Vehicles Exited|207|",
          "Hourly Exit Rate|828|", // in a quarter of an hour
          "Input Volume|870|",       "% of Volume|95|",        "Denied Entry Before|3|",
          "Denied Entry After|7|",
          "Density (ft/veh)|93|", // 1640 ft for 17.56 vehicles
          "Occupancy (veh)|18|"})
        EXPECT_THAT(report, HasSubstr(std::string("\n") + row));
    EXPECT_THAT(report, Not(HasSubstr("Total Network")));

    wanted->section = sctLane;
    report = Report(kAllMoes + rptMOE);
    EXPECT_THAT(report, HasSubstr("Lane|EB|All\nMovements Served|TR|\nDenied Delay (hr)||0.4\n"));
    EXPECT_THAT(report, Not(HasSubstr("Input Volume")));

    BuildStreet(true);
    Through(3, "EB") = Lane(3, "EB") = kBusy;
    report = Report(kAllMoes + rptMOE + rptOverall);
    for (const char* row :
         {"Movement|EBT|All", "Travel Dist (km)|34.6|", "Avg Speed (kph)|8|", "Fuel Used (l)|11.9|",
          "Fuel Eff. (kpl)|2.9|", "Density (m/veh)|9|", "Total Network Performance",
          "Vehicles Entered|150\n", "Vehs Exited|90\n", "Travel Distance (km)|35\n",
          "Total + Denied Delay (hr)|2.5\n",
          "Start Time|6:59 am\nEnd Time|7:02 am\nTotal Time (min)|3\nTime Recorded (min)|2\n",
          "Volumes adjusted by Growth Factors.\nNo data recorded this interval."})
        EXPECT_THAT(report, HasSubstr(std::string("\n") + row));
}

TEST_F(SimReports, TheSummarySaysWhichCountsAndTimingsWereMissing) {
    BuildStreet();
    scheduler.bVolData = scheduler.bTimeData = true;
    scheduler.dataFile = "moved.csv";
    scheduler.dataTimeFile = "/jobs/Original/./net.csv"; // as a copy of that project tells its own
    scheduler.defPlanID = "AM";
    scheduler.SaveIntervals();
    std::string plans = "PLANID,INTID,S2,S4,S6,S8,CL,OFF,REF\n";
    const std::pair<const char*, testing::Matcher<std::string>> cases[] = {
        {"3", HasSubstr("\nRead Timings for time = 7:00 am, Only 1 of 2 Intersections Read.")},
        {"4", Not(HasSubstr("Read Timings"))}};
    for (const auto& [node, timings] : cases) {
        PutFile(File(".csv"), plans += std::string("AM,") + node + ",32,28,32,28,60,0,26\n");
        Record();
        const std::string report = Report({rptOverall});
        EXPECT_THAT(report, timings);
        EXPECT_THAT(report, HasSubstr("\nRead Volumes for time = 7:00 am, No Intersections Read."));
        EXPECT_THAT(report, HasSubstr("Volume counts from \"moved.csv\" data file(s)"));
        EXPECT_THAT(report, HasSubstr("Timing data from \"" + File(".csv").string() + '"'));
        Open();
        const HeldActivityLog told;
        EXPECT_EQ(Report({rptOverall}), report) << "the same recording, opened again";
        EXPECT_THAT(told.entries, testing::IsEmpty()) << "whoever recorded it knows";
    }
    std::filesystem::remove(File(".hst")); // of another network
    PutFile(folder / "moved.csv", "TIME,INTID,NBT\n0700,3,50\n0700,4,50\n");
    Open();
    EXPECT_THAT(Report({rptOverall}), Not(HasSubstr("\nRead Volumes for time = 7:00 am")));
}

TEST_F(SimReports, AZoneCountsWhoCrossesItsBorder) {
    BuildStreet();
    for (const int node : {3, 4}) net.NetNode(node)->mNodeZone = "Centre";
    for (const int node : {2, 5}) net.NetNode(node)->mNodeZone = "Edge";
    const auto count = [this](int node, const char* leg, int entered, int fromOutside, int input) {
        TIntvlStatInfo& total = Through(node, leg);
        total.mEnteredVehsNumber = entered;
        total.mEnteredNetVehNumber = fromOutside;
        total.mIntvlMaxSpeedDelay = 100 * entered;
        total.mIntvlTime = 1000 * entered;
        total.inputVol = input;
    };
    count(2, "EB", 60, 60, 500); // on its way to the zone
    count(3, "EB", 57, 0, 480);
    count(3, "NB", 13, 13, 90);
    count(4, "EB", 64, 0, 460); // within it
    count(23, "NB", 9, 0, 70);  // out of it
    count(5, "EB", 41, 0, 410);
    Through(4, "EB").mCurVehsNumber = 17;

    wanted->curZone = "Centre";
    wanted->section = sctApp;
    std::string total = Report(kAllMoes + rptMOE);
    total = total.substr(total.find("Total Zone Performance (Centre)"));
    for (const char* row : {"Vehicles Entered|70\n", "Vehicles Exited|50\n", "Input Volume|570\n",
                            "Total Del/Veh (s)|20.0\n"}) // 1,340 s for 50 and the 17 still there
        EXPECT_THAT(total, HasSubstr(std::string("\n") + row));

    EXPECT_THAT(Report(rptQueue), HasSubstr("Zone Summary (Centre)"));
    wanted->curZone = TReportInfo::kAnyZone;
    total = Report(kAllMoes + rptMOE);
    total = total.substr(total.find("Total Network Performance"));
    for (const char* row : {"Vehicles Entered|73\n", "Input Volume|590\n"})
        EXPECT_THAT(total, HasSubstr(std::string("\n") + row));
}

// West to east: 1, the signal 3, a bend 5, a minor street at 6, the signal 4, a bend 8, and 2.
TEST_F(SimReports, ABendOrAMinorStreetBetweenItsSignalsIsNoBorderOfAZone) {
    Build([](NetworkBuilder& builder, TCNetwork&) {
        builder.External(1, 0, 0);
        builder.External(2, 7000, 0);
        builder.External(7, 3000, 900);
        builder.Bend(5, 2000, 200);
        builder.Bend(8, 6000, 200);
        builder.Stop(6, 3000, 0);
        for (const auto& [signal, x] : {std::pair{3, 1000}, {4, 5000}}) {
            builder.Signal(signal, x, 0).mNodeZone = "A";
            builder.External(10 + signal, x, -900);
            builder.Street("Cross", 30, {10 + signal, signal});
        }
        builder.Street("Main St", 30, {1, 3, 5, 6, 4, 8, 2});
        builder.Street("Minor", 30, {7, 6});
        builder.Connect();
        for (const int node : {3, 6, 4})
            for (const char* leg : {"EB", "WB", node == 6 ? "SB" : "NB"})
                builder.Leg(node, leg, {1, 9}, {1, 100}, {1, 9});
        builder.Control(6, "SB", UNSIGNAL_STOP);
    });
    Schedule(60, 120);
    wanted.emplace(net);
    for (const auto& [node, entered, fromOutside] :
         {std::tuple{3, 100, 100}, {5, 90, 0}, {6, 88, 0}, {4, 95, 0}, {8, 70, 0}, {2, 60, 0}}) {
        Through(node, "EB").mEnteredVehsNumber = entered;
        Through(node, "EB").mEnteredNetVehNumber = fromOutside;
        Through(node, "EB").mServedVehsNumber = entered;
        Through(node, "EB").mIntvlTime = 100 * entered;
    }
    TIntvlStatInfo& minor = Link(6, "SB").mDirectionsStatInfo[LN_LEFT_TURN]->mStatInfoSum;
    minor.mEnteredVehsNumber = minor.mEnteredNetVehNumber = 7;
    wanted->curZone = "A";
    wanted->arts = {"Main St"};
    const std::string report = Report(kAllMoes + rptMOE + rptArterial);
    EXPECT_THAT(report, HasSubstr("\nVehicles Entered|107\nVehicles Exited|70\n"));
    for (const char* row :
         {"Service: EB Main St, Zone A\n", "Cross|3|", "\n|5|", "Minor|6|", "Cross|4|"})
        EXPECT_THAT(report, HasSubstr(row));
    EXPECT_THAT(report, Not(HasSubstr("\n|8|")));
}

TEST_F(SimReports, QueuesAreListedWithTheIntersectionThatTheyWaitFor) {
    BuildStreet();
    // Queues of 100, 200 and 360 ft: their mean is 220, their deviation 107.08.
    Lane(3, "EB") = {.mIntvlStatInfoTimeCounted = 3600,
                     .linkDist = 15'764,
                     .numQueue120 = 3,
                     .sumQueue120 = 6600,
                     .sumQueueSq120 = 17'960'000,
                     .maxQueue = 3600,
                     .upBlock = 450,
                     .upstreamVol = 300,
                     .upPenalty = 37.6};
    Lane(2, "EB") = {.maxQueue = 420};
    Lane(5, "EB") = {
        .mIntvlStatInfoTimeCounted = 3600, .maxQueue = 250, .storeBlock = 90, .storePenalty = 4.2};
    const std::string report = Report(rptQueue);
    EXPECT_THAT(report, HasSubstr("Movement|EB|B2\nDirections Served|TR|T\nMaximum Queue "
                                  "(ft)|360|42\nAverage Queue (ft)|220|NA\n"
                                  "95th Queue (ft)|397|NA\nLink Distance (ft)|1576|\nUpstream Blk "
                                  "Time (%)|13|\nQueuing Penalty (veh)|38|\n"));
    EXPECT_THAT(report, HasSubstr("Movement|EB\nDirections Served|T\nMaximum Queue (ft)|25\n"))
        << "beyond the last intersection";
    EXPECT_THAT(report, HasSubstr("Network wide Queuing Penalty: 42\n"));
    EXPECT_EQ(QString::fromStdString(report).count("Intersection: "), 3);
}

TEST_F(SimReports, AQueueBeforeManyBendsIsNotListedWithABend) {
    Build([](NetworkBuilder& builder, TCNetwork&) {
        std::vector<int> street{1};
        for (int bend = 3; bend <= 14; ++bend) {
            builder.Bend(bend, 400 * bend, bend % 2 * 100);
            street.push_back(bend);
        }
        street.insert(street.end(), {2, 15});
        builder.External(1, 0, 0);
        builder.Signal(2, 6000, 0);
        builder.External(15, 7000, 0);
        builder.External(16, 6000, 900);
        builder.Street("Winding Way", 30, street);
        builder.Street("Oak", 30, {16, 2});
        builder.Connect();
        for (const char* leg : {"EB", "WB", "SB"}) builder.Leg(2, leg, {1, 9}, {1, 100}, {1, 9});
    });
    Schedule(60, 120);
    wanted.emplace(net);
    for (const int bend : {3, 4})
        Lane(bend, "EB") = {.maxQueue = 250, .upBlock = 90, .upPenalty = 4.2};
    const std::string report = Report(rptQueue);
    EXPECT_EQ(QString::fromStdString(report).count("Intersection: "), 1);
    EXPECT_THAT(report, HasSubstr("Queuing Penalty: 8")); // 4.2 at each of two bends
}

TEST_F(SimReports, AnArterialIsTimedInBothDirections) {
    BuildStreet();
    EXPECT_THAT(Report(rptArterial), HasSubstr("No street is marked"));
    Through(3, "EB") = {.mServedVehsNumber = 40,
                        .mIntvlTime = 25'000,
                        .mIntvlMaxSpeedDelay = 9'120,
                        .mIntvlWaitToEnterDelay = 1000};
    Through(4, "EB") = {.mServedVehsNumber = 99, .mIntvlTime = 1};
    Link(4, "EB").mChangeDirectionsStatInfo[LN_THRU][LN_THRU]->mStatInfoSum = {
        .mServedVehsNumber = 30, .mIntvlTime = 27'000, .mIntvlMaxSpeedDelay = 5'550};
    wanted->arts = {"Nowhere", "main st"};
    const std::string report = Report(rptArterial);
    // 1600 ft in 60 s, 3100 ft in 90 s; nobody drove beyond the bend
    EXPECT_THAT(report, HasSubstr("A Cross Street With a Long Name|3|22.8|62.5|0.3|18\n"
                                  "Oak|4|18.5|90.0|0.6|23\n|5|-|-|0.1|-\n"
                                  "Total||41.3|152.5|1.1|21\n"));
    EXPECT_LT(report.find("Service: EB main st"), report.find("Service: WB main st"));
    EXPECT_THAT(report, Not(HasSubstr("Nowhere")));
}

TEST_F(SimReports, ObservedSplitsHoldInTheLongestRuns) {
    BuildStreet();
    TActStatistics& stats = scheduler.Signals()[1]->mActuatedController->stats;
    SIM_ActStatisticsIntvl& day = stats.Record(1);
    day.phaseStats[2] = {.present = 1,
                         .maxGreen = -1,
                         .minGreen = 45,
                         .recall = MIN_RECALL,
                         .terminations = 700,
                         .maxOuts = 130,
                         .atMinimum = 60,
                         .withPedestrians = 20,
                         .skipped = 100,
                         .totalGreen = 231'000};
    day.phaseStats[4].present = 1;
    day.numCycles = 800;
    day.totCycles = 720'000;
    stats.EndIntervalStats(1, true);
    const std::string report = Report(rptActuated);
    EXPECT_THAT(report, HasSubstr("Maximum Green (s)|Varies|0.0\nMinimum Green "
                                  "(s)|4.5|0.0\nRecall|Min|None\nAvg. Green (s)|33.0|NA\n"
                                  "g/C Ratio|0.32|NA\nCycles Skipped (%)|13|NA\nCycles @ Minimum "
                                  "(%)|8|NA\nCycles Maxed Out (%)|16|NA\n"));
    EXPECT_THAT(report,
                HasSubstr("Average Cycle Length (s): 90.0\nNumber of Complete Cycles : 800\n"));
    EXPECT_THAT(report, Not(HasSubstr("Intersection: 3"))) << "it is pretimed";
}

TEST_F(SimReports, TheDialogAveragesTheChosenRunsAndLeavesTheShownOneAsItWas) {
    BuildStreet();
    scheduler.RecordMultiple(2, 9);
    Finish();
    scheduler.StopScheduler();
    const std::string own = Report(rptOverall);
    PutFile(File("-11.hst"), "no run");

    ScriptedPrompts prompts{{mrOk, "", {File("-9.hst"), File("-11.hst"), File("-10.hst")}},
                            {mrOk, "", {File(".txt")}},
                            {mrOk},
                            {mrOk}};
    InNextDialog<TfrmSimReportSetup>([](TfrmSimReportSetup& dialog) {
        for (const auto& [option, box] : dialog.boxes) box->setChecked(true);
        dialog.tvReport->SetChosen(
            [](int option) { return option == rptStops || option == rptWaitingAfter; });
        dialog.GroupList->setCurrentIndex(sctLane);
        dialog.GroupList->setCurrentIndex(sctTotal);
        dialog.done(static_cast<int>(TfrmSimReportSetup::Wanted::Text));
    });
    TfrmSimReportSetup(nullptr, scheduler).Show();
    const std::string report = Text();
    EXPECT_THAT(report,
                HasSubstr("Total Network Performance By Run\n\nRun Number|9|10|Avg\nTotal Stops|"));
    EXPECT_THAT(report, HasSubstr("\nDenied Entry After|")) << "only lanes have none";
    const std::vector<int> entered = Figures(report, "Vehs Entered");
    ASSERT_EQ(entered.size(), 3u);
    EXPECT_NE(entered[0], entered[1]);
    EXPECT_NEAR(entered[2], (entered[0] + entered[1]) / 2.0, 0.5);
    EXPECT_THAT(log, testing::Contains(HasSubstr("net-11.hst")));
    EXPECT_EQ(Report(rptOverall), own);

    TReportInfo stored(net);
    stored.ReadFromIni(TReportFormat::Source::Network);
    EXPECT_TRUE(stored.section == sctTotal && stored.Options.Has(rptStops) &&
                stored.Options.Has(rptMultiple));

    std::filesystem::remove(File(".txt"));
    wanted->fileNames = {File("-11.hst")};
    EXPECT_EQ(Report({rptOverall, rptMultiple}), "") << "no report of zeros";
}

TEST_F(SimReports, TheDialogNamesAZoneThatThereIsNotAndStays) {
    BuildStreet();
    net.NetNode(3)->mNodeZone = "Centre";
    ScriptedPrompts prompts{{mrOk}};
    InNextDialog<TfrmSimReportSetup>([](TfrmSimReportSetup& dialog) {
        dialog.scope->ZoneRad->setChecked(true);
        dialog.scope->ZoneList->setEditText("Centre,Edge");
        InNextDialog<TfrmSimReportSetup>([](TfrmSimReportSetup& again) { again.reject(); });
        dialog.done(static_cast<int>(TfrmSimReportSetup::Wanted::Text));
    });
    TfrmSimReportSetup(nullptr, scheduler).Show();
    EXPECT_THAT(prompts.asked, testing::ElementsAre("There is no zone \"Edge\"."));
}

} // namespace
} // namespace quillon
