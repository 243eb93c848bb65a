#pragma once
#include "FirmwareClock.h"
#include <optional>

// Which day plan applies today, and which of its events is in force.
namespace firmware {

// What a time-base task does at its next turn; it keeps this in its task record's parameter.
enum TimeBaseStep : uint8_t {
    kTimeBaseIdle = 0,
    kLookUpEvent = 1,
    kStartSearch = 2,
    kSearching = 3
};

// The entry that names the fewest months wins, then the fewest days of the week, then the fewest
// dates, then the first. Plain data, so that a search can be spread over turns.
struct ScheduleSearch {
    uint8_t scheduleScanIndex, scheduleFound;
    uint8_t scheduleEntryIndex, activeDayPlanIndex; // from 0; the plan is 255 while none is found
    uint8_t bestMonthCount, bestDayCount, bestDateCount;

    void Start() {
        scheduleScanIndex = scheduleFound = 0;
        activeDayPlanIndex = bestMonthCount = bestDayCount = bestDateCount = 255;
    }
    // true: the end was passed
    bool ScheduleSearchSlice(std::span<const ScheduleRecord> schedule, const BcdTime& today,
                             int entries);
};

struct DayPlanChoice {
    uint8_t eventIndex, action;
    uint16_t minuteOfDay; // when it began
};

// The latest event up to now of a plan (from 0) and of the one that it links to (from 1).
std::optional<DayPlanChoice> EventInForce(std::span<const DayPlan> plans, ConstBytes links,
                                          unsigned plan, const BcdTime& now);

} // namespace firmware
