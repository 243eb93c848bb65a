#pragma once
#include "host/FmsInstance.h"

namespace feyland {

enum DatabasePreset : uint8_t {
    kNoAction,
    kFullClear,
    kFullMaster,
    kFullAdapt,
    kSmallObjects,
    kStandardObjects
};

// The last two replace only the message definitions, the others the whole database. The change is
// noted.
void LoadDatabasePreset(Station& s, DatabasePreset preset);

} // namespace feyland
