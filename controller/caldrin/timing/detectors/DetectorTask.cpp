#include "timing/coord/Coordination.h"
#include "timing/detectors/Detectors.h"

namespace caldrin {

namespace {

// ---- the cycle profile ----

constexpr int kProfileCycles = 50, kProfileHoldCycles = 10,
              kProfileBins = std::size(CycleProfile{}.bin);

void RestartProfile(Controller& c) {
    DetectorState& state = c.work.detectors;
    state.profileRestart = state.profileCycleDone = state.profileReady = 0;
    state.profileMaxBin = 0;
    state.profilePrevBin = kProfileBins;
    Clear(state.cycleProfile);
    state.cycleProfile.controllerAddress = c.work.now.comm.controllerAddress;
    state.cycleProfile.start = c.work.frame.clock.clockBcd;
}

// Answers the bin into which this pass's arrivals go; none while the cycle is not running in step.
CycleProfile::Bin* StepCycleProfile(Controller& c) {
    DetectorState& state = c.work.detectors;
    const CoordState& coord = c.work.coord;
    const bool cycleBegins =
        std::exchange(state.profileLastCycleSecond, uint8_t(coord.localUp)) != 0 &&
        coord.localUp == 0;
    // it was fetched
    if (state.profileReady && state.profileLength == 0) state.profileRestart = kOn;
    if (cycleBegins) CountDown(state.profileHoldCycles);
    if (!coord.coordActive || coord.correctShort || coord.correctLong ||
        AnySet(coord.ringPedActive) || state.profileHoldCycles)
        return nullptr;
    if (state.profileRestart && cycleBegins) RestartProfile(c);
    state.profileBin = coord.localUp / 2;
    if (state.profileRestart || state.profileBin >= kProfileBins) return nullptr;

    CycleProfile::Bin& bin = state.cycleProfile.bin[state.profileBin];
    const uint16_t before = std::exchange(state.profilePrevBin, state.profileBin);
    if (before == state.profileBin) return &bin;
    state.profileMaxBin = std::max(state.profileMaxBin, state.profileBin);
    if (state.profileBin == 0 && before != kProfileBins) state.profileCycleDone = kOn;
    bin.number = uint8_t(state.profileBin + 1);
    if (++bin.cycles > kProfileCycles)
        state.profileHoldCycles = kProfileHoldCycles, state.profileRestart = kOn;
    for (int p = 0; p < 8; ++p) bin.greenPasses[p] += c.work.io.phaseSignals[p].green != 0;
    return &bin;
}

void OfferCycleProfile(DetectorState& state) {
    if (!state.profileCycleDone || state.profileReady) return;
    state.profileLength = uint16_t(offsetof(CycleProfile, bin) +
                                   (state.profileMaxBin + 1) * sizeof(CycleProfile::Bin));
    state.profileReady = kOn;
}

// ---- the central feed ----

void ResetCentralDetectorFeed(CentralDetectorFeed& feed) {
    Clear(feed);
    std::ranges::fill(feed.commDetectorBits, 255);
    feed.commDetectorWatchdog = 150;
}

void StepCentralDetectorFeed(CentralDetectorFeed& feed, const FieldIoState& io) {
    if (feed.commDetectorWatchdog == 0) feed.commDetectorValid = 0;
    CountDown(feed.commDetectorWatchdog);
    feed.mirrorChannelGreens = io.channelGreens;
    feed.mirrorChannelYellows = io.channelYellows;
    feed.mirrorChannelReds = io.channelReds;
}

// ---- volume and occupancy ----

void HandOverSpeeds(SpeedTrapState& traps, const BcdTime& now) {
    if (traps.countersInUse == 0) return;
    Copy(traps.report, traps.histogram);
    traps.reportLength = traps.countersInUse;
    Clear(traps.histogram);
    traps.periodStart = now;
}

void EndVolumeOccupancyPeriod(Controller& c) {
    constexpr int kReportHead = 18;
    DetectorState& state = c.work.detectors;
    HandOverSpeeds(state.speedTraps, c.work.frame.clock.clockBcd);
    state.volOccReportSeconds = std::exchange(state.volOccElapsed, 0);
    StartVolumeOccupancyPeriod(c);
    Copy(state.pedVolume, state.pedActuationCount);
    Clear(state.pedActuationCount);
    uint8_t active = 0;
    for (int d = 0; d < kDetectors; ++d) {
        const bool sampled = c.work.plan.detectorParams[d].vehicleDetectorOptions &
                             (kCountsVolume | kCountsOccupancy);
        state.volumeValid[d] = state.occupancyValid[d] = sampled ? kOn : 0;
        SetBits(state.volOccActiveBits[d / 8], 1 << d % 8, sampled);
        if (!sampled) continue;
        DetectorStatus& status = state.status[d];
        state.detectorVolume[d] = uint8_t(std::min<int>(status.volumeCount, 255));
        state.volOccLastSample[d].volume = status.volumeCount;
        state.volOccLastSample[d].occupancy = state.detectorOccupancy[d] = status.occupancy;
        state.volOccReport[active++] = state.volOccLastSample[d];
        status.volumeCount = status.occupancyTenths = status.occupancy = 0;
    }
    state.activeVolumeOccupancyDetectors = active;
    state.volOccReportLength = kReportHead + active * sizeof(DetectorSample);
    ++state.volumeOccupancySequence;
    state.volOccReportReady = 1;
}

void StepVolumeOccupancyPeriod(Controller& c) {
    DetectorState& state = c.work.detectors;
    if (!c.work.frame.clock.secondTick || SamplePeriod(c.work.now.detectorSettings) == 0) return;
    if (state.volOccCountdown > 0) --state.volOccCountdown, ++state.volOccElapsed;
    if (state.volOccCountdown == 0) EndVolumeOccupancyPeriod(c);
}

} // namespace

// A period that divides the hour ends three seconds after each of its multiples.
void StartVolumeOccupancyPeriod(Controller& c) {
    const DetectorSettings& settings = c.work.now.detectorSettings;
    const int minutes = settings.volOccPeriodMinutes;
    int seconds = SamplePeriod(settings);
    if (settings.volumeOccupancyPeriod == 0 && minutes > 0 && 60 % minutes == 0) {
        const BcdTime& now = c.work.frame.clock.clockBcd;
        seconds = (minutes - FromBcd(now.minute) % minutes) * 60 + 3 - FromBcd(now.second);
    }
    c.work.detectors.volOccCountdown = uint16_t(seconds);
}

void DetectorTask(Controller& c) {
    DetectorState& state = c.work.detectors;
    GpsTimeSyncStep(c);
    state.vehicleAlarmPresent = state.lastAlarmedDetector = state.vehicleFaultPresent =
        state.lastFaultedDetector = 0;
    CycleProfile::Bin* bin = StepCycleProfile(c);
    DiamondLockPhases(c);
    StepCentralDetectorFeed(state.feed, c.work.io);

    Clear(state.phaseDetectorOutputs);
    for (unsigned d = 0, profiled = 0; d < kDetectors; ++d) {
        const uint8_t options = c.work.plan.detectorParams[d].vehicleDetectorOptions;
        if (options == 0) continue;
        const bool arrived = ProcessVehicleDetector(c, int(d));
        if (bin && options & kCountsVolume && profiled < std::size(bin->actuations))
            bin->actuations[profiled++] += arrived;
    }
    UpdateSpeedTraps(c);
    StepVolumeOccupancyPeriod(c);
    OfferCycleProfile(state);
    ProcessPedestrianDetectors(c);
    DiamondDetectorCalls(c);
    c.tasks.Finish();
}

void WatchChangedLimits(Working& work,
                        std::span<const VehicleDetectorRecord, kDetectors> vehiclesBefore,
                        std::span<const PedDetectorRecord, kPedDetectors> pedsBefore) {
    for (int d = 0; d < kDetectors; ++d) {
        const VehicleDetectorRecord &now = work.plan.detectorParams[d], &before = vehiclesBefore[d];
        DetectorStatus& status = work.detectors.status[d];
        if (now.vehicleDetectorNoActivity != before.vehicleDetectorNoActivity)
            status.noActivityTimer = now.vehicleDetectorNoActivity * 60;
        if (now.vehicleDetectorMaxPresence != before.vehicleDetectorMaxPresence)
            status.maxPresenceTimer = now.vehicleDetectorMaxPresence * 60;
        if (now.vehicleDetectorErraticCounts != before.vehicleDetectorErraticCounts)
            status.erraticRemaining = now.vehicleDetectorErraticCounts;
    }
    for (int d = 0; d < kPedDetectors; ++d) {
        const PedDetectorRecord &now = work.plan.pedDetectorParams[d], &before = pedsBefore[d];
        PedDetectorStatus& status = work.detectors.pedStatus[d];
        if (now.pedestrianDetectorNoActivity != before.pedestrianDetectorNoActivity)
            status.noActivityTimer = now.pedestrianDetectorNoActivity * 60;
        if (now.pedestrianDetectorMaxPresence != before.pedestrianDetectorMaxPresence)
            status.maxPresenceTimer = now.pedestrianDetectorMaxPresence * 60;
        if (now.pedestrianDetectorErraticCounts != before.pedestrianDetectorErraticCounts)
            status.erraticRemaining = now.pedestrianDetectorErraticCounts;
    }
}

void ResetDetectorDiagnostics(Controller& c) {
    DetectorState& state = c.work.detectors;
    ResetSpeedTraps(state.speedTraps);
    ResetCentralDetectorFeed(state.feed);
    state.queueAlarmBits = state.queueAlarmBitsSeen = 0;
    Clear(state.detectorResetBits);
    for (int d = 0; d < kDetectors; ++d) {
        DetectorStatus& status = state.status[d];
        const VehicleDetectorRecord& limits = c.work.plan.detectorParams[d];
        status.delayTimer = status.extendTimer = status.queueTimer = status.occupancyTenths =
            status.volumeCount = 0;
        status.failTimer = status.alarms = status.occupancy = status.lockPhase = status.lastCall =
            status.resetHoldoff = 0;
        status.noActivityTimer = limits.vehicleDetectorNoActivity * 60;
        status.maxPresenceTimer = limits.vehicleDetectorMaxPresence * 60;
        status.erraticRemaining = limits.vehicleDetectorErraticCounts;
        status.prevColour = 1; // red
        status.prevDriveSource = 2;
        status.resetRequest = 1;
        status.resetPulseTimer = 20;
    }
    state.volOccCountdown = state.volOccElapsed = 0;
    state.volumeOccupancySequence = state.activeVolumeOccupancyDetectors = state.profileHoldCycles =
        0;
    Clear(state.phaseDetectorOutputs);
    state.profileRestart = 1;
}

} // namespace caldrin
