#include "CommonExceptionsUnit.h"
#include "LogLines.h"
#include "PonDetectFrm.h"
#include "PonDetectTemplUnit.h"
#include "PonNodeEditFrm.h"
#include "PonOverlapFrm.h"
#include "PonPhaseWindFrm.h"
#include "PonPropLaneFrm.h"
#include "PonSimulateFrm.h"
#include "PonTimingFrm.h"
#include "PonVirtualControllerDataUnit.h"
#include "PonVirtualControllerFrm.h"
#include "PonVolumeFrm.h"
#include "ScriptedPrompts.h"
#include "SheetFixture.h"
#include "SheetNames.h"
#include "TypedFields.h"
#include <QComboBox>
#include <random>

namespace {

class AgreeingPrompts : public ScriptedPrompts {
public:
    AgreeingPrompts() : ScriptedPrompts({}) {}
    int Message(const MessagePrompt& prompt) override {
        return prompt.buttons & mbOK ? mrOk : mrNo;
    }
};

template <class Sheet> TChildForm* New(IMainWindow& main) {
    return new Sheet(main);
}

class EverySheet
    : public SheetTest,
      public testing::WithParamInterface<std::tuple<TChildForm* (*)(IMainWindow&), bool>> {
protected:
    EverySheet() {
        const auto [make, metric] = GetParam();
        if (make == New<TmVirtControllerForm>) net.ChangeNodeControlType(1, NTCIP_CONTROLLER_TYPE);
        net.AddDefaultTemplates();
        net.convertUnits(metric);
        net.undoMang.Clear();
        main.node = 1;
        form.reset(make(main));
        main.panel.show();
        form->show();
        main.panel.activateWindow();
        form->FormPrepare(main);
        host.refresh = [this] { form->UpdateUI(); };
        QApplication::processEvents();
        SetAfterException([] { ADD_FAILURE() << "an error was shown"; });
    }
    ~EverySheet() override { SetAfterException({}); }

    std::unique_ptr<TChildForm> form;
};

TEST_P(EverySheet, WalkingAndNonsenseChangeNothing) {
    host.refreshes = 0;
    net.mNetworkIsChanged = false;
    for (QWidget* child : form->findChildren<QWidget*>()) {
        auto* grid = dynamic_cast<TPropSheet*>(child);
        if (!grid) continue;
        grid->setFocus();
        for (int row = 1; row < grid->RowCount(); ++row)
            for (int col = 1; col < std::min(grid->ColCount(), 5); ++col) {
                grid->FocusCellAt(col, row, true);
                const eRowType type = grid->RowInfo(row).RowType;
                if (grid->InputMode() == imEdit && type != riString && type != riLongString &&
                    type != riMemo)
                    Type("?");
                Press(Qt::Key_Tab);
            }
    }
    EXPECT_EQ(host.refreshes, 0);
    EXPECT_FALSE(net.mNetworkIsChanged);
}

TEST_P(EverySheet, ShowsWhatIsTypedOrRefusesItInEveryRegion) {
    AgreeingPrompts prompts;
    const LogLines quiet;
    for (QWidget* child : form->findChildren<QWidget*>())
        if (auto* sheet = dynamic_cast<TPropSheet*>(child)) HoldToTheLaw(*sheet);
}

// Limits, values beyond them and all choices, in any order; the sheet is filled and painted after
// each.
TEST_P(EverySheet, SurvivesExtremeEntries) {
    AgreeingPrompts prompts;
    const LogLines quiet;
    std::mt19937 random(7);
    const auto below = [&](int count) {
        return static_cast<int>(random() % static_cast<unsigned>(count));
    };
    TPropSheet& grid = dynamic_cast<TPropForm&>(*form).GetPropSheet();
    for (int edit = 0; edit < 60 && grid.ColCount() > 1; ++edit) {
        const int col = 1 + below(grid.ColCount() - 1), row = 1 + below(grid.RowCount() - 1);
        const TRowInfo info = grid.RowInfo(row);
        if (info.RowLabel == "Node #" || info.RowLabel == "Link OD Volumes" ||
            info.RowType == riColor)
            continue;
        SCOPED_TRACE(info.RowLabel);
        grid.setFocus();
        grid.FocusCellAt(col, row, true);
        const char* const texts[] = {"0", "1", "-99999", "99999999999", "7", "16", "3 4"};
        if (auto* list = qobject_cast<QComboBox*>(grid.OpenControl()))
            list->setCurrentIndex(below(list->count()));
        else if (grid.OpenControl())
            Type(texts[below(std::size(texts))]);
        else
            Press(Qt::Key_Space);
        grid.PostInput();
        EXPECT_EQ(net.GetTimesIn(), 0);
    }
    form->grab();
    UndoAll();
}

// While another window is in front the sheet learns nothing of what happens to its intersection.
TEST_P(EverySheet, WakesOnAnotherIntersectionWhenItsFormerOneHasChanged) {
    AgreeingPrompts prompts;
    TPropSheet& grid = dynamic_cast<TPropForm&>(*form).GetPropSheet();
    for (int row = 1; row < grid.RowCount(); ++row) {
        if (grid.RowInfo(row).RowType != riComboDyn) continue;
        SCOPED_TRACE(grid.RowInfo(row).RowLabel);
        grid.setFocus();
        grid.FocusCellAt(grid.ColCount() > 2 ? 2 : 1, row, true);
        const auto refresh = std::exchange(host.refresh, nullptr);
        net.ChangeNodeControlType(1, UNSIGNALLED_CONTROLLER_TYPE);
        form->SetNodeApproachNetwork(2, 0, &net);
        UndoAll();
        form->SetNodeApproachNetwork(1, 0, &net);
        host.refresh = refresh;
    }
}

TEST_P(EverySheet, WhatANameChoosesStaysChosen) {
    for (QWidget* child : form->findChildren<QWidget*>())
        if (auto* sheet = dynamic_cast<TPropSheet*>(child))
            ExpectNamesToChoose(*sheet, [this] { form->UpdateUI(); });
}

INSTANTIATE_TEST_SUITE_P(
    InFeetAndMetres, EverySheet,
    testing::Combine(testing::Values(New<TPropLaneWnd>, New<TVolumeWnd>, New<TTimingWnd>,
                                     New<TPhaseWnd>, New<TSimulateWnd>, New<TDetectorWnd>,
                                     New<TNodeEditWnd>, New<TmVirtControllerForm>),
                     testing::Bool()));

TEST_F(SheetTest, SimulationSheetKnowsBaysAndBends) {
    const auto form = Open<TSimulateWnd>(1);
    TPropSheet& sheet = form->GetPropSheet();
    EXPECT_EQ(sheet.CellState(Column(sheet, "EBR"), RowOf(sheet, "Taper Length (ft)")), csDisabled);
    Enter(sheet, Column(sheet, "EBR"), "Storage Length (ft)", "90");
    Enter(sheet, Column(sheet, "EBR"), "Taper Length (ft)", "45");
    EXPECT_EQ(net.GetApprch(1, 4)->mTaper[SIM_RIGHT], 45);
    EXPECT_EQ(net.GetApprch(1, 4)->mStorageLength[SIM_LEFT], 150);
    form->SetNodeApproachNetwork(5, 0, &net);
    Enter(sheet, 1, "Lane Alignment", "R");
    Enter(sheet, 1, "Headway Factor", "1.2");
    EXPECT_TRUE(net.GetApprch(5, 4)->bDropLeft);
    EXPECT_EQ(net.GetApprch(5, 4)->appHeadway, 120);
}

TEST_F(SheetTest, DetectorSheetGrowsWithItsDetectors) {
    ScriptedPrompts prompts{{mrCancel}};
    const auto form = Open<TDetectorWnd>(1);
    TPropSheet& sheet = form->GetPropSheet();
    const int left = Column(sheet, "EBL");
    const TCLaneGroup& group = *net.NetNode(1)->GetLG(4, LN_LEFT_TURN);
    Enter(sheet, left, "Number of Detectors (#)", "3");
    EXPECT_EQ(sheet.RowCount(), 28);
    EXPECT_EQ(sheet.CellState(left + 1, RowOf(sheet, "Detector 3 Size (ft)")), csDisabled);
    Enter(sheet, left, "Detector 1 Position (ft)", "-4");
    Enter(sheet, left, "Detector 2 Position (ft)", "-7");
    EXPECT_EQ(group.mLaneGroupDetects[0].mDetectorPosition, -4);
    EXPECT_EQ(group.mLaneGroupDetects[1].mDetectorPosition, -7);
    Enter(sheet, left, "Detector 3 Type", "E");
    EXPECT_EQ(group.mLaneGroupDetects[2].mDetectorType, 2);
    Enter(sheet, left, "Detector 3 Channels", "12 13+14");
    EXPECT_EQ(Text(sheet, left, "Detector 3 Channels"), "12,13,14");
    for (const char* refused : {"256", "1 2 3 4 5", "12a"}) {
        Enter(sheet, left, "Detector 3 Channels", refused);
        EXPECT_EQ(Text(sheet, left, "Detector 3 Channels"), "12,13,14");
    }
    Enter(sheet, left, "Add/Update Template", "Long loop");
    EXPECT_EQ(Text(sheet, left, "Detector Template"), "Long loop");
    Enter(sheet, left + 1, "Add/Update Template", "Long loop"); // asks, and is told no
    Enter(sheet, left + 1, "Detector Template", "Lo");
    EXPECT_EQ(Text(sheet, left + 1, "Detector 2 Position (ft)"), "-7");
}

TEST_F(SheetTest, ControllerSheetEditsHeadsAndOverlapsOfItsOwnNodeOnly) {
    net.ChangeNodeControlType(1, NTCIP_CONTROLLER_TYPE);
    const auto form = Open<TmVirtControllerForm>(1);
    TPropSheet &heads = form->GetPropSheet(), &overlaps = form->mPhaseOverlapsWnd->GetPropSheet();
    net.mNetworkIsChanged = false;
    Enter(heads, 2, "Signal Head Channel 2", "5");
    EXPECT_TRUE(net.mNetworkIsChanged);
    Enter(overlaps, 3, "Overlap Type", "1");
    Enter(overlaps, 3, "Overlap Included Phases", "2 6");
    Enter(overlaps, 2, "Yellow Time (s)", "4.5"); // the drawn node is built anew
    const SIM_VirtualControllerData& data = *VirtualControllerDataOf(net, net.NetNode(1));
    EXPECT_EQ(data.mSignalsHeads[2].mHeadChannel2, 5);
    EXPECT_EQ(data.mVirtualControllerOverlaps[3].mOverlapIncludedPhases, (VirtualPhaseList{2, 6}));
    EXPECT_EQ(Plan().GetPhaseObject(2)->mPhaseYellowTime, 45);
    form->SetNodeApproachNetwork(2, 0, &net);
    EXPECT_EQ(heads.ColCount(), 1);
    EXPECT_EQ(overlaps.CellState(2, RowOf(overlaps, "Yellow Time (s)")), csDisabled);
    form->SetNodeApproachNetwork(1, 0, &net);
    EXPECT_EQ(Text(heads, 2, "Signal Head Channel 2"), "5");
}

} // namespace
