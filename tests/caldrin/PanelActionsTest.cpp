#include "database/Presets.h"
#include "PanelRig.h"
#include "SafeFileWriter.h"
#include <gmock/gmock.h>
#include <random>

// The routines behind menus and fields, each by the operator's keys.
namespace caldrin {
namespace {

using PanelActions = PanelRig;
using testing::ElementsAre;

std::vector<int> Entries(std::span<const Le16> map, size_t first, size_t count) {
    return {map.begin() + first, map.begin() + first + count};
}

TEST_F(PanelActions, ALoginGivesTheUsersLevel) {
    Begin([](ControllerDatabase& stored) {
        stored.accessCodeTable[1] = {77, 7};
        stored.accessCodeTable[63] = {4321, 9};
        stored.accessCodeTable[2] = {0, 9};
    });
    // user 3 has no code
    for (const char* keys : {"111 9=", "82", "134 C", "81 2v 78= * 111 9=", "81 3v 0= * 82"}) {
        Press(keys);
        EXPECT_TRUE(Shows("| Security code required.  |")) << keys;
        Press("~*");
    }
    Press("17 0=");
    EXPECT_EQ(db.unit.unitRunEnable, 0) << "anybody may stop it";
    Press("0=");
    EXPECT_EQ(db.unit.unitRunEnable, 0);
    Press("~* 81 2v 77= * 111 9= * 82");
    EXPECT_EQ(db.phase[0].phaseMinimumGreen, 9);
    EXPECT_TRUE(Shows("| Security level too low.  |"));
    Press("~ 1 64v 4321= ~ 2 v");
    EXPECT_EQ(Row(2), "          2    **  SW LD");
    EXPECT_TRUE(panel.loginStatus.loggedIn);
    Press("F9");
    EXPECT_TRUE(!panel.loginStatus.loggedIn && panel.loginUser == 64);
}

TEST_F(PanelActions, TheAuxSwitchStopsTheTimingWhereItIsMeantTo) {
    for (const bool stops : {true, false}) {
        db.unit.keypadStopTimeEnable = stops;
        for (const uint8_t key : {9, 10}) {
            c.SetData(kCodePanelKey, 0, 0, key);
            Seconds(1);
            EXPECT_EQ(bool(work.calls.ringStopTime[0]), stops && key == 9) << stops << ' ' << +key;
        }
    }
}

TEST_F(PanelActions, WhatReshapesTheUnitWaitsForTheRunTimer) {
    const ControllerDatabase before = db;
    for (const char* keys : {"84", "83", "853=", "121 vvvvvv 0=", "66 >>> 0="}) {
        Press(keys);
        EXPECT_TRUE(Shows("| Run Timer must be OFF to    |")) << keys;
        Press("~*");
    }
    Press("111 vvvv 29=");
    EXPECT_TRUE(Shows("| Minimum Yellow Clearance is |"));
    EXPECT_EQ(std::memcmp(&before.unit, &db.unit, offsetof(ControllerDatabase, master) - 4), 0);
    db.unit.allowShortYellow = 1;
    Ticks(1);
    Press("~ 29=");
    EXPECT_EQ(db.phase[0].phaseYellowChange, 29);
}

TEST_F(PanelActions, EachPresetLoadsItsIntersection) {
    StopRunning();
    const auto load = [&](const char* steps) {
        Press(std::string("* 841") + steps + "==");
        EXPECT_EQ(Row(4), "        Initialization Complete");
        EXPECT_TRUE(ChangeNoted(kWholeDatabaseChanged));
    };
    const auto calls = [&](int detector) {
        return db.vehicleDetector[detector - 1].vehicleDetectorCallPhase;
    };
    load("0");
    EXPECT_EQ(std::ranges::count(BytesOf(db), 0), std::ssize(BytesOf(db)) - 2);
    load("000");
    EXPECT_THAT(db.phase[9].phaseConcurrency, ElementsAre(13, 14, 0, 0, 0, 0, 0, 0));
    EXPECT_TRUE(db.phase[14].phaseMaximum2 == 4 && db.phase[14].phaseOptions == 0x421 &&
                db.phase[6].phaseOptions == 0x20);
    EXPECT_EQ(db.overlap[11].overlapIncludedPhases[2], 14);
    db.unit.panelTimeoutMinutes = 3;
    load("0000"); // over what stands
    EXPECT_TRUE(db.unit.sequenceModeSetting == kDiamondSequenceMode &&
                db.unit.panelTimeoutMinutes == 10);
    load("000000");
    EXPECT_TRUE(db.phase[0].phaseOptions == 0x20 && db.phase[1].phaseOptions == 0x420 &&
                db.action[99].timebaseAscPattern == 255);
    EXPECT_THAT(Entries(db.userMaps.userInputMapType1, 29, 4), ElementsAre(189, 229, 228, 189));
    EXPECT_THAT(Entries(db.userMaps.userOutputMapType1, 35, 5),
                ElementsAre(31, 115, 115, 115, 114));
    EXPECT_TRUE(db.accessCodeTable[1].level == 9 && db.eventLogEnableMask[5] == 0x8C &&
                db.ports.serialPort[3].baudCode == 5);
    load("00000");
    EXPECT_TRUE(db.phase[1].phaseOptions == 0x561 && db.phase[15].phaseOptions == 0x140);
    EXPECT_TRUE(db.channel[9].channelControlSource == 4 &&
                db.channel[9].channelControlType == kPedChannel);
    load("0000000");
    EXPECT_TRUE(calls(9) == 0 && calls(10) == 2 && calls(16) == 8 && calls(42) == 0 &&
                db.ioModes.c1IoMode == 8);
    load("00000000");
    EXPECT_TRUE(calls(14) == 3 && calls(27) == 5 &&
                db.vehicleDetector[16].vehicleDetectorOptions == 0xA3);
    load("00");
    EXPECT_TRUE(db.comm.unitBackupTime == 900 && db.patternOptions[47].slowPercent == 17 &&
                db.communityLengths.user[3] == 6);

    Press("* 17 0=");
    EXPECT_GE(TicksUntil([&] { return Channel(3) == 4 && Channel(7) == 4; }), 0);
}

TEST_F(PanelActions, ProgramsAreCopiedByTheNumbersShown) {
    db.phase[1].phaseStartup = kStartGreenWalk;
    Press("118 > 5=");
    EXPECT_TRUE(Rang());
    Press("< 2> 5= 7=");
    EXPECT_EQ(Row(1), "   From #:  2     To #:  7");
    for (const int phase : {5, 7}) {
        PhaseRecord expected = DefaultPhase(phase); // its place among the others stays
        std::memcpy(&expected, &db.phase[1], offsetof(PhaseRecord, phaseStartup));
        expected.phaseOptions = db.phase[1].phaseOptions;
        EXPECT_EQ(std::memcmp(&db.phase[phase - 1], &expected, sizeof expected), 0) << phase;
    }
    EXPECT_TRUE(ChangeNoted(kConfigurationChanged));

    db.enhancedDetector[63].detectorInputSource = db.dayPlan[31].event[15].dayPlanHour =
        db.master.systemDetectorTable[47].group = 2;
    Press("* 59 64> 3= * 491 32> 1= 33=");
    EXPECT_TRUE(Rang());
    Press("F~");
    Open(188);
    Press("48> 6=");
    EXPECT_TRUE(db.vehicleDetector[2].vehicleDetectorCallPhase == 8 &&
                db.enhancedDetector[2].detectorInputSource == 2);
    EXPECT_TRUE(db.dayPlan[0].event[15].dayPlanHour == 2 &&
                db.master.systemDetectorTable[5].group == 2);
}

TEST_F(PanelActions, RecordScreensEditTheRecordThatWasAskedFor) {
    Press("152 12=");
    EXPECT_EQ(Row(0), "Overlap L-12");
    Press("2 ~ 1 6= * 3 8= > 31=");
    EXPECT_EQ(Line(0), "#8  Bus Preempt    Times    Prior.Phases");
    Press("* 44 5= 24= * 954 7= 3= * 941 4v 0= vv > 48=");
    EXPECT_EQ(Row(0), "EXT,OFT-4");
    EXPECT_EQ(db.overlap[11].overlapIncludedPhases[0], 6);
    EXPECT_EQ(db.priorityRecord[1].serviceTime, 31);
    EXPECT_TRUE(db.dayPlanLink[4] == 24 && db.master.systemDayPlanLink[6] == 3);
    EXPECT_EQ(db.master.patternMatrix[3][8][1], 48);

    Press("* 291 4= > 33= ~ 4= 21=");
    EXPECT_EQ(db.split[3].phase[0].splitTime, 0);
    Press("vvv 0=");
    EXPECT_TRUE(db.split[3].phase[0].splitTime == 21 && db.split[3].phase[1].splitTime == 0 &&
                ChangeNoted(kPanelFunctionChanged));

    db.coordModes.coordForceMode = 1;
    db.coordOptions.forceOffPlusMode = 2;
    Press("* 27 1= 2");
    EXPECT_EQ(panel.screenNumber, 222);
    work.panel.lightRailFlag = 1;
    Press("* 1 9");
    EXPECT_EQ(Row(0), "Transit Light Rail Detectors");
}

TEST_F(PanelActions, TheClockIsSetFieldByField) {
    Press("41 022924>> 1359> 58=");
    Ticks(37);
    EXPECT_EQ(Row(2), "Current  02-29-24  THU  14:00    1");
}

TEST_F(PanelActions, ABackupIsRestored) {
    StopRunning();
    Press("832=");
    EXPECT_EQ(Line(4), "          Error Accessing File          ");
    Press("~1=");
    EXPECT_EQ(Line(4), "    Database Successfully Backed Up     ");
    Press("* 111 9= * 832=");
    EXPECT_EQ(Line(4), "    Database Successfully Restored      ");
    EXPECT_EQ(db.phase[0].phaseMinimumGreen, 5);
    PutFile(folder / "dbback.dat", "short");
    Press("=");
    EXPECT_EQ(Line(4), "       Database Version Mismatch        ");
}

TEST_F(PanelActions, AnImageBringsBackAllButTheHostsSide) {
    StopRunning();
    Press("853=");
    EXPECT_TRUE(Shows("Error Accessing Image"));
    Press("~2= * 111 9= * 853");
    c.instance.systemSeconds = c.instance.channelCounters[1].txCount = 999;
    Press("=");
    EXPECT_TRUE(Shows("   Complete   ") && Shows("Load Controller Image"));
    EXPECT_EQ(db.phase[0].phaseMinimumGreen, 5);
    EXPECT_TRUE(c.instance.systemSeconds == 999 && c.instance.channelCounters[1].txCount == 999);

    const std::string image = ReadWholeFile("imagedump.dat");
    const char* rounds = std::getenv("FUZZ_ROUNDS");
    std::mt19937 random(124);
    for (int round = 0; round < 6 * (rounds ? std::atoi(rounds) : 1); ++round) {
        std::string spoilt = image;
        for (int count = 1 << round % 12; count--;)
            spoilt[random() % spoilt.size()] += char(1 + random() % 255);
        PutFile(folder / "imagedump.dat",
                round % 6 == 5 ? image.substr(0, random() % image.size()) : spoilt);
        ASSERT_EQ(ReadImageDump(c), 1);
    }
}

TEST_F(PanelActions, AnArmedTriggerSavesOneImageThatRunsOn) {
    const std::string offset = std::to_string(STATE_PLACE(work.rings.ringCurrentPhase));
    Press("854" + offset + "v 255v 260v 0v 0> 0= ~"); // ring 1 is in phase 4: 260 AND 255
    Ticks(2);
    EXPECT_EQ(work.panel.image.triggerTarget[0], 0u) << "the latch waits for Arm";
    Press("1=");
    ASSERT_GT(TicksUntil([&] { return work.panel.image.imageDumpTriggered; }), 50);
    EXPECT_TRUE(work.rings.ringCurrentPhase[0] == 4 && !work.panel.image.imageDumpArmed);
    const uint32_t savedAt = work.unit.tickCount;
    Seconds(20);
    StopRunning();
    Press("853=");
    EXPECT_EQ(work.unit.tickCount, savedAt);
    EXPECT_GT(TicksUntil([&] { return Channel(2) == 4; }), 0);
}

TEST_F(PanelActions, ATriggerShowsNoSecret) {
    db.accessCodeTable[0] = {4711, 9};
    c.state.transaction = db;
    std::ranges::fill(c.instance.udpRxBuffer.data, 'x');
    const auto watched = [&](Place offset) {
        db.imageTriggers = {
            .triggerOffset = {offset}, .triggerMask = {UINT32_MAX}, .triggerFunction = {1}};
        Ticks(1);
        return std::exchange(work.panel.image.triggerActual[0], 0);
    };
    // walk, clearance, minimum, passage
    EXPECT_EQ(watched(STATE_PLACE(database.phase[1])), 0x0A050A05u);
    for (const Place secret :
         {STATE_PLACE(database.accessCodeTable) - 3, STATE_PLACE(database.communities),
          STATE_PLACE(transaction.communities) + 4, STATE_PLACE(instance.udpRxBuffer.data),
          Place(sizeof c.state - 3)})
        EXPECT_EQ(watched(secret), 0u) << secret;
}

TEST_F(PanelActions, PortsAreAppliedOnLeaving) {
    std::vector<int> reconfigured;
    for (int line = 1; line <= 4; ++line)
        c.serialLine[line - 1] = [&, line](const MessageBuffer& message) {
            if (message.messageKind == kReconfigureMessage) reconfigured.push_back(line);
        };
    Press("62 v 0= ~");
    Ticks(1);
    EXPECT_EQ(c.state.module.portSettings.serialPort[1].baudCode, 4);
    Press("6 vv 000= ~");
    EXPECT_TRUE(Shows("| Async/Sync Channels can not |"));
    Press("~ 0= ~"); // SP3, which a sync channel has too
    Ticks(1);
    EXPECT_EQ(Row(0), "Communication Menu");
    EXPECT_EQ(c.state.module.portSettings.asyncChannel[2].hardwarePort, 3);
    EXPECT_THAT(reconfigured, ElementsAre(2, 3));

    Press("5 v <10= ~");
    EXPECT_EQ(c.queues[UDPQUEUE].count, 1);
    Ticks(1);
    EXPECT_TRUE(c.state.module.portSettings.ip[2].address.octet[3] == 10 &&
                !c.instance.udpTxPending);

    c.ReceiveOnLine(2, TRANSQUEUE, BytesOf("abc"));
    Press("7");
    EXPECT_EQ(Line(3), "2        4     1     0     0     0     0");
    Press("F7");
    Ticks(9);
    EXPECT_EQ(Line(3), "2        0     0     0     0     0     0");
}

TEST_F(PanelActions, UserMapsStartFromTheBuiltInOnes) {
    const UserIoMaps& maps = db.userMaps;
    Press("1893 00v 0v ~ 3"); // MODE 0, TX2-V14
    EXPECT_TRUE(maps.userInputMapType2[0] == 0 && maps.userInputMapDConnector[0] == 0 &&
                !ChangeNoted(kIoMapChanged));
    Press("0v 000v 00v 00=");
    EXPECT_TRUE(ChangeNoted(kIoMapChanged));
    EXPECT_THAT(Entries(maps.userInputMapType2, 67, 2), ElementsAre(188, 189));
    EXPECT_THAT(Entries(maps.userOutputMapType2, 86, 3), ElementsAre(113, 115, 97));
    EXPECT_THAT(Entries(maps.userOutputMapDConnector, 0, 4), ElementsAre(137, 115, 115, 103));
    EXPECT_THAT(Entries(maps.userInputMapType1, 29, 4), ElementsAre(189, 229, 228, 130));
    EXPECT_THAT(Entries(db.biuMap[0].input, 14, 9),
                ElementsAre(199, 206, 191, 211, 210, 181, 178, 190, 177));
    EXPECT_THAT(Entries(db.biuMap[3].output, 14, 4), ElementsAre(87, 115, 88, 73));

    Press("~ 11 > 198=");
    EXPECT_EQ(Row(1), " K    2 Veh Call 2    L  198 Pre 1 In");
    EXPECT_TRUE(maps.userInputMapType2[9] == 198 && maps.userOutputMapType2[87] == 0);
    Press("~ 6 v 0=");
    EXPECT_EQ(Line(2), "   (1-2)   2   PEDCALL    2  PedDetect 2");
    Press("> 9=");
    EXPECT_EQ(maps.userInputMapType1[1], 189);
}

TEST_F(PanelActions, PermissivesAreShownAndCopiedFromTheMonitor) {
    Press("134");
    EXPECT_EQ(Row(1), " 1    . X . . . . . . . . X X . . .");
    work.io.mmuPermissives[0] = 0x08;  // (1, 5)
    work.io.mmuPermissives[14] = 0x80; // (15, 16)
    Press("C");
    EXPECT_EQ(Row(1), " 1    . . . . . . . . . . . X . . .");
    Press("++");
    EXPECT_EQ(Row(7), "15    X");
}

TEST_F(PanelActions, LogsShowTheNewestFirstUntilTheyAreCleared) {
    Begin([](ControllerDatabase& stored) {
        stored.eventLogEnableMask[5] = stored.eventUploadMask[5] = 4;
        stored.comm.controllerAddress = 17;
    });
    for (const uint8_t on : {1, 0}) {
        work.log.pointState[42] = on;
        work.log.pointAttribute[42] = 0xB7;
        Seconds(4);
    }
    for (const char* log : {"* 16 5", "* 16 2"}) {
        Press(log);
        EXPECT_EQ(Row(1), " 1 01-01 00:00  17   1 # 43 OFF B7");
        EXPECT_EQ(Row(2), " 2 01-01 00:00  17   1 # 43  ON B7");
    }
    for (const char* keys : {"* 16 6= ~5", "* 16 3= ~2"}) {
        Press(keys);
        Seconds(6);
        EXPECT_EQ(Row(1), " 1");
    }
}

TEST_F(PanelActions, AFaultIsClearedOnceItsCauseIsMended) {
    Begin([](ControllerDatabase& stored) { stored.phase[2].phaseConcurrency[0] = 5; });
    Seconds(2);
    Press("795");
    EXPECT_TRUE(Shows("FAULT FLSH|FAULT      |") && Shows("|CONCURRENCY|"));
    Press("* 114 vv >> 7= * 87=");
    EXPECT_GE(TicksUntil([&] { return Channel(3) == 4; }), 0);

    db.skippedPhases[1] = db.skippedPattern = work.monitor.coordFailure = 4;
    Press("* 284");
    EXPECT_EQ(Row(1), "Skipped           ..X.....   ........");
    Press("=");
    EXPECT_FALSE(db.skippedPhases[1] || db.skippedPattern || work.monitor.coordFailure);
}

struct GpsTimeSync : PanelRig {
    void SetUp() override {
        Begin(
            [](ControllerDatabase& stored) { stored.ports.portFunction[kGpsPort].asyncLine = 2; });
        c.serialLine[1] = [this](const MessageBuffer& message) {
            if (message.messageKind == kTransparentMessage)
                sent.emplace_back(message.data, message.data + message.dataLength);
        };
    }
    std::vector<std::string> sent;
};

TEST_F(GpsTimeSync, OnlyASoundSentenceSetsTheClock) {
    const std::pair<std::string_view, const char*> cases[] = {
        {"", "NO REPLY"},
        {"noise", "BAD REPLY"},
        {"$GPRMC,123519,V,4807.038,N,01131.000,E,022.4,084.4,230394,003.1,W*7D", "NO SIGNAL"},
        {"$GPRMC,123519,A,4807.038,N,01131.000,E,022.4,084.4,230394,003.1,W*6a", "BAD REPLY"},
        {"$GPRMC,123519,A*07", "BAD REPLY"},
        {"\n$GPRMC,123519,A,4807.038,N,01131.000,E,022.4,084.4,230394,003.1,W*6A\r\n", "OK REPLY"}};
    for (const auto& [reply, status] : cases) {
        EXPECT_LT(c.instance.systemSeconds, 100u);
        sent.clear();
        Press("* 493 0=");
        Ticks(6);
        if (!reply.empty())
            c.ReceiveOnLine(2, TRANSQUEUE,
                            {reinterpret_cast<const uint8_t*>(reply.data()), reply.size()});
        Ticks(reply.empty() ? 90 : 10);
        EXPECT_TRUE(Shows(status));
        EXPECT_THAT(sent, ElementsAre("$PGRMO,,2\r\n", "$PGRMO,GPRMC,1\r\n", "$PGRMO,,2\r\n"));
    }
    EXPECT_NEAR(c.instance.systemSeconds, 764426119, 1); // 1994-03-23 12:35:19
}

TEST_F(GpsTimeSync, AsksTwiceAnHourUnlessHeldOff) {
    c.SetData(kCodeSystemTime, 0, 0, 10 * 3600 + 43 * 60 + 5);
    EXPECT_NEAR(TicksUntil([&] { return !sent.empty(); }), 55, 10);
    Seconds(10);
    sent.clear();
    work.panel.gps.gpsHoldoffTicks = 300;
    Press("493 0=");
    EXPECT_EQ(Line(1).substr(0, 22), "  Atmpt 01-01-70 10:43");
    EXPECT_NEAR(TicksUntil([&] { return !sent.empty(); }), 302, 1);
}

} // namespace
} // namespace caldrin
