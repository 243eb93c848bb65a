#pragma once
#include "PonBackObj.h"
#include <QPointF>
#include <QSize>

// Where pictures lie under the network. Lengths are the network's: feet, or decimetres.

// The point of the network that lies at a place on the globe.
struct GeoReference {
    SIM_LatLon place;
    PointInfo2D point;
    bool metric;

    bool IsSet() const;
    double UnitsPerKm() const { return metric ? 10'000 : 3280.84; }
    QPointF Locate(const SIM_LatLon& other) const;
};

QSize PictureSize(const std::filesystem::path& file); // empty for what is no picture

void PlaceTile(TBackObj& tile, QSize pixels, const SIM_LatLon& northWest,
               const SIM_LatLon& southEast, const GeoReference& reference);

// Makes the object a picture with what its world file (".jgw") says. True when that fixes its
// place: the file gives two corners in degrees, and the network has a reference point. Otherwise
// what it gives is a proposal.
bool GetBackObjBitmapLocation(TBackObj& picture, const GeoReference& reference);
