#pragma once
#include <cstdint>

// A value that the program computes until its user enters one: the low 26 bits hold the value, bit 26 marks the entry.
// Packed, since it stands unaligned in stored records and is passed by reference.
#pragma pack(push, 1)
struct SIM_Overridable {
    uint32_t mDataAndFlag;
};
#pragma pack(pop)
static_assert(sizeof(SIM_Overridable) == 4 && alignof(SIM_Overridable) == 1);

constexpr uint32_t kOverridableValueMask = 0x3FFFFFF;
constexpr uint32_t kOverriddenFlag = 0x4000000;
