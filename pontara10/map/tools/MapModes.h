#pragma once
#include "MapTool.h"
#include <memory>
#include <vector>

// What a click or a drag on a map does next.
enum eLineStat : uint8_t {
    lsReady,
    lsMove1,
    lsMove2,
    lsAddInt,
    lsAddLink,
    lsAddLink2,
    lsTrans1,
    lsAddLinkb,
    lsMove1b,
    lsZoomBox1,
    lsZoomBox2,
    lsRubberBand,
    lsRubberBand2,
    lsHotSpot,
    lsMoveDiagram,
    lsMovingDiagram,
    lsGunshot,
    lsSetCurve1,
    lsSetCurve2,
    lsCurvePoint,
    lsPan,
    lsPanDrag,
    lsMoveStreetName,
    lsMoveVolDiagram,
    lsDevBox1,
    lsDevBox2
};

enum class MapPointer : uint8_t { Arrow, Add, Move, Cross, Hand, Drag, AllWays, UpArrow };

enum class Lasts : uint8_t {
    UntilUsed,
    WhileHeld,    // a window that opens in the middle of a drag gets the release
    WhileSelected // the tool changes what is selected
};

// All that a map knows of a mode.
struct MapMode {
    eLineStat mode;
    MapPointer pointer;
    const char* prompt; // none: the map's owner says what is under the mouse
    std::shared_ptr<MapTool> tool;
    Lasts lasts = Lasts::UntilUsed;
};

using MapModes = std::vector<MapMode>;

// The modes that every map has: they need to know nothing of what it shows.
MapModes ViewModes(TMapPanel6& panel);
