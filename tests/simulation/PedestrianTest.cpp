#include "SimulationTest.h"
#include "SimUnsignalUnit.h"

namespace quillon {

namespace {

using Bytes = std::vector<uint8_t>;

class Crosswalk : public SimulationTest {
protected:
    // From (49840, 49773) to (50160, 49773), 32 ft from west to east; walked in 15 s.
    LinkPedestrians& SouthCrosswalk(eObjType kind = OT_SIGNAL) {
        BuildCrossing(kind);
        net.mPedSpeed = 4;
        Link(300, "NB").mPedestrians.mPedestrianWalkDuration = 150;
        return Link(300, "NB").mPedestrians;
    }
};

} // namespace

TEST_F(Crosswalk, LanesAreHeldASecondBeforeAndAfterTheWalk) {
    Build([](NetworkBuilder& builder, TCNetwork& made) {
        Crossing(builder, made);
        builder.Leg(300, "NB", {1, 50}, {1, 400}, {0, 70, true});
        made.mPedSpeed = 3.5;
    });
    // Three lanes of 12 ft and 4 ft beyond either curb, at 3.5 ft/s
    const LinkPedestrians& pedestrians = Link(300, "NB").mPedestrians;
    const int length = Link(300, "NB").road.mPedestrianPathLength;
    EXPECT_NEAR(pedestrians.mPedestrianWalkDuration, length / 3.5, 0.5);
    const double span = Link(300, "NB").road.mCurbToCurb + 80;
    const auto ticks = [&](int feet) { return feet * 100 / 35.0 * length / span; };
    EXPECT_EQ(pedestrians.mPedEnterLaneTime[1], 0);
    EXPECT_NEAR(pedestrians.mPedExitLaneTime[1], ticks(16) + 10, 1);
    EXPECT_NEAR(pedestrians.mPedEnterLaneTime[0], ticks(16) - 10, 1);
    EXPECT_NEAR(pedestrians.mPedExitLaneTime[0], ticks(28) + 10, 1);
    EXPECT_EQ(pedestrians.mPedEnterReverceLaneTime[0], 0);
    EXPECT_NEAR(pedestrians.mPedExitReverceLaneTime[0], ticks(16) + 10, 1);
}

TEST_F(Crosswalk, PedestriansStartATickAfterTheyCameAndWalkInTwoGroupsAtMost) {
    LinkPedestrians& pedestrians = SouthCrosswalk(OT_UNSIG);
    Link(300, "NB").road.mLinkPedestrianNumber = 36000; // whenever the curb is free
    const auto tick = [&] {
        scheduler.IncreaseNetworkTime(1);
        pedestrians.SetPedestrianReadiness();
        pedestrians.Step();
        const auto& life = pedestrians.mPedestrianRemainLife;
        return std::array{life[SIM_FIRST_PED][1], life[SIM_LAST_PED][1], life[SIM_READY_PED][1]};
    };
    for (const std::array<int, 3> lives : {std::array{0, 0, 150},
                                           {149, 0, 0},
                                           {148, 0, 150},
                                           {147, 149, 0},
                                           {146, 148, 150},
                                           {145, 147, 0}})
        EXPECT_EQ(tick(), lives);
    // The first of them, from the right curb, is in the lane now; those from the left curb reach it
    // later.
    const int leaves = pedestrians.mPedExitLaneTime[0] - 3;
    EXPECT_TRUE(pedestrians.ConflictingWithPedestrian(leaves - 1, leaves, 0, false, false));
    EXPECT_FALSE(pedestrians.ConflictingWithPedestrian(leaves, leaves + 5, 0, false, false));
}

TEST_F(Crosswalk, PedestriansHoldEachLaneWhileTheyCrossIt) {
    LinkPedestrians& pedestrians = SouthCrosswalk();
    pedestrians.mPedEnterLaneTime[0] = 30;
    pedestrians.mPedExitLaneTime[0] = 80;
    pedestrians.mPedEnterReverceLaneTime[0] = 20;
    pedestrians.mPedExitReverceLaneTime[0] = 60;
    for (const int type : {SIM_FIRST_PED, SIM_READY_PED})
        pedestrians.mPedestrianRemainLife[type] = {{100, 100}}; // of 150
    pedestrians.mPedestrianIsWaiting[SIM_RIGHT_TO_LEFT] = true;
    const struct {
        int type, direction;
        bool reverseLink, checkStart;
        LinkPedestrians::ClearTimes times;
    } cases[] = {{SIM_FIRST_PED, SIM_RIGHT_TO_LEFT, false, false, {-20, 30}},
                 {SIM_FIRST_PED, SIM_LEFT_TO_RIGHT, false, false, {20, 70}},
                 {SIM_FIRST_PED, SIM_RIGHT_TO_LEFT, true, false, {40, 80}},
                 {SIM_FIRST_PED, SIM_LEFT_TO_RIGHT, true, false, {-30, 10}},
                 {SIM_LAST_PED, SIM_LEFT_TO_RIGHT, false, false, {-1, -1}},
                 {SIM_READY_PED,
                  SIM_LEFT_TO_RIGHT,
                  false,
                  false,
                  {-1, -1}}, // the signal keeps this one at the curb
                 {SIM_READY_PED, SIM_LEFT_TO_RIGHT, false, true, {20, 70}},
                 {SIM_READY_PED, SIM_RIGHT_TO_LEFT, false, false, {-20, 130}}};
    for (const auto& c : cases) {
        const auto times = pedestrians.GetPedEnterExitLaneTime(c.direction, c.type, 0,
                                                               c.reverseLink, c.checkStart);
        EXPECT_EQ(std::pair(times.entry, times.exit), std::pair(c.times.entry, c.times.exit))
            << "type " << c.type << " direction " << c.direction << " reverse " << c.reverseLink;
    }
}

TEST_F(Crosswalk, PedestriansWalkOnTheirOwnSideOfTheCrosswalk) {
    LinkPedestrians& pedestrians = SouthCrosswalk();
    EXPECT_TRUE(pedestrians.Figures(0).empty());
    pedestrians.mPedestrianRemainLife[SIM_FIRST_PED] = {{75, 75}}; // half way
    pedestrians.mPedestrianRemainLife[SIM_READY_PED] = {{200, 0}}; // longer than the walk takes
    const std::vector<PedestrianFigure> figures = pedestrians.Figures(100);
    ASSERT_EQ(figures.size(), 3u);
    EXPECT_EQ(figures[0].from, (PointInfoF{50000, 49753, 0}));
    EXPECT_EQ(figures[0].to, (PointInfoF{50060, 49753, 0})) << "looks ahead, to the east";
    EXPECT_EQ(figures[0].frame, 22 % 6);
    EXPECT_EQ(figures[1].from, (PointInfoF{50000, 49793, 0}));
    EXPECT_EQ(figures[1].to, (PointInfoF{49940, 49793, 0}));
    EXPECT_EQ(figures[2].from, (PointInfoF{49840, 49753, 0})) << "at the curb, not before it";
}

TEST_F(Crosswalk, PedestriansOfTheGraphicsFileKeepTheirIds) {
    LinkPedestrians& pedestrians = SouthCrosswalk();
    auto& remains = pedestrians.mPedestrianRemainLife;
    const auto write = [&] {
        const Bytes bytes = Written([&](TTrafHistoryManager& history) {
            pedestrians.WriteLinkHistoryRecord(history, true);
        });
        std::vector<TPedInfo> records(bytes.size() / sizeof(TPedInfo));
        std::memcpy(records.data(), bytes.data(), bytes.size());
        return records;
    };
    remains[SIM_READY_PED][SIM_LEFT_TO_RIGHT] = 150;
    TPedInfo figure = write().at(0);
    EXPECT_EQ(std::tuple(figure.mPedInfoTag, figure.id, figure.node, figure.speed),
              std::tuple('D', 1, 300, 0));
    EXPECT_EQ(std::pair(figure.pts[0][0], figure.pts[1][0]), std::pair(49840., 49900.));

    remains[SIM_READY_PED][SIM_LEFT_TO_RIGHT] = 0;
    remains[SIM_FIRST_PED][SIM_LEFT_TO_RIGHT] = 75;
    figure = write().at(0);
    EXPECT_EQ(std::tuple(figure.id, figure.speed, figure.frame), std::tuple(1, 40, 16 % 6))
        << "who waited walks";
    EXPECT_DOUBLE_EQ(figure.pts[0][0], 49840 + 320 * (1 - 1600 / 3000.)) << "half a second ago";
    EXPECT_DOUBLE_EQ(figure.pts[1][0], 50000);

    remains[SIM_LAST_PED][SIM_LEFT_TO_RIGHT] = 140;
    EXPECT_EQ(write().at(1).id, 2);
    remains[SIM_FIRST_PED][SIM_LEFT_TO_RIGHT] = 0;
    EXPECT_EQ(write().at(0).id, 2);
    remains[SIM_READY_PED][SIM_LEFT_TO_RIGHT] = 150;
    EXPECT_EQ(write().at(1).id, -1) << "as long as the one ahead holds an id of its own";
}

TEST_F(Crosswalk, ATwoWayStopPlaysItsHistory) {
    LinkPedestrians& pedestrians = SouthCrosswalk(OT_UNSIG);
    auto& remains = pedestrians.mPedestrianRemainLife;
    auto& node = static_cast<TUnsig&>(*scheduler.Node(300));
    node.mCurApproachToApprove = 8;
    node.pedWaiting5 = true;
    remains = {{{{{1, 2}}, {{3, 0}}, {{300, 0}}}}};
    const auto recorded = remains;
    Bytes bytes =
        Written([&](TTrafHistoryManager& history) { node.WriteNodeHistoryRecord(history, false); });
    ASSERT_EQ(bytes, (Bytes{8, 44, 1, 8,                                      //
                            9, 44, 1, 5, 0, 0, 0, 0, 0, 0, 0, 0, 1,  0, 0, 0, //
                            9, 44, 1, 2, 1, 0, 2, 0, 3, 0, 0, 0, 44, 1, 0, 0}));
    pedestrians.mPedestrianIsWaiting.fill(true);
    node.ClearPeds();
    node.SetNodeTime(kSeven);
    EXPECT_EQ(std::tuple(node.mCurApproachToApprove, node.pedWaiting5, remains[SIM_READY_PED][0]),
              std::tuple(1, false, 0));

    bytes.insert(bytes.end(), {9, 44, 1, 7, 0, 0, 0,  0, 0, 0, 0,
                               0, 0,  0, 0, 0, 8, 44, 1, 5, 5}); // legs that it lacks
    for (std::span<const uint8_t> slice = bytes; const auto record = TakeHistoryRecord(slice);)
        node.ReadNodeHistoryRecord(record->tag, record->bytes);
    EXPECT_EQ(std::tuple(node.mCurApproachToApprove, node.pedWaiting5), std::tuple(8, true));
    EXPECT_EQ(remains, recorded);
    EXPECT_EQ(
        pedestrians.GetPedEnterExitLaneTime(SIM_LEFT_TO_RIGHT, SIM_READY_PED, 0, false, false),
        LinkPedestrians::ClearTimes{})
        << "the state of the time before is forgotten";
}

TEST_F(Crosswalk, ASignalGivesTheGraphicsFileItsPedestriansThenItsLamps) {
    SouthCrosswalk().mPedestrianRemainLife[SIM_FIRST_PED] = {{10, 0}};
    Bytes bytes = Written([&](TTrafHistoryManager& history) {
        scheduler.Node(300)->WriteNodeHistoryRecord(history, true);
    });
    bytes.insert(bytes.end(), {'X', 0, 0, 0});
    std::string types;
    for (std::span<const uint8_t> slice = bytes; const auto record = TakeGraphicsRecord(slice);)
        types += static_cast<char>(record->type);
    EXPECT_EQ(types, "DCCCCCCCCCCCC") << "a disc for each of three lamps over four lanes";
}

} // namespace quillon
