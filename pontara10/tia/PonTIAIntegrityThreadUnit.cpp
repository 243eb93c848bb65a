#include "PonTIAIntegrityThreadUnit.h"
#include "PonLaneGroupUnit.h"
#include "PonNetworkSUnit.h"
#include "PonNodeUnit.h"
#include "TIAStatements.h"
#include "TIATrips.h"
#include <set>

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
        if (net.NetNode(point.NodeID)) continue;
        const std::string line = NodeColumn(point.NodeID) + SiteKindName(kind) + " " +
                                 std::to_string(point.ID) + " no longer exists in Pontara map.";
        findings.push_back({TIAFinding::LostPoint, line, kind, DevID, point.ID});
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

void CheckVolumes(Findings& findings, TdmTIA& dmTIA, const TCNetwork& net) {
    for (const SqlRow& row : dmTIA.Rows(vwCheckVolume)) {
        const TCNode* node = net.NetNode(IntOf(row, "NodeID"));
        for (int movement = LN_U_TURN; node && movement <= LN_RIGHT_TURN_2; ++movement) {
            const TCLaneGroup* group = node->GetLG(IntOf(row, "ApprID"), movement);
            if (group && group->mLaneGroupVolume != row.Int(1 + movement))
                findings.push_back(
                    {TIAFinding::ChangedVolume,
                     NodeColumn(node->mNodeId) +
                         "Pontara volumes that determine distribution percentages have changed."});
        }
    }
}

using TripsOfApproach = std::array<int64_t, 8>; // its node, itself, and its six movements

std::set<TripsOfApproach> AllTrips(TdmTIA& dmTIA) {
    std::set<TripsOfApproach> trips;
    for (const SqlRow& row : dmTIA.Rows(qryGetTIAVolume)) {
        TripsOfApproach values;
        for (int column = 0; column < 8; ++column) values[column] = row.Int(column);
        trips.insert(values);
    }
    return trips;
}

// The trips lie on turns by approach and name, both of which may change with the legs of a node.
void CheckTrips(Findings& findings, TdmTIA& dmTIA, const TCNetwork& net) {
    const std::set<TripsOfApproach> stored = AllTrips(dmTIA);
    const SqlConnection::Transaction trial(dmTIA.conSqlite); // is taken back
    CalcMovementVolumes(dmTIA, net);
    std::vector<TripsOfApproach> moved;
    std::ranges::set_symmetric_difference(stored, AllTrips(dmTIA), std::back_inserter(moved));
    for (int64_t last = 0; const TripsOfApproach& approach : moved)
        if (const int64_t node = approach[0]; std::exchange(last, node) != node)
            findings.push_back(
                {TIAFinding::MovedTrips, NodeColumn(static_cast<int>(node)) + kRecalculate});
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
        for (const RouteDetails& route : dmTIA.Routes(development.ID))
            CheckRoute(findings, paths[route.RouteID], dmTIA.PossMove);
    if (std::ranges::none_of(findings, OutdatesTheStudy)) CheckTrips(findings, dmTIA, net);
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
    for (const TIAFinding& finding : CheckTIA(dmTIA, net)) {
        if (finding.kind != TIAFinding::LostPoint) continue;
        lines.push_back(finding.line);
        dmTIA.DeleteSitePoint(finding.site, finding.DevID, finding.pointID);
    }
    for (const TIAFinding& finding : CheckTIA(dmTIA, net)) lines.push_back(finding.line);
    return lines;
}
