#pragma once
#include "PonDirections.h"
#include <array>
#include <cstdint>
#include <string>

// A leg of a node is named by its place on a numeric keypad with north up; its text is the
// direction in which the traffic that arrives on it travels.
//
//      7 SE   8 SB   9 SW          compass positions:   4  5  6
//      4 EB   5 PED  6 WB                               3     7
//      1 NE   2 NB   3 NW                               2  1  0

constexpr int kPedApproach = 5; // the centre, never a link
constexpr std::array<const char*, 10> kApproachNames = {"",    "NE", "NB", "NW", "EB",
                                                        "PED", "WB", "SE", "SB", "SW"};
constexpr std::array<const char*, 7> kMovementSuffixes = {"", "U", "L2", "L", "T", "R", "R2"};

constexpr bool IsApproachId(int id) {
    return id >= 1 && id <= 9;
}
constexpr int OppositeApproach(int id) {
    return IsApproachId(id) ? 10 - id : 0;
}

// Eight positions clockwise from the south-east leg, 45 degrees apart.
constexpr int ApproachCompassIndex(int id) {
    constexpr std::array<int, 10> kPositions = {0, 2, 1, 0, 3, 0, 7, 4, 5, 6};
    return IsApproachId(id) ? kPositions[id] : 0;
}

constexpr int RotateApproach(int id, int steps) { // clockwise
    constexpr std::array<int, 8> kClockwise = {3, 2, 1, 4, 7, 8, 9, 6};
    if (!IsApproachId(id) || id == kPedApproach) return id == kPedApproach ? id : 0;
    return kClockwise[((ApproachCompassIndex(id) + steps) % 8 + 8) % 8];
}

constexpr int ApproachStepsBetween(int from, int to) {
    return IsApproachId(from) && IsApproachId(to)
               ? (ApproachCompassIndex(to) - ApproachCompassIndex(from) + 8) % 8
               : 0;
}

// The order of columns 1 to 9 in grids and reports.
constexpr int ApproachIdAtColumn(int column) {
    constexpr std::array<int, 10> kOrder = {0, 4, 6, 2, 8, 7, 3, 1, 9, 5};
    return column >= 1 && column <= 9 ? kOrder[column] : 0;
}

inline std::string MovementName(int id, int movement) { // "EBL"
    if (!IsApproachId(id)) return "";
    if (id == kPedApproach || movement < 1 || movement > 6) return kApproachNames[id];
    return std::string(kApproachNames[id]) + kMovementSuffixes[movement];
}

namespace approach_ids_detail {
constexpr int TurnId(int from, int to, const std::array<int, 8>& offsets) {
    if (!IsApproachId(from) || !IsApproachId(to)) return 0;
    if (from == kPedApproach || to == kPedApproach) return from == to ? kPedApproach : 0;
    return from + offsets[ApproachStepsBetween(from, to)];
}
} // namespace approach_ids_detail

// From the leg of entry to the leg of exit: the entry's id plus U-turn 70, sharp left 60, left 50,
// bear left 40, through 0, bear right 100, right 90, sharp right 80; in the numbers of the turn
// pictures the rights are 10, 20, 30.
constexpr int TurnMovementId(int from, int to) {
    return approach_ids_detail::TurnId(from, to, {70, 60, 50, 40, 0, 100, 90, 80});
}
constexpr int TurnPictureId(int from, int to) {
    return approach_ids_detail::TurnId(from, to, {70, 60, 50, 40, 0, 10, 20, 30});
}
constexpr int MovementIdByTurnType(int id, int movement) {
    if (movement == LN_THRU) return id;
    return id + (movement == LN_LEFT_TURN ? 50 : 90);
}
