#include "CustReport.h"
#include "Reports.h"
#include <QtWidgets>

namespace harbek {
namespace {

constexpr int kAlternative = static_cast<int>(ResultLevel::Alternative),
              kThroughPhase = static_cast<int>(ResultLevel::ThroughPhase);

QWidget* Captioned(const QString& caption, QWidget* list) {
    auto* pane = new QWidget;
    auto* rows = new QVBoxLayout(pane);
    rows->setContentsMargins({});
    rows->addWidget(Heading(caption));
    rows->addWidget(list);
    return pane;
}

std::optional<int> FirstRow(const QListWidget& list, const QList<QListWidgetItem*>& items) {
    return items.isEmpty() ? std::nullopt : std::optional(list.row(items.front()));
}

std::optional<int> RowNamed(const QListWidget& list, const QString& name) {
    return FirstRow(list, list.findItems(name, Qt::MatchFixedString));
}

std::optional<int> SelectedRow(const QListWidget& list) {
    return FirstRow(list, list.selectedItems());
}

std::vector<TimeSlot> DoBottomTimeSet(const ReportDefinition& definition) { // the ticked rows
    std::vector<TimeSlot> times;
    for (const auto& [use, time] : definition.rows)
        if (use) times.push_back(time);
    return times;
}

} // namespace

TfrmCustReport::TfrmCustReport(QWidget* owner, TdmData& module, ResultLevel scope)
    : TBaseForm(owner, module, "frmCustReport", "Report Configuration"), lbStd(new QListWidget),
      lbCust(new QListWidget), scopes(new QButtonGroup(this)) {
    btnClear = Button("Clear", "Start with empty rows.", [this] {
        for (QListWidget* list : {lbStd, lbCust}) list->clearSelection();
        ShowDefinition({});
    });
    btnSave =
        Button("Save Report", "Keep these rows under the report name.", [this] { btnSaveClick(); });
    btnRemove =
        Button("Remove Report", "Remove the selected custom report.", [this] { btnRemoveClick(); });
    btnReport = Button("Create Report", "Show the summary of the ticked rows.",
                       [this] { btnReportClick(); });
    auto* panes = new QHBoxLayout;
    panes->addWidget(ListsPane(), 2);
    panes->addWidget(ChoicePane(), 3);
    auto* rows = new QVBoxLayout(this);
    rows->addLayout(panes, 1);
    rows->addLayout(InRow({btnReport, nullptr, OkCancelButtons("", "&Close")}));
    setMinimumSize(QSize(700, 450).expandedTo(rows->minimumSize()));
    resize(940, 460);

    On(cbAlternative, &QComboBox::activated, [this] { DoPopulatePhases(); });
    for (const auto& [list, load] :
         {std::pair{lbStd, &TfrmCustReport::lbStdClick}, {lbCust, &TfrmCustReport::lbCustClick}}) {
        On(list, &QListWidget::itemSelectionChanged, std::bind_front(load, this));
        // the selected one again, over what was changed
        On(list, &QListWidget::itemClicked, std::bind_front(load, this));
    }
    scopes->button(static_cast<int>(scope))->setChecked(true);
    cbAlternative->Fill(NamesOf(dmData.DoCreateAlternativeList(dmData.FProject.ProjectID)),
                        dmData.FProject.CurrentAlt);
    DoPopulatePhases();
    DoPopulateList();
}

QWidget* TfrmCustReport::ListsPane() {
    for (const ReportDefinition& report : StandardReports()) lbStd->addItem(Shown(report.name));
    auto* splitter = new QSplitter(Qt::Vertical);
    splitter->setChildrenCollapsible(false);
    splitter->addWidget(Captioned("Standard Reports", lbStd));
    splitter->addWidget(Captioned("Custom Reports", lbCust));
    return splitter;
}

QWidget* TfrmCustReport::ChoicePane() {
    auto* levels = new QHBoxLayout;
    for (int level = 0;
         const char* caption : {"Alternative Report", "Phase Report", "Alternative Up To Phase"}) {
        scopes->addButton(new QRadioButton(caption), level);
        levels->addWidget(scopes->button(level++));
    }
    auto* pane = new QWidget;
    auto* rows = new QVBoxLayout(pane);
    rows->setContentsMargins({});
    rows->addLayout(levels);
    rows->addLayout(InRow({new QLabel("Alternative"), new QLabel("Phase")}));
    rows->addLayout(InRow({cbAlternative, cbPhase}));
    rows->addLayout(TimeRows());
    rows->addLayout(InRow({nullptr, btnClear}));
    rows->addStretch();
    rows->addWidget(new QLabel("Report Name"));
    rows->addWidget(edName);
    rows->addLayout(InRow({nullptr, btnSave, btnRemove}));
    return pane;
}

QLayout* TfrmCustReport::TimeRows() {
    auto* grid = new QGridLayout;
    for (int column = 0; const char* caption : {"Use", "Day of Week", "Time Period"})
        grid->addWidget(new QLabel(caption), 0, column++);
    for (int line = 1; TimeRow & row : timeRows) {
        row = {new QCheckBox, new NameBox, new NameBox};
        row.day->Fill(dmData.DoCreateDowList());
        row.period->Fill(Headed({kWholeDay, kDailyName}, dmData.DoCreatePeriodList()));
        for (NameBox* list : {row.day, row.period}) {
            list->setToolTip("Selecting \"Average Daily Trips\" or leaving blank indicates average "
                             "daily traffic.");
            list->setEnabled(false);
            connect(row.use, &QCheckBox::toggled, list, &QWidget::setEnabled);
        }
        for (int column = 0; QWidget * control : QWidgetList{row.use, row.day, row.period})
            grid->addWidget(control, line, column++);
        ++line;
    }
    grid->setColumnStretch(2, 1);
    return grid;
}

void TfrmCustReport::DoPopulatePhases() {
    cbPhase->Fill(NamesOf(dmData.DoCreatePhaseList(cbAlternative->Chosen())),
                  dmData.FProject.CurrentPhase);
    QAbstractButton* upTo = scopes->button(kThroughPhase);
    upTo->setEnabled(cbPhase->count() >= 3);
    if (!upTo->isEnabled() && upTo->isChecked()) scopes->button(kAlternative)->setChecked(true);
}

void TfrmCustReport::DoPopulateList() {
    lbCust->clearSelection();
    lbCust->clear();
    customNames = stored.DoPopulateList();
    for (const Named& report : customNames) lbCust->addItem(Shown(report.name));
}

void TfrmCustReport::lbStdClick() {
    const auto row = SelectedRow(*lbStd);
    if (!row) return;
    lbCust->clearSelection();
    ShowDefinition(StandardReports()[*row]);
}

void TfrmCustReport::lbCustClick() {
    const auto row = SelectedRow(*lbCust);
    if (!row) return;
    lbStd->clearSelection();
    ShowDefinition(stored.DoLoadReport(customNames.at(*row).id));
}

void TfrmCustReport::ShowDefinition(const ReportDefinition& definition) {
    edName->setText(Shown(definition.name));
    for (std::size_t i = 0; i < timeRows.size(); ++i) {
        timeRows[i].use->setChecked(definition.rows[i].use);
        timeRows[i].day->Select(definition.rows[i].time.dow);
        timeRows[i].period->Select(definition.rows[i].time.period);
    }
}

ReportDefinition TfrmCustReport::DoFillArrays() const {
    const auto chosenOrFirst = [](const NameBox* list) {
        return Id{list->itemData(std::max(list->currentIndex(), 0)).toLongLong()};
    };
    ReportDefinition definition{edName->text().toStdString()};
    for (std::size_t i = 0; i < timeRows.size(); ++i)
        definition.rows[i] = {timeRows[i].use->isChecked(),
                              {chosenOrFirst(timeRows[i].day), chosenOrFirst(timeRows[i].period)}};
    return definition;
}

void TfrmCustReport::btnSaveClick() {
    const QString name = edName->text();
    const auto custom = RowNamed(*lbCust, name);
    if (name.trimmed().isEmpty()) return Inform("A Report Name is required.");
    if (custom && !Confirm("Overwrite existing report settings with current settings?")) return;
    if (!custom && RowNamed(*lbStd, name) &&
        !Confirm("Save as custom report with same name as standard report?"))
        return;
    stored.DoSaveReport(custom ? customNames.at(*custom).id : stored.DoFindReportID(),
                        DoFillArrays());
    DoPopulateList();
}

void TfrmCustReport::btnRemoveClick() {
    const auto row = SelectedRow(*lbCust);
    if (!row) return Inform("Only custom reports may be removed.");
    const Named report = customNames.at(*row);
    if (!Confirm("Removing custom report : " + report.name + "\n\rAre you sure?")) return;
    stored.DoRemoveReport(report.id);
    DoPopulateList();
}

void TfrmCustReport::btnReportClick() {
    const std::vector<TimeSlot> columns = DoBottomTimeSet(DoFillArrays());
    if (columns.empty())
        return Inform("At least one day of week and time period must be selected.");
    const Scope scope{static_cast<ResultLevel>(scopes->checkedId()), cbAlternative->Chosen(),
                      cbPhase->Chosen()};
    ShowReport(this, dmData,
               [&](TfrmReports& reports) { return reports.DoCustReport(scope, columns); });
}

} // namespace harbek
