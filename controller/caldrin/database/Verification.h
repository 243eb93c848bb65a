#pragma once
#include "host/ControllerInstance.h"

// Before a transaction is committed: do its phases, sequences, overlaps and preempts agree? The
// outcome is dbVerifyStatus, with the first fault found as dbVerifyError.
namespace caldrin {

void VerifyStart(Controller& c);
void VerifyReset(Controller& c);
void VerifyStep(Controller& c); // with every run of the agent; every eleventh does one check

} // namespace caldrin
