#include "host/Routines.h"

// Routines that do nothing yet.
namespace caldrin {

void OverlapTask(Controller& c) {
    c.tasks.Finish();
}

void PreemptionTask(Controller& c) {
    c.tasks.Finish();
}

void MonitorTask(Controller& c) {
    c.tasks.Finish();
}

void UnitStatusTask(Controller& c) {
    c.tasks.Finish();
}

void ResetOverlapStates(Controller&) {}

void InitOverlapStates(Controller&) {}

bool AnyPreemptInputActive(Controller&) {
    return false;
}

void DecrementTimers(Controller&, uint8_t) {}

void DecrementSecondTimers(Controller&) {}

void DecrementMinSecTimers(Controller&) {}

void StatusMonitorStartUp(Controller&) {}

} // namespace caldrin
