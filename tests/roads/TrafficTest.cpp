#include "NetworkBuilder.h"
#include "NodeTraffic.h"
#include "PonSignalUnit.h"
#include "PonVirtualControllerUnit.h"
#include "RecordedHistory.h"
#include "SceneRecords.h"
#include <gtest/gtest.h>
#include <sstream>

namespace {

using Bytes = std::vector<uint8_t>;

// Node 300 in the middle of four streets of 1000 ft, a lane of 12 ft on each leg. The crosswalk of the south leg (2) runs
// from (49840, 49773) to (50160, 49773), 32 ft from west to east.
class RecordedNode : public testing::Test {
protected:
    TNode& Draw(eObjType kind, SIM_ControlTypeEnum control = PRETIMED_CONTROLLER_TYPE) {
        net.mIsMetric = false;
        net.mPedSpeed = 4;
        NetworkBuilder builder(net);
        builder.Node(kind, 300, 5000, 5000);
        builder.Crossroads(300, 1000, {.south = 2, .north = 4, .west = 5, .east = 3});
        for (const char* leg : {"NB", "SB", "EB", "WB"}) builder.Leg(300, leg, {0, 0}, {1, 300}, {0, 0});
        if (kind == OT_SIGNAL) builder.Timing(300, control, 0, {{2, 50}, {4, 40}, {6, 50}, {8, 40}});
        for (const char* leg : {"EB", "WB"})
            if (kind == OT_UNSIG) builder.Control(300, leg, UNSIGNAL_FREE);
        for (int id = 1; id <= net.mMaxNodeId; ++id)
            if (TCNode* node = net.NetNode(id)) node->RecalcStage1(3);
        terrain.MakeTerrainFromNetwork(false);
        return *terrain.DrawnNode(300);
    }

    TCNetwork net;
    SIM_NetworkTerrain terrain{net};
    RecordedHistory history;
};

} // namespace

TEST_F(RecordedNode, PedestriansHoldEachLaneWhileTheyCrossIt) {
    LinkPedestrians pedestrians(*Draw(OT_SIGNAL).GetLink(2));
    pedestrians.mPedEnterLaneTime[0] = 30;
    pedestrians.mPedExitLaneTime[0] = 80;
    pedestrians.mPedEnterReverceLaneTime[0] = 20;
    pedestrians.mPedExitReverceLaneTime[0] = 60;
    for (const int type : {SIM_FIRST_PED, SIM_READY_PED}) pedestrians.mPedestrianRemainLife[type] = {{100, 100}}; // of 150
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
                 {SIM_READY_PED, SIM_LEFT_TO_RIGHT, false, false, {-1, -1}}, // the signal keeps this one at the curb
                 {SIM_READY_PED, SIM_LEFT_TO_RIGHT, false, true, {20, 70}},
                 {SIM_READY_PED, SIM_RIGHT_TO_LEFT, false, false, {-20, 130}}};
    for (const auto& c : cases) {
        const auto times = pedestrians.GetPedEnterExitLaneTime(c.direction, c.type, 0, c.reverseLink, c.checkStart);
        EXPECT_EQ(std::pair(times.entry, times.exit), std::pair(c.times.entry, c.times.exit))
            << "type " << c.type << " direction " << c.direction << " reverse " << c.reverseLink;
    }
}

TEST_F(RecordedNode, PedestriansWalkOnTheirOwnSideOfTheCrosswalk) {
    LinkPedestrians pedestrians(*Draw(OT_SIGNAL).GetLink(2));
    EXPECT_TRUE(pedestrians.LinkPaintDynamic(0).empty());
    pedestrians.mPedestrianRemainLife[SIM_FIRST_PED] = {{75, 75}}; // half way
    pedestrians.mPedestrianRemainLife[SIM_READY_PED] = {{200, 0}}; // longer than the walk takes
    const std::vector<PedestrianFigure> figures = pedestrians.LinkPaintDynamic(100);
    ASSERT_EQ(figures.size(), 3u);
    EXPECT_EQ(figures[0].from, (PointInfoF{50000, 49753, 0}));
    EXPECT_EQ(figures[0].to, (PointInfoF{50060, 49753, 0})) << "looks ahead, to the east";
    EXPECT_EQ(figures[0].frame, 22 % 6);
    EXPECT_EQ(figures[1].from, (PointInfoF{50000, 49793, 0}));
    EXPECT_EQ(figures[1].to, (PointInfoF{49940, 49793, 0}));
    EXPECT_EQ(figures[2].from, (PointInfoF{49840, 49753, 0})) << "at the curb, not before it";
}

TEST_F(RecordedNode, PedestriansOfTheGraphicsFileKeepTheirIds) {
    LinkPedestrians pedestrians(*Draw(OT_SIGNAL).GetLink(2));
    auto& remains = pedestrians.mPedestrianRemainLife;
    const auto write = [&] {
        history.all.clear();
        pedestrians.WriteLinkHistoryRecord(history, true);
        std::vector<TPedInfo> records(history.all.size());
        for (std::size_t i = 0; i < records.size(); ++i) EXPECT_TRUE(TakeRecord(history.all[i], records[i]));
        return records;
    };
    remains[SIM_READY_PED][SIM_LEFT_TO_RIGHT] = 150;
    TPedInfo figure = write().at(0);
    EXPECT_EQ(std::tuple(figure.mPedInfoTag, figure.id, figure.node, figure.speed), std::tuple('D', 1, 300, 0));
    EXPECT_EQ(std::pair(figure.pts[0][0], figure.pts[1][0]), std::pair(49840., 49900.));

    remains[SIM_READY_PED][SIM_LEFT_TO_RIGHT] = 0;
    remains[SIM_FIRST_PED][SIM_LEFT_TO_RIGHT] = 75;
    figure = write().at(0);
    EXPECT_EQ(std::tuple(figure.id, figure.speed, figure.frame), std::tuple(1, 40, 16 % 6)) << "who waited walks";
    EXPECT_DOUBLE_EQ(figure.pts[0][0], 49840 + 320 * (1 - 1600 / 3000.)) << "half a second ago";
    EXPECT_DOUBLE_EQ(figure.pts[1][0], 50000);

    remains[SIM_LAST_PED][SIM_LEFT_TO_RIGHT] = 140;
    EXPECT_EQ(write().at(1).id, 2);
    remains[SIM_FIRST_PED][SIM_LEFT_TO_RIGHT] = 0;
    EXPECT_EQ(write().at(0).id, 2);
    remains[SIM_READY_PED][SIM_LEFT_TO_RIGHT] = 150;
    EXPECT_EQ(write().at(1).id, -1) << "as long as the one ahead holds an id of its own";
}

TEST_F(RecordedNode, ATwoWayStopPlaysItsHistory) {
    TNode& node = Draw(OT_UNSIG);
    EXPECT_FALSE(static_cast<const TUnsig&>(node).mAllWaysStop);
    NodeTraffic traffic(node), played(node);
    traffic.WriteNodeHistoryRecord(history, true);
    EXPECT_TRUE(history.all.empty());

    traffic.mCurApproachToApprove = 8;
    traffic.pedWaiting5 = true;
    auto& remains = traffic.mLinks[2]->mPedestrians.mPedestrianRemainLife;
    remains[SIM_FIRST_PED] = {{1, 2}};
    remains[SIM_LAST_PED] = {{3, 0}};
    remains[SIM_READY_PED] = {{300, 0}};
    traffic.WriteNodeHistoryRecord(history, false);
    ASSERT_EQ(history.all, (std::vector<Bytes>{{8, 44, 1, 8},
                                               {9, 44, 1, 5, 0, 0, 0, 0, 0, 0, 0, 0, 1, 0, 0, 0},
                                               {9, 44, 1, 2, 1, 0, 2, 0, 3, 0, 0, 0, 44, 1, 0, 0}}));
    for (const Bytes& record : history.all) played.ReadNodeHistoryRecord(static_cast<SIM_HistoryRecordType>(record[0]), record);
    EXPECT_EQ(played.mCurApproachToApprove, 8);
    EXPECT_TRUE(played.pedWaiting5);
    EXPECT_EQ(played.NodePaintDynamic(0, node.mNodeElevation).size(), 4u);
    EXPECT_TRUE(played.NodePaintDynamic(0, node.mNodeElevation + 1).empty());
    EXPECT_EQ(played.mLinks[2]->mPedestrians.mPedestrianRemainLife, remains);

    played.ClearPeds();
    EXPECT_FALSE(played.pedWaiting5);
    EXPECT_EQ(played.mLinks[2]->mPedestrians.mPedestrianRemainLife[SIM_READY_PED][SIM_LEFT_TO_RIGHT], 0);
    played.SetNodeTime(252000);
    EXPECT_EQ(played.mCurApproachToApprove, 1) << "the turn begins anew";
    EXPECT_THROW(played.ReadNodeHistoryRecord(SIM_PED_LINK_RECORD, Bytes{9, 44, 1, 7, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0}),
                 RangeError)
        << "no leg there";
}

TEST_F(RecordedNode, ASignalRecordsItsControllerThenItsPedestriansThenItsLamps) {
    NodeTraffic traffic(Draw(OT_SIGNAL, NTCIP_CONTROLLER_TYPE));
    traffic.mLinks[4]->mPedestrians.mPedestrianRemainLife[SIM_FIRST_PED] = {{10, 0}};
    traffic.WriteNodeHistoryRecord(history, false);
    ASSERT_EQ(history.all.size(), 2u);
    EXPECT_EQ(history.all[0][0], SIM_CI_CONTROLLER_RECORD);
    EXPECT_EQ(history.all[1][0], SIM_PED_LINK_RECORD);

    history.all.clear();
    traffic.WriteNodeHistoryRecord(history, true);
    std::string types;
    for (const Bytes& part : history.all)
        if (part.size() == sizeof(TImageData) || part.size() == sizeof(TPedInfo)) types += static_cast<char>(part[0]);
    EXPECT_EQ(types, "DCCCCCCCCCCCC") << "a disc for each of three lamps over four lanes";
}

TEST_F(RecordedNode, GapsAreTheSmallestSinceTheyWereCleared) {
    NodeTraffic traffic(Draw(OT_UNSIG));
    for (const int value : {40, 70}) {
        traffic.mGaps.UpdateNodePathTime(2, LN_THRU, value);
        traffic.mGaps.UpdatePathPercCleared(2, LN_LEFT_TURN, value);
    }
    EXPECT_EQ(traffic.mGaps.mPathVehGapTimes[2][LN_THRU], 40);
    EXPECT_EQ(traffic.mGaps.mPathPercCleared[2][LN_LEFT_TURN], 40);
    traffic.mLinks[6]->mPedestrians.mPedestrianRemainLife[SIM_READY_PED] = {{0, 150}};
    traffic.ClearGapTimes();
    EXPECT_EQ(traffic.mGaps.mPathVehGapTimes[2][LN_THRU], 100);
    EXPECT_EQ(traffic.mGaps.mPathPercCleared[2][LN_LEFT_TURN], 100);
    EXPECT_EQ(traffic.mLinks[6]->mPedestrians.mPedestrianIsReady, (LinkPedestrians::ByDirection<bool>{{false, true}}));
}

TEST(DownLaneVehicles, KeepTheFiveNearestAndTellTheNextOne) {
    DownLaneVehicles vehicles;
    EXPECT_EQ(vehicles.GetDownLaneList(0).id, -1);
    for (const int at : {10, 30, 20}) vehicles.AddDownLaneList({.position = double(at), .id = at});
    EXPECT_EQ(vehicles.GetDownLaneList(15).id, 20);
    for (const int at : {90, 80, 99}) vehicles.AddDownLaneList({.position = double(at), .id = at});
    EXPECT_EQ(vehicles.GetDownLaneList(80).id, 99) << "in the place of the farthest";
}

TEST_F(RecordedNode, AVehicleThatHasLeftItsLaneStillCallsTheSignal) {
    struct Calls : TActuatedController {
        using TActuatedController::TActuatedController;
        bool CallsPlaced(const LaneDetectInfo&) const override { return false; }
        bool PlaceDetectorCall(const LaneDetectInfo&, int) override { return ++count > 0; }
        int count = 0;
    };
    TLink& link = *Draw(OT_SIGNAL).GetLink(2);
    LinkTraffic traffic(link);
    link.mLanes[0]->mLDI.mDetectorsNumber = 1;
    const double toStopBar = link.mInputLinkLength - link.mLanes[0]->mLaneExitToCurveEntryNegativeDist;
    for (const int detector : {50, 51}) {
        link.mLanes[0]->mLDI.mDetectors[0].mDetectorPosition = static_cast<int16_t>(detector);
        Calls controller(*net.NetNode(300));
        traffic.mDownLanes[0].Clear();
        traffic.UpdateLinkDetectors(controller);
        traffic.mDownLanes[0].AddDownLaneList({.position = toStopBar - 50, .id = 1});
        traffic.UpdateLinkDetectors(controller);
        EXPECT_EQ(controller.count, detector == 50);
    }
}

TEST_F(RecordedNode, StatisticsReturnToTheirMovementsAndLanes) {
    struct Count : TStatInfo {
        void WriteStatInfo(std::ostream& file) const override { file.put(static_cast<char>(count)); }
        void ReadStatInfo(std::istream& file, int run) override { count = file.get() * run; }
        int count = 0;
    };
    const TrafficClasses counting{.makeStatistics = []() -> std::unique_ptr<TStatInfo> { return std::make_unique<Count>(); }};
    TNode& node = Draw(OT_SIGNAL);
    NodeTraffic traffic(node, counting), read(node, counting);
    const auto count = [](const std::unique_ptr<TStatInfo>& statistics) -> int& {
        return static_cast<Count&>(*statistics).count;
    };
    const auto numbers = [&](NodeTraffic& of) {
        return std::array{&count(of.mLinks[2]->mDirectionsStatInfo[LN_RIGHT_TURN]),
                          &count(of.mLinks[2]->mChangeDirectionsStatInfo[LN_LEFT_TURN][LN_THRU]),
                          &count(of.mLinks[8]->mLanesStatInfo[0])};
    };
    int next = 0;
    for (int* number : numbers(traffic)) *number = ++next;
    std::stringstream file;
    traffic.WriteStats(file);
    read.ReadStats(file, 10);
    next = 0;
    for (const int* number : numbers(read)) EXPECT_EQ(*number, 10 * ++next);
    EXPECT_EQ(file.get(), EOF);
    EXPECT_FALSE(traffic.mLinks[2]->mDirectionsStatInfo[LN_RIGHT_TURN_2]) << "the leg has no such movement";
}

TEST_F(RecordedNode, LinkInformationHasItsFieldsWhereOthersLookForThem) {
    const LinkTraffic traffic(*Draw(OT_SIGNAL).GetLink(2));
    std::stringstream file;
    traffic.WriteLinkInfos(file);
    const std::string bytes = file.str();
    ASSERT_EQ(bytes.size(), 8u + 984 + 12) << "the link, then its one lane";
    const auto number = [&](std::size_t at) {
        int32_t value = 0;
        std::memcpy(&value, &bytes[at], sizeof value);
        return value;
    };
    const struct {
        std::size_t at;
        int value;
        const char* what;
    } expected[] = {{0, 1, "a link"},
                    {4, 984, "its length"},
                    {8, 300, "its node"},
                    {8 + 320, 49880, "left end of the stop bar, x"},
                    {8 + 324, 49720, "y"},
                    {8 + 344, 120, "width of its lanes"},
                    {8 + 956, 48000, "left edge of its surroundings, 200 ft"},
                    {992, 2, "a lane"},
                    {1000, 300, "its node"}};
    for (const auto& [at, value, what] : expected) EXPECT_EQ(number(at), value) << what;
}
