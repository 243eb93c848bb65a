#pragma once
#include "AllWayStopRecord.h"
#include "HcmSignalRecord.h"
#include "TwoWayStopRecord.h"
#include <filesystem>

// The engines of the Highway Capacity Manual analyses. Each computes in place on the caller's
// record and may run in several threads at once.
struct HcmEngines {
    // 2: failed
    int (*signalized2010)(T_HCM_SIGNAL_IN*);
    // 1: refused, 2: computed, and some delay exceeds 300 s
    int (*twoWayStop2010)(HCM2010_TWSC_IN*);
    int (*twoWayStop6th)(HCM6th_TWSC_IN*);
    // 2: refused, 1: computed with a warning
    int (*allWayStop2010)(HCM2010_AWSC_IN*);
    int (*allWayStop6th)(HCM6th_AWSC_IN*);
};

// Loads the five libraries from a folder. Both editions export the same names, so each library is
// opened on its own and never linked. They stay loaded. Throws EFileOpenError that names every
// library that is missing or broken.
HcmEngines LoadHcmEngines(const std::filesystem::path& folder);

// The engines beside the running program, loaded at the first call. The program makes that call
// when it starts.
const HcmEngines& ProgramHcmEngines();
