#include "LookupRecord.h"
#include <bit>

LookupRecord::~LookupRecord() {
    open = outer;
    for (std::size_t i = 0; outer && i < words.size(); ++i)
        outer->words[i].fetch_or(words[i].load(std::memory_order_relaxed),
                                 std::memory_order_relaxed);
}

std::vector<int16_t> LookupRecord::Numbers() const {
    std::vector<int16_t> numbers;
    for (std::size_t i = 0; i < words.size(); ++i)
        for (uint64_t left = words[i].load(std::memory_order_relaxed); left != 0; left &= left - 1)
            numbers.push_back(
                static_cast<int16_t>(i * kBits + static_cast<std::size_t>(std::countr_zero(left))));
    return numbers;
}
