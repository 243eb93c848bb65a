#include "PonMapSettingsFrm.h"
#include "ColourSwatch.h"
#include "CommonExceptionsUnit.h"
#include "PonNetworkTerrain.h"
#include "QPainterDevice.h"
#include "RangeEdit.h"
#include <QCheckBox>
#include <QComboBox>
#include <QGridLayout>
#include <QKeyEvent>
#include <QLabel>
#include <QPushButton>

namespace {

struct Item {
    const char* label;
    int largestSize = 0; // stored units; 0: it has no size
};
constexpr Item kItems[miCount] = {
    {"Background"},     {"Traveled Way"},         {"Lane Dividers"},        {"Curb Line", 60},       {"Center Line", 60},
    {"Stop &Bars", 60}, {"&Street Names", 10000}, {"Node &Numbers", 10000}, {"Lane &Markings"},      {"Intersection &Paths"},
    {"&Detectors"},     {"Right Tn Islands"},     {"Signal Poles", 10000},  {"Signal Heads", 10000}, {"Arrow Diagrams", 10000}};

constexpr const char* kTileZooms[] = {"High", "Med", "Low"}; // as SIM_BingMapZoomEnum

struct Range {
    int from, to;
};
constexpr Range RadiusRange(bool metric) {
    return metric ? Range{30, 180} : Range{10, 60};
}
constexpr Range UnsignalisedRadiusRange(bool metric) {
    return metric ? Range{80, 135} : Range{8, 45};
}

QLabel* Heading(const char* text) {
    auto* label = new QLabel(text);
    QFont font = label->font();
    font.setBold(true);
    label->setFont(font);
    return label;
}

} // namespace

TMapSettings::TMapSettings(SIM_NetworkTerrain& terrain, QWidget* owner)
    : SuiteDialog(owner), terrain(terrain), ShowBitmapCheckBox(new QCheckBox("Background Bitmap")),
      mBingZoomComboBox(new QComboBox), txtIntRadius(new TRangeEdit), txtUnsigIntRadius(new TRangeEdit),
      SizeLbl(Heading("Size (ft)")) {
    setWindowTitle("Map Settings");
    auto* page = new QVBoxLayout(this);
    page->addWidget(ShowBitmapCheckBox);
    auto* grid = new QGridLayout;
    grid->setHorizontalSpacing(16);
    grid->setVerticalSpacing(5);
    grid->setColumnStretch(0, 1);
    BuildRows(*grid);
    page->addLayout(grid);

    auto* further = new QGridLayout;
    further->setColumnStretch(0, 1);
    const auto field = [&](const char* caption, QWidget* edit) {
        const int row = further->rowCount();
        auto* label = new QLabel(caption);
        label->setBuddy(edit);
        edit->setFixedWidth(72);
        further->addWidget(label, row, 0);
        further->addWidget(edit, row, 1);
    };
    for (const char* zoom : kTileZooms) mBingZoomComboBox->addItem(zoom);
    field("Bing(tm) Zoom", mBingZoomComboBox);
    field("Intersection Radius", txtIntRadius);
    field("Unsignalized Intersection Radius", txtUnsigIntRadius);
    page->addLayout(further);

    auto* buttons = new QHBoxLayout;
    const auto button = [&](const char* caption, std::function<void()> command) {
        auto* added = new QPushButton(caption);
        added->setAutoDefault(false);
        connect(added, &QPushButton::clicked, this, [command = std::move(command)] { Guarded(command); });
        buttons->addWidget(added);
        return added;
    };
    button("Classic Colors", [this] {
        this->terrain.settings.UseClassicColours();
        FillMapSettings();
    });
    button("Defaults", [this] {
        this->terrain.UpdateToMapDefaults();
        FillMapSettings();
    });
    buttons->addStretch();
    button(" Ok  ", [this] { accept(); })->setDefault(true);
    button("Cancel", [this] { reject(); });
    page->addLayout(buttons);
    layout()->setSizeConstraint(QLayout::SetFixedSize);
    FillMapSettings();
}

void TMapSettings::BuildRows(QGridLayout& grid) {
    grid.addWidget(Heading("Visible"), 0, 0);
    grid.addWidget(Heading("Screen"), 0, 1);
    grid.addWidget(Heading("Printer"), 0, 2);
    grid.addWidget(SizeLbl, 0, 3);
    for (int i = 0; i < miCount; ++i) {
        Row& row = rows[static_cast<std::size_t>(i)];
        if (i == miArrowDiagrams)
            grid.addWidget(new QLabel(kItems[i].label), i + 1, 0);
        else
            grid.addWidget(row.visible = new QCheckBox(kItems[i].label), i + 1, 0);
        for (const int medium : {0, 1}) {
            ColourSwatch*& swatch = row.swatches[static_cast<std::size_t>(medium)];
            grid.addWidget(swatch = new ColourSwatch, i + 1, 1 + medium);
        }
        if (kItems[i].largestSize == 0) continue;
        row.size = new TRangeEdit;
        row.size->SetRange(0, kItems[i].largestSize);
        row.size->setFixedWidth(72);
        grid.addWidget(row.size, i + 1, 3);
    }
}

void TMapSettings::FillMapSettings() {
    const MapSettings& settings = terrain.settings;
    const bool metric = terrain.NetIsMetric();
    for (int i = 0; i < miCount; ++i) {
        const Row& row = rows[static_cast<std::size_t>(i)];
        if (row.visible) row.visible->setChecked(settings.visible[i]);
        row.swatches[0]->SetValue(settings.colours[0][i]);
        row.swatches[1]->SetValue(settings.colours[1][i]);
        if (!row.size) continue;
        row.size->SetDecimal(metric ? 2 : 1);
        row.size->SetValue(settings.sizes[i]);
    }
    ShowBitmapCheckBox->setChecked(settings.bitmapVisible);
    mBingZoomComboBox->setCurrentText(kTileZooms[settings.tileZoom]);
    const auto radius = [metric](TRangeEdit& edit, Range range, int value) {
        edit.SetRange(range.from, range.to);
        edit.setMaxLength(metric ? 3 : 2);
        edit.SetValue(value);
    };
    radius(*txtIntRadius, RadiusRange(metric), settings.radius);
    radius(*txtUnsigIntRadius, UnsignalisedRadiusRange(metric), settings.radiusUnsignalised);
    SizeLbl->setText(metric ? "Size (m)" : "Size (ft)");
}

void TMapSettings::Apply() {
    NetTrans trans(terrain.GetNet());
    terrain.GetNet().AddToNetworkCurChanges(NET_CHANGED_MAP_SETTINGS);
    MapSettings& settings = terrain.settings;
    settings.dirty = true;
    for (int i = 0; i < miCount; ++i) {
        const Row& row = rows[static_cast<std::size_t>(i)];
        if (row.visible) settings.visible[i] = row.visible->isChecked();
        settings.colours[0][i] = row.swatches[0]->Value();
        settings.colours[1][i] = row.swatches[1]->Value();
        if (row.size) settings.sizes[i] = row.size->OutputValue();
    }
    settings.bitmapVisible = ShowBitmapCheckBox->isChecked();
    settings.tileZoom = static_cast<SIM_BingMapZoomEnum>(std::max(mBingZoomComboBox->currentIndex(), 0));
    settings.radius = static_cast<int16_t>(txtIntRadius->OutputValue());
    settings.radiusUnsignalised = static_cast<int16_t>(txtUnsigIntRadius->OutputValue());
    trans.end();
}

bool TMapSettings::Show() {
    const bool accepted = exec() == QDialog::Accepted;
    if (accepted) Apply();
    return accepted;
}
