#pragma once
#include "database/StationRecords.h"
#include "snmp/SnmpAgent.h"

namespace feyland {

struct RouteStatus { // only stored
    uint32_t firstCounter, secondCounter;
    Counted<127> text;
    uint8_t firstByte, secondByte;
};

struct SnmpState {
    AgentState agent;
    RouteStatus route[kRoutes];
};

} // namespace feyland
