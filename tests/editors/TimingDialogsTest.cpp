#include "LogLines.h"
#include "NetworkGenerator.h"
#include "PonDetectTempFrm.h"
#include "PonDetectTemplUnit.h"
#include "PonLoadDefaultsFrm.h"
#include "PonNetsetFrm.h"
#include "PonPhaseTempFrm.h"
#include "PonRingBarrFrm.h"
#include "PonTimeClusterFrm.h"
#include "PonVolBalanceFrm.h"
#include "ScriptedPrompts.h"
#include "SheetFixture.h"
#include "TemporaryFolder.h"
#include "TimingCluster.h"
#include <QCheckBox>
#include <QComboBox>
#include <QLineEdit>
#include <QPushButton>
#include <QRadioButton>
#include <QTabWidget>

namespace {

using Ring = std::array<int16_t, 4>;

Ring RingOf(const BarRingPosPhases& layout, int barrier, int ring) {
    return {layout[barrier][ring][1], layout[barrier][ring][2], layout[barrier][ring][3],
            layout[barrier][ring][4]};
}

void Click(QDialog& dialog, const QString& caption) {
    for (QPushButton* button : dialog.findChildren<QPushButton*>())
        if (button->text() == caption || button->objectName() == caption) return button->click();
    ADD_FAILURE() << "no button " << caption.toStdString();
}

TEST(RingLayouts, TypedPhasesCountOnceAndLeaveNoGaps) {
    BarRingPosPhases typed{};
    typed[1][1] = {{2, 33, 1, 2}};
    typed[1][2] = {{0, 5, 1, 6}};
    typed[2][1] = {{1, 4}}; // the last of its ring goes on
    typed[2][2] = {{5, 6}}; // not the last; not in the first place
    const BarRingPosPhases layout = ReadSequence(typed);
    EXPECT_EQ(RingOf(layout, 1, 1), (Ring{2, 1}));
    EXPECT_EQ(RingOf(layout, 1, 2), (Ring{5, 6}));
    EXPECT_EQ(RingOf(layout, 2, 1), (Ring{1, 4}));
    EXPECT_EQ(RingOf(layout, 2, 2), Ring{});
    EXPECT_FALSE(IsStandardLayout(layout, {}));

    const BarRingPosPhases standard = MadeStandard(layout, {.first = true});
    EXPECT_EQ(RingOf(standard, 1, 1), (Ring{2, 1, 5, 6})); // the swapped pair stays
    EXPECT_EQ(RingOf(standard, 2, 2), (Ring{7, 8}));
    EXPECT_TRUE(IsStandardLayout(standard, {.first = true}));
    EXPECT_FALSE(IsStandardLayout(standard, {}));
}

TEST_F(SheetTest, RingDesignerActsOnOkOnly) {
    TRingBarrWnd designer(nullptr, {});
    InDialog(designer, [&] {
        designer.mDiamonButton->click();
        TStringGrid2& grid = *designer.mRingBarierStringGrid;
        grid.FocusCellAt(1, 1, true);
        const std::string before = grid.GetCells(1, 1);
        Type("9");
        Press(Qt::Key_Escape); // takes back the cell alone
        EXPECT_TRUE(designer.isVisible());
        EXPECT_EQ(grid.GetCells(1, 1), before);
        designer.reject();
    });
    designer.Show(Plan());
    EXPECT_FALSE(net.undoMang.CanUndo());
    InDialog(designer, [&] {
        designer.S1256->click();
        EXPECT_TRUE(designer.Manual->isChecked());
        designer.accept();
    });
    designer.Show(Plan());
    EXPECT_EQ(Plan().mTimePlanRings[6], 1);
    EXPECT_EQ(Plan().mTimePlanCycle, 470 + 470 + 330);
    InDialog(designer, [&] { // a ring without the phases that are in use; the cell is still open
        for (int col = 1; col <= 16; ++col)
            for (int ring = 1; ring <= 2; ++ring)
                designer.mRingBarierStringGrid->SetCells(col, ring, "");
        designer.mRingBarierStringGrid->FocusCellAt(1, 3, true);
        Type("2");
        designer.accept();
    });
    designer.Show(Plan());
    EXPECT_EQ(Plan().mTimePlanRings[2], 3);
    EXPECT_EQ(Plan().GetPhaseObject(4), nullptr);
    EXPECT_EQ(UndoAll(), 2);
    EXPECT_EQ(Plan().mTimePlanCycle, 800);
}

TEST_F(SheetTest, ADiamondOnOneControllerAndTemplatesSurviveSaving) {
    TTimingClusterWnd cluster(nullptr, main);
    InDialog(cluster, [&] {
        cluster.ToggleNode(2, TTimingClusterWnd::Removal::Allowed);
        cluster.accept();
    });
    cluster.Show(Plan());
    EXPECT_NE(net.NetNode(1)->reprColor, net.NetNode(2)->reprColor);
    SetRingLayout(Plan(), DiamondRingBarrierLayout(), spNonStandard);

    TPhaseTempWnd phases(nullptr, net);
    const int32_t diagonalLeft = net.mTemplateMovementPhaseIds[0][1][0];
    InDialog(phases, [&] {
        Go(phases.GetPropSheet(), Column(phases.GetPropSheet(), "NBT"), "North South Arterial");
        Type("12");
        phases.accept();
    });
    phases.Show();

    const TemporaryFolder folder;
    TCNetwork read;
    ASSERT_TRUE(net.SaveFile(folder / "diamond.pon", TCNetwork::SaveMode::Copy));
    ASSERT_EQ(read.LoadFile(folder / "diamond.pon"), TCNetwork::LoadResult::Loaded);
    EXPECT_EQ(read.NetNode(1)->Plan(), read.NetNode(2)->Plan());
    EXPECT_EQ(RingOf(read.NetNode(2)->Plan()->mTimePlaneBarRingPosPhases, 2, 1), (Ring{12, 1}));
    EXPECT_EQ(read.mTemplateMovementPhaseIds[0][2][1], 12);
    EXPECT_EQ(read.mTemplateMovementPhaseIds[0][1][1], 12); // NE as NB
    EXPECT_EQ(read.mTemplateMovementPhaseIds[0][1][0], diagonalLeft);
}

TEST(TimingCluster, JustTheChosenSignalsShareAPlan) {
    using Ids = std::vector<int>;
    const struct {
        Ids first, second, chosen; // two clusters before; the first is edited
        std::vector<Ids> after;
    } cases[] = {
        {{1, 2, 3}, {}, {1, 3}, {{1, 3}, {2}}},
        {{1, 2, 3}, {}, {1}, {{1}, {2, 3}}},
        {{1, 2}, {3, 4, 5, 6}, {1, 2, 3}, {{1, 2, 3}, {4, 5, 6}}},
        {{1, 2}, {3, 4, 5, 6}, {1, 2, 3, 4, 5}, {{1, 2, 3, 4, 5}, {6}}},
        {{1, 2, 3, 4, 5, 6, 7, 8}, {}, {2, 3, 4, 5, 6, 7, 8, 9}, {{2, 3, 4, 5, 6, 7, 8, 9}, {1}}},
        {{1}, {}, {2, 3, 4, 5, 6, 7, 8, 9}, {{2, 3, 4, 5, 6, 7, 8, 9}, {1}}},
    };
    for (const auto& c : cases) {
        SheetHost host;
        TSNetwork net(host);
        NetTrans trans(net, false);
        MakeGridNetwork(net, 3, 3);
        for (int id = 1; id <= 9; ++id)
            net.ChangeNetNodeId(id, 5 + (id - 1) / 3 * 5 + (id - 1) % 3); // the signals first
        for (const Ids& cluster : {c.first, c.second})
            if (!cluster.empty()) NetworkBuilder(net).ShareController(cluster);
        constexpr int kColour = 0xAAAAFF, kNone = 0xFFFFFF;
        for (const Ids& cluster : {c.first, c.second})
            for (const int id : cluster)
                if (cluster.size() > 1) net.NetNode(id)->reprColor = kColour;
        trans.end();
        TIntegerValuesList chosen;
        for (const int id : c.chosen) chosen.AddIntegerValueToList(id);
        ASSERT_TRUE(SetTimingCluster(*AsSignal(net.NetNode(1))->SPlan(), chosen));
        for (const Ids& cluster : c.after) {
            const std::span<const int32_t> ids = net.NetNode(cluster[0])->Plan()->NodeIds();
            EXPECT_EQ(Ids(ids.begin(), ids.end()), cluster);
            if (cluster.size() == 1) EXPECT_EQ(net.NetNode(cluster[0])->reprColor, kNone);
        }
        net.undoMang.PerformUndo();
        EXPECT_EQ(net.NetNode(1)->Plan()->mTimePlanNodeNumber, std::ssize(c.first));
    }
}

TEST_F(SheetTest, AClusterAndItsColoursAreOneStep) {
    TTimingClusterWnd dialog(nullptr, main);
    InDialog(dialog, [&] {
        dialog.ToggleNode(2, TTimingClusterWnd::Removal::NotAllowed);
        dialog.accept();
    });
    dialog.Show(Plan());
    EXPECT_EQ(net.NetNode(1)->Plan(), net.NetNode(2)->Plan());
    EXPECT_NE(net.NetNode(1)->reprColor, net.NetNode(2)->reprColor);
    EXPECT_EQ(UndoAll(), 1);
    EXPECT_EQ(net.NetNode(1)->reprColor, net.NetNode(2)->reprColor);
}

TEST_F(SheetTest, DetectorTemplatesAreEditedInOneStep) {
    net.AddDefaultTemplates();
    TCLaneGroup& left = *net.NetNode(1)->GetLG(4, LN_LEFT_TURN);
    left.DetectTemplate = "Left";
    const int col = net.FindTemplate("Left") + 1;
    const LogLines log;
    TDetectTempWnd editor(nullptr, net);
    TPropSheet& sheet = editor.GetPropSheet();
    InDialog(editor, [&] { editor.accept(); });
    editor.Show();
    EXPECT_FALSE(net.undoMang.CanUndo());
    InDialog(editor, [&] {
        Enter(sheet, col, "Detector Template Name", "Mine");
        Go(sheet, col, "Detector 1 Size (ft)");
        Type("55");
        Click(editor, "This Template");
        Click(editor, "Delete");
        Click(editor, "Copy");
        EXPECT_EQ(Text(sheet, sheet.Col(), "Detector Template Name"), "Left1");
        Enter(sheet, col + 1, "Detector Template Name", "Thru");
        Click(editor, "New");
        const int added = sheet.Col();
        Type("Long loop"); // where the cursor stands
        sheet.PostInput();
        EXPECT_EQ(Text(sheet, added, "Detector Template Name"), "Long loop");
        Click(editor, "Delete");
        editor.reject();
    });
    editor.Show();
    EXPECT_EQ(log.lines,
              (std::vector<std::string>{"Det Templ: Can't rename default templates.",
                                        "Det Templ: Can't delete default templates.",
                                        "Det Templ: Can't rename to an existing template name."}));
    EXPECT_EQ(left.mLaneGroupDetects[0].mDetectorSize, 55);
    EXPECT_EQ(net.detectTemplates.size(), 4u);
    EXPECT_EQ(UndoAll(), 1);
    EXPECT_EQ(net.detectTemplates.size(), 3u);
}

TEST_F(SheetTest, SetAllStaysWhenTheSettingsAreClosed) {
    net.NetNode(2)->mNodeZone = "A";
    TNetSettings settings(nullptr, net);
    InDialog(settings, [&] {
        EXPECT_EQ(settings.Pages->tabText(settings.Pages->currentIndex()), "Timings");
        settings.findChild<QLineEdit*>("YellowTxt")->setText("4.2");
        settings.findChild<QLineEdit*>("AllRedTxt")->setText("2");
        settings.ZoneList->setCurrentText("A");
        settings.ZoneRad->click();
        Click(settings, "YellowTxtSetAll");
        EXPECT_EQ(host.status, "Set All: 1 intersection changed.");
        settings.findChild<QComboBox*>("ControlCombo")->setCurrentText("Multiple");
        Click(settings, "ControlComboSetAll");
        settings.reject();
    });
    const SIM_ControlTypeEnum control = Plan(2).mTimePlanControlType;
    settings.Show(cwTiming);
    EXPECT_EQ(host.status, "Set All: 0 intersections changed.");
    EXPECT_EQ(Plan(2).GetPhaseObject(2)->mPhaseYellowTime, 42);
    EXPECT_EQ(Plan(1).GetPhaseObject(2)->mPhaseYellowTime, 35);
    EXPECT_EQ(Plan(2).mTimePlanControlType, control);
    EXPECT_EQ((std::array<int, 2>{net.yellowTime, net.allRedTime}), (std::array{42, 5}));
    EXPECT_EQ(UndoAll(), 1);
    EXPECT_EQ(net.yellowTime, 35);
}

TEST_F(SheetTest, SettingsAreLimitedOnOkAndOtherwiseStayAsTheyAre) {
    for (const bool metric : {false, true}) {
        net.convertUnits(metric);
        NetworkBlock expected = net;
        TNetSettings settings(nullptr, net);
        InDialog(settings, [&] {
            for (const char* divisor : {"ICUCycle", "AnalPeriod", "PedSpeed"})
                settings.findChild<QLineEdit*>(divisor)->setText("0");
            settings.findChild<QLineEdit*>("WidthTxt")->setText("99");
            settings.findChild<QComboBox*>("refPhase")->setCurrentText("4+8");
            settings.accept();
        });
        const int heavy = net.GetStoredHeavyVehicleLength();
        const float stopSpeed = net.GetStopThresholdSpeed();
        settings.Show(cwMap);
        EXPECT_EQ(net.GetStopThresholdSpeed(), stopSpeed);
        EXPECT_EQ((std::array<int, 4>{net.refCycle, net.mAnalysisPeriodMins, net.DefWidth,
                                      net.defRefPhase}),
                  (std::array{60, 5, metric ? 48 : 16, 408}));
        EXPECT_EQ(double{net.mPedSpeed}, 0.5);
        EXPECT_EQ(net.GetStoredHeavyVehicleLength(), heavy);
        EXPECT_EQ(
            (std::array<int, 6>{net.netCycle, net.mVehLength, net.defTaper, net.defCross,
                                net.minSplit, net.mTravelSpeed}),
            (std::array<int, 6>{expected.netCycle, expected.mVehLength, expected.defTaper,
                                expected.defCross, expected.minSplit, expected.mTravelSpeed}));
    }
    TNetSettings settings(nullptr, net); // the network is metric
    InDialog(settings, [&] {
        settings.findChild<QLineEdit*>("mStopThresholdSpeedEdit")->setText("9.5");
        settings.accept();
    });
    settings.Show(cwMap);
    EXPECT_NEAR(net.GetStopThresholdSpeed(), 9.5, 0.001);
}

TEST_F(SheetTest, TrucksKeepTheirLengthWhenThatOfCarsChanges) {
    TNetSettings settings(nullptr, net);
    InDialog(settings, [&] {
        EXPECT_EQ(settings.findChild<QLineEdit*>("mHeavyVehLenEdit")->text(), "45");
        settings.findChild<QLineEdit*>("LengthTxt")->setText("20");
        settings.accept();
    });
    settings.Show(cwLane);
    EXPECT_EQ(net.mVehLength, 20);
    EXPECT_EQ(net.GetStoredHeavyVehicleLength(), 45);
}

TEST_F(SheetTest, SettingsAreTypedWithEitherPointAndKeptWhereTheyAreNone) {
    net.convertUnits(true);
    TNetSettings settings(nullptr, net);
    const double nox = net.mEmissionsMetricNOX;
    InDialog(settings, [&] {
        QLineEdit* edit = nullptr;
        for (const auto& [name, typed] : {std::pair{"AllRedTxt", "1,5"},
                                          {"mStopThresholdSpeedEdit", "9,7"},
                                          {"edtMetricCO", "69,9"},
                                          {"edtMetricNOX", "1.2.3"},
                                          {"edtMetricVOC", "12000"}}) {
            edit = settings.findChild<QLineEdit*>(name);
            for (QWidget* page = edit; page; page = page->parentWidget())
                if (settings.Pages->indexOf(page) >= 0) settings.Pages->setCurrentWidget(page);
            edit->setFocus();
            edit->selectAll();
            QTest::keyClicks(edit, typed);
        }
        QTest::keyClick(edit, Qt::Key_Return); // says what became of the 12000
        QTest::keyClick(settings.focusWidget(), Qt::Key_Return);
    });
    settings.Show(cwTiming);
    EXPECT_EQ(net.allRedTime, 15);
    EXPECT_NEAR(net.GetStopThresholdSpeed(), 9.7, 1e-4); // km/h, as it was typed
    EXPECT_EQ(double{net.mEmissionsMetricCO}, 69.9);
    EXPECT_EQ(double{net.mEmissionsMetricNOX}, nox);
    EXPECT_EQ(double{net.mEmissionsMetricVOC}, 9999.99);
}

// Into the link from node 1 to node 2 come EBT 640, NBR 90 and SBL 60: 790 vehicles.
TEST_F(SheetTest, DefaultsOfAFileInFeetComeIntoAMetricNetworkInMetres) {
    const TemporaryFolder folder;
    const auto loop = [&]() -> DetectorRecord& { return net.detectTemplates.front()->Detects[1]; };
    net.yellowTime = 43;
    loop().mDetectorPosition = 70;
    loop().mDetectorSize = 25;
    ASSERT_TRUE(net.SaveFile(folder / "agency.pon", TCNetwork::SaveMode::Copy));
    net.convertUnits(true);
    net.yellowTime = 30;
    loop().mDetectorPosition = loop().mDetectorSize = 1;

    TLoadDefaultsDlg dialog(nullptr);
    InDialog(dialog, [&] {
        dialog.LoadFromFileRadio->click();
        dialog.DefaultsFileNameEdit->setText((folder / "agency.pon").c_str());
        dialog.accept();
    });
    dialog.Show(net);
    EXPECT_EQ((std::array<int, 3>{net.yellowTime, loop().mDetectorPosition, loop().mDetectorSize}),
              (std::array{43, 213, 76}));
}

TEST_F(SheetTest, LinkVolumesBalanceWhatComesAndGoes) {
    ScriptedPrompts prompts{{mrOk}};
    TSApproach& link = *SApproach(*net.NetNode(2), 4);
    link.GetLG(LN_LEFT_TURN)->SetData(170, itVolume);
    link.GetLG(LN_THRU)->SetData(680, itVolume);
    link.SetData(20, itMidBlock);
    net.undoMang.Clear();
    TVolumeBalance balance(nullptr, net, link);
    TPropSheet& sheet = balance.GetPropSheet();
    const int through = Column(sheet, "EBT");
    InDialog(balance, [&] {
        EXPECT_EQ(sheet.RowCount(), 12);
        EXPECT_EQ(Text(sheet, 1, "Total From Upstream"), "790");
        EXPECT_EQ(Text(sheet, 1, "From Midblock Volume"),
                  "170"); // a fifth of 850, more than the 60 that are missing
        EXPECT_EQ(Text(sheet, 1, "Link Total"), "960");
        EXPECT_EQ(Text(sheet, 2, "Link Total"), "110");
        EXPECT_NEAR(std::stoi(Text(sheet, through, "From Midblock Volume")) +
                        std::stoi(Text(sheet, through, "Total From Upstream")),
                    680 / 0.92, 2); // at peak rate
        Enter(sheet, through, "From SBL Volume", "20000");
        EXPECT_EQ(Text(sheet, through, "From SBL Weight"), "3.00");
        Enter(sheet, 2, "From NBR Volume", "0");
        EXPECT_EQ(link.sinkWtFact[2], 0);
        Click(balance, "&Default");
        EXPECT_EQ(Text(sheet, through, "From SBL Weight"), "1.00");
        balance.accept();
    });
    balance.Show();
    EXPECT_EQ(UndoAll(), 3);
}

} // namespace
