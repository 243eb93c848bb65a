#include "PonQueueCounterUnit.h"
#include <gtest/gtest.h>

namespace {

constexpr int32_t kArrivals = 600, kSaturation = 1800, kAll = 32767;

// Half of a cycle of 90 s is red. 7.5 vehicles wait at its end; the queue clears at 67.5 s, 11.25
// vehicles long.
TQueueCounter RedThenGreen() {
    TQueueCounter counter;
    counter.Clear(900);
    counter.AddInterval(0, 450, kArrivals, 0, 0, kArrivals * 450);
    counter.AddInterval(450, 450, kArrivals, kSaturation, kSaturation, 0);
    return counter;
}

} // namespace

TEST(QueueCounter, FollowsAQueueUntilItClears) {
    const TQueueCounter counter = RedThenGreen();
    ASSERT_EQ(counter.counterQueues, 1);
    const TQueueTrace& queue = counter.Queues[0];
    EXPECT_EQ(queue.nBack, 2); // the joining rate never changed
    EXPECT_EQ(queue.backDist, 40500);
    EXPECT_EQ(queue.frontDist, 40500);
    EXPECT_EQ(queue.backT[1], 675);

    TFlowPattern blocked;
    TQueueInfo info;
    info.numberOfVehiclesInQueue1 = 20000; // reached at 33.3 s, left at 56.1 s
    info.numberOfVehiclesInQueue2 = 41000;
    info.blockTime = &blocked;
    counter.EvalQueues(info);
    EXPECT_EQ(info.tCheckPt1, 228);
    EXPECT_EQ(info.tCheckPt2, 0);
    EXPECT_NEAR(info.maxQueue, 35100, 40); // the place that is held for six seconds
    EXPECT_EQ(blocked.GetFlowRateAtTime(332), 0);
    EXPECT_EQ(blocked.GetFlowRateAtTime(333), kAll);
    EXPECT_EQ(blocked.TotalTimeFlowRateOverBase(0), 228);

    // Waits run from 45 s to none: 31500 wait 10 s and more, the other 9000 count 71.1 % of a stop.
    EXPECT_EQ(counter.GetStops(), 31500 + 6399);
}

TEST(QueueCounter, NothingArrivedNothingWaits) {
    TQueueCounter counter;
    counter.Clear(600);
    TFlowPattern blocked;
    TQueueInfo info;
    info.blockTime = &blocked;
    info.maxQueue = 5;
    counter.EvalQueues(info);
    EXPECT_EQ(info.maxQueue, 0);
    EXPECT_EQ(blocked.mFlowCycle, 600);
    EXPECT_TRUE(blocked.OneIntervalWithNoFlowRate());
    EXPECT_EQ(counter.GetStops(), 0);
}

TEST(QueueCounter, ArrivalsJoinAQueueThatHasNotMoved) {
    TQueueCounter counter;
    counter.Clear(1000);
    counter.AddInterval(0, 100, 720, 0, 0, 72000);
    counter.AddInterval(100, 100, 900, 450, 0, 72000 + 45000); // half of them get away
    EXPECT_EQ(counter.counterQueues, 1);
    EXPECT_EQ(counter.Queues[0].backDist, 7200 + 4500);
    EXPECT_EQ(counter.Queues[0].backFlow[2], 16384);
    EXPECT_EQ(counter.GetStops(), 11700); // it never moved: everybody in it stops
}

// More arrive than leave on the slow green of a left turn: its queue moves, and grows by all of
// them.
TEST(QueueCounter, AFullGreenMovesTheQueueHoweverManyArrive) {
    TQueueCounter counter;
    counter.Clear(900);
    counter.AddInterval(0, 450, 900, 0, 800, 900 * 450);
    counter.AddInterval(450, 450, 900, 800, 800, 900 * 450 + 100 * 450);
    EXPECT_EQ(counter.counterQueues, 1);
    EXPECT_EQ(counter.Queues[0].backDist, 900 * 90);
    EXPECT_EQ(counter.Queues[0].frontDist, 800 * 45);
}

// The red begins with the last crumbs of a platoon; the queue begins with those who come after
// them.
TEST(QueueCounter, HardlyAnyArrivalsHideNoQueue) {
    TQueueCounter counter;
    counter.Clear(1000);
    counter.AddInterval(0, 4, 2, 0, 1800, 8);
    counter.AddInterval(4, 200, 720, 0, 1800, 8 + 144000);
    counter.AddInterval(204, 796, 0, 1800, 1800, 0);
    TQueueInfo info;
    counter.EvalQueues(info);
    EXPECT_NEAR(info.maxQueue, 14400, 10); // four vehicles
    EXPECT_GE(counter.GetStops(), 14000);
}

TEST(QueueCounter, TracesNoMoreThanEightQueues) {
    TQueueCounter counter;
    counter.Clear(1000);
    for (int i = 0; i < 9; ++i) {
        counter.AddInterval(100 * i, 50, 360, 0, 0, 18000);
        counter.AddInterval(100 * i + 50, 50, 0, 1800, 1800, 0);
    }
    EXPECT_EQ(counter.counterQueues, 8);
    EXPECT_EQ(counter.Queues[7].backT[0], 700);
}

TEST(QueueCounter, ShortWaitsCountInPart) {
    TQueueCounter counter;
    counter.Clear(1000);
    const int q = counter.NewQueue();
    counter.AddBackPoint(q, 100, 0, 0, 0);
    counter.AddBackPoint(q, 200, 3600, 1, kAll);
    counter.AddFrontPoint(q, 120, 0, 0);
    counter.AddFrontPoint(q, 200, 3600, 1);
    EXPECT_EQ(counter.GetStops(), 612); // waits from 2 s to none: half at 24 %, half at 10 %
    counter.AddFrontPoint(q, 220, 3600, 1);
    EXPECT_EQ(counter.GetStops(), 864); // everybody 2 s
}
