#pragma once
#include "ScheduleSearch.h"

namespace caldrin {

// The unit's own time-of-day schedule.
struct TimeBaseState {
    firmware::ScheduleSearch search;
    uint8_t timeBaseSuspended, activeDayPlanNumber, activeEventIndex, activeActionNumber,
        previousActionNumber, eventFound;
    uint8_t timeBasePattern, timeBaseAuxFunctions, timeBaseSpecialFunctions;
};

} // namespace caldrin
