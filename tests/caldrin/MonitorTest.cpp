#include "ControllerRig.h"
#include "monitor/Monitors.h"
#include <gmock/gmock.h>

namespace caldrin {
namespace {

using testing::ElementsAre;

struct Monitor : testing::Test, ControllerRig {};

TEST_F(Monitor, ACoordinatedCycleIsRecordedWithBothServicesOfAPhase) {
    work.coord.coordActive = kOn;
    work.coord.patternInEffect = 5;
    for (uint16_t step = 0; const uint8_t phase : {0, 2, 2, 2, 11, 11, 2, 2, 0}) {
        work.coord.localUp = step++ % 8;
        work.rings.ringCurrentPhase[0] = phase;
        UpdateCycleRecord(c);
    }
    const CycleRecorder& cycles = work.monitor.cycles;
    const CycleRecord& record = cycles.log.record[0];
    EXPECT_EQ(work.remote.uploadBuffer[kCycleLogBuffer].count, 9 + 88);
    EXPECT_THAT((std::array{record.pattern, record.stepCount, record.firstStart[1],
                            record.firstEnd[1], record.secondStart[1], record.secondEnd[1],
                            cycles.servedSteps[1], cycles.servedSteps[10]}),
                ElementsAre(5, 8, 1, 4, 6, 8, 5, 2));
}

TEST_F(Monitor, APhaseUnservedForThreeCyclesEndsCoordinationUntilItIsServed) {
    Start([](ControllerDatabase& stored) {
        stored.pattern[0] = {
            .patternCycleTime = 80, .patternSplitNumber = 1, .patternSequenceNumber = 1};
        for (int p = 0; p < 8; ++p) stored.split[0].phase[p] = {20, 2, p % 4 == 1};
    });
    Seconds(400);
    ASSERT_TRUE(work.coord.coordActive);
    EXPECT_EQ(work.monitor.unitControlStatus, 5) << "manual";
    EXPECT_EQ(work.monitor.cycleLimit, 3 * 80);
    ASSERT_GE(TicksUntil([&] { return work.coord.localUp == 1; }), 0);
    Detector(25, true);
    Ticks(3);
    work.monitor.phaseSecondCounter[3] = 0; // phase 4 has waited so long
    EXPECT_GT(TicksUntil([&] { return !work.coord.coordActive; }, 50), 0);
    Ticks(5);
    EXPECT_EQ(work.monitor.unitAlarmStatus1 & 0x0F, 0x03)
        << "a cycle fault and a coordination fault, no cycle failure";
    EXPECT_GT(TicksUntil([&] { return work.coord.coordActive; }), 0);
    Seconds(2);
    EXPECT_EQ(work.monitor.unitAlarmStatus1 & 0x0F, 0);
}

TEST_F(Monitor, CommandBitsHoldUntilTheirLastMinuteBegins) {
    Start();
    work.remote.commandBlock[kCommandBitsDuration] = 2;
    work.remote.commandBlock[kSpecialSetMask] = 0x06;
    work.remote.commandBlock[kSpecialClearMask] = 0x02;
    Seconds(118);
    EXPECT_THAT(work.remote.specialFunctionOutputs, ElementsAre(0, 0, 1, 0, 0, 0, 0, 0));
    Seconds(3);
    EXPECT_EQ(work.remote.specialFunctionOutputs[2], 0);
}

TEST_F(Monitor, EachEnabledGroupIsReportedOnceWhenAPointComesOn) {
    Start([](ControllerDatabase& stored) { stored.ports.portFunction[kRelayPort].asyncLine = 2; });
    std::vector<uint8_t> told;
    c.serialLine[1] = [&](const MessageBuffer& report) {
        told.insert(told.end(), report.data, report.data + report.dataLength);
    };
    work.remote.commandBlock[kReportEnables + 4] = 0x02;
    work.remote.commandBlock[kReportEnables + 7] = 0x80;
    work.log.pointState[33] = work.log.pointState[50] = work.log.pointState[63] = 1;
    Seconds(3);
    EXPECT_THAT(told, ElementsAre(5, 0x02, 8, 0x80));
}

} // namespace
} // namespace caldrin
