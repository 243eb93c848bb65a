#include "timing/overlap/Overlap.h"
#include "timing/plan/Plan.h"
#include <algorithm>

namespace caldrin {

namespace {

constexpr uint8_t kPedConflictHoldoff = 10; // tenths
constexpr uint8_t kDelayedGreenIsLive = 1;  // of overlapOptions

void NoteIncludedListLength(Controller& c) {
    c.work.overlaps.overlapExtraIncluded = c.db.overlapIncludeTwelve & 1 ? 4 : 0;
}

} // namespace

RingView::RingView(const RingState& rings)
    : current(SetOf(rings.ringCurrentPhase)), next(SetOf(rings.ringNextPhase)),
      green(Flagged(rings.phaseGreenOn)), yellow(Flagged(rings.phaseYellowOn)),
      walk(Flagged(rings.phaseWalkOn)), pedClear(Flagged(rings.phasePedClearOn)) {}

Overlap::Overlap(Working& work, const RingView& shown, const OverlapOptionsRecord& options,
                 int index)
    : work(work), state(work.overlaps), own(state.own[index]), shown(shown), n(index),
      record(work.now.overlap[index]), conflicts(work.now.overlapConflicts[index]),
      options(options), includedList(BytesOf(record).first(8 + state.overlapExtraIncluded)),
      included(SetOf(includedList)),
      modifiers(
          SetOf(ConstBytes(record.overlapModifierPhases).subspan(state.overlapExtraIncluded))) {}

bool Overlap::Time() {
    own.overlapPedNextParent = 0;
    state.overlapAwaitedParents[n] = 0;
    if (record.overlapType == kPedOverlap) {
        TimePedestrians();
        return OverlapHasIncludedPhases() || state.overlapYellow[n];
    }
    const bool timing = TimeVehicles();
    ApplyTypeRule();
    return OverlapHasIncludedPhases() || timing;
}

bool Overlap::TimeVehicles() {
    if (record.overlapType == kFlashingRedOverlap)
        own.overlapDisabled = 0;
    else if (state.overlapOutRed[n])
        own.overlapDisabled = OffByPattern();

    OverlapTrailTimes& times = own.overlapTrailTimes;
    times.green = record.overlapTrailGreen;
    if (!work.now.overlapSettings.overlapParentClearance)
        times = {times.green, record.overlapTrailYellow, record.overlapTrailRed};

    if (state.overlapTerminating[n] && state.overlapGreen[n]) FreezeOrThaw();
    if (state.overlapTerminating[n] && TimeOwnInterval()) return true;
    state.overlapTerminating[n] = state.overlapAdvance[n] = 0;
    FollowParents();
    return state.overlapTerminating[n];
}

// A trailing green waits for a parent that the preemption is about to serve, unless a conflicting
// phase could come first.
void Overlap::FreezeOrThaw() {
    uint8_t& terminating = state.overlapTerminating[n];
    if (!InPreemptionEntry()) {
        terminating = kOn;
        return;
    }
    const PhaseSet served = ~Flagged(work.preempt.preemptPhaseOmit), parents = included & served;
    const bool onlyCompatiblesServed =
        !(served & (~(parents | ConcurrentWithAny(work.plan, parents)) |
                    SetOf(conflicts.overlapConflictPhases)));
    if (parents & (shown.next | (shown.current & shown.green))) {
        if (terminating == kTrailFrozen) terminating = state.overlapAdvance[n] = 0;
    } else if (work.preempt.preemptKind != kPriorityKind && parents && onlyCompatiblesServed) {
        terminating = kTrailFrozen;
        own.overlapTimer.Start(kInSeconds);
    } else {
        terminating = kOn;
    }
}

bool Overlap::ManualWithoutStopTime() const {
    return work.calls.manualControlEnable &&
           std::ranges::count(work.calls.ringStopTime, 0) == kRings;
}

bool Overlap::IntervalOver(bool advanceIsDropped) {
    const bool advanced = std::exchange(state.overlapAdvance[n], 0) && !advanceIsDropped;
    return advanced || own.overlapTimer.count >= own.overlapTimerEnd.count;
}

bool Overlap::TimeOwnInterval() {
    if (!IntervalOver(!state.overlapGreen[n] && ManualWithoutStopTime())) return true;
    if (state.overlapGreen[n]) {
        StartYellow(own.overlapTrailTimes.yellow);
    } else if (state.overlapYellow[n]) {
        SetBase(Colour::Red);
        StartTimer(own.overlapTrailTimes.red, kInTenths);
    } else {
        return false;
    }
    return true;
}

void Overlap::FollowParents() {
    const bool green = state.overlapGreen[n];
    if (!green && !included) return;
    PhaseSet live = shown.green;
    if (options.overlapOptions & kDelayedGreenIsLive)
        live |= SetOf(work.rings.ringDelayedGreenPhase);
    const auto parent =
        std::ranges::find_if(includedList, [live](uint8_t phase) { return live & BitOf(phase); });
    const bool hasLiveParent = parent != includedList.end();
    if (hasLiveParent && work.now.overlapSettings.overlapParentClearance) {
        const PhaseRecord& phase = work.plan.phaseTableNow[*parent - 1];
        own.overlapTrailTimes = {record.overlapTrailGreen, phase.phaseYellowChange,
                                 phase.phaseRedClear};
    }
    const PhaseSet nextParents =
        included & shown.next & ~(record.overlapType == kMinusGreenYellowOverlap ? modifiers : 0);
    const bool proceeds = (hasLiveParent || (green && nextParents)) && !Blocked();
    if (proceeds && !hasLiveParent) state.overlapAwaitedParents[n] = nextParents;
    if (!green) {
        if (proceeds) StartGreen();
    } else if (own.overlapStartDelay) {
        --own.overlapStartDelay;
    } else if (!proceeds) {
        StartTerminating();
    }
}

bool Overlap::AnyOverlapActive(PhaseSet overlaps) const {
    for (; overlaps; overlaps &= overlaps - 1) {
        const int other = FirstOf(overlaps) - 1;
        if (state.overlapGreen[other] || state.overlapYellow[other] ||
            state.overlapTerminating[other] || state.own[other].overlapPedNextParent)
            return true;
    }
    return false;
}

bool Overlap::Blocked() {
    const PhaseSet peds = SetOf(conflicts.overlapConflictPeds);
    if (peds & (shown.walk | shown.pedClear)) own.overlapConflictHoldoff = kPedConflictHoldoff;
    if (own.overlapConflictHoldoff || ConflictingPhaseTimes() ||
        AnyOverlapActive(SetOf(conflicts.overlapConflictOverlaps)))
        return true;
    for (int ring = 0; ring < kRings; ++ring)
        if (work.rings.own[ring].ringPedReservice &&
            peds & BitOf(work.rings.ringCurrentPhase[ring]))
            return true;
    return peds & shown.next && peds & shown.next & Flagged(work.calls.phasePedCall);
}

void Overlap::StartGreen() {
    SetBase(Colour::Green);
    own.overlapStartDelay = 1;
    if (record.overlapType == kMinimumGreenOverlap &&
        !std::exchange(own.overlapMinGreenStarted, kOn))
        StartTimer(record.overlapTrailGreen, kInSeconds);
}

void Overlap::StartTerminating() {
    state.overlapTerminating[n] = kOn;
    const OverlapTrailTimes times = own.overlapTrailTimes;
    const uint8_t green = times.green ? times.green : InPreemptionEntry();
    if (green && record.overlapType == kMinimumGreenOverlap) return;
    if (!green || SetOf(options.overlapNoTrailPhases) & shown.current)
        StartYellow(times.yellow);
    else
        StartTimer(green, kInSeconds);
}

void Overlap::StartYellow(uint8_t tenths) {
    SetBase(Colour::Yellow);
    state.overlapTerminating[n] = kOn;
    own.overlapMinGreenStarted = 0;
    StartTimer(work.now.unit.allowShortYellow ? tenths : std::max(tenths, kShortestYellow),
               kInTenths);
}

void Overlap::StartOverlapYellow() {
    StartYellow(record.overlapTrailYellow);
    Show(Colour::Yellow);
    state.fyaFlashing[n] = 0;
}

void Overlap::StartTimer(uint8_t duration, uint8_t reload) {
    own.overlapTimerEnd = {reload, duration};
    own.overlapTimer.Start(reload);
}

void Overlap::SetBase(Colour colour) {
    state.overlapGreen[n] = colour == Colour::Green ? kOn : 0;
    state.overlapYellow[n] = colour == Colour::Yellow ? kOn : 0;
    state.overlapRed[n] = colour == Colour::Red ? kOn : 0;
}

void Overlap::Show(Colour colour) {
    state.overlapOutGreen[n] = colour == Colour::Green ? kOn : 0;
    state.overlapOutYellow[n] = colour == Colour::Yellow ? kOn : 0;
    state.overlapOutRed[n] = colour == Colour::Red ? kOn : 0;
}

void Overlap::MatchStartIntervals() {
    SetBase(Colour::Red);
    Show(Colour::Red);
    own.overlapFlash = own.overlapParentPhase = own.overlapPedNextParent = 0;
    state.fyaFlashOut[n] = state.fyaFlashing[n] = state.overlapTerminating[n] = 0;
    state.overlapPermLatch[n] = kOn;
    own.overlapTrailTimes = {record.overlapTrailGreen, record.overlapTrailYellow,
                             record.overlapTrailRed};
    if (record.overlapType == kPedOverlap) return;

    const RingState& rings = work.rings;
    bool parentInYellow = false;
    for (int ring = 0; ring < kRings; ++ring) {
        const PhaseSet current = BitOf(rings.ringCurrentPhase[ring]);
        if (rings.ringStartNextPhase[ring] && current & SetOf(conflicts.overlapConflictPhases))
            return;
        parentInYellow |= rings.ringStartClearance[ring] == kOn && current & included;
    }
    if (!parentInYellow) return;
    if (!(included & SetOf(rings.ringStartNextPhase))) return StartOverlapYellow();
    SetBase(Colour::Green);
    Show(Colour::Green);
}

void OverlapTask(Controller& c) {
    OverlapState& state = c.work.overlaps;
    NoteIncludedListLength(c);
    for (OwnOverlapState& own : state.own) CountDown(own.overlapConflictHoldoff);
    const RingView shown(c.work.rings);
    for (int index = 0; index < kOverlaps; ++index) {
        const bool inUse = Overlap(c.work, shown, c.db.overlapOptions[index], index).Time();
        if (!c.work.preempt.preemptSelected) state.own[index].overlapInUse = inUse ? kOn : 0;
    }
    c.tasks.Finish();
}

void InitOverlapStates(Controller& c) {
    NoteIncludedListLength(c);
    const RingView shown(c.work.rings);
    for (int index = 0; index < kOverlaps; ++index)
        Overlap(c.work, shown, c.db.overlapOptions[index], index).MatchStartIntervals();
}

void ResetOverlapStates(Controller& c) {
    OverlapState& state = c.work.overlaps;
    for (OwnOverlapState& own : state.own) {
        own.overlapTimer = {};
        own.overlapMinGreenStarted = own.fyaCount = own.fyaState = 0;
    }
    InitOverlapStates(c);
}

} // namespace caldrin
