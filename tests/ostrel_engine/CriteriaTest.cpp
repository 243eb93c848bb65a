#include "CountedIntersection.h"
#include "WarrantRuleSet.h"
#include <gmock/gmock.h>

using namespace ostrel;
using namespace testing;

namespace {

struct Site {
    explicit Site(int32_t mode = kFederal2009) : rules(MakeRuleSet(mode)) {}
    // The major volume is split unevenly; the other minor approach is lighter and must not count.
    void Traffic(int firstHour, int hours, int32_t major, int32_t minor) {
        CountHours(east.vehicleVolumes, firstHour, hours, major - 97);
        CountHours(west.vehicleVolumes, firstHour, hours, 97);
        CountHours(north.vehicleVolumes, firstHour, hours, minor);
        CountHours(south.vehicleVolumes, firstHour, hours, 20);
    }
    WarrantRuleSet& Evaluated() {
        rules->EvaluateAll(at.get());
        return *rules;
    }

    std::unique_ptr<WarrantRuleSet> rules;
    std::shared_ptr<Intersection> at = MakeCrossroads();
    Approach &east = *at->FindApproach(kEastbound), &west = *at->FindApproach(kWestbound),
             &north = *at->FindApproach(kNorthbound), &south = *at->FindApproach(kSouthbound);
};

} // namespace

// The federal manual's table of warrant 1, with its columns of 100, 80, 70 and 56 %.
TEST(Warrant1, ThresholdsAreThePublishedOnesToTheVehicle) {
    struct Column {
        int lanes;
        bool reduced, combination;
        int32_t majorA, minorA, majorB, minorB;
    };
    for (const Column& column : {Column{1, false, false, 500, 150, 750, 75},
                                 {1, false, true, 400, 120, 600, 60},
                                 {1, true, false, 350, 105, 525, 53},
                                 {1, true, true, 280, 84, 420, 42},
                                 {2, false, false, 600, 200, 900, 100},
                                 {2, false, true, 480, 160, 720, 80},
                                 {2, true, false, 420, 140, 630, 70},
                                 {2, true, true, 336, 112, 504, 56}})
        for (const auto& [majorShort, minorShort] : {std::pair{0, 0}, {1, 0}, {0, 1}}) {
            Site site;
            site.west.thruLanes.Set(column.lanes);
            site.south.thruLanes.Set(column.lanes);
            site.west.pct85Speed.Set(column.reduced ? 40.5 : 40);
            site.Traffic(0, 8, column.majorA - majorShort, column.minorA - minorShort);
            site.Traffic(10, 9, column.majorB - majorShort, column.minorB - minorShort);
            WarrantRuleSet& rules = site.Evaluated();
            const EightHourVolumeCriterion& criterion =
                column.combination
                    ? static_cast<EightHourVolumeCriterion&>(*rules.warrant1Combination)
                    : *rules.warrant1;
            const bool reached = majorShort + minorShort == 0;
            EXPECT_EQ(std::tuple(criterion.hoursMetA, criterion.hoursMetB, criterion.met),
                      std::tuple(reached ? 8 : 0, reached ? 9 : 0, reached))
                << column.majorA;
            const int hoursOfTheBetter = column.combination ? 8 : 9;
            EXPECT_EQ(criterion.GetHoursMet(), reached ? hoursOfTheBetter : 0);
        }
}

TEST(Warrant1, TheLeftTurnOptionIsFederalOrCalifornian) {
    for (const auto& [mode, major, minor] :
         {std::tuple{kFederal2009, 600, 90}, {kCalifornia2012, 1010, 210}}) {
        Site site(mode);
        CountHours(site.east.vehicleVolumes, 7, 1, 560);
        CountHours(site.east.vehicleVolumes, 7, 1, 40, kLeft);
        CountHours(site.west.vehicleVolumes, 7, 1, 410);
        CountHours(site.west.vehicleVolumes, 7, 1, 90, kLeft);
        CountHours(site.north.vehicleVolumes, 7, 1, 120);
        site.at->includeLeftVolumeWarrant2.Set(1);
        const FourHourVolumeCriterion& criterion = *site.Evaluated().warrant2;
        EXPECT_THAT(mode == kFederal2009 ? criterion.unmetHours : criterion.metHours,
                    ElementsAre(HourPoint{7 * kHour, major, minor}));
    }
}

TEST(Warrant2, OverlappingHoursCountOnceAndTheCurveFollowsTheLanes) {
    Site site;
    site.north.leftLanes.Set(1);
    CountQuarters(site.east.vehicleVolumes, 7 * kHour, std::vector(13, 100));
    CountQuarters(site.north.vehicleVolumes, 7 * kHour,
                  {96, 97, 97, 97, 97, 97, 97, 97, 97, 97, 97, 97, 97});
    FourHourVolumeCriterion& criterion = *site.Evaluated().warrant2;
    EXPECT_NEAR(criterion.CurveValue(400), 387.669, 1e-9);
    EXPECT_EQ(criterion.CurveValue(1400), 115);
    EXPECT_THAT(criterion.unmetHours, ElementsAre(HourPoint{7 * kHour, 400, 387}));
    EXPECT_THAT(criterion.metHours,
                ElementsAre(HourPoint{26100, 400, 388}, HourPoint{29700, 400, 388},
                            HourPoint{33300, 400, 388}));
    EXPECT_FALSE(criterion.met);
}

TEST(Warrants2And3, NoHourBelowTheDrawnCurveOrItsFloorCounts) {
    struct Case {
        int majorLanes, minorLanes;
        int32_t major, fourHour, peakHour; // the least minor volumes that meet warrants 2 and 3B
    };
    for (const Case& at : {Case{1, 2, 1250, 115, 203}, // 88.5 and 202.5 by the curves
                           {1, 2, 1500, 115, 150},     // 137.4 by warrant 3B's
                           {2, 2, 1700, 115, 159}}) {  // 158.2
        for (const auto& [minor, fourHour, peakHour] : {std::tuple{at.fourHour - 1, false, false},
                                                        {at.fourHour, true, false},
                                                        {at.peakHour - 1, true, false},
                                                        {at.peakHour, true, true}}) {
            Site site;
            site.west.thruLanes.Set(at.majorLanes);
            site.south.thruLanes.Set(at.minorLanes);
            site.Traffic(7, 4, at.major, minor);
            WarrantRuleSet& rules = site.Evaluated();
            EXPECT_EQ(std::pair(rules.warrant2->met, rules.warrant3Volume->met),
                      std::pair(fourHour, peakHour))
                << at.major << " by " << minor;
        }
    }
}

TEST(Warrant3, CountsTheDelayOfOneHour) {
    Site site;
    site.Traffic(7, 12, 700, 160);
    site.north.delays.Add(std::make_shared<Delay>(7 * kHour, 19 * kHour, 0.25), true);
    EXPECT_FALSE(site.Evaluated().warrant3Delay->met); // 40 vehicle-minutes in each hour
    const auto half = std::make_shared<Delay>(12 * kHour + 1800, 13 * kHour + 1800, 2.4);
    site.north.delays.Add(half, true);
    EXPECT_FALSE(site.Evaluated().warrant3Delay->met); // 40 + 80 x 2.4 = 232 of 240
    half->delayTime.Set(2.6);
    EXPECT_TRUE(site.Evaluated().warrant3Delay->met);
    EXPECT_EQ(site.rules->warrant3Delay->GetHoursMet(), 2);
}

TEST(Warrant3, ConditionAMeetsThreeTestsInOneHourAndTellsEachByItself) {
    struct Case {
        int major, minor;
        double minutes;
        bool volume, delay, entering;
    };
    for (const Case& at : {Case{2200, 99, 9, false, true, true},
                           {2200, 120, 1.99, true, false, true},
                           {2200, 99, 0, false, false, true},
                           {2200, 0, 0, false, false, true},
                           {659, 120, 2, true, true, false},
                           {660, 120, 2, true, true, true}}) {
        Site site;
        site.Traffic(7, 1, 400, 110); // an hour that has the volume, and nothing else
        site.Traffic(17, 1, at.major, at.minor);
        site.north.delays.Add(std::make_shared<Delay>(17 * kHour, 18 * kHour, at.minutes), true);
        const PeakHourDelayCriterion& criterion = *site.Evaluated().warrant3Delay;
        const auto tests = criterion.TestsOfBestHour();
        EXPECT_EQ(std::tuple(tests.approachVolumeMet, tests.delayMet, tests.enteringVolumeMet),
                  std::tuple(at.volume, at.delay, at.entering))
            << at.major << " by " << at.minor;
        EXPECT_EQ(criterion.met, at.volume && at.delay && at.entering);
    }
}

TEST(Warrant3, ConditionAsHoursCountWhicheverApproachComesFirst) {
    for (const bool northFirst : {true, false}) {
        Site site;
        CountHours(site.east.vehicleVolumes, 7, 11, 700);
        for (const auto& [approach, hour] :
             {std::pair{&site.north, northFirst ? 7 : 16}, {&site.south, northFirst ? 16 : 7}}) {
            CountHours(approach->vehicleVolumes, hour, 1, 150);
            approach->delays.Add(std::make_shared<Delay>(hour * kHour, (hour + 1) * kHour, 2),
                                 true);
        }
        EXPECT_EQ(site.Evaluated().warrant3Delay->GetHoursMet(), 2);
    }
}

TEST(Warrant3, ConditionAAsksLessOfThreeApproaches) {
    for (const auto& [major, isExit, met] : {std::tuple{529, false, false},
                                             {530, false, true}, // and 120: 650
                                             {529, true, false},
                                             {530, true, true}}) {
        Site site;
        CountHours(site.east.vehicleVolumes, 17, 1, major);
        CountHours(site.north.vehicleVolumes, 17, 1, 120);
        site.south.include.Set(isExit); // of a one-way street, which people cross
        site.south.thruLanes.Set(!isExit);
        site.north.delays.Add(std::make_shared<Delay>(17 * kHour, 18 * kHour, 2), true);
        EXPECT_EQ(site.Evaluated().warrant3Delay->met, met) << major;
    }
}

TEST(Warrant4, Of2003NeedsFewGapsThatWereCounted) {
    Site site(kFederal2003);
    site.at->siteInfo.pedSpeed.Set(3.9);
    CountHours(site.north.pedVolumes, 8, 4, 50);
    EXPECT_FALSE(site.Evaluated().warrant4->met);
    for (Time begin = 8 * kHour; begin < 12 * kHour; begin += kHour) {
        site.north.gaps1.Add(std::make_shared<Gap>(begin, begin + kHour, 60), true);
        site.north.gaps2.Add(std::make_shared<Gap>(begin, begin + kHour, 59), true);
    }
    EXPECT_FALSE(site.Evaluated().warrant4->met);
    site.north.medianRefuge.Set(1);
    EXPECT_TRUE(site.Evaluated().warrant4->met);
    site.at->siteInfo.pedSpeed.Set(4);
    EXPECT_EQ(site.Evaluated().warrant4->fourHourCount, 0);
}

// From 8:00 to 10:00, before a pause: the hour that begins at 9:15 was not counted whole.
TEST(Warrant4, Of2003TakesNoPauseForAnHourWithoutGaps) {
    struct Case {
        std::vector<int> gaps; // of the quarter hours from 8:00 on; -1 for no record
        int hours;
    };
    for (const Case& at : {Case{{16, 17, 15, 16, 18, 16, 15, 17}, 0},
                           {{14, 13, 15, 14, 14, 13, 14, 15}, 2},
                           {{14, 13, 15, 14, 14, 13, -1, -1}, 2},    // none in the last half hour
                           {{30, -1, -1, 25, -1, 31, -1, 22}, 2},    // typed zeros
                           {{55, -1, -1, -1, 58, -1, -1, -1}, 2}}) { // counts of whole hours
        Site site(kFederal2003);
        CountQuarters(site.north.pedVolumes, 8 * kHour, std::vector(8, 60));
        for (Time begin = 8 * kHour; const int gaps : at.gaps) {
            if (gaps >= 0)
                site.north.gaps1.Add(std::make_shared<Gap>(begin, begin + kQuarterHour, gaps),
                                     true);
            begin += kQuarterHour;
        }
        EXPECT_EQ(site.Evaluated().warrant4->fourHourCount, at.hours);
    }
}

TEST(Warrant4, Since2009TakesAnyFourHoursThatDontOverlap) {
    for (const Time begin : {7 * kHour, 7 * kHour + 1800, 7 * kHour + 900}) {
        Site site;
        for (const auto& [list, volume] : {std::pair{&site.east.vehicleVolumes, 125},
                                           {&site.east.pedVolumes, 88}}) // 352 of 348.5
            CountQuarters(*list, begin, std::vector(16, volume));
        const PedestrianFourHourCriterion& part =
            site.Evaluated().pedestrianWarrant->GetFourHourPart();
        EXPECT_TRUE(part.met);
        EXPECT_THAT(part.metHours,
                    ElementsAre(HourPoint{begin, 500, 352}, HourPoint{begin + kHour, 500, 352},
                                HourPoint{begin + 2 * kHour, 500, 352},
                                HourPoint{begin + 3 * kHour, 500, 352}));
        EXPECT_THAT(part.unmetHours, IsEmpty());
    }
}

TEST(Warrant4, Since2009FollowsTwoCurves) {
    Site site;
    site.Traffic(8, 4, 500, 10); // the curve: 93.75 - 501.25 + 756 = 348.5
    CountHours(site.east.pedVolumes, 8, 4, 200);
    CountHours(site.west.pedVolumes, 8, 3, 149);
    CountHours(site.west.pedVolumes, 11, 1, 148);
    PedestrianWarrant& warrant = *site.Evaluated().pedestrianWarrant;
    EXPECT_EQ(warrant.GetHoursMet(), 3);
    EXPECT_FALSE(warrant.met);
    site.east.speedLimit.Set(40); // 70 % here, though not yet for warrant 1
    EXPECT_EQ(site.Evaluated().warrant1->volumeFactor, 1);
    EXPECT_TRUE(warrant.IsFourHourMet() && warrant.IsPeakHourMet());
    EXPECT_EQ(warrant.GetActiveCurve().title, "Warrant 4, Pedestrian Peak Hour (70% Factor)");
    EXPECT_THAT(warrant.GetPeakHourPart().peakHours, ElementsAre(HourPoint{8 * kHour, 500, 349}));
}

TEST(Warrant4, Since2009OnePeakHourIsEnough) {
    for (const auto& [pedestrians, met] : {std::pair{274, false}, {275, true}}) {
        Site site;
        site.Traffic(8, 1, 400, 10); // the curve: 650
        CountHours(site.east.pedVolumes, 8, 1, 560);
        site.Traffic(17, 1, 1000, 10); // 310 - 1059 + 1024 = 275
        CountHours(site.west.pedVolumes, 17, 1, pedestrians);
        PedestrianWarrant& warrant = *site.Evaluated().pedestrianWarrant;
        EXPECT_EQ(warrant.met, met);
        EXPECT_EQ(warrant.GetHoursMet(), met ? 1 : 2); // of the peak hour, or of the four hours
        EXPECT_EQ(warrant.GetPeakHourPart().peakHours.front().time, met ? 17 * kHour : 8 * kHour);
    }
}

TEST(Verdict, NeedsAMajorStreet) {
    for (const bool marked : {true, false}) {
        Site site;
        site.Traffic(7, 8, 900, 333);
        site.north.acceptablePlatooning.Set(0);
        site.east.major.Set(marked);
        site.west.major.Set(0);
        site.Evaluated();
        for (const Warrant warrant : {Warrant::Two, Warrant::Six, Warrant::AllWayStop}) {
            EXPECT_STREQ(site.rules->VerdictOn(*site.at, warrant), marked ? "Met" : "N/A");
            EXPECT_EQ(site.rules->IsMet(warrant), marked);
        }
        EXPECT_STREQ(site.rules->VerdictOn(*site.at, Warrant::Seven), marked ? "Not Met" : "N/A");
    }
}

TEST(Warrants5And6, ANearCoordinatedSignalRulesThemOut) {
    Site site;
    site.at->siteInfo.remMeasConsidered.Set(1);
    site.at->siteInfo.newSignalRestrictTraffic.Set(1);
    site.at->studentInfo.studentPeds.Set(20);
    site.at->studentInfo.studentXingInterval.Set(30);
    site.at->studentInfo.intervalGaps.Set(29);
    site.north.acceptablePlatooning.Set(0);
    site.east.adjCoordSignal.Set(1);
    for (const auto& [feet, school, coordination] : {std::tuple{299, false, false},
                                                     {300, true, false},
                                                     {999, true, false},
                                                     {1000, true, true}}) {
        site.east.adjIntDist.Set(feet);
        EXPECT_EQ(std::pair(site.Evaluated().warrant5->met, site.rules->warrant6->met),
                  std::pair(school, coordination))
            << feet;
    }
    site.at->studentInfo.intervalGaps.Set(30);
    site.north.acceptablePlatooning.Set(BoolProperty::kUnset);
    EXPECT_FALSE(site.Evaluated().warrant5->met || site.rules->warrant6->met);
    EXPECT_EQ(site.rules->warrant6->errorText.value, "Unknown bool value");
}

TEST(Warrant7, NeedsFiveCrashesAndVehiclesOrPedestrians) {
    Site site;
    site.at->siteInfo.failReduceCrashes.Set(1);
    site.at->siteInfo.accidents.Set(5);
    site.Traffic(6, 7, 400, 120);
    CountHours(site.south.pedVolumes, 0, 7, 80);
    EXPECT_FALSE(site.Evaluated().warrant7->met);
    CountHours(site.north.pedVolumes, 20, 1, 80);
    EXPECT_TRUE(site.Evaluated().warrant7->met && !site.rules->warrant7->volumeMet);
    site.Traffic(14, 1, 400, 120);
    site.at->siteInfo.accidents.Set(4);
    EXPECT_TRUE(site.Evaluated().warrant7->volumeMet && !site.rules->warrant7->met);
}

TEST(Warrant8, ProjectsFiveYearsAndKeepsTheLanes) {
    Site site;
    site.Traffic(7, 8, 790, 140);
    site.at->siteInfo.yearlyTotalGrowthFactor.Set(2);
    site.at->siteInfo.projectedTimeInYears.Set(3);
    site.east.leftLanes.Set(1);
    site.north.leftLanes.Set(1);
    site.north.tYearlyGrowthPct.Set(7.3); // 140 x 1.073^5 = 199.1, one short of two lanes' 200
    RoadwayNetworkCriterion& criterion = *site.Evaluated().warrant8;
    EXPECT_NEAR(criterion.projectedPeakEnteringVolume, 1008.15, 0.01);
    EXPECT_TRUE(criterion.warrant1Projected); // by both conditions at 80 %
    site.east.tYearlyGrowthPct.Set(-3);       // 693 x 0.97^5 + 97 = 692, below their 720
    EXPECT_FALSE(site.Evaluated().warrant8->met);
    site.north.tYearlyGrowthPct.Set(7.4);
    EXPECT_TRUE(site.Evaluated().warrant8->conditionAMet);

    CountHours(site.east.weekendVehicleVolumes, 10, 5, 943);
    EXPECT_TRUE(site.Evaluated().warrant8->conditionBMet);
    EXPECT_THAT(criterion.weekendHourVolumes, IsEmpty());
}

// Of 16 x 12 x 1.1^5 = 309.2 vehicles an hour, where the curve asks for 306.6
TEST(Warrant8, ProjectedQuarterHoursLoseNoVehicles) {
    Site site;
    CountHours(site.east.vehicleVolumes, 7, 4, 405);
    for (const int32_t movement : {kLeft, kThrough, kThrough, kRight})
        CountQuarters(site.north.vehicleVolumes, 7 * kHour, std::vector(16, 12), movement);
    site.north.lYearlyGrowthPct.Set(10);
    site.north.tYearlyGrowthPct.Set(10);
    site.north.rYearlyGrowthPct.Set(10);
    EXPECT_TRUE(site.Evaluated().warrant8->warrant2Projected);
}

TEST(Warrant8, WithoutGrowthSaysOfWarrant1WhatThatSays) {
    struct Case {
        int through, speed, excluded;
        bool met;
    };
    for (const Case& at : {Case{40, 41, 0, true}, // 60 with those that turn left, of 53
                           {40, 40, 0, false},    // of 75
                           {60, 40, 0, true},
                           {60, 40, kLeft, false}}) {
        Site site;
        site.Traffic(7, 8, 980, at.through);
        CountHours(site.north.vehicleVolumes, 7, 8, 20, kLeft);
        site.west.speedLimit.Set(at.speed);
        site.north.includedMovements.Set(63 - at.excluded);
        site.Evaluated();
        EXPECT_EQ(std::pair(site.rules->warrant1->met, site.rules->warrant8->warrant1Projected),
                  std::pair(at.met, at.met))
            << at.through << " at " << at.speed << " mph";
    }
}

TEST(Warrant9, TestsTheBusiestHourWithATrain) {
    Site site;
    const auto status = [&] { return site.Evaluated().warrant9->statusText; };
    EXPECT_EQ(status(), "No approach with a railroad grade crossing");
    site.north.crossingRailMovements.Set(kThrough);
    const int32_t lanes = site.north.thruLanes.value;
    site.north.thruLanes.Set(0);
    EXPECT_EQ(status(), "No approach lanes with a railroad grade crossing");
    site.north.thruLanes.Set(lanes);
    EXPECT_EQ(status(), "No rail traffic");
    site.Traffic(7, 1, 150, 19);
    site.Traffic(17, 1, 900, 19);
    CountQuarters(site.north.trainVolumes, 7 * kHour, {7});
    site.north.trackDistance.Set(69);
    site.north.trucksPercentage.Set(22.5);
    site.north.busesPercentage.Set(5); // 1.18 x 3.28 x 1.255 = 4.857; x 19 = 92.3 against 97.5
    EXPECT_EQ(status(),
              "The warrant is not met at 7:00 with minor-street volume adjustment factor 4.857");
    EXPECT_THAT(site.rules->warrant9->unmetHours, ElementsAre(HourPoint{7 * kHour, 150, 92}));
    site.north.unknownTrainArrivalTimes.Set(1);
    EXPECT_THAT(status(), StartsWith("The warrant is met at 17:00"));
    site.north.trackDistance.Set(141);
    EXPECT_THAT(status(), HasSubstr("more than 140 feet"));
}

TEST(AllWayStop, SpeedLowersBothThresholdsAndFourCrashesNeed80Percent) {
    Site site;
    site.Traffic(7, 8, 240, 125);
    CountHours(site.south.pedVolumes, 7, 8, 10);
    CountHours(site.north.bicycleVolumes, 7, 8, 5); // 125 + 20 + 10 + 5 = 160
    site.at->siteInfo.accidents.Set(4);
    MultiwayStopCriterion& stop = *site.Evaluated().awscWarrant;
    site.north.delays.Add(std::make_shared<Delay>(7 * kHour, 15 * kHour, 0.08), true);
    site.Evaluated();
    EXPECT_FALSE(stop.met); // 0.07 minutes a vehicle in each hour, though 0.55 in all
    site.north.delays.Add(std::make_shared<Delay>(7 * kHour, 8 * kHour, 0.6), true);
    site.Evaluated();
    EXPECT_TRUE(stop.met && stop.combinationMet && !stop.volumesMet && !stop.signalWarrantMet);
    site.east.pct85Speed.Set(41);
    site.Evaluated();
    EXPECT_TRUE(stop.volumesMet && !stop.combinationMet);
    EXPECT_THAT(stop.qualifyingHours, SizeIs(8));
}

TEST(AllWayStop, AsksForTheSignalWarrantsOfItsStandard) {
    for (const int32_t mode : {kFederal2009, kCalifornia2012})
        for (const auto& [pedestrians, met] : {std::pair{274, false}, {275, true}}) {
            Site site(mode);
            site.Traffic(17, 1, 1000, 10);
            CountHours(site.west.pedVolumes, 17, 1, pedestrians);
            EXPECT_EQ(site.Evaluated().awscWarrant->signalWarrantMet, met) << mode;
        }
}

// From 7:30 on there are 300 vehicles an hour, from 7:00 on 80 % of them.
TEST(AllWayStop, ListsTheHoursThatItCounts) {
    Site site;
    CountQuarters(site.east.vehicleVolumes, 7 * kHour, {60, 60, 70, 80, 80, 80, 80, 80});
    CountQuarters(site.north.vehicleVolumes, 7 * kHour, std::vector(8, 50));
    const MultiwayStopCriterion& stop = *site.Evaluated().awscWarrant;
    EXPECT_EQ(stop.GetHoursMet(), 2);
    EXPECT_THAT(stop.qualifyingHours, ElementsAre(7 * kHour, 8 * kHour));
}

// From 12:30 to 13:30 somebody has measured how long 188 northbound vehicles wait; 20 come from the
// other side.
TEST(AllWayStop, DelayIsThatOfTheApproachesWhereItWasMeasured) {
    for (const auto& [minutes, southMeasured, met] : {std::tuple{0.52, false, true},
                                                      {0.48, false, false},
                                                      {0.52, true, false}}) { // nobody waits there
        Site site;
        for (const auto& [approach, volume] :
             {std::pair{&site.east, 80}, {&site.north, 47}, {&site.south, 5}})
            CountQuarters(approach->vehicleVolumes, 7 * kHour, std::vector(32, volume));
        site.north.delays.Add(
            std::make_shared<Delay>(12 * kHour + 1800, 13 * kHour + 1800, minutes), true);
        if (southMeasured)
            site.south.delays.Add(std::make_shared<Delay>(12 * kHour, 14 * kHour, 0), true);
        EXPECT_EQ(site.Evaluated().awscWarrant->volumesMet, met) << minutes;
    }
}

TEST(BicycleWarrant, IsCaliforniasAlone) {
    for (const auto& [major, met] : {std::pair{879, false}, {880, true}}) {
        Site site(kCalifornia2012);
        site.Traffic(8, 1, major, 100);
        CountHours(site.south.bicycleVolumes, 8, 1, 50);
        site.at->siteInfo.bicycleCollusion.Set(2);
        EXPECT_EQ(site.Evaluated().IsMet(Warrant::Bicycle), met);
    }
    for (const auto& [mode, warrants] : {std::pair{0, 8}, {1, 8}, {2, 11}, {3, 10}}) {
        Site site(mode);
        int evaluated = 0;
        const Subscription steps = site.rules->changed.Subscribe([&] { ++evaluated; });
        site.at->includeWarrant4.Set(0);
        site.rules->EvaluateIncluded(site.at.get());
        EXPECT_EQ(evaluated, warrants - 1);
    }
}
