#include "LanePictures.h"

namespace {

struct MovementSymbols {
    int bothShared, leftShared, rightShared, plain, narrow;
};

const MovementSymbols* SymbolsOf(DirectionEnum movement) {
    static constexpr MovementSymbols kUTurn = {12, 12, 12, 12, 12}, kLeft = {13, 10, 9, 0, 6},
                                     kThrough = {5, 3, 4, 1, 7}, kRight = {14, 15, 11, 2, 8};
    switch (movement) {
    case LN_U_TURN: return &kUTurn;
    case LN_LEFT_TURN_2:
    case LN_LEFT_TURN: return &kLeft;
    case LN_THRU: return &kThrough;
    case LN_RIGHT_TURN:
    case LN_RIGHT_TURN_2: return &kRight;
    default: return nullptr;
    }
}

int SymbolOfLane(const MovementSymbols& symbols, int lanes, bool leftShared, bool rightShared) {
    if (leftShared && rightShared) return symbols.bothShared;
    if (leftShared) return symbols.leftShared;
    if (rightShared) return symbols.rightShared;
    return lanes <= 3 ? symbols.plain : symbols.narrow;
}

// one picture for six, seven or eight lanes
constexpr int kFirstCountSymbol = 16, kFewestCounted = 6, kMostCounted = 8;

} // namespace

std::vector<int> LaneSymbolsOf(DirectionEnum movement, int lanes, bool sharedRight,
                               bool sharedLeft) {
    std::vector<int> chosen;
    const MovementSymbols* symbols = SymbolsOf(movement);
    if (!symbols) return chosen;
    bool counted = false;
    for (int lane = lanes - 1; lane >= 0; --lane) {
        const bool leftmost = lane == 0 && sharedLeft, rightmost = lane == lanes - 1 && sharedRight;
        int symbol = SymbolOfLane(*symbols, lanes, leftmost, rightmost);
        if (lanes >= kFewestCounted && lanes <= kMostCounted && !leftmost && !rightmost &&
            movement != LN_U_TURN) {
            if (counted) continue;
            counted = true;
            symbol = kFirstCountSymbol + lanes - kFewestCounted;
        }
        chosen.push_back(symbol);
    }
    return chosen;
}

void DrawLanePictureCell(PaintDevice& canvas, int right, int top, const PictureView& strip,
                         bool secondRow, DirectionEnum movement, int lanes, bool sharedRight,
                         bool sharedLeft) {
    if (!strip.pixels) return;
    for (const int symbol : LaneSymbolsOf(movement, lanes, sharedRight, sharedLeft)) {
        const auto [left, width] = kLaneSymbols[symbol];
        const auto* row = reinterpret_cast<const std::byte*>(strip.pixels) +
                          (secondRow ? kLaneSymbolHeight : 0) * strip.bytesPerLine;
        const PictureView picture = {reinterpret_cast<const uint32_t*>(row) + left, width,
                                     kLaneSymbolHeight, strip.bytesPerLine};
        canvas.StretchPicture({right - width, top, right, top + kLaneSymbolHeight}, picture);
        right -= width + 1;
    }
}
