#include "IniFile.h"
#include "SignalTest.h"
#include "SimErrchkUnit.h"
#include "SimHelpers.h"
#include "SimLogWindows.h"
#include "SimSchedule.h"
#include "SimTextDataUnit.h"

using testing::ElementsAre;
using testing::IsEmpty;

namespace quillon {
namespace {

// first: the sanitiser distrusts a base behind a megabyte
class SimNetwork : public IDataScanWindow, public SignalTest {
protected:
    TCLaneGroup& Group(const char* leg, int movement) {
        return *net.NetNode(kNode)->GetLG(NetworkBuilder::Slot(leg), movement);
    }
    std::vector<int> Starts() {
        std::vector<int> starts;
        for (int id = 1; id <= 8; ++id) starts.push_back(Plan().GetPhase(id)->mPhaseOffset);
        return starts;
    }
    // The network's file after an edit, as the simulation reads it
    std::unique_ptr<TSNetwork> Edited(const std::function<void(TCNetwork&, TCNode&)>& edit) {
        TCNetwork stored;
        stored.LoadFile(File(".pon"));
        edit(stored, *stored.NetNode(kNode));
        stored.SaveFile(folder / "edited.pon", TCNetwork::SaveMode::Copy);
        auto read = std::make_unique<TSNetwork>(*this);
        read->LoadSNetworkFile(folder / "edited.pon");
        read->SetCheckSum();
        return read;
    }

    void Status(const std::string& text) override { status = text; }
    void AddToErrorList(const std::string& type, int code, int node,
                        const std::string& text) override {
        findings.push_back(type + " " + std::to_string(code) + " at " + std::to_string(node) +
                           ": " + text);
    }
    std::optional<MapView> ViewOf(const TCNetwork&) const override { return view; }
    SimDataSettings ChosenData() const override { return scheduler; }
    void UpdateCombos(bool bTime) override {
        const TDataAcc& scan = scheduler.DataAccess();
        if (bTime) offered.assign(scan.commentList.begin(), scan.commentList.end());
        if (!bTime) dates.assign(scan.dateList.begin(), scan.dateList.end());
    }

    std::string status;
    std::vector<std::string> findings, offered;
    std::vector<int> dates;
    std::optional<MapView> view;
};

TEST_F(SimNetwork, TakesFutureVolumesAndLimitsThoseThatDoNotFit) {
    BuildSignal(PRETIMED_CONTROLLER_TYPE);
    const auto grown = Edited([](TCNetwork& stored, TCNode& node) {
        stored.FTIAGrowthRate = 2;
        stored.FTIAFutureYears = 9.6f;
        node.GetLG(2, LN_THRU)->iTIADevelopmentVolume = 700;
        node.GetLG(8, LN_THRU)->mLaneGroupVolume = 30000;
    });
    EXPECT_EQ(grown->NetNode(kNode)->GetLG(2, LN_THRU)->mLaneGroupVolume, 1219);
    EXPECT_EQ(grown->NetNode(kNode)->GetLG(8, LN_THRU)->mLaneGroupVolume, 32767);
    EXPECT_THAT(log, ElementsAre("Load: Future volume is limited to 32767. Node #300 SBT"));
}

TEST_F(SimNetwork, CountsFromAFileGetTheTripsAndTheGrowthOfTheStudy) {
    BuildSignal(PRETIMED_CONTROLLER_TYPE);
    const auto grown = Edited([](TCNetwork& stored, TCNode& node) {
        stored.FTIAGrowthRate = 2;
        stored.FTIAFutureYears = 5;
        node.GetLG(2, LN_THRU)->iTIADevelopmentVolume = 70;
        node.GetLG(4, LN_LEFT_TURN)->iTIADevelopmentVolume = -12; // pass-by trips leave it
    });
    PutFile(folder / "counts.csv", "TIME,INTID,NBT,EBL\n0700,300,90,13\n");
    TSNetwork copy; // of several runs at once
    copy.CopyFrom(*grown);
    EXPECT_TRUE(copy.hasStudy);
    for (TSNetwork* one : {grown.get(), &copy})
        for (int interval = 0; interval < 2; ++interval) {
            one->RestoreBack(interval == 0);
            TDataAcc(*one).VolRead({.mIntervalStartTime = kSeven, .mIntvlDuration = 9000},
                                   {.dataFile = "counts.csv", .volStyle = vsCSV}, -1);
            const TCNode& node = *one->NetNode(kNode);
            EXPECT_EQ(node.GetLG(2, LN_THRU)->mLaneGroupVolume, 475);     // (360 + 70) x 1.02^5
            EXPECT_EQ(node.GetLG(4, LN_LEFT_TURN)->mLaneGroupVolume, 44); // (52 - 12) x 1.02^5
        }
}

// Each quarter has what was counted in the hour; what seeds them before the counts, the map's.
TEST_F(SimNetwork, ARecordedIntervalTakesTheCountThatGoesOn) {
    BuildSignal(PRETIMED_CONTROLLER_TYPE);
    PutFile(folder / "counts.csv",
            "60 Minute Counts\nTIME,INTID,NBT\n0700,300,480\n0800,300,520\n");
    const int drawn = Group("NB", LN_THRU).mLaneGroupVolume;
    for (const auto& [quarter, isRecorded, volume] : {std::tuple{-1, true, drawn},
                                                      {0, true, 480},
                                                      {1, true, 480},
                                                      {3, true, 480},
                                                      {1, false, drawn},
                                                      {4, true, 520},
                                                      {7, true, 520},
                                                      {8, true, drawn}}) {
        net.RestoreBack(false);
        TDataAcc(net).VolRead({.mIntervalStartTime = kSeven + 9000 * quarter,
                               .mIntvlDuration = 9000,
                               .mIsRecordIntvl = isRecorded},
                              {.dataFile = "counts.csv", .volStyle = vsCSV}, -1);
        EXPECT_EQ(Group("NB", LN_THRU).mLaneGroupVolume, volume) << quarter;
    }
}

TEST_F(SimNetwork, ChecksumAndQuickReloadTellWhatAnEditMeans) {
    BuildSignal(PRETIMED_CONTROLLER_TYPE);
    const struct {
        const char* what;
        void (*edit)(TCNetwork&, TCNode&);
        bool sameSum, quick;
    } cases[] = {
        {"nothing", [](TCNetwork&, TCNode&) {}, true, true},
        {"label size", [](TCNetwork& stored, TCNode&) { stored.htNames += 3; }, true, true},
        {"diagram", [](TCNetwork&, TCNode& node) { node.GetApproach(2)->pntVolDiag.x += 9; }, true,
         true},
        {"walk time",
         [](TCNetwork&, TCNode& node) { node.Plan()->GetCPhaseObject(2)->mWalkTime += 10; }, false,
         true},
        {"work zone",
         [](TCNetwork&, TCNode& node) { node.GetApproach(2)->mStripedParkingWidth += 1; }, false,
         true},
        {"cycle", [](TCNetwork&, TCNode& node) { node.Plan()->mTimePlanCycle += 10; }, false,
         false},
        {"volume", [](TCNetwork&, TCNode& node) { node.GetLG(2, LN_THRU)->mLaneGroupVolume += 1; },
         false, false},
        {"bay", [](TCNetwork&, TCNode& node) { node.GetApproach(2)->mStorageLength[0] += 50; },
         false, false},
    };
    const auto same = Edited(cases[0].edit);
    for (const auto& one : cases) {
        const auto edited = Edited(one.edit);
        EXPECT_EQ(same->GetCheckSum() == edited->GetCheckSum(), one.sameSum) << one.what;
        EXPECT_EQ(same->AllowQuick(*edited), one.quick) << one.what;
    }
}

TEST_F(SimNetwork, TheChecksumTellsWhichOfTwoPlacesHasAValue) {
    BuildSignal(PRETIMED_CONTROLLER_TYPE);
    using Edit = void (*)(TCNode&, int leg);
    for (const auto& [what, edit] : std::initializer_list<std::pair<const char*, Edit>>{
             {"volume",
              [](TCNode&node, int leg) { node.GetLG(leg, LN_THRU)->mLaneGroupVolume = 900; }},
             {"bay", [](TCNode&node, int leg) { node.GetApproach(leg)->mStorageLength[0] = 250; }},
             {"green", [](TCNode&node, int leg) {
                  node.Plan()->GetCPhaseObject(leg == 2 ? 2 : 6)->mPhaseMinGreen = 90;
              }}}) {
        const auto at = [&](int leg) {
            return Edited([=](TCNetwork&, TCNode& node) { edit(node, leg); })->GetCheckSum();
        };
        EXPECT_FALSE(at(2) == at(8)) << what;
    }
    std::vector<DataSum> sums;
    for (const int interval : {0, 1}) {
        auto& adjustments = scheduler.mScheduledIntervals[interval].mIntervalVolAdjusts;
        adjustments += vaPHF;
        net.SetCheckSum();
        adjustments -= vaPHF;
        sums.push_back(net.GetCheckSum());
    }
    EXPECT_FALSE(sums[0] == sums[1]);
}

TEST_F(SimNetwork, KeepsItsViewWhenItIsCleared) {
    BuildSignal(PRETIMED_CONTROLLER_TYPE);
    view = {{{51230, -870}, 14}};
    net.clear();
    view.reset();
    EXPECT_EQ(IniFile(File(".sim")).ReadInteger("QL Zoom", "Y"), -870);
}

TEST_F(SimNetwork, ATimingIsLaidOutMovedToItsOffsetAndTakenBack) {
    BuildSignal(ACT_COORDINATED_CONTROLLER_TYPE);
    const std::vector<int> loaded = Starts();
    TimePlanInput input = Timing(7, {12, 30, 13, 25}, {1, 3, 6, 7});
    input.splits[8] = 200; // waits 5 s at the barrier
    input.splits[9] = 100;
    input.cycle = 750;
    Plan().SetTimePlan(input);
    // 2 is the later to begin
    EXPECT_EQ(Starts(), (std::vector{750, 70, 370, 500, 250, 750, 370, 500}));
    EXPECT_EQ(Plan().GetPhase(8)->mExtendedSplit, 250);
    EXPECT_TRUE(Plan().NextTimePlanChanged());
    EXPECT_THAT(
        log, ElementsAre(
                 "SIM_ERROR_LOG 501: Non-zero split in data file for unused phase  Node #300\xD8"
                 "9",
                 "Read Timings: Int #300: Phases don't add up to Cycle Length, cycle adjusted."));
    Plan().SetNoNextTimePlan();
    Plan().SetTimePlan(input);
    EXPECT_FALSE(Plan().NextTimePlanChanged());

    input.refTo = refYellow;
    input.clearance = 50;
    Plan().SetTimePlan(input);
    EXPECT_EQ(Plan().GetPhase(6)->mPhaseOffset, 620); // the first to turn yellow, 25 s later

    net.RestoreBack(false);
    EXPECT_EQ(Plan().mTimePlanCycle, 800);
    net.RestoreBack(true);
    EXPECT_EQ(Starts(), loaded);
    EXPECT_FALSE(Plan().GetLagging(5));
}

// A phase that was taken out of a ring leaves a gap there.
TEST_F(SimNetwork, ATimingIsLaidOutOverTheGapsOfItsRings) {
    BuildSignal(PRETIMED_CONTROLLER_TYPE);
    auto& ring = Plan().mTimePlaneBarRingPosPhases[1][2]; // phases 5 and 6
    std::swap(ring[2], ring[4]);
    TimePlanInput input = Timing(0, {12, 30, 13, 25});
    input.splits[5] = 170;
    input.splits[6] = 250;
    Plan().SetTimePlan(input);
    EXPECT_EQ(Starts(), (std::vector{630, 750, 250, 380, 630, 0, 250, 380})); // 6 begins later
}

TEST_F(SimNetwork, EachIntervalTakesItsCountsAndItsPlanFromTheFiles) {
    BuildSignal(PRETIMED_CONTROLLER_TYPE);
    PutFile(
        folder / "counts/v160315.csv",
        "TIME,INTID,NBT,EBL\n0645,300,11,1\n0700,300,90,13\n0715,300,103,8?\n0730,300,500,500\n");
    PutFile(folder / "counts/V160316.CSV",
            "TIME,INTID,NBT,NET,EBL\n0000,300,41,7,1\n0700,300,1,1,1\n");
    PutFile(folder / "timing.CSV",
            "PLANID,INTID,S1,S2,S3,S4,S5,S6,S7,S8,CL,OFF,REF\n"
            "AM,300,12,30,13,25,12,30,13,,93,0,26\nPM,300,20,30,20,30,20,30,20,30,100,0,26\n");
    static_cast<SimDataSettings&>(scheduler) = {
        true, true, "counts\\V*.CSV", "Timing.csv", 42444, vsByDateCSV, "am"};
    TDataAcc& data = scheduler.DataAccess();

    const auto read = [&](const TInterval& interval) {
        data.VolRead(interval, scheduler, scheduler.DateOfCounts(interval));
    };
    read({.mIntervalStartTime = kSeven + 300, .mIntvlDuration = 18000});
    EXPECT_EQ(std::pair(+Group("NB", LN_THRU).mLaneGroupVolume,
                        +Group("EB", LN_LEFT_TURN).mLaneGroupVolume),
              std::pair(386, 52));
    EXPECT_EQ(status, "Read Volumes, All Intersections Read. 2 Records.");
    net.RestoreBack(false);
    read({.mIntervalStartTime = 468000});
    EXPECT_EQ(Group("NB", LN_THRU).mLaneGroupVolume, 300);
    read({.mIntervalStartTime = 24 * 36000}); // the next day's first quarter
    EXPECT_EQ(Group("NB", LN_THRU).mLaneGroupVolume, 164);

    data.TimeRead({}, scheduler);
    EXPECT_EQ(Plan().mTimePlanCycle, 930);
    EXPECT_EQ(status, "Read Timings, 1 of 1 Intersections Read. 1 Records.");
    data.TimeRead({.PlanID = "night"}, scheduler);
    EXPECT_FALSE(Plan().NextTimePlanChanged());
    EXPECT_THAT(
        log,
        ElementsAre("Read Volumes: Read Volumes for time = 1:00 pm, No Intersections Read.",
                    "Read Volumes: Left out, intersection 300: the network has no NE; "
                    "set to 0: WB, SB",
                    "SIM_ERROR_LOG 502: Zero split in data file for active phase  Node #300\xD8"
                    "8",
                    "Read Timings: Read Timings for time = 7:00 am, No Intersections Read."));

    for (data.StartScan(*this); data.scanStat != scDone;) data.ContinueScan();
    EXPECT_THAT(offered, ElementsAre("AM", "PM"));
    EXPECT_THAT(dates, ElementsAre(42444, 42445));

    const DataSum sum = FilesDateCheckSum(folder / "counts/V*.CSV");
    std::filesystem::last_write_time(folder / "counts/V160316.CSV",
                                     std::filesystem::file_time_type::clock::now() -
                                         std::chrono::hours(3));
    EXPECT_NE(FilesDateCheckSum(folder / "counts/V*.CSV"), sum);

    log.clear(); // splits without a column stay
    PutFile(folder / "timing.CSV", "PLANID,INTID,CL,OFF,REF\nAM,300,93,0,26\n");
    data.TimeRead({.PlanID = "am"}, scheduler);
    EXPECT_FALSE(Plan().NextTimePlanChanged());
    EXPECT_THAT(log, IsEmpty());
}

TEST_F(SimNetwork, APlanWhoseRowStandsTwiceIsNewOnce) {
    BuildSignal(PRETIMED_CONTROLLER_TYPE);
    const std::string row = "AM,300,12,30,13,25,12,30,13,25,80,0,26\n";
    PutFile(folder / "timing.csv", "PLANID,INTID,S1,S2,S3,S4,S5,S6,S7,S8,CL,OFF,REF\n" + row + row);
    scheduler.dataTimeFile = "timing.csv";
    for (const bool isNew : {true, false}) {
        scheduler.DataAccess().TimeRead({.PlanID = "AM"}, scheduler);
        EXPECT_EQ(Plan().NextTimePlanChanged(), isNew);
    }
}

TEST_F(SimNetwork, ACopiedProjectKeepsItsRecordingsWhenItsCountsOnlyGetANewDate) {
    const TemporaryFolder jobs;
    const auto counts = jobs / "Elm/Counts/May.csv", copy = jobs / "Elm 2/Counts/May.csv";
    PutFile(counts, "as counted");
    last_write_time(counts, std::filesystem::file_time_type::clock::now() - std::chrono::hours(3));
    PutFile(copy, "as counted");
    TCNetwork project;
    project.NetworkFileName = jobs / "Elm/Town.pon";
    SimSchedule schedule;
    schedule.bVolData = true;
    schedule.dataFile = StoredDataFile(project, counts);
    const DataSum recorded = schedule.DataFilesCheckSum(project);
    project.NetworkFileName = jobs / "Elm 2/Town.pon";
    EXPECT_EQ(schedule.DataFilesCheckSum(project), recorded);
    PutFile(copy, "counted anew");
    EXPECT_NE(schedule.DataFilesCheckSum(project), recorded);
}

TEST_F(SimNetwork, AnOffsetThatAnOlderFileLeavesOpenIsNamed) {
    BuildSignal(PRETIMED_CONTROLLER_TYPE, [](NetworkBuilder&, TCTimePlan& plan) {
        for (const int id : {2, 6}) {
            plan.GetCPhaseObject(id)->mIsPedestrianPhase = true;
            plan.GetCPhaseObject(id)->mFlashDontWalkTime = 110;
        }
    });
    scheduler.dataTimeFile = "timing.csv";
    for (const auto& [clearance, isNamed] :
         {std::pair{"16,", false}, {"21,6", false}, {"21,", true}}) {
        PutFile(folder / "timing.csv", std::string("PLANID,INTID,S1,S2,S3,S4,S5,S6,S7,S8,CL,OFF,LD,"
                                                   "REF,CLR,REFPH\nAM,300,14,36,12,38,14,36,12,38,"
                                                   "100,10,1367,26-,") +
                                           clearance + "\n");
        log.clear();
        scheduler.DataAccess().TimeRead({.PlanID = "AM"}, scheduler);
        EXPECT_THAT(log, testing::SizeIs(isNamed)) << clearance;
    }
}

TEST_F(SimNetwork, TheCheckNamesEachCodingError) {
    BuildSignal(ACT_COORDINATED_CONTROLLER_TYPE);
    const struct {
        void (*edit)(TCNetwork&, TCNode&);
        std::vector<std::string> findings;
    } cases[] = {
        {[](TCNetwork&, TCNode& node) {
             node.GetApproach(2)->mInputApproachLinkDistance = MakeOverridden(1400);
         },
         {}},
        {[](TCNetwork&, TCNode& node) {
             node.GetApproach(2)->mInputApproachLinkDistance = MakeOverridden(1410);
         },
         {"Fatal 405 at 300: NB : Distance must be within 30% of coordinate distance."}},
        {[](TCNetwork& stored, TCNode&) {
             stored.NetNode(3)->mCNodePoint = {5407, 4086};
         },
         {"Warning 131 at 300: Angle between NB and WB approaches less than 25 degrees."}},
        {[](TCNetwork& stored, TCNode& node) {
             node.GetLG(2, LN_THRU)->mLaneGroupLanesNumber = 3;
             stored.NetNode(4)->GetApproach(2)->mInputApproachLanesNumberPlus1 = 3;
         },
         {"Error 200 at 300: NBT : 3 input lanes, but only 2 receiving lanes on Nd. 4 NB"}},
        {[](TCNetwork&, TCNode& node) { node.GetApproach(4)->mStorageLength[0] = 1001; },
         {"Error 207 at 300: EBL : Storage length exceeds link length."}},
        {[](TCNetwork&, TCNode& node) { // 100 ft at 90 % of 30 mph take 2.5 s
             node.GetApproach(4)->mApproachSpeed = 30;
             node.GetLG(4, LN_THRU)->mTrailingDetectorPosition = 100;
             node.GetLG(4, LN_THRU)->mLeadingDetectorPositionPlusSize = 160;
             node.Plan()->GetCPhaseObject(4)->mMinimumGap10 = 24;
             node.Plan()->GetCPhaseObject(4)->mTimeToReduce = 100;
         },
         {"Warning 128 at 300: EBT : Minimum Gap of phase 4 should exceed 111% of travel time from "
          "trailing detector.",
          "Warning 129 at 300: EBT : Volume Density operation not recommended with long detection "
          "zone."}},
        {[](TCNetwork&, TCNode& node) {
             for (const int leg : {2, 4}) { // a coordinated phase's movement is not looked at
                 node.GetLG(leg, LN_THRU)->mLGTotalVolume = 5;
                 node.GetLG(leg, LN_THRU)->mSatFlowRateProt = MakeOverridden(0);
             }
         },
         {"Fatal 407 at 300: EBT : Volume with no capacity."}},
        {[](TCNetwork&, TCNode& node) { node.Plan()->GetCPhaseObject(3)->mPhaseMinGreen = 71; },
         {"Error 241 at 300: Phase 3 WBL : Split less than minimum initial + Y + AR."}},
        {[](TCNetwork&, TCNode& node) { node.Plan()->mRingsRefPhaseIds.fill(0); },
         {"Error 250 at 300: Reference phase not assigned."}},
    };
    for (const auto& one : cases) {
        findings.clear();
        const bool sound = TQuillonErrorCheck(*this, "", Sorting::Enabled)
                               .CheckQuillonForErrors(*Edited(one.edit));
        EXPECT_EQ(findings, one.findings);
        EXPECT_EQ(sound, one.findings.empty() || !one.findings[0].starts_with("Fatal"));
    }
}

TEST_F(SimNetwork, TheSamplesHaveNoFatalErrors) {
    for (const char* sample : {"Downtown.pon", "Harbor Boulevard.pon"}) {
        TSNetwork read(*this);
        ASSERT_EQ(read.LoadSNetworkFile(SampleFile(sample)), TSNetwork::kLoaded);
        EXPECT_TRUE(TQuillonErrorCheck(*this, "", Sorting::Enabled).CheckQuillonForErrors(read));
        EXPECT_THAT(findings, IsEmpty()) << sample;
    }
}

TEST(SimLog, HasWindowsOfItsOwn) {
    SimLogWindows windows(nullptr);
    { const TQuillonErrorCheck silent(windows, "Quillon: Check For Errors", Sorting::Enabled); }
    EXPECT_EQ(windows.ErrorList(), nullptr);
    TQuillonErrorCheck(windows, "Quillon: Check For Errors", Sorting::Enabled)
        .AddLogI("Error", 250, 7, "Text");
    ASSERT_TRUE(windows.ErrorList() && windows.ErrorList()->isVisible());
    EXPECT_TRUE(TErrorMemoWnd::Current().isNull());
    windows.ErrorList()->close();
    windows.AddToErrorList("Info", 0, 0, "Later");
    EXPECT_EQ(windows.ErrorList()->Lines().size(), 1);
    windows.Log("", "Simulation Stopped!");
    EXPECT_EQ(windows.ActivityLog()->Line(0), "\tSimulation Stopped!");
    QCoreApplication::sendPostedEvents(nullptr, QEvent::DeferredDelete);
}

} // namespace
} // namespace quillon
