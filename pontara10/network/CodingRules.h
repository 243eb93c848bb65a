#pragma once

class TCApproach;
class TCLaneGroup;
class TCPhase;
class TCTimePlan;
class TErrorCheckBase;

// What the editor's check of a network and the simulation's both take for a fault. Each has its own
// words and numbers for it.

bool BayExceedsLink(const TCApproach& leg, int side); // 0 left, 1 right
bool HasVolumeWithoutCapacity(const TCLaneGroup& group);

bool LeadingDetectorTrails(const TCLaneGroup& group);
bool LeadingDetectorExceedsLink(const TCLaneGroup& group);
// Volume density on the phase that the movement's detectors extend, though they span more than this
// length
bool ReducesGapOverLongZone(const TCLaneGroup& group, const TCPhase& phase, int longZone);

enum class PhaseFault {
    BelowMinimumSplit,
    BelowMinimumInitial,
    HardlyAnyGreen,
    ShortClearance,
    ShortAllRed,
    PedestriansExceedSplit,
    PedestriansExceedMinimumSplit,
    GapAboveExtension,
};
bool HasFault(const TCPhase& phase, PhaseFault fault);
struct PhaseFinding {
    PhaseFault fault;
    const char* type;
    int code;
    const char* text;
};

// Reports those that stand in another barrier than the first; all, and false, when none is in use.
bool ReportReferencePhases(const TCTimePlan& plan, int node, TErrorCheckBase& log);
