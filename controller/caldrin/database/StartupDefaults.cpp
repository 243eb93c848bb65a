#include "database/StartupDefaults.h"
#include <algorithm>

namespace caldrin {
namespace {

void SetDefaultDetectors(ControllerDatabase& db) {
    constexpr uint8_t kCountsAndExtends = 0x13, kCalls = 0x80;
    std::fill_n(db.vehicleDetector, 18, VehicleDetectorRecord{.vehicleDetectorFailTime = 2});
    for (int index = 0; index < kDetectors; ++index) {
        db.vehicleDetector[index].vehicleDetectorCallPhase = uint8_t(index / 8 + 1);
        db.vehicleDetector[index].vehicleDetectorOptions =
            kCountsAndExtends | (index % 8 < 4 ? kCalls : 0);
    }
    for (uint8_t number = 1; number <= kPedDetectors; ++number)
        db.pedDetector[number - 1] = {uint8_t(number % 2 ? 0 : number)};
    db.detectorSettings.volumeOccupancyPeriod = 0;
    db.detectorSettings.volOccPeriodMinutes = 15;
}

void SetDefaultUnit(ControllerDatabase& db) {
    db.unit.panelTimeoutMinutes = 255;
    db.unit.systemMasterMode = 1;
    db.unit.unitRedRevert = 30;
    db.unit.unitRunEnable = 1;
    db.unit.sequenceModeSetting = 0;
    db.unit.freeSequenceNumber = 1;
    db.ringControlSet[1] = db.ringControlSet[3] = 1;
    db.clock.globalDaylightSaving = 3;
    db.ioModes.dConnectorMapMode = 5;
    db.flash.autoFlashClearYellow = 35;
    db.flash.autoFlashClearRed = 15;
    std::ranges::copy(kDefaultPermissives, db.monitorPermissives);
    for (uint8_t number = 1; number <= kChannels; ++number)
        db.monitorChannelMap[number - 1] = number <= 16 ? number : 0;
}

void SetDefaultCommunications(ControllerDatabase& db, const BuiltInCommunities& communities) {
    PortSettings& ports = db.ports;
    for (SerialPortRecord& port : std::span(ports.serialPort, 2)) port.baudCode = 3, port.fcm = 6;
    constexpr uint8_t kHardwarePort[] = {1, 2, 8};
    for (int index = 0; index < 3; ++index) {
        AsyncChannelRecord& channel = ports.asyncChannel[index];
        channel.hardwarePort = kHardwarePort[index];
        channel.echoChannel = channel.mode = 0;
    }
    ports.syncChannel[0].hardwarePort = 5;
    ports.syncChannel[1].hardwarePort = 3;
    ports.portFunction[kFlashNoticePort].asyncLine = 3;
    db.comm.unitBackupTime = 900;
    for (DynamicObjectConfig& config : db.dynamicObjects.config)
        config.dynObjConfigStatus = kDynamicEmpty;
    SetCommunityNames(db.communities, db.communityLengths, communities.admin, communities.user);
}

} // namespace

PhaseRecord DefaultPhase(int phase) {
    PhaseRecord record{.phaseYellowChange = 35, .phaseRedClear = 15, .phaseStartup = kStartNotOn};
    if (phase > 8) return record;
    const bool through = phase % 2 == 0;
    record.phaseWalk = through ? 5 : 0;
    record.phasePedestrianClear = through ? 10 : 0;
    record.phaseMinimumGreen = 5;
    record.phasePassage = 10;
    record.phaseMaximum1 = 25;
    record.phaseMaximum2 = 50;
    record.phaseOptions = kPhaseEnabled | kNonLockMemory | (through ? kDualEntry : 0);
    record.phaseRing = phase <= 4 ? 1 : 2;
    constexpr uint8_t kFirstOfOtherRing[] = {5, 5, 7, 7, 1, 1, 3, 3};
    record.phaseConcurrency[0] = kFirstOfOtherRing[phase - 1];
    record.phaseConcurrency[1] = kFirstOfOtherRing[phase - 1] + 1;
    return record;
}

SequenceRecord DefaultSequence(int sequence) {
    SequenceRecord record{{{1, 2, 3, 4}, {5, 6, 7, 8}}};
    for (int bit = 0; bit < 4; ++bit) { // the bits swap 5 and 6, 1 and 2, 7 and 8, 3 and 4
        uint8_t* pair = &record.sequenceData[1 - bit % 2][bit / 2 * 2];
        if ((sequence - 1) >> bit & 1) std::swap(pair[0], pair[1]);
    }
    return record;
}

ChannelRecord DefaultChannel(int channel) {
    constexpr uint8_t kFlashRed = 4;
    if (channel <= 8) return {uint8_t(channel), kVehicleChannel, kFlashRed};
    if (channel <= 12) return {uint8_t(channel - 8), kOverlapChannel, kFlashRed};
    if (channel <= 16) return {uint8_t(2 * (channel - 12)), kPedChannel};
    if (channel <= 20) return {uint8_t(2 * (channel - 16) - 1), kPedChannel};
    return {0, kVehicleChannel};
}

SplitRecord DefaultSplit() {
    SplitRecord record;
    std::ranges::fill(record.phase, SplitEntry{.splitMode = 2});
    return record;
}

void ApplyStartupDefaults(ControllerDatabase& db, const BuiltInCommunities& communities) {
    for (int phase = 1; phase <= kPhases; ++phase) db.phase[phase - 1] = DefaultPhase(phase);
    for (int sequence = 1; sequence <= kSequences; ++sequence)
        db.sequence[sequence - 1] = DefaultSequence(sequence);
    for (int channel = 1; channel <= kChannels; ++channel)
        db.channel[channel - 1] = DefaultChannel(channel);
    Clear(db.phasePrivate);
    Clear(db.phaseWalkRecord);
    Clear(db.alternateWalkTimes);
    std::ranges::fill(db.overlap, kDefaultOverlap);
    std::ranges::fill(db.split, DefaultSplit());
    std::ranges::fill(db.pattern, kDefaultPattern);
    for (PatternOptionsRecord& options : db.patternOptions) options.slowPercent = 17;
    db.coordModes = {.coordOperationalMode = 1,
                     .coordCorrectionMode = 3,
                     .coordMaximumMode = 2,
                     .coordForceMode = 3};
    SetDefaultDetectors(db);
    SetDefaultUnit(db);
    SetDefaultCommunications(db, communities);
}

} // namespace caldrin
