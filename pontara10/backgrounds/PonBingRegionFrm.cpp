#include "PonBingRegionFrm.h"
#include "ActivityLog.h"
#include "DrawnNetwork.h"
#include "PictureStore.h"
#include "PonBingInteractionFrm.h"
#include "PonMapAnchorFrm.h"
#include "PonNetworkSUnit.h"
#include "Prompts.h"
#include "StoredText.h"
#include "SuiteCursors.h"
#include <QBoxLayout>
#include <QKeyEvent>
#include <QLabel>
#include <QLineEdit>
#include <QPushButton>
#include <QStackedWidget>
#include <QToolButton>

namespace {

constexpr int kLastSlot = 9, kLongestName = 20;
constexpr int kWorldZoom = 3, kCityZoom = 10, kPlaceZoom = 13;

int FreeSlot(const TCNetwork& net) { // with ten regions the last is replaced
    int slot = 0;
    while (slot < kLastSlot && net.BingRegions[slot].used) ++slot;
    return slot;
}

} // namespace

int ZoomForRegion(const SIM_LatLon& corner1, const SIM_LatLon& corner2) {
    constexpr double kFeetPerKm = 3280.84, kFeetPerTile = 217.74;
    constexpr int kMostTiles = 510;
    const auto tilesTo = [&](const SIM_LatLon& other) {
        return static_cast<int64_t>(
            std::ceil(GreatCircleDistanceKm(corner1, other) * kFeetPerKm / kFeetPerTile));
    };
    int zoom = MapTile::kFinest;
    for (int64_t tiles = tilesTo(corner2) * tilesTo({corner1.Latitude, corner2.Longitude});
         tiles > kMostTiles; tiles /= 4)
        --zoom;
    return zoom;
}

TBingRegionForm::TBingRegionForm(QWidget* aOwner, TSNetwork& network)
    : SuiteDialog(aOwner, "Create Bing Region"), MapControl(new TileMapView),
      net(network), reference{net.saveBingAnchorLatLon, net.saveBingAnchorPoint,
                              net.mIsMetric != 0},
      tmp_region_id(FreeSlot(net)), StatusBar(new QLabel) {
    StatusBar->setTextFormat(Qt::PlainText);
    StatusBar->setWordWrap(true);
    auto* rows = new QVBoxLayout(this);
    rows->addLayout(BuildTools());
    rows->addWidget(MapControl, 1);
    rows->addWidget(pnlNext = BuildSteps());
    rows->addWidget(StatusBar);
    if (const QWidget* main = aOwner ? aOwner->parentWidget() : nullptr)
        resize(main->width() * 8 / 10, main->height() * 9 / 10);

    MapControl->onError = [this](const std::string& error) { StatusText(error); };
    MapControl->onMouse = [this](const QMouseEvent& event) {
        if (event.type() == QEvent::MouseButtonRelease) return MouseUp(event.button());
        if (event.type() == QEvent::MouseButtonPress && event.button() == Qt::LeftButton)
            return MouseDown(event);
        if (FDrawingBox && MapControl->rect().contains(event.pos()))
            MapControl->box->Point2 = MapControl->PlaceAt(event.position());
    };
    for (const BingRegion region : net.BingRegions)
        if (region.used)
            MapControl->regions.push_back(
                {region.corner1, region.corner2, ShownText(region.name.str())});
    if (MapControl->regions.empty())
        StartFromIPLocation();
    else if (reference.IsSet())
        MapControl->pin = reference.place;
    pnlNext->hide();
    SetMapMode(mmDrag);
    if (!MapService::HasTiles()) StatusText(MapService::kNoAddress);
}

QLayout* TBingRegionForm::BuildTools() {
    auto* row = new QHBoxLayout;
    const auto add = [&](const char* icon, const char* caption, std::function<void()> command) {
        auto* button = new QToolButton;
        button->setIcon(Picture(icon));
        button->setText(caption);
        button->setToolTip(caption);
        button->setToolButtonStyle(Qt::ToolButtonTextBesideIcon);
        button->setAutoRaise(true);
        connect(button, &QToolButton::clicked, this, command);
        row->addWidget(button);
        return button;
    };
    const auto zoomBy = [this](int levels) {
        MapControl->SetView(MapControl->Centre(), MapControl->ZoomLevel() + levels);
    };
    cxbPan = add("drag-map", "Drag Map", [this] { SetMapMode(mmDrag); });
    add("zoom-in", "Zoom In", [=] { zoomBy(1); });
    add("zoom-out", "Zoom Out", [=] { zoomBy(-1); });
    cxbDrawBox = add("zoom-window", "Select Region", [this] { SetMapMode(mmDrawBox); });
    for (QToolButton* mode : {cxbPan, cxbDrawBox}) mode->setCheckable(true);

    edSearch = new QLineEdit;
    edSearch->setClearButtonEnabled(true);
    edSearch->setToolTip("A town or an address");
    row->addStretch(1);
    row->addWidget(edSearch, 1);
    row->addWidget(CommandButton("Search", "Show this place [Enter]",
                                 [this] { SearchLocation(edSearch->text(), kPlaceZoom); }));
    return row;
}

QWidget* TBingRegionForm::BuildSteps() {
    PageControl = new QStackedWidget;
    const auto addPage = [this](std::initializer_list<QWidget*> parts) {
        auto* page = new QWidget;
        auto* row = new QHBoxLayout(page);
        row->setContentsMargins({});
        for (QWidget* part : parts) row->addWidget(part);
        row->addStretch();
        PageControl->addWidget(page);
    };
    edtRegionName = new QLineEdit("Region " + QString::number(tmp_region_id + 1));
    edtRegionName->setMaxLength(kLongestName);
    addPage({new QLabel("Region name: "), edtRegionName});
    addPage({lblStatus1 = new QLabel,
             lblStatus2 = new QLabel("press Next to use the existing point.")});
    addPage({});

    auto* panel = new QWidget;
    auto* row = new QHBoxLayout(panel);
    row->setContentsMargins({});
    row->addWidget(PageControl, 1);
    row->addWidget(Back = CommandButton("Back", "To the step before", [this] { BackClick(); }));
    row->addWidget(Next = CommandButton("Next  ", "To the next step", [this] { NextClick(); }));
    panel->setSizePolicy(QSizePolicy::Preferred, QSizePolicy::Fixed);
    // the map must not move under a rectangle just drawn
    QSizePolicy keepsItsRoom = panel->sizePolicy();
    keepsItsRoom.setRetainSizeWhenHidden(true);
    panel->setSizePolicy(keepsItsRoom);
    return panel;
}

void TBingRegionForm::showEvent(QShowEvent* event) {
    SuiteDialog::showEvent(event);
    if (!event->spontaneous()) MapControl->ZoomTo(MapControl->regions);
}

void TBingRegionForm::keyPressEvent(QKeyEvent* event) {
    const bool enter = event->key() == Qt::Key_Return || event->key() == Qt::Key_Enter;
    enter && edSearch->hasFocus() ? SearchLocation(edSearch->text(), kPlaceZoom)
                                  : SuiteDialog::keyPressEvent(event);
}

void TBingRegionForm::StatusText(const std::string& text) {
    StatusBar->setText(ShownText(text));
}

// ---- finding the place ----

void TBingRegionForm::StartFromIPLocation() {
    MapControl->SetView(MapControl->Centre(), kWorldZoom);
    places.FindOwnCity([this](const QString& city) { SearchLocation(city, kCityZoom); });
}

void TBingRegionForm::SearchLocation(const QString& text, int zoom) {
    if (std::exchange(FSearchText, text) == text) return;
    places.CancelAll();
    if (text.isEmpty()) return;
    places.FindPlace(text, MapControl->Centre(), [this, zoom](std::optional<SIM_LatLon> place) {
        StatusText(place ? "" : "Location not found.");
        place ? MapControl->SetView(*place, zoom) : FSearchText.clear();
    });
}

// ---- the map ----

void TBingRegionForm::SetMapMode(eMapMode mode) {
    FMapMode = mode;
    FDrawingBox = false;
    cxbPan->setChecked(mode == mmDrag);
    cxbDrawBox->setChecked(mode == mmDrawBox);
    MapControl->scrollsByDragging = mode == mmDrag;
    switch (mode) {
    case mmDrag: MapControl->setCursor(Qt::PointingHandCursor); break;
    case mmDrawBox: MapControl->setCursor(Qt::CrossCursor); break;
    case mmDropPin: MapControl->setCursor(SuiteCursor(crLocation)); break;
    }
    MapControl->SetImagery(mode == mmDropPin ? Imagery::Aerial : Imagery::Hybrid);
    if (mode != mmDrawBox) return;
    MapControl->box.reset();
    MapControl->update();
    PageControl->setCurrentIndex(ts1RegionName);
    Back->setEnabled(false);
    Next->setEnabled(false);
    pnlNext->hide();
}

void TBingRegionForm::MouseDown(const QMouseEvent& event) {
    const SIM_LatLon place = MapControl->PlaceAt(event.position());
    if (FMapMode == mmDrawBox) {
        FDrawingBox = true;
        MapControl->box = {place, place};
    } else if (FMapMode == mmDropPin) {
        FNewPin = true;
        MapControl->pin = reference.place = place;
        Next->setEnabled(true);
    }
    MapControl->update();
}

void TBingRegionForm::MouseUp(Qt::MouseButton button) {
    const int page = PageControl->currentIndex();
    if (button == Qt::LeftButton && std::exchange(FDrawingBox, false)) {
        pnlNext->show();
        NextClick();
    } else if (button == Qt::RightButton && FMapMode == mmDrag && page != ts3SetPontaraAnchor) {
        SetMapMode(page == ts1RegionName ? mmDrawBox : mmDropPin);
    } else if ((button == Qt::RightButton && FMapMode == mmDrawBox) ||
               (button == Qt::MiddleButton && FMapMode == mmDropPin)) {
        SetMapMode(mmDrag);
    }
}

// ---- the steps ----

bool TBingRegionForm::IsRegionBoxValid() const {
    constexpr double kSmallest = 0.0002; // degrees
    const auto apart = [](double a, double b) {
        return a != 0 && b != 0 && std::abs(a - b) > kSmallest;
    };
    const std::optional<TBingMapRegion>& box = MapControl->box;
    return box && apart(box->Point1.Latitude, box->Point2.Latitude) &&
           apart(box->Point1.Longitude, box->Point2.Longitude);
}

void TBingRegionForm::ShowReferencePage() {
    const bool pinned = MapControl->pin.has_value();
    PageControl->setCurrentIndex(ts2ReferencePoint);
    SetMapMode(mmDropPin);
    lblStatus1->setText(pinned ? "Click to change the reference point or"
                               : "Set a reference point.");
    lblStatus2->setVisible(pinned);
    Next->setEnabled(pinned);
    Back->setEnabled(true);
}

void TBingRegionForm::NextClick() {
    if (PageControl->currentIndex() == ts1RegionName) {
        if (IsRegionBoxValid()) return ShowReferencePage();
        MapControl->box.reset();
        MapControl->update();
        Prompts().Message({"Select a region before proceeding."});
    } else if (PageControl->currentIndex() == ts2ReferencePoint) {
        PageControl->setCurrentIndex(ts3SetPontaraAnchor);
        if (!MapControl->pin)
            Prompts().Message({"Click on the map to select a reference point."});
        else if ((!FNewPin || TSIM_SetMapAnchorWnd(this, net).Show(reference.point)) &&
                 SaveSelectedRegion())
            accept();
    }
}

void TBingRegionForm::BackClick() {
    PageControl->currentIndex() == ts3SetPontaraAnchor ? ShowReferencePage()
                                                       : SetMapMode(mmDrawBox);
}

bool TBingRegionForm::SaveSelectedRegion() {
    if (!reference.IsSet()) {
        Prompts().Message(
            {"The Bing reference point must be set before you can save a Bing region."});
        return true;
    }
    StatusText("Reviewing selected region area prior to saving.");
    const TBingMapRegion& box = *MapControl->box;
    const TileArea area{box.Point1, box.Point2, ZoomForRegion(box.Point1, box.Point2)};
    const char* question =
        "Background image resolution must be reduced for area selected. Select [OK] to "
        "automatically reduce "
        "resolution and save selected area, or select [Cancel] to redefine area selected.";
    if (area.zoom < MapTile::kFinest &&
        Prompts().Message({question, mtConfirmation, mbOK | mbCancel}) != mrOk)
        return false;

    MapSettings& settings = net.Drawn().AsLastDrawn().settings;
    net.saveBingAnchorLatLon = settings.anchorLatLon = reference.place;
    net.saveBingAnchorPoint = settings.anchorPoint = reference.point;
    settings.dirty = true;

    StatusText("Acquiring Bing tiles for this region. This may take a few minutes.");
    SaveRegion(net, tmp_region_id, area, StoredText(edtRegionName->text()));
    const std::string result = TfrmBing(this, net).DownloadSingleRegion(tmp_region_id);
    if (result.empty()) {
        StatusText("Selected region has been saved.");
    } else if (result == TfrmBing::kAborted) {
        StatusText("Bing download process was aborted.");
    } else {
        AddToActivityLog("Error", result);
        StatusText("Error in downloading Bing graphics.");
    }
    return true;
}
