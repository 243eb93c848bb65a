#include "ControllerRig.h"
#include "database/EventLogs.h"
#include <csignal>
#include <gmock/gmock.h>
#include <random>
#include <sys/wait.h>

namespace caldrin {
namespace {

namespace fs = std::filesystem;
using testing::ElementsAre;

struct Frame : testing::Test, ControllerRig {
    std::string Image() const { return {reinterpret_cast<const char*>(&db), sizeof db}; }
};

TEST_F(Frame, AChangeIsSavedAtTheSixthSecondAndAgainUntilItCanBeWritten) {
    Start();
    Seconds(2);
    db.phase[2].phaseWalk = 77;
    c.database.DatabaseNoteChange(kConfigurationChanged);
    Seconds(5);
    EXPECT_NE(FileContent(File())[88 + 68], 77);
    fs::remove_all(folder.path);
    Seconds(3);
    fs::create_directory(folder.path);
    Seconds(1);
    ASSERT_EQ(fs::file_size(File()), 57546u);
    c.Reset();
    Steps(1);
    EXPECT_EQ(db.phase[2].phaseWalk, 77);
}

TEST_F(Frame, TheMinutesSaveDoesNotSwallowWhatAChangeSetsOff) {
    Start([](ControllerDatabase& stored) { stored.eventLogEnableMask[0] = 1; });
    Seconds(58);
    db.schedule[0] = {0, 0, 0xFE, 3};
    c.database.DatabaseNoteChange(kConfigurationChanged);
    Seconds(10);
    EXPECT_EQ(work.timeBase.search.activeDayPlanIndex, 3);
    EXPECT_EQ(FileContent(File())[57539], 1) << "the minute of the last running time";
}

TEST_F(Frame, AFaultIsALineOnTheLogPort) {
    Start();
    c.queues.OpenPort(kLogPort);
    c.clock.SetSystemSeconds(1244466123);
    c.LogEvent(16, 2, 51);
    const ConstBytes line = c.queues.QueueGet(PortQueue(kLogPort))->Content();
    EXPECT_EQ(std::string(line.begin(), line.end()), "06/08/09 13:02:03 51 [16,2] 0x12345678 0\n");
}

TEST_F(Frame, EarlierFormatsAreTakenAndAnUnknownFileIsKept) {
    Start();
    const std::string data = Image().substr(2);
    for (const auto& [signature, taken, saved] :
         {std::tuple{"\xB2\xAD", true, true}, {"\x2A\x3F", true, false}, {"??", false, false}}) {
        PutFile(File(), signature + data);
        c.StartUp();
        EXPECT_EQ(Image(), "\xE1\xFD" + (taken ? data : std::string(data.size(), 0)));
        EXPECT_EQ(c.database.state.dbChangeMask != 0, saved);
    }
    ASSERT_TRUE(c.database.Save());
    EXPECT_EQ(FileContent(folder / "unit.dat.unknown"), "??" + data);
}

TEST_F(Frame, AShortBackupIsRefused) {
    const fs::path before = fs::current_path();
    fs::current_path(folder.path);
    Start();
    EXPECT_EQ(c.database.DatabaseBackupRead(), 2);
    db.phase[0].phaseWalk = 9;
    EXPECT_EQ(c.database.DatabaseBackupWrite(), 0);
    db.phase[0].phaseWalk = 8;
    EXPECT_EQ(c.database.DatabaseBackupRead(), 0);
    fs::resize_file("dbback.dat", 57545);
    fs::remove(File());
    EXPECT_EQ(c.database.DatabaseBackupRead(), 1);
    EXPECT_EQ(db.phase[0].phaseWalk, 9) << "without a file of its own the unit keeps what it runs";
    fs::current_path(before);
}

TEST_F(Frame, WithoutAMediumATransferFailsAndOnlyRenewsTheChecksum) {
    c.database.DatabaseClear();
    db.unit.keypadStopTimeEnable = 7;
    db.unit.panelTimeoutMinutes = 0x90;
    db.reserved57545 = 0x81;
    EXPECT_FALSE(c.database.DatabaseTransfer(TransferDirection::ToMedium));
    EXPECT_EQ(db.databaseChecksum, 0x1107);
    const std::string before = Image();
    EXPECT_FALSE(c.database.DatabaseTransfer(TransferDirection::FromMedium));
    EXPECT_EQ(Image(), before);
}

TEST_F(Frame, KilledWhileSavingTheFileIsWhole) {
    Start();
    for (int round = 0; round < 10; ++round) {
        const pid_t saver = fork();
        ASSERT_GE(saver, 0);
        if (saver == 0)
            for (uint8_t mark = 0;; c.database.Save())
                db.unit.reserved9[0] = db.reserved57545 = ++mark;
        usleep(3000 + 700 * round);
        kill(saver, SIGKILL);
        waitpid(saver, nullptr, 0);
        const std::string file = FileContent(File());
        ASSERT_EQ(file.size(), sizeof db);
        EXPECT_EQ(file[9], file.back());
    }
}

TEST_F(Frame, NoDatabaseFileMakesTheFirmwareCrashOrHang) {
    const char* wanted = std::getenv("FUZZ_FILES");
    for (int seed = wanted ? std::atoi(wanted) : 30; seed > 0; --seed) {
        SCOPED_TRACE(seed);
        std::mt19937 random(seed);
        Start([&](ControllerDatabase& stored) {
            const unsigned rarity = 1u << seed % 10, values = seed % 3 ? 18 : 256;
            for (uint8_t& octet : BytesOf(stored).subspan(4))
                if (random() % rarity == 0) octet = uint8_t(random() % values);
            stored.unit = {.unitRunEnable = 1,
                           .allRedStartTime = uint8_t(seed % 2),
                           .sequenceModeSetting = uint8_t(seed % 7 % 5)};
            stored.imageTriggers.triggerFlags = 0;
            stored.master.masterEnable = 2;
            stored.ports.portFunction[kMasterPort].asyncLine = 1;
            for (int phase = 0; phase < kPhases && seed % 4;
                 ++phase) { // so that most get beyond the start-up's checks
                stored.phase[phase].phaseStartup = kStartNotOn;
                Copy(stored.phase[phase].phaseConcurrency,
                     DefaultPhase(phase + 1).phaseConcurrency);
            }
        });
        c.clock.SetSystemSeconds(uint32_t(random()));
        c.fileOutputEnabled = false;
        for (int second = 0; second < 70; ++second, Seconds(1))
            Detector(int(random() % kDetectors + 1), random() % 2);
    }
}

TEST_F(Frame, StagedCodesReplaceOnlyTheTablesThatTheyWrite) {
    Start([](ControllerDatabase& stored) { stored.phase[0].phaseMinimumGreen = 12; });
    EXPECT_EQ(c.SetData(500, 1, 8, 3), 0);
    EXPECT_EQ(db.phase[0].phaseMinimumGreen, 12);
    c.StartUp();
    EXPECT_EQ(db.phase[0].phaseMinimumGreen, 5);
    EXPECT_EQ(db.phase[1].phaseOptions, 0x421);
    EXPECT_EQ(db.vehicleDetector[12].vehicleDetectorOptions, 0x13);
    EXPECT_THAT(db.sequence[3].sequenceData[0], ElementsAre(2, 1, 3, 4, 0, 0, 0, 0));

    for (const auto [code, index, entry, value] : {std::array{300, 2, 0, 1},
                                                   {308, 2, 0, 2},
                                                   {302, 2, 0, 41},
                                                   {316, 3, 1, 2},
                                                   {600, 0, 0, 300},
                                                   {602, 2, 0, 270},
                                                   {400, 24, 0, 2}})
        EXPECT_EQ(c.SetData(code, index, entry, value), 0);
    c.Reset();
    c.StartUp();
    EXPECT_EQ(db.phase[0].phaseOptions, 0);
    EXPECT_EQ(db.phase[1].phaseOptions, kPhaseEnabled | kPedRecall);
    EXPECT_EQ(std::tuple(db.phase[1].phaseYellowChange, db.phase[1].phaseRing,
                         uint16_t(db.phase[1].phaseMaximum1)),
              std::tuple(41, 3, 25));
    EXPECT_THAT(BytesOf(db.pattern[0]), ElementsAre(44, 1, 0, 0, 1, 1));
    EXPECT_THAT(BytesOf(db.split[0].phase[1]), ElementsAre(14, 1, 2, 1));
    EXPECT_EQ(db.channel[23].channelControlSource, 2);
}

TEST_F(Frame, TheUnitStartsThroughFlashAndAllRed) {
    Start([](ControllerDatabase& stored) {
        stored.unit.unitStartupFlash = 3;
        stored.unit.allRedStartTime = 17;
    });
    EXPECT_EQ(TicksUntil([&] { return work.unit.unitFlashState == kStartupFlash; }), 2);
    EXPECT_EQ(TicksUntil([&] { return work.unit.allRedTimer; }), 30);
    EXPECT_EQ(TicksUntil([&] { return work.unit.outputEnableA; }), 3);
    EXPECT_EQ(TicksUntil([&] { return !work.unit.allRedEnding; }), 15);
    db.unit.unitRunEnable = 0;
    Ticks(1);
    EXPECT_TRUE(work.unit.unitNotRunning && !work.unit.watchdogEnable);
}

TEST(Scheduler, TheRepeatGroupRunsWhileOneOfItIsReadyAtMostSixTimes) {
    struct Recorder final : TaskRunner {
        void RunTask(uint8_t body) override {
            ran += char(body);
            if (--tasks.Current().parameter == 0) tasks.Current().ready = 0;
            tasks.TaskComplete();
        }
        SchedulerState state{};
        TaskTables tables{{{1, 1, 'f'}},
                          {{1, 1, kRunLevel3Task},
                           {1, 1, 'a', 2},
                           {1, 1, 'b', 8},
                           {1, 1, kRunLevel1Tasks},
                           {1, 1, kRunLevel3Task}},
                          {{1, 1, 'x'}, {}, {1, 1, 'y'}}};
        TaskScheduler tasks{state, tables, {1, 2, 6}, *this};
        std::string ran;
    } unit;
    unit.tasks.LoadTaskTables();
    for (int pass = 0; pass < 4; ++pass, unit.ran += ' ') unit.tasks.SchedulerPass();
    EXPECT_EQ(unit.ran, "xababbbbbf ybbf f xf ");
}

TEST_F(Frame, LocalTimeFollowsZoneAndDaylightSaving) {
    struct Case {
        ClockSettings settings;
        uint32_t system;
        int day, hour;
    };
    constexpr ClockSettings kEastern{3, 1, 5}, kByRule{3, 0, 1, 0, 0, 3, 4, 10, 4};
    for (const Case& with : {Case{kEastern, 1173596399, 11, 1},
                             {kEastern, 1173596400, 11, 3}, // 2007-03-11 07:00
                             {kEastern, 1194159599, 4, 2},
                             {kEastern, 1194159600, 4, 2},
                             {{2, 1, 5}, 1173596400, 11, 2},
                             {kEastern, 1143961200, 2, 3}, // 2006-04-02 07:00
                             {kByRule, 1256432399, 25, 2},
                             {kByRule, 1256432400, 25, 2},
                             {kByRule, 1256428799, 25, 1}, // 2009-10-25 01:00
                             {kEastern, 2152162800, 14, 3},
                             {kByRule, 2121901200, 29, 3}}) {
        db.clock = with.settings;
        c.clock.SetSystemSeconds(with.system);
        c.clock.UpdateClock();
        const DateTime& local = c.frame.clock.localDateTime;
        EXPECT_EQ(std::tuple(local.day, local.hour, local.dayOfWeek),
                  std::tuple(with.day, with.hour, 1))
            << with.system;
    }
    db.clock = kEastern;
    c.clock.SetClockFromDateTime(ClockForm::LocalPlain,
                                 {.hour = 8, .day = 8, .month = 6, .year = 9});
    EXPECT_EQ(c.clock.GetSystemSeconds(), 1244462400u);
    c.clock.SetClockFromDateTime(ClockForm::LocalPlain,
                                 {.hour = 8, .day = 8, .month = 6, .year = 40});
    EXPECT_EQ(c.clock.GetSystemSeconds(), 2222769600u);
    EXPECT_EQ(BcdDateToDays(0x31, 2, 1), BcdDateToDays(1, 3, 1));
}

TEST_F(Frame, StopTimeHoldsItsRingAndAllOverlaps) {
    RingState& rings = work.rings;
    for (int ring : {0, 1}) {
        rings.phaseGreenOn[ring] = rings.ringCurrentPhase[ring] = uint8_t(ring + 1);
        rings.own[ring].ringTimerA.Start(kInSeconds);
        rings.own[ring].ringLimitA = 9;
        rings.own[ring].ringLimitG = 25;
    }
    rings.own[2].ringLimitG = 99;
    rings.timerGSlowEnable = rings.own[2].ringTimerGSlow = work.calls.ringStopTime[1] = kOn;
    work.overlaps.own[4].overlapTimerEnd.count = 50;
    for (int tick = 0; tick < 39; ++tick) AdvanceTimers(c);
    EXPECT_THAT((std::array{rings.own[0].ringTimerA.count, rings.own[0].ringTimerG.count,
                            rings.own[1].ringTimerG.count, rings.own[2].ringTimerG.count,
                            work.overlaps.own[4].overlapTimer.count}),
                ElementsAre(3, 25, 0, 20, 0));
}

TEST_F(Frame, TheEventLogWrapsAndTakesOneChangedPointAtATime) {
    work.now.eventLogEnableMask[1] = 0x06; // points 9 and 10
    work.log.pointState[8] = work.log.pointState[9] = work.log.pointState[10] = kOn;
    InputEventMonitor(c);
    EXPECT_EQ(db.logs.eventLogIndex, 25);
    EXPECT_THAT(db.logs.eventLogArea[0].detail, ElementsAre(9, 0, 1, 0, 0, 0));
    for (uint8_t number = 2; number <= 41; ++number) {
        EXPECT_FALSE(db.logs.eventLogOverflow);
        AppendEventLogRecord(c, MakeEventRecord(c, kPreemptEvent, {number}));
    }
    EXPECT_EQ(std::tuple(db.logs.eventLogOverflow, db.logs.eventLogArea[0].detail[0],
                         db.logs.recentEventArea[1].detail[0]),
              std::tuple(15, 41, 32));
}

} // namespace
} // namespace caldrin
