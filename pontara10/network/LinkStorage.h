#pragma once

class TCNode;

// How much of the link from a signal to the next one the vehicles of one cycle fill, in its fullest
// lane group of both directions: 1 is all of it. 0 where no signal follows.
double LinkStorageRatio(const TCNode& signal, int approach);
