#include "host/Routines.h"

// Routines that do nothing yet.
namespace caldrin {

void PanelTask(Controller& c) {
    c.tasks.Finish();
}

void PanelStartUp(Controller&) {}

void CheckImageDumpTriggers(Controller&) {}

void GpsTimeSyncStep(Controller&) {}

} // namespace caldrin
