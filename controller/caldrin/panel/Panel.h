#pragma once
#include "host/Routines.h"
#include "panel/PanelActions.h"

// The controller's front panel.
namespace caldrin {

const PanelContent& ControllerScreens();
constexpr uint16_t kMainMenu = 1, kMainMenuWithMaster = 23, kSummaryScreen = 203;

inline Controller& Of(PanelEngine& panel) {
    return static_cast<Controller&>(panel.unit);
}
inline PanelEditArea& EditArea(PanelEngine& panel) {
    return Of(panel).work.panel.panelEditArea;
}

// "imagedump.dat". Both answer 0, or 1 when it failed and nothing was changed.
int WriteImageDump(Controller& c);
int ReadImageDump(Controller& c);

} // namespace caldrin
