#pragma once
#include "SignalResults.h"

// One lane group in its signal's last analysis, with the limits that sheets and reports put on its
// figures. It holds until the next analysis.
struct SignalMovement {
    // none when it took no part
    template <class E> static std::optional<SignalMovement> Of(const TCLaneGroup& group);
    // It carries the approach's results, also where nobody drives straight on.
    template <class E> static std::optional<SignalMovement> ThroughOf(const TCApproach& approach);

    int FlowRate() const; // vehicles an hour
    int Lanes() const;
    int Capacity() const;
    int VolumeToCapacity() const; // of the lane group that it travels in, thousandths
    float Delay() const { return values.GetControlDelay(number); } // seconds a vehicle
    std::string Level() const { return values.LevelOfMovement(number); }
    int PlatoonRatio() const; // hundredths
    float ApproachDelay() const { return values.IntApproachDelay[1][Through()]; }
    float ApproachVolume() const { return values.IntApproachVolume[1][Through()]; }
    int PedestrianGreen() const; // that the analysis gave its approach, tenths of a second

    int Through() const { return ThruMovement(LookupLocalApproachIndex(number)); }

    const SignalValues& values;
    int number; // of NemaMovements.h
};

bool AnyVolumeAboveCapacity(const SignalValues& values);

// False where the engine has changed the timer's change period, to cross the barrier in both rings
// at once.
bool ClearanceKept(const SignalValues& values, int timer);
bool ClearanceChanged(const SignalValues& values); // of any timer
