#include "BicycleCalc.h"
#include "PedCalc.h"
#include "PonSignalUnit.h"
#include "PonTWSCPedestrians.h"
#include "Town.h"

namespace {

struct Sidewalks : testing::Test, Town {
    Sidewalks() { LayBehindSignal(*this, OT_SIGNAL); }
    const TSignalized* Drawn() { return static_cast<const TSignalized*>(net.Drawn().Node(1)); }
};

} // namespace

// The manual's example: a cycle of 80 s, 11 s to walk in either direction, a crosswalk 28 ft by 16
// ft, a corner of 16 ft by 16 ft.
TEST_F(Sidewalks, PublishedCrosswalkInFeetAndMetres) {
    Change([&] {
        for (const int phase : {2, 4, 6, 8}) Node().Plan()->GetCPhaseObject(phase)->mWalkTime = 70;
        ForEachApproach(Node(), [](TCApproach& leg) { leg.mCrosswalkControlType = ccPretimed; });
        TCApproach &crossed = Leg(NB), &next = Leg(WB);
        crossed.mHCM6thCrosswalkWidthInFeet = 280;
        crossed.mHCM6thCrosswalkWidthChangedByUser = true;
        crossed.mCrosswalkWidth = crossed.mCrosswalkRightCornerSizeA =
            crossed.mCrosswalkRightCornerSizeB = 160;
        crossed.mCrosswalkRightCornerRadius = 150;
        crossed.mCrosswalkLeftCornerLeavingPedFlow = 530;
        crossed.mCrosswalkRightCornerLeavingPedFlow = 400;
        crossed.mCrosswalkRightCornerSidewalkPedFlow = 345;
        next.mCrosswalkLeftCornerLeavingPedFlow = 420;
        next.mCrosswalkRightCornerLeavingPedFlow = 525;
        crossed.mCrosswalkExitPermLTurnVehFlow = 42;
        crossed.mCrosswalkExitPermRTurnVehFlow = 38;
        crossed.mCrosswalkEnterRTORVehFlow = 30;
        crossed.mCrosswalkRTIslandsNumber = 1;
        crossed.m85thPercentileSpeed = 35;
    });
    for (const bool metric : {false, true}) {
        if (metric) net.convertUnits(true);
        SIM_HCM6thPed calculator;
        ASSERT_TRUE(calculator.CalculateHCM6thPed(Drawn()));
        const HCM6th_SIM_Crosswalk& crosswalk = calculator.mCrosswalks[NB];
        const double squareFeet = metric ? 10.764 : 1;
        // (16610 - 5 x 542.3) / (4 x 49.33)
        EXPECT_NEAR(crosswalk.mRightCorner.mCornerCirculationAreaPerPed * squareFeet, 70.4, 0.2);
        EXPECT_EQ(crosswalk.mRightCorner.mCornerQualityOfService, 'A');
        EXPECT_EQ(calculator.mCrosswalks[WB].mLeftCorner, &crosswalk.mRightCorner);
        // (4928 - 1137.8) / (140.3 + 102.2)
        EXPECT_NEAR(crosswalk.mPedCirculationArea * squareFeet, 15.65, 0.05);
        EXPECT_EQ(crosswalk.mPedCirculationAreaCode, 'D');
        EXPECT_NEAR(crosswalk.mPedestrianDelay, 29.76, 0.01);
        EXPECT_EQ(crosswalk.mPedestrianComplianceCode, "Fair");
        EXPECT_EQ(OverridableValue(crosswalk.mCrossVehLanesNumber), 3);
        // 65 vehicles arrive and 75 leave: 0.5997 + 1.1978 + 0.1024 + 0.1631 + 0.0531 + 0.1361
        EXPECT_NEAR(crosswalk.mPedestrianCrosswalkScore, 2.2522, 0.0002);
        EXPECT_EQ(crosswalk.mPedestrianCrosswalkLOS, 'B');
    }
}

TEST_F(Sidewalks, ACrowdedCornerHasNoRoom) {
    Leg(NB).mCrosswalkRightCornerSizeA = Leg(NB).mCrosswalkRightCornerSizeB = 50;
    Leg(NB).mCrosswalkRightCornerLeavingPedFlow = 5000;
    SIM_HCM6thPed calculator;
    ASSERT_TRUE(calculator.CalculateHCM6thPed(Drawn()));
    EXPECT_EQ(calculator.mCrosswalks[NB].mRightCorner.mCornerCirculationAreaPerPed, 0);
    EXPECT_EQ(calculator.mCrosswalks[NB].mRightCorner.mCornerQualityOfService, 'F');
}

TEST_F(Sidewalks, DefaultsAndAClosedCrosswalk) {
    Node().mCrosswalkElderlyPedPercent = 21;
    Node().mCrosswalkUpgradeSlopePercent = 10;
    Leg(NB).mCrosswalkControlType = ccNoSignal;
    Leg(WB).SetApproachFlag(AF_CROSSWALK_IS_CLOSED, true);
    SIM_HCM2010Ped calculator;
    EXPECT_FALSE(calculator.CalculateHCM2010Ped(Drawn()));
    EXPECT_EQ(OverridableRaw(calculator.mPedSpeed), 30);
    EXPECT_EQ(calculator.mCrosswalks[NB].mCrosswalkPhase,
              Group(EB, LN_THRU).PhaseId(SIM_PROTECTED, 0));
    EXPECT_EQ(calculator.mCrosswalks[NB].mEffectiveWalkTime, 450 - Group(EB, LN_THRU).GetYelRed());
    EXPECT_EQ(calculator.mCrosswalks[EB].mPedestrianDelay, 40);
    EXPECT_EQ(calculator.mCrosswalks[SB].mPedestrianComplianceCode, "-");
    EXPECT_EQ(OverridableRaw(calculator.mCrosswalks[NB].mCrosswalkLength),
              Drawn()->GetLink(NB)->GetStopBarLength());
    EXPECT_LE(Leg(NB).mHCM6thCrosswalkWidthInFeet, 0);

    const int before = Drawn()->GetLink(NB)->GetStopBarLength();
    Change([&] { Group(NB, LN_THRU).SetData(4, IT_LANE_GROUP_LANES); });
    calculator.CalculateHCM2010Ped(Drawn());
    EXPECT_GT(OverridableRaw(calculator.mCrosswalks[NB].mCrosswalkLength), before);
}

TEST_F(Sidewalks, EditsAreStoredInUsUnitsAndCanBeUndone) {
    net.convertUnits(true);
    SIM_HCM6thPed walkers;
    SIM_HCM6thBicycle cyclists;
    ASSERT_TRUE(walkers.ReadPedParameters(Drawn()) && cyclists.ReadBikeParameters(Drawn()));
    walkers.mPedSpeed = MakeOverridden(107);
    walkers.mCrosswalks[NB].mCrosswalkIsClosed = true;
    walkers.mCrosswalks[NB].mCrosswalkWidth = 305;
    walkers.mCrosswalks[NB].mVeh85thPercentileSpeed = MakeOverridden(80);
    cyclists.mBicycleLanes[EB].mStripedParkingWidth = 244;
    NetTrans trans(net);
    walkers.WritePedParameters(&Node());
    walkers.WriteCrosswalkParameters(Drawn(), NB);
    cyclists.WriteBikeLaneParameters(Drawn()->GetLink(EB));
    trans.end();
    const auto stored = [&] {
        return std::vector<unsigned>{
            Node().mNodePedCrosswalkSpeed,    Leg(NB).GetApproachFlag(AF_CROSSWALK_IS_CLOSED),
            Leg(NB).mCrosswalkWidth,          Leg(NB).m85thPercentileSpeed,
            Leg(EB).mStripedParkingWidth,     Leg(NB).mCrosswalkRightCornerArea,
            Leg(NB).mCrosswalkVehLanesNumber, Leg(EB).mBicycleCrossStreetWidth};
    };
    EXPECT_THAT(stored(), testing::ElementsAre(35, 1, 100, 50, 80, 0, 0, 0));
    net.undoMang.PerformUndo();
    EXPECT_THAT(stored(), testing::Each(0));
    walkers.mCrosswalks[NB].mRTIslandsNumber = 256;
    EXPECT_THROW(walkers.WriteCrosswalkParameters(Drawn(), NB), RangeError);
}

TEST_F(Sidewalks, RoundMetricSpeedsComeBackAsTheyWereEntered) {
    net.convertUnits(true);
    for (const unsigned speed : {30u, 50u, 65u, 70u}) {
        SIM_HCM6thPed walkers;
        ASSERT_TRUE(walkers.ReadPedParameters(Drawn()));
        walkers.mCrosswalks[NB].mVeh85thPercentileSpeed = MakeOverridden(speed);
        NetTrans trans(net);
        walkers.WriteCrosswalkParameters(Drawn(), NB);
        trans.end();
        ASSERT_TRUE(walkers.ReadPedParameters(Drawn()));
        EXPECT_EQ(OverridableValue(walkers.mCrosswalks[NB].mVeh85thPercentileSpeed), speed);
    }
}

TEST_F(Sidewalks, BicyclesOfBothEditions) {
    TCApproach& leg = Leg(EB);
    leg.mBicycleFlowRate = 120;
    leg.mBicycleLaneWidth = 50;
    leg.mBicyclePavedShoulderWidth = 35;
    leg.mStripedParkingWidth = 70;
    leg.mBicycleCrossStreetWidth = 700;
    leg.SetApproachFlag(AF_CURBE_IS_PRESENT, true);
    const auto laneOf = [&](auto calculator, bool parked) {
        leg.SetApproachFlag(AF_BIKE_VEHICLE_PARKED, parked);
        EXPECT_TRUE(calculator.ReadBikeParameters(Drawn()) && calculator.Calculate(Drawn()));
        return calculator.mBicycleLanes[EB];
    };
    const auto score = [](double width) {
        return 4.1324 + 0.0153 * 70 - 0.2144 * width + 0.0066 * 1400 / 8;
    };
    EXPECT_NEAR(laneOf(HCM2010_SIM_Bicycle(), true).mBicycleLOSScore, score(17), 1e-5);
    EXPECT_NEAR(laneOf(HCM2010_SIM_Bicycle(), false).mBicycleLOSScore, score(19), 1e-5);
    EXPECT_NEAR(laneOf(SIM_HCM6thBicycle(), true).mBicycleLOSScore, score(19), 1e-5);
    EXPECT_NEAR(laneOf(SIM_HCM6thBicycle(), false).mBicycleLOSScore, score(26), 1e-5);

    const HCM2010_SIM_BicycleLane lane = laneOf(HCM2010_SIM_Bicycle(), true);
    ASSERT_EQ(lane.mBicycleEffGreenTime, 410);
    EXPECT_EQ(lane.mBicycleLaneCapacity, 1025);
    EXPECT_NEAR(lane.mBicycleDelay, 10.113, 0.001); // 40 x 0.4875^2 / (1 - 120 / 2000)
    EXPECT_EQ(lane.mBicycleCompliance + lane.mBicycleLOS, "FairC");
    leg.mBicycleLaneWidth = 250; // the best of streets, below every bound
    EXPECT_LT(laneOf(SIM_HCM6thBicycle(), false).mBicycleLOSScore, 0);
    EXPECT_EQ(laneOf(SIM_HCM6thBicycle(), false).mBicycleLOS, "A");
}

// Nobody drives, so both streets have their minimum green of 16 s, and 4 s to clear.
TEST_F(Sidewalks, CyclistsWaitForAnActuatedSignalsAverageCycle) {
    for (const int longest : {35, 70}) {
        Change([&] {
            ForEachLaneGroup(Node(), [](TCLaneGroup& group) { group.mLaneGroupVolume = 0; });
            build.Timing(1, ACTUATED_CONTROLLER_TYPE, 0,
                         {{2, longest}, {4, longest}, {6, longest}, {8, longest}});
            for (const int phase : {2, 4, 6, 8}) {
                Node().Plan()->GetCPhaseObject(phase)->mPhaseRecall = MIN_RECALL;
                Node().Plan()->GetCPhaseObject(phase)->mPhaseMinGreen = 160;
            }
        });
        Leg(EB).mBicycleFlowRate = 100;
        SIM_HCM6thBicycle cyclists;
        ASSERT_TRUE(cyclists.ReadBikeParameters(Drawn()) && cyclists.Calculate(Drawn()));
        EXPECT_EQ(cyclists.mBicycleLanes[EB].mBicycleLaneCapacity, 800)
            << longest; // 2000 x 16 / 40
        // 20 x 0.6^2 / (1 - 100 / 2000)
        EXPECT_NEAR(cyclists.mBicycleLanes[EB].mBicycleDelay, 7.579, 0.001) << longest;
    }
}

// At a T both crosswalks over the main street walk with the side street's green, whichever side
// that is on, and cyclists on the main street pass the side street's width.
TEST(TeeSidewalks, CrossWithWhoeverDoesNotDriveOverThem) {
    const struct {
        const char* name;
        NetworkBuilder::Movement left, right;
        const char* leftTurn;
    } sideStreets[] = {{"left turns with a green of their own", {1, 100}, {1, 100}, "Split"},
                       {"permitted left turns", {1, 100}, {1, 100}, "Perm"},
                       {"permitted left turns in the only lane", {1, 100}, {0, 100, true}, "Perm"},
                       {"right turns alone", {}, {1, 100}, nullptr}};
    for (const int stem : {NB, SB})
        for (const auto& side : sideStreets) {
            SCOPED_TRACE(std::string(stem == NB ? "from the south, " : "from the north, ") +
                         side.name);
            Town town;
            town.Change([&] {
                town.build.Signal(1, 0, 0);
                town.Tee(stem);
                for (const char* leg : {"EB", "WB"})
                    town.build.Leg(1, leg, {0, 0}, {2, 500}, {0, 0});
                town.build.Leg(1, stem == NB ? "NB" : "SB", side.left, {}, side.right);
            });
            if (side.leftTurn)
                town.Change([&] {
                    static_cast<TSSignal&>(town.Node())
                        .SetLaneGroupTurnType(stem, LN_LEFT_TURN, side.leftTurn);
                });
            const auto& drawn = static_cast<const TSignalized&>(*town.net.Drawn().Node(1));
            const auto phaseAcross = [&](int leg) {
                return SIM_HCM6thPed::CalculateCrosswalkPhase(&drawn, leg);
            };
            const TSLaneGroup& turn =
                town.Group(stem, side.leftTurn ? LN_LEFT_TURN : LN_RIGHT_TURN);
            const int ofStem =
                std::max(turn.PhaseId(SIM_PROTECTED, 0), turn.PhaseId(SIM_PERMITTED, 0));
            ASSERT_GT(ofStem, 0);
            EXPECT_EQ(phaseAcross(EB), ofStem);
            EXPECT_EQ(phaseAcross(WB), ofStem);
            EXPECT_EQ(phaseAcross(stem),
                      town.Group(stem == NB ? EB : WB, LN_THRU).PhaseId(SIM_PROTECTED, 0));
            for (const int leg : {EB, WB})
                EXPECT_EQ(SIM_HCM6thBicycle::GetCrossStreetWidth(&drawn, leg),
                          drawn.GetLink(stem)->GetStopBarLength());
            for (const int leg : {EB, WB, stem})
                EXPECT_EQ(drawn.GetLink(leg)->mLinkPedestrianPhase, phaseAcross(leg))
                    << "the simulation's, across " << leg;
        }
}

TEST_F(Sidewalks, CrossBesideAOneWayStreetWithThoseWhoComeFromItsOtherEnd) {
    const int before = SIM_HCM6thPed::CalculateCrosswalkPhase(Drawn(), WB);
    const int southbound = Group(SB, LN_THRU).PhaseId(SIM_PROTECTED, 0);
    Change([&] {
        ForEachLaneGroup(Leg(NB), [](TCLaneGroup& group) {
            group.mLaneGroupLanesNumber = group.mLaneGroupVolume = 0;
            group.mIsSharedBySettings = false;
        });
    });
    EXPECT_NE(before, southbound);
    EXPECT_EQ(SIM_HCM6thPed::CalculateCrosswalkPhase(Drawn(), WB), southbound);
}

TEST_F(Sidewalks, AnEntryBesideItDoesNotFixThePhase) {
    SIM_HCM6thPed walkers;
    ASSERT_TRUE(walkers.ReadPedParameters(Drawn()));
    const int phase = walkers.mCrosswalks[NB].mCrosswalkPhase;
    walkers.mCrosswalks[NB].mCrosswalkWidth = 100;
    Change([&] { walkers.WriteCrosswalkParameters(Drawn(), NB); });
    EXPECT_EQ(Leg(NB).mCrosswalkPhase, 0);
    walkers.mCrosswalks[NB].mCrosswalkPhase = phase + 1;
    Change([&] { walkers.WriteCrosswalkParameters(Drawn(), NB); });
    EXPECT_EQ(Leg(NB).mCrosswalkPhase, phase + 1);
}

TEST(TwoWayStopCrosswalk, KeepsItsLengthsAtAnExtremeElevation) {
    Town town;
    LayPublishedTee(town, 240, 160);
    const auto lengths = [&] {
        std::vector<int> all;
        for (const int leg : {EB, WB, NB})
            for (const TWSCCrosswalk crosswalk : {TWSCCrosswalk::Main, TWSCCrosswalk::Additional})
                all.push_back(
                    TWSCPedestrians(town.Leg(leg), kHcm6th).GetCrossWalkLength(crosswalk));
        return all;
    };
    const std::vector<int> onTheFlat = lengths();
    for (const int elevation : {100, kWorldLimit}) {
        SCOPED_TRACE(elevation);
        town.Change([&] { town.Node().SetNodeData(elevation, itElevation); });
        EXPECT_EQ(lengths(), onTheFlat);
        EXPECT_NO_THROW(town.Node().PerformTWSCPedestrianAnalysis(kHcm6th));
    }
}

// The westbound left turns' lane of 12 feet takes its room out of the median.
TEST(TwoWayStopCrosswalk, HasARefugeInWhatTurnLanesLeaveOfTheMedian) {
    for (const bool metric : {false, true})
        for (const auto& [width, refuge] :
             {std::pair{0, false}, {6, false}, {12, false}, {16, false}, {18, true}, {24, true}}) {
            SCOPED_TRACE(std::to_string(width) + (metric ? " feet, metric" : " feet"));
            Town town;
            LayPublishedTee(town, 240, 160);
            town.Change([&] { town.Leg(WB).FMedianWidth = MakeOverridden(width); });
            if (metric) town.net.convertUnits(true);
            for (const HcmEdition& edition : {kHcm2010, kHcm6th})
                EXPECT_EQ(TWSCPedestrians(town.Leg(WB), edition).GetMedianPresent(), refuge);
        }
}
