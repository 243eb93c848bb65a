#pragma once
#include <vector>

class TSApproach;

// The movements that use one lane of a lane group, from left to right; its lanes are counted from 0
// at the left. A lane at the edge of its group also serves the movements beside it that have none
// of their own.
std::vector<int> ServedMovements(const TSApproach& approach, int movement, int lane);
