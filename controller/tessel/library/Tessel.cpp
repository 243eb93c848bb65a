#include "Tessel.h"
#include "PacingClock.h"
#include "TestboxPorts.h"

namespace {

tessel::TestboxPorts ports;
tessel::PacingClock pacing;

} // namespace

TActuatedCIData* start_tessel_interface(int port, int node, int typ, int map) {
    pacing.Restart();
    return &ports.Start(port, node, typ, map);
}

int testbox_ready(int, int) {
    const auto now = std::chrono::steady_clock::now().time_since_epoch();
    return pacing.IsDue(uint32_t(now / std::chrono::milliseconds(1)));
}
