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

// Under coordination the extra green behind the phase's own gives these seconds back.
uint8_t Ring::AdjustedLimit(int seconds) const {
    return uint8_t(std::clamp(seconds - (Coordinated() ? ExtraGreenSeconds() : 0), 1, 255));
}

bool Ring::MaximumTimerRuns() const {
    return Has(kMaximumRecall) || work.detectors.detectorRevertRequest ||
           ConflictingCallExists(work, ring) || NextCalledPhaseInRing(work, ring);
}

void Ring::KeepGreenTimers() {
    ReleaseDelays();
    own.ringLimitA = AdjustedLimit(Phase().phaseMinimumGreen + own.ringGreenDelay);
    own.ringLimitB = AdjustedLimit(Phase().phaseMaximumInitial + own.ringGreenDelay);
    TimesAddedInitial();
    if (MaximumTimerRuns()) {
        ReduceGap();
    } else {
        SetUpGapReduction();
        own.ringExtendCount = 0;
        own.ringExtendPrescale = kInSeconds;
    }
    if (rings.ringCallSuppress[ring] && !UnservedCallExists(work)) DropConditionalService();
    TimePassage();
    ChooseMaximum();
}

bool Ring::TimesAddedInitial() {
    IntervalTimer& added = own.ringTenthsDownA;
    if (own.ringTimerB.count >= own.ringLimitB || !Phase().phaseAddedInitial || NonActuated())
        return false;
    if (!added.count && own.ringActuations && --own.ringActuations)
        added.Start(kInTenths, Phase().phaseAddedInitial);
    return added.count;
}

void Ring::SetUpGapReduction() {
    GapReduction& reduction = own.gapReduction;
    const int span = std::max(Phase().phasePassage - Phase().phaseMinimumGap, 0);
    reduction = {.passageAtStart = Phase().phasePassage,
                 .step = uint8_t(span / 10),
                 .remainder = uint8_t(span % 10),
                 .stepsLeft = 11,
                 .atOnce = reduction.atOnce};
    own.ringPassage = Phase().phasePassage;
    own.ringExtendDown.Start(kInSeconds, Phase().phaseTimeBeforeReduction);
    Clear(own.ringTenthsDownB);
}

// The first of eleven steps only starts the timer; each of the others takes a tenth of the way to
// the minimum gap.
void Ring::ReduceGap() {
    GapReduction& reduction = own.gapReduction;
    // not configured: the passage would shrink to nothing
    if (!Phase().phaseTimeToReduce && !Phase().phaseMinimumGap) return;
    if (!reduction.stepsLeft || own.ringTenthsDownB.count ||
        (own.ringExtendDown.count && !reduction.atOnce))
        return;
    own.ringTenthsDownB.Start(kInTenths, Phase().phaseTimeToReduce);
    if (--reduction.stepsLeft == 10) return;
    reduction.carry += reduction.remainder;
    CountDown(own.ringPassage, reduction.step + reduction.carry / 10);
    reduction.carry %= 10;
}

void Ring::TimePassage() {
    uint8_t& state = own.ringPassageState;
    IntervalTimer& gap = own.ringTimerG;
    const bool staysGapped =
        state == kGapped && rings.ringBarrierReady[ring] && Has(kSimultaneousGapDisable);
    const bool extended = calls.phaseMaxRecall[Index()] && !staysGapped;
    if (extended) {
        state = kPassageRuns;
        gap.Start(kInTenths);
    }
    if (state == kPassageRuns) own.ringLimitG = own.ringPassage;
    if (extended || state == kGapped || gap.count < own.ringLimitG) return;
    const int reducedBy = own.gapReduction.passageAtStart - own.ringPassage;
    state = state == kPassageRuns && Has(kGuaranteedPassage) && reducedBy > 0
                ? kGuaranteedPassageRuns
                : kGapped;
    if (state == kGapped) return;
    own.ringLimitG = uint8_t(reducedBy);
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
    uint16_t& limit = own.ringExtendLimit;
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
    return own.ringExtendCount >= own.ringExtendLimit && !inhibited;
}

// From the second max-out in a row the maximum rises by a step; gap-outs take the steps back.
void Ring::StepDynamicMaximum() {
    DynamicMaximum& dynamic = rings.dynamicMaximum[Index()];
    if (Coordinated() || dynamic.base == dynamic.upperLimit) return;
    const int step = std::max((Phase().phaseDynamicMaxStep + 5) / 10, 1); // seconds
    if (own.ringTermination == kMaxOut) {
        if (dynamic.maxOuts < 2 && ++dynamic.maxOuts < 2) return;
        const int raised = dynamic.maximum + step;
        if (raised >= 1000)
            dynamic.maxOuts = dynamic.rises = 0;
        else if (raised <= dynamic.upperLimit && dynamic.rises < 255)
            ++dynamic.rises;
        dynamic.maximum = raised >= 1000 ? dynamic.upperLimit
                                         : uint16_t(std::min<int>(raised, dynamic.upperLimit));
    } else if (own.ringTermination == kGapOut) {
        CountDown(dynamic.maxOuts);
        if (dynamic.maxOuts) return;
        CountDown(dynamic.rises);
        dynamic.maximum = uint16_t(std::max<int>(dynamic.maximum - step, dynamic.base));
    }
}

} // namespace caldrin
