#pragma once
#include "host/Routines.h"

// Whole databases that the operator can start from.
namespace caldrin {

enum DatabasePreset : uint8_t {
    kNoAction,
    kFullClear,
    kStd8,
    kDiamondPreset,
    kNoTables,
    kGate,
    kNysdot8,
    kNysdot0,
    kMode7,
    kCaltrans
};

// No change is noted.
void LoadDatabasePreset(Controller& c, DatabasePreset preset);

} // namespace caldrin
