#include "host/Routines.h"

// Routines that do nothing yet.
namespace caldrin {

void PlanTask(Controller& c) {
    c.tasks.Finish();
}

void PhaseControlTask(Controller& c) {
    c.tasks.Finish();
}

void RingTimingTask(Controller& c) {
    c.tasks.Finish();
}

void FieldInputTask(Controller& c) {
    c.tasks.Finish();
}

void FieldOutputTask(Controller& c) {
    c.tasks.Finish();
}

void PlanSetUp(Controller&) {}

void RingTimingStartup(Controller&) {}

void StartRingsAllRed(Controller&) {}

void ResetFieldIo(Controller&) {}

void ClearCabinetFaultState(Controller&) {}

void SetAllChannelsRed(Controller&) {}

} // namespace caldrin
