#pragma once
#include "IoMap.h"
#include <string>
#include <vector>

// The pins of the controller types that have maps, the functions that a pin can carry, and the
// built-in maps.
namespace vantor {

constexpr const char* kTypeNames[kMappedTypes] = {"2070-2A 170", "2070-8 NEMA"};

enum class Side { Inputs, Outputs }; // of the controller

struct Pin {
    std::string name;
    BitPlace bit;
};
std::vector<Pin> Pins(int type, Side side); // in the order of a map's entries

inline MapEntries& Entries(IoMap& map, Side side) {
    return side == Side::Inputs ? map.inputs : map.outputs;
}
constexpr int FunctionCount(Side side) {
    return side == Side::Inputs ? kInputFunctions : kOutputFunctions;
}
// empty for 0; the bare number for one that doesn't exist
std::string FunctionName(Side side, int function);

std::string Description(const IoMap& map);
void SetDescription(IoMap& map, std::string_view text);

void WriteDefaultMaps(IoMapFile& maps); // into map 0 of both types
void FillDerivedBits(IoMapFile& maps);  // of all entries, from their pins and function numbers

} // namespace vantor
