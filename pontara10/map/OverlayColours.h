#pragma once
#include "PaintDevice.h"

// What follows the mouse turns the highest bit of the colours below it, with RasterOp::Xor: drawn
// again it is gone. It stands out from every colour, also from the grey of streets and of aerial
// pictures, which an inversion would leave nearly as it is.
constexpr Colour kOverlay = 0x808080, kBlueOverlay = 0x008080; // blue on what is bright
