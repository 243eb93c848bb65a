#pragma once
#include <functional>

// Runs the numbered pieces of a job on this thread and on those of the program's pool that are
// free, and returns when all are done. What a piece throws is thrown here.
void InParallel(int pieces, std::function<void(int)> piece);

// The same for many small steps, such as reading each node of a network.
void ForNumbersInParallel(int first, int last, const std::function<void(int)>& action);
