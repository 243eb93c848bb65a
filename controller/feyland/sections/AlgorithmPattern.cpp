#include "sections/Sections.h"
#include "sections/TrafficResponsive.h"

namespace feyland {
namespace {

enum ControlModeStatus : uint8_t {
    kNothingChosen,
    kByLevels,
    kByQueue = 4,
    kByOccupancy,
    kByNonArterial,
    kBySignature,
    kAdaptively
};

bool IsLevel(int level) {
    return level >= 1 && level <= kLevels;
}

struct Levels {
    int cycle, offset, split;
};

void LevelsToPattern(Station& s, int section, Levels levels) {
    SectionStatus& status = s.work.sections.status[section];
    LevelOutput chosen{};
    if (IsLevel(levels.cycle) && IsLevel(levels.offset) && IsLevel(levels.split))
        chosen =
            s.db.levelsToOutput[section][levels.cycle - 1][levels.offset - 1][levels.split - 1];
    const uint8_t algorithm = s.db.algorithm[section].sectionAlgorithm;
    if (algorithm == kThresholdAlgorithm) {
        status.algorithmPattern = chosen.pattern;
        status.algorithmSpecFunct = chosen.specFunct;
    }
    s.SyslogSend(kLogNotice, "<%d>Algorithm Pattern  = %d, sf = %x", chosen.pattern,
                 chosen.specFunct);
    uint8_t& sent = s.work.sections.control[section].sentAlgorithmPattern;
    if (algorithm == kAdaptiveAlgorithm &&
        std::exchange(sent, status.algorithmPattern) != status.algorithmPattern)
        FMStriggerCommand(s, section, kAdaptiveCommandSlot);
}

bool PeriodIsOver(Station& s, int section) {
    SectionControl& control = s.work.sections.control[section];
    const uint16_t ownPeriod = s.db.algorithm[section].sectionAlgorithmPeriod;
    const uint32_t period = ownPeriod ? ownPeriod : uint16_t(s.db.ssmVolOccPeriod[section]);
    if (++control.algorithmSeconds < period && control.algorithmRequest != 1) return false;
    // before the run, which may ask for the next
    control.algorithmSeconds = control.algorithmRequest = 0;
    return true;
}

} // namespace

uint8_t SelectAlgorithmPattern(Station& s, int section) {
    const auto& level = s.work.sensors.channelOutputs[section].level;
    const struct {
        Channel channel;
        const LevelEntry* table;
        ControlModeStatus result;
    } overriding[] = {{kQueueChannel, s.db.queueLevels[section], kByQueue},
                      {kOccupancyChannel, s.db.occupancyLevels[section], kByOccupancy},
                      {kNonArterialChannel, s.db.nonArterialLevels[section], kByNonArterial}};
    for (const auto& [channel, table, result] : overriding) {
        if (!IsLevel(level[channel]) || s.db.channelInputs[section][channel].input1 == kNoGroup)
            continue;
        const LevelEntry& entry = table[level[channel] - 1];
        LevelsToPattern(
            s, section,
            {.cycle = entry.cycleLevel, .offset = entry.offsetLevel, .split = entry.splitLevel});
        return result;
    }
    if (level[kCycleChannel] == 0) {
        s.work.sections.status[section].algorithmPattern =
            s.work.sections.status[section].algorithmSpecFunct = 0;
        return kNothingChosen;
    }
    LevelsToPattern(s, section,
                    {level[kCycleChannel], std::max<int>(level[kOffsetChannel], 1),
                     std::max<int>(level[kSplitChannel], 1)});
    return kByLevels;
}

void ComputeSectionOutputs(Station& s, int section) {
    ComputeGroupOutputs(s, section);
    ComputeChannels(s, section);
    s.work.sensors.channelOutputs[section].controlModeStatus = SelectAlgorithmPattern(s, section);
}

void FMSalgorithmPeriod(Station& s) {
    for (int section = 0; section < kSections; ++section) {
        if (!MembersOf(s, section).empty() && PeriodIsOver(s, section)) {
            ComputeSectionOutputs(s, section);
            MatchSignatures(s, section);
        }
        uint8_t& shown = s.work.sensors.channelOutputs[section].controlModeStatus;
        const uint8_t algorithm = s.db.algorithm[section].sectionAlgorithm;
        if (algorithm <= kNoAlgorithm) {
            shown = kNothingChosen;
            // What an algorithm chose before it was switched off is no longer wanted.
            SectionStatus& status = s.work.sections.status[section];
            status.algorithmPattern = status.algorithmSpecFunct = 0;
        }
        if (algorithm == kSignatureAlgorithm) shown = kBySignature;
        if (algorithm == kAdaptiveAlgorithm) shown = kAdaptively;
    }
}

} // namespace feyland
