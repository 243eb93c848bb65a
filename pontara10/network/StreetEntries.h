#pragma once
#include <span>

class TCApproach;

// The length and travel time that were entered for a street, in one direction.

// The last part has what was entered for all of them together. They share it as the map divides the
// street; what another part has of its own stays.
void DivideEntries(std::span<TCApproach* const> parts);

// What lies between the middle of a street and one of its ends, in both directions.
struct StreetPart {
    TCApproach &toMiddle, &toEnd;
};

// Before the node in the middle goes: what leads to the ends gets what was entered for both parts.
void JoinEntries(const StreetPart& a, const StreetPart& b);

// A street from outside ends in the middle from now on: its inner part keeps what was entered for
// both.
void KeepEntriesOfBoth(const TCApproach& outer, TCApproach& inner);
