#include "PonTIAIntegrityThreadUnit.h"
#include "PonApproachIds.h"
#include "PonLaneGroupUnit.h"
#include "PonNetworkSUnit.h"
#include "PonNodeUnit.h"
#include "TIAStatements.h"
#include "TIATrips.h"

namespace {

using Findings = std::vector<TIAFinding>;

std::string NodeColumn(int node) {
    std::string text = "Node " + std::to_string(node);
    text.resize(14, ' ');
    return text;
}

void FindLostPoints(Findings& findings, TdmTIA& dmTIA, const TCNetwork& net, SiteKind kind,
                    int DevID) {
    for (const SitePoint& point : dmTIA.SitePoints(kind, DevID)) {
        const TCNode* node = net.NetNode(point.NodeID);
        if (IsExternal(node)) continue;
        const std::string line =
            NodeColumn(point.NodeID) + SiteKindName(kind) + " " + std::to_string(point.ID) +
            (node
                 ? " is no longer the end of a street. Delete it, and pick the end that it has now."
                 : " no longer exists in Pontara map.");
        findings.push_back(
            {node ? TIAFinding::TakenPoint : TIAFinding::LostPoint, line, kind, DevID, point.ID});
    }
}

constexpr const char* kRecalculate = "Movements allowed or nodes have changed. Recalculate routes.";

void CheckRoute(Findings& findings, const RouteList& path, const MovementTable& movements) {
    if (path.size() > 2 && movements.Allows(path)) return;
    const std::string ends = path.empty() ? ""
                                          : "Route " + std::to_string(path.front()) + "-" +
                                                std::to_string(path.back()) + " ";
    findings.push_back(
        {path.size() == 2 ? TIAFinding::BareRoute : TIAFinding::BrokenRoute, ends + kRecalculate});
}

// The distribution takes nothing from a turn that nobody can make, whatever was counted there.
bool IsPossible(const MovementTable& movements, int node, int approach, int turn) {
    return std::ranges::any_of(movements.Through(node), [&](const PossibleMovements* way) {
        return way->Appr == approach && way->Move == turn;
    });
}

// "Node 3        Pontara volumes ... have changed. Homes: EBL EBT, Shops: EBL"
void CheckVolumes(Findings& findings, TdmTIA& dmTIA, const TCNetwork& net) {
    std::map<int, std::string> changed; // by node
    for (std::string last; const SqlRow& row : dmTIA.Rows(vwCheckVolume)) {
        const int node = IntOf(row, "NodeID"), approach = IntOf(row, "ApprID");
        for (int movement = LN_U_TURN; net.NetNode(node) && movement <= LN_RIGHT_TURN_2;
             ++movement) {
            const TCLaneGroup* group = net.NetNode(node)->GetLG(approach, movement);
            if (!group || group->mLaneGroupVolume == row.Int(1 + movement) ||
                !IsPossible(dmTIA.PossMove, node, approach, movement))
                continue;
            std::string& movements = changed[node];
            if (movements.empty() || last != row.Text("Name"))
                movements += (movements.empty() ? " " : ", ") + row.Text("Name") + ":";
            last = row.Text("Name");
            movements += " " + MovementName(approach, movement);
        }
    }
    for (const auto& [node, movements] : changed)
        findings.push_back(
            {TIAFinding::ChangedVolume,
             NodeColumn(node) +
                 "Pontara volumes that determine distribution percentages have changed." +
                 movements});
}

// There was none when the trips were distributed, but now there is.
bool HasNewPassByRoutes(TdmTIA& dmTIA, const TCNetwork& net, const TDevelopment& development) {
    return development.Include && development.PassBy &&
           dmTIA.GetManualTG(development.ID).PbIn > 0 &&
           std::ranges::all_of(dmTIA.SitePoints(SiteKind::Driveway, development.ID),
                               [](const SitePoint& way) { return way.Approach == "NA"; }) &&
           DevelopmentTrips(dmTIA, net, development.ID).HasPassByRoutes();
}

// The trips lie on turns by approach and name, both of which may change with the legs of a node.
void CheckTrips(Findings& findings, TdmTIA& dmTIA, const TCNetwork& net,
                const std::map<int, RouteList>& paths) {
    std::map<std::array<int, 3>, int64_t> moved; // by node, approach and movement
    const std::vector<MovementTrips> passBy = PassByTrips(dmTIA, net);
    for (const std::vector<MovementTrips>& now : {dmTIA.RouteTrips(paths), passBy})
        for (const auto& [DevID, turn, trips] : now)
            moved[{turn->ThruNode, turn->Appr, turn->Move}] += trips;
    for (const SqlRow& stored : dmTIA.Rows(qryGetTIAVolume)) {
        const int node = IntOf(stored, "NodeID"), approach = IntOf(stored, "ApprID");
        for (int turn = LN_U_TURN; turn <= LN_RIGHT_TURN_2; ++turn)
            if (const int64_t trips = stored.Int(1 + turn)) moved[{node, approach, turn}] -= trips;
    }
    for (int last = 0; const auto& [turn, trips] : moved)
        if (trips != 0 && std::exchange(last, turn[0]) != turn[0])
            findings.push_back({TIAFinding::MovedTrips, NodeColumn(turn[0]) + kRecalculate});

    // Each turns in, comes out, and is missing straight on.
    int64_t withoutWay = dmTIA.Rows(qryGetPassingBy).at(0).Int("Volume");
    for (const MovementTrips& turn : passBy) withoutWay -= turn.trips;
    if (withoutWay != 0 ||
        std::ranges::any_of(dmTIA.dmTIADevelopment.Developments(), [&](const TDevelopment& each) {
            return HasNewPassByRoutes(dmTIA, net, each);
        }))
        findings.push_back({TIAFinding::MovedTrips, std::string("Pass-by trips ") + kRecalculate});
}

bool OutdatesTheStudy(const TIAFinding& finding) {
    return finding.kind != TIAFinding::BareRoute;
}

} // namespace

Findings CheckTIA(TdmTIA& dmTIA, const TCNetwork& net) {
    Findings findings;
    const std::vector<TDevelopment> developments = dmTIA.dmTIADevelopment.Developments();
    for (const SiteKind kind : kSiteKinds)
        for (const TDevelopment& development : developments)
            FindLostPoints(findings, dmTIA, net, kind, development.ID);
    std::map<int, RouteList> paths = dmTIA.RoutePaths();
    for (const TDevelopment& development : developments)
        for (const RouteDetails& route : dmTIA.Routes(development.ID)) {
            CheckRoute(findings, paths[route.RouteID], dmTIA.PossMove);
            if (!development.Include) paths.erase(route.RouteID); // its trips are in no volume
        }
    if (std::ranges::none_of(findings, OutdatesTheStudy)) CheckTrips(findings, dmTIA, net, paths);
    CheckVolumes(findings, dmTIA, net);
    return findings;
}

std::string CheckTIAIntegrity(TdmTIA& dmTIA, TSNetwork& net) {
    if (dmTIA.dmTIADevelopment.DevelopmentRecordCount() == 0) return "";
    dmTIA.PossMove = DoBuildMovementTable(net);
    return std::ranges::any_of(CheckTIA(dmTIA, net), OutdatesTheStudy) ? "TIA is out of sync." : "";
}

std::vector<std::string> CheckIntegrity(TdmTIA& dmTIA, const TCNetwork& net) {
    std::vector<std::string> lines;
    std::set<int> developments;
    for (const TIAFinding& finding : CheckTIA(dmTIA, net)) {
        if (finding.kind != TIAFinding::LostPoint) continue;
        lines.push_back(finding.line);
        dmTIA.DeleteSitePoint(finding.site, finding.DevID, finding.pointID);
        developments.insert(finding.DevID);
    }
    for (const int DevID : developments) { // its trips take the routes that are left
        DevelopmentTrips(dmTIA, net, DevID).DoCalcDistribution();
        if (std::string unfit = dmTIA.UnfitShares(DevID); !unfit.empty())
            lines.push_back(std::move(unfit));
    }
    for (const TIAFinding& finding : CheckTIA(dmTIA, net)) lines.push_back(finding.line);
    return lines;
}
