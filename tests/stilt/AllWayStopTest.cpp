#include "AllWayStop.h"
#include "StopControlRecords.h"
#include <gtest/gtest.h>
#include <thread>

namespace {

using Record = HCM6th_AWSC_IN;

int compute(Record& record) {
    return stilt::computeAllWayStop(record, stilt::hcm6thTexts);
}
HCM6thApproachInformation& leg(Record& record, int i) {
    return record.IntersectionInformation.approachesAtIntersection[i];
}

AllWayStopRecord fourLegs(std::initializer_list<TurnInput> turns) {
    AllWayStopRecord record = makeAllWayStop();
    for (const char* name : {"NB", "EB", "SB", "WB"}) addApproach(*record, name, turns);
    return record;
}
AllWayStopRecord singleLanes() {
    return fourLegs({{"L", 0, 50}, {"T", 1, 200, 3}, {"R", 0, 50}});
}

// The manual prints headways of 4.97, 4.74 and 5.70 s, delays of 13.0, 13.5 and 10.6 s and 12.8 s
// for all. It counts the 64 states of two lanes; the engine counts the 512 of three and keeps a
// headway that changes by less than 0.1 s.
TEST(AllWayStop, PublishedTIntersection) {
    const AllWayStopRecord record = makeAllWayStop();
    addApproach(*record, "EB", {{"L", 0, 50}, {"T", 1, 300, 1}}, 0.95, 0.02);
    addApproach(*record, "WB", {{"T", 1, 300, 2}, {"R", 0, 100}}, 0.95, 0.02);
    addApproach(*record, "SB", {{"L", 1, 100, 2}, {"R", 0, 50}}, 0.95, 0.02);
    ASSERT_EQ(compute(*record), 0);
    const struct { double headway, delay; } printed[] = {{4.97, 13.0}, {4.74, 13.5}, {5.70, 10.6}};
    for (int i = 0; i < 3; ++i) {
        const AWSCLaneRecord& lane = leg(*record, i).lanesAtIntersection[0];
        EXPECT_NEAR(lane.departureHeadway, printed[i].headway, 0.025);
        EXPECT_NEAR(lane.laneControlDelay, printed[i].delay, 0.21);
        EXPECT_EQ(lane.laneLevelOfService, 'B');
    }
    EXPECT_NEAR(record->IntersectionInformation.controlDelay_intersection, 12.8, 0.11);
    EXPECT_EQ(record->IntersectionInformation.levelOfService_intersection, 'B');
}

// Four equal legs, worked with a separate model that goes through the 512 states one by one.
TEST(AllWayStop, EqualLegs) {
    struct Case {
        std::initializer_list<TurnInput> turns;
        int group;
        double headway, utilization, capacity, delay;
        char level;
        double queue;
    };
    const Case cases[] = {
        {{{"L", 0, 50}, {"T", 1, 200, 3}, {"R", 0, 50}}, 1, 6.631, 0.545, 546, 17.3, 'C', 3.3},
        {{{"T", 2, 500}}, 7, 9.547, 0.659, 380, 28.9, 'D', 4.5},
        {{{"T", 2, 900}}, 7, 11.497, 1.449, 320, 248.3, 'F', 24.5}, // nobody waits more than always
    };
    for (const Case& expected : cases) {
        const AllWayStopRecord record = fourLegs(expected.turns);
        ASSERT_EQ(compute(*record), 0);
        const AWSCLaneRecord& lane = leg(*record, 3).lanesAtIntersection[0];
        EXPECT_EQ(leg(*record, 3).GeometryGroupCode, expected.group);
        EXPECT_NEAR(lane.departureHeadway, expected.headway, 1e-9);
        EXPECT_NEAR(lane.degreeOfUtilization, expected.utilization, 1e-9);
        EXPECT_EQ(lane.laneCapacity, expected.capacity);
        EXPECT_NEAR(lane.laneControlDelay, expected.delay, 1e-9);
        EXPECT_EQ(lane.laneLevelOfService, expected.level);
        EXPECT_NEAR(lane.queueLength95th, expected.queue, 1e-9);
    }
}

TEST(AllWayStop, TrafficOnLanes) {
    struct Case {
        std::initializer_list<TurnInput> turns;
        double inJoinedLane; // percent of the left turns
        double flows[3];
    };
    const Case cases[] = {
        {{{"L", 1, 80}, {"T", 1, 200, 2}, {"R", 0, 60}},
         0,
         {80, 260}},                                       // the right turn joins the last lane
        {{{"L", 1, 90}, {"T", 1, 200, 1}}, 0, {60, 230}},  // a lane of one's own counts twice
        {{{"L", 1, 90}, {"T", 1, 200, 1}}, 20, {72, 218}}, // as the user has it
        {{{"T", 2, 300}, {"R", 0, 40}}, 0, {200, 140}}, // nobody shares, yet it has to go somewhere
        {{{"U", 0, 10}, {"L", 0, 20}, {"T", 1, 100, 3}, {"R", 1, 30}},
         0,
         {140, 20}}, // a third of the right turns
    };
    for (const Case& expected : cases) {
        const AllWayStopRecord record = fourLegs(expected.turns);
        leg(*record, 0).movementsAtIntersection[0].trafficInSharedLane = expected.inJoinedLane;
        compute(*record);
        for (int lane = 0; lane < 3; ++lane)
            EXPECT_NEAR(leg(*record, 0).lanesAtIntersection[lane].laneFlowRate,
                        expected.flows[lane], 1e-9)
                << "case " << &expected - cases << ", lane " << lane;
    }
}

TEST(AllWayStop, ALaneHasTheHeavyVehiclesOfAllThatItCarries) {
    const AllWayStopRecord record = fourLegs({{"L", 1, 80}, {"T", 1, 160, 2}, {"R", 0, 40}});
    HCM6thApproachInformation& approach = leg(*record, 0);
    for (const int turn : {0, 1, 2}) {
        approach.movementsAtIntersection[turn].proportionHeavyVehicles =
            std::array{.1F, .05F, .3F}[turn];
        approach.lanesAtIntersection[turn].proportionHeavyVehicles = -1;
    }
    compute(*record);
    EXPECT_NEAR(approach.lanesAtIntersection[0].proportionHeavyVehicles, 0.1, 1e-6);
    EXPECT_NEAR(approach.lanesAtIntersection[1].proportionHeavyVehicles, (8 + 12) / 200.0, 1e-6);
    // groups 7 and 8 count a right turn for -0.7 s, a heavy vehicle for 1.7 s
    EXPECT_NEAR(approach.lanesAtIntersection[1].headwayAdjustment, -0.7 * 0.2 + 1.7 * 0.1, 1e-6);
}

TEST(AllWayStop, WarnsOfADiagonalLeg) {
    const AllWayStopRecord record = makeAllWayStop();
    for (const char* name : {"NB", "EB", "SW"}) addApproach(*record, name, {{"T", 1, 100}});
    leg(*record, 0).movementsAtIntersection[0].destinationApproachRecordName = "SW";
    EXPECT_EQ(compute(*record), 1);
    EXPECT_EQ(record->isIntersectionCompliant, 1);
    EXPECT_EQ(record->errorMessage.view(), "Warning: Intersection is non-standard.");
    EXPECT_GT(record->IntersectionInformation.controlDelay_intersection, 0);

    leg(*record, 0).movementsAtIntersection[0].destinationApproachRecordName = "SB";
    EXPECT_EQ(compute(*record), 0);
    EXPECT_EQ(record->isIntersectionCompliant, 0);
}

TEST(AllWayStop, RefusalsAnswerTheirReasonAndChangeNothingElse) {
    const struct {
        void (*spoil)(Record&);
        std::string_view stilt::RefusalTexts::*text;
    } refusals[] = {
        {[](Record& r) { r.IntersectionInformation.nodeType = 0; },
         &stilt::RefusalTexts::notUnsignalized},
        {[](Record& r) { r.IntersectionInformation.numberOfApproaches = 5; },
         &stilt::RefusalTexts::tooManyApproaches},
        {[](Record& r) { leg(r, 2).signControl = 2, leg(r, 0).numberOfLanes = 4; },
         &stilt::RefusalTexts::notAllStop},
        {[](Record& r) { leg(r, 3).numberOfLanes = 4; }, &stilt::RefusalTexts::tooManyLanes},
    };
    for (const auto& refusal : refusals)
        for (const stilt::RefusalTexts* texts : {&stilt::hcm6thTexts, &stilt::hcm2010Texts}) {
            const AllWayStopRecord record = singleLanes();
            refusal.spoil(*record);
            Record expected = *record;
            expected.isIntersectionCompliant = 2;
            const std::string_view text = texts->*refusal.text;
            std::memcpy(expected.errorMessage.bytes, text.data(),
                        std::min<std::size_t>(text.size(), 100));
            EXPECT_EQ(stilt::computeAllWayStop(*record, *texts), 2);
            EXPECT_EQ(std::memcmp(record.get(), &expected, sizeof expected), 0) << text;
        }

    // a leg that only leaves may have any control
    const AllWayStopRecord withoutLanes = singleLanes();
    leg(*withoutLanes, 1).signControl = 2;
    leg(*withoutLanes, 1).numberOfLanes = 0;
    EXPECT_EQ(compute(*withoutLanes), 0);
}

TEST(AllWayStop, AnswersAlikeAgainAndInSeveralThreads) {
    const AllWayStopRecord expected = singleLanes();
    compute(*expected);
    bool same[4]{};
    {
        std::vector<std::jthread> threads;
        for (bool& result : same)
            threads.emplace_back([&] {
                const AllWayStopRecord record = singleLanes();
                result = true;
                for (int call = 0; call < 20; ++call) {
                    compute(*record);
                    result &= std::memcmp(record.get(), expected.get(), sizeof *record) == 0;
                }
            });
    }
    EXPECT_TRUE(same[0] && same[1] && same[2] && same[3]);
}

} // namespace
