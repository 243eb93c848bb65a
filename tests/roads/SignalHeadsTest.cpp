#include "NetworkBuilder.h"
#include "PonSignalUnit.h"
#include "PonVirtualControllerUnit.h"
#include "TemporaryFolder.h"
#include <gtest/gtest.h>

namespace {

// Four streets of 1000 ft into signal 1, a lane of 12 ft on each leg; phases 2 and 6 north-south, 4
// and 8 east-west.
class SignalisedCrossing : public testing::Test {
protected:
    SignalisedCrossing() {
        net.mIsMetric = false;
        NetworkBuilder builder(net);
        builder.Signal(1, 5000, 5000);
        builder.Crossroads(1, 1000, {.south = 2, .north = 4, .west = 5, .east = 3});
        for (const char* leg : {"NB", "SB", "EB", "WB"})
            builder.Leg(1, leg, {0, 0}, {1, 300}, {0, 0});
        builder.Timing(1, PRETIMED_CONTROLLER_TYPE, 0, {{2, 50}, {4, 40}, {6, 50}, {8, 40}});
    }
    TSignalized& Draw() {
        for (int id = 1; id <= net.mMaxNodeId; ++id)
            if (TCNode* node = net.NetNode(id)) node->RecalcStage1(3);
        terrain.MakeTerrainFromNetwork(true);
        return Signal();
    }
    TSignalized& Signal() { return static_cast<TSignalized&>(*terrain.DrawnNode(1)); }
    TCTimePlan& Plan() { return *net.NetNode(1)->Plan(); }

    TCNetwork net;
    SIM_NetworkTerrain terrain{net};
};

std::pair<int, int> XY(const PointInfo& point) {
    return {point.x, point.y};
}

} // namespace

// Seen from the south: the stop bars' ends lie 120 beside and 280 before the node, the lane's
// centre 60 to the right. Of the corners beyond the node the right one of the north leg is nearest
// to 40 ft ahead.
TEST_F(SignalisedCrossing, TheArmReachesFromTheFarRightCornerOverTheLane) {
    const TSignalized& node = Draw();
    const SIM_SignalsBoxesArm& arm = *node.mSignalsBoxesArms[2];
    EXPECT_EQ(XY(arm.mSignalPoleLineInfo.p1), std::pair(50180, 50280)) << "6 ft beside the street";
    EXPECT_EQ(arm.mSignalPoleLineInfo.p2.z, 250);
    EXPECT_EQ(XY(arm.mSignalArmLineInfo.p2), std::pair(50053, 50280))
        << "half a head beyond the lane's centre";
    const SIM_SignalsBox* head = arm.Head(0);
    ASSERT_TRUE(head);
    EXPECT_EQ(head->SignalsBoxType(), PROTECTED_BOX_TYPE);
    EXPECT_EQ(XY(head->mSignalBoxBottom[0]), std::pair(50030, 50280))
        << "6 ft wide from above, before the arm";
    EXPECT_EQ(XY(head->mSignalBoxBottom[2]), std::pair(50090, 50220));
    EXPECT_EQ(head->mBulbRadius, 25);
    EXPECT_EQ(head->mSignalBoxTop3D[0].z, 250 + 7);
    EXPECT_EQ(head->mSignalBoxBottom3D[0].z, 250 + 7 - 3 * 15) << "three lamps";

    EXPECT_TRUE(node.PointOnSignal({50100, 50280, 0}, 2));
    EXPECT_FALSE(node.PointOnSignal({50100, 50230, 0}, 2));
    EXPECT_FALSE(node.PointOnSignal({49900, 50280, 0}, 2));
}

TEST_F(SignalisedCrossing, PedestriansWalkBesideTheParallelTraffic) {
    Plan().GetCPhaseObject(2)->nNumPeds = 11;
    const TNode& node = Draw();
    for (const auto& [leg, phase] : {std::pair{2, 4}, {6, 2}, {8, 8}, {4, 6}})
        EXPECT_EQ(node.GetLink(leg)->mLinkPedestrianPhase, phase) << "across leg " << leg;
    EXPECT_EQ(node.GetLink(6)->mLinkPedestrianNumber, 11);
    EXPECT_EQ(node.GetLink(2)->mLinkPedestrianNumber, 0);
}

// Its left turn has an arrow as long as the street's green, and turns over one of the crosswalks.
TEST_F(SignalisedCrossing, PedestriansWalkOnBothSidesOfAOneWayStreet) {
    constexpr int kOneWay = 6, kThrough = 8, kLeft = 3;
    NetworkBuilder builder(net);
    builder.Leg(1, "WB", {1, 100}, {1, 300}, {0, 0});
    builder.Leg(1, "EB", {0, 0}, {0, 0}, {0, 0});
    Plan().SetPhase(4, nullptr);
    builder.Timing(1, ACTUATED_CONTROLLER_TYPE, 0, {{2, 50}, {3, 40}, {6, 50}, {8, 40}});
    for (const int id : {2, 3, 6, 8}) Plan().GetCPhaseObject(id)->mIsPedestrianPhase = id != kLeft;
    const TNode& node = Draw();
    ASSERT_EQ(
        net.NetNode(1)->GetApproach(kOneWay)->GetLaneGroup(LN_LEFT_TURN)->PhaseId(SIM_PROTECTED, 0),
        kLeft);
    for (const int leg : {2, 8})
        EXPECT_EQ(node.GetLink(leg)->mLinkPedestrianPhase, kThrough) << "across leg " << leg;
}

TEST(SignalHeads, ShowEachMovementOfALaneWhatItNeeds) {
    TCNetwork net;
    const SIM_NetworkTerrain terrain(net);
    const auto plan =
        std::static_pointer_cast<TCTimePlan>(std::shared_ptr<TBaseClass>(net.Make(OT_TIME_PLAN)));
    struct Need {
        SIM_SignalBulbType bulb;
        DirectionEnum movement;
    };
    const Need through{BALL_BULB_TYPE, LN_THRU}, left{LEFT_BULB_TYPE, LN_LEFT_TURN},
        permLeft{PERM_LEFT_BULB_TYPE, LN_LEFT_TURN};
    const Need right{PERM_RIGHT_BULB_TYPE, LN_RIGHT_TURN},
        right2{PERM_RIGHT_BULB_TYPE, LN_RIGHT_TURN_2};
    const Need protRight{RIGHT_BULB_TYPE, LN_RIGHT_TURN},
        flashing{FYA_LEFT_BULB_TYPE, LN_LEFT_TURN},
        flashingRight{FYA_RIGHT_BULB_TYPE, LN_RIGHT_TURN};
    const SIM_TrafficSignalEnumSet red, protGreen{PROT_GREEN_TRAFFIC_SIGNAL},
        permGreen{PERM_GREEN_TRAFFIC_SIGNAL};
    const struct {
        std::vector<Need> needs;
        SIM_SignalsBoxType type;
        int bulbs;
        SIM_TrafficSignalEnumSet prime, second;
        DirectionEnum asks;
        SIM_TrafficSignalEnum sees;
    } cases[] = {
        {{}, EMPTY_BOX_TYPE, 0, protGreen, red, LN_THRU, NA_TRAFFIC_SIGNAL},
        {{through}, PROTECTED_BOX_TYPE, 3, protGreen, red, LN_THRU, PROT_GREEN_TRAFFIC_SIGNAL},
        {{through}, PROTECTED_BOX_TYPE, 3, red, red, LN_LEFT_TURN, NA_TRAFFIC_SIGNAL},
        {{through, right},
         PROTECTED_BOX_TYPE,
         3,
         protGreen,
         red,
         LN_RIGHT_TURN,
         PERM_GREEN_TRAFFIC_SIGNAL},
        {{through, permLeft},
         PROT_THRU_PERM_LEFT_BOX_TYPE,
         4,
         protGreen,
         permGreen,
         LN_LEFT_TURN,
         PERM_GREEN_TRAFFIC_SIGNAL},
        {{through, left, permLeft},
         PROT_THRU_PROT_LEFT_BOX_TYPE,
         5,
         protGreen,
         red,
         LN_U_TURN,
         PROT_GREEN_TRAFFIC_SIGNAL},
        {{left, permLeft},
         PROT_PERM_LEFT_BOX_TYPE,
         6,
         permGreen,
         red,
         LN_LEFT_TURN_2,
         PERM_GREEN_TRAFFIC_SIGNAL},
        {{left, flashing},
         FYA_LEFT_BOX_TYPE,
         4,
         permGreen,
         red,
         LN_LEFT_TURN,
         PERM_GREEN_TRAFFIC_SIGNAL},
        {{through, permLeft},
         PROT_THRU_PERM_LEFT_BOX_TYPE,
         4,
         protGreen,
         permGreen,
         LN_U_TURN,
         PERM_GREEN_TRAFFIC_SIGNAL},
        {{left, flashing},
         FYA_LEFT_BOX_TYPE,
         4,
         protGreen,
         red,
         LN_U_TURN,
         PROT_GREEN_TRAFFIC_SIGNAL},
        {{protRight, flashingRight},
         FYA_RIGHT_BOX_TYPE,
         4,
         permGreen,
         red,
         LN_RIGHT_TURN_2,
         PERM_GREEN_TRAFFIC_SIGNAL},
        {{through, flashingRight},
         PROT_THRU_PERM_RIGHT_BOX_TYPE,
         4,
         protGreen,
         permGreen,
         LN_RIGHT_TURN_2,
         PERM_GREEN_TRAFFIC_SIGNAL},
        {{protRight},
         PROTECTED_RIGHT_BOX_TYPE,
         3,
         protGreen,
         red,
         LN_RIGHT_TURN_2,
         PROT_GREEN_TRAFFIC_SIGNAL},
        {{protRight}, PROTECTED_RIGHT_BOX_TYPE, 3, protGreen, red, LN_THRU, NA_TRAFFIC_SIGNAL},
        {{right}, PERMITED_RIGHT_BOX_TYPE, 3, red, red, LN_RIGHT_TURN, PERM_RED_TRAFFIC_SIGNAL},
        {{right}, PERMITED_RIGHT_BOX_TYPE, 3, red, red, LN_RIGHT_TURN_2, STOP_TRAFFIC_SIGNAL},
        {{right2}, PERMITED_RIGHT_BOX_TYPE, 3, red, red, LN_RIGHT_TURN_2, STOP_TRAFFIC_SIGNAL},
    };
    for (const auto& c : cases) {
        LaneBulbs lane;
        for (const Need& need : c.needs) {
            lane.enabled[need.bulb] = true;
            lane.directions[need.bulb] = need.movement;
        }
        SIM_SignalsBox head(terrain);
        head.SetSignalBoxByBulbs(lane);
        EXPECT_EQ(head.SignalsBoxType(), c.type);
        EXPECT_EQ(head.mBulbsNumber, c.bulbs);
        head.LightBulbsByIndication(2, c.prime, c.second, head.GetSignalsBoxDirections(), *plan);
        EXPECT_EQ(head.GetTrafficSignal(c.asks), c.sees)
            << SignalsBoxTypeName(c.type) << " for movement " << c.asks;
    }
}

// Its red is a ball, with or without an arrow of its own.
TEST(SignalHeads, ARightTurnGoesOnRedWhereItMay) {
    TCNetwork net;
    const SIM_NetworkTerrain terrain(net);
    for (const std::vector<SIM_SignalBulbType>& bulbs : {std::vector{RIGHT_BULB_TYPE},
                                                         {RIGHT_BULB_TYPE, PERM_RIGHT_BULB_TYPE},
                                                         {RIGHT_BULB_TYPE, FYA_RIGHT_BULB_TYPE}})
        for (const bool forbidden : {false, true}) {
            LaneBulbs lane{.noRightTurnOnRed = forbidden};
            for (const SIM_SignalBulbType bulb : bulbs) {
                lane.enabled[bulb] = true;
                lane.directions[bulb] = LN_RIGHT_TURN;
            }
            SIM_SignalsBox head(terrain);
            head.SetSignalBoxByBulbs(lane);
            head.mBulbs[1].mIsLighted = true;
            EXPECT_EQ(head.GetTrafficSignal(LN_RIGHT_TURN),
                      forbidden ? PROT_RED_TRAFFIC_SIGNAL : PERM_RED_TRAFFIC_SIGNAL)
                << SignalsBoxTypeName(head.SignalsBoxType());
        }
}

TEST_F(SignalisedCrossing, HeadsOfAnOutsideControllerKeepTheirChannels) {
    const TemporaryFolder folder;
    net.NetworkFileName = folder / "Grid.pon";
    Plan().mTimePlanControlType = NTCIP_CONTROLLER_TYPE;
    const auto data = [&]() -> SIM_VirtualControllerData& {
        return dynamic_cast<TVirtualController&>(*Signal().mSignalController)
            .mVirtualControllerData;
    };
    Draw();
    ASSERT_EQ(data().mSignalsHeadsNumber, 4);
    EXPECT_EQ(data().AddSignalsHead(data().mSignalsHeads[3]), 3) << "registered once";
    data().mSignalsHeads[2].mHeadChannel1 = 7;
    data().mCompatiblePhases[1] = {2, 6};
    data().mVirtualControllerOverlaps[16].mOverlapIncludedPhases = {4, -1};
    data().mVirtualControllerCrosswalksChannels[9] = 5;

    net.NetNode(1)->mNodeChangedFlags = dirLane;
    terrain.MakePartialNetwork();
    EXPECT_EQ(data().mSignalsHeads[2].mHeadChannel1, 7)
        << "what was entered outlives a change of the street";

    terrain.WriteVirtualControllers(net.NetworkFileName);
    const std::string text = FileContent(folder / "Grid_1.txt");
    EXPECT_TRUE(
        text.starts_with("1\t2\t3\t4\t5\t6\t7\t8\t9\t10\t11\t12\t13\t14\t15\t16\t\r\n2+6\t \t \t"))
        << text;
    EXPECT_NE(text.find(" \t4+Free\t\r\n"), std::string::npos);
    EXPECT_NE(text.find("\r\n4\r\n1\t2\t3\t4\t\r\n0\t7\t0\t0\t\r\n0\t0\t0\t0\t\r\n\r\n"),
              std::string::npos);
    EXPECT_EQ(std::ranges::count(text, '\n'), 19);

    SIM_VirtualControllerData read; // without heads: the channels of others say nothing
    EXPECT_TRUE(read.ReadVirtualControllerData(net.NetworkFileName, 1));
    EXPECT_EQ(read.mCompatiblePhases[1], (VirtualPhaseList{2, 6}));
    EXPECT_EQ(read.mVirtualControllerCrosswalksChannels[9], 0);
    EXPECT_FALSE(read.ReadVirtualControllerData(net.NetworkFileName, 2)) << "there is none";
    std::ofstream(folder / "Grid_2.txt") << "1\t\n2,6\t2 6\tx\t";
    EXPECT_FALSE(read.ReadVirtualControllerData(net.NetworkFileName, 2));
    EXPECT_EQ(read.mCompatiblePhases[2], (VirtualPhaseList{2, 6}));
}
