#include "TIATrips.h"
#include "PonLaneGroupUnit.h"
#include "PonNodeUnit.h"
#include "PonRoutingUnit.h"
#include "Progress.h"
#include "TIAPassBy.h"
#include "TIAStatements.h"

void DevelopmentTrips::AddSitePoint(SiteKind kind, int node) {
    const int id = dmTIA.NextSitePointID(kind, DevID);
    const std::string description =
        TCNode::GetTIAIntersection(*net.NetNode(node), SiteKindName(kind), id);
    if (kind == SiteKind::Origin)
        dmTIA.DoAddOrigin(id, DevID, node, description, 0);
    else
        dmTIA.DoAddDriveway(id, DevID, node, description,
                            GetDrivewayApproaches(dmTIA.PossMove, net, node));
}

// ---- routes ----

// The last stored route between the two in this direction, or a blank one.
static RouteDetails FindRouteDetails(const std::vector<RouteDetails>& stored, int origin,
                                     int driveway, bool inbound) {
    for (auto route = stored.rbegin(); route != stored.rend(); ++route)
        if (route->OriginID == origin && route->DrivewayID == driveway && route->Inbound == inbound)
            return *route;
    return {};
}

void DevelopmentTrips::DoCalcRoutes(IProgress& progress) {
    const std::vector<RouteDetails> stored = dmTIA.Routes(DevID);
    const std::vector<SitePoint> origins = dmTIA.SitePoints(SiteKind::Origin, DevID);
    const std::vector<SitePoint> driveways = dmTIA.SitePoints(SiteKind::Driveway, DevID);
    TProgressInfo step{"", 0, static_cast<int>(2 * origins.size() * driveways.size())};
    dmTIA.Atomically([&] {
        dmTIA.Run({qryDeleteRoute, "TfrmTIA.DoCalcRoutes"}, DevID);
        for (const SitePoint& origin : origins)
            for (const SitePoint& driveway : driveways)
                for (const bool inbound : {true, false}) {
                    ++step.CurrentPosition;
                    step.ProgressMessage = "Evaluating Route " +
                                           std::to_string(step.CurrentPosition) + " of " +
                                           std::to_string(step.MaxPosition);
                    progress.SetTopProgressBar(step);
                    const RouteDetails former =
                        FindRouteDetails(stored, origin.ID, driveway.ID, inbound);
                    if (former.Define) continue;
                    DoCalcRoute({.DevID = DevID,
                                 .OriginID = origin.ID,
                                 .DrivewayID = driveway.ID,
                                 .Hide = former.Hide,
                                 .Inbound = inbound});
                }
        dmTIA.Run(qryNameRoutes);
        dmTIA.InsTIAInitialVolumes();
    });
}

RouteList DevelopmentTrips::FindPath(const RouteDetails& route) {
    return FindRoutePath(dmTIA.PossMove, net,
                         dmTIA.SitePointOf(SiteKind::Origin, DevID, route.OriginID).NodeID,
                         dmTIA.SitePointOf(SiteKind::Driveway, DevID, route.DrivewayID).NodeID,
                         route.Inbound, dmTIA.dmTIADevelopment.GetDev(DevID).RouteTime);
}

void DevelopmentTrips::TakeVolume(RouteDetails& route, const RouteList& path) const {
    std::vector<const PossibleMovements*> atIntersections; // from the origin's end
    for (std::size_t i = 2; i < path.size(); ++i)
        if (const auto* movement = dmTIA.PossMove.FindMovement(path[i - 2], path[i - 1], path[i]);
            !movement->IsBend)
            atIntersections.push_back(movement);
    if (!route.Inbound) std::ranges::reverse(atIntersections);
    route.VolNodeID = route.Vol = route.PBNodeID = 0;
    if (atIntersections.empty()) return;
    route.VolNodeID = atIntersections.front()->ThruNode;
    route.Vol = atIntersections.front()->PHFVol;
    route.PBNodeID = atIntersections.back()->ThruNode;
}

void DevelopmentTrips::DoCalcRoute(RouteDetails route) {
    const RouteList path = FindPath(route);
    if (path.empty()) return;
    TakeVolume(route, path);
    if (route.RouteID > 0)
        dmTIA.UpdateRoute(route);
    else
        route.RouteID = dmTIA.InsertRoute(route);
    dmTIA.StoreRoutePath(route, path);
}

// The stored path stays, and so do its two nodes.
void DevelopmentTrips::DoUpdVol(RouteDetails route) {
    const RouteList path = FindPath(route);
    if (path.empty()) return;
    TakeVolume(route, path);
    dmTIA.Run({qrySetVolumeTIARouting, "TfrmTIA.DoUpdVol.DoUpdateTIAVolume"}, route.Vol,
              route.RouteID);
}

void DevelopmentTrips::DoUpdateRouteVolumes() {
    for (const RouteDetails& route : dmTIA.Routes(DevID))
        if (!route.Define) DoUpdVol(route);
    dmTIA.InsTIAInitialVolumes();
}

// ---- distribution ----

void DevelopmentTrips::DoCalcDistribution() {
    dmTIA.Atomically([this] {
        dmTIA.Run(qryCalcDist, DevID);
        DoCalculatePassBy();
        dmTIA.CalcPassByVolume(DevID);
    });
}

bool DevelopmentTrips::HasPassByRoutes() {
    for (const SitePoint& driveway : dmTIA.SitePoints(SiteKind::Driveway, DevID)) {
        const auto connection = DoFindFirstIntersection(net, driveway.NodeID);
        for (int approach = 1; connection && approach <= 9; ++approach)
            if (IsPassByApproach(dmTIA.PossMove, *connection, approach)) return true;
    }
    return false;
}

void DevelopmentTrips::DoCalculatePassBy() {
    if (!HasPassByRoutes()) return;
    struct Feeder {
        SitePoint driveway;
        std::string direction;
        int throughVolume;
    };
    std::vector<Feeder> feeders;
    int FPBNet = 0;
    for (const SitePoint& driveway : dmTIA.SitePoints(SiteKind::Driveway, DevID)) {
        const auto connection = DoFindFirstIntersection(net, driveway.NodeID);
        if (!connection) continue;
        for (const std::string& direction : Directions(driveway))
            if (const TCLaneGroup* through =
                    connection->intersection->GetLG(ApproachIndexOfDir(direction), LN_THRU)) {
                feeders.push_back({driveway, direction, through->mLaneGroupVolume});
                FPBNet += through->mLaneGroupVolume;
            }
    }
    dmTIA.Run(qryDeleteTIAPassByAssn, DevID);
    dmTIA.Run(qryDeleteTIAPassByDist, DevID);
    for (const Feeder& feeder : feeders)
        dmTIA.InsPBDist(feeder.driveway, DevID, feeder.direction,
                        FPBNet != 0 ? double(feeder.throughVolume) / FPBNet * 100
                                    : Round(100.0 / double(feeders.size())));
}

// ---- volumes ----

static void DoCalcPassByVolume(TdmTIA& dmTIA, const TCNetwork& net) {
    dmTIA.Run({qryDeleteFromTIAPassByVolumes,
               "TfrmTIA.DoCalcPassByVolume running dmTIA.qryDeleteFromTIAPassByVolumes."});
    for (const SqlRow& driveway :
         dmTIA.Rows({qryGetDrivewayData,
                     "TfrmTIA.DoCalcPassByVolume running dmTIA.qryGetDrivewayData."})) {
        const int node = IntOf(driveway, "NodeID");
        if (const auto connection = DoFindFirstIntersection(net, node))
            dmTIA.InsTIAPBVolumesNoRoute(IntOf(driveway, "DevID"), node, connection->nodeBefore,
                                         connection->intersection->mNodeId);
    }
}

void CalcMovementVolumes(TdmTIA& dmTIA, const TCNetwork& net) {
    dmTIA.Atomically([&] {
        dmTIA.DoCalcTIAVols();
        DoCalcPassByVolume(dmTIA, net);
        dmTIA.RollupVolumes();
    });
}
