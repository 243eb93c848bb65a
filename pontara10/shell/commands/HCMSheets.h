#pragma once
#include "PonChildForm.h"

class TCNode;

// Who asks for an intersection's analysis by the Highway Capacity Manual: the button of either
// edition, or the overview of the 6th edition for the sheet behind it.
enum class HCMRequest { HCM2010, HCM6th, HCM6thLegacy };

struct HCMSheet {
    eChildWindow kind = cwNone;     // none for a node that has no such analysis
    std::string category, obstacle; // why the sheet can't be shown, for the activity log
};

// By the control of the intersection: signal, roundabout, all-way or two-way stop. A signal is
// analysed first, for which its user may be asked.
HCMSheet HCMSheetFor(TCNode& node, HCMRequest request);
