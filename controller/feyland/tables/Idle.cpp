#include "host/Routines.h"

// The station serves no operator yet.
namespace feyland {

int FMSfileRequest(Station&) {
    return 0;
}
void PanelStartUp(Station&) {}
void PanelTask(Station&) {}

} // namespace feyland
