#include "StopControlRecords.h"
#include "TwoWayStop.h"
#include "TwoWayStopCapacities.h"
#include "TwoWayStopMovements.h"
#include "TwoWayStopPotential.h"
#include "TwoWayStopResults.h"
#include <gtest/gtest.h>

// The steps of the two-way-stop method, each against values worked by hand.

namespace {

using namespace pylon;

HCM6thIntersectionInformationT& compute(HCM6th_TWSC_IN& record) {
    EXPECT_NE(computeTwoWayStop(record, hcm6thTexts), 1) << record.errorMessage.view();
    return record.IntersectionInformation;
}

TEST(TwoWayStopSteps, ApproachRoles) {
    const struct {
        std::vector<std::string> free, stop;
        std::string major1, major2, minor1, minor2;
    } layouts[] = {
        {{"EB", "WB"}, {"NB", "SB"}, "EB", "WB", "NB", "SB"},
        {{"NB", "SB"}, {"EB", "WB"}, "NB", "SB", "WB", "EB"},
        {{"NE", "SW"}, {"NW", "SE"}, "NE", "SW", "NW", "SE"},
        {{"NW", "SE"}, {"NE", "SW"}, "SE", "NW", "NE", "SW"},
        {{"EB", "WB"}, {"SB"}, "EB", "WB", "", "SB"},
        {{"WB"}, {"NB", "SB"}, "", "WB", "NB", "SB"},
        {{"EB", "NB"}, {"WB"}, "EB", "NB", "", "WB"},
        {{"SE"}, {"EB", "SW"}, "SE", "", "EB", "SW"},
        {{"SB"}, {"WB", "EB"}, "", "SB", "WB", "EB"},
    };
    for (const auto& layout : layouts) {
        const TwoWayStopRecord record = makeTwoWayStop();
        for (const std::string& name : layout.stop) addApproach(*record, name, 1, {{"T", 1, 10}});
        for (const std::string& name : layout.free) addApproach(*record, name, 0, {{"T", 1, 10}});
        auto& node = record->IntersectionInformation;
        assignApproachRoles(node);
        EXPECT_EQ(node.majorApproach1.recordName, layout.major1);
        EXPECT_EQ(node.majorApproach2.recordName, layout.major2);
        EXPECT_EQ(node.minorApproach1.recordName, layout.minor1);
        EXPECT_EQ(node.minorApproach2.recordName, layout.minor2);
    }
}

TEST(TwoWayStopSteps, MovementSlots) {
    const struct {
        std::vector<std::string> listed;
        std::string left, through, right;
    } lists[] = {
        {{"U", "L", "T", "R"}, "L", "T", "R"},
        {{"T", "R"}, "", "T", "R"},
        {{"L", "R"}, "L", "", "R"},
        {{"L2", "L", "T"}, "L", "T", ""},
        {{"L2", "L", "R"}, "L2", "L", "R"},
        {{"T", "R", "R2"}, "", "T", "R"},
        {{"L", "R", "R2"}, "L", "R", "R2"},
        {{"U", "L2", "L", "T", "R", "R2"}, "L", "T", "R"},
    };
    for (const auto& list : lists) {
        const TwoWayStopRecord record = makeTwoWayStop();
        auto& approach = addApproach(*record, "NB", 1, {});
        for (const std::string& suffix : list.listed)
            approach.movementsAtIntersection[approach.numberOfMovements++].recordName =
                "NB" + suffix;
        assignMovementSlots(approach);
        const auto expected = [](const std::string& suffix) {
            return suffix.empty() ? "" : "NB" + suffix;
        };
        EXPECT_EQ(approach.movementLeft.recordName, expected(list.left));
        EXPECT_EQ(approach.movementThru.recordName, expected(list.through));
        EXPECT_EQ(approach.movementRight.recordName, expected(list.right));
    }
}

TEST(TwoWayStopSteps, FlowRates) {
    const struct {
        int volume;
        double peakHourFactor, growth, flow;
    } cases[] = {{500, 92, 100, 500 / 0.92},
                 {500, 0, 100, 500},
                 {500, 120, 110, 550},
                 {-5, 90, 100, 0},
                 {-5, 0, 100, -5}};
    for (const auto& c : cases) {
        HCM6thMovementInformationT movement{};
        movement.volume = c.volume, movement.peakHourFactor = c.peakHourFactor,
        movement.growthFactor = c.growth;
        EXPECT_DOUBLE_EQ(flowRate(movement), c.flow);
    }
}

TEST(TwoWayStopSteps, ConflictingFlows) {
    // Each term is rounded before it is weighted: 401 + 51 / 2 + 10 pedestrians = 436.5.
    const struct {
        int throughLanes, rightLanes, channel;
        double minorRight, majorLeft;
    } cases[] = {
        {1, 0, 0, 437, 452}, {2, 0, 0, 236, 452}, {1, 1, 0, 411, 452}, {1, 0, 1, 437, 401}};
    for (const auto& c : cases) {
        const TwoWayStopRecord record = makeTwoWayStop();
        auto& major =
            addApproach(*record, "EB", 0, {{"T", c.throughLanes, 401, 2}, {"R", c.rightLanes, 51}});
        major.movementsAtIntersection[1].rightChannelized = c.channel;
        major.movementsAtIntersection[1].peds = 10; // who cross the road that it turns into
        addApproach(*record, "WB", 0, {{"L", 1, 20}, {"T", c.throughLanes, 300}});
        addApproach(*record, "NB", 1, {{"L", 1, 30}, {"R", 1, 30}});
        const auto& node = compute(*record);
        EXPECT_EQ(node.minorApproach1.movementRight._conflictingFlowRate, c.minorRight);
        EXPECT_EQ(node.majorApproach2.movementLeft._conflictingFlowRate, c.majorLeft + 10);
    }
}

TEST(TwoWayStopSteps, Headways) {
    const auto make = [](int lanes1, int lanes2, bool fourLegs) {
        TwoWayStopRecord record = makeTwoWayStop();
        addApproach(*record, "EB", 0, {{"U", 0, 5}, {"L", 1, 20}, {"T", lanes1, 200}}, 10);
        addApproach(*record, "WB", 0, {{"L", 1, 20}, {"T", lanes2, 200}}, 10);
        for (const char* name : {"NB", "SB"}) {
            if (name[0] == 'S' && !fourLegs) break;
            auto& minor =
                fourLegs
                    ? addApproach(*record, name, 1, {{"L", 1, 20}, {"T", 1, 20}, {"R", 1, 20}}, 10)
                    : addApproach(*record, name, 1, {{"L", 1, 20}, {"R", 1, 20}}, 10);
            for (auto& movement : minor.movementsAtIntersection) movement.grade = 2;
        }
        auto& own =
            record->IntersectionInformation.approachesAtIntersection[2].movementsAtIntersection[1];
        own.didUserChangeCriticalHeadwayStage1 = true;
        own._criticalHeadway_stage1 = 7;
        return record;
    };
    const struct {
        int lanes1, lanes2;
        bool fourLegs;
        double left, leftStage, leftFollowUp, right, majorLeft, uTurn;
    } cases[] = {
        {1, 1, true, 7.6, 6.6, 3.59, 6.5, 4.2, -1},  // 7.1 + 1.0 x 10 % + 0.2 x 2
        {1, 1, false, 6.9, 5.9, 3.59, 6.5, 4.2, -1}, // 0.7 less without an opposite leg
        {1, 2, true, 7.85, 6.65, 3.595, 6.55, 4.25, 7.05},
        {3, 3, true, 7.0, 7.9, 3.9, 7.5, 5.5, 5.8},
    };
    for (const auto& c : cases) {
        const TwoWayStopRecord record = make(c.lanes1, c.lanes2, c.fourLegs);
        const auto& node = compute(*record);
        const auto& minor = node.minorApproach1;
        EXPECT_NEAR(minor.movementLeft._criticalHeadway, c.left, 1e-9);
        EXPECT_NEAR(minor.movementLeft._criticalHeadway_stage1, c.leftStage, 1e-9);
        EXPECT_NEAR(minor.movementLeft._followUpHeadway, c.leftFollowUp, 1e-9);
        EXPECT_NEAR(minor.movementRight._criticalHeadway, c.right, 1e-9);
        if (c.fourLegs) {
            EXPECT_EQ(minor.movementThru._criticalHeadway_stage1, 7);
            EXPECT_GT(minor.movementThru._followUpHeadway, 4);
        }
        EXPECT_NEAR(node.majorApproach1.movementLeft._criticalHeadway, c.majorLeft, 1e-9);
        EXPECT_NEAR(node.majorApproach1.movementU._criticalHeadway, c.uTurn, 1e-9);
        EXPECT_EQ(node.majorApproach1.movementThru._criticalHeadway, -1);
    }
}

// 500 e^(-500 x 7.1 / 3600) / (1 - e^(-500 x 3.5 / 3600)) = 186.5 / 0.385
TEST(TwoWayStopSteps, PotentialCapacity) {
    EXPECT_EQ(potentialCapacity(500, 7.1, 3.5), 484);
    EXPECT_EQ(potentialCapacity(0, 7.1, 3.5), 1029); // one after the other
    EXPECT_EQ(potentialCapacity(500, -1, 3.5), -1);
}

// The far major approach sends platoons of N vehicles without length, so that the time is easily
// set.
TEST(TwoWayStopSteps, PlatoonsTakeTheirShareOfTheCycle) {
    const struct {
        int opposing;
        double cycle, blocked, conflicting;
        bool allInPlatoons;
    } cases[] = {{600, 100, 0.2, 375, false}, {250, 100, 0.2, 1, true}, {600, 10, 1, -1, false}};
    for (const auto& c : cases) {
        const TwoWayStopRecord record = makeTwoWayStop();
        record->IntersectionInformation.isUpstreamSignalIncludedInAnalysis = true;
        record->IntersectionInformation.vehicleLength = 50;
        addApproach(*record, "EB", 0, {{"L", 1, 50}, {"T", 1, 100}});
        auto& far = addApproach(*record, "WB", 0, {{"T", 1, c.opposing}});
        far.isUpstreamSignalPresent = far.doesUpstreamRefPhasePointToNode = true;
        // 20 x 50 ft at 50 ft/s: 20 s, since the signal stands at the intersection
        far.speedOfUpstreamSignalSegment = 50 * 3600 / 5280.0;
        far.numberOfVehiclesInPlatoon = 20;
        far.cycleLengthOfUpstreamSignal = c.cycle;
        addApproach(*record, "NB", 1, {{"L", 1, 10}, {"R", 1, 10}});
        const auto& left = compute(*record).majorApproach1.movementLeft;
        EXPECT_DOUBLE_EQ(left.proportionTimeBlockedByPlatoon, c.blocked);
        EXPECT_EQ(left.isAllConflictingVolumeInPlatoon, c.allInPlatoons);
        const double capacity = potentialCapacity(c.conflicting, 4.1, 2.2);
        EXPECT_DOUBLE_EQ(left._potentialCapacity, capacity == -1 ? -1 : (1 - c.blocked) * capacity);
    }
}

TEST(TwoWayStopSteps, PlatoonTimes) {
    HCM6thIntersectionInformationT node{};
    for (auto* major : {&node.majorApproach1, &node.majorApproach2}) {
        major->recordName = "EB";
        major->numberOfLanes = 1;
        major->isUpstreamSignalPresent = major->doesUpstreamRefPhasePointToNode = true;
        major->lengthOfUpstreamSignalSegment = 1000;
        major->speedOfUpstreamSignalSegment = 35;
        major->numberOfVehiclesInPlatoon = 10;
        major->cycleLengthOfUpstreamSignal = 90;
    }
    auto& major = node.majorApproach1;
    // Spacing 51.33 ft/s x 1.45 s = 74.43 ft; (9 x 74.43 + 10 x 25) / 51.33
    EXPECT_NEAR(platoonPassageTime(major, 25), 17.92, 0.005);
    // From a stop to 37.42 ft/s, 25.5 mph: 37.42 x 1.355 = 50.71 ft
    major.lengthOfUpstreamSignalSegment = 200;
    EXPECT_NEAR(platoonPassageTime(major, 25), 13.76, 0.005);
    major.lengthOfUpstreamSignalSegment = 3168.1;
    EXPECT_EQ(platoonPassageTime(major, 25), -1);
    major.lengthOfUpstreamSignalSegment = 1000;
    major.speedOfUpstreamSignalSegment = 0;
    EXPECT_EQ(platoonPassageTime(major, 25), -1);
    major.speedOfUpstreamSignalSegment = 35;

    EXPECT_EQ(combinedPlatoonTime(node, -1, -1), -1);
    EXPECT_EQ(combinedPlatoonTime(node, -1, 8), 8);
    EXPECT_NEAR(combinedPlatoonTime(node, 5, 5), 5, 1e-9);
    major.offsetCoordinatedUpstreamPhase = 2;
    EXPECT_NEAR(combinedPlatoonTime(node, 5, 5), 7, 1e-9);
    major.offsetCoordinatedUpstreamPhase = 88; // runs into the next cycle's platoon
    EXPECT_NEAR(combinedPlatoonTime(node, 5, 5), 7, 1e-9);
    major.offsetCoordinatedUpstreamPhase = 40;
    EXPECT_NEAR(combinedPlatoonTime(node, 5, 5), 10, 1e-9);
    major.offsetCoordinatedUpstreamPhase = 10;
    EXPECT_NEAR(combinedPlatoonTime(node, 5, 30), 30, 1e-9); // one passes while the other does
    node.majorApproach2.offsetCoordinatedUpstreamPhase = 82; // 72 s after, 18 s before it
    EXPECT_NEAR(combinedPlatoonTime(node, 5, 30), 30, 1e-9);
    EXPECT_NEAR(combinedPlatoonTime(node, 80, 30), 90, 1e-9);    // at both of its ends
    major.lengthOfUpstreamSignalSegment = 1000 + 51.3333f * 180; // two cycles later is the same
    EXPECT_NEAR(combinedPlatoonTime(node, 80, 30), 90, 1e-3);
    major.lengthOfUpstreamSignalSegment = 1000;
    node.majorApproach2.offsetCoordinatedUpstreamPhase = 0;
    major.offsetCoordinatedUpstreamPhase = 0; // 500 ft less are 9.74 s at 51.33 ft/s
    major.lengthOfUpstreamSignalSegment = 500;
    EXPECT_NEAR(combinedPlatoonTime(node, 12, 5), 14.74, 0.005);
    major.cycleLengthOfUpstreamSignal = 90.5;
    EXPECT_NEAR(combinedPlatoonTime(node, 5, 7), 6, 1e-9);
}

TEST(TwoWayStopSteps, QueueFreeProbability) {
    const struct {
        int lanes;
        double flow, capacity, through, right, probability;
    } cases[] = {
        {1, 100, 500, 900, 150, 0.8},
        {0, 100, 500, 900, 150, 0.5}, // y = 900 / 1800 + 150 / 1500 = 0.6
        {1, 400, 300, 900, 150, -2.0},
        {0, 100, 500, 1800, 0, 0}, // the through lane is full
        {1, 0, 500, 900, 150, 1},
        {1, 100, 0, 900, 150, -2}, // they never leave
        {1, 100, -1, 900, 150, -2},
    };
    for (const auto& c : cases) {
        const TwoWayStopRecord record = makeTwoWayStop();
        auto& major = addApproach(*record, "EB", 0, {{"L", c.lanes, 1}, {"T", 1, 1}, {"R", 1, 1}});
        assignMovementSlots(major);
        major.movementLeft._flowRate = c.flow;
        major.movementLeft._movementCapacity = c.capacity;
        major.movementThru._flowRate = c.through;
        major.movementRight._flowRate = c.right;
        EXPECT_DOUBLE_EQ(majorQueueFreeProbability(major, 25), c.probability);
    }
}

TEST(TwoWayStopSteps, TwoStageCapacity) {
    EXPECT_NEAR(twoStageCapacity(1, 600, 700, 100, 400), 456.5, 1e-9); // 0.913 / 2 x (600 + 400)
    // Nobody has to wait in a median that is no help, is crowded or is full of left-turning traffic
    EXPECT_EQ(twoStageCapacity(1, 410, 520, 100, 400), 400); // not 0.913 x 407
    EXPECT_EQ(twoStageCapacity(1, 600, 500, 100, 400), 400);
    EXPECT_EQ(twoStageCapacity(1, 600, 300, 500, 100), 100);
}

// Those who leave a side street, while 200 an hour turn left into it and 500 pass each way
struct SideStreet {
    int oppositeLefts = 0; // at four legs
    int uTurns = 0;
    int storage = 0;
    bool turnLane = false;

    double Capacity() const {
        const TwoWayStopRecord record = makeTwoWayStop();
        auto& east = oppositeLefts > 0
                         ? addApproach(*record, "EB", 0, {{"L", 1, oppositeLefts}, {"T", 1, 500}})
                         : addApproach(*record, "EB", 0, {{"U", 0, uTurns}, {"T", 1, 500}});
        auto& west = addApproach(*record, "WB", 0, {{"L", 1, 200}, {"T", 1, 500}});
        east.twoWayLeftTurnLane = west.twoWayLeftTurnLane = turnLane;
        addApproach(*record, "NB", 1, {{"L", 1, 20}, {"R", 1, 50}})
            .numberOfVehiclesInMedianStorage = storage;
        if (oppositeLefts > 0) addApproach(*record, "SB", 1, {{"L", 1, 20}, {"R", 1, 50}});
        return double(compute(*record).minorApproach1.actualCapacity_Lane[0]);
    }
};

TEST(TwoWayStopSteps, RoomInTheMedianNeverHarms) {
    const double atOnce = SideStreet{}.Capacity();
    EXPECT_GT(SideStreet{.turnLane = true}.Capacity(), 1.5 * atOnce);
    for (const int lefts : {0, 100, 200, 400})
        for (int storage = 1; storage < 4; ++storage)
            EXPECT_GE((SideStreet{.oppositeLefts = lefts, .storage = storage}.Capacity()),
                      (SideStreet{.oppositeLefts = lefts, .storage = storage - 1}.Capacity()))
                << lefts << " left turns opposite, room for " << storage;
}

// A busy divided street: each stage has room, also where all who go straight on opposite fill the
// gaps for crossing at once.
TEST(TwoWayStopSteps, AFewOppositeDontCloseACrossingInTwoStages) {
    const auto capacity = [](int opposite) {
        const TwoWayStopRecord record = makeTwoWayStop();
        addApproach(*record, "EB", 0, {{"L", 1, 150}, {"T", 2, 1300}});
        addApproach(*record, "WB", 0, {{"L", 1, 20}, {"T", 2, 1600}});
        addApproach(*record, "NB", 1, {{"L", 1, 10}, {"T", 1, opposite}, {"R", 1, 40}})
            .numberOfVehiclesInMedianStorage = 2;
        addApproach(*record, "SB", 1, {{"L", 1, 10}, {"T", 1, 5}, {"R", 1, 40}})
            .numberOfVehiclesInMedianStorage = 2;
        return double(compute(*record).minorApproach2.movementLeft._movementCapacity_TwoStage);
    };
    for (int opposite = 1; opposite < 20; ++opposite)
        EXPECT_GT(capacity(opposite), 0.8 * capacity(opposite - 1)) << opposite;
}

TEST(TwoWayStopSteps, WhoTurnsBackInATurnLaneTakesLittleOfItsRoom) {
    const auto capacity = [](int uTurns) {
        return SideStreet{.uTurns = uTurns, .turnLane = true}.Capacity();
    };
    EXPECT_NEAR(capacity(1), capacity(0), 2);
    EXPECT_GT(capacity(60), SideStreet{.uTurns = 60}.Capacity());
    EXPECT_LT(capacity(60), capacity(1));
}

// More pedestrians than the crosswalk can take leave no capacity, not a negative one that looks
// like a short delay.
TEST(TwoWayStopSteps, ACrosswalkThatIsNeverFreeClosesTheMovement) {
    const TwoWayStopRecord record = makeTwoWayStop();
    addApproach(*record, "EB", 0, {{"T", 1, 100}});
    addApproach(*record, "WB", 0, {{"L", 1, 100}, {"T", 1, 100}});
    addApproach(*record, "NB", 1, {{"L", 1, 20}, {"R", 1, 20}});
    record->IntersectionInformation.approachesAtIntersection[1].movementsAtIntersection[0].peds =
        1700;
    const auto& left = compute(*record).majorApproach2.movementLeft;
    EXPECT_EQ(left._movementCapacity, 0);
    EXPECT_EQ(left.LOS_Movement, '-');
}

TEST(TwoWayStopSteps, LaneSharesAndCapacities) {
    const struct {
        std::initializer_list<TurnInput> turns;
        double shares[3][3];
    } cases[] = {
        {{{"L", 0, 30}, {"T", 1, 40, 3}, {"R", 0, 50}}, {{1, 1, 1}}},
        {{{"L", 1, 30}, {"T", 1, 40, 2}, {"R", 0, 50}}, {{1, 0, 0}, {0, 1, 1}}},
        {{{"T", 2, 40, 2}, {"R", 0, 50}}, {{0, 0.5, 0}, {0, 0.5, 1}}},
        {{{"L", 1, 30}, {"T", 1, 40, 1}}, {{2. / 3, 0, 0}, {1. / 3, 1, 0}}},
        {{{"L", 0, 30}, {"R", 1, 50, 1}}, {{1, 0, 1}}}, // the right turn owns the common lane
    };
    for (const auto& c : cases) {
        const TwoWayStopRecord record = makeTwoWayStop();
        addApproach(*record, "EB", 0, {{"L", 1, 20}, {"T", 1, 200}});
        addApproach(*record, "WB", 0, {{"L", 1, 20}, {"T", 1, 200}});
        addApproach(*record, "NB", 1, c.turns);
        addApproach(*record, "SB", 1, {{"T", 1, 20}});
        const auto& minor = compute(*record).minorApproach1;
        const double capacities[] = {minor.movementLeft._movementCapacity,
                                     minor.movementThru._movementCapacity,
                                     minor.movementRight._movementCapacity};
        const double flows[] = {minor.movementLeft._flowRate, minor.movementThru._flowRate,
                                minor.movementRight._flowRate};
        for (int lane = 0; lane < minor.numberOfLanes; ++lane) {
            double flow = 0, load = 0;
            for (int turn = 0; turn < 3; ++turn) {
                EXPECT_DOUBLE_EQ(minor.table_ProportionMovementInLane[lane][turn],
                                 c.shares[lane][turn]);
                flow += c.shares[lane][turn] * flows[turn];
                if (c.shares[lane][turn] > 0)
                    load += c.shares[lane][turn] * flows[turn] / capacities[turn];
            }
            EXPECT_NEAR(minor.actualCapacity_Lane[lane], flow / load, 0.5);
        }
    }
}

// 750 e^(-750 x 6.5 / 3600) / (1 - e^(-750 x 4 / 3600)) = 342 can cross, 330 turn left and 698
// right: 270 / (200 / 342 + 30 / 330 + 40 / 698) = 369.
TEST(TwoWayStopSteps, AMinorStreetThatGoesOnIsNoTee) {
    const TwoWayStopRecord record = makeTwoWayStop();
    addApproach(*record, "EB", 0, {{"T", 1, 350}});
    addApproach(*record, "WB", 0, {{"T", 1, 400}});
    addApproach(*record, "NB", 1, {{"L", 0, 30}, {"T", 1, 200, 3}, {"R", 0, 40}});
    const auto& minor = compute(*record).minorApproach1;
    EXPECT_NEAR(minor.actualCapacity_Lane[0], 369, 1.5); // the engine rounds each capacity
    EXPECT_NEAR(minor.delayMinorApproach_Lane[0], 37.3, 0.15);
}

// A full through lane in which left turns wait lets nobody cross. Without those who wait to cross,
// the right turns in their lane and the whole intersection would look well.
TEST(TwoWayStopSteps, TrafficWithoutCapacityLeavesNoDelay) {
    const TwoWayStopRecord record = makeTwoWayStop();
    addApproach(*record, "EB", 0, {{"L", 0, 20}, {"T", 1, 1800, 1}});
    addApproach(*record, "WB", 0, {{"T", 1, 300}});
    addApproach(*record, "NB", 1, {{"T", 1, 5, 2}, {"R", 0, 5}});
    const auto& node = compute(*record);
    EXPECT_EQ(node.minorApproach1.movementThru._movementCapacity, 0);
    EXPECT_EQ(node.minorApproach1.delayMinorApproach_Lane[0], -1);
    EXPECT_EQ(node.controlDelay_intersection, -1);
}

// Opposite them more want to cross than can, so that a left turn would have no capacity.
TEST(TwoWayStopSteps, ATurnThatNobodyMakesClosesNoLane) {
    const auto capacity = [](std::initializer_list<TurnInput> turns) {
        const TwoWayStopRecord record = makeTwoWayStop();
        addApproach(*record, "EB", 0, {{"L", 1, 40}, {"T", 1, 600}});
        addApproach(*record, "WB", 0, {{"L", 1, 40}, {"T", 1, 600}});
        addApproach(*record, "NB", 1, turns);
        addApproach(*record, "SB", 1, {{"T", 1, 400}});
        const auto& node = compute(*record);
        return double(node.minorApproach1.actualCapacity_Lane[0]);
    };
    const double without = capacity({{"T", 1, 30, 2}, {"R", 0, 40}});
    EXPECT_GT(without, 100);
    EXPECT_EQ(capacity({{"L", 0, 0}, {"T", 1, 30, 3}, {"R", 0, 40}}), without);
    EXPECT_EQ(capacity({{"L", 0, 1}, {"T", 1, 30, 3}, {"R", 0, 40}}), -1);
}

// r = 60 ft, lane 12 ft: |asin(60 / 68) - acos(64 / 68)| = 61.93 - 19.75 degrees of 68 ft are 50.1
// ft, room for 2 vehicles. A flare that holds more than the queues makes a lane of its own; one
// that holds as many, nearly so.
TEST(TwoWayStopSteps, FlaredRightTurn) {
    const auto capacity = [](int channel, int radius) {
        const TwoWayStopRecord record = makeTwoWayStop();
        addApproach(*record, "EB", 0, {{"T", 1, 240, 2}, {"R", 0, 40}}, 10);
        addApproach(*record, "WB", 0, {{"L", 1, 160}, {"T", 1, 300}}, 10);
        auto& minor = addApproach(*record, "NB", 1, {{"L", 1, 40, 2}, {"R", 0, 120}}, 10);
        minor.movementsAtIntersection[1].rightChannelized = channel;
        minor.movementsAtIntersection[1].rightRadius = radius;
        return double(compute(*record).minorApproach1.actualCapacity_Lane[0]);
    };
    EXPECT_EQ(capacity(0, 60), 521);
    EXPECT_EQ(capacity(1, 10), 521);  // no room
    EXPECT_EQ(capacity(1, 60), 1013); // (1 + 40 / 120) x 760, less than (1 + 120 / 40) x 268
}

// Left turns with a lane of their own neither fill the flare nor close the lane beside it.
TEST(TwoWayStopSteps, AFlareServesTheTrafficOfItsLaneAlone) {
    const auto lane = [](int lefts, int crossing, int channel) {
        const TwoWayStopRecord record = makeTwoWayStop();
        addApproach(*record, "EB", 0, {{"T", 1, 500}});
        addApproach(*record, "WB", 0, {{"L", 1, 100}, {"T", 1, 400}});
        auto& minor =
            addApproach(*record, "NB", 1, {{"L", 1, lefts}, {"T", 1, crossing, 2}, {"R", 0, 150}});
        minor.movementsAtIntersection[2].rightChannelized = channel;
        minor.movementsAtIntersection[2].rightRadius = 60;
        return double(compute(*record).minorApproach1.actualCapacity_Lane[1]);
    };
    EXPECT_EQ(lane(200, 60, 1), lane(1, 60, 1));
    EXPECT_GT(lane(200, 60, 1), lane(200, 60, 0));
}

TEST(TwoWayStopSteps, DelayAndQueue) {
    EXPECT_NEAR(controlDelay(400, 500, 0.25), 35.149, 1e-9);
    EXPECT_NEAR(controlDelay(100, 600, 0.25), 12.196, 1e-9);
    EXPECT_NEAR(controlDelay(400, 500, 15), 35.149, 1e-9); // minutes
    EXPECT_NEAR(controlDelay(520, 500, 2), 263.5, 0.05);   // two hours
    EXPECT_EQ(controlDelay(0, -1, 0.25), 0);
    EXPECT_EQ(controlDelay(400, 0, 0.25), -1);
    EXPECT_EQ(controlDelay(400, -2, 0.25), -2);
    EXPECT_NEAR(queue95(400, 500, 0.25), 7.5, 1e-9);
    EXPECT_NEAR(queue95(100, 600, 0.25), 0.594, 1e-9);

    std::string letters;
    for (const double delay :
         {-1.0, -2.0, 0.0, 9.999, 10.0, 15.0, 25.0, 35.0, 50.0, -0.5, std::nan("")})
        letters += levelOfServiceLetter(delay);
    EXPECT_EQ(letters, "--AABCDEFNN");
}

// 160 left turns at 1238 an hour wait 8.3 s in the only lane; p0* = 1 - 0.129 / (1 - 300 / 1800) =
// 0.845.
TEST(TwoWayStopSteps, ThroughTrafficWaitsBehindLeftTurnsInItsLane) {
    const TwoWayStopRecord record = makeTwoWayStop();
    addApproach(*record, "EB", 0, {{"T", 1, 240, 2}, {"R", 0, 40}}, 10);
    addApproach(*record, "WB", 0, {{"L", 0, 160}, {"T", 1, 300, 1}}, 10);
    addApproach(*record, "NB", 1, {{"L", 1, 40, 2}, {"R", 0, 120}}, 10);
    const auto& major = compute(*record).majorApproach2;
    EXPECT_EQ(major.movementThru.delay_Movement, 1.3);
    EXPECT_EQ(major.controlDelay_approach, 3.7); // (160 x 8.3 + 300 x 1.3) / 460
}

TEST(TwoWayStopSteps, OneUTurnHoldsUpThroughTrafficAsALeftTurnDoes) {
    const auto throughDelay = [](std::initializer_list<TurnInput> major) {
        const TwoWayStopRecord record = makeTwoWayStop();
        addApproach(*record, "EB", 0, major);
        addApproach(*record, "WB", 0, {{"T", 2, 900}});
        addApproach(*record, "NB", 1, {{"L", 1, 20}, {"R", 1, 30}});
        return compute(*record).majorApproach1.movementThru.delay_Movement;
    };
    const double behindLefts = throughDelay({{"L", 0, 141}, {"T", 2, 460, 1}});
    EXPECT_GT(behindLefts, 0.5);
    EXPECT_NEAR(throughDelay({{"U", 0, 1}, {"L", 0, 140}, {"T", 2, 460, 1}}), behindLefts, 0.11);
}

// 90, 130, 60 and 170 pedestrians an hour leave 0.829, 0.629, 0.943 and 0.730 of the time on the
// four legs' crosswalks. 84 left turns queue eastbound; westbound 27 U-turns stand among 132 left
// turns.
TEST(TwoWayStopSteps, CrosswalksAndQueuesReduceEachCapacity) {
    const struct {
        bool tee;
        int storage;
        double uTurns, queueFreeEast, queueFreeWest;
        // of the traffic that crosses, or turns left at a T
        double capacity, firstStage, secondStage, inTwoStages;
    } cases[] = {
        {false, 2, 271, 0.875, 0.739, 182.6, 519.7, 296.9, 201.9},
        {true, 1, 271, -1, 0.739, 202.2, 439.2, 455.7, 296.4},
    };
    for (const auto& c : cases) {
        const TwoWayStopRecord record = makeTwoWayStop();
        auto& node = record->IntersectionInformation;
        const auto lay = [](auto& movement, const char* name, double width, int lanes, int volume,
                            std::array<double, 3> potential) {
            movement.recordName = name;
            movement.width = width;
            movement.numberOfLanes = lanes;
            movement.volume = volume;
            movement._flowRate = volume;
            movement._potentialCapacity = potential[0];
            movement._potentialCapacity_stage1 = potential[1];
            movement._potentialCapacity_stage2 = potential[2];
        };
        const auto leg = [](auto& approach, const char* name, int pedestrians, int control) {
            approach.recordName = name;
            approach.numberOfLanes = 1;
            approach.pedVolume = pedestrians;
            approach.signControl = control;
        };
        auto &east = node.majorApproach1, &west = node.majorApproach2, &north = node.minorApproach1,
             &south = node.minorApproach2;
        leg(east, "EB", 90, 0);
        lay(east.movementThru, "EBT", 24, 1, 400, {});
        leg(west, "WB", 130, 0);
        lay(west.movementU, "WBU", 12, 0, 27, {310});
        lay(west.movementLeft, "WBL", 12, 1, 132, {870});
        lay(west.movementThru, "WBT", 36, 1, 350, {});
        leg(north, "NB", 60, 1);
        lay(north.movementRight, "NBR", 12, 1, 48, {640});
        if (c.tee) {
            lay(north.movementLeft, "NBL", 12, 1, 70, {350, 630, 550});
        } else {
            lay(east.movementLeft, "EBL", 12, 1, 84, {920});
            lay(north.movementThru, "NBT", 12, 1, 70, {410, 630, 550});
            leg(south, "SB", 170, 1);
            lay(south.movementThru, "SBT", 20, 1, 96, {395, 600, 580});
        }
        north.numberOfVehiclesInMedianStorage = c.storage;
        node.approachesAtIntersection[0] = north;
        if (!c.tee) node.approachesAtIntersection[1] = south;

        const QueueFree queueFree = computeMovementCapacities(node);
        EXPECT_NEAR(queueFree.major1, c.queueFreeEast, 0.001);
        EXPECT_NEAR(queueFree.major2, c.queueFreeWest, 0.001);
        EXPECT_EQ(west.movementU._movementCapacity, c.uTurns); // 310 x (1 - 48 / 379)
        EXPECT_EQ(west.movementLeft._movementCapacity, 820);   // 870 x 0.943
        const auto& crossing = c.tee ? north.movementLeft : north.movementThru;
        EXPECT_NEAR(crossing._movementCapacity, c.capacity, 1);
        EXPECT_NEAR(crossing._movementCapacity_stage1, c.firstStage, 1);
        EXPECT_NEAR(crossing._movementcapacity_stage2, c.secondStage, 1);
        EXPECT_NEAR(crossing._movementCapacity_TwoStage, c.inTwoStages, 1.5);

        computeQueuesAndRatios(west, false, 0.25);
        EXPECT_DOUBLE_EQ(west.movementLeft.volumeToCapacityRatio, 0.194); // (27 + 132) / 820
        EXPECT_NEAR(west.movementLeft.QueueLength_Movement, 0.715, 0.001);
    }
}

// The manual knows them only from the major street, across two or three lanes.
TEST(TwoWayStopSteps, OtherUTurnsCountWithTheLeftTurns) {
    using Turns = std::initializer_list<TurnInput>;
    const auto results = [](int lanes, Turns major, Turns minor) {
        const TwoWayStopRecord record = makeTwoWayStop();
        addApproach(*record, "EB", 0, major);
        addApproach(*record, "WB", 0, {{"L", 1, 40}, {"T", lanes, 500}});
        addApproach(*record, "NB", 1, minor);
        const auto& node = compute(*record);
        return std::array{node.controlDelay_intersection, node.minorApproach1.controlDelay_approach,
                          node.majorApproach1.controlDelay_approach};
    };
    const Turns through = {{"T", 1, 300}}, minor = {{"L", 1, 50}, {"R", 1, 70}};
    const auto alone = results(1, through, minor);
    const auto back = results(1, {{"U", 0, 90}, {"T", 1, 300}}, minor);
    EXPECT_EQ(back, results(1, {{"L", 0, 90}, {"T", 1, 300}}, minor));
    EXPECT_GT(back[1], alone[1]); // they stand in the way of the side street
    EXPECT_EQ(results(1, {{"U", 0, 30}, {"L", 1, 60}, {"T", 1, 300}}, minor),
              results(1, {{"L", 1, 90}, {"T", 1, 300}}, minor));
    EXPECT_EQ(results(1, through, {{"U", 0, 30}, {"L", 1, 50}, {"R", 1, 70}}),
              results(1, through, {{"L", 1, 80}, {"R", 1, 70}}));
    EXPECT_NE(results(2, {{"U", 0, 30}, {"L", 1, 60}, {"T", 2, 300}}, minor),
              results(2, {{"L", 1, 90}, {"T", 2, 300}}, minor));
}

} // namespace
