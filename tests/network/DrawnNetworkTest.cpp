#include "DrawnNetwork.h"
#include "EditorNetwork.h"
#include "PonNodestUnit.h"
#include "TemporaryFolder.h"
#include "TestFolders.h"
#include <gmock/gmock.h>

namespace {

struct DrawnHarbor : testing::Test {
    DrawnHarbor() { net.OpenFile(SampleFile("Harbor Boulevard.pon"), true); }
    std::vector<int> Missing() {
        SIM_Scene scene;
        net.Drawn().Terrain().MakeNetworkScene(scene, false);
        std::vector<int> ids;
        for (TCNode* node : net.Nodes())
            if (!net.Drawn().Node(node->mNodeId)) ids.push_back(node->mNodeId);
        return ids;
    }
    template <typename Change> void Edit(int id, Change change) {
        const NodeEdit edit(*net.NetNode(id), dirLane);
        change(*net.NetNode(id));
    }

    EditorNetwork editor;
    TSNetwork& net = editor.net;
};

TEST_F(DrawnHarbor, CatchesUpWithEditsThatNobodyLookedAt) {
    const auto lanes = [this](int node) {
        return net.Drawn().Node(node)->GetLink(4)->mLinkLanesNumberAtExit;
    };
    ASSERT_EQ(lanes(1), 3);
    for (const int node : {1, 8})
        net.NetNode(node)->GetLG(4, LN_LEFT_TURN)->SetData(2, IT_LANE_GROUP_LANES);
    net.NetNode(4)->GetLG(4, LN_THRU)->SetData(500, itVolume);
    EXPECT_EQ(lanes(1), 4);
    EXPECT_EQ(lanes(8), 4);
    EXPECT_EQ(net.Drawn().TimesBuilt(), 1);
}

TEST_F(DrawnHarbor, LeavesOutOnlyWhatCannotBeDrawnUntilItIsMended) {
    EXPECT_THAT(Missing(), testing::IsEmpty());
    editor.host.log.clear();
    Edit(9, [](TCNode& circle) { circle.mCircleOutsideRadius = 0; });
    EXPECT_THAT(Missing(), testing::ElementsAre(9));
    net.MoveNetworkNode(7, {4'450'000, -330, 0});
    EXPECT_THAT(Missing(), testing::ElementsAre(9)); // only the endless streets are missing
    Missing();
    for (const char* node : {"Node #7 ", "Node #9 "})
        EXPECT_THAT(editor.host.log, testing::Contains(testing::HasSubstr(node)).Times(1));
    net.undoMang.PerformUndo();
    net.undoMang.PerformUndo();
    EXPECT_THAT(Missing(), testing::IsEmpty());
}

// What no sheet takes, and what sheets, reports and diagrams stumbled over.
TEST_F(DrawnHarbor, ImpossibleValuesOfAFileGiveWay) {
    const TemporaryFolder folder;
    const auto through = [this]() -> TSLaneGroup& {
        return *SLaneGroup(*net.NetNode(1), 4, LN_THRU);
    };
    net.TSPercent = static_cast<eTSPercent>(192);
    net.mHCM2010IterationNumberDiff = net.mHCM6thIterationNumberDiff = INT16_MAX;
    through().SPlan()->RefPos = static_cast<eRefPos>(156);
    net.dataDateDisp = INT32_MAX;
    net.GetApprch(11, 4)->mApproachUnsigType = static_cast<SIM_UnsigAproachType>(9);
    through().mSatFlowRateProt = MakeOverridden(kOverridableValueMask);
    through().mLaneUtilFactorOv = MakeOverridden(kOverridableValueMask);
    through().mSatFlowRatePerm = MakeOverridden(10'000);
    through().mLaneWidth = INT16_MAX;
    through().mPeakHourFactor = through().growthFactor = -1;
    net.SaveFile(folder / "spoilt.pon", TCNetwork::SaveMode::Copy);
    net.OpenFile(folder / "spoilt.pon", true);

    EXPECT_EQ(net.TSPercent, ts50);
    EXPECT_EQ(through().SPlan()->RefPos, refGreen);
    EXPECT_LE(std::max(net.GetIterationNumber(kHcm2010), net.GetIterationNumber(kHcm6th)), 100);
    EXPECT_EQ(int{net.dataDateDisp}, -1);
    EXPECT_EQ(net.GetApprch(11, 4)->mApproachUnsigType, UNSIGNAL_STOP);
    EXPECT_EQ(OverridableValue(through().mSatFlowRatePerm), 10'000);
    EXPECT_EQ(through().SPlan()->GetMaxSplit({{{31}}}, {}), 0)
        << "a phase without a place in the rings";
    EXPECT_EQ(through().mLaneWidth, kWidestLane);
    EXPECT_EQ(through().mPeakHourFactor, 100);
    EXPECT_EQ(through().growthFactor, 0);
    DelayInfo ratio;
    EXPECT_NO_THROW(through().CalcVCRatioAct(ratio));
}

} // namespace
