#pragma once
#include "Le.h"
#include <array>
#include <filesystem>
#include <span>

// The two files that tie a test box to a real controller; see docs/test-box.md.

// A bit of an image. One that lies outside is never set.
struct BitPlace {
    uint8_t byte, mask;

    // counted from 0
    static constexpr BitPlace Plain(int bit) { return {uint8_t(bit / 8), uint8_t(1 << bit % 8)}; }
    constexpr bool IsSetIn(std::span<const uint8_t> image) const {
        return byte < image.size() && (image[byte] & mask);
    }
    constexpr void SetIn(std::span<uint8_t> image) const {
        if (byte < image.size()) image[byte] |= mask;
    }
};

// Input functions: detectors 1 to 64, then pedestrian calls 1 to 8. Output functions: the 16 reds,
// yellows, greens.
constexpr int kDetectorFunctions = 64, kPedFunctions = 8,
              kInputFunctions = kDetectorFunctions + kPedFunctions;
constexpr int kLampsOfAColour = 16, kOutputFunctions = 3 * kLampsOfAColour;
enum class Lamp { Red, Yellow, Green };

constexpr BitPlace PedCallBit(int call) {
    return {uint8_t(call <= 4 ? 11 : 15), uint8_t(1 << (call - 1) % 4)};
}
constexpr BitPlace LampBit(int channel, Lamp lamp) {
    return BitPlace::Plain((channel - 1) / 8 * 32 + (channel - 1) % 8 * 3 + int(lamp));
}
constexpr BitPlace InputFunctionBit(int function) {
    if (function > kDetectorFunctions) return PedCallBit(function - kDetectorFunctions);
    const bool halvesSwapped = function >= 25 && function <= 40;
    return BitPlace::Plain((function - 1) ^ (halvesSwapped ? 4 : 0));
}
constexpr BitPlace OutputFunctionBit(int function) {
    return LampBit((function - 1) % kLampsOfAColour + 1, Lamp((function - 1) / kLampsOfAColour));
}

struct MapEntry {
    Le16 function; // 0: none
    BitPlace functionBit, pinBit;
};
using MapEntries = std::array<MapEntry, 192>; // in the order of the type's pins

struct IoMap {
    static constexpr int kLongestDescription = 40;

    MapEntries inputs, outputs; // of the controller
    char description[45];
    uint8_t reserved[19];
};

constexpr const char* kIoMapFileName = "CIDIOMAP";
constexpr int kMappedTypes = 2, kMapsOfAType = 11;
using IoMapFile = std::array<std::array<IoMap, kMapsOfAType>, kMappedTypes>;
static_assert(sizeof(MapEntry) == 6 && offsetof(IoMap, description) == 2304 &&
              sizeof(IoMapFile) == 52096);

// The card of an intersection's malfunction monitor.
using MmuCard = std::array<uint8_t, 18>;
std::filesystem::path CardFileName(int node);

// Both lie in the current folder. What a file lacks is zero.
bool ReadIoMapFile(IoMapFile& maps); // false when it can't be opened
MmuCard ReadMmuCard(int node);
