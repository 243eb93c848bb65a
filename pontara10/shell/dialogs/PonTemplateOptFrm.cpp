#include "PonTemplateOptFrm.h"
#include "Folders.h"
#include "Prompts.h"
#include <QDialogButtonBox>
#include <QGroupBox>
#include <QHBoxLayout>
#include <QLabel>

static constexpr const char* kSection = "Merge60";

TTemplateOptions::TTemplateOptions(QWidget* owner)
    : SuiteDialog(owner), lanes(new QCheckBox("Lanes")), volumes(new QCheckBox("Volumes")),
      timings(new QCheckBox("Timings")),
      file(new QLineEdit(QString::fromStdString(Settings().ReadString(kSection, "Template")))) {
    setWindowTitle("Merge Template");
    auto* rows = new QVBoxLayout(this);
    auto* options = new QGroupBox("Options");
    auto* optionRows = new QVBoxLayout(options);
    for (QCheckBox* box : {lanes, volumes, timings}) {
        optionRows->addWidget(box);
        connect(box, &QCheckBox::toggled, this, &TTemplateOptions::UpdateOk);
    }
    lanes->setChecked(true);
    rows->addWidget(options);

    auto* fileBox = new QGroupBox("File to Merge");
    auto* fileRow = new QHBoxLayout(fileBox);
    auto* browse = new QPushButton("...");
    browse->setToolTip("Choose another file");
    browse->setFixedWidth(32);
    file->setMinimumWidth(340);
    fileRow->addWidget(new QLabel("File"));
    fileRow->addWidget(file);
    fileRow->addWidget(browse);
    rows->addWidget(fileBox);

    auto* buttons = new QDialogButtonBox;
    ok = buttons->addButton("&OK", QDialogButtonBox::AcceptRole);
    buttons->addButton("&Cancel", QDialogButtonBox::RejectRole)->setDefault(true);
    rows->addWidget(buttons);
    connect(buttons, &QDialogButtonBox::accepted, this, &QDialog::accept);
    connect(buttons, &QDialogButtonBox::rejected, this, &QDialog::reject);
    connect(browse, &QPushButton::clicked, this, &TTemplateOptions::Browse);
    connect(file, &QLineEdit::textChanged, this, &TTemplateOptions::UpdateOk);
    UpdateOk();
}

TTemplateOptions::~TTemplateOptions() {
    Settings().WriteString(kSection, "Template", file->text().toStdString());
}

void TTemplateOptions::UpdateOk() {
    if (!ok) return;
    std::error_code ignored;
    const bool exists =
        !GetFileName().empty() && std::filesystem::is_regular_file(GetFileName(), ignored);
    ok->setEnabled(exists && (GetIsLanes() || GetIsVolumes() || GetIsTimings()));
}

void TTemplateOptions::Browse() {
    FilePrompt prompt;
    prompt.caption = "Select template file";
    prompt.folder = std::filesystem::path(GetFileName()).parent_path();
    prompt.name = std::filesystem::path(GetFileName()).filename();
    prompt.filters = {
        {"Pontara Template File", {"*.tf"}}, {"Pontara File", {"*.pon"}}, {"All Files", {"*"}}};
    prompt.defaultExtension = "tf";
    const auto chosen = Prompts().OpenFiles(prompt);
    if (!chosen.empty()) file->setText(QString::fromStdString(chosen.front().string()));
}
