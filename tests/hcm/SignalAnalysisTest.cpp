#include "Hcm6thComponent.h"
#include "JsonText.h"
#include "modelHCM6th.h"
#include "NetworkGenerator.h"
#include "SignalFixture.h"
#include <gmock/gmock.h>

using testing::ElementsAre;

namespace {

constexpr int NB = 2, EB = 4, WB = 6, SB = 8;

// The manual's uniform and incremental delay at a fixed-time signal with a cycle of 100 s, over a
// quarter of an hour.
double DelayByHand(double volume, double satFlow, double green) {
    const double share = green / 100, capacity = satFlow * share, x = volume / capacity;
    return 50 * (1 - share) * (1 - share) / (1 - std::min(x, 1.0) * share) +
           225 * (x - 1 + std::sqrt((x - 1) * (x - 1) + 16 * x / capacity));
}

// A component that answers as it is told, for as long as it lives.
class ScriptedComponent {
public:
    explicit ScriptedComponent(std::function<std::string(std::string_view)> answer) {
        struct Component : _HCM6thInterface {
            std::function<std::string(std::string_view)> answer;
            std::string ComputeJSON(std::string_view request) override { return answer(request); }
        };
        CoHCM6thInterface::Register([answer] {
            auto component = std::make_unique<Component>();
            component->answer = answer;
            return component;
        });
    }
    ~ScriptedComponent() { CoHCM6thInterface::Register({}); }
};

template <class E> class SignalAnalysis : public testing::Test {};
using Editions = testing::Types<Hcm2010, Hcm6th>;
TYPED_TEST_SUITE(SignalAnalysis, Editions);

} // namespace

TYPED_TEST(SignalAnalysis, AFixedTimeSignalFollowsTheManualInFeetAndInMetres) {
    TestSignal signal;
    signal.Node().SetNodeData(1, itCBD);
    signal.Leg("NB").SetData(3, itGrade);
    signal.Leg("EB").SetData(-4, itGrade);
    signal.Group("NB", LN_THRU).SetData(8, itHeavyVehicles);
    signal.Group("NB", LN_THRU).SetData(88, itPhf);
    signal.Group("NB", LN_LEFT_TURN).SetData(9, itLaneWidth);
    signal.Group("EB", LN_THRU).SetData(14, itLaneWidth);
    signal.Group("EB", LN_THRU).SetData(-10, itLostAdjust);
    signal.Group("NB", LN_RIGHT_TURN).SetData(20, TypeParam::fields.rtorVolumeItem);

    const auto flow = [](double heavy, double grade) {
        if (!TypeParam::is6th) return 1900 * 0.9 / (1 + heavy / 100) * (1 - grade / 200);
        return 19 * 0.9 *
               (grade < 0 ? 100 - 0.79 * heavy - 2.07 * grade
                          : 100 - 0.78 * heavy - 0.31 * grade * grade);
    };
    const double rightTurn = TypeParam::is6th ? 1.18 : 1 / 0.85; // the document has two decimals
    const struct {
        int leg;
        DirectionEnum direction;
        double volume, satFlow, green;
    } movements[] = {
        {NB, LN_LEFT_TURN, 130, flow(2, 3) * 0.96 / 1.05, 13.5},
        {NB, LN_THRU, 807, flow(8, 3) * 2 * 0.95, 35.5},
        {NB, LN_RIGHT_TURN, 75, flow(2, 3) / rightTurn, 35.5},
        {SB, LN_LEFT_TURN, 85, flow(2, 0) / 1.05, 10.5},
        {SB, LN_THRU, 540, flow(2, 0) * 2 * 0.95, 32.5},
        {SB, LN_RIGHT_TURN, 70, flow(2, 0) / rightTurn, 32.5},
        {EB, LN_LEFT_TURN, 60, flow(2, -4) / 1.05, 8.5},
        {EB, LN_THRU, 310, flow(2, -4) * 1.04, 27.5},
        {EB, LN_RIGHT_TURN, 45, flow(2, -4) / rightTurn, 26.5},
        {WB, LN_LEFT_TURN, 75, flow(2, 0) / 1.05, 9.5},
        {WB, LN_THRU, 260, flow(2, 0), 27.5},
        {WB, LN_RIGHT_TURN, 110, flow(2, 0) / rightTurn, 27.5},
    };
    for (const bool metric : {false, true}) {
        if (metric) signal.net.convertUnits(true);
        const std::string before = signal.Bytes();
        const auto& results = signal.Results<TypeParam>();
        EXPECT_TRUE(signal.Bytes() == before);
        double delays = 0, volumes = 0;
        for (const auto& m : movements) {
            SCOPED_TRACE(&m - movements);
            const double delay = DelayByHand(m.volume, m.satFlow, m.green);
            EXPECT_NEAR(results.MovementVolumeToCapacity(m.leg, m.direction),
                        m.volume / (m.satFlow * m.green / 100), 0.0005);
            EXPECT_NEAR(results.MovementControlDelay(m.leg, m.direction), delay, 0.02);
            delays += delay * m.volume;
            volumes += m.volume;
        }
        EXPECT_NEAR(results.NodeDelay(), delays / volumes, 0.02);
        EXPECT_EQ(results.MovementLOS(NB, LN_LEFT_TURN), "E");
        EXPECT_EQ(results.Phase2Direction, "NB");
        EXPECT_EQ(results.AreaType, "CBD");
    }
}

TYPED_TEST(SignalAnalysis, AnActuatedSignalGivesTheSameInMetres) {
    TestSignal signal;
    signal.Node().SetNodeData(ACTUATED_CONTROLLER_TYPE, itControlType);
    signal.Leg("NB").SetData(150, itStorageLength);
    const auto inFeet = signal.Results<TypeParam>();
    EXPECT_EQ(inFeet.IntBayLengthN[1][5], 150);
    signal.net.convertUnits(true);
    const auto& inMetres = signal.Results<TypeParam>();

    EXPECT_LT(inFeet.CycleLength[1], 95);
    EXPECT_NEAR(inMetres.CycleLength[1], inFeet.CycleLength[1], 0.1);
    EXPECT_NEAR(inMetres.NodeDelay(), inFeet.NodeDelay(), 0.05);
    EXPECT_GT(inFeet.TimerGroupStorageRatio[1][5][1], 0.2);
    EXPECT_NEAR(inMetres.TimerGroupStorageRatio[1][5][1], inFeet.TimerGroupStorageRatio[1][5][1],
                0.01);
}

TYPED_TEST(SignalAnalysis, APhaseThatPedestriansRecallLastsAsLongAsTheyWalk) {
    TestSignal signal;
    signal.Node().SetNodeData(ACTUATED_CONTROLLER_TYPE, itControlType);
    const auto durationAsFar = [&] { return signal.Results<TypeParam>().TimerDuration[1][4]; };
    auto& phase = static_cast<TSPhase&>(signal.Phase(4));
    phase.mWalkTime = 70;
    phase.mFlashDontWalkTime = 130;
    for (const int traffic : {310, 1, 0}) {
        signal.Lanes("EB", {1, 60}, {1, traffic}, {1, 0});
        signal.Lanes("WB", {1, 75}, {1, traffic}, {1, 0});
        phase.SetPhaseData(PED_RECALL, itRecall);
        EXPECT_GE(durationAsFar(), 7 + 13 + 4.5 - 0.01) << traffic;
        phase.SetPhaseData(NO_RECALL, itRecall);
    }
    EXPECT_LT(durationAsFar(), 7);
}

// Such as one that a vehicle holds while it waits for its green.
TYPED_TEST(SignalAnalysis, ADetectorMayOnlyCall) {
    TestSignal signal;
    signal.Node().SetNodeData(ACTUATED_CONTROLLER_TYPE, itControlType);
    const float extending = signal.Results<TypeParam>().MovementControlDelay(EB, LN_LEFT_TURN);
    TCLaneGroup& left = signal.Group("EB", LN_LEFT_TURN);
    left.mLaneGroupDetects[0].mDetectorType = 1;
    left.AdjustLeadTrailDetectPositions();
    EXPECT_NEAR(signal.Results<TypeParam>().MovementControlDelay(EB, LN_LEFT_TURN), extending, 10);
    if (!TypeParam::is6th) return; // which refuses nobody without any
    left.mDetectsNumber = 0;
    left.AdjustLeadTrailDetectPositions();
    EXPECT_NEAR(signal.Results<TypeParam>().MovementControlDelay(EB, LN_LEFT_TURN), extending, 10);
}

TYPED_TEST(SignalAnalysis, TimersFollowThePhasing) {
    TestSignal signal;
    signal.Node().SetNodeData(ACT_COORDINATED_CONTROLLER_TYPE, itControlType);
    static_cast<TSPhase&>(signal.Phase(5)).SetPhaseData(1, itLagging);
    signal.Node().SetLaneGroupTurnType(SB, LN_LEFT_TURN, "pm+pt");
    signal.Node().SetLaneGroupTurnType(WB, LN_LEFT_TURN, "Perm");
    signal.Node().SetLaneGroupTurnType(EB, LN_RIGHT_TURN, "pm+ov");
    const auto& r = signal.Results<TypeParam>();

    EXPECT_THAT(
        r.TimerPhaseAssign[1],
        ElementsAre(ElementsAre(0, 0, 0, 0), ElementsAre(1, 1, 0, 0), ElementsAre(2, 0, 2, 12),
                    ElementsAre(0, 0, 0, 0), ElementsAre(4, 0, 4, 14), ElementsAre(6, 0, 6, 16),
                    ElementsAre(5, 5, 0, 0), ElementsAre(7, 7, 0, 0), ElementsAre(8, 3, 8, 18)));
    EXPECT_THAT(r.PhaseLeftModeN[1],
                ElementsAre("", "Pr/Pm", "--", "", "--", "Prot.", "--", "Prot.", "Perm."));
    EXPECT_EQ(r.PhaseSequenceN[1][1], "Lead");
    EXPECT_EQ(r.PhaseSequenceN[1][5], "Lag");
    // EB turns right while NB turns left
    EXPECT_THAT(r.PhaseProtRightN[1], ElementsAre(0, 0, 0, 0, 0, 1, 0, 0, 0));
    EXPECT_THAT(r.RefPhase, ElementsAre(2, 6));
    EXPECT_EQ(r.PhaseRecall2MaxN[1][2], 1);
    EXPECT_EQ(r.ActCoordCycleLength, 100);
    EXPECT_NEAR(r.CycleLength[1], 100, 0.1);
}

TYPED_TEST(SignalAnalysis, OneReferencePhaseGivesTheWholeCycleItsUse) {
    TestSignal signal;
    signal.Node().SetNodeData(ACT_COORDINATED_CONTROLLER_TYPE, itControlType);
    signal.Node().SetNodeData(206, itRefPhase);
    const float ofBoth = signal.Results<TypeParam>().NodeDelay();
    for (const int phase : {2, 6}) {
        signal.Node().SetNodeData(phase, itRefPhase);
        EXPECT_EQ(signal.Results<TypeParam>().NodeDelay(), ofBoth) << phase;
    }
}

// A left turn and a right turn in the only lane of the through movement wait as long as it does.
TYPED_TEST(SignalAnalysis, AMovementHasTheFiguresOfTheLaneGroupThatItTravelsIn) {
    TestSignal signal;
    signal.Node().SetLaneGroupTurnType(WB, LN_LEFT_TURN, "Perm");
    signal.Lanes("WB", {0, 75, true}, {1, 260}, {0, 110, true});
    const auto& r = signal.Results<TypeParam>();
    for (const DirectionEnum movement : {LN_LEFT_TURN, LN_THRU, LN_RIGHT_TURN}) {
        EXPECT_NEAR(r.MovementControlDelay(WB, movement), r.IntApproachDelay[1][8], 0.01);
        EXPECT_GT(r.MovementVolumeToCapacity(WB, movement), 0.5);
        EXPECT_EQ(r.MovementLOS(WB, movement), r.LOSByDelay(r.IntApproachDelay[1][8]));
    }
}

// A second turn to one side is analysed with the first; one lane for left and right turns is a
// through lane.
TEST(SignalAnalysis, NoMovementHasTheFiguresOfAnother) {
    SignalValues values;
    values.mColumnApproach[1] = {NB, LN_LEFT_TURN, LN_THRU, LN_NONE, LN_LEFT_TURN_2};
    values.mColumnApproach[2] = {EB, LN_NONE, LN_THRU, LN_RIGHT_TURN, LN_RIGHT_TURN_2};
    values.mColumnApproach[3] = {SB, LN_LEFT_TURN_2, LN_THRU, LN_NONE};
    values.mColumnApproach[4] = {WB, LN_LEFT_TURN, LN_NONE, LN_RIGHT_TURN};
    values.IntVolumeN[1][8] = 1;
    const struct {
        int leg;
        DirectionEnum direction;
        int number;
    } movements[] = {{NB, LN_LEFT_TURN_2, 5}, {NB, LN_LEFT_TURN, 5},   {NB, LN_THRU, 2},
                     {EB, LN_THRU, 4},        {EB, LN_RIGHT_TURN, 14}, {EB, LN_RIGHT_TURN_2, 14},
                     {SB, LN_LEFT_TURN, 0},   {SB, LN_RIGHT_TURN, 16}, {WB, LN_LEFT_TURN, 3},
                     {WB, LN_THRU, 0},        {WB, LN_RIGHT_TURN, 18}};
    for (const auto& movement : movements)
        EXPECT_EQ(values.ApproachMovementToNema(movement.leg, movement.direction), movement.number)
            << "leg " << movement.leg << ", direction " << int(movement.direction);
}

//  SE  SB
//    \\ |
//  EB - +      Northbound two turns go to the left and none to the right, southbound the other way
//       |      round.
//       NB
TYPED_TEST(SignalAnalysis, TheWayStraightOnIsNoTurnBesideTwoTurnsToOneSide) {
    TestSignal usual, signal(TestSignal::Legs::NorthwestForEast);
    const auto &before = usual.Results<TypeParam>(), &r = signal.Results<TypeParam>();
    // The legs have their green one after another: 50.5 and 40.5 of 182 s in place of 35.5 and 32.5
    // of 100 s.
    EXPECT_NEAR(r.MovementVolumeToCapacity(NB, LN_THRU),
                before.MovementVolumeToCapacity(NB, LN_THRU) * 0.355 / (50.5 / 182), 0.002);
    EXPECT_NEAR(r.MovementVolumeToCapacity(SB, LN_THRU),
                before.MovementVolumeToCapacity(SB, LN_THRU) * 0.325 / (40.5 / 182), 0.002);
    EXPECT_EQ(r.IntVolumeN[1][5], 130 + 60);
    EXPECT_EQ(r.IntLanesN[1][5], 2);
    EXPECT_GT(r.MovementControlDelay(NB, LN_LEFT_TURN), 0);
    EXPECT_EQ(r.MovementControlDelay(NB, LN_LEFT_TURN), r.MovementControlDelay(NB, LN_LEFT_TURN_2));

    // Who turns right on red is entered at the outer of two right turns.
    TCLaneGroup& outer = signal.Group("SB", LN_RIGHT_TURN_2);
    outer.SetData(80, itPhf);
    outer.SetData(48, itVolume);
    outer.SetData(40, TypeParam::fields.rtorVolumeItem);
    EXPECT_EQ(signal.Results<TypeParam>().IntVolumeN[1][18], 70 + (48 - 40) / 0.8);

    // Where one of them travels in its lanes, it counts there, and nobody needs to agree to
    // anything.
    signal.Lanes("NB", {0, 130, true}, {2, 710}, {1, 95});
    const auto& shared = signal.Results<TypeParam>();
    const double lane = 1900 * (TypeParam::is6th ? 1 - 0.0078 * 2 : 1 / 1.02) * 0.91;
    for (const DirectionEnum movement : {LN_THRU, LN_LEFT_TURN})
        EXPECT_NEAR(shared.MovementVolumeToCapacity(NB, movement),
                    (710 + 1.4 * 130) / (2 * lane * 50.5 / 182), 0.001);
    EXPECT_LT(shared.MovementVolumeToCapacity(NB, LN_LEFT_TURN_2), 0.15); // 60 in a lane
}

// There 130 turn in one lane and 60 in the other.
TYPED_TEST(SignalAnalysis, TwoTurnsToOneSideCountByTheirVolumes) {
    TestSignal signal(TestSignal::Legs::NorthwestForEast);
    TCLaneGroup &inner = signal.Group("NB", LN_LEFT_TURN),
                &outer = signal.Group("NB", LN_LEFT_TURN_2);
    outer.SetData(21, itHeavyVehicles);
    outer.SetData(1710, itIdealFlow);
    outer.SetData(4, itInitialQueue);
    inner.SetData(3, itInitialQueue);
    const auto& queued = signal.Results<TypeParam>();
    EXPECT_EQ(queued.IntInitialQueN[1][5], 3 + 4);
    inner.SetData(0, itInitialQueue);
    outer.SetData(0, itInitialQueue);

    const double heavy = (130 * 2 + 60 * 21) / 190.0, ideal = (130 * 1900 + 60 * 1710) / 190.0,
                 flow = ideal * (TypeParam::is6th ? 1 - 0.0078 * heavy : 1 / (1 + heavy / 100));
    EXPECT_NEAR(signal.Results<TypeParam>().MovementVolumeToCapacity(NB, LN_LEFT_TURN),
                130 / (flow / 1.05 * 50.5 / 182), 0.001);
}

// The inner one may also use the through lane, but nobody leaves the outer lane.
TYPED_TEST(SignalAnalysis, TheFullestLaneOfTwoTurnsLimitsThemAlsoWhereTheyShareAnother) {
    TestSignal signal(TestSignal::Legs::NorthwestForEast);
    signal.Node().*TypeParam::fields.approved.volumeAdjustments = true;
    signal.Lanes("NB", {1, 130, true}, {2, 710}, {1, 95});
    signal.Group("NB", LN_LEFT_TURN_2).SetData(410, itVolume);
    const double lane = 1900 * (TypeParam::is6th ? 1 - 0.0078 * 2 : 1 / 1.02) / 1.05;
    EXPECT_NEAR(signal.Results<TypeParam>().MovementVolumeToCapacity(NB, LN_LEFT_TURN),
                410 / (lane * 50.5 / 182), 0.01);
}

TYPED_TEST(SignalAnalysis, TwoTurnsToOneSideNeedTheSameGreen) {
    TestSignal signal(TestSignal::Legs::NorthwestForEast);
    const auto message = [&](std::array<int, 4> prot, std::array<int, 4> perm) {
        signal.Phases("NB", LN_LEFT_TURN, prot, perm);
        return signal.Analyse<TypeParam>();
    };
    EXPECT_EQ(message({2}, {}), ""); // the other one is permitted in it
    EXPECT_THAT(message({5}, {}), testing::HasSubstr("Give both the same turn type."));
    EXPECT_THAT(message({5}, {2}), testing::HasSubstr("Give both the same turn type."));

    signal.Phases("NB", LN_LEFT_TURN_2, {5}, {});
    const auto messageWith = [&](int lanes, int volume) {
        {
            const NodeEdit edit(signal.Node(), {dirLane, dirVol});
            signal.Group("NB", LN_LEFT_TURN_2).SetData(lanes, IT_LANE_GROUP_LANES);
            signal.Group("NB", LN_LEFT_TURN_2).SetData(volume, itVolume);
        }
        return message({}, {2});
    };
    EXPECT_THAT(messageWith(1, 60), testing::HasSubstr("Give both the same turn type."));
    EXPECT_EQ(messageWith(1, 0), "");
    EXPECT_EQ(messageWith(0, 60), ""); // in the other one's lane, and so in its green
}

// From the through lanes, beside one with a lane of its own
TYPED_TEST(SignalAnalysis, ALeftTurnThatCountsInTheThroughLanesMustNotWait) {
    TestSignal signal(TestSignal::Legs::NorthwestForEast);
    signal.Lanes("NB", {0, 130, true}, {2, 710}, {1, 95});
    EXPECT_EQ(signal.Analyse<TypeParam>(), "");
    for (const auto& [leg, phase] : {std::pair{"SB", 6}, {"SE", 8}})
        for (int turn = LN_LEFT_TURN_2; turn <= LN_RIGHT_TURN_2; ++turn)
            if (signal.Leg(leg).GetLaneGroup(turn))
                turn == LN_THRU || phase == 8 ? signal.Phases(leg, turn, {phase}, {})
                                              : signal.Phases(leg, turn, {}, {phase});
    EXPECT_THAT(signal.Analyse<TypeParam>(), testing::HasSubstr("Give each a lane."));
}

TYPED_TEST(SignalAnalysis, TheStemOfATRunsAlone) {
    TestSignal signal(TestSignal::Legs::NoNorthLeg);
    const auto& r = signal.Results<TypeParam>();
    const double flow = TypeParam::is6th ? 1900 * (1 - 0.0078 * 2) : 1900 / 1.02;
    EXPECT_NEAR(r.MovementControlDelay(NB, LN_LEFT_TURN), DelayByHand(130, flow / 1.05, 35.5),
                0.02);
    EXPECT_NEAR(r.MovementControlDelay(NB, LN_RIGHT_TURN), DelayByHand(95, flow / 1.18, 35.5),
                0.02);
    EXPECT_NEAR(r.MovementControlDelay(EB, LN_THRU), DelayByHand(310, flow, 55.5), 0.02);
    EXPECT_EQ(r.MovementLOS(SB, LN_THRU), "");
}

// Its left turn has nobody to wait for and may be permitted only. A right turn that runs with the
// left turn of the cross street, too, waits 4.5 s and 44.5 s in a cycle.
TYPED_TEST(SignalAnalysis, OverlapsAtTheStemOfATKeepTheGreenOfItsLeftTurn) {
    const auto delay = [](double volume, double satFlow) {
        const double arriving = volume / 3600, leaving = satFlow / 3600,
                     x = volume / satFlow / 0.51;
        double queued = 0;
        for (const double red : {4.5, 44.5})
            queued += arriving * red * red / 2 / (1 - arriving / leaving);
        return queued / arriving / 100 +
               225 * (x - 1 + std::sqrt((x - 1) * (x - 1) + 16 * x / (satFlow * 0.51)));
    };
    const struct {
        const char *left, *right;
    } types[] = {{"Perm", "pm+ov"}, {"Perm", "pt+ov"}, {"pm+pt", "pm+ov"}, {"pm+pt", "pt+ov"}};
    for (const auto& type : types) {
        TestSignal signal(TestSignal::Legs::NoNorthLeg);
        signal.Phases("NB", LN_LEFT_TURN, {}, {2});
        signal.Phases("WB", LN_LEFT_TURN, {3}, {8});
        signal.Phase(3).mPhaseYellowTime = 35;
        signal.Phase(3).mPhaseAllRedtime = 10;
        signal.Phase(3).maxSplit = 200;
        signal.Phase(4).maxSplit = 400;
        auto& right = static_cast<TSLaneGroup&>(signal.Group("NB", LN_RIGHT_TURN));
        right.SetData(0, itRTOR);
        TSSignal& node = signal.Node();
        node.SetLaneGroupTurnType(NB, LN_LEFT_TURN, type.left);
        node.SetLaneGroupTurnType(NB, LN_RIGHT_TURN, type.right);
        EXPECT_STREQ(TCSignal::TurnTypeName(node.GetLaneGroupTurnType(NB, LN_LEFT_TURN)),
                     type.left);
        EXPECT_STREQ(TCSignal::TurnTypeName(node.GetLaneGroupTurnType(NB, LN_RIGHT_TURN)),
                     type.right);
        signal.net.CalcNetMOEs(0);
        EXPECT_NEAR(right.mLaneGroupDelay / 95.0, delay(95, 1900 * 0.85 / 1.02), 0.1);

        const double flow = TypeParam::is6th ? 1900 * (1 - 0.0078 * 2) : 1900 / 1.02;
        EXPECT_NEAR(signal.Results<TypeParam>().MovementControlDelay(NB, LN_LEFT_TURN),
                    DelayByHand(130, flow / 1.05, 35.5), 0.02)
            << type.left << ", " << type.right;
    }
    // Where there is nothing to overlap with, it stays permitted, which suits pedestrians.
    TestSignal signal(TestSignal::Legs::NoNorthLeg);
    signal.Phases("NB", LN_LEFT_TURN, {}, {2});
    signal.Group("NB", LN_RIGHT_TURN).SetData(10, itPeds);
    signal.Node().SetLaneGroupTurnType(NB, LN_RIGHT_TURN, "pt+ov");
    EXPECT_EQ(signal.Analyse<TypeParam>(), "");
}

// Whatever it was before: 5 is the phase of its own, 2 that of all who come from the stem.
TEST(SignalAnalysis, ALeftTurnAtTheStemOfATIsProtectedAndPermittedInTheSamePhases) {
    for (const char* former : {"Perm", "Prot", "Split", "pm+pt"}) {
        TestSignal signal(TestSignal::Legs::NoNorthLeg);
        const TCLaneGroup& left = signal.Group("NB", LN_LEFT_TURN);
        for (const char* type : {former, "pm+pt"})
            signal.Node().SetLaneGroupTurnType(NB, LN_LEFT_TURN, type);
        EXPECT_EQ(left.ProtPhases().ids.items, (std::array{5, 0, 0, 0})) << former;
        EXPECT_EQ(left.PermPhases().ids.items, (std::array{2, 0, 0, 0})) << former;
        signal.Node().SetLaneGroupTurnType(NB, LN_RIGHT_TURN, "Prot");
        EXPECT_EQ(signal.Group("NB", LN_RIGHT_TURN).ProtPhases().ids.items,
                  (std::array{2, 0, 0, 0}))
            << former;
    }
}

TYPED_TEST(SignalAnalysis, ApproachesWithoutAThroughMovementLoseNoTraffic) {
    const double flow = TypeParam::is6th ? 1900 * (1 - 0.0078 * 2) : 1900 / 1.02;
    TestSignal leftOnly(TestSignal::Legs::NoNorthLeg), rightOnly(TestSignal::Legs::NoNorthLeg),
        facingAnother;
    leftOnly.Lanes("NB", {1, 130}, {}, {});
    EXPECT_NEAR(leftOnly.Results<TypeParam>().IntApproachDelay[1][2],
                DelayByHand(130, flow / 1.05, 35.5), 0.02);

    rightOnly.Phases("NB", LN_RIGHT_TURN, {2}, {});
    rightOnly.Lanes("NB", {}, {}, {1, 95});
    EXPECT_NEAR(rightOnly.Results<TypeParam>().IntApproachDelay[1][2],
                DelayByHand(95, flow / 1.18, 35.5), 0.02);

    facingAnother.Lanes("SB", {1, 85}, {}, {1, 70});
    EXPECT_NEAR(facingAnother.Results<TypeParam>().MovementControlDelay(SB, LN_RIGHT_TURN),
                DelayByHand(70, flow / 1.18, 32.5), 0.02);
}

TYPED_TEST(SignalAnalysis, AOneWayStreetWithoutLeftTurnsGetsItsGreen) {
    TestSignal signal;
    signal.Lanes("SB", {}, {}, {});
    signal.Lanes("NB", {}, {2, 710}, {1, 95});
    for (const char* leg : {"SB", "NB"}) signal.Phases(leg, LN_LEFT_TURN, {}, {});
    for (const int direction : {LN_THRU, LN_RIGHT_TURN}) signal.Phases("SB", direction, {}, {});
    const auto& r = signal.Results<TypeParam>();
    ASSERT_EQ(r.PhaseLeftModeN[1][2], "Split");
    EXPECT_EQ(r.PhaseMaxGreenN[1][2], signal.Phase(2).GetGreen() / 10.0);
    EXPECT_LT(r.MovementVolumeToCapacity(NB, LN_THRU), 0.7);
    EXPECT_LT(r.TimerGroupStorageRatio[1][2][2], 1);
}

// The street opposite is one-way. The right turn also runs with the left turn of the cross street.
TYPED_TEST(SignalAnalysis, WhereNobodyDrivesStraightOnBothTurnsMayHavePhasesOfTheirOwn) {
    TestSignal signal;
    signal.Lanes("EB", {1, 60}, {}, {1, 45});
    signal.Phases("EB", LN_RIGHT_TURN, {4, 5}, {});
    const auto& r = signal.Results<TypeParam>();
    EXPECT_EQ(r.PhaseMaxGreenN[1][4], signal.Phase(4).GetGreen() / 10.0);
    EXPECT_EQ(r.PhaseMaxGreenN[1][7], signal.Phase(7).GetGreen() / 10.0);
}

// Phases 4 and 7, the street's own and that of its left turn, run side by side until the longer one
// ends.
TYPED_TEST(SignalAnalysis, AStreetWhoseOtherSideIsClosedKeepsItsGreen) {
    for (const auto& [own, left] : {std::pair{450, 130}, {450, 450}, {200, 450}}) {
        TestSignal signal;
        signal.Lanes("WB", {}, {}, {});
        static_cast<TSPhase&>(signal.Phase(4)).SetPhaseData(own, itmaxSplit);
        static_cast<TSPhase&>(signal.Phase(7)).SetPhaseData(left, itmaxSplit);
        const auto& r = signal.Results<TypeParam>();
        const double flow = TypeParam::is6th ? 1900 * (1 - 0.0078 * 2) : 1900 / 1.02;
        EXPECT_NEAR(r.CycleLength[1], 100, 0.01);
        EXPECT_NEAR(r.MovementControlDelay(EB, LN_THRU), DelayByHand(310, flow, 40.5), 0.02)
            << own << ", " << left;

        signal.Node().SetNodeData(ACTUATED_CONTROLLER_TYPE, itControlType);
        signal.Phase(4).mPhaseRecall = NO_RECALL;
        signal.Phase(7).mPhaseRecall = MAX_RECALL;
        EXPECT_EQ(signal.Results<TypeParam>().PhaseRecall2MaxN[1][4], 0) << own << ", " << left;
    }
}

TYPED_TEST(SignalAnalysis, TheStemOfATOnAOneWayStreetKeepsItsLeftTurns) {
    TestSignal signal(TestSignal::Legs::NoNorthLeg);
    signal.Lanes("EB", {}, {}, {});
    for (const int direction : {LN_THRU, LN_RIGHT_TURN}) signal.Phases("EB", direction, {}, {});
    const auto& r = signal.Results<TypeParam>();
    const double flow = TypeParam::is6th ? 1900 * (1 - 0.0078 * 2) : 1900 / 1.02,
                 green = signal.Phase(2).GetGreen() / 10.0;
    ASSERT_NEAR(r.CycleLength[1], 100, 0.01);
    EXPECT_NEAR(r.MovementControlDelay(NB, LN_LEFT_TURN), DelayByHand(130, flow / 1.05, green),
                0.02);
}

// "D.Pm": permitted while the opposite street has green, which here is when its own has it, too
TYPED_TEST(SignalAnalysis, LeftTurnsOfDallasPhasingNeedNoPhaseOfTheirOwn) {
    TestSignal signal;
    signal.Phase(2).maxSplit = signal.Phase(6).maxSplit = 400;
    const auto leftTurns = [&signal](const char* type) {
        for (const int leg : {NB, SB}) signal.Node().SetLaneGroupTurnType(leg, LN_LEFT_TURN, type);
        const auto& r = signal.Results<TypeParam>();
        return std::pair(r.MovementControlDelay(NB, LN_LEFT_TURN),
                         r.MovementControlDelay(SB, LN_LEFT_TURN));
    };
    const auto permitted = leftTurns("Perm");
    EXPECT_GT(permitted.first, 20);
    EXPECT_EQ(leftTurns("D.Pm"), permitted);
}

TYPED_TEST(SignalAnalysis, AStreetMayMeetTheEndOfAOneWayStreet) {
    TestSignal signal; // nobody drives into the leg in the south
    signal.Lanes("SB", {1, 85}, {}, {1, 70});
    signal.Lanes("EB", {1, 60}, {1, 310}, {});
    signal.Lanes("WB", {}, {1, 260}, {1, 110});
    signal.Phases("NB", LN_LEFT_TURN, {}, {2});
    for (const int direction : {LN_LEFT_TURN, LN_RIGHT_TURN})
        signal.Phases("SB", direction, {}, {6});
    signal.Phases("SB", LN_THRU, {}, {});
    signal.Phase(2).maxSplit = signal.Phase(6).maxSplit = 550; // with what the left turns had

    const auto leftTurns = [&] {
        const auto& r = signal.Results<TypeParam>();
        const double flow = TypeParam::is6th ? 1900 * (1 - 0.0078 * 2) : 1900 / 1.02;
        EXPECT_NEAR(r.CycleLength[1], 100, 0.01);
        EXPECT_NEAR(r.MovementControlDelay(SB, LN_RIGHT_TURN), DelayByHand(70, flow / 1.18, 50.5),
                    0.02);
        return r.MovementControlDelay(SB, LN_LEFT_TURN);
    };
    const float delay = leftTurns();
    EXPECT_GT(delay, DelayByHand(85, 1900 / 1.05, 50.5)); // they wait for those from the south
    signal.Node().SwitchMainStreetOrientation(1 - signal.Plan().mTimePlanMainStreetOrientation);
    EXPECT_EQ(leftTurns(), delay);
}

// The left turn from the stem runs in the phase of its street, also when that becomes another one.
TYPED_TEST(SignalAnalysis, AnOverlapStaysOneWhenTheMainStreetOfATTurns) {
    TestSignal signal(TestSignal::Legs::NoNorthLeg);
    signal.Node().SetLaneGroupTurnType(EB, LN_RIGHT_TURN, "pm+ov");
    const TCLaneGroup &left = signal.Group("NB", LN_LEFT_TURN),
                      &right = signal.Group("EB", LN_RIGHT_TURN);
    for (const int orientation : {1, 0}) {
        signal.Node().SwitchMainStreetOrientation(orientation);
        EXPECT_EQ(right.ProtPhases(), left.ProtPhases());
        EXPECT_EQ(signal.Analyse<TypeParam>(), "");
    }
}

// Whichever turn it is entered with, and whether anybody makes the other one.
TYPED_TEST(SignalAnalysis, ALaneForBothTurnsOfAStemIsOneLane) {
    using Turn = NetworkBuilder::Movement;
    const auto delay = [](Turn left, Turn right) {
        TestSignal signal(TestSignal::Legs::NoNorthLeg);
        signal.Lanes("NB", left, {}, right);
        return signal.Results<TypeParam>().IntApproachDelay[1][2];
    };
    for (const auto& [lefts, rights] : {std::pair{200, 0}, {200, 1}, {0, 200}, {1, 200}}) {
        const float shared = delay({1, lefts}, {0, rights, true});
        EXPECT_NEAR(shared, delay({1, std::max(lefts, 1)}, {0, std::max(rights, 1), true}), 0.1);
        EXPECT_EQ(delay({0, lefts, true}, {1, rights}), shared);
        EXPECT_EQ(delay({0, lefts, true}, {1, rights, true}), shared);
    }
}

TYPED_TEST(SignalAnalysis, RightTurnsInALaneOfTheStemsLeftTurnHaveItsTrucks) {
    const auto ratio = [](int trucks) {
        TestSignal signal(TestSignal::Legs::NoNorthLeg);
        signal.Lanes("NB", {2, 100}, {}, {0, 450, true});
        signal.Node().*TypeParam::fields.approved.volumeAdjustments = true;
        for (const int turn : {LN_LEFT_TURN, LN_RIGHT_TURN})
            signal.Group("NB", turn).SetData(trucks, itHeavyVehicles);
        return signal.Results<TypeParam>().MovementVolumeToCapacity(NB, LN_RIGHT_TURN);
    };
    EXPECT_NEAR(ratio(25) / ratio(0), TypeParam::is6th ? 1 / (1 - 0.0078 * 25) : 1.25, 0.001);
}

TYPED_TEST(SignalAnalysis, PedestriansMakeARightTurnPermittedAtTheStemOfAT) {
    TestSignal signal(TestSignal::Legs::NoNorthLeg);
    signal.Lanes("NB", {1, 130}, {}, {1, 95});
    signal.Node().SetLaneGroupTurnType(NB, LN_RIGHT_TURN, "Prot");
    const float delay = signal.Results<TypeParam>().MovementControlDelay(NB, LN_RIGHT_TURN);
    signal.Group("NB", LN_RIGHT_TURN).SetData(1, itPeds);
    EXPECT_NEAR(signal.Results<TypeParam>().MovementControlDelay(NB, LN_RIGHT_TURN), delay, 0.1);
}

// Its left turn has no more than the green of the others, whatever the phase is called.
TYPED_TEST(SignalAnalysis, NobodyFacesTheLeftTurnBetweenTwoOneWayStreets) {
    std::vector<float> delays;
    for (const char* type : {"Split", "Prot", "pm+pt"}) {
        TestSignal signal;
        for (const char* leg : {"SB", "WB"}) signal.Lanes(leg, {}, {}, {});
        signal.Lanes("NB", {1, 130}, {2, 710}, {});
        signal.Lanes("EB", {}, {1, 310}, {1, 45});
        signal.Node().SetLaneGroupTurnType(NB, LN_LEFT_TURN, type);
        signal.Node().SetNodeData(1000, itCycle);
        delays.push_back(signal.Results<TypeParam>().MovementControlDelay(NB, LN_LEFT_TURN));
        EXPECT_EQ(delays.back(), delays.front()) << type;
    }
}

TYPED_TEST(SignalAnalysis, WhoeverSharesALaneWithManyTurnsWaitsWithThem) {
    TestSignal signal;
    signal.Node().*TypeParam::fields.approved.volumeAdjustments = true;
    signal.Node().SetLaneGroupTurnType(WB, LN_LEFT_TURN, "Perm");
    signal.Lanes("WB", {0, 50, true}, {1, 10}, {1, 700, true});
    const auto& r = signal.Results<TypeParam>();
    ASSERT_GT(r.MovementControlDelay(WB, LN_RIGHT_TURN), 20);
    for (const DirectionEnum movement : {LN_LEFT_TURN, LN_THRU}) {
        EXPECT_EQ(r.MovementControlDelay(WB, movement), r.MovementControlDelay(WB, LN_RIGHT_TURN));
        EXPECT_EQ(r.MovementVolumeToCapacity(WB, movement),
                  r.MovementVolumeToCapacity(WB, LN_RIGHT_TURN));
        EXPECT_EQ(r.MovementLOS(WB, movement), r.MovementLOS(WB, LN_RIGHT_TURN));
    }
}

TYPED_TEST(SignalAnalysis, AnApproachThatOnlyTurnsLeftMayPrecedeItsOppositeInOneRing) {
    TestSignal signal;
    signal.Lanes("NB", {1, 130}, {}, {}); // in phase 5
    signal.Phases("SB", LN_LEFT_TURN, {}, {6});
    signal.Plan().mTimePlaneBarRingPosPhases[1] = {{{{{1, 2, 5, 6}}}}};
    signal.Plan().UpdRingBarrs();
    const auto& r = signal.Results<TypeParam>();
    const double flow = TypeParam::is6th ? 1900 * (1 - 0.0078 * 2) : 1900 / 1.02;
    EXPECT_NEAR(r.CycleLength[1], 100, 0.01);
    EXPECT_NEAR(r.MovementControlDelay(NB, LN_LEFT_TURN), DelayByHand(130, flow / 1.05, 13.5),
                0.02);
}

TYPED_TEST(SignalAnalysis, TrafficThatTheEnginePassesOverIsNoSuccess) {
    TestSignal signal;
    signal.Lanes("WB", {0, 75, true}, {1, 260}, {1, 110});
    signal.Phases("WB", LN_LEFT_TURN, {3}, {});
    EXPECT_EQ(signal.Analyse<TypeParam>(),
              std::string(TypeParam::is6th ? "HCM 6th Edition" : "HCM 2010") +
                  " methodology does not support the lanes and phasing of approach WB.");
}

TYPED_TEST(SignalAnalysis, AbsurdValuesOfADamagedFileGiveWayToTheDefaults) {
    TestSignal signal;
    signal.Node().SetLaneGroupTurnType(WB, LN_LEFT_TURN, "Perm");
    const float delay = signal.Results<TypeParam>().NodeDelay();
    signal.Node().mSneakersPerCycleDiff = 6e37F;
    signal.Node().mPortionPedsPushingButtonDiff = std::nanf("");
    if (TypeParam::is6th)
        EXPECT_EQ(signal.Analyse<TypeParam>(),
                  "HCM 6th Edition error occurred during computation.");

    const TemporaryFolder folder;
    signal.net.SaveFile(folder / "net.pon", TCNetwork::SaveMode::Copy);
    signal.net.OpenFile(folder / "net.pon");
    EXPECT_EQ(signal.Results<TypeParam>().NodeDelay(), delay);
}

TYPED_TEST(SignalAnalysis, AFailureKeepsTheFormerResults) {
    TestSignal signal;
    const auto* former = &signal.Results<TypeParam>();
    signal.Phase(3).mPhaseMinGreen = 19;
    EXPECT_EQ(signal.Analyse<TypeParam>(), "Min green cannot be less than 2 seconds, (Phase 3).");
    signal.Phase(3).mPhaseMinGreen = 96;
    EXPECT_EQ(signal.Analyse<TypeParam>(), "Min green cannot be greater than Max Green.");
    EXPECT_EQ(&SignalResults<TypeParam>::Of(signal.Node()), former);

    signal.net.DeleteLink(1, SB); // the results hold no pointer to the leg
    EXPECT_EQ(former->Slots(signal.Node()).ColumnApproaches[3], nullptr);
}

TEST(SignalAnalysis, AnUpstreamSignalFiltersArrivals) {
    IEditorHost host;
    TSNetwork net(host);
    MakeGridNetwork(net, 1, 2);
    TSSignal *west = nullptr, *east = nullptr;
    for (TCNode* node : net.Nodes())
        if (AsSignal(node)) (west ? east : west) = AsSignal(node);

    // What reaches the eastern signal: EB through and SB left in lanes of their own; NB right
    // shares, and counts with no volume.
    double weighted = 0, volume = 0;
    for (const auto* group :
         {west->GetSSignalLaneGroup(EB, LN_THRU), west->GetSSignalLaneGroup(SB, LN_LEFT_TURN)}) {
        DelayInfo actuated;
        group->CalcVCRatioAct(actuated);
        weighted += actuated.x * group->mLGTotalVolume;
        volume += group->mLGTotalVolume;
    }
    std::string message;
    SignalHCM2010Support::PerformComputation(east, false, message);
    ASSERT_EQ(message, "");
    const SIM_HCM2010& results = SIM_HCM2010::Of(*east);
    EXPECT_NEAR(results.IntFilterFactorN[1][4], 1 - 0.91 * std::pow(weighted / volume, 2.68), 1e-4);
    EXPECT_LT(results.IntFilterFactorN[1][4], 0.99);
    EXPECT_EQ(results.IntFilterFactorN[1][8], 1);

    east->GetApproach(EB)->SetData(3169, itDistance);
    EXPECT_EQ(SIM_HCM2010::UpstreamFilteringFactor(*east, EB), 1);
}

// A driveway half-way, or close to the signal, which leaves a bend when it is deleted
TEST(SignalAnalysis, AStreetIsTheSameWithADrivewayOrABendOnItsWay) {
    for (const int x : {250, 440}) {
        IEditorHost host;
        TSNetwork net(host);
        MakeGridNetwork(net, 1, 2);
        const auto east = [&]() -> const TCNode& {
            return *net.NetNode(net.NodeInPoint({500, 0}));
        };
        const auto filter = [&] { return SIM_HCM2010::UpstreamFilteringFactor(east(), EB); };
        const auto length = [&] { return east().GetApproach(EB)->DefaultBayLength(STORAGE_THRU); };
        const float usualFilter = filter();
        const int usualLength = length();
        EXPECT_LT(usualFilter, 0.99);

        net.AddLine(LineBetween({x, 0}, {x, -300}), false);
        const int driveway = net.NodeInPoint({x, 0});
        net.ChangeNodeControlType(driveway, UNSIGNALLED_CONTROLLER_TYPE);
        for (const int leg : {EB, WB})
            net.GetApprch(driveway, leg)->mApproachUnsigType = UNSIGNAL_FREE;
        EXPECT_NEAR(filter(), usualFilter, 0.01) << x;
        net.DeleteLink(driveway, NB);
        ASSERT_TRUE(net.NetNode(driveway)->IsBend());
        EXPECT_NEAR(filter(), usualFilter, 0.01) << x;
        EXPECT_NEAR(length(), usualLength, 5) << x;
    }
}

// Its place was typed with some digits too many.
TEST(SignalAnalysis, AStreetHasALengthAlsoWhereABendOnItsWayCannotBeDrawn) {
    IEditorHost host;
    TSNetwork net(host);
    MakeGridNetwork(net, 1, 2);
    std::vector<int> bends;
    for (const int x : {150, 350}) {
        net.AddLine(LineBetween({x, 0}, {x, -300}), false);
        bends.push_back(net.NodeInPoint({x, 0}));
        net.DeleteLink(bends.back(), NB);
        ASSERT_TRUE(net.NetNode(bends.back())->IsBend());
    }
    net.MoveNetworkNode(bends.front(), {.x = 100000000});
    const TCNode& east = *net.NetNode(net.NodeInPoint({500, 0}));
    EXPECT_GT(east.GetApproach(EB)->DefaultBayLength(STORAGE_THRU), 0);
}

// Where the drawn junctions meet, nothing is left of the street between them.
TEST(SignalAnalysis, ADrivewayBesideTheSignalLeavesRoomForAVehicleAndTheTypedBay) {
    IEditorHost host;
    TSNetwork net(host);
    MakeGridNetwork(net, 1, 2);
    net.AddLine(LineBetween({440, 0}, {440, -300}), false);
    TCApproach& leg = *net.NetNode(net.NodeInPoint({500, 0}))->GetApproach(EB);
    ASSERT_LT(net.DrawnLinkLength(leg.mAppDestinNodeId, EB), 0);
    EXPECT_EQ(leg.DefaultBayLength(STORAGE_THRU), 25);
    leg.SetData(1, itStorageLanes);
    leg.SetData(140, itStorageLength);
    EXPECT_EQ(leg.DefaultBayLength(STORAGE_LEFT), 140);
}

TEST(SignalAnalysis, TurnsRoundAnIslandPassTheSignal) {
    TestSignal signal;
    signal.Leg("WB").SetData(1, itChannel);
    EXPECT_EQ(signal.Results<Hcm2010>().IntVolumeN[1][18], 0);
    const float signalised = signal.Results<Hcm6th>().IntApproachDelay[1][8];

    signal.Group("WB", LN_RIGHT_TURN).mHCM6thUnsigDelayChooseToInclude = true;
    signal.Group("WB", LN_RIGHT_TURN).mHCM6thIntUnsigDelayN = 725;
    const SIM_HCM6th& results = signal.Results<Hcm6th>();
    EXPECT_EQ(results.IntUnsigVolumeN[1][18], 110);
    EXPECT_NEAR(results.IntApproachDelay[1][8], (signalised * 335 + 7.25 * 110) / 445, 0.001);
    EXPECT_NEAR(results.IntApproachVolume[1][8], 445, 0.001);
}

// So they need none of the lanes that others wait in: 300 left turns have both lanes of the stem,
// and 300 vehicles straight on both of theirs.
TEST(SignalAnalysis, TurnsRoundAnIslandLeaveTheLanesThatTheyShareToTheOthers) {
    const auto capacityUsed = [](TestSignal::Legs legs, int rights) {
        const bool isStem = legs == TestSignal::Legs::NoNorthLeg;
        TestSignal signal(legs);
        signal.Node().*Hcm6th::fields.approved.volumeAdjustments = true;
        if (isStem)
            signal.Lanes("NB", {2, 300}, {}, {0, rights, true});
        else
            signal.Lanes("NB", {1, 50}, {2, 300}, {1, rights, true});
        signal.Leg("NB").SetData(1, itChannel);
        return signal.Results<Hcm6th>().MovementVolumeToCapacity(NB,
                                                                 isStem ? LN_LEFT_TURN : LN_THRU);
    };
    for (const auto legs : {TestSignal::Legs::NoNorthLeg, TestSignal::Legs::Four}) {
        EXPECT_GT(capacityUsed(legs, 0), 0.1);
        EXPECT_NEAR(capacityUsed(legs, 700), capacityUsed(legs, 0), 0.001);
    }
}

// The island is the outer turn's; without a lane the inner one travels straight on as far as it.
TEST(SignalAnalysis, TheInnerOfTwoRightTurnsMayWaitInTheThroughLane) {
    TestSignal signal(TestSignal::Legs::NorthwestForEast);
    signal.Leg("SB").SetData(1, itChannel);
    TCLaneGroup& inner = signal.Group("SB", LN_RIGHT_TURN);
    TCLaneGroup& outer = signal.Group("SB", LN_RIGHT_TURN_2);
    for (const int lanes : {1, 0}) {
        const NodeEdit edit(signal.Node(), {dirLane, dirVol});
        inner.mLaneGroupLanesNumber = static_cast<int16_t>(lanes);
        inner.mIsSharedBySettings = lanes == 0;
        outer.mLaneGroupLanesNumber = 1;
        EXPECT_EQ(IslandTurn::Of<Hcm6th>(inner).has_value(), lanes == 1);
        EXPECT_TRUE(IslandTurn::Of<Hcm6th>(outer));
    }
}

// The only through lane beside parked cars: a tenth of it is gone, and 18 s for each that parks.
TYPED_TEST(SignalAnalysis, ParkingHoldsUpTheKerbLaneWhoeverOwnsIt) {
    constexpr double kLeft = 1 - 0.1 - 18 * 40 / 3600.0;
    for (const DirectionEnum entered : {LN_THRU, LN_RIGHT_TURN}) {
        TestSignal shared;
        shared.Lanes("EB", {1, 60}, {1, 310}, {0, 45, true});
        const float free = shared.Results<TypeParam>().MovementVolumeToCapacity(EB, LN_THRU);
        shared.Group("EB", entered).SetData(1, itIsParking);
        shared.Group("EB", entered).SetData(40, itNumParking);
        EXPECT_NEAR(shared.Results<TypeParam>().MovementVolumeToCapacity(EB, LN_THRU), free / kLeft,
                    0.002);
    }
    for (const DirectionEnum entered : {LN_LEFT_TURN, LN_RIGHT_TURN}) {
        TestSignal stem(TestSignal::Legs::NoNorthLeg);
        stem.Lanes("NB", {1, 160}, {}, {0, 90, true});
        const float free = stem.Results<TypeParam>().MovementVolumeToCapacity(NB, LN_LEFT_TURN);
        for (const DirectionEnum turn : {LN_LEFT_TURN, LN_RIGHT_TURN}) {
            stem.Group("NB", turn).SetData(turn == entered, itIsParking);
            stem.Group("NB", turn).SetData(40, itNumParking);
        }
        EXPECT_NEAR(stem.Results<TypeParam>().MovementVolumeToCapacity(NB, LN_LEFT_TURN),
                    free / kLeft, 0.002);
    }
    TestSignal noRightTurn(TestSignal::Legs::NoNorthLeg);
    noRightTurn.Lanes("WB", {1, 75}, {1, 260}, {});
    const float free = noRightTurn.Results<TypeParam>().MovementVolumeToCapacity(WB, LN_THRU);
    noRightTurn.Group("WB", LN_THRU).SetData(1, itIsParking);
    noRightTurn.Group("WB", LN_THRU).SetData(40, itNumParking);
    EXPECT_NEAR(noRightTurn.Results<TypeParam>().MovementVolumeToCapacity(WB, LN_THRU),
                free / kLeft, 0.002);
}

// A left turn enters the road across which the opposite approach turns right.
TYPED_TEST(SignalAnalysis, PedestriansSlowTheTurnsThatCrossTheirCrosswalk) {
    TestSignal signal;
    const auto capacity = [&](int leg) {
        const auto& results = signal.Results<TypeParam>();
        return results.IntCapacityN[1][results.ApproachMovementToNema(leg, LN_RIGHT_TURN)];
    };
    const float northbound = capacity(NB), southbound = capacity(SB);
    signal.Group("NB", LN_LEFT_TURN).SetData(400, itPeds);
    EXPECT_EQ(capacity(NB), northbound);
    EXPECT_LT(capacity(SB), 0.95 * southbound);
    signal.Group("NB", LN_LEFT_TURN).SetData(0, itPeds);
    signal.Group("NB", LN_RIGHT_TURN).SetData(400, itPeds);
    EXPECT_LT(capacity(NB), 0.95 * northbound);
    EXPECT_EQ(capacity(SB), southbound);
}

// With a lane to spare in the road that a turn enters, people there take 0.6 times as much from it.
// Phases 4 and 8 may stand the other way round, and into the stem of a T nobody drives straight on.
TYPED_TEST(SignalAnalysis, TurnsPassPedestriansByTheSpareLaneOfTheirOwnExit) {
    enum class Kind { Usual, Exchanged, T };
    const auto lost = [](Kind kind, int exitLanes) {
        const bool isT = kind == Kind::T;
        TestSignal signal(isT ? TestSignal::Legs::NoNorthLeg : TestSignal::Legs::Four);
        if (kind == Kind::Exchanged)
            for (const auto& [leg, left, others] : {std::tuple{"EB", 3, 8}, {"WB", 7, 4}}) {
                signal.Phases(leg, LN_LEFT_TURN, {left}, {});
                signal.Phases(leg, LN_THRU, {others}, {});
                signal.Phases(leg, LN_RIGHT_TURN, {}, {others});
            }
        TCLaneGroup& right = signal.Group(isT ? "EB" : "NB", LN_RIGHT_TURN);
        right.SetData(400, itPeds);
        ForEachLaneGroup(signal.Node(), [&](TCLaneGroup& group) {
            const bool same = group.mDestinationApproachId == right.mDestinationApproachId;
            group.mReceivingLanes = same ? exitLanes : 3 - exitLanes;
        });
        const auto& results = signal.Results<TypeParam>();
        return 1 - results.IntPedBikeSatFlowAdjN[1][results.ApproachMovementToNema(
                       right.mLaneGroupApproachId, LN_RIGHT_TURN)];
    };
    for (const Kind kind : {Kind::Usual, Kind::Exchanged, Kind::T}) {
        EXPECT_GT(lost(kind, 1), 0.1);
        EXPECT_NEAR(lost(kind, 2), 0.6 * lost(kind, 1), 1e-4) << static_cast<int>(kind);
    }
}

TYPED_TEST(SignalAnalysis, ATurnWithoutLanesHasTheLostTimeOfTheLaneThatItShares) {
    TestSignal signal;
    signal.Lanes("NB", {1, 130}, {2, 710}, {0, 95, true});
    const float delay = signal.Results<TypeParam>().NodeDelay();
    signal.Group("NB", LN_RIGHT_TURN).SetData(50, itLostAdjust); // from when it had a lane
    EXPECT_EQ(signal.Results<TypeParam>().NodeDelay(), delay);
    signal.Group("NB", LN_THRU).SetData(50, itLostAdjust);
    EXPECT_GT(signal.Results<TypeParam>().NodeDelay(), delay);

    TestSignal joined(TestSignal::Legs::NorthwestForEast); // with the other turn to its side
    joined.Group("SB", LN_RIGHT_TURN_2).SetData(0, IT_LANE_GROUP_LANES);
    joined.Group("SB", LN_RIGHT_TURN_2).SetData(40, itVolume);
    const float usual = joined.Results<TypeParam>().NodeDelay();
    joined.Group("SB", LN_RIGHT_TURN_2).SetData(50, itLostAdjust);
    EXPECT_EQ(joined.Results<TypeParam>().NodeDelay(), usual);
}

TEST(SignalAnalysis, HeavyVehiclesCountAsManyCarsAsTheUserSays) {
    TestSignal signal;
    signal.Group("NB", LN_THRU).SetData(8, itHeavyVehicles);
    signal.net.UpdateHeavyVehEquivalencyFactor(3.5);
    EXPECT_NEAR(signal.Results<Hcm2010>().IntSatFlowN[1][2], 1900 / 1.2, 0.01);
}

TEST(SignalAnalysis, AClosedLaneServesNobody) {
    TestSignal signal;
    signal.Leg("NB").mHCM6thWorkZonePresentOnIntersectionApproach = true;
    const float open = signal.Results<Hcm6th>().IntCapacityN[1][2];
    signal.Group("NB", LN_THRU).mHCM6thNumberOfLanesOpenDuringWorkZone = MakeOverridden(1);
    // of two that drivers don't fill alike
    EXPECT_NEAR(signal.Results<Hcm6th>().IntCapacityN[1][2], open / 2 / 0.95, 0.01);
    signal.Group("NB", LN_THRU).mHCM6thNumberOfLanesOpenDuringWorkZone = MakeOverridden(0);
    EXPECT_THAT(signal.Analyse<Hcm6th>(), testing::HasSubstr("does not support"));
}

TEST(SignalAnalysis, AWorkZoneLowersTheSaturationFlow) {
    TestSignal signal;
    signal.Leg("NB").mHCM6thWorkZonePresentOnIntersectionApproach = true;
    signal.Leg("NB").mHCM6thWorkZoneTotalApproachWidthInFeet = 22;
    // it has lost a lane since
    signal.Group("NB", LN_LEFT_TURN).mHCM6thNumberOfLanesOpenDuringWorkZone = OverridableRaw(2);
    signal.Group("NB", LN_THRU).mHCM6thNumberOfLanesOpenDuringWorkZone = MakeOverridden(1);
    EXPECT_NEAR(signal.Results<Hcm6th>().IntSatFlowN[1][2], 1870.36 * 0.858 / 1.0402 / 0.943, 0.01);

    signal.Leg("NB").mHCM6thWorkZoneTotalApproachWidthInFeet = 22.5; // the model takes whole feet
    ASSERT_EQ(THCM6thModel().SetNode(&signal.Node(), false), "");
    EXPECT_NEAR(SIM_HCM6th::Of(signal.Node()).IntSatFlowN[1][2], 1870.36 * 0.858 / 1.0402 / 0.943,
                0.01);
}

TEST(Hcm6thDocument, BothFormsHoldEveryKeyAndGiveTheSameResults) {
    TestSignal signal;
    signal.Group("NB", LN_THRU).SetData(80, itPhf);
    std::vector<std::string> requests;
    const ScriptedComponent recording([&](std::string_view request) {
        return EngineHcm6thComponent().ComputeJSON(requests.emplace_back(request));
    });
    const SIM_HCM6th byDriver = signal.Results<Hcm6th>();
    THCM6thModel model;
    ASSERT_EQ(model.SetNode(&signal.Node(), false), "");
    EXPECT_EQ(SIM_HCM6th::Of(signal.Node()).NodeDelay(), byDriver.NodeDelay());

    EXPECT_TRUE(requests[0].starts_with("{\r\n  \"iChapt\": 18,\r\n  \"AnalysisTime\": 0.25,\r\n"));
    EXPECT_TRUE(requests[1].starts_with("{\"iChapt\": 18,\r\n\"AnalysisTime\": 0.25,\r\n"));
    EXPECT_TRUE(requests[1].ends_with(
        "\"RefPhase\": [\r\n-1,-1\r\n],\r\n\"IsIntersectionGeometryInClockwiseOrientation\": "
        "0,\r\n}"));
    for (const std::string& request : requests) {
        const JsonValue object = ParseJsonObject(request).object;
        EXPECT_EQ(object.keys.size(), 184U);
        EXPECT_EQ(object.Find("IntSpillbackFactorN")->items[0].items[18].text, "1.0");
    }

    EXPECT_EQ(model.GetIntersectionDelay(), byDriver.NodeDelay());
    EXPECT_EQ(THCM6thController::GetPrimeMovementIndex(&signal.Group("WB", LN_LEFT_TURN)), 8);
    EXPECT_EQ(THCM6thController::GetPhaseObject(&signal.Group("WB", LN_LEFT_TURN)),
              &signal.Phase(3));
}

// Our own component is spared the texts, but sees what they would say.
TEST(Hcm6thDocument, ComputingInPlaceGivesTheResultsOfTheText) {
    TestSignal signal;
    signal.Group("NB", LN_THRU).SetData(7, itHeavyVehicles); // a saturation flow of many decimals
    const SIM_HCM6th inPlace = signal.Results<Hcm6th>();
    const ScriptedComponent byText(
        [](std::string_view request) { return EngineHcm6thComponent().ComputeJSON(request); });
    const SIM_HCM6th& expected = signal.Results<Hcm6th>();
    EXPECT_EQ(inPlace.IntSatFlowN[1][2], expected.IntSatFlowN[1][2]);
    EXPECT_EQ(inPlace.NodeDelay(), expected.NodeDelay());
}

TEST(Hcm6thDocument, AnAnswerThatIsNotWholeIsNoSuccess) {
    TestSignal signal;
    // converted while the analysis lasts
    signal.Node().SetLaneGroupTurnType(SB, LN_RIGHT_TURN, "Over");
    const SIM_HCM6th* former = &signal.Results<Hcm6th>();
    const std::string before = signal.Bytes();
    {
        const ScriptedComponent cut(
            [](std::string_view request) { return std::string(request.substr(0, 5000)); });
        EXPECT_EQ(signal.Analyse<Hcm6th>(), "HCM 6th Edition error occurred during computation.");
        EXPECT_EQ(THCM6thModel().SetNode(&signal.Node(), false),
                  "HCM 6th Edition error occurred during computation.");
    }
    {
        const ScriptedComponent refusing(
            [](std::string_view) { return EngineHcm6thComponent().ComputeJSON("{}"); });
        EXPECT_THROW(signal.Analyse<Hcm6th>(), Hcm6thComponentError);
    }
    EXPECT_EQ(&SIM_HCM6th::Of(signal.Node()), former);
    EXPECT_TRUE(signal.Bytes() == before);

    const ScriptedComponent silent([](std::string_view) { return "{}"; });
    EXPECT_EQ(signal.Results<Hcm6th>().IntVolumeN[1][2], 710);
    EXPECT_EQ(signal.Results<Hcm6th>().NodeDelay(), 0);
}
