// Whole intersections, against the formulas of the manual and a queue that is followed second by
// second.
#include "TestIntersection.h"
#include <gtest/gtest.h>
#include <random>
#include <thread>

namespace {

// Average delay of uniform arrivals at a signal, by stepping through cycles until they repeat.
// `service` gives veh/s at a time of the cycle, `leaving` vehicles go at once at the end of
// `leavingAt`.
template <typename Service>
double SteppedDelay(double arrivals, double cycle, Service service, double leaving = 0,
                    double at = -1) {
    constexpr double step = 0.005;
    double queue = 0, area = 0;
    for (int round = 0; round < 20; ++round) {
        area = 0;
        for (double t = 0; t < cycle; t += step) {
            queue = std::max(0.0, queue + (arrivals - service(t)) * step);
            if (leaving > 0 && t <= at && at < t + step) queue = std::max(0.0, queue - leaving);
            area += queue * step;
        }
    }
    return area / (arrivals * cycle);
}

double IncrementalDelay(double v, double c, double k) {
    const double x = v / c;
    return 900 * 0.25 * (x - 1 + std::sqrt((x - 1) * (x - 1) + 8 * k * x / (c * 0.25)));
}

constexpr int ThroughSlot = 2, LeftSlot = 1, RightSlot = 3;

} // namespace

TEST(SignalizedIntersection, FixedTimeControlFollowsTheDelayFormula) {
    TestIntersection i;
    i.Pretimed();
    for (const int through : {2, 4, 6, 8})
        i.Lanes(through, 1, 2, 1), i.Volumes(through, 80, 900, 120);
    ASSERT_EQ(i.Run(), 0);
    EXPECT_FLOAT_EQ(i->CycleLength[1], 106); // 2 x (15 + 4 + 30 + 4)

    struct {
        int timer, slot;
        double volume, satFlow, green;
    } const groups[] = {{5, LeftSlot, 80, 1900 / 1.05, 15},
                        {2, ThroughSlot, 900, 2 * 1900, 30},
                        {2, RightSlot, 120, 1900 / 1.18, 30}};
    double delays = 0;
    for (const auto& g : groups) {
        const double share = g.green / 106, c = g.satFlow * share, x = g.volume / c;
        const double uniform = 53 * (1 - share) * (1 - share) / (1 - x * share);
        EXPECT_NEAR(i->TimerGroupCapacity[1][g.timer][g.slot], c, 0.1);
        EXPECT_NEAR(i->TimerGroupUniformDelay[1][g.timer][g.slot], uniform, 0.01);
        EXPECT_NEAR(i->TimerGroupIncDelay[1][g.timer][g.slot], IncrementalDelay(g.volume, c, 0.5),
                    0.01);
        delays += g.volume * (uniform + IncrementalDelay(g.volume, c, 0.5));
    }
    EXPECT_NEAR(i->IntApproachDelay[1][2], delays / 1100, 0.01);
    EXPECT_NEAR(i->IntApproachVolume[1][2], 1100, 0.01);
    // The back of the queue: what arrives from the start of the red until the green has caught up,
    // less those who wait shorter than a stop costs.
    EXPECT_NEAR(i->TimerGroupUniformQueue[1][2][ThroughSlot], 0.125 * 76 * 1900 / (1900 - 450),
                0.3);
}

TEST(SignalizedIntersection, ActuatedGreensSettleWhereArrivalsKeepThem) {
    TestIntersection i;
    i.Recall(i->PhaseRecallOnN);
    for (const int through : {2, 4, 6, 8})
        i.LeftWithThrough(through), i.Lanes(through, 0, 1, 0), i.Volumes(through, 0, 500, 0);
    ASSERT_EQ(i.Run(), 0);

    // The same balance from its own equations: green = lost time + queue service + extension by
    // bunched arrivals.
    const double v = 500 / 3600.0, s = 1900 / 3600.0;
    const double headway = 2 + 57 / (0.9 * (0.47 * 35 + 25.6) * 5280 / 3600);
    const double free = std::exp(-0.6 * 1.5 * v), rate = free * v / (1 - 1.5 * v);
    const double goesOn = 1 - free * std::exp(-rate * (headway - 1.5));
    double green = 20;
    for (int round = 0; round < 200; ++round) {
        const double cycle = 2 * (green + 4), served = 2 + v * (cycle - green) / (s - v);
        const double most = std::pow(goesOn, (30 - served) * v);
        green = 0.5 * (green + served + goesOn * goesOn * (1 - most) / (v * (1 - goesOn)));
    }
    EXPECT_NEAR(i->TimerMaxAllowHdwy[1][2], headway, 1e-3);
    EXPECT_NEAR(i->TimerDuration[1][2], green + 4, 0.02);
    EXPECT_NEAR(i->CycleLength[1], 2 * (green + 4), 0.04);
    EXPECT_LT(i->TimerGroupIncDelay[1][2][ThroughSlot], // actuation evens out random arrivals
              IncrementalDelay(500, i->TimerGroupCapacity[1][2][ThroughSlot], 0.5));
}

TEST(SignalizedIntersection, PermittedLeftTurnsWaitForTheOpposingQueue) {
    TestIntersection i;
    i.Pretimed();
    for (const int through : {2, 4, 6, 8})
        i.LeftWithThrough(through), i.Lanes(through, 1, 1, 1), i.Volumes(through, 100, 500, 0);
    ASSERT_EQ(i.Run(), 0);

    const double cycle = 68, green = 30, v = 500 / 3600.0, s = 1900 / 3600.0;
    const double opposingQueue = v * (cycle - green) / (s - v), free = green - opposingQueue;
    const double satFlow = 500 * std::exp(-500 * 4.5 / 3600) / (1 - std::exp(-500 * 2.5 / 3600));
    EXPECT_NEAR(i->TimerPermServeTime[1][2], free, 0.01);
    EXPECT_NEAR(i->TimerPermSatFlow[1][2], satFlow, 0.1);
    EXPECT_NEAR(i->TimerGroupCapacity[1][2][LeftSlot], (free * satFlow + 2 * 3600) / cycle, 0.2);
    const double stepped = SteppedDelay(
        100 / 3600.0, cycle, [&](double t) { return t >= cycle - free ? satFlow / 3600 : 0; });
    EXPECT_NEAR(i->TimerGroupUniformDelay[1][2][LeftSlot], stepped, 0.05);
    EXPECT_FLOAT_EQ(i->caseNo[1][2], 5);
}

TEST(SignalizedIntersection, ProtectedPermittedLeftTurnsAreServedTwice) {
    TestIntersection i;
    i.Pretimed();
    for (const int through : {2, 4, 6, 8})
        i.ProtectedLeft(through, "Pr/Pm"), i.Lanes(through, 1, 1, 1),
            i.Volumes(through, 200, 500, 0);
    ASSERT_EQ(i.Run(), 0);

    // Protected green 0 to 15, permitted green 15 to 45 of which the opposing queue takes the first
    // part.
    const double cycle = 106, v = 500 / 3600.0, s = 1900 / 3600.0;
    const double free = 30 - v * (cycle - 30) / (s - v),
                 satFlow = 500 * std::exp(-0.625) / (1 - std::exp(-500 * 2.5 / 3600));
    const double protectedFlow = 1900 / 1.05;
    EXPECT_FLOAT_EQ(i->caseNo[1][5], 1.1f);
    EXPECT_NEAR(i->TimerPermServeTime[1][5], free, 0.01);
    EXPECT_NEAR(i->TimerGroupCapacity[1][5][LeftSlot],
                (15 * protectedFlow + free * satFlow + 2 * 3600) / cycle, 0.5);
    const auto service = [&](double t) {
        if (t < 15) return protectedFlow / 3600;
        return t >= 45 - free && t < 45 ? satFlow / 3600 : 0;
    };
    EXPECT_NEAR(i->TimerGroupUniformDelay[1][5][LeftSlot],
                SteppedDelay(200 / 3600.0, cycle, service, 2, 45), 0.05);
}

TEST(SignalizedIntersection, LeftTurnsBlockASharedLane) {
    const auto capacity = [](float lefts) {
        TestIntersection i;
        i.Pretimed();
        for (const int through : {2, 4, 6, 8})
            i.LeftWithThrough(through), i.Lanes(through, 0, 2, 1),
                i.Volumes(through, lefts, 700 - lefts, 0);
        EXPECT_EQ(i.Run(), 0);
        EXPECT_NEAR(i->IntApproachVolume[1][2], 700, 0.5);
        EXPECT_EQ(i->TimerGroupAssignedLanes[1][2][LeftSlot], lefts > 0 ? "L+T" : "");
        return i->TimerGroupCapacity[1][2][LeftSlot] + i->TimerGroupCapacity[1][2][ThroughSlot];
    };
    EXPECT_NEAR(capacity(0), 2 * 1900 * 30 / 68.0, 0.5);
    EXPECT_LT(capacity(40), capacity(0));
    EXPECT_LT(capacity(120), capacity(40));
}

// They pass in the gaps that the left turns opposite make, wherever others turn right there.
TEST(SignalizedIntersection, RightTurnsInALaneOfTheirOwnDontBlockTheLeftTurnsOpposite) {
    for (const int lanesOfLefts : {0, 1}) {
        const auto delay = [=](float rights) {
            TestIntersection i;
            i.Pretimed();
            for (const int through : {2, 4, 6, 8})
                i.LeftWithThrough(through), i.Lanes(through, 0, 1, 1),
                    i.Volumes(through, 60, 350, through == 6 ? rights : 0);
            i.Lanes(2, lanesOfLefts, 1, 1);
            EXPECT_EQ(i.Run(), 0);
            return i->TimerGroupUniformDelay[1][2][LeftSlot] +
                   i->TimerGroupIncDelay[1][2][LeftSlot];
        };
        EXPECT_NEAR(delay(1), delay(0), 1) << lanesOfLefts;
        EXPECT_GE(delay(100), delay(1)) << lanesOfLefts;
    }
}

TEST(SignalizedIntersection, ASplitPhaseKnowsNoOpposingTraffic) {
    TestIntersection i;
    i.Pretimed();
    for (const int through : {2, 4, 6, 8})
        i.LeftWithThrough(through, "Split"), i.Volumes(through, 150, 300, 50);
    ASSERT_EQ(i.Run(), 0);
    EXPECT_FLOAT_EQ(i->caseNo[1][2], 10);
    EXPECT_FLOAT_EQ(i->CycleLength[1], 136);
    EXPECT_NEAR(i->TimerGroupCapacity[1][2][LeftSlot], 1900 / 1.05 * 30 / 136, 0.1);
}

TEST(SignalizedIntersection, ARightTurnOverlapAddsGreen) {
    // Movement 12 runs with its own phase 2 and beside the left turns 3 of the cross street, which
    // lead or lag.
    const double satFlow = 1900 / 1.18;
    for (const bool lags : {false, true}) {
        TestIntersection i;
        i.Pretimed();
        for (const int through : {2, 4, 6, 8})
            i.Lanes(through, 1, 1, 1), i.Volumes(through, 100, 300, 250);
        if (lags) {
            i->PhaseSequenceN[1][3] = "Lag";
            std::swap(i->TimerPhaseAssign[1][3], i->TimerPhaseAssign[1][4]);
        }
        ASSERT_EQ(i.Run(), 0);
        EXPECT_NEAR(i->TimerGroupCapacity[1][2][RightSlot], satFlow * 30 / 106, 0.1);
        i->PhaseProtRightN[1][3] = 1;
        ASSERT_EQ(i.Run(), 0);
        EXPECT_NEAR(i->TimerGroupCapacity[1][2][RightSlot], satFlow * 45 / 106, 0.1);
        EXPECT_NEAR(i->TimerGroupCapacity[1][6][RightSlot], satFlow * 30 / 106, 0.1);
        // A leading overlap leaves one red of 61 s. Around a lagging one the reds are the cross
        // street's through phase, 34 s, and the own left turn's, 19 s. Each builds a triangle of
        // queue.
        const auto waiting = [&](double red) { return red * red / 2 / (1 - 250 / satFlow) / 106; };
        EXPECT_NEAR(i->TimerGroupUniformDelay[1][2][RightSlot],
                    lags ? waiting(34) + waiting(19) : waiting(61), 0.05)
            << lags;
    }
}

TEST(SignalizedIntersection, AnInitialQueueBringsTheSaturatedPass) {
    TestIntersection i;
    i.Pretimed();
    for (const int through : {2, 4, 6, 8}) i.Volumes(through, 80, 400, 0);
    i->IntInitialQueN[1][2] = 10;
    ASSERT_EQ(i.Run(), 0);
    // The queue leaves at 537.7 - 400 veh/h; the uniform delay is that of a full lane until then.
    const double c = 1900 * 30 / 106.0, hours = 10 / (c - 400), share = 30 / 106.0, T = 0.25;
    const double full = 53 * (1 - share),
                 own = 53 * (1 - share) * (1 - share) / (1 - 400 / c * share);
    EXPECT_NEAR(i->TimerGroupUniformDelay[1][2][ThroughSlot],
                full * hours / T + own * (1 - hours / T), 0.05);
    EXPECT_NEAR(i->TimerGroupD3Delay[1][2][ThroughSlot],
                3600 / (400 * T) * (hours * 5 - 100 / (2 * c)), 0.05);
    EXPECT_FLOAT_EQ(i->IntVolumeN[1][2], 400); // the test demand of the first pass is gone
    EXPECT_NEAR(i->IntSaturatedCapacityN[1][2], c, 0.5);
    EXPECT_FLOAT_EQ(i->TimerGroupD3Delay[1][6][ThroughSlot], 0);
}

TEST(SignalizedIntersection, AQueueHoldsUpLeftTurnsForAsLongAsItLasts) {
    const auto facing = [](float queued, float lefts, float ownQueue = 0) {
        TestIntersection i;
        i.Pretimed();
        for (const int through : {2, 4, 6, 8})
            i.LeftWithThrough(through), i.Lanes(through, 1, 1, 1), i.Volumes(through, 80, 400, 0);
        i->IntVolumeN[1][1] = lefts;
        i->IntInitialQueN[1][1] = ownQueue;
        i->IntInitialQueN[1][2] = queued;
        EXPECT_EQ(i.Run(), 0);
        return std::pair(i->TimerGroupCapacity[1][6][LeftSlot],
                         i->TimerGroupUniformDelay[1][6][LeftSlot] +
                             i->TimerGroupIncDelay[1][6][LeftSlot] +
                             i->TimerGroupD3Delay[1][6][LeftSlot]);
    };
    // While the others stream, two a cycle turn at its end; they stop after queued / (c - v) hours.
    const double duringQueue = 2 * 3600 / 68.0, c = 1900 * 30 / 68.0;
    const auto [free, delay] = facing(0, 80);
    for (const float queued : {1.0f, 60.0f})
        EXPECT_NEAR(facing(queued, 80).first,
                    free + (duringQueue - free) * queued / (c - 400) / 0.25, 0.5);
    EXPECT_NEAR(facing(1, 80).second, delay, 0.5);
    // Through a lane that is full, everybody follows at most the one who was left over.
    for (const float queued : {0.0f, 1.0f, 60.0f}) {
        const float full = facing(queued, 80).first;
        for (const float lefts : {0.98f * full, 1.02f * full}) {
            const float longer = facing(queued, lefts, 1).second - facing(queued, lefts).second;
            EXPECT_GT(longer, 0) << queued << " opposite, " << lefts;
            EXPECT_LT(longer, 3600 / full + 1) << queued << " opposite, " << lefts;
        }
    }
}

// They call their phase in some of the cycles, and what they lose there is lost once.
TEST(SignalizedIntersection, FewLeftTurnsLoseNoMoreTimeThanTheyCallGreens) {
    for (const float lefts : {3.0f, 15.0f, 40.0f}) {
        const auto delay = [lefts](float lostMore) {
            TestIntersection i;
            for (const int through : {2, 4, 6, 8}) i.Volumes(through, lefts, 400, 0);
            for (float& gained : i->IntEndUseN[1]) gained = 2 - lostMore;
            EXPECT_EQ(i.Run(), 0);
            return i->TimerGroupUniformDelay[1][5][LeftSlot] +
                   i->TimerGroupIncDelay[1][5][LeftSlot];
        };
        EXPECT_NEAR(delay(1), delay(0), 4) << lefts;
    }
}

// Movement 2 has a long queue. Movement 6, which runs beside it, loses nothing to that, also when
// somebody waits in the side street; both left turns wait for it alike.
TEST(SignalizedIntersection, AQueueTakesGreenFromNobodyBesideIt) {
    const auto run = [](float onSideStreet) {
        TestIntersection i;
        for (const int through : {2, 6}) i.Volumes(through, 80, 950, 0);
        for (const int through : {4, 8}) i.Volumes(through, 60, 250, 0);
        for (const int phase : {2, 6}) i->PhaseMaxGreenN[1][phase] = 60;
        i->IntInitialQueN[1][2] = 10;
        i->IntInitialQueN[1][4] = onSideStreet;
        EXPECT_EQ(i.Run(), 0);
        EXPECT_NEAR(i->TimerGroupUniformDelay[1][1][LeftSlot],
                    i->TimerGroupUniformDelay[1][5][LeftSlot], 0.1);
        return i->IntApproachDelay[1][6];
    };
    EXPECT_NEAR(run(1), run(0), 2);
}

// Left turn 5 is full and keeps the green that it has, so its long queue takes none from
// movement 2. Who was left over in the side street takes some for a few cycles.
TEST(SignalizedIntersection, AQueueThatTakesNoGreenMakesOthersLastNoLonger) {
    const auto run = [](float onSideStreet) {
        TestIntersection i;
        for (const int through : {2, 6}) i.Volumes(through, 40, 900, 0);
        for (const int through : {4, 8}) i.Volumes(through, 60, 250, 0);
        for (const int phase : {2, 6}) i->PhaseMaxGreenN[1][phase] = 60;
        i->IntVolumeN[1][5] = 400;
        i->IntInitialQueN[1][5] = 10;
        i->IntInitialQueN[1][4] = onSideStreet;
        EXPECT_EQ(i.Run(), 0);
        return i->IntApproachDelay[1][6];
    };
    EXPECT_NEAR(run(1), run(0), 2);
}

// A long queue in the side street goes on taking green from the main street, whoever waits there.
// One vehicle holds up the 700 an hour by one place in the queue at most.
TEST(SignalizedIntersection, OneWhoIsLeftOverGivesNobodyGreen) {
    const auto run = [](float leftOver) {
        TestIntersection i;
        for (const int through : {2, 6}) i.Volumes(through, 60, 700, 0);
        for (const int through : {4, 8}) i.Volumes(through, 60, 350, 0);
        for (const int phase : {2, 6}) i->PhaseMaxGreenN[1][phase] = 40;
        i->IntInitialQueN[1][4] = 30;
        i->IntInitialQueN[1][2] = leftOver;
        EXPECT_EQ(i.Run(), 0);
        return i->IntApproachDelay[1][2];
    };
    const float none = run(0), one = run(1);
    EXPECT_GT(one, none - 0.5);
    EXPECT_LT(one, none + 3600 / 700.0);
}

// Nor does he take more from the side streets than the few seconds that he needs. Like queues there
// wait alike.
TEST(SignalizedIntersection, OneWhoIsLeftOverMakesNoLongQueueLastLonger) {
    const auto run = [](float leftOver) {
        TestIntersection i;
        for (const int through : {2, 6}) i.Volumes(through, 40, 600, 0);
        for (const int through : {4, 8}) i.Volumes(through, 30, 150, 0);
        for (const int phase : {2, 6}) i->PhaseMaxGreenN[1][phase] = 70;
        for (const int through : {4, 8}) i->IntInitialQueN[1][through] = 20;
        i->IntInitialQueN[1][2] = leftOver;
        EXPECT_EQ(i.Run(), 0);
        EXPECT_NEAR(i->IntApproachDelay[1][4], i->IntApproachDelay[1][8], 0.01);
        return i->IntApproachDelay[1][4];
    };
    EXPECT_NEAR(run(1), run(0), 1);
}

// Its lane is full for as long as that one waits, whatever lasts elsewhere.
TEST(SignalizedIntersection, OneWhoIsLeftOverBringsNoQueueIntoAQuietLane) {
    const auto queue = [](float leftOver) {
        TestIntersection i;
        i.Pretimed();
        for (const int through : {2, 4, 6, 8})
            i.Lanes(through, 1, 1, 1), i.Volumes(through, 60, 400, 70);
        i->IntVolumeN[1][4] = 900;
        i->IntInitialQueN[1][4] = 10;
        i->IntInitialQueN[1][12] = leftOver;
        EXPECT_EQ(i.Run(), 0);
        return i->TimerGroupUniformQueue[1][2][RightSlot];
    };
    EXPECT_GT(queue(1), queue(0));
    EXPECT_LT(queue(1), queue(0) + 1);
}

// Left turns close the only lane no sooner because somebody was left over, also in a count of
// several periods. Everybody follows at most those who were.
TEST(SignalizedIntersection, AQueueOnEachSideLeavesTheSharedLanesAsTheyAre) {
    const auto delay = [](float queued, int periods) {
        TestIntersection i;
        i.Pretimed();
        i->MultiPeriod = periods;
        for (const int through : {2, 4, 6, 8}) {
            i.LeftWithThrough(through), i.Lanes(through, 0, 1, 1), i.Volumes(through, 80, 640, 0);
            i->IntInitialQueN[1][through] = queued;
            i->IntMultiPeriodCountN[1][1][TestIntersection::LeftBeside(through)] = 20;
            i->IntMultiPeriodCountN[1][1][through] = 160;
        }
        EXPECT_EQ(i.Run(), 0);
        return i->IntApproachDelay[1][2];
    };
    for (const int periods : {0, 1})
        for (const float queued : {1.0f, 5.0f}) {
            const float longer = delay(queued, periods) - delay(0, periods);
            EXPECT_GT(longer, 0);
            EXPECT_LT(longer, 1.2 * queued * 3600 / (80 + 640)) << queued << ", " << periods;
        }
}

// Who drives straight on passes them in the other lane, also where the street opposite is nearly
// full. One vehicle more holds up each of the 460 an hour by one place in the queue at most.
TEST(SignalizedIntersection, AQueueOnEachSideLeavesAWayRoundLeftTurns) {
    const auto delay = [](float eastbound, float westbound) {
        TestIntersection i;
        i.Pretimed();
        for (const int through : {2, 4, 6, 8}) {
            i.LeftWithThrough(through), i.Lanes(through, 0, 2, 0);
            i.Volumes(through, 60, through == 6 ? 1600 : 400, 0);
        }
        i->IntInitialQueN[1][2] = eastbound;
        i->IntInitialQueN[1][6] = westbound;
        EXPECT_EQ(i.Run(), 0);
        return i->IntApproachDelay[1][2];
    };
    EXPECT_GT(delay(1, 1), delay(0, 0));
    EXPECT_LT(delay(1, 1), delay(0, 0) + 3600 / 460.0);
}

TEST(SignalizedIntersection, AQueueOfTurnsWaitsInTheLaneThatTheyShare) {
    const auto delay = [](int movement, float queued) {
        TestIntersection i;
        i.Pretimed();
        for (const int through : {2, 4, 6, 8})
            i.LeftWithThrough(through), i.Lanes(through, 0, 1, 0), i.Volumes(through, 20, 300, 30);
        i->IntInitialQueN[1][movement] = queued;
        EXPECT_EQ(i.Run(), 0);
        return i->IntApproachDelay[1][2];
    };
    EXPECT_GT(delay(2, 10), delay(2, 0) + 1);
    EXPECT_EQ(delay(5, 10), delay(2, 10));
    EXPECT_EQ(delay(12, 10), delay(2, 10));
}

TEST(SignalizedIntersection, AQueueGoesOnIntoTheNextPeriod) {
    TestIntersection i;
    i.Pretimed();
    i->MultiPeriod = 2;
    for (int period = 1; period <= 2; ++period)
        for (const int through : {2, 4, 6, 8})
            i->IntMultiPeriodCountN[1][period][through] = through == 2 && period == 1 ? 150 : 100;
    ASSERT_EQ(i.Run(), 0);
    const double c = 1900 * 30 / 106.0;
    EXPECT_FLOAT_EQ(i->IntVolumeN[1][2], 400); // 100 in a quarter of an hour
    EXPECT_NEAR(i->TimerGroupInitialQue[1][2][ThroughSlot], 150 - c / 4, 0.05);
    EXPECT_GT(i->TimerGroupD3Delay[1][2][ThroughSlot], 10);
    EXPECT_FLOAT_EQ(i->TimerGroupInitialQue[1][6][ThroughSlot], 0);
}

TEST(SignalizedIntersection, CoordinationHoldsTheCycle) {
    const auto run = [](int cycle) {
        TestIntersection i;
        i->IsActCoord = 1;
        i->ActCoordCycleLength = cycle;
        i->RefPhase[0] = 2, i->RefPhase[1] = 6;
        for (const int through : {2, 4, 6, 8}) i.Volumes(through, 60, 250, 30);
        EXPECT_EQ(i.Run(), 0);
        EXPECT_FLOAT_EQ(i->CycleLength[1], float(cycle));
        for (const int ring : {1, 5})
            EXPECT_NEAR(i->TimerDuration[1][ring] + i->TimerDuration[1][ring + 1] +
                            i->TimerDuration[1][ring + 2] + i->TimerDuration[1][ring + 3],
                        cycle, 0.01);
        return i->TimerDuration[1][2] - i->TimerDuration[1][4];
    };
    EXPECT_GT(run(100) - run(80), 10); // the coordinated phases take most of what is left
    run(35);                           // shorter than the calls would make it
}

TEST(SignalizedIntersection, ASecondCallAndOtherThreadsAnswerTheSame) {
    std::vector<TestIntersection> alone(8);
    for (int n = 0; n < 8; ++n) {
        TestIntersection& i = alone[n];
        for (const int through : {2, 4, 6, 8}) {
            if ((n + through / 2) % 3 == 0)
                i.LeftWithThrough(through);
            else if (n % 2)
                i.ProtectedLeft(through, "Pr/Pm");
            i.Volumes(through, 40.0f + 10 * n, 300.0f + 40 * n, 50);
        }
        if (n > 4) i->IntInitialQueN[1][2] = float(n);
    }
    std::vector<T_HCM_SIGNAL_IN> together;
    for (TestIntersection& i : alone) together.push_back(*i);
    std::vector<std::thread> threads;
    for (T_HCM_SIGNAL_IN& record : together)
        threads.emplace_back([&record] { HCM_Signalized(&record); });
    for (std::thread& thread : threads) thread.join();
    for (int n = 0; n < 8; ++n) {
        ASSERT_EQ(alone[n].Run(), 0);
        EXPECT_EQ(std::memcmp(&*alone[n], &together[n], sizeof(T_HCM_SIGNAL_IN)), 0) << n;
        ASSERT_EQ(alone[n].Run(), 0);
        EXPECT_EQ(std::memcmp(&*alone[n], &together[n], sizeof(T_HCM_SIGNAL_IN)), 0) << n;
    }
}

TEST(SignalizedIntersection, ARefusedRecordStaysAsItWas) {
    const std::function<void(T_HCM_SIGNAL_IN&)> faults[] = {
        [](auto& r) { r.maxIterations = 0; },
        [](auto& r) { r.maxIterations = 101; },
        [](auto& r) { r.MultiPeriod = 5; },
        [](auto& r) { r.TimerPhaseAssign[1][3][0] = 9; },
        [](auto& r) { r.TimerPhaseAssign[1][3][2] = 19; },
        [](auto& r) { r.TimerPhaseAssign[1][8][1] = -1; },
        [](auto& r) { r.TimerProtPermWithShared[1][2] = 9; },
        [](auto& r) { std::memset(&r.PhaseLeftModeN[1][2], 'x', 100); },
        [](auto& r) { std::memset(&r.TimerGroupAssignedLanes[1][8][3], 'x', 100); },
    };
    for (std::size_t n = 0; n < std::size(faults); ++n) {
        TestIntersection i;
        for (const int through : {2, 4, 6, 8}) i.Volumes(through, 80, 400, 50);
        faults[n](*i);
        const T_HCM_SIGNAL_IN before = *i;
        EXPECT_EQ(i.Run(), 2) << n;
        EXPECT_EQ(std::memcmp(&before, &*i, sizeof before), 0) << n;
    }
    EXPECT_EQ(HCM_Signalized(nullptr), 2);
}

TEST(SignalizedIntersection, OnlyTheLiveRowChanges) {
    TestIntersection i;
    for (const int through : {2, 4, 6, 8}) i.Volumes(through, 80, 400, 50);
    i->IntPeakHourFactorN[1][2] = 0.9f;
    i->PhaseIntergreenN[1][9] = 7;
    i->IntApproachDelay[0][2] = 5;
    i->maxIterations = 10;
    ASSERT_EQ(i.Run(), 0);
    EXPECT_EQ(i->IterationNbr, 11);
    EXPECT_EQ(i->IntPeakHourFactorN[1][2], 0.9f);
    EXPECT_EQ(i->PhaseIntergreenN[1][9], 7);
    EXPECT_EQ(i->IntApproachDelay[0][2], 5);
    EXPECT_EQ(i->TimerGroupAssignedLanes[1][2][RightSlot], "T+R");
}

TEST(SignalizedIntersection, NothingToServeGivesZerosNotNonsense) {
    TestIntersection empty;
    ASSERT_EQ(empty.Run(), 0);
    EXPECT_EQ(empty->IntApproachDelay[1][2], 0);

    TestIntersection dark; // demand without any green
    for (const int through : {2, 4, 6, 8}) dark.Volumes(through, 80, 400, 50);
    for (int phase = 1; phase <= 8; ++phase)
        dark->PhaseMaxGreenN[1][phase] = dark->PhaseYellowN[1][phase] =
            dark->PhaseRedClearN[1][phase] = 0;
    ASSERT_EQ(dark.Run(), 0);
    EXPECT_EQ(dark->IntPortionOnGreenN[1][2], 0);
    EXPECT_EQ(dark->IntApproachDelay[1][2], 0);
}
