#include "PonMapSettings.h"
#include "PonDXFColors.h"
#include <algorithm>

namespace {

struct ItemDefaults {
    bool visible;
    int size; // in feet networks; three times as much in metric ones
    Colour screen, printer, classic;
};

// For what the settings file leaves out; new maps take most colours from "defaults.sim".
constexpr ItemDefaults kItems[miCount] = {
    {true, 0, 0x70E87B, 0xFFFFFF, 0x8AF58A},    // background
    {true, 0, 0x737373, 0xFFFFFF, 0x404040},    // travelled way
    {true, 5, 0xFFFFFF, 0x000000, 0xFFFFFF},    // lane dividers
    {true, 10, 0xC6C6C6, 0x808080, 0xC0C0C0},   // curb line
    {true, 10, 0x0DACFE, 0x008080, 0x00E0E0},   // centre line
    {true, 30, 0xFFFFFF, 0x000000, 0xFFFFFF},   // stop bars
    {true, 500, 0x523C08, 0x800000, 0xFF0000},  // street names
    {false, 500, 0x523C08, 0x0000FF, 0x0000FF}, // node numbers
    {true, 5, 0xFFFFFF, 0x808000, 0xFFFF00},    // lane markings
    {false, 5, 0x523C08, 0x800000, 0xFF0000},   // intersection paths
    {true, 5, 0x930F7C, 0x800080, 0xFF00FF},    // detectors
    {true, 5, 0x59B200, 0x40C000, 0x40C000},    // right-turn islands
    {true, 5, 0x494949, 0x70787A, 0x70787A},    // signal poles
    {true, 15, 0x494949, 0x008080, 0x008080},   // signal heads
    {true, 400, 0x000000, 0x000000, 0x000000},  // arrow diagrams
};

// Indexes of the drawing colour table
constexpr int kVehicles[2][12] = {{1, 12, 4, 0, 2, 10, 6, 3, 5, 24, 129, 6},
                                  {9, 4, 12, 7, 10, 2, 14, 11, 13, 8, 194, 14}};
constexpr int kCongestion[2][7] = {{7, 12, 184, 195, 129, 1, 24}, {23, 75, 101, 140, 179, 205, 7}};

void UseTrafficColours(MapSettings& settings) {
    for (const int row : {0, 1}) {
        for (int i = 1; i <= 12; ++i)
            settings.vehicleColours[row][i] = DXFColorToRGB(kVehicles[row][i - 1]);
        for (int i = 1; i <= 7; ++i)
            settings.congestionColours[row][i] = DXFColorToRGB(kCongestion[row][i - 1]);
    }
}

} // namespace

void MapSettings::UseBuiltIn(bool metric) {
    for (int i = 0; i < miCount; ++i) {
        visible[i] = kItems[i].visible;
        sizes[i] = kItems[i].size * (metric ? 3 : 1);
        colours[0][i] = kItems[i].screen;
        colours[1][i] = kItems[i].printer;
    }
    UseTrafficColours(*this);
    bitmapVisible = true;
    tileZoom = BING_ZOOM_HIGH;
    saveMapZoom = 19;
    showMapZoom = 1;
    anchorLatLon = {1000, 1000};
    anchorPoint = {kNoPoint, kNoPoint};
    signalPlacement = 0;
    vehicleColourScheme = 1;
    turnSignals = false;
    radius = metric ? 120 : 40;
    radiusUnsignalised = metric ? 90 : 30;
    dirty = true;
}

void MapSettings::UseClassicColours() {
    for (int i = 0; i < miCount; ++i) {
        colours[0][i] = kItems[i].classic;
        colours[1][i] = kItems[i].printer;
    }
    UseTrafficColours(*this);
}

void MapSettings::CopyLook(const MapSettings& other) {
    const MapSettings own = *this;
    *this = other;
    tileZoom = own.tileZoom;
    saveMapZoom = own.saveMapZoom;
    showMapZoom = own.showMapZoom;
    anchorLatLon = own.anchorLatLon;
    anchorPoint = own.anchorPoint;
    dirty = own.dirty;
}

bool MapSettings::LooksLike(const MapSettings& other) const {
    MapSettings copy = other;
    copy.CopyLook(*this);
    return copy == other;
}

void MapSettings::ConvertUnits(double factor) {
    for (int32_t& size : sizes) size = Round(size * factor);
    for (int16_t* symbol : {&radius, &radiusUnsignalised})
        *symbol = static_cast<int16_t>(std::clamp(*symbol * factor, 0.0, 32767.0));
    dirty = true; // the file has sizes of the other units
}

bool MapSettings::AnchorLatLonValid() const {
    return std::abs(anchorLatLon.Latitude) <= 90 && std::abs(anchorLatLon.Longitude) <= 180;
}

bool MapSettings::AnchorPointValid() const {
    return anchorPoint.x != kNoPoint && anchorPoint.y != kNoPoint;
}
