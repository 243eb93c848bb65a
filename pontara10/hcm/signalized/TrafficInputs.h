#pragma once
#include "SignalReading.h"

// The readers of each movement's traffic and road, and of the network's calibration. They follow
// the lanes and volumes.

template <class E> struct TrafficCharacteristics {
    static void GetTrafficCharacteristics(const SignalReading<E>& reading);
    // Of one lane, veh/h, before the engine's factors for turns, parking, buses, pedestrians and
    // lane use. The carrier has the lanes in which the group travels.
    static double GetSatFlow(const TCLaneGroup& group, const TCLaneGroup& carrier,
                             SignalCaller caller);
};

template <class E> struct ApproachCharacteristics {
    static void GetApproachCharacteristics(const SignalReading<E>& reading);
};

template <class E> struct CalibrationParameters {
    static void GetCalibrationParameters(const SignalReading<E>& reading);
};

using SignalHCM2010SupportTrafficCharacteristics = TrafficCharacteristics<Hcm2010>;
using SignalHCM6thSupportTrafficCharacteristics = TrafficCharacteristics<Hcm6th>;
using SignalHCM2010SupportApproachCharacteristics = ApproachCharacteristics<Hcm2010>;
using SignalHCM6thSupportApproachCharacteristics = ApproachCharacteristics<Hcm6th>;
using SignalHCM2010SupportCalibrationParameters = CalibrationParameters<Hcm2010>;
using SignalHCM6thSupportCalibrationParameters = CalibrationParameters<Hcm6th>;
