#pragma once
#include <cstdint>

namespace quillon {

// The one generator of a run. Recorded runs are repeated from their seed, so its sequence and the
// order of all draws are fixed.
class SimRandom {
public:
    void Seed(uint32_t seed) { mSeed = seed; }
    int Random(int count) { // 0 to count - 1
        mSeed = mSeed * 134775813u + 1;
        return static_cast<int>(uint64_t{mSeed} * static_cast<uint32_t>(count) >> 32);
    }
    int random3600() { return Random(3600); }
    int random36000() { return Random(36000); }

private:
    uint32_t mSeed = 0;
};

} // namespace quillon
