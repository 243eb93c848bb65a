#include "host/Routines.h"

// Routines that do nothing yet.
namespace caldrin {

void DetectorTask(Controller& c) {
    c.tasks.Finish();
}

void CoordinationTask(Controller& c) {
    c.tasks.Finish();
}

void CoordRingControl(Controller& c) {
    c.tasks.Finish();
}

void TimeBaseTask(Controller& c) {
    c.tasks.Finish();
}

void ResetDetectorDiagnostics(Controller&) {}

void ResetPedDetectorDiagnostics(Controller&) {}

void UpdateCoordTimers(Controller&) {}

void SyncMasterToTimeOfDay(Controller&) {}

} // namespace caldrin
