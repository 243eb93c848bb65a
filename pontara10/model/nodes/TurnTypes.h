#pragma once
#include <cstdint>

// How a turn is signalled, as TCSignal::GetLaneGroupTurnType answers it: left turns first, then
// those with "R_" for right turns.
enum SIM_TurnTypeEnum : uint8_t {
    SPLIT_TURN_TYPE = 0,
    PERM_TURN_TYPE = 1, // on the through lane's lamps
    PROT_TURN_TYPE = 2,
    PERM_PROT_TURN_TYPE = 3,
    D_PERM_TURN_TYPE = 4, // Dallas: permitted while the opposing through movement runs
    D_PERM_PROT_TURN_TYPE = 5,
    PROHIB_TURN_TYPE = 6, // also every movement that has no turn type
    CUSTOM_TURN_TYPE = 7,
    R_PERM_TURN_TYPE = 8,
    R_PROT_TURN_TYPE = 9,
    R_PERM_OVER_TURN_TYPE = 10, // an overlap runs with the cross street's left turn
    R_PROT_OVER_TURN_TYPE = 11,
    R_OVER_TURN_TYPE = 12,
    R_FREE_TURN_TYPE = 13,
    R_PROHIB_TURN_TYPE = 14,
    R_CUSTOM_TURN_TYPE = 15,
    L_FLASH_YELLOW_ARROW_TURN_TYPE = 16,
    R_FLASH_YELLOW_ARROW_TURN_TYPE = 17,
};
