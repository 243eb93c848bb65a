#pragma once
#include "host/ControllerInstance.h"
#include <array>
#include <optional>

// The event log and the detector log: rings in the database that overwrite their oldest records.
namespace caldrin {

// a log's index counts octets from nine before its first record
constexpr uint16_t logIndexBias = 9;

// of this unit, now
EventRecord MakeEventRecord(const Controller& c, EventType type, std::array<uint8_t, 6> detail);
void AppendEventLogRecord(Controller& c, const EventRecord& record);
void AppendDetectorLogRecord(Controller& c, const EventRecord& record);

// Steps of the status monitor.
// logs one changed point at most; the input maps have been applied
void InputEventMonitor(Controller& c);
void LogPatternChange(Controller& c);
void LogClearRequests(Controller& c);

void CountEventLogRows(Controller& c); // of each class of the NTCIP event log
// The place in the NTCIP event log of an event, by its class and its number in the class.
std::optional<int> FindEventLogEntry(const Controller& c, int eventClass, int number);

} // namespace caldrin
