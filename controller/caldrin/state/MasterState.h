#pragma once
#include "database/MasterRecords.h"

namespace caldrin {

struct MasterState {
    uint8_t wasMaster;
};

} // namespace caldrin
