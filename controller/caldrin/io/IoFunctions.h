#pragma once
#include "state/ControllerState.h"
#include <string>

// What the function codes of the cabinet's pins stand for. A code out of range counts as 0,
// "Unused".
namespace caldrin {

std::string InputFunctionName(unsigned code); // at most 11 characters
std::string OutputFunctionName(unsigned code);

uint8_t& InputByte(FieldIoState& io, unsigned code); // the codes without a function share one
uint8_t* OutputByte(Working& work, unsigned code);   // null: no function
bool OutputOn(Working& work, unsigned code);
bool AlternateOutputOn(Working& work, unsigned code); // only the channels have a second drive

} // namespace caldrin
