#include "PonLoadDefaultsFrm.h"
#include "PonNetworkSUnit.h"
#include "Prompts.h"
#include <QCheckBox>
#include <QDialogButtonBox>
#include <QLineEdit>
#include <QPushButton>
#include <QRadioButton>
#include <QVBoxLayout>

TLoadDefaultsDlg::TLoadDefaultsDlg(QWidget* owner)
    : SuiteDialog(owner, "Load Defaults"),
      NetworkDefaultsCheckBox(new QCheckBox("Load Network Defaults")),
      DetectorsTemplatesCheckBox(new QCheckBox("Load Detectors Templates")),
      LoadDefaultsFileRadio(new QRadioButton("Load Defaults File")),
      LoadFromFileRadio(new QRadioButton("Load From File:")), DefaultsFileNameEdit(new QLineEdit),
      BrowseDefaultsFileButton(CommandButton("Browse...", "Choose a network file",
                                             [this] { BrowseDefaultsFileButtonClick(); })) {
    auto* page = new QVBoxLayout(this);
    page->addWidget(NetworkDefaultsCheckBox);
    page->addWidget(DetectorsTemplatesCheckBox);
    page->addSpacing(8);
    page->addWidget(LoadDefaultsFileRadio);
    page->addWidget(LoadFromFileRadio);
    auto* file = new QHBoxLayout;
    file->addWidget(DefaultsFileNameEdit, 1);
    file->addWidget(BrowseDefaultsFileButton);
    page->addLayout(file);
    page->addStretch();
    page->addWidget(OkCancelButtons("OK", "Cancel"));
    DefaultsFileNameEdit->setMinimumWidth(260);

    connect(LoadDefaultsFileRadio, &QRadioButton::toggled, this, [this](bool ownFile) {
        BrowseDefaultsFileButton->setEnabled(!ownFile);
        DefaultsFileNameEdit->setEnabled(!ownFile);
        if (ownFile) DefaultsFileNameEdit->clear();
    });
    NetworkDefaultsCheckBox->setChecked(true);
    DetectorsTemplatesCheckBox->setChecked(true);
    LoadDefaultsFileRadio->setChecked(true);
}

void TLoadDefaultsDlg::BrowseDefaultsFileButtonClick() {
    FilePrompt OpenDefaultsFileDialog{.caption = "Load Defaults",
                                      .filters = {{"Pontara files", {"*.pon"}}}};
    const std::vector<std::filesystem::path> chosen = Prompts().OpenFiles(OpenDefaultsFileDialog);
    if (!chosen.empty())
        DefaultsFileNameEdit->setText(QString::fromStdString(chosen.front().string()));
}

bool TLoadDefaultsDlg::Show(TSNetwork& network) {
    if (exec() != Accepted) return false;
    SIM_DefaultsCategorySet categories;
    if (NetworkDefaultsCheckBox->isChecked()) categories += SIM_NET_DEFAULTS;
    if (DetectorsTemplatesCheckBox->isChecked()) categories += SIM_DETECTOR_TEMPLATES;
    network.DefaultNetSets(DefaultsFileNameEdit->text().toStdString(), categories);
    return true;
}
