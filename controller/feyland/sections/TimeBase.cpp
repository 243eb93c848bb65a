#include "sections/Sections.h"
#include "sections/TrafficResponsive.h"

namespace feyland {
namespace {

uint8_t FMSdayPlanEvent(Station& s, unsigned dayPlan) {
    TimeBaseStatus& timeBase = s.work.sections.timeBase;
    const auto choice =
        EventInForce(s.db.dayPlanSetup, s.db.dayPlanLink, dayPlan, s.frame.clock.clockBcd);
    if (!choice) return 0;
    timeBase.dayPlanEvent = choice->eventIndex;
    timeBase.currentEventMinute = choice->minuteOfDay;
    return choice->action;
}

bool Covers(const ActionTask& task, int section) {
    return task.sectionMask[1] >> section & 1;
}

int LoggedCycleLength(Station& s, int section, int pattern, const char* format) {
    const int cycle = CycleLengthOf(s, section, pattern);
    if (pattern >= 1 && pattern <= kPatterns) s.SyslogSend(kLogInfo, format, cycle);
    return cycle;
}

// Traffic may ask for a longer cycle than the time base's, never for a shorter one.
bool AlgorithmTakesOver(Station& s, int section, const ActionTask& task) {
    SectionStatus& status = s.work.sections.status[section];
    if (s.db.algorithm[section].sectionAlgorithm <= kNoAlgorithm) return false;
    const int algorithmCycle =
        LoggedCycleLength(s, section, status.algorithmPattern, "<%d>Algorithm cycle length is %d");
    const int timebaseCycle =
        LoggedCycleLength(s, section, status.timebasePattern, "<%d>Timebase cycle length is %d");
    if (algorithmCycle <= timebaseCycle) return false;
    status.timebasePatternState = status.timebasePattern ? kAlgorithmReplaces : kNoTimebase;
    if (status.timebaseSpecFunct && task.actionSpecFuncEnable)
        status.timebaseSpecFunctState = kAlgorithmReplaces;
    s.SyslogSend(kLogInfo, "<%d>Algorithm running");
    return true;
}

} // namespace

uint8_t FMStimebaseAction(Station& s) {
    TimeBaseStatus& timeBase = s.work.sections.timeBase;
    timeBase.search.Start();
    timeBase.search.ScheduleSearchSlice(s.db.scheduleSetup, s.frame.clock.clockBcd,
                                        kScheduleEntries);
    return timeBase.search.scheduleFound ? FMSdayPlanEvent(s, timeBase.search.activeDayPlanIndex)
                                         : 0;
}

void FMStimebaseApply(Station& s, int section, uint8_t action) {
    SectionStatus& status = s.work.sections.status[section];
    std::span<const ActionTask> tasks;
    if (action >= 1 && action <= kActions) tasks = s.db.actionTable[action - 1];
    uint8_t pattern = 0;
    bool specFunctSet = false;
    for (const ActionTask& task :
         tasks | std::views::reverse) { // so that the first task has the last word
        if (!Covers(task, section)) continue;
        s.work.sections.control[section].adaptiveMode = task.adaptiveActionEnable;
        const bool setsPattern = task.actionEnable >= kEnabled,
                   setsSpecFunct = task.actionSpecFuncEnable >= kEnabled;
        status.timebasePattern = pattern = setsPattern ? task.actionOperation : 0;
        if (setsPattern) s.SyslogSend(kLogInfo, "<%d>Timebase pattern is %d", pattern);
        specFunctSet |= setsSpecFunct;
        if (AlgorithmTakesOver(s, section, task)) return;
        status.timebasePatternState = pattern ? kTimebaseInEffect : kNoTimebase;
        status.timebaseSpecFunct = setsSpecFunct ? task.actionSpecFunct : 0;
        status.timebaseSpecFunctState = specFunctSet ? kTimebaseInEffect : kNoTimebase;
    }
    if (pattern == 0) status.timebasePatternState = kNoTimebase, status.timebasePattern = 0;
    if (!specFunctSet) status.timebaseSpecFunctState = kNoTimebase, status.timebaseSpecFunct = 0;
}

bool FMStimebaseEventChanged(Station& s) {
    TimeBaseStatus& timeBase = s.work.sections.timeBase;
    return std::exchange(timeBase.lastEventMinute, timeBase.currentEventMinute) !=
           timeBase.currentEventMinute;
}

} // namespace feyland
