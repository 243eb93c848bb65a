// What must hold of whole runs.
#include "PonNetworkSUnit.h"
#include "SimulationTest.h"
#include "SimVehTypesUnit.h"
#include <sstream>

namespace quillon {

namespace {

class WholeRun : public SimulationTest {
protected:
    static TIntvlStatInfo NetworkTotal(const TScheduler& run) {
        TStatInfo total;
        for (const TLink* link : run.Links())
            for (const auto& movement : link->mDirectionsStatInfo)
                if (movement) total.AddStatInfo(*movement, false, 0);
        total.MakeNet();
        return total.GetInterval(-1);
    }
};

} // namespace

TEST_F(WholeRun, NoVehicleIsLostOrMade) {
    OpenCopyOf(SampleFile("Harbor Boulevard.pon"));
    Schedule(60, 90);
    int present = 0;
    Record([&] {
        if (scheduler.NetworkTime() == kSeven) present = scheduler.GetCountInfo().active;
    });
    const TIntvlStatInfo total = NetworkTotal(scheduler);
    EXPECT_GT(total.ServedVehs() - total.mCurVehsNumber, 20);
    EXPECT_EQ(std::tuple(total.mInitVehsNumber, total.mCurVehsNumber),
              std::tuple(present, scheduler.GetCountInfo().active));
    EXPECT_EQ(total.mInitVehsNumber + total.mEnteredVehsNumber,
              total.mExitedVehsNumber + total.mCurVehsNumber);
    for (const TLink* link : scheduler.Links())
        for (const auto& movement : link->mDirectionsStatInfo) {
            const TIntvlStatInfo counts = movement ? movement->GetInterval(-1) : TIntvlStatInfo{};
            EXPECT_EQ(counts.mInitVehsNumber + counts.mEnteredVehsNumber,
                      counts.mExitedVehsNumber + counts.mCurVehsNumber)
                << "node " << link->mLinkNodeId << ", approach " << link->mLinkApproachId;
        }
    EXPECT_THAT(log, testing::IsEmpty());
}

TEST_F(WholeRun, TheEnteredVolumesAreServed) {
    BuildCrossing();
    Schedule(120, 1800);
    Record();
    int through = 0, right = 0;
    for (const char* leg : {"NB", "SB", "EB", "WB"}) {
        through += Counted(300, leg).mExitedVehsNumber;
        right += Counted(300, leg, LN_RIGHT_TURN).mExitedVehsNumber;
    }
    EXPECT_EQ(+Counted(300, "NB").mIntvlStatInfoTimeCounted, 18000);
    EXPECT_NEAR(through, 800, 3 * std::sqrt(800)); // arrivals are random
    EXPECT_NEAR(right, 140, 3 * std::sqrt(140));

    const TIntvlStatInfo& cameByRightTurn =
        Link(5, "WB").mChangeDirectionsStatInfo[LN_RIGHT_TURN][LN_THRU]->GetInterval(-1);
    EXPECT_EQ(cameByRightTurn.mEnteredVehsNumber,
              Counted(300, "SB", LN_RIGHT_TURN).mExitedVehsNumber);
    EXPECT_NEAR(cameByRightTurn.mExitedVehsNumber, cameByRightTurn.mEnteredVehsNumber, 3);
}

// The same streets in either unit, driven slice by slice in turn, while the editor changes a
// network in feet.
TEST_F(WholeRun, NoSpoiltSettingsBreakIt) {
    BuildCrossing(OT_SIGNAL, ACTUATED_CONTROLLER_TYPE);
    Schedule(30, 30);
    scheduler.gVehicleTypes->SaveDriverVehicles();
    const std::string sound = FileContent(File(".sim"));
    constexpr const char* kSpoilt[] = {"0",     "-1",  "2147483647", "-2147483648",
                                       "1e300", "nan", "",           "x"};
    SimRandom dice;
    for (int round = 0; round < 12; ++round) {
        SCOPED_TRACE(round);
        std::istringstream lines(sound);
        std::string spoilt;
        for (std::string line; std::getline(lines, line); spoilt += line + '\n')
            if (const std::size_t equals = line.find('=');
                equals != line.npos && dice.Random(3) == 0)
                line.replace(equals + 1, line.npos, kSpoilt[dice.Random(std::size(kSpoilt))]);
        scheduler.SetForNoFile();
        for (const char* ending : {".hst", ".s3d"}) std::filesystem::remove(File(ending));
        PutFile(File(".sim"), spoilt);
        Open();
        log.clear();
        scheduler.mToRecord3d = true;
        scheduler.StartRecordMode();
        for (int slice = 0; slice < 130 && scheduler.IsSeedingOrRecording(); ++slice)
            scheduler.DoWork();
        SIM_Scene scene;
        scheduler.DrawScene(scene, 50, false);
        EXPECT_TRUE(scheduler.mFileIsReady);
        EXPECT_THAT(log, testing::Not(testing::Contains(testing::HasSubstr("Exception"))));
        scheduler.StopScheduler();
    }
}

TEST_F(WholeRun, AMetricNetworkRunsBesideOneInFeet) {
    const auto streets = [](int reach, int speed) {
        return [=](NetworkBuilder& builder, TCNetwork&) {
            builder.Signal(300, 0, 0);
            builder.Crossroads(300, reach, {.south = 2, .north = 4, .west = 5, .east = 3});
            for (const auto& [leg, end] : {std::pair{"NB", 4}, {"SB", 2}, {"EB", 3}, {"WB", 5}}) {
                builder.Leg(300, leg, {0, 0}, {1, 400}, {0, 70, true});
                builder.Approach(300, leg).mApproachSpeed =
                    builder.Approach(end, leg).mApproachSpeed = speed;
            }
            builder.Timing(300, PRETIMED_CONTROLLER_TYPE, 0, {{2, 32}, {4, 28}, {6, 32}, {8, 28}});
        };
    };
    SimulationRig metric, metricAlone;
    metric.Build(streets(3048, 48), true);
    metricAlone.OpenCopyOf(metric.File(".pon"));
    metricAlone.Schedule(60, 300);
    metricAlone.Record();

    Build(streets(1000, 30));
    IEditorHost host;
    ::TSNetwork edited(host);
    edited.LoadFile(File(".pon"));
    metric.Schedule(60, 300);
    metric.scheduler.StartRecordMode();
    Schedule(60, 300);
    Record([&] {
        metric.scheduler.DoWork();
        if (scheduler.NetworkTime() % 300 != 0) return;
        NetTrans edit(edited, false);
        edited.NetNode(300)->GetLG(2, LN_THRU)->SetData(scheduler.NetworkTime() % 1000, itVolume);
        edit.end();
    });
    metric.Finish();
    EXPECT_TRUE(FileContent(metric.File(".hst")) == FileContent(metricAlone.File(".hst")));

    const TIntvlStatInfo inFeet = NetworkTotal(scheduler),
                         inMetres = NetworkTotal(metric.scheduler);
    EXPECT_NEAR(inMetres.mIntvlDist / inMetres.mIntvlTime / (inFeet.mIntvlDist / inFeet.mIntvlTime),
                3.048, 0.3)
        << "speed";
    const auto milesAGallon = [](const TIntvlStatInfo& total, double mile) {
        return total.mIntvlDist / mile / (total.fuel / kFuelAGallon);
    };
    EXPECT_NEAR(milesAGallon(inFeet, 52800), 22, 7);
    EXPECT_NEAR(milesAGallon(inMetres, 160934), milesAGallon(inFeet, 52800), 3);
}

} // namespace quillon
