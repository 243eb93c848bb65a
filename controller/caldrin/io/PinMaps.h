#pragma once
#include "host/Routines.h"

// Which function each pin of the cabinet has: built-in lists of function codes, pin 1 first, and
// the maps made of them.
namespace caldrin {

using PinList = std::span<const uint16_t>;

constexpr uint8_t kUserC1Mode = 9, kUserDMode = 5;

// By c1IoMode or dConnectorMapMode. A mode without a list of its own has the default list.
PinList InputListType1(int c1Mode);
PinList InputListType2(int c1Mode);
PinList InputListDConnector(int dMode);
PinList OutputListType1(int c1Mode);
PinList OutputListType2(int c1Mode);
PinList OutputListDConnector(int dMode);

void BuildInputMapType1(Controller& c);
void BuildInputMapType2(Controller& c);
void BuildInputMapType219(Controller& c);
void BuildOutputMaps(Controller& c);
void BuildIoMaps(Controller& c);

} // namespace caldrin
