#include "monitor/Monitors.h"

// Commands that a central system leaves in the command block, each with the time for which it
// holds.
namespace caldrin {

namespace {

constexpr uint8_t kWithoutLimit = 255, kStopTimeOverride = 200;

uint16_t MinutesAndSeconds(uint8_t minutes) {
    return minutes << 8 | 59;
}

uint8_t TakeDuration(uint8_t& octet) {
    return octet == kWithoutLimit ? octet : std::exchange(octet, 0);
}

void Spread(Bytes flags, unsigned bits) {
    for (size_t bit = 0; bit < flags.size(); ++bit) flags[bit] = bits >> bit & 1;
}

void ApplyCommandBits(RemoteState& remote, const PlanState& plan) {
    uint8_t* block = remote.commandBlock;
    if (const uint8_t minutes = TakeDuration(block[kCommandBitsDuration]))
        remote.commandBitsCountdown = MinutesAndSeconds(minutes);
    const uint8_t minutesLeft = block[kCommandBitsMinutesLeft] = remote.commandBitsCountdown >> 8;
    const auto commanded = [&](uint8_t own, int set, int clear) {
        return minutesLeft ? (own | block[set]) & ~block[clear] : own;
    };
    Spread(remote.specialFunctionOutputs,
           commanded(plan.specialFunctionsNow, kSpecialSetMask, kSpecialClearMask));
    Spread(remote.auxFunctionOutputs, commanded(plan.tbAuxFunctions, kAuxSetMask, kAuxClearMask));
}

uint8_t OverridePattern(RemoteState& remote) {
    uint8_t* block = remote.commandBlock;
    const bool stopsTime = block[kOverridePattern] == kStopTimeOverride;
    if (const uint8_t duration = TakeDuration(block[kOverrideDuration]))
        remote.overrideCountdown = stopsTime ? duration : MinutesAndSeconds(duration);
    if (remote.overrideCountdown >= (stopsTime ? 1 : 30)) return block[kOverridePattern];
    if (std::exchange(remote.overrideCountdown, 0) || stopsTime) block[kOverridePattern] = 0;
    return 0;
}

uint16_t WordAt(const uint8_t* octets) {
    return octets[0] | octets[1] << 8;
}

void ApplyCalls(RemoteState& remote) {
    uint8_t* block = remote.commandBlock;
    if (const uint8_t minutes = std::exchange(block[kVehicleCallDuration], 0)) {
        remote.remoteCallMinutes = minutes;
        remote.remoteVehicleCalls = WordAt(block + kVehicleCallBits);
    }
    if (!remote.remoteCallMinutes) remote.remoteVehicleCalls = 0;

    if (const uint8_t minutes = std::exchange(block[kPreemptDuration], 0)) {
        remote.remotePreemptMinutes = minutes;
        remote.remotePreempt = block[kPreemptNumber];
    }
    if (!remote.remotePreemptMinutes) remote.remotePreempt = 0;

    CountDown(remote.remotePedCallTicks, 2); // the commands are applied at every second tick
    if (const uint16_t phases = WordAt(block + kPedCallBits)) {
        remote.remotePedCalls = phases;
        remote.remotePedCallTicks = 15;
        block[kPedCallBits] = block[kPedCallBits + 1] = 0;
    }
    if (!remote.remotePedCallTicks) remote.remotePedCalls = 0;
}

} // namespace

void ApplyRemoteCommands(Controller& c) {
    RemoteState& remote = c.work.remote;
    ApplyCommandBits(remote, c.work.plan);
    c.work.monitor.remoteOverridePattern = OverridePattern(remote);
    ApplyCalls(remote);
    if (uint8_t* skipped = remote.commandBlock + kSkippedPhasesTrigger;
        std::exchange(skipped[0], 0)) {
        std::copy_n(skipped + 1, 2, c.db.skippedPhases);
        c.db.skippedPattern = skipped[3];
        c.database.DatabaseNoteChange(kLogChanged);
    }
}

void StepRemoteCommandMinutes(RemoteState& remote) {
    for (uint8_t* minutes : {&remote.remoteCallMinutes, &remote.remotePreemptMinutes})
        if (*minutes != kWithoutLimit) CountDown(*minutes);
}

void DecrementMinSecTimers(Controller& c) {
    DecrementMinSecTimer(c.work.remote.commandBitsCountdown);
    DecrementMinSecTimer(c.work.remote.overrideCountdown);
}

} // namespace caldrin
