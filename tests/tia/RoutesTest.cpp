#include "NetworkGenerator.h"
#include "PonRoutingUnit.h"
#include "StudyFixture.h"
#include "TIAManualRoute.h"
#include "TIAPassBy.h"
#include <random>

namespace {

using Routes = StudyFixture;

TEST_F(Routes, AreTheShortestOrTheQuickestInEitherDirection) {
    EXPECT_THAT(FindRoutePath(dm.PossMove, net, 13, 20, true, false),
                ElementsAre(13, 3, 4, 2, 5, 20));
    EXPECT_THAT(FindRoutePath(dm.PossMove, net, 13, 20, true, true),
                ElementsAre(13, 3, 1, 2, 5, 20));
    EXPECT_THAT(FindRoutePath(dm.PossMove, net, 13, 20, false, true),
                ElementsAre(20, 5, 2, 1, 3, 13));
    EXPECT_THAT(FindRoutePath(dm.PossMove, net, 13, 999, true, true), IsEmpty());
}

TEST_F(Routes, GoRoundATurnThatHasNoLane) {
    {
        const NodeEdit edit(*net.NetNode(2), {dirLane});
        NetworkBuilder(net).Leg(2, "EB", {1, 55}, {2, 640}, {0, 0});
    }
    EXPECT_THAT(FindRoutePath(DoBuildMovementTable(net), net, 11, 20, true, false),
                ElementsAre(11, 1, 3, 4, 2, 5, 20));
}

// West Avenue comes from the north only; whoever drives up to it turns left or right out of one
// lane.
TEST_F(Routes, NeverLeadAgainstAOneWayStreet) {
    {
        const NodeEdit edit(*net.NetNode(3), {dirLane});
        NetworkBuilder town(net);
        town.Leg(3, "NB", {0, 10, true}, {1, 0}, {0, 15, true});
        town.Leg(3, "EB", {0, 0}, {1, 200}, {1, 110});
        town.Leg(3, "WB", {1, 10}, {1, 50}, {0, 0});
    }
    const MovementTable table = DoBuildMovementTable(net);
    EXPECT_THAT(FindRoutePath(table, net, 15, 17, true, false), IsEmpty());
    EXPECT_THAT(FindRoutePath(table, net, 17, 15, true, false), ElementsAre(17, 3, 1, 15));
    EXPECT_THAT(FindRoutePath(table, net, 15, 13, true, false), ElementsAre(15, 1, 3, 13));
}

// Against relaxing every movement until nothing improves.
TEST(RouteSearch, FindsTheCheapestWayThroughAGridOfUnevenLinksAndMissingTurns) {
    IEditorHost host;
    TSNetwork net(host);
    MakeGridNetwork(net, 5, 5);
    const MovementTable all = DoBuildMovementTable(net);
    std::mt19937 random(7);
    for (int round = 0; round < 20; ++round) {
        MovementTable table;
        std::map<uint64_t, double> lengths;
        for (PossibleMovements movement : all.All()) {
            movement.Dist = lengths
                                .try_emplace(LinkKey(movement.FromNode, movement.ThruNode),
                                             100 + random() % 900)
                                .first->second;
            if (random() % 5 != 0) table.Add(movement);
        }
        const int start = 1 + round % 5, end = net.mMaxNodeId - round % 3;
        std::map<uint64_t, double> reached;
        double cheapest = INFINITY;
        for (int pass = 0; pass < 40; ++pass)
            for (const PossibleMovements& movement : table.All()) {
                const auto before = reached.find(LinkKey(movement.FromNode, movement.ThruNode));
                if (movement.FromNode != start && before == reached.end()) continue;
                const double cost =
                    (movement.FromNode == start ? 0 : before->second) + movement.Dist;
                double& known =
                    reached.try_emplace(LinkKey(movement.ThruNode, movement.ToNode), cost)
                        .first->second;
                known = std::min(known, cost);
                if (movement.ToNode == end) cheapest = std::min(cheapest, cost);
            }
        const RouteList path = FindRoutePath(table, net, start, end, true, false);
        ASSERT_TRUE(table.Allows(path));
        double cost = path.empty() ? INFINITY : 0;
        for (std::size_t i = 2; i < path.size(); ++i)
            cost += table.FindMovement(path[i - 2], path[i - 1], path[i])->Dist;
        EXPECT_EQ(cost, cheapest) << round;
    }
}

// Three streets of five equal blocks: each of these ways could turn off earlier.
TEST(RouteSearch, OfEqualWaysTakesTheOneThatHeadsForItsEnd) {
    IEditorHost host;
    TSNetwork net(host);
    MakeGridNetwork(net, 3, 5);
    const MovementTable table = DoBuildMovementTable(net);
    EXPECT_THAT(FindRoutePath(table, net, 13, 26, true, false),
                ElementsAre(13, 14, 15, 16, 17, 18, 25, 26));
    EXPECT_THAT(FindRoutePath(table, net, 13, 26, false, true),
                ElementsAre(26, 25, 24, 23, 22, 21, 14, 13));
}

TEST_F(Routes, RecalculationKeepsWhatWasOmittedOrDrawnByHand) {
    const int mall = Mall();
    std::vector<RouteDetails> routes = dm.Routes(mall);
    ASSERT_EQ(routes.size(), 4u);
    EXPECT_EQ(routes[0].Route, "Origin 1 (Node 11) to Driveway 1 (Node 20)");
    dm.DescribeSitePoint(SiteKind::Origin, dm.SitePoints(SiteKind::Origin, mall)[0].RecID, "City");
    EXPECT_EQ(dm.Routes(mall)[0].Route, "City to Driveway 1 (Node 20)");
    EXPECT_EQ(std::tuple(routes[3].VolNodeID, routes[3].Vol, routes[3].PBNodeID),
              std::tuple(3, 50, 2));
    routes[1].Hide = routes[2].Define = true;
    for (const RouteDetails& route : routes) dm.UpdateRoute(route);
    dm.StoreRoutePath(routes[2], {});

    ManualRoute byHand(dm, net, routes[2]);
    EXPECT_FALSE(byHand.Back());
    EXPECT_TRUE(byHand.Append(3));
    // not out of town at 17
    EXPECT_THAT(byHand.DoFindNextNodes(), testing::UnorderedElementsAre(1, 4));
    for (const int node : {1, 2, 5, 20}) EXPECT_TRUE(byHand.Append(node));
    byHand.DoSaveManualRoute();

    Trips(mall).DoCalcRoutes(silent);
    Trips(mall).DoCalcDistribution();
    EXPECT_EQ(dm.Routes(mall).size(), 4u);
    EXPECT_THAT(dm.RoutePath(routes[2].RouteID), ElementsAre(13, 3, 1, 2, 5, 20));
    EXPECT_THAT(Column(qryTripAssn, "Volume", mall, false), ElementsAre(70));
}

TEST_F(Routes, DrawnByHandStayAsLongAsTheyCanBeDriven) {
    const int mall = Mall();
    RouteDetails byHand = dm.Routes(mall)[2];
    byHand.Define = true;
    dm.UpdateRoute(byHand);
    dm.StoreRoutePath(byHand, {13, 3, 1, 2, 5, 20});
    const auto recalculate = [&] {
        dm.PossMove = DoBuildMovementTable(net);
        return Trips(mall).DoCalcRoutes(silent);
    };

    net.AddLine(LineBetween({400, -300}, {400, 0}), false); // joins Main Street between 1 and 2
    const int joins = net.NodeInPoint({400, 0});
    ASSERT_NE(joins, 0);
    EXPECT_THAT(recalculate(), IsEmpty());
    EXPECT_THAT(dm.RoutePath(byHand.RouteID), ElementsAre(13, 3, 1, joins, 2, 5, 20));

    net.DeleteNode(joins, false);
    EXPECT_THAT(recalculate(), IsEmpty());
    EXPECT_THAT(dm.RoutePath(byHand.RouteID), ElementsAre(13, 3, 1, 2, 5, 20));

    net.DeleteLink(2, 4);
    EXPECT_THAT(recalculate(), ElementsAre(HasSubstr("now found automatically")));
    const std::vector<RouteDetails> routes = dm.Routes(mall);
    ASSERT_EQ(routes.size(), 4u);
    EXPECT_THAT(dm.RoutePath(routes[2].RouteID), ElementsAre(13, 3, 4, 2, 5, 20));
}

TEST_F(Routes, DrawnByHandMayGoRoundABlock) {
    const int mall = Mall();
    RouteDetails byHand = dm.Routes(mall).front();
    byHand.Define = true;
    dm.UpdateRoute(byHand);
    const RouteList drawn = {11, 1, 2, 4, 3, 1, 2, 5, 20};
    dm.StoreRoutePath(byHand, drawn);
    EXPECT_THAT(Trips(mall).DoCalcRoutes(silent), IsEmpty());
    EXPECT_EQ(dm.RoutePath(byHand.RouteID), drawn);
}

TEST_F(Routes, ADrivewayIsFedByTheStreetThatItJoins) {
    EXPECT_EQ(GetDrivewayApproaches(dm.PossMove, net, 20), "E,W");
    EXPECT_EQ(GetDrivewayApproaches(dm.PossMove, net, 11), "N,S");
    {
        const NodeEdit edit(*net.NetNode(2), {dirLane});
        net.NetNode(2)->GetLG(NetworkBuilder::Slot("NB"), LN_U_TURN)->mLaneGroupLanesNumber = 1;
    }
    dm.PossMove = DoBuildMovementTable(net);
    EXPECT_TRUE(dm.PossMove.IsMovePossible(5, 2, 5));
    EXPECT_EQ(GetDrivewayApproaches(dm.PossMove, net, 20), "E,W") << "not by who comes to it";

    NetworkBuilder lane(net); // that leads to no intersection, and one that returns to itself
    for (const int id : {31, 32}) lane.External(id, 3000, id * 500);
    for (const int id : {33, 34, 35}) lane.Bend(id, 5000 + id % 2 * 500, id * 500);
    lane.Street("", 30, {31, 32});
    lane.Street("", 30, {33, 34, 35, 33});
    for (const int node : {31, 33, 999})
        EXPECT_EQ(GetDrivewayApproaches(dm.PossMove, net, node), "NA");
}

} // namespace
