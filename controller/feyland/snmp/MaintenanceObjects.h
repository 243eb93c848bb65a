#pragma once
#include "host/FmsInstance.h"

// The maker's objects for maintenance tools. A read comes with a value that says what is wanted;
// answers are SnmpStatus values.
namespace feyland {

// Without the admin community, communities and access codes read as zeros and keep their values.
int ReadMemory(Station& s, bool admin, SnmpValue& value);
int WriteMemory(Station& s, bool admin, ConstBytes value);

int ReadUploadBuffer(SnmpValue& value); // the station never fills one
int AcknowledgeUploadBuffer(ConstBytes value);

int ReadConsole(Station& s, SnmpValue& value);
int WriteConsole(Station& s, ConstBytes value);

} // namespace feyland
