// The TIA itself, its origins and driveways, routes and scenarios.
#include "PonTIADM.h"
#include "Processes.h"
#include "TIAStatements.h"
#include <algorithm>

namespace {

constexpr const char* kDirections[] = {"", "NE", "N", "NW", "E", "", "W", "SE", "S", "SW"};

struct SiteStatements {
    const char *list, *nextId, *describe, *cascade;
};
constexpr SiteStatements kOrigins{qryOriginList, qryGetNextOriginID, qryUpdateOriginDesc,
                                  qryDeleteOriginTIAInfo};
constexpr SiteStatements kDriveways{qryDrivewayList, qryGetNextDrivewayID, qryUpdateDrivewayDesc,
                                    qryDeleteDrivewayTIAInfo};

const SiteStatements& Of(SiteKind kind) {
    return kind == SiteKind::Origin ? kOrigins : kDriveways;
}

RouteDetails RouteOf(const SqlRow& row) {
    return {.RouteID = IntOf(row, "RouteID"),
            .DevID = IntOf(row, "DevID"),
            .OriginID = IntOf(row, "OriginID"),
            .DrivewayID = IntOf(row, "DrivewayID"),
            .Route = row.Text("Route"),
            .Hide = row.Int("Hide") != 0,
            .Define = row.Int("Define") != 0,
            .Inbound = row.Int("Inbound") != 0,
            .VolNodeID = IntOf(row, "VolNodeID"),
            .Vol = IntOf(row, "Vol"),
            .PBNodeID = IntOf(row, "PBNodeID")};
}

FutureScenario ScenarioOf(const SqlRow& row) {
    return {IntOf(row, "RecID"), IntOf(row, "Year"), row.Real("GrowthRate"),
            row.Int("Selected") != 0};
}

} // namespace

const char* ApproachDirText(int approach) {
    return approach >= 1 && approach <= 9 ? kDirections[approach] : "";
}

int ApproachIndexOfDir(std::string_view direction) {
    const auto found = std::ranges::find(kDirections, direction);
    return found == std::end(kDirections) ? 0 : static_cast<int>(found - kDirections);
}

std::vector<std::string> Directions(const SitePoint& driveway) {
    std::vector<std::string> pieces(1);
    for (const char c : driveway.Approach)
        if (c == ',')
            pieces.emplace_back();
        else
            pieces.back() += c;
    return pieces;
}

void TdmTIA::DoInitializeTIATables() {
    constexpr std::string_view ofNoDevelopment[] = {"TIATotalVolume", "TIAFutureScenario"};
    static const std::string qryClearTIATables =
        DeletionsFrom(ofNoDevelopment, "TIA_ID = :TIA_ID") +
        DeletionsFrom(kDevelopmentTables, "TIA_ID = :TIA_ID") +
        "DELETE FROM TIA WHERE RecID = :TIA_ID";
    const std::string label =
        "TdmTIA.DoInitializeTIATables - Error clearing TIA data by process ID " +
        std::to_string(ProcessId());
    if (iTIAID >= 0) Run({qryClearTIATables, label});
    iTIAID = -1;
    InsTIA(ProcessId(), "");
}

void TdmTIA::InsTIA(int ID, const std::string& FilePath) {
    iTIAID = Insert(qryTIAInsert, ID, FilePath);
}

// ---- origins and driveways ----

std::vector<SitePoint> TdmTIA::SitePoints(SiteKind kind, int DevID) {
    std::vector<SitePoint> points;
    for (const SqlRow& row : Rows(Of(kind).list, DevID))
        points.push_back({IntOf(row, "RecID"), static_cast<int>(row.Int(1)), IntOf(row, "NodeID"),
                          row.Text(3), row.Text(4)});
    return points;
}

SitePoint TdmTIA::SitePointOf(SiteKind kind, int DevID, int ID) {
    const std::vector<SitePoint> points = SitePoints(kind, DevID);
    const auto found = std::ranges::find(points, ID, &SitePoint::ID);
    return found == points.end() ? SitePoint() : *found;
}

int TdmTIA::NextSitePointID(SiteKind kind, int DevID) {
    return Number(Of(kind).nextId, DevID);
}

int TdmTIA::DoAddOrigin(int OriginID, int DevID, int node, const std::string& OriginName, int Vol) {
    return Insert(qryInsertOrigin, OriginID, DevID, node, OriginName, Vol);
}

int TdmTIA::DoAddDriveway(int DrivewayID, int DevID, int NodeID, const std::string& DriveName,
                          const std::string& Appr) {
    return Insert(qryInsertDriveway, DrivewayID, DevID, NodeID, DriveName, Appr);
}

void TdmTIA::DescribeSitePoint(SiteKind kind, int RecID, const std::string& text) {
    Run(Of(kind).describe, text, RecID);
    Run(qryNameRoutes);
}

void TdmTIA::DeleteSitePoint(SiteKind kind, int DevID, int ID) {
    Run(Of(kind).cascade, DevID, ID);
}

bool TdmTIA::GetIsOriginDrivewayValidRecs(int aDevID) {
    return std::ranges::none_of(kSiteKinds,
                                [&](SiteKind kind) { return SitePoints(kind, aDevID).empty(); });
}

// ---- routes ----

std::vector<RouteDetails> TdmTIA::Routes(int DevID) {
    std::vector<RouteDetails> routes;
    for (const SqlRow& row : Rows(qryGetRoutesByDev, DevID)) routes.push_back(RouteOf(row));
    return routes;
}

std::optional<RouteDetails> TdmTIA::Route(int RouteID) {
    const std::vector<SqlRow> rows = Rows(qryGetRouteByID, RouteID);
    return rows.empty() ? std::nullopt : std::optional(RouteOf(rows.front()));
}

int TdmTIA::InsertRoute(const RouteDetails& route) {
    return Insert(qryInsTIARoute, route.DevID, route.OriginID, route.DrivewayID, route.Route,
                  route.Hide, route.Define, route.Inbound, route.VolNodeID, route.Vol,
                  route.PBNodeID);
}

void TdmTIA::UpdateRoute(const RouteDetails& route) {
    Run(qryUpdateTIARoute, route.Hide, route.Define, route.VolNodeID, route.Vol, route.PBNodeID,
        route.RouteID);
}

RouteList TdmTIA::RoutePath(int RouteID) {
    RouteList path;
    for (const SqlRow& row : Rows(qryGetRoute, RouteID)) path.push_back(IntOf(row, "NodeID"));
    return path;
}

std::map<int, RouteList> TdmTIA::RoutePaths() {
    std::map<int, RouteList> paths;
    for (const SqlRow& row : Rows(qryPathList))
        paths[IntOf(row, "RouteID")].push_back(IntOf(row, "NodeID"));
    return paths;
}

void TdmTIA::InsRoutes(int DevID, int RouteID, int NodeID, int RtOrder) {
    Run(qryInsRoutes, DevID, RouteID, NodeID, RtOrder);
}

void TdmTIA::DoClearRoutePath(int RouteID) {
    Run(qryClearRoute, RouteID);
}

void TdmTIA::StoreRoutePath(const RouteDetails& route, const RouteList& path) {
    Atomically([&] {
        DoClearRoutePath(route.RouteID);
        for (int order = 0; const int node : path)
            InsRoutes(route.DevID, route.RouteID, node, ++order);
    });
}

// ---- future scenarios ----

std::vector<FutureScenario> TdmTIA::FutureScenarios() {
    std::vector<FutureScenario> scenarios;
    for (const SqlRow& row : Rows(qryGetFutureInfo)) scenarios.push_back(ScenarioOf(row));
    return scenarios;
}

FutureScenario TdmTIA::GetFutureScenario() {
    const std::vector<SqlRow> rows = Rows(qryGetFutScen);
    return rows.empty() ? FutureScenario() : ScenarioOf(rows.front());
}

int TdmTIA::InsFutureScenario(double Rt, int Yr, bool Sel) {
    return Insert(qryInsFutScen, Yr, Rt, Sel);
}

void TdmTIA::UpdFutureScenario(const FutureScenario& scenario) {
    Run(qryUpdFutScen, scenario.Year, scenario.GrowthRate, scenario.RecID);
}

void TdmTIA::SelectFutureScenario(int Year, double Rate) {
    Run(qryUpdSelection, Year, Rate);
}

void TdmTIA::SelectNoFutureScenario() {
    Run(qryClearSelection);
}

void TdmTIA::DelFutureScenarioByRecID(int RecID) {
    Run(qryDelFutureScenarioByRecID, RecID);
}

int TdmTIA::GetNumberOfFutureScenarios(double Rate, int Year) {
    return Number(qryGetNumberOfFutureScenarios, Year, Rate);
}
