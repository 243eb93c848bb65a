#include "TimingCluster.h"
#include "ActivityLog.h"
#include "PonNodeSUnit.h"

namespace {

constexpr int32_t ClusterColors[] = {0xFFFFFF, 0xAAAAFF, 0xAAFFFF, 0xAAFFAA,
                                     0xFFFFAA, 0xFFAAAA, 0xFFAAFF, 0xD4AAFF};

bool IsListed(const TIntegerValuesList& list, int node) {
    return list.IntegerValueListIndex(node) >= 0;
}

std::shared_ptr<TCTimePlan> BasePlan(TCTimePlan& plan, const TIntegerValuesList& listed) {
    std::shared_ptr<TCTimePlan> base = plan.shared_from_this();
    std::ptrdiff_t most = plan.mTimePlanNodeNumber;
    for (const int id : listed) {
        const std::shared_ptr<TCTimePlan> other = plan.GetTimePlanNet().NetNode(id)->GetTimePlan();
        const auto members = std::ranges::count_if(
            other->NodeIds(), [&](int member) { return IsListed(listed, member); });
        if (members <= most) continue;
        base = other;
        most = members;
    }
    return base;
}

// The last of its signals can't leave a plan.
void ReleaseUnlisted(TCTimePlan& plan, const TIntegerValuesList& listed) {
    const std::vector<int> members(plan.NodeIds().rbegin(), plan.NodeIds().rend());
    for (const int id : members)
        if (!IsListed(listed, id)) plan.MakeUnique(id);
}

// The signals whose controllers run others too.
std::vector<int> SharingWith(const TCTimePlan& plan, const TIntegerValuesList& signalIds) {
    std::vector<int> sharing(plan.NodeIds().begin(), plan.NodeIds().end());
    for (const int id : signalIds)
        std::ranges::copy(plan.GetTimePlanNet().NetNode(id)->Plan()->NodeIds(),
                          std::back_inserter(sharing));
    std::erase_if(sharing, [&](int id) {
        return plan.GetTimePlanNet().NetNode(id)->Plan()->mTimePlanNodeNumber < 2;
    });
    return sharing;
}

// The colour told its phases from those of the others.
void TakeColourIfAlone(TCNode& node) {
    if (node.Plan()->mTimePlanNodeNumber > 1 || node.reprColor == ClusterColors[0]) return;
    const NodeEdit edit(node, dirTiming);
    node.reprColor = ClusterColors[0];
}

} // namespace

bool SetTimingCluster(TSTimePlan& plan, const TIntegerValuesList& signalIds) {
    TCNetwork& net = plan.GetTimePlanNet();
    if (std::ranges::any_of(
            signalIds, [&](int id) { return net.NetNode(id)->Plan()->mTimePlanIsLocked != 0; })) {
        AddToActivityLog("Cluster", "One of the timings is locked, can't continue.");
        return false;
    }
    const std::vector<int> sharing = SharingWith(plan, signalIds);
    NetTrans trans(net);
    if (signalIds.Len() == 1 && plan.iSNodePart(signalIds[0])) plan.MakeUnique(signalIds[0]);
    if (signalIds.Len() > 1) {
        const auto base = std::static_pointer_cast<TSTimePlan>(BasePlan(plan, signalIds));
        for (const int id : signalIds) {
            ReleaseUnlisted(*base, signalIds); // first, or a full plan would refuse the next one
            base->Adopt(id);
        }
        ReleaseUnlisted(*base, signalIds);
    }
    for (const int id : sharing) TakeColourIfAlone(*net.NetNode(id));
    trans.end();
    return true;
}

void GiveClusterColour(TCNetwork& net, int id, const TIntegerValuesList& others) {
    const auto isFree = [&](int32_t colour) {
        return std::ranges::none_of(others, [&](int other) {
            return other != id && net.NetNode(other)->reprColor == colour;
        });
    };
    TCNode& node = *net.NetNode(id);
    const int32_t* colour = std::ranges::find_if(ClusterColors, isFree);
    if (isFree(node.reprColor) || colour == std::end(ClusterColors)) return;
    const NodeEdit edit(node, dirTiming);
    node.reprColor = *colour;
}
