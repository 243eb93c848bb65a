#pragma once
#include <cstdint>

// How an intersection is controlled.
enum SIM_ControlTypeEnum : uint8_t {
    PRETIMED_CONTROLLER_TYPE,
    ACTUATED_CONTROLLER_TYPE,
    SEMI_CONTROLLER_TYPE,
    ACT_COORDINATED_CONTROLLER_TYPE,
    UNSIGNALLED_CONTROLLER_TYPE,
    CIRCLE_CONTROLLER_TYPE,
    MULTIPLE_CONTROLLER_TYPE,
    NONE_CONTROLLER_TYPE,
    BEND_CONTROLLER_TYPE,
    NTCIP_CONTROLLER_TYPE
};

constexpr bool IsUnsignalizedControlType(int type) {
    return type == UNSIGNALLED_CONTROLLER_TYPE || type == CIRCLE_CONTROLLER_TYPE ||
           type == BEND_CONTROLLER_TYPE;
}
// Lists of control types begin with the newest one.
constexpr int ControlTypeToListIndex(int type) {
    return type == NTCIP_CONTROLLER_TYPE ? 0 : type + 1;
}
constexpr SIM_ControlTypeEnum ListIndexToControlType(int index) {
    if (index == 0) return NTCIP_CONTROLLER_TYPE;
    if (index < 0 || index > 9) return NONE_CONTROLLER_TYPE;
    return static_cast<SIM_ControlTypeEnum>(index - 1);
}
