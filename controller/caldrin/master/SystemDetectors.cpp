#include "master/SystemMaster.h"

namespace caldrin {
namespace {

constexpr Oid kDetectorSamples = NemaOid("4.2.1.2.5.4.1"); // column 1 volume, 2 occupancy

enum SampleResult : uint8_t { kValid, kSubstituted, kExcluded };
enum DetectorStatusCode : uint8_t {
    kLastBadSample = 4,
    kNoSubstitute = 5,
    kOnTrial = 6,
    kSourceMissing = 7
}; // below: bad samples in a row

// The system detector whose turn it is.
class PolledDetector {
public:
    explicit PolledDetector(Controller& c)
        : c(c), state(c.work.master.responsive), index(state.pollDetectorIndex % kSystemDetectors),
          record(c.db.master.systemDetectorTable[index]), source(state.detectorSource[index]),
          status(state.detectorStatus[index]),
          set(std::min<int>(c.work.master.selection.plan.limitSet, 2)) {}

    bool PollNextSystemDetector() { // true: a request is prepared
        if (source == kSubstitutes) TakeSubstitutes();
        if (source >= kSubstitutes) return false;
        const auto [address, detector] = record.source[source];
        const LocalRecord* locals = c.db.master.localTable;
        const auto local =
            std::find_if(locals, locals + kLocals,
                         [&](const LocalRecord& l) { return address && l.address == address; }) -
            locals;
        if (local == kLocals) return GiveUp(kSourceMissing), false;
        if (c.work.master.polling.localCommState[local] == kLocalFailed) return NextSource(), false;
        if (status == kSourceMissing) status = 0;
        PrepareRequest(c, int(local), kDetectorSamples + 1 + detector);
        return true;
    }

    void Answered(uint8_t value) {
        if (!state.pollOccupancyPhase)
            state.sampleResultVolume = ProcessVolume(value);
        else if (ProcessOccupancy(value) != kValid || state.sampleResultVolume != kValid)
            CountBadSample();
        else
            status = 0;
    }

    void Failed(uint8_t& commState) {
        state.sampleResultVolume = kValid;
        if (++commState < kLocalFailed) return CountBadSample();
        commState = kLocalFailed;
        NextSource();
        status = 0;
    }

private:
    void NextSource() { source = uint8_t(std::min<int>(source + 1, kNoSource)); }
    void GiveUp(DetectorStatusCode why) { source = kNoSource, status = why; }

    void CountBadSample() {
        if (status != kLastBadSample && status != kOnTrial) return void(++status);
        NextSource();
        if (status == kLastBadSample || source == kSubstitutes) status = 0;
    }

    void TakeSubstitutes() {
        const DetectorFigures substitute = record.substitute[set];
        if (substitute.volume) ProcessVolume(substitute.volume);
        if (substitute.volume && substitute.occupancy)
            ProcessOccupancy(2 * substitute.occupancy);
        else
            GiveUp(kNoSubstitute);
    }

    SampleResult ProcessVolume(int count) {
        const int divisor = record.scale.volume * c.db.master.sampleIntervalMinutes;
        return ProcessDetectorSample(&DetectorFigures::volume, divisor ? count * 100 / divisor : 0,
                                     state.pollCycleStatus ? record.smoothing : 0);
    }
    SampleResult ProcessOccupancy(int halfPercents) {
        return ProcessDetectorSample(
            &DetectorFigures::occupancy,
            record.scale.occupancy ? halfPercents * 50 / record.scale.occupancy : 0,
            record.smoothing);
    }

    SampleResult ProcessDetectorSample(uint8_t DetectorFigures::*figure, int scaled,
                                       int oldPercent) {
        uint8_t& smoothed = state.smoothed[index].*figure;
        oldPercent = std::min(oldPercent, 100);
        smoothed =
            uint8_t((std::min(scaled, 255) * (100 - oldPercent) + smoothed * oldPercent) / 100);
        const uint8_t high = record.limits[set].high.*figure,
                      substitute = record.substitute[set].*figure;
        const bool outside =
            (state.pollCycleStatus == 2 && smoothed < record.limits[set].low.*figure) ||
            (high && smoothed > high);
        if (outside && !substitute) return kExcluded;
        if (outside) smoothed = substitute;
        if (record.group < std::size(state.groupSum)) {
            state.groupSum[record.group] += smoothed * record.weight.*figure;
            state.groupWeight[record.group] += record.weight.*figure;
        }
        return outside ? kSubstituted : kValid;
    }

    Controller& c;
    TrafficResponsiveState& state;
    const int index;
    const SystemDetectorRecord& record;
    uint8_t &source, &status;
    const int set;
};

bool PollFrom(Controller& c, int detector) { // false: the cycle is over
    TrafficResponsiveState& state = c.work.master.responsive;
    state.pollOccupancyPhase = 0;
    for (state.pollDetectorIndex = uint8_t(detector); state.pollDetectorIndex < kSystemDetectors;
         ++state.pollDetectorIndex)
        if (PolledDetector(c).PollNextSystemDetector()) return true;
    c.work.master.polling.tx = {};
    return false;
}

// A local that has just been given up is not asked for the occupancy: that would pass over the
// detector's next source too.
void NextDetectorRequest(Controller& c) {
    TrafficResponsiveState& state = c.work.master.responsive;
    const PollingState& polling = c.work.master.polling;
    const int local = polling.tx.local % kLocals,
              detector = polling.tx.name.id[kDetectorSamples.length + 1];
    if (!std::exchange(state.pollOccupancyPhase, 1) &&
        polling.localCommState[local] != kLocalFailed)
        return PrepareRequest(c, local, kDetectorSamples + 2 + detector);
    if (PollFrom(c, state.pollDetectorIndex + 1)) return;
    state.uploadStep = 1;
    if (!state.pollCycleStatus) state.pollCycleStatus = 1;
}

// 50 when both are alike, 100 when `second` has it all.
void Balance(uint8_t& figure, int first, int second) {
    if (first || second) figure = uint8_t((second - first) * 50 / (second + first) + 50);
}

uint8_t NextLevel(uint8_t level, int figure, std::span<const LevelBoundary> boundaries) {
    const auto highest = uint8_t(boundaries.size() - 1);
    level = std::min(level, highest);
    for (uint8_t lower = 0; lower < level; ++lower)
        if (figure < boundaries[lower].down) return lower;
    for (uint8_t higher = highest; higher > level; --higher)
        if (boundaries[higher - 1].up && figure > boundaries[higher - 1].up) return higher;
    return level;
}

} // namespace

void StartPollCycle(Controller& c) {
    TrafficResponsiveState& state = c.work.master.responsive;
    c.work.master.polling.tx.masterRequestKind = kDetectorRequest;
    if (state.holdMinutes == 0 && state.pollCycleStatus) state.pollCycleStatus = 2;
    Clear(state.groupSum);
    Clear(state.groupWeight);
    if (!PollFrom(c, 0)) state.uploadStep = 3;
}

void HandleDetectorAnswer(Controller& c, bool answered) {
    const Transceiver& tx = c.work.master.polling.tx;
    uint8_t& commState = c.work.master.polling.localCommState[tx.local % kLocals];
    if (answered) {
        commState = kLocalGood;
        PolledDetector(c).Answered(uint8_t(tx.value));
    } else {
        PolledDetector(c).Failed(commState);
    }
    NextDetectorRequest(c);
}

void ComputeTrafficResponsive(Controller& c) {
    TrafficResponsiveState& state = c.work.master.responsive;
    const MasterDatabase& db = c.db.master;
    for (int group = 0; group < 3; ++group)
        if (state.groupWeight[group])
            state.groupValue[group] = uint8_t(state.groupSum[group] / state.groupWeight[group]);
    state.compositeVolume = std::max(state.groupValue[0], state.groupValue[1]);
    Balance(state.directionalFigure, state.groupValue[0], state.groupValue[1]);
    Balance(state.offsetFigure, state.compositeVolume, state.groupValue[2]);
    state.cycleLevel = NextLevel(state.cycleLevel, state.compositeVolume, db.cycleThresholds);
    state.splitLevel = NextLevel(state.splitLevel, state.directionalFigure, db.splitThresholds);
    state.offsetLevel = NextLevel(state.offsetLevel, state.offsetFigure, db.offsetThresholds);
    LoadTrpPlanRecord(c);
    if (state.holdMinutes) return;
    state.cycleOverride = db.cycleOverride[state.cycleLevel];
    state.secondOverride = db.secondOverride;
    state.matrixPattern = db.patternMatrix[state.splitLevel][state.cycleLevel][state.offsetLevel];
    state.secondMatrixPattern =
        db.patternMatrix[c.work.master.selection.plan.mode == 3 ? 0 : state.splitLevel][6]
                        [state.offsetLevel];
}

void SelectSystemCommands(Controller& c) {
    MasterState& master = c.work.master;
    TrafficResponsiveState& state = master.responsive;
    const FallbackSettings& fallback = c.work.now.fallback;
    const auto fallBack = [&](uint8_t number, bool due) {
        if (!due || !fallback.threshold[number - 1] || state.fallbackInForce) return;
        state.systemCommand = fallback.command[number - 1];
        state.systemCommand.offset = 0;
        state.fallbackInForce = number;
    };
    if (std::ranges::count(BytesOf(state.systemCommand), 0) == sizeof state.systemCommand)
        state.fallbackInForce = 0;
    if (state.evaluationMinutes == 0) {
        state.evaluationMinutes = fallback.evaluationMinutes;
        fallBack(1, std::exchange(master.polling.failedRequestCount, 0) > fallback.threshold[0]);
    }
    state.failedLocals = 0;
    for (int local = 0; local < kLocals; ++local)
        state.failedLocals += c.db.master.localTable[local].address &&
                              master.polling.localCommState[local] >= kLocalFailed;
    state.failedDetectors = uint8_t(std::ranges::count_if(
        std::span(master.alarms.alarmPoint).subspan(kFirstDetectorAlarm, kSystemDetectors),
        std::identity()));
    fallBack(2, state.failedLocals >= fallback.threshold[1]);
    fallBack(3, state.failedDetectors >= fallback.threshold[2]);
}

} // namespace caldrin
