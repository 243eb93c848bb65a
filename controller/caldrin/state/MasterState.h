#pragma once
#include "database/MasterRecords.h"

namespace caldrin {

struct MasterState {
    uint16_t relayHoldTenths;
    uint8_t statusBlock[194]; // area 6 of the memory window
};

} // namespace caldrin
