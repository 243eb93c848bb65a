#include "ReelcastSettingsFrm.h"
#include "Prompts.h"
#include "SimSettings.h"
#include <QComboBox>
#include <QDialogButtonBox>
#include <QGroupBox>
#include <QHBoxLayout>
#include <QLineEdit>
#include <QPushButton>

namespace quillon {

namespace {

namespace fs = std::filesystem;

const VideoParametersBox::Texts kTexts{
    .presets = "Predefined Settings",
    .presetNames = {"Larger File Size", "Medium File Size", "Smaller File Size"},
    .size = "Screen Size",
    .frames = "Frames per second",
    .quality = "Video quality"};

} // namespace

TmVideoRecorderSettings::TmVideoRecorderSettings(QWidget* owner)
    : SuiteDialog(owner, "Video Recorder Settings"), mResolutionLabel(new QLabel),
      parameters(new VideoParametersBox(kTexts, mResolutionLabel)),
      VideoSpeedComboBox(new QComboBox), mOutputFileEdit(new QLineEdit) {
    VideoSpeedComboBox->addItems({"0.5", "1", "2", "4", "8"});
    VideoSpeedComboBox->setCurrentText("1");
    auto* speed = new QGroupBox("Video Play Speed");
    auto* factor = new QHBoxLayout(speed);
    factor->addWidget(VideoSpeedComboBox);
    factor->addWidget(new QLabel("X"), 1);

    auto* file = new QHBoxLayout;
    mOutputFileEdit->setMinimumWidth(320);
    file->addWidget(new QLabel("Output File:"));
    file->addWidget(mOutputFileEdit, 1);
    file->addWidget(CommandButton("Select...", "Choose the video's file",
                                  [this] { mSelectOutputFileButtonClick(); }));
    auto* rows = new QVBoxLayout(this);
    rows->addWidget(parameters);
    rows->addWidget(speed);
    rows->addLayout(file);
    rows->addWidget(OkCancelButtons("Generate", "Cancel"));
    rows->setSizeConstraint(QLayout::SetFixedSize);
}

bool TmVideoRecorderSettings::Show(const fs::path& network, QSize frame) {
    mResolutionLabel->setText(QString::number(frame.width()) + " x " +
                              QString::number(frame.height()));
    mOutputFileEdit->setText(
        QString::fromStdString(fs::path(network).replace_extension(".wmv").string()));
    return exec() == Accepted;
}

void TmVideoRecorderSettings::accept() {
    if (OutputFile().empty())
        Prompts().Message({"Please enter the output file name", mtWarning, mbOK, kMessageCaption});
    else if (MayReplace({OutputFile()}))
        SuiteDialog::accept();
}

fs::path TmVideoRecorderSettings::OutputFile() const {
    return WithDefaultExtension(mOutputFileEdit->text().toStdString(), "wmv");
}

double TmVideoRecorderSettings::PlaySpeed() const {
    return VideoSpeedComboBox->currentText().toDouble();
}

void TmVideoRecorderSettings::mSelectOutputFileButtonClick() {
    FilePrompt prompt{.caption = "Output File",
                      .folder = OutputFile().parent_path(),
                      .name = OutputFile().filename(),
                      .filters = {{"Windows Media Video", {"*.wmv"}}},
                      .defaultExtension = "wmv",
                      .keepsContent = true};
    if (const auto chosen = Prompts().SaveFile(prompt))
        mOutputFileEdit->setText(QString::fromStdString(chosen->string()));
}

} // namespace quillon
