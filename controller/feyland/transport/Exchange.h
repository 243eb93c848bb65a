#pragma once
#include "database/Addresses.h"
#include "sections/Sections.h"
#include "snmp/SnmpMessage.h"
#include "transport/Transport.h"

// What the steps of an exchange share among themselves.
namespace feyland {

// The data of a buffer in COMMANDQUEUE.
struct CommandMessage {
    CommandSlot slot;
    uint8_t intersection, section, ifType;
    ExchangeReference adaptiveState;
    uint8_t first, count; // the slots of the message definition that it asks for
};

// Results of building a request, beside the SnmpStatus values.
constexpr int kIncompleteDefinition = 2, kNotBuildable = 3, kNothingToSend = 6;

// Encodes the command's request into requestBuffer and keeps what its answer must match. 0: built.
int FMSmakeTmpMsg(Station& s, const CommandMessage& command);

// Tell the places apart that write one and the same log line.
enum LogPlace {
    kAtDispatch = 1,
    kAtTimeOut,
    kAtRetransmission,
    kAtUdpSend,
    kAtSerialSend,
    kAtUdpInput,
    kAtSerialInput
};

// Hands the buffer to a queue; when that refuses, logs the format with the place, frees the buffer
// and answers false.
bool PutOrReport(Station& s, QueueId queue, MessageBuffer* buffer, int priority, const char* format,
                 LogPlace place);

// To serial port 0-3. False: the buffer has been freed.
bool FMSqueueHDLC(Station& s, unsigned port, MessageBuffer* message);
const char* PortName(unsigned port);

PortTimer* TimerOfPort(Station& s, unsigned port); // null: no such port

uint8_t* AdaptiveStateOf(Station& s, ExchangeReference reference); // null: it names none
// of the outstanding request; false: it carried none
bool EndAdaptiveExchange(Station& s, ExchangeStep outcome);

} // namespace feyland
