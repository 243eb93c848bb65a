#include "NodeCompliance.h"
#include "modelHCM6th.h"
#include "PhaseSettings.h"
#include "ScriptedPrompts.h"
#include "SignalFixture.h"
#include "TurnTypes.h"
#include <gmock/gmock.h>

using testing::HasSubstr;

namespace {

std::string Refusal(TestSignal& signal, SignalMethod method) {
    return NodeCompliance(&signal.Node(), {method, UserIs::Absent}).Check();
}

void ShareLeftLane(TestSignal& s, const char* leg, int left, int thru) {
    s.Lanes(leg, {0, 50, true}, {2, 400}, {1, 50});
    s.Group(leg, LN_LEFT_TURN).mControlPhaseIds = {{{{{{{left}}}, {{{thru}}}}}}};
}

} // namespace

TEST(NodeCompliance, EachRuleGivesItsMessage) {
    const struct {
        void (*spoil)(TestSignal&);
        const char *hcm2010, *hcm6th = hcm2010; // a part of the message; empty: passes
    } cases[] = {
        {[](TestSignal& s) { s.Node().CreateApproach(9); }, "more than 4 approaches."},
        {[](TestSignal& s) { ShareLeftLane(s, "NB", 5, 2), ShareLeftLane(s, "SB", 1, 6); },
         "is needed for phases 1,5."},
        {[](TestSignal& s) { s.Plan().AddRef(7); }, "clustered intersections."},
        {[](TestSignal& s) { s.Phases("EB", LN_THRU, {2}, {}); }, "with phasing conflicts."},
        {[](TestSignal& s) {
             s.Phases("EB", LN_THRU, {4, 9}, {});
         },
         "does not support non-NEMA phasing."},
        {[](TestSignal& s) { s.Plan().mTimePlanPedHoldPhases[1][0] = 9; },
         "exclusive ped or hold phases."},
        {[](TestSignal& s) { s.Phases("NB", LN_RIGHT_TURN, {}, {8}); }, "custom phasing."},
        {[](TestSignal& s) { s.Plan().mTimePlaneBarRingPosPhases[3][1][2] = 3; },
         "Does not support multiple barriers."},
        {[](TestSignal& s) { s.Plan().mTimePlaneBarRingPosPhases[1][3][1] = 5; },
         "maximum of 2 rings."},
        {[](TestSignal& s) { s.Plan().mTimePlaneBarRingPosPhases[2][2][3] = 5; },
         "current Ring-Barrier", "current ring-barrier"},
        {[](TestSignal& s) {
             ShareLeftLane(s, "NB", 5, 2), s.Plan().mTimePlaneBarRingPosPhases[2][2][3] = 5;
         },
         "for phases 5.", "current ring-barrier"},
        {[](TestSignal& s) {
             s.Phases("SB", LN_THRU, {2}, {}), s.Phases("SB", LN_RIGHT_TURN, {}, {2}),
                 s.Phases("NB", LN_LEFT_TURN, {1}, {});
         },
         "Research does not support Non-NEMA phasing.",
         "methodology does not support Non-NEMA phasing."},
        {[](TestSignal& s) {
             s.Phases("NB", LN_LEFT_TURN, {1}, {}), s.Phases("SB", LN_LEFT_TURN, {}, {6}),
                 s.Phases("NB", LN_THRU, {2, 1}, {}), s.Phases("NB", LN_RIGHT_TURN, {}, {2, 1}),
                 s.Plan().mTimePlanRings[6] = 1;
         },
         "expects strict NEMA phasing."},
        {[](TestSignal& s) {
             s.Node().SetNodeData(ACTUATED_CONTROLLER_TYPE, itControlType),
                 s.Group("WB", LN_THRU).mDetectsNumber = 0;
         },
         "without detectors", ""},
        {[](TestSignal& s) {
             s.Node().SetNodeData(SEMI_CONTROLLER_TYPE, itControlType);
             s.Group("WB", LN_THRU).mLaneGroupDetects[0].mDetectorPosition = 21;
         },
         "further than 20 feet", ""},
        {[](TestSignal& s) {
             s.Node().SetNodeData(SEMI_CONTROLLER_TYPE, itControlType);
             s.Group("WB", LN_THRU).mLaneGroupDetects[0].mDetectorPosition = 20;
             s.net.convertUnits(true);
         },
         ""},
        {[](TestSignal& s) { s.Leg("EB").mApproachSpeed = 56; }, "25 and 55 mph", "25 to 55 mph."},
        {[](TestSignal& s) { // nobody arrives by it
             s.Lanes("EB", {}, {}, {}), s.Leg("EB").mApproachSpeed = 60;
         },
         ""},
        {[](TestSignal& s) { s.net.convertUnits(true), s.Leg("EB").mApproachSpeed = 39; },
         "25 and 55 mph", "25 to 55 mph."},
        {[](TestSignal& s) { // 25 and 55 mph
             s.net.convertUnits(true);
             s.Leg("EB").mApproachSpeed = 40, s.Leg("WB").mApproachSpeed = 89;
         },
         ""},
        {[](TestSignal& s) { s.Phase(7).mPhaseYellowTime = 29; }, "yellow change"},
        {[](TestSignal& s) { s.Phase(7).mPhaseAllRedtime = 61; }, "red clearance"},
        {[](TestSignal& s) { s.Phases("NB", LN_RIGHT_TURN, {}, {-1}); }, "free right turn mode."},
        {[](TestSignal& s) {
             s.Phases("NB", LN_RIGHT_TURN, {}, {-1}), s.Leg("NB").mRightChannelType = 2;
         },
         ""},
        {[](TestSignal& s) { s.Plan().mTimePlanCycle = 5501; }, "Cycle length is greater"},
        {[](TestSignal& s) { s.Group("NB", LN_U_TURN).mLaneGroupVolume = 5; },
         "U-Turning movements.", "u-turn movements."},
        {[](TestSignal& s) {
             s.Leg("EB").mApproachSpeed = 25, s.Leg("WB").mApproachSpeed = 55,
             s.Plan().mTimePlanCycle = 5500;
             s.Phase(2).mPhaseYellowTime = 30, s.Phase(4).mPhaseYellowTime = 60,
             s.Phase(4).mPhaseAllRedtime = 60;
         },
         ""},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(&c - cases);
        TestSignal signal;
        c.spoil(signal);
        for (const auto& [method, part] :
             {std::pair{SignalMethod::Hcm2010, c.hcm2010}, {SignalMethod::Hcm6th, c.hcm6th}}) {
            const std::string message = Refusal(signal, method);
            EXPECT_THAT(message, HasSubstr(part));
            EXPECT_EQ(message.empty(), *part == 0) << message;
        }
    }
}

TEST(NodeCompliance, TheModelHasItsOwnOrderAndWords) {
    TestSignal signal;
    signal.Plan().mTimePlaneBarRingPosPhases[2][2][3] = 5;
    THCM6thModel model;
    EXPECT_EQ(model.SetNode(&signal.Node(), false),
              "HCM 6th Edition analysis does not support current Ring-Barrier structure.");
    EXPECT_EQ(model.GetNode(), nullptr);
    ShareLeftLane(signal, "NB", 5, 2);
    EXPECT_THAT(model.SetNode(&signal.Node(), false),
                HasSubstr("Left-turn bay is needed for phases 5."));
    EXPECT_EQ(model.SetNode(nullptr, false), "Invalid Node.");
}

TEST(NodeCompliance, RightTurnsAreConvertedForGoodOnlyWhenTheUserAgrees) {
    TestSignal signal;
    signal.Node().SetLaneGroupTurnType(2, LN_RIGHT_TURN, "Prot");
    signal.Group("NB", LN_RIGHT_TURN).SetData(40, itPeds);
    signal.Node().SetLaneGroupTurnType(8, LN_RIGHT_TURN, "Over");
    signal.Node().SetLaneGroupTurnType(4, LN_RIGHT_TURN, "pt+ov");
    signal.Group("EB", LN_RIGHT_TURN).SetData(10, itBikes);
    const std::string before = signal.Bytes();

    const float unasked = signal.Results<Hcm2010>().NodeDelay();
    EXPECT_TRUE(signal.Bytes() == before);

    ScriptedPrompts prompts{{mrCancel}, {mrOk}};
    EXPECT_EQ(signal.Analyse<Hcm2010>(UserIs::Present),
              "HCM 2010 does not allow existing right turn type.");
    EXPECT_TRUE(signal.Bytes() == before);
    EXPECT_EQ(prompts.asked[0], "Right turn type \"Prot\" conflicts with pedestrian "
                                "volume.\r\nPress OK to change to \"Perm\".\r\n\r\n"
                                "Right turn type \"Over\" not supported by HCM 2010 computational "
                                "engine.\r\nPress OK to change to \"pm+ov\".\r\n\r\n"
                                "Right turn type \"pt+ov\" conflicts with pedestrian "
                                "volume.\r\nPress OK to change to \"pm+ov\".\r\n\r\n");

    EXPECT_EQ(signal.Analyse<Hcm2010>(UserIs::Present), "");
    EXPECT_EQ(TurnTypeOf(signal.Group("NB", LN_RIGHT_TURN)), R_PERM_TURN_TYPE);
    EXPECT_EQ(TurnTypeOf(signal.Group("SB", LN_RIGHT_TURN)), R_PERM_OVER_TURN_TYPE);
    EXPECT_EQ(TurnTypeOf(signal.Group("EB", LN_RIGHT_TURN)), R_PERM_OVER_TURN_TYPE);
    EXPECT_EQ(SIM_HCM2010::Of(signal.Node()).NodeDelay(), unasked);

    signal.net.undoMang.PerformUndo();
    const auto types = [&signal] {
        return std::array{TurnTypeOf(signal.Group("NB", LN_RIGHT_TURN)),
                          TurnTypeOf(signal.Group("SB", LN_RIGHT_TURN)),
                          TurnTypeOf(signal.Group("EB", LN_RIGHT_TURN))};
    };
    const std::array<int, 3> chosen{R_PROT_TURN_TYPE, R_OVER_TURN_TYPE, R_PROT_OVER_TURN_TYPE};
    EXPECT_EQ(types(), chosen);

    // He is asked again once he chooses such a type, but not for permitting another turn.
    signal.Node().SetLaneGroupTurnType(2, LN_RIGHT_TURN, "Perm");
    EXPECT_EQ(signal.Analyse<Hcm2010>(UserIs::Present), "");
    EXPECT_EQ(types()[1], R_OVER_TURN_TYPE);
    signal.net.undoMang.PerformUndo();
    for (const char* type : {"Over", "Prot", "pt+ov"}) {
        prompts.answers = {{mrOk}};
        signal.Node().SetLaneGroupTurnType(6, LN_RIGHT_TURN, type);
        EXPECT_EQ(signal.Analyse<Hcm2010>(UserIs::Present), "");
        EXPECT_TRUE(prompts.answers.empty()) << type;
        for (int step = 0; step < 2; ++step) signal.net.undoMang.PerformUndo();
        EXPECT_EQ(types(), chosen) << type;
    }
}

TEST(NodeCompliance, UTurnsAreLeftOutOnlyWhenTheUserAgrees) {
    TestSignal signal;
    signal.Group("NB", LN_U_TURN).mLaneGroupLanesNumber = 1; // empty: nothing to ask
    EXPECT_EQ(signal.Analyse<Hcm6th>(), "");
    signal.Group("NB", LN_U_TURN).mLaneGroupVolume = 5;
    ScriptedPrompts prompts{{mrCancel}, {mrOk}, {mrOk}};
    EXPECT_THAT(signal.Analyse<Hcm6th>(UserIs::Present), HasSubstr("u-turn movements."));
    EXPECT_THAT(prompts.asked.back(), HasSubstr("Press OK to leave out 5 of "));
    EXPECT_NE(signal.Analyse<Hcm6th>(), "");
    EXPECT_EQ(signal.Analyse<Hcm6th>(UserIs::Present), "");
    EXPECT_EQ(signal.Analyse<Hcm6th>(), "");
    EXPECT_NE(signal.Analyse<Hcm2010>(), ""); // for which nobody has agreed
    EXPECT_EQ(signal.Analyse<Hcm2010>(UserIs::Present), "");
    EXPECT_EQ(prompts.asked.size(), 3u);
}

TEST(NodeCompliance, AWalkLongerThanTheGreenIsCut) {
    TestSignal signal;
    for (const int id : {4, 8}) {
        signal.Phase(id).mIsPedestrianPhase = true;
        signal.Phase(id).mWalkTime = 70;
        signal.Phase(id).mFlashDontWalkTime = 220;
    }
    const std::string before = signal.Bytes();
    EXPECT_EQ(signal.Analyse<Hcm2010>(), "Pedestrian Green has to be less than Phase Max Green.");
    EXPECT_EQ(signal.Results<Hcm6th>().PhasePedGreenN[1][4], 26.5);
    EXPECT_TRUE(signal.Bytes() == before);
    std::string question;
    EXPECT_FALSE(
        SignalHCM6thSupportPhaseSettings::viewmodelDoGetPhaseSettings(signal.Node(), question));

    ScriptedPrompts prompts{{mrOk}, {mrCancel}, {mrCancel}, {mrCancel}, {mrOk}};
    EXPECT_EQ(signal.Analyse<Hcm2010>(UserIs::Present), "");
    EXPECT_EQ(prompts.asked[0], question);
    EXPECT_TRUE(signal.net.mNetworkIsChanged);

    THCM6thModel model; // asks for each of the two phases until one answer is OK
    EXPECT_EQ(
        model.SetNode(&signal.Node(), true),
        "HCM 6th Computation does not support pedestrian interval less than phase max green.");
    EXPECT_EQ(model.SetNode(&signal.Node(), true), "");
    EXPECT_EQ(model.SetNode(&signal.Node(), true), "");
    EXPECT_TRUE(prompts.answers.empty());

    // the 6th edition's sheet approves without asking
    signal.Node().*kHcm6th.approved.reducedPedGreen = false;
    EXPECT_EQ(signal.Analyse<Hcm6th>(UserIs::Present), "");
    EXPECT_TRUE(signal.Node().*kHcm6th.approved.reducedPedGreen);
}
