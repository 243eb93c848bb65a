#pragma once
#include <cstdint>

// A value that the program computes until its user enters one: the low 26 bits hold the value, bit
// 26 marks the entry. Packed, since it stands unaligned in stored records and is passed by
// reference.
#pragma pack(push, 1)
struct SIM_Overridable {
    uint32_t mDataAndFlag;
};
#pragma pack(pop)
static_assert(sizeof(SIM_Overridable) == 4 && alignof(SIM_Overridable) == 1);

constexpr uint32_t kOverridableValueMask = 0x3FFFFFF;
constexpr uint32_t kOverriddenFlag = 0x4000000;

constexpr bool IsOverridden(SIM_Overridable v) {
    return (v.mDataAndFlag & kOverriddenFlag) != 0;
}
constexpr void SetOverridden(SIM_Overridable& v) {
    v.mDataAndFlag |= kOverriddenFlag;
}
constexpr SIM_Overridable OverridableRaw(int32_t v) {
    return {static_cast<uint32_t>(v)};
}
constexpr int32_t OverridableRaw(SIM_Overridable v) {
    return static_cast<int32_t>(v.mDataAndFlag);
}
constexpr int32_t OverridableValue(SIM_Overridable v) {
    return static_cast<int32_t>(v.mDataAndFlag & kOverridableValueMask);
}
constexpr SIM_Overridable MakeOverridden(int32_t v) {
    return {static_cast<uint32_t>(v) | kOverriddenFlag};
}
// Holds an entered value to `most`; a computed one stays.
constexpr void LimitEntry(SIM_Overridable& entry, int32_t most) {
    if (IsOverridden(entry) && OverridableValue(entry) > most) entry = MakeOverridden(most);
}
// False and nothing done when v holds the value already.
constexpr bool SetOverriddenValue(SIM_Overridable& v, int32_t value) {
    if (OverridableValue(v) == value) return false;
    v = MakeOverridden(value);
    return true;
}
