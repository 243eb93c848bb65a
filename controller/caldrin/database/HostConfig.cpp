#include "database/HostConfig.h"
#include "database/StartupDefaults.h"

namespace caldrin {
namespace {

constexpr std::pair<int, uint8_t PhaseRecord::*> kPhaseTimeCodes[] = {
    {301, &PhaseRecord::phaseMinimumGreen},    {302, &PhaseRecord::phaseYellowChange},
    {303, &PhaseRecord::phaseRedClear},        {304, &PhaseRecord::phasePassage},
    {305, &PhaseRecord::phaseMinimumGap},      {306, &PhaseRecord::phaseCarsBeforeReduction},
    {307, &PhaseRecord::phaseTimeToReduce},    {310, &PhaseRecord::phaseWalk},
    {311, &PhaseRecord::phasePedestrianClear},
};
constexpr uint16_t kRecallOfValue[] = {0, kMinimumRecall, kPedRecall, kMaximumRecall};
constexpr uint8_t kInhibitsMaximum = 1 << 5;

bool Within(int64_t number, int last) {
    return number >= 1 && number <= last;
}

template <class Table> Table& Writing(HostConfig::Staged<Table>& staged) {
    staged.written = true;
    return staged.table;
}

// Times start as the defaults; which phases there are and how they stand to each other is the
// host's to say.
void BeginStaging(HostConfig& config) {
    config.hostConfigPending = 1;
    for (int channel = 1; channel <= kChannels; ++channel)
        config.channels.table[channel - 1] = DefaultChannel(channel);
    std::ranges::fill(config.overlaps.table, kDefaultOverlap);
    for (int phase = 1; phase <= kPhases; ++phase) {
        PhaseRecord& record = config.phases.table[phase - 1] = DefaultPhase(phase);
        record.phaseOptions = record.phaseRing = 0;
        Clear(record.phaseConcurrency);
    }
    config.split.table = DefaultSplit();
    config.pattern.table = kDefaultPattern;
}

void StagePhaseCode(HostConfig& config, int code, int phase, int entry, uint32_t value) {
    const auto record = [&]() -> PhaseRecord& { return Writing(config.phases)[phase - 1]; };
    for (const auto& [timeCode, field] : kPhaseTimeCodes)
        if (code == timeCode) record().*field = uint8_t(value);
    if (code == 300 && value) record().phaseOptions |= kPhaseEnabled;
    if (code == 308 && Within(value, 3)) record().phaseOptions |= kRecallOfValue[value];
    if (code == 313 && value) record().phaseOptions |= kDualEntry;
    if (code == 314 && value) Writing(config.phasePrivate)[phase - 1].options |= kInhibitsMaximum;
    if (code == 315 && Within(entry, 8)) record().phaseConcurrency[entry - 1] = uint8_t(value);
}

void StageSequenceCode(HostConfig& config, int ring, int position, uint32_t phase) {
    if (!Within(ring, kRings) || !Within(position, 8) || phase > kPhases) return;
    Writing(config.sequence).sequenceData[ring - 1][position - 1] = uint8_t(phase);
    if (phase) Writing(config.phases)[phase - 1].phaseRing = uint8_t(ring);
}

void StageOverlapCode(HostConfig& config, int code, int overlap, int entry, uint8_t value) {
    if (!Within(overlap, kOverlaps) || (code != 502 && !Within(entry, 7))) return;
    OverlapRecord& record = Writing(config.overlaps)[overlap - 1];
    if (code == 502)
        record.overlapType = value;
    else if (code == 500)
        record.overlapIncludedPhases[entry - 1] = value;
    else
        record.overlapModifierPhases[entry - 1] = value;
}

void StagePatternCode(HostConfig& config, int code, int phase, uint16_t value) {
    if (code == 600)
        Writing(config.pattern) = {value, config.pattern.table.patternOffsetTime, 1, 1};
    if (code == 601) Writing(config.pattern).patternOffsetTime = value;
    if (code != 602 || !Within(phase, kPhases)) return;
    SplitEntry& split = Writing(config.split).phase[phase - 1];
    split.splitTime = value;
    if (phase == 2) split.splitCoordPhase = 1;
}

} // namespace

bool StageHostCode(HostConfig& config, int code, int index, int entry, uint32_t value) {
    const auto among = [code](int first, int last) { return code >= first && code <= last; };
    if (!among(300, 316) && !among(400, 401) && !among(500, 502) && !among(600, 602)) return false;
    if (!config.hostConfigPending) BeginStaging(config);
    if (among(300, 315) && Within(index, kPhases))
        StagePhaseCode(config, code, index, entry, value);
    if (code == 316) StageSequenceCode(config, index, entry, value);
    if (code == 400 && Within(index, kChannels))
        Writing(config.channels)[index - 1].channelControlSource = uint8_t(value);
    if (code == 401 && Within(index, kChannels))
        Writing(config.channels)[index - 1].channelControlType = uint8_t(value);
    if (among(500, 502)) StageOverlapCode(config, code, index, entry, uint8_t(value));
    if (among(600, 602)) StagePatternCode(config, code, index, uint16_t(value));
    return true;
}

bool ApplyHostConfiguration(const HostConfig& config, ControllerDatabase& db,
                            const BuiltInCommunities& communities) {
    if (!config.hostConfigPending) return false;
    ApplyStartupDefaults(db, communities);
    const auto take = [](auto& table, const auto& staged) {
        if (staged.written) Copy(table, staged.table);
    };
    take(db.channel, config.channels);
    take(db.overlap, config.overlaps);
    take(db.phase, config.phases);
    take(db.phasePrivate, config.phasePrivate);
    take(db.sequence[0], config.sequence);
    take(db.split[0], config.split);
    take(db.pattern[0], config.pattern);
    return true;
}

} // namespace caldrin
