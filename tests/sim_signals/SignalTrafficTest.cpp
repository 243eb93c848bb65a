#include "SignalTest.h"
#include "SimVehTypesUnit.h"

namespace quillon {
namespace {

// Watches the northbound vehicles as they pass their stop bar.
class SignalTraffic : public SignalTest {
protected:
    struct Passing {
        DirectionEnum movement;
        SIM_TrafficSignalEnum signal; // when it was approved for the last time
        int since, driver;
        double speed;
    };
    std::vector<Passing> Watch(int seconds) {
        Schedule(1, 1);
        scheduler.SetNetworkTime(0);
        scheduler.UpdateNodesToNetworkTime();
        scheduler.BeginSchedulerSimulationInterval(true);
        const TLink& link = Link(kNode, "NB");
        std::map<int, Passing> approved;
        std::vector<Passing> passed;
        for (int tick = 0; tick < 10 * seconds; ++tick) {
            std::map<int, Passing> before;
            for (const TVehicle* veh = link.FirstSortedVeh(); veh; veh = veh->mNextVeh)
                before[veh->mVehicleId] = {.movement = veh->mRoute.mDirections[1],
                                           .driver = veh->mDriverType,
                                           .speed = veh->mVehSpeed};
            scheduler.SimulateTick();
            for (auto& [id, one] : before) {
                const TVehicle& veh = *scheduler.GetNetworkVehicle(id);
                const bool gone = veh.mNodeId != kNode;
                one.signal = Signal().drawn.mNodeTrafficSignals[2][one.movement];
                one.since = Signal().drawn.mNodeSignalsDuration[2][one.movement];
                if (gone || veh.RouteStepIsApproved(1)) approved.try_emplace(id, one);
                if (gone) passed.push_back(approved[id]);
                if (gone || !(veh.RouteStepIsApproved(1) || veh.RouteStepIsCondApproved(1)))
                    approved.erase(id);
            }
        }
        return passed;
    }
};

// With the through lanes' green, or with an arrow beside the left turns of the side street
TEST_F(SignalTraffic, VehiclesReactToGreenAndTurnOnRedOnlyAfterAStop) {
    for (const bool arrow : {false, true}) {
        BuildSignal(PRETIMED_CONTROLLER_TYPE, [=](NetworkBuilder& builder, TCTimePlan&) {
            builder.Leg(kNode, "NB", {1, 60}, {1, 200}, {1, 250});
            const SIM_PhaseIdsBlock own{{{arrow ? 3 : 2}}}, none{};
            builder.Approach(kNode, "NB")
                .GetLaneGroup(LN_RIGHT_TURN)
                ->SetPhases(arrow ? own : none, arrow ? none : own, false);
        });
        int through = 0, onRed = 0;
        for (const Passing& one : Watch(900)) {
            if (kGreenSignals.Has(one.signal))
                EXPECT_GE(one.since, scheduler.gVehicleTypes->mDriverTypes[one.driver].greenReact);
            if (one.movement == LN_THRU) EXPECT_EQ(one.signal, PROT_GREEN_TRAFFIC_SIGNAL);
            const bool turnsOnRed =
                one.movement == LN_RIGHT_TURN && one.signal == PERM_RED_TRAFFIC_SIGNAL;
            if (turnsOnRed) EXPECT_EQ(one.speed, 0);
            through += one.movement == LN_THRU;
            onRed += turnsOnRed;
        }
        EXPECT_GT(through, 30);
        EXPECT_GT(onRed, 15) << arrow;
    }
}

// Against a queue that never clears, a permitted left turn has only the end of each green.
TEST_F(SignalTraffic, PermittedLeftTurnsLeaveAtTheEndOfGreen) {
    BuildSignal(PRETIMED_CONTROLLER_TYPE, [](NetworkBuilder& builder, TCTimePlan&) {
        builder.Leg(kNode, "NB", {1, 200}, {1, 50}, {0, 0, true});
        builder.Leg(kNode, "SB", {1, 0}, {1, 1100}, {0, 0, true});
        builder.Approach(kNode, "NB").GetLaneGroup(LN_LEFT_TURN)->SetPhases({}, {{{2}}}, false);
    });
    int sneakers = 0, inGreen = 0;
    for (const Passing& one : Watch(1000)) {
        if (one.movement != LN_LEFT_TURN) continue;
        ++(one.signal == PERM_GREEN_TRAFFIC_SIGNAL ? inGreen : sneakers);
        if (one.signal == PERM_RED_TRAFFIC_SIGNAL) EXPECT_LE(one.since, 9);
    }
    EXPECT_GE(sneakers, 9); // of 14 greens
    EXPECT_LE(sneakers, 20);
    EXPECT_LT(inGreen, sneakers);
}

TEST_F(SignalTraffic, TrafficActuatesACoordinatedSignalAndPlaybackShowsTheSame) {
    BuildSignal(ACT_COORDINATED_CONTROLLER_TYPE, [](NetworkBuilder& builder, TCTimePlan&) {
        builder.Leg(kNode, "EB", {1, 15}, {1, 120}, {0, 20, true});
        builder.Leg(kNode, "WB", {1, 350}, {1, 100}, {0, 20, true});
    });
    Schedule(120, 1000);
    std::map<int, std::string> live;
    Record([&] { live[scheduler.NetworkTime()] = Shown(*Signal().mSignalController); });

    const SIM_ActStatisticsIntvl total = Signal().mActuatedController->stats.GetInterval(-1);
    EXPECT_EQ(std::pair(total.numCycles, total.avgCycles), std::pair(9, 1000));
    EXPECT_GT(total.phaseStats[2].averageGreen, 310); // with what the others leave
    EXPECT_GE(total.phaseStats[3].maxOuts, 8);        // westbound left, overloaded
    EXPECT_GE(total.phaseStats[7].skipped, 3);        // eastbound left, hardly any
    EXPECT_LT(total.phaseStats[4].maxOuts, total.phaseStats[4].terminations); // gaps out
    for (int time = kSeven + 9000; time > kSeven; time -= 385) {
        scheduler.SeekHistory(time);
        EXPECT_EQ(Shown(*Signal().mSignalController), live.at(time));
    }
}

// 150 ft before the stop bar, and the next vehicle comes after a minute and a half.
TEST_F(SignalTraffic, WhoHasDrivenOffALoneAdvanceDetectorIsServed) {
    BuildSignal(ACTUATED_CONTROLLER_TYPE, [](NetworkBuilder& builder, TCTimePlan& plan) {
        for (const char* leg : {"NB", "SB", "WB"})
            builder.Leg(kNode, leg, {1, 0}, {1, 20}, {0, 0, true});
        builder.Leg(kNode, "EB", {1, 0}, {1, 40}, {0, 0, true});
        for (const int phase : {2, 6}) plan.GetCPhaseObject(phase)->mPhaseRecall = MIN_RECALL;
        TCLaneGroup& through = *builder.Approach(kNode, "EB").GetLaneGroup(LN_THRU);
        through.mDetectsNumber = 1;
        through.mLaneGroupDetects[0] = {
            .mDetectorPosition = 150, .mDetectorSize = 6, .mDetectorType = 3};
    });
    Schedule(60, 3600);
    Record();
    const TIntvlStatInfo& counted = Counted(kNode, "EB");
    EXPECT_GT(counted.mServedVehsNumber, 20);
    EXPECT_LT(counted.mIntvlStopDelay / counted.mServedVehsNumber, 250);
}

TEST_F(SignalTraffic, ARunChangesItsPlanByTheTimingFileAndCanBeRepeated) {
    BuildSignal(ACT_COORDINATED_CONTROLLER_TYPE);
    PutFile(folder / "Timing.csv", "PLANID,INTID,S1,S2,S3,S4,S5,S6,S7,S8,CL,OFF,LD,REF\n"
                                   "EARLY,300,12,30,13,25,12,30,13,25,80,0,1357,26\nPEAK,300,15,35,"
                                   "15,25,15,35,15,25,90,41,1457,26\n");
    scheduler.bTimeData = true;
    scheduler.mScheduledIntervals[0].PlanID = "early";
    scheduler.mScheduledIntervals[1].PlanID = "peak";
    Schedule(100, 600);
    std::string histories[2];
    for (std::string& history : histories) {
        Record();
        history = FileContent(scheduler.mHistoryManager.HistoryFileName()).substr(64);
    }
    EXPECT_TRUE(histories[0] == histories[1]);
    const TActuatedController& controller = *Signal().mActuatedController;
    EXPECT_FALSE(controller.bTransitioning);
    EXPECT_EQ(controller.mSignalControllerCycle, 900);
    EXPECT_EQ(controller.stats.GetInterval(1).phaseStats[4].maxGreen, 200)
        << "not the transition's";
    scheduler.SeekHistory(kSeven + 5 * 900 + 410 + 305); // the clock is 0 at seven
    EXPECT_EQ(Shown(controller), "2Y 6Y");
    EXPECT_THAT(log, testing::IsEmpty());
}

} // namespace
} // namespace quillon
