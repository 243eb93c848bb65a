#include "host/Routines.h"

// The master's own time-of-day schedule, whose actions are commands for the whole system.
namespace caldrin {
namespace {

TimeBaseStep ScanSystemSchedule(SystemTimeBaseState& timeBase, const MasterDatabase& db,
                                const BcdTime& today) {
    constexpr int kEntriesATurn = 10;
    if (!timeBase.search.ScheduleSearchSlice(db.systemSchedule, today, kEntriesATurn))
        return kSearching;
    if (timeBase.search.scheduleFound) return kLookUpEvent;
    timeBase.tbEventFound = 0;
    return kTimeBaseIdle;
}

void FindSystemDayPlanEvent(SystemTimeBaseState& timeBase, const MasterDatabase& db,
                            const BcdTime& now) {
    const auto event = EventInForce(db.systemDayPlans, db.systemDayPlanLink,
                                    timeBase.search.activeDayPlanIndex, now);
    timeBase.tbEventFound = event.has_value();
    timeBase.tbEventIndex = event ? event->eventIndex : 0;
    timeBase.tbAction = event ? event->action : 0;
}

void ApplyAction(SystemTimeBaseState& timeBase, const MasterDatabase& db) {
    const uint8_t action = timeBase.tbAction;
    const SystemAction before = timeBase.currentSystemAction;
    timeBase.currentSystemAction = action >= 1 && action <= std::size(db.systemActions)
                                       ? db.systemActions[action - 1]
                                       : SystemAction{};
    const bool begins = std::exchange(timeBase.tbPrevAction, action) != action,
               isEdited = std::memcmp(&before, &timeBase.currentSystemAction, sizeof before) != 0;
    if ((begins || isEdited) && timeBase.tbEventFound) timeBase.patternRequested = kOn;
}

} // namespace

void SystemTimeBaseTask(Controller& c) {
    SystemTimeBaseState& timeBase = c.work.master.timeBase;
    const BcdTime& now = c.frame.clock.clockBcd;
    uint8_t& tbState = c.tasks.Current().parameter;
    if (tbState == kStartSearch) {
        timeBase.search.Start();
        tbState = kSearching;
    } else if (tbState == kSearching) {
        tbState = ScanSystemSchedule(timeBase, c.db.master, now);
    } else {
        FindSystemDayPlanEvent(timeBase, c.db.master, now);
        ApplyAction(timeBase, c.db.master);
        tbState = kTimeBaseIdle;
    }
    tbState == kTimeBaseIdle ? c.tasks.Finish() : c.tasks.TaskComplete();
}

} // namespace caldrin
