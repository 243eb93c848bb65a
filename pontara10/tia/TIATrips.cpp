#include "TIATrips.h"
#include "PonLaneGroupUnit.h"
#include "PonNodeUnit.h"
#include "PonRoutingUnit.h"
#include "Progress.h"
#include "TIAManualRoute.h"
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

// A route drawn by hand takes in what has come into its streets. One that can no longer be driven
// is found like the others, or its trips would vanish.
bool DevelopmentTrips::KeepManualRoute(RouteDetails& route) {
    ManualRoute byHand(dmTIA, net, route);
    if (byHand.IsComplete()) {
        if (!byHand.IsSaved()) byHand.DoSaveManualRoute();
        return true;
    }
    route.Define = false;
    dmTIA.UpdateRoute(route);
    return false;
}

std::vector<std::string> DevelopmentTrips::DoCalcRoutes(IProgress& progress) {
    std::vector<std::string> lines;
    std::vector<RouteDetails> stored = dmTIA.Routes(DevID);
    const std::vector<SitePoint> origins = dmTIA.SitePoints(SiteKind::Origin, DevID);
    const std::vector<SitePoint> driveways = dmTIA.SitePoints(SiteKind::Driveway, DevID);
    TProgressInfo step{"", 0, static_cast<int>(2 * origins.size() * driveways.size())};
    dmTIA.Atomically([&] {
        for (RouteDetails& route : stored)
            if (route.Define && !KeepManualRoute(route))
                lines.push_back("The route \"" + route.Route +
                                "\" was drawn where nobody can drive any more. It is now found "
                                "automatically.");
        for (const SitePoint& driveway : driveways) // its street may have been turned
            dmTIA.Run(qryUpdateDrivewayApproach,
                      GetDrivewayApproaches(dmTIA.PossMove, net, driveway.NodeID), driveway.RecID);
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
                    const bool found = DoCalcRoute({.DevID = DevID,
                                                    .OriginID = origin.ID,
                                                    .DrivewayID = driveway.ID,
                                                    .Hide = former.Hide,
                                                    .Inbound = inbound,
                                                    .TypedPerc = former.TypedPerc});
                    if (!found && former.TypedPerc)
                        lines.push_back("There is no way any more for \"" + former.Route +
                                        "\". The percentage that was entered for it is gone.");
                }
        dmTIA.Run(qryNameRoutes);
        dmTIA.InsTIAInitialVolumes();
    });
    return lines;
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

bool DevelopmentTrips::DoCalcRoute(RouteDetails route) {
    const RouteList path = FindPath(route);
    if (path.empty()) return false;
    TakeVolume(route, path);
    if (route.RouteID > 0)
        dmTIA.UpdateRoute(route);
    else
        route.RouteID = dmTIA.InsertRoute(route);
    dmTIA.StoreRoutePath(route, path);
    return true;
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
        const SqlRow* entered; // by the user, or null
    };
    const std::vector<SqlRow> former = dmTIA.Rows(qryGetPassByDist, DevID);
    const auto entered = [&](const SitePoint& driveway, const std::string& direction) {
        const auto row = std::ranges::find_if(former, [&](const SqlRow& r) {
            return r.Int("Typed") && r.Int("NodeID") == driveway.NodeID &&
                   r.Text("Direction") == direction;
        });
        return row == former.end() ? nullptr : &*row;
    };
    std::vector<Feeder> feeders;
    double rest = 100; // for those that the user has not entered
    int FPBNet = 0, sharing = 0;
    for (const SitePoint& driveway : dmTIA.SitePoints(SiteKind::Driveway, DevID)) {
        const auto connection = DoFindFirstIntersection(net, driveway.NodeID);
        if (!connection) continue;
        for (const std::string& direction : Directions(driveway))
            if (const TCLaneGroup* through =
                    connection->intersection->GetLG(ApproachIndexOfDir(direction), LN_THRU)) {
                const SqlRow* row = entered(driveway, direction);
                feeders.push_back({driveway, direction, through->mLaneGroupVolume, row});
                if (row) {
                    rest -= row->Int("Omit") ? 0 : row->Real("PercInOut");
                } else {
                    FPBNet += through->mLaneGroupVolume;
                    ++sharing;
                }
            }
    }
    rest = std::max(rest, 0.0);
    dmTIA.Run(qryDeleteTIAPassByAssn, DevID);
    dmTIA.Run(qryDeleteTIAPassByDist, DevID);
    for (const Feeder& feeder : feeders) {
        const int RecID = dmTIA.InsPBDist(feeder.driveway, DevID, feeder.direction,
                                          FPBNet != 0 ? double(feeder.throughVolume) / FPBNet * rest
                                                      : Round(rest / std::max(sharing, 1)));
        if (feeder.entered)
            dmTIA.UpdatePassByDist(RecID, feeder.entered->Real("PercInOut"),
                                   feeder.entered->Int("Omit") != 0);
    }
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
