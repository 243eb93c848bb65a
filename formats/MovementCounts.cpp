#include "MovementCounts.h"
#include <algorithm>

void TMovementCounts::Set(int approach, int movement, int64_t count, CountQuality given) {
    counts[approach][movement] = count;
    quality[approach][movement] = given;
    total += count;
    if (given != cqNone) worst = std::max(worst, given);
}

void TMovementCounts::SumUp() {
    total = 0;
    worst = cqGood;
    ForEachMovement([&](int a, int m) { Set(a, m, counts[a][m], quality[a][m]); });
}

void TMovementCounts::Add(const TMovementCounts& other) {
    ForEachMovement([&](int a, int m) {
        if (other.quality[a][m] == cqNone) return;
        counts[a][m] += other.counts[a][m];
        ++intervals[a][m];
    });
    total += other.total;
    worst = std::max(worst, other.worst);
}
