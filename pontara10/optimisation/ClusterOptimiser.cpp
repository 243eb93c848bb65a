#include "ClusterOptimiser.h"
#include "CommonExceptionsUnit.h"
#include "OffsetOptimiser.h"
#include "Wrapping.h"
#include <bitset>

namespace {

// The intersections and bends that can be reached from a node over signals of one cycle.
class Cluster {
public:
    struct Walk {
        int cycle;
        int minCF; // links with a lower factor are not crossed; 0 for all
    };
    // The walk does not leave the first node by `fromApproach`; 0 for none.
    Cluster(const TCNetwork& network, int nodeId, int fromApproach, Walk how)
        : net(network), walk(how) {
        CollectCluster(nodeId, fromApproach, 0);
    }

    bool HasSeveralSignals() const { return std::ranges::count_if(nodes, &TCNode::IsSignal) >= 2; }
    bool Meets(const Cluster& other) const { return (members & other.members).any(); }
    bool IsFree(const std::string& zones) const {
        return std::ranges::none_of(nodes, [&](const TCNode* node) {
            return node->Plan() &&
                   (node->Plan()->mTimePlanIsLocked || !net.NodeInZone(node->mNodeId, zones));
        });
    }

    // Bends and signs at its edge lead out of it, and so do the signals behind them.
    void Trim() {
        constexpr int kMostPasses = 5;
        bool removed = true;
        for (int pass = 0; pass < kMostPasses && std::exchange(removed, false); ++pass)
            for (size_t i = nodes.size(); i-- > 0;) {
                if (nodes[i]->IsSignal() || !LeadsOut(*nodes[i])) continue;
                members.reset(static_cast<size_t>(nodes[i]->mNodeId));
                nodes.erase(nodes.begin() + static_cast<std::ptrdiff_t>(i));
                removed = true;
            }
    }
    int BorderSignals() const {
        return static_cast<int>(std::ranges::count_if(
            nodes, [&](const TCNode* node) { return node->IsSignal() && LeadsOut(*node); }));
    }

    std::vector<TSTimePlan*> Plans() const {
        std::vector<TSTimePlan*> plans;
        for (const TCNode* node : nodes)
            if (node->Plan() && FirstNodeOf(*node->Plan()) == node->mNodeId)
                plans.push_back(static_cast<TSTimePlan*>(node->Plan()));
        return plans;
    }

    std::vector<const TCNode*> nodes; // in the order of the walk
    std::bitset<kMaxNodeId + 1> members;

private:
    bool Has(const TCNode& node) const { return members[static_cast<size_t>(node.mNodeId)]; }

    bool LeadsOut(const TCNode& node) const {
        return std::ranges::any_of(node.mApproachs, [&](const auto& approach) {
            const TCNode* adjacent = approach ? net.NetNode(approach->mAppSourceNodeId) : nullptr;
            return adjacent && adjacent->IsIntersectionOrBend() && !Has(*adjacent);
        });
    }

    static int FactorOf(const TCApproach& link) {
        return static_cast<const TSApproach&>(link).mApproachCoordFactor;
    }
    bool IsLoose(const TCApproach* link) const {
        return walk.minCF > 0 && link && FactorOf(*link) < walk.minCF;
    }
    static bool IsControlled(const TCApproach* approach) {
        return approach && approach->mApproachUnsigType != UNSIGNAL_FREE;
    }

    bool Enters(const TCNode& node, const TCApproach* entry) const {
        if (Has(node) || !node.IsIntersectionOrBend()) return false;
        const TCTimePlan* plan = node.Plan();
        if (!plan) return entry || !node.IsUnsig();
        return !plan->TimePlanControlTypeIsActuated() &&
               CyclesCompatible(plan->mTimePlanCycle, walk.cycle) && !IsLoose(entry);
    }

    bool Leaves(const TCNode& node, const TCApproach* entry, const TCApproach& exit) const {
        if (node.IsSignal()) return !IsLoose(&exit);
        if (node.IsUnsig() && IsControlled(entry) && IsControlled(&exit)) return false;
        const TCNode* adjacent = net.NetNode(exit.mAppSourceNodeId);
        if (!adjacent || !adjacent->IsSignal()) return true;
        const TCApproach* back = exit.ReverseApp();
        return back && FactorOf(*back) >= walk.minCF;
    }

    void CollectCluster(int nodeId, int fromApproach, int depth) {
        constexpr int kDeepest = 100;
        const TCNode* node = net.NetNode(nodeId);
        const TCApproach* entry = node ? node->GetApproach(fromApproach) : nullptr;
        if (depth > kDeepest || !node || !Enters(*node, entry)) return;
        nodes.push_back(node);
        members.set(static_cast<size_t>(nodeId));
        if (const TCTimePlan* plan = node->Plan())
            for (const int other : plan->NodeIds()) CollectCluster(other, 0, depth + 1);
        for (const auto& exit : node->mApproachs)
            if (exit && exit.get() != entry && Leaves(*node, entry, *exit))
                CollectCluster(exit->mAppSourceNodeId, exit->mReverseApproachId, depth + 1);
    }

    const TCNetwork& net;
    const Walk walk;
};

class ClusterOptimiser {
public:
    ClusterOptimiser(OffsetOptimiser& offsets, const std::string& curZone, int time_step)
        : optimiser(offsets), net(offsets.net), zones(curZone), step(time_step),
          eligible(SignalsOf(net)) {
        std::erase_if(eligible, [&](const TSSignal* signal) {
            const TSTimePlan& plan = *signal->SPlan();
            return plan.TimePlanControlTypeIsActuated() || plan.mTimePlanIsLocked ||
                   !net.NodeInZone(signal->mNodeId, zones);
        });
    }

    void Run(int mincf) {
        if (Expected() <= 0) return;
        ShowProgress();
        if (ShiftCutClusters()) ShiftFactorClusters(mincf);
    }

private:
    int Expected() const { return static_cast<int>(eligible.size()) - 2; }

    void ShowProgress() {
        optimiser.progress.SetLabel(1, "Clusters " + std::to_string(done) + " of " +
                                           std::to_string(Expected()) + " analyzed.");
        optimiser.progress.SetPercent(MulDiv(done, 100, Expected()), -1);
    }

    bool Shift(const Cluster& cluster) { // false after a cancel
        optimiser.OptimizeClusterOffsets(cluster.Plans(), step);
        ++done;
        ShowProgress();
        return !optimiser.progress.CheckForCancel();
    }

    bool ShiftCutClusters() {
        for (const TSSignal* signal : eligible)
            for (const auto& link : signal->mApproachs) {
                const TCNode* adjacent = link ? net.NetNode(link->mAppSourceNodeId) : nullptr;
                if (!adjacent || !adjacent->IsIntersectionOrBend()) continue;
                const Cluster::Walk walk{signal->SPlan()->mTimePlanCycle, 0};
                const Cluster near(net, signal->mNodeId, link->mApproachId, walk);
                const Cluster far(net, adjacent->mNodeId, link->mReverseApproachId, walk);
                if (near.Meets(far) || !near.HasSeveralSignals() || !far.HasSeveralSignals() ||
                    !near.IsFree(zones))
                    continue;
                const bool hadItsTurn = adjacent->IsSignal() &&
                                        adjacent->mNodeId < signal->mNodeId && far.IsFree(zones);
                if (!hadItsTurn && !Shift(near)) return false;
            }
        return true;
    }

    void ShiftFactorClusters(int mincf) {
        std::bitset<kMaxNodeId + 1> visited;
        for (const TSSignal* signal : eligible) {
            if (visited[static_cast<size_t>(signal->mNodeId)]) continue;
            Cluster cluster(net, signal->mNodeId, 0, {signal->SPlan()->mTimePlanCycle, mincf});
            if (!cluster.HasSeveralSignals()) continue;
            visited |= cluster.members;
            if (!cluster.IsFree(zones)) continue;
            cluster.Trim();
            // with one, it was a cut cluster
            if (cluster.BorderSignals() >= 2 && !Shift(cluster)) return;
        }
    }

    OffsetOptimiser& optimiser;
    const TSNetwork& net;
    const std::string zones;
    const int step;
    std::vector<TSSignal*> eligible;
    int done = 0;
};

} // namespace

void ClusterOptimize(OffsetOptimiser& optimiser, int mincf, const std::string& curZone,
                     int time_step) {
    try {
        optimiser.progress.minDelay = INT32_MAX;
        ClusterOptimiser(optimiser, curZone, time_step).Run(mincf);
    } catch (std::exception& error) { RaisePreparedException(error, "TSNetwork.ClusterOptimize"); }
}
