#include "TIAManualRoute.h"
#include "PonNodeUnit.h"
#include <algorithm>

ManualRoute::ManualRoute(TdmTIA& tables, const TCNetwork& network, const RouteDetails& details)
    : dmTIA(tables), net(network), route(details), FRtNodes(tables.RoutePath(details.RouteID)),
      FRouteSaved(!FRtNodes.empty()) {
    const int origin = dmTIA.SitePointOf(SiteKind::Origin, route.DevID, route.OriginID).NodeID;
    const int driveway =
        dmTIA.SitePointOf(SiteKind::Driveway, route.DevID, route.DrivewayID).NodeID;
    destination = route.Inbound ? driveway : origin;
    if (FRtNodes.empty()) FRtNodes = {route.Inbound ? origin : driveway};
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
