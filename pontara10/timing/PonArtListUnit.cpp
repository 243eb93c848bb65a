#include "PonArtListUnit.h"
#include <ranges>
#include <set>

// Zones are given to signals. A bend or a minor street without one lies in that of its street.
static bool IsInZoneOfStreet(const TCNode& node) {
    return !node.IsSignal() && node.mNodeZone.empty();
}

TSApproach* TArtList::GetApp(int j) const {
    const TCNode* arrives = GetArterialNode(j);
    return arrives ? SApproach(*arrives, GetNodeArterialForwardAppId(j)) : nullptr;
}

void TArtList::BuildArterialList(int nde, int d, const std::string& arterial_name,
                                 const std::string& zone) {
    constexpr int kMaxSteps = 100; // a ring would never end
    entries.clear();
    const auto through = [&](int id, int entry) {
        const TCNode* at = net->NetNode(id);
        if (!at) return 0;
        return arterial_name.empty() ? at->FindClassicThruApproachId(entry)
                                     : at->GetArterialThruNodeAppId(entry, arterial_name);
    };
    // The neighbour along a link and the approach at which the link reaches it; node 0 at the end
    // of the way.
    struct Step {
        int node = 0, approach = 0;
    };
    const auto follow = [&](int id, int along) -> Step {
        const TCNode* at = net->NetNode(id);
        if (!at || along <= 0) return {};
        const int next = at->GetAdjacentNodeId(along), entry = at->GetReverseApproachId(along);
        const TCNode* to = net->NetNode(next);
        if (entry < 1 || entry > 9 || !to ||
            !(IsInZoneOfStreet(*to) || net->NodeInZone(next, zone)))
            return {};
        return {next, entry};
    };
    // of what leads out of the zone
    const auto trimEnd = [&](std::vector<TArtNode>& way) {
        while (!way.empty() && !net->NodeInZone(way.back().nde, zone)) way.pop_back();
    };

    const TArtNode first{0, through(nde, d), d, nde};
    std::vector<TArtNode> upstream, downstream;
    TArtNode current = first;
    for (int i = 0; i < kMaxSteps; ++i) {
        const Step step = follow(current.nde, current.mNodeArterialForwardAppId);
        if (step.node == 0) break;
        current = {0, step.approach, through(step.node, step.approach), step.node};
        upstream.push_back(current);
    }
    current = first;
    for (int i = 0; i < kMaxSteps; ++i) {
        const Step step = follow(current.nde, current.mNodeArterialBackwardAppId);
        if (step.node == 0) break;
        current = {0, through(step.node, step.approach), step.approach, step.node};
        downstream.push_back(current);
    }
    trimEnd(upstream);
    trimEnd(downstream);
    entries.assign(upstream.rbegin(), upstream.rend());
    start = Count();
    entries.push_back(first);
    entries.insert(entries.end(), downstream.begin(), downstream.end());
}

std::array<std::vector<TArtList::Stop>, 2> TArtList::Directions() const {
    // Of a ring, the round that begins at the start
    const auto stops = [this](int32_t TArtNode::*approach) {
        std::vector<Stop> found;
        std::set<std::pair<int, int>> passed;
        const auto add = [&](int j, bool inFront) {
            const Stop stop{GetArterialNode(j), node(j).*approach};
            if (passed.emplace(node(j).nde, stop.approach).second)
                found.insert(inFront ? found.begin() : found.end(), stop);
        };
        for (int j = start; j < Count(); ++j) add(j, false);
        for (int j = start - 1; j >= 0; --j) add(j, true);
        return found;
    };
    std::array directions{stops(&TArtNode::mNodeArterialForwardAppId),
                          stops(&TArtNode::mNodeArterialBackwardAppId)};
    std::ranges::reverse(directions.back());
    return directions;
}

bool LiesInZone(TCNetwork& net, const TCNode& node, const std::string& zone) {
    if (net.NodeInZone(node.mNodeId, zone)) return true;
    if (!IsInZoneOfStreet(node)) return false;
    const auto isPassedFreely = [&](int d) { return node.IsPassedFreely(d); };
    const bool hasMainStreet = std::ranges::any_of(std::views::iota(1, 10), isPassedFreely);
    for (int d = 1; d <= 9; ++d) {
        if (!node.GetApproach(d) || (hasMainStreet && !isPassedFreely(d))) continue;
        for (const std::string& street : {std::string(), node.GetApproachName(d)}) {
            TArtList list(net);
            list.BuildArterialList(node.mNodeId, d, street, zone);
            if (list.node(0).nde != node.mNodeId && list.node(list.Count() - 1).nde != node.mNodeId)
                return true;
        }
    }
    return false;
}
