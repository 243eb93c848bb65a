#pragma once
#include "ResultRow.h"
#include "TwoWaySupport.h"

// The results of a two-way stop.

namespace twsc {
constexpr double kOverCapacity = -2, kNotComputed = -1; // in place of the engine's figures
} // namespace twsc

// ---- movements: sheet and report print them with different signs, and share where they are found
// ----

struct TwscMovement {
    const HCM6thApproachInformationT* approach = nullptr; // null for a leg that has no role
    const HCM6thMovementInformationT* results = nullptr; // null too for a second left or right turn
    bool major = false;
    char number = ' '; // '1' or '2'

    const char* Role() const { return major ? "Major" : "Minor"; }
};
TwscMovement TwscMovementOf(const HCM6th_TWSC_IN& record, const TCApproach& approach, int movement);
// of the time, by platoons; negative when not computed
int PercentBlocked(const HCM6thMovementInformationT& movement);

// ---- the movements of the major street and the lanes of the minor one ----

struct TwscLane {
    std::string name; // "EBL", "NBLn1"
    std::string capacity, ratio, delay, level, queue;
};
// `notes` is set where a sign needs its note.
std::vector<TwscLane> TwscLaneColumns(const HCM6th_TWSC_IN& record, bool& notes);
ResultRows<TwscLane> TwscLaneRows();

// ---- pedestrians who cross the major street, after TCNode::PerformTWSCPedestrianAnalysis ----

struct TwscCrosswalk {
    TCApproach& approach;
    const HcmEdition& edition;
    TWSCCrosswalk crosswalk;

    TWSCPedestrians Inputs() const { return {approach, edition}; }
    const TWSCPedResults& Results() const { return approach.mTWSCPedResults[edition.index]; }
    const TWSCPedCrossing& Crossing() const {
        return Results().crossings[static_cast<int>(crosswalk)];
    }
    bool HasMedian() const { return approach.*edition.medianPresent != 0; }
};
std::vector<TCApproach*> FreeApproaches(const TCNode& node);
std::string WalkersDelay(double seconds, int decimals);
// the inputs, an empty row, the results
ResultRows<TwscCrosswalk> TwscCrosswalkRows(Medium medium, bool metric);
