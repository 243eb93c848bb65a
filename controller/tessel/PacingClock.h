#pragma once
#include <atomic>
#include <cstdint>

namespace tessel {

// Lets a simulation do ten steps a second. A step that comes late does not delay the next, unless
// it is late by a whole one: lost time is not made up for in a rush. Times are milliseconds and
// wrap round.
class PacingClock {
public:
    void Restart() { isRunning = false; }

    bool IsDue(uint32_t now) {
        const uint32_t sinceDue = now - due;
        if (isRunning && sinceDue < kStep) return false;
        const bool onTime = isRunning && sinceDue < 2 * kStep;
        due = onTime ? due + kStep : now;
        isRunning = true;
        return true;
    }

private:
    static constexpr uint32_t kStep = 100;
    std::atomic<uint32_t> due = 0; // when the last step was
    std::atomic<bool> isRunning = false;
};

} // namespace tessel
