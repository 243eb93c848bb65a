#include "Casc.h"
#include "StationRig.h"
#include "TestFolders.h"
#include <gmock/gmock.h>

namespace feyland {
namespace {

using testing::ElementsAre;

// The sample station and its two controllers. The test only carries their datagrams.
struct RealControllers : testing::Test, StationRig {
    struct Local {
        Casc controller;
        bool connected = true;
    };

    RealControllers() {
        std::filesystem::copy(SampleFile("controllers"), folder.path);
        s.Reset();
        for (const int id : {2, 3})
            locals[id - 2].controller.vcInitControl(
                (folder / ("ASC000" + std::to_string(id) + ".dat")).string().data(), 2);
    }

    void RunUntil(HostTime end) {
        while (now < end) {
            Step();
            for (BRENIX_UDPIO& request : std::exchange(sent, {})) {
                Local& to = locals[std::exchange(request.peer[7], 1) - 2];
                if (to.connected) to.controller.vcSetUdpioRx(&request);
            }
            for (uint8_t id = 2; Local & local : locals) StepLocal(local.controller, id++);
        }
    }
    void StepLocal(Casc& controller, uint8_t id) {
        // on detector 6 of the second: a car every 4 s, half a second long
        const int tenth = steps / 3 % 40;
        controller.TOLVARsetData(id, kCodeDetectorInput, 6, 0, 0, 0, busy && id == 3 && tenth < 5);
        controller.vcRunAll();
        BRENIX_UDPIO answer{};
        controller.vcGetUdpioTx(&answer);
        answer.peer[7] = id;
        if (answer.valid) s.SetUdpRx(answer);
    }
    std::vector<int> Reported(uint8_t IntersectionStatus::*field) const {
        return {reported[0].*field, reported[1].*field};
    }

    Local locals[2];
    bool busy = false;
    IntersectionStatus* reported = s.work.sections.intersection;
    SectionStatus& section = s.work.sections.status[0];
};

TEST_F(RealControllers, FollowThePatternAndOneIsMissedUntilItReturns) {
    s.db.actionTable[0][0].actionSpecFuncEnable = kEnabled;
    s.db.actionTable[0][0].actionSpecFunct = 0x29;
    RunUntil(At(14, 8, 5));
    EXPECT_THAT(Reported(&IntersectionStatus::localPattern), ElementsAre(1, 1));
    EXPECT_THAT(Reported(&IntersectionStatus::localSpecFunct), ElementsAre(0x29, 0x29));
    EXPECT_THAT(Reported(&IntersectionStatus::unitControlStatus), ElementsAre(2, 2))
        << "system control";
    EXPECT_EQ(section.sectionMode, kModeTimebaseRevert);
    EXPECT_EQ(section.specFunctMode, kModeTimebaseRevert);
    for (const char* complaint :
         {"snmpError", "varbinderror", "Varbind mismatch", "Encoding error", "retryCount"})
        EXPECT_EQ(log.Count(complaint), 0) << complaint;

    locals[1].connected = false;
    RunUntil(At(14, 12, 5));
    EXPECT_EQ(log.Count("<13>Intersection 02 off-line"), 1);
    EXPECT_THAT(Reported(&IntersectionStatus::commStatus), ElementsAre(kResponded, kNoResponse));
    EXPECT_EQ(section.sectionMode, kModeOther);

    locals[1].connected = true;
    RunUntil(At(14, 15, 5));
    EXPECT_EQ(log.Count("<14>Trying to recover intersection 02"), 1);
    EXPECT_THAT(Reported(&IntersectionStatus::commStatus), ElementsAre(kResponded, kResponded));
    EXPECT_EQ(section.sectionMode, kModeTimebaseRevert);
}

TEST_F(RealControllers, TheirDetectorsCallForTheLongerCycle) {
    busy = true;
    RunUntil(At(14, 10, 5));
    const SensorSample& sample = s.work.sensors.sample[3];
    EXPECT_EQ(sample.sensorNormVolume, 90) << "900 an hour";
    EXPECT_EQ(sample.sensorOccPercent, 12);
    EXPECT_EQ(s.work.sensors.sample[1].sensorNormVolume, 0);
    EXPECT_EQ(s.work.sensors.channelOutputs[0].value[kCycleChannel], 90);
    EXPECT_THAT(Reported(&IntersectionStatus::localPattern), ElementsAre(2, 2));
    EXPECT_EQ(section.sectionMode, kModeAlgorithm);

    locals[1].connected = false; // whose traffic it was
    RunUntil(At(14, 15, 5));
    EXPECT_EQ(section.commandedPattern, 1) << "the time base's";
}

} // namespace
} // namespace feyland
