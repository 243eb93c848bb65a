#pragma once
#include <cstdint>

// How a controller serves a transit call. Four belong to every plan; the network's file does not
// hold them.
struct TTransitPriorityStrategy {
    int16_t TimeServiceDesired = 0;
    int16_t TimeEstDepart = 0;
    int32_t PhaseOmits = 0;
    int32_t PedOmits = 0;
    int32_t DetectionRange = 1000;
    bool inUse = false;
    int16_t stategyNumber = 0;
    int16_t servicePhase = 0;
    int16_t LinkAssignment = 0;
};
