#include "sections/Sections.h"
#include "sections/TrafficResponsive.h"

namespace feyland {
namespace {

constexpr uint32_t kMismatchesLogged = 5; // in a row

bool MismatchIsLogged(uint32_t& logs) {
    return logs < kMismatchesLogged && ++logs;
}

void SumUpAlarms(Station& s, int intersection) {
    IntersectionStatus& status = s.work.sections.intersection[intersection];
    status.almStat = uint8_t((status.unitAlarmStatus2 >= 32) + status.unitAlarmStatus1 / 64);
    if (status.almStat)
        s.SyslogSend(kLogNotice, "<%d>Intersection %02d almStat is %02x", intersection + 1,
                     status.almStat);
}

// Silent for the fail time it is off-line and left alone; after as long again it gets one more
// poll.
void WatchSilence(Station& s, int intersection, int section) {
    IntersectionStatus& status = s.work.sections.intersection[intersection];
    int32_t& silence = s.work.sections.counters[intersection].silenceSeconds;
    const int failTime = s.db.controlMode[section].intersectionFailTime;
    const int step =
        int(PeriodOfClass(s.db.commandSetup[section][kDetectorSlot - 1].commandFrequency));
    if (silence >= failTime) {
        if (status.commStatus == kResponded || status.commStatus == kRequestOutstanding)
            s.SyslogSend(kLogNotice, "<%d>Intersection %02d off-line", intersection + 1);
        ResetIntersectionStatus(status, kNoResponse);
        MissSensorSamples(s, intersection);
    }
    if (silence >= 2 * failTime) {
        silence = failTime - step;
        s.SyslogSend(kLogInfo, "<%d>Trying to recover intersection %02d", intersection + 1);
    } else {
        status.commStatus = kNoResponse;
        silence += step;
    }
}

} // namespace

bool FMScheckPattern(Station& s, int section, uint8_t pattern) {
    int matching = 0, bad = 0;
    for (const int intersection : MembersOf(s, section)) {
        const uint8_t reported = s.work.sections.intersection[intersection].localPattern;
        uint32_t& logs = s.work.sections.counters[intersection].badPatternLogs;
        if (reported == pattern) {
            ++matching;
            logs = 0;
            s.SyslogSend(kLogInfo, "<%d>Intersection %02d pattern match (ssm %d == ssl %d)",
                         intersection + 1, pattern, reported);
        } else {
            ++bad;
            if (MismatchIsLogged(logs))
                s.SyslogSend(kLogNotice, "<%d>Intersection %02d bad pattern (ssm %d, ssl %d)",
                             intersection + 1, pattern, reported);
        }
        SumUpAlarms(s, intersection);
    }
    s.work.sections.status[section].badPatternCount = uint8_t(bad);
    return matching < s.db.controlMode[section].minIntersectionsActive;
}

bool FMScheckSpecFunct(Station& s, int section, uint8_t specFunct) {
    int matching = 0;
    for (const int intersection : MembersOf(s, section)) {
        const uint8_t reported = s.work.sections.intersection[intersection].localSpecFunct;
        uint32_t& logs = s.work.sections.counters[intersection].badSpecFunctLogs;
        if (reported == specFunct) {
            ++matching;
            logs = 0;
        } else if (MismatchIsLogged(logs)) {
            s.SyslogSend(kLogNotice, "<%d>Intersection %02d bad SF (ssm %08x, ssl %08x)",
                         intersection + 1, specFunct, reported);
        }
    }
    return matching < s.db.controlMode[section].minIntersectionsActive;
}

void ResetIntersectionStatus(IntersectionStatus& status, CommStatus commStatus) {
    status = {.unitControlStatus = kControlBackup, .commStatus = commStatus};
}

void FMSclearUnassigned(Station& s) {
    for (const int intersection : MembersOf(s, kNoSection))
        ResetIntersectionStatus(s.work.sections.intersection[intersection], kNotAttempted);
}

void FMSofflineCheck(Station& s) {
    for (int intersection = 0; intersection < kIntersections; ++intersection) {
        if (const int section = SectionOf(s, intersection); section != kNoSection) {
            WatchSilence(s, intersection, section);
            continue;
        }
        s.work.sections.intersection[intersection].commStatus = kNotAttempted;
        IntersectionCounters& counters = s.work.sections.counters[intersection];
        counters.silenceSeconds = counters.badPatternLogs = counters.badSpecFunctLogs = 0;
    }
}

} // namespace feyland
