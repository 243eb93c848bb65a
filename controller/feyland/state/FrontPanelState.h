#pragma once
#include "panel/PanelState.h"

namespace feyland {

struct FrontPanelState {
    firmware::PanelState engine;
    uint8_t databasePreset; // as selected: a DatabasePreset
};

} // namespace feyland
