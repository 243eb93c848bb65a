#pragma once
#include "database/DatabaseRecords.h"

// The arrangements of phases that need no configuration.
namespace caldrin {

struct RingLayout {
    SequenceRecord sequence;
    uint8_t ring[kPhases];
    uint8_t concurrency[kPhases][8];

    void ApplyTo(std::span<PhaseRecord, kPhases> phases) const; // their rings and concurrency
};

struct DiamondLayout {
    RingLayout rings;
    uint8_t sequenceNumber;
    uint16_t unusedPhases;
    bool rampsServeConditionally; // phases 4 and 8
    struct {
        uint8_t phase, leader;
    } followers[4]; // disabled with their leader
    struct {
        uint8_t callPhase, switchPhase;
    } detectors[18];

    void ApplyTo(std::span<PhaseRecord, kPhases> phases) const;
    void ApplyTo(std::span<VehicleDetectorRecord, kDetectors> records) const;
};

const RingLayout& BuiltInLayout(SequenceMode mode); // not the user's
// 1 three-phase, 2 separate, any other four-phase
const DiamondLayout& DiamondLayoutOf(int diamondMode);

} // namespace caldrin
