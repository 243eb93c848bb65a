// One value for every node, approach, lane group or phase of a zone, as one step.
#include "NumberTexts.h"
#include "PonNetworkSUnit.h"
#include "PonNodeSUnit.h"
#include "PonPhasesUnit.h"
#include "PonTimePlansUnit.h"
#include "SplitFit.h"
#include <map>
#include <utility>

template <typename Edit> int TSNetwork::ForZone(const std::string& zones, Edit edit) {
    NetTrans trans(*this);
    // What the open transaction has changed before doesn't count.
    std::map<int, ChangeEnumsSet> former;
    for (int id = 1; id <= mMaxNodeId; ++id)
        if (TCNode* node = NetNode(id)) former[id] = std::exchange(node->mNodeCurChanges, {});
    for (int id = 1; id <= mMaxNodeId; ++id)
        if (NetNode(id) && NodeInZone(id, zones)) edit(*NetNode(id));
    int changed = 0;
    for (const auto& [id, before] : former)
        if (TCNode* node = NetNode(id)) {
            changed += node->IsIntersection() && !node->mNodeCurChanges.Empty();
            node->mNodeCurChanges += before;
        }
    trans.end();
    return changed;
}

namespace {

// Coordinated signals whose minimum splits don't fit into their cycle.
class OutgrownCycles {
public:
    void Add(const TSTimePlan& plan, int cycle) {
        if (plan.GetMinCycle() <= cycle) return;
        text += "\nIntersection #" + std::to_string(plan.mTimePlanNodesIds[1]) + ": at least " +
                TenthsToStr(plan.GetMinCycle()) + " s";
    }
    void Tell(INetworkHost& host, const std::string& consequence) const {
        if (!text.empty())
            host.Warn("The minimum splits don't fit into the cycle length, " + consequence + ":" +
                      text);
    }

private:
    std::string text;
};

} // namespace

int TSNetwork::SetAllInts(int value, SIM_DataTypeEnum item, const std::string& zones) {
    OutgrownCycles outgrown;
    const int changed = ForZone(zones, [&](TCNode& node) {
        TSSignal* signal = AsSignal(&node);
        TSTimePlan* plan = signal ? signal->SPlan() : nullptr;
        if (item == itControlType) {
            if (plan && !plan->mTimePlanIsLocked)
                ChangeNodeControlType(node.mNodeId, static_cast<SIM_ControlTypeEnum>(value));
            return;
        }
        node.SetNodeData(value, item);
        if (item == itCycle && plan && !plan->mTimePlanIsLocked &&
            !plan->TimePlanControlTypeIsActuated() && plan->mTimePlanNodesIds[1] == node.mNodeId)
            outgrown.Add(*plan, value);
    });
    outgrown.Tell(Host(), "so some splits are shorter than their minimum");
    return changed;
}

int TSNetwork::SetAllCBD(bool value, const std::string& zones) {
    return ForZone(zones, [&](TCNode& node) { node.SetNodeData(value, itCBD); });
}

int TSNetwork::SetAllAdjParking(bool value, const std::string& zones) {
    return SetAllLnGrps(value, itIsParking, zones, {});
}

int TSNetwork::SetAllApps(int value, eAprItem item, const std::string& zones) {
    return ForZone(zones, [&](TCNode& node) {
        for (const auto& approach : node.mApproachs)
            if (approach) approach->SetData(value, item);
    });
}

int TSNetwork::SetAllLnGrps(int value, eLGItem item, const std::string& zones, sSetAllOpts which) {
    return ForZone(zones, [&](TCNode& node) {
        for (const auto& approach : node.mApproachs)
            for (int movement = LN_U_TURN; approach && movement <= LN_RIGHT_TURN_2; ++movement) {
                TCLaneGroup* group = approach->GetLaneGroup(movement);
                if (!group || (which.Has(soLeft) && movement > LN_LEFT_TURN) ||
                    (which.Has(soRight) && movement < LN_RIGHT_TURN))
                    continue;
                group->SetData(value, item);
            }
    });
}

int TSNetwork::SetAllPhases(int value, ePhItem item, const std::string& zones, sSetAllOpts which) {
    OutgrownCycles outgrown;
    const int changed = ForZone(zones, [&](TCNode& node) {
        TSSignal* signal = AsSignal(&node);
        TSTimePlan* plan = signal ? signal->SPlan() : nullptr;
        if (!plan || plan->mTimePlanIsLocked || plan->mTimePlanNodesIds[1] != node.mNodeId) return;
        const int offset = plan->GetTimePlanOffset();
        for (int p = 1; p <= kMaxPhaseId; ++p) {
            if (which.Has(p % 2 == 0 ? soOdd : soEven)) continue;
            if (TSPhase* phase = plan->GetPhaseObject(p)) phase->SetPhaseData(value, item, false);
        }
        if (node.mNodeCurChanges.Empty() || plan->TimePlanControlTypeIsActuated()) return;
        if (FitSplitsInto(*plan, plan->mTimePlanCycle))
            plan->SetCYcle();
        else
            outgrown.Add(*plan, plan->mTimePlanCycle);
        plan->SetOffsetForInt(offset);
    });
    outgrown.Tell(Host(), "which becomes longer");
    return changed;
}
