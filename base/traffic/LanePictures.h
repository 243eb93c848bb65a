#pragma once
#include "PaintDevice.h"
#include "PonDirections.h"
#include <array>
#include <vector>

// The lanes of a movement as arrows in a grid's cell. The arrows lie side by side in one strip, 16
// pixels high, with a second row of the same arrows in another style below.
struct LaneSymbol {
    int left, width;
};
constexpr int kLaneSymbolHeight = 16;
constexpr std::array<LaneSymbol, 19> kLaneSymbols = {{{0, 8},
                                                      {8, 8},
                                                      {16, 8},
                                                      {24, 10},
                                                      {34, 10},
                                                      {44, 14},
                                                      {58, 5},
                                                      {63, 4},
                                                      {67, 5},
                                                      {72, 14},
                                                      {86, 8},
                                                      {94, 8},
                                                      {102, 8},
                                                      {110, 14},
                                                      {124, 15},
                                                      {139, 15},
                                                      {155, 10},
                                                      {165, 9},
                                                      {174, 10}}};

// From the cell's right edge leftward. "Shared" says whether the outermost lane also serves the
// next movement.
std::vector<int> LaneSymbolsOf(DirectionEnum movement, int lanes, bool sharedRight,
                               bool sharedLeft); // places in the strip
void DrawLanePictureCell(PaintDevice& canvas, int right, int top, const PictureView& strip,
                         bool secondRow, DirectionEnum movement, int lanes, bool sharedRight,
                         bool sharedLeft);
