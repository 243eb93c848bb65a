#pragma once
#include "MessageQueues.h"
#include "snmp/SnmpObject.h"

// The one request that the station has under way to an intersection, and a central system's request
// passing through.
namespace feyland {

struct PortTimer {
    uint8_t timeCount; // runs of the station task until the request times out
    uint8_t retryCount;
    uint32_t retransmitAddress; // an IPv4 address as a number, or a station address
    uint16_t retransmitPort;
    uint32_t retransmitIntersection;
};

// The adaptive exchange that a request carries.
struct ExchangeReference {
    uint8_t intersection; // from 0
    uint8_t slot;         // the command slot, 7-9; 0: none
    explicit operator bool() const { return slot != 0; }
};

struct RequestBinding {
    uint8_t used;
    uint8_t nameLength, name[26];     // BER content, of the object in the intersection's controller
    uint16_t stationObject;           // the row that gives or takes its value,
    firmware::ObjectIndexes instance; // and which instance of it
};

// What an answer is checked against.
struct OutgoingRequest {
    uint8_t pdu, broadcast;
    uint32_t requestId;
    RequestBinding binding[10];
};

enum CentralPending : uint32_t { kNoCentralRequest, kCentralStored, kCentralForwarded };

struct ExchangeState {
    PortTimer portTimers[6]; // by ifPhysAddress
    int32_t currentPort;     // -1: none is timed
    uint32_t msgInUse, msgGotResponse, currentTransport;
    uint8_t requestBuffer[1024];
    uint16_t requestLength;
    uint16_t requestNumber;
    OutgoingRequest request;
    uint32_t polledIntersection, expectedEchoes;
    ExchangeReference sgStateRef;
    uint32_t syncStatusStored;

    uint32_t centralPending, centralPort, centralReturnPort, centralAddress;
    firmware::MessageBuffer centralPacket;
};

} // namespace feyland
