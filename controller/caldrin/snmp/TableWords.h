#pragma once
#include "snmp/ObjectRows.h"
#include "snmp/ObjectTable.h"
#include "state/ControllerState.h"

// What the controller's object table says beside the firmware's words.
namespace caldrin::object_table {

using namespace firmware::rows;
using State = ControllerState;

inline Row Control(StateField field, int maximum = 255) {
    return Number(field, 0, maximum).Handler(kRemoteControl, kSideEffects);
}
inline Row List(StateField field) {
    return Text(field, kTagOctets, 16).Flags(kTransactionOnly);
}

void DescribeMakerObjects(TableBuilder& t);

} // namespace caldrin::object_table
