#include "host/Routines.h"

// Routines that do nothing yet.
namespace caldrin {
void SystemMasterTask(Controller& c) {
    c.tasks.Finish();
}
void SystemTimeBaseTask(Controller& c) {
    c.tasks.Finish();
}
void MasterReset(Controller&) {}
} // namespace caldrin
