#include "UpstreamWalk.h"
#include "HcmRounding.h"
#include "PonNodeSUnit.h"
#include "UsUnits.h"
#include <algorithm>
#include <vector>

namespace {

constexpr int kPlatoonReach = 3168; // feet
constexpr int kWidthOfNode = 80;    // added for every node that is passed

struct VisitedNodes {
    explicit VisitedNodes(const TCNode& start) : ids{start.mNodeId} {}
    bool Enter(const TCNode& node) { // false the second time
        if (std::ranges::count(ids, node.mNodeId) > 0) return false;
        ids.push_back(node.mNodeId);
        return true;
    }

    std::vector<int> ids;
};

// Only intersections have signs, whatever the legs of a bend hold.
bool IsEnteredFreely(const TCNode& node, const TCNode& from) {
    const TCApproach* entry = node.GetApproach(node.FindApproachIdFromNode(from.mNodeId));
    return entry && (!node.IsIntersection() || entry->mApproachUnsigType == UNSIGNAL_FREE);
}

bool IsPassedThrough(const TCNode& node, const TCNode& from) {
    if (node.NumberOfNotNilApproaches() < 2) return false;
    const SIM_ControlTypeEnum control = node.GetControlType();
    if (control == UNSIGNALLED_CONTROLLER_TYPE) return IsEnteredFreely(node, from);
    return control == NONE_CONTROLLER_TYPE || control == BEND_CONTROLLER_TYPE;
}

// The legs by which a street may go on: the other one of two, else the other free ones.
std::vector<int> OnwardLegs(const TCNode& node, const TCNode& from) {
    const bool twoLegs = node.NumberOfNotNilApproaches() == 2;
    std::vector<int> legs;
    for (const auto& leg : node.mApproachs)
        if (leg && leg->mAppSourceNodeId != from.mNodeId &&
            (twoLegs || leg->mApproachUnsigType == UNSIGNAL_FREE))
            legs.push_back(leg->mApproachId);
    return legs;
}

int LegToContinueOn(const TCNode& node, const TCNode& from) {
    constexpr int kWithoutMainStreet = 1;
    if (node.NumberOfNotNilApproaches() != 2 && CountApproaches(node, UNSIGNAL_FREE) != 2)
        return kWithoutMainStreet;
    const std::vector<int> legs = OnwardLegs(node, from);
    return legs.empty() ? 0 : legs.back();
}

struct WalkEnd {
    const TCNode* node = nullptr;
    double distance = 0; // network units
    std::vector<int> visited;
};

WalkEnd WalkUpstream(const TCNode& start, int approach) {
    VisitedNodes visited(start);
    double distance = 0;
    for (const TCNode* at = &start; const TCApproach* link = at->GetApproach(approach);) {
        const TCNode* next = start.GetNodeNet().NetNode(link->mAppSourceNodeId);
        if (!next || !visited.Enter(*next)) break;
        distance += link->InputApproachLinkDistance();
        if (!IsPassedThrough(*next, *at)) return {next, distance, std::move(visited.ids)};
        distance += kWidthOfNode;
        approach = LegToContinueOn(*next, *at);
        at = next;
    }
    return {.visited = std::move(visited.ids)};
}

std::vector<int> GetReferencePhases(const TCNode& node) {
    const SIM_ControlTypeEnum control = node.GetControlType();
    const bool coordinated = control == PRETIMED_CONTROLLER_TYPE ||
                             control == ACT_COORDINATED_CONTROLLER_TYPE ||
                             control == NTCIP_CONTROLLER_TYPE;
    if (!coordinated || !node.Plan()) return {};
    const int code = static_cast<const TSTimePlan*>(node.Plan())->GetRefPhaseOld();
    return code < 100 ? std::vector{code} : std::vector{code / 100, code % 100};
}

bool CyclesFit(int cycle, int upstream) {
    return upstream > 0 && (2 * cycle == upstream ||
                            (cycle % upstream == 0 && cycle >= upstream && cycle <= 4 * upstream));
}

} // namespace

int CountApproaches(const TCNode& node, SIM_UnsigAproachType control) {
    return static_cast<int>(std::ranges::count_if(node.mApproachs, [=](const auto& leg) {
        return leg && leg->mApproachUnsigType == control;
    }));
}

const TCNode* FindUpstreamNode(const TCNode& node, int approach) {
    return WalkUpstream(node, approach).node;
}

std::vector<int> NodesOnWayUpstream(const TCNode& node, int approach) {
    return WalkUpstream(node, approach).visited;
}

int GetUpstreamDistance(const TCNode& node, int approach) {
    const double distance = WalkUpstream(node, approach).distance;
    const double feet =
        node.GetNodeNet().mIsMetric ? distance / 10 * us_units::kFeetPerMetre : distance;
    return static_cast<int>(std::min(roundHalfUp(feet), 1e9));
}

bool ReachesNodeAlongFreeRoute(int target, const TCNode& from, int next) {
    VisitedNodes visited(from);
    for (const TCNode* at = &from; next != target;) {
        const TCNode* node = from.GetNodeNet().NetNode(next);
        if (!node || node->IsSignal() || !visited.Enter(*node) || !IsEnteredFreely(*node, *at))
            return false;
        const std::vector<int> legs = OnwardLegs(*node, *at);
        if (legs.empty()) return false;
        next = node->GetAdjacentNodeId(legs.front());
        at = node;
    }
    return true;
}

bool PhaseLeadsToNode(int target, const TCNode& signal, int phase) {
    constexpr int kMostMovements = 8;
    if (phase <= 0) return false;
    int served = 0;
    bool leads = false;
    ForEachLaneGroup(signal, [&](const TSLaneGroup& group) {
        for (const SIM_PhaseIdsBlock& phases : group.mControlPhaseIds.blocks)
            for (const int id : phases.ids)
                if (id == phase && ++served <= kMostMovements && !leads)
                    leads = group.mDestinationNodeId != 0 &&
                            ReachesNodeAlongFreeRoute(target, signal, group.mDestinationNodeId);
    });
    return leads;
}

bool ReferencePhaseLeadsToNode(int target, const TCNode& signal) {
    return std::ranges::any_of(GetReferencePhases(signal),
                               [&](int phase) { return PhaseLeadsToNode(target, signal, phase); });
}

int CycleSeconds(const TCNode& signal) {
    return signal.Plan() ? static_cast<int>(roundHalfUp(signal.Plan()->mTimePlanCycle / 10.0)) : 0;
}

const TCNode* FindCoordinatedUpstreamSignal(const TCNode& node, int approach) {
    const SIM_ControlTypeEnum control = node.GetControlType();
    if (control != PRETIMED_CONTROLLER_TYPE && control != ACT_COORDINATED_CONTROLLER_TYPE)
        return nullptr;
    const TCNode* up = FindUpstreamNode(node, approach);
    const bool coordinated = up && up->IsSignal() &&
                             GetUpstreamDistance(node, approach) <= kPlatoonReach &&
                             CyclesFit(CycleSeconds(node), CycleSeconds(*up)) &&
                             ReferencePhaseLeadsToNode(node.mNodeId, *up);
    return coordinated ? up : nullptr;
}
