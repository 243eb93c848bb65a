#include "CommonExceptionsUnit.h"
#include "PonTIAIntegrityThreadUnit.h"
#include "PonTIAVolumes.h"
#include "StudyFixture.h"

namespace {

using Study = StudyFixture;

TEST_F(Study, EveryTripReachesItsMovements) {
    Mall();
    dm.InsFutureScenario(2, 5, true);
    Save();
    EXPECT_EQ(Volumes(), kMallVolumes);
    EXPECT_EQ(GetTIAFutureVolume(net.NetNode(1)->GetLG(4, LN_THRU)), 745); // 675 x 1.02^5 = 745.25
}

TEST_F(Study, OnlyIncludedDevelopmentsAndVisibleRoutesCount) {
    const int mall = Mall(),
              school = Develop("School", {12, 11}, {15}, TripGeneration::Of(48, 20, 8));
    RouteDetails fromEast = dm.Routes(school).front();
    fromEast.Hide = true;
    dm.UpdateRoute(fromEast);
    dm.CalcPassByVolume(school);
    // 360 : 90, until it is distributed anew
    EXPECT_THAT(Column(qryTripDist, "TripPerc", school, true), ElementsAre(80, 20));
    EXPECT_THAT(Column(qryTripAssn, "Volume", school, true), ElementsAre(8));
    Trips(school).DoCalcDistribution();
    dm.Run(qryUpdateInclude, false, mall);
    Save();
    const std::map<std::string, int> alone = {
        {"1 EBR", 40}, {"1 NBR", 12}, {"2 EBT", 12}}; // out: 640 : 10 of 12 gives 11.8 and 0.2
    EXPECT_EQ(Volumes(), alone);
    EXPECT_EQ(CheckTIAIntegrity(dm, net), "");

    dm.Run(qryUpdateInclude, true, mall);
    Save();
    EXPECT_EQ(Volumes().at("2 EBT"), 12 - 19);
    dm.dmTIADevelopment.DoDevelopmentDelete(dm.dmTIADevelopment.GetDev(school));
    Save();
    EXPECT_EQ(Volumes(), kMallVolumes);
}

TEST_F(Study, HalfATripIsRoundedUpOnARouteAndToEvenWhenItPassesBy) {
    const int mall = Develop("Mall", {11, 13}, {20}, TripGeneration::Of(200, 100, 100));
    database.conSqlite.Run("UPDATE TIATripDist SET TripPerc = 12.5");
    database.conSqlite.Run("UPDATE TIAPassByDist SET PercInOut = IIF(Direction = 'E', 12.5, 37.5)");
    dm.CalcPassByVolume(mall);
    EXPECT_THAT(Column(qryTripAssn, "Volume", mall, true), ElementsAre(12, 13)) << "25 of 100";
    EXPECT_THAT(Column(qryGetPassByAssn, "Volume", mall), ElementsAre(12, 38));
    database.conSqlite.Run("UPDATE TIAPassByDist SET Omit = 1 WHERE Direction = 'W'");
    dm.CalcPassByVolume(mall);
    EXPECT_THAT(Column(qryGetPassByAssn, "Volume", mall), ElementsAre(12, 0));
}

TEST_F(Study, SmallDevelopmentsLoseNoTripToRounding) {
    const std::vector<int> ends = {11, 12, 13, 14, 15, 17, 18};
    const int kiosk = Develop("Kiosk", ends, {20}, TripGeneration::Of(10, 3, 0));
    for (const auto& [inbound, trips] : {std::pair(true, 10), {false, 3}}) {
        const std::vector<double> shares = Column(qryTripDist, "TripPerc", kiosk, inbound),
                                  assigned = Column(qryTripAssn, "Volume", kiosk, inbound);
        EXPECT_EQ(std::accumulate(assigned.begin(), assigned.end(), 0), trips);
        for (std::size_t i = 0; i < ends.size(); ++i)
            EXPECT_LT(std::abs(assigned.at(i) - shares.at(i) / 100 * trips), 1);
    }
}

TEST_F(Study, TripsAreToldOfWhosePercentagesAreNoHundred) {
    const int mall = Develop("Mall", {11, 13}, {20}, TripGeneration::Of(200, 100, 100));
    dm.Run(qryUpdatePassByTIADev, true, mall);
    EXPECT_EQ(dm.MiscountedTrips(mall), "");
    database.conSqlite.Run("UPDATE TIATripDist SET TripPerc = 60");
    database.conSqlite.Run("UPDATE TIAPassByDist SET PercInOut = 30");
    dm.CalcPassByVolume(mall);
    EXPECT_EQ(
        dm.MiscountedTrips(mall),
        "40 pass-by trips are on no route, and in no volume. 20 inbound trips too many are in "
        "the volumes: the percentages of Trip Distribution add up to more than 100.");
}

TEST_F(Study, WithoutTripGenerationNothingIsAddedAndWithoutVolumesSharesAreEqual) {
    for (int node = 1; node <= 4; ++node)
        for (const char* leg : {"NB", "SB", "EB", "WB"})
            NetworkBuilder(net).Leg(node, leg, {1, 0}, {1, 0}, {1, 0});
    dm.PossMove = DoBuildMovementTable(net);
    const int mall = Develop("Mall", {11, 13, 17}, {20}, {});
    database.conSqlite.Run("DELETE FROM TIAHarbek");
    dm.Run(qryUpdatePassByTIADev, true, mall);
    Trips(mall).DoCalcDistribution();
    Save();
    EXPECT_THAT(Column(qryTripDist, "TripPerc", mall, false),
                ElementsAre(100.0 / 3, 100.0 / 3, 100.0 / 3));
    EXPECT_THAT(Column(qryGetPassByDist, "PercInOut", mall), ElementsAre(50, 50));
    EXPECT_THAT(Volumes(), IsEmpty());
    Trips(mall).AddSitePoint(SiteKind::Driveway, 15);
    dm.Run(qryUpdatePassByDist, 0, true, dm.Rows(qryGetPassByDist, mall).at(0)["RecID"]);
    Trips(mall).DoCalculatePassBy();
    EXPECT_THAT(Column(qryGetPassByDist, "PercInOut", mall),
                ElementsAre(0, 100.0 / 3, 100.0 / 3, 100.0 / 3));
}

TEST_F(Study, AShareThatWasEnteredStaysAsLongAsItsRoute) {
    int mall = Develop("Mall", {11, 13, 12}, {20}, TripGeneration::Of(200, 100, 100));
    dm.Run(qryUpdatePassByTIADev, true, mall);
    const auto distribute = [&] {
        Trips(mall).DoCalcRoutes(silent);
        Trips(mall).DoCalcDistribution();
        return Column(qryTripDist, "TripPerc", mall, true);
    };
    std::vector<SqlRow> inbound = dm.Rows(qryTripDist, mall, true);
    for (std::size_t i = 0; const double share : {45.5, 38.5, 16.0})
        dm.UpdateTripDistTripPerc(IntOf(inbound.at(i++), "RecID"), share);
    dm.Run(qryUpdatePassByDist, 30, false, dm.Rows(qryGetPassByDist, mall).at(0)["RecID"]);
    EXPECT_EQ(dm.UnfitShares(mall), "");

    for (const int node : {14, 18}) Trips(mall).AddSitePoint(SiteKind::Origin, node);
    EXPECT_THAT(distribute(), ElementsAre(45.5, 38.5, 16, 0, 0));
    EXPECT_THAT(dm.UnfitShares(mall), HasSubstr("for the inbound trips"));

    dm.DeleteSitePoint(SiteKind::Origin, mall, 1); // 10 and 100 vehicles take its trips
    const std::vector<double> shares = {38.5, 16, 10 * 45.5 / 110, 100 * 45.5 / 110};
    EXPECT_EQ(distribute(), shares);
    EXPECT_THAT(Column(qryGetPassByDist, "PercInOut", mall), ElementsAre(30, 70));
    EXPECT_EQ(dm.UnfitShares(mall), "");

    Save();
    std::vector<std::string> text = *net.mTIALines, former = text; // of the version before
    std::erase_if(former, [](const std::string& line) { return line.find("Typed") < line.size(); });
    for (const auto& lines : {text, former}) {
        study.ReadStudy(lines);
        mall = dm.dmTIADevelopment.Developments().at(0).ID;
        EXPECT_THAT(distribute(), testing::Pointwise(testing::DoubleNear(1e-9), shares));
    }
    dm.Run(qryResetShares, mall);
    EXPECT_THAT(distribute(),
                ElementsAre(20000.0 / 355, 4500.0 / 355, 1000.0 / 355, 10000.0 / 355));
}

// On Main Street 600 and 450 pass the driveway 15. Nobody was counted at the new one west of it:
// 760 come from there, and 475 go there.
TEST_F(Study, ANewDrivewayHasItsShareOfThoseWhoPassBy) {
    const int end = DrawDriveway({-300, 0, 0});
    const int mall = Develop("Mall", {11, 12}, {15, end}, TripGeneration::Of(100, 100, 50));
    std::vector<int> shares; // hundredths of a percent
    for (const double share : Column(qryGetPassByDist, "PercInOut", mall))
        shares.push_back(static_cast<int>(std::lround(share * 100)));
    EXPECT_THAT(shares, ElementsAre(2626, 1969, 3326, 2079));
}

TEST_F(Study, AnEnteredPassByShareStaysWithoutAnyRoute) {
    int mall = Mall();
    dm.Run(qryUpdatePassByDist, 30, false, dm.Rows(qryGetPassByDist, mall).at(0)["RecID"]);
    for (const int origin : {1, 2}) dm.DeleteSitePoint(SiteKind::Origin, mall, origin);
    Save();
    study.ReadStudy(net.mTIALines);
    mall = dm.dmTIADevelopment.Developments().at(0).ID;
    Trips(mall).DoCalcDistribution();
    EXPECT_THAT(Column(qryGetPassByDist, "PercInOut", mall), ElementsAre(30, 70));
}

// From the west 70 + 600 + 90 vehicles come by, and 10 + 450 + 15 go there; nobody turns off yet.
TEST_F(Study, ANewDrivewayIsReachedByAllWhoPassIt) {
    const int end = DrawDriveway({-300, 0, 0}), junction = net.NodeInPoint({-300, 0, 0}),
              sideStreet = DrawDriveway({500, 0, 0});
    const int mall = Develop("Mall", {11, 12, sideStreet}, {end}, TripGeneration::Of(100, 50, 0));
    const auto expectShares = [&](int countedAt) {
        Trips(mall).DoUpdateRouteVolumes();
        std::vector<int> volumes;
        for (const RouteDetails& route : dm.Routes(mall)) volumes.push_back(route.Vol);
        EXPECT_THAT(volumes, ElementsAre(760, 475, 360, 640, 0, 0));
        EXPECT_EQ(dm.Routes(mall).front().VolNodeID, countedAt);
    };
    expectShares(1);
    Save();
    EXPECT_EQ(CheckTIAIntegrity(dm, net), "");
    net.NetNode(1)->GetLG(6, LN_THRU)->mLaneGroupVolume = 451;
    EXPECT_EQ(CheckTIAIntegrity(dm, net), "TIA is out of sync.");
    net.NetNode(1)->GetLG(6, LN_THRU)->mLaneGroupVolume = 450;

    net.NetNode(junction)->GetLG(4, LN_THRU)->mLaneGroupVolume = 760;
    net.NetNode(junction)->GetLG(6, LN_THRU)->mLaneGroupVolume = 475;
    EXPECT_EQ(CheckTIAIntegrity(dm, net), "TIA is out of sync.");
    dm.PossMove = DoBuildMovementTable(net);
    expectShares(junction);
}

// From 17 the way turns at node 3, into a street with counts of its own; from 13 it goes straight
// on.
TEST_F(Study, WhereNobodyWasCountedOnlyAStraightWayHasTheNextCount) {
    for (const char* leg : {"NB", "SB", "EB", "WB"})
        NetworkBuilder(net).Leg(3, leg, {1, 0}, {1, 0}, {1, 0});
    dm.PossMove = DoBuildMovementTable(net);
    const int mall = Develop("Mall", {17, 13}, {20}, {});
    std::vector<std::pair<int, int>> counts;
    for (const RouteDetails& route : dm.Routes(mall))
        if (route.Inbound) counts.emplace_back(route.VolNodeID, route.Vol);
    EXPECT_THAT(counts, ElementsAre(std::pair(3, 0), std::pair(4, 15)));
}

TEST_F(Study, ARouteDrawnByHandFollowsTheCountsAsTheOthersDo) {
    const int mall = Mall();
    RouteDetails byHand = dm.Routes(mall)[2];
    byHand.Define = true;
    dm.UpdateRoute(byHand);
    const RouteList drawn = {13, 3, 1, 2, 5, 20};
    dm.StoreRoutePath(byHand, drawn);
    for (const auto& [volume, share] : {std::pair(200, 25), {400, 40}, {900, 60}}) {
        net.NetNode(3)->GetLG(4, LN_THRU)->mLaneGroupVolume = volume;
        dm.PossMove = DoBuildMovementTable(net);
        volume == 400 ? Trips(mall).DoUpdateRouteVolumes() : void(Trips(mall).DoCalcRoutes(silent));
        Trips(mall).DoCalcDistribution();
        EXPECT_THAT(Column(qryTripDist, "TripPerc", mall, true), ElementsAre(100 - share, share));
        EXPECT_EQ(dm.RoutePath(byHand.RouteID), drawn);
    }
}

TEST_F(Study, AChangedVolumeOutdatesItUntilTheDistributionFollows) {
    NetworkBuilder(net).Leg(3, "EB", {1, 0}, {1, 0}, {1, 0});
    dm.PossMove = DoBuildMovementTable(net);
    const int mall = Mall(), plant = Develop("Plant", {13}, {20}, TripGeneration::Of(9, 0, 0));
    Save();
    EXPECT_EQ(CheckTIAIntegrity(dm, net), "");
    net.NetNode(3)->GetLG(4, LN_THRU)->mLaneGroupVolume = 400;
    net.NetNode(3)->GetLG(4, LN_LEFT_TURN)->mLaneGroupVolume = 7;
    EXPECT_EQ(CheckTIAIntegrity(dm, net), "TIA is out of sync.");
    dm.PossMove = DoBuildMovementTable(net);
    const std::string changed =
        "Node 3        Pontara volumes that determine distribution percentages have changed. ";
    EXPECT_THAT(CheckIntegrity(dm, net), ElementsAre(changed + "Mall: EBL EBT, Plant: EBL EBT"));
    Trips(mall).DoUpdateRouteVolumes();
    Trips(mall).DoCalcDistribution();
    EXPECT_THAT(Column(qryTripDist, "TripPerc", mall, true), ElementsAre(60, 40));
    Save();
    EXPECT_THAT(CheckIntegrity(dm, net), ElementsAre(changed + "Plant: EBL EBT"));
    Trips(plant).DoUpdateRouteVolumes();
    Save();
    EXPECT_EQ(CheckTIAIntegrity(dm, net), "");
}

// The junction that it has now takes the number of its former end.
TEST_F(Study, ADrivewayThatIsDrawnElsewhereHasToBePickedAnew) {
    const int end = DrawDriveway({500, 0, 0});
    const int mall = Develop("Mall", {11}, {end}, TripGeneration::Of(100, 50, 0));
    Save();
    EXPECT_EQ(CheckTIAIntegrity(dm, net), "");
    net.DeleteNode(end, false);
    const int newEnd = DrawDriveway({400, 800, 0});
    ASSERT_EQ(net.NodeInPoint({400, 800, 0}), end);

    const auto recalculate = [&] {
        const std::vector<std::string> lines = CheckIntegrity(dm, net);
        Trips(mall).DoCalcRoutes(silent);
        Trips(mall).DoCalcDistribution();
        Save();
        return lines.empty() ? "" : lines.front();
    };
    for (int time = 1; time <= 2; ++time)
        EXPECT_THAT(recalculate(), HasSubstr("Driveway 1 is no longer the end of a street."));
    EXPECT_EQ(CheckTIAIntegrity(dm, net), "TIA is out of sync.");
    EXPECT_THAT(Volumes(), IsEmpty()) << "nobody drives to a junction";
    dm.DeleteSitePoint(SiteKind::Driveway, mall, 1);
    Trips(mall).AddSitePoint(SiteKind::Driveway, newEnd);
    recalculate();
    EXPECT_EQ(CheckTIAIntegrity(dm, net), "");
    EXPECT_FALSE(Volumes().empty());
}

TEST_F(Study, CountsOnTurnsThatNobodyCanMakeNeverOutdateIt) {
    const int mall = Mall();
    Save();
    {
        const NodeEdit edit(*net.NetNode(3), {dirLane}); // 70 vehicles turned left into this street
        NetworkBuilder(net).Leg(3, "NB", {0, 10}, {0, 100}, {0, 15});
    }
    EXPECT_EQ(CheckTIAIntegrity(dm, net), "");
    Trips(mall).DoUpdateRouteVolumes();
    Save();
    EXPECT_EQ(CheckTIAIntegrity(dm, net), "");
}

// A street to the north-east takes the name of the left turn that leads north.
TEST_F(Study, ATurnThatGetsAnotherNameOutdatesIt) {
    const int mall = Develop("Mall", {11}, {18}, TripGeneration::Of(100, 0, 0));
    Save();
    EXPECT_EQ(Volumes(),
              (std::map<std::string, int>{{"1 EBL", 100}, {"3 NBR", 100}, {"4 EBL", 100}}));
    EXPECT_EQ(CheckTIAIntegrity(dm, net), "");
    net.AddLine(LineBetween({900, 800}, {1300, 1200}), false);
    EXPECT_EQ(CheckTIAIntegrity(dm, net), "TIA is out of sync.");
    EXPECT_THAT(CheckIntegrity(dm, net),
                ElementsAre("Node 4        Movements allowed or nodes have changed. Recalculate "
                            "routes."));
    Trips(mall).DoCalcRoutes(silent);
    Save();
    EXPECT_EQ(CheckTIAIntegrity(dm, net), "");
}

TEST_F(Study, PassByTripsFollowTheStreetThatFeedsTheirDriveway) {
    const int mall = Mall();
    database.conSqlite.Run("UPDATE TIADriveway SET Approach = 'NE,SW'"); // as it ran before
    Trips(mall).DoCalcRoutes(silent);
    Trips(mall).DoCalcDistribution();
    EXPECT_THAT(Column(qryGetPassByDist, "PercInOut", mall), ElementsAre(64, 36));
}

TEST_F(Study, AnEnteredPassByShareTurnsWithItsStreet) {
    int mall = Mall();
    dm.Run(qryUpdatePassByDist, 80, false, dm.Rows(qryGetPassByDist, mall).at(0)["RecID"]);
    Save();
    study.ReadStudy(net.mTIALines);
    mall = dm.dmTIADevelopment.Developments().at(0).ID;
    net.MoveNetworkNode(1, {0, -900});
    net.MoveNetworkNode(12, {1600, 700});
    dm.PossMove = DoBuildMovementTable(net);
    Trips(mall).DoCalcRoutes(silent);
    Trips(mall).DoCalcDistribution();
    const std::vector<SqlRow> shares = dm.Rows(qryGetPassByDist, mall);
    ASSERT_EQ(shares.size(), 2u);
    EXPECT_EQ(shares[0].Text("Direction") + shares[1].Text("Direction"), "NESW");
    EXPECT_THAT(Column(qryGetPassByDist, "PercInOut", mall), ElementsAre(80, 20));
}

TEST_F(Study, WhoPassesByNeedsAStreetThatLeadsOn) {
    const int mall = Mall();
    dm.Run(qryUpdatePassByDist, 80, false, dm.Rows(qryGetPassByDist, mall).at(0)["RecID"]);
    const auto recalculate = [&] {
        dm.PossMove = DoBuildMovementTable(net);
        Trips(mall).DoCalcRoutes(silent);
        Trips(mall).DoCalcDistribution();
        Save();
    };
    net.DeleteNode(12, false);
    dm.PossMove = DoBuildMovementTable(net);
    Save();
    EXPECT_EQ(CheckTIAIntegrity(dm, net), "TIA is out of sync.") << "until it is recalculated";
    recalculate();
    EXPECT_EQ(CheckTIAIntegrity(dm, net), "");
    const std::map<std::string, int> withoutVisits = {
        {"1 EBT", 75}, {"1 WBT", 63}, {"2 EBR", 75}, {"2 SBT", 25}, {"2 NBL", 63},
        {"2 NBT", 7},  {"3 EBT", 25}, {"3 WBT", 7},  {"4 EBR", 25}, {"4 NBL", 7}};
    EXPECT_EQ(Volumes(), withoutVisits);
    EXPECT_EQ(dm.MiscountedTrips(mall), "30 pass-by trips are on no route, and in no volume.");

    net.AddLine(LineBetween({1000, 0}, {1600, 0}), false);
    {
        const NodeEdit edit(*net.NetNode(2), {dirLane});
        for (const char* leg : {"NB", "EB", "WB"})
            NetworkBuilder(net).Leg(2, leg, {1, 10}, {1, 100}, {1, 15});
    }
    EXPECT_EQ(CheckTIAIntegrity(dm, net), "TIA is out of sync.") << "they could pass by again";
    Trips(mall).DoCalcDistribution();
    EXPECT_THAT(Column(qryGetPassByAssn, "Volume", mall), ElementsAre(24, 6)) << "80 % as entered";
    EXPECT_EQ(dm.MiscountedTrips(mall), "");

    dm.DeleteSitePoint(SiteKind::Driveway, mall, 1);
    recalculate();
    EXPECT_THAT(dm.MiscountedTrips(mall), HasSubstr(" and 30 pass-by trips are on no route"));
    EXPECT_EQ(CheckTIAIntegrity(dm, net), "");
}

//     4 ---+--- 14    a driveway each at 14 and at the new end
//          |
TEST_F(Study, NobodyPassesByBetweenTheDrivewaysOfADevelopment) {
    const int end = DrawDriveway({1300, 800, 0}), fork = net.NodeInPoint({1300, 800, 0});
    const int mall = Develop("Mall", {11, 13}, {14, end}, TripGeneration::Of(130, 100, 30));
    dm.Run(qryUpdatePassByTIADev, true, mall);
    EXPECT_FALSE(Trips(mall).HasPassByRoutes());
    EXPECT_EQ(dm.MiscountedTrips(mall), "30 pass-by trips are on no route, and in no volume.");

    net.NetNode(fork)->GetLG(4, LN_THRU)->mLaneGroupVolume = 50; // who were counted do pass
    dm.PossMove = DoBuildMovementTable(net);
    Trips(mall).DoCalcRoutes(silent);
    Trips(mall).DoCalcDistribution();
    EXPECT_THAT(Column(qryGetPassByAssn, "Volume", mall), ElementsAre(30));
}

TEST_F(Study, ALostOriginGoesWithItsRoutesInEveryDevelopment) {
    const int mall = Mall(), school = Develop("School", {13}, {15}, {});
    RouteDetails byHand = dm.Routes(mall)[2];
    byHand.Define = true;
    dm.UpdateRoute(byHand);
    net.DeleteNode(13, false);
    net.DeleteLink(2, 4);
    dm.PossMove = DoBuildMovementTable(net);
    EXPECT_THAT(
        CheckIntegrity(dm, net),
        ElementsAre("Node 13       Origin 2 no longer exists in Pontara map.",
                    "Node 13       Origin 1 no longer exists in Pontara map.",
                    "Route 11-20 Movements allowed or nodes have changed. Recalculate routes.",
                    "Route 20-11 Movements allowed or nodes have changed. Recalculate routes."));
    EXPECT_EQ(dm.Routes(mall).size(), 2u);
    EXPECT_THAT(dm.Routes(school), IsEmpty());
}

TEST_F(Study, TheTripsOfALostDrivewayTakeTheOthers) {
    Develop("Plant", {11, 13}, {18, 20}, TripGeneration::Of(130, 90, 0));
    dm.Run(qryUpdatePassByTIADev, true,
           Develop("Mall", {11, 13}, {18, 20}, TripGeneration::Of(130, 100, 30)));
    Save();
    net.DeleteNode(18, false);
    dm.PossMove = DoBuildMovementTable(net);
    CheckIntegrity(dm, net);
    Save();
    for (const TDevelopment& each : dm.dmTIADevelopment.Developments()) {
        const std::vector<double> trips = Column(qryTripAssn, "Volume", each.ID, true);
        EXPECT_EQ(std::accumulate(trips.begin(), trips.end(), 0.0), each.PassBy ? 100 : 130);
        EXPECT_EQ(dm.MiscountedTrips(each.ID), "");
    }
}

TEST_F(Study, ARefusedStatementNamesItsMethodAndLeavesNoTransactionOpen) {
    const RouteDetails route = dm.Routes(Mall()).front();
    try {
        dm.StoreRoutePath({.RouteID = route.RouteID, .DevID = 999}, {1, 2});
        ADD_FAILURE();
    } catch (const std::exception& e) {
        EXPECT_EQ(UnpackException(e.what()).ObjectMethod, "TdmTIA.InsRoutes");
    }
    EXPECT_FALSE(database.conSqlite.InTransaction());
    EXPECT_THAT(dm.RoutePath(route.RouteID), ElementsAre(11, 1, 2, 5, 20));
}

} // namespace
