#include "Connectors.h"
#include <algorithm>
#include <cstdio>
#include <cstring>

namespace vantor {
namespace {

constexpr int kType170 = 0, kTypeNema = 1;

struct ListedPin {
    const char* name;
    uint8_t byte, mask;
};
constexpr ListedPin kNemaInputs[] = {
    {"A-K", 0, 2},   {"A-L", 1, 2},   {"A-M", 2, 2},    {"A-N", 5, 2},   {"A-P", 5, 4},
    {"A-R", 7, 1},   {"A-S", 7, 2},   {"A-T", 7, 4},    {"A-f", 0, 1},   {"A-g", 1, 1},
    {"A-h", 2, 1},   {"A-i", 5, 1},   {"A-j", 7, 8},    {"A-k", 7, 16},  {"A-m", 5, 128},
    {"A-n", 8, 1},   {"A-q", 7, 32},  {"A-v", 3, 2},    {"A-w", 5, 64},  {"A-x", 5, 8},
    {"A-y", 7, 64},  {"A-z", 6, 128}, {"A-AA", 8, 2},   {"A-BB", 8, 8},  {"A-EE", 3, 1},
    {"A-FF", 5, 16}, {"A-GG", 5, 32}, {"A-HH", 7, 128}, {"B-B", 8, 16},  {"B-L", 0, 8},
    {"B-M", 1, 8},   {"B-N", 0, 4},   {"B-P", 1, 4},    {"B-R", 4, 4},   {"B-S", 4, 2},
    {"B-T", 3, 16},  {"B-U", 4, 1},   {"B-V", 6, 16},   {"B-W", 8, 32},  {"B-X", 8, 64},
    {"B-g", 4, 8},   {"B-h", 2, 8},   {"B-i", 2, 4},    {"B-j", 3, 4},   {"B-k", 3, 32},
    {"B-m", 3, 64},  {"B-n", 3, 128}, {"B-v", 8, 128},  {"B-x", 3, 8},   {"B-z", 6, 32},
    {"C-P", 0, 16},  {"C-R", 1, 16},  {"C-S", 0, 32},   {"C-T", 1, 32},  {"C-U", 1, 64},
    {"C-V", 0, 64},  {"C-W", 1, 128}, {"C-X", 2, 128},  {"C-Y", 6, 1},   {"C-Z", 6, 2},
    {"C-a", 6, 4},   {"C-b", 8, 4},   {"C-m", 2, 16},   {"C-n", 4, 16},  {"C-p", 2, 32},
    {"C-q", 4, 32},  {"C-r", 4, 64},  {"C-s", 4, 128},  {"C-t", 0, 128}, {"C-u", 6, 8},
    {"C-v", 6, 64},  {"C-EE", 2, 64}};
// The inputs of the D connector follow them, bit by bit.
constexpr int kFirstDInputBit = 9 * 8;
constexpr const char* kNemaDInputs[] = {
    "D-A", "D-B", "D-C", "D-D", "D-E", "D-F", "D-G", "D-H", "D-J", "D-K", "D-L", "D-M",
    "D-N", "D-P", "D-R", "D-S", "D-T", "D-U", "D-V", "D-W", "D-X", "D-Y", "D-Z", "D-a",
    "D-b", "D-c", "D-d", "D-e", "D-f", "D-g", "D-h", "D-i", "D-j", "D-k", "D-m", "D-n",
    "D-p", "D-q", "D-r", "D-s", "D-t", "D-u", "D-v", "D-w", "D-x", "D-y"};
constexpr ListedPin kNemaOutputs[] = {
    {"A-D", 0, 1},    {"A-E", 3, 1},     {"A-F", 0, 2},    {"A-G", 3, 2},     {"A-H", 4, 2},
    {"A-J", 5, 2},    {"A-X", 10, 64},   {"A-Y", 11, 4},   {"A-Z", 1, 1},     {"A-a", 4, 1},
    {"A-b", 1, 2},    {"A-c", 2, 2},     {"A-d", 6, 2},    {"A-e", 8, 2},     {"A-r", 11, 2},
    {"A-s", 2, 1},    {"A-t", 5, 1},     {"A-u", 6, 1},    {"A-CC", 11, 1},   {"A-DD", 8, 1},
    {"B-A", 7, 1},    {"B-C", 7, 2},     {"B-D", 2, 4},    {"B-E", 1, 4},     {"B-F", 0, 4},
    {"B-G", 0, 8},    {"B-H", 4, 8},     {"B-J", 3, 8},    {"B-K", 6, 8},     {"B-Y", 5, 4},
    {"B-Z", 4, 4},    {"B-a", 3, 4},     {"B-b", 2, 8},    {"B-c", 1, 8},     {"B-d", 5, 8},
    {"B-e", 8, 8},    {"B-f", 7, 8},     {"B-p", 9, 2},    {"B-q", 9, 4},     {"B-r", 6, 4},
    {"B-s", 8, 4},    {"B-t", 7, 4},     {"B-u", 10, 32},  {"B-w", 10, 8},    {"B-AA", 9, 1},
    {"B-BB", 9, 16},  {"B-CC", 9, 32},   {"B-DD", 10, 4},  {"B-EE", 10, 16},  {"B-FF", 10, 1},
    {"B-GG", 9, 8},   {"B-HH", 10, 2},   {"C-A", 11, 8},   {"C-B", 11, 16},   {"C-C", 3, 128},
    {"C-D", 0, 128},  {"C-E", 1, 64},    {"C-F", 0, 64},   {"C-G", 0, 32},    {"C-H", 0, 16},
    {"C-J", 1, 16},   {"C-K", 4, 16},    {"C-L", 3, 16},   {"C-M", 7, 16},    {"C-N", 8, 16},
    {"C-c", 11, 32},  {"C-d", 5, 128},   {"C-e", 1, 128},  {"C-f", 2, 64},    {"C-g", 2, 32},
    {"C-h", 1, 32},   {"C-i", 2, 16},    {"C-j", 5, 16},   {"C-k", 6, 16},    {"C-w", 4, 128},
    {"C-x", 2, 128},  {"C-y", 3, 64},    {"C-z", 3, 32},   {"C-AA", 4, 32},   {"C-BB", 6, 32},
    {"C-CC", 8, 32},  {"C-DD", 7, 32},   {"C-FF", 6, 128}, {"C-GG", 8, 128},  {"C-HH", 7, 128},
    {"C-JJ", 5, 64},  {"C-KK", 4, 64},   {"C-LL", 5, 32},  {"C-MM", 6, 64},   {"C-NN", 8, 64},
    {"C-PP", 7, 64},  {"D-LL", 10, 128}, {"D-z", 11, 64},  {"D-AA", 11, 128}, {"D-BB", 12, 1},
    {"D-CC", 12, 2},  {"D-DD", 12, 4},   {"D-EE", 12, 8},  {"D-FF", 12, 16},  {"D-GG", 12, 32},
    {"D-HH", 12, 64}, {"D-JJ", 12, 128}};

// Function numbers
constexpr int Detector(int number) {
    return number;
}
constexpr int Ped(int number) {
    return kDetectorFunctions + number;
}
constexpr int Red(int channel) {
    return channel;
}
constexpr int Yellow(int channel) {
    return kLampsOfAColour + channel;
}
constexpr int Green(int channel) {
    return 2 * kLampsOfAColour + channel;
}

struct Assignment {
    const char* pin;
    int function;
};
constexpr Assignment kDefault170Inputs[] = {
    {"1-1", Detector(3)},  {"1-2", Detector(21)}, {"1-3", Detector(11)}, {"1-4", Detector(31)},
    {"1-5", Detector(4)},  {"1-6", Detector(22)}, {"1-7", Detector(12)}, {"1-8", Detector(32)},
    {"2-1", Detector(7)},  {"2-2", Detector(25)}, {"2-3", Detector(15)}, {"2-4", Detector(35)},
    {"3-1", Detector(19)}, {"3-2", Detector(1)},  {"3-3", Detector(29)}, {"3-4", Detector(9)},
    {"3-5", Detector(37)}, {"3-6", Detector(17)}, {"3-7", Detector(38)}, {"3-8", Detector(18)},
    {"4-5", Detector(5)},  {"4-6", Detector(23)}, {"4-7", Detector(13)}, {"4-8", Detector(33)},
    {"5-1", Ped(2)},       {"5-2", Ped(6)},       {"5-3", Ped(4)},       {"5-4", Ped(8)},
    {"6-2", Detector(6)},  {"6-3", Detector(24)}, {"6-4", Detector(14)}, {"6-5", Detector(34)}};
constexpr Assignment kDefault170Outputs[] = {
    {"1-1", Red(14)},    {"1-2", Green(14)},  {"1-3", Red(4)},     {"1-4", Yellow(4)},
    {"1-5", Green(4)},   {"1-6", Red(3)},     {"1-7", Yellow(3)},  {"1-8", Green(3)},
    {"2-1", Red(13)},    {"2-2", Green(13)},  {"2-3", Red(2)},     {"2-4", Yellow(2)},
    {"2-5", Green(2)},   {"2-6", Red(1)},     {"2-7", Yellow(1)},  {"2-8", Green(1)},
    {"3-1", Red(16)},    {"3-2", Green(16)},  {"3-3", Red(8)},     {"3-4", Yellow(8)},
    {"3-5", Green(8)},   {"3-6", Red(7)},     {"3-7", Yellow(7)},  {"3-8", Green(7)},
    {"4-1", Red(15)},    {"4-2", Green(15)},  {"4-3", Red(6)},     {"4-4", Yellow(6)},
    {"4-5", Green(6)},   {"4-6", Red(5)},     {"4-7", Yellow(5)},  {"4-8", Green(5)},
    {"5-1", Yellow(13)}, {"5-2", Yellow(15)}, {"5-3", Yellow(14)}, {"5-4", Yellow(16)},
    {"6-3", Red(12)},    {"6-4", Yellow(12)}, {"6-5", Green(12)},  {"6-6", Red(11)},
    {"6-7", Yellow(11)}, {"6-8", Green(11)},  {"7-3", Red(10)},    {"7-4", Yellow(10)},
    {"7-5", Green(10)},  {"7-6", Red(9)},     {"7-7", Yellow(9)},  {"7-8", Green(9)}};
constexpr Assignment kDefaultNemaInputs[] = {
    {"A-K", Detector(2)},  {"A-L", Ped(2)},       {"A-f", Detector(1)},  {"B-L", Detector(4)},
    {"B-M", Ped(4)},       {"B-N", Detector(3)},  {"C-P", Detector(5)},  {"C-S", Detector(6)},
    {"C-T", Ped(6)},       {"C-V", Detector(7)},  {"C-W", Ped(8)},       {"C-t", Detector(8)},
    {"D-A", Detector(9)},  {"D-B", Detector(10)}, {"D-C", Detector(11)}, {"D-D", Detector(12)},
    {"D-E", Detector(13)}, {"D-F", Detector(14)}, {"D-G", Detector(15)}, {"D-H", Detector(16)},
    {"D-J", Detector(17)}, {"D-K", Detector(18)}, {"D-L", Detector(19)}, {"D-M", Detector(20)},
    {"D-N", Detector(21)}, {"D-P", Detector(22)}, {"D-R", Detector(23)}, {"D-S", Detector(24)}};
constexpr Assignment kDefaultNemaOutputs[] = {
    {"A-D", Red(1)},     {"A-F", Red(2)},      {"A-G", Red(13)},     {"A-H", Yellow(13)},
    {"A-J", Green(13)},  {"A-Z", Yellow(1)},   {"A-b", Yellow(2)},   {"A-c", Green(2)},
    {"A-s", Green(1)},   {"B-D", Green(3)},    {"B-E", Yellow(3)},   {"B-F", Red(3)},
    {"B-G", Red(4)},     {"B-H", Yellow(14)},  {"B-J", Red(14)},     {"B-b", Green(4)},
    {"B-c", Yellow(4)},  {"B-d", Green(14)},   {"B-p", Yellow(9)},   {"B-q", Red(9)},
    {"B-u", Red(12)},    {"B-w", Green(12)},   {"B-AA", Green(9)},   {"B-BB", Yellow(10)},
    {"B-CC", Red(10)},   {"B-DD", Red(11)},    {"B-EE", Yellow(12)}, {"B-FF", Green(11)},
    {"B-GG", Green(10)}, {"B-HH", Yellow(11)}, {"C-C", Red(16)},     {"C-D", Red(8)},
    {"C-E", Yellow(7)},  {"C-F", Red(7)},      {"C-G", Red(6)},      {"C-H", Red(5)},
    {"C-J", Yellow(5)},  {"C-d", Green(16)},   {"C-e", Yellow(8)},   {"C-f", Green(7)},
    {"C-g", Green(6)},   {"C-h", Yellow(6)},   {"C-i", Green(5)},    {"C-w", Yellow(16)},
    {"C-x", Green(8)},   {"C-z", Red(15)},     {"C-AA", Yellow(15)}, {"C-LL", Green(15)}};

void AssignDefaults(IoMapFile& maps, int type, Side side, std::span<const Assignment> assignments) {
    const std::vector<Pin> pins = Pins(type, side);
    for (size_t pin = 0; pin < pins.size(); ++pin) {
        Le16& function = Entries(maps[type][0], side)[pin].function;
        if (const auto listed = std::ranges::find(assignments, pins[pin].name, &Assignment::pin);
            listed != assignments.end())
            function = uint16_t(listed->function);
        else if (type == kType170) // the other type keeps what the file holds
            function = 0;
    }
}

void FillDerivedBits(MapEntries& entries, Side side, const std::vector<Pin>& pins) {
    for (size_t pin = 0; pin < pins.size(); ++pin) entries[pin].pinBit = pins[pin].bit;
    for (MapEntry& entry : entries)
        if (entry.function >= 1 && entry.function <= FunctionCount(side))
            entry.functionBit = side == Side::Inputs ? InputFunctionBit(entry.function)
                                                     : OutputFunctionBit(entry.function);
}

} // namespace

std::vector<Pin> Pins(int type, Side side) {
    std::vector<Pin> pins;
    const auto add = [&pins](std::span<const ListedPin> listed) {
        for (const ListedPin& pin : listed) pins.push_back({pin.name, {pin.byte, pin.mask}});
    };
    if (type == kType170) {
        for (int bit = 0; bit < 64; ++bit)
            pins.push_back({std::to_string(bit / 8 + 1) + "-" + std::to_string(bit % 8 + 1),
                            BitPlace::Plain(bit)});
    } else if (side == Side::Inputs) {
        add(kNemaInputs);
        for (int bit = kFirstDInputBit; const char* name : kNemaDInputs)
            pins.push_back({name, BitPlace::Plain(bit++)});
    } else {
        add(kNemaOutputs);
    }
    return pins;
}

std::string FunctionName(Side side, int function) {
    if (function == 0) return "";
    if (function > FunctionCount(side)) return std::to_string(function);
    constexpr const char* kColours[] = {"Red", "Yellow", "Green"};
    char name[32];
    if (side == Side::Outputs)
        std::snprintf(name, sizeof name, "%s %2d", kColours[(function - 1) / kLampsOfAColour],
                      (function - 1) % kLampsOfAColour + 1);
    else if (function <= kDetectorFunctions)
        std::snprintf(name, sizeof name, "Detector %2d", function);
    else
        std::snprintf(name, sizeof name, "Ped %d", function - kDetectorFunctions);
    return name;
}

std::string Description(const IoMap& map) {
    return {map.description, strnlen(map.description, IoMap::kLongestDescription)};
}

void SetDescription(IoMap& map, std::string_view text) {
    std::ranges::fill(map.description, 0);
    text.copy(map.description, IoMap::kLongestDescription);
}

void WriteDefaultMaps(IoMapFile& maps) {
    SetDescription(maps[kType170][0], "2070/ATC-2A 170 Default (TEES)");
    AssignDefaults(maps, kType170, Side::Inputs, kDefault170Inputs);
    AssignDefaults(maps, kType170, Side::Outputs, kDefault170Outputs);
    SetDescription(maps[kTypeNema][0], "2070/ATC-8 NEMA Default (TEES)");
    AssignDefaults(maps, kTypeNema, Side::Inputs, kDefaultNemaInputs);
    AssignDefaults(maps, kTypeNema, Side::Outputs, kDefaultNemaOutputs);
}

void FillDerivedBits(IoMapFile& maps) {
    for (int type = 0; type < kMappedTypes; ++type)
        for (const Side side : {Side::Inputs, Side::Outputs}) {
            const std::vector<Pin> pins = Pins(type, side);
            for (IoMap& map : maps[type]) FillDerivedBits(Entries(map, side), side, pins);
        }
}

} // namespace vantor
