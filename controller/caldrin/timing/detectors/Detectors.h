#pragma once
#include "host/Routines.h"

// The stages of the detector task.
namespace caldrin {

bool ProcessVehicleDetector(Controller& c, int index); // true: a vehicle has just arrived on it
void ProcessPedestrianDetectors(Controller& c);
void UpdateSpeedTraps(Controller& c);
void DiamondLockPhases(Controller& c);
void DiamondDetectorCalls(Controller& c);
void StartVolumeOccupancyPeriod(Controller& c);

inline int SamplePeriod(const DetectorSettings& settings) { // seconds; 0: nothing is sampled
    return settings.volumeOccupancyPeriod + 60 * settings.volOccPeriodMinutes;
}

template <class Mask> void SetBits(Mask& mask, unsigned bits, bool on) {
    mask = Mask(on ? mask | bits : mask & ~bits);
}

} // namespace caldrin
