#pragma once
#include "MessageQueues.h"
#include "snmp/BerCodec.h"

namespace firmware {

struct VariableBinding {
    SnmpValue name, value;
};

// An SNMPv1 message, or an STMP message: one octet that names an operation and a dynamic object,
// then that object's data.
struct SnmpMessage {
    static constexpr size_t kMostBindings = 10;

    uint8_t dynamicObjectNumber = 0; // nonzero: STMP, with the data as the value of its one binding
    uint8_t pdu = 0;
    SnmpValue community, requestId;
    uint32_t errorStatus = 0, errorIndex = 0;
    size_t bindingCount = 0;
    VariableBinding bindings[kMostBindings];
};

int SnmpDecodeRequest(SnmpMessage& message, ConstBytes octets); // any PDU; an SnmpStatus

// Any PDU, into the buffer's data; false: it does not fit. To STMP, kSetRequest stands for the
// answer to one.
bool SnmpEncodeResponse(const SnmpMessage& message, MessageBuffer& buffer);

// A manager's message of one binding.
bool BuildManagerRequest(uint8_t pdu, std::string_view community, const VariableBinding& binding,
                         MessageBuffer& buffer);

} // namespace firmware
