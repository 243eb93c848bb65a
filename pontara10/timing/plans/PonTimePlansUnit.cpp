// Plans: phases in their rings, start times, offset and the limits of single splits.
#include "PonTimePlansUnit.h"
#include "PathsMeet.h"
#include "PonGrapHelpUnit.h"
#include "PonNodeSUnit.h"
#include <algorithm>

void TSTimePlan::Assign(TCNetwork& owner, const TCTimePlan& source) {
    TCTimePlan::Assign(owner, source);
    if (const auto* plan = dynamic_cast<const TSTimePlan*>(&source))
        static_cast<TimePlanResults&>(*this) = *plan;
}

std::vector<TSSignal*> TSTimePlan::Signals() const {
    std::vector<TSSignal*> signals;
    for (const int id : NodeIds())
        if (TSSignal* signal = AsSignal(mTimePlanNet->NetNode(id))) signals.push_back(signal);
    return signals;
}

std::vector<TSLaneGroup*> TSTimePlan::LoadedLaneGroups() const {
    std::vector<TSLaneGroup*> groups;
    for (TSSignal* signal : Signals())
        ForEachLaneGroup(*signal, [&](TSLaneGroup& group) {
            if (group.mLGTotalVolume != 0) groups.push_back(&group);
        });
    return groups;
}

// ---- phases ----

// The phases of the plan are those that its lane groups and its pedestrian lists name. Answers
// whether any came or went.
bool TSTimePlan::AddRemovePhases() {
    bool changed = false, otherPhases = false;
    IndexedArray<bool, 1, kMaxPhaseId> used{};
    const auto use = [&used](const SIM_PhaseIdsBlock& block) {
        for (const int phase : block.ids) {
            if (phase == 0) break;
            if (phase > 0) used[phase] = true;
        }
    };
    constexpr int kNearestFirst[] = {LN_THRU,        LN_LEFT_TURN, LN_RIGHT_TURN,
                                     LN_LEFT_TURN_2, LN_U_TURN,    LN_RIGHT_TURN_2};
    for (TSSignal* signal : Signals()) {
        // Locked timings serve new movements by the phases that run. What a file has left without
        // phases stays so until movements come or go.
        const bool mayServe = !mTimePlanIsLocked || signal->mNodeCurChanges.Has(dirSetPhases);
        ForEachApproach(*signal, [&](TSApproach& approach) {
            for (const int movement : kNearestFirst) {
                TSLaneGroup* group = approach.GetLG(movement);
                if (!group) continue;
                if (!approach.IsPhaseable(movement)) {
                    group->mControlPhaseIds = {};
                    group->mExtendPhaseIdsBlock = {};
                    group->mLGSwitchPhase = 0;
                    continue;
                }
                if (group->PhaseBlockIsEmpty(SIM_PROTECTED) &&
                    group->PhaseBlockIsEmpty(SIM_PERMITTED) && mayServe) {
                    group->SetControlPhaseIds();
                    if (mTimePlanIsLocked) group->RemoveInactivePhases(*this);
                    changed = true;
                }
                use(group->ProtPhases());
                use(group->PermPhases());
            }
        });
    }

    for (SIM_PhaseIdsBlock& block : mTimePlanPedHoldPhases)
        for (int entry = 0; entry < 4;) {
            const int phase = block[entry];
            if (phase > 0 && used[phase]) {
                PhaseIdsBlockDelete(block, entry); // the next one has moved here
                continue;
            }
            if (phase > 0) used[phase] = true;
            ++entry;
        }

    for (int phase = 1; phase <= kMaxPhaseId; ++phase) {
        const bool exists = GetPhaseObject(phase) != nullptr;
        if (exists == used[phase]) continue;
        if (exists && mTimePlanIsLocked) {
            PhaseIdsBlockAdd(mTimePlanPedHoldPhases[1], phase);
            continue;
        }
        if (exists)
            SetPhase(phase, nullptr);
        else
            CreateNewPhase(phase); // unless it has no place in the rings
        otherPhases = otherPhases || exists || GetPhaseObject(phase);
    }
    if (changed || otherPhases) AddToTimePlanChanges(dirStartsCycle);
    return otherPhases;
}

// Splits belong to the sequence that they were made for: it stays as it is stored until somebody
// changes the lanes or phases of a movement.
bool TSTimePlan::MayOrderPhases() const {
    return sSequencePlan::FromBits(SequencePlan).Has(spAuto) && !mTimePlanIsLocked &&
           !mSequenceIsStored;
}

void TSTimePlan::setDynPhases() {
    const bool otherPhases = AddRemovePhases();
    const auto isEdited = [](const TSSignal* signal) {
        return signal->mNodeCurChanges.Has(dirSetPhases);
    };
    if (MayOrderPhases() && (otherPhases || std::ranges::any_of(Signals(), isEdited)))
        SetAutoPhaseSequence();
    UpdRingBarrs();

    mDynamicBarrierRingPosPhases = {};
    dynPhPosn = {};
    for (int b = 1; b <= 4; ++b)
        for (int r = 1; r <= 4; ++r) {
            int position = 0;
            for (const int phase : mTimePlaneBarRingPosPhases[b][r]) {
                if (phase == 0 || !GetPhaseObject(phase)) continue;
                mDynamicBarrierRingPosPhases[b][r][++position] = phase;
                dynPhPosn[phase] = position;
            }
        }
    FindReferencePhases();
}

// One for each ring, all in one barrier: as the user chose, else the ring's first even phase there,
// else its last one.
void TSTimePlan::FindReferencePhases() {
    dynRefPhase = {};
    int barrier = 0;
    for (int r = 1; r <= 4; ++r) {
        const int chosen = mRingsRefPhaseIds[r];
        if (chosen == 0 || !GetPhaseObject(chosen)) continue;
        if (barrier == 0) barrier = mTimePlanBarriers[chosen];
        if (mTimePlanBarriers[chosen] == barrier && mTimePlanRings[chosen] == r)
            dynRefPhase[r] = chosen;
    }
    for (int b = 1; b <= 4 && barrier == 0; ++b)
        for (int r = 1; r <= 4; ++r)
            if (DynamicPhaseId(b, r, 1) != 0) barrier = b;
    for (int r = 1; r <= 4 && barrier > 0; ++r) {
        if (dynRefPhase[r] > 0) continue;
        for (const int phase : mDynamicBarrierRingPosPhases[barrier][r]) {
            if (phase == 0) break;
            dynRefPhase[r] = phase;
            if (IsEven(phase)) break;
        }
    }
    for (int phase = 1; phase <= kMaxPhaseId; ++phase) {
        const int ring = GetPhaseObject(phase) ? mTimePlanRings[phase] : 0;
        bIsRefPhase[phase] = ring > 0 && dynRefPhase[ring] == phase;
    }
}

namespace {

// Phases 1 to 4 and 9 to 12 stand in ring 1 of the standard layout, 5 to 8 and 13 to 16 in ring 2.
int StandardRing(int phase) {
    return phase < 1 || phase > 16 ? 0 : (phase - 1) / 4 % 2 + 1;
}

// Whether movements would run into each other if the barrier's phases ran in two rings side by
// side.
bool CollideSideBySide(const TSTimePlan& plan, int barrier) {
    using Greens = std::vector<std::pair<const TSLaneGroup*, SIM_ProtPermPhaseType>>;
    for (const TSSignal* signal : plan.Signals()) {
        std::array<Greens, 3> byRing;
        ForEachLaneGroup(*signal, [&](const TSLaneGroup& group) {
            for (const SIM_ProtPermPhaseType green : {SIM_PROTECTED, SIM_PERMITTED})
                for (const int phase : group.mControlPhaseIds[green].ids)
                    if (phase > 0 && plan.mTimePlanBarriers[phase] == barrier)
                        byRing.at(static_cast<std::size_t>(StandardRing(phase)))
                            .emplace_back(&group, green);
        });
        for (const auto& [one, green] : byRing[1])
            for (const auto& [other, otherGreen] : byRing[2])
                if (Collide(*one, green, *other, otherGreen)) return true;
    }
    return false;
}

} // namespace

// The phases of a barrier run in two rings side by side, or else one after the other in one ring.
void TSTimePlan::SetAutoPhaseSequence() {
    std::array<bool, 5> singleRing{}; // by barrier
    for (int b = 1; b <= 4; ++b)
        singleRing[static_cast<std::size_t>(b)] = CollideSideBySide(*this, b);
    setPhaseSeq(singleRing, true);
}

int TSTimePlan::GetRefPhaseOld() const {
    int result = 0;
    for (const int phase : mRingsRefPhaseIds) {
        if (phase > 0) result = result * 100 + phase;
        if (result > 100) break;
    }
    return result;
}

int TSTimePlan::GetRefOffset(bool actuated) const {
    const int first = GetFirstPhase();
    if (first == 0) return 0;
    const TSPhase& phase = *GetPhaseObject(first);
    return actuated ? phase.actinfo[kAveraged].mActInfoPhaseOffset : phase.mPhaseOffset;
}

int TSTimePlan::GetMinCycle() const {
    int cycle = 0;
    for (const auto& barrier : mDynamicBarrierRingPosPhases) {
        int longest = 0;
        for (const auto& ring : barrier) {
            int sum = 0;
            for (const int phase : ring)
                if (phase != 0) sum += GetPhaseObject(phase)->minSplit;
            longest = std::max(longest, sum);
        }
        cycle += longest;
    }
    return cycle;
}

int TSTimePlan::GetMaxSplit(const SIM_PhaseIdsBlock& prot, const SIM_PhaseIdsBlock& perm) const {
    const SIM_PhaseIdsBlock& block = prot[0] > 0 ? prot : perm;
    if (block[0] <= 0) return 0;
    int sum = 0;
    for (const int phase : block.ids)
        if (const TSPhase* object = phase > 0 ? GetPhaseObject(phase) : nullptr)
            sum += object->maxSplit;
    return sum;
}

void TSTimePlan::UpdateMaxSplit() {
    for (int phase = 1; phase <= kMaxPhaseId; ++phase)
        if (TSPhase* object = GetPhaseObject(phase)) object->UpdatePhaseMaxSplit();
}

void TSTimePlan::ForgetFileInput() {
    mDesiredOffset = -1;
    mPhaseWithStart = 0;
    mSequenceIsStored = false;
    for (int phase = 1; phase <= kMaxPhaseId; ++phase)
        if (TSPhase* object = GetPhaseObject(phase)) object->mSPhaseDatMaxGreen = 0;
}

void TSTimePlan::TakeFileInput(const TSTimePlan& from) {
    mDesiredOffset = from.mDesiredOffset;
    mPhaseWithStart = from.mPhaseWithStart;
    mSequenceIsStored = from.mSequenceIsStored;
    for (int phase = 1; phase <= kMaxPhaseId; ++phase)
        if (GetPhaseObject(phase) && from.GetPhaseObject(phase))
            GetPhaseObject(phase)->mSPhaseDatMaxGreen =
                from.GetPhaseObject(phase)->mSPhaseDatMaxGreen;
}

// ---- start times ----

void TSTimePlan::SetCYcle() {
    const int former = GetTimePlanOffset();
    setDynPhases();
    const int reference = GetOffsetRefPhase();
    const bool hasStart = reference == 0 || GetPhaseObject(reference)->mExtendedSplit > 0;
    int offset = hasStart ? GetTimePlanOffset() : former; // a phase that has just come has none
    if (mDesiredOffset >= 0) offset = mDesiredOffset;
    const TSPhase* started =
        mDesiredOffset < 0 && mPhaseWithStart > 0 ? GetPhaseObject(mPhaseWithStart) : nullptr;
    const int start = started ? started->mPhaseOffset : 0;

    RingPhases phases;
    for (int phase = 1; phase <= kMaxPhaseId; ++phase)
        if (const TSPhase* object = GetPhaseObject(phase)) phases[phase] = {object->maxSplit, true};
    constexpr int kShortestCycle = 30;
    // A new signal gets its phases with its lanes, and has the network's cycle until then.
    if (const int cycle = LayOutRings(mTimePlaneBarRingPosPhases, phases); cycle > 0)
        mTimePlanCycle = Narrow<int16_t>(std::max(cycle, kShortestCycle));
    for (int phase = 1; phase <= kMaxPhaseId; ++phase) {
        TSPhase* object = GetPhaseObject(phase);
        if (!object || dynPhPosn[phase] == 0) continue;
        object->mPhaseOffset = Narrow<int16_t>(phases[phase].start);
        object->mExtendedSplit = phases[phase].length;
    }
    if (TimePlanControlTypeIsActuated()) return;
    if (started)
        IncreaseTimePlanOffset(ModCycle(start - started->mPhaseOffset, mTimePlanCycle), false);
    else
        SetOffsetForInt(offset);
}

void TSTimePlan::SetOffsetForInt(int time) {
    IncreaseTimePlanOffset(ModCycle(time - GetTimePlanOffset(), mTimePlanCycle), false);
}

void TSTimePlan::IncreaseTimePlanOffset(int change, bool inRecalculation) {
    if (change == 0) return;
    std::optional<NetTrans> trans;
    if (!inRecalculation) {
        trans.emplace(*mTimePlanNet);
        saveForUndo();
    }
    const auto shift = [&](int time) { return ModCycle(time + change, mTimePlanCycle); };
    for (int phase = 1; phase <= kMaxPhaseId; ++phase)
        if (TSPhase* object = GetPhaseObject(phase)) {
            object->mPhaseOffset = static_cast<int16_t>(shift(object->mPhaseOffset));
            for (TActInfo& info : object->actinfo)
                info.mActInfoPhaseOffset = shift(info.mActInfoPhaseOffset);
        }
    AddToTimePlanChanges(dirTiming);
    if (trans) trans->end();
}

// ---- a single split ----

int TSTimePlan::LastPhaseOf(int barrier, int ring) const {
    int last = 0;
    for (const int phase : mDynamicBarrierRingPosPhases[barrier][ring])
        if (phase != 0) last = phase;
    return last;
}

// The next one that holds phases, after the last one again the first.
int TSTimePlan::NextBarrier(int barrier) const {
    for (int step = 1; step <= 3; ++step) {
        const int next = (barrier - 1 + step) % 4 + 1;
        for (int r = 1; r <= 4; ++r)
            if (DynamicPhaseId(next, r, 1) != 0) return next;
    }
    return barrier;
}

namespace {

// A phase gives or takes time at its end; its green stays with the split unless it was shorter than
// its barrier.
void ExtendSplit(TSPhase& phase, int change) {
    if (phase.mExtendedSplit == phase.maxSplit)
        phase.maxSplit = Narrow<int16_t>(phase.maxSplit + change);
    phase.mExtendedSplit += change;
    phase.maxSplit = static_cast<int16_t>(std::min<int>(phase.maxSplit, phase.mExtendedSplit));
}

int Spare(const TSPhase& phase) {
    return phase.mExtendedSplit - phase.MinSplitAllowed();
}

} // namespace

TSTimePlan::SplitLimits TSTimePlan::GetMinMaxSplit(int phase) const {
    const TSPhase& own = *GetPhaseObject(phase);
    const int barrier = mTimePlanBarriers[phase], ring = mTimePlanRings[phase],
              position = dynPhPosn[phase];
    const int behind = position < 4 ? DynamicPhaseId(barrier, ring, position + 1) : 0;
    if (behind != 0)
        return {own.MinSplitAllowed(), own.maxSplit + Spare(*GetPhaseObject(behind)),
                own.MinSplitAllowed()};

    // The last phase moves the barrier: all rings before and behind it have to follow.
    int shrinks = Spare(own);
    for (int r = 1; r <= 4; ++r)
        if (const int last = LastPhaseOf(barrier, r); last != 0)
            shrinks = std::min(shrinks, Spare(*GetPhaseObject(last)));
    int grows = mTimePlanCycle;
    const int next = NextBarrier(barrier);
    for (int r = 1; r <= 4; ++r)
        if (const int first = DynamicPhaseId(next, r, 1); first != 0) {
            const TSPhase& follower = *GetPhaseObject(first);
            grows = std::min(grows, follower.maxSplit - follower.MinSplitAllowed());
        }
    return {own.MinSplitAllowed(), own.mExtendedSplit + grows, own.mExtendedSplit - shrinks};
}

void TSTimePlan::SetSingleSplit(int phase, int split, bool keepOffset) {
    const int offset = keepOffset ? GetTimePlanOffset() : 0;
    const SplitLimits limits = GetMinMaxSplit(phase);
    split = std::min(std::max(split, limits.min), limits.max);
    TSPhase& own = *GetPhaseObject(phase);
    const int change = split - own.maxSplit;
    if (change == 0) return;
    saveForUndo();

    const int barrier = mTimePlanBarriers[phase], ring = mTimePlanRings[phase],
              position = dynPhPosn[phase];
    const int behind = position < 4 ? DynamicPhaseId(barrier, ring, position + 1) : 0;
    const auto startLater = [this](TSPhase& follower, int by) {
        ExtendSplit(follower, -by);
        follower.mPhaseOffset =
            static_cast<int16_t>(ModCycle(follower.mPhaseOffset + by, mTimePlanCycle));
    };
    own.maxSplit = Narrow<int16_t>(own.maxSplit + change);
    if (behind != 0) {
        own.mExtendedSplit += change;
        startLater(*GetPhaseObject(behind), change);
    } else {
        const int barrierMoves = std::max(split, limits.minBarrier) - own.mExtendedSplit;
        own.mExtendedSplit += barrierMoves;
        for (int r = 1; r <= 4; ++r)
            if (const int last = r == ring ? 0 : LastPhaseOf(barrier, r); last != 0)
                ExtendSplit(*GetPhaseObject(last), barrierMoves);
        const int next = NextBarrier(barrier);
        for (int r = 1; r <= 4 && barrierMoves != 0; ++r)
            if (const int first = DynamicPhaseId(next, r, 1); first != 0)
                startLater(*GetPhaseObject(first), barrierMoves);
    }
    if (keepOffset) SetOffsetForInt(offset);
    AddToTimePlanChanges({dirTiming, dirStartsCycle});
}
