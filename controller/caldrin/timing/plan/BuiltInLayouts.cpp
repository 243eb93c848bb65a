#include "timing/plan/BuiltInLayouts.h"
#include "timing/plan/Plan.h"

namespace caldrin {
namespace {

// clang-format off
constexpr RingLayout kStandardEight{
    .sequence = {{{1, 2, 3, 4}, {5, 6, 7, 8}}},
    .ring = {1, 1, 1, 1, 2, 2, 2, 2},
    .concurrency = {{5, 6}, {5, 6}, {7, 8}, {7, 8}, {1, 2}, {1, 2}, {3, 4}, {3, 4}}};
constexpr RingLayout kQuadSequence{
    .sequence = {{{1, 2, 0, 3, 4, 7, 8, 0}, {5, 6}}},
    .ring = {1, 1, 1, 1, 2, 2, 1, 1},
    .concurrency = {{5, 6}, {5, 6}, {}, {}, {1, 2}, {1, 2}}};
constexpr RingLayout kEightInSequence{
    .sequence = {{{1, 2, 3, 4}, {5, 6, 7, 8}}},
    .ring = {1, 1, 1, 1, 2, 2, 2, 2}};

constexpr DiamondLayout kFourPhaseDiamond{
    .rings = {.sequence = {{{2, 3, 4, 9, 10, 11, 12, 1}, {15, 16, 5, 6, 7, 8, 13, 14}}},
              .ring = {1, 1, 1, 1, 2, 2, 2, 2, 1, 1, 1, 1, 2, 2, 2, 2},
              .concurrency = {{6, 7, 8, 13, 14}, {5, 15, 16}, {5}, {5}, {2, 3, 4, 9, 10}, {1, 11, 12}, {1}, {1},
                              {5}, {5}, {6}, {6}, {1}, {1}, {2}, {2}}},
    .sequenceNumber = 97,
    .unusedPhases = BitOf(10) | BitOf(14),
    .followers = {{11, 3}, {12, 4}, {15, 7}, {16, 8}},
    .detectors = {{0, 0}, {2, 0}, {3, 11}, {4, 12}, {0, 0}, {6, 0}, {7, 15}, {8, 16}, {0, 0},
                  {0, 0}, {2, 0}, {4, 12}, {0, 0}, {0, 0}, {6, 0}, {8, 16}, {3, 11}, {7, 5}}};
constexpr DiamondLayout kThreePhaseDiamond{
    .rings = {.sequence = {{{12, 11, 10, 4, 9, 3, 2, 1}, {16, 15, 14, 8, 13, 7, 6, 5}}},
              .ring = {1, 1, 1, 1, 2, 2, 2, 2, 1, 1, 1, 1, 2, 2, 2, 2},
              .concurrency = {{5, 6}, {5, 6}, {7, 13}, {8, 14}, {1, 2}, {1, 2}, {3, 9}, {4, 10},
                              {7, 13}, {8, 14}, {15, 16}, {15, 16}, {3, 9}, {4, 10}, {11, 12}, {11, 12}}},
    .sequenceNumber = 98,
    .unusedPhases = BitOf(11) | BitOf(12) | BitOf(15) | BitOf(16),
    .rampsServeConditionally = true,
    .followers = {{13, 3}, {14, 4}, {9, 7}, {10, 8}},
    .detectors = {{0, 0}, {2, 0}, {3, 0}, {4, 0}, {0, 0}, {6, 0}, {7, 0}, {8, 0}, {0, 0},
                  {0, 0}, {2, 0}, {4, 0}, {0, 0}, {0, 0}, {6, 0}, {8, 0}, {3, 0}, {7, 0}}};
constexpr DiamondLayout kSeparateDiamond{
    .rings = {.sequence = {{{1, 2, 3, 4}, {5, 6, 7, 8}}},
              .ring = {1, 1, 1, 1, 2, 2, 2, 2, 1, 1, 1, 1, 2, 2, 2, 2},
              .concurrency = {{5, 6, 7, 8}, {5, 6, 7, 8}, {5, 6, 7, 8}, {5, 6, 7, 8},
                              {1, 2, 3, 4}, {1, 2, 3, 4}, {1, 2, 3, 4}, {1, 2, 3, 4},
                              {13, 14, 15, 16}, {13, 14, 15, 16}, {13, 14, 15, 16}, {13, 14, 15, 16},
                              {9, 10, 11, 12}, {9, 10, 11, 12}, {9, 10, 11, 12}, {9, 10, 11, 12}}},
    .sequenceNumber = 99,
    .unusedPhases = 0xFF00,
    .detectors = {{1, 0}, {2, 0}, {3, 0}, {4, 0}, {5, 0}, {6, 0}, {7, 0}, {8, 0}, {1, 2},
                  {1, 2}, {2, 0}, {2, 0}, {5, 6}, {5, 6}, {6, 0}, {8, 0}, {3, 0}, {7, 0}}};
// clang-format on

} // namespace

void RingLayout::ApplyTo(std::span<PhaseRecord, kPhases> phases) const {
    for (int p = 0; p < kPhases; ++p) {
        phases[p].phaseRing = ring[p];
        Copy(phases[p].phaseConcurrency, concurrency[p]);
    }
}

void DiamondLayout::ApplyTo(std::span<PhaseRecord, kPhases> phases) const {
    rings.ApplyTo(phases);
    for (const int ramp : {4, 8})
        ChangeOptions(phases[ramp - 1], rampsServeConditionally ? kConditionalService : 0,
                      kConditionalService);
    for (int phase = 1; phase <= kPhases; ++phase)
        if (unusedPhases & BitOf(phase)) ChangeOptions(phases[phase - 1], 0, kPhaseEnabled);
    for (const auto& [phase, leader] : followers)
        if (phase && !(phases[leader - 1].phaseOptions & kPhaseEnabled))
            ChangeOptions(phases[phase - 1], 0, kPhaseEnabled);
}

void DiamondLayout::ApplyTo(std::span<VehicleDetectorRecord, kDetectors> records) const {
    for (size_t d = 0; d < std::size(detectors); ++d) {
        records[d].vehicleDetectorCallPhase = detectors[d].callPhase;
        records[d].vehicleDetectorSwitchPhase = detectors[d].switchPhase;
    }
}

const RingLayout& BuiltInLayout(SequenceMode mode) {
    switch (mode) {
    case kQuadSequenceMode: return kQuadSequence;
    case kEightInSequenceMode: return kEightInSequence;
    default: return kStandardEight;
    }
}

const DiamondLayout& DiamondLayoutOf(int diamondMode) {
    switch (diamondMode) {
    case kThreePhase: return kThreePhaseDiamond;
    case kSeparate: return kSeparateDiamond;
    default: return kFourPhaseDiamond;
    }
}

} // namespace caldrin
