#include "TileScheme.h"
#include "Geography.h"
#include <numbers>
#include <QtMath>

using std::numbers::pi;

QPointF ToMercator(const SIM_LatLon& place) {
    constexpr double kNorthernEdge = 85.05112878;
    const auto within = [](double degrees, double most) {
        return std::isfinite(degrees) ? std::clamp(degrees, -most, most) : 0;
    };
    return {
        (within(place.Longitude, 180) + 180) / 360,
        (1 - std::asinh(std::tan(qDegreesToRadians(within(place.Latitude, kNorthernEdge)))) / pi) /
            2};
}

SIM_LatLon FromMercator(QPointF point) {
    return {qRadiansToDegrees(std::atan(std::sinh(pi * (1 - 2 * point.y())))),
            point.x() * 360 - 180};
}

QString MapTile::QuadKey() const {
    QString key;
    for (int level = zoom - 1; level >= 0; --level)
        key += QString::number((x >> level & 1) + 2 * (y >> level & 1));
    return key;
}

SIM_LatLon MapTile::NorthWest() const {
    return FromMercator(QPointF(x, y) / (1 << zoom));
}

QRect TilesBetween(const SIM_LatLon& corner1, const SIM_LatLon& corner2, int zoom) {
    const QRectF area = QRectF(ToMercator(corner1), ToMercator(corner2)).normalized();
    const auto number = [across = 1 << zoom](double place) {
        return std::clamp(static_cast<int>(place * across), 0, across - 1);
    };
    return {QPoint(number(area.left()), number(area.top())),
            QPoint(number(area.right()), number(area.bottom()))};
}

double GreatCircleDistanceKm(const SIM_LatLon& a, const SIM_LatLon& b) {
    const auto haversine = [](double degrees) {
        return std::pow(std::sin(qDegreesToRadians(degrees) / 2), 2);
    };
    const auto cosine = [](double degrees) { return std::cos(qDegreesToRadians(degrees)); };
    const double h = haversine(b.Latitude - a.Latitude) +
                     cosine(a.Latitude) * cosine(b.Latitude) * haversine(b.Longitude - a.Longitude);
    return 2 * kEarthRadiusKm * std::atan2(std::sqrt(h), std::sqrt(1 - h));
}
