#pragma once
#include "database/DatabaseRecords.h"

namespace caldrin {

constexpr int kStatusPoints = 128;
constexpr int kPowerPoint = 0, kCoordinationPoint = 37;

// The monitored status points, and what the event logs keep outside the database.
struct LogState {
    uint8_t pointState[kStatusPoints], pointLogged[kStatusPoints], pointAttribute[kStatusPoints];
    uint8_t pointCursor, powerEventLogged;
    uint8_t patternSeen, offsetAdjustmentSeen;
    EventRecord temporaryEvents[20]; // for upload
    uint16_t temporaryEventIndex;    // octets, counted from 9
    uint8_t uploadPending, clearAllRequest, clearBufferRequest, alarmLogClearRequest;
    uint8_t eventClassNumRowsInLog[7];
};

} // namespace caldrin
