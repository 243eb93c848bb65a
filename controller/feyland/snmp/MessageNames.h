#pragma once
#include "FirmwareBasics.h"

// Texts for the log.
namespace feyland {

template <size_t Size> struct LogText { char text[Size]; };

LogText<32> SnmpResultName(unsigned code);
const char* CommandTypeName(unsigned messageDefinition);
const char* OperationName(unsigned operation);

// "1.3.6.1"; sub-identifiers that don't fit are left out. -1: no room for the first two.
int OidToText(firmware::ConstBytes berContent, std::span<char> text);

} // namespace feyland
