#include "IntersectionRig.h"

namespace caldrin {
namespace {

class Cabinet : public IntersectionRig {
protected:
    bool OutputPin(int pin) const { return BitAt(c.state.instance.ioOutputBytes, pin - 1); }
};

TEST_F(Cabinet, EachIoTypeHasItsOwnPins) {
    const struct {
        uint8_t type;
        int callOfPhase1, greenOfPhase1;
    } kCases[] = {{1, 18, 16}, {2, 1, 17}, {219, 24, 34}};
    for (const auto& [type, call, green] : kCases) {
        RestOnMainStreet();
        c.state.instance.ioType = type;
        Pin(call, true);
        Ticks(2);
        EXPECT_FALSE(OutputPin(green)) << +type;
        EXPECT_GT(Until(1, kGreen), 0) << +type;
        Ticks(1);
        EXPECT_TRUE(OutputPin(green)) << +type;
        Pin(call, false);
    }
}

TEST_F(Cabinet, TheMonitorsStopCountsAsFlashFromItsEighthTick) {
    RestOnMainStreet([](ControllerDatabase& db) { db.ioModes.c1IoMode = 2; });
    c.state.instance.ioType = 1;
    Pin(31, true);
    TicksUntil([&] { return work.calls.ringStopTime[1]; });
    EXPECT_EQ(TicksUntil([&] { return work.io.input[kIn33xFlashSense]; }), 7);
}

TEST_F(Cabinet, ManualControlThatNobodyAdvancesTimesOut) {
    RestOnMainStreet([](ControllerDatabase& db) { db.unit.manualControlTimeout = 2; });
    Input(kInManualControlEnable, true);
    Seconds(100);
    for (const bool on : {true, false}) Input(kInIntervalAdvance, on), Ticks(2);
    EXPECT_NEAR(TicksUntil([&] { return !work.calls.manualControlEnable; }), 1200, 15);
}

TEST_F(Cabinet, ASpeedTrapMeasuresFromThePins) {
    RestOnMainStreet([](ControllerDatabase& db) {
        db.speedTrap[0] = {3, 4, 220, 60};
    }); // 22 ft apart
    for (const auto& [pin, on, ticks] :
         {std::tuple{3, true, 5}, {4, true, 1}, {3, false, 5}, {4, false, 2}})
        Pin(pin, on), Ticks(ticks);
    const SpeedTrapStatus& trap = work.detectors.speedTraps.trap[0];
    EXPECT_EQ(trap.speed, 30) << "44 ft/s";
    EXPECT_EQ(trap.vehicleLength, 20) << "26.4 ft less the loop's 6";
}

} // namespace
} // namespace caldrin
