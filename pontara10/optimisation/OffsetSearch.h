#pragma once
#include <cstdint>
#include <functional>
#include <limits>

class IProgress;

constexpr int64_t kNotMeasured = std::numeric_limits<int64_t>::max();

struct OffsetChoice {
    int offset = 0; // tenths of a second
    int64_t delay = kNotMeasured;
};

// The offset with the least delay, found without trying all: every 8 s, then every 4 s beside the
// three best, then every 2 s or every second beside the best of those, as far as the step allows.
// Times are tenths; offsets lie below 360 s. After a cancel it answers the best so far.
OffsetChoice FindMinDelayOffset(int cycle, int step,
                                const std::function<int64_t(int offset)>& measure,
                                IProgress& progress);
