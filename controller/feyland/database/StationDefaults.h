#pragma once
#include "host/FmsInstance.h"

namespace feyland {

constexpr uint8_t kAdaptiveOperatingMode = 1;

// Fills the station area of a cleared database, with the command slots that
// `work.unit.operatingMode` calls for. The caller notes the change.
void FMSdatabaseDefault(Station& s);

// The agent's communities with their lengths, and empty dynamic objects.
void SetAgentDefaults(Station& s);

enum class MessageForm { Short = 1, Standard };
void FMSmsgDefsDefault(Station& s, MessageForm form);
void FMSmsgObjectsDefault(Station& s);

// At start-up: empties the routes' run-time part, and rewrites the marks in and behind routes,
// control modes and sensors.
void ResetRoutesAndMarks(Station& s);

} // namespace feyland
