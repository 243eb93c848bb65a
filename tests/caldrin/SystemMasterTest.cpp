#include "master/SystemMaster.h"
#include "ControllerRig.h"
#include <gmock/gmock.h>

namespace caldrin {
namespace {

constexpr Ipv4Address kMasterIp{10, 0, 0, 1}, kLocalIp{10, 0, 0, 2};
constexpr uint32_t kMondayNoon = 1244462400; // 2009-06-08

// A master, and one local that it reaches by datagrams.
class ClosedLoop : public testing::Test {
protected:
    void Start(const ControllerRig::Edit& edit, uint32_t localAccess = 1) {
        master.Start([&](ControllerDatabase& db) {
            db.unit.systemMasterMode = 0;
            db.comm.controllerAddress = 1;
            db.master.masterEnable = 2;
            db.ports.portFunction[kMasterPort].asyncLine = 1;
            db.master.localTable[3] = {7, 5001};
            db.master.localIpAddress[3] = kLocalIp;
            edit(db);
        });
        master.c.clock.SetSystemSeconds(kMondayNoon);
        local.Start([&](ControllerDatabase& db) {
            db.communities.user[0].communityNameAccessMask = localAccess;
        });
    }

    void Run(
        int seconds, const std::function<void()>& eachStep = [] {}) {
        for (int step = 0; step < 30 * seconds; ++step) {
            Carry(master.c, kMasterIp, local.c);
            eachStep();
            Carry(local.c, kLocalIp, master.c);
        }
    }

    void Carry(Controller& from, Ipv4Address sender, Controller& to) {
        from.Run();
        BRENIX_UDPIO datagram{};
        from.GetUdpTx(datagram);
        std::ranges::copy(sender.octet, datagram.peer + 4);
        if (datagram.valid && connected) to.SetUdpRx(datagram);
    }

    ControllerRig master, local;
    MasterState& state = master.work.master;
    bool connected = true;
};

TEST_F(ClosedLoop, TheLocalGetsTheMastersTimeAndTheScheduledPattern) {
    Start([](ControllerDatabase& db) {
        db.clock.gmtOffsetWest = 1;
        db.clock.gmtOffsetHours = 5;
        db.master.systemSchedule[0] = {0, 0, 0xFE, 0};
        db.master.systemSchedule[57] = {1 << 6, 0, 1 << 2, 4}; // Mondays of June
        db.master.systemDayPlanLink[4] = 9;
        db.master.systemDayPlans[4].event[0] = {6, 0, 2};
        db.master.systemDayPlans[8].event[5] = {8, 1, 3};
        db.master.systemActions[1].command = {2, 17};
        db.master.systemActions[2].command = {2, 48};
        db.master.localTable[9] = {1}; // the master itself
    });
    Run(20);
    EXPECT_EQ(local.work.frame.clock.localDateTime.hour, 8) << "five hours west, in summer";
    EXPECT_NEAR(local.work.frame.clock.localSeconds, master.work.frame.clock.localSeconds, 1);
    EXPECT_EQ(local.work.remote.controls.systemPatternControl, 17);
    EXPECT_EQ(master.work.remote.controls.systemPatternControl, 17);
    Run(50);
    EXPECT_EQ(local.work.remote.controls.systemPatternControl, 48);
    EXPECT_EQ(state.selection.cycleIndex, 15);
    master.db.master.systemActions[2].command.second = 9; // edited while it is in force
    Run(60);
    EXPECT_EQ(local.work.remote.controls.systemPatternControl, 9);
    EXPECT_EQ(state.polling.failedRequestCount, 0);
}

TEST_F(ClosedLoop, ALocalThatGrantsNoWritingTakesNoCommand) {
    Start([](ControllerDatabase& db) { db.master.manualCommand = {2, 5}; }, 0);
    Run(20);
    EXPECT_EQ(local.work.remote.controls.systemPatternControl, 0);
    EXPECT_EQ(state.polling.failedRequestCount, 2);
}

TEST_F(ClosedLoop, TrafficChoosesThePatternFromTheMatrix) {
    Start([](ControllerDatabase& db) {
        db.master.sampleIntervalMinutes = 1;
        db.master.manualCommand = {4};
        db.master.systemDetectorTable[0] = {
            .source = {{7, 3}}, .smoothing = 25, .scale = {30, 80}, .weight = {3, 1}, .group = 0};
        db.master.systemDetectorTable[40] = {.source = {{7, 9}},
                                             .scale = {20, 0},
                                             .limits = {{.high = {90}}},
                                             .substitute = {{33}},
                                             .weight = {2, 0},
                                             .group = 1};
        db.master.cycleThresholds[0] = {10, 20};
        db.master.cycleThresholds[1] = {45, 58};
        db.master.cycleThresholds[2] = {50, 59};
        db.master.splitThresholds[0] = {20, 35};
        db.master.patternMatrix[1][2][0] = 23;
    });
    Run(80, [&] {
        local.work.detectors.detectorVolume[2] = 21;    // 21 * 100 / 30 = 70
        local.work.detectors.detectorOccupancy[2] = 60; // 60 * 50 / 80 = 37, smoothed from 0: 27
        local.work.detectors.detectorVolume[8] = 19;    // 95, above its limit
    });
    EXPECT_THAT(state.responsive.groupValue, testing::ElementsAre((3 * 70 + 27) / 4, 33, 0));
    EXPECT_EQ(state.responsive.directionalFigure, 36);
    EXPECT_EQ(local.work.remote.controls.systemPatternControl, 23);
}

TEST_F(ClosedLoop, ASilentLocalIsGivenUpLoggedAndTriedAgain) {
    Start([](ControllerDatabase& db) { db.master.alarmEnableMask[0] = 1 << kLocalAlarm; });
    connected = false;
    Run(140); // eight requests of four sendings, four seconds each
    EXPECT_EQ(state.polling.localCommState[3], kLocalFailed);
    EXPECT_EQ(master.c.instance.datagramsOut, 32u);
    connected = true;
    state.polling.retryMinutes = 0;
    Run(130);
    ASSERT_EQ(master.db.alarmLog.alarmLogCount, 2);
    EXPECT_THAT(master.db.alarmLog.record[0].detail, testing::ElementsAre(132, 0, 1, 4, 0, 0));
    EXPECT_THAT(master.db.alarmLog.record[1].detail, testing::ElementsAre(132, 0, 0, 4, 0, 0));
}

TEST_F(ClosedLoop, BadSamplesMoveADetectorToItsSecondSource) {
    Start([](ControllerDatabase& db) {
        db.master.sampleIntervalMinutes = 1;
        db.master.systemDetectorTable[5] = {.source = {{7, 3}, {7, 4}},
                                            .scale = {50, 0},
                                            .limits = {{.high = {90}}},
                                            .weight = {1, 0},
                                            .group = 2};
    });
    const auto traffic = [&] {
        local.work.detectors.detectorVolume[2] = 46, local.work.detectors.detectorVolume[3] = 13;
    };
    Run(4 * 60 + 20, traffic);
    EXPECT_EQ(std::tuple(state.responsive.detectorSource[5], state.responsive.detectorStatus[5]),
              std::tuple(kFirstSource, 4));
    Run(2 * 60, traffic);
    EXPECT_EQ(std::tuple(state.responsive.detectorSource[5], state.responsive.groupValue[2]),
              std::tuple(kSecondSource, 26));
}

TEST_F(ClosedLoop, AFailedLocalBringsTheFallbackCommand) {
    Start([](ControllerDatabase& db) {
        db.master.sampleIntervalMinutes = 1;
        db.master.localTable[8] = {12}; // on the serial line, where nobody answers
        db.master.fallback.threshold[1] = 1;
        db.master.fallback.command[1] = {2, 31};
    });
    Run(100);
    EXPECT_EQ(local.work.remote.controls.systemPatternControl, 0);
    Run(100);
    EXPECT_EQ(state.responsive.fallbackInForce, 2);
    EXPECT_EQ(local.work.remote.controls.systemPatternControl, 31);
}

TEST_F(ClosedLoop, AnEventCountIsReportedByModemAndCentralRequestsAreRelayed) {
    Start([](ControllerDatabase& db) {
        db.ports.portFunction[kRelayPort].asyncLine = 2;
        db.comm = {.controllerAddress = 1,
                   .dialDigits = {9, 0, 0, 0, 0, 5, 5, 5, 0, 1, 0, 0},
                   .dialTimeoutSeconds = 5,
                   .relayHoldSeconds = 9,
                   .dialEnable = 1};
    });
    std::string said;
    const auto reply = [&](int line, QueueId to, std::string_view text) {
        master.c.ReceiveOnLine(line, to,
                               {reinterpret_cast<const uint8_t*>(text.data()), text.size()});
    };
    master.c.serialLine[1] = [&](const MessageBuffer& message) {
        const std::string text(message.Content().begin(), message.Content().end());
        said += text.starts_with("0") ? "<report>" : text;
        if (text.starts_with("AT"))
            reply(2, TRANSQUEUE, text.starts_with("ATDT") ? "CONNECT 9600" : "\r\nOK\r\n");
    };
    Run(30);
    EXPECT_EQ(std::exchange(said, ""),
              "+++ATV1\rATH0\rATZ\rATV1\rATDT9,5550100\r<report>+++ATV1\rATH0\r");
    EXPECT_EQ(state.modem.report[3], 7);

    master.c.serialLine[0] = [&](const MessageBuffer& message) {
        reply(1, MASTERQUEUE, message.data[0] == 'Q' ? "Answer" : "");
    };
    reply(2, MASTERQUEUE, "Question");
    Run(2);
    EXPECT_EQ(said, "Answer");
    EXPECT_GE(master.c.queues[FreeQueue].count, 62);
}

} // namespace
} // namespace caldrin
