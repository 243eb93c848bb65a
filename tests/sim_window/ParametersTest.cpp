#include "DataOptionsPage.h"
#include "Dialogs.h"
#include "SimParamsFrm.h"
#include "SimulationTest.h"
#include <QCheckBox>
#include <QLabel>
#include <QLineEdit>
#include <QTabWidget>
#include <QTest>

namespace quillon {
namespace {

class Parameters : public SimulationTest {
protected:
    Parameters() {
        BuildCrossing();
        Schedule(60, 60);
    }

    void Edit(TParamWnd::Page page, const std::function<void(TParamWnd&, ParameterGrid&)>& steps) {
        InNextDialog<TParamWnd>([&](TParamWnd& dialog) { steps(dialog, *dialog.Props[page]); });
        TParamWnd(nullptr, scheduler).Show(page);
    }
    static void Go(ParameterGrid& grid, int col, int row) {
        grid.setFocus();
        grid.SetCol(col);
        grid.SetRow(row);
    }
    static void Enter(ParameterGrid& grid, int col, int row, const char* text) {
        Go(grid, col, row);
        QTest::keyClicks(QApplication::focusWidget(), text);
        grid.PostInput();
    }
    static std::string RowText(const ParameterGrid& grid, int row) {
        std::string text;
        for (int col = 1; col < grid.ColCount(); ++col) text += grid.GetCells(col, row) + "|";
        return text;
    }
};

TEST_F(Parameters, DriversAndVehiclesAreHeldToTheirLimitsAndStored) {
    Edit(TParamWnd::Drivers, [](TParamWnd& dialog, ParameterGrid& drivers) {
        Enter(drivers, 3, 1, "9.5");
        Enter(drivers, 10, 7, "1.37");
        Go(drivers, 2, 6);
        QTest::keyClick(QApplication::focusWidget(), Qt::Key_F12);
        dialog.PageControl1->setCurrentIndex(TParamWnd::Vehicles);
        ParameterGrid& vehicles = *dialog.Props[TParamWnd::Vehicles];
        Enter(vehicles, 1, 2, "64");
        Go(vehicles, 2, 1);
        QTest::keyClicks(QApplication::focusWidget(), "Van"); // OK takes it out of the editor
    });
    Edit(TParamWnd::Drivers, [](TParamWnd& dialog, ParameterGrid& drivers) {
        Enter(drivers, 3, 1, "4");
        dialog.reject();
    });
    Open();
    const TVehicleTypes& types = *scheduler.gVehicleTypes;
    EXPECT_EQ(types.mDriverTypes[2].YellowDecel, 9.5);
    EXPECT_EQ(types.mDriverTypes[9].headway20, 137);
    EXPECT_EQ(types.mDriverTypes[1].headway0, 10);
    EXPECT_EQ(types.vehTypes[0].occurance, 100);
    EXPECT_EQ(types.vehTypes[1].name, "Van");
}

TEST_F(Parameters, IntervalsFollowOneAnotherAndTheRecordedOnesComeLast) {
    Edit(TParamWnd::Intervals, [](TParamWnd& dialog, ParameterGrid& grid) {
        Go(grid, 3, 1);
        dialog.AddCmdClick();
        QTest::keyClick(QApplication::focusWidget(), Qt::Key_Insert, Qt::ShiftModifier);
        Enter(grid, 2, 3, "7");
        Enter(grid, 3, 2, "4:15 P");
        EXPECT_EQ(RowText(grid, 2), "04:07 P|04:08 P|04:15 P|04:30 P||");
        Enter(grid, 3, 2, "at four"); // which is no midnight
        grid.OnRevert(3, 2, 0, "");
        EXPECT_EQ(RowText(grid, 2), "04:07 P|04:08 P|04:15 P|04:30 P||");
        grid.OnPostChange(3, 4, 0, "No");
        EXPECT_EQ(RowText(grid, 4), "No|No|No|Yes||");
        grid.OnPostChange(2, 4, 1, "Yes");
        EXPECT_EQ(RowText(grid, 4), "No|Yes|Yes|Yes||");
        grid.OnPostChange(4, 8, 1, "Yes");
        EXPECT_EQ(RowText(grid, 9), "|||50||");
        Go(grid, 3, 1);
        dialog.DelCmdClick();
        dialog.Random->setText("-77");
    });
    Open();
    EXPECT_EQ(scheduler.mIntervalsNumber, 3);
    EXPECT_EQ(scheduler.FirstRecordTime(), (16 * 60 + 8) * 600);
    EXPECT_EQ(scheduler.ScheduledFinishTime(), (16 * 60 + 30) * 600);
    EXPECT_EQ(scheduler.mScheduledIntervals[0].randomSeed, -77);
}

TEST_F(Parameters, WithoutAChangeWhatWasRecordedStays) {
    Record();
    Edit(TParamWnd::Intervals, [](TParamWnd&, ParameterGrid& grid) { Go(grid, 2, 3); });
    EXPECT_TRUE(scheduler.DataAvailable());
    Edit(TParamWnd::Drivers, [](TParamWnd&, ParameterGrid& grid) { Enter(grid, 3, 1, "9.5"); });
    EXPECT_FALSE(scheduler.DataAvailable());
}

TEST_F(Parameters, AnIntervalBeforeTheSeedingSeeds) {
    Edit(TParamWnd::Intervals, [](TParamWnd& dialog, ParameterGrid& grid) {
        dialog.AddCmdClick();
        EXPECT_EQ(RowText(grid, 4), "No|No|Yes||");
        EXPECT_EQ(RowText(grid, 2), "06:44 A|06:59 A|07:00 A||") << "the run stays at its time";
    });
    EXPECT_EQ(scheduler.nSeedIntvls(), 2);
}

TEST_F(Parameters, AnIntervalChoosesAmongWhatTheDataFileHolds) {
    PutFile(folder / "VOLUME.CSV",
            "Turning Movement Count\r\n15 Minute Counts\r\nDATE,TIME,INTID,NBT\r\n"
            "3/15/2016,700,300,50\r\n3/15/2016,715,300,90\r\n");
    Edit(TParamWnd::Intervals, [&](TParamWnd& dialog, ParameterGrid& grid) {
        EXPECT_EQ(grid.CellState(2, 11), csDisabled);
        dialog.dataOptions->VolDataChk->setChecked(true);
        while (scheduler.DataAccess().scanStat != scDone) scheduler.DataAccess().ContinueScan();
        EXPECT_THAT(grid.RowInfo(11).ComboValues,
                    testing::ElementsAre("(Same)", "0700", "0715", "(other)"));
        grid.OnPostChange(2, 11, 2, "0715");
        grid.OnPostChange(2, 11, 3, "(other)");
    });
    Open();
    EXPECT_TRUE(scheduler.bVolData);
    EXPECT_EQ(scheduler.mScheduledIntervals[1].dataTime, 435 * 600);
}

TEST_F(Parameters, CancelBringsBackWhatDefaultHasChanged) {
    scheduler.bVolData = scheduler.bTimeData = true;
    scheduler.mScheduledIntervals[1].mIntvlDuration = 1200;
    Edit(TParamWnd::Intervals, [](TParamWnd& dialog, ParameterGrid& grid) {
        dialog.DefaultClick();
        EXPECT_EQ(RowText(grid, 3), "3|10||");
        dialog.reject();
    });
    EXPECT_TRUE(scheduler.bVolData && scheduler.bTimeData);
    EXPECT_EQ(scheduler.mScheduledIntervals[1].mIntvlDuration, 1200);
}

TEST_F(Parameters, NoValueThatCanBeTypedBreaksARun) {
    Record();
    for (const auto limit : {&TRowInfo::lMin, &TRowInfo::lMax}) {
        Edit(TParamWnd::Vehicles, [&](TParamWnd& dialog, ParameterGrid&) {
            for (ParameterGrid* grid :
                 {dialog.Props[TParamWnd::Vehicles], dialog.Props[TParamWnd::Drivers]})
                for (int row = 1; row < grid->RowCount(); ++row)
                    for (int col = 1; col < grid->ColCount(); ++col) {
                        const TRowInfo& info = grid->RowInfo(row);
                        grid->OnPostChange(
                            col, row, std::min(info.*limit, info.lMax - (info.RowType == riCombo)),
                            "?");
                    }
        });
        EXPECT_FALSE(scheduler.DataAvailable());
        Record();
        EXPECT_TRUE(scheduler.DataAvailable() && scheduler.mFileIsReady);
    }
    // Around midnight; without a recorded interval; without any
    const std::function<void(TParamWnd&, ParameterGrid&)> schedules[] = {
        [](TParamWnd&, ParameterGrid& grid) { Enter(grid, 2, 2, "0"); },
        [](TParamWnd&, ParameterGrid& grid) { Enter(grid, 1, 2, "2359"); },
        [](TParamWnd&, ParameterGrid& grid) { grid.OnPostChange(2, 4, 0, "No"); },
        [](TParamWnd& dialog, ParameterGrid&) {
            for (int i = 0; i < 3; ++i) dialog.DelCmdClick();
        }};
    for (const auto& schedule : schedules) {
        Edit(TParamWnd::Intervals, schedule);
        scheduler.StartRecordMode();
        for (int slice = 0; slice < 300 && scheduler.IsSeedingOrRecording(); ++slice)
            scheduler.DoWork();
        EXPECT_TRUE(scheduler.mFileIsReady);
    }
    EXPECT_THAT(log, testing::Each(testing::Not(testing::StartsWith("Warning"))));
}

} // namespace
} // namespace quillon
