#pragma once
#include <cstdint>

// The movements of an approach, from left to right. A lower number lies further to the left.
enum DirectionEnum : uint8_t {
    LN_NONE = 0,
    LN_U_TURN = 1,
    LN_LEFT_TURN_2 = 2,
    LN_LEFT_TURN = 3,
    LN_THRU = 4,
    LN_RIGHT_TURN = 5,
    LN_RIGHT_TURN_2 = 6,
    LN_MID,
    LN_EXIT,
    LN_SINK,
    LN_NA,
};

// An approach is named by the direction in which its traffic arrives, numbered like a keypad with north up:
//
//      7 SE   8 SB   9 SW
//      4 EB   5 PED  6 WB        leg 2 (NB) lies south of the node; the opposite of leg i is 10 - i;
//      1 NE   2 NB   3 NW        5 is never a leg
