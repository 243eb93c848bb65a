#pragma once
#include <cstdint>

namespace caldrin {

// A timer's reload: how many ticks pass between two steps of its count.
constexpr uint8_t kInTenths = 0, kAtHalfSpeed = 1, kInSeconds = 9;

struct IntervalTimer {
    uint8_t prescaler, count;

    void Start(uint8_t reload, uint8_t from = 0) { *this = {reload, from}; }
    void CountUp(uint8_t limit, uint8_t reload) {
        if (count < limit && StepIsDue(prescaler, reload)) ++count;
    }
    void CountDown(uint8_t reload) {
        if (count > 0 && StepIsDue(prescaler, reload)) --count;
    }

    static bool StepIsDue(uint8_t& prescaler, uint8_t reload) {
        const bool due = prescaler == 0;
        prescaler = due ? reload : prescaler - 1;
        return due;
    }
};

} // namespace caldrin
