#pragma once
#include "host/FmsInstance.h"

// The station talks to its intersections one request at a time, there and back:
//
//   command slots > COMMANDQUEUE > request > UDPOUTQUEUE or a serial line
//   answer > RESPONSEQUEUE > station objects
//
// Whatever else arrives is a central system's, for the agent or for an intersection on another
// serial line.
namespace feyland {

constexpr uint16_t kRequestNumberAtStart = 32760;
constexpr uint8_t kDefinitionInUse = 1; // the status of a message definition

void ResetExchange(Station& s);

void FMScommand(Station& s); // once a second: queues what is due or was triggered

// At every run of the station task, in this order.
void FMSsslDown(Station& s); // times the outstanding request, repeats it or sends the next
void FMShdlcInputAll(Station& s);
void FMSudpIO(Station& s);
void FMSresponseTask(Station& s);

} // namespace feyland
