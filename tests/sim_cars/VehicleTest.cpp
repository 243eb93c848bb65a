#include "DrivingTest.h"
#include "IniFile.h"
#include "TrafficWatch.h"

namespace quillon {
namespace {

class Vehicles : public DrivingTest {
protected:
    // Eastbound, two lanes lead into the only one behind the node. The next crossing is so near
    // that they must be in their lanes for it by then.
    void BuildWhereLanesBecomeOne() {
        Build([](NetworkBuilder& builder, TCNetwork&) {
            for (const auto& [node, x] : {std::pair{kNode, 0}, {7, 650}}) {
                builder.Stop(node, x, 0);
                builder.External(node + 1, x, -900);
                builder.External(node + 2, x, 900);
                builder.Street("Cross", 30, {node + 1, node, node + 2});
            }
            builder.External(2, -900, 0);
            builder.External(3, 1800, 0);
            builder.Street("Main", 30, {2, kNode, 7, 3});
            builder.Connect();
            for (const auto& [node, lanes] : {std::pair{kNode, 2}, {7, 1}}) {
                builder.Leg(node, "EB", {1, 0}, {lanes, 0}, {0, 0, true});
                builder.Bays(node, "EB", 100, 0);
                builder.Control(node, "EB", UNSIGNAL_FREE);
            }
            builder.Leg(kNode, "SB", {0, 0, true}, {1, 0}, {0, 0, true});
        });
    }
};

// Driver 4 at 40 ft/s wants 140 + 30 x 106 / 441 = 147.2 hundredths of a second, which are 58.9 ft.
TEST_F(Vehicles, FollowAndStopByTheirLaws) {
    BuildTwoWayStop();
    const TVehicle& car = Put("EB", {.lane = 1, .beforeStopBar = 5000, .speed = 400});
    const struct {
        double target, distance, speed;
    } cases[] = {
        {420, 700, 401.510},                     // 11.1 ft to spare: 189 thousandths of the headway
        {350, 700, 393.386},                     // 46.9 ft more to slow down: 607 thousandths short
        {420, 2000, 406},    {0, 1500, 394.483}, // 400^2 / (20 x 1450)
        {0, 2120, 402},      {0, 2140, 404},     {19, 45, 388}, {420, -1, 388}, {0, 3081, 406},
    };
    for (const auto& [target, distance, speed] : cases)
        EXPECT_NEAR(car.MaxSpeedToTarget(Speed{target}, Distance{distance}), speed, 0.001)
            << target << " at " << distance;

    const TVehicle& bold = Put("WB", {.lane = 1, .beforeStopBar = 5000, .speed = 400, .driver = 7});
    EXPECT_NEAR(bold.getYellowStopDist10(400), 928.889, 0.001);
    EXPECT_NEAR(bold.MinStopDist10(400), 666.667, 0.001);
}

// Driver 4 wants 431.2 on the link and 215.6 in a left turn; the car gains 10 a tick at rest
// and 7.3 at 400.
TEST_F(Vehicles, KnowWhenTheyWillBeAtTheStopBar) {
    BuildTwoWayStop();
    const std::pair<Car, int> cases[] = {{{1, 3000, 400}, 65 + 4},
                                         {{0, 3000, 400, LN_LEFT_TURN}, 25 + 58},
                                         {{0, 1000, 400, LN_LEFT_TURN}, 32},
                                         {{0, 400, 0, LN_LEFT_TURN}, 29},
                                         {{0, 100, 0, LN_LEFT_TURN}, 9}};
    for (const auto& [car, ticks] : cases) {
        scheduler.ClearVehs();
        TVehicle& vehicle = Put("EB", car);
        vehicle.UpdateGapTimes(1);
        EXPECT_EQ(vehicle.TimeToStopBar(1), ticks) << car.beforeStopBar;
    }
    for (const auto& [exit, widened] : {std::pair{10, 10}, {11, 12}, {31, 41}, {61, 91}, {81, 162}})
        EXPECT_EQ(WidenedForSafety({20, exit}).exit_time, widened);
    EXPECT_EQ(WidenedForSafety({20, 30}).enter_time, 18);
}

TEST_F(Vehicles, SettleBehindASlowerOneAtTheirHeadway) {
    BuildTwoWayStop(
        1, [](NetworkBuilder& builder) { builder.Approach(kNode, "EB").mApproachSpeed = 10; });
    const TVehicle& slow = Put("EB", {.lane = 1, .beforeStopBar = 8500, .speed = 100, .driver = 0});
    const TVehicle& fast = Put("EB", {.lane = 1, .beforeStopBar = 9200, .speed = 100, .driver = 9});
    Tick(500);
    // 85 % of 10 mph, at which driver 9 keeps 0.541 s and 5 ft
    EXPECT_NEAR(fast.mVehSpeed, 124.67, 0.01);
    EXPECT_NEAR(slow.Rear() - fast.mVehLinkDistance, 67.4 + 50, 0.5);
}

// At 30 mph the first change needs 200 ft and is tried 1320 ft earlier, a further one 880 ft and
// 1760 ft; driver 4 adds a tenth.
TEST_F(Vehicles, KnowWhereTheyMustLeaveEachLane) {
    BuildTwoWayStop(3, [](NetworkBuilder& builder) {
        builder.Bays(kNode, "WB", 150, 0);
        builder.Approach(kNode, "WB").mTaper[0] = 30;
    });
    const LaneChangeDistances kept{}, oneAway{16720, 7040, 2200}, twoAway{31240, 18333, 11880},
        threeAway{40920, 28013, 21560};
    EXPECT_THAT(Put("EB", {3, 9000, 400, LN_LEFT_TURN}).mRoute.mChangeLaneDistances.Lanes(1),
                testing::ElementsAre(kept, oneAway, twoAway, threeAway));
    EXPECT_THAT(Put("EB", {1, 9000, 400, LN_RIGHT_TURN}).mRoute.mChangeLaneDistances.Lanes(1),
                testing::ElementsAre(threeAway, twoAway, oneAway, kept));
    EXPECT_THAT(
        Put("WB", {3, 9000, 400, LN_LEFT_TURN}).mRoute.mChangeLaneDistances.Lanes(1),
        testing::ElementsAre(kept, LaneChangeDistances{16720, 7040, 1200}, twoAway, threeAway));
}

TEST_F(Vehicles, CrossLaneAfterLaneForTheirTurn) {
    BuildTwoWayStop(3);
    for (const auto& [turn, from, to] : {std::tuple{LN_LEFT_TURN, 3, 0}, {LN_RIGHT_TURN, 0, 3}}) {
        const TVehicle& car = Put("EB", {from, 9000, 400, turn});
        ASSERT_GE(TickUntil([&] { return car.mLaneChangeTime10 != 0; }), 0);
        EXPECT_TRUE(car.mVehFlags.Has(turn == LN_LEFT_TURN ? VF_LEFT_SIG : VF_RIGHT_SIG));
        EXPECT_EQ(car.mLaneId, turn == LN_LEFT_TURN ? 2 : 0);
        EXPECT_NEAR(car.Lateral(), turn == LN_LEFT_TURN ? 3 - 1 / 15.0 : 1 / 15.0, 1e-9);
        EXPECT_EQ(TickUntil([&] { return car.mLaneChangeTime10 == 0; }), 14);
        ASSERT_GE(TickUntil([&] { return HasEntered(car); }), 0);
        EXPECT_EQ(car.mLastLaneId, to);
    }
}

TEST_F(Vehicles, PassAQueueWhenTheirTimeToChangeHasCome) {
    BuildTwoWayStop(2);
    for (const int timer : {0, 1000}) {
        scheduler.ClearVehs();
        for (const double place : {6500.0, 6000.0})
            Put("EB", {.lane = 2, .beforeStopBar = place, .speed = 0, .driver = 0, .type = 5});
        TVehicle& car = Put("EB", {.lane = 2, .beforeStopBar = 8600, .speed = 300});
        car.mOptionalLaneChangeTimer = timer;
        Tick(25);
        EXPECT_EQ(car.mLaneId, timer == 0 ? 1 : 2);
        EXPECT_GT(car.mOptionalLaneChangeTimer, 300);
    }
}

// The other is 60 ft behind: room enough at the same speed, too little to stop in from 30 mph.
TEST_F(Vehicles, DoNotCutInWhereAnotherCouldNotStop) {
    BuildTwoWayStop(2);
    for (const double speed : {50.0, 431.0}) {
        scheduler.ClearVehs();
        TVehicle& car = Put("EB", {1, 5000, 50});
        Put("EB", {2, 5760, speed});
        EXPECT_EQ(car.CanEnterLink(2, kFeetMotion.MAX_DECEL, TVehicle::Entering::ChangingLanes),
                  speed == 50);
    }
}

// Two signals, and between them no room for a car: whoever turns there from the first one's side
// street stands in its lane's way until the second one shows green.
struct CloseSignals {
    int apart, sideLanes;

    void operator()(NetworkBuilder& builder, TCNetwork&) const {
        for (const int node : {1, 2}) {
            const int x = apart * (node - 1);
            builder.Signal(node, x, 0);
            builder.External(10 * node, x, -900);
            builder.External(10 * node + 1, x, 900);
            builder.Street("Cross", 30, {10 * node, node, 10 * node + 1});
        }
        builder.External(3, -900, 0);
        builder.External(4, 1000, 0);
        builder.Street("Main", 30, {3, 1, 2, 4});
        builder.Connect();
        for (const int node : {1, 2}) {
            for (const char* leg : {"EB", "WB"}) // nobody ends his way there
                builder.Leg(node, leg, {0, 0, true}, {2, 100}, {0, 0, true});
            for (const char* leg : {"NB", "SB"})
                builder.Leg(node, leg, {0, 0, true}, {sideLanes, 0}, {0, 0, true});
            builder.Timing(node, PRETIMED_CONTROLLER_TYPE, 0, {{2, 30}, {4, 50}, {6, 30}, {8, 50}});
        }
    }
};

TEST_F(Vehicles, StayOutOfACrossingThatTheirNewLaneHasFull) {
    Build(CloseSignals{82, 2});
    TLink& street = Link(1, "NB");
    const TVehicle& ahead = Put(street, {1, 10, 0, LN_RIGHT_TURN});
    ASSERT_GE(TickUntil([&] { return ahead.mNodeId == 2 && ahead.mVehSpeed == 0; }, 1000), 0);
    TVehicle& car = Put(street, {0, 1200, 290});
    car.mLaneChangeTime10 = 1; // to the right
    ASSERT_GE(TickUntil([&] { return car.mLaneId == 1; }), 0);
    Tick(100);
    ASSERT_EQ(ahead.mNodeId, 2);
    EXPECT_EQ(car.mNodeId, 1) << car.mVehLinkDistance;
}

// Also when they make the same turn into another lane
TEST_F(Vehicles, StayOutOfACrossingBehindOneWhoStandsOnTheirFirstYards) {
    Build(CloseSignals{105, 4});
    TLink& street = Link(2, "NB");
    const TVehicle& ahead = Put(street, {0, 10, 0, LN_LEFT_TURN});
    ASSERT_GE(TickUntil([&] { return ahead.mNodeId == 1 && ahead.mVehSpeed == 0; }, 1000), 0);
    const TVehicle& car = Put(street, {0, 300, 100, LN_LEFT_TURN});
    Tick(150);
    ASSERT_EQ(ahead.mNodeId, 1);
    EXPECT_EQ(car.mNodeId, 2) << car.mVehLinkDistance;
}

TEST_F(Vehicles, ThatWantEachOthersLaneGetPastEachOther) {
    BuildTwoWayStop();
    const TVehicle& left = Put("EB", {1, 3000, 400, LN_LEFT_TURN});
    const TVehicle& through = Put("EB", {0, 3000.5, 400, LN_THRU});
    TrafficWatch watch(scheduler);
    ASSERT_GE(TickUntil([&] { return watch(), HasEntered(left) && HasEntered(through); }), 0);
    EXPECT_EQ(left.mLastLaneId, 0);
    EXPECT_EQ(through.mLastLaneId, 1);
    EXPECT_THAT(watch.collisions, testing::IsEmpty());
}

// At equal speed neither would ever get past the other.
TEST_F(Vehicles, ThatMustLeaveTheirLaneFallBehindWhoeverIsBesideThem) {
    BuildTwoWayStop();
    for (const auto& [turn, wrongLane, rightLane] :
         {std::tuple{LN_LEFT_TURN, 1, 0}, {LN_THRU, 0, 1}})
        for (const double ahead : {-100.0, -40.0, 0.0, 40.0, 120.0}) {
            scheduler.ClearVehs();
            const TVehicle& strays = Put("EB", {wrongLane, 3000 - ahead, 400, turn});
            const TVehicle& beside = Put("EB", {rightLane, 3000, 400, turn});
            TrafficWatch watch(scheduler);
            const auto haveEntered = [&] { return HasEntered(strays) && HasEntered(beside); };
            ASSERT_GE(TickUntil([&] { return watch(), haveEntered(); }), 0) << ahead;
            EXPECT_EQ(strays.mLastLaneId, rightLane) << ahead;
            EXPECT_THAT(watch.collisions, testing::IsEmpty()) << ahead;
        }
}

// A bus has come in beside a full lane, which it needs; the queue there moves on car by car, and
// others wait to fill it up.
TEST_F(Vehicles, AreLetIntoAFullLaneBeforeNewcomersEnterIt) {
    Build([](NetworkBuilder& builder, TCNetwork&) {
        builder.Stop(kNode, 5000, 5000);
        builder.Crossroads(kNode, 500, {.south = 2, .north = 4, .west = 5, .east = 3});
        for (const char* leg : junctions::kLegs)
            builder.Leg(kNode, leg, {1, 0}, {1, 0}, {0, 0, true});
    });
    TLink& link = Link(kNode, "EB");
    const double entrance = link.DistanceToPathCurveEntry(0, false, 0);
    for (double place = 10; place < entrance; place += 220) Put("EB", {0, place, 0, LN_LEFT_TURN});
    const TVehicle& bus = Put("EB", {1, entrance - 410, 0, LN_LEFT_TURN, 4, 3});
    for (int waiting = 0; waiting < 60; ++waiting) {
        TVehicle& newcomer = *scheduler.addVehicle();
        newcomer.create(link, kWaitingTopLane, Speed{400}, Distance{0}, LN_LEFT_TURN, FL_CAR);
        newcomer.AddToLink();
    }
    EXPECT_GE(TickUntil([&] { return bus.mLaneId == 0; }, 900), 0);
}

TEST_F(Vehicles, LineUpBeforeTheNodeWhereTheirLanesBecomeOne) {
    BuildWhereLanesBecomeOne();
    for (const double ahead : {50.0, 200.0, 350.0, 500.0}) { // the second one is faster
        scheduler.ClearVehs();
        const TVehicle& first = Put("EB", {1, 1500 - ahead, 250, LN_THRU, 0});
        const TVehicle& second = Put("EB", {2, 1500, 430, LN_THRU, 9});
        TrafficWatch watch(scheduler);
        const auto haveEntered = [&] { return HasEntered(first) && HasEntered(second); };
        ASSERT_GE(TickUntil([&] { return watch(), haveEntered(); }), 0);
        for (int tick = 0; tick < 30; ++tick, Tick()) watch();
        ASSERT_EQ(first.CurNodePath()->mDestinLaneId, second.CurNodePath()->mDestinLaneId);
        EXPECT_THAT(watch.collisions, testing::IsEmpty()) << ahead;
    }
}

// One stands beside another whose lane he needs for his next turn. Somebody from the side street
// has waited longest for the place beyond the node.
TEST_F(Vehicles, ThatMustChangeLanesAtTheLineHoldUpNobodyElse) {
    constexpr int kCar = 0, kTruck = 3;
    BuildWhereLanesBecomeOne();
    for (const auto& [type, behind] : {std::pair{kCar, 100}, {kCar, 0}, {kTruck, 0}}) {
        scheduler.ClearVehs();
        TVehicle& strays =
            Put("EB", {.lane = 2, .beforeStopBar = 10.0 + behind, .speed = 0, .type = type});
        strays.mRoute.mDirections[2] = LN_LEFT_TURN;
        strays.computeInternals();
        strays.mVehFlags += VF_APPROVED_1;
        const TVehicle& beside = Put("EB", {1, 10, 0});
        TVehicle& longest = Put("SB", {0, 10, 0, LN_LEFT_TURN});
        longest.mGreenReact = scheduler.NetworkTime() - 1300;
        longest.mVehFlags += VF_WAITS_FOR_STREET;
        const auto haveEntered = [&] {
            return HasEntered(strays) && HasEntered(beside) && HasEntered(longest);
        };
        EXPECT_GE(TickUntil(haveEntered), 0) << type << ' ' << behind;
    }
}

TEST_F(Vehicles, DoNotChangeIntoATruckWhoseFrontHasEnteredTheNode) {
    BuildTwoWayStop();
    const TVehicle& truck = Put("EB", {.lane = 1, .beforeStopBar = 1, .speed = 10, .type = 3});
    ASSERT_GE(truck.mVehLength, 350);
    const TVehicle& car = Put("EB", {.lane = 0, .beforeStopBar = 110, .speed = 0});
    ASSERT_GE(TickUntil([&] { return car.mLaneChangeTime10 != 0; }), 0);
    ASSERT_TRUE(HasEntered(truck));
    EXPECT_GE(truck.Rear() + truck.CurNodePath()->mSourceLaneEntryToDestLaneEntry,
              car.mVehLinkDistance);
}

TEST_F(Vehicles, AreDrawnBetweenTheMomentsOfASlice) {
    BuildTwoWayStop();
    TVehicle& car = Put("EB", {1, 4000, 431.2, LN_THRU});
    EXPECT_FALSE(car.GetDrawInfo(50, false).bVisible);
    car.SaveCurVehPositionToPrevious();
    Tick(kTicksPerSlice);
    const TDrawInfo now = car.GetDrawInfo(100, false);
    const double front = Link(kNode, "EB").Lane(1).mLaneEntryPoint.x + car.mVehLinkDistance;
    EXPECT_NEAR(now.li.p2.x, front - 32, 1);
    EXPECT_NEAR(now.li.p1.x, front - 128, 1);
    EXPECT_NEAR(now.pts[0].x, front, 1);
    EXPECT_NEAR(now.pts[3].x, front - 160, 1);
    EXPECT_NEAR(std::abs(now.pts[0].y - now.pts[2].y), 60, 0.01);
    EXPECT_NEAR(car.GetDrawInfo(40, false).li.p2.x, front - 32 - 0.6 * 215.6, 1);
    EXPECT_TRUE(car.PtOnVehicle(100, {Round(now.li.p2.x) + 39, Round(now.li.p2.y) + 30, 0}));
    EXPECT_FALSE(car.PtOnVehicle(100, {Round(now.li.p2.x) + 42, Round(now.li.p2.y), 0}));
    EXPECT_EQ(car.GetVehStat().dist, 378);

    TVehicle3D record;
    ASSERT_TRUE(car.GetVehicle3DRecord(record));
    EXPECT_EQ(std::tuple(+record.upNode, +record.speed3d, +record.driverType),
              std::tuple(5, 431, 5));
    EXPECT_NEAR(record.mVehFrontRearAxles[0][0] - record.mPrevFrontRearAxles[1][0], 96 + 215.6, 1);
}

TEST_F(Vehicles, TellTheirWholeAccelerationAtEveryTickOfASlice) {
    BuildTwoWayStop();
    TVehicle& car = Put("EB", {.lane = 1, .beforeStopBar = 4000, .speed = 200});
    car.SaveCurVehPositionToPrevious();
    for (int tick = 1; tick <= kTicksPerSlice; ++tick) {
        const double before = car.mVehSpeed;
        Tick();
        ASSERT_GT(car.mVehSpeed, before + 5);
        EXPECT_NEAR(car.GetUnitVehAccel(), car.mVehSpeed - before, 0.5) << tick; // ft/s2
    }
}

TEST_F(Vehicles, NeitherJumpNorShrinkInATurn) {
    BuildTwoWayStop();
    TVehicle& truck = Put(
        "EB", {.lane = 1, .beforeStopBar = 600, .speed = 150, .turn = LN_RIGHT_TURN, .type = 3});
    LineInfoF before = truck.GetVehLine(100).line;
    for (int slice = 0; slice < 30; ++slice) {
        truck.SaveCurVehPositionToPrevious();
        Tick(kTicksPerSlice);
        for (int percent = 20; percent <= 100; percent += 20) {
            const LineInfoF line = truck.GetVehLine(percent).line;
            ASSERT_LT(std::hypot(line.p2.x - before.p2.x, line.p2.y - before.p2.y),
                      truck.mVehSpeed / 10 + 15)
                << slice;
            ASSERT_LT(std::hypot(line.p1.x - before.p1.x, line.p1.y - before.p1.y),
                      truck.mVehSpeed / 10 + 15)
                << slice;
            ASSERT_NEAR(line.length, 280, 45);
            before = line;
        }
    }
    EXPECT_LT(before.delY, -300); // southbound
}

// ---- types ----

using VehicleTypes = DrivingTest;

TEST_F(VehicleTypes, ComeWithTheirFilesInEitherUnit) {
    Build(junctions::AllWayStop, true);
    EXPECT_EQ(Types().MAX_VEH_LENGTH10, 1950 + 150 + 1);
    EXPECT_EQ(Types().GetYellowDecel(6), 30);
    EXPECT_NEAR(Types().GetMaxSpeedAccel(2, 750), 3 * 4.3, 1e-9); // half way from 4.5 to 4.1
    EXPECT_NEAR(Types().GetMaxSpeedAccel(8, 9000), 3 * 1.6, 1e-9);
    EXPECT_NEAR(Types().HeadwayAtSpeed(1, 120, 1527.5), 1.2 * 185, 1e-9);
    EXPECT_EQ(Types().vehTypes[4].vehShape.length, 530);
    EXPECT_EQ(Types().pedShapes[5].width, 10);
    EXPECT_EQ(Types().checkSum().plain, 3 + 10 * 2 + 10 * 2 + (5 * 100 + 5 * 120) * 8);
    EXPECT_THAT(log, testing::IsEmpty());
}

TEST_F(VehicleTypes, AreSavedWithTheNetworkAndHeldToWhatCanBeComputedWith) {
    BuildTwoWayStop();
    Types().mDriverTypes[3].headway50 = 177;
    Types().mDriverTypes[3].yellowReact = 19;
    Types().vehTypes[9].name = "Van";
    Types().vehTypes[9].length10 = 700;
    ASSERT_TRUE(Types().SaveDriverVehicles());
    EXPECT_EQ(std::pair(Types().maxYellowReact, Types().MAX_VEH_LENGTH10), std::pair(19, 751));

    IniFile settings = net.CreateNetIniFileObject();
    EXPECT_EQ(settings.ReadInteger("Drivers60", "Headway503"), 177);
    for (const char* key : {"headway00", "speedFactor0", "YellowDecel0"})
        settings.WriteInteger("Drivers60", key, 0);
    settings.WriteInteger("Vehicles60", "tableindex1", 8);
    TVehicleTypes read(net);
    read.SetupConsts();
    EXPECT_EQ(read.mDriverTypes[3], Types().mDriverTypes[3]);
    EXPECT_EQ(read.GetName(9), "Van");
    EXPECT_GT(read.HeadwayAtSpeed(0, 100, 0) * read.GetSpeedFactor(0) * read.GetYellowDecel(0), 0);
    EXPECT_EQ(read.vehTypes[1].tableIndex, 7);
}

TEST_F(VehicleTypes, AreDrawnByTheirShareOfTheFleet) {
    const TVehicleTypes types(net);
    SimRandom random;
    std::array<int, kVehicleTypes> drawn{};
    std::array<int, 5> paid{};
    for (int i = 0; i < 10000; ++i) {
        for (const eFleet fleet : {FL_CAR, FL_HV})
            ++drawn[size_t(types.RandomDriverAndVehType(fleet, random).type)];
        ++paid[size_t(types.RandomPayment(7, random))];
    }
    const int percent[] = {64, 16, 60, 10, 5, 5, 20, 16, 4, 0};
    for (size_t type = 0; type < drawn.size(); ++type)
        EXPECT_NEAR(drawn[type], 100 * percent[type], 150) << type;
    EXPECT_NEAR(paid[PAY_ELECTRONIC], 2000, 150);
    EXPECT_NEAR(paid[PAY_EXACT_CHANGE], 3000, 150);
    EXPECT_NEAR(paid[PAY_VIOLATOR], 30, 20);
}

} // namespace
} // namespace quillon
