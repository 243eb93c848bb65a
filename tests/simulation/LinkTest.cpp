#include "SimActuateUnit.h"
#include "SimulationTest.h"

namespace quillon {

namespace {

class LinkTraffic : public SimulationTest {
protected:
    //            3              5
    //   1 - 9 -- 10 -- 11 -- 20 -- 2       9 and 11 are bends
    //            4              6
    void BuildArterial(int throughUpstream,
                       const std::function<void(NetworkBuilder&)>& change = {}) {
        Build([&](NetworkBuilder& builder, TCNetwork& made) {
            builder.External(1, 0, 0);
            builder.Bend(9, 500, 50);
            builder.Bend(11, 1500, 50);
            builder.External(2, 3000, 0);
            for (const auto [signal, x, north] : {std::tuple{10, 1000, 3}, {20, 2000, 5}}) {
                builder.Signal(signal, x, 0);
                builder.External(north, x, 800);
                builder.External(north + 1, x, -800);
                builder.Street("Cross Street", 30, {north, signal, north + 1});
            }
            builder.Street("Main Street", 30, {1, 9, 10, 11, 20, 2});
            builder.Connect();
            for (const int signal : {10, 20})
                for (const char* leg : {"NB", "SB", "EB", "WB"})
                    builder.Leg(signal, leg, {1, 60}, {1, 110}, {1, 90});
            builder.Leg(10, "EB", {1, 45}, {2, throughUpstream}, {1, 55});
            builder.Leg(20, "EB", {1, 130}, {2, 791}, {1, 79});
            builder.Bays(20, "EB", 150, 100);
            for (const int signal : {10, 20}) {
                builder.Timing(signal, PRETIMED_CONTROLLER_TYPE, 0,
                               {{2, 30}, {4, 30}, {6, 30}, {8, 30}});
                builder.Approach(signal, "EB").PercMidBlock = 10;
                for (int leg = 1; leg <= 9; ++leg)
                    for (int movement = 1; movement <= 6; ++movement)
                        if (TCLaneGroup* group = made.NetNode(signal)->GetLG(leg, movement))
                            group->mHeavyVehicles = 0;
            }
            if (change) change(builder);
        });
    }
    const LinkVolumes& Volumes(int node, const std::string& leg = "EB") {
        return Link(node, leg).mVolumes;
    }

    TVehicle& Put(TLink& link, int lane, double distance) {
        TVehicle& vehicle = *scheduler.addVehicle();
        vehicle.mLaneId = lane;
        vehicle.mVehLinkDistance = distance;
        vehicle.mVehLength = 160;
        link.AddVehicleToLInk(lane, vehicle);
        return vehicle;
    }
    static std::vector<int> Ids(const TVehSortedList& list) {
        std::vector<int> ids, backwards;
        for (const TVehicle* vehicle = list.FirstSortedVeh(); vehicle; vehicle = vehicle->mNextVeh)
            ids.push_back(vehicle->mVehicleId);
        for (const TVehicle* vehicle = list.LastSortedVeh(); vehicle; vehicle = vehicle->mPrevVeh)
            backwards.insert(backwards.begin(), vehicle->mVehicleId);
        EXPECT_EQ(ids, backwards);
        EXPECT_EQ(std::ssize(ids), list.SortedListSize());
        return ids;
    }
};

} // namespace

TEST(IntervalVolumes, FollowTheAdjustmentsOfTheInterval) {
    const struct {
        sVolAdjusts adjusts;
        int peakHourFactor, cars, heavy;
    } cases[] = {{{}, 87, 685, 52},                           // 737, of them 7 %
                 {{vaGrowth}, 87, 775, 58},                   // 833
                 {{vaGrowth, vaPHF, vaAntiPHF}, 87, 890, 67}, // 957
                 {{vaGrowth, vaAntiPHF}, 87, 737, 55},        // 833 x 0.9502
                 {{vaPercentile}, 87, 752, 57},               // 737 + 1.34 x 4 x root of 184.25
                 {{vaPHF}, 0, 68541, 5159},
                 {{vaAntiPHF}, 0, 0, 0}};
    TCLaneGroup group;
    group.mLaneGroupVolume = 737;
    group.growthFactor = 113;
    group.mHeavyVehicles = 7;
    for (const auto& c : cases) {
        group.mPeakHourFactor = static_cast<int16_t>(c.peakHourFactor);
        const TInterval interval{
            .mIntervalVolAdjusts = c.adjusts, .mIntvlDuration = 9000, .mIntervalPercentile = 91};
        const int tolerance = c.adjusts.Has(vaPercentile); // tables of z differ in their last digit
        EXPECT_NEAR(IntervalLaneGroupVolume(group, FL_CAR, interval), c.cars, tolerance)
            << c.adjusts.ToBits();
        EXPECT_EQ(IntervalLaneGroupVolume(group, FL_HV, interval), c.heavy) << c.adjusts.ToBits();
    }
}

TEST_F(LinkTraffic, WhatUpstreamDoesNotDeliverIsMadeMidBlock) {
    BuildArterial(700); // with 60 from the north and 90 from the south
    const LinkVolumes& between = Volumes(20);
    EXPECT_EQ(std::tuple(between.mVolUp[FL_CAR], between.mVolAdd[FL_CAR],
                         between.mVolDest[FL_CAR][LN_SINK]),
              std::tuple(850, 150, 0));
    EXPECT_EQ(Volumes(11).mVolDest[FL_CAR][LN_THRU], 850);
    EXPECT_EQ(Volumes(2).mVolDest[FL_CAR][LN_EXIT], 791 + 60 + 90);
    EXPECT_EQ(Volumes(9).mVolAddTop[FL_CAR], 720)
        << "the bend at the edge sends what its signal asks for";
    EXPECT_EQ(std::tuple(Volumes(10).mVolUp[FL_CAR], Volumes(10).mVolAdd[FL_CAR]),
              std::tuple(720, 80));
    EXPECT_EQ(std::tuple(Volumes(10, "NB").mVolAddTop[FL_CAR], Volumes(10, "NB").mVolAdd[FL_CAR]),
              std::tuple(260, 0));
}

TEST_F(LinkTraffic, WhatUpstreamDeliversBeyondEndsMidBlock) {
    BuildArterial(850);
    const LinkVolumes& between = Volumes(20);
    EXPECT_EQ(std::tuple(between.mVolAdd[FL_CAR], between.mVolDest[FL_CAR][LN_SINK],
                         between.mVolTot[FL_CAR]),
              std::tuple(100, 100, 1100));
    // 130 left, 791 through, 79 right, 100 to the sink
    for (const auto [draw, direction] : {std::pair{0, LN_LEFT_TURN},
                                         {423, LN_LEFT_TURN},
                                         {424, LN_THRU},
                                         {3012, LN_THRU},
                                         {3013, LN_RIGHT_TURN},
                                         {3272, LN_SINK},
                                         {3599, LN_SINK}})
        EXPECT_EQ(between.DiceLinkLaneEnum(FL_CAR, kOwnOrigin, draw, 3600), direction) << draw;
    EXPECT_EQ(between.DiceLinkLaneEnum(FL_HV, kOwnOrigin, 7, 3600), LN_EXIT);
}

TEST_F(LinkTraffic, PassesAnyNumberOfBendsInARow) {
    for (const int bends : {7, 8, 40}) {
        SCOPED_TRACE(bends);
        const int signal = bends + 2, end = 2 * bends + 3; // bends from 2 on, on both sides of it
        Build([=](NetworkBuilder& builder, TCNetwork&) {
            std::vector<int> street;
            for (int id = 1; id <= end; ++id) {
                const eObjType inside = id == signal ? OT_SIGNAL : OT_BEND;
                builder.Node(id == 1 || id == end ? OT_NODE : inside, id, 500 * id, 0);
                street.push_back(id);
            }
            builder.External(101, 500 * signal, 800);
            builder.External(102, 500 * signal, -800);
            builder.Street("Main Street", 30, street);
            builder.Street("Cross Street", 30, {101, signal, 102});
            builder.Connect();
            builder.Leg(signal, "EB", {1, 45}, {2, 700}, {1, 55});
            builder.Leg(signal, "NB", {}, {1, 110}, {1, 90});
            builder.Leg(signal, "SB", {1, 60}, {1, 110}, {});
        });
        for (int bend = 2; bend < end; ++bend) {
            if (bend == signal) continue;
            EXPECT_EQ(Volumes(bend).BothFleets(LN_THRU), bend < signal ? 800 : 850) << bend;
            EXPECT_GT(Link(bend, "EB").app().LinkVol(), 800) << "or reports leave it out: " << bend;
        }
    }
}

TEST_F(LinkTraffic, WeightsKeepWhoHasTurnedLeftFromTurningLeftAgain) {
    const int fromNorth = NetworkBuilder::Slot("SB");
    BuildArterial(700, [&](NetworkBuilder& builder) {
        builder.Approach(20, "EB").bLinkWeights = true;
        builder.Approach(20, "EB").GetLaneGroup(LN_LEFT_TURN)->wtFact[fromNorth] = 0;
    });
    const LinkVolumes& between = Volumes(20);
    EXPECT_EQ(between.DiceLinkLaneEnum(FL_CAR, fromNorth, 0, 3600), LN_THRU);
    const auto& lefts = between.mVolDestOD[FL_CAR][LN_LEFT_TURN];
    EXPECT_NEAR(lefts[NetworkBuilder::Slot("EB")], 130 * 700 / 940.0, 2)
        << "the others make them up";
    EXPECT_NEAR(std::accumulate(lefts.begin(), lefts.end(), 0), 130, 2);
    EXPECT_NEAR(between.mVolTotOD[FL_CAR][fromNorth], 60, 2);
    EXPECT_NEAR(between.mVolTotOD[FL_CAR][kOwnOrigin], 150, 2);
}

TEST_F(LinkTraffic, LanesKnowWhatTheirQueuesHoldUp) {
    BuildArterial(850);
    scheduler.BeginSchedulerSimulationInterval(true);
    const auto lane = [&](int index) {
        const TIntvlStatInfo& record = Link(20, "EB").mLanesStatInfo[index]->GetInterval(0);
        return std::array<double, 3>{double(record.storeDist), record.storeVol, record.upstreamVol};
    };
    EXPECT_EQ(lane(0), (std::array<double, 3>{1500, 395, 0}));
    EXPECT_EQ(lane(1), (std::array<double, 3>{1500, 130, 500}));
    EXPECT_EQ(lane(2), (std::array<double, 3>{1000, 79, 500}));
    EXPECT_EQ(lane(3), (std::array<double, 3>{1000, 395, 0}));
    EXPECT_EQ(+Link(20, "EB").mDirectionsStatInfo[LN_THRU]->GetInterval(0).inputVol, 791 + 100);
    // The queue before 20 blocks the signal 10 when it has filled the link behind the bend, too.
    for (const auto [node, blocksNobody] : {std::pair{20, true}, {11, false}, {10, true}})
        EXPECT_EQ(Link(node, "EB").mLanesStatInfo[0]->GetInterval(0).upExternal, blocksNobody);
}

TEST_F(LinkTraffic, ALaneBetweenTwoBaysHoldsUpTheRightOneOnlyIfThatIsShorter) {
    for (const auto [left, right, heldUp] : {std::tuple{150, 100, 130 + 79}, {100, 150, 130}}) {
        BuildArterial(850, [&](NetworkBuilder& builder) {
            builder.Leg(20, "EB", {1, 130}, {1, 791}, {1, 79});
            builder.Bays(20, "EB", left, right);
        });
        scheduler.BeginSchedulerSimulationInterval(true);
        const TIntvlStatInfo& middle = Link(20, "EB").mLanesStatInfo[1]->GetInterval(0);
        EXPECT_EQ(std::tuple(+middle.storeDist, +middle.storeVol), std::tuple(1000, heldUp));
    }
}

TEST_F(LinkTraffic, VolumeWithoutALaneStopsTheRun) {
    BuildArterial(700, [](NetworkBuilder& builder) {
        builder.Leg(20, "NB", {0, 60}, {0, 0}, {0, 0});
    });
    log.clear();
    Record();
    EXPECT_THAT(log,
                testing::ElementsAre("Error 500: Volume for movement but no lanes. Node #20 NBL",
                                     ": Simulation Stopped!"));
    EXPECT_FALSE(scheduler.WorkToDo());
}

// Its lanes are entered at the next intersection.
TEST_F(LinkTraffic, VolumeTowardsAStreetWithoutLanesStopsTheRunAtARoundabout) {
    Build([](NetworkBuilder& builder, TCNetwork&) {
        builder.Roundabout(1, 5000, 5000, 1, 45, 63);
        builder.Stop(2, 5900, 5000);
        for (const auto [id, x, y] : {std::tuple{11, 5000, 4100},
                                      {12, 5000, 5900},
                                      {13, 4100, 5000},
                                      {14, 6800, 5000},
                                      {15, 5900, 5900}})
            builder.External(id, x, y);
        builder.Street("Main Street", 30, {11, 1, 12});
        builder.Street("Oak Street", 30, {13, 1, 2, 14});
        builder.Street("Elm Lane", 30, {2, 15});
        builder.Connect();
        builder.Leg(1, "EB", {0, 60, true}, {1, 420}, {0, 100, true});
    });
    log.clear();
    Record();
    EXPECT_THAT(log, testing::Contains(testing::HasSubstr("no lanes. Node #1 EBT")));
}

TEST_F(LinkTraffic, VehiclesStandInTheOrderOfTheirDistances) {
    BuildArterial(700);
    TLink& link = Link(20, "EB");
    TVehicle& first = Put(link, 1, 500);
    TVehicle& second = Put(link, 2, 300);
    Put(link, 2, 500);
    EXPECT_EQ(Ids(link), (std::vector{2, 3, 1})) << "of equals the newer one first";
    second.mVehLinkDistance = 900;
    link.Resort(second);
    EXPECT_EQ(Ids(link), (std::vector{3, 1, 2}));

    SIM_NeighborVehArray found;
    link.GetLinkVehicleAhead(found,
                             {.lane = 2, .minDistance = 400, .maxDistance = 900, .ignoredId = 3});
    EXPECT_EQ(found[1], &second);
    link.GetVehicleBehind(found, {.distance = 900, .lane = 2, .ignoredId = 0, .useDetail = true});
    EXPECT_EQ(found[1], scheduler.GetNetworkVehicle(3));

    link.RemoveVehicle(kWaitingTopLane, first);
    EXPECT_EQ(log.back(), "Simulate: Vehicle not in link list.");
    link.RemoveVehicle(1, first);
    scheduler.FreeVehicle(1);
    EXPECT_EQ(Ids(link), (std::vector{3, 2}));
    EXPECT_EQ(Put(link, -5, 0).mVehicleId, 1) << "the slot that is free";
    EXPECT_EQ(Ids(link.mWaitingMidVehicles), (std::vector{1}));
    EXPECT_EQ(scheduler.mostVehs, 4);
}

TEST(DownLaneVehicles, KeepTheFiveNearestAndTellTheNextOne) {
    DownLaneVehicles vehicles;
    EXPECT_EQ(vehicles.GetDownLaneList(0).id, -1);
    for (const int at : {10, 30, 20}) vehicles.AddDownLaneList({.position = double(at), .id = at});
    EXPECT_EQ(vehicles.GetDownLaneList(15).id, 20);
    for (const int at : {90, 80, 99}) vehicles.AddDownLaneList({.position = double(at), .id = at});
    EXPECT_EQ(vehicles.GetDownLaneList(80).id, 99) << "in the place of the farthest";
}

TEST_F(LinkTraffic, VehiclesOnADetectorCallTheSignal) {
    struct Calls : TActuatedController {
        using TActuatedController::TActuatedController;
        bool CallsPlaced(const LaneDetectInfo&) const override { return false; }
        bool PlaceDetectorCall(const LaneDetectInfo&, int detector) override {
            detectors.push_back(detector);
            return false;
        }
        std::vector<int> detectors;
    };
    BuildArterial(700);
    TLink& link = Link(20, "EB");
    link.road.clearDetectorInfo();
    link.road.mLanes[2]->mLDI = {.mDetectorsNumber = 2, .mDetectors = {{{{50, 200}, {940, 60}}}}};
    link.Connect();
    const double laneEnd = link.DistanceToPathCurveEntry(2, false, 0);
    const struct {
        int lane;
        double offset, beforeEnd, speed;
        std::vector<int> calls;
    } cases[] = {{2, 0, 1001, 0, {}},   {2, 0, 1000, 0, {1}}, {2, 0, 735, 450, {1}},
                 {2, 0, 734, 450, {}},  {2, 0, 250, 0, {0}},  {1, 0, 100, 0, {}},
                 {1, 0.2, 100, 0, {0}}, {-1, 0, 50, 0, {0}}, // has left the lane
                 {-1, 0, 49, 0, {}}};
    for (const auto& c : cases) {
        scheduler.ClearVehs();
        link.ClearDownLaneList();
        TVehicle& vehicle = Put(link, c.lane, laneEnd - c.beforeEnd);
        vehicle.mVehLaneOffset = c.offset;
        vehicle.mVehSpeed = c.speed;
        if (c.lane < 0) link.AddDownLaneList(2, {.position = vehicle.mVehLinkDistance, .id = 1});
        Calls controller(scheduler.context, *net.NetNode(20));
        link.UpdateLinkDetectors(controller);
        EXPECT_EQ(controller.detectors, c.calls)
            << "lane " << c.lane << ", " << c.beforeEnd << " before its end";
    }
}

TEST_F(LinkTraffic, LanesAreColouredByTheirMeasures) {
    BuildCrossing();
    TLink& link = Link(300, "NB");
    // 50 vehicles drove 9.47 miles in 0.55 hours, 0.05 of them waiting to enter, on 0.41 gallons.
    link.mLanesStatInfo[0]->mStatInfoSum = {.mServedVehsNumber = 50,
                                            .mIntvlDist = 500000,
                                            .mIntvlTime = 19800,
                                            .mIntvlMaxSpeedDelay = 8650,
                                            .mIntvlWaitToEnterDelay = 1800,
                                            .mIntvlStopDelay = 6200,
                                            .stops = 34,
                                            .fuel = 4.1e6,
                                            .mIntvlStatInfoTimeCounted = 6000,
                                            .linkDist = 9000,
                                            .numQueue120 = 5,
                                            .sumQueue120 = 6000,
                                            .sumQueueSq120 = 8e6,
                                            .maxQueue = 2100,
                                            .upBlock = 20,
                                            .storeDist = 1500,
                                            .storeBlock = 1230};
    link.mDirectionsStatInfo[LN_THRU]->mStatInfoSum.mWaitingToEnterVehsNumber = 9;
    link.mDirectionsStatInfo[LN_RIGHT_TURN]->mStatInfoSum.mWaitingToEnterVehsNumber = 2;
    for (int level = 1; level <= 7; ++level) scheduler.settings.congestionColours[0][level] = level;
    const std::pair<eMapDisplay, std::vector<Colour>> cases[] = {{mdNormal, {}},
                                                                 {mdDelay, {2}} /* 20.9 s */,
                                                                 {mdStopDelay, {3}} /* 16 s */,
                                                                 {mdStops, {5}} /* 0.68 */,
                                                                 {mdSpeed, {4}} /* 18.9 mph */,
                                                                 {mdFuel, {3}} /* 23 mpg */,
                                                                 {mdQueue, {5}} /* 21 % and 0 % */,
                                                                 {mdBackLog, {3}},
                                                                 {mdQueueLength, {2, 4, 6}}};
    for (const auto& [display, levels] : cases) {
        SIM_Scene scene;
        link.DrawLinkStatics(scene, display, -1, false);
        EXPECT_EQ(Colours(scene), levels) << int{display};
    }
}

// The leg in the north of 300 crosses the one in the west of 400, and is drawn before it.
TEST_F(LinkTraffic, ABridgeIsColouredAboveItsStreet) {
    Build([](NetworkBuilder& builder, TCNetwork& made) {
        Crossing(builder, made);
        builder.Signal(400, 5500, 5500);
        builder.Crossroads(400, 1000, {.south = 12, .north = 14, .west = 15, .east = 13});
        builder.Leg(400, "EB", {0, 0}, {1, 400}, {0, 70, true});
        builder.Timing(400, PRETIMED_CONTROLLER_TYPE, 0, {{2, 32}, {4, 28}, {6, 32}, {8, 28}});
        for (const int node : {300, 4}) made.NetNode(node)->mCNodePoint.z = 30;
    });
    for (int level = 1; level <= 7; ++level) scheduler.settings.congestionColours[0][level] = level;
    Link(300, "SB").mLanesStatInfo[0]->mStatInfoSum = {
        .mServedVehsNumber = 50, .mIntvlTime = 1, .stops = 34};
    Link(400, "EB").mLanesStatInfo[0]->mStatInfoSum = {
        .mServedVehsNumber = 50, .mIntvlTime = 1, .stops = 1};
    SIM_Scene scene;
    scheduler.DrawStatics(scene, mdStops, false, -1);
    EXPECT_EQ(Colours(scene), (std::vector<Colour>{1, 5}));
}

TEST_F(LinkTraffic, LinkInformationHasItsFieldsWhereOthersLookForThem) {
    BuildCrossing();
    std::stringstream file;
    Link(300, "NB").WriteLinkInfos(file);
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

} // namespace quillon
