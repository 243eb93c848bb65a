#pragma once
#include "ParameterRows.h"
#include "SimSchedule.h"
#include "SimTextDataUnit.h"
#include "SimVehTypesUnit.h"
#include "SuiteDialog.h"

class QLabel;
class QLineEdit;
class QTabWidget;

namespace quillon {

class DataOptionsPage;
class TScheduler;

// "Quillon Parameters": vehicles, drivers, intervals and data files. It works on copies; OK hands
// them to the scheduler, which stores them beside the network and will seed anew.
class TParamWnd : public SuiteDialog, private IDataScanWindow {
public:
    enum Page { Vehicles, Drivers, Intervals, DataSht };

    TParamWnd(QWidget* owner, TScheduler& scheduler);
    ~TParamWnd() override;

    void Show(Page page);
    void accept() override;
    void done(int result) override;

    void AddCmdClick(); // an interval before the current one
    void DelCmdClick();
    void DefaultClick();

    QTabWidget* const PageControl1;
    std::array<ParameterGrid*, 3> Props{}; // by page
    QLineEdit* const Random;
    DataOptionsPage* const dataOptions;

protected:
    bool eventFilter(QObject* watched, QEvent* event) override;

private:
    void BuildGrids();
    QWidget* BuildIntervalsPage();
    void PostSheets();
    void UpdatePageHeader();
    void FillIntervals();
    void IntervalsChanged();
    void RestartDataScan();
    SimDataSettings ChosenData() const override;
    void UpdateCombos(bool bTime) override;
    bool TypesChanged() const { return pageDirty[Vehicles] || pageDirty[Drivers]; }
    bool ScheduleChanged() const;
    void Apply();

    TScheduler& scheduler;
    TVehicleTypes vehTypesCopy;
    SimSchedule schedule;
    DataChoices choices;
    std::array<bool, 3> pageDirty{};
    QLabel *const DefLbl, *const Status;
    QPushButton* Default = nullptr;
};

} // namespace quillon
