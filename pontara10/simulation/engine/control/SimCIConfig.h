#pragma once
#include "IndexedArray.h"

class TCNetwork;

namespace quillon {

// Which signals are run by real controllers, each at a serial port. A network keeps it in its
// settings file.
struct TCICOnfig {
    struct Record {
        int32_t node = 0; // 0: the port is not used
        int32_t type = 0, map = 0;
        bool operator==(const Record&) const = default;
    };
    bool mIsCIActive = false;
    // the run keeps to the clock, as it always does with an active interface
    bool mIsRealTime = false;
    IndexedArray<Record, 1, 256> mCIConfigRecords; // by port
    bool operator==(const TCICOnfig&) const = default;
};

void LoadCIConfig(const TCNetwork& network, TCICOnfig& config);
// false when the file can't be written
bool SaveCIConfig(const TCNetwork& network, const TCICOnfig& config);

} // namespace quillon
