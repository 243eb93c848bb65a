#include "ResultView.h"
#include "WaitCursor.h"
#include <QtWidgets>

namespace harbek {
namespace {

using Cells = std::vector<std::vector<SqlValue>>;

// A grid is as high as its rows, as far as there is room.
void Fill(SqlGrid* grid, Rows rows, int leastRows = 1) {
    const int scrollBar = grid->horizontalScrollBarPolicy() == Qt::ScrollBarAlwaysOff
                              ? 0
                              : grid->horizontalScrollBar()->sizeHint().height();
    grid->setMaximumHeight(grid->HeightFor(std::max(static_cast<int>(rows.size()), leastRows)) +
                           scrollBar);
    grid->SetRows(std::move(rows));
    grid->clearSelection();
}

QVBoxLayout* NewPanel(QStackedWidget& panels) {
    auto* panel = new QWidget;
    panels.addWidget(panel);
    auto* rows = new QVBoxLayout(panel);
    rows->setContentsMargins({});
    return rows;
}

void EndWith(QVBoxLayout* rows, SqlGrid* grid) {
    rows->addWidget(grid, 1);
    rows->addStretch();
}

QLabel* HeaderBox(const QString& text) {
    QLabel* box = Heading(text);
    box->setAlignment(Qt::AlignCenter);
    box->setStyleSheet("background:#e4eaee;border:1px solid #c3c6ca;border-bottom:0;padding:3px");
    return box;
}

} // namespace

ResultView::ResultView(TdmData& module) : dmData(module), panels(new QStackedWidget) {
    SetColumns();
    MakePanels();
    QFont large = pnlLabel->font();
    large.setPointSizeF(large.pointSizeF() * 1.15);
    pnlLabel->setFont(large);
    pnlLabel->setWordWrap(true);
    auto* rows = new QVBoxLayout(this);
    rows->setContentsMargins(6, 4, 0, 0);
    rows->addWidget(pnlLabel);
    rows->addWidget(panels, 1);

    const auto on = [this](QComboBox* list, std::function<void()> command) {
        connect(list, &QComboBox::activated, this, [this, command] {
            if (!Perform(command)) Clear();
        });
    };
    on(cbPeriod, [this] { ShowTripsAt(cbPeriod->Chosen()); });
    on(cbICTime, [this] { ComputeCapture(); });
    on(cbICSource, [this] {
        dmData.FProject.IcID = cbICSource->Chosen();
        dmData.DoUpdateProjectInfo();
        cbICTime->Fill(dmData.CaptureTimesOf(dmData.FProject.IcID), 0);
        ComputeCapture();
    });
}

void ResultView::SetColumns() {
    tripsGrid->SetColumns({Figure("ITE", "ITE", 6), Words("Description", "Description", 24),
                           Figure("Size", "Size", 10), Words("Units", "Units", 30),
                           Figure("Enter", "Enter", 10), Figure("Exit", "Exit", 10),
                           Figure("Total", "Total", 10)});
    totalsGrid->SetColumns({Words("Name", "Name", 40), Figure("Enter", "Enter", 10),
                            Figure("Exit", "Exit", 10), Figure("Total", "Total", 10)});
    summaryGrid->SetColumns({Figure("Code", "ITE"), Words("Category", "Category"),
                             Words("Title", "Title"), Words("LandUseName", "Description"),
                             Figure("UnitSize", "Size"), Words("UnitName", "Units")});
    landUseGrid->SetColumns({Figure("ITE", "ITE", 7), Words("Category", "Category", 12),
                             Words("Title", "Title", 30), Words("Name", "Description", 20),
                             Figure("Size", "Size", 8), Words("Units", "Units", 23)});
    ratesGrid->SetColumns(
        {Words("Day", "Day"), Words("Period", "Period"), Figure("Adj Enter", "Enter"),
         Figure("Adj Exit", "Exit"), Figure("Total Trips", "Trips"), Words("Source", "Source"),
         Figure("Rate", "Rate"), Figure("Min", "Min"), Figure("Max", "Max"),
         Figure("STD DEV", "Std Dev"), Figure("% Enter", "% Enter"), Figure("% Exit", "% Exit"),
         Words("Equation", "Equation"), Words("Method", "Method"), Figure("AdjFactor", "Adj.")});
    timeGrid->SetColumns({Words("Name", "Time Period", 6), Figure("Enter", "Enter", 1),
                          Figure("Exit", "Exit", 1), Figure("Total", "Total", 1),
                          Figure("PassBy", "PassBy", 1)});
    captureGrid->SetColumns({Words("Category", "Category", 20), Figure("IntEnter", "Internal", 10),
                             Figure("ExtEnter", "External", 10), Figure("TotEnter", "Total", 10),
                             Figure("PerEnter", "Percent", 10), Figure("IntExit", "Internal", 10),
                             Figure("ExtExit", "External", 10), Figure("TotExit", "Total", 10),
                             Figure("PerExit", "Percent", 10)});
    for (SqlGrid* grid : {totalsGrid, captureGrid})
        grid->OnCellLook = [grid](const SqlRow& row, const SqlColumn&) {
            return SqlCellLook{.bold = row[0] == grid->Rows().back()[0]};
        };
    for (SqlGrid* grid : {tripsGrid, totalsGrid, landUseGrid, timeGrid, captureGrid})
        grid->setHorizontalScrollBarPolicy(Qt::ScrollBarAlwaysOff);
    totalsGrid->setFixedHeight(totalsGrid->HeightFor(std::size(kTotalsLines)));
}

void ResultView::MakePanels() {
    NewPanel(*panels);

    QVBoxLayout* trips = NewPanel(*panels);
    cbPeriod->setMinimumWidth(300);
    cbPeriod->setSizeAdjustPolicy(QComboBox::AdjustToContents);
    periodRow->setLayout(InRow({new QLabel("Analysis Time Period"), cbPeriod, nullptr}));
    periodRow->layout()->setContentsMargins({});
    auto* underTrips = new QHBoxLayout;
    underTrips->setSpacing(0);
    underTrips->addStretch(30);
    underTrips->addWidget(totalsGrid, 70);
    trips->addWidget(periodRow);
    trips->addWidget(tripsGrid, 1);
    trips->addLayout(underTrips);
    trips->addStretch();

    EndWith(NewPanel(*panels), summaryGrid);

    QVBoxLayout* detail = NewPanel(*panels);
    landUseGrid->setMinimumHeight(landUseGrid->HeightFor(1));
    detail->addWidget(landUseGrid);
    EndWith(detail, ratesGrid);

    QVBoxLayout* times = NewPanel(*panels);
    times->addWidget(new QLabel("Pass-by trips are those before internal capture."));
    EndWith(times, timeGrid);

    QVBoxLayout* capture = NewPanel(*panels);
    for (QComboBox* list : {cbICTime, cbICSource}) list->setMinimumWidth(150);
    auto* boxes = new QHBoxLayout;
    boxes->addStretch(20);
    boxes->addWidget(HeaderBox("Entering Trips"), 40);
    boxes->addWidget(HeaderBox("Exiting Trips"), 40);
    auto* table = new QVBoxLayout;
    table->setSpacing(0);
    table->addLayout(boxes);
    EndWith(table, captureGrid);
    capture->addLayout(
        InRow({new QLabel("Time"), cbICTime, new QLabel("Source"), cbICSource, nullptr}));
    capture->addLayout(table, 1);
}

void ResultView::Present(Panel panel, const std::string& caption) {
    pnlLabel->setText(Shown(caption));
    panels->setCurrentIndex(panel);
}

void ResultView::Clear() {
    Present(NoPanel, "");
}

void ResultView::FillCaptureLists() {
    cbICSource->Fill(dmData.CaptureSources(), dmData.FProject.IcID);
    cbICTime->Fill(dmData.CaptureTimesOf(dmData.FProject.IcID), cbICTime->Chosen());
}

void ResultView::Show(const TreeNode& shown) {
    const WaitCursor waiting;
    Clear();
    node = shown;
    const std::string alternative = dmData.DoGetAlternativeName(node.alternative),
                      phase = dmData.DoGetPhaseName(node.phase);
    const std::string& own = node.phase != 0 ? phase : alternative;
    switch (node.kind) {
    case NodeKind::Alternative:
    case NodeKind::Phase: return ShowTrips(own + " Summary");
    case NodeKind::AlternativeTime:
    case NodeKind::PhaseTime: return ShowTrips(own + " Summary : " + dmData.NameOf(node.time));
    case NodeKind::LandUses:
        Fill(summaryGrid, dmData.DoLandUseSummary(node.phase));
        return Present(SummaryPanel, phase + " : Land Use Summary");
    case NodeKind::LandUse: return ShowLandUse();
    case NodeKind::AlternativeTimes:
    case NodeKind::PhaseTimes: return ShowTimes("Time Periods : " + own);
    case NodeKind::PhaseCapture: return ShowCapture(phase + " Internal Capture Summary");
    case NodeKind::AlternativeCapture:
        return ShowCapture("Internal Capture for Alternative [" + alternative + "]");
    case NodeKind::CaptureThroughPhase:
        return ShowCapture("Internal Capture for Alternative [" + alternative +
                           "] through Phase [" + phase + "]");
    }
}

void ResultView::ShowTrips(const std::string& caption) {
    cbPeriod->Fill(dmData.TimePeriodsOf(node.Covered()), node.time);
    if (cbPeriod->count() == 0)
        return Present(NoPanel, caption + "    ( No Land Uses Currently Defined )");
    periodRow->setVisible(node.time.dow == 0);
    ShowTripsAt(cbPeriod->Chosen());
    Present(TripsPanel, caption);
}

void ResultView::KeepTime(TimeSlot time) {
    if (panels->currentIndex() != TripsPanel || node.time.dow != 0) return;
    cbPeriod->Fill(dmData.TimePeriodsOf(node.Covered()), time);
    ShowTripsAt(cbPeriod->Chosen());
}

void ResultView::ShowTripsAt(TimeSlot time) {
    const WaitCursor waiting;
    const PhaseResult result = dmData.DoResultPhaseQuery(node.Covered(), time);
    Cells landUses, totals;
    for (const LandUseResult& use : result.PhaseDataSet)
        landUses.push_back({use.ITE, use.Description, use.Size, use.Units, use.trips.enter,
                            use.trips.exit, use.trips.total});
    for (const auto& [name, line] : kTotalsLines) {
        const TripCount& trips = result.PhaseTotDataSet.*line;
        totals.push_back({name, trips.enter, trips.exit, trips.total});
    }
    Fill(tripsGrid,
         MakeSqlRows({"ITE", "Description", "Size", "Units", "Enter", "Exit", "Total"}, landUses),
         4);
    Fill(totalsGrid, MakeSqlRows({"Name", "Enter", "Exit", "Total"}, totals));
}

void ResultView::ShowLandUse() {
    const TdmData::LandUseDetail detail = dmData.DoLandUseQuery(node.landUse);
    Fill(landUseGrid, detail.qryLandUse1);
    Fill(ratesGrid, detail.qryLandUse2, 4);
    Present(DetailPanel, "Land Use Detail");
}

void ResultView::ShowTimes(const std::string& caption) {
    Cells times;
    for (const auto& [name, trips, passBy] : dmData.DoTimePeriodResultQuery(node.Covered()))
        times.push_back({name, trips.enter, trips.exit, trips.total, passBy});
    Fill(timeGrid, MakeSqlRows({"Name", "Enter", "Exit", "Total", "PassBy"}, times));
    Present(TimesPanel, caption);
}

void ResultView::ShowCapture(const std::string& caption) {
    ComputeCapture();
    Present(CapturePanel, caption);
}

void ResultView::ComputeCapture() {
    const Id FICTimeID = cbICTime->Chosen();
    const TimeSlot time{dmData.DoGetInternalCaptureDOWID(FICTimeID),
                        dmData.DoGetInternalCapturePeriod(FICTimeID)};
    Cells groups;
    for (const ICGroupRow& g : dmData.DoCalcICTrip(node.Covered(), time))
        groups.push_back({g.Category, g.IntEnter, g.ExtEnter(), g.TotEnter, g.PerEnter(), g.IntExit,
                          g.ExtExit(), g.TotExit, g.PerExit()});
    Fill(captureGrid, MakeSqlRows({"Category", "IntEnter", "ExtEnter", "TotEnter", "PerEnter",
                                   "IntExit", "ExtExit", "TotExit", "PerExit"},
                                  groups));
}

} // namespace harbek
