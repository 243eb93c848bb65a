#pragma once
#include "host/Routines.h"

// Whole databases that the operator can start from.
namespace caldrin {

enum DatabasePreset : uint8_t { kNoAction, kFullClear, kStd8, kDiamondPreset, kGate = 5, kNysdot8, kNysdot0, kMode7, kCaltrans };

// No change is noted. The two agency users take their codes from "controllers.ini": section "Panel", "User1Code" and "User2Code".
void LoadDatabasePreset(Controller& c, DatabasePreset preset);

} // namespace caldrin
