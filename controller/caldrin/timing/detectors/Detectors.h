#pragma once
#include "host/Routines.h"

// The stages of the detector task.
namespace caldrin {

bool ProcessVehicleDetector(Controller& c, int index); // true: a vehicle has just arrived on it
void ProcessPedestrianDetectors(Controller& c);
void UpdateSpeedTraps(Controller& c);
void ResetSpeedTraps(SpeedTrapState& traps);
void DiamondLockPhases(Controller& c);
void DiamondDetectorCalls(Controller& c);
void StartVolumeOccupancyPeriod(Controller& c);

// A fault limit that has changed, as all do when the tables are first loaded, is watched from its
// full value. Left at 0, a sound detector would be erratic after a minute and a push button dead at
// once.
void WatchChangedLimits(Working& work,
                        std::span<const VehicleDetectorRecord, kDetectors> vehiclesBefore,
                        std::span<const PedDetectorRecord, kPedDetectors> pedsBefore);

inline int SamplePeriod(const DetectorSettings& settings) { // seconds; 0: nothing is sampled
    const int volOccPeriodSeconds = settings.volumeOccupancyPeriod;
    return volOccPeriodSeconds + 60 * settings.volOccPeriodMinutes;
}

template <class Mask> void SetBits(Mask& mask, unsigned bits, bool on) {
    mask = Mask(on ? mask | bits : mask & ~bits);
}

} // namespace caldrin
