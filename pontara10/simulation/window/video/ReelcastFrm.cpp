#include "ReelcastFrm.h"
#include "Folders.h"
#include "Prompts.h"
#include "VideoParametersBox.h"
#include <QComboBox>
#include <QDialogButtonBox>
#include <QFormLayout>
#include <QGroupBox>
#include <QLineEdit>
#include <QPushButton>
#include <QRadioButton>

namespace quillon {

namespace {
namespace fs = std::filesystem;
constexpr const char* kSection = "VideoPath";
} // namespace

TSimRecorder::TSimRecorder(QWidget* owner)
    : SuiteDialog(owner, "Video Recorder Parameters"), sbFPS(new LabelledSlider(20, 40)),
      cbVideo(new QComboBox), edtFile(new QLineEdit) {
    auto* type = new QGroupBox("File Type");
    auto* rbAVI = new QRadioButton("AVI");
    rbAVI->setChecked(true);
    (new QVBoxLayout(type))->addWidget(rbAVI, 0, Qt::AlignTop);
    auto* output = new QGroupBox("Output Settings");
    auto* fields = new QFormLayout(output);
    fields->addRow("Frames Per Second", sbFPS);
    fields->addRow("Video Compressors", cbVideo);
    auto* video = new QGroupBox("Video Settings");
    auto* groups = new QHBoxLayout(video);
    groups->addWidget(type);
    groups->addWidget(output, 1);

    auto* file = new QHBoxLayout;
    edtFile->setMinimumWidth(320);
    file->addWidget(new QLabel("Output File"));
    file->addWidget(edtFile, 1);
    file->addWidget(
        CommandButton("Browse", "Choose the video's file", [this] { btnBrowseClick(); }));
    auto* rows = new QVBoxLayout(this);
    rows->addWidget(video);
    rows->addLayout(file);
    rows->addStretch();
    rows->addWidget(OkCancelButtons("OK", "Cancel"));
}

void TSimRecorder::Show(const fs::path& network) {
    cbVideo->clear();
    cbVideo->addItems(TScreen2Video::GetVideoCompressors());
    const int former =
        cbVideo->findText(QString::fromStdString(Settings().ReadString(kSection, "Codec")));
    cbVideo->setCurrentIndex(std::max(former, 0));
    sbFPS->SetValue(Settings().ReadInteger(kSection, "FPS", 20));
    const fs::path folder = Settings().ReadString(kSection, "Path");
    const fs::path file = (folder.empty() ? network.parent_path() : folder) /
                          network.filename().replace_extension(".avi");
    edtFile->setText(QString::fromStdString(file.string()));
    show();
    raise();
}

void TSimRecorder::btnBrowseClick() {
    const fs::path shown = edtFile->text().toStdString();
    FilePrompt prompt{.caption = "Save As",
                      .folder = shown.parent_path(),
                      .name = shown.filename(),
                      .filters = {{"Audio Video Interleave", {"*.avi"}}},
                      .defaultExtension = "avi",
                      .keepsContent = true};
    if (const auto chosen = Prompts().SaveFile(prompt))
        edtFile->setText(QString::fromStdString(chosen->string()));
}

void TSimRecorder::accept() {
    const auto refuse = [](const char* why) { Prompts().Message({why}); };
    if (edtFile->text().trimmed().isEmpty()) return refuse("Please enter a valid file name.");
    if (cbVideo->currentIndex() < 0) return refuse("Please select a video compressor.");
    const fs::path file = WithDefaultExtension(edtFile->text().toStdString(), "avi");
    if (!MayReplace({file})) return;
    SV.FPS = sbFPS->Value();
    SV.FileName = file;
    const IniFile::Batch batch(Settings());
    Settings().WriteString(kSection, "Path", (SV.FileName.parent_path() / "").string());
    Settings().WriteString(kSection, "Codec", cbVideo->currentText().toStdString());
    Settings().WriteInteger(kSection, "FPS", SV.FPS);
    SuiteDialog::accept();
}

} // namespace quillon
