#include "LogLines.h"
#include "PonLaneGroupSUnit.h"
#include "PonMainFrm.h"
#include "PonNodeSUnit.h"
#include "PonTIAFrm.h"
#include "ScriptedPrompts.h"
#include "StudyTown.h"
#include "TemporaryFolder.h"
#include "TrafficImpactCommands.h"
#include <gmock/gmock.h>
#include <QApplication>

namespace {

class TrafficImpact : public testing::Test {
protected:
    TrafficImpact() {
        TfrmTimeTracker().SetIsGlobalDisabled(true); // it would ask for a name
        window.Start();
        MakeStudyTown(net);
    }
    void SaveAs(const std::filesystem::path& file) {
        std::filesystem::create_directories(file.parent_path());
        const ScriptedPrompts prompts{{.files = {file}}};
        window.SaveAs(false);
    }
    // Works in the window of the study, then saves and closes it.
    void InStudy(const std::function<void(TfrmTIA&)>& work) {
        QTimer::singleShot(0, [this, work] {
            auto& study = dynamic_cast<TfrmTIA&>(*QApplication::activeModalWidget());
            EXPECT_FALSE(window.isVisible());
            work(study);
            study.btnSaveClose->trigger();
        });
        window.Item("dxbTIA")->trigger();
    }
    // 300 trips from the west into the driveway, in five years at 2 percent.
    void MakeStudy(int years = 5) {
        InStudy([years](TfrmTIA& study) {
            study.dmTIA.dmTIADevelopment.DoDevelopmentInsert({});
            study.FCurDev = study.dmTIA.dmTIADevelopment.FCurrentDevelopment;
            study.Trips().AddSitePoint(SiteKind::Origin, 11);
            study.Trips().AddSitePoint(SiteKind::Driveway, 20);
            study.dmTIA.InsManualTG(study.FCurDev.ID, TripGeneration::Of(300, 0, 0));
            study.dmTIA.InsFutureScenario(2, years, false);
            study.dmTIA.SelectFutureScenario(years, 2);
            study.pnlRouting->btnReCalcClick();
        });
    }
    TCLaneGroup& Eastbound() { return *net.NetNode(1)->GetLG(4, LN_THRU); }
    int Flow() { return Eastbound().mPHFAdjustedVol; }
    void SetVolume(int volume) {
        const NodeEdit edit(*net.NetNode(1), {dirVol});
        Eastbound().mLaneGroupVolume = static_cast<int16_t>(volume);
    }
    QString Warning() {
        for (int turn = 0; turn < 2; ++turn) QApplication::processEvents();
        return window.findChild<StatusPanel*>()->pnlWarning->text();
    }
    int Developments() {
        return window.TrafficImpact()->study.dmTIA.dmTIADevelopment.DevelopmentRecordCount();
    }

    // 600 / 0.92; 900 x 1.02^5 = 994, / 0.92
    static constexpr int kFlowAlone = 652, kFlowWithStudy = 1080;
    TemporaryFolder folder;
    TfrmPontaraMain window;
    TSNetwork& net = *window.FLoadedNetwork;
};

TEST_F(TrafficImpact, TravelsWithItsFileAndWithNoOther) {
    EXPECT_FALSE(window.Item("dxbTIA")->isEnabled());
    SaveAs(folder / "b/net.pon");
    const int delayAlone = AsSignal(net.NetNode(1))->CalcSignalNodeDelay();
    MakeStudy();
    EXPECT_TRUE(window.isVisible());
    EXPECT_EQ(Flow(), kFlowWithStudy);
    EXPECT_GT(AsSignal(net.NetNode(1))->CalcSignalNodeDelay(), delayAlone);
    SaveAs(folder / "a/net.pon");

    window.OpenNetworkFile(folder / "b/net.pon");
    EXPECT_EQ(std::pair(Developments(), Flow()), std::pair(0, kFlowAlone));
    window.OpenNetworkFile(folder / "a/net.pon");
    EXPECT_EQ(std::pair(Developments(), Flow()), std::pair(1, kFlowWithStudy));
    EXPECT_EQ(Warning(), "");
    EXPECT_FALSE(net.mNetworkIsChanged);
    window.NewNetwork();
    EXPECT_EQ(Developments(), 0);
}

TEST_F(TrafficImpact, StaysInItsFileWhenThatIsMergedIntoAnother) {
    SaveAs(folder / "plain.pon");
    MakeStudy();
    SaveAs(folder / "studied.pon");
    window.OpenNetworkFile(folder / "plain.pon");
    ASSERT_TRUE(net.MergeFile(folder / "studied.pon", {moByID, moLane, moVolume, moTiming}));
    EXPECT_EQ(Flow(), kFlowAlone);
}

TEST_F(TrafficImpact, TheWarningComesAndGoesWithTheEdits) {
    SaveAs(folder / "net.pon");
    MakeStudy();
    SetVolume(610);
    EXPECT_EQ(Warning(), "TIA is out of sync.");
    SetVolume(600);
    EXPECT_EQ(Warning(), "");
    net.DeleteLink(2, 4);
    EXPECT_EQ(Warning(), "TIA is out of sync.");
    net.undoMang.PerformUndo();
    EXPECT_EQ(Warning(), "");
}

TEST_F(TrafficImpact, UndoingAnOlderEditKeepsItsTrips) {
    SaveAs(folder / "net.pon");
    SetVolume(500);
    MakeStudy();
    net.undoMang.PerformUndo(); // the study is no step
    EXPECT_EQ(int{Eastbound().mLaneGroupVolume}, 600);
    EXPECT_EQ(Warning(), "TIA is out of sync.");
    EXPECT_EQ(Flow(), kFlowWithStudy);
    net.undoMang.PerformRedo();
    EXPECT_EQ(Warning(), "");
    EXPECT_EQ(int{Eastbound().iTIADevelopmentVolume}, 300);
}

TEST_F(TrafficImpact, UndoAndRedoLeaveTheFiguresOfTheStudy) {
    SaveAs(folder / "net.pon");
    const auto figures = [this] {
        return std::pair(AsSignal(net.NetNode(1))->CalcSignalNodeDelay(), Flow());
    };
    const auto alone = figures();
    const auto staysThrough = [&](const char* command) {
        const auto before = figures();
        window.Item(command)->trigger();
        EXPECT_EQ(Warning(), "") << command;
        EXPECT_EQ(figures(), before) << command;
    };
    MakeStudy();
    const auto inFiveYears = figures();
    EXPECT_GT(inFiveYears, alone);
    staysThrough("dxbUndo");
    staysThrough("dxbRedo");
    InStudy([](TfrmTIA& study) {
        study.dmTIA.InsFutureScenario(2, 9, false);
        study.dmTIA.SelectFutureScenario(9, 2);
    });
    EXPECT_GT(figures(), inFiveYears);
    staysThrough("dxbUndo");
    staysThrough("dxbRedo");
}

TEST_F(TrafficImpact, TheGrowthOfAFutureYearEndsWithTheLastDevelopmentOrWithItsBox) {
    SaveAs(folder / "net.pon");
    MakeStudy();
    InStudy([](TfrmTIA& study) {
        study.dxTripAssignBarButton->trigger();
        QCheckBox& box = *study.pnlTripAssn->scenarios->chkInclude;
        EXPECT_TRUE(box.isChecked());
        box.click();
    });
    EXPECT_EQ(Flow(), 978); // 900 / 0.92
    InStudy([](TfrmTIA& study) { study.dmTIA.SelectFutureScenario(5, 2); });
    EXPECT_EQ(Flow(), kFlowWithStudy);
    InStudy(
        [](TfrmTIA& study) { study.dmTIA.dmTIADevelopment.DoDevelopmentDelete(study.FCurDev); });
    EXPECT_EQ(Flow(), kFlowAlone);
}

TEST_F(TrafficImpact, ItsTripsGoWithANodeThatGetsAnotherNumber) {
    SaveAs(folder / "net.pon");
    MakeStudy();
    const auto renumber = [this](int from, int to) {
        net.NetNode(from)->SetNodeData(to, itNodeNumber);
        EXPECT_EQ(Warning(), "");
    };
    const auto tripsAt = [this](int node) {
        return int{net.NetNode(node)->GetLG(4, LN_THRU)->iTIADevelopmentVolume};
    };
    renumber(1, 50);
    renumber(20, 15); // which is a street's end, too, and now the other one
    EXPECT_EQ(tripsAt(50), 300);
    InStudy([](TfrmTIA& study) {
        const int development = study.FCurDev.ID;
        EXPECT_EQ(study.dmTIA.SitePointOf(SiteKind::Driveway, development, 1).NodeID, 15);
        study.pnlRouting->btnReCalcClick();
    });
    EXPECT_EQ(tripsAt(50), 300);
    for (int step = 0; step < 2; ++step) window.Item("dxbUndo")->trigger();
    EXPECT_EQ(Warning(), "");
    ASSERT_TRUE(net.NetNode(1));
    EXPECT_EQ(tripsAt(1), 300);
    window.Item("dxbRedo")->trigger();
    EXPECT_EQ(Warning(), "");
    EXPECT_EQ(tripsAt(50), 300);
}

TEST_F(TrafficImpact, AGrowthBeyondAllNumbersIsAnErrorThatCanBeTakenBack) {
    SaveAs(folder / "net.pon");
    const LogLines log;
    MakeStudy(1000);
    EXPECT_THAT(log.lines,
                testing::Contains(testing::HasSubstr("Node #1 could not be calculated")));
    EXPECT_TRUE(window.isVisible());
    MakeStudy();
    EXPECT_EQ(Flow(), 1440); // both developments: 1200 x 1.02^5 = 1325, / 0.92
}

} // namespace
