#pragma once
#include "MapService.h"
#include <QHash>
#include <QImage>
#include <QWidget>

// A rectangle between two places.
struct TBingMapRegion {
    SIM_LatLon Point1{}, Point2{};
    QString RegionName;
};

// The world as the tile service shows it, with regions and a pin on it. Where there are no tiles it
// shows their grid.
class TileMapView : public QWidget {
public:
    TileMapView();

    SIM_LatLon Centre() const { return FromMercator(centre); }
    int ZoomLevel() const { return zoom; }
    void SetView(const SIM_LatLon& middle, int level);
    // with as much room around them as they take
    void ZoomTo(const std::vector<TBingMapRegion>& areas);
    void SetImagery(Imagery kind);
    SIM_LatLon PlaceAt(QPointF pixel) const;
    QPointF PixelOf(const SIM_LatLon& place) const;

    // Call update() after a change.
    std::vector<TBingMapRegion> regions;
    std::optional<TBingMapRegion> box; // that is being drawn
    std::optional<SIM_LatLon> pin;
    bool scrollsByDragging = true;

    std::function<void(const QMouseEvent&)> onMouse; // presses, moves and releases
    std::function<void(const std::string&)> onError;

protected:
    void paintEvent(QPaintEvent* event) override;
    void mousePressEvent(QMouseEvent* event) override;
    void mouseMoveEvent(QMouseEvent* event) override;
    void mouseReleaseEvent(QMouseEvent* event) override;
    void wheelEvent(QWheelEvent* event) override;

private:
    double WorldPixels() const { return std::ldexp(MapTile::kPixels, zoom); }
    const QImage& TileImage(const MapTile& tile); // null until it has come
    void ForgetRequests();
    void PaintTiles(QPainter& painter);
    void PaintRegion(QPainter& painter, const TBingMapRegion& region, const QColor& colour) const;
    void PaintPin(QPainter& painter) const;
    void PaintCoordinates(QPainter& painter) const;

    MapService service;
    QHash<QString, QImage> tiles; // by their keys, with those that were asked for
    Imagery imagery = Imagery::Hybrid;
    QPointF centre{0.5, 0.4}; // see ToMercator
    int zoom = 8;
    QPointF mouse;
};
