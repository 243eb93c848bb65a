#pragma once
#include "PonTIADM.h"
#include "TIAPassBy.h"

class IProgress;
class TCNetwork;
class TCNode;

// Where an origin or a driveway lies: at the end of a street.
bool IsExternal(const TCNode* node);

// Finds the routes of one development and distributes its trips over them. The tables' PossMove
// must be that of the network; both must outlive it.
class DevelopmentTrips {
public:
    DevelopmentTrips(TdmTIA& tables, const TCNetwork& network, int development)
        : dmTIA(tables), net(network), DevID(development) {}

    void AddSitePoint(SiteKind kind, int node); // under the next number, with a description

    // Every automatic route anew, one each way between each origin and each driveway where the
    // lanes allow one. Routes that were omitted stay omitted, and those drawn by hand stay where
    // they can still be driven. Answers a line for each thing of the user's that could not stay.
    std::vector<std::string> DoCalcRoutes(IProgress& progress);
    // one without an id is a new one; without a path nothing is stored
    void DoCalcRoute(RouteDetails route);
    void DoUpdateRouteVolumes(); // from the network as it is

    void DoCalcDistribution(); // the default shares of routes and pass-by approaches, and the trips
                               // that follow from them
    bool HasPassByRoutes();
    void DoCalculatePassBy(); // shares by through volume; leaves them alone without a pass-by route

private:
    bool KeepManualRoute(const RouteDetails& route); // false, and its path goes, where it can't be
    RouteList FindPath(const RouteDetails& route);
    void DoUpdVol(RouteDetails route);
    void TakeVolume(RouteDetails& route, const RouteList& path) const;
    std::vector<DrivewayConnection> Connections() const;  // of the driveways that have one
    std::string DirectionNow(const SqlRow& passBy) const; // of a stored share

    TdmTIA& dmTIA;
    const TCNetwork& net;
    const int DevID;
};

std::vector<MovementTrips> PassByTrips(TdmTIA& dmTIA, const TCNetwork& net);

// Brings the volumes of all movements up to date with the trips of all developments.
void CalcMovementVolumes(TdmTIA& dmTIA, const TCNetwork& net);
