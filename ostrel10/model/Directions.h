#pragma once
#include <cstdint>
#include <string_view>

namespace ostrel {

// An approach is known by its direction's bit; grids and lists count the directions in this order.
struct Direction {
    int32_t bit;
    const char *name, *boundText;
};
constexpr int kDirectionCount = 8;
constexpr Direction kDirections[kDirectionCount] = {
    {4, "EB", "EB"},   {8, "WB", "WB"},   {1, "NB", "NB"},   {2, "SB", "SB"},
    {64, "SE", "SEB"}, {32, "NW", "NWB"}, {16, "NE", "NEB"}, {128, "SW", "SWB"}};
// the order of files and reports
constexpr int32_t kDirectionBits[kDirectionCount] = {1, 2, 4, 8, 16, 32, 64, 128};
constexpr int32_t kNorthbound = 1, kSouthbound = 2, kEastbound = 4, kWestbound = 8;

constexpr const char* DirectionName(int index) {
    return index >= 0 && index < kDirectionCount ? kDirections[index].name : "";
}
constexpr int DirectionBitToIndex(int32_t bit) {
    for (int index = 0; index < kDirectionCount; ++index)
        if (kDirections[index].bit == bit) return index;
    return -1;
}
constexpr int32_t DirectionIndexToBit(int index) {
    return index >= 0 && index < kDirectionCount ? kDirections[index].bit : index;
}
constexpr int32_t DirectionNameToBit(std::string_view name) { // 0 for what names none
    for (const Direction& direction : kDirections)
        if (direction.name == name) return direction.bit;
    return 0;
}

constexpr int32_t kLeft = 4, kThrough = 8, kRight = 16;
constexpr int32_t kMovements[] = {kLeft, kThrough, kRight};

} // namespace ostrel
