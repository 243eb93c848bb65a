#include "PonTIAIntegrityThreadUnit.h"
#include "PonLaneGroupUnit.h"
#include "PonNetworkSUnit.h"
#include "PonNodeUnit.h"
#include "TIAStatements.h"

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

void CheckRoute(Findings& findings, const RouteList& path, const MovementTable& movements) {
    if (path.size() > 2 && movements.Allows(path)) return;
    const std::string ends = path.empty() ? ""
                                          : "Route " + std::to_string(path.front()) + "-" +
                                                std::to_string(path.back()) + " ";
    findings.push_back({path.size() == 2 ? TIAFinding::BareRoute : TIAFinding::BrokenRoute,
                        ends + "Movements allowed or nodes have changed. Recalculate routes."});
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

} // namespace

Findings CheckTIA(TdmTIA& dmTIA, const TCNetwork& net, const MovementTable& movements) {
    Findings findings;
    const std::vector<TDevelopment> developments = dmTIA.dmTIADevelopment.Developments();
    for (const SiteKind kind : kSiteKinds)
        for (const TDevelopment& development : developments)
            FindLostPoints(findings, dmTIA, net, kind, development.ID);
    std::map<int, RouteList> paths = dmTIA.RoutePaths();
    for (const TDevelopment& development : developments)
        for (const RouteDetails& route : dmTIA.Routes(development.ID))
            CheckRoute(findings, paths[route.RouteID], movements);
    CheckVolumes(findings, dmTIA, net);
    return findings;
}

std::string CheckTIAIntegrity(TdmTIA& dmTIA, TSNetwork& net) {
    if (dmTIA.dmTIADevelopment.DevelopmentRecordCount() == 0) return "";
    const bool inSync = std::ranges::all_of(
        CheckTIA(dmTIA, net, DoBuildMovementTable(net)),
        [](const TIAFinding& finding) { return finding.kind == TIAFinding::BareRoute; });
    return inSync ? "" : "TIA is out of sync.";
}

std::vector<std::string> CheckIntegrity(TdmTIA& dmTIA, const TCNetwork& net) {
    std::vector<std::string> lines;
    for (const TIAFinding& finding : CheckTIA(dmTIA, net, dmTIA.PossMove)) {
        if (finding.kind != TIAFinding::LostPoint) continue;
        lines.push_back(finding.line);
        dmTIA.DeleteSitePoint(finding.site, finding.DevID, finding.pointID);
    }
    for (const TIAFinding& finding : CheckTIA(dmTIA, net, dmTIA.PossMove))
        lines.push_back(finding.line);
    return lines;
}
