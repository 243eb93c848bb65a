#include "SignalTest.h"
#include <random>
#include <set>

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

// The old timing runs on to its reference phases at 1100. The new one, of 80 s, has them from 25 s
// to 55 s of its cycle, or from 45 s to 75 s: at 1050, or at 1250.
TEST_F(Pretimed, ANewTimingIsTakenOverInTheReferencePhases) {
    BuildSignal(PRETIMED_CONTROLLER_TYPE);
    TSignalController& controller = *Signal().mSignalController;
    scheduler.bTimeData = true;
    for (const auto& [offset, end] : {std::pair{25, 1300}, {45, 1500}}) {
        Start(controller, 930);
        Plan().SetTimePlan(Timing(offset, {12, 30, 13, 25}));
        controller.BeginInterval(false);
        const Changes expected = {{945, "4R 8R"},      {960, "1G 5G"},     {1050, "1Y 5Y"},
                                  {1085, "1R 5R"},     {1100, "2G 6G"},    {end, "2Y 6Y"},
                                  {end + 35, "2R 6R"}, {end + 50, "3G 7G"}};
        EXPECT_EQ(Run(controller, end + 50 - 930), expected);
        Plan().RestoreBack();
    }
}

// Timings follow one another at any moment, with other splits, orders and offsets. One that comes
// as the signals still wait for the one before makes them wait anew.
TEST_F(Pretimed, NoChangeOfTimingCutsAClearanceOrStarvesASideStreet) {
    BuildSignal(PRETIMED_CONTROLLER_TYPE);
    TSignalController& controller = *Signal().mSignalController;
    scheduler.bTimeData = true;
    std::mt19937 dice(5);
    const std::vector<int> references[] = {{2, 6}, {2}, {6}};
    for (int round = 0; round < 21; ++round) {
        Plan().RestoreBack();
        Plan().SetRefPhases(references[round % 3]);
        Start(controller, 0);
        ByPhase<int> former{}, since{};
        former.fill(INDICATION_BLANK_RED);
        int longestCycle = 1000;
        for (int tick = 1, change = 0; tick < 8000; ++tick) {
            if (tick == change || tick == 500) {
                const int left = 12 + int(dice() % 8), otherLeft = 12 + int(dice() % 8),
                          through = 22 + int(dice() % 20);
                TimePlanInput next = Timing(int(dice() % 60), {left, through, 12, 25});
                next.splits[5] = 10 * otherLeft;
                next.splits[6] = 10 * (left + through - otherLeft);
                next.leads = {};
                for (const int left : {1, 3, 5, 7}) next.leads[left + int(dice() % 2)] = true;
                Plan().SetTimePlan(next);
                controller.BeginInterval(false);
                longestCycle = std::max(longestCycle, next.cycle);
                change = tick + 600 + int(dice() % 3000);
            }
            Tick(controller);
            std::set<int> barriers;
            for (int id = 1; id <= 8; ++id) {
                int duration = 0;
                bool isNext = false;
                const int shown = controller.GetIndicationForLights(id, duration, isNext),
                          lasted = tick - since[id];
                if (shown <= INDICATION_YELLOW) barriers.insert(Plan().mTimePlanBarriers[id]);
                if (shown == former[id] && lasted <= 3 * longestCycle) continue;
                SCOPED_TRACE(testing::Message()
                             << "round " << round << ", tick " << tick << ", phase " << id);
                ASSERT_TRUE(shown == INDICATION_GREEN || lasted <= 3 * longestCycle);
                if (former[id] == INDICATION_GREEN)
                    ASSERT_TRUE(shown == INDICATION_YELLOW && lasted >= 60);
                if (former[id] == INDICATION_YELLOW)
                    ASSERT_TRUE(shown == INDICATION_RED && lasted == 35);
                if (former[id] == INDICATION_RED) ASSERT_GE(lasted, 15);
                former[id] = shown;
                since[id] = tick > 1 ? tick : -1000; // it began before
            }
            ASSERT_LE(barriers.size(), 1u) << Shown(controller);
        }
    }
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

// Phase 3 follows 4 after 30 s. Who has had his green in 8 stays green if that lasts until then.
TEST_F(Pretimed, AMovementOfTwoRingsSeesYellowUnlessTheSecondPhaseTakesOver) {
    const int leg = NetworkBuilder::Slot("WB");
    for (const auto control : {PRETIMED_CONTROLLER_TYPE, ACT_COORDINATED_CONTROLLER_TYPE})
        for (const int split : {26, 28, 29, 30, 31, 34, 37}) {
            BuildSignal(
                control,
                [](NetworkBuilder& builder, TCTimePlan& plan) {
                    builder.Approach(kNode, "WB")
                        .GetLaneGroup(LN_THRU)
                        ->SetPhases({{{8, 3, 0, 0}}}, {}, false);
                    for (int id = 1; id <= 8; ++id)
                        plan.GetCPhaseObject(id)->mPhaseRecall = MAX_RECALL;
                },
                {{1, 14}, {2, 36}, {3, 20}, {4, 30}, {5, 14}, {6, 36}, {7, 50 - split}, {8, split}},
                {3, 7});
            scheduler.SetNetworkTime(0);
            scheduler.UpdateNodesToNetworkTime();
            std::vector<SIM_TrafficSignalEnum> seen;
            for (int tick = 0; tick < 2000; ++tick, scheduler.IncreaseNetworkTime(1)) {
                Signal().IncrementNodeTime();
                const auto now = Signal().drawn.mNodeTrafficSignals[leg][LN_THRU];
                if (tick >= 1000 && (seen.empty() || seen.back() != now)) seen.push_back(now);
            }
            constexpr auto kRed = PROT_RED_TRAFFIC_SIGNAL, kGreen = PROT_GREEN_TRAFFIC_SIGNAL,
                           kYellow = PROT_YELLOW_TRAFFIC_SIGNAL;
            std::vector expected{kRed, kGreen, kYellow, kRed};
            if (split < 30) expected.insert(expected.end(), {kGreen, kYellow, kRed});
            EXPECT_EQ(seen, expected) << control << ' ' << split;
        }
}

} // namespace
} // namespace quillon
