#include "ChildWindowRules.h"
#include "PonNodeUnit.h"
#include "WorkingWindows.h"

bool IsApproachKind(eChildWindow kind) {
    const WorkingWindow* window = WorkingWindowOf(kind);
    return window && window->shows == Shows::Approaches;
}

bool IsNodeKind(eChildWindow kind) {
    const WorkingWindow* window = WorkingWindowOf(kind);
    return window && window->shows == Shows::Node;
}

static bool Fits(Needs needs, const TCNode& intersection) {
    const int control = intersection.IsUnsig() ? intersection.mUnsigNodeType : NONE_CONTROLLER_TYPE;
    switch (needs) {
    case Needs::Signal: return intersection.IsSignal();
    case Needs::Roundabout: return control == CIRCLE_CONTROLLER_TYPE;
    case Needs::StopControlled: return control == UNSIGNALLED_CONTROLLER_TYPE;
    default: return true;
    }
}

eChildWindow SheetThatFits(eChildWindow kind, const TCNode* node) {
    const WorkingWindow* window = WorkingWindowOf(kind);
    if (!window || window->needs == Needs::Nothing) return kind;
    if (!node || !node->IsIntersection()) return cwLane;
    return Fits(window->needs, *node) ? kind : cwTiming;
}

ChildRequest ValidateChildRequest(ChildRequest request, const ChildRequestContext& context,
                                  int& columnApproach) {
    const TCNode* node = context.network ? context.network->NetNode(request.node) : nullptr;
    if (IsApproachKind(request.kind)) {
        if (request.node == 0) request.kind = cwNodeEdit;
        if (context.view == fvSidePanel) {
            if (request.approach == 0) request.approach = columnApproach;
            if (!node || node->GetAdjacentNodeId(request.approach) == 0) {
                request.kind = cwNodeEdit;
                request.approach = 0;
            }
        } else if (request.approach > 0) {
            columnApproach = request.approach;
            request.approach = 0;
        }
    }
    request.kind = SheetThatFits(request.kind, node);
    if (request.kind == cwTimeSpace && !context.hasArterial) {
        const bool intersection = node && node->IsIntersection();
        if (request.node == 0 || (!intersection && request.approach == 0)) request.kind = cwMap;
    }
    return request;
}
