#pragma once
#include "host/FmsInstance.h"
#include "snmp/ObjectTable.h"

// The station's managed objects as its own manager reads and writes them: always in the working
// database, never in an open transaction's copy. Answers are SnmpStatus values.
namespace feyland {

// of exactly that instance
int SNMP_GetObjectSpec(Station& s, SnmpResolution& found, const Oid& name);
int SNMP_GetObjectValue(Station& s, const SnmpResolution& object, SnmpValue& value);
// Stores what an intersection has answered: also into a read-only object, if type, length and range
// fit. Starts no save.
int StoreAnswer(Station& s, const SnmpResolution& object, const SnmpValue& value);

const SnmpObject* FindRowByOid(ConstBytes berContent); // null: no object's identifier begins it

} // namespace feyland
