#include "DataOptionsPage.h"
#include "CommonExceptionsUnit.h"
#include "DateEdit.h"
#include "IniFile.h"
#include "PonNetworkUnit.h"
#include "Prompts.h"
#include "StoredText.h"
#include "TypingPlace.h"
#include <QCheckBox>
#include <QComboBox>
#include <QFormLayout>
#include <QGroupBox>
#include <QLabel>
#include <QPushButton>
#include <QTextDocument>

namespace quillon {

namespace {

void Offer(QComboBox& box, const QStringList& choices) {
    const QString typed = box.currentText();
    box.clear();
    box.addItems(choices);
    box.setEditText(typed);
}

} // namespace

DataOptionsPage::DataOptionsPage(const TCNetwork& network, const SimDataSettings& settings)
    : VolDataChk(new QCheckBox("&Read Volumes from KTDF Data File")),
      TimeDataChk(new QCheckBox("R&ead Timings from KTDF Data File")), volDataFile(new QLabel),
      TimingFile(new QLabel), VolStyle(new QComboBox), VolDate(new QComboBox),
      TimePlanCombo(new QComboBox), net(network), given(settings), volumes(given.dataFile),
      timings(given.dataTimeFile) {
    for (const VolumeStyle& style : kVolumeStyles) VolStyle->addItem(style.caption);
    for (QComboBox* typed : {VolDate, TimePlanCombo}) LetTypeChoice(*typed);
    KeepDateIn(*VolDate->lineEdit());
    VolDataChk->setChecked(given.bVolData);
    TimeDataChk->setChecked(given.bTimeData);
    ShowFiles();
    VolStyle->setCurrentIndex(given.volStyle);
    VolDate->setEditText(ShownText(DateToDisplayText(false, given.dataDate)));
    TimePlanCombo->setEditText(ShownText(given.defPlanID));

    auto* rows = new QVBoxLayout(this);
    AddGroup(VolDataChk, "&Volume Data File", volDataFile, &DataOptionsPage::wrVolClickClick,
             {{"File Style:", VolStyle}, {"Data Date:", VolDate}});
    AddGroup(TimeDataChk, "&Timing Data File", TimingFile, &DataOptionsPage::SelTimeFileClick,
             {{"Default Timing Plan Name:", TimePlanCombo}});
    rows->addStretch();
    connect(VolStyle, &QComboBox::activated, this, &DataOptionsPage::VolStyleChange);
}

void DataOptionsPage::AddGroup(QCheckBox* use, const char* caption, QLabel* file,
                               void (DataOptionsPage::*select)(),
                               std::initializer_list<std::pair<const char*, QComboBox*>> fields) {
    file->setFrameShape(QFrame::StyledPanel);
    file->setIndent(4);
    file->setTextFormat(Qt::PlainText);
    file->setSizePolicy(QSizePolicy::Ignored, QSizePolicy::Preferred);
    auto* button = new QPushButton("&Select");
    button->setToolTip("Read Multiple Volumes from DBF to Pontara ");
    connect(button, &QPushButton::clicked, this,
            [this, select] { Guarded([&] { (this->*select)(); }); });
    auto* chooser = new QHBoxLayout;
    chooser->addWidget(file, 1);
    chooser->addWidget(button);

    auto* group = new QGroupBox(caption);
    auto* form = new QFormLayout(group);
    form->addRow(chooser);
    for (const auto& [label, field] : fields) form->addRow(label, field);
    layout()->addWidget(use);
    layout()->addWidget(group);
    group->setVisible(use->isChecked());
    connect(use, &QCheckBox::toggled, this, [this, group](bool used) {
        group->setVisible(used);
        Guarded(onChange);
    });
}

SimDataSettings DataOptionsPage::Chosen() const {
    SimDataSettings chosen = given;
    if ((chosen.bVolData = VolDataChk->isChecked())) {
        chosen.dataFile = volumes;
        chosen.volStyle = VolumeStyleOf(VolStyle->currentIndex());
        chosen.dataDate = static_cast<int32_t>(TextToDate(StoredText(VolDate->currentText())));
    }
    if ((chosen.bTimeData = TimeDataChk->isChecked())) {
        chosen.dataTimeFile = timings;
        chosen.defPlanID = StoredText(TimePlanCombo->currentText());
    }
    return chosen;
}

void DataOptionsPage::OfferPlans(const QStringList& plans) {
    Offer(*TimePlanCombo, plans);
}

void DataOptionsPage::OfferDates(const QStringList& dates) {
    Offer(*VolDate, dates);
}

void DataOptionsPage::wrVolClickClick() {
    if (!BrowseVolumeDataPath(net, volumes, VolumeStyleOf(VolStyle->currentIndex()))) return;
    ShowFiles();
    onChange();
}

void DataOptionsPage::SelTimeFileClick() {
    const std::filesystem::path shown = DataFilePath(net, timings);
    FilePrompt prompt{
        .caption = "Select File for Timing Data",
        .folder = shown.parent_path(),
        .name = shown.filename(),
        .filters = {{"Column Aligned (*.dat)", {"*.dat"}}, {"Comma Separated (*.csv)", {"*.csv"}}},
        .filter = SameText(shown.extension().string(), ".CSV") ? 1 : 0,
        .defaultExtension = "dat",
        .keepsContent = true,
        .isPlainText = true};
    const auto chosen = Prompts().SaveFile(prompt);
    if (!chosen) return;
    timings = StoredDataFile(net, *chosen);
    ShowFiles();
    onChange();
}

void DataOptionsPage::VolStyleChange() {
    volumes = ReadVolumeDataPath(net.CreateNetIniFileObject(), "Intervals7_",
                                 VolumeStyleOf(VolStyle->currentIndex()));
    ShowFiles();
}

void DataOptionsPage::ShowFiles() {
    for (const auto& [panel, file] : {std::pair(volDataFile, volumes), {TimingFile, timings}}) {
        panel->setText(file.empty() ? "(none)" : QString::fromStdString(ShownDataFile(net, file)));
        panel->setToolTip(Qt::convertFromPlainText(panel->text()));
    }
}

} // namespace quillon
