// One value for every node, approach, lane group or phase of a zone, as one step.
#include "PonNetworkSUnit.h"
#include "PonNodeSUnit.h"
#include "PonPhasesUnit.h"
#include "PonTimePlansUnit.h"

template <typename Edit> void TSNetwork::ForZone(const std::string& zones, Edit edit) {
    NetTrans trans(*this);
    for (int id = 1; id <= mMaxNodeId; ++id)
        if (NetNode(id) && NodeInZone(id, zones)) edit(*NetNode(id));
    trans.end();
}

void TSNetwork::SetAllInts(int value, SIM_DataTypeEnum item, const std::string& zones) {
    ForZone(zones, [&](TCNode& node) {
        if (item != itControlType)
            node.SetNodeData(value, item);
        else if (node.IsIntersection() && !(node.Plan() && node.Plan()->mTimePlanIsLocked))
            ChangeNodeControlType(node.mNodeId, static_cast<SIM_ControlTypeEnum>(value));
    });
}

void TSNetwork::SetAllCBD(bool value, const std::string& zones) {
    ForZone(zones, [&](TCNode& node) { node.SetNodeData(value, itCBD); });
}

void TSNetwork::SetAllAdjParking(bool value, const std::string& zones) {
    SetAllLnGrps(value, itIsParking, zones, {});
}

void TSNetwork::SetAllApps(int value, eAprItem item, const std::string& zones) {
    ForZone(zones, [&](TCNode& node) {
        for (const auto& approach : node.mApproachs)
            if (approach) approach->SetData(value, item);
    });
}

void TSNetwork::SetAllLnGrps(int value, eLGItem item, const std::string& zones, sSetAllOpts which) {
    ForZone(zones, [&](TCNode& node) {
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

void TSNetwork::SetAllPhases(int value, ePhItem item, const std::string& zones, sSetAllOpts which) {
    ForZone(zones, [&](TCNode& node) {
        TSSignal* signal = AsSignal(&node);
        TSTimePlan* plan = signal ? signal->SPlan() : nullptr;
        if (!plan || plan->mTimePlanIsLocked || plan->mTimePlanNodesIds[1] != node.mNodeId) return;
        for (int p = 1; p <= kMaxPhaseId; ++p) {
            if (which.Has(p % 2 == 0 ? soOdd : soEven)) continue;
            if (TSPhase* phase = plan->GetPhaseObject(p)) phase->SetPhaseData(value, item, false);
        }
    });
}
