#include "StopAnalysis.h"
#include "Town.h"

using testing::ElementsAre;

namespace {

constexpr int SE = 7;

template <class E> struct StopControl : testing::Test {
    Town town;
    StopAnalysis<E> Run() { return StopAnalysis<E>::Run(town.Node()); }
};
using Editions = testing::Types<Hcm2010, Hcm6th>;
TYPED_TEST_SUITE(StopControl, Editions);

} // namespace

TYPED_TEST(StopControl, PublishedTwoWayTeeInFeetAndMetres) {
    Town& town = this->town;
    LayPublishedTee(town, 240, 160);
    for (const bool metric : {false, true}) {
        if (metric) town.net.convertUnits(true);
        const auto record = this->Run().twoWay;
        ASSERT_TRUE(record);
        const auto text = [&](int leg, int movement, StopDataType type) {
            const auto* slot = TwoWayResults::GetCorrespondingApproach(leg, *record);
            return TwoWayResults::GetDataToBeDisplayedForCurrentLaneGroup(*slot, 0, town.Leg(leg),
                                                                          type, movement);
        };
        const HCM6thIntersectionInformationT& results = record->IntersectionInformation;
        EXPECT_NEAR(results.majorApproach2.movementLeft.delay_Movement, 8.3, 0.05);
        EXPECT_EQ(text(WB, LN_LEFT_TURN, sdtLevelOfService), "A");
        EXPECT_EQ(text(NB, LN_RIGHT_TURN, sdtDelay), "14.9");
        EXPECT_EQ(text(NB, LN_RIGHT_TURN, sdtLevelOfService), "B");
        EXPECT_EQ(double{results.controlDelay_intersection}, 4.1);
        EXPECT_EQ(int{results.minorApproach1.movementLeft.width}, 12);
        EXPECT_NEAR(results.vehicleLength, 25, 0.1);
        EXPECT_FALSE(TwoWayResults::GetCorrespondingApproach(SB, *record));
    }
}

// Oak Street meets Main Street from the west. Whether those who leave Main Street there take it or
// a ramp beside it, they turn to the same side.
TYPED_TEST(StopControl, TwoTurnsToOneSideAreOneBesideTheWayStraightOn) {
    const auto figures = [](bool hasRamp) {
        Town town;
        town.Change([&] {
            town.build.Stop(1, 0, 0);
            town.build.External(11, 0, -900);
            town.build.External(12, 0, 900);
            town.build.External(13, -900, 0);
            town.build.Street("Main Street", 30, {11, 1, 12});
            town.build.Street("Oak Street", 30, {13, 1});
            if (hasRamp) town.build.External(14, -700, 700);
            if (hasRamp) town.build.Street("Ramp", 30, {14, 1});
            town.build.Connect();
            town.Signs({EB, SE});
            town.build.Leg(1, "NB", {1, hasRamp ? 130 : 190}, {1, 410}, {});
            town.build.Leg(1, "SB", {}, {1, 340}, {0, hasRamp ? 50 : 120, true});
            town.build.Leg(1, "EB", {1, 60}, {}, {0, 45, true});
            if (!hasRamp) return;
            town.build.Leg(1, "SE", {}, {}, {}); // nobody comes from there
            town.Group(NB, LN_LEFT_TURN_2).mLaneGroupVolume = 60;
            town.Group(SB, LN_RIGHT_TURN_2).mLaneGroupVolume = 70;
        });
        const auto record = StopAnalysis<TypeParam>::Run(town.Node()).twoWay;
        std::vector<double> found;
        for (const int leg : {NB, SB, EB}) {
            const auto& results = *TwoWayResults::GetCorrespondingApproach(leg, *record);
            found.push_back(results.controlDelay_approach);
            found.push_back(
                TwoWayResults::MovementSlotOfLaneGroup(results, town.Leg(leg), LN_LEFT_TURN)
                    ._criticalHeadway);
        }
        return found;
    };
    EXPECT_NEAR(figures(true).back(), 6.4, 0.05);
    EXPECT_EQ(figures(true), figures(false));
}

TYPED_TEST(StopControl, LaneGroupsKeepComputedHeadwaysAndTheUsersOwn) {
    Town& town = this->town;
    LayPublishedTee(town, 240, 160);
    const HcmEdition& edition = TypeParam::fields;
    const HcmEdition& other = TypeParam::is6th ? kHcm2010 : kHcm6th;
    TSLaneGroup &left = town.Group(NB, LN_LEFT_TURN), &idle = town.Group(NB, LN_U_TURN);
    for (TSLaneGroup* group : {&left, &idle}) {
        edition.followUpHeadway.seconds.set(*group, 2.75);
        group->*edition.followUpHeadway.byUser = true;
    }
    const double before = other.criticalHeadway.seconds.get(left);

    EXPECT_EQ(
        double{this->Run()
                   .twoWay->IntersectionInformation.minorApproach1.movementLeft._followUpHeadway},
        2.75);
    EXPECT_DOUBLE_EQ(edition.criticalHeadway.seconds.get(left), 7.1 + 0.1 - 0.7);
    // the engine never saw this movement
    EXPECT_EQ(edition.followUpHeadway.seconds.get(idle), 2.75);
    EXPECT_EQ(other.criticalHeadway.seconds.get(left), before);
}

TYPED_TEST(StopControl, RefusalsSayWhyAndHaveNoRecord) {
    Town& town = this->town;
    town.Change([&] {
        town.build.Stop(1, 0, 0);
        town.Crossroads();
        for (const char* leg : {"NB", "SB", "EB", "WB"})
            town.build.Leg(1, leg, {1, 30}, {2, 100}, {1, 20});
    });
    const std::string research = TypeParam::is6th ? "HCM 6th research does not support "
                                                  : "HCM 2010 research does not support ";
    const auto refusal = [&](std::initializer_list<int> stopped) {
        town.Signs(stopped);
        const auto analysis = this->Run();
        EXPECT_FALSE(analysis.twoWay || analysis.allWay);
        return analysis.refusal;
    };
    EXPECT_EQ(refusal({}), research + "the number of Free / Stop approaches.");
    EXPECT_EQ(refusal({NB, SB, EB}), research + "the number of Free / Stop approaches.");
    EXPECT_EQ(refusal({NB, SB}),
              research + (TypeParam::is6th
                              ? "more than three lanes on the minor street approach."
                              : "more than three lanes on the minor-street approach."));
    EXPECT_NE(refusal({NB, SB, EB, WB}), ""); // the engine's: four lanes
    ForEachApproach(town.Node(), [](TCApproach& leg) { leg.mApproachUnsigType = UNSIGNAL_YIELD; });
    EXPECT_EQ(this->Run().refusal, research + "yield signs.");
    EXPECT_EQ(StopAnalysis<TypeParam>::Run(town.Node(11)).refusal,
              "Intersection is not unsignalized.");
}

TYPED_TEST(StopControl, PublishedAllWayTee) {
    LayPublishedAllWayTee(this->town, 95, 2);
    const auto record = this->Run().allWay;
    ASSERT_TRUE(record);
    const auto columns = [&](int leg, StopDataType type) {
        std::vector<std::string> texts;
        for (const int column : {0, 1, 2})
            texts.push_back(AllWaySupport::GetDataToBeDisplayedForCurrentLane(
                *AllWaySupport::GetCurrentApproach(leg, *record), column, type));
        return texts;
    };
    EXPECT_NEAR(AllWaySupport::GetCurrentApproach(EB, *record)->controlDelay_approach, 13.0, 0.21);
    EXPECT_NEAR(AllWaySupport::GetCurrentApproach(WB, *record)->controlDelay_approach, 13.5, 0.21);
    EXPECT_NEAR(record->IntersectionInformation.controlDelay_intersection, 12.8, 0.15);
    EXPECT_THAT(columns(EB, sdtLevelOfService), ElementsAre("", "B", ""));
    EXPECT_THAT(columns(SB, sdtDelay), ElementsAre("10.6", "", ""));
    EXPECT_THAT(columns(EB, sdtVolumeToCapacity), ElementsAre("N/A", "0.5", "N/A"));
}

TYPED_TEST(StopControl, OverHalfAnHourThePeakIsEvenedOut) {
    const auto delayAt = [](int peakHourFactor, bool allWay) {
        Town town;
        allWay ? LayPublishedAllWayTee(town, 100, 2) : LayPublishedTee(town, 240, 160);
        town.Change([&] { town.Traffic(peakHourFactor, 2); });
        town.net.mAnalysisPeriodMins = 30;
        const auto analysis = StopAnalysis<TypeParam>::Run(town.Node());
        return allWay ? double{analysis.allWay->IntersectionInformation.controlDelay_intersection}
                      : double{analysis.twoWay->IntersectionInformation.controlDelay_intersection};
    };
    for (const bool allWay : {false, true})
        EXPECT_EQ(delayAt(80, allWay), delayAt(100, allWay)) << allWay;
}

TYPED_TEST(StopControl, HeavyVehiclesOfEveryMovementSlowItsLane) {
    LayPublishedAllWayTee(this->town, 100, 6); // westbound: 300 straight on, 100 to the right
    this->town.Change([&] { this->town.Group(WB, LN_RIGHT_TURN).mHeavyVehicles = 30; });
    EXPECT_NEAR(AllWaySupport::GetCurrentApproach(WB, *this->Run().allWay)
                    ->lanesAtIntersection[0]
                    .proportionHeavyVehicles,
                (18 + 30) / 400.0, 1e-6);
}

TEST(TwoWayRecord, TheUpstreamSignalBelongsToItsLegAlsoAfterALegWithoutLanes) {
    Town town;
    LayBehindSignal(town, OT_UNSIG);
    town.Change([&] { town.build.Leg(1, "NB", {}, {}, {}); });
    std::unique_ptr<HCM6th_TWSC_IN> record;
    TwoWayHCM6thSupport::InitializeIntersectionData(&town.Node(), record);
    const auto& [eastbound, westbound] =
        std::tie(record->IntersectionInformation.approachesAtIntersection[0],
                 record->IntersectionInformation.approachesAtIntersection[1]);
    ASSERT_EQ(eastbound.recordName, "EB");
    EXPECT_TRUE(eastbound.isUpstreamSignalPresent && eastbound.doesUpstreamRefPhasePointToNode);
    EXPECT_EQ(double{eastbound.lengthOfUpstreamSignalSegment}, 250 + 80 + 350);
    EXPECT_EQ(double{eastbound.cycleLengthOfUpstreamSignal}, 80);
    EXPECT_EQ(double{eastbound.offsetCoordinatedUpstreamPhase}, 12);
    EXPECT_EQ(int{eastbound.numberOfVehiclesInPlatoon}, 16); // 700 a lane in 45 cycles
    EXPECT_TRUE(!westbound.isUpstreamSignalPresent && westbound.isDownstreamSignalPresent);
}

TEST(TwoWayTexts, SignsAndTheirNotes) {
    struct Case {
        std::function<std::string(bool&)> text;
        const char* expected;
        bool note;
    };
    using R = TwoWayResults;
    const Case cases[] = {
        {[](bool& n) { return R::PrefixSymbols_Capacity(n, false, 150, 120); }, "~ 120", true},
        {[](bool& n) { return R::PrefixSymbols_Capacity(n, true, 150, 120); }, "~ * 120", true},
        {[](bool& n) { return R::PrefixSymbols_Capacity(n, false, 120, 120); }, "120", false},
        {[](bool& n) { return R::PrefixSymbols_Capacity(n, false, 10, 0); }, "-", false},
        {[](bool& n) { return R::PrefixSymbols_Capacity(n, false, 10, -7); }, "+", true},
        {[](bool& n) { return R::PrefixSymbols_VCRatio(n, -2); }, "~", true},
        {[](bool& n) { return R::PrefixSymbols_VCRatio(n, 0); }, "0", false},
        {[](bool& n) { return R::PrefixSymbols_Delay(n, 312.5); }, "$ 312.5", false},
        {[](bool& n) { return R::PrefixSymbols_Delay(n, -1); }, "-", false},
        {[](bool& n) { return R::PrefixSymbols_LOS(n, "N"); }, "+", true},
        {[](bool& n) { return R::PrefixSymbols_QueueLength(n, -7); }, "", false},
        {[](bool& n) { return R::PrefixSymbols_QueueLength(n, 0.1 + 0.2); }, "0.3", false},
    };
    for (const Case& c : cases) {
        bool notes = false;
        EXPECT_EQ(c.text(notes), c.expected);
        EXPECT_EQ(notes, c.note) << c.expected;
    }
}

TEST(TwoWayTexts, TrafficWithoutCapacityHasNoFigures) {
    Town town;
    LayPublishedTee(town, 240, 160);
    HCM6thApproachInformationT lanes{};
    lanes.signControl = UNSIGNAL_STOP;
    for (const double code : {-1.0, -2.0}) { // nobody gets through, more come than get through
        lanes.delayMinorApproach_Lane[0] = lanes.volumeToCapacityRatio[0] = code;
        for (const StopDataType type : {sdtDelay, sdtVolumeToCapacity})
            EXPECT_EQ(TwoWayResults::GetDataToBeDisplayedForCurrentLaneGroup(lanes, 0, town.Leg(NB),
                                                                             type, LN_LEFT_TURN),
                      "-");
    }
}
