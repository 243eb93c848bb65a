#include "SignalTest.h"
#include <random>
#include <sstream>

namespace quillon {
namespace {

// Its detectors are occupied as the test says.
class ScriptedController : public TActuatedController {
public:
    using TActuatedController::TActuatedController;

    void Occupy(int phase, int from, int to, DetectorRecord detector = {.mDetectorType = 3},
                int switchPhase = 0) {
        LaneDetectInfo lane{.mDetectorExtendPhases = {{{phase}}},
                            .mDetectorSwitchPhase = switchPhase,
                            .mDetectorsNumber = 1};
        lane.mDetectors[0] = detector;
        script.push_back({lane, from, to});
    }
    void UpdateControlDetectors() override {
        TActuatedController::UpdateControlDetectors();
        const int now = sim.gSimTerrain.NetworkTime();
        for (const auto& [lane, from, to] : script)
            if (now >= from && now <= to && !CallsPlaced(lane)) PlaceDetectorCall(lane, 0);
        for (int phase = 1; phase <= 8; ++phase)
            if (occupied & PhaseBit(phase)) mActPhases[phase].PlaceCall(0);
    }

    uint32_t occupied = 0;

private:
    struct Occupation {
        LaneDetectInfo lane;
        int from, to;
    };
    std::vector<Occupation> script;
};

constexpr int kForEver = 1'000'000;

class Actuated : public SignalTest {
protected:
    // At 100, as phases 2 and 6 begin
    ScriptedController& Make(SIM_ControlTypeEnum control, const Change& change = {}) {
        BuildSignal(control, change);
        made = std::make_unique<ScriptedController>(scheduler.context, *net.NetNode(kNode));
        Start(*made, 100);
        return *made;
    }
    std::unique_ptr<ScriptedController> made;
};

TEST_F(Actuated, PhasesGapOutMaxOutAndAreSkipped) {
    ScriptedController& signal = Make(ACTUATED_CONTROLLER_TYPE);
    signal.Occupy(2, 100, 190); // gaps out 2.5 s later, and 6 waits for it
    signal.Occupy(4, 150, 900); // 3 is skipped; 4 has its 33 s
    signal.Occupy(7, 150, 250); // its call has gone when its turn comes
    signal.Occupy(8, 150, 270); // its minimum, but it stays to the barrier
    signal.Occupy(1, 500, 650); // its minimum, alone
    const Changes expected = {{215, "2Y 6Y"}, {250, "2R 6R"}, {265, "4G 8G"}, {595, "4Y 8Y"},
                              {630, "4R 8R"}, {645, "1G"},    {705, "1Y"},    {740, "1R"},
                              {755, "4G"},    {925, "4Y"},    {960, "4R"},    {975, ""}};
    EXPECT_EQ(Run(signal, 1000), expected);
    EXPECT_EQ(signal.mCurrentBarrier, 0);
}

TEST_F(Actuated, ARecalledGreenRestsUntilAnotherCallsAndDualEntryFillsTheOtherRing) {
    ScriptedController& signal = Make(SEMI_CONTROLLER_TYPE, [](NetworkBuilder&, TCTimePlan& plan) {
        for (const int phase : {2, 6}) plan.GetCPhaseObject(phase)->mPhaseRecall = MIN_RECALL;
        plan.GetCPhaseObject(8)->mPhaseDualEntry = true;
    });
    signal.Occupy(4, 2000, 2060);
    signal.Occupy(1, 3000, 3060); // comes round again while 6 stays green
    const Changes expected = {{2000, "2Y 6Y"}, {2035, "2R 6R"}, {2050, "4G 8G"}, {2110, "4Y 8Y"},
                              {2145, "4R 8R"}, {2160, "2G 6G"}, {3000, "2Y 6G"}, {3035, "2R 6G"},
                              {3050, "1G 6G"}, {3110, "1Y 6G"}, {3145, "1R 6G"}, {3160, "2G 6G"}};
    EXPECT_EQ(Run(signal, 4000), expected);
}

// A vehicle every 3 s. From 8 s of green on, the gap of 5 s falls by 3 s within 12 s: to 3 s after
// 16 s.
TEST_F(Actuated, TheGapShrinksAsTheGreenGoesOn) {
    ScriptedController& signal =
        Make(ACTUATED_CONTROLLER_TYPE, [](NetworkBuilder&, TCTimePlan& plan) {
            TCPhase& phase = *plan.GetCPhaseObject(2);
            phase.mVehicleExtension10 = 50;
            phase.mMinimumGap10 = 20;
            phase.mTimeBeforeReduce = 80;
            phase.mTimeToReduce = 120;
        });
    for (int time = 130; time < 600; time += 30) signal.Occupy(2, time, time);
    EXPECT_EQ(Run(signal, 300).at(0), std::pair(280 + 25, std::string("2Y 6Y")));
}

TEST_F(Actuated, DetectorsDelayExtendFallSilentAndSwitch) {
    const struct {
        const char* what;
        int phase;
        DetectorRecord detector;
        int switchPhase, yellow;
    } cases[] = {
        {"plain", 2, {.mDetectorType = 3}, 0, 225},
        {"calls only", 2, {.mDetectorType = 1}, 0, 160},
        {"queue", 2, {.mDetectorType = 3, .queue = 70}, 0, 195},
        {"switch", 5, {.mDetectorType = 3}, 2, 225},
    };
    ScriptedController& first = Make(ACTUATED_CONTROLLER_TYPE);
    for (const auto& one : cases) {
        ScriptedController signal(scheduler.context, *net.NetNode(kNode));
        Start(signal, 100);
        signal.Occupy(one.phase, 100, 200, one.detector, one.switchPhase);
        EXPECT_EQ(Run(signal, 200).at(0), std::pair(one.yellow, std::string("2Y 6Y"))) << one.what;
    }

    Start(first, 100);
    Run(first, 200); // to rest
    LaneDetectInfo lane{.mDetectorExtendPhases = {{{4}}}, .mDetectorsNumber = 1};
    lane.mDetectors[0] = {.mDetectorType = 3, .mDetectorExtendTicks = 12, .Delay = 40};
    TActPhase& phase = first.mActPhases[4];
    std::vector<int> calling;
    for (int tick = 1; tick <= 120;
         ++tick) { // one who turns on red within 3 s, then one who stays for 5 s
        phase.UpdatePhaseState();
        if (tick <= 30 || (tick > 50 && tick <= 100)) first.PlaceDetectorCall(lane, 0);
        phase.CountCallTimers();
        if (phase.IsPhaseCalling()) calling.push_back(tick);
    }
    EXPECT_EQ(std::pair(calling.at(0), calling.back()), std::pair(91, 111));
}

TEST_F(Actuated, APedestrianHoldsTheGreenBeyondItsMaximum) {
    ScriptedController& signal =
        Make(ACTUATED_CONTROLLER_TYPE, [](NetworkBuilder&, TCTimePlan& plan) {
            TCPhase& phase = *plan.GetCPhaseObject(4);
            phase.mIsPedestrianPhase = true;
            phase.mWalkTime = 70;
            phase.mFlashDontWalkTime = 290;
        });
    signal.PedCall(4);
    Run(signal, 180);
    EXPECT_EQ(Shown(signal), "4G"); // since 210
    EXPECT_TRUE(signal.ControllerPedestrianWalkSignal(4));
    Tick(signal);
    EXPECT_FALSE(signal.ControllerPedestrianWalkSignal(4));
    EXPECT_EQ(Run(signal, 400), (Changes{{570, "4Y"}, {605, "4R"}, {620, ""}}));
}

TEST_F(Actuated, CoordinatedPhasesYieldOnlyAtTheirPointAndGetWhatIsLeft) {
    ScriptedController& signal = Make(ACT_COORDINATED_CONTROLLER_TYPE);
    signal.Occupy(4, 420, 1500); // just too late for this cycle
    signal.Occupy(3, 2000, kForEver);
    signal.Occupy(4, 2000, kForEver);
    const Changes expected = {{1410, "2Y 6Y"}, {1445, "2R 6R"}, {1460, "4G"},    {1525, "4Y"},
                              {1560, "4R"},    {1575, "2G 6G"}, {2410, "2Y 6Y"}, {2445, "2R 6R"},
                              {2460, "3G"},    {2530, "3Y"},    {2565, "3R"},    {2580, "4G"},
                              {2910, "4Y"},    {2945, "4R"},    {2960, "2G 6G"}};
    EXPECT_EQ(Run(signal, 3000), expected);
}

// Then the green ends for the side street, whoever comes to the curb behind him.
TEST_F(Actuated, WhoPressesTheButtonBesideARestingGreenWalksAtOnce) {
    constexpr int kWalk = 70, kClearance = 130, kPressed = 2000;
    for (const SIM_RecallTypeEnum recall : {MIN_RECALL, PED_RECALL}) {
        ScriptedController& signal =
            Make(ACTUATED_CONTROLLER_TYPE, [&](NetworkBuilder&, TCTimePlan& plan) {
                TCPhase& phase = *plan.GetCPhaseObject(2);
                phase.mPhaseRecall = recall;
                phase.mIsPedestrianPhase = true;
                phase.mWalkTime = kWalk;
                phase.mFlashDontWalkTime = kClearance;
            });
        Run(signal, kPressed - 100);
        EXPECT_FALSE(signal.ControllerPedestrianWalkSignal(2));
        signal.PedCall(2);
        Tick(signal);
        EXPECT_TRUE(signal.ControllerPedestrianWalkSignal(2)) << recall;
        signal.Occupy(2, kPressed, kForEver);
        signal.Occupy(4, kPressed + 10, kForEver);
        Changes changes;
        for (int tick = 0; tick < 300; ++tick) {
            signal.PedCall(2);
            for (const auto& change : Run(signal, 1)) changes.push_back(change);
        }
        ASSERT_FALSE(changes.empty()) << recall;
        EXPECT_EQ(changes[0], std::pair(kPressed + kWalk + kClearance, std::string("2Y 6Y")))
            << recall;
    }
}

// 6 rests beside the only reference phase, and nobody comes from the side streets.
TEST_F(Actuated, WhoPressesTheButtonOfACoordinatedSignalWalksWithinACycle) {
    constexpr int kCycle = 1000, kStart = 100;
    ScriptedController& signal =
        Make(ACT_COORDINATED_CONTROLLER_TYPE, [](NetworkBuilder&, TCTimePlan& plan) {
            plan.SetRefPhases(std::array{2});
            for (const int id : {2, 6}) {
                TCPhase& phase = *plan.GetCPhaseObject(id);
                phase.mPhaseRecall = MIN_RECALL;
                phase.mIsPedestrianPhase = true;
                phase.mWalkTime = 70;
                phase.mFlashDontWalkTime = 130;
            }
        });
    const auto walksAfter = [&](int id) {
        int ticks = 0;
        do {
            signal.PedCall(id);
            Tick(signal);
        } while (++ticks < 3 * kCycle && !signal.ControllerPedestrianWalkSignal(id));
        return ticks;
    };
    for (const int id : {2, 6}) {
        Start(signal, kStart);
        Run(signal, kCycle + 300);
        EXPECT_NEAR(walksAfter(id), kCycle - 300, 1) << id;
    }

    // A new timing is in step only once somebody else has been served.
    Run(signal, 300);
    scheduler.bTimeData = true;
    Plan().SetTimePlan(Timing(50, {15, 45, 16, 44}));
    signal.BeginInterval(false);
    Run(signal, 300);
    ASSERT_TRUE(signal.bTransitioning);
    for (const int id : {2, 6}) EXPECT_EQ(walksAfter(id), 1) << id;
}

// The longer one lasts beyond the moment at which 1 and 5 would have to end.
TEST_F(Actuated, APedestrianServiceBeyondItsSplitCostsTheSideStreetsNoCycle) {
    constexpr int kCycle = 900, kCycles = 24;
    const struct {
        int button, clearance, pressed;
        bool lagging = false;
        int sooner = 0; // by which 2 clears
        bool floats = false;
    } cases[] = {{4, 200, 1},
                 {4, 200, 2},
                 {4, 200, 5},
                 {4, 270, 1},
                 {4, 270, 2},
                 {2, 270, 1},
                 {2, 270, 1, true},
                 {4, 270, 1, false, 10},
                 {4, 270, 1, false, 0, true}};
    for (const auto& one : cases) {
        BuildSignal(
            ACT_COORDINATED_CONTROLLER_TYPE,
            [&](NetworkBuilder&, TCTimePlan& plan) {
                plan.GetCPhaseObject(2)->mPhaseAllRedtime -= one.sooner;
                for (int id = 1; id <= 8; ++id)
                    plan.GetCPhaseObject(id)->mPhaseInhibitMax = !one.floats;
                for (const int id : {one.button, one.button + 4}) {
                    TCPhase& phase = *plan.GetCPhaseObject(id);
                    phase.mIsPedestrianPhase = true;
                    phase.mWalkTime = 70;
                    phase.mFlashDontWalkTime = int16_t(one.clearance);
                }
            },
            {{1, 15}, {2, 35}, {3, 15}, {4, 25}, {5, 15}, {6, 35}, {7, 15}, {8, 25}},
            one.lagging ? std::vector{1, 5} : std::vector<int>{});
        ScriptedController signal(scheduler.context, *net.NetNode(kNode));
        Start(signal, 100);
        signal.occupied = 0xFF;
        ByPhase<int> greens{};
        for (int tick = 0; tick < kCycles * kCycle; ++tick) {
            if (tick % (one.pressed * kCycle) == 0) signal.PedCall(one.button);
            ByPhase<bool> before{};
            for (int id = 1; id <= 8; ++id) before[id] = signal.mActPhases[id].IsGreen();
            Tick(signal);
            for (int id = 1; id <= 8; ++id)
                greens[id] += !before[id] && signal.mActPhases[id].IsGreen();
        }
        for (int id = 1; id <= 8; ++id)
            EXPECT_NEAR(greens[id], kCycles, 1) << id << " in case " << &one - cases;
    }
}

// 2 comes up a second before its force-off point; 6 takes a second longer to clear.
TEST_F(Actuated, AGreenLastsBesideTheMinimumOfALateOne) {
    ScriptedController& signal =
        Make(ACT_COORDINATED_CONTROLLER_TYPE, [](NetworkBuilder&, TCTimePlan& plan) {
            plan.SetRefPhases(std::array{2});
            plan.GetCPhaseObject(2)->mPhaseRecall = MIN_RECALL;
            plan.GetCPhaseObject(2)->mPhaseMinGreen = 100;
            plan.GetCPhaseObject(6)->mPhaseAllRedtime = 25;
        });
    Start(signal, 399);
    signal.mActPhases[2].StartActPhase();
    signal.Occupy(4, 399, kForEver);
    EXPECT_EQ(Run(signal, 120), (Changes{{499, "2G 6Y"}, {509, "2Y 6Y"}}));
}

// The side street soon gaps out, so that 1 and 5 begin long before their time.
TEST_F(Actuated, AnEarlyLeftTurnLastsToItsForceOff) {
    for (const eYieldPoint yield : {ypSingle, ypFlexible, ypLate}) {
        ScriptedController& signal =
            Make(ACT_COORDINATED_CONTROLLER_TYPE,
                 [&](NetworkBuilder&, TCTimePlan& plan) { plan.YieldPoint = yield; });
        for (const int id : {1, 5}) signal.Occupy(id, 100, kForEver);
        for (const int id : {4, 8}) signal.Occupy(id, 100, 470);
        const Changes expected = {{410, "2Y 6Y"}, {445, "2R 6R"}, {460, "4G 8G"}, {520, "4Y 8Y"},
                                  {555, "4R 8R"}, {570, "1G 5G"}, {1050, "1Y 5Y"}};
        EXPECT_EQ(Run(signal, 960), expected) << int{yield};
    }
}

// 2 gaps out and makes way for 3 whenever that calls, so it must for 1 as well.
TEST_F(Actuated, ALaggingLeftTurnIsServedBehindTheOnlyReferencePhase) {
    constexpr int kCycle = 900, kCycles = 40;
    for (const eYieldPoint yield : {ypSingle, ypFlexible, ypLate}) {
        BuildSignal(ACT_COORDINATED_CONTROLLER_TYPE,
                    [&](NetworkBuilder&, TCTimePlan& plan) {
                        plan.SetRefPhases(std::array{2});
                        plan.GetCPhaseObject(2)->mPhaseRecall = MIN_RECALL;
                        plan.YieldPoint = yield;
                    },
                    {{1, 15}, {2, 35}, {3, 15}, {4, 25}, {5, 15}, {6, 35}, {7, 15}, {8, 25}}, {1});
        ScriptedController signal(scheduler.context, *net.NetNode(kNode));
        Start(signal, 100);
        std::mt19937 dice(3);
        for (int tick = 0, waiting = 0; tick < kCycles * kCycle; ++tick) {
            for (const int id : {1, 3, 4, 6, 8}) { // vehicles stay until they have their green
                if (dice() % 250 == 0) signal.occupied |= PhaseBit(id);
                if (signal.mActPhases[id].IsGreen() && dice() % 40 == 0)
                    signal.occupied &= ~PhaseBit(id);
            }
            Tick(signal);
            const bool waits = (signal.occupied & PhaseBit(1)) && !signal.mActPhases[1].IsGreen();
            waiting = waits ? waiting + 1 : 0;
            ASSERT_LT(waiting, 2 * kCycle) << int{yield} << ", tick " << tick;
        }
    }
}

// Phases 2 and 6 have rested in green since the cycle before; 1 lags, so 2 ends before 6.
TEST_F(Actuated, ACoordinatedPhaseKeepsItsSplitAfterAQuietCycle) {
    BuildSignal(ACT_COORDINATED_CONTROLLER_TYPE, {},
                {{1, 14}, {2, 36}, {3, 12}, {4, 38}, {5, 14}, {6, 36}, {7, 12}, {8, 38}}, {1});
    ScriptedController signal(scheduler.context, *net.NetNode(kNode));
    Start(signal, 100);
    signal.Occupy(5, 1700, kForEver);
    signal.Occupy(1, 1950, 2350);
    signal.Occupy(3, 2200, 2500);
    const Changes expected = {{2270, "2Y 6G"}, {2305, "2R 6G"}, {2320, "1G 6G"},
                              {2410, "1Y 6Y"}, {2445, "1R 6R"}, {2460, "3G"}};
    EXPECT_EQ(Run(signal, 2400), expected);
}

// 2 clears a tenth of a second sooner than 6, which has nobody behind it, and 3 calls beyond the
// barrier.
TEST_F(Actuated, AGreenLastsBesideALaggingPhaseWhoeverClearsSooner) {
    BuildSignal(
        ACT_COORDINATED_CONTROLLER_TYPE,
        [](NetworkBuilder&, TCTimePlan& plan) { plan.GetCPhaseObject(6)->mPhaseAllRedtime = 16; },
        {{1, 25}, {2, 25}, {3, 15}, {4, 25}, {5, 25}, {6, 25}, {7, 15}, {8, 25}}, {1, 5});
    ScriptedController signal(scheduler.context, *net.NetNode(kNode));
    Start(signal, 100);
    signal.occupied = PhaseBit(1) | PhaseBit(3);
    const Changes expected = {{300, "2Y 6G"}, {335, "2R 6G"}, {350, "1G 6G"}, {549, "1G 6Y"},
                              {550, "1Y 6Y"}, {584, "1Y 6R"}, {585, "1R 6R"}, {600, "3G"}};
    EXPECT_EQ(Run(signal, 500), expected);
}

// Whatever is called: never two barriers at once, no green cut short, no clearance left out, nobody
// forgotten, and under coordination the reference phases green whenever they are due, and no ring
// of theirs idle beside another's green.
TEST_F(Actuated, NoCallsMakeItUnsafeOrForgetful) {
    Make(ACTUATED_CONTROLLER_TYPE);
    std::mt19937 dice(7);
    const char* rounds = getenv("ROUNDS");
    for (int round = 0; round < (rounds ? atoi(rounds) : 36); ++round) {
        const bool coordinated = round % 2;
        Plan().RestoreBack();
        Plan().mTimePlanControlType =
            coordinated ? ACT_COORDINATED_CONTROLLER_TYPE : ACTUATED_CONTROLLER_TYPE;
        Plan().YieldPoint = static_cast<eYieldPoint>(round / 2 % 3);
        const std::vector<int> references[] = {{2, 6}, {2}, {6}, {4, 8}, {4}, {8}};
        Plan().SetRefPhases(references[round / 6 % 6]);
        for (int id = 1; id <= 8; ++id) {
            TCPhase& phase = *Plan().GetCPhaseObject(id);
            phase.mPhaseYellowTime = static_cast<int16_t>(25 + dice() % 11);
            phase.mPhaseDualEntry = dice() % 2;
            phase.mPhaseInhibitMax = Plan().IsRefPhase(id) || dice() % 2;
            if (id % 2 && dice() % 3 == 0) Plan().SwapPhasePosition(id);
        }
        Plan().LayOutPhases("");
        ScriptedController signal(scheduler.context, *net.NetNode(kNode));
        for (const auto& [a, b] : {std::pair{2, 3}, {6, 7}, {4, 5}, {8, 1}})
            signal.SetOverlap(a, b);
        Start(signal, 0);

        const auto showsGreen = [&](int ring) {
            const int phase = signal.mActivePhase[ring];
            return phase > 0 && signal.mActPhases[phase].IsGreen();
        };
        ByRing<int> idle{};
        ByPhase<int> since{}, waiting{}, former{};
        former.fill(-1);
        for (int tick = 1; tick <= 12000; ++tick) {
            for (int id = 1; id <= 8; ++id) { // vehicles stay until they have their green
                if (dice() % (150 + 100 * (round % 5)) == 0) signal.occupied |= PhaseBit(id);
                if (signal.mActPhases[id].IsGreen() && dice() % 40 == 0)
                    signal.occupied &= ~PhaseBit(id);
            }
            Tick(signal);
            std::set<int> barriers;
            for (int id = 1; id <= 8; ++id) {
                const TActPhase& phase = signal.mActPhases[id];
                const int shown = phase.Indication(), lasted = tick - since[id];
                const auto where = [&] {
                    return testing::Message()
                           << "round " << round << ", tick " << tick << ", phase " << id;
                };
                if (shown <= INDICATION_YELLOW) barriers.insert(Plan().mTimePlanBarriers[id]);
                waiting[id] =
                    (signal.occupied & PhaseBit(id)) && !phase.IsGreen() ? waiting[id] + 1 : 0;
                ASSERT_LT(waiting[id], 2000) << where();
                if (coordinated && Plan().IsRefPhase(id) &&
                    ModCycle(tick - phase.offset10 - 11, 1000) < phase.MaxGreen() - 11)
                    ASSERT_TRUE(phase.IsGreen()) << where();
                if (shown == former[id]) continue;
                if (former[id] == INDICATION_GREEN)
                    ASSERT_TRUE(shown == INDICATION_YELLOW && lasted >= 59) << where();
                if (former[id] == INDICATION_YELLOW)
                    ASSERT_TRUE(shown == INDICATION_RED && lasted == phase.yellow10) << where();
                if (former[id] == INDICATION_RED) ASSERT_GE(lasted, phase.allred10) << where();
                former[id] = shown;
                since[id] = tick;
            }
            for (const int ring : {1, 2}) {
                const int reference = Plan().mRingsRefPhaseIds[ring];
                const bool waits = coordinated && reference > 0 && !showsGreen(ring) &&
                                   showsGreen(3 - ring) &&
                                   signal.mCurrentBarrier == Plan().mTimePlanBarriers[reference];
                idle[ring] = waits ? idle[ring] + 1 : 0;
                ASSERT_LT(idle[ring], 70) << "round " << round << ", tick " << tick;
            }
            ASSERT_LE(barriers.size(), 1u)
                << "round " << round << ", tick " << tick << ": " << Shown(signal);
        }
    }
}

// Splits of any length, with crossings that take longer: who has lost his turn to them comes in the
// cycle after the next one at the latest, and nobody is cut off on the crosswalk.
TEST_F(Actuated, LongCrossingsMakeNobodyWaitForEver) {
    constexpr int kCycle = 1000;
    Make(ACT_COORDINATED_CONTROLLER_TYPE);
    std::mt19937 dice(5);
    const auto between = [&dice](int least, int most) {
        return least + static_cast<int>(dice() % static_cast<unsigned>(most - least + 1));
    };
    const char* rounds = getenv("ROUNDS");
    for (int round = 0; round < (rounds ? atoi(rounds) : 24); ++round) {
        Plan().RestoreBack();
        Plan().YieldPoint = static_cast<eYieldPoint>(round % 3);
        const int main = between(30, 70) * 10;
        for (const int left : {1, 3, 5, 7}) {
            const int length = left % 4 == 1 ? main : kCycle - main;
            const int split = between(110, length - 140);
            Plan().GetCPhaseObject(left)->maxSplit = static_cast<int16_t>(split);
            TCPhase& through = *Plan().GetCPhaseObject(left + 1);
            through.maxSplit = static_cast<int16_t>(length - split);
            through.mPhaseDualEntry = through.mIsPedestrianPhase = true;
            through.mPhaseMinGreen = 90;
            through.mWalkTime = 50;
            through.mFlashDontWalkTime = static_cast<int16_t>(between(50, 220));
            if (between(0, 1)) Plan().SwapPhasePosition(left);
        }
        Plan().LayOutPhases("");
        ScriptedController signal(scheduler.context, *net.NetNode(kNode));
        Start(signal, 0);
        const int every = between(30, 600);
        ByPhase<int> waiting{};
        for (int tick = 1; tick <= 25 * kCycle; ++tick) {
            ByPhase<bool> crossed{};
            for (int id = 1; id <= 8; ++id) {
                const TActPhase& phase = signal.mActPhases[id];
                if (between(1, every) == 1) signal.occupied |= PhaseBit(id);
                if (phase.IsGreen() && between(1, 40) == 1) signal.occupied &= ~PhaseBit(id);
                if (phase.bPedPhase && between(1, 900) == 1) signal.PedCall(id);
                crossed[id] = phase.IsGreen() && phase.Has(dpDoingPed);
            }
            Tick(signal);
            for (int id = 1; id <= 8; ++id) {
                const TActPhase& phase = signal.mActPhases[id];
                const bool waits = (signal.occupied & PhaseBit(id)) && !phase.IsGreen();
                waiting[id] = waits ? waiting[id] + 1 : 0;
                ASSERT_LT(waiting[id], 2 * kCycle)
                    << "round " << round << ", tick " << tick << ", phase " << id;
                ASSERT_TRUE(!crossed[id] || phase.IsGreen() || !phase.Has(dpDoingPed))
                    << "round " << round << ", tick " << tick << ", phase " << id;
            }
        }
    }
}

// A one-way main street: nobody comes towards the left turn, whose arrow may stay lit beside 6.
TEST_F(Actuated, ARingsOnlyPhaseIsGreenBesideTheReferencePhase) {
    for (const auto& [recall, yield, inhibitMax] : {std::tuple{MAX_RECALL, ypSingle, true},
                                                    {MAX_RECALL, ypSingle, false},
                                                    {MIN_RECALL, ypLate, true}}) {
        BuildSignal(ACT_COORDINATED_CONTROLLER_TYPE,
                    [=](NetworkBuilder&, TCTimePlan& plan) {
                        plan.mTimePlaneBarRingPosPhases[1][1] = {{1}};
                        plan.SetRefPhases(std::array{6});
                        plan.YieldPoint = yield;
                        plan.GetCPhaseObject(6)->mPhaseRecall = recall;
                        plan.GetCPhaseObject(6)->mPhaseInhibitMax = inhibitMax;
                    },
                    {{1, 50}, {4, 50}, {6, 50}, {8, 50}});
        ScriptedController signal(scheduler.context, *net.NetNode(kNode));
        Start(signal, 200);
        signal.Occupy(4, 300, 700);
        signal.Occupy(4, 1100, 1700); // the street is green before its time, but not for less
        const Changes expected = {{550, "1Y 6Y"},  {585, "1R 6R"},  {600, "4G"},
                                  {725, "4Y"},     {760, "4R"},     {775, "1G 6G"},
                                  {1550, "1Y 6Y"}, {1585, "1R 6R"}, {1600, "4G"}};
        EXPECT_EQ(Run(signal, 1450), expected) << recall << inhibitMax;
    }
}

// 1 has ended for the barrier with 3 promised, and 5 has half a second to go when its partner
// calls.
TEST_F(Actuated, ALateCallDoesNotHoldOneRingBehindTheBarrier) {
    ScriptedController& signal =
        Make(ACTUATED_CONTROLLER_TYPE, [](NetworkBuilder&, TCTimePlan& plan) {
            plan.GetCPhaseObject(5)->mPhaseYellowTime = 30;
            plan.SwapPhasePosition(1);
        });
    signal.SetOverlap(1, 3);
    Start(signal, 960);
    signal.Occupy(5, 0, kForEver);
    signal.Occupy(3, 0, kForEver);
    signal.Occupy(6, 1052, kForEver);
    EXPECT_EQ(Run(signal, 150),
              (Changes{{1050, "1Y 5G"}, {1055, "1Y 5Y"}, {1085, "1R 5R"}, {1100, "3G"}}));
}

// A movement goes on from 2 to 3, which is promised as 2 ends; 6 would begin its next round then.
TEST_F(Actuated, ANewRoundDoesNotHoldOneRingBehindTheBarrier) {
    ScriptedController& signal =
        Make(ACT_COORDINATED_CONTROLLER_TYPE, [](NetworkBuilder&, TCTimePlan& plan) {
            plan.SetRefPhases(std::array{6});
            plan.GetCPhaseObject(6)->mPhaseRecall = MIN_RECALL;
            plan.GetCPhaseObject(6)->mPhaseYellowTime = 25;
        });
    signal.SetOverlap(2, 3);
    Start(signal, 200);
    signal.Occupy(3, 1095, kForEver);
    EXPECT_EQ(signal.mActPhases[6].offset10, 100);
    EXPECT_EQ(Run(signal, 950),
              (Changes{{1095, "2Y 6G"}, {1105, "2Y 6Y"}, {1130, "2R 6R"}, {1145, "3G"}}));
}

TEST_F(Actuated, ANewTimingIsReachedFromAnyOffset) {
    Make(ACT_COORDINATED_CONTROLLER_TYPE);
    scheduler.bTimeData = scheduler.bRecording = true;
    std::set<bool> ways;
    for (int offset = 0; offset < 120; offset += 13) {
        Plan().RestoreBack();
        ScriptedController signal(scheduler.context, *net.NetNode(kNode));
        signal.occupied = 0xFF;
        Start(signal, 100);
        Run(signal, 70 * offset);
        Plan().SetTimePlan(Timing(offset, {15, 45, 16, 44}, {1, 4, 5, 7}));
        signal.BeginInterval(false);
        const bool changesOver = signal.bTransitioning;
        if (changesOver) ways.insert(signal.bTransShort);
        Run(signal, 5 * 1200);
        EXPECT_FALSE(signal.bTransitioning) << offset;
        const Changes cycle = Run(signal, 1200);
        const auto green = std::ranges::find(cycle, "2G 6G", &Changes::value_type::second);
        ASSERT_NE(green, cycle.end()) << offset;
        EXPECT_EQ(green->first % 1200, 10 * offset);
        // What is left of the way there until the first cycle is none without most phases.
        for (int phase = 1; phase <= 8 && changesOver; ++phase)
            EXPECT_EQ(signal.stats.Record(0).phaseStats[phase].skipped, 0)
                << offset << ' ' << phase;
    }
    EXPECT_EQ(ways.size(), 2u);
}

// It comes while 6 clears, longer than 2, which goes on in it.
TEST_F(Actuated, ANewTimingLeavesNoSideStreetWaitingBesideAnIdleRing) {
    ScriptedController& signal =
        Make(ACT_COORDINATED_CONTROLLER_TYPE, [](NetworkBuilder&, TCTimePlan& plan) {
            plan.GetCPhaseObject(6)->mPhaseYellowTime = 55;
        });
    scheduler.bTimeData = true;
    signal.occupied = PhaseBit(4) | PhaseBit(7);
    Run(signal, 1300);
    ASSERT_EQ(Shown(signal), "2G 6Y");
    Plan().SetTimePlan(Timing(0, {15, 45, 16, 44}, {1, 4, 5, 7}));
    signal.BeginInterval(false);
    Run(signal, 300);
    EXPECT_EQ(Shown(signal), "4G 7G");
}

// It comes as 5 clears, which has just had its turn before 6.
TEST_F(Actuated, ALeftTurnThatANewTimingMakesLagHasItsTurnInTheNextCycle) {
    ScriptedController& signal = Make(ACT_COORDINATED_CONTROLLER_TYPE);
    scheduler.bTimeData = true;
    for (const int phase : {4, 5}) signal.Occupy(phase, 0, kForEver);
    Run(signal, 960);
    ASSERT_EQ(Shown(signal).substr(3), "5Y");
    Plan().SetTimePlan(Timing(10, {14, 36, 12, 38}, {1, 3, 6, 7}));
    signal.BeginInterval(false);
    const Changes changes = Run(signal, 2000);
    EXPECT_TRUE(std::ranges::any_of(
        changes, [](const auto& change) { return change.second.find("5G") != std::string::npos; }));
}

TEST_F(Actuated, ItsHistoryRecordLetsAnotherGoOnAndADamagedOneIsDropped) {
    ScriptedController& signal = Make(ACT_COORDINATED_CONTROLLER_TYPE);
    ScriptedController other(scheduler.context, *net.NetNode(kNode));
    signal.occupied = other.occupied = PhaseBit(3) | PhaseBit(8);
    Run(signal, 322);
    std::vector<uint8_t> record = Written(
        [&](TTrafHistoryManager& history) { signal.WriteControllerHistoryRecord(history, false); });
    ASSERT_EQ(record.size(), 256u);
    Start(other, 700);
    for (const std::size_t place :
         {3, 7, 11, 12, 34, 221}) { // phases, barriers, an indication, a recall
        std::vector<uint8_t> damaged = record;
        damaged[place] = 77;
        other.ReadControllerHistoryRecord(SIM_ACTUATED_NODE_RECORD, damaged);
        EXPECT_EQ(Shown(other), "4G 8G") << place;
    }
    other.ReadControllerHistoryRecord(SIM_ACTUATED_NODE_RECORD, record);
    EXPECT_EQ(Shown(other), "2Y 6Y");
    scheduler.SetNetworkTime(422);
    const Changes expected = Run(signal, 1500);
    scheduler.SetNetworkTime(422);
    EXPECT_EQ(Run(other, 1500), expected);
}

// Three cycles from 1100 on: 3 runs to its maximum in the first and has its minimum in the third; 8
// only comes in the first. 2 ends in both, and rests from 1715 through the second.
TEST_F(Actuated, StatisticsCountGreensAndSurviveTheirFileWhole) {
    ScriptedController& signal = Make(ACT_COORDINATED_CONTROLLER_TYPE);
    scheduler.bRecording = true;
    scheduler.mCurSimulationInterval = 1;
    signal.Occupy(3, 1200, 1600);
    signal.Occupy(8, 1200, 1640);
    signal.Occupy(3, 3200, 3461);
    signal.BeginInterval(false);
    Run(signal, 4000);
    signal.EndInterval();

    std::stringstream file;
    signal.WriteStats(file);
    EXPECT_EQ(file.str().size(), 4u + 3 * 782);
    signal.WriteStatsTail(file);
    ScriptedController reader(scheduler.context, *net.NetNode(kNode));
    for (const int run : {1, 2}) {
        file.seekg(0);
        reader.ReadStats(file, run);
        reader.ReadStatsTail(file, run);
    }
    reader.AverageRuns(2);
    for (const TActStatistics* stats : {&signal.stats, &reader.stats}) {
        const SIM_ActStatisticsIntvl& total = stats->GetInterval(-1);
        const int runs = stats->countedRuns;
        const auto figures = [&](int id) {
            const SIM_ActPhaseStatistics& p = total.phaseStats[id];
            return std::array{p.terminations / runs, p.averageGreen,   p.maxOuts / runs,
                              p.atMinimum / runs,    p.skipped / runs, p.maxGreen};
        };
        EXPECT_EQ(std::pair(total.numCycles / runs, total.avgCycles), std::pair(3, 1000));
        // the first waits for 8, until 1665
        EXPECT_EQ(figures(3), (std::array{2, 133, 1, 1, 1, 70}));
        EXPECT_EQ(figures(8), (std::array{1, 205, 0, 0, 2, 330}));
        EXPECT_EQ(figures(2), (std::array{3, (310 + 1385 + 310) / 3, 3, 0, 0, 310}));
    }
    EXPECT_EQ(reader.stats.countedRuns, 2);

    std::stringstream damaged(std::string("\x63\0\0\0", 4) + file.str());
    reader.ReadStats(damaged, 0);
    EXPECT_TRUE(damaged.fail());
}

TEST(ActuatedAverages, AFewGreensOfSeveralRunsKeepTheirLength) {
    TActStatistics all;
    int run = 0;
    for (const std::vector<int>& greens : {std::vector<int>{200, 200, 308}, {}, {420}}) {
        TActStatistics one;
        one.BeginIntervalStats(1);
        for (const int green : greens) one.Record(1).AddTermination(4, green, {});
        one.Record(1).AddCycle(900, 0);
        one.EndIntervalStats(1, true);
        std::stringstream file;
        one.WriteToStream(file);
        all.ReadRunStats(file, ++run);
    }
    all.AverageRunStats(3);
    for (const int interval : {1, -1})
        EXPECT_EQ(all.GetInterval(interval).phaseStats[4].averageGreen, 282);
}

} // namespace
} // namespace quillon
