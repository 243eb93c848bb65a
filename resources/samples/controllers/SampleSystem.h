#pragma once
#include <cstdint>

// What the field station and the two controllers of "vc.xml" must agree on.
constexpr uint8_t kSamplePeriod = 60; // seconds
constexpr uint8_t kMainStreetDetectors[] = {2, 6};

struct Pattern {
    uint8_t cycle, splits[8], offsets[2]; // an offset for each controller
};
constexpr Pattern kSamplePatterns[] = {{90, {14, 32, 14, 30, 16, 30, 15, 29}, {0, 21}},
                                       {110, {15, 50, 14, 31, 17, 48, 15, 30}, {0, 24}}};
