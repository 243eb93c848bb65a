#pragma once
#include <array>
#include <cstdint>
#include <cstring>
#include <limits>
#include <random>
#include <vector>

// A copy at the worst place a foreign program may choose: at an odd address, with nothing behind
// its last byte.
template <typename Record> class BadlyPlaced {
public:
    explicit BadlyPlaced(const Record& record) : mBytes(sizeof record + 1) {
        std::memcpy(&**this, &record, sizeof record);
    }
    Record& operator*() { return reinterpret_cast<Record&>(mBytes[1]); }

private:
    std::vector<unsigned char> mBytes;
};

// Spoils a sound record as a faulty caller might: random bytes, and numbers that calculations
// stumble over.
template <typename Record> void spoil(Record& record, std::mt19937& random) {
    constexpr double infinity = std::numeric_limits<double>::infinity();
    constexpr std::array doubles = {0.0,
                                    -0.0,
                                    -1.0,
                                    -2.0,
                                    1e-300,
                                    1e300,
                                    -1e9,
                                    0.5,
                                    infinity,
                                    -infinity,
                                    std::numeric_limits<double>::quiet_NaN()};
    constexpr std::array integers = {0,
                                     1,
                                     2,
                                     3,
                                     4,
                                     8,
                                     9,
                                     10,
                                     11,
                                     100,
                                     -1,
                                     -2,
                                     1 << 30,
                                     std::numeric_limits<int>::max(),
                                     std::numeric_limits<int>::min()};
    auto* const bytes = reinterpret_cast<unsigned char*>(&record);
    const auto put = [&](const auto& value) {
        std::memcpy(bytes + random() % (sizeof record / 4 - 1) * 4, &value, sizeof value);
    };
    for (auto strikes = 1 + random() % 60; strikes > 0; --strikes) switch (random() % 4) {
        case 0: put(doubles[random() % doubles.size()]); break;
        case 1: bytes[random() % sizeof record] = static_cast<unsigned char>(random()); break;
        default: put(integers[random() % integers.size()]); break;
        }
}
