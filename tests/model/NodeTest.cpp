#include "PonApproachIds.h"
#include "PonSigIntervalsUnit.h"
#include "RecordingHost.h"
#include "SmallTown.h"
#include <gmock/gmock.h>
#include <numbers>
#include <random>

namespace {

using testing::ElementsAre;

// A junction whose legs run at these bearings, in degrees from north, held in these slots before.
class Junction {
public:
    struct Leg {
        int bearing, slot, forced = 0;
        int lanes = -1; // of a street that had a bend there
    };
    explicit Junction(const std::vector<Leg>& legs, bool isNew = false)
        : centre(net.Build(OT_SIGNAL, 1)) {
        int id = 2;
        for (const Leg& leg : legs) {
            net.Build(OT_NODE, id).AddApproachFromNode(1, 0, false);
            PlaceEnd(id, leg.bearing);
            TCApproach& approach = centre.CreateApproach(leg.slot);
            approach.mAppSourceNodeId = id++;
            approach.mForcedApproachId = static_cast<uint8_t>(leg.forced);
            approach.mNewApproachLanesNumber = leg.lanes;
        }
        centre.AddToNodeCurrentChanges(dirSetLGs);
        if (isNew) centre.AddToNodeCurrentChanges(dirNewInt);
        for (int slot = 1; !isNew && slot <= 9; ++slot) centre.RebuildApproachLaneGroups(slot);
        centre.ExchangeApproachesByAzimuth();
    }
    void PlaceEnd(int id, int bearing) {
        const double angle = bearing * std::numbers::pi / 180;
        net.NetNode(id)->mCNodePoint = {static_cast<int>(std::lround(10000 * std::sin(angle))),
                                        static_cast<int>(std::lround(10000 * std::cos(angle))), 0};
    }
    std::vector<int> Slots() const { // of the legs in their order
        std::vector<int> slots;
        for (int id = 2; net.NetNode(id); ++id) slots.push_back(centre.FindApproachIdFromNode(id));
        return slots;
    }

    TCNetwork net;
    TCNode& centre;
};

TEST(TopologyTest, LegsTakeTheSlotsOfTheirDirections) {
    struct Case {
        std::vector<Junction::Leg> legs;
        std::vector<int> slots;
        bool isNew = true;
    };
    const Case cases[] = {
        {{{0, 1}, {90, 2}, {180, 3}, {270, 4}}, {8, 6, 2, 4}},
        {{{10, 2}, {350, 4}}, {9, 8}},           // equally far from north: the later one takes it
        {{{0, 1}, {45, 2}, {10, 3}}, {7, 9, 8}}, // the third one improves by an exchange
        {{{10, 1, 9}, {45, 2}, {180, 3}}, {9, 6, 1}}, // pinned by its user: its street follows
        // streets that are not quite straight, and run between two directions
        {{{34, 1}, {216, 2}, {124, 3}, {306, 4}}, {9, 1, 3, 7}},
        {{{34, 1, 8}, {216, 2}, {124, 3}, {306, 4}}, {8, 2, 3, 7}},
        {{{30, 8, 8}, {216, 1}, {90, 6}}, {8, 2, 6}},                   // pinned some time ago
        {{{34, 8}, {216, 1}, {124, 6}, {306, 7}}, {8, 1, 6, 7}, false}, // in a file of former days
        {{{34, 8}, {216, 1}, {124, 3}}, {8, 1, 6}, false},      // the fourth was deleted there,
        {{{34, 9}, {216, 1}, {124, 3}}, {9, 1, 6}, false},      // and here
        {{{222, 1, 0, 2}, {233, 2}, {49, 3, 0, 2}}, {1, 4, 9}}, // a ramp joins a street
        {{{0, 8, 0, 2}, {146, 2, 0, 2}, {180, 3}}, {7, 3, 2}},  // a side street at its bend
        {{{0, 8, 0, 2}, {145, 2, 0, 2}, {180, 3}}, {8, 3, 2}},  // which is too sharp
    };
    for (const Case& c : cases) EXPECT_EQ(Junction(c.legs, c.isNew).Slots(), c.slots);
}

// They are assigned anew whenever a street comes, goes or moves.
TEST(TopologyTest, CrowdedLegsStayWhereTheyAre) {
    std::mt19937 random(1);
    for (int node = 0; node < 300; ++node) {
        std::vector<Junction::Leg> legs;
        for (const int slot : {1, 2, 3, 4, 6, 7, 8, 9}) {
            if (slot > 3 && random() % 2) continue;
            const bool beside = !legs.empty() && random() % 2;
            legs.push_back({beside ? legs.back().bearing + static_cast<int>(random() % 9)
                                   : static_cast<int>(random() % 360),
                            slot});
        }
        const Junction junction(legs);
        const std::vector<int> slots = junction.Slots();
        junction.centre.ExchangeApproachesByAzimuth();
        ASSERT_EQ(junction.Slots(), slots) << "node " << node;
    }
}

// In four places in a row, the outer legs would have no movement to the next ones.
TEST(TopologyTest, LegsOnOneSideKeepTheirOrderAndTheMovementsInUse) {
    for (const auto& [lanes, volume, last] :
         {std::tuple<int16_t, int, int>{0, 0, 3}, {0, 50, 2}, {1, 0, 2}}) {
        Junction crossing({{0, 8}, {90, 6}, {180, 2}, {270, 4}});
        for (const auto& leg : crossing.centre.mApproachs)
            for (int movement = LN_LEFT_TURN; leg && movement <= LN_RIGHT_TURN; ++movement) {
                leg->GetLaneGroup(movement)->mLaneGroupLanesNumber = lanes;
                leg->GetLaneGroup(movement)->mLaneGroupVolume = volume;
            }
        int id = 2;
        for (const int bearing : {10, 50, 90, 130}) crossing.PlaceEnd(id++, bearing);
        crossing.centre.ExchangeApproachesByAzimuth();
        EXPECT_THAT(crossing.Slots(), ElementsAre(8, 9, 6, last));
    }
}

// Two of them run the same way, so that it's all the same which one comes first.
TEST(TopologyTest, LegsOnOneSideStayWhereTheyAreAtTheNextEdit) {
    Junction crossing({{0, 8}, {90, 6}, {180, 2}, {225, 1}, {270, 4}});
    for (const auto& leg : crossing.centre.mApproachs)
        for (int movement = LN_U_TURN; leg && movement <= LN_RIGHT_TURN_2; ++movement)
            if (TCLaneGroup* group = leg->GetLaneGroup(movement)) group->mLaneGroupVolume = 50;
    int id = 2;
    for (const int bearing : {209, 225, 225, 234, 239}) crossing.PlaceEnd(id++, bearing);
    crossing.centre.ExchangeApproachesByAzimuth();
    const auto slots = crossing.Slots();
    crossing.centre.ExchangeApproachesByAzimuth();
    EXPECT_EQ(crossing.Slots(), slots);
}

TEST(TopologyTest, EveryLegGetsItsMovements) {
    const Junction cross({{0, 1}, {90, 2}, {180, 3}, {270, 4}, {315, 6}});
    const TCApproach& eastbound = *cross.centre.GetApproach(4);
    std::vector<int> destinations;
    for (int movement = 1; movement <= 6; ++movement) {
        const TCLaneGroup* group = eastbound.GetLaneGroup(movement);
        destinations.push_back(group ? group->mDestinationApproachId : 0);
    }
    // U-turn, sharp left, left, through, right
    EXPECT_THAT(destinations, ElementsAre(4, 7, 8, 6, 2, 0));
    EXPECT_EQ(eastbound.mReverseApproachId, cross.net.NetNode(5)->FindApproachIdFromNode(1));
    EXPECT_EQ(eastbound.InputApproachLinkDistance(), 10000);
}

TEST(TopologyTest, LinksAreAddedMovedAndRemoved) {
    TCNetwork net;
    MakeSmallTown(net);
    TCNode& signal = *net.NetNode(1);
    const int lanes = signal.GetLG(4, LN_THRU)->mLaneGroupLanesNumber;
    TCNode& added = net.Build(OT_NODE, 7);
    added.AddApproachFromNode(31, 1, true); // as the link that node 1 has from there
    const TCApproach& copy = *added.GetApproach(added.FindApproachIdFromNode(31));
    EXPECT_EQ(copy.mApproachName, "Main Street");
    EXPECT_EQ(copy.mApproachSpeed, 35);
    // with the left-turn lane, which has no bay there
    EXPECT_EQ(copy.mNewApproachLanesNumber, lanes + 1);

    signal.ChangeAdjacentNode(31, 7);
    EXPECT_EQ(signal.GetAdjacentNodeId(4), 7);
    EXPECT_EQ(signal.NumberOfNotNilApproaches(), 4);
    signal.ChangeAdjacentNode(7, 2); // linked already: the two become one
    EXPECT_EQ(signal.GetApproach(4), nullptr);
    signal.RemoveApproachFromNode(21);
    EXPECT_EQ(signal.NumberOfNotNilApproaches(), 2);
    signal.ExchangeApproachesByAzimuth();
    EXPECT_EQ(signal.GetLG(6, LN_LEFT_TURN), nullptr); // a node with two legs has no movements

    for (int id = 100; added.NumberOfNotNilApproaches() < 8; ++id)
        added.AddApproachFromNode(id, 0, false);
    EXPECT_THROW(added.AddApproachFromNode(200, 0, false), RangeError);
}

TEST(TopologyTest, TurnsKeepTheLanesThatTheySharedWithADeletedStreet) {
    using Movement = NetworkBuilder::Movement;
    const struct {
        Movement left, through, right;
        int leftLanes, rightLanes;
        bool together;
    } cases[] = {
        {{0, 40, true}, {1, 300}, {0, 60, true}, 1, 0, true},
        {{0, 40}, {1, 300}, {0, 60}, 1, 0, true}, // where else should they drive
        {{0, 40, true}, {2, 300}, {0, 60, true}, 1, 1, false},
        {{1, 40}, {3, 300}, {0, 60, true}, 1, 1, false},
        {{1, 40}, {1, 300}, {1, 60, true}, 1, 2, false},
        {{1, 40}, {1, 300}, {1, 60}, 1, 1, false},
    };
    for (const auto& [left, through, right, leftLanes, rightLanes, together] : cases) {
        TCNetwork net;
        NetworkBuilder town(net);
        town.Stop(1, 0, 0);
        town.Crossroads(1, 900, {.south = 2, .north = 8, .west = 4, .east = 6});
        town.Leg(1, "EB", left, through, right);
        TCNode& node = *net.NetNode(1);
        node.RemoveApproachFromNode(6);
        node.ExchangeApproachesByAzimuth();
        const TCApproach& eastbound = *node.GetApproach(4);
        EXPECT_EQ(node.GetLanes(4, LN_LEFT_TURN), leftLanes);
        EXPECT_EQ(node.GetLanes(4, LN_RIGHT_TURN), rightLanes);
        EXPECT_EQ(eastbound.LaneGroupIsSharedWithMain(LN_RIGHT_TURN), together);
        EXPECT_EQ(eastbound.ApproachExitVolume(false), 100);
    }
}

TEST(TopologyTest, NeighboursAreCounterClockwise) {
    const Junction cross({{0, 1}, {90, 2}, {180, 3}, {270, 4}});
    EXPECT_EQ(cross.centre.FindNeighborApproachId(2, true), 6);
    EXPECT_EQ(cross.centre.FindNeighborApproachId(2, false), 4);
    EXPECT_EQ(cross.centre.FindNeighborApproachId(0, true), 0);
}

// ---- names ----

TEST(NodeTest, Names) {
    const Junction cross({{180, 2}, {0, 8}, {270, 4}, {90, 6}});
    auto& node = static_cast<TCIntersection&>(cross.centre);
    EXPECT_EQ(node.GetIntNameEx(false), "Int #1");
    EXPECT_EQ(node.GetIntNameEx(true), "1: Int");
    node.GetApproach(2)->mApproachName = "Cedar";
    node.GetApproach(8)->mApproachName = "CEDAR";
    node.GetApproach(4)->mApproachName = "Oak";
    node.GetApproach(6)->mApproachName = "Elm";
    EXPECT_EQ(node.GetIntName(false), "Cedar & Oak/Elm");
    EXPECT_EQ(node.GetIntName(true), "Cedar && Oak/Elm");
    EXPECT_EQ(TCNode::GetIntersectionName(node), "Cedar & Oak/Elm");
    node.GetApproach(4)->SetApproachFlag(AF_HIDE_NAME_IN_REPORT, 1);
    EXPECT_EQ(node.GetIntName(false), "Cedar & Elm");
    std::string first, second, third;
    node.Get3Names(first, second, third);
    EXPECT_THAT((std::vector{first, second, third}), ElementsAre("Oak", "CEDAR", "Elm"));
    EXPECT_EQ(TCNode::GetTIAIntersection(node, "Origin", 3), "Origin 3 (Node 1)");
}

// ---- settings ----

TEST(NodeTest, SettersRefuseWhatCannotBe) {
    RecordingHost host;
    TCNetwork net(StoredClasses(), host);
    TCNode& node = net.Build(OT_UNSIG, 3);
    node.SetNodeData(2, itNLanes); // 28 + 16 is more than 40
    EXPECT_EQ(node.mCircleLanesNumber, 1);
    node.SetNodeData(45, itOutRad);
    node.SetNodeData(2, itNLanes);
    node.SetNodeData(44, itOutRad);
    EXPECT_EQ(node.mCircleLanesNumber, 2);
    EXPECT_EQ(node.mCircleOutsideRadius, 45);
    node.SetNodeData(20000, itX);
    node.SetNodeData(-20001, itY);
    EXPECT_EQ(node.mCNodePoint, (PointInfo{20000, 0, 0}));
    node.SetNodeData(24, itSneakersPerCycle);
    EXPECT_FLOAT_EQ(node.mSneakersPerCycleDiff, 0.4F);
    EXPECT_THAT(host.log,
                ElementsAre("Circle: Not valid number of lanes. Enlarge the outside radius first. "
                            "Each lane takes 8 ft between the radii.",
                            "Circle: Not valid outside radius. "
                            "Each lane takes 8 ft between the radii.",
                            "Move: Intersections can not be moved by more than 20000 ft."));
    node.SetNodeData(4711, itNodeNumber);
    EXPECT_EQ(net.NetNode(4711), &node);
    EXPECT_TRUE(node.mNodeCurChanges.Has(dirLane));
}

TEST(NodeTest, PedestriansOfTwoWayStopsAreComputedAnewOnTheMajorStreet) {
    TCNetwork net;
    MakeSmallTown(net);
    TCNode& stop = *net.NetNode(5);
    EXPECT_EQ(stop.GetHCM2010TWSCPedClearanceTime(), 3);
    EXPECT_EQ(stop.GetHCM6thTWSCPedWalkSpeed(), 4);
    stop.SetHCM6thTWSCPedWalkSpeed(true, 3.5);
    EXPECT_EQ(stop.GetHCM6thTWSCPedWalkSpeed(), 3.5);
    EXPECT_EQ(stop.GetHCM2010TWSCPedWalkSpeed(), 4);
    std::vector<std::string> computed;
    for (const auto& leg : stop.mApproachs)
        for (const HcmEdition& edition : {kHcm2010, kHcm6th})
            if (leg && leg->mTWSCPedResults[edition.index].ApproachLOS != ' ')
                computed.push_back(std::string(edition.name) + " " +
                                   kApproachNames[leg->mApproachId]);
    EXPECT_THAT(computed, ElementsAre("HCM 6th Edition EB", "HCM 6th Edition WB"));
}

TEST(NodeTest, KindsChangeAndKeepWhatUsersEntered) {
    TCNetwork net;
    MakeSmallTown(net);
    const TCTimePlan* plan = net.NetNode(1)->Plan();
    EXPECT_EQ(net.Rebuild(OT_SIGNAL, 1).Plan(), plan);
    EXPECT_THAT(plan->NodeIds(), ElementsAre(1, 2));
    const TCNode& stop = net.Rebuild(OT_UNSIG, 1);
    EXPECT_EQ(stop.GetControlType(), UNSIGNALLED_CONTROLLER_TYPE);
    EXPECT_EQ(stop.description, "Beside the caf\xE9; poles from 1987");
    EXPECT_EQ(stop.GetLG(4, LN_THRU)->mLaneGroupVolume, 760);
    EXPECT_THAT(net.NetNode(2)->Plan()->NodeIds(), ElementsAre(2));
    EXPECT_EQ(net.NetNode(4)->GetControlType(), CIRCLE_CONTROLLER_TYPE);
    EXPECT_EQ(net.NetNode(4)->GetApproach(4)->mApproachUnsigType, UNSIGNAL_YIELD);
}

TEST(NodeTest, ARoundaboutOnTrialLeavesTheSignsAsTheyWere) {
    TCNetwork net;
    MakeSmallTown(net);
    TCNode* node = &net.Rebuild(OT_UNSIG, 1);
    const auto signs = [&] {
        std::string text;
        for (const auto& leg : node->mApproachs)
            if (leg) text += "FSY"[leg->mApproachUnsigType];
        return text;
    };
    const auto set = [&](SIM_ControlTypeEnum type) { node->SetNodeData(type, itControlType); };
    node->GetApproach(4)->mApproachUnsigType = UNSIGNAL_FREE;
    const std::string before = signs();
    set(CIRCLE_CONTROLLER_TYPE);
    EXPECT_EQ(signs().find_first_not_of('Y'), std::string::npos);
    set(UNSIGNALLED_CONTROLLER_TYPE);
    EXPECT_EQ(signs(), before);

    set(CIRCLE_CONTROLLER_TYPE); // and a signal in between
    net.Rebuild(OT_SIGNAL, 1);
    node = &net.Rebuild(OT_UNSIG, 1);
    set(UNSIGNALLED_CONTROLLER_TYPE);
    EXPECT_EQ(signs(), before);
}

TEST(NodeTest, CheckLinksRepairsWhatItCan) {
    RecordingHost host;
    TCNetwork net(StoredClasses(), host);
    MakeSmallTown(net);
    net.GetApprch(1, 6)->mReverseApproachId = 3;
    net.GetApprch(2, 4)->mReverseApproachId = 9;
    net.GetApprch(1, 4)->GetLaneGroup(LN_THRU)->mDestinationNodeId = 77;
    net.GetApprch(1, 4)->GetLaneGroup(LN_LEFT_TURN)->mDestinationApproachId = 9;
    net.GetApprch(1, 8)->mAppSourceNodeId = 500;
    net.NetNode(1)->CheckLinks();
    EXPECT_EQ(net.GetApprch(1, 6)->mReverseApproachId, 4);
    EXPECT_EQ(net.GetApprch(2, 4)->mReverseApproachId, 6);
    EXPECT_EQ(net.GetApprch(1, 4)->GetLaneGroup(LN_THRU)->mDestinationNodeId, 2);
    EXPECT_THAT(host.log,
                testing::IsSupersetOf({"Check: Wrong back-D, corrected.1 6",
                                       "Check: Lane group dest is not link 1 EBL",
                                       "Check: Lane group node dest is wrong, corrected.1 EBT",
                                       "Check: Connected to non existent node 1 8"}));
}

// ---- along the links ----

TEST(LinkTest, FollowsBendsAndFreeCrossingsToTheNextIntersection) {
    TCNetwork net;
    MakeSmallTown(net);
    const TCNode& signal = *net.NetNode(2);
    int entry = 0, distance = 0;
    EXPECT_EQ(signal.FindNextIntersection(6, entry, true), 4); // behind the bend
    EXPECT_EQ(entry, 4);
    EXPECT_EQ(signal.FindNextIntersection(6, entry, false), 0); // all yield at the roundabout
    EXPECT_EQ(signal.FindNextIntersection(8, entry, true), 0);  // out of town

    const int toBend = signal.GetApproach(6)->InputApproachLinkDistance(),
              beyond = net.NetNode(4)->GetApproach(4)->InputApproachLinkDistance();
    signal.GetTimeDistEx(6, distance, true);
    EXPECT_EQ(distance, toBend + beyond);

    // From the roundabout through the crossing with Elm Lane, where Main Street doesn't stop, and
    // out of town.
    net.NetNode(4)->GetTimeDistEx(6, distance, false);
    EXPECT_EQ(distance, 700 + 900);
    net.NetNode(4)->GetTimeDistEx(6, distance, true);
    EXPECT_EQ(distance, 700);
}

TEST(LinkTest, SpeedIsThatOfTheWholeWay) {
    TCNetwork net;
    NetworkBuilder road(net);
    road.External(1, 0, 0);
    road.Bend(2, 1000, 0);
    road.External(3, 2000, 0);
    road.Street("Slow", 30, {1, 2});
    road.Street("Fast", 60, {2, 3});
    road.Connect();
    EXPECT_EQ(net.NetNode(1)->GetSpeedEx(6, true), 40);
}

// Forty pieces of 300 ft, the first half at 30 mph and the second at 60, with bends or free
// crossings between them
TEST(LinkTest, ALongStreetIsMeasuredToItsNextStop) {
    for (const bool bends : {true, false}) {
        TCNetwork net;
        NetworkBuilder road(net);
        std::vector<int> slow, fast;
        for (int id = 1; id <= 41; ++id) {
            const eObjType between = bends ? OT_BEND : OT_UNSIG;
            road.Node(id == 1 || id == 41 ? OT_SIGNAL : between, id, 300 * id, 0);
            if (id <= 21) slow.push_back(id);
            if (id >= 21) fast.push_back(id);
        }
        road.Street("Long Road", 30, slow);
        road.Street("Long Road", 60, fast);
        road.Connect();
        for (int id = 2; id <= 40; ++id)
            for (const char* leg : {"EB", "WB"}) road.Control(id, leg, UNSIGNAL_FREE);
        for (const auto& [signal, leg] : {std::pair{1, "WB"}, {41, "EB"}}) {
            int distance = 0;
            net.NetNode(signal)->GetTimeDistEx(road.Slot(leg), distance, false);
            EXPECT_EQ(distance, 12000);
            EXPECT_EQ(net.NetNode(signal)->GetSpeedEx(road.Slot(leg), false), 40);
        }
    }
}

TEST(LinkTest, LanesAndArterials) {
    TCNetwork net;
    MakeSmallTown(net);
    // the through lanes of node 1's westbound leg
    EXPECT_EQ(net.NetNode(31)->GetFarIntersectionEntryLanes(6).total, 2);
    EXPECT_EQ(net.NetNode(1)->GetArterialThruNodeAppId(4, "main street"), 6);
    EXPECT_EQ(net.NetNode(1)->GetArterialThruNodeAppId(4, "#MAIN"), 0);
    net.GetApprch(1, 8)->mApproachName = "Main Street #MAIN";
    EXPECT_EQ(net.NetNode(1)->GetArterialThruNodeAppId(4, "#MAIN"), 8);
    EXPECT_EQ(net.NetNode(1)->GetArterialDirectionWithVolume(2, "Main Street"), LN_RIGHT_TURN);
}

// ---- data directions, merging, moving ----

TEST(MergeTest, DiagonalLegsStandForMainDirections) {
    const auto mapped = [](const std::vector<std::pair<int, PointInfo>>& legs) {
        TCNetwork net;
        TCNode& node = net.Build(OT_NODE, 1);
        for (const auto& [slot, point] : legs) {
            net.Build(OT_NODE, slot + 10).mCNodePoint = point;
            node.CreateApproach(slot).mAppSourceNodeId = slot + 10;
        }
        std::vector<int> directions(6);
        node.MapDataDirs(directions);
        return directions;
    };
    EXPECT_THAT(
        mapped({{2, {0, -100, 0}}, {4, {-100, 0, 0}}, {7, {-100, 20, 0}}, {9, {20, 100, 0}}}),
        ElementsAre(2, 7, 4, 9, 0, 0)); // the leg in the north makes room for the one beside it
    EXPECT_THAT(mapped({{4, {-100, 0, 0}}, {6, {100, 0, 0}}, {8, {0, 100, 0}}}),
                ElementsAre(0, 8, 4, 6, 0, 0));
    for (const PointInfo& end : {PointInfo{80, 80, 0}, {80, 30, 0}, {30, 80, 0}}) {
        const std::vector<int> crossing = mapped(
            {{1, {-end.x, -end.y, 0}}, {3, {end.x, -end.y, 0}}, {7, {-end.x, end.y, 0}}, {9, end}});
        // north- and southbound are one street, east- and westbound the other
        EXPECT_EQ(crossing[0] + crossing[1], 10);
        EXPECT_EQ(crossing[2] + crossing[3], 10);
        EXPECT_EQ(crossing[4], 0);
    }
    // Beside two main ones a diagonal leg has no direction left.
    EXPECT_THAT(mapped({{1, {-70, -70, 0}}, {2, {0, -100, 0}}, {4, {-100, 0, 0}}}),
                ElementsAre(2, 0, 4, 0, 1, 0));
}

TEST(MergeTest, OnlyTheChosenDataAreMerged) {
    RecordingHost host;
    TCNetwork net(StoredClasses(), host), other;
    MakeSmallTown(net);
    MakeSmallTown(other);
    TCLaneGroup& from = *other.GetApprch(1, 4)->GetLaneGroup(LN_THRU);
    from.mLaneGroupVolume = 999;
    from.mLGConflictingBicycles = 40;
    from.mLaneGroupLanesNumber = 3;
    const TCLaneGroup& to = *net.GetApprch(1, 4)->GetLaneGroup(LN_THRU);
    net.NetNode(1)->mergeInt(*other.NetNode(1), moVolume);
    EXPECT_EQ(to.mLaneGroupVolume, 999);
    EXPECT_EQ(to.mLGConflictingBicycles, 40);
    EXPECT_EQ(to.mLaneGroupLanesNumber, 2);
    host.currentApproach = 6; // a template is meant for it alone, a file for all
    net.NetNode(1)->mergeInt(*other.NetNode(1), {moLane, moTemplate});
    EXPECT_EQ(to.mLaneGroupLanesNumber, 2);
    net.NetNode(1)->mergeInt(*other.NetNode(1), moLane);
    EXPECT_EQ(to.mLaneGroupLanesNumber, 3);
    net.NetNode(5)->mergeInt(*other.NetNode(1), moVolume);
    EXPECT_THAT(host.log,
                ElementsAre("Merge: Node #1 Data Merged.", "Merge: Node #1 Data Merged.",
                            "Merge: Node #5 Intersection geometries differ, data not merged."));
}

TEST(MergeTest, ABanOnTurnsOnRedEndsTheEnteredOnes) {
    TCNetwork net, other;
    MakeSmallTown(net);
    MakeSmallTown(other);
    TCLaneGroup &from = *other.GetApprch(1, 4)->GetLaneGroup(LN_THRU),
                &to = *net.GetApprch(1, 4)->GetLaneGroup(LN_THRU);
    for (const bool banned : {false, true}) {
        to.mHCM2010RTORVolume = to.mHCM6thRTORVolume = MakeOverridden(35);
        from.mNoRTOR = banned;
        net.NetNode(1)->mergeInt(*other.NetNode(1), moLane);
        EXPECT_EQ(IsOverridden(to.mHCM2010RTORVolume), !banned);
        EXPECT_EQ(IsOverridden(to.mHCM6thRTORVolume), !banned);
    }
}

// What is drawn follows the detectors, so their distances alone would not last.
TEST(MergeTest, LanesComeWithTheirDetectors) {
    TCNetwork net, other;
    MakeSmallTown(net);
    MakeSmallTown(other);
    TCLaneGroup &from = *other.GetApprch(1, 4)->GetLaneGroup(LN_THRU),
                &to = *net.GetApprch(1, 4)->GetLaneGroup(LN_THRU);
    from.mDetectsNumber = 2;
    from.mLaneGroupDetects[1] = {.mDetectorPosition = 250, .mDetectorSize = 40, .mDetectorType = 3};
    from.AdjustLeadTrailDetectPositions();
    net.NetNode(1)->mergeInt(*other.NetNode(1), moLane);
    to.AdjustLeadTrailDetectPositions();
    EXPECT_EQ(to.mLeadingDetectorPositionPlusSize, 290);
}

TEST(NodeTest, ALinkThatIsCurvedAtOneEndOnlyIsMeasuredStraight) {
    TCNetwork net;
    MakeSmallTown(net);
    TCApproach& leg = *net.GetApprch(2, 6);
    leg.mBezierPoint1.y += 400;
    const int curved = leg.FindLinkDistanceBetweenNodes();
    leg.ReverseApp()->mApproachIsCurved = false;
    net.NetNode(2)->RebuildApproachLaneGroups(6);
    EXPECT_LT(leg.InputApproachLinkDistance(), curved);
    EXPECT_EQ(leg.InputApproachLinkDistance(), leg.FindLinkDistanceBetweenNodes());
}

TEST(MergeTest, AMovedNodeTakesItsCurvesAlong) {
    TCNetwork net;
    MakeSmallTown(net);
    const PointInfo before = net.GetApprch(2, 6)->mBezierPoint1;
    net.NetNode(2)->MoveBy({100, -50, 0}, {0, 0, 0});
    EXPECT_EQ(net.NetNode(2)->mCNodePoint, (PointInfo{700, -50, 0}));
    const PointInfo after{before.x + 100, before.y - 50, before.z};
    EXPECT_EQ(net.GetApprch(2, 6)->mBezierPoint1, after);
    EXPECT_EQ(net.GetApprch(2, 6)->ReverseApp()->mBezierPoint2, after);
}

// In ring 1 a left turn that is seldom called, 1, before 2; in ring 2 as seldom 5, and then 6; then
// the side street.
TEST(SigIntervals, ShortOverlapsAreJoinedButEveryPhaseKeepsATime) {
    TSigIntervals intervals;
    intervals.Start(400, 0);
    const struct {
        int phase, ring, start, duration;
    } phases[] = {{1, 1, 0, 20}, {2, 1, 20, 230}, {5, 2, 0, 30}, {6, 2, 30, 220}, {4, 1, 250, 150}};
    for (const auto& each : phases)
        intervals.UpdateOrAddSigInterval((each.start + each.duration) % 400, 40, 5);
    for (const auto& each : phases)
        intervals.SetSigIntervalsRingPhase(each.phase, each.start, each.ring, each.duration);
    EXPECT_TRUE(intervals.SquashSigIntervals());
    ASSERT_EQ(intervals.mSigIntervalsNumber, 3);
    int clearance = 0;
    for (int i = 0;
         const auto [first, second, green] : {std::tuple(1, 5, 10), {2, 6, 160}, {4, 0, 110}}) {
        EXPECT_EQ(intervals.GetSigIntervalPhase(i, 1), first);
        EXPECT_EQ(intervals.GetSigIntervalPhase(i, 2), second);
        EXPECT_EQ(intervals.GetNextSigIntervalGreenTime(i++, clearance), green);
    }
}

} // namespace
