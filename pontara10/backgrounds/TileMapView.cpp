#include "TileMapView.h"
#include "CommonExceptionsUnit.h"
#include "WheelNotch.h"
#include <QMouseEvent>
#include <QPainter>
#include <QPainterPath>

namespace {

constexpr int kMostTilesKept = 600;
const QColor kRegionColour(0x13, 0x87, 0xB8), kPinColour(0xFE, 0xAC, 0x0D),
    kPaper(0xE6, 0xEB, 0xEE);

QString DegreesAndMinutes(double degrees, char positive, char negative) {
    const int minutes = qRound(std::abs(degrees) * 60);
    return QString("%1° %2′ %3")
        .arg(minutes / 60)
        .arg(minutes % 60, 2, 10, QChar('0'))
        .arg(degrees < 0 ? negative : positive);
}

} // namespace

TileMapView::TileMapView() {
    setMouseTracking(true);
    setMinimumSize(560, 360);
}

// ---- the view ----

void TileMapView::SetView(const SIM_LatLon& middle, int level) {
    centre = ToMercator(middle);
    level = std::clamp(level, MapTile::kCoarsest, MapTile::kFinest);
    if (std::exchange(zoom, level) != level) ForgetRequests();
    update();
}

void TileMapView::ZoomTo(const std::vector<TBingMapRegion>& areas) {
    QRectF all;
    for (const TBingMapRegion& area : areas)
        all |= QRectF(ToMercator(area.Point1), ToMercator(area.Point2)).normalized();
    if (all.isEmpty()) return;
    const double worldPixels = std::min(width() / all.width(), height() / all.height()) / 2;
    SetView(FromMercator(all.center()),
            static_cast<int>(std::log2(worldPixels / MapTile::kPixels)));
}

void TileMapView::SetImagery(Imagery kind) {
    if (std::exchange(imagery, kind) == kind) return;
    service.CancelAll();
    tiles.clear();
    update();
}

SIM_LatLon TileMapView::PlaceAt(QPointF pixel) const {
    return FromMercator(centre + (pixel - QRectF(rect()).center()) / WorldPixels());
}

QPointF TileMapView::PixelOf(const SIM_LatLon& place) const {
    return (ToMercator(place) - centre) * WorldPixels() + QRectF(rect()).center();
}

// ---- painting ----

void TileMapView::ForgetRequests() {
    service.CancelAll();
    const bool full = tiles.size() > kMostTilesKept;
    tiles.removeIf([full](const auto& tile) { return full || tile.value().isNull(); });
}

const QImage& TileMapView::TileImage(const MapTile& tile) {
    const QString key = tile.QuadKey();
    if (!tiles.contains(key) && MapService::HasTiles())
        service.FetchTile(tile, imagery, [this, key](const MapService::Answer& answer) {
            tiles[key] = QImage::fromData(answer.content);
            answer.error.empty() ? update() : onError(answer.error);
        });
    return tiles[key];
}

void TileMapView::PaintTiles(QPainter& painter) {
    if (tiles.size() > kMostTilesKept) ForgetRequests();
    const QRect numbers = TilesBetween(PlaceAt({0, 0}), PlaceAt(rect().bottomRight()), zoom);
    const QPoint origin = (QRectF(rect()).center() - centre * WorldPixels()).toPoint();
    painter.setPen(kPaper.darker(110));
    for (int y = numbers.top(); y <= numbers.bottom(); ++y)
        for (int x = numbers.left(); x <= numbers.right(); ++x) {
            const QRect place(origin + QPoint(x, y) * MapTile::kPixels,
                              QSize(MapTile::kPixels, MapTile::kPixels));
            const QImage& image = TileImage({x, y, zoom});
            image.isNull() ? painter.drawRect(place) : painter.drawImage(place, image);
        }
}

void TileMapView::PaintRegion(QPainter& painter, const TBingMapRegion& region,
                              const QColor& colour) const {
    const QRectF place = QRectF(PixelOf(region.Point1), PixelOf(region.Point2)).normalized() &
                         QRectF(rect()).adjusted(-4, -4, 4, 4);
    painter.setPen(QPen(colour, 2));
    painter.setBrush(QColor(colour.red(), colour.green(), colour.blue(), 0x2C));
    painter.drawRect(place);
    painter.setFont(QFont("Segoe UI", 12));
    painter.drawText(place, Qt::AlignCenter | Qt::TextDontClip, region.RegionName);
}

void TileMapView::PaintPin(QPainter& painter) const {
    constexpr double kRadius = 9, kHeight = 22;
    const QPointF foot = PixelOf(*pin), head = foot - QPointF(0, kHeight);
    QPainterPath shape(foot);
    shape.arcTo(QRectF(head.x() - kRadius, head.y() - kRadius, 2 * kRadius, 2 * kRadius), -25, 230);
    shape.closeSubpath();
    painter.setPen(QPen(kPinColour.darker(), 1));
    painter.setBrush(kPinColour);
    painter.drawPath(shape);
    painter.setBrush(Qt::white);
    painter.drawEllipse(head, 3, 3);
}

void TileMapView::PaintCoordinates(QPainter& painter) const {
    const SIM_LatLon place = PlaceAt(underMouse() ? mouse : rect().center());
    const QString text = DegreesAndMinutes(place.Latitude, 'N', 'S') + "   " +
                         DegreesAndMinutes(place.Longitude, 'E', 'W');
    QRect panel = fontMetrics().boundingRect(text).adjusted(-8, -4, 8, 4);
    panel.moveBottomRight(rect().bottomRight());
    painter.fillRect(panel, QColor(255, 255, 255, 210));
    painter.setFont(font());
    painter.setPen(Qt::black);
    painter.drawText(panel, Qt::AlignCenter, text);
}

void TileMapView::paintEvent(QPaintEvent*) {
    QPainter painter(this);
    painter.fillRect(rect(), kPaper);
    PaintTiles(painter);
    painter.setRenderHint(QPainter::Antialiasing);
    for (const TBingMapRegion& region : regions) PaintRegion(painter, region, kRegionColour);
    if (box) PaintRegion(painter, *box, kPinColour);
    if (pin) PaintPin(painter);
    PaintCoordinates(painter);
}

// ---- mouse ----

void TileMapView::mousePressEvent(QMouseEvent* event) {
    mouse = event->position();
    Guarded([&] { onMouse(*event); });
}

void TileMapView::mouseMoveEvent(QMouseEvent* event) {
    const QPointF moved = event->position() - std::exchange(mouse, event->position());
    if (scrollsByDragging && event->buttons().testFlag(Qt::LeftButton))
        SetView(FromMercator(centre - moved / WorldPixels()), zoom);
    update();
    Guarded([&] { onMouse(*event); });
}

void TileMapView::mouseReleaseEvent(QMouseEvent* event) {
    Guarded([&] { onMouse(*event); });
}

void TileMapView::wheelEvent(QWheelEvent* event) {
    if (const int notch = WheelNotch(*event, *this)) SetView(Centre(), zoom + notch);
}
