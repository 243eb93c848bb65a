#include "IniFile.h"
#include "ScriptedPrompts.h"
#include "SimulationTest.h"
#include "SimVehTypesUnit.h"

namespace quillon {

namespace {

class Scheduler : public SimulationTest {
protected:
    void RecordCrossing(int seconds = 30) {
        BuildCrossing();
        Schedule(40, seconds);
        Record();
    }
    int Seconds10() const { return scheduler.NetworkTime() - kSeven; }
    void ShowStatus(const std::string& caption, int32_t) override { shown.push_back(caption); }
    void ShowReportSetup() override { shown.push_back("reports"); }
    OldRuns AskToDeleteRuns(const std::vector<std::filesystem::path>& names) override {
        for (const auto& name : names) shown.push_back(name);
        return oldRuns;
    }
    bool ContinuousPlay() const override { return continuous; }
    bool VideoIsRecording() const override { return video; }
    int VideoFramePeriodMillis() const override { return 40; }
    double VideoRecordSpeed() const override { return 5; }
    void StopVideoRecord() override { video = false; }
    void AddInfoLine(eObType type, int id) override { boxes.emplace_back(type, id); }
    bool IsChild(eObType type, int id, bool) override {
        return std::ranges::count(boxes, std::pair(type, id)) > 0;
    }

    OldRuns oldRuns = OldRuns::Delete;
    std::vector<std::string> shown;
    std::vector<std::pair<eObType, int>> boxes;
    bool continuous = false, video = false;
    ScriptedPrompts prompts{};
};

} // namespace

TEST(SimRandom, KeepsItsSequence) {
    SimRandom random;
    random.Seed(1); // 134775814, 3698175007 and 870078620, of 2^32
    EXPECT_EQ((std::array{random.random36000(), random.random36000(), random.random3600()}),
              (std::array{1129, 30997, 729}));
}

TEST_F(Scheduler, IntervalsFollowEachOtherAndRecordFromAWholeMinute) {
    BuildCrossing();
    const struct {
        const char* settings;
        int number, seeding, start, firstRecord, finish;
    } cases[] = {
        {"InUse=0\nNumber=5", 2, 1, 250200, 252000, 258000},
        {"InUse=1\n[Intervals7_0]\nStart=250230\n[Intervals7_1]\nStart=7", 2, 1, 250200, 252000,
         258000},
        {"InUse=1\nNumber=3\n[Intervals7_2]\nRecord=0\nDuration=900", 3, 1, 250200, 252000, 258900},
        {"InUse=1\n[Intervals7_1]\nRecord=0", 2, 2, 250200, 258000, 258000},
        {"InUse=1\nNumber=-3", 1, 0, 252000, 252000, 261000},
        {"InUse=1\nNumber=22", 21, 1, 250200, 252000, 372000},
        {"InUse=1\n[Intervals7_0]\nStart=2147483647\nDuration=0\n[Intervals7_1]\nDuration="
         "2147483647",
         2, 1, 863995, 864000, 1728000}};
    for (const auto& c : cases)
        for (const bool saved : {false, true}) {
            if (saved)
                scheduler.SaveIntervals();
            else
                PutFile(File(".sim"), std::string("[Intervals7_]\n") + c.settings);
            scheduler.LoadIntervals(false);
            EXPECT_EQ(std::tuple(scheduler.mIntervalsNumber, scheduler.nSeedIntvls(),
                                 scheduler.ScheduleStartTime(), scheduler.FirstRecordTime(),
                                 scheduler.ScheduledFinishTime()),
                      std::tuple(c.number, c.seeding, c.start, c.firstRecord, c.finish))
                << c.settings;
        }
}

TEST_F(Scheduler, ARecordingIsPlayedAtItsSpeedInEitherDirection) {
    BuildCrossing();
    Schedule(40, 30);
    scheduler.StartRecordMode();
    Finish();
    EXPECT_THAT(shown, testing::ElementsAre("Seeding Network", "Recording"));
    EXPECT_EQ(std::tuple(scheduler.mSchedMode, Seconds10(), scheduler.DataAvailable()),
              std::tuple(SCHEDULER_PLAY, 0, true));

    scheduler.StartPlayMode(50);
    LetPass(5100); // 10.2 s
    EXPECT_EQ(std::tuple(Seconds10(), scheduler.m_interplt, scheduler.GetSpd()),
              std::tuple(105, 40, 8));
    scheduler.StartReversePlayMode(200);
    LetPass(4200); // 2.1 s
    EXPECT_EQ(std::tuple(Seconds10(), scheduler.m_interplt, scheduler.GetSpd()),
              std::tuple(85, 80, 4));
    LetPass(60000);
    EXPECT_EQ(std::tuple(Seconds10(), scheduler.WorkToDo()), std::tuple(0, false));

    scheduler.SeekSchedulerTime(OFFSET_FROM_START_TIME, 237);
    EXPECT_EQ(Seconds10(), 240);
    continuous = true;
    scheduler.StartPlayMode(100);
    LetPass(7000);
    EXPECT_EQ(std::tuple(Seconds10(), scheduler.mSchedMode), std::tuple(0, SCHEDULER_PLAY));
    video = true;
    for (int frame = 0; frame < 10; ++frame) LetPass(9999);
    EXPECT_EQ(Seconds10(), 20) << "a video goes by its frames";
    EXPECT_THAT(log, testing::IsEmpty());
}

TEST_F(Scheduler, SeekingBeyondTheHistorySimulatesOnToThatTime) {
    RecordCrossing(60);
    scheduler.SeekSchedulerTime(OFFSET_FROM_START_TIME, 100);
    scheduler.StartPlayAndRecordMode(100);
    LetPass(2000);
    scheduler.SeekSchedulerTime(OFFSET_FROM_CURRENT_TIME, 300);
    EXPECT_EQ(scheduler.GetEndHistTime(), kSeven + 120);

    clockStep = 30; // a machine that is slower than the clock
    LetPass(99000);
    EXPECT_LT(Seconds10(), 160) << "the window gets its turn";
    clockStep = 0;
    LetPass(99000);
    EXPECT_EQ(std::tuple(Seconds10(), scheduler.GetEndHistTime(), scheduler.WorkToDo(),
                         scheduler.DataAvailable()),
              std::tuple(420, kSeven + 420, false, false));
    EXPECT_THAT(log, testing::IsEmpty());
}

TEST_F(Scheduler, AWholeDayIsRecordedToItsEnd) {
    Build([](NetworkBuilder& builder, TCNetwork& made) {
        Crossing(builder, made);
        for (const char* leg : {"NB", "SB", "EB", "WB"}) builder.Leg(300, leg, {}, {1, 1}, {});
    });
    constexpr int kDay = 24 * 3600;
    Schedule(5, kDay);
    Record();
    EXPECT_TRUE(scheduler.DataAvailable());
    EXPECT_THAT(log, testing::IsEmpty());
    for (const int beyond : {0, 5}) { // where all stays as it is
        scheduler.SeekSchedulerTime(OFFSET_FROM_START_TIME, 10 * kDay - 5 + beyond);
        EXPECT_EQ(Seconds10(), 10 * kDay - 5);
        scheduler.StartPlayMode(100);
        EXPECT_TRUE(scheduler.DataAvailable());
    }
    Open();
    EXPECT_TRUE(scheduler.DataAvailable());

    scheduler.SeekSchedulerTime(OFFSET_FROM_START_TIME, 10 * kDay - 50);
    scheduler.StartPlayAndRecordMode(100);
    LetPass(9000);
    EXPECT_EQ(std::tuple(Seconds10(), scheduler.WorkToDo()), std::tuple(10 * kDay - 5, false));
}

TEST_F(Scheduler, ASecondRecordingBeginsWhereTheSeedingEnded) {
    RecordCrossing();
    const int present = Counted(300, "NB").mInitVehsNumber + Counted(300, "EB").mInitVehsNumber;
    EXPECT_GT(present, 0);
    Open();
    shown.clear();
    Record();
    EXPECT_THAT(shown, testing::ElementsAre("Recording", "reports"));
    EXPECT_EQ(Counted(300, "NB").mInitVehsNumber + Counted(300, "EB").mInitVehsNumber, present);
    EXPECT_EQ(scheduler.mHistoryManager.GetNumSlices(), 61);

    scheduler.Erase();
    EXPECT_EQ(std::tuple(Seconds10(), scheduler.mHistoryManager.GetNumSlices(),
                         scheduler.DataAvailable()),
              std::tuple(0, 1, false));
    scheduler.StartRecordMode();
    EXPECT_TRUE(scheduler.IsSeeding());
    scheduler.StopScheduler();
    Open();
    EXPECT_FALSE(scheduler.mHistoryManager.mHistoryManagerState.Has(HIST_STATE_SEEDED))
        << "a seeding that was broken off";
}

TEST_F(Scheduler, ChangedPhaseTimesGoIntoTheRunWithoutASeeding) {
    RecordCrossing();
    const int vehicles = scheduler.GetCountInfo().active;
    TCNetwork edited;
    edited.LoadFile(File(".pon"));
    NetworkBuilder(edited).Timing(300, PRETIMED_CONTROLLER_TYPE, 0,
                                  {{2, 40}, {4, 20}, {6, 40}, {8, 20}});
    edited.SaveFile(File(".pon"));
    net.LoadSNetworkFile(File(".pon"));
    scheduler.UpdateNetwork();
    EXPECT_EQ(std::tuple(Seconds10(), scheduler.GetCountInfo().active), std::tuple(0, vehicles));
    scheduler.StartPlayAndRecordMode(100);
    LetPass(20000);
    EXPECT_EQ(std::tuple(scheduler.mSchedMode, scheduler.GetEndHistTime()),
              std::tuple(SCHEDULER_PLAY_REC, kSeven + 200));
    EXPECT_THAT(log, testing::IsEmpty());
}

TEST_F(Scheduler, SeveralRunsDifferAndAreFollowedByTheNetworksOwn) {
    BuildCrossing();
    Schedule(20, 40);
    for (const char* other :
         {"-1.hst", "-1.s3d", "-2.hst", "-2.s3d", "-2.pon", "-old.hst", "-old.s3d"})
        PutFile(File(other), "");
    scheduler.mSchedState += SHED_STATE_REPORT_WHEN_DONE;
    scheduler.RecordMultiple(2, 5);
    Finish();
    // the other one is recorded beside it, and shown only if it takes longer
    std::erase(shown, "Recording, Run 6");
    EXPECT_THAT(shown,
                testing::ElementsAre("net-1.hst", "Seeding Network, Run 5", "Recording, Run 5",
                                     "Seeding Network", "Recording", "reports"));
    EXPECT_THAT(scheduler.mHistoryManager.ListRuns(), testing::ElementsAre(5, 6));
    EXPECT_FALSE(exists(File("-1.s3d")));
    for (const char* other : {"-2.hst", "-2.s3d", "-old.s3d"})
        EXPECT_TRUE(exists(File(other))) << other << " belongs to another network";

    EXPECT_TRUE(scheduler.mHistoryManager.ReadRunStatistics(File("-5.hst"), 1));
    EXPECT_TRUE(scheduler.mHistoryManager.ReadRunStatistics(File("-6.hst"), 2));
    EXPECT_FALSE(scheduler.mHistoryManager.ReadRunStatistics(File("-old.hst"), 3));
    scheduler.averageRuns(2);
    const TStatInfo& runs = *Link(300, "NB").mLanesStatInfo[0];
    const double first = runs.GetRun(1).mStatInfoSum.mIntvlDist,
                 second = runs.GetRun(2).mStatInfoSum.mIntvlDist;
    EXPECT_NE(first, second);
    EXPECT_DOUBLE_EQ(runs.GetInterval(-1).mIntvlDist, (first + second) / 2);
}

TEST_F(Scheduler, ARunTakesNoNameOfAnotherNetwork) {
    BuildCrossing();
    Schedule(20, 40);
    for (const char* other : {"-1.pon", "-2.pon", "-2.hst"}) PutFile(File(other), "another's");
    prompts.answers = {{mrOk}};
    scheduler.RecordMultiple(2, 1);
    Finish();
    EXPECT_THAT(prompts.asked, testing::ElementsAre(testing::HasSubstr("\n1\n2")));
    EXPECT_THAT(scheduler.mHistoryManager.ListRuns(), testing::ElementsAre(3, 4));
    EXPECT_EQ(FileContent(File("-2.hst")), "another's");
}

TEST_F(Scheduler, ReportsGetNewRunsAfterEachChangeOfWhatTheyWereMadeWith) {
    BuildCrossing();
    Schedule(20, 40);
    for (const char* counts : {".csv", "-b.csv"}) {
        PutFile(File(counts), "");
        last_write_time(File(counts), last_write_time(File(".pon")));
    }
    scheduler.bVolData = scheduler.bTimeData = true;
    scheduler.dataFile = scheduler.dataTimeFile = "net.csv";
    scheduler.SaveIntervals();
    scheduler.RecordMultiple(2, 1);
    Finish();
    const auto runIsValid = [&] { return scheduler.mHistoryManager.HoldsWholeRun(1); };
    EXPECT_TRUE(runIsValid());
    Open();
    EXPECT_TRUE(runIsValid());

    const std::function<void()> changes[] = {
        [&] { ++scheduler.gVehicleTypes->mDriverTypes[4].headway50; },
        [&] { scheduler.gVehicleTypes->mDriverTypes[2].YellowDecel += 0.5; },
        [&] { scheduler.gVehicleTypes->vehTypes[0].occurance = 30; },
        [&] { scheduler.defPlanID = "PM"; },
        [&] { scheduler.mScheduledIntervals[1].PlanID = "NIGHT"; },
        [&] { ++scheduler.dataDate; },
        [&] { scheduler.dataFile = "net-b.csv"; }};
    for (const auto& change : changes) {
        change();
        EXPECT_FALSE(runIsValid()) << &change - changes;
        scheduler.gVehicleTypes->SaveDriverVehicles();
        scheduler.SaveIntervals();
        scheduler.DirtySeedAndRun(true);
        scheduler.RecordForReports();
        Finish();
        scheduler.StopScheduler();
        EXPECT_TRUE(runIsValid() && scheduler.mHistoryManager.HoldsWholeRun(2) &&
                    scheduler.DataAvailable());
    }
    std::string recorded = FileContent(File("-1.hst"));
    recorded[42] = recorded[43] = 0; // as it was written before it told
    PutFile(File("-1.hst"), recorded);
    EXPECT_TRUE(runIsValid());
}

TEST_F(Scheduler, NewRunsReplaceThoseOfBeforeACalibrationUnaskedAndLeaveTheir3dRecordings) {
    BuildCrossing();
    Schedule(20, 40);
    scheduler.mToRecord3d = true;
    scheduler.RecordMultiple(2, 1);
    Finish();
    scheduler.mToRecord3d = false;
    const std::string recorded3d = FileContent(File("-2.s3d"));
    oldRuns = OldRuns::Keep;
    const std::function<void()> ways[] = {[&] { scheduler.RecordMultiple(2, 1); },
                                          [&] { scheduler.RecordForReports(); }};
    for (const auto& record : ways) {
        scheduler.mHistoryManager.OpenHistoryFile(SIM_READ_FILE, File("-2.hst"));
        ++scheduler.gVehicleTypes->mDriverTypes[4].headway50;
        scheduler.gVehicleTypes->SaveDriverVehicles();
        scheduler.DirtySeedAndRun(false);
        record();
        Finish();
        for (const int run : {0, 1, 2})
            EXPECT_TRUE(scheduler.mHistoryManager.HoldsWholeRun(run)) << run;
        EXPECT_TRUE(FileContent(File("-2.s3d")) == recorded3d);
    }
}

TEST_F(Scheduler, WhoCancelsTheQuestionForOldRunsKeepsWhatWasRecorded) {
    RecordCrossing();
    const std::string recorded = FileContent(File(".hst"));
    PutFile(File("-1.hst"), "old");
    oldRuns = OldRuns::RecordNothing;
    scheduler.RecordMultiple(2, 1);
    EXPECT_FALSE(scheduler.IsSeedingOrRecording());
    EXPECT_TRUE(scheduler.DataAvailable());
    EXPECT_EQ(FileContent(File("-1.hst")), "old");
    EXPECT_TRUE(FileContent(File(".hst")) == recorded);
}

TEST_F(Scheduler, ARunOfSeveralThatIsRecordedAnewStaysItself) {
    BuildCrossing();
    Schedule(20, 40);
    scheduler.RecordMultiple(2, 1);
    Finish();
    const auto traffic = [&](const char* ending) { return FileContent(File(ending)).substr(64); };
    const std::string second = traffic("-2.hst");
    EXPECT_FALSE(second == traffic(".hst"));
    scheduler.mHistoryManager.OpenHistoryFile(SIM_READ_FILE, File("-2.hst"));
    scheduler.DirtySeedAndRun(false);
    Record();
    EXPECT_TRUE(second == traffic("-2.hst"));
}

TEST_F(Scheduler, RecordingAgainWritesTheSameFileForTheViewer) {
    Build([](NetworkBuilder& builder, TCNetwork& made) {
        Crossing(builder, made);
        for (const char* leg : {"NB", "SB", "EB", "WB"})
            builder.Approach(300, leg).GetLaneGroup(LN_RIGHT_TURN)->mLaneGroupConflictPeds = 900;
    });
    Schedule(60, 40);
    scheduler.mToRecord3d = true;
    Record();
    const std::string first = FileContent(File(".s3d"));
    Schedule(60, 40);
    Record();
    EXPECT_TRUE(FileContent(File(".s3d")) == first);
}

TEST_F(Scheduler, A3dRecordingStaysAsItIsUntilTheNextOneBegins) {
    BuildCrossing();
    Schedule(20, 20);
    scheduler.mToRecord3d = true;
    Record();
    const std::string recorded = FileContent(File(".s3d"));
    const auto withoutHistory = [this] {
        scheduler.SetForNoFile();
        std::filesystem::remove(File(".hst"));
        Open();
    };
    const struct {
        const char* what;
        bool with3d;
        std::function<void()> act;
    } cases[] = {{"recorded again", false, [this] { Record(); }},
                 {"erased", false, [this] { scheduler.Erase(); }},
                 {"opened without its history", false, withoutHistory},
                 {"seeding broken off", true,
                  [this] {
                      scheduler.SeedNetwork();
                      scheduler.DoWork();
                      scheduler.StopScheduler();
                  }},
                 {"another schedule, and no new file wanted", true, [this] {
                      Schedule(20, 30);
                      prompts.answers = {{mrNo}};
                      Record();
                      EXPECT_TRUE(scheduler.DataAvailable());
                      EXPECT_FALSE(scheduler.mToRecord3d);
                  }}};
    for (const auto& [what, with3d, act] : cases) {
        scheduler.mToRecord3d = with3d;
        act();
        EXPECT_TRUE(FileContent(File(".s3d")) == recorded) << what;
    }
    EXPECT_EQ(prompts.answers.size(), 0);

    scheduler.mToRecord3d = true;
    scheduler.RecordMultiple(1, 2);
    Finish();
    std::filesystem::remove(File("-2.s3d"));
    const std::string own = FileContent(File(".s3d"));
    scheduler.mHistoryManager.OpenHistoryFile(SIM_READ_FILE, File("-2.hst"));
    Record();
    EXPECT_TRUE(exists(File("-2.s3d")));
    EXPECT_TRUE(FileContent(File(".s3d")) == own);
}

TEST_F(Scheduler, A3dRecordingBeginsWhereItIsSwitchedOnAndIsWholeAfterTheNextRun) {
    BuildCrossing();
    Schedule(20, 20);
    Record();
    const auto recorded = [this] {
        std::ifstream file(File(".s3d"), std::ios::binary);
        const THistoryInfo header = ReadHistoryHeader(file);
        return std::pair(header.mHistInfoStartTime - kSeven, header.slicesStored);
    };
    for (const int second : {15, 10}) {
        scheduler.SeekSchedulerTime(OFFSET_FROM_START_TIME, 10 * second);
        scheduler.mToRecord3d = true;
        scheduler.StartPlayAndRecordMode(100);
        while (scheduler.NetworkTime() < kSeven + 200) LetPass(500);
        scheduler.StopScheduler();
        EXPECT_EQ(recorded(), std::pair(10 * second + 5, 2 * (20 - second)));
    }
    Record();
    EXPECT_EQ(recorded(), std::pair(0, 41));
    EXPECT_THAT(log, testing::IsEmpty());
}

TEST_F(Scheduler, RunsSideBySideEqualThoseMadeOneAfterTheOther) {
    BuildCrossing();
    Schedule(20, 40);
    scheduler.mToRecord3d = true;
    const auto record = [&](int runs, int first) {
        scheduler.mSchedState += SHED_STATE_REPORT_WHEN_DONE;
        scheduler.RecordMultiple(runs, first);
        Finish();
    };
    constexpr int kRuns = 12; // more than there are processors
    const auto files = [&](int run) {
        const std::string name = "-" + std::to_string(run);
        return FileContent(File(name + ".hst")) + FileContent(File(name + ".s3d"));
    };
    record(kRuns, 1);
    std::vector<std::string> sideBySide;
    for (int run = 1; run <= kRuns; ++run) sideBySide.push_back(files(run));
    for (const int run : {1, 2, kRuns}) {
        record(1, run);
        EXPECT_TRUE(files(run) == sideBySide[static_cast<std::size_t>(run - 1)]) << run;
    }
    EXPECT_THAT(log, testing::IsEmpty());
}

TEST_F(Scheduler, StoppingEndsAllRunsAndLeavesNoPartOfThoseThatWereNotShown) {
    BuildCrossing();
    Schedule(20, 36000);
    scheduler.RecordMultiple(4, 1);
    while (scheduler.IsSeeding()) scheduler.DoWork();
    scheduler.DoWork();
    scheduler.StopScheduler();
    EXPECT_THAT(scheduler.mHistoryManager.ListRuns(), testing::ElementsAre(1));
    EXPECT_FALSE(scheduler.WorkToDo());
    EXPECT_THAT(log, testing::IsEmpty());
}

TEST_F(Scheduler, InRealTimeARecordingKeepsToTheClock) {
    BuildCrossing();
    SaveCIConfig(net, {.mIsRealTime = true});
    Schedule(1, 2);
    scheduler.LoadIntervals(false);
    scheduler.StartRecordMode();
    for (int call = 0; call < 9; ++call) LetPass(50);
    EXPECT_EQ(Seconds10(), -5);
    while (scheduler.IsSeedingOrRecording()) LetPass(50);
    EXPECT_EQ(std::tuple(scheduler.mHistoryManager.GetNumSlices(), scheduler.DataAvailable()),
              std::tuple(5, true));
}

TEST_F(Scheduler, ARunStopsAtTheLargestNumberOfVehicles) {
    BuildCrossing();
    scheduler.StartRecordMode();
    scheduler.DoWork();
    scheduler.VehicleInSlot(kMaxVehicles - 1);
    scheduler.DoWork();
    EXPECT_EQ(log.at(0), "Simulate: Maximum number of vehicles 64000 is exceeded.");
    EXPECT_FALSE(scheduler.WorkToDo());
}

TEST_F(Scheduler, AClickOpensOneBoxForAVehicleOrASignal) {
    RecordCrossing();
    const TVehicle& vehicle = *Link(300, "NB").FirstSortedVeh();
    for (const PointInfo& point : {RoundPointF(vehicle.GetVehLine(100).line.p1),
                                   RoundPointF(vehicle.GetVehLine(100).line.p2),
                                   PointInfo{50200, 50200, 0}, PointInfo{55000, 55000, 0}})
        scheduler.MouseDown(point);
    EXPECT_THAT(boxes, testing::ElementsAre(std::pair(otVeh, int{vehicle.mVehicleId}),
                                            std::pair(otAct, 300)));

    SIM_Scene withVehicles, without;
    scheduler.DrawScene(withVehicles, 100, false);
    scheduler.settings.vehicleColourScheme = kHiddenVehicles;
    scheduler.DrawScene(without, 100, false);
    EXPECT_GE(std::ssize(Colours(withVehicles)) - std::ssize(Colours(without)),
              scheduler.GetCountInfo().active);
    EXPECT_FALSE(Colours(without).empty()) << "the signals";
}

} // namespace quillon
