#pragma once
#include "PonChildForm.h"

class TCNetwork;
class TCNode;

// A window that was asked for, and the node and approach that it is to show.
struct ChildRequest {
    eChildWindow kind;
    int node, approach;
    bool operator==(const ChildRequest&) const = default;
};

// What the rules read of the main window.
struct ChildRequestContext {
    const TCNetwork* network;
    bool hasArterial; // an arterial is current
    TFormView view;   // fvSidePanel or fvFullScreen
};

bool IsApproachKind(eChildWindow kind); // sheets that can show one approach alone
bool IsNodeKind(eChildWindow kind);     // sheets of the intersection as a whole

// The sheet itself, or the nearest one that the node has: a bend has no timing, a stop no phases.
eChildWindow SheetThatFits(eChildWindow kind, const TCNode* node);

// No request is refused: it turns into the nearest window that fits the node, down to the map. In
// full screen an approach becomes the grid column, since such a sheet shows them all.
// `columnApproach` is the grid column that the user is in.
ChildRequest ValidateChildRequest(ChildRequest request, const ChildRequestContext& context,
                                  int& columnApproach);
