// The same junction, however it was entered: its streets drawn in any order, its cells typed in any
// order, streets divided and joined again.
#include "EditorNetwork.h"
#include "PonApproachIds.h"
#include "TemporaryFolder.h"
#include "TestFolders.h"
#include <algorithm>
#include <gmock/gmock.h>
#include <numbers>

namespace {

constexpr PointInfo kMiddle{0, 0, 0};

PointInfo EndAt(double bearing, int reach = 1000) {
    const double angle = bearing * std::numbers::pi / 180;
    return {static_cast<int>(std::lround(reach * std::sin(angle))),
            static_cast<int>(std::lround(reach * std::cos(angle))), 0};
}

// Legs drawn one after the other, from their outer ends to the middle.
struct Junction : EditorNetwork {
    explicit Junction(const std::vector<int>& bearings) {
        for (const int bearing : bearings) Draw(bearing);
    }
    void Draw(int bearing) {
        const PointInfo end = EndAt(bearing);
        Line(end.x, end.y, kMiddle.x, kMiddle.y);
    }
    TCNode& Node() { return *net.NetNode(net.NodeInPoint(kMiddle)); }
    TSApproach& From(int bearing) {
        const int end = net.NodeInPoint(EndAt(bearing));
        return static_cast<TSApproach&>(*Node().GetApproach(Node().FindApproachIdFromNode(end)));
    }
    TSLaneGroup& Way(int from, int to) {
        return *From(from).GetLG(From(from).FindDirectionToApproach(From(to).mApproachId));
    }
};

// By the nodes from, over and to which somebody drives
std::map<std::array<int, 3>, int> Volumes(const TSNetwork& net) {
    std::map<std::array<int, 3>, int> found;
    for (TCNode* node : net.Nodes())
        ForEachLaneGroup(*node, [&](const TSLaneGroup& group) {
            found[{group.LaneGroupApproach().mAppSourceNodeId, node->mNodeId,
                   group.mDestinationNodeId}] = group.mLaneGroupVolume;
        });
    return found;
}

// Cycle and reference phases by node
std::map<int, std::pair<int, int>> Timings(const TSNetwork& net) {
    std::map<int, std::pair<int, int>> found;
    for (TCNode* node : net.Nodes())
        if (const TSSignal* signal = AsSignal(node))
            found[node->mNodeId] = {signal->SPlan()->mTimePlanCycle,
                                    signal->SPlan()->GetRefPhaseOld()};
    return found;
}

} // namespace

TEST(AnyOrder, TwoBentStreetsCrossHoweverTheyAreDrawn) {
    const std::array<int, 4> crossings[] = {
        {20, 110, 220, 270}, {45, 135, 191, 281}, {0, 100, 150, 270}, {70, 160, 280, 320}};
    for (const auto& [one, two, three, four] : crossings) {
        std::vector<int> legs{one, two, three, four};
        do {
            SCOPED_TRACE(testing::PrintToString(legs));
            Junction junction(legs);
            for (const auto& [from, to] :
                 {std::pair{one, three}, {three, one}, {two, four}, {four, two}})
                EXPECT_EQ(junction.Way(from, to).mLaneGroupDirection, LN_THRU) << from;
        } while (std::ranges::next_permutation(legs).found && !HasFailure());
    }
}

TEST(AnyOrder, ACrossingWithTrafficKeepsItsMovementsWhenALegIsMovedALittle) {
    Junction junction({0, 100, 150, 270});
    const auto before = junction.Way(0, 150).mLaneGroupDirection;
    junction.Way(0, 150).SetData(300, itVolume);
    const PointInfo end = EndAt(100);
    junction.net.MoveNetworkNode(junction.net.NodeInPoint(end), {end.x, end.y - 40, 0});
    EXPECT_EQ(junction.Way(0, 150).mLaneGroupDirection, before);
}

// Each node lies beyond its neighbours until they have theirs, too. In between, entries are undone
// and redone.
TEST(AnyOrder, ATownKeepsItsVolumesAndTimingsWhileSurveyedCoordinatesAreTyped) {
    EditorNetwork editor;
    TSNetwork& net = editor.net;
    ASSERT_EQ(net.OpenFile(SampleFile("Downtown.pon")), TSNetwork::OpenResult::Opened);
    const auto before = std::pair(Volumes(net), Timings(net));
    std::map<int, PointInfo> surveyed;
    for (const TCNode* node : net.Nodes())
        surveyed[node->mNodeId] = {node->mCNodePoint.x + 5130, node->mCNodePoint.y + 3370, 0};
    for (const auto& [id, point] : surveyed) {
        net.MoveNetworkNode(id, {point.x, net.NetNode(id)->mCNodePoint.y, 0});
        if (id == 6) {
            net.MoveNetworkNode(id, {point.x, -point.y, 0});
            net.undoMang.PerformUndo();
            net.undoMang.PerformUndo();
            net.undoMang.PerformRedo();
        }
        net.MoveNetworkNode(id, point);
    }
    EXPECT_EQ(std::pair(Volumes(net), Timings(net)), before);
}

TEST(AnyOrder, ACrowdedJunctionComesBackFromItsFileWithAllItsVolumes) {
    const TemporaryFolder folder;
    Junction junction({124, 2, 29, 297, 197, 54});
    junction.net.SetAllLnGrps(70, itVolume, "%any%", {});
    ASSERT_EQ(junction.Nodes(), 7);
    ASSERT_TRUE(junction.net.SaveFileEx(folder / "whole.pon", false));
    ASSERT_TRUE(junction.net.SavePartFile(folder / "part.pon", {1, 2, 3, 4, 5, 6, 7}));
    for (const char* file : {"whole.pon", "part.pon"}) {
        EditorNetwork opened;
        ASSERT_EQ(opened.net.OpenFile(folder / file), TSNetwork::OpenResult::Opened);
        EXPECT_EQ(Volumes(opened.net), Volumes(junction.net)) << file;
    }
}

// A bay that is entered before the lanes beside it has room once they are there.
TEST(AnyOrder, TurnBaysAreThereWhicheverCellsComeFirst) {
    using Entry = std::pair<const char*, void (*)(Junction&)>;
    const std::vector<Entry> entries{{"turn lanes",
                                      [](Junction& junction) {
                                          junction.Way(180, 270).SetData(1, IT_LANE_GROUP_LANES);
                                          junction.Way(180, 90).SetData(1, IT_LANE_GROUP_LANES);
                                      }},
                                     {"bays",
                                      [](Junction& junction) {
                                          junction.From(180).SetData(200, itStorageLength);
                                          junction.From(180).SetData(150, itStorageLengthRt);
                                      }},
                                     {"through lanes", [](Junction& junction) {
                                          junction.Way(180, 0).SetData(2, IT_LANE_GROUP_LANES);
                                      }}};
    std::vector<std::size_t> order{0, 1, 2};
    do {
        Junction junction({0, 90, 180, 270});
        std::string typed;
        for (const std::size_t i : order) {
            entries[i].second(junction);
            typed += std::string(entries[i].first) + ", ";
        }
        for (const SIM_Overridable lanes : junction.From(180).mFStorageLanes)
            EXPECT_EQ(OverridableRaw(lanes), 1) << typed; // computed
    } while (std::ranges::next_permutation(order).found);
}

// 1,400 ft that were entered for 1,000 on the map, from the west; and 20 s back.
TEST(AnyOrder, ADrivewayLeavesAStreetAsLongAsItWasEntered) {
    EditorNetwork town;
    town.Line(0, 0, 1000, 0);
    for (const int x : {0, 1000}) town.Line(x, -500, x, 500);
    const auto from = [&](int x, int next) -> TCApproach& {
        const TCNode& node = *town.net.NetNode(town.net.NodeInPoint({x, 0}));
        return *node.GetApproach(node.FindApproachIdFromNode(town.net.NodeInPoint({next, 0})));
    };
    from(1000, 0).SetData(1400, itDistance);
    from(0, 1000).SetData(200, itTravelTime);

    town.Line(300, 0, 300, -500);
    EXPECT_EQ(from(300, 0).InputApproachLinkDistance(), 420);
    EXPECT_EQ(from(1000, 300).InputApproachLinkDistance(), 980);
    EXPECT_EQ(OverridableValue(from(300, 1000).FTravelTime), 140);
    EXPECT_EQ(OverridableValue(from(0, 300).FTravelTime), 60);
    EXPECT_EQ(from(0, 300).InputApproachLinkDistance(), 300);

    town.net.DeleteNode(town.net.NodeInPoint({300, 0}), false);
    EXPECT_EQ(from(1000, 0).InputApproachLinkDistance(), 1400);
    EXPECT_EQ(OverridableValue(from(0, 1000).FTravelTime), 200);
    EXPECT_EQ(OverridableRaw(from(0, 1000).mInputApproachLinkDistance), 1000);
    for (int steps = 0; steps < 2; ++steps) town.net.undoMang.PerformUndo();
    EXPECT_EQ(from(1000, 0).InputApproachLinkDistance(), 1400);
    EXPECT_TRUE(IsOverridden(from(0, 1000).FTravelTime));
}

TEST(AnyOrder, AStreetFromOutsideKeepsItsEntriesWhenItsDrivewayIsDeleted) {
    EditorNetwork town;
    town.Line(0, 0, 1000, 0);
    town.Line(1000, -500, 1000, 500);
    const auto from = [&](int next) -> TCApproach& {
        const TCNode& node = *town.net.NetNode(town.net.NodeInPoint({1000, 0}));
        return *node.GetApproach(node.FindApproachIdFromNode(town.net.NodeInPoint({next, 0})));
    };
    from(0).SetData(1400, itDistance);
    from(0).SetData(350, itTravelTime);
    town.Line(300, 0, 300, -500);
    EXPECT_EQ(from(300).InputApproachLinkDistance(), 980);
    town.net.DeleteNode(town.net.NodeInPoint({300, 0}), false);
    EXPECT_EQ(from(650).InputApproachLinkDistance(), 1400);
    EXPECT_EQ(OverridableValue(from(650).FTravelTime), 350);
    town.net.undoMang.PerformUndo();
    EXPECT_EQ(from(300).InputApproachLinkDistance(), 980);
}

// 500 ft were entered for the first 300 of 1,000. Both driveways go in one step.
TEST(AnyOrder, AStreetIsAsLongWhicheverOfItsDrivewaysGoesFirst) {
    for (const auto& [first, second] : {std::pair{300, 600}, {600, 300}}) {
        EditorNetwork town;
        town.Line(0, 0, 1000, 0);
        for (const int x : {0, 300, 600, 1000}) town.Line(x, -500, x, 500);
        const auto at = [&](int x) { return town.net.NodeInPoint({x, 0}); };
        const auto from = [&](int x, int next) -> TCApproach& {
            const TCNode& node = *town.net.NetNode(at(x));
            return *node.GetApproach(node.FindApproachIdFromNode(at(next)));
        };
        from(300, 0).SetData(500, itDistance);
        NetTrans trans(town.net);
        for (const int x : {first, second}) town.net.DeleteNode(at(x), false);
        trans.end();
        EXPECT_EQ(from(1000, 0).InputApproachLinkDistance(), 500 + 300 + 400) << first;
    }
}

// 1,400 ft were entered for 1,450 on the map, or half of it, before nodes divided such entries, and
// 35 s back, where one drives faster. Or 800 ft were entered for the last 750 alone.
TEST(AnyOrder, AStreetOfAnOlderFileIsAsLongAsItWasEnteredWithoutItsDriveways) {
    struct Case {
        std::vector<int> driveways; // as they are deleted
        int entered, whole;
    };
    for (const Case& c : {Case{{300, 700}, 1400, 1400}, Case{{700, 300}, 1400, 1400},
                          Case{{1150}, 700, 700}, Case{{700}, 800, 1500}}) {
        const auto [first, last] = std::ranges::minmax(c.driveways);
        EditorNetwork town;
        town.Line(0, 0, 1450, 0);
        for (const int x : {0, 1450}) town.Line(x, -500, x, 500);
        const auto at = [&](int x) { return town.net.NodeInPoint({x, 0}); };
        const auto from = [&](int x, int next) -> TCApproach& {
            const TCNode& node = *town.net.NetNode(at(x));
            return *node.GetApproach(node.FindApproachIdFromNode(at(next)));
        };
        from(1450, 0).SetData(15, itSpeed);
        for (const int x : c.driveways) town.Line(x, 0, x, -500);
        from(1450, last).SetData(c.entered, itDistance);
        from(0, first).SetData(350, itTravelTime);
        for (const int x : c.driveways) town.net.DeleteNode(at(x), false);
        EXPECT_EQ(from(1450, 0).InputApproachLinkDistance(), c.whole) << c.driveways[0];
        EXPECT_EQ(OverridableValue(from(0, 1450).FTravelTime), 350) << c.driveways[0];
        for (std::size_t steps = 0; steps < c.driveways.size(); ++steps)
            town.net.undoMang.PerformUndo();
        EXPECT_EQ(from(1450, last).InputApproachLinkDistance(), c.entered) << c.driveways[0];
        EXPECT_FALSE(IsOverridden(from(last, 1450).FTravelTime));
    }
}

TEST(AnyOrder, AllLegsOfARoundaboutYieldAlsoALaterOne) {
    Junction junction({0, 90, 180});
    const auto signs = [&] {
        std::vector<int> all;
        for (const auto& leg : junction.Node().mApproachs)
            if (leg) all.push_back(leg->mApproachUnsigType);
        return all;
    };
    const auto become = [&](SIM_ControlTypeEnum type) {
        junction.net.ChangeNodeControlType(junction.Node().mNodeId, type);
    };
    become(CIRCLE_CONTROLLER_TYPE);
    junction.Draw(270);
    EXPECT_THAT(signs(), testing::Each(UNSIGNAL_YIELD));
    become(UNSIGNALLED_CONTROLLER_TYPE);
    EXPECT_THAT(signs(), testing::Each(UNSIGNAL_STOP));

    Junction newOne({});
    newOne.net.mDefaultControl = CIRCLE_CONTROLLER_TYPE;
    for (const int bearing : {0, 90, 180}) newOne.Draw(bearing);
    for (const int bearing : {0, 90, 180})
        EXPECT_EQ(newOne.From(bearing).mApproachUnsigType, UNSIGNAL_YIELD);
}
