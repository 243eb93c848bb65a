#pragma once
#include "IndexedArray.h"
#include "PaintDevice.h"
#include "PonPoints.h"

// The map's items, each a layer of the drawn network.
enum eMapItem {
    miBackground,
    miTraveledWay,
    miLaneDividers,
    miCurbLine,
    miCenterLine,
    miStopBars,
    miStreetNames,
    miNodeNumbers,
    miLaneMarkings,
    miIntersectionPaths,
    miDetectors,
    miRightTurnIslands,
    miSignalPoles,
    miSignalHeads,
    miArrowDiagrams,
    miCount,
};

class IniFile;

enum SIM_BingMapZoomEnum : uint8_t { BING_ZOOM_HIGH, BING_ZOOM_MED, BING_ZOOM_LOW };

constexpr int32_t kNoPoint = 2147483647; // a coordinate that is not set

// How a network is drawn, on the screen (row 0) and on paper (row 1). Sizes are world units.
struct MapSettings {
    explicit MapSettings(bool metric = false) { UseBuiltIn(metric); }

    void UseBuiltIn(bool metric);
    void UseClassicColours();
    void CopyLook(const MapSettings& other); // all but tiles and reference point
    bool LooksLike(const MapSettings& other) const;
    void ConvertUnits(double factor);

    // The section "QLMap60", with sizes of their own for either unit. What is missing there takes
    // its default.
    void Read(const IniFile& file, bool metric);
    void Write(IniFile& file, bool metric) const;

    bool AnchorLatLonValid() const;
    bool AnchorPointValid() const;

    IndexedArray<bool, 0, miCount - 1> visible;
    IndexedArray<int32_t, 0, miCount - 1> sizes;
    IndexedArray<IndexedArray<Colour, 0, miCount - 1>, 0, 1> colours;
    IndexedArray<IndexedArray<Colour, 1, 12>, 0, 1> vehicleColours;
    IndexedArray<IndexedArray<Colour, 1, 7>, 0, 1> congestionColours;
    bool bitmapVisible;
    SIM_BingMapZoomEnum tileZoom;
    int32_t saveMapZoom, showMapZoom;
    SIM_LatLon anchorLatLon;
    PointInfo2D anchorPoint;
    int32_t signalPlacement;
    int32_t vehicleColourScheme;
    bool turnSignals;
    int16_t radius, radiusUnsignalised; // of the symbols of intersections
    bool dirty;                         // changed since they were saved

private:
    bool operator==(const MapSettings&) const = default;
};
