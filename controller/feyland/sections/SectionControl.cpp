#include "database/StationDefaults.h"
#include "sections/Sections.h"
#include "sections/TrafficResponsive.h"
#include "transport/Transport.h"

namespace feyland {
namespace {

constexpr const char* kModeNames[] = {"trans",    "other",   "timebaseRevert", "algorithm",
                                      "timebase", "central", "manual",         "failed"};

// One section's turn in a second.
class SectionUpdate {
public:
    SectionUpdate(Station& s, int section)
        : s(s), section(section), settings(s.db.controlMode[section]),
          status(s.work.sections.status[section]), timers(s.work.sections.timers[section]),
          secondOfDay(s.work.sections.time.secondOfDay) {}

    void Run(uint8_t action) {
        const uint8_t mode = FMSsectionMode(action);
        const int cycle = CycleLengthOf(s, section, status.commandedPattern);
        if (FMSminuteDue(s) && cycle != 0) {
            SupervisePattern(mode);
            SuperviseSpecFunct(mode);
        } else if (FMSminuteDue(s) && timers.hasCommanded) {
            // Free, flash and local control are not supervised, but an intersection that was silent
            // when they began has to learn of them.
            FMStriggerCommand(s, section, kPatternSlot);
            FMStriggerCommand(s, section, kSpecFunctSlot);
        }
        if (settings.ssmSystemSyncControlEnable == kEnabled)
            KeepSync(cycle);
        else
            ResyncDaily();
    }

private:
    // Answers the mode to be shown for as long as the intersections follow.
    uint8_t FMSsectionMode(uint8_t action) {
        if (settings.manualOperationEnable == kEnabled) return CommandManually();
        if (settings.centralOperationEnable == kEnabled) return CommandCentrally();
        return FMSminuteDue(s) ? CommandByTimeBase(action) : status.sectionMode;
    }

    uint8_t CommandManually() {
        const uint8_t specFunct =
            settings.manualSpecFunctEnable == kEnabled ? settings.manualSpecFunct : 0;
        FMSsectionCommand(settings.manualOperation, specFunct, kModeManual);
        if (FMSminuteDue(s))
            s.SyslogSend(kLogInfo, "<%d>Operation mode section %d is 'manual'", section + 1);
        return kModeManual;
    }

    uint8_t CommandCentrally() {
        if (s.work.unit.centralContactCountdown == 0) {
            settings.centralOperationEnable = settings.centralSpecFunctEnable = kDisabled;
            return kModeTransition;
        }
        const uint8_t specFunct =
            settings.centralSpecFunctEnable == kEnabled ? settings.centralSpecFunct : 0;
        if (FMSminuteDue(s))
            s.SyslogSend(kLogInfo, "<%d>Operation mode section %d is 'central'", section + 1);
        FMSsectionCommand(settings.centralOperation, specFunct, kModeCentral);
        return kModeCentral;
    }

    uint8_t CommandByTimeBase(uint8_t action) {
        FMStimebaseApply(s, section, action);
        switch (status.timebasePatternState) {
        case kNoTimebase:
            if (status.algorithmPattern || status.algorithmSpecFunct) return CommandByAlgorithm();
            FMSsectionCommand(0, 0, kModeOther);
            return kModeOther;
        case kTimebaseInEffect:
            FMSsectionCommand(status.timebasePattern, status.timebaseSpecFunct, kModeTimebase);
            return kModeTimebaseRevert;
        case kAlgorithmReplaces: return CommandByAlgorithm();
        default:
            FMSsectionCommand(0, 0, kModeOther);
            s.SyslogSend(kLogInfo, "Operation mode is 'other'");
            return status.timebasePatternState;
        }
    }

    uint8_t CommandByAlgorithm() {
        FMSsectionCommand(status.algorithmPattern, status.algorithmSpecFunct, kModeAlgorithm);
        return status.sectionMode;
    }

    void FMSsectionCommand(uint8_t pattern, uint8_t specFunct, SectionMode mode) {
        status.sectionMode =
            timers.patternFailSeconds > settings.intersectionFailTime ? kModeFailed : mode;
        const bool newPattern = std::exchange(status.commandedPattern, pattern) != pattern;
        const bool newSpecFunct = std::exchange(status.commandedSpecFunct, specFunct) != specFunct;
        const bool newMode = std::exchange(timers.lastLoggedMode, mode) != mode;
        timers.hasCommanded |= newPattern || newSpecFunct;
        if (newPattern) {
            FMStriggerCommand(s, section, kPatternSlot);
            s.SyslogSend(kLogInfo, "<%d>Section %02d pattern %02d", section + 1, pattern);
        }
        if (newSpecFunct) {
            FMStriggerCommand(s, section, kSpecFunctSlot);
            s.SyslogSend(kLogInfo, "<%d>Section %02d SF %02x", section + 1, specFunct);
        }
        if (newMode)
            s.SyslogSend(kLogInfo, "<%d>Section %02d Mode %s", section + 1, kModeNames[mode]);
        if ((newPattern || newSpecFunct || newMode) && settings.ssmSystemSyncControlEnable)
            FMStriggerCommand(s, section, kSyncSlot);
    }

    void SupervisePattern(uint8_t mode) {
        const bool failed = FMScheckPattern(s, section, status.commandedPattern);
        FMStriggerCommand(s, section, kPatternSlot);
        timers.patternFailSeconds =
            failed ? uint16_t(std::min(timers.patternFailSeconds + 60, 0xFFFF)) : 0;
        status.sectionMode = mode;
        if (!failed) return;
        status.sectionMode =
            timers.patternFailSeconds < settings.intersectionFailTime ? kModeOther : kModeFailed;
        s.SyslogSend(kLogInfo, "<%d>Output failed for section %d, %02d:%02d", section + 1, Hour(),
                     Minute());
    }

    void SuperviseSpecFunct(uint8_t mode) {
        status.specFunctMode = mode;
        if (!FMScheckSpecFunct(s, section, status.commandedSpecFunct)) return;
        FMStriggerCommand(s, section, kSpecFunctSlot);
        status.specFunctMode = kModeFailed;
        s.SyslogSend(kLogInfo, "<%d>SF failed for section %d, %02d:%02d", section + 1, Hour(),
                     Minute());
    }

    void KeepSync(int cycle) {
        if (cycle != 0) status.cycleTimer = uint8_t((secondOfDay + s.db.reSync * 60u) % cycle);
        if (std::exchange(s.work.sections.control[section].syncRequest, 0))
            FMStriggerCommand(s, section, kSyncSlot);
    }

    void ResyncDaily() {
        status.cycleTimer = kSyncOff;
        if (!SecondOfDayReached(s, s.db.reSync * 60u)) return;
        if (s.db.sectionSetup[section].sectionAddress != 0)
            FMStriggerCommand(s, section, kSyncSlot);
        s.SyslogSend(kLogInfo, "<%d>System Re-Sync %02d:%02d", Hour(), Minute());
    }

    int Hour() const { return int(secondOfDay / 3600); }
    int Minute() const { return int(secondOfDay / 60 % 60); }

    Station& s;
    const int section;
    ControlMode& settings;
    SectionStatus& status;
    SectionTimers& timers;
    const uint32_t secondOfDay;
};

} // namespace

void FMSstartupReset(Station& s) {
    s.work.sections.time.lastSecond = 0;
    s.work.unit.minutesBehind = 0;
    s.work.exchange.requestNumber = kRequestNumberAtStart;
    s.work.exchange.sgStateRef = {};
    s.requestSocket.Close();
    FMSmsgObjectsDefault(s);
}

void ResetSectionStatus(Station& s) {
    std::ranges::fill(s.work.sections.status, SectionStatus{.timebasePatternState = kNoTimebase,
                                                            .timebaseSpecFunctState = kNoTimebase,
                                                            .sectionMode = kModeManual,
                                                            .specFunctMode = kModeManual,
                                                            .cycleTimer = kSyncOff,
                                                            .badPatternCount = 1});
    std::ranges::fill(s.work.sections.timers, SectionTimers{.lastLoggedMode = -1});
}

void FMSruntimeReset(Station& s) {
    SectionState& sections = s.work.sections;
    ResetSectionStatus(s);
    for (SectionControl& control : sections.control) control.algorithmSeconds = 0;
    for (IntersectionStatus& status : sections.intersection)
        ResetIntersectionStatus(status, kNotAttempted);
    for (IntersectionCounters& counters : sections.counters) counters.silenceSeconds = 0;
    std::ranges::fill(sections.msgDefStatus, kDefinitionInUse);
    ResetExchange(s);
    ResetRoutesAndMarks(s);
    ResetSensorSamples(s);
    Clear(s.work.sensors.groupOutputs);
    Clear(s.work.sensors.channelOutputs);
    Clear(s.work.sensors.signatureResult);
}

void FMSsectionsUpdate(Station& s, uint8_t action) {
    for (int section = 0; section < kSections; ++section) SectionUpdate(s, section).Run(action);
}

void FMSstatusSnapshot(Station& s) {
    StatusSnapshot& snapshot = s.work.sections.snapshot;
    Copy(snapshot.section, s.work.sections.status);
    std::ranges::transform(s.work.sensors.sample, snapshot.sensor, [](const SensorSample& sample) {
        return StatusSnapshot::Sensor{sample.sensorVolume, sample.sensorOccupancy,
                                      sample.sensorStatus};
    });
}

int CycleLengthOf(const Station& s, int section, int pattern) {
    return pattern >= 1 && pattern <= kPatterns ? s.db.pattern[section][pattern - 1].patternLength
                                                : 0;
}

void FMStriggerCommand(Station& s, int section, CommandSlotNumber slot) {
    if (s.db.commandSetup[section][slot - 1].commandIntersection >= kEachIntersection)
        s.work.sections.control[section].commandPending[slot - 1] = 1;
}

} // namespace feyland
