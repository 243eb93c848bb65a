#include "viewATMSImport.h"
#include "DateEdit.h"
#include "StoredText.h"
#include <QtWidgets>

using enum TviewModelATMSImport::eStep;

namespace {

struct StepTexts {
    std::string title;
    int number;
};
const StepTexts kSteps[] = {{"Select Exchange Folder", 1}, {"Select File to Import", 2},
                            {"Select Time and Date", 3},   {"Data Validation", 4},
                            {"Data Validation", 4},        {"Confirm Signal Timings", 5},
                            {"Import Signal Timings", 6},  {"Import Signal Timings", 6}};

QTableWidget* NewTable() {
    auto* table = new QTableWidget;
    table->horizontalHeader()->hide();
    table->verticalHeader()->hide();
    for (QHeaderView* sizes : {table->horizontalHeader(), table->verticalHeader()})
        sizes->setMinimumSectionSize(18);
    table->horizontalHeader()->setSectionResizeMode(QHeaderView::ResizeToContents);
    table->verticalHeader()->setDefaultSectionSize(table->fontMetrics().height() + 4);
    table->setEditTriggers(QAbstractItemView::NoEditTriggers);
    table->setSelectionMode(QAbstractItemView::NoSelection);
    table->setFocusPolicy(Qt::NoFocus);
    table->setAlternatingRowColors(true);
    table->setTextElideMode(Qt::ElideNone);
    return table;
}

QWidget* ShownFlag(bool set) {
    auto* box = new QCheckBox;
    box->setChecked(set);
    box->setFocusPolicy(Qt::NoFocus);
    box->setStyleSheet("spacing:0");
    auto* cell = new QWidget;
    cell->setAttribute(Qt::WA_TransparentForMouseEvents);
    auto* middle = new QHBoxLayout(cell);
    middle->setContentsMargins({});
    middle->addWidget(box, 0, Qt::AlignCenter);
    return cell;
}

void ShowTable(QTableWidget& table, const PreviewTable& rows) {
    table.setRowCount(static_cast<int>(rows.size()));
    table.setColumnCount(static_cast<int>(rows.front().size()));
    for (int row = 0; row < table.rowCount(); ++row)
        for (int column = 0; column < table.columnCount(); ++column) {
            const std::string& text = rows[row][column];
            const bool isFlag = text == kFlagSet || text == kFlagClear;
            table.setCellWidget(row, column, isFlag ? ShownFlag(text == kFlagSet) : nullptr);
            auto* cell = new QTableWidgetItem(isFlag ? QString() : ShownText(text));
            if (column > 0) cell->setTextAlignment(Qt::AlignCenter);
            if (row == 0) cell->setBackground(table.palette().mid());
            table.setItem(row, column, cell);
        }
}

} // namespace

// ---- the steps ----

void TviewModelATMSImport::Init() {
    UpdateBucketsTable();
    fStep = stepSelectBucket;
    FollowCurrentNode();
    const ViewParameter file = std::exchange(FParam2, {});
    fDefaultFileGuid = std::holds_alternative<std::string>(file) ? std::get<std::string>(file) : "";
    fDefaultFileGuid.empty() || !CanGoOn() ? UpdateView() : RequestNextStep();
}

void TviewModelATMSImport::NodeIDChanged() {
    fStep == stepSelectIntersection ? RequestNextStep() : Init();
}

bool TviewModelATMSImport::CanGoOn() const {
    switch (fStep) {
    case stepSelectBucket: return CurrentFolder();
    case stepSelectFile: return currentFile >= 0 && currentFile < std::ssize(mtFiles);
    case stepSelectIntersection: return fNodeID > 0;
    case stepValidate: return !HasErrors(mtValidation);
    default: return fStep != stepClose;
    }
}

void TviewModelATMSImport::UpdateFilesTable() {
    mtFiles = Exchange().GetFiles(CurrentFolder()->BucketGUID);
    std::erase_if(mtFiles, [](const ExchangeFile& file) { return file.IsOwn(); });
    const auto named = std::ranges::find_if(mtFiles, [this](const ExchangeFile& file) {
        return SameText(file.FileGUID, fDefaultFileGuid);
    });
    currentFile = named == mtFiles.end() ? 0 : static_cast<int>(named - mtFiles.begin());
}

void TviewModelATMSImport::SetCurrentBucketFileAsViewed() {
    Exchange().SetFilesViewed(CurrentFolder()->BucketGUID);
}

std::string TviewModelATMSImport::GetNodeLabelCaption() const {
    return Exchange().GetNodeIntersectionLabel(fNodeID);
}

void TviewModelATMSImport::RequestNextStep() {
    if (!CanGoOn()) return;
    const eStep next =
        fStep == stepSelectDate && fNodeID > 0 ? stepValidate : static_cast<eStep>(fStep + 1);
    if (next == stepSelectFile) {
        UpdateFilesTable();
        SetCurrentBucketFileAsViewed();
    }
    if (next == stepValidate)
        mtValidation = Exchange().ValidateTimingData(mtFiles[currentFile],
                                                     fSelectedDate + fSelectedTime, fNodeID);
    if (next == stepImport) {
        fImportResult = Exchange().ImportStagingData(mtFiles[currentFile], fNodeID);
        LogUse("ATMSIntegrationImported");
    }
    fStep = next;
    UpdateView();
}

void TviewModelATMSImport::RequestPriorStep() {
    if (fStep == stepSelectFile || fStep == stepImport)
        fStep = stepSelectBucket;
    else if (fStep != stepSelectBucket && fStep != stepClose)
        fStep = fStep == stepSelectDate ? stepSelectFile : stepSelectDate;
    UpdateView();
}

std::string TviewModelATMSImport::NextLabel() const {
    if (fStep == stepImport) return "Close";
    return fStep >= stepSelectIntersection && !CanGoOn() ? "" : "Next: " + kSteps[fStep + 1].title;
}

std::string TviewModelATMSImport::PreviousLabel() const {
    if (fStep == stepSelectBucket || fStep == stepImport)
        return fStep == stepImport ? "Import Another" : "";
    return "Back: " +
           kSteps[fStep - (kSteps[fStep - 1].title == kSteps[fStep].title ? 2 : 1)].title;
}

std::string TviewModelATMSImport::StepLabel() const {
    return "Step " + std::to_string(kSteps[fStep].number) + " of 6";
}

std::vector<std::string> TviewModelATMSImport::NodeInfoBlock() const {
    std::vector<std::string> lines = NodeInfoLines(*Exchange().FATMSStaging);
    lines.insert(lines.begin(), "ATMS Controller ID: " + mtFiles[currentFile].ATMSControllerID);
    return lines;
}

// ---- the view: a page for each step ----

TviewATMSImportForm::TviewATMSImportForm() : ExchangeView("Tellura Import") {
    BuildChoicePages();
    BuildDatePage();
    BuildResultPages();
    PnlNavigate->addWidget(
        lblBack = Button({}, "To the step before", [this] { vm().RequestPriorStep(); }));
    PnlNavigate->addWidget(lblStep = new QLabel, 1, Qt::AlignCenter);
    PnlNavigate->addWidget(lblNext = Button({}, "To the next step", [this] { lblNextClick(); }));
}

void TviewATMSImportForm::BuildChoicePages() {
    QBoxLayout& tsSelectBucket = AddPage("Select Exchange Folder");
    tsSelectBucket.addWidget(cxgBuckets = FolderList());
    tsSelectBucket.addWidget(Text("You are subscribed to the above Exchange Folders. Select one to "
                                  "begin importing signal timing data that "
                                  "has been shared with you from Tellura.   "));
    QBoxLayout& tsSelectFile = AddPage("Select File to Import");
    tsSelectFile.addWidget(cxgFiles = MessageList());
    tsSelectFile.addWidget(Text("The selected Exchange Folder contains the above files. Select one "
                                "to begin importing the signal timing data.  "));
    cxgFiles->setSelectionMode(QAbstractItemView::SingleSelection);
    connect(cxgFiles, &QListWidget::currentRowChanged, this,
            [this](int row) { vm().currentFile = row; });
}

void TviewATMSImportForm::BuildDatePage() {
    DatePicker = new QCalendarWidget;
    DatePicker->setVerticalHeaderFormat(QCalendarWidget::NoVerticalHeader);
    auto* DatePickerScroll = new DateEdit(DatePicker->selectedDate());
    connect(DatePicker, &QCalendarWidget::selectionChanged, this,
            [=, this] { DatePickerScroll->setDate(DatePicker->selectedDate()); });
    connect(DatePickerScroll, &QDateTimeEdit::dateChanged, DatePicker,
            &QCalendarWidget::setSelectedDate);
    auto* fields = new QFormLayout;
    fields->addRow("Date", DatePickerScroll);
    fields->addRow("Time", TimePicker = new TimeEdit);

    QBoxLayout& tsSelectDate = AddPage("Select Time and Date");
    tsSelectDate.addWidget(Text(" Select the time and date that this Pontara model represents. The "
                                "corresponding pattern will be selected "
                                "based on the schedule shared from Tellura."));
    tsSelectDate.addLayout(fields);
    tsSelectDate.addWidget(DatePicker);
    tsSelectDate.addStretch();
    tsSelectDate.addWidget(Text("Click Next to continue."));
}

void TviewATMSImportForm::BuildResultPages() {
    QBoxLayout& tsSelectIntersection = AddPage("Data Validation");
    tsSelectIntersection.addWidget(Text("Select the intersection in the Map View that corresponds "
                                        "to the signal timing data from Tellura."),
                                   1, Qt::AlignTop);

    QBoxLayout& tsValidate = AddPage("Data Validation");
    tsValidate.addWidget(lblValidateNodeLabel = Text());
    tsValidate.addWidget(cxgValidate = MessageList());
    tsValidate.addWidget(lblMainMessage = Text("Press Next to continue, or select the intersection "
                                               "in the Map View that corresponds to "
                                               "the signal timing data from Tellura."));
    QBoxLayout& tsPreview = AddPage("Confirm Signal Timings");
    tsPreview.addWidget(lblPreviewNodeLabel = Text());
    tsPreview.addWidget(memNodeBlock = Text());
    tsPreview.addWidget(Text("Ring and Barrier Structure:"));
    tsPreview.addWidget(cxgRingAndBarrier = NewTable());
    tsPreview.addWidget(cxvTiming = NewTable(), 1);
    tsPreview.addWidget(Text("Click Next to continue and import the timing data."));
    cxgRingAndBarrier->setFixedHeight(
        5 * cxgRingAndBarrier->verticalHeader()->defaultSectionSize() + 4);

    QBoxLayout& tsImport = AddPage("Import Signal Timings");
    tsImport.addWidget(memFinal = Text(), 1, Qt::AlignTop);
}

void TviewATMSImportForm::lblNextClick() {
    const QDate date = DatePicker->selectedDate();
    vm().fSelectedDate = EncodeDateTime({date.year(), date.month(), date.day()});
    vm().fSelectedTime = TimePicker->time().msecsSinceStartOfDay() / 86'400'000.0;
    vm().RequestNextStep();
}

void TviewATMSImportForm::ShowFiles() {
    const QSignalBlocker refilling(cxgFiles);
    cxgFiles->clear();
    for (const ExchangeFile& file : vm().mtFiles)
        cxgFiles->addItem(ShownText(file.Display() + "\nNote: " + file.NoteInfo));
    cxgFiles->setCurrentRow(vm().currentFile);
    ExchangeChanged();
}

void TviewATMSImportForm::ShowPreview() {
    QStringList lines;
    for (const std::string& line : vm().NodeInfoBlock()) lines << ShownText(line);
    memNodeBlock->setText(lines.join('\n'));
    const TATMSStaging& staging = *vm().Exchange().FATMSStaging;
    const PreviewTable rings = RingAndBarrierTable(staging);
    ShowTable(*cxgRingAndBarrier, rings);
    for (int column = 1; column < cxgRingAndBarrier->columnCount();
         ++column) // most places are empty
        cxgRingAndBarrier->setColumnHidden(
            column, std::all_of(rings.begin() + 1, rings.end(),
                                [=](const auto& ring) { return ring[column].empty(); }));
    ShowTable(*cxvTiming, PhaseTable(staging));
    QHeaderView& widths = *cxvTiming->horizontalHeader();
    widths.setMinimumSectionSize(32);
    for (int column = 1; column < widths.count(); ++column)
        widths.setSectionResizeMode(column, QHeaderView::Stretch);
}

void TviewATMSImportForm::NotifyEvent() {
    const TviewModelATMSImport& model = vm();
    switch (model.fStep) {
    case stepSelectBucket: ShowFolders(*cxgBuckets); break;
    case stepSelectFile: ShowFiles(); break;
    case stepSelectDate:
    case stepSelectIntersection: break;
    case stepValidate:
        for (QLabel* label : {lblValidateNodeLabel, lblPreviewNodeLabel})
            label->setText(ShownText("Importing data for node " + model.GetNodeLabelCaption()));
        ShowMessages(*cxgValidate);
        if (model.mtValidation.empty())
            cxgValidate->addItem("Data validation completed successfully with no errors.");
        lblMainMessage->setVisible(model.mtValidation.empty());
        break;
    case stepPreview: ShowPreview(); break;
    case stepImport: memFinal->setText(ShownText(model.fImportResult)); break;
    case stepClose: return Release();
    }
    pc->setCurrentIndex(model.fStep);
    lblStep->setText(ShownText(model.StepLabel()));
    for (const auto& [button, label] :
         {std::pair{lblBack, model.PreviousLabel()}, {lblNext, model.NextLabel()}}) {
        button->setText(ShownText(label));
        button->setVisible(!label.empty());
    }
    lblNext->setEnabled(model.CanGoOn());
    Appear();
}
