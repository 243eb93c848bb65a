#include "ChildWindowRules.h"
#include "PonNodeUnit.h"

namespace {

enum Needs : uint8_t {
    Anything,
    Intersection,  // else the lane sheet
    Signal,        // an intersection that is none gets the timing sheet
    Roundabout,    // likewise
    StopControlled // likewise
};

struct KindRule {
    eChildWindow kind;
    bool approachKind;
    Needs needs;
};

constexpr KindRule kRules[] = {
    {cwLane, true, Anything},
    {cwVolume, true, Intersection},
    {cwTiming, true, Intersection},
    {cwPhase, true, Signal},
    {cwHCM2010AutoForm, true, Signal},
    {cwHCM2010PedForm, true, Anything},
    {cwHCM2010RoundaboutPropertyForm, true, Roundabout},
    {cwHCM2010AWSCForm, true, StopControlled},
    {cwHCM2010TWSCForm, true, StopControlled},
    {cwHCM2010TWSCPedForm, true, StopControlled},
    {cwHCM6thAutoForm, true, Signal},
    {cwHCM6thPedForm, true, Anything},
    {cwHCM6thRoundaboutPropertyForm, true, Roundabout},
    {cwHCM6thAWSCForm, true, StopControlled},
    {cwHCM6thTWSCForm, true, StopControlled},
    {cwHCM6thTWSCPedForm, true, StopControlled},
    {cwDXHCM6thAuto, true, Signal},
    {cwVirtualController, true, Signal},
    {cwSimulate, true, Anything},
    {cwDetector, true, Signal},
};

constexpr eChildWindow kNodeKinds[] = {
    cwNodeEdit,       cwHCM2010NodeForm,          cwHCM2010RoundaboutNodeForm,
    cwHCM6thNodeForm, cwHCM6thRoundaboutNodeForm, cwOverlaps};

const KindRule* RuleOf(eChildWindow kind) {
    const auto found = std::find_if(std::begin(kRules), std::end(kRules),
                                    [kind](const KindRule& r) { return r.kind == kind; });
    return found == std::end(kRules) ? nullptr : found;
}

} // namespace

bool IsApproachKind(eChildWindow kind) {
    return RuleOf(kind) != nullptr;
}

bool IsNodeKind(eChildWindow kind) {
    return std::find(std::begin(kNodeKinds), std::end(kNodeKinds), kind) != std::end(kNodeKinds);
}

eChildWindow SheetThatFits(eChildWindow kind, const TCNode* node) {
    const KindRule* rule = RuleOf(kind);
    if (!rule || rule->needs == Anything) return kind;
    if (!node || !node->IsIntersection()) return cwLane;
    const int control = node->IsUnsig() ? node->mUnsigNodeType : NONE_CONTROLLER_TYPE;
    const bool fits = rule->needs == Intersection || (rule->needs == Signal && node->IsSignal()) ||
                      (rule->needs == Roundabout && control == CIRCLE_CONTROLLER_TYPE) ||
                      (rule->needs == StopControlled && control == UNSIGNALLED_CONTROLLER_TYPE);
    return fits ? kind : cwTiming;
}

ChildRequest ValidateChildRequest(ChildRequest request, const ChildRequestContext& context,
                                  int& columnApproach) {
    const auto nodeOf = [&](int id) -> const TCNode* {
        return context.network ? context.network->NetNode(id) : nullptr;
    };

    if (IsApproachKind(request.kind)) {
        if (request.node == 0) request.kind = cwNodeEdit;
        if (context.view == fvSidePanel) {
            if (request.approach == 0) request.approach = columnApproach;
            const TCNode* current = nodeOf(context.frameNode);
            if (!current || current->GetAdjacentNodeId(request.approach) == 0) {
                request.kind = cwNodeEdit;
                request.approach = 0;
            }
        } else if (request.approach > 0) {
            columnApproach = request.approach;
            request.approach = 0;
        }
    }
    const TCNode* node = nodeOf(request.node);
    request.kind = SheetThatFits(request.kind, node);
    if (request.kind == cwTimeSpace && !context.hasArterial) {
        const bool intersection = node && node->IsIntersection();
        if (request.node == 0 || (!intersection && request.approach == 0)) request.kind = cwMap;
    }
    return request;
}
