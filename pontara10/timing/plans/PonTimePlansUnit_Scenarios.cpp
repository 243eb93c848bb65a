// Plans: recalculation, and the five cycles by which actuated control is judged.
#include "CommonExceptionsUnit.h"
#include "PonGrapHelpUnit.h"
#include "PonNodeSUnit.h"
#include "PonTimePlansUnit.h"
#include <algorithm>
#include <optional>

namespace {

constexpr int kLeastCycle = 30;

} // namespace

// ---- recalculation ----

void TSTimePlan::RecalcIntFactors(int stage) {
    std::optional<NodeReader> reader;
    if (stage > 2) reader.emplace(mFactorsRead, mTimePlanNet->ChangesOfNodes());
    setDynPhases();
    const std::vector<TSSignal*> signals = Signals();
    for (TSSignal* signal : signals) signal->RecalcStage1(stage);
    if (stage > 2) {
        for (TSSignal* signal : signals) signal->CalcNodeRTORCap();
        SkipGapWrapper();
        if (mTimePlanControlType != PRETIMED_CONTROLLER_TYPE) MatchGreensAndFlows();
    }
    for (TSSignal* signal : signals) signal->RecalcStage2(stage);
}

// An actuated green ends when its queue has left, and left turns that wait for gaps leave the
// slower the shorter their green is. So the two are found together, by half steps: whole ones would
// go to and fro between a long and a short green.
void TSTimePlan::MatchGreensAndFlows() {
    constexpr int kMostRounds = 4, kSameFlow = 10;
    std::vector<TSLaneGroup*> waiting;
    for (const TSSignal* signal : Signals())
        ForEachLaneGroup(*signal, [&waiting](TSLaneGroup& group) {
            if (group.WaitsForGaps()) waiting.push_back(&group);
        });
    for (int round = 0; round < kMostRounds; ++round) {
        bool differ = false;
        for (TSLaneGroup* group : waiting) {
            const auto before = group->mLGPhaseSatFlowRate;
            group->CalcAdjustedSat(3);
            group->UpdateLGPhases();
            for (int i = 0; i < kMaxLGPhases; ++i) {
                auto& flow = group->mLGPhaseSatFlowRate[i];
                differ = differ || std::abs(flow - before[i]) > kSameFlow;
                flow = (flow + before[i]) / 2;
            }
        }
        if (!differ) return;
        RunScenarios();
    }
}

void TSTimePlan::SetTimePlanNodesNeedToRecalc() {
    for (TSSignal* signal : Signals()) signal->mSignal_NeedsRecalc = true;
}

void TSTimePlan::RecalcFloatDeparts() {
    const std::vector<TSSignal*> signals = Signals();
    for (int pass = 1; pass <= kFlowPasses; ++pass)
        for (TSSignal* signal : signals) signal->SetDeparts({}, pass);
}

void TSTimePlan::calcOverQueues() {
    for (TSSignal* signal : Signals())
        ForEachApproach(*signal, [](TSApproach& approach) {
            if (approach.mAppSourceNodeId == 0) return;
            ForEachLaneGroup(approach, [](TSLaneGroup& group) { group.CalcOverQueues(); });
        });
}

void TSTimePlan::FindInputs() {
    const NodeReader reader(mInputsRead, mTimePlanNet->ChangesOfNodes());
    const int filter = TimePlanControlTypeIsActuated() ? -mTimePlanNodesIds[1] : mTimePlanCycle;
    for (TSLaneGroup* group : LoadedLaneGroups()) {
        group->inpFlow.FindInputs(*mTimePlanNet, filter, group->SLaneGroupSApproach(),
                                  group->mLaneGroupDirection);
        group->IsConstrained();
    }
    for (TSSignal* signal : Signals()) signal->ListUpstreamSignals();
}

// ---- scenarios ----

void TSTimePlan::FindPhaseLgLists() {
    const auto fill = [this](std::vector<TSLaneGroup*>& list, int phase, sPhaseType kind) {
        list.clear();
        for (TCLaneGroup* group : GetLGList(phase, kind))
            list.push_back(static_cast<TSLaneGroup*>(group));
    };
    for (int phase = 1; phase <= kMaxPhaseId; ++phase)
        if (TSPhase* object = GetPhaseObject(phase)) {
            fill(object->lgListExtend, phase, {lglByLane, lglExtend});
            fill(object->lgListCall, phase, {lglByLane, lglCall});
        }
}

void TSTimePlan::SkipGapWrapper() {
    FindPhaseLgLists();
    RunScenarios();
}

void TSTimePlan::RunScenarios() {
    try {
        calcOverQueues();
        const bool actuated = TimePlanControlTypeIsActuated();
        const int passes = mTimePlanControlType == PRETIMED_CONTROLLER_TYPE ? 1 : 2;
        for (int s = 1; s <= kScenarios; ++s) {
            for (int phase = 1; phase <= kMaxPhaseId; ++phase)
                if (TSPhase* object = GetPhaseObject(phase)) object->SetActPretimed(s);
            int cycle = mTimePlanCycle;
            for (int pass = 1; pass <= passes; ++pass) {
                SkipGap(pass, frActInfoInternals, cycle, s);
                if (!actuated) continue;
                DwellTimeAdjust(s);
                cycle = actCycles[s];
            }
        }
        CalcAvgActGreens();
    } catch (std::exception& error) { RaisePreparedException(error, "TSTimePlan.SkipGapWrapper"); }
}

// One walk around the rings and barriers for one scenario. A coordinated plan begins with its
// reference phases and closes with them: they take whatever the other phases leave, so that the
// cycle stays what it is.
//
//     | reference barrier | barrier | barrier | reference barrier |
//       from the ref. phase                     up to its saved end
class RingWalk {
public:
    RingWalk(TSTimePlan& timePlan, int walkPass, sFlowRecalcs recalcs, int givenCycle, int s)
        : plan(timePlan), pass(walkPass), flags(recalcs), cycle(givenCycle), scenario(s) {
        for (int phase = 1; phase <= kMaxPhaseId; ++phase)
            if (plan.GetPhaseObject(phase)) {
                rings = std::max(rings, plan.mTimePlanRings[phase]);
                barriers = std::max(barriers, plan.mTimePlanBarriers[phase]);
            }
        actuated = plan.TimePlanControlTypeIsActuated();
        started = actuated;
        wrap = actuated ? kEndlessWrap : plan.mTimePlanCycle;
    }

    void Run() {
        plan.DwellTime10[scenario] = 0;
        const int reference = actuated ? 0 : ReferenceBarrier();
        if (reference == 0) {
            for (int b = 1; b <= barriers; ++b) Ordinary(b);
        } else {
            OpenReference(reference);
            for (int b = reference + 1; b <= barriers; ++b) Ordinary(b);
            for (int b = 1; b < reference; ++b) Ordinary(b);
            CloseReference(reference);
        }
        for (int phase = 1; phase <= kMaxPhaseId; ++phase)
            if (TSPhase* object = plan.GetPhaseObject(phase);
                object && object->actinfo[scenario].bSkip)
                object->actinfo[scenario].tcTermCode = tcSkip;
        plan.actCycles[scenario] =
            actuated ? std::max(barrierEnd, kLeastCycle) : plan.mTimePlanCycle;
    }

private:
    TActInfo& Info(int phase) const { return plan.GetPhaseObject(phase)->actinfo[scenario]; }
    bool Serve(int phase, int ring) {
        const bool served =
            plan.GetPhaseObject(phase)->SkipGap(cycle, scenario, flags, ringTime[ring], pass);
        if (served) ringServed[ring] = true;
        return served;
    }
    int ReferenceBarrier() const {
        for (int r = 1; r <= rings; ++r)
            if (const int phase = plan.dynRefPhase[r]; phase > 0 && plan.GetPhaseObject(phase))
                return plan.mTimePlanBarriers[phase];
        return 0;
    }
    // The cycle begins at the yield point of the first phase there, as long as nothing has been
    // served.
    void StartAtYieldPoint(int barrier) {
        for (int r = 1; r <= rings && !started; ++r)
            if (const int phase = plan.DynamicPhaseId(barrier, r, 1); phase != 0) {
                barrierEnd = plan.GetYieldPoint(phase);
                ringTime.fill(barrierEnd);
                referenceEnd.fill(barrierEnd);
                return;
            }
    }

    void Ordinary(int barrier) {
        StartAtYieldPoint(barrier);
        ringServed.fill(false);
        for (int r = 1; r <= rings; ++r)
            for (const int phase : plan.mDynamicBarrierRingPosPhases[barrier][r]) {
                if (phase == 0) break;
                if (Serve(phase, r)) started = true;
            }
        if (std::none_of(ringServed.begin(), ringServed.end(), [](bool served) { return served; }))
            return;
        for (int r = 1; r <= rings; ++r)
            if (!ringServed[r]) HoldDualEntry(barrier, r);
        LevelRings(barrier, false);
    }

    // A ring without a call comes along with its dual-entry phase.
    void HoldDualEntry(int barrier, int ring) {
        int held = 0;
        for (const int phase : plan.mDynamicBarrierRingPosPhases[barrier][ring])
            if (phase != 0 && plan.GetPhaseObject(phase)->mPhaseDualEntry) held = phase;
        if (held == 0) return;
        TActInfo& info = Info(held);
        info.bSkip = false;
        info.mActInfoPhaseOffset = ringTime[ring];
        info.tcTermCode = tcHold;
        ringTime[ring] += info.nActualSplit10;
        ringServed[ring] = true;
    }

    // All rings cross the barrier together: the last phase served in a shorter one waits.
    void LevelRings(int barrier, bool reference) {
        int longest = 0;
        for (int r = 1; r <= rings; ++r)
            if (ringServed[r])
                longest = std::max(longest, ModCycleNonZero(ringTime[r] - origin, wrap));
        barrierEnd = ModCycle(origin + longest, wrap);
        for (int r = 1; r <= rings; ++r) {
            if (!ringServed[r]) {
                if (reference || !started) referenceEnd[r] = barrierEnd;
            } else if (const int wait = longest - ModCycleNonZero(ringTime[r] - origin, wrap);
                       wait > 0) {
                const int last = LastServed(barrier, r);
                if (last == 0) continue;
                Info(last).nActualSplit10 += wait;
                Info(last).tcTermCode = tcHold;
                if (reference && last == plan.dynRefPhase[r]) referenceEnd[r] = barrierEnd;
            }
            ringTime[r] = barrierEnd;
        }
    }
    int LastServed(int barrier, int ring) const {
        int last = 0;
        for (const int phase : plan.mDynamicBarrierRingPosPhases[barrier][ring])
            if (phase != 0 && !Info(phase).bSkip) last = phase;
        return last;
    }

    // From the reference phases on, which begin at their fixed place in the cycle.
    void OpenReference(int barrier) {
        for (int r = 1; r <= rings; ++r)
            if (const int first = plan.DynamicPhaseId(barrier, r, 1); first != 0) {
                origin = plan.GetPhaseObject(first)->mPhaseOffset;
                ringTime[r] = -1;
            }
        ringServed.fill(false);
        for (int r = 1; r <= rings; ++r) {
            const int from = ReferencePosition(r);
            for (int position = from; position >= 1 && position <= 4; ++position) {
                const int phase = plan.DynamicPhaseId(barrier, r, position);
                if (phase == 0) break;
                const bool isReference = position == from;
                if (isReference)
                    ringTime[r] = plan.GetPhaseObject(phase)->mPhaseOffset;
                else if (!ringServed[r]) // nobody has called the reference phase, which ends here
                    ringTime[r] = referenceEnd[r] = Earlier(
                        plan.GetYieldPoint(phase), plan.GetPhaseObject(phase)->mPhaseOffset);
                if (!Serve(phase, r)) continue;
                if (isReference) referenceEnd[r] = ringTime[r];
                if (!isReference || plan.YieldPoint != ypLate) started = true;
            }
        }
        LevelRings(barrier, true);
    }
    // Which of two times comes first in the reference barrier
    int Earlier(int one, int other) const {
        return ModCycle(one - origin, wrap) < ModCycle(other - origin, wrap) ? one : other;
    }
    int ReferencePosition(int ring) const {
        return plan.dynRefPhase[ring] > 0 ? plan.dynPhPosn[plan.dynRefPhase[ring]] : 0;
    }

    void CloseReference(int barrier) {
        StartAtYieldPoint(barrier);
        for (int r = 1; r <= rings; ++r) {
            const int last = ReferencePosition(r);
            for (int position = 1; position < last; ++position)
                if (Serve(plan.DynamicPhaseId(barrier, r, position), r)) started = true;
            if (last == 0) continue;
            const int reference = plan.dynRefPhase[r];
            Serve(reference, r);
            TActInfo& info = Info(reference);
            info.bSkip = false;
            info.nActualSplit10 =
                ModCycleNonZero(referenceEnd[r] - info.mActInfoPhaseOffset, plan.mTimePlanCycle);
            info.tcTermCode = tcCoordinated;
        }
    }

    TSTimePlan& plan;
    const int pass;
    const sFlowRecalcs flags;
    const int cycle, scenario;
    int rings = 1, barriers = 1;
    bool actuated, started; // started: a phase has been served, so the cycle has a beginning
    int wrap;
    int origin = 0, barrierEnd = 0;
    IndexedArray<int, 1, 4> ringTime{};     // when the ring's next phase starts
    IndexedArray<int, 1, 4> referenceEnd{}; // of the ring's reference phase
    IndexedArray<bool, 1, 4> ringServed{};  // in the present barrier
};

void TSTimePlan::SkipGap(int pass, sFlowRecalcs flags, int cycle, int scenario) {
    RingWalk(*this, pass, flags, cycle, scenario).Run();
}

// From when on a phase may follow the reference phases.
int TSTimePlan::GetYieldPoint(int phase) const {
    if (TimePlanControlTypeIsActuated()) return 0;
    const int origin = GetFirstPhaseOffset();
    int earliest = -1;
    const auto take = [&earliest](int time) {
        earliest = earliest < 0 ? time : std::min(earliest, time);
    };
    if (YieldPoint == ypLate) {
        take(ModCycle(GetPhaseObject(phase)->mPhaseOffset - origin, mTimePlanCycle));
        for (int r = 1; r <= 4; ++r)
            if (const int first = DynamicPhaseId(mTimePlanBarriers[phase], r, 1);
                first != 0 && r != mTimePlanRings[phase])
                take(ModCycle(GetPhaseObject(first)->mPhaseOffset - origin, mTimePlanCycle));
    } else {
        const auto exists = [this](int reference) {
            return reference > 0 && GetPhaseObject(reference);
        };
        const bool chosen = std::any_of(mRingsRefPhaseIds.begin(), mRingsRefPhaseIds.end(), exists);
        for (int r = 1; r <= 4; ++r) {
            // the phases that stand in for missing ones
            const int reference = chosen ? mRingsRefPhaseIds[r] : dynRefPhase[r];
            if (exists(reference) && GetPhaseObject(reference)->maxSplit != mTimePlanCycle)
                take(ModCycleNonZero(GetPhaseObject(reference)->GetExtendedSplitFinishTime() -
                                         origin,
                                     mTimePlanCycle));
        }
    }
    return ModCycle(origin + earliest, mTimePlanCycle);
}

// ---- dwell: an actuated signal rests in its recalled phases until somebody else is likely to have
// come ----

namespace {

constexpr int kNobodyComes = 1200, kLongestDwell = 150, kShortestRest = 100, kLongestRest = 1200;

struct DwellPhases {
    bool possible = true; // no more than one recalled phase in a ring, all in one barrier
    int barrier = 0;
    IndexedArray<int, 1, 4> phases{}; // by ring
};

DwellPhases FindDwellPhases(const TSTimePlan& plan) {
    DwellPhases dwell;
    for (int phase = 1; phase <= kMaxPhaseId; ++phase) {
        const TSPhase* object = plan.GetPhaseObject(phase);
        const int ring = plan.mTimePlanRings[phase], barrier = plan.mTimePlanBarriers[phase];
        if (!object || object->mPhaseRecall == NO_RECALL || ring == 0) continue;
        if (dwell.phases[ring] != 0 || (dwell.barrier != 0 && dwell.barrier != barrier))
            return {.possible = false};
        dwell.phases[ring] = phase;
        dwell.barrier = barrier;
    }
    if (dwell.barrier == 0) return dwell;
    for (int r = 1; r <= 4; ++r) {
        if (dwell.phases[r] != 0) continue;
        int last = 0, lastEven = 0;
        for (const int phase : plan.mDynamicBarrierRingPosPhases[dwell.barrier][r]) {
            if (phase == 0) break;
            last = phase;
            if (IsEven(phase)) lastEven = phase;
        }
        dwell.phases[r] = lastEven != 0 ? lastEven : last;
    }
    return dwell;
}

// The green that a dwelling phase has in any case.
int AssuredGreen(const TSPhase& phase) {
    switch (phase.mPhaseRecall) {
    case NO_RECALL:
    case MIN_RECALL: return phase.mPhaseMinGreen;
    case PED_RECALL:
    case MAX_RECALL: return phase.mIsPedestrianPhase ? phase.mWalkTime : phase.GetGreen();
    default: return 0;
    }
}

// The dwelling phases last longer, and those after them begin later.
void Rest(const TSTimePlan& plan, int scenario, const DwellPhases& dwell, int rest) {
    for (int phase = 1; phase <= kMaxPhaseId; ++phase) {
        TSPhase* object = plan.GetPhaseObject(phase);
        const int ring = plan.mTimePlanRings[phase], barrier = plan.mTimePlanBarriers[phase];
        if (!object || ring == 0) continue;
        TActInfo& info = object->actinfo[scenario];
        const int dwelling = dwell.phases[ring];
        if (phase == dwelling) {
            info.nActualSplit10 += rest;
            info.nDwellTime10 += rest;
            info.tcTermCode = tcDwell;
        } else if (barrier > dwell.barrier || (barrier == dwell.barrier && dwelling != 0 &&
                                               plan.dynPhPosn[phase] > plan.dynPhPosn[dwelling])) {
            info.mActInfoPhaseOffset += rest;
        }
    }
}

} // namespace

void TSTimePlan::DwellTimeAdjust(int scenario) {
    const DwellPhases dwell = FindDwellPhases(*this);
    if (!dwell.possible) return;
    const int cycle = actCycles[scenario];
    int restEnds = dwell.barrier == 0 ? cycle : 0;
    for (const int phase : dwell.phases)
        if (phase != 0) {
            const TSPhase& object = *GetPhaseObject(phase);
            restEnds = std::max(restEnds, ModCycle(object.actinfo[scenario].mActInfoPhaseOffset +
                                                       AssuredGreen(object),
                                                   cycle));
        }

    // Who has arrived elsewhere by then
    int64_t volume = 0, waiting = 0;
    for (const TSLaneGroup* group : LoadedLaneGroups()) {
        const int id = group->mExtendPhaseIdsBlock[0];
        const TSPhase* phase = id > 0 ? GetPhaseObject(id) : nullptr;
        const int ring = phase ? mTimePlanRings[id] : 0;
        if (ring == 0 || dwell.phases[ring] == id) continue;
        const TActInfo& info = phase->actinfo[scenario];
        const int greenEnds = info.mActInfoPhaseOffset +
                              (info.bSkip ? 0 : info.nActualSplit10 - phase->PhaseYelPlusRedTime());
        volume += group->adjVols[scenario];
        waiting += int64_t{group->adjVols[scenario]} *
                   ModCycle(restEnds - greenEnds + group->MaxTravelTIme(), cycle);
    }

    int rest = 0;
    if (waiting < TFlowPattern::kSomeoneLikely)
        rest = volume > 0 ? static_cast<int>((TFlowPattern::kSomeoneLikely - waiting) / volume)
                          : kNobodyComes;
    rest = std::min(std::max(rest, kShortestRest - cycle), kLongestDwell);
    rest = std::max(std::min(rest, kLongestRest - cycle), 0);
    if (rest == 0) return;
    actCycles[scenario] += rest;
    if (dwell.barrier == 0) {
        DwellTime10[scenario] = rest;
        return;
    }
    Rest(*this, scenario, dwell, rest);
}

int TSTimePlan::GetDwellTime(int scenario, int& start) const {
    start = 0;
    if (!TimePlanControlTypeIsActuated()) return 0;
    if (const int dwell = DwellTime10[scenario]; dwell > 0) {
        start = actCycles[scenario] - dwell;
        return dwell;
    }
    int result = 0;
    for (int phase = 1; phase <= kMaxPhaseId; ++phase)
        if (const TSPhase* object = GetPhaseObject(phase);
            object && object->actinfo[scenario].nDwellTime10 > 0) {
            start = std::max(start, object->actinfo[scenario].mActInfoPhaseOffset + kGreenStarts);
            result = object->actinfo[scenario].nDwellTime10;
        }
    return result;
}

// ---- the averaged timing ----

namespace {

// One after the other in their rings, which meet at the barriers.
void PlaceAveragedPhases(const TSTimePlan& plan) {
    int barrierStart = 0;
    for (int b = 1; b <= 4; ++b) {
        int end = barrierStart;
        for (int r = 1; r <= 4; ++r) {
            int time = barrierStart;
            for (const int phase : plan.mDynamicBarrierRingPosPhases[b][r]) {
                if (phase == 0) break;
                TSPhase& object = *plan.GetPhaseObject(phase);
                object.actinfo[kAveraged].mActInfoPhaseOffset = time;
                time += object.GetActSplit(kAveraged);
            }
            end = std::max(end, time);
        }
        barrierStart = end;
    }
}

} // namespace

void TSTimePlan::CalcAvgActGreens() {
    for (int phase = 1; phase <= kMaxPhaseId; ++phase)
        if (TSPhase* object = GetPhaseObject(phase)) object->CalcAvgActGreens();

    const auto ringSplit = [this](int barrier, int ring) {
        int sum = 0;
        for (const int phase : mDynamicBarrierRingPosPhases[barrier][ring])
            if (phase != 0) sum += GetPhaseObject(phase)->GetActSplit(kAveraged);
        return sum;
    };
    int total = 0;
    for (int b = 1; b <= 4; ++b) {
        IndexedArray<int, 1, 4> splits;
        for (int r = 1; r <= 4; ++r) splits[r] = ringSplit(b, r);
        const int longest = *std::max_element(splits.begin(), splits.end());
        total += longest;
        for (int r = 1; r <= 4; ++r) {
            if (splits[r] == 0 || splits[r] == longest) continue;
            int last = 0;
            for (const int phase : mDynamicBarrierRingPosPhases[b][r])
                if (phase != 0 && GetPhaseObject(phase)->GetActSplit(kAveraged) != 0) last = phase;
            GetPhaseObject(last)->actinfo[kAveraged].nActualSplit10 += longest - splits[r];
        }
    }

    const bool actuated = TimePlanControlTypeIsActuated();
    actCycles[kAveraged] = actuated ? std::max(total, kLeastCycle) : mTimePlanCycle;
    if (!actuated && total != mTimePlanCycle)
        for (const int phase : dynRefPhase)
            if (TSPhase* object = phase > 0 ? GetPhaseObject(phase) : nullptr) {
                int32_t& split = object->actinfo[kAveraged].nActualSplit10;
                split = std::max(split + mTimePlanCycle - total, object->PhaseYelPlusRedTime());
            }

    PlaceAveragedPhases(*this);
}

int TSTimePlan::GetAvarageActCycle() const {
    double sum = 0;
    for (int s = 1; s <= kScenarios; ++s) sum += actCycles[s];
    return Round(sum / kScenarios);
}

double TSTimePlan::findMaxVC() {
    double highest = 0;
    for (const TSLaneGroup* group : LoadedLaneGroups()) {
        DelayInfo info;
        group->CalcVCRatioAct(info);
        if (info.x < 0) return 9999;
        highest = std::max(highest, info.x);
    }
    return highest;
}
