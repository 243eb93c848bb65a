#include "NetworkPartition.h"
#include "CommonExceptionsUnit.h"
#include "SavedTimings.h"
#include <map>
#include <set>

namespace {

class Partition {
public:
    Partition(TSNetwork& network, IProgress& window) : net(network), progress(window) {
        for (TCNode* node : net.Nodes())
            if (!node->mNodeZone.empty()) formerZones[node->mNodeId] = node->mNodeZone;
    }

    void Run(int threshold) {
        progress.SetTitle("Partitioning Network");
        progress.SetLabel(1, "Partitioning Network");
        progress.SetLabel(2, "Calculating CFs");
        if (!CalculateFactors()) return;
        for (const TSSignal* signal : SignalsOf(net))
            if (systemOf[signal->mNodeId] == 0) GrowSystem(*signal, threshold);
        progress.SetLabel(2, "Setting Zones");
        if (progress.CheckForCancel()) return;
        for (const System& system : systems)
            SetZone(system, InheritedName(system).value_or(UnusedName()));
    }

private:
    using System = std::set<int>; // of signals

    bool CalculateFactors() {
        net.CalcNatCycs(0);
        for (const TSSignal* signal : SignalsOf(net)) {
            ForEachApproach(*signal, [&](const TSApproach& link) {
                int entry = 0;
                if (signal->FindNextIntersection(link.mApproachId, entry, false) >= signal->mNodeId)
                    net.UpdateApproachCoordFactor(signal->mNodeId, link.mApproachId,
                                                  {SIM_USE_THIS_NODE, SIM_USE_NEXT_NODE});
            });
            progress.SetPercent(MulDiv(signal->mNodeId, 100, net.mMaxNodeId), -1);
            if (progress.CheckForCancel()) return false;
        }
        return true;
    }

    void GrowSystem(const TSSignal& seed, int threshold) {
        System& system = systems.emplace_back();
        std::vector<const TSSignal*> waiting;
        const auto AssignPlanGroup = [&](const TSSignal& joining) {
            for (const TSSignal* signal : joining.SPlan()->Signals()) {
                systemOf[signal->mNodeId] = static_cast<int>(systems.size());
                system.insert(signal->mNodeId);
                waiting.push_back(signal);
            }
        };
        for (AssignPlanGroup(seed); !waiting.empty();) {
            const TSSignal& signal = *waiting.back();
            waiting.pop_back();
            ForEachApproach(signal, [&](const TSApproach& link) {
                int entry = 0;
                const TSSignal* next = AsSignal(
                    net.NetNode(signal.FindNextIntersection(link.mApproachId, entry, false)));
                // factors may be negative
                const bool tied = threshold == 0 || link.mApproachCoordFactor >= threshold;
                if (tied && next && next->SPlan() && systemOf[next->mNodeId] == 0)
                    AssignPlanGroup(*next);
            });
        }
    }

    std::map<int, int> NodesNamed(const std::string& name) const { // by system
        std::map<int, int> counts;
        for (const auto& [id, zone] : formerZones)
            if (SameText(zone, name)) ++counts[systemOf[id]];
        return counts;
    }

    // The zone of most of its signals, when they are enough and no larger group has a claim to it.
    // Nobody else gets it then.
    std::optional<std::string> InheritedName(const System& system) {
        constexpr int kEnough = 40; // percent
        const int own = systemOf[*system.begin()], size = static_cast<int>(system.size());
        std::string name;
        int most = 0;
        for (const int id : system) {
            const auto zone = formerZones.find(id);
            if (zone == formerZones.end() || SameText(zone->second, name)) continue;
            if (const int count = NodesNamed(zone->second)[own]; count > most)
                std::tie(name, most) = std::tie(zone->second, count);
        }
        if (MulDiv(most, 100, size) < kEnough) return std::nullopt;
        if (std::ranges::any_of(NodesNamed(name),
                                [&](const auto& group) { return group.second > size; }))
            return std::nullopt;
        std::erase_if(formerZones, [&](const auto& node) { return SameText(node.second, name); });
        return name;
    }

    // Single characters from "A" on, as far as they can be seen; then "AA", "AB" and so on.
    std::string UnusedName() const {
        std::set<std::string> used;
        for (TCNode* node : net.Nodes()) used.insert(UpperCase(node->mNodeZone.str()));
        constexpr std::string_view kInvisible = "\x7F\x81\x8D\x8F\x90\x9D\xA0";
        constexpr int kLastCharacter = 163, kLetters = 26;
        for (int code = 'A'; code <= kLastCharacter; ++code)
            if (const std::string name(1, static_cast<char>(code));
                kInvisible.find(name) == kInvisible.npos && !used.contains(UpperCase(name)))
                return name;
        for (int number = kLetters + 1;; ++number) {
            std::string name;
            for (int rest = number; rest > 0; rest = (rest - 1) / kLetters)
                name.insert(0, 1, static_cast<char>('A' + (rest - 1) % kLetters));
            if (!used.contains(name)) return name;
        }
    }

    void SetZone(const System& system, const std::string& name) {
        for (const int id : system) {
            TCNode& signal = *net.NetNode(id);
            const NodeEdit edit(signal, {dirTrivial, dirMapView});
            signal.mNodeZone = name;
        }
    }

    TSNetwork& net;
    IProgress& progress;
    std::map<int, std::string> formerZones; // that may still be inherited
    std::vector<System> systems;
    IndexedArray<int, 1, kMaxNodeId> systemOf{}; // counted from 1; 0 for none
};

} // namespace

void PartitionNet(TSNetwork& net, int threshold, IProgress& progress) {
    try {
        NetTrans trans(net);
        Partition(net, progress).Run(threshold);
        trans.end();
    } catch (std::exception& error) {
        RaisePreparedException(error, "TfrmPartitionNetwork.PartitionNet");
    }
}
