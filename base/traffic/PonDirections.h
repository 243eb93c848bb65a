#pragma once
#include <cstdint>

// The movements of an approach, from left to right: a lower number lies further to the left. The
// last four say where a vehicle goes that makes no turn at a node.
enum DirectionEnum : uint8_t {
    LN_NONE = 0,
    LN_U_TURN = 1,
    LN_LEFT_TURN_2 = 2,
    LN_LEFT_TURN = 3,
    LN_THRU = 4,
    LN_RIGHT_TURN = 5,
    LN_RIGHT_TURN_2 = 6,
    LN_MID = 7,
    LN_EXIT = 8,
    LN_SINK = 9,
    LN_NA = 10,
};
