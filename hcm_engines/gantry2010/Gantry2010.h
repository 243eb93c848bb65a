#pragma once
#include "HcmSignalRecord.h"

// The HCM 2010 analysis of the signalised intersection in the record, computed in place. Answers 0,
// or 2 for a record whose numbers or texts lie outside what the engine can follow; such a record
// stays as it was. Calls on different records may run at the same time.
extern "C" int HCM_Signalized(T_HCM_SIGNAL_IN* record);
