#include "SimParamsFrm.h"
#include "CommonExceptionsUnit.h"
#include "DataOptionsPage.h"
#include "FormPosition.h"
#include "NumberInput.h"
#include "NumberTexts.h"
#include "SimSchedulerUnit.h"
#include "StoredText.h"
#include <QApplication>
#include <QDialogButtonBox>
#include <QHBoxLayout>
#include <QKeyEvent>
#include <QLabel>
#include <QLineEdit>
#include <QPushButton>
#include <QTabWidget>

namespace quillon {

namespace {

constexpr const char* kPlacementSection = "Params70";
constexpr int kMostIntervals = 20;

auto ValuesOf(const SimDataSettings& data) {
    return std::tie(data.bVolData, data.bTimeData, data.dataFile, data.volStyle, data.dataDate,
                    data.dataTimeFile, data.defPlanID);
}

} // namespace

TParamWnd::TParamWnd(QWidget* owner, TScheduler& simulation)
    : SuiteDialog(owner, "Quillon Parameters"), PageControl1(new QTabWidget), Random(new QLineEdit),
      dataOptions(new DataOptionsPage(simulation.net, simulation)), scheduler(simulation),
      vehTypesCopy(*simulation.gVehicleTypes), schedule(simulation), DefLbl(new QLabel),
      Status(new QLabel) {
    BuildGrids();
    PageControl1->addTab(Props[Vehicles], "Vehicles");
    PageControl1->addTab(Props[Drivers], "Drivers");
    PageControl1->addTab(BuildIntervalsPage(), "Intervals");
    PageControl1->addTab(dataOptions, "Data Options");
    Status->setSizePolicy(QSizePolicy::Ignored, QSizePolicy::Preferred);

    auto* buttons = new QHBoxLayout;
    buttons->addWidget(Default = CommandButton("&Default", "Back to the program's own values",
                                               [this] { DefaultClick(); }));
    buttons->addWidget(DefLbl);
    buttons->addWidget(OkCancelButtons(), 1);
    auto* rows = new QVBoxLayout(this);
    rows->addWidget(PageControl1, 1);
    rows->addWidget(Status);
    rows->addLayout(buttons);

    try {
        for (const Page page : {Vehicles, Drivers}) Props[page]->Fill();
        FillIntervals();
    } catch (std::exception& error) { RaisePreparedException(error, "TParamWnd.SetupGrid"); }
    const QSize around = sizeHint() - PageControl1->currentWidget()->sizeHint();
    resize(860, around.height() + Props[Drivers]->ExternalHeight() + 16);

    connect(PageControl1, &QTabWidget::currentChanged, this, [this] {
        PostSheets();
        UpdatePageHeader();
    });
    dataOptions->onChange = [this] { RestartDataScan(); };
    qApp->installEventFilter(this);
}

TParamWnd::~TParamWnd() {
    scheduler.DataAccess().StopScan();
    PageControl1->disconnect(this);
}

void TParamWnd::BuildGrids() {
    const bool metric = scheduler.NetIsMetric();
    Props = {new ParameterGrid("Vehicles Types", 55), new ParameterGrid("Driver Types", 55),
             new ParameterGrid("Intervals", 70)};
    Props[Vehicles]->things = [] { return ParameterGrid::Things{kVehicleTypes, 1}; };
    Props[Vehicles]->rows = [this, metric] { return VehicleRows(vehTypesCopy, metric); };
    Props[Drivers]->things = [] { return ParameterGrid::Things{kDriverTypes, 1}; };
    Props[Drivers]->rows = [this, metric] { return DriverRows(vehTypesCopy, metric); };
    Props[Intervals]->things = [this] {
        return ParameterGrid::Things{
            .count = schedule.mIntervalsNumber, .firstNumber = 0, .spareColumn = true};
    };
    Props[Intervals]->rows = [this] { return IntervalRows(schedule, choices); };
    for (const Page page : {Vehicles, Drivers, Intervals}) {
        Props[page]->onEdit = [this, page] { pageDirty[page] = true; };
        Props[page]->OnDisplayTip = [this](const std::string& tip) {
            Status->setText(ShownText(tip));
        };
    }
}

QWidget* TParamWnd::BuildIntervalsPage() {
    Random->setText(QString::number(schedule.mScheduledIntervals[0].randomSeed));
    Random->setToolTip("Set to 0, to have computer generate a random number");
    Random->setFixedWidth(100);
    KeepNumberIn(*Random, 0);
    connect(Random, &QLineEdit::textChanged, this, [this] { pageDirty[Intervals] = true; });
    auto* Panel2 = new QHBoxLayout;
    Panel2->setContentsMargins(8, 0, 8, 8);
    Panel2->addWidget(
        CommandButton("&Insert", "Insert Interval ([shift]+[Insert])", [this] { AddCmdClick(); }));
    Panel2->addWidget(
        CommandButton("&Delete", "Remove Interval ([shift]+[Delete])", [this] { DelCmdClick(); }));
    Panel2->addStretch();
    Panel2->addWidget(new QLabel("Random Number Seed:"));
    Panel2->addWidget(Random);

    auto* page = new QWidget;
    auto* rows = new QVBoxLayout(page);
    rows->setContentsMargins({});
    rows->addWidget(Props[Intervals], 1);
    rows->addLayout(Panel2);
    return page;
}

// ---- life ----

void TParamWnd::Show(Page page) {
    scheduler.StopScheduler();
    PageControl1->setCurrentIndex(page);
    UpdatePageHeader();
    if (page != DataSht) Props[page]->setFocus();
    RestartDataScan();
    if (parentWidget()) move(parentWidget()->geometry().center() - rect().center());
    LoadFormPosition(*this, kPlacementSection);
    if (exec() == Accepted) Apply();
}

void TParamWnd::accept() {
    PostSheets();
    if ((!TypesChanged() && !ScheduleChanged()) || scheduler.context.window.MayStoreSettings())
        SuiteDialog::accept();
}

void TParamWnd::done(int result) {
    PostSheets();
    SaveFormPosition(*this, kPlacementSection);
    SuiteDialog::done(result);
}

void TParamWnd::PostSheets() {
    for (ParameterGrid* grid : Props) grid->PostInput();
}

void TParamWnd::UpdatePageHeader() {
    const int page = PageControl1->currentIndex();
    DefLbl->setText(page == Intervals ? "Intervals" : "Vehicle and Driver Parameters");
    DefLbl->setVisible(page != DataSht);
    Default->setVisible(page != DataSht);
    Status->clear();
}

bool TParamWnd::ScheduleChanged() const {
    return pageDirty[Intervals] || ValuesOf(ChosenData()) != ValuesOf(scheduler);
}

void TParamWnd::Apply() {
    const SimDataSettings data = ChosenData();
    const bool typesChanged = TypesChanged(), scheduleChanged = ScheduleChanged();
    if (!typesChanged && !scheduleChanged) return; // the recording still fits the settings
    if (typesChanged) {
        scheduler.gVehicleTypes->Assign(vehTypesCopy);
        if (!scheduler.gVehicleTypes->SaveDriverVehicles())
            AddToSimActivityLog(scheduler.net, "Warning",
                                "The drivers and vehicles could not be saved.");
        else // with the rows of their table indexes
            scheduler.gVehicleTypes->LoadDriverVehicles(TVehicleTypes::Source::Network);
    }
    const bool timingData = scheduler.bTimeData || data.bTimeData;
    if (pageDirty[Intervals]) {
        TInterval& first = schedule.mScheduledIntervals[0];
        first.randomSeed = StrToFixed(StoredText(Random->text()), 0, -2147483647);
        first.mIntervalStartCondition = stClear;
    }
    if (scheduleChanged) {
        static_cast<SimDataSettings&>(schedule) = data;
        static_cast<SimSchedule&>(scheduler) = schedule;
        scheduler.SaveIntervals();
        scheduler.DirtySeedAndRun(false);
        scheduler.BeginSchedulerSimulationInterval(false);
    }
    scheduler.DirtySeedAndRun(timingData);
}

// ---- commands ----

void TParamWnd::FillIntervals() {
    const SimDataSettings data = ChosenData();
    choices.timeDataOn = data.bTimeData;
    choices.volDataOn = data.bVolData;
    Props[Intervals]->Fill();
}

void TParamWnd::IntervalsChanged() {
    pageDirty[Intervals] = true;
    RefreshIntervalTimes(schedule);
    FillIntervals();
}

void TParamWnd::AddCmdClick() {
    PostSheets();
    if (schedule.mIntervalsNumber >= kMostIntervals) return;
    const int k = Props[Intervals]->Col() - 1;
    auto& intervals = schedule.mScheduledIntervals;
    for (int i = schedule.mIntervalsNumber++; i > k; --i) intervals[i] = intervals[i - 1];
    SetIntervalDefaults(intervals[k]);
    // Intervals for seeding come first, so a new one before such an interval seeds as well.
    if (k + 1 < schedule.mIntervalsNumber)
        intervals[k].mIsRecordIntvl = intervals[k + 1].mIsRecordIntvl;
    if (k == 0 && schedule.mIntervalsNumber > 1) // the others stay at their time
        intervals[0].mIntervalStartTime =
            intervals[1].mIntervalStartTime - intervals[0].mIntvlDuration;
    IntervalsChanged();
}

void TParamWnd::DelCmdClick() {
    PostSheets();
    const int k = Props[Intervals]->Col() - 1;
    if (k >= schedule.mIntervalsNumber) return;
    --schedule.mIntervalsNumber;
    for (int i = k; i < schedule.mIntervalsNumber; ++i)
        schedule.mScheduledIntervals[i] = schedule.mScheduledIntervals[i + 1];
    IntervalsChanged();
}

void TParamWnd::DefaultClick() {
    PostSheets();
    if (PageControl1->currentIndex() == Intervals) {
        schedule.ReadIntervals(scheduler.net, true);
        Random->setText(QString::number(schedule.mScheduledIntervals[0].randomSeed));
        return IntervalsChanged();
    }
    vehTypesCopy.LoadDriverVehicles(TVehicleTypes::Source::Defaults);
    for (const Page page : {Vehicles, Drivers}) {
        pageDirty[page] = true;
        Props[page]->Fill();
    }
}

// The grid's editor would take these keys for its own.
bool TParamWnd::eventFilter(QObject* watched, QEvent* event) {
    if (event->type() != QEvent::KeyPress || watched != focusWidget() ||
        PageControl1->currentIndex() != Intervals)
        return SuiteDialog::eventFilter(watched, event);
    const auto& key = static_cast<const QKeyEvent&>(*event);
    if (ShiftOf(key) != Qt::ShiftModifier ||
        (key.key() != Qt::Key_Insert && key.key() != Qt::Key_Delete))
        return false;
    Guarded([&] { key.key() == Qt::Key_Insert ? AddCmdClick() : DelCmdClick(); });
    return true;
}

// ---- what the data files hold ----

void TParamWnd::RestartDataScan() {
    FillIntervals();
    scheduler.DataAccess().StartScan(*this);
}

SimDataSettings TParamWnd::ChosenData() const {
    return dataOptions->Chosen();
}

void TParamWnd::UpdateCombos(bool bTime) {
    const TDataAcc& scan = scheduler.DataAccess();
    QStringList texts;
    if (bTime) {
        choices.planList.assign(scan.commentList.begin(), scan.commentList.end());
        for (const std::string& plan : choices.planList) texts += ShownText(plan);
        dataOptions->OfferPlans(texts);
    } else {
        choices.timeList.Assign(scan.timeList);
        for (const int32_t day : scan.dateList) texts += ShownText(DateToDisplayText(false, day));
        dataOptions->OfferDates(texts);
    }
    Props[Intervals]->PostInput();
    FillIntervals();
}

} // namespace quillon
