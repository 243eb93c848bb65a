#pragma once
#include "PaintDevice.h"

// Colours by number, as drawings, map settings and networks store them: 283 entries, of which
// drawings use the first as other programs do (1 red, 2 yellow ... 7 black).
Colour DXFColorToRGB(int index); // silver for a number outside the table
// the exact entry, else the nearest; RangeError for a negative colour
int RGBToDXFColor(Colour colour);
