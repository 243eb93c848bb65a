#include "ZoneCycles.h"
#include "ActivityLog.h"
#include "CommonExceptionsUnit.h"
#include "LinkStorage.h"
#include "NumberTexts.h"
#include "SavedTimings.h"

namespace {

int LinkStoragePercent(const TCNode& node, int approach) {
    return Round(100 * std::min(LinkStorageRatio(node, approach), 1e6));
}

} // namespace

ZoneCycles::ZoneCycles(TSNetwork& network, std::string zoneList, int seconds)
    : net(network), free(net), zones(std::move(zoneList)), cycle(10 * seconds) {}

bool ZoneCycles::IsInScope(const TCNode& signal) const {
    return TCNetwork::ZoneInList(signal.NodeZoneName(), zones);
}

void ZoneCycles::UpdateZoneNodesControlTypes() {
    for (const TSSignal* signal : SignalsOf(net))
        if (IsInScope(*signal) && !signal->SPlan()->mTimePlanIsLocked)
            signal->SPlan()->UpdateTimePlanControllerType(true);
}

void ZoneCycles::MakeUncoordinated(TCNode& signal) {
    TSTimePlan& plan = *AsSignal(&signal)->SPlan();
    free.Free(plan);
    plan.SetTimePlanData(plan.mNaturalCycle, itCycle);
    for (const int id : plan.NodeIds()) nodes_moe_type[id] = isUncoord;
}

SIM_NodeMOEType ZoneCycles::TypeOfLocked(const TSTimePlan& plan) const {
    if (plan.TimePlanControlTypeIsActuated()) return isUncoord;
    if (plan.mTimePlanCycle == cycle) return isNormal;
    return 2 * plan.mTimePlanCycle == cycle ? isHalf : isLockedOther;
}

void ZoneCycles::SetZoneNodesMoeTypes() {
    for (TSSignal* signal : SignalsOf(net)) {
        if (!IsInScope(*signal)) continue;
        TSTimePlan& plan = *signal->SPlan();
        if (plan.mTimePlanIsLocked) {
            nodes_moe_type[signal->mNodeId] = TypeOfLocked(plan);
        } else if (plan.GetMinCycle() > cycle) {
            const std::string name = "Intersection #" + std::to_string(signal->mNodeId);
            AddToActivityLog("OptCycles", name + " requires a cycle length of at least " +
                                              TenthsToStr(plan.GetMinCycle()) +
                                              " for minimum requirements.");
            AddToActivityLog("OptCycles", name +
                                              " will be set to uncoordinated for plan at cycle " +
                                              TenthsToStr(cycle) + ".");
            MakeUncoordinated(*signal);
        } else {
            plan.SetTimePlanData(cycle, itCycle);
        }
    }
    RecalculateNow(net);
}

bool ZoneCycles::SharesItsZone(const TCNode& signal) const {
    return std::ranges::any_of(SignalsOf(net), [&](const TSSignal* other) {
        return other->Plan() != signal.Plan() && other->NodeZoneName() == signal.NodeZoneName();
    });
}

bool ZoneCycles::GainsLittleFromCoordination(const TCNode& signal, int allowance) {
    // percent of the link; factors that its natural cycle may take away
    constexpr int kTooFull = 80, kWorthTrying = 30;
    std::vector<const TSApproach*> links; // to signals that are coordinated
    for (const auto& approach : signal.mApproachs) {
        int entry = 0;
        const int next =
            approach ? signal.FindNextIntersection(approach->mApproachId, entry, false) : 0;
        if (next == 0 || nodes_moe_type[next] == isUncoord) continue;
        if (LinkStoragePercent(signal, approach->mApproachId) > kTooFull) return false;
        links.push_back(SApproach(signal, approach->mApproachId));
    }
    const auto allAtMost = [&](int limit) {
        return std::ranges::all_of(
            links, [&](const TSApproach* link) { return link->mApproachCoordFactor <= limit; });
    };
    if (!allAtMost(allowance + kWorthTrying) || !SharesItsZone(signal)) return false;
    for (const TSApproach* link : links)
        net.UpdateApproachCoordFactor(signal.mNodeId, link->mApproachId, SIM_USE_THIS_NODE);
    return allAtMost(allowance);
}

bool ZoneCycles::FitsHalfCycle(const TCNode& signal) const {
    constexpr int kTooFull = 120; // percent of the link
    return signal.Plan()->mNaturalCycle <= cycle / 2 &&
           std::ranges::none_of(signal.mApproachs, [&](const auto& approach) {
               return approach && LinkStoragePercent(signal, approach->mApproachId) >= kTooFull;
           });
}

// A signal that goes free may leave its neighbour without a reason to stay coordinated: hence the
// passes.
void ZoneCycles::OptimizeZoneNodesCycles(int allow_un_coord_factor, bool half_cycle_checked) {
    constexpr int kPasses = 3;
    bool changed = true;
    for (int pass = 1; pass <= kPasses && std::exchange(changed, false); ++pass) {
        net.UpdateNodeApproachesCoordFactors(zones);
        try {
            for (TSSignal* signal : SignalsOf(net)) {
                SIM_NodeMOEType& kind = nodes_moe_type[signal->mNodeId];
                if (!IsInScope(*signal) || signal->SPlan()->mTimePlanIsLocked || kind == isUncoord)
                    continue;
                if (allow_un_coord_factor > 0 &&
                    GainsLittleFromCoordination(*signal, allow_un_coord_factor)) {
                    MakeUncoordinated(*signal);
                    changed = true;
                } else if (pass == 1 && half_cycle_checked && kind == isNormal &&
                           FitsHalfCycle(*signal)) {
                    signal->SetNodeData(cycle / 2, itCycle);
                    kind = isHalf;
                }
            }
        } catch (const std::exception& error) { LogCycleFailure(error); }
        RecalculateNow(net);
    }
}

void LogCycleFailure(const std::exception& error) {
    AddToActivityLog("OptCycles", IsPreparedException(error.what())
                                      ? UnpackException(error.what()).Message
                                      : error.what());
}
