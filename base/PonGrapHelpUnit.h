#pragma once
#include "ClockTimes.h"
#include "ControlTypes.h"
#include "NumberTexts.h"
#include "Overridable.h"
#include "PhaseLists.h"
#include "Wrapping.h"

// The suite's small helpers all at once, and the few that have no subject of their own. No header
// includes this one, and nothing is added here: a new function goes with its subject.

// "#..." matches anywhere in the name
bool StreetNameMatches(std::string_view name, std::string_view pattern);
void Assert(bool condition, const std::string& message); // a line in the activity log, never an end
char DelayToLOS(double seconds);

constexpr bool IsEven(int32_t v) {
    return v % 2 == 0;
}

// Whether a block of fields in memory is no longer that of a saved copy
bool BlockDiffers(const void* start, const void* end, const void* buffer);
