#pragma once
#include "SignalReading.h"

// Tenths of a second
int MaxGreen10(const TCPhase& phase);
int PedGreen10(const TCPhase& phase); // walk and clearance

// The phase that times a lane group of a signal; null where there is none, or more than one.
TCPhase* SinglePrimePhase(const TCLaneGroup& group);

// The reader of each phase's timing and of the timers: the eight places in the two rings, with the
// phase and the movements that run in each. A lagging left turn changes places with the through
// phase before it.
template <class E> class PhaseSettings {
public:
    // The model has no checks here. The 6th edition cuts a walk to the green without a word, and
    // takes a user who is present to have approved it.
    static std::string GetPhaseSettings(const SignalReading<E>& reading);
    // The checks alone: false with the message or question that stands against analysing the timing
    // as it is.
    static bool viewmodelDoGetPhaseSettings(const TSSignal& currentNode, std::string& aDlgMsg);

private:
    static bool MayShortenWalk(const SignalReading<E>& reading);
    static void ReadPhase(const SignalReading<E>& reading, int phase, const TCPhase& timing);
    static void AssignTimers(const SignalReading<E>& reading);
    static void JoinSharedLeftTurns(const SignalReading<E>& reading);
};

using SignalHCM2010SupportPhaseSettings = PhaseSettings<Hcm2010>;
using SignalHCM6thSupportPhaseSettings = PhaseSettings<Hcm6th>;
