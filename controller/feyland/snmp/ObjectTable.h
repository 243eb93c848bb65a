#pragma once
#include "snmp/SnmpObject.h"

namespace feyland {

// What is particular about a row.
enum ObjectHandler : uint8_t {
    kNoHandler,
    // Computed when read
    kUdpErrors,
    kSerialSpeed,
    kDayPlanStatus,
    // Guarded
    kCommandColumn,
    kMessageObjectColumn,
    kDefinitionColumn,
    kDefinitionCommunity,
    kSyncStatus,
    kDynamicEntry,
    // Special
    kMemoryObject,
    kBufferObject,
    kConsoleObject,
    kDynamicData,
    kDynamicStatus,
    kTransactionMode,
    kDayPlanAction,
    kLocalSpecFunct,
    // Stored by a routine of their own
    kVariableIndex,
    kDefinitionStatus,
    kReSync,
    // With a side effect
    kGlobalTime,
};

constexpr firmware::Oid kDynamicDataOid = firmware::NemaOid("3.2.12.4.1.2.1.2");

const firmware::ObjectTable& StationObjectTable();

} // namespace feyland
