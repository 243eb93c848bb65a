#include "database/StartupDefaults.h"
#include "PlatformHooks.h"
#include "timing/plan/BuiltInLayouts.h"
#include "timing/plan/NumberedEntry.h"
#include "timing/plan/Plan.h"

namespace caldrin {
namespace {

constexpr uint8_t kOnlyLengthens = 3; // a correction mode

// What rounding leaves over or takes too much goes to each ring's first phase.
void ScalePercentSplits(PlanState& plan) {
    if (!(plan.loadedPatternFlags() & kSplitsArePercent)) return;
    for (SplitEntry& split : plan.loadedSplits.phase)
        split.splitTime = uint16_t((uint32_t(plan.loadedCycle) * split.splitTime + 50) / 100);
    for (const auto& ring : plan.loadedSequence.sequenceData) {
        SplitEntry* first = nullptr;
        int sum = 0;
        for (const uint8_t phase : ring) {
            SplitEntry* split = NumberedEntry(plan.loadedSplits.phase, phase);
            if (!split || !split->splitTime) continue;
            sum += split->splitTime;
            if (!first) first = split;
        }
        if (first) first->splitTime = uint16_t(first->splitTime + plan.loadedCycle - sum);
    }
}

void LoadPatternRecords(Controller& c) {
    PlanState& plan = c.work.plan;
    PatternRecord pattern{.patternSequenceNumber = 1};
    Clear(plan.loadedPatternOptions);
    if (const PatternRecord* stored = NumberedEntry(c.db.pattern, plan.patternCommand)) {
        pattern = *stored;
        plan.loadedPatternOptions = c.db.patternOptions[plan.patternCommand - 1];
    } else if (NumberedEntry(c.db.sequence, c.work.now.unit.freeSequenceNumber)) {
        pattern.patternSequenceNumber = c.work.now.unit.freeSequenceNumber;
    }
    plan.loadedCycle = pattern.patternCycleTime;
    plan.loadedOffset = pattern.patternOffsetTime;
    plan.loadedSplitNumber = pattern.patternSplitNumber;
    plan.loadedSequenceNumber = pattern.patternSequenceNumber;
    if (c.work.coordCorrectionModeNow() == kOnlyLengthens)
        plan.loadedPatternOptions.fastPercent = 0;
}

void LoadSequence(Controller& c) {
    PlanState& plan = c.work.plan;
    const uint8_t mode = plan.loadedPatternOptions.diamondMode;
    plan.diamondModeLoaded = mode >= 1 && mode <= 3 ? mode - 1 : c.work.now.unit.diamondModeSetting;
    if (InDiamondMode(c.work)) {
        const DiamondLayout& diamond = DiamondLayoutOf(plan.diamondModeLoaded);
        plan.sequenceLoaded = diamond.sequenceNumber;
        plan.loadedSequence = diamond.rings.sequence;
    } else {
        plan.sequenceLoaded =
            NumberedEntry(c.db.sequence, plan.loadedSequenceNumber) ? plan.loadedSequenceNumber : 1;
        plan.loadedSequence = c.db.sequence[plan.sequenceLoaded - 1];
    }
}

} // namespace

void LoadActivePattern(Controller& c) {
    PlanState& plan = c.work.plan;
    LoadPatternRecords(c);
    LoadSequence(c);
    const SplitRecord* splits = NumberedEntry(c.db.split, plan.loadedSplitNumber);
    plan.loadedSplits = splits ? *splits : DefaultSplit();
    TimingStub();
    ScalePercentSplits(plan);
}

// The schedule may give preempt 1 the settings of 3 or 4, and preempt 2 those of 5 or 6.
void LoadPreemptTables(Controller& c) {
    PlanState& plan = c.work.plan;
    Copy(plan.preempt, c.db.preempt);
    Copy(plan.preemptOptions, c.db.preemptOptions);
    Copy(plan.preemptDwell, c.db.preemptDwell);
    Copy(plan.priorityRecord, c.db.priorityRecord);
    const uint8_t kind = c.work.preempt.preemptKind;
    if (kind == kNoRequest || kind == kAutoFlashKind)
        plan.preemptAuxFunctions = plan.tbAuxFunctions;
    for (const int index : {0, 1}) {
        const int choice = plan.preemptAuxFunctions >> (4 + 2 * index) & 3;
        if (choice != 1 && choice != 2) continue;
        plan.preempt[index] = c.db.preempt[1 + 2 * index + choice];
        plan.preemptOptions[index] = c.db.preemptOptions[1 + 2 * index + choice];
    }
}

} // namespace caldrin
