#pragma once
#include <atomic>
#include <cstdint>

namespace tessel {

// Keeps a simulation's steps at least a tenth of a second apart. Times are milliseconds and wrap
// round.
class PacingClock {
public:
    void Restart() { last = UINT32_MAX; }

    bool IsDue(uint32_t now) {
        if (now >= last && now <= last + 100) return false;
        last = now;
        return true;
    }

private:
    std::atomic<uint32_t> last = 0;
};

} // namespace tessel
