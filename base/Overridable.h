#pragma once
#include <cstdint>

// A value that the program computes until its user enters one: the low 26 bits hold the value, bit 26 marks the entry.
struct SIM_Overridable {
    uint32_t mDataAndFlag;
};

constexpr uint32_t kOverridableValueMask = 0x3FFFFFF;
constexpr uint32_t kOverriddenFlag = 0x4000000;
