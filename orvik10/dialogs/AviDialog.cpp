#include "AviDialog.h"
#include "ViewerFiles.h"
#include <QButtonGroup>
#include <QDialogButtonBox>
#include <QFormLayout>
#include <QHeaderView>
#include <QPushButton>
#include <QRadioButton>

namespace orvik {

namespace {

enum Column { TourFileName, FilePath, GraphicsFileName };
constexpr int kLargestPreset = 2; // the box counts them the other way round
const FileFilter kAllFiles{"All Files (*.*)", {"*"}};

} // namespace

FilePrompt TourFilePrompt(const std::filesystem::path& folder) {
    return {.folder = folder, .filters = {{"Tour Files (*.s3t)", {"*.s3t"}}, kAllFiles}};
}

AviDialog::AviDialog(QWidget* owner, std::filesystem::path startFolder)
    : SuiteDialog(owner, "Generate digital video"), tours(new QTreeWidget),
      screenSize(new QSlider(Qt::Horizontal)), output(new QLineEdit),
      folder(std::move(startFolder)), sizeText(new QLabel) {
    tours->setHeaderLabels({"Tour File Name", "File Path", "3D File Name"});
    tours->setRootIsDecorated(false);
    tours->hideColumn(FilePath);
    tours->header()->setSectionResizeMode(QHeaderView::Stretch);
    QPushButton *up = CommandButton("Up", "Plays the tour earlier", [this] { MoveTour(-1); }),
                *down = CommandButton("Down", "Plays the tour later", [this] { MoveTour(1); }),
                *add = CommandButton("Add...", "Adds a tour file", [this] { AddTour(); }),
                *remove = CommandButton("Remove", "Takes the tour off the list",
                                        [this] { RemoveTour(); });
    auto* commands = new QVBoxLayout;
    for (QPushButton* button : {up, down, add, remove}) commands->addWidget(button);
    commands->addStretch();
    const auto followSelection = [=, this] {
        for (QPushButton* button : {up, down, remove})
            button->setEnabled(!tours->selectedItems().isEmpty());
    };
    connect(tours, &QTreeWidget::itemSelectionChanged, up, followSelection);
    followSelection();

    parameters =
        new VideoParametersBox({"Predefined settings",
                                {"Larger file size", "Medium file size", "Smaller file size"},
                                "Screen size",
                                "Frames per second",
                                "Video quality"},
                               ScreenSizeRow());
    auto* list = new QHBoxLayout;
    list->addWidget(tours, 1);
    list->addLayout(commands);
    auto* file = new QHBoxLayout;
    file->addWidget(new QLabel("Output File:"));
    file->addWidget(output, 1);
    file->addWidget(
        CommandButton("Select...", "Chooses the video file", [this] { SelectOutput(); }));
    auto* rows = new QVBoxLayout(this);
    rows->addWidget(
        new QLabel("A video shows tours. \"Record Tour\" makes one; add its file here."));
    rows->addLayout(list, 1);
    rows->addWidget(parameters);
    rows->addLayout(file);
    rows->addWidget(OkCancelButtons("Generate", "Cancel"));
    okButton->setEnabled(false);
    connect(output, &QLineEdit::textChanged, okButton,
            [this](const QString& name) { okButton->setEnabled(!name.isEmpty()); });
    ConnectParameters();
    ApplySettings();
    resize(600, 500);
}

QWidget* AviDialog::ScreenSizeRow() {
    screenSize->setRange(0, int(kFrameWidths.size()) - 1);
    sizeText->setMinimumWidth(fontMetrics().horizontalAdvance("1024 x 768 "));
    auto* row = new QWidget;
    auto* cells = new QHBoxLayout(row);
    cells->setContentsMargins({});
    cells->addWidget(screenSize, 1);
    cells->addWidget(sizeText);
    return row;
}

void AviDialog::ConnectParameters() {
    const auto customise = [this] {
        if (applying) return;
        settings.mIsCustom = true;
        settings.mFrameWidth = kFrameWidths[screenSize->value()];
        settings.mFramesPerSecond = parameters->frames->Value();
        settings.mVbrQuality = parameters->quality->Value();
        settings.mIsConstantBitRate = parameters->forWeb->isChecked();
        ApplySettings();
    };
    for (QSlider* slider : {screenSize, parameters->frames->slider, parameters->quality->slider}) {
        slider->setPageStep(1);
        connect(slider, &QSlider::valueChanged, this, customise);
    }
    for (QRadioButton* choice : {parameters->forWeb, parameters->forLocalMachine})
        connect(choice, &QRadioButton::clicked, this, customise);
    parameters->presets->disconnect(parameters); // here the settings say what a preset means
    connect(parameters->presets, &QButtonGroup::idClicked, this, [this](int id) {
        settings.mQualityPreset = kLargestPreset - id;
        settings.mIsCustom = false;
        ApplySettings();
    });
}

void AviDialog::SetVideoSettings(const VideoSettings& value) {
    settings = value;
    ApplySettings();
}

void AviDialog::ApplySettings() {
    applying = true;
    settings = settings.Settled();
    parameters->presets->button(kLargestPreset - settings.mQualityPreset)->setChecked(true);
    screenSize->setValue(settings.WidthIndex());
    sizeText->setText(QString::asprintf("%d x %d", settings.mFrameWidth, settings.mFrameHeight));
    parameters->frames->SetValue(settings.mFramesPerSecond);
    parameters->quality->SetValue(settings.mVbrQuality);
    (settings.mIsConstantBitRate ? parameters->forWeb : parameters->forLocalMachine)
        ->setChecked(true);
    parameters->findChild<QFormLayout*>()
        ->labelForField(parameters->quality)
        ->setEnabled(!settings.mIsConstantBitRate);
    applying = false;
}

void AviDialog::AddTour() {
    FilePrompt prompt = TourFilePrompt(folder);
    const auto files = Prompts().OpenFiles(prompt);
    if (files.empty()) return;
    last3DFileName = ReadHeaderValue(files.front());
    const QString name = QString::fromStdString(files.front().filename());
    if (!tours->findItems(name, Qt::MatchExactly, TourFileName).isEmpty()) return;
    tours->setCurrentItem(
        new QTreeWidgetItem(tours, {name, QString::fromStdString(files.front().parent_path()),
                                    QString::fromStdString(last3DFileName)}));
    tours->setFocus();
}

void AviDialog::RemoveTour() {
    qDeleteAll(tours->selectedItems());
    tours->clearSelection();
}

void AviDialog::MoveTour(int rows) {
    QTreeWidgetItem* tour = tours->selectedItems().value(0);
    if (!tour) return;
    const int from = tours->indexOfTopLevelItem(tour),
              to = std::clamp(from + rows, 0, tours->topLevelItemCount() - 1);
    tours->insertTopLevelItem(to, tours->takeTopLevelItem(from));
    tours->setCurrentItem(tour);
    tours->setFocus();
}

void AviDialog::SelectOutput() {
    FilePrompt prompt{.folder = folder,
                      .filters = {{"Windows Media Files (*.wmv)", {"*.wmv"}}, kAllFiles},
                      .defaultExtension = "wmv",
                      .keepsContent = true};
    if (HasExtension(last3DFileName, ".s3d"))
        prompt.name = WithExtension(last3DFileName, ".wmv").filename();
    if (const auto file = Prompts().SaveFile(prompt))
        output->setText(QString::fromStdString(*file));
}

void AviDialog::accept() {
    if (MayReplace({Job().output})) SuiteDialog::accept();
}

VideoJob AviDialog::Job() const {
    VideoJob job{.output = WithDefaultExtension(folder / output->text().toStdString(), "wmv"),
                 .settings = settings};
    for (int row = 0; row < tours->topLevelItemCount(); ++row) {
        const auto text = [&](Column column) {
            return tours->topLevelItem(row)->text(column).toStdString();
        };
        job.tours.push_back({text(FilePath), text(TourFileName), text(GraphicsFileName)});
    }
    return job;
}

} // namespace orvik
