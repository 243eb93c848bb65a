// Plans: edits.
#include "ActivityLog.h"
#include "PonCalcNetworkUnit.h"
#include "PonNodeSUnit.h"
#include "PonTimePlansUnit.h"
#include "Wrapping.h"
#include <algorithm>
#include <functional>
#include <ranges>

namespace {

// 206 names phases 2 and 6, 20608 three of them.
std::vector<int> PhasesOfNumber(int number) {
    std::vector<int> phases;
    for (; number > 0; number /= 100)
        if (const int phase = number % 100; phase >= 1 && phase <= kMaxPhaseId)
            phases.insert(phases.begin(), phase);
    return phases;
}

// Whether detectors call the phase for all whose green it is.
bool IsCalled(const TCTimePlan& plan, int phase) {
    constexpr int kPlacesCalls = 1;
    const auto calls = [phase](const TCLaneGroup* group) {
        const auto detectors = group->mLaneGroupDetects | std::views::take(group->mDetectsNumber);
        return PhaseIdsBlockHasId(group->mExtendPhaseIdsBlock, phase) &&
               std::ranges::any_of(detectors, [](const DetectorRecord& detector) {
                   return (detector.mDetectorType & kPlacesCalls) != 0;
               });
    };
    const auto hasLanes = [](const TCLaneGroup* group) { return group->mLaneGroupLanesNumber > 0; };
    std::vector<TCLaneGroup*> served = plan.GetLGList(phase, {lglProt});
    // A street whose lanes are entered later has their detectors already.
    if (std::ranges::any_of(served, hasLanes)) std::erase_if(served, std::not_fn(hasLanes));
    return !served.empty() && std::ranges::all_of(served, calls);
}

} // namespace

// The coordinated street has green in every cycle. When another one takes its place, its traffic
// calls it again.
void TSTimePlan::ChooseReference(std::span<const int> phases) {
    const auto former = dynRefPhase;
    SetRefPhases(phases);
    if (mTimePlanControlType != ACT_COORDINATED_CONTROLLER_TYPE) return;
    FindReferencePhases();
    for (const int id : former)
        if (TSPhase* phase = id > 0 ? GetPhaseObject(id) : nullptr;
            phase && !bIsRefPhase[id] && phase->mPhaseRecall == MAX_RECALL && IsCalled(*this, id))
            phase->mPhaseRecall = NO_RECALL;
}

void TSTimePlan::SetTimePlanData(int dat, SIM_DataTypeEnum item) {
    NetTrans trans(*mTimePlanNet);
    // Undo first, then the change, then what it touches.
    const auto change = [this](ChangeEnumsSet changes, auto action) {
        saveForUndo();
        action();
        AddToTimePlanChanges(changes);
    };
    const auto store = [&](auto& field, int value, ChangeEnumsSet changes) {
        if (static_cast<int>(field) == value) return false;
        change(changes,
               [&] { field = static_cast<std::remove_reference_t<decltype(field)>>(value); });
        return true;
    };
    const auto setControlType = [&](bool soft) {
        if (store(mTimePlanControlType, dat & 0xFF, {dirTiming, dirMapView}))
            SetPhaseControls(soft);
    };
    const int flag = dat & 0xFF;

    if (item == itFixed) {
        store(mTimePlanIsLocked, flag, dirTrivial);
    } else if (!mTimePlanIsLocked) {
        switch (item) {
        case itCycle: change(dirTiming, [&] { OptimizeSplits(dat); }); break;
        case itMaxCycle:
            if (dat < mTimePlanCycle) change(dirTiming, [&] { OptimizeSplits(dat); });
            break;
        case itRefPhase:
            change(dirTiming, [&] {
                const bool floating = GetCoordinationMode() == cmFloat;
                ChooseReference(PhasesOfNumber(dat));
                if (floating) SetCoordinationMode(cmFloat);
                // Where nobody coordinates, it gives no street its green.
                if (!TimePlanControlTypeIsActuated()) SetPhaseControls(true);
            });
            break;
        case itRefPos: store(RefPos, dat, dirTiming); break;
        case itMasterInt:
            saveForUndo();
            AddToTimePlanChanges(dirTrivial);
            if (flag == 0) mFirstNodeIsMaster = false;
            CalcNetwork(*mTimePlanNet)
                .AdjustOffsets2(mTimePlanCycle, flag == 0 ? 0 : mTimePlanNodesIds[1], false);
            break;
        case itControlType: setControlType(mTimePlanControlType != PRETIMED_CONTROLLER_TYPE); break;
        case itControlTypeSoft: setControlType(true); break;
        case itOffset:
            if (const int offset = ModCycle(dat, mTimePlanCycle); offset != GetTimePlanOffset())
                change(dirTiming, [&] { SetOffsetForInt(offset); });
            break;
        case itYield: store(YieldPoint, dat, dirTiming); break;
        case itFlashingYellowArrow: store(mFlashingYellowArrowBits, dat, dirTiming); break;
        case itFlashDontWalk: store(mFlashDontWalk, flag, dirTiming); break;
        case itStopInWalk: store(mStopInWalk, flag, dirTiming); break;
        case itNoReactionDelayOnYellow: store(mNoReactionDelayOnYellow, flag, dirTiming); break;
        case itCoordinationMode:
            if (dat == GetCoordinationMode()) break;
            change(dirTiming, [&] {
                SetCoordinationMode(static_cast<eCoordinationMode>(dat));
                SetPhaseControls(true);
            });
            break;
        default: break;
        }
    }
    trans.end();
}

void TSTimePlan::UpdateTimePlanControllerType(bool coordinated) {
    SIM_ControlTypeEnum type = ScanControlType();
    if (coordinated && type != PRETIMED_CONTROLLER_TYPE) type = ACT_COORDINATED_CONTROLLER_TYPE;
    // Its offset needs one that it has: defaults name phases 2 and 6.
    const auto exists = [this](int phase) { return phase > 0 && GetPhaseObject(phase); };
    if (coordinated && std::ranges::none_of(mRingsRefPhaseIds, exists)) {
        saveForUndo();
        SetRefPhases(dynRefPhase.items);
    }
    SetTimePlanData(type, itControlTypeSoft);
}

static SIM_ControlTypeEnum CoordinatedType(const TSTimePlan& plan) {
    const bool pretimed = plan.ScanControlType() == PRETIMED_CONTROLLER_TYPE;
    return pretimed ? PRETIMED_CONTROLLER_TYPE : ACT_COORDINATED_CONTROLLER_TYPE;
}

static SIM_ControlTypeEnum UncoordinatedType(const TSTimePlan& plan) {
    const bool actuated = plan.ScanControlType() == ACTUATED_CONTROLLER_TYPE;
    return actuated ? ACTUATED_CONTROLLER_TYPE : SEMI_CONTROLLER_TYPE;
}

void TSTimePlan::SetTimePlan(const TimePlanInput& input) {
    if (mTimePlanIsLocked) return;
    NetTrans trans(*mTimePlanNet);
    saveForUndo();
    const bool fixedCycle = input.cycle > 0;
    if (fixedCycle) mTimePlanCycle = Narrow<int16_t>(input.cycle);
    if (TimePlanControlTypeIsActuated() == fixedCycle) { // a controller that fits the timing stays
        mTimePlanControlType = fixedCycle ? CoordinatedType(*this) : UncoordinatedType(*this);
        if (fixedCycle) SetPhaseControls(true); // a free signal keeps the recalls of its phases
        AddToTimePlanChanges(dirMapView);
    }
    for (int id = 1; id <= kMaxPhaseId; ++id) {
        TSPhase* phase = GetPhaseObject(id);
        if (!phase) continue;
        phase->SetPhaseData(input.splits[id], itmaxSplit);
        if (SwappedPositionPhaseId(id) > 0)
            phase->SetPhaseData((input.leads[id] ^ 1) & 127, itLagging);
    }
    AddToTimePlanChanges({dirTiming, dirStartsCycle});
    if (fixedCycle) {
        ChooseReference(input.refPhases.items);
        SetTimePlanData(input.refTo, itRefPos);
        setDynPhases();
        SetCYcle();
        SetTimePlanData(OffsetForEnd(input.endingPhase, input.EndOfReference()), itOffset);
    }
    trans.end();
}

void TSTimePlan::Adopt(int nodeId) {
    TSSignal* signal = AsSignal(mTimePlanNet->NetNode(nodeId));
    if (!signal || signal->Plan() == this) return;
    if (mTimePlanNodeNumber >= mTimePlanNodesIds.size) {
        AddToActivityLog("Error",
                         "Node #" + std::to_string(nodeId) +
                             " keeps its own timing plan: eight signals share the other one.");
        return;
    }
    NetTrans trans(*mTimePlanNet);
    const auto former = signal->GetTimePlan();
    saveForUndo();
    if (former) former->saveForUndo();
    AddRef(nodeId);
    bool phasesMissing = false;
    for (int id = 1; id <= kMaxPhaseId && former; ++id) {
        const TCPhase* phase = GetPhaseObject(id) ? nullptr : former->GetCPhaseObject(id);
        if (!phase) continue;
        if (mTimePlanRings[id] == 0)
            phasesMissing = true;
        else
            SetPhase(id, DuplicatePhase(*phase));
    }
    // whatever the phases did on the other controller
    if (mTimePlanControlType == PRETIMED_CONTROLLER_TYPE) SetPhaseControls(true);
    if (former) former->RemoveRef(nodeId);
    signal->SetTimePlan(shared_from_this());
    AddToTimePlanChanges(dirSetPhases);
    if (phasesMissing) signal->RemoveInactivePhases();
    trans.end();
}
