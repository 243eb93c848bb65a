#include "timing/detectors/Detectors.h"
#include "timing/plan/BuiltInLayouts.h"
#include "timing/plan/NumberedEntry.h"
#include "timing/plan/Plan.h"
#include <algorithm>
#include <array>

namespace caldrin {
namespace {

void TakeAlternateTimes(PlanState& plan, const ControllerDatabase& db) {
    const uint8_t set = plan.loadedPatternOptions.phaseTimesSet;
    if (!NumberedEntry(db.alternateTimes, set)) return;
    for (const AlternatePhaseTimes& times : db.alternateTimes[set - 1]) {
        PhaseRecord* phase = NumberedEntry(plan.phaseTablePending, times.phase);
        if (!phase) continue;
        phase->phaseWalk = times.phaseWalk;
        phase->phasePedestrianClear = times.phasePedestrianClear;
        phase->phaseMinimumGreen = times.phaseMinimumGreen;
        phase->phasePassage = times.phasePassage;
        phase->phaseMaximum1 = times.phaseMaximum1;
        phase->phaseMaximum2 = times.phaseMaximum2;
        phase->phaseYellowChange = times.phaseYellowChange;
        phase->phaseRedClear = times.phaseRedClear;
    }
    for (const AlternateWalkTimes& entry : db.alternateWalkTimes[set - 1])
        if (PhaseWalkRecord* record = NumberedEntry(plan.phaseWalkRecordPending, entry.phase))
            *record = entry.times;
}

// The two phases no longer list each other as concurrent.
void KeepApart(PlanState& plan, uint8_t first, uint8_t second) {
    if (!BitOf(first) || !BitOf(second)) return;
    for (const auto& [phase, other] : {std::pair{first, second}, {second, first}})
        std::ranges::fill(
            std::ranges::remove(plan.phaseTablePending[phase - 1].phaseConcurrency, other), 0);
}

void TakeAlternateOptions(PlanState& plan, const ControllerDatabase& db) {
    constexpr unsigned kAlternateOptions = 0x7E28, kAlternatePrivateOptions = 0x59;
    const auto* set = NumberedEntry(db.alternateOptions, plan.loadedPatternOptions.phaseOptionsSet);
    if (!set) return;
    for (const AlternatePhaseOptions& entry : *set) {
        PhaseRecord* phase = NumberedEntry(plan.phaseTablePending, entry.phase);
        if (!phase) continue;
        ChangeOptions(*phase, entry.phaseOptions & kAlternateOptions, kAlternateOptions);
        PhasePrivateRecord& record = plan.phasePrivatePending[entry.phase - 1];
        record.options = uint8_t((record.options & ~kAlternatePrivateOptions) |
                                 (entry.privateOptions & kAlternatePrivateOptions));
        if (entry.privateOptions & addedStartTimeOn) record.addedStartTime = 0;
        record.phaseNonConcurrent = entry.phaseNonConcurrent;
        Copy(phase->phaseConcurrency, db.phase[entry.phase - 1].phaseConcurrency);
        KeepApart(plan, entry.phase, entry.phaseNonConcurrent);
        KeepApart(plan, entry.phase, entry.secondNonConcurrent);
    }
}

void TakeSplitMode(PhaseRecord& phase, uint8_t splitMode) {
    constexpr unsigned kRecalls = kMinimumRecall | kMaximumRecall | kPedRecall;
    switch (splitMode) {
    case 3: return ChangeOptions(phase, kPhaseEnabled | kMinimumRecall, kRecalls);
    case 4: return ChangeOptions(phase, kPhaseEnabled | kMaximumRecall, kRecalls);
    case 5: return ChangeOptions(phase, kPhaseEnabled | kPedRecall, kRecalls);
    case 6: return ChangeOptions(phase, kPhaseEnabled | kMaximumRecall | kPedRecall, kRecalls);
    case 7: return ChangeOptions(phase, 0, kPhaseEnabled | kRecalls);
    case 10: return ChangeOptions(phase, kPhaseEnabled);
    }
}

void BuildWorkingDetectorTables(Controller& c) {
    PlanState& plan = c.work.plan;
    const auto vehiclesBefore = std::to_array(plan.detectorParams);
    const auto pedsBefore = std::to_array(plan.pedDetectorParams);
    Copy(plan.detectorParams, c.db.vehicleDetector);
    Copy(plan.detectorEnhancedParams, c.db.enhancedDetector);
    Copy(plan.pedDetectorParams, c.db.pedDetector);
    if (const uint8_t set = plan.patternOptionsNow.detectorGroupSet;
        NumberedEntry(c.db.alternateDetectors, set)) {
        for (const AlternateDetector& entry : c.db.alternateDetectors[set - 1]) {
            if (!NumberedEntry(plan.detectorParams, entry.detector)) continue;
            plan.detectorParams[entry.detector - 1] = entry.record;
            plan.detectorEnhancedParams[entry.detector - 1] = entry.enhanced;
        }
        for (const AlternatePedDetector& entry : c.db.alternatePedDetectors[set - 1])
            if (PedDetectorRecord* record = NumberedEntry(plan.pedDetectorParams, entry.detector))
                *record = entry.record;
    }
    if (InDiamondMode(c.work)) DiamondLayoutOf(plan.diamondModeNow).ApplyTo(plan.detectorParams);
    WatchChangedLimits(c.work, vehiclesBefore, pedsBefore);
}

} // namespace

void BuildPendingTimingSet(Controller& c) {
    PlanState& plan = c.work.plan;
    Copy(plan.phaseTablePending, c.db.phase);
    Copy(plan.phasePrivatePending, c.db.phasePrivate);
    Copy(plan.phaseWalkRecordPending, c.db.phaseWalkRecord);
    TakeAlternateTimes(plan, c.db);
    TakeAlternateOptions(plan, c.db);
    for (uint8_t p = 0; p < kPhases; ++p) {
        KeepApart(plan, p + 1, plan.phasePrivatePending[p].phaseNonConcurrent);
        TakeSplitMode(plan.phaseTablePending[p], plan.loadedSplits.phase[p].splitMode);
    }
    if (InDiamondMode(c.work))
        return DiamondLayoutOf(plan.diamondModeLoaded).ApplyTo(plan.phaseTablePending);
    if (const auto* set =
            NumberedEntry(c.db.alternateCallInhibit, plan.loadedPatternOptions.callInhibitSet))
        for (const AlternateCallInhibit& entry : *set)
            if (PhasePrivateRecord* record = NumberedEntry(plan.phasePrivatePending, entry.phase))
                record->program = entry.program;
}

void ApplyPendingTimingSet(Controller& c) {
    PlanState& plan = c.work.plan;
    Copy(plan.phaseTableNow, plan.phaseTablePending);
    Copy(plan.phaseTableSaved, plan.phaseTablePending);
    Copy(plan.phaseWalkRecord, plan.phaseWalkRecordPending);
    Copy(plan.phaseWalkRecordSaved, plan.phaseWalkRecordPending);
    for (int p = 0; p < kPhases;
         ++p) { // of the program only the omits: the plan task says when the calls follow
        CallInhibitProgram program = plan.phasePrivateNow[p].program;
        program.omitPhases = plan.phasePrivatePending[p].program.omitPhases;
        plan.phasePrivateNow[p] = plan.phasePrivatePending[p];
        plan.phasePrivateNow[p].program = program;
    }
    Clear(plan.walk2SavedWalk);
    Copy(plan.extraGreen, c.db.extraGreen);
    Copy(plan.slowClearancePhases, c.db.slowClearancePhases);
    plan.patternNow.patternCycleTime = plan.loadedCycle;
    plan.patternNow.patternOffsetTime = plan.loadedOffset;
    plan.patternNow.patternSplitNumber = plan.loadedSplitNumber;
    plan.patternNow.patternSequenceNumber = plan.loadedSequenceNumber;
    plan.patternOptionsNow = plan.loadedPatternOptions;
    plan.overlapsOffNow = plan.patternOptionsNow.overlapsOff;
    BuildWorkingDetectorTables(c);
    plan.patternSourceApplied = plan.patternSource;
}

void TakeLoadedSequence(PlanState& plan) {
    plan.sequenceNow = plan.loadedSequence;
    plan.sequenceInEffect = plan.sequenceLoaded;
    FlagPhasesOutOfSequence(plan);
}

void ApplyPendingSequence(Working& work) {
    if (!(work.plan.pendingTransfer & kSequencePending) || work.coord.coordActive ||
        InDiamondMode(work))
        return;
    TakeLoadedSequence(work.plan);
    work.plan.pendingTransfer &= kTimingSetPending;
}

void ApplyDiamondTables(PlanState& plan) {
    const DiamondLayout& diamond = DiamondLayoutOf(plan.diamondModeNow);
    plan.sequenceNow = diamond.rings.sequence;
    plan.sequenceInEffect = diamond.sequenceNumber;
    FlagPhasesOutOfSequence(plan);
    diamond.ApplyTo(plan.detectorParams);
    diamond.ApplyTo(plan.phaseTableNow);
}

void FlagPhasesOutOfSequence(PlanState& plan) {
    std::ranges::fill(plan.phaseOutOfSequence, 1);
    for (const uint8_t phase : BytesOf(plan.sequenceNow))
        if (BitOf(phase)) plan.phaseOutOfSequence[phase - 1] = 0;
}

void BuildRingPositions(PlanState& plan) {
    for (const auto& ring : plan.sequenceNow.sequenceData)
        for (uint8_t position = 0; position < std::size(ring); ++position)
            if (BitOf(ring[position])) plan.phaseRingPosition[ring[position] - 1] = position;
}

} // namespace caldrin
