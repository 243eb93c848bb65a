// From the trips of a development to the volumes of the movements.
#include "ActivityLog.h"
#include "Arithmetic.h"
#include "PonTIADM.h"
#include "TIAStatements.h"
#include <algorithm>
#include <cstdlib>

TripGeneration TripGeneration::Of(int entering, int exiting, int passBy) {
    const int in = entering - passBy, out = exiting - passBy;
    return {entering, exiting, entering + exiting, passBy, passBy, 2 * passBy, in, out, in + out};
}

void TdmTIA::InsManualTG(int DevID, const TripGeneration& trips) {
    Run(qryInsManualTG, DevID, trips.TripsIn, trips.TripsOut, trips.TripsTot, trips.PbIn,
        trips.PbOut, trips.PbTot, trips.TotIn, trips.TotOut, trips.TotTot);
}

TripGeneration TdmTIA::GetManualTG(int DevID) {
    const std::vector<SqlRow> rows = Rows(qryGetManualTG, DevID);
    if (rows.empty()) return {};
    const auto trips = [&row = rows.front()](const char* column) { return IntOf(row, column); };
    return {trips("InputEnterVol"), trips("InputExitVol"), trips("InputTotalVol"),
            trips("PassByEnter"),   trips("PassByExit"),   trips("PassByVol"),
            trips("TotalEnterVol"), trips("TotalExitVol"), trips("TotalVol")};
}

// ---- distribution and assignment ----

void TdmTIA::UpdateTripDistTripPerc(int aRecID, double aTripPerc) {
    Run(qryUpdateTripDistTripPerc, aTripPerc, aRecID);
}

std::string TdmTIA::UnfitShares(int DevID) {
    std::string kinds;
    for (const SqlRow& row : Rows(qryUnfitShares, DevID))
        kinds += (kinds.empty() ? "" : " and ") + row.Text(0);
    return kinds.empty() ? kinds
                         : "The percentages that were entered for the " + kinds +
                               " trips stay, but no longer suit the routes. Please adjust them in "
                               "Trip Distribution.";
}

void TdmTIA::InsTripDist(int DevID) {
    Run(qryDeleteTIAPassByDist, DevID);
    std::vector<SitePoint> driveways = SitePoints(SiteKind::Driveway, DevID);
    if (driveways.empty())
        AddToActivityLog("Warning", "There must be at least 1 driveway point defined.");
    std::ranges::stable_sort(driveways, {}, &SitePoint::ID);
    for (const SitePoint& driveway : driveways)
        for (const std::string& direction : Directions(driveway))
            InsPBDist(driveway, DevID, direction, 0, 0);
}

int TdmTIA::InsPBDist(const SitePoint& driveway, int DevID, const std::string& Dir, int from,
                      double Pct) {
    const int approach = ApproachIndexOfDir(Dir);
    return Insert(qryInsPBPct, driveway.ID, DevID, driveway.NodeID,
                  approach > 0 ? approach : std::numeric_limits<int32_t>::min(), driveway.Desc, Dir,
                  from, Pct);
}

// Whole trips, as many as there are: where the rounded ones are more or fewer, those that were
// rounded most give way.
static std::vector<int> WholeTrips(const std::vector<double>& shares, double (*round)(double)) {
    std::vector<int> trips;
    double rest = 0;
    for (const double share : shares) rest += share - trips.emplace_back(Round(round(share)));
    const int step = rest < 0 ? -1 : 1;
    for (int missing = Round(std::abs(rest)); missing > 0; --missing) {
        std::size_t most = 0;
        for (std::size_t i = 1; i < shares.size(); ++i)
            if ((shares[i] - trips[i]) * step > (shares[most] - trips[most]) * step) most = i;
        trips[most] += step;
    }
    return trips;
}

// Half a trip of a route is rounded away from zero, half a pass-by trip to the even neighbour.
void TdmTIA::CalcPassByVolume(int aDevID) {
    const TripGeneration trips = GetManualTG(aDevID);
    const auto assign = [this](const char* insert, const std::vector<SqlRow>& distribution, int all,
                               double (*round)(double), auto percentOf) {
        std::vector<double> shares;
        for (const SqlRow& row : distribution) shares.push_back(percentOf(row) / 100 * all);
        for (std::size_t i = 0; const int volume : WholeTrips(shares, round))
            Run(insert, volume, distribution[i++]["RecID"]);
    };
    Atomically([&] {
        Run(qryDeleteTIATripAssn, aDevID);
        Run(qryDeleteTIAPassByAssn, aDevID);
        for (const bool inbound : {true, false})
            assign(qryInsertIntoTIATripAssn, Rows(qryGetTripDist, aDevID, inbound),
                   inbound ? trips.TotIn : trips.TotOut, std::round,
                   [](const SqlRow& row) { return row.Real("TripPerc"); });
        assign(qryInsertIntoTIAPassByAssn,
               Rows({qryGetPassByDist, "TdmTIA.CalcPassByVolume - GetVolume"}, aDevID), trips.PbIn,
               std::nearbyint, [](const SqlRow& row) -> double {
                   return row.Int("Omit") || row.Int("Unfed")
                              ? 0
                              : static_cast<float>(row.Real("PercInOut"));
               });
    });
}

std::string TdmTIA::MiscountedTrips(int DevID) {
    const TripGeneration trips = GetManualTG(DevID);
    std::string lost, surplus;
    const auto compare = [&](const char* kind, int generated, const std::vector<SqlRow>& assigned) {
        int64_t rest = generated;
        for (const SqlRow& row : assigned) rest -= row.Int("Volume");
        if (2 * std::abs(rest) <= std::ssize(assigned)) return; // rounded off
        std::string& text = rest > 0 ? lost : surplus;
        text += (text.empty() ? "" : " and ") + std::to_string(std::abs(rest)) + kind;
    };
    compare(" inbound", trips.TotIn, Rows(qryTripAssn, DevID, true));
    compare(" outbound", trips.TotOut, Rows(qryTripAssn, DevID, false));
    const bool passBy = dmTIADevelopment.GetDev(DevID).PassBy;
    if (passBy) compare(" pass-by", trips.PbIn, Rows(qryGetPassByAssn, DevID));

    std::string text;
    const auto add = [&](const std::string& sentence) {
        text += (text.empty() ? "" : " ") + sentence;
    };
    if (!lost.empty()) add(lost + " trips are on no route, and in no volume.");
    if (!surplus.empty())
        add(surplus +
            " trips too many are in the volumes: the percentages of Trip Distribution add "
            "up to more than 100.");
    if (trips.PbIn > 0 && !passBy)
        add(std::to_string(trips.PbIn) +
            " pass-by trips each way are in no volume: Trip Distribution says \"No\" to "
            "\"Pass-By Distribution?\".");
    return text;
}

// ---- volumes of the movements ----

// A row with the volume in the movement's column and 0 in the other five.
void TdmTIA::InsertVolume(const Statement& insert, std::vector<SqlValue> ids,
                          const PossibleMovements& movement, int64_t volume) {
    std::vector<SqlValue> values = std::move(ids);
    values.emplace_back(int64_t{movement.ThruNode});
    values.emplace_back(int64_t{movement.Appr});
    for (int column = LN_U_TURN; column <= LN_RIGHT_TURN_2; ++column)
        values.emplace_back(column == movement.Move ? volume : 0);
    Execute(insert, values);
}

void TdmTIA::InsTIAInitialVolumes(int DevID) {
    const Statement insert{qryInsertIntoTIAVolume,
                           "TdmTIA.InsTIAInitialVolumes running qryInsTIAInitialVolumes"};
    Atomically([&] {
        Run(qryClearTIAVolume, DevID);
        for (const SqlRow& route : Rows(qryGetCountedRoutes, DevID)) {
            const int counted = IntOf(route, "VolNodeID");
            RouteList nodes = RoutePath(IntOf(route, "RouteID"));
            if (!route.Int("Inbound")) std::ranges::reverse(nodes);
            // Those before it have no counts yet. The first that get some will tell the volume.
            nodes.erase(std::ranges::find(nodes, counted), nodes.end());
            nodes.push_back(counted);
            for (const int node : nodes)
                for (const PossibleMovements* movement : PossMove.Through(node))
                    if (!movement->IsBend)
                        InsertVolume(insert, {int64_t{DevID}, route["RouteID"]}, *movement,
                                     movement->PHFVol);
        }
    });
}

std::vector<MovementTrips> TdmTIA::RouteTrips(std::map<int, RouteList> paths) {
    std::vector<MovementTrips> all;
    for (const SqlRow& route : Rows(qryGetAllRoutesAndAssn)) {
        const RouteList& path = paths[IntOf(route, "RouteID")];
        const int64_t trips = route.Int("Volume");
        for (std::size_t i = 2; i < path.size() && trips > 0; ++i) {
            const PossibleMovements* movement =
                PossMove.FindMovement(path[i - 2], path[i - 1], path[i]);
            if (movement && !movement->IsBend)
                all.push_back({IntOf(route, "DevID"), movement, trips});
        }
    }
    return all;
}

void TdmTIA::DoCalcTIAVols() {
    Atomically([&] {
        Run(qryClearTIAVols);
        for (const auto& [DevID, movement, trips] : RouteTrips(RoutePaths()))
            InsertVolume(qryInsertTIAVols, {int64_t{DevID}}, *movement, trips);
    });
}

void TdmTIA::InsTIAPBVolumesNoRoute(const std::vector<MovementTrips>& passBy) {
    const Statement insert{qryInsertIntoTIAPassByVolume,
                           "TdmTIA.InsTIAPBVolumesNoRoute running qryInsTIAPBVolumesNoRoute"};
    Atomically([&] {
        Run({qryDeleteFromTIAPassByVolumes,
             "TfrmTIA.DoCalcPassByVolume running dmTIA.qryDeleteFromTIAPassByVolumes."});
        for (const auto& [DevID, movement, trips] : passBy)
            InsertVolume(insert, {int64_t{DevID}}, *movement, trips);
    });
}

void TdmTIA::RollupVolumes() {
    Run({qryCalcSumVolume, "TfrmTIA.DoCalcVolumesToBeSentBackToPontara.RollupVolumes"});
}
