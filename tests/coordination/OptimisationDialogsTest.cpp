#include "../optimisation/OptimisedNetwork.h"
#include "Folders.h"
#include "LogLines.h"
#include "PonCyclesFrm.h"
#include "PonMOESummaryFrm.h"
#include "PonOptCyclesFrm.h"
#include "PonOptDM.h"
#include "PonOptOffsetFrm.h"
#include "PonStringGridUnit.h"
#include "RangeEdit.h"
#include "RunControls.h"
#include "ScriptedPrompts.h"
#include "TemporaryFolder.h"
#include <gmock/gmock.h>
#include <QCheckBox>
#include <QComboBox>
#include <QRadioButton>
#include <QSlider>
#include <QTest>
#include <QTreeWidget>

using testing::ElementsAre;
using testing::HasSubstr;

namespace {

class OptimisationDialogs : public testing::Test, public OptimisedNetwork {
protected:
    OptimisationDialogs() : OptimisedNetwork("Harbor Boulevard.pon") {
        net.NetworkFileName = folder / "town.pon";
        for (const int node : {1, 3, 4, 6, 8, 12})
            net.NetNode(node)->mNodeZone = node <= 3 ? "West" : "East";
    }
    TdmMain dmMain;
    TdmOpt dmOpt{dmMain, net};
    TemporaryFolder folder;
    LogLines log;
};

TEST_F(OptimisationDialogs, OffsetsRunInTheChosenZoneAndCancelKeepsTheChoices) {
    {
        TOptOffsetWnd dialog(nullptr, net);
        EXPECT_EQ(dialog.passes[1]->text(),
                  "Pass 2, clustering offset optimization, step 4, CF 90");
        dialog.TrackBar1->setValue(0);
        dialog.scope->ZoneRad->setChecked(true);
        dialog.scope->ZoneList->setCurrentText("East");
        dialog.reject();
    }
    EXPECT_EQ(Settings().ReadInteger("Optimize50", "OPTIONS"), 4);
    TOptOffsetWnd dialog(nullptr, net);
    dialog.accept();
    EXPECT_EQ(Plan(3).GetTimePlanOffset(), 260);
    EXPECT_EQ(Plan(4).GetTimePlanOffset() % 40, 0);
    Settings().EraseSection("Optimize50");
}

// Whoever runs it again after the zones were renamed, or after a long list of them, retimes neither
// nothing nor a part.
TEST_F(OptimisationDialogs, AZoneThatIsNotThereIsNamed) {
    for (const auto& [typed, missing] :
         {std::pair{"Centre", "\"Centre\""}, {"West, East", "\" East\""}}) {
        ScriptedPrompts prompts{{mrOk}, {mrOk}};
        TOptOffsetWnd offsets(nullptr, net);
        offsets.scope->ZoneRad->setChecked(true);
        offsets.scope->ZoneList->setCurrentText(typed);
        offsets.accept();
        TOptCycleWnd cycles(nullptr, net, dmOpt);
        cycles.scope->ZoneRad->setChecked(true);
        cycles.scope->ZoneList->setCurrentText(typed);
        cycles.accept();
        EXPECT_THAT(prompts.asked, testing::Each(HasSubstr(missing)));
        EXPECT_TRUE(prompts.answers.empty());
        EXPECT_EQ(offsets.result() + cycles.result(), 0);
    }
    TOptOffsetWnd dialog(nullptr, net);
    dialog.scope->ZoneList->setCurrentText("West,East");
    dialog.scope->ZoneRad->setChecked(true);
    dialog.scope->Store(net);
    EXPECT_EQ(net.mNetworkCurZone.str(), "West,East");
    dialog.scope->ZoneList->setCurrentText("West,East2");
    dialog.scope->Store(net);
    dialog.scope->Fill(net);
    ScriptedPrompts prompts{{mrOk}};
    EXPECT_FALSE(dialog.scope->Stands(net)) << "\"West,East\" would be another choice";
}

TEST_F(OptimisationDialogs, CyclesNeedTheirNamesAndTellOfATimingFileThatFailed) {
    TOptCycleWnd dialog(nullptr, net, dmOpt);
    EXPECT_EQ(FileIn(*dialog.leTimingFile), folder / "Timing town.csv");
    dialog.MinCycle->SetValue(110);
    dialog.MaxCycle->SetValue(110);
    dialog.OffsetOpts->setCurrentIndex(0);
    dialog.UnCoordBox->setCurrentIndex(0);
    dialog.Sequence->setChecked(false);
    ScriptedPrompts prompts{{mrOk}, {mrOk}};
    dialog.lePlan->setText(" ");
    dialog.ManualBtnClick(TOptCycleWnd::Choice::Automatic);
    dialog.lePlan->setText("AM");
    ShowFile(*dialog.leTimingFile, folder / "nowhere/timing.csv");
    dialog.ManualBtnClick(TOptCycleWnd::Choice::Automatic);
    EXPECT_THAT(prompts.asked,
                ElementsAre("Timing plan name required.", HasSubstr("Could not write to")));
    EXPECT_EQ(dialog.result(), QDialog::Accepted);
    EXPECT_EQ(Plan(4).mTimePlanCycle, 1100);
    Settings().EraseSection("CycleOpt60");

    dialog.PreserveChk->setChecked(true);
    dialog.cbWriteTiming->setChecked(false);
    PutFile(folder / "town-110.pon", "mine");
    ScriptedPrompts refusal{{mrCancel}};
    dialog.ManualBtnClick(TOptCycleWnd::Choice::Automatic);
    EXPECT_THAT(refusal.asked, ElementsAre(HasSubstr("town-110.pon")));
    EXPECT_EQ(FileContent(folder / "town-110.pon"), "mine");
    Settings().EraseSection("CycleOpt60");

    for (const auto& [text, tenths] :
         {std::pair{"1.26", 13}, {"3", 30}, {"", 1}, {"7", 50}, {".5", 5}, {"1,5", 15}})
        EXPECT_EQ(RefPhaseWeightTenths(text), tenths) << text;
}

TEST_F(OptimisationDialogs, EachZoneGetsItsCycleAndTheSummaryIsWritten) {
    IProgress progress;
    const CycleCandidates candidates = TryCycles(net, dmOpt,
                                                 {.minCycle = 90,
                                                  .maxCycle = 120,
                                                  .increment = 30,
                                                  .allowUnCoordFactor = 0,
                                                  .halfCycles = false,
                                                  .offsetDetail = 0,
                                                  .phaseSequence = false},
                                                 progress);
    TCycleSelectWnd choice(nullptr, net, dmOpt, candidates, "%any%");
    choice.Grd->SetRow(1);
    choice.ZoneCmb->setCurrentText("East");
    QTest::mouseClick(choice.Grd->viewport(), Qt::LeftButton, {},
                      choice.Grd->CellRect(0, 2).center());
    EXPECT_TRUE(
        choice.Label1->text().startsWith("Cycle Length: 120\nNumber of intersections: 4\n"));
    choice.ZoneCmb->setCurrentText("(all)");
    EXPECT_EQ(choice.Grd->GetCells(0, choice.Grd->Row()), "Mixed");
    EXPECT_TRUE(
        choice.Label1->text().startsWith("Cycle Length: multiple\nNumber of intersections: 6\n"));

    TfrmMOESummary summary(&choice, dmOpt);
    QTreeWidgetItem* node = summary.pivot->topLevelItem(1)->child(0);
    node->setExpanded(true);
    EXPECT_EQ(node->childCount(), 4);
    constexpr int kStopsInSummary = 8, kStopsInChoice = 5;
    EXPECT_EQ(summary.pivot->topLevelItem(1)->text(kStopsInSummary).toStdString(),
              choice.Grd->GetCells(kStopsInChoice, 2));
    ScriptedPrompts prompts{{mrOk}, {mrCancel}, {mrOk}};
    summary.cbxOption->setCurrentIndex(1);
    summary.btnSaveClick();
    summary.btnSaveClick();
    ShowFile(*summary.leMOEFile, folder / "nowhere/a.csv");
    summary.btnSaveClick();
    EXPECT_THAT(prompts.asked, ElementsAre("Write Complete", "Delete existing CYC file?",
                                           HasSubstr("File in use.")));
    EXPECT_EQ(std::ranges::count(FileContent(folder / "CYC town.csv"), '\n'), 3);

    choice.accept();
    EXPECT_EQ(Plan(3).mTimePlanCycle, 900);
    EXPECT_EQ(Plan(4).mTimePlanCycle, 1200);
}

} // namespace
