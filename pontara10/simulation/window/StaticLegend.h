#pragma once
#include "MapMeasures.h"
#include "PaintDevice.h"

class QPainter;

namespace quillon {

// A measure by which the lanes are coloured.
struct StaticGraphic {
    eMapDisplay display = mdNormal; // none: the traffic is shown
    int interval = -1;              // -1: all
};

// In the lower left corner of a canvas that counts in the screen's pixels and has that height.
void DrawStaticLegend(QPainter& canvas, int height, const StaticGraphic& graphic,
                      const IndexedArray<Colour, 1, 7>& colours, bool metric);

} // namespace quillon
