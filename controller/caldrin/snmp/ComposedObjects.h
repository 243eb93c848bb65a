#pragma once
#include "host/ControllerInstance.h"

// Objects that are no field of the state. Answers are SnmpStatus values.
namespace caldrin {

// Blocks: whole ranges of a table in one value, behind a header of version, type and the index
// ranges.
int BlockHeaderCheck(Controller& c, ConstBytes header, bool full);
int ReadBlock(Controller& c, SnmpAgent& agent, SnmpValue& value);
int WriteBlock(Controller& c, SnmpAgent& agent, ConstBytes block, SetPass pass);

// The maker's access objects. A read comes with a value that says what is wanted.
int ReadMemoryWindow(Controller& c, bool admin, SnmpValue& value);
int WriteMemoryWindow(Controller& c, bool admin, ConstBytes value);
int ReadUploadDescriptor(Controller& c, SnmpValue& value);
int AcknowledgeUpload(Controller& c, ConstBytes value);
int ReadTerminal(Controller& c, SnmpValue& value);
int WriteTerminal(Controller& c, ConstBytes value);

} // namespace caldrin
