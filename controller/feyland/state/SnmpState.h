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
    char sysDescr[127], moduleNode[1], moduleMake[40], moduleModel[20], moduleVersion[10];
    uint8_t nothing[18]; // what objects read that nobody fills
    Counted<1> storedCharacter;
    RouteStatus route[kRoutes];
    uint8_t consoleOpen;
};

} // namespace feyland
