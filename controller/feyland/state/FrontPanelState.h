#pragma once
#include "panel/PanelState.h"

namespace feyland {

struct FrontPanelState {
    firmware::PanelState engine;
};

} // namespace feyland
