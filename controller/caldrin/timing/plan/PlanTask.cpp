#include "timing/plan/Plan.h"

namespace caldrin {
namespace {

constexpr uint8_t kFirstReloadSeconds = 5, kReloadSeconds = 113;

// in the remote command block
enum MasterCommandOctet { masterCommand = 64, masterPattern, masterOffsetAdjust };

uint8_t AsBits(ConstBytes flags) { // of the first eight
    uint8_t bits = 0;
    for (int bit = 0; bit < 8; ++bit) bits |= (flags[bit] != 0) << bit;
    return bits;
}

uint8_t SystemPattern(Working& work) {
    enum { kCommandsFree = 0, kCommandsFlash = 6, kCommandsPattern = 7 };
    RemoteState& remote = work.remote;
    if (!work.now.coordOptions.systemControlEnable || !remote.backupCountdown) return 0;
    if (remote.controls.systemPatternControl) {
        work.plan.specialFunctionsNow |= AsBits(remote.controls.specialFunctionOutputControl);
        return remote.controls.systemPatternControl;
    }
    if (!work.plan.masterPatternTimer) return 0;
    Clear(remote.controls.specialFunctionOutputControl);
    switch (remote.commandBlock[masterCommand]) {
    case kCommandsFree: return kPatternFree;
    case kCommandsFlash: return kPatternFlash;
    case kCommandsPattern:
        work.plan.offsetAdjustment = remote.commandBlock[masterOffsetAdjust];
        return remote.commandBlock[masterPattern];
    default: return 0;
    }
}

bool SelectTimeBaseOrInterconnect(Working& work) {
    PlanState& plan = work.plan;
    plan.interconnectInUse = work.now.coordOptions.interconnectSelectEnable &&
                             !work.coord.resyncSettled && plan.tbPattern < kPatternFree;
    plan.patternCommand = plan.interconnectInUse ? work.coord.interconnectPattern : plan.tbPattern;
    return plan.interconnectInUse;
}

void ReloadWhenDue(Controller& c) {
    PlanState& plan = c.work.plan;
    const uint8_t diamondMode = c.work.now.unit.diamondModeSetting;
    if (plan.patternCommand == plan.patternCommandSeen && diamondMode == plan.diamondModeSeen &&
        plan.planReloadCountdown)
        return;
    plan.patternCommandSeen = plan.patternCommand;
    plan.diamondModeSeen = diamondMode;
    plan.planReloadCountdown = kReloadSeconds;
    c.work.coord.patternRecheck = kOn;
    LoadPreemptTables(c);
    LoadActivePattern(c);
    BuildPendingTimingSet(c);
    plan.pendingTransfer = kSequencePending | kTimingSetPending;
}

void TransferWhenSafe(Controller& c) {
    PlanState& plan = c.work.plan;
    const auto transferAll = [&] {
        TakeLoadedSequence(plan);
        ApplyPendingTimingSet(c);
        plan.pendingTransfer = 0;
    };
    if (InDiamondMode(c.work)) {
        if (plan.diamondModeLoaded == plan.diamondModeNow) transferAll();
    } else if (!c.work.coord.coordActive) {
        if (!(plan.pendingTransfer & kTimingSetPending)) return;
        ApplyPendingTimingSet(c);
        plan.callInhibitTransferDue = kOn;
        plan.pendingTransfer &= kSequencePending;
    } else if (c.work.coord.coordCalcState == kPlanDue) {
        transferAll();
        plan.callInhibitTransferDue = kOn;
    }
}

} // namespace

PatternSource TimeBaseSource(const Working& work) {
    if (!work.now.coordOptions.systemControlEnable) return kSourceTimeBase;
    return work.plan.masterPatternTimer ? kSourceTimeBaseUnderMaster : kSourceTimeBaseAsBackup;
}

void SelectPattern(Controller& c) {
    Working& work = c.work;
    PlanState& plan = work.plan;
    plan.tbPattern =
        plan.tbPatternOverride ? plan.tbPatternOverride : work.timeBase.timeBasePattern;
    plan.tbAuxFunctions = work.timeBase.timeBaseAuxFunctions;
    plan.specialFunctionsNow =
        work.timeBase.timeBaseSpecialFunctions | AsBits(plan.forcedSpecialFunctions);
    plan.interconnectInUse = plan.offsetAdjustment = 0;
    plan.systemPattern = SystemPattern(work);

    const auto command = [&plan](uint8_t pattern, PatternSource source) {
        plan.patternCommand = pattern;
        plan.patternSource = source;
    };
    const bool flashAsked = work.io.input[kInAutoFlash] || work.io.flashInputSelected;
    if (flashAsked && work.now.flash.autoFlashMode < 3)
        return command(kPatternFlash, kSourceInputs);
    if (work.externalFreeInput() || work.monitor.systemFreeCommand)
        return command(kPatternFree, kSourceInputs);
    if (const uint8_t mode = work.coordOperationalModeNow())
        return command(mode, kSourceOperationalMode);
    if (work.preempt.preemptSelected && work.preempt.preemptDwellPatternNow)
        return command(work.preempt.preemptDwellPatternNow, kSourcePreemptDwell);
    if (work.monitor.remoteOverridePattern == kRemoteStopTime) return;
    if (work.monitor.remoteOverridePattern)
        return command(work.monitor.remoteOverridePattern, kSourceRemoteOverride);
    if (plan.systemPattern) return command(plan.systemPattern, kSourceSystem);
    plan.patternSource = TimeBaseSource(work) + SelectTimeBaseOrInterconnect(work);
}

void PlanSetUp(Controller& c) {
    PlanState& plan = c.work.plan;
    LoadUnitParameters(c);
    LoadPortParameters(c);
    SelectPattern(c);
    plan.planReloadCountdown = kFirstReloadSeconds;
    LoadActivePattern(c);
    BuildPendingTimingSet(c);
    LoadPreemptTables(c);
    TakeLoadedSequence(plan);
    BuildRingPositions(plan);
    plan.diamondModeNow = plan.diamondModeLoaded;
    ApplyPendingTimingSet(c);
}

void PlanTask(Controller& c) {
    Working& work = c.work;
    PlanState& plan = work.plan;
    LoadUnitParameters(c);
    LoadPortParameters(c);
    SelectPattern(c);
    ReloadWhenDue(c);
    // a track clearance keeps the times that the preempt has shortened for it
    if (plan.pendingTransfer && work.preempt.preemptStep != kTrackStep) TransferWhenSafe(c);
    if (InDiamondMode(work)) ApplyDiamondTables(plan);
    ApplyTimingOverrides(c);
    if (work.coord.coordCalcState == kPlanDue) work.coord.coordCalcState = kForceOffsDue;
    if (std::exchange(plan.callInhibitTransferDue, 0))
        for (int p = 0; p < kPhases; ++p)
            plan.phasePrivateNow[p].program = plan.phasePrivatePending[p].program;
    Clear(plan.walk2InEffect);
    if (!work.coord.coordActive || work.stopInWalkNow()) ApplyWalk2(work);
    work.coord.localTime = work.coord.localUp;
    work.rings.timerCOnlyEnable = work.now.unit.unitAutoPedestrianClear;
    work.rings.timerGSlowEnable = work.now.unit.slowClearanceEnable;
    AdvanceTimers(c);
    c.tasks.Finish();
}

} // namespace caldrin
