#include "PonArtListUnit.h"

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
        if (entry < 1 || entry > 9 || !net->NetNode(next) || !net->NodeInZone(next, zone))
            return {};
        return {next, entry};
    };

    const TArtNode start{0, through(nde, d), d, nde};
    std::vector<TArtNode> upstream;
    TArtNode current = start;
    for (int i = 0; i < kMaxSteps; ++i) {
        const Step step = follow(current.nde, current.mNodeArterialForwardAppId);
        if (step.node == 0) break;
        current = {0, step.approach, through(step.node, step.approach), step.node};
        upstream.push_back(current);
    }
    entries.assign(upstream.rbegin(), upstream.rend());
    entries.push_back(start);
    current = start;
    for (int i = 0; i < kMaxSteps; ++i) {
        const Step step = follow(current.nde, current.mNodeArterialBackwardAppId);
        if (step.node == 0) break;
        current = {0, through(step.node, step.approach), step.approach, step.node};
        entries.push_back(current);
    }
}
