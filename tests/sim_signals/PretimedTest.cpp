#include "SignalTest.h"

namespace quillon {
namespace {

using Pretimed = SignalTest;

TEST_F(Pretimed, ShowsItsPlanToTheTick) {
    BuildSignal(PRETIMED_CONTROLLER_TYPE, [](NetworkBuilder&, TCTimePlan& plan) {
        plan.GetCPhaseObject(6)->mPhaseYellowTime = 42;
        plan.GetCPhaseObject(8)->mPhaseAllRedtime = 0;
    });
    TSignalController& controller = *Signal().mSignalController;
    Start(controller, 0);
    EXPECT_EQ(Shown(controller), "1G 5G");
    const Changes expected = {{50, "1Y 5Y"},  {85, "1R 5R"},  {100, "2G 6G"}, {403, "2G 6Y"},
                              {410, "2Y 6Y"}, {445, "2R 6R"}, {460, "3G 7G"}, {530, "3Y 7Y"},
                              {565, "3R 7R"}, {580, "4G 8G"}, {910, "4Y 8G"}, {925, "4Y 8Y"},
                              {945, "4R 8Y"}, {960, "1G 5G"}};
    EXPECT_EQ(Run(controller, 1000), expected);
}

TEST_F(Pretimed, WalkEndsInTimeForTheClearance) {
    BuildSignal(PRETIMED_CONTROLLER_TYPE, [](NetworkBuilder&, TCTimePlan& plan) {
        TCPhase& phase = *plan.GetCPhaseObject(2);
        phase.mIsPedestrianPhase = true;
        phase.mWalkTime = 70;
        phase.mFlashDontWalkTime = 130;
    });
    TSignalController& controller = *Signal().mSignalController;
    for (const auto& [time, walk] :
         {std::pair{99, false}, {100, true}, {280, true}, {281, false}}) {
        Start(controller, time);
        EXPECT_EQ(controller.ControllerPedestrianWalkSignal(2), walk) << time;
    }
    Start(controller, 200);
    TActStat state;
    Signal().GetSigStat(state);
    EXPECT_EQ(state.dirs[1].substr(0, 3), "NBT");
    EXPECT_EQ(std::tuple(state.pedItvl[1], state.pedTime10[1], state.forceOffs[1],
                         state.maxGreens[1], state.ind[3]),
              std::tuple(pedFlashingDontWalk, 100, 410, 310, INDICATION_BLANK_RED));
}

// The old timing runs on to its reference phases at 1100. The new one, of 80 s, has them at 25 s:
// at 1050 + 800.
TEST_F(Pretimed, ANewTimingDwellsInTheReferencePhases) {
    BuildSignal(PRETIMED_CONTROLLER_TYPE);
    TSignalController& controller = *Signal().mSignalController;
    Start(controller, 930);
    scheduler.bTimeData = true;
    Plan().SetTimePlan(Timing(25, {12, 30, 13, 25}));
    controller.BeginInterval(false);
    const Changes expected = {{945, "4R 8R"},  {960, "1G 5G"},  {1050, "1Y 5Y"}, {1085, "1R 5R"},
                              {1100, "2G 6G"}, {2100, "2Y 6Y"}, {2135, "2R 6R"}, {2150, "3G 7G"}};
    EXPECT_EQ(Run(controller, 1250), expected);
}

TEST_F(Pretimed, SignalsOfOnePlanShareOneClock) {
    Build([](NetworkBuilder& builder, TCNetwork&) {
        builder.Signal(7, 0, 0);
        builder.Signal(9, 0, 900);
        for (const auto& [id, x, y] :
             {std::array{1, 0, -900}, {2, 0, 1800}, {3, 900, 0}, {4, 900, 900}})
            builder.External(id, x, y);
        builder.Street("Main", 30, {1, 7, 9, 2});
        builder.Street("First", 30, {7, 3});
        builder.Street("Second", 30, {9, 4});
        builder.Connect();
        builder.Timing(7, PRETIMED_CONTROLLER_TYPE, 0, {{2, 32}, {4, 28}, {6, 32}, {8, 28}});
        builder.ShareController({7, 9});
    });
    const auto controller = [this](int node) {
        return static_cast<TSignalized*>(scheduler.Node(node))->mSignalController;
    };
    scheduler.SetNetworkTime(0);
    scheduler.UpdateNodesToNetworkTime();
    for (int tick = 0; tick < 7; ++tick) scheduler.SimulateTick();
    EXPECT_EQ(controller(7), controller(9));
    EXPECT_EQ(controller(9)->mControllerCycleTime, 7);
}

// The northbound left turn has its arrow in phase 5 and may go on in phase 2; the right turn shares
// the through lane.
TEST_F(Pretimed, MovementsSeeTheLampsOfTheirPhases) {
    BuildSignal(PRETIMED_CONTROLLER_TYPE);
    const int leg = NetworkBuilder::Slot("NB");
    const struct {
        int time;
        SIM_TrafficSignalEnum left, through, right;
        int throughSince;
    } moments[] = {
        {20, PROT_GREEN_TRAFFIC_SIGNAL, PROT_RED_TRAFFIC_SIGNAL, PERM_RED_TRAFFIC_SIGNAL, 20},
        {60, PROT_YELLOW_TRAFFIC_SIGNAL, PROT_RED_TRAFFIC_SIGNAL, PERM_RED_TRAFFIC_SIGNAL, 60},
        {117, PERM_GREEN_TRAFFIC_SIGNAL, PROT_GREEN_TRAFFIC_SIGNAL, PERM_GREEN_TRAFFIC_SIGNAL, 17},
        {410, PERM_YELLOW_TRAFFIC_SIGNAL, PROT_YELLOW_TRAFFIC_SIGNAL, PERM_YELLOW_TRAFFIC_SIGNAL,
         0},
        {700, PROT_RED_TRAFFIC_SIGNAL, PROT_RED_TRAFFIC_SIGNAL, PERM_RED_TRAFFIC_SIGNAL, 255}};
    scheduler.SetNetworkTime(0);
    scheduler.UpdateNodesToNetworkTime();
    for (const auto& moment : moments) {
        for (; scheduler.NetworkTime() < moment.time; scheduler.IncreaseNetworkTime(1))
            Signal().IncrementNodeTime();
        const auto& seen = Signal().drawn.mNodeTrafficSignals[leg];
        EXPECT_EQ(std::tuple(seen[LN_LEFT_TURN], seen[LN_THRU], seen[LN_RIGHT_TURN],
                             Signal().drawn.mNodeSignalsDuration[leg][LN_THRU]),
                  std::tuple(moment.left, moment.through, moment.right, moment.throughSince))
            << moment.time;
    }
}

} // namespace
} // namespace quillon
