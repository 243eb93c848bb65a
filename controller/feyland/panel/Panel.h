#pragma once
#include "host/Routines.h"
#include "panel/PanelActions.h"

// The station's front panel: its screens and the routines that they call. A routine that answers
// false refuses.
namespace feyland {

const PanelContent& StationScreens();

inline Station& Of(PanelEngine& panel) {
    return static_cast<Station&>(panel.unit);
}

bool StationInitDatabase(PanelEngine& panel); // with the preset selected; it always answers false
void InitDatabaseByFile(Station& s, uint8_t preset); // needs no login, and gives the operator none
bool ResetCommStatus(PanelEngine& panel);

} // namespace feyland
