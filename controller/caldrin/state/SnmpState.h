#pragma once
#include "database/DatabaseRecords.h"

namespace caldrin {

struct SnmpState {
    uint8_t dbVerifyStatus;
};

} // namespace caldrin
