#include "PonMapSettingsFrm.h"
#include "MapItemRows.h"
#include "PonNetworkTerrain.h"
#include "RangeEdit.h"
#include <QCheckBox>
#include <QComboBox>
#include <QDialogButtonBox>
#include <QGridLayout>
#include <QKeyEvent>
#include <QLabel>
#include <QPushButton>

namespace {

constexpr const char* kTileZooms[] = {"High", "Med", "Low"}; // as SIM_BingMapZoomEnum

struct Range {
    int from, to;
};
constexpr Range RadiusRange(bool metric) {
    return metric ? Range{30, 180} : Range{10, 60};
}
constexpr Range UnsignalisedRadiusRange(bool metric) {
    return metric ? Range{24, 135} : Range{8, 45};
}

} // namespace

TMapSettings::TMapSettings(SIM_NetworkTerrain& terrain, QWidget* owner)
    : SuiteDialog(owner), terrain(terrain), items(new MapItemRows(miCount)),
      mBingZoomComboBox(new QComboBox), txtIntRadius(new TRangeEdit),
      txtUnsigIntRadius(new TRangeEdit) {
    setWindowTitle("Map Settings");
    auto* page = new QVBoxLayout(this);
    page->addWidget(items);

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
    buttons->addWidget(CommandButton("Classic Colors", "The colours of earlier versions", [this] {
        this->terrain.settings.UseClassicColours();
        FillMapSettings();
    }));
    buttons->addWidget(CommandButton("Defaults", "Back to the program's own settings", [this] {
        this->terrain.UpdateToMapDefaults();
        FillMapSettings();
    }));
    buttons->addWidget(OkCancelButtons(" Ok  ", "Cancel"), 1);
    page->addLayout(buttons);
    layout()->setSizeConstraint(QLayout::SetFixedSize);
    FillMapSettings();
}

void TMapSettings::FillMapSettings() {
    const MapSettings& settings = terrain.settings;
    const bool metric = terrain.NetIsMetric();
    items->Show(settings, metric);
    mBingZoomComboBox->setCurrentText(kTileZooms[settings.tileZoom]);
    const auto radius = [metric](TRangeEdit& edit, Range range, int value) {
        edit.SetRange(range.from, range.to);
        edit.setMaxLength(metric ? 3 : 2);
        edit.SetValue(value);
    };
    radius(*txtIntRadius, RadiusRange(metric), settings.radius);
    radius(*txtUnsigIntRadius, UnsignalisedRadiusRange(metric), settings.radiusUnsignalised);
}

void TMapSettings::Apply() {
    NetTrans trans(terrain.GetNet());
    terrain.GetNet().AddToNetworkCurChanges(NET_CHANGED_MAP_SETTINGS);
    MapSettings& settings = terrain.settings;
    settings.dirty = true;
    items->Take(settings);
    settings.tileZoom =
        static_cast<SIM_BingMapZoomEnum>(std::max(mBingZoomComboBox->currentIndex(), 0));
    settings.radius = static_cast<int16_t>(txtIntRadius->OutputValue());
    settings.radiusUnsignalised = static_cast<int16_t>(txtUnsigIntRadius->OutputValue());
    trans.end();
}

bool TMapSettings::Show() {
    const bool accepted = exec() == QDialog::Accepted;
    if (accepted) Apply();
    return accepted;
}
