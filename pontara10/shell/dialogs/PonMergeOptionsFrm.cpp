#include "PonMergeOptionsFrm.h"
#include "CodePageText.h"
#include "Folders.h"
#include "Prompts.h"
#include <QButtonGroup>
#include <QCheckBox>
#include <QDialogButtonBox>
#include <QGroupBox>
#include <QHBoxLayout>
#include <QLineEdit>
#include <QPushButton>
#include <QRadioButton>

namespace {

constexpr const char* kSection = "Merge60";
constexpr int kEverything = 31;

struct PartBox {
    eMergeOption option;
    const char* caption;
};
constexpr PartBox kParts[] = {{moLane, "Merge Lane Geometry"},
                              {moVolume, "Merge Volume Data"},
                              {moTiming, "Merge Timing Data"},
                              {moScenario, "Update Scenario"}};

} // namespace

TMergeWnd::TMergeWnd(QWidget* owner, std::string file)
    : SuiteDialog(owner), networkFile(std::move(file)), fileName(new QLineEdit),
      matching(new QButtonGroup(this)) {
    setWindowTitle("Merge Options");
    auto* rows = new QVBoxLayout(this);

    auto* fileBox = new QGroupBox("Filename");
    auto* fileRow = new QHBoxLayout(fileBox);
    auto* browse = new QPushButton("...");
    browse->setToolTip("Choose another file");
    browse->setFixedWidth(32);
    fileName->setMinimumWidth(360);
    fileRow->addWidget(fileName);
    fileRow->addWidget(browse);
    rows->addWidget(fileBox);

    auto* matchingBox = new QGroupBox("&Merge Option");
    auto* matchingRows = new QVBoxLayout(matchingBox);
    const char* const ways[] = {"Merge/Add Intersections by Location",
                                "Merge Intersections by ID#"};
    for (int i = 0; i < 2; ++i) {
        auto* way = new QRadioButton(ways[i]);
        matching->addButton(way, i);
        matchingRows->addWidget(way);
    }
    rows->addWidget(matchingBox);
    for (const PartBox& part : kParts) {
        parts.push_back(new QCheckBox(part.caption));
        rows->addWidget(parts.back());
    }

    auto* buttons = OkCancelButtons();
    rows->addWidget(buttons);
    connect(browse, &QPushButton::clicked, this, [this] {
        const std::string chosen = AskForFile();
        if (!chosen.empty()) fileName->setText(QString::fromStdString(chosen));
    });
}

sMergeOptions TMergeWnd::Options() const {
    sMergeOptions options;
    if (matching->checkedId() == 1) options += moByID;
    for (std::size_t i = 0; i < parts.size(); ++i)
        if (parts[i]->isChecked()) options += kParts[i].option;
    return options;
}

void TMergeWnd::SetOptions(sMergeOptions options) {
    matching->button(options.Has(moByID))->setChecked(true);
    for (std::size_t i = 0; i < parts.size(); ++i)
        parts[i]->setChecked(options.Has(kParts[i].option));
}

std::string TMergeWnd::AskForFile() const {
    FilePrompt prompt;
    prompt.caption = "Select file to merge";
    prompt.folder = std::filesystem::path(networkFile).parent_path();
    prompt.name = std::filesystem::path(networkFile).filename();
    prompt.filters = {{"Pontara 6, 7, 8, 9 or CSV", {"*.pon", "*.po7", "*.csv"}}};
    prompt.defaultExtension = "pon";
    const auto chosen = Prompts().OpenFiles(prompt);
    return chosen.empty() ? std::string() : chosen.front().string();
}

void TMergeWnd::Show() {
    const std::string file = AskForFile();
    if (file.empty()) return;
    if (SameText(std::filesystem::path(file).extension().string(), ".csv")) {
        const int answer = DontAskMessageDlg(
            "File Merge with CSV file will read data in Combined, Lanes, and Phasing formats.\n"
            "No nodes or links will be created, moved, or renumbered.\n"
            "Remove any data from the CSV file that you don't want merged.",
            mtInformation, mbOK | mbCancel, "Merge7");
        if (answer == mrOk && MergeDataFile) MergeDataFile(file);
        return;
    }
    fileName->setText(QString::fromStdString(file));
    SetOptions(sMergeOptions::FromBits(
        static_cast<uint8_t>(Settings().ReadInteger(kSection, "Options", kEverything))));
    if (exec() != QDialog::Accepted) return;
    Settings().WriteInteger(kSection, "Options", static_cast<int>(Options().ToBits()));
    if (MergeFile) MergeFile(fileName->text().toStdString(), Options());
}
