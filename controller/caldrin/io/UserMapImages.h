#pragma once
#include "database/ControllerDatabase.h"

// The built-in maps that a user's maps can start from. Spare pins get "Unused" and "Not Used". Each
// answers false, and copies nothing, where the selection has no map.
namespace caldrin {

constexpr uint16_t kUnusedInput = 189;
enum BiuMapSet : uint8_t { kDefaultBius = 1, kSoloBiu, kTwentyFourChannels };

bool InitAbcMaps(ControllerDatabase& db, int c1IoMode);
bool InitDConnectorMaps(ControllerDatabase& db, int dConnectorMapMode);
bool InitFio2aMaps(ControllerDatabase& db, int c1IoMode);
bool InitBiuMaps(ControllerDatabase& db, int biuMapSet);

} // namespace caldrin
