#pragma once
#include "IndexedArray.h"
#include <cstdint>

enum CountQuality : uint8_t {
    cqGood,
    cqQuestionable, // with "?": used only where there is no good one
    cqBad,          // with "*": never used
    cqNone,         // nobody has counted, as "n/a" says
};

// A figure for each movement of an intersection: vehicles, or peak hour factors in percent.
struct TMovementCounts {
    // [approach][movement]
    template <typename T> using ByMovement = IndexedArray<IndexedArray<T, 1, 6>, 1, 9>;

    // once for each movement
    void Set(int approach, int movement, int64_t count, CountQuality quality = cqGood);
    void Add(const TMovementCounts& other);
    void SumUp(); // what was stored without Set

    ByMovement<int64_t> counts{};
    ByMovement<CountQuality> quality{};
    ByMovement<int32_t> intervals{}; // that a sum holds
    int64_t total = 0;
    CountQuality worst = cqGood; // but for cqNone
};

template <typename Action> void ForEachMovement(Action action) {
    for (int approach = 1; approach <= 9; ++approach)
        for (int movement = 1; movement <= 6; ++movement) action(approach, movement);
}
