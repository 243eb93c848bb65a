#include "DataSum.h"

// Not linear: the changes of two values must not cancel each other out.
static uint64_t Stir(uint64_t sum, uint64_t next) {
    sum = (sum ^ next) * 0x9E3779B97F4A7C15;
    return sum ^ sum >> 32;
}

// Stored runs carry both: they must not change.
DataSum::DataSum(const void* start, const void* end) : plain(2) {
    const auto* first = static_cast<const uint8_t*>(start);
    const auto count = static_cast<const uint8_t*>(end) - first;
    // of the first byte; the last one is not shifted
    int shift = static_cast<int>((count + 14) % 15);
    for (const uint8_t* at = first; at != end; ++at) {
        plain += uint32_t{*at} << shift;
        shift = shift == 0 ? 14 : shift - 1;
        ordered = Stir(ordered, *at);
    }
}

DataSum& DataSum::operator+=(const DataSum& next) {
    plain += next.plain;
    ordered = Stir(ordered, next.ordered);
    return *this;
}
