#include "OrientationTemplate.h"
#include "ActivityLog.h"
#include "PonNodeSUnit.h"
#include "Prompts.h"

namespace {

bool HasPhases(const TCNode& node) {
    for (int approach = 1; approach <= 9; ++approach)
        for (int movement = LN_U_TURN; movement <= LN_RIGHT_TURN_2; ++movement) {
            const TCLaneGroup* group =
                node.GetAdjacentNodeId(approach) > 0 ? node.GetLG(approach, movement) : nullptr;
            if (group &&
                (group->PhaseId(SIM_PROTECTED, 0) > 0 || group->PhaseId(SIM_PERMITTED, 0) > 0))
                return true;
        }
    return false;
}

bool MayReplacePhases(const TSSignal& node) {
    const auto ask = [](const char* question, const char* key) {
        return DontAskMessageDlg(question, mtWarning, mbOK | mbCancel, key) != mrCancel;
    };
    const TCTimePlan& plan = *node.Plan();
    if (plan.mTimePlanNodeNumber > 1 ||
        sSequencePlan::FromBits(plan.SequencePlan).Has(spNonStandard))
        return ask("This intersection has custom phasing.\nOK to apply standard template phases?",
                   "Template Not Standard");
    return !HasPhases(node) ||
           ask("Template Phases may change existing phases.\nOK to continue?", "Template Standard");
}

} // namespace

void ApplyOrientationTemplate(TSSignal& node, int eastWest) {
    if (node.Plan()->mTimePlanIsLocked)
        AddToActivityLog("Timing", "Timings locked, templates can't be set.");
    else if (MayReplacePhases(node))
        node.SwitchMainStreetOrientation(eastWest);
}
