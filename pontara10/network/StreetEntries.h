#pragma once
#include <span>

class TCApproach;

// The length and travel time that were entered for a street, in one direction.

// The last part has what was entered for all of them together. They share it as the map divides the
// street; what another part has of its own stays.
void DivideEntries(std::span<TCApproach* const> parts);

// The second of two parts becomes the whole street.
void AddUpEntries(TCApproach& first, TCApproach& second);
