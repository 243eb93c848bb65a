#include "CsvForm.h"
#include "CsvExport.h"
#include "Folders.h"
#include "Prompts.h"
#include "SafeFileWriter.h"
#include <QtWidgets>

namespace harbek {
namespace {

constexpr std::pair<const char*, TimeSlot> kTimes[] = {
    {"Weekday AM Peak Hour of Adjacent Street Traffic", {kWeekday, kAmStreet}},
    {"Weekday PM Peak Hour of Adjacent Street Traffic", {kWeekday, kPmStreet}},
    {"Weekday AM Peak Hour of Generator", {kWeekday, kAmGenerator}},
    {"Weekday PM Peak Hour of Generator", {kWeekday, kPmGenerator}},
    {"Saturday Peak Hour of Generator", {kSaturday, kPeakGenerator}},
    {"Sunday Peak Hour of Generator", {kSunday, kPeakGenerator}}};

} // namespace

TfrmCSV::TfrmCSV(QWidget* owner, TdmData& module)
    : TBaseForm(owner, module, "frmCSV", "Exporting CSV File "), rgTime(new QButtonGroup(this)) {
    btnCreate =
        Button("Create CSV File", "Choose a file and write the trips to it.", [this] { Create(); });
    cbAlt->Fill(NamesOf(dmData.DoCreateAlternativeList(dmData.FProject.ProjectID)),
                dmData.FProject.CurrentAlt);
    auto* times = new QGroupBox("Time Period");
    auto* choices = new QVBoxLayout(times);
    for (int i = 0; i < std::ssize(kTimes); ++i) {
        rgTime->addButton(new QRadioButton(kTimes[i].first), i);
        choices->addWidget(rgTime->button(i));
    }
    rgTime->button(0)->setChecked(true);
    auto* rows = new QVBoxLayout(this);
    rows->addWidget(new QLabel("Alternative"));
    rows->addWidget(cbAlt);
    rows->addWidget(times);
    rows->addLayout(InRow({btnCreate, nullptr, OkCancelButtons("", "&Close")}));
}

void TfrmCSV::Create() {
    FilePrompt prompt{.folder = GetDefaultDocumentsFolder(),
                      .filters = {{"CSV Files", {"*.csv"}}, {"All Files", {"*"}}},
                      .defaultExtension = "csv"};
    const auto file = Prompts().SaveFile(prompt);
    if (!file) return;
    const std::string name = file->filename().string();
    std::string failure;
    try {
        failure = ReplaceFile(
            *file, TripsAsCsv(dmData, cbAlt->Chosen(), kTimes[rgTime->checkedId()].second));
    } catch (const TPonError& error) { failure = error.Message; }
    failure.empty() ? Inform("File : " + name + "  was created successfully.")
                    : Refuse("The creation of " + name + " was not successful. " + failure);
}

} // namespace harbek
