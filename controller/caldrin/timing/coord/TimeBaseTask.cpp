#include "host/Routines.h"

namespace caldrin {

constexpr int kEntriesATurn = 10;

static void SelectDayPlanEvent(Controller& c) {
    TimeBaseState& schedule = c.work.timeBase;
    const auto event =
        EventInForce(c.db.dayPlan, c.db.dayPlanLink, schedule.search.activeDayPlanIndex,
                     c.work.frame.clock.clockBcd);
    schedule.eventFound = event.has_value();
    if (event) schedule.activeEventIndex = event->eventIndex;
    const uint8_t number = schedule.activeActionNumber = event ? event->action : 0;
    const bool valid = number >= 1 && number <= std::size(c.db.action);
    const TimeBaseAction action = valid ? c.db.action[number - 1] : TimeBaseAction{};
    schedule.timeBasePattern = action.timebaseAscPattern;
    schedule.timeBaseAuxFunctions = action.timebaseAscAuxillaryFunction;
    schedule.timeBaseSpecialFunctions = action.timebaseAscSpecialFunction;
    if (valid && std::exchange(schedule.previousActionNumber, number) != number)
        c.work.plan.tbPatternOverride = 0; // it lasts one action
}

// A new day searches the schedule, a few entries a turn; a new minute only looks up the event.
void TimeBaseTask(Controller& c) {
    TimeBaseState& schedule = c.work.timeBase;
    schedule.activeDayPlanNumber =
        schedule.search.scheduleFound ? schedule.search.activeDayPlanIndex + 1 : 0;
    if (schedule.timeBaseSuspended) return;
    uint8_t& step = c.tasks.Current().parameter;
    if (step == kStartSearch) {
        schedule.search.Start();
        step = kSearching;
    } else if (step == kSearching) {
        if (schedule.search.ScheduleSearchSlice(c.db.schedule, c.work.frame.clock.clockBcd,
                                                kEntriesATurn))
            step = schedule.search.scheduleFound ? kLookUpEvent : kTimeBaseIdle;
        if (step == kTimeBaseIdle) schedule.eventFound = 0;
    } else if (std::exchange(step, kTimeBaseIdle) == kLookUpEvent) {
        SelectDayPlanEvent(c);
    }
    step == kTimeBaseIdle ? c.tasks.Finish() : c.tasks.TaskComplete();
}

} // namespace caldrin
