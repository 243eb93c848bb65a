#pragma once
#include "database/StationDatabase.h"
#include "state/AdaptiveState.h"

// Eight splits for a cycle, on two rings and two barriers:
//   ring 1   | 1  2 | 3  4 |
//   ring 2   | 5  6 | 7  8 |
namespace feyland {

constexpr int kShortestCycle = 30, kLongestCycle = 250;

// A member intersection of an adaptive section.
struct Ssl {
    SslRecord& record;
    const SslConfig& config;
};

struct SplitRequest {
    int cycleLength;
    int coordPhase; // from 1
    int greenBand;  // the coordinated phase's split; 0: as it falls
    uint8_t mode;   // an AdaptiveMode
};

// The shortest cycle that holds these splits.
int CycleOfSplits(const uint8_t (&splits)[kSslPhases]);

int SG_SL_MinCycle(Ssl ssl);
int SG_SL_MaxCycle(Ssl ssl);

// The least split of a phase (from 0) with which its ring lasts as long as the other one does with
// these splits. It counts where a phase is fixed: at a T it may be alone in its ring, beside a left
// turn and a through phase.
int SplitForOtherRing(Ssl ssl, int phase, const uint8_t (&splits)[kSslPhases]);

// Fills the cycle second by second, each to the phase that lacks most of its demanded split, and
// leaves the result in calcSplits. False, and nothing changed: the SSL's limits allow no such plan.
bool SG_SL_CalcSplits(Ssl ssl, const SplitRequest& request);

} // namespace feyland
