#pragma once
#include "PonPoints.h"
#include <QPointF>
#include <QRect>
#include <QString>

// The world in Mercator's projection as a square: x from 0 at the date line eastward to 1, y from 0
// in the north to 1.
QPointF ToMercator(const SIM_LatLon& place);
SIM_LatLon FromMercator(QPointF point);

// At zoom z that square is cut into 2^z by 2^z tiles of 256 pixels.
struct MapTile {
    static constexpr int kPixels = 256, kCoarsest = 2, kFinest = 19;
    int x, y, zoom;

    // a digit for each level: 0 north-west, 1 north-east, 2 south-west, 3 south-east
    QString QuadKey() const;
    SIM_LatLon NorthWest() const;
    SIM_LatLon SouthEast() const { return MapTile{x + 1, y + 1, zoom}.NorthWest(); }
};

// their numbers x and y
QRect TilesBetween(const SIM_LatLon& corner1, const SIM_LatLon& corner2, int zoom);
double GreatCircleDistanceKm(const SIM_LatLon& a, const SIM_LatLon& b);
