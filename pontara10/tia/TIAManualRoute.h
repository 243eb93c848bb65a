#pragma once
#include "PonTIADM.h"

class TCNetwork;

// A route while it is drawn by hand, node by node. Tables and network must outlive it.
class ManualRoute {
public:
    // Begins with the route's stored path, as far as the streets and lanes still allow it. Where a
    // new node divides one of its streets, the route now leads over that node.
    ManualRoute(TdmTIA& tables, const TCNetwork& network, const RouteDetails& details);

    const RouteDetails& Route() const { return route; }
    const RouteList& Nodes() const { return FRtNodes; }
    int Destination() const { return destination; }
    bool IsComplete() const { return FRtNodes.back() == destination; }
    bool IsSaved() const { return FRouteSaved; }
    RouteList DoFindNextNodes() const; // that the lanes allow; no external node but the destination

    bool Append(int node); // false, and nothing changes, for one that can't come next
    bool Back();           // false at the first node
    void DoSaveManualRoute();

private:
    bool FollowStreet(int node); // changes nothing, and answers false, where no street leads there

    TdmTIA& dmTIA;
    const TCNetwork& net;
    RouteDetails route;
    RouteList FRtNodes; // never empty
    int destination;
    bool FRouteSaved;
};
