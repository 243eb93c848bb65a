#include "Downtown.h"
#include "DrivingTest.h"
#include "PonSignalUnit.h"
#include "SimCircleUnit.h"

namespace quillon {
namespace {

class Crossings : public DrivingTest {
protected:
    TUnsig& Node() { return static_cast<TUnsig&>(*scheduler.Node(kNode)); }
    void BuildEmpty(const std::function<void(NetworkBuilder&, TCNetwork&)>& junction) {
        Build([&](NetworkBuilder& builder, TCNetwork& made) {
            junction(builder, made);
            for (const char* leg : junctions::kLegs)
                for (const auto& group : builder.Approach(kNode, leg).lngrps)
                    if (group) group->mLaneGroupVolume = 0;
        });
    }
};

TEST_F(Crossings, TheGapGrowsWithTheTimeThatAVehicleNeedsToCross) {
    BuildTwoWayStop();
    const TVehicle& car =
        Put("NB", {.lane = 0, .beforeStopBar = 10, .speed = 0, .turn = LN_LEFT_TURN, .driver = 9});
    ASSERT_LT(car.GetDownCurveDist() + 160, 3.6 * 253);
    EXPECT_EQ(Node().GetGap(car, LEFT_GAP_TYPE), 33); // 85 % of 3.9 s
    const TVehicle& truck = Put(
        "SB",
        {.lane = 0, .beforeStopBar = 10, .speed = 0, .turn = LN_LEFT_TURN, .driver = 0, .type = 5});
    const double seconds = (truck.GetDownCurveDist() + 640) / 187.0;
    EXPECT_NEAR(Node().GetGap(truck, LEFT_GAP_TYPE), 11.5 * (seconds + 3.9 - 3.6), 1.1);
}

// The main street's car is two seconds away, or seven.
TEST_F(Crossings, TheSideStreetWaitsOnlyForThoseWhosePathItMeetsTooSoon) {
    BuildTwoWayStop();
    const struct {
        DirectionEnum minor;
        const char* leg;
        double away;
        DirectionEnum major;
        bool waits;
    } cases[] = {
        {LN_THRU, "EB", 860, LN_THRU, true},       {LN_THRU, "WB", 860, LN_THRU, true},
        {LN_THRU, "EB", 3000, LN_THRU, false},     {LN_THRU, "EB", 860, LN_RIGHT_TURN, false},
        {LN_RIGHT_TURN, "EB", 860, LN_THRU, true}, {LN_RIGHT_TURN, "WB", 860, LN_THRU, false},
        {LN_LEFT_TURN, "WB", 860, LN_THRU, true},  {LN_LEFT_TURN, "WB", 860, LN_RIGHT_TURN, false}};
    for (const auto& [minor, leg, away, major, waits] : cases) {
        SCOPED_TRACE(testing::Message()
                     << int{minor} << " against " << leg << int{major} << " at " << away);
        scheduler.ClearVehs();
        scheduler.UpdateNodesToNetworkTime();
        const TVehicle& main = Put(leg, {1, away, 431, major});
        const TVehicle& side = Put("NB", {0, 10, 0, minor});
        ASSERT_GE(TickUntil([&] { return side.RouteStepIsApproved(1); }), 0);
        EXPECT_EQ(HasEntered(main), waits);
        if (away == 3000) EXPECT_TRUE(main.RouteStepIsCondApproved(1)); // goes on, ready to stop
        ASSERT_GE(TickUntil([&] { return HasEntered(main); }), 0);
        if (major == LN_THRU) EXPECT_GT(main.mVehSpeed, 425);
    }
}

TEST_F(Crossings, AtAnAllWayStopEverybodyStopsAndWhoCameFirstGoesFirst) {
    BuildEmpty(junctions::AllWayStop);
    for (const auto& [firstLeg, secondLeg] : {std::pair{"NB", "EB"}, {"EB", "NB"}}) {
        scheduler.ClearVehs();
        const TVehicle &first = Put(firstLeg, {0, 2500, 400}),
                       &second = Put(secondLeg, {0, 2900, 400});
        ASSERT_GE(TickUntil([&] { return first.RouteStepIsApproved(1); }), 0);
        EXPECT_LT(first.mVehSpeed, 55);
        ASSERT_GE(TickUntil([&] { return second.RouteStepIsApproved(1); }), 0);
        ASSERT_TRUE(HasEntered(first));
        EXPECT_NEAR(first.CurNodePathPercCleared(), 70, 10);
    }
}

TEST_F(Crossings, WhoStopsBetweenTwoLanesAtASlantingLineGetsItsTurn) {
    Build([](NetworkBuilder& builder, TCNetwork&) {
        builder.Stop(kNode, 5000, 5000);
        for (const auto& [id, x, y] :
             {std::tuple{2, 5000, 4000}, {4, 5000, 6000}, {5, 4000, 4600}, {3, 6000, 5400}})
            builder.External(id, x, y);
        builder.Street("North", 30, {2, kNode, 4});
        builder.Street("Slant", 30, {5, kNode, 3});
        builder.Connect();
        for (const char* leg : junctions::kLegs)
            builder.Leg(kNode, leg, {0, 0, true}, {2, 0}, {0, 0, true});
    });
    const TLink& link = Link(kNode, "NB");
    ASSERT_GT(link.DistanceToPathCurveEntry(1, false, 0),
              link.DistanceToPathCurveEntry(0, false, 0) + 30);
    TVehicle& car = Put("NB", {0, 10, 0});
    car.mLaneChangeTime10 = 9;
    car.mVehLaneOffset = 0.6;
    EXPECT_GE(TickUntil([&] { return HasEntered(car); }, 50), 0);
}

TEST_F(Crossings, AnApprovalEndsWithThoseOfAllLaterNodes) {
    BuildTwoWayStop();
    TVehicle& car = Put("EB", {1, 500, 400});
    const sVehFlags all{VF_APPROVED_0, VF_APPROVED_1, VF_APPROVED_2, VF_APPROVED_3};
    car.mVehFlags = all;
    EXPECT_FALSE(car.RouteStepIsApproved(4));
    car.UnApprove(2);
    EXPECT_EQ(car.mVehFlags, sVehFlags({VF_APPROVED_0, VF_APPROVED_1}));
    car.mVehFlags = all + VF_COND_APPROVED_3;
    car.CondApproveVeh(1);
    EXPECT_EQ(car.mVehFlags, sVehFlags({VF_APPROVED_0, VF_COND_APPROVED_1}));
    EXPECT_FALSE(car.ApproveVeh(2)) << "by a node that has not heard of that yet";
}

// Something before it holds it up from the green into the red.
TEST_F(Crossings, WhoCreepsToTheLineAtASignalStopsAtRed) {
    BuildCrossing();
    scheduler.ClearVehs();
    scheduler.UpdateNodesToNetworkTime();
    const auto& signal = static_cast<const ::TSignalized&>(scheduler.Node(kNode)->road);
    const auto shows = [&](SIM_TrafficSignalEnum colour, int since) {
        return signal.mNodeTrafficSignals[4][LN_THRU] == colour &&
               signal.mNodeSignalsDuration[4][LN_THRU] >= since;
    };
    ASSERT_GE(TickUntil([&] { return shows(PROT_GREEN_TRAFFIC_SIGNAL, 100); }, 1500), 0);
    TVehicle& car = Put("EB", {.lane = 0, .beforeStopBar = 350, .speed = 10});
    const auto creepUntil = [&](SIM_TrafficSignalEnum colour) {
        return TickUntil([&] { return car.mVehSpeed = 10, shows(colour, 0); });
    };
    ASSERT_GE(creepUntil(PROT_YELLOW_TRAFFIC_SIGNAL), 0);
    EXPECT_TRUE(car.RouteStepIsApproved(1));
    ASSERT_GE(creepUntil(PROT_RED_TRAFFIC_SIGNAL), 0);
    ASSERT_FALSE(HasEntered(car));
    Tick(100);
    EXPECT_FALSE(HasEntered(car));
}

TEST_F(Crossings, HowFarOneMayStandInTheNodeIsTheLaneGroupsRule) {
    BuildTwoWayStop();
    TLink& exit = *Link(kNode, "EB").NextLinkByDirection(LN_THRU);
    TVehicle& car = Put("EB", {1, 10, 0});
    const double pathEnd = -car.GetUpCurve(2)->mNodePathExitToLaneEntry;
    TVehicle& last = Put(exit, {0, 0, 0, LN_EXIT});
    const struct {
        int rule;
        double room; // from the end of the node's path to the rear of the last one
        bool enters;
    } cases[] = {{0, 211, true},  {0, 209, false},  {2, 1, true},   {2, -1, false},
                 {3, -209, true}, {3, -211, false}, {1, -300, true}};
    for (const auto& [rule, room, enters] : cases) {
        Link(kNode, "EB").app().GetLaneGroup(LN_THRU)->mEnterBlockedIntersection = rule;
        last.mVehLinkDistance = pathEnd + room + last.mVehLength;
        EXPECT_EQ(car.HasRoomDownstream(1), enters) << rule << " with " << room;
    }
}

TEST_F(Crossings, WhoIsBoundForAFullBayLeavesNoRoomBehindIt) {
    Build(Downtown{.side = 2, .apart = 200, .lanes = 1, .volume = 0, .bays = true});
    TVehicle& car = Put(Link(1, "EB"), {1, 10, 0});
    TLink& exit = Link(2, "EB");
    Put(exit, {1, 1000, 200, LN_LEFT_TURN});
    EXPECT_TRUE(car.HasRoomDownstream(1));
    Put(exit, {0, 900, 0, LN_LEFT_TURN});
    EXPECT_FALSE(car.HasRoomDownstream(1));
}

// Everybody may pass the bend, but those who come to the queue behind it will stop before it.
TEST_F(Crossings, AQueueThatReachesBackOverABendLeavesNoRoomBeforeIt) {
    constexpr int kBend = 9, kNext = 3;
    for (const bool queues : {false, true}) {
        Build([&](NetworkBuilder& builder, TCNetwork&) {
            builder.Stop(kNode, 0, 0);
            builder.Bend(kBend, 100, 0);
            builder.Stop(kNext, 240, 0);
            for (const auto& [id, x, y] :
                 {std::tuple{21, -900, 0}, {22, 0, 900}, {23, 240, 900}, {24, 1200, 0}})
                builder.External(id, x, y);
            builder.Street("Main Street", 30, {21, kNode, kBend, kNext, 24});
            builder.Street("Oak Street", 30, {22, kNode});
            builder.Street("Elm Street", 30, {23, kNext});
            builder.Connect();
            for (const int node : {kNode, kNext}) builder.Leg(node, "EB", {}, {1, 0}, {});
            builder.Control(kNode, "EB", UNSIGNAL_FREE);
        });
        for (int place = 0; queues && place < 7; ++place)
            Put(Link(kNext, "EB"), {0, 10.0 + 220 * place, 0});
        for (int place = 0; place < 2; ++place)
            Put(Link(kBend, "EB"), {0, 150.0 + 300 * place, 150});
        TVehicle& car = Put("EB", {0, 10, 0});
        Tick();
        EXPECT_EQ(car.HasRoomDownstream(1), !queues);
    }
}

TEST_F(Crossings, ATurnWaitsForThePedestrianInItsExit) {
    BuildTwoWayStop();
    LinkPedestrians& crosswalk = Link(kNode, "NB").mPedestrians;
    crosswalk.mPedestrianRemainLife[SIM_FIRST_PED][SIM_LEFT_TO_RIGHT] =
        crosswalk.mPedestrianWalkDuration;
    const int cleared =
        crosswalk.GetPedEnterExitLaneTime(SIM_LEFT_TO_RIGHT, SIM_FIRST_PED, 0, true, false).exit;
    const TVehicle& turning = Put("EB", {1, 10, 0, LN_RIGHT_TURN});
    const TVehicle& through = Put("WB", {1, 10, 0});
    EXPECT_EQ(TickUntil([&] { return through.RouteStepIsApproved(1); }), 1);
    const int waited = TickUntil([&] { return turning.RouteStepIsApproved(1); });
    EXPECT_GT(waited, cleared - 25); // it sets off in time to pass behind
    EXPECT_LE(waited, cleared);
}

TEST_F(Crossings, ARoundaboutsEntryGivesWayToTheCircle) {
    BuildEmpty(
        [](NetworkBuilder& builder, TCNetwork& made) { junctions::Roundabout(builder, made, 1); });
    for (const auto& [turn, passesTheEntry] : {std::pair{LN_THRU, true}, {LN_RIGHT_TURN, false}}) {
        scheduler.ClearVehs();
        const TVehicle& circling = Put("EB", {0, 100, 200, turn});
        ASSERT_GE(TickUntil([&] { return HasEntered(circling); }), 0);
        Tick(20);
        const TVehicle& entering = Put("NB", {0, 10, 0});
        const int waited = TickUntil([&] { return entering.RouteStepIsApproved(1); });
        EXPECT_EQ(waited > 10, passesTheEntry) << waited;
        EXPECT_LE(circling.mVehSpeed, static_cast<TCircle&>(Node()).circle.speedLimit);
    }
}

TEST_F(Crossings, AnIslandsSignSaysWhoStops) {
    for (const auto& [channel, stops] : {std::pair{1, false}, {2, false}, {3, true}}) {
        BuildTwoWayStop(1, [&](NetworkBuilder& builder) {
            builder.Leg(kNode, "NB", {0, 0, true}, {1, 0}, {1, 0});
            junctions::Islands(builder, net, channel);
        });
        const TVehicle& car = Put("NB", {1, 3000, 400, LN_RIGHT_TURN});
        ASSERT_GE(TickUntil([&] { return car.IsOnIsland(); }), 0);
        double slowest = 400;
        ASSERT_GE(TickUntil([&] {
                      return slowest = std::min(slowest, car.mVehSpeed), !car.IsOnIsland();
                  }),
                  0);
        EXPECT_EQ(slowest < 15, stops) << channel << ": " << slowest;
        Tick();
        EXPECT_FALSE(car.mHas_Made_RT_Stop); // or it would not stop at the next island
    }
}

// An island keeps its channel when the node's signal is taken away.
TEST_F(Crossings, WithoutASignalOneYieldsAtItsIsland) {
    constexpr int kYield = 1, kSignal = 4;
    const auto waited = [this](int channel) {
        BuildTwoWayStop(1, [&](NetworkBuilder& builder) {
            builder.Leg(kNode, "NB", {0, 0, true}, {1, 0}, {1, 0});
            junctions::Islands(builder, net, channel);
        });
        const TVehicle& car = Put("NB", {1, 2000, 400, LN_RIGHT_TURN});
        for (const int away : {1500, 2000, 2500}) Put("EB", {0, double(away), 300});
        TickUntil([&] { return car.IsOnIsland(); });
        return TickUntil([&] { return !car.IsOnIsland(); });
    };
    EXPECT_GT(waited(kYield), 60);
    EXPECT_EQ(waited(kSignal), waited(kYield));
}

// The street is never empty: a truck crawls along it.
TEST_F(Crossings, WhoIsHeldUpOnAnIslandAfterAReleaseGetsAnother) {
    BuildTwoWayStop(1, [&](NetworkBuilder& builder) {
        builder.Leg(kNode, "NB", {0, 0, true}, {1, 0}, {1, 0});
        junctions::Islands(builder, net, 3);
    });
    TVehicle& car = Put("NB", {1, 2000, 300, LN_RIGHT_TURN});
    ASSERT_GE(TickUntil([&] { return car.mRTI_Approve_No_Conflict; }), 0);
    TVehicle& truck =
        Put(*car.mRoute.mLinks[1],
            {.lane = 0, .beforeStopBar = 5000, .speed = 0, .turn = LN_EXIT, .type = 5});
    truck.mRoute.mLinksSpeed[1] = 50;
    car.mVehFlags -= VF_APPROVED_0;
    EXPECT_GE(TickUntil([&] { return !car.IsOnIsland(); }, 50), 0);
}

// He has left his link before its stop bar, and turns at its end.
TEST_F(Crossings, WhoIsOnAnIslandCountsForTheTurnThatHeMakes) {
    constexpr int kNext = 7;
    for (const int channel : {1, 2, 3, 4}) {
        SCOPED_TRACE(channel);
        Build([&](NetworkBuilder& builder, TCNetwork&) {
            builder.Stop(kNode, 0, 0);
            builder.Signal(kNext, 900, 0);
            builder.External(2, -900, 0);
            builder.External(3, 1800, 0);
            builder.Street("Main Street", 30, {2, kNode, kNext, 3});
            for (const auto& [node, x] : {std::pair{kNode, 0}, {kNext, 900}}) {
                builder.External(10 + node, x, -900);
                builder.External(20 + node, x, 900);
                builder.Street("Cross Street", 30, {10 + node, node, 20 + node});
            }
            builder.Connect();
            builder.Leg(kNode, "SB", {0, 0, true}, {1, 0}, {0, 0, true});
            builder.Leg(kNext, "EB", {0, 0, true}, {1, 0}, {1, 0});
            builder.Approach(kNext, "EB").mRightChannelType = uint8_t(channel);
            builder.Approach(kNext, "EB").RightRadius = 70;
        });
        scheduler.bRecording = true;
        TVehicle& car = Put("SB", {0, 10, 0, LN_LEFT_TURN});
        car.mRoute.mDirections[2] = LN_RIGHT_TURN;
        car.mRoute.mDirections[3] = LN_EXIT;
        car.computeInternals();
        int ticks = 0;
        const auto hasPassedTheLine = [&] {
            ticks += car.mNodeId == kNext || car.IsOnIsland();
            return car.OnRTIPathLane() && !car.IsOnIsland();
        };
        ASSERT_GE(TickUntil(hasPassedTheLine, 1500), 0);
        const TLink &link = Link(kNext, "EB"), &next = *link.NextLinkByDirection(LN_RIGHT_TURN);
        for (const auto* counted : {&link.mDirectionsStatInfo[LN_RIGHT_TURN],
                                    &link.mChangeDirectionsStatInfo[LN_LEFT_TURN][LN_RIGHT_TURN],
                                    &link.mLanesStatInfo[1]}) {
            const TIntvlStatInfo& record = (*counted)->Record(0);
            EXPECT_EQ(record.mIntvlTime, ticks);
            EXPECT_EQ(std::pair(record.mEnteredVehsNumber, record.mExitedVehsNumber),
                      std::pair(1.0, 1.0));
        }
        EXPECT_EQ(next.mDirectionsStatInfo[LN_THRU]->Record(0).mIntvlTime, 0);
        EXPECT_EQ(next.mDirectionsStatInfo[LN_THRU]->Record(0).mCurVehsNumber, 1);
    }
}

// Between two islands a street can be so short.
TEST_F(Crossings, WhoLeavesAStreetInFrontOfAnIslandsLineIsCountedThere) {
    constexpr int kNext = 7;
    Build([&](NetworkBuilder& builder, TCNetwork&) {
        for (const auto& [node, y] : {std::pair{kNode, 0}, {kNext, -130}}) {
            builder.Stop(node, 0, y);
            builder.External(10 + node, -900, y);
            builder.External(20 + node, 900, y);
            builder.Street("Main Street", 30, {10 + node, node, 20 + node});
        }
        builder.External(2, 0, -1000);
        builder.External(4, 0, 900);
        builder.Street("Cross Street", 30, {2, kNext, kNode, 4});
        builder.Connect();
        for (const auto& [node, leg] : {std::pair{kNode, "EB"}, {kNext, "SB"}}) {
            builder.Leg(node, leg, {0, 0, true}, {1, 0}, {1, 0});
            builder.Control(node, leg, UNSIGNAL_FREE);
            builder.Approach(node, leg).mRightChannelType = 3;
            builder.Approach(node, leg).RightRadius = 70;
        }
    });
    scheduler.bRecording = true;
    TVehicle& car = Put("EB", {1, 500, 200, LN_RIGHT_TURN});
    car.mRoute.mDirections[2] = LN_RIGHT_TURN;
    car.mRoute.mDirections[3] = LN_EXIT;
    car.computeInternals();
    ASSERT_GE(TickUntil([&] { return car.mNodeId == kNext; }), 0);
    ASSERT_GE(TickUntil([&] { return car.mNodeId != kNext || !car.IsOnIsland(); }), 0);
    ASSERT_NE(car.mNodeId, kNext) << "has passed the line";
    for (const TLink* link : {&Link(kNode, "EB"), &Link(kNext, "SB")})
        EXPECT_EQ(link->mDirectionsStatInfo[LN_RIGHT_TURN]->Record(0).mExitedVehsNumber, 1);
}

TEST_F(Crossings, TheirTurnIsPlayedBackUnlessItCannotBe) {
    BuildTwoWayStop();
    Node().mCurApproachToApprove = 3;
    Node().pedWaiting5 = true;
    const std::vector<uint8_t> written = Written(
        [&](TTrafHistoryManager& history) { Node().WriteNodeHistoryRecord(history, false); });
    EXPECT_THAT(written,
                testing::ElementsAre(8, 44, 1, 3, 9, 44, 1, 5, 0, 0, 0, 0, 0, 0, 0, 0, 1, 0, 0, 0));
    for (const uint8_t approach : {8, 0, 5, 10}) {
        Node().ReadNodeHistoryRecord(SIM_UNSIG_NODE_RECORD,
                                     std::array<uint8_t, 4>{8, 44, 1, approach});
        EXPECT_EQ(Node().mCurApproachToApprove, 8);
    }
}

} // namespace
} // namespace quillon
