#include "SimMapsetFrm.h"
#include "ColourSwatch.h"
#include "CommonExceptionsUnit.h"
#include "MapItemRows.h"
#include "SimLogWindows.h"
#include "SimSchedulerUnit.h"
#include "SimVehTypesUnit.h"
#include "StoredText.h"
#include <QCheckBox>
#include <QComboBox>
#include <QDialogButtonBox>
#include <QGridLayout>
#include <QLabel>
#include <QPushButton>
#include <QTabWidget>

namespace quillon {

namespace {

// What the first ten colours stand for in each scheme
constexpr const char* kTurns[kVehicleTypes] = {"U-Turn",  "Left 2", "Left", "Thru", "Right",
                                               "Right 2", "",       "Exit", "Sink", ""};
constexpr const char* kPayments[kVehicleTypes] = {"Cash", "Exact Ch", "ETC"};
constexpr int kTurnSignalColour = 11, kPedestrianColour = 12;

QGridLayout* HeadedGrid(std::initializer_list<const char*> headings) {
    auto* grid = new QGridLayout;
    grid->setHorizontalSpacing(16);
    grid->setVerticalSpacing(5);
    for (const char* heading : headings)
        grid->addWidget(MapItemRows::Heading(heading), 0, grid->count());
    return grid;
}

QWidget* Page(std::initializer_list<QLayout*> parts) {
    auto* page = new QWidget;
    auto* rows = new QVBoxLayout(page);
    for (QLayout* part : parts) rows->addLayout(part);
    rows->addStretch();
    return page;
}

} // namespace

TfrmSimMapSettings::TfrmSimMapSettings(QWidget* owner, TScheduler& scheduler)
    : SuiteDialog(owner, "Map Settings"), items(new MapItemRows(miArrowDiagrams)),
      ComboBox1(new QComboBox), TurnSigChk(new QCheckBox("Show Turn Si&gnal")), terrain(scheduler) {
    auto* layout = new QVBoxLayout;
    layout->addWidget(items);
    auto* tabs = new QTabWidget;
    tabs->addTab(Page({layout}), "Layout");
    tabs->addTab(BuildVehicles(), "Vehicles");
    tabs->addTab(BuildStaticGraphics(), "Static Graphics");

    auto* buttons = new QHBoxLayout;
    buttons->addWidget(CommandButton("Classic Colors", "The colours of earlier versions", [this] {
        terrain.settings.UseClassicColours();
        Setup();
    }));
    buttons->addWidget(CommandButton("Defaults", "Back to the program's own settings", [this] {
        terrain.UpdateToMapDefaults();
        Setup();
    }));
    buttons->addWidget(OkCancelButtons(" Ok  ", "Cancel"), 1);
    auto* rows = new QVBoxLayout(this);
    rows->addWidget(tabs);
    rows->addLayout(buttons);
    rows->setSizeConstraint(QLayout::SetFixedSize);
}

TfrmSimMapSettings::Swatches TfrmSimMapSettings::AddSwatches(QGridLayout& grid, int row,
                                                             int column) {
    const Swatches swatches{new ColourSwatch, new ColourSwatch};
    for (ColourSwatch* swatch : swatches) grid.addWidget(swatch, row, column++);
    return swatches;
}

QWidget* TfrmSimMapSettings::BuildVehicles() {
    ComboBox1->addItems(
        {"One Color", "By Turn", "By Driver", "By Vehicle", "Hide Vehicles", "By Payment"});
    auto* label = new QLabel("Color Sche&me");
    label->setBuddy(ComboBox1);
    auto* scheme = new QHBoxLayout;
    scheme->addWidget(label);
    scheme->addWidget(ComboBox1, 1);

    constexpr int kSchemes = 4;
    QGridLayout* grid = HeadedGrid({"Turn", "Vehicle", "Driver", "Payment", "Screen", "Printer"});
    for (int type = 0; type < kVehicleTypes; ++type) {
        const int row = type + 1;
        const QString meanings[kSchemes] = {kTurns[type],
                                            ShownText(terrain.gVehicleTypes->GetName(type)),
                                            QString::number(row), kPayments[type]};
        for (int column = 0; column < kSchemes; ++column)
            grid->addWidget(new QLabel(meanings[column]), row, column);
        vehicleColours[row] = AddSwatches(*grid, row, kSchemes);
    }
    grid->addWidget(new QLabel("Pedestrians"), 11, 0, 1, kSchemes);
    vehicleColours[kPedestrianColour] = AddSwatches(*grid, 11, kSchemes);
    grid->addWidget(TurnSigChk, 12, 0, 1, kSchemes);
    vehicleColours[kTurnSignalColour] = AddSwatches(*grid, 12, kSchemes);
    return Page({scheme, grid});
}

QWidget* TfrmSimMapSettings::BuildStaticGraphics() {
    QGridLayout* grid = HeadedGrid({"Congestion Level", "Screen", "Printer"});
    grid->setColumnStretch(3, 1);
    for (int level = 1; level <= congestionColours.last; ++level) {
        grid->addWidget(new QLabel(QString::number(level)), level, 0);
        congestionColours[level] = AddSwatches(*grid, level, 1);
    }
    return Page({grid});
}

void TfrmSimMapSettings::Setup() {
    const MapSettings& settings = terrain.settings;
    items->Show(settings, terrain.NetIsMetric());
    ComboBox1->setCurrentIndex(settings.vehicleColourScheme);
    TurnSigChk->setChecked(settings.turnSignals);
    for (const int medium : {0, 1}) {
        for (int i = 1; i <= vehicleColours.last; ++i)
            vehicleColours[i][medium]->SetValue(settings.vehicleColours[medium][i]);
        for (int i = 1; i <= congestionColours.last; ++i)
            congestionColours[i][medium]->SetValue(settings.congestionColours[medium][i]);
    }
}

void TfrmSimMapSettings::Apply() {
    MapSettings& settings = terrain.settings;
    settings.dirty = true;
    items->Take(settings);
    settings.vehicleColourScheme = std::max(ComboBox1->currentIndex(), 0);
    settings.turnSignals = TurnSigChk->isChecked();
    for (const int medium : {0, 1}) {
        for (int i = 1; i <= vehicleColours.last; ++i)
            settings.vehicleColours[medium][i] = vehicleColours[i][medium]->Value();
        for (int i = 1; i <= congestionColours.last; ++i)
            settings.congestionColours[medium][i] = congestionColours[i][medium]->Value();
    }
}

bool TfrmSimMapSettings::Show() {
    Setup();
    if (exec() != Accepted) return false;
    Apply();
    try {
        terrain.SaveMapSettings(terrain.net.NetworkFileName);
    } catch (const std::exception& error) { // they hold for now all the same
        AddToSimActivityLog(terrain.net, "Warning",
                            "The map settings could not be saved. " + MessageOf(error));
    }
    return true;
}

} // namespace quillon
