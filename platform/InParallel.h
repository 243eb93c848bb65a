#pragma once
#include <functional>

// Runs the numbered pieces of a job, from 0, on this thread and on helpers that are free, and
// returns when all are done. Piece 0 is always this thread's. What a piece throws is thrown here,
// the first one's if there are several; what pieces write into the activity log follows in their
// order.
//
// A piece may do the same with parts of its own. Nothing that it changes may be read by another.
void InParallel(int pieces, std::function<void(int)> piece);

// The same for many small steps, such as reading each node of a network: a piece has so many that
// they take longer than another thread needs to wake up.
void ForNumbersInParallel(int first, int last, const std::function<void(int)>& action,
                          int inOnePiece = 128);

// The same for a job of seconds behind a window: this thread only watches, and one processor stays
// free for it. `watch` is called about twenty times a second, and once when all is done. If it
// throws, pieces that have not begun are left out, and its error goes on when the others are done.
void InParallelWatched(int pieces, std::function<void(int)> piece,
                       const std::function<void()>& watch);

// How many threads would work on a job that began now: at least this one, and never all processors.
int ThreadsForLongWork();
