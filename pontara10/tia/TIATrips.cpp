#include "TIATrips.h"
#include "PonLaneGroupUnit.h"
#include "PonNodeUnit.h"
#include "PonRoutingUnit.h"
#include "Progress.h"
#include "TIAManualRoute.h"
#include "TIAPassBy.h"
#include "TIAStatements.h"
#include <set>

bool IsExternal(const TCNode* node) {
    return node && !node->IsIntersectionOrBend();
}

void DevelopmentTrips::AddSitePoint(SiteKind kind, int node) {
    const int id = dmTIA.NextSitePointID(kind, DevID);
    const std::string description =
        TCNode::GetTIAIntersection(*net.NetNode(node), SiteKindName(kind), id);
    if (kind == SiteKind::Origin)
        dmTIA.DoAddOrigin(id, DevID, node, description, 0);
    else
        dmTIA.DoAddDriveway(id, DevID, node, description,
                            GetDrivewayApproaches(dmTIA.PossMove, net, node, Connections()));
}

// ---- routes ----

namespace {

// How many vehicles use a route's end of a street: those counted on its movement at the route's
// first intersection. A street that is new, as a driveway often is, has no counts. Then it is all
// who come from the origin. An intersection where nobody was counted is passed straight on.
// Outbound routes are followed backwards.
class OriginTraffic {
public:
    OriginTraffic(const MovementTable& movements, bool leadsIn)
        : table(movements), inbound(leadsIn) {}

    // the intersection and its count
    std::pair<int, int> Counted(std::span<const PossibleMovements* const> route) const {
        Link at = Entered(*route.front());
        std::set<int> passed; // streets may lead round in a ring
        for (auto turn = route.begin(); passed.insert(at.to).second;) {
            const bool onRoute = turn != route.end() && Entered(**turn) == at;
            const bool counted = IsCounted(at.to);
            const PossibleMovements* straight = StraightOn(at);
            if (onRoute && (counted || *turn != straight) && !IsNew(Left(**turn)))
                return {at.to, (*turn)->PHFVol};
            if (counted)
                return {at.to, Sum(at.to, [&](const PossibleMovements& way) {
                            return Entered(way) == at;
                        })};
            if (!straight) break;
            at = Left(*straight);
            turn += onRoute;
        }
        return {route.front()->ThruNode, 0};
    }
    bool IsCounted(int node) const {
        return Sum(node, [](const PossibleMovements&) { return true; }) > 0;
    }

private:
    struct Link { // seen from the origin
        int from, to;
        bool operator==(const Link&) const = default;
    };
    Link Entered(const PossibleMovements& way) const {
        return {inbound ? way.FromNode : way.ToNode, way.ThruNode};
    }
    Link Left(const PossibleMovements& way) const {
        return {way.ThruNode, inbound ? way.ToNode : way.FromNode};
    }
    // Nobody was counted at either end.
    bool IsNew(Link link) const {
        const auto users = [this](int node, int leg) {
            return Sum(node, [leg](const PossibleMovements& way) {
                return way.FromNode == leg || way.ToNode == leg;
            });
        };
        if (users(link.from, link.to) > 0) return false;
        for (const PossibleMovements* bend; (bend = StraightOn(link)) && bend->IsBend;)
            link = Left(*bend);
        return users(link.to, link.from) == 0;
    }
    int Sum(int node, auto condition) const {
        int volume = 0;
        for (const PossibleMovements* way : table.Through(node))
            if (condition(*way)) volume += way->PHFVol;
        return volume;
    }
    const PossibleMovements* StraightOn(Link at) const {
        for (const PossibleMovements* way : table.Through(at.to))
            if (Entered(*way) == at && (way->Move == LN_THRU || way->IsBend)) return way;
        return nullptr;
    }

    const MovementTable& table;
    const bool inbound;
};

// Those who go straight on where a driveway joins the street. If nobody was counted there yet, the
// next intersection tells who comes from it, or the one before who goes there.
int PassingTraffic(const MovementTable& table, int from, int node) {
    const PossibleMovements* way = table.FindMovement(from, node, table.StraightOn(from, node));
    if (!way) return 0;
    const OriginTraffic onwards(table, true), before(table, false);
    if (onwards.IsCounted(node)) return way->PHFVol;
    const int volume = onwards.Counted({&way, 1}).second;
    return volume > 0 ? volume : before.Counted({&way, 1}).second;
}

} // namespace

// A route drawn by hand also leads over the nodes that have come into its streets.
bool DevelopmentTrips::KeepManualRoute(const RouteDetails& route) {
    const ManualRoute byHand(dmTIA, net, route);
    dmTIA.StoreRoutePath(route, byHand.IsComplete() ? byHand.Nodes() : RouteList());
    return byHand.IsComplete();
}

std::vector<std::string> DevelopmentTrips::DoCalcRoutes(IProgress& progress) {
    std::vector<std::string> lines;
    const std::vector<SitePoint> origins = dmTIA.SitePoints(SiteKind::Origin, DevID);
    const std::vector<SitePoint> driveways = dmTIA.SitePoints(SiteKind::Driveway, DevID);
    TProgressInfo step{"", 0, static_cast<int>(2 * origins.size() * driveways.size())};
    dmTIA.Atomically([&] {
        std::map<std::tuple<int, int, bool>, RouteDetails> stored;
        for (const RouteDetails& route : dmTIA.Routes(DevID))
            stored[{route.OriginID, route.DrivewayID, route.Inbound}] = route;
        dmTIA.Run(qryClearAutomaticPaths, DevID);
        for (const SitePoint& origin : origins)
            for (const SitePoint& driveway : driveways)
                for (const bool inbound : {true, false}) {
                    ++step.CurrentPosition;
                    step.ProgressMessage = "Evaluating Route " +
                                           std::to_string(step.CurrentPosition) + " of " +
                                           std::to_string(step.MaxPosition);
                    progress.SetTopProgressBar(step);
                    const RouteDetails blank{.DevID = DevID,
                                             .OriginID = origin.ID,
                                             .DrivewayID = driveway.ID,
                                             .Inbound = inbound};
                    RouteDetails route =
                        stored.try_emplace({origin.ID, driveway.ID, inbound}, blank).first->second;
                    if (route.Define) {
                        if (KeepManualRoute(route)) {
                            DoUpdVol(route);
                            continue;
                        }
                        route.Define = false; // without a path its trips would vanish
                        lines.push_back("The route \"" + route.Route +
                                        "\" was drawn where nobody can drive any more. It is now "
                                        "found automatically, if there is another way.");
                    }
                    DoCalcRoute(route);
                }
        for (const SqlRow& lost : dmTIA.Rows(qryLostShares, DevID))
            lines.push_back("There is no way any more for \"" + lost.Text("Route") +
                            "\". The percentage that was entered for it is gone.");
        dmTIA.Run({qryDeleteRoute, "TfrmTIA.DoCalcRoutes"}, DevID);
        dmTIA.Run(qryNameRoutes);
        dmTIA.InsTIAInitialVolumes(DevID);
    });
    return lines;
}

RouteList DevelopmentTrips::FindPath(const RouteDetails& route) {
    const int origin = dmTIA.SitePointOf(SiteKind::Origin, DevID, route.OriginID).NodeID,
              driveway = dmTIA.SitePointOf(SiteKind::Driveway, DevID, route.DrivewayID).NodeID;
    if (!IsExternal(net.NetNode(origin)) || !IsExternal(net.NetNode(driveway))) return {};
    return FindRoutePath(dmTIA.PossMove, net, origin, driveway, route.Inbound,
                         dmTIA.dmTIADevelopment.GetDev(DevID).RouteTime);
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
    std::tie(route.VolNodeID, route.Vol) =
        OriginTraffic(dmTIA.PossMove, route.Inbound).Counted(atIntersections);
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

// The stored path stays. One drawn by hand has the volume of the route that is found, as when it
// was drawn: it says where the trips go, not how many.
void DevelopmentTrips::DoUpdVol(RouteDetails route) {
    const RouteList path = FindPath(route);
    if (path.empty()) return;
    TakeVolume(route, path);
    dmTIA.UpdateRoute(route);
}

void DevelopmentTrips::DoUpdateRouteVolumes() {
    for (const RouteDetails& route : dmTIA.Routes(DevID)) DoUpdVol(route);
    dmTIA.InsTIAInitialVolumes(DevID);
}

// ---- distribution ----

void DevelopmentTrips::DoCalcDistribution() {
    dmTIA.Atomically([this] {
        dmTIA.Run(qryCalcDist, DevID);
        DoCalculatePassBy();
        dmTIA.CalcPassByVolume(DevID);
    });
}

std::vector<DrivewayConnection> DevelopmentTrips::Connections() const {
    std::vector<DrivewayConnection> connections;
    for (const SitePoint& driveway : dmTIA.SitePoints(SiteKind::Driveway, DevID))
        if (const auto connection = DoFindFirstIntersection(net, driveway.NodeID))
            connections.push_back(*connection);
    return connections;
}

bool DevelopmentTrips::HasPassByRoutes() {
    const std::vector<DrivewayConnection> connections = Connections();
    return std::ranges::any_of(
        dmTIA.SitePoints(SiteKind::Driveway, DevID), [&](const SitePoint& driveway) {
            return GetDrivewayApproaches(dmTIA.PossMove, net, driveway.NodeID, connections) != "NA";
        });
}

// A street that was turned has another direction now.
std::string DevelopmentTrips::DirectionNow(const SqlRow& passBy) const {
    const auto connection = DoFindFirstIntersection(net, IntOf(passBy, "NodeID"));
    const int approach =
        connection ? connection->intersection->FindApproachIdFromNode(IntOf(passBy, "FromNodeID"))
                   : 0;
    return approach > 0 ? ApproachDirText(approach) : passBy.Text("Direction");
}

void DevelopmentTrips::DoCalculatePassBy() {
    const std::vector<DrivewayConnection> connections = Connections();
    for (const SitePoint& driveway : dmTIA.SitePoints(SiteKind::Driveway, DevID))
        dmTIA.Run(qryUpdateDrivewayApproach, // which may have changed since
                  GetDrivewayApproaches(dmTIA.PossMove, net, driveway.NodeID, connections),
                  driveway.RecID);
    if (!HasPassByRoutes()) return;
    std::map<std::pair<int, std::string>, SqlRow> entered; // the user's, by node and direction
    for (const SqlRow& row : dmTIA.Rows(qryGetPassByDist, DevID))
        if (row.Int("Typed")) entered.insert({{IntOf(row, "NodeID"), DirectionNow(row)}, row});
    dmTIA.Run(qryDeleteTIAPassByAssn, DevID);
    dmTIA.Run(qryDeleteTIAPassByDist, DevID);
    struct Feeder {
        SitePoint driveway;
        std::string direction;
        int from, throughVolume;
    };
    std::vector<Feeder> feeders; // they share what the user's entries leave
    double rest = 100;
    int FPBNet = 0;
    for (const SitePoint& driveway : dmTIA.SitePoints(SiteKind::Driveway, DevID)) {
        const auto connection = DoFindFirstIntersection(net, driveway.NodeID);
        if (!connection) continue;
        for (const std::string& direction : Directions(driveway)) {
            const int approach = ApproachIndexOfDir(direction);
            if (!connection->intersection->GetLG(approach, LN_THRU)) continue;
            const int from = connection->intersection->GetAdjacentNodeId(approach);
            const auto found = entered.find({driveway.NodeID, direction});
            if (found != entered.end()) {
                const SqlRow& row = found->second;
                dmTIA.Run(qryUpdatePassByDist, row["PercInOut"], row["Omit"],
                          dmTIA.InsPBDist(driveway, DevID, direction, from, 0));
                if (!row.Int("Omit")) rest = std::max(rest - row.Real("PercInOut"), 0.0);
            } else {
                const int passing =
                    PassingTraffic(dmTIA.PossMove, from, connection->intersection->mNodeId);
                feeders.push_back({driveway, direction, from, passing});
                FPBNet += passing;
            }
        }
    }
    for (const Feeder& feeder : feeders)
        dmTIA.InsPBDist(feeder.driveway, DevID, feeder.direction, feeder.from,
                        FPBNet != 0 ? double(feeder.throughVolume) / FPBNet * rest
                                    : rest / double(feeders.size()));
}

// ---- volumes ----

// Pass-by trips turn into the driveway instead of going straight on, and later go on to where they
// were heading.
static void AddPassByTrips(std::vector<MovementTrips>& all, TdmTIA& dmTIA, int DevID,
                           int drivewayNode, const DrivewayConnection& connection) {
    const int node = connection.intersection->mNodeId;
    const MovementTable& table = dmTIA.PossMove;
    for (const SqlRow& row : dmTIA.Rows(qryGetPassByAssn, DevID)) {
        if (row.Int("NodeID") != drivewayNode) continue;
        const int64_t trips = row.Int("Volume");
        for (const PossibleMovements* in : table.Through(node)) {
            if (in->Appr != row.Int("ApprID") || in->ToNode != connection.nodeBefore) continue;
            const int onwards = table.StraightOn(in->FromNode, node);
            const auto* through = table.FindMovement(in->FromNode, node, onwards);
            const auto* out = table.FindMovement(connection.nodeBefore, node, onwards);
            if (!through || !out) continue;
            all.push_back({DevID, in, trips});
            all.push_back({DevID, through, -trips});
            all.push_back({DevID, out, trips});
        }
    }
}

std::vector<MovementTrips> PassByTrips(TdmTIA& dmTIA, const TCNetwork& net) {
    std::vector<MovementTrips> all;
    for (const SqlRow& driveway :
         dmTIA.Rows({qryGetDrivewayData,
                     "TfrmTIA.DoCalcPassByVolume running dmTIA.qryGetDrivewayData."})) {
        const int node = IntOf(driveway, "NodeID");
        if (const auto connection = DoFindFirstIntersection(net, node))
            AddPassByTrips(all, dmTIA, IntOf(driveway, "DevID"), node, *connection);
    }
    return all;
}

void CalcMovementVolumes(TdmTIA& dmTIA, const TCNetwork& net) {
    dmTIA.Atomically([&] {
        dmTIA.DoCalcTIAVols();
        dmTIA.InsTIAPBVolumesNoRoute(PassByTrips(dmTIA, net));
        dmTIA.RollupVolumes();
    });
}
