#include "timing/plan/Plan.h"
#include "timing/rings/Ring.h"

// Initial, passage and maximum. The limits are read anew at every visit: a preemption may shorten
// them.
namespace caldrin {
namespace {

constexpr uint8_t kFloatingForceOffs = 2; // a force mode

bool SplitsLimitGreens(const Working& work) {
    return work.coordForceModeNow() == kFloatingForceOffs ||
           work.plan.patternFlagsNow() & kMaximumIsSplit;
}

} // namespace

uint8_t Ring::ExtraGreenSeconds() const {
    for (const auto& [phase, seconds] : work.plan.extraGreen)
        if (phase == Current()) return seconds;
    return 0;
}

uint8_t Ring::AdjustedLimit(int seconds) const {
    return uint8_t(std::clamp(seconds - (Coordinated() ? ExtraGreenSeconds() : 0), 1, 255));
}

bool Ring::MaximumTimerRuns() const {
    return Has(kMaximumRecall) || work.detectors.detectorRevertRequest ||
           ConflictingCallExists(work, ring) || NextCalledPhaseInRing(work, ring);
}

void Ring::KeepGreenTimers() {
    ReleaseDelays();
    rings.ringLimitA[ring] = AdjustedLimit(Phase().phaseMinimumGreen + rings.ringGreenDelay[ring]);
    rings.ringLimitB[ring] =
        AdjustedLimit(Phase().phaseMaximumInitial + rings.ringGreenDelay[ring]);
    TimesAddedInitial();
    if (MaximumTimerRuns()) {
        ReduceGap();
    } else {
        SetUpGapReduction();
        rings.ringExtendCount[ring] = 0;
        rings.ringExtendPrescale[ring] = kInSeconds;
    }
    if (rings.ringCallSuppress[ring] && !UnservedCallExists(work)) DropConditionalService();
    TimePassage();
    ChooseMaximum();
}

bool Ring::TimesAddedInitial() {
    IntervalTimer& added = rings.ringTenthsDownA[ring];
    if (rings.ringTimerB[ring].count >= rings.ringLimitB[ring] || !Phase().phaseAddedInitial ||
        NonActuated())
        return false;
    if (!added.count && rings.ringActuations[ring] && --rings.ringActuations[ring])
        added.Start(kInTenths, Phase().phaseAddedInitial);
    return added.count;
}

void Ring::SetUpGapReduction() {
    GapReduction& reduction = rings.gapReduction[ring];
    const int span = std::max(Phase().phasePassage - Phase().phaseMinimumGap, 0);
    reduction = {.passageAtStart = Phase().phasePassage,
                 .step = uint8_t(span / 10),
                 .remainder = uint8_t(span % 10),
                 .stepsLeft = 11,
                 .atOnce = reduction.atOnce};
    rings.ringPassage[ring] = Phase().phasePassage;
    rings.ringExtendDown[ring].Start(kInSeconds, Phase().phaseTimeBeforeReduction);
    Clear(rings.ringTenthsDownB[ring]);
}

// The first of eleven steps only starts the timer; each of the others takes a tenth of the way to
// the minimum gap.
void Ring::ReduceGap() {
    GapReduction& reduction = rings.gapReduction[ring];
    if (!Phase().phaseTimeToReduce && !Phase().phaseMinimumGap)
        return; // not configured: the passage would shrink to nothing
    if (!reduction.stepsLeft || rings.ringTenthsDownB[ring].count ||
        (rings.ringExtendDown[ring].count && !reduction.atOnce))
        return;
    rings.ringTenthsDownB[ring].Start(kInTenths, Phase().phaseTimeToReduce);
    if (--reduction.stepsLeft == 10) return;
    reduction.carry += reduction.remainder;
    CountDown(rings.ringPassage[ring], reduction.step + reduction.carry / 10);
    reduction.carry %= 10;
}

void Ring::TimePassage() {
    uint8_t& state = rings.ringPassageState[ring];
    IntervalTimer& gap = rings.ringTimerG[ring];
    const bool staysGapped =
        state == kGapped && rings.ringBarrierReady[ring] && Has(kSimultaneousGapDisable);
    const bool extended = calls.phaseMaxRecall[Index()] && !staysGapped;
    if (extended) {
        state = kPassageRuns;
        gap.Start(kInTenths);
    }
    if (state == kPassageRuns) rings.ringLimitG[ring] = rings.ringPassage[ring];
    if (extended || state == kGapped || gap.count < rings.ringLimitG[ring]) return;
    const int reducedBy = rings.gapReduction[ring].passageAtStart - rings.ringPassage[ring];
    state = state == kPassageRuns && Has(kGuaranteedPassage) && reducedBy > 0
                ? kGuaranteedPassageRuns
                : kGapped;
    if (state == kGapped) return;
    rings.ringLimitG[ring] = uint8_t(reducedBy);
    gap.Start(kInTenths);
}

void Ring::ChooseMaximum() {
    DynamicMaximum& dynamic = rings.dynamicMaximum[Index()];
    const uint16_t normal = calls.ringCtlMax2[ring] ? Phase().phaseMaximum2 : Phase().phaseMaximum1;
    const uint16_t other = Phase().phaseDynamicMaxLimit && Phase().phaseDynamicMaxStep
                               ? uint16_t(Phase().phaseDynamicMaxLimit)
                               : normal;
    std::tie(dynamic.base, dynamic.upperLimit) = std::minmax(normal, other);
    dynamic.maximum = std::clamp(dynamic.maximum, dynamic.base, dynamic.upperLimit);

    const uint16_t split = work.plan.loadedSplits.phase[Index()].splitTime;
    uint16_t& limit = rings.ringExtendLimit[ring];
    if (rings.ringConditionalMaximum[ring])
        limit = rings.ringConditionalMaximum[ring];
    else if (const uint8_t ofPriority = work.preempt.preemptTimingCode == kPriorityMaximumTiming
                                            ? work.preempt.priorityMaximum
                                            : 0;
             ofPriority)
        limit = ofPriority;
    else if (Coordinated())
        limit = SplitsLimitGreens(work) || WaitsForDiamondPartner(work, ring)
                    ? uint16_t(std::max<int>(work.coord.phaseSplitGreen[Index()], 0))
                    : normal;
    else if (dynamic.maximum == dynamic.base && !work.plan.patternNow.patternCycleTime && split)
        limit = split;
    else
        limit = dynamic.maximum;
}

bool Ring::MaxedOut() const {
    const bool inhibited =
        calls.ringCtlMaxInhibit[ring] && !(Coordinated() && SplitsLimitGreens(work));
    return rings.ringExtendCount[ring] >= rings.ringExtendLimit[ring] && !inhibited;
}

// From the second max-out in a row the maximum rises by a step; gap-outs take the steps back.
void Ring::StepDynamicMaximum() {
    DynamicMaximum& dynamic = rings.dynamicMaximum[Index()];
    if (Coordinated() || dynamic.base == dynamic.upperLimit) return;
    const int step = std::max((Phase().phaseDynamicMaxStep + 5) / 10, 1); // seconds
    if (rings.ringTermination[ring] == kMaxOut) {
        if (dynamic.maxOuts < 2 && ++dynamic.maxOuts < 2) return;
        const int raised = dynamic.maximum + step;
        if (raised >= 1000)
            dynamic.maxOuts = dynamic.rises = 0;
        else if (raised <= dynamic.upperLimit && dynamic.rises < 255)
            ++dynamic.rises;
        dynamic.maximum = raised >= 1000 ? dynamic.upperLimit
                                         : uint16_t(std::min<int>(raised, dynamic.upperLimit));
    } else if (rings.ringTermination[ring] == kGapOut) {
        CountDown(dynamic.maxOuts);
        if (dynamic.maxOuts) return;
        CountDown(dynamic.rises);
        dynamic.maximum = uint16_t(std::max<int>(dynamic.maximum - step, dynamic.base));
    }
}

} // namespace caldrin
