#pragma once
#include "PaintDevice.h"
#include "SimStatsUnit.h"

class QPainter;

namespace quillon {

// A measure by which the lanes are coloured.
struct StaticGraphic {
    eMapDisplay display = mdNormal; // none: the traffic is shown
    int interval = -1;              // -1: all
};

// What each static graphic is called where.
struct StaticTexts {
    const char *choice, *title, *printed;
    std::array<const char*, 2> unit; // US, metric
    // US; metric where they differ. Null for a level that is not used.
    std::array<std::array<const char*, 7>, 2> levels;
};
const StaticTexts& TextsOf(eMapDisplay display);

// In the lower left corner of a canvas that counts in the screen's pixels and has that height.
void DrawStaticLegend(QPainter& canvas, int height, const StaticGraphic& graphic,
                      const IndexedArray<Colour, 1, 7>& colours, bool metric);

} // namespace quillon
