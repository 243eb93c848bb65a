#include "host/Routines.h"

namespace feyland {

void StationAgentTask(Station& s) {
    s.queues.QueueMoveAll(SNMPQUEUE, FreeQueue);
}

void SetStationIdentification(Station&) {}

} // namespace feyland
