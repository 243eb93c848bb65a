#include "sections/Sections.h"

namespace feyland {
namespace {

constexpr unsigned kClassPeriods[] = {0,    1,    60,  30,    20,    15,    3600,
                                      1800, 1200, 900, 86400, 43200, 28800, 21600};
constexpr unsigned kMinuteClass = 2;

// Whether a second that lies `phase` behind a multiple of the period has come since the one seen
// before. After a start, or when the clock was put back, only the present second counts.
bool Reached(const TimeKeeping& time, uint32_t period, uint32_t phase) {
    const bool ranOn = time.secondBefore != 0 && time.secondBefore < time.lastSecond;
    const uint32_t sinceThen = uint32_t((uint64_t(time.lastSecond) + period - phase) % period);
    return sinceThen < (ranOn ? time.lastSecond - time.secondBefore : 1);
}

} // namespace

void FMSclockSeconds(Station& s) {
    s.work.sections.time.stationSeconds = s.frame.clock.localSeconds;
}

bool FMSdueFlags(Station& s) {
    TimeKeeping& time = s.work.sections.time;
    Clear(time.dueFlags);
    if (time.stationSeconds == time.lastSecond) return false;
    time.secondBefore = std::exchange(time.lastSecond, time.stationSeconds);
    time.secondOfDay = time.stationSeconds % kSecondsOfDay;
    time.minuteOfDay = time.secondOfDay / 60;
    for (size_t frequencyClass = 1; frequencyClass < std::size(kClassPeriods); ++frequencyClass)
        time.dueFlags[frequencyClass] = Reached(time, kClassPeriods[frequencyClass], 0);
    return true;
}

bool ClassIsDue(const Station& s, unsigned frequencyClass) {
    return PeriodOfClass(frequencyClass) && s.work.sections.time.dueFlags[frequencyClass];
}

bool FMSminuteDue(const Station& s) {
    return ClassIsDue(s, kMinuteClass);
}

unsigned PeriodOfClass(unsigned frequencyClass) {
    return frequencyClass < std::size(kClassPeriods) ? kClassPeriods[frequencyClass] : 0;
}

bool SecondOfDayReached(const Station& s, uint32_t secondOfDay) {
    return secondOfDay < kSecondsOfDay && Reached(s.work.sections.time, kSecondsOfDay, secondOfDay);
}

} // namespace feyland
