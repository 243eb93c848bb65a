#pragma once
#include "host/Routines.h"
#include "panel/PanelEngine.h"

// The controller's front panel: its screens and the routines that they call. A routine that answers false refuses.
namespace caldrin {

const PanelContent& ControllerScreens();

inline Controller& Of(PanelEngine& panel) {
    return static_cast<Controller&>(panel.unit);
}
inline PanelEditArea& EditArea(PanelEngine& panel) {
    return Of(panel).work.panel.edit;
}

enum SoftKeyAction : uint8_t { kToggleStatusView = 1, kClearIoMessageCounters, kClearCommCounters, kCopyPermissivesFromMmu };

bool AnyAccessCode(const ControllerDatabase& db);
bool RunTimerIsOff(PanelEngine& panel); // else the entry is dropped and the warning shown
bool CheckMinimumYellow(PanelEngine& panel);
bool OpenRecordScreen(PanelEngine& panel, uint16_t screen); // of the record whose number was just typed
bool RestoreRecordIndex(PanelEngine& panel);
bool StoreCopySource(PanelEngine& panel);
bool StoreCopyTarget(PanelEngine& panel);
enum CopyKind : uint8_t { kCopyPhase, kCopyDetector, kCopyDayPlan };

// "imagedump.dat". Both answer 0, or 1 when it failed and nothing was changed.
int WriteImageDump(Controller& c);
int ReadImageDump(Controller& c);

} // namespace caldrin
