#include "Casc.h"
#include "ControllerRig.h"
#include <gtest/gtest.h>
#include <thread>

namespace caldrin {
namespace {

struct Host : testing::Test, ControllerRig {};

TEST_F(Host, ThirtyStepsAreASecondOfTenTicks) {
    c.SetData(kCodeSystemTime, 0, 0, 1000);
    Steps(29);
    EXPECT_EQ(c.instance.systemSeconds, 1000u);
    Steps(1);
    EXPECT_EQ(c.instance.systemSeconds, 1001u);
    EXPECT_EQ(work.unit.tickCount, 10u);
    c.SetData(kCodeRunTenths, 0, 0, 5);
    EXPECT_EQ(c.instance.subTickCount, 15);
    EXPECT_TRUE(work.unit.unitNotRunning) << "a controller without a file is dark";
}

TEST_F(Host, CallsSetBeforeTheFirstStepLastUntilAReset) {
    const uint8_t on = 1, off = 0;
    Start();
    c.Reset();
    Detector(2, true);
    PedButton(4, true);
    const auto calls = [&] {
        Ticks(2);
        return std::pair(work.io.detectorInputs[1].state, work.io.pedDetectorInputs[3]);
    };
    EXPECT_EQ(calls(), std::pair(on, on));
    c.Reset();
    EXPECT_EQ(calls(), std::pair(off, off));
}

TEST_F(Host, TheExportedClassRunsUnitsSideBySide) {
    Casc unset;
    EXPECT_EQ(unset.TOLVARsetData(0, kCodeRunTenths, 0, 0, 0, 0, 1), -1);
    const auto run = [&](std::string name, std::array<int, 200>& shown) {
        Casc first;
        first.vcInitControl((folder / name).string().data(), 7);
        Casc copy = first;
        EmulatorHost& unit = copy;
        EXPECT_EQ(unit.TOLVARsetData(0, 309, 1, 0, 0, 0, 0), 0);
        EXPECT_EQ(unit.TOLVARsetData(0, 105, 1, 0, 0, 0, 0), -1);
        for (int& state : shown) {
            first.TOLVARsetData(0, kCodeRunTenths, 0, 0, 0, 0, 3);
            state = unit.TOLVARgetData(0, kCodeChannelState, 3, 0, 0, 0, 0);
        }
        EXPECT_EQ(unit.TOLVARgetData(0, kCodeChannelState, 25, 0, 0, 0, 0), 0);
    };
    std::array<int, 200> alone, one, other;
    run("alone.dat", alone);
    std::thread beside([&] { run("one.dat", one); });
    run("other.dat", other);
    beside.join();
    EXPECT_EQ(one, alone);
    EXPECT_EQ(other, alone);
}

} // namespace
} // namespace caldrin
