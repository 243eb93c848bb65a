#pragma once
#include "PonTIADevelopmentDM.h"
#include "TIAMovementTable.h"
#include <optional>

// Origins, where a development's trips come from and go to, and driveways, through which they enter
// and leave it, are external nodes. Both kinds are kept alike.
enum class SiteKind { Origin, Driveway };
constexpr SiteKind kSiteKinds[] = {SiteKind::Origin, SiteKind::Driveway};
constexpr const char* SiteKindName(SiteKind kind) {
    return kind == SiteKind::Origin ? "Origin" : "Driveway";
}

struct SitePoint {
    int RecID = 0;  // never given twice
    int ID = 0;     // counts within its development and kind
    int NodeID = 0; // of the network
    std::string Desc;
    // of a driveway: the directions that can feed it pass-by trips, "N,S", or "NA"
    std::string Approach;
    bool operator==(const SitePoint&) const = default;
};

// A route is known by its origin, driveway and direction. Its record stays as long as there is a
// way, with what the user has said about it.
struct RouteDetails {
    int RouteID = 0, DevID = 0, OriginID = 0, DrivewayID = 0;
    std::string Route{};
    bool Hide = false;    // omitted: it takes no trips
    bool Define = false;  // drawn by hand
    bool Inbound = false; // from the origin to the driveway
    int VolNodeID = 0;    // the intersection whose counts tell the volume
    int Vol = 0;          // of the street's end that is the origin, without developments
    int PBNodeID = 0;     // the first intersection seen from the driveway
};

// Whole vehicle trips of a development: at its driveways, the pass-by part of these, and what is
// left to distribute.
struct TripGeneration {
    int TripsIn = 0, TripsOut = 0, TripsTot = 0;
    int PbIn = 0, PbOut = 0, PbTot = 0;
    int TotIn = 0, TotOut = 0, TotTot = 0;
    bool operator==(const TripGeneration&) const = default;

    // pass-by trips leave as they enter
    static TripGeneration Of(int entering, int exiting, int passBy);
};

// Trips of a development on one movement. Those that pass by are taken from the way straight on.
struct MovementTrips {
    int DevID;
    const PossibleMovements* movement;
    int64_t trips;
};

struct FutureScenario {
    int RecID = 0;
    int Year = 0;          // years from now
    double GrowthRate = 0; // percent a year
    bool Selected = false;
};

// Approaches go by the direction of their traffic: 4, the western leg, is "E".
const char* ApproachDirText(int approach);
int ApproachIndexOfDir(std::string_view direction);             // 0 for any other text
std::vector<std::string> Directions(const SitePoint& driveway); // the pieces of its Approach

// The tables of the one traffic impact analysis of the running program. Trips take this way through
// them:
//
//               percent           trips             by movement
//   TIAHarbek > TIATripDist     > TIATripAssn     > TIAVols            > TIATotalVolume
//             > TIAPassByDist   > TIAPassByAssn   > TIAPassByVolumes   >
//
// The upper ones go by route, TIAPassByDist by approach.
class TdmTIA : public TIADatabase {
public:
    using TIADatabase::TIADatabase;

    void DoInitializeTIATables(); // an empty TIA under a new id takes the place of the current one
    int GetTIA() const { return iTIAID; }             // -1 while there is none
    void InsTIA(int ID, const std::string& FilePath); // of this process; it becomes the current one

    // Origins and driveways
    std::vector<SitePoint> SitePoints(SiteKind kind, int DevID);
    SitePoint SitePointOf(SiteKind kind, int DevID, int ID); // all 0 where there is none
    int NextSitePointID(SiteKind kind, int DevID);
    int DoAddOrigin(int OriginID, int DevID, int node, const std::string& OriginName, int Vol);
    int DoAddDriveway(int DrivewayID, int DevID, int NodeID, const std::string& DriveName,
                      const std::string& Appr);
    void DescribeSitePoint(SiteKind kind, int RecID, const std::string& text);
    void DeleteSitePoint(SiteKind kind, int DevID, int ID); // with its routes and their trips
    bool GetIsOriginDrivewayValidRecs(int aDevID);          // there is one of each kind

    // Trip generation; all 0 until it is stored
    void InsManualTG(int DevID, const TripGeneration& trips);
    TripGeneration GetManualTG(int DevID);

    // Routes
    std::vector<RouteDetails> Routes(int DevID);
    std::optional<RouteDetails> Route(int RouteID);
    int InsertRoute(const RouteDetails& route);  // its id
    void UpdateRoute(const RouteDetails& route); // its flags, volume and two nodes
    RouteList RoutePath(int RouteID);
    std::map<int, RouteList> RoutePaths(); // of all routes that have one
    void InsRoutes(int DevID, int RouteID, int NodeID, int RtOrder);
    void DoClearRoutePath(int RouteID);
    // in place of the former one
    void StoreRoutePath(const RouteDetails& route, const RouteList& path);

    // Distribution and assignment
    // The user has entered a share. It stays through every new distribution until he resets them.
    void UpdateTripDistTripPerc(int aRecID, double aTripPerc);
    // Names the entered shares that no longer suit the routes or driveways, for the user to adjust.
    std::string UnfitShares(int DevID);
    // the pass-by distribution anew: each direction of each driveway with 0 percent
    void InsTripDist(int DevID);
    // `from`: the next node up the street that feeds the driveway in this direction, 0 if unknown
    int InsPBDist(const SitePoint& driveway, int DevID, const std::string& Dir, int from,
                  double Pct);
    void CalcPassByVolume(int aDevID); // turns both distributions into trips
    // "70 outbound trips are on no route, and in no volume."; empty where every trip counts once
    std::string MiscountedTrips(int DevID);

    // Volumes of the movements, for the whole TIA; they need PossMove
    // those of the network on which a development's distribution rests
    void InsTIAInitialVolumes(int DevID);
    void DoCalcTIAVols(); // of the trips on routes
    void InsTIAPBVolumesNoRoute(const std::vector<MovementTrips>& passBy);
    std::vector<MovementTrips> RouteTrips(std::map<int, RouteList> paths);
    void RollupVolumes(); // of the included developments

    // Future scenarios
    std::vector<FutureScenario> FutureScenarios(); // by year, then rate
    FutureScenario GetFutureScenario();            // the selected one; all 0 without
    int InsFutureScenario(double Rt, int Yr, bool Sel);
    void UpdFutureScenario(const FutureScenario& scenario); // its year and rate
    void SelectFutureScenario(int Year, double Rate);       // and no other
    void SelectNoFutureScenario();
    void DelFutureScenarioByRecID(int RecID);
    int GetNumberOfFutureScenarios(double Rate, int Year);

    TdmTIADevelopment dmTIADevelopment{*this};
    MovementTable PossMove; // of the network, while the TIA is being edited

private:
    void InsertVolume(const Statement& insert, std::vector<SqlValue> ids,
                      const PossibleMovements& movement, int64_t volume);
};
