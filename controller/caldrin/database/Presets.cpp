#include "database/Presets.h"
#include "database/StartupDefaults.h"
#include "io/PinMaps.h"
#include "io/UserMapImages.h"
#include <numeric>

namespace caldrin {
namespace {

using Db = ControllerDatabase;
constexpr uint8_t kFlashRed = 4, kFioMode1 = 2;

void LoadDetectors(Db& db) {
    for (uint8_t d = 1; d <= 18; ++d)
        db.vehicleDetector[d - 1] = {.vehicleDetectorOptions = kCalls | kPassage,
                                     .vehicleDetectorCallPhase = uint8_t(d <= 8 ? d : 0),
                                     .vehicleDetectorFailTime = 2};
}

void LoadPlans(Db& db) {
    for (int n = 1; n <= kSequences; ++n) db.sequence[n - 1] = DefaultSequence(n);
    std::ranges::fill(db.overlap, kDefaultOverlap);
    std::ranges::fill(db.split, DefaultSplit());
    std::ranges::fill(db.pattern, kDefaultPattern);
    db.unit.sequenceModeSetting = kStandardEightMode;
}

void LoadPhases(Db& db) {
    for (int p = 1; p <= kPhases; ++p) db.phase[p - 1] = DefaultPhase(p);
}

void LoadStd8(Db& db) { // without vehicle detectors
    LoadPlans(db);
    LoadPhases(db);
    for (uint8_t p = 2; p <= 8; p += 2) db.pedDetector[p - 1] = {p};
    for (int n = 1; n <= kChannels; ++n) db.channel[n - 1] = DefaultChannel(n);
    std::ranges::copy(kDefaultPermissives, db.monitorPermissives);
    std::iota(db.monitorChannelMap, db.monitorChannelMap + 16, 1);
    db.unit.featureProfile = 1;
}

void LoadDiamond(Db& db) {
    LoadStd8(db);
    LoadDetectors(db);
    db.phase[2].phaseOptions = db.phase[6].phaseOptions = kNonLockMemory;
    db.phase[3].phaseOptions = db.phase[7].phaseOptions = kNonLockMemory | kPhaseEnabled;
    for (int p = 9; p <= kPhases; ++p) {
        PhaseRecord& phase = db.phase[p - 1] = DefaultPhase(p - 8);
        phase.phaseWalk = phase.phasePedestrianClear = 0;
        phase.phaseOptions |= kDualEntry;
        phase.phaseConcurrency[0] += 8, phase.phaseConcurrency[1] += 8;
        if ((p - 1) % 4 >= 2)
            phase.phaseMinimumGreen = 2, phase.phaseMaximum1 = 2, phase.phaseMaximum2 = 4;
    }
    Clear(db.sequence);
    db.sequence[0] = {{{1, 2, 3, 4, 9, 10, 11, 12}, {5, 6, 7, 8, 13, 14, 15, 16}}};
    constexpr struct {
        uint8_t overlap, phases[4];
    } kIncluded[] = {{1, {1, 2, 9, 10}}, {2, {5, 6, 13, 14}}, {9, {1, 9, 10}}, {10, {3, 11}},
                     {11, {4, 12}},      {12, {5, 13, 14}},   {13, {7, 15}},   {14, {8, 16}}};
    for (const auto& [overlap, phases] : kIncluded)
        std::ranges::copy(phases, db.overlap[overlap - 1].overlapIncludedPhases);
    db.unit.sequenceModeSetting = kDiamondSequenceMode;
}

void WatchDetector(VehicleDetectorRecord& detector, int phase, uint8_t options) {
    detector.vehicleDetectorCallPhase = uint8_t(phase);
    detector.vehicleDetectorOptions |= options;
    detector.vehicleDetectorMaxPresence = 45;
    detector.vehicleDetectorErraticCounts = 50;
}

void LoadMode7(Db& db) {
    LoadStd8(db);
    for (int d = 1; d <= 40; ++d)
        if (d <= 8 || d % 2 == 0)
            WatchDetector(db.vehicleDetector[d - 1], (d - 1) % 8 + 1, kCalls | kPassage);
    db.ioModes.dConnectorMapMode = db.ioModes.c1IoMode = 8;
    db.flash.autoFlashMode = 1;
}

void LoadCaltrans(Db& db) {
    // and the same again for phases 5-8
    constexpr uint8_t kPhase[] = {1, 2, 2, 2, 2, 2, 3, 4, 4, 4, 4, 4, 1, 3};
    constexpr uint8_t kOptions[] = {0x90, 0xB3, 0xA3, 0xB3, 0x10, 0xC0, 0x90,
                                    0xB3, 0xB3, 0xB3, 0x10, 0xC0, 0x93, 0x93};
    LoadStd8(db);
    for (int d = 0; d < 28; ++d)
        db.vehicleDetector[d] = {.vehicleDetectorOptions = kOptions[d % 14],
                                 .vehicleDetectorCallPhase = uint8_t(kPhase[d % 14] + d / 14 * 4),
                                 .vehicleDetectorFailTime = 2};
}

// What every preset sets alike.
void LoadBasics(Db& db, const BuiltInCommunities& communities) {
    for (EventConfigRecord& row : db.eventConfig)
        row.eventConfigClass = row.eventConfigMode = row.eventConfigAction = 1;
    for (DynamicObjectConfig& row : db.dynamicObjects.config)
        row.dynObjConfigStatus = kDynamicEmpty;
    for (PreemptDwellRecord& row : db.preemptDwell)
        row.preemptEnterYellowChange = row.preemptEnterRedClear = row.preemptTrackYellowChange =
            row.preemptTrackRedClear = 255;
    SetCommunityNames(db.communities, db.communityLengths, communities.admin, communities.user);
    db.detectorSettings.volumeOccupancyPeriod = 0;
    db.detectorSettings.volOccPeriodMinutes = 15;
    db.unit.unitRedRevert = 30;
    db.unit.freeSequenceNumber = db.ringControlSet[1] = db.ringControlSet[3] = 1;
    db.coordModes.coordMaximumMode = 2;
    db.clock.globalDaylightSaving = 3;
    db.ports.serialPort[0] = db.ports.serialPort[1] = {3, 6};
    db.ports.syncChannel[0].hardwarePort = 5;
}

void LoadCommonSettings(Db& db, const BuiltInCommunities& communities) {
    LoadBasics(db, communities);
    for (PatternOptionsRecord& options : db.patternOptions) options.slowPercent = 17;
    db.unit.panelTimeoutMinutes = 10;
    db.coordModes.coordCorrectionMode = db.coordModes.coordForceMode = 3;
    db.flash.autoFlashClearYellow = 35;
    db.flash.autoFlashClearRed = 15;
    db.ports.asyncChannel[0] = {1}, db.ports.asyncChannel[1] = {2}, db.ports.asyncChannel[2] = {8};
    db.ports.portFunction[kFlashNoticePort].asyncLine = 3;
    db.ports.syncChannel[1].hardwarePort = 3;
    std::ranges::fill(db.reserved46138, 8);
}

void LoadNysdotCabinet(Db& db) {
    for (int n = 0; n < kChannels; ++n)
        db.channel[n] = {0, kVehicleChannel, uint8_t(n < 16 ? kFlashRed : 0)};
    db.ioModes.c1IoMode = kUserC1Mode;
    InitFio2aMaps(db, kFioMode1); // for its outputs
    std::ranges::fill(db.userMaps.userInputMapType1, kUnusedInput);
    db.userMaps.userInputMapType1[30] = kIn33xCmuStop;
    db.userMaps.userInputMapType1[31] = kIn33xFlashSense;
    for (VehicleDetectorRecord& detector : db.vehicleDetector)
        WatchDetector(detector, 0, kCalls | kAddsInitial | kPassage);
    std::ranges::fill(db.pedDetector, PedDetectorRecord{.pedestrianDetectorMaxPresence = 15});

    db.ports.serialPort[2] = {4, 6}, db.ports.serialPort[3] = {5, 6};
    for (uint8_t line = 1; line <= 4; ++line) db.ports.asyncChannel[line - 1] = {line};
    db.ports.portFunction[kRelayPort].asyncLine = 2;
    db.ports.portFunction[kMasterPort].asyncLine = 1;
    db.comm.dialTimeoutSeconds = 5;
    db.comm.relayHoldSeconds = 15;
    db.comm.unitBackupTime = 900;
}

void LoadNysdotBase(Db& db, const BuiltInCommunities& communities, const BuiltInPanelCodes& codes) {
    LoadPlans(db);
    LoadDetectors(db);
    LoadBasics(db, communities);
    LoadNysdotCabinet(db);
    for (int p = 1; p <= kPhases; ++p) {
        const PhaseRecord standard = DefaultPhase(p);
        PhaseRecord& phase = db.phase[p - 1] = DefaultPhase(kPhases);
        phase.phaseOptions = kNonLockMemory | (standard.phaseOptions & kDualEntry);
        phase.phaseRing = standard.phaseRing;
        Copy(phase.phaseConcurrency, standard.phaseConcurrency);
    }
    db.overlapSettings.overlapParentClearance = 1;
    for (uint8_t n = 1; n <= 24; ++n) {
        db.patternOptions[n - 1] = {
            .fastPercent = 12, .slowPercent = 22, .patternFlags = kOffsetAtEndOfGreen};
        db.pattern[n - 1].patternSplitNumber = db.action[n - 1].timebaseAscPattern = n;
    }
    db.action[99].timebaseAscPattern = kPatternFlash;
    db.coordModes.coordForceMode = db.coordModes.coordCorrectionMode = 2;
    db.coordOptions.systemControlEnable = db.coordOptions.autoErrorReset = 1;
    for (int n = 0; n < kPreempts; ++n) {
        db.preempt[n].preemptDwellGreen = db.preemptOptions[n].preemptOutputMode = 2;
        db.preemptOptions[n].preemptOptions =
            kPreemptEnabled | kKeepsCoordination | (n < 2 ? 0 : kEmergencyType);
    }
    db.unit.featureProfile = db.unit.localFlashMode = 3;
    db.unit.allRedStartTime = 60;
    db.unit.keypadStopTimeEnable = 1;
    db.unit.panelTimeoutMinutes = 20;
    db.flash.autoFlashClearYellow = 45;
    db.flash.autoFlashClearRed = 20;
    db.flash.autoFlashMode = 2;
    db.preemptOutputsShown = 1;

    db.accessCodeTable[0] = {codes.userCodes[0], 7};
    db.accessCodeTable[1] = {codes.userCodes[1], 9};
    for (int n : {0,  1,  3,  4,  5,  8,  11, 13, 16, 17, 18, 19, 24, 26, 27,
                  28, 42, 43, 47, 48, 49, 50, 51, 52, 53, 54, 55, 56, 57, 60})
        db.eventLogEnableMask[n / 8] |= 1 << n % 8;
    for (int n : {0, 1, 3, 4, 5, 11, 13, 19, 24, 26}) db.eventUploadMask[n / 8] |= 1 << n % 8;
}

void EnableNysdotPhases(Db& db) {
    LoadPhases(db);
    for (PhaseRecord& phase : db.phase) phase.phaseOptions |= kMinimumRecall | kPedRecall;
    for (int n = 1; n <= kChannels; ++n) db.channel[n - 1] = DefaultChannel(n);
    std::swap_ranges(db.channel + 8, db.channel + 12, db.channel + 12);
    std::ranges::copy(std::initializer_list<uint16_t>{1, 2, 3, 4, 5, 6, 7, 8, 130, 132, 134, 136},
                      db.userMaps.userInputMapType1);
}

} // namespace

void LoadDatabasePreset(Controller& c, DatabasePreset preset) {
    Db& db = c.db;
    if (preset != kGate && preset != kNoAction && preset != kNoTables) c.database.DatabaseClear();
    switch (preset) {
    case kStd8:
        LoadStd8(db);
        LoadDetectors(db);
        db.comm.unitBackupTime = 900;
        break;
    case kDiamondPreset: LoadDiamond(db); break;
    case kMode7: LoadMode7(db); break;
    case kCaltrans: LoadCaltrans(db); break;
    case kGate: break;
    case kNysdot0:
    case kNysdot8:
        LoadNysdotBase(db, c.communities, c.panelCodes);
        if (preset == kNysdot8) EnableNysdotPhases(db);
        return;
    default: return;
    }
    LoadCommonSettings(db, c.communities);
}

} // namespace caldrin
