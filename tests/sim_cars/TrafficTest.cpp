#include "Downtown.h"
#include "DrivingTest.h"
#include "N1.h"
#include "PonSignalUnit.h"
#include "RandomTown.h"
#include "TrafficWatch.h"

// Whole runs, against what the simulation does not know.
namespace quillon {
namespace {

class Traffic : public DrivingTest {
protected:
    void OpenEdited(TCNetwork& edited) {
        edited.SaveFile(File(".pon"));
        Open();
    }

    // Drivers go by estimates of when the others will have crossed, which a skewed junction may
    // belie.
    void ExpectOrderlyRun(int seconds, std::size_t grazes = 0) {
        Schedule(60, seconds);
        TrafficWatch watch(scheduler);
        Record(std::ref(watch));
        EXPECT_THAT(watch.collisions, testing::SizeIs(testing::Le(grazes)));
        EXPECT_LT(watch.longestStand, 2400) << watch.longestStanding;
        EXPECT_THAT(log, testing::IsEmpty());
    }

    // Who came by left turns, straight on and by right turns: none is lost, and together they are
    // all.
    static void ExpectWholeGroups(const TLink& link) {
        for (int movement = LN_U_TURN; movement <= LN_RIGHT_TURN_2; ++movement) {
            if (!link.mDirectionsStatInfo[movement]) continue;
            TIntvlStatInfo together;
            for (const auto& byTurn : link.mChangeDirectionsStatInfo) {
                const TIntvlStatInfo& group = byTurn[movement]->GetInterval(-1);
                EXPECT_EQ(group.mInitVehsNumber + group.mEnteredVehsNumber,
                          group.mExitedVehsNumber + group.mCurVehsNumber)
                    << link.mLinkNodeId << ' ' << link.mLinkApproachId << ' ' << movement;
                together.AddIntvlStatInfo(group, true);
            }
            const auto counts = [](const TIntvlStatInfo& of) {
                return std::tuple(of.mServedVehsNumber, of.mEnteredVehsNumber, of.mIntvlTime,
                                  of.mWaitingToEnterVehsNumber);
            };
            EXPECT_EQ(counts(together),
                      counts(link.mDirectionsStatInfo[movement]->GetInterval(-1)));
        }
    }
};

class EveryJunction : public Traffic, public testing::WithParamInterface<junctions::Junction> {};

TEST_P(EveryJunction, ServesAllItsMovementsWithoutACollision) {
    Build(GetParam().build);
    ExpectOrderlyRun(600);
    for (const DirectionEnum movement : {LN_LEFT_TURN, LN_THRU, LN_RIGHT_TURN}) {
        double served = 0, expected = 0;
        for (const char* leg : junctions::kLegs) {
            served += Counted(kNode, leg, movement).mExitedVehsNumber;
            expected += Counted(kNode, leg, movement).inputVol / 6;
        }
        // arrivals are random
        EXPECT_NEAR(served, expected, 3.5 * std::sqrt(expected)) << int{movement};
    }
    for (const TLink* link : scheduler.Links()) EXPECT_LT(link->SortedListSize(), 30);
}

INSTANTIATE_TEST_SUITE_P(Traffic, EveryJunction, testing::ValuesIn(junctions::All()),
                         [](const auto& kind) { return kind.param.name; });

class AnyTown : public Traffic, public testing::WithParamInterface<unsigned> {};

TEST_P(AnyTown, RunsInGoodOrder) {
    Build([](NetworkBuilder& builder, TCNetwork& made) { RandomTown(builder, made, GetParam()); },
          GetParam() % 3 == 0);
    ExpectOrderlyRun(420, 1);
    for (const TLink* link : scheduler.Links()) ExpectWholeGroups(*link);
}

INSTANTIATE_TEST_SUITE_P(Traffic, AnyTown, testing::Range(1u, 7u));

TEST_F(Traffic, FlowsInTheSamples) {
    OpenCopyOf(SampleFile("Harbor Boulevard.pon"));
    ExpectOrderlyRun(90);
}

// Between two all-way stops there is hardly room for a car, and none for a bus.
struct SideBySide {
    int apart; // feet
    bool fiveLegged;
    int through; // vehicles an hour on each leg; a third as many turn, either way

    void operator()(NetworkBuilder& builder, TCNetwork& net) const {
        const int east = 5000 + apart;
        builder.Stop(1, 5000, 5000);
        builder.Stop(2, east, 5000);
        builder.External(11, 4300, 5000);
        builder.External(12, east + 700, 5000);
        builder.Street("Main Street", 30, {11, 1, 2, 12});
        for (const auto& [node, x, out] : {std::tuple{1, 5000, -500}, {2, east, 500}}) {
            builder.External(10 * node + 3, x, 4300);
            builder.External(10 * node + 4, x, 5700);
            builder.Street("Cross Street", 30, {10 * node + 3, node, 10 * node + 4});
            if (!fiveLegged) continue;
            builder.External(10 * node + 5, x + out, 5500);
            builder.Street("Slant Street", 30, {10 * node + 5, node});
        }
        builder.Connect();
        for (const int node : {1, 2})
            for (const auto& leg : net.NetNode(node)->mApproachs)
                if (leg) LoadLeg(*leg);
    }

    void LoadLeg(TCApproach& leg) const {
        const int prime = leg.FindPrimeDirection();
        for (const auto& group : leg.lngrps) {
            if (!group || group->mLaneGroupDirection == LN_U_TURN) continue;
            const int turn = group->mLaneGroupDirection;
            group->mLaneGroupLanesNumber = turn == prime;
            group->mIsSharedBySettings = turn != prime;
            group->mLaneGroupVolume = int16_t(turn == LN_THRU ? through : through / 3);
            group->mHeavyVehicles = 5;
        }
    }
};

TEST_F(Traffic, NeighbouringStopsDontLockEachOther) {
    for (const auto& [apart, fiveLegged, through] :
         {SideBySide{50, false, 120}, {60, false, 180}, {60, true, 150}}) {
        SCOPED_TRACE(testing::Message() << apart << " ft, five legs: " << fiveLegged);
        SimulationRig run;
        run.Build(SideBySide{apart, fiveLegged, through});
        run.Schedule(60, 900);
        TrafficWatch watch(run.scheduler);
        run.Record(std::ref(watch));
        EXPECT_LT(watch.longestStand, 2400) << watch.longestStanding;
    }
}

// Each of them would be full of drivers who want to go to the other. Nearer to each other, they
// have room between them only for who has left the first; and a pedestrian who waits for somebody
// in an exit holds up nobody else.
TEST_F(Traffic, RoundaboutsDontLockEachOther) {
    constexpr struct {
        int count, apart, through, across, turning, pedestrians;
    } cases[] = {{2, 500, 520, 100, 50, 100}, {3, 190, 500, 30, 5, 0}, {2, 160, 500, 30, 5, 200}};
    for (const auto& c : cases) {
        SCOPED_TRACE(testing::Message() << c.count << ", " << c.apart << " ft apart");
        SimulationRig run;
        run.Build([&c](NetworkBuilder& builder, TCNetwork&) {
            std::vector<int> street{10};
            builder.External(10, 4000, 5000);
            for (int node = 1; node <= c.count; ++node) {
                const int x = 5000 + (node - 1) * c.apart;
                builder.Roundabout(node, x, 5000, 1, 45, 63);
                builder.External(10 * node + 1, x, 4000);
                builder.External(10 * node + 2, x, 6000);
                builder.Street("Cross Street", 30, {10 * node + 1, node, 10 * node + 2});
                street.push_back(node);
            }
            builder.External(20, 6000 + (c.count - 1) * c.apart, 5000);
            street.push_back(20);
            builder.Street("Main Street", 30, street);
            builder.Connect();
            for (int node = 1; node <= c.count; ++node)
                for (const char* leg : junctions::kLegs) {
                    const bool isMain = leg[0] == 'E' || leg[0] == 'W';
                    builder.Leg(node, leg, {0, c.turning, true}, {1, isMain ? c.through : c.across},
                                {0, c.turning, true});
                    builder.Control(node, leg, UNSIGNAL_YIELD);
                    builder.Approach(node, leg)
                        .GetLaneGroup(LN_RIGHT_TURN)
                        ->mLaneGroupConflictPeds = int16_t(c.pedestrians);
                }
        });
        run.Schedule(60, 1500);
        TrafficWatch watch(run.scheduler);
        run.Record(std::ref(watch));
        EXPECT_LT(watch.longestStand, 900) << watch.longestStanding;
    }
}

// Those who would come from the left have to stop as well.
TEST_F(Traffic, WhoRoundsAnIslandAtAnAllWayStopWaitsForNobodyWhoStands) {
    Build([](NetworkBuilder& builder, TCNetwork& net) {
        builder.Stop(kNode, 5000, 5000);
        junctions::Streets(builder, net);
        for (const char* leg : {"EB", "WB"}) builder.Leg(kNode, leg, {0, 40, true}, {1, 380}, {});
        builder.Leg(kNode, "NB", {0, 100, true}, {1, 0}, {0, 200, true});
        builder.Approach(kNode, "NB").mRightChannelType = 1;
        builder.Approach(kNode, "NB").RightRadius = 70;
    });
    Schedule(120, 900);
    Record();
    const TIntvlStatInfo& rights = Counted(kNode, "NB", LN_RIGHT_TURN);
    ASSERT_GT(rights.mServedVehsNumber, 30);
    EXPECT_LT(rights.mIntvlMaxSpeedDelay, 10 * 20 * rights.mServedVehsNumber);
}

// He waits behind the first one at the line, who is not in his way.
TEST_F(Traffic, WhoRoundsAnIslandShortlyBeforeARoundaboutDoesntLockHisStreet) {
    constexpr int kCircle = 7;
    Build([](NetworkBuilder& builder, TCNetwork&) {
        builder.Stop(kNode, 0, 0);
        builder.Roundabout(kCircle, 130, 0, 1, 45, 63);
        for (const auto& [id, x, y] : {std::tuple{1, -900, 0}, {2, 1000, 0}, {3, 0, -900}})
            builder.External(id, x, y);
        builder.External(4, 0, 900);
        builder.External(5, 130, 900);
        builder.Street("Main Street", 30, {1, kNode, kCircle, 2});
        builder.Street("Oak Street", 30, {3, kNode, 4});
        builder.Street("Elm Street", 30, {kCircle, 5});
        builder.Connect();
        for (const char* leg : {"EB", "WB"}) {
            builder.Leg(kNode, leg, {}, {1, 300}, {});
            builder.Control(kNode, leg, UNSIGNAL_FREE);
            builder.Leg(kCircle, leg, {}, {1, leg[0] == 'E' ? 500 : 300}, {});
            builder.Control(kCircle, leg, UNSIGNAL_YIELD);
        }
        builder.Leg(kNode, "NB", {}, {1, 200}, {0, 200, true});
        builder.Approach(kNode, "NB").mRightChannelType = 1;
        builder.Approach(kNode, "NB").RightRadius = 70;
    });
    Schedule(60, 600);
    Record();
    EXPECT_GT(Counted(kNode, "NB").mExitedVehsNumber, 20); // of 33
}

// What the crossing before doesn't deliver comes from driveways, also where the street bends at the
// stop bar and has no room for them behind the bend. Where there is none before it either, they
// wait at the crossing that they are counted for.
TEST_F(Traffic, WhoIsMadeMidBlockGetsInAlsoWhereTheStreetBendsAtTheStopBar) {
    constexpr auto counted = [](int crossingBefore) {
        SimulationRig run;
        run.Build([crossingBefore](NetworkBuilder& builder, TCNetwork&) {
            builder.External(1, -1000, 0);
            builder.External(5, 2500, 300);
            builder.External(6, crossingBefore, -1000);
            builder.External(7, 1500, -1000);
            builder.Stop(2, crossingBefore, 0);
            builder.Bend(3, 1460, 0);
            builder.Stop(4, 1500, 10);
            builder.Street("Main Street", 30, {1, 2, 3, 4, 5});
            builder.Street("Oak Street", 30, {6, 2});
            builder.Street("Elm Street", 30, {7, 4});
            builder.Connect();
            for (const auto& [node, volume] : {std::pair{2, 200}, {4, 400}})
                for (const char* leg : {"EB", "WB"}) {
                    builder.Leg(node, leg, {}, {1, volume}, {});
                    builder.Control(node, leg, UNSIGNAL_FREE);
                }
        });
        run.Schedule(60, 600);
        run.Record();
        return run.Counted(4, "EB");
    };
    const TIntvlStatInfo inTheMiddle = counted(0);
    EXPECT_GT(inTheMiddle.mExitedVehsNumber, 45); // of 67
    EXPECT_LT(inTheMiddle.mIntvlWaitToEnterDelay, 10 * 2 * inTheMiddle.mServedVehsNumber);
    EXPECT_GT(counted(1430).mIntvlWaitToEnterDelay, 10 * 5000);
}

// More traffic than they can carry. In the fourth town the four are ordinary intersections round a
// block whose streets fill up, in the last one the streets between four such crossings do.
TEST_F(Traffic, ACrossingOfDividedStreetsNeverStandsStill) {
    constexpr auto town = [](int apart, int through, DividedTown::Control control) {
        return DividedTown{apart, through, control, 1, 1};
    };
    const struct {
        DividedTown town;
        int seed = 1;
    } cases[] = {{town(40, 250, DividedTown::OneSignal)},
                 {town(40, 250, DividedTown::AllWayStops)},
                 {town(40, 250, DividedTown::StopOnSideStreets)},
                 {town(150, 400, DividedTown::OneSignal)},
                 {{80, 600, DividedTown::OneSignal}, 2}};
    for (const auto& c : cases) {
        SCOPED_TRACE(testing::Message() << c.town.apart << " ft, control " << c.town.control);
        SimulationRig run;
        run.Build(c.town);
        run.Schedule(600, 600, c.seed);
        TrafficWatch watch(run.scheduler);
        run.Record(std::ref(watch));
        EXPECT_LT(watch.longestStand, 3000) << watch.longestStanding;
    }
}

// Four signals round a block whose streets fill up, with bays for the left turns and without
TEST_F(Traffic, ADenseDowntownNeverStandsStill) {
    for (const Downtown& town : {Downtown{2, 200, 1, 600, 45, true}, {2, 200, 1, 450}}) {
        SCOPED_TRACE(town.volume);
        SimulationRig run;
        run.Build(town);
        run.Schedule(600, 240);
        TrafficWatch watch(run.scheduler);
        run.Record(std::ref(watch));
        EXPECT_LT(watch.longestStand, 3000) << watch.longestStanding;
    }
}

// Who wants to turn left between its two carriageways waits long.
TEST_F(Traffic, ASideStreetIsNotHeldAtItsGreenByThoseOnADividedMainStreet) {
    struct SideStreet {
        int node;
        const char* leg;
        int delay10 = 0, vehicles = 0;
    } streets[] = {{1, "NB"}, {2, "SB"}};
    for (int seed = 1; seed <= 4; ++seed) { // single runs are far apart
        SimulationRig run;
        run.Build(Boulevard{40, 600, 400});
        run.Schedule(600, 900, seed);
        run.Record();
        for (SideStreet& street : streets) {
            const TIntvlStatInfo& counted = run.Counted(street.node, street.leg);
            street.delay10 += counted.mIntvlMaxSpeedDelay;
            street.vehicles += counted.mExitedVehsNumber;
        }
    }
    for (const SideStreet& street : streets)
        EXPECT_LT(street.delay10 / 10 / street.vehicles, 90) << street.leg;
}

// It has no room between the two carriageways, and needs more free than those who are quicker at
// the green.
TEST_F(Traffic, ATruckThatTurnsLeftFromADividedMainStreetGetsItsTurn) {
    Build(Boulevard{60, 200, 100, 15});
    Schedule(600, 1800, 4);
    TrafficWatch watch(scheduler);
    Record(std::ref(watch));
    EXPECT_LT(watch.longestStand, 2400) << watch.longestStanding;
}

// More want to turn left than there is time for.
TEST_F(Traffic, ATruckThatGetsNoTurnOnAFullDividedStreetGoesStraightOn) {
    Build(Boulevard{60, 500, 400, 30});
    Schedule(600, 1800, 4);
    TrafficWatch watch(scheduler);
    Record(std::ref(watch));
    EXPECT_LT(watch.longestStand, 3600) << watch.longestStanding;
}

TEST_F(Traffic, WhoRoundsAnIslandStopsBehindOneWhoStandsWhereItBegins) {
    Build(Downtown{.side = 2, .lanes = 1, .volume = 360, .islands = true});
    ExpectOrderlyRun(600, 1);
}

// Who leaves from the inner lane waits for them with its tail in the outer one.
TEST_F(Traffic, NobodyDrivesThroughOneWhoWaitsForPedestriansInAnExit) {
    Build([](NetworkBuilder& builder, TCNetwork& made) {
        junctions::Roundabout(builder, made, 2);
        junctions::Pedestrians(builder, 200);
    });
    ExpectOrderlyRun(900, 1);
}

// As in a field study: the headways from the fifth vehicle of each green on, while the queue lasts.
TEST_F(Traffic, AStandingQueueDischargesAtASaturationFlowOfRealStreets) {
    N1 edited;
    {
        NetTrans trans(edited.net);
        for (const char* leg : junctions::kLegs)
            edited.through(leg).SetData(leg == std::string("SB") ? 1500 : 0, itVolume);
        trans.end();
    }
    OpenEdited(edited.net);
    Schedule(90, 900);
    int inGreen = 0, lastTime = 0, headways = 0, ticks = 0;
    Record([&] {
        scheduler.ForEachVehicle([&](const TVehicle& vehicle) {
            if (vehicle.mPrev.mNodeId != 5 || vehicle.mNodeId == 5) return;
            const int headway =
                scheduler.NetworkTime() - std::exchange(lastTime, scheduler.NetworkTime());
            inGreen = headway > 200 ? 1 : inGreen + 1;
            if (inGreen < 5 || !scheduler.bRecording) return;
            ++headways;
            ticks += headway;
        });
    });
    const double flow = double(kTicksPerHour) * headways / ticks;
    EXPECT_NEAR(flow, 1850, 150);
}

// They have green with it, and enter one street, which ends at another signal.
TEST_F(Traffic, WhoTurnsLeftFindsHisGapAlsoWhereOthersHaveAnArrowAtTheirIsland) {
    Build([](NetworkBuilder& builder, TCNetwork&) {
        const std::pair<int, int> signals[] = {{kNode, 5000}, {301, 6000}};
        for (const auto& [node, x] : signals) builder.Signal(node, x, 5000);
        builder.External(1, 4000, 5000);
        builder.External(2, 7000, 5000);
        builder.Street("Main Street", 30, {1, kNode, 301, 2});
        for (const auto& [node, x] : signals) {
            builder.External(node + 10, x, 4000);
            builder.External(node + 20, x, 6000);
            builder.Street("Side Street", 30, {node + 10, node, node + 20});
        }
        builder.Connect();
        for (const auto& [node, x] : signals) {
            for (const char* leg : junctions::kLegs)
                builder.Leg(node, leg, {1, 90}, {1, 200}, {1, 90});
            builder.Timing(node, PRETIMED_CONTROLLER_TYPE, 0, {{2, 36}, {4, 34}, {6, 36}, {8, 34}});
        }
        TCApproach& northbound = builder.Approach(kNode, "NB");
        northbound.mRightChannelType = 4;
        northbound.RightRadius = 70;
        northbound.GetLaneGroup(LN_RIGHT_TURN)
            ->SetPhases(northbound.GetLaneGroup(LN_THRU)->ProtPhases(), {}, false);
    });
    ExpectOrderlyRun(900);
    const TIntvlStatInfo& lefts = Counted(kNode, "SB", LN_LEFT_TURN);
    EXPECT_GT(lefts.mEnteredVehsNumber, 10);
    EXPECT_GT(lefts.mExitedVehsNumber, lefts.mEnteredVehsNumber / 2);
}

// At degrees of saturation of 0.54, 0.62 and 0.66. Over ten hours the two are within two seconds of
// each other.
TEST_F(Traffic, TheDelayAtAPretimedSignalIsNearTheEditors) {
    N1 edited;
    edited.net.CalcNetMOEs(0);
    OpenEdited(edited.net);
    Schedule(90, 900);
    Record();
    for (const char* leg : {"NB", "SB", "EB"}) {
        DelayInfo editor;
        edited.through(leg).CalcLGDelays(editor);
        const TIntvlStatInfo& counted = Counted(5, leg);
        EXPECT_NEAR(counted.mIntvlMaxSpeedDelay / 10 / counted.mExitedVehsNumber,
                    editor.mTotalDelay, 0.3 * editor.mTotalDelay)
            << leg;
    }
}

// The signal to the north lets hardly anybody go, and the street between is 300 ft long.
TEST_F(Traffic, ABlockedExitHoldsItsFeedersBackAndLeavesTheCrossingFree) {
    TwoSignals edited(300, 0, 1200);
    {
        NetTrans trans(edited.net, false);
        NetworkBuilder(edited.net)
            .Timing(6, PRETIMED_CONTROLLER_TYPE, 0, {{2, 20}, {6, 20}, {4, 160}, {8, 160}});
        edited.signal(6).AddToNodeCurrentChanges({dirPhase});
        trans.end();
    }
    OpenEdited(edited.net);
    Schedule(180, 540);
    int heldAtGreen = 0;
    Record([&] {
        for (const TVehicle* vehicle = Link(6, "NB").FirstSortedVeh(); vehicle;
             vehicle = vehicle->mNextVeh)
            if (vehicle->mVehSpeed < 5 && vehicle->CurNodePath())
                ASSERT_GT(vehicle->Rear(), -vehicle->CurNodePath()->mNodePathExitToLaneEntry - 160)
                    << "stands in the crossing";
        const TVehicle* first = Link(5, "NB").LastSortedVeh();
        const auto signal = static_cast<const ::TSignalized&>(scheduler.Node(5)->road)
                                .mNodeTrafficSignals[2][LN_THRU];
        heldAtGreen += signal == PROT_GREEN_TRAFFIC_SIGNAL && first && first->mVehSpeed == 0;
    });
    EXPECT_GT(heldAtGreen, 6 * 46); // of six greens of 92 slices
    EXPECT_LT(Counted(5, "NB").mExitedVehsNumber, 70);
    EXPECT_NEAR(Counted(5, "EB").mExitedVehsNumber, 75, 25);
    EXPECT_LT(Counted(5, "EB").mIntvlMaxSpeedDelay / 10 / Counted(5, "EB").mExitedVehsNumber, 40);
}

// Vehicles come into both bays by the inner one.
TEST_F(Traffic, AShortDoubleBayFillsInBothLanes) {
    Build([](NetworkBuilder& builder, TCNetwork& made) {
        builder.Signal(kNode, 5000, 5000);
        junctions::Streets(builder, made);
        for (const char* leg : junctions::kLegs) {
            builder.Leg(kNode, leg, {2, 450}, {2, 300}, {0, 60, true});
            builder.Bays(kNode, leg, 80, 0);
        }
        builder.Timing(kNode, PRETIMED_CONTROLLER_TYPE, 0,
                       {{1, 22}, {2, 25}, {3, 22}, {4, 25}, {5, 22}, {6, 25}, {7, 22}, {8, 25}});
    });
    Schedule(120, 900);
    std::array<int, 2> turned{};
    Record([&] {
        scheduler.ForEachVehicle([&](const TVehicle& vehicle) {
            if (vehicle.mPrev.mNodeId == kNode && HasEntered(vehicle) &&
                vehicle.mLastDir == LN_LEFT_TURN && vehicle.mLastLaneId < 2)
                ++turned[static_cast<std::size_t>(vehicle.mLastLaneId)];
        });
    });
    EXPECT_GT(turned[0], 100);
    EXPECT_GT(turned[1], turned[0]);
}

} // namespace
} // namespace quillon
