#pragma once
#include "ApproachSlots.h"
#include "Hcm6thObject.h"
#include "HcmSignalRecord.h"

class TSSignal;

constexpr int kEngineFailed = 2;
constexpr float kSharedLaneFollowUpTime = 4.5F; // of permitted left turns, seconds

// What an edition's readers fill. Namesakes of the two mean the same, so one text serves both.
template <class E>
using SignalParameters = std::conditional_t<E::is6th, T_HCM6th_SIGNAL_IN, T_HCM_SIGNAL_IN>;

// A compliant signal on its way into an engine's input. Each reader writes row 1, in feet, mph and
// seconds whatever the network's units; one that can fail answers its message, else nothing.
template <class E> struct SignalReading {
    TSSignal& node;
    ApproachSlots& slots;
    SignalCaller caller;
    SignalParameters<E>& parameters;
};
