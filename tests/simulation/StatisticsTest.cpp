#include "SimulationTest.h"
#include "SimVehShapesUnit.h"

namespace quillon {

namespace {

using Tables = SimulationTest;

// One vehicle that waits two ticks to enter, and a queue that reaches 1,400 during the first
// `blocked` ticks
void CountInterval(TStatInfo& statistics, int interval, int ticks, int blocked,
                   double upstreamVolume) {
    statistics.BeginStatInfoInterval(interval);
    TIntvlStatInfo& record = statistics.Record(interval);
    record.linkDist = 1550;
    record.storeDist = 1000; // the vehicle's front stands behind it
    record.upstreamVol = upstreamVolume;
    statistics.IncrementVehicleNumber(interval, true);
    for (const TVehStatInfo& tick : {TVehStatInfo{.tickWaitToEnter = true, .tickFuel = 117},
                                     {.tickWaitToEnter = true, .tickJustEntered = true},
                                     {.tickVehCurSpeed = 330,
                                     .tickVehMaxSpeed = 440,
                                     .tickMovedDistance = 33,
                                     .tickFuel = 225,
                                     .tickCO = 25},
                                     {.tickVehCurSpeed = 88,
                                     .tickVehMaxSpeed = 440,
                                     .tickMovedDistance = 9,
                                     .tickAddStop = true},
                                     {.tickVehCurSpeed = 450,
                                     .tickVehMaxSpeed = 440,
                                     .tickMovedDistance = 45,
                                     .tickExitLink = true}})
        record.AddVehStatInfo({tick, kFeetMotion});
    for (int tick = 0; tick < ticks; ++tick) {
        statistics.BeginStatInfoTick(interval);
        statistics.AddStatInfoQueue(
            interval, {.frontToLinkEnd = tick < blocked ? 1240. : 140., .vehicleLength = 160},
            kFeetMotion);
        statistics.EndStatInfoTick(interval);
    }
    statistics.AddCurIntervalStatInfo(interval, interval == 1,
                                      {.waiting = interval, .onLink = 3 + interval});
}

} // namespace

TEST(Statistics, IntervalsAddUpToTheirRunWithoutTheSeeding) {
    TStatInfo run;
    CountInterval(run, 0, 0, 0, 999);
    CountInterval(run, 1, 3000, 600, 500);
    CountInterval(run, 2, 1199, 0, 920);
    const TIntvlStatInfo sum = run.GetInterval(3);
    EXPECT_EQ(std::tuple(sum.mInitVehsNumber, sum.mEnteredVehsNumber, sum.mExitedVehsNumber,
                         sum.mCurVehsNumber, sum.mServedVehsNumber),
              std::tuple(3, 2, 2, 5, 7));
    EXPECT_EQ(std::tuple(+sum.mIntvlTime, +sum.mIntvlOnLinkTime, +sum.mIntvlWaitToEnterDelay,
                         +sum.mIntvlStopDelay, sum.stops),
              std::tuple(10, 6, 4, 2, 2));
    EXPECT_DOUBLE_EQ(sum.mIntvlMaxSpeedDelay, 2 * (0.25 + 0.8));
    EXPECT_EQ(std::tuple(+sum.mIntvlDist, +sum.fuel, +sum.CO), std::tuple(174, 684, 50));
    EXPECT_EQ(std::tuple(sum.maxQueue, sum.numQueue120, sum.sumQueue120, +sum.sumQueueSq120),
              std::tuple(1400, 2, 1700, 2050000));
    EXPECT_EQ(std::tuple(sum.upBlock, sum.storeBlock, sum.mIntvlStatInfoTimeCounted),
              std::tuple(600, 0, 4199));
    EXPECT_DOUBLE_EQ(sum.upPenalty, 600 * 500.0 / 4199);
    EXPECT_DOUBLE_EQ(sum.upstreamVol, (3000 * 500.0 + 1199 * 920) / 4199);

    TStatInfo network;
    network.AddStatInfo(run, false, 0);
    network.AddStatInfo(run, true, 0);
    const TIntvlStatInfo second = network.GetInterval(2);
    EXPECT_EQ(std::tuple(second.mExitedVehsNumber, second.mInitVehsNumber, second.mServedVehsNumber,
                         second.maxQueue),
              std::tuple(1, 8, 11, 0));
}

TEST(Statistics, AnIntervalThatHasNotEndedKnowsWhomItServed) {
    TStatInfo run;
    CountInterval(run, 0, 0, 0, 0); // leaves three on the link
    run.BeginStatInfoInterval(1);
    EXPECT_EQ(+run.GetInterval(1).mServedVehsNumber, 3);
    run.IncrementVehicleNumber(1, false);
    run.Record(1).CountPassage({.tickExitLink = true});
    EXPECT_EQ(+run.GetInterval(1).mServedVehsNumber, 4);
}

TEST(Statistics, StoredRunsAreAveraged) {
    TStatInfo all;
    int run = 0;
    for (const int blocked : {10, 11, 13}) {
        TStatInfo one;
        CountInterval(one, 1, 100, blocked, 100);
        std::stringstream file;
        one.WriteStatInfo(file);
        EXPECT_EQ(file.str().size(), 4u + 3 * 224);
        all.ReadStatInfo(file, ++run);
    }
    all.AverageRuns(3);
    for (const int interval : {1, -1}) {
        const TIntvlStatInfo mean = all.GetInterval(interval);
        EXPECT_EQ(std::tuple(mean.upBlock, mean.maxQueue, mean.linkDist),
                  std::tuple(11, 1400, 1550));
        EXPECT_DOUBLE_EQ(mean.upPenalty, 34 / 3.0);
    }
    std::stringstream tooMany(std::string("\x15\0\0\0", 4) + std::string(6000, '\0'));
    EXPECT_THROW(all.ReadStatInfo(tooMany, 0), EInOutError);
}

TEST_F(Tables, FuelIsLookedUpBySpeedAndAcceleration) {
    const std::filesystem::path programs = ProgramFolder();
    SetProgramFolder(folder.path);
    PutFile(folder / "fuel_data.csv", "Type,Speed,-11\r\n3,44,1,2,3,4,5,6,7,8,9,10,11,12,13,14,"
                                      "15\n3,44,,,,,,,,,,,,, 90 \r3,110,7,8\n9,1,5\n3,111,5\n3");
    PutFile(folder / "CO_data.csv", "3,110,70,80");
    TFuelInfoManager tables;
    tables.LoadInfo([&](const std::string& kind, const std::string& text) { Log(kind, text); });
    SetProgramFolder(programs);
    EXPECT_THAT(log,
                testing::ElementsAre(testing::StartsWith("Warning"), ": HC data table is missing.",
                                     testing::_, ": NOX data table is missing."));
    const struct {
        double speed, acceleration;
        bool metric;
        double fuel, CO;
    } cases[] = {{435, 0.5, false, 12, 0},
                 {445, 1, false, 90, 0},
                 {1341, 9, true, 15, 0},
                 {1200, -12, false, 8, 80}};
    for (const auto& c : cases) {
        TVehStatInfo tick{.tickVehCurSpeed = c.speed, .tickVehAccel = c.acceleration};
        tables.AddFuelEmm(tick, 3, c.metric);
        EXPECT_EQ(std::pair(tick.tickFuel, tick.tickCO), std::pair(c.fuel, c.CO)) << c.speed;
    }
}

TEST_F(Tables, AShapeIsScaledToItsVehicle) {
    std::stringstream file(
        "width,6\nlength,16\nshape,3,-1,0,0\npoint,0,3,0\npoint,16,6,1.5\npoint,16,0,0\n"
        "SHAPE,3,10,20,30\npoint,1,1\npoint,1,2\npoint,2,2\nbreak,3\npoint,15,1\npoint,15,2\npoint,"
        "16,2\n"
        "lsignal,3\npoint,0,0\npoint,0,1\npoint,1,1\n\nshape,101");
    TVehicleShape shape;
    shape.ReadFromFile(file);
    TDrawInfo eastwards{
        .frntSta = 300, .color = 77, .signalColor = 88, .bLeft = true, .bBreak = true};
    eastwards.li.p2 = {240, 0, 0};
    CalcLineInfoF(eastwards.li);
    for (const bool flash : {false, true}) {
        SIM_Scene scene;
        shape.Draw(scene, eastwards, {.length = 400, .width = 80}, flash);
        EXPECT_EQ(Colours(scene), (flash ? std::vector<Colour>{77, 0x1E140A, 88, 255}
                                         : std::vector<Colour>{77, 0x1E140A, 255}));
        RectInfo box;
        scene.FindSceneExtent(box);
        EXPECT_EQ(std::tuple(box.L, box.r, box.t), std::tuple(-100, 300, 40));
        EXPECT_NEAR(box.b, -38, 1) << "the right rear corner is rounded off";
    }
    EXPECT_THROW(shape.ReadFromFile(file), RangeError) << "the body after the empty line";
}

} // namespace quillon
