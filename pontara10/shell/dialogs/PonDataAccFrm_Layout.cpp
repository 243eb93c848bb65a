// The data access window: its controls.
#include "ClockTimes.h"
#include "CommonExceptionsUnit.h"
#include "DateEdit.h"
#include "Dates.h"
#include "NumberInput.h"
#include "PonDataAccFrm.h"
#include "StoredText.h"
#include "TypingPlace.h"
#include <QCheckBox>
#include <QComboBox>
#include <QFormLayout>
#include <QGroupBox>
#include <QLabel>
#include <QLineEdit>
#include <QPushButton>
#include <QRadioButton>
#include <QTabWidget>

namespace {

QComboBox* Choice(const QStringList& items, const QString& tip) {
    auto* box = new QComboBox;
    box->addItems(items);
    box->setToolTip(tip);
    return box;
}

// A text of the user's, with what the file holds to choose from.
QComboBox* Offer(const QString& tip, int longest, const QStringList& items = {}) {
    QComboBox* box = Choice(items, tip);
    LetTypeChoice(*box);
    box->lineEdit()->setMaxLength(longest);
    box->setSizeAdjustPolicy(QComboBox::AdjustToMinimumContentsLengthWithIcon);
    box->setMinimumContentsLength(10);
    return box;
}

void AddField(QGridLayout& grid, int row, int column, const QString& caption, QWidget* field) {
    auto* label = new QLabel(caption);
    label->setBuddy(field);
    grid.addWidget(label, row, 2 * column);
    grid.addWidget(field, row, 2 * column + 1);
    grid.setColumnStretch(2 * column + 1, 1);
}

// With the names of its controls; a page that can't read or write has none for that button.
struct PageControls {
    const char *caption, *file, *select, *read, *write;
};
constexpr PageControls kPages[TDataAcc::Pages] = {
    {"Read Volume", "VolumeFileRd", "VolRdFile", "Button12", nullptr},
    {"Write Volume", "VolWrFileLbl", "wrVolClick", nullptr, "VolWrite"},
    {"Timing", "TimingFile", "SelTimeFile", "Button17", "Button18"},
    {"Phasing", "PhaseFile", "SelPhaseFile", "PhaseRead", "PhaseWrite"},
    {"Lane", "LaneFile", "SelLaneFile", "LaneRead", "LaneWrite"},
    {"Layout", "LayoutFile", "SelLayoutFile", "Button9", "Button10"},
};

template <typename Widget> Widget* Named(const char* name, Widget* widget) {
    widget->setObjectName(name);
    return widget;
}

constexpr int kLongestTime = 8, kLongestDate = 20;

std::optional<QString> PlainDate(const QString& typed) { // in the region's form; empty: any
    const auto day = ReadShownDate(StoredText(typed));
    if (day) return ShownText(DateToDisplayText(true, *day));
    return typed.isEmpty() ? std::optional(typed) : std::nullopt;
}

std::optional<QString> PlainDays(const QString& typed) {
    const auto letters = DayLetters(StoredText(typed));
    return letters ? std::optional(ShownText(*letters)) : std::nullopt;
}

} // namespace

TDataAcc::TDataAcc(QWidget* owner)
    : SuiteDialog(owner, "KTDF Database Access"), TabbedNotebook1(new QTabWidget),
      Panel1(new QLabel) {
    AddPage(ReadVolume, {FileGroup(ReadVolume), ReadOptionsGroup(), LimitsGroup()});
    AddPage(WriteVolume, {FileGroup(WriteVolume), WriteTimeGroup()});
    AddPage(Timing, {FileGroup(Timing), PlanNameRow()});
    AddPage(Phasing, {FileGroup(Phasing)});
    AddPage(Lane, {FileGroup(Lane)});
    AddPage(Layout, {FileGroup(Layout)});

    for (const QComboBox* time : {TimeFrom, TimeWr})
        KeepTimeIn(*time->lineEdit(), MinutesToHHMMStr);
    KeepTimeIn(*TimeTo->lineEdit(), MinutesToHHMMStr, TypedEndTime);
    for (const QComboBox* date : {DateFrom, DateTo, DateWr})
        KeepReadable(*date->lineEdit(), PlainDate);
    KeepReadable(*DayofWeekCmb->lineEdit(), PlainDays);

    Panel1->setTextFormat(Qt::PlainText);
    Panel1->setWordWrap(true);
    Panel1->setSizePolicy(QSizePolicy::Ignored, QSizePolicy::Preferred);
    auto* bottom = new QHBoxLayout;
    bottom->addWidget(Panel1, 1);
    bottom->addWidget(Named(
        "CloseButton", CommandButton("&Close", "Close this window (Esc)", [this] { hide(); })));
    auto* rows = new QVBoxLayout(this);
    rows->addWidget(TabbedNotebook1, 1);
    rows->addWidget(ScopeGroup());
    rows->addLayout(bottom);
    resize(sizeHint().expandedTo({580, 0}));

    connect(TabbedNotebook1, &QTabWidget::currentChanged, this,
            [this](int page) { Guarded([&] { ChangePage(Page(page)); }); });
    connect(StyleRd, &QComboBox::currentIndexChanged, this,
            [this] { Guarded([&] { ChangePage(shownPage); }); });
    connect(DateWr, &QComboBox::currentTextChanged, this,
            [this] { Guarded([&] { ShowDayOfWeek(); }); });
    connect(&idle, &QTimer::timeout, this, [this] {
        if (!Guarded([&] { ContinueScan(); })) StopScan();
    });
}

void TDataAcc::AddPage(Page page, const std::vector<QWidget*>& groups) {
    auto* sheet = new QWidget;
    auto* rows = new QVBoxLayout(sheet);
    for (QWidget* group : groups) rows->addWidget(group);
    rows->addStretch();
    auto* actions = new QHBoxLayout;
    actions->addStretch();
    if (const char* name = kPages[page].read)
        actions->addWidget(
            Named(name, CommandButton("Read", "Take the file's data into the network",
                                      [this] { Read(); })));
    if (const char* name = kPages[page].write)
        actions->addWidget(Named(
            name,
            CommandButton("Write", "Put the network's data into the file; its other records stay",
                          [this] { Write(); })));
    rows->addLayout(actions);
    TabbedNotebook1->addTab(sheet, kPages[page].caption);
}

QGroupBox* TDataAcc::FileGroup(Page page) {
    auto* group = new QGroupBox(page == ReadVolume ? "Active &File(s)" : "Active &File");
    auto* grid = new QGridLayout(group);
    ActiveFile[page] = Named(kPages[page].file, new QLineEdit);
    ActiveFile[page]->setReadOnly(true);
    ActiveFile[page]->setPlaceholderText("(none)");
    ActiveFile[page]->setToolTip("A file without a folder lies beside the network's file");
    grid->addWidget(ActiveFile[page], 0, 0);
    grid->addWidget(Named(kPages[page].select, CommandButton("&Select", "Choose where the data are",
                                                             [this] { SelectFile(); })),
                    0, 1);
    if (page != ReadVolume) return group;
    StyleRd = Choice({}, "How the counts are divided among files");
    for (const VolumeStyle& style : kVolumeStyles) StyleRd->addItem(style.caption);
    grid->addWidget(StyleRd, 1, 0);
    return group;
}

QGroupBox* TDataAcc::ReadOptionsGroup() {
    auto* group = new QGroupBox("Read Options");
    auto* grid = new QGridLayout(group);
    ReadVolMethod = Choice({"Average All Times", "Average Daily Peak Hours", "Maximum Peak Hour",
                            "95th Percentile Peak Hour", "75th Percentile Peak Hour"},
                           "How the counts become hourly volumes");
    PHFSet = new QCheckBox("Set PHF");
    PHFSet->setToolTip("Take the peak hour factors from the counts as well");
    AddField(*grid, 0, 0, "Method for Averaging Volume Counts:", ReadVolMethod);
    grid->addWidget(PHFSet, 0, 2);
    return group;
}

QGroupBox* TDataAcc::LimitsGroup() {
    auto* group = new QGroupBox("Limit Records By");
    auto* grid = new QGridLayout(group);
    AddField(*grid, 0, 0,
             "Start Time From:", TimeFrom = Offer("As 0730; empty for all times", kLongestTime));
    AddField(*grid, 0, 1,
             "To:", TimeTo = Offer("Counts that start before this time", kLongestTime));
    AddField(*grid, 1, 0, "Date From:", DateFrom = Offer("Empty for all dates", kLongestDate));
    AddField(*grid, 1, 1, "To:", DateTo = Offer("Empty for that one day", kLongestDate));
    DayofWeekCmb = Offer("As Tue-Thu; S = Sunday, H = Thursday, A = Saturday", 40,
                         {"MTWHF", "SA", "SMTWHFA", "MTWH", "S", "M", "T", "W", "H", "F", "A"});
    AddField(*grid, 2, 0, "Days Of Week:", DayofWeekCmb);
    return group;
}

QGroupBox* TDataAcc::WriteTimeGroup() {
    auto* group = new QGroupBox("Specify date, time, and optional comment for volume data");
    auto* grid = new QGridLayout(group);
    AddField(*grid, 0, 0, "Time:", TimeWr = Offer("When the hour begins, as 0730", kLongestTime));
    AddField(*grid, 1, 0, "Date:", DateWr = Offer("The day of the volumes", kLongestDate));
    AddField(*grid, 1, 1, "Day Of Week:", DowWr = new QLabel);
    return group;
}

QWidget* TDataAcc::PlanNameRow() {
    auto* group = new QGroupBox("Plan");
    TimePlanCombo = Offer("One of the file's plans, or a new name; empty reads them all", 16);
    AddField(*new QGridLayout(group), 0, 0, "Timing Plan Name:", TimePlanCombo);
    return group;
}

QGroupBox* TDataAcc::ScopeGroup() {
    auto* group = Named("Frame3D3", new QGroupBox("&Scope"));
    auto* grid = new QGridLayout(group);
    grid->addWidget(IntRad = new QRadioButton("Single &Intersection"), 0, 0);
    grid->addWidget(IntList = Choice({}, "The intersection to read or write"), 0, 1);
    grid->addWidget(ZoneRad = new QRadioButton("&Zone"), 1, 0);
    grid->addWidget(
        ZoneList = Offer("The zone to read or write; several are separated by commas", 9), 1, 1);
    grid->addWidget(NetRad = new QRadioButton("Entire &Network"), 2, 0);
    grid->setColumnStretch(1, 1);
    IntList->setSizeAdjustPolicy(QComboBox::AdjustToMinimumContentsLengthWithIcon);
    connect(IntList, &QComboBox::activated, IntRad, [this] { IntRad->setChecked(true); });
    connect(ZoneList, &QComboBox::activated, ZoneRad, [this] { ZoneRad->setChecked(true); });
    return group;
}
