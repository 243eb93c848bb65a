#pragma once
#include "snmp/SnmpObject.h"

namespace caldrin {

// What is particular about a row.
enum ObjectHandler : uint8_t {
    kNoHandler,
    // Computed when read
    kUdpGroup,
    kRs232Port,
    kPhaseStatusGroup,
    kChannelStatusGroup,
    kOverlapStatusGroup,
    kRingStatus,
    kSpecialFunctionStatus,
    kScheduleStatus,
    kAlarmGroup,
    kEventCount,
    // Guarded or sparse
    kEventLogEntry,
    kDynObjectVariable,
    kDetectorSample,
    kNeverPresent,
    kBlockGetControl,
    // Special
    kMemoryWindow,
    kBufferUpload,
    kTerminalPassThrough,
    kDynamicData,
    kDynamicStatus,
    kBlockData,
    kCreateTransaction,
    kDayPlanAction,
    // With side effects
    kGlobalTime,
    kSystemSync,
    kRemoteControl,
    kIoAssignment,
};

constexpr firmware::Oid kDynamicDataOid = firmware::NemaOid("3.2.12.4.1.2.1.2");

const firmware::ObjectTable& ControllerObjects();

} // namespace caldrin
