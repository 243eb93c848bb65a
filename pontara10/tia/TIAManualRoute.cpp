#include "TIAManualRoute.h"
#include "PonNodeUnit.h"
#include "PonRoutingUnit.h"
#include <algorithm>

ManualRoute::ManualRoute(TdmTIA& tables, const TCNetwork& network, const RouteDetails& details)
    : dmTIA(tables), net(network), route(details) {
    const int origin = dmTIA.SitePointOf(SiteKind::Origin, route.DevID, route.OriginID).NodeID;
    const int driveway =
        dmTIA.SitePointOf(SiteKind::Driveway, route.DevID, route.DrivewayID).NodeID;
    destination = route.Inbound ? driveway : origin;
    FRtNodes = {route.Inbound ? origin : driveway};
    const RouteList stored = dmTIA.RoutePath(route.RouteID);
    for (const int node : stored | std::views::drop(1))
        if (net.NetNode(node) && !FollowStreet(node)) break;
    FRouteSaved = FRtNodes == stored;
}

// Of several streets the straightest comes first.
bool ManualRoute::FollowStreet(int node) {
    RouteList next = DoFindNextNodes();
    std::ranges::stable_sort(next, {}, [&, from = FRtNodes.back()](int id) {
        return NodeDistance(net, from, id) + NodeDistance(net, id, node);
    });
    for (const int first : next) {
        RouteList street = {FRtNodes.back()};
        for (int at = first; at != 0 && std::ranges::count(street, at) == 0;
             at = dmTIA.PossMove.StraightOn(street.end()[-2], street.back())) {
            street.push_back(at);
            if (at != node) continue;
            FRtNodes.insert(FRtNodes.end(), street.begin() + 1, street.end());
            return true;
        }
    }
    return false;
}

RouteList ManualRoute::DoFindNextNodes() const {
    const TCNode* last = net.NetNode(FRtNodes.back());
    if (!last || IsComplete()) return {};
    RouteList next;
    if (FRtNodes.size() == 1) {
        for (const auto& approach : last->mApproachs)
            if (approach) next.push_back(approach->mAppSourceNodeId);
    } else {
        for (const int place : dmTIA.PossMove.After(FRtNodes.end()[-2], FRtNodes.back()))
            next.push_back(dmTIA.PossMove.All()[place].ToNode);
    }
    std::erase_if(next, [this](int id) {
        const TCNode* node = net.NetNode(id);
        return !node || (!node->IsIntersectionOrBend() && id != destination);
    });
    return next;
}

bool ManualRoute::Append(int node) {
    if (std::ranges::count(DoFindNextNodes(), node) == 0) return false;
    FRtNodes.push_back(node);
    FRouteSaved = false;
    return true;
}

bool ManualRoute::Back() {
    if (FRtNodes.size() < 2) return false;
    FRtNodes.pop_back();
    FRouteSaved = false;
    return true;
}

void ManualRoute::DoSaveManualRoute() {
    dmTIA.StoreRoutePath(route, FRtNodes);
    FRouteSaved = true;
}
