#include "TwoWayStop.h"
#include "StopControlRecords.h"
#include <gtest/gtest.h>
#include <thread>

namespace {

int compute(HCM6th_TWSC_IN& record) {
    return pylon::computeTwoWayStop(record, pylon::hcm6thTexts);
}

// The manual's T intersection; its left-turning traffic has a lane of its own.
TwoWayStopRecord tee() {
    TwoWayStopRecord record = makeTwoWayStop();
    addApproach(*record, "EB", 0, {{"T", 1, 240, 2}, {"R", 0, 40}}, 10);
    addApproach(*record, "WB", 0, {{"L", 1, 160}, {"T", 1, 300}}, 10);
    addApproach(*record, "NB", 1, {{"L", 1, 40, 2}, {"R", 0, 120}}, 10);
    return record;
}

// The manual's crossing of a four-lane street in two steps, with room for two vehicles in the
// median.
TwoWayStopRecord fourLegs() {
    TwoWayStopRecord record = makeTwoWayStop();
    addApproach(*record, "EB", 0, {{"L", 1, 33}, {"T", 2, 250, 2}, {"R", 0, 50}}, 10);
    addApproach(*record, "WB", 0, {{"L", 1, 66}, {"T", 2, 300, 2}, {"R", 0, 100}}, 10);
    addApproach(*record, "NB", 1, {{"L", 0, 44}, {"T", 1, 132, 3}, {"R", 0, 55}}, 10)
        .numberOfVehiclesInMedianStorage = 2;
    addApproach(*record, "SB", 1, {{"L", 0, 11}, {"T", 1, 110, 3}, {"R", 0, 28}}, 10)
        .numberOfVehiclesInMedianStorage = 2;
    return record;
}

TEST(TwoWayStop, PublishedTIntersection) {
    const TwoWayStopRecord record = tee();
    ASSERT_EQ(compute(*record), 0);
    const auto& node = record->IntersectionInformation;
    const auto& majorLeft = node.majorApproach2.movementLeft;
    const auto& minor = node.minorApproach1;
    EXPECT_EQ(majorLeft._movementCapacity, 1238);
    EXPECT_EQ(minor.movementRight._movementCapacity, 760);
    EXPECT_EQ(minor.movementLeft._movementCapacity, 268);
    EXPECT_EQ(minor.actualCapacity_Lane[0], 521);
    EXPECT_NEAR(majorLeft.delay_Movement, 8.3, 0.05);
    EXPECT_EQ(majorLeft.LOS_Movement, 'A');
    EXPECT_EQ(minor.controlDelay_approach, 14.9);
    EXPECT_EQ(minor.levelOfService_lane[0], 'B');
    EXPECT_EQ(node.majorApproach2.controlDelay_approach, 2.9);
    EXPECT_EQ(node.controlDelay_intersection, 4.1);
}

TEST(TwoWayStop, PublishedTwoStageCrossing) {
    const TwoWayStopRecord record = fourLegs();
    ASSERT_EQ(compute(*record), 0);
    const auto& node = record->IntersectionInformation;
    const auto& through = node.minorApproach1.movementThru;
    EXPECT_EQ(through._conflictingFlowRate_stage1, 341);
    EXPECT_EQ(through._conflictingFlowRate_stage2, 532);
    EXPECT_EQ(node.majorApproach1.movementLeft._potentialCapacity, 1100);
    EXPECT_EQ(node.majorApproach2.movementLeft._potentialCapacity, 1202);
    EXPECT_EQ(through._potentialCapacity_stage1, 618);
    EXPECT_EQ(through._movementCapacity_stage1, 599);
    EXPECT_EQ(through._movementcapacity_stage2, 476);
    EXPECT_EQ(through._movementCapacity, 250);
    EXPECT_EQ(through._movementCapacity_TwoStage, 390);
    EXPECT_EQ(node.minorApproach1.movementLeft._movementCapacity_TwoStage, 370);
}

TEST(TwoWayStop, SaysWhenADelayPassesFiveMinutes) {
    TwoWayStopRecord record = tee();
    record->IntersectionInformation.approachesAtIntersection[2].movementsAtIntersection[0].volume =
        500;
    EXPECT_EQ(compute(*record), 2);
    EXPECT_GT(record->IntersectionInformation.minorApproach1.delayMinorApproach_Lane[0], 300);
    EXPECT_EQ(record->isIntersectionCompliant, 0);
}

struct Refusal {
    const char* name;
    void (*spoil)(HCM6th_TWSC_IN&);
    std::string_view pylon::RefusalTexts::*text;
};
void PrintTo(const Refusal& refusal, std::ostream* out) {
    *out << refusal.name;
}

class TwoWayStopRefusal : public testing::TestWithParam<Refusal> {};

HCM6thApproachInformationT& leg(HCM6th_TWSC_IN& record, int i) {
    return record.IntersectionInformation.approachesAtIntersection[i];
}

TEST_P(TwoWayStopRefusal, AnswersItsReasonAndChangesNothingElse) {
    for (const pylon::RefusalTexts* texts : {&pylon::hcm6thTexts, &pylon::hcm2010Texts}) {
        const TwoWayStopRecord record = fourLegs();
        GetParam().spoil(*record);
        HCM6th_TWSC_IN expected = *record;
        expected.isIntersectionCompliant = 2;
        expected.errorMessage = texts->*GetParam().text;

        EXPECT_EQ(pylon::computeTwoWayStop(*record, *texts), 1);
        EXPECT_EQ(record->errorMessage.view(), (texts->*GetParam().text).substr(0, 99));
        EXPECT_EQ(std::memcmp(record.get(), &expected, sizeof expected), 0);
    }
}

using Texts = pylon::RefusalTexts;
using Record = HCM6th_TWSC_IN;
INSTANTIATE_TEST_SUITE_P(
    All, TwoWayStopRefusal,
    testing::Values(
        Refusal{"signal", [](Record& r) { r.IntersectionInformation.nodeType = 1; },
                &Texts::notUnsignalized},
        Refusal{"five legs", [](Record& r) { r.IntersectionInformation.numberOfApproaches = 5; },
                &Texts::tooManyApproaches},
        Refusal{"three free", [](Record& r) { leg(r, 2).signControl = 0; }, &Texts::tooManyFree},
        Refusal{"three stop", [](Record& r) { leg(r, 0).signControl = 1; }, &Texts::tooManyStop},
        Refusal{"yield is no stop",
                [](Record& r) { leg(r, 2).signControl = leg(r, 3).signControl = 2; },
                &Texts::noStop},
        Refusal{"yield is not free",
                [](Record& r) { leg(r, 0).signControl = leg(r, 1).signControl = 2; },
                &Texts::noFree},
        Refusal{"four minor lanes", [](Record& r) { leg(r, 3).numberOfLanes = 4; },
                &Texts::tooManyMinorLanes},
        Refusal{"four through lanes",
                [](Record& r) { leg(r, 1).movementsAtIntersection[1].numberOfLanes = 4; },
                &Texts::tooManyThroughLanes},
        Refusal{"two major left lanes",
                [](Record& r) { leg(r, 1).movementsAtIntersection[0].numberOfLanes = 2; },
                &Texts::tooManyTurnLanes},
        Refusal{"two minor right lanes",
                [](Record& r) { leg(r, 2).movementsAtIntersection[2].numberOfLanes = 2; },
                &Texts::tooManyTurnLanes},
        Refusal{"minors side by side",
                [](Record& r) {
                    leg(r, 1).recordName = "NB";
                    leg(r, 2).recordName = "WB";
                },
                &Texts::minorsOnOneSide},
        Refusal{"free stem",
                [](Record& r) {
                    r.IntersectionInformation.numberOfApproaches = 3;
                    leg(r, 0) = leg(r, 3);
                    leg(r, 3) = {};
                    leg(r, 0).recordName = "EB";
                },
                &Texts::stemIsFree}),
    [](const auto& info) {
        std::string name = info.param.name;
        std::replace(name.begin(), name.end(), ' ', '_');
        return name;
    });

TEST(TwoWayStop, TheSameRecordAnswersAgainAndForgetsALegTakenAway) {
    const TwoWayStopRecord record = fourLegs(), fresh = fourLegs();
    compute(*record);
    const HCM6th_TWSC_IN first = *record;
    compute(*record);
    EXPECT_EQ(std::memcmp(record.get(), &first, sizeof first), 0);

    for (Record* r : {record.get(), fresh.get()}) {
        r->IntersectionInformation.numberOfApproaches = 3;
        leg(*r, 3) = {};
        compute(*r);
    }
    EXPECT_EQ(std::memcmp(record.get(), fresh.get(), sizeof first), 0);
}

TEST(TwoWayStop, ThreadsDoNotDisturbEachOther) {
    const TwoWayStopRecord expected[] = {tee(), fourLegs()};
    for (const TwoWayStopRecord& record : expected) compute(*record);
    bool same[4]{};
    {
        std::vector<std::jthread> threads;
        for (int i = 0; i < 4; ++i)
            threads.emplace_back([&, i] {
                bool all = true;
                for (int call = 0; call < 200; ++call) {
                    const TwoWayStopRecord record = i % 2 ? fourLegs() : tee();
                    compute(*record);
                    all &= std::memcmp(record.get(), expected[i % 2].get(), sizeof *record) == 0;
                }
                same[i] = all;
            });
    }
    EXPECT_TRUE(same[0] && same[1] && same[2] && same[3]);
}

} // namespace
