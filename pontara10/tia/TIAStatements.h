#pragma once
#include <string_view>

// The statements of the traffic impact analysis; TIADatabase.h says how their parameters are
// filled.

#define OF_TIA " WHERE TIA_ID = :TIA_ID"
#define OF_DEV OF_TIA " AND DevID = :DevID"
// The routes that meet a condition go with all that refers to them, which the schema wants gone
// first.
#define DELETE_OF_ROUTES(table, condition)                                                         \
    "DELETE FROM " table " WHERE RouteID IN (SELECT RouteID FROM TIARouting" condition ");"
#define DELETE_ROUTES(condition)                                                                   \
    DELETE_OF_ROUTES("TIAVolume", condition)                                                       \
    DELETE_OF_ROUTES("TIATripAssn", condition)                                                     \
    DELETE_OF_ROUTES("TIATripDist", condition)                                                     \
    DELETE_OF_ROUTES("TIARoutePaths", condition) "DELETE FROM TIARouting" condition
#define OF_DIRECTION(table)                                                                        \
    "SELECT t.* FROM " table                                                                       \
    " t JOIN TIARouting r USING (RouteID) WHERE t.DevID = :DevID AND r.Inbound = :Inbound "        \
    "ORDER BY t.RecID"
#define TIA_MOVEMENTS "UTurnTIA, L2TIA, LeftTIA, ThruTIA, RightTIA, R2TIA"

// Every table whose rows belong to a development, those that refer to others before these.
constexpr std::string_view kDevelopmentTables[] = {"TIAVols",
                                                   "TIAVolume",
                                                   "UpToLU",
                                                   "Unadjusted",
                                                   "TotalVolume",
                                                   "TotalGrid",
                                                   "TimeFrame",
                                                   "TIATripDist",
                                                   "TIATripAssn",
                                                   "TIARoutePaths",
                                                   "TIARouting",
                                                   "TIAPassByDist",
                                                   "TIAPassByAssn",
                                                   "TIADriveway",
                                                   "TIAOrigin",
                                                   "TFUp",
                                                   "TFPhs",
                                                   "TFAlt",
                                                   "TIAData_PassBy",
                                                   "LUGrid",
                                                   "TIAData_InternalCapture",
                                                   "TIAData_LandUse",
                                                   "LUVolume",
                                                   "TIAData_Phase",
                                                   "TIAHarbek",
                                                   "TIAData_Alternative",
                                                   "TIAPassByVolumes",
                                                   "TIADev"};

constexpr auto qryTIAInsert = "INSERT INTO TIA (ProcessID, FilePath) VALUES (:pID, :pFP)";

// ---- developments ----

constexpr auto qrySaveDev = "INSERT INTO TIADev (TIA_ID, Name, \"Desc\", Owner, Designer, "
                            "Engineer, Builder, Analyst, ODate, ADate, P1_X, P1_Y, P2_X, "
                            "P2_Y, Include, RouteTime, TGFileName, TIAData_PassBy) VALUES "
                            "(:TIA_ID, :Name, :Desc, :Owner, :Designer, :Engineer, "
                            ":Builder, :Analyst, :ODate, :ADate, :X1, :Y1, :X2, :Y2, :Include, "
                            ":RouteTime, :TGFileName, :PassBy)";
constexpr auto qryUpdateDevelopment =
    "UPDATE TIADev SET Name = :Name, \"Desc\" = :Desc, Owner = :Owner, Designer = :Designer, "
    "Engineer = :Engineer, "
    "Builder = :Builder, Analyst = :Analyst, ODate = :ODate, ADate = :ADate, P1_X = :X1, P1_Y = "
    ":Y1, P2_X = :X2, P2_Y = :Y2 "
    "WHERE DevID = :DevID";
constexpr auto qrySelectDevelopments = "SELECT * FROM TIADev" OF_TIA " ORDER BY DevID";
constexpr auto qryGetDev = "SELECT * FROM TIADev WHERE DevID = :DevID";
constexpr auto qryGetDevelopmentRowCount = "SELECT COUNT(*) AS RecCount FROM TIADev";
constexpr auto qryUpdateRouteTime = "UPDATE TIADev SET RouteTime = :RouteTime" OF_DEV;
constexpr auto qryUpdatePassByTIADev = "UPDATE TIADev SET TIAData_PassBy = :PassBy" OF_DEV;
constexpr auto qryUpdateInclude = "UPDATE TIADev SET Include = :Include" OF_DEV;
constexpr auto qryGetTGFileName = "SELECT TGFileName FROM TIADev" OF_DEV;
constexpr auto qryUpdateTGFileName =
    "UPDATE TIADev SET TGFileName = :TGFileName, TGAlternative = :Alternative, TGPhase = :Phase, "
    "TGTimeFrame = :TimeFrame" OF_DEV;

// ---- origins and driveways; both lists give RecID, number, node, description and approaches ----

constexpr auto qryOriginList =
    "SELECT RecID, OriginID, NodeID, OriginDesc, '' FROM TIAOrigin" OF_DEV " ORDER BY RecID";
constexpr auto qryDrivewayList =
    "SELECT RecID, DrivewayID, NodeID, DrivewayDesc, Approach FROM TIADriveway" OF_DEV
    " ORDER BY RecID";
constexpr auto qryInsertOrigin =
    "INSERT INTO TIAOrigin (TIA_ID, OriginID, DevID, NodeID, OriginDesc, OriginVol) "
    "VALUES (:TIA_ID, :OriginID, :DevID, :NodeID, :OriginName, :OriginVol)";
constexpr auto qryInsertDriveway =
    "INSERT INTO TIADriveway (TIA_ID, DrivewayID, DevID, NodeID, DrivewayDesc, Approach) "
    "VALUES (:TIA_ID, :DrivewayID, :DevID, :NodeID, :DrivewayName, :Appr)";
constexpr auto qryGetNextOriginID = "SELECT IFNULL(MAX(OriginID), 0) + 1 FROM TIAOrigin" OF_DEV;
constexpr auto qryGetNextDrivewayID =
    "SELECT IFNULL(MAX(DrivewayID), 0) + 1 FROM TIADriveway" OF_DEV;
constexpr auto qryUpdateOriginDesc = "UPDATE TIAOrigin SET OriginDesc = :Text WHERE RecID = :RecID";
constexpr auto qryUpdateDrivewayDesc =
    "UPDATE TIADriveway SET DrivewayDesc = :Text WHERE RecID = :RecID";
constexpr auto qryUpdateDrivewayApproach =
    "UPDATE TIADriveway SET Approach = :Appr WHERE RecID = :RecID";
constexpr auto qryDeleteOriginTIAInfo =
    DELETE_ROUTES(OF_DEV " AND OriginID = :ID") ";DELETE FROM TIAOrigin" OF_DEV
                                                " AND OriginID = :ID";
constexpr auto qryDeleteDrivewayTIAInfo =
    DELETE_ROUTES(OF_DEV " AND DrivewayID = :ID") ";DELETE FROM TIADriveway" OF_DEV
                                                  " AND DrivewayID = :ID";

// ---- trip generation ----

constexpr auto qryInsManualTG =
    "DELETE FROM TIAHarbek" OF_DEV
    ";INSERT INTO TIAHarbek (DevID, TIA_ID, InputEnterVol, InputExitVol, InputTotalVol, "
    "PassByEnter, PassByExit, PassByVol, TotalEnterVol, TotalExitVol, TotalVol) VALUES (:DevID, "
    ":TIA_ID, :InputEnter, "
    ":InputExit, :InputTotal, :PBEnter, :PBExit, :PBVol, :TotalEnter, :TotalExit, :Total)";
constexpr auto qryGetManualTG = "SELECT * FROM TIAHarbek" OF_DEV;

// ---- routes ----

constexpr auto qryInsTIARoute = "INSERT INTO TIARouting (TIA_ID, DevID, OriginID, DrivewayID, "
                                "Route, Hide, Define, Inbound, VolNodeID, Vol, PBNodeID) "
                                "VALUES (:TIA_ID, :DevID, :OriginID, :DrivewayID, :Route, :Hide, "
                                ":Define, :Inbound, :VolNodeID, :Vol, :PBNodeID)";
constexpr auto qryUpdateTIARoute =
    "UPDATE TIARouting SET Hide = :Hide, Define = :Define, VolNodeID = :VolNodeID, Vol = :Vol, "
    "PBNodeID = :PBNodeID WHERE RouteID = :RouteID";
// A route is named by its ends and the way that it goes; earlier versions wrote these the other way
// round. Whatever else repeats the name of an end follows.
constexpr auto qryNameRoutes =
    "UPDATE TIARouting SET Route = CASE WHEN Inbound THEN o.OriginDesc || ' to ' || w.DrivewayDesc "
    "ELSE w.DrivewayDesc || ' to ' || o.OriginDesc END FROM TIAOrigin o, TIADriveway w "
    "WHERE o.DevID = TIARouting.DevID AND o.OriginID = TIARouting.OriginID "
    "AND w.DevID = TIARouting.DevID AND w.DrivewayID = TIARouting.DrivewayID"
    ";UPDATE TIATripDist SET Route = r.Route FROM TIARouting r "
    "WHERE r.RouteID = TIATripDist.RouteID"
    ";UPDATE TIATripAssn SET Route = r.Route FROM TIARouting r "
    "WHERE r.RouteID = TIATripAssn.RouteID"
    ";UPDATE TIAPassByDist SET DrivewayDesc = w.DrivewayDesc FROM TIADriveway w "
    "WHERE w.DevID = TIAPassByDist.DevID AND w.DrivewayID = TIAPassByDist.DrivewayID"
    ";UPDATE TIAPassByAssn SET DrivewayDesc = w.DrivewayDesc FROM TIADriveway w "
    "WHERE w.DevID = TIAPassByAssn.DevID AND w.DrivewayID = TIAPassByAssn.DrivewayID";
constexpr auto qryUpdateDefineTIARouting =
    "UPDATE TIARouting SET Define = 0 WHERE RouteID = :RouteID";
constexpr auto qryGetRoutesByDev =
    "SELECT * FROM TIARouting" OF_DEV " ORDER BY OriginID, DrivewayID, Inbound DESC";
constexpr auto qryGetRoutesByDirection =
    "SELECT * FROM TIARouting" OF_DEV " AND Inbound = :Inbound ORDER BY OriginID, DrivewayID";
constexpr auto qryGetRouteByID = "SELECT * FROM TIARouting WHERE RouteID = :RouteID";
constexpr auto qryClearAutomaticPaths = "DELETE FROM TIARoutePaths WHERE RouteID IN "
                                        "(SELECT RouteID FROM TIARouting" OF_DEV " AND Define = 0)";
#define WITHOUT_PATH " AND RouteID NOT IN (SELECT RouteID FROM TIARoutePaths)"
constexpr auto qryDeleteRoute = DELETE_ROUTES(OF_DEV WITHOUT_PATH);
constexpr auto qryInsRoutes = "INSERT INTO TIARoutePaths (TIA_ID, DevID, RouteID, NodeID, RtOrder) "
                              "VALUES (:TIA_ID, :DevID, :RouteID, :NodeID, :RtOrder)";
constexpr auto qryClearRoute = "DELETE FROM TIARoutePaths WHERE RouteID = :RouteID";
constexpr auto qryGetRoute =
    "SELECT NodeID FROM TIARoutePaths WHERE RouteID = :RouteID ORDER BY RtOrder";
constexpr auto qryPathList =
    "SELECT RouteID, NodeID FROM TIARoutePaths" OF_TIA " ORDER BY RouteID, RtOrder";

// ---- distribution and assignment ----

// A share that the user has not entered follows the volumes of the routes. In a direction without
// volumes all shares are equal.
constexpr auto qryCalcDist =
    "DELETE FROM TIATripDist" OF_DEV
    ";INSERT INTO TIATripDist (TIA_ID, RouteID, OriginID, DrivewayID, DevID, Route, TripPerc) "
    "SELECT TIA_ID, RouteID, OriginID, DrivewayID, DevID, Route, "
    "COALESCE(TypedPerc, Vol * Rest / SUM(Vol) OVER alike, Rest / COUNT(*) OVER alike) "
    "FROM (SELECT *, MAX(0.0, 100.0 - TOTAL(TypedPerc) OVER (PARTITION BY Inbound)) AS Rest "
    "FROM TIARouting" OF_DEV " AND Hide = 0) "
    "WINDOW alike AS (PARTITION BY Inbound, TypedPerc IS NULL) "
    "ORDER BY Inbound DESC, OriginID, DrivewayID";
constexpr auto qryUpdateTripDistTripPerc =
    "UPDATE TIATripDist SET TripPerc = :TripPerc WHERE RecID = :RecID"
    ";UPDATE TIARouting SET TypedPerc = :TripPerc "
    "WHERE RouteID = (SELECT RouteID FROM TIATripDist WHERE RecID = :RecID)";
// Earlier versions did not store which shares the user had entered. Those that differ from what
// would be calculated count as his.
constexpr auto qryFindTypedShares =
    "UPDATE TIARouting SET TypedPerc = s.TripPerc FROM (SELECT RouteID, TripPerc, "
    "Vol * 100.0 / SUM(Vol) OVER direction AS ByVolume, 100.0 / COUNT(*) OVER direction AS Equal "
    "FROM TIARouting JOIN TIATripDist USING (RouteID) WHERE Hide = 0 "
    "WINDOW direction AS (PARTITION BY TIARouting.DevID, Inbound)) s "
    "WHERE s.RouteID = TIARouting.RouteID AND ABS(s.TripPerc - IFNULL(ByVolume, Equal)) >= 0.005"
    ";UPDATE TIAPassByDist SET Typed = Omit";
constexpr auto qryResetShares =
    "UPDATE TIARouting SET TypedPerc = NULL" OF_DEV ";UPDATE TIAPassByDist SET Typed = 0" OF_DEV;
constexpr auto qryLostShares =
    "SELECT Route FROM TIARouting" OF_DEV " AND TypedPerc IS NOT NULL" WITHOUT_PATH;
// Entered shares suit their direction when they leave something for its other routes, or are whole
// without any.
constexpr auto qryUnfitShares =
    "SELECT Kind FROM (SELECT IIF(Inbound, 'inbound', 'outbound') AS Kind, TypedPerc FROM "
    "TIARouting" OF_DEV " AND Hide = 0 UNION ALL "
    "SELECT 'pass-by', IIF(Typed, PercInOut, NULL) FROM TIAPassByDist JOIN TIADev USING (TIA_ID, "
    "DevID)" OF_DEV " AND Omit = 0 AND TIAData_PassBy = 1) GROUP BY Kind "
    "HAVING SIGN(ROUND(100 - SUM(TypedPerc), 2)) <> SIGN(COUNT(*) - COUNT(TypedPerc))";
constexpr auto qryTripDist = OF_DIRECTION("TIATripDist");
constexpr auto qryTripAssn = OF_DIRECTION("TIATripAssn");
constexpr auto qryDeleteTIATripAssn = "DELETE FROM TIATripAssn" OF_DEV;
constexpr auto qryGetTripDist = "SELECT d.RecID, TripPerc FROM TIATripDist d JOIN TIARouting r "
                                "USING (RouteID) WHERE d.DevID = :DevID AND r.Inbound = :Inbound "
                                "AND r.Hide = 0 ORDER BY d.RecID";
constexpr auto qryInsertIntoTIATripAssn =
    "INSERT INTO TIATripAssn (TIA_ID, RouteID, OriginID, DrivewayID, DevID, Route, Volume) "
    "SELECT TIA_ID, RouteID, OriginID, DrivewayID, DevID, Route, :Volume FROM TIATripDist "
    "WHERE RecID = :RecID";
constexpr auto qryGetAllRoutesAndAssn = "SELECT r.DevID, RouteID, a.Volume FROM TIARouting r JOIN "
                                        "TIATripAssn a USING (RouteID) WHERE r.TIA_ID = :TIA_ID";

// ---- pass-by trips ----

constexpr auto qryInsPBPct =
    "INSERT INTO TIAPassByDist (TIA_ID, DrivewayID, DevID, NodeID, ApprID, DrivewayDesc, "
    "Direction, FromNodeID, PercInOut, Omit) "
    "VALUES (:TIA_ID, :DrivewayID, :DevID, :NodeID, :ApprID, :Desc, :Dir, :From, :Pct, 0)";
constexpr auto qryUpdatePassByDist =
    "UPDATE TIAPassByDist SET PercInOut = :PercInOut, Omit = :Omit, Typed = 1 WHERE RecID = :RecID";
// Shares stay while no street feeds their driveway, in case it comes back.
constexpr auto qryGetPassByDist =
    "SELECT *, DrivewayID NOT IN (SELECT DrivewayID FROM TIADriveway" OF_DEV
    " AND Approach IS NOT 'NA') AS Unfed FROM TIAPassByDist" OF_DEV " ORDER BY DrivewayID, ApprID";
constexpr auto qryGetPassByAssn = "SELECT * FROM TIAPassByAssn" OF_DEV " ORDER BY RecID";
constexpr auto qryGetPassingBy = // of all that count
    "SELECT SUM(Volume) AS Volume FROM TIAPassByAssn" OF_TIA
    " AND DevID IN (SELECT DevID FROM TIADev" OF_TIA " AND Include = 1 AND TIAData_PassBy = 1)";
constexpr auto qryDeleteTIAPassByDist = "DELETE FROM TIAPassByDist" OF_DEV;
constexpr auto qryDeleteTIAPassByAssn = "DELETE FROM TIAPassByAssn" OF_DEV;
constexpr auto qryInsertIntoTIAPassByAssn =
    "INSERT INTO TIAPassByAssn (TIA_ID, DrivewayID, DevID, NodeID, ApprID, DrivewayDesc, "
    "Direction, Volume) "
    "SELECT TIA_ID, DrivewayID, DevID, NodeID, ApprID, DrivewayDesc, Direction, :Volume FROM "
    "TIAPassByDist WHERE RecID = :RecID";
constexpr auto qryGetDrivewayData =
    "SELECT DISTINCT DevID, w.NodeID FROM TIADriveway w JOIN TIADev d USING (DevID) "
    "WHERE d.TIA_ID = :TIA_ID AND d.Include = 1 AND d.TIAData_PassBy = 1";

// ---- volumes of the movements; the six columns run from the U-turn to the second right turn ----

constexpr auto qryClearTIAVolume = "DELETE FROM TIAVolume" OF_DEV;
constexpr auto qryClearTIAVols = "DELETE FROM TIAVols" OF_TIA;
constexpr auto qryDeleteFromTIAPassByVolumes = "DELETE FROM TIAPassByVolumes" OF_TIA;
// Most routes back from a driveway rest on the same counts as the way there.
constexpr auto qryGetCountedRoutes =
    "SELECT RouteID, Inbound, VolNodeID FROM TIARouting" OF_DEV
    " AND (Inbound = 1 OR VolNodeID NOT IN (SELECT VolNodeID FROM TIARouting" OF_DEV
    " AND Inbound = 1)) ORDER BY RouteID";
constexpr auto qryInsertIntoTIAVolume =
    "INSERT INTO TIAVolume (TIA_ID, DevID, RouteID, NodeID, ApprID, UTurnInitial, L2Initial, "
    "LeftInitial, ThruInitial, "
    "RightInitial, R2Initial) VALUES (:TIA_ID, :DevID, :RouteID, :NodeID, :ApprID, :U, :L2, :L, "
    ":TH, :R, :R2)";
constexpr auto qryInsertTIAVols =
    "INSERT INTO TIAVols (TIA_ID, DevID, NodeID, ApprID, " TIA_MOVEMENTS ") "
    "VALUES (:TIA_ID, :DevID, :NodeID, :ApprID, :U, :L2, :L, :TH, :R, :R2)";
constexpr auto qryInsertIntoTIAPassByVolume =
    "INSERT INTO TIAPassByVolumes (TIA_ID, DevID, NodeID, ApprID, " TIA_MOVEMENTS ") "
    "VALUES (:TIA_ID, :DevID, :NodeID, :ApprID, :U, :L2, :L, :TH, :R, :R2)";
constexpr auto qryCalcSumVolume =
    "DELETE FROM TIATotalVolume" OF_TIA
    ";INSERT INTO TIATotalVolume (TIA_ID, NodeID, ApprID, " TIA_MOVEMENTS ") "
    "SELECT :TIA_ID, NodeID, ApprID, SUM(UTurnTIA), SUM(L2TIA), SUM(LeftTIA), SUM(ThruTIA), "
    "SUM(RightTIA), SUM(R2TIA) FROM ("
    "SELECT NodeID, ApprID, " TIA_MOVEMENTS " FROM TIAPassByVolumes "
    "WHERE DevID IN (SELECT DevID FROM TIADev" OF_TIA
    " AND Include = 1 AND TIAData_PassBy = 1) UNION ALL "
    "SELECT NodeID, ApprID, " TIA_MOVEMENTS
    " FROM TIAVols WHERE DevID IN (SELECT DevID FROM TIADev" OF_TIA " AND Include = 1)"
    ") GROUP BY NodeID, ApprID";
// Both give node, approach and the six volumes; the second for each development, with its name.
constexpr auto qryGetTIAVolume = "SELECT NodeID, ApprID, UTurnVol, L2Vol, LeftVol, ThruVol, "
                                 "RightVol, R2Vol FROM vw_TIAVolume" OF_TIA;
constexpr auto vwCheckVolume =
    "SELECT NodeID, ApprID, UTurnInitial, L2Initial, LeftInitial, ThruInitial, RightInitial, "
    "R2Initial, Name FROM vw_CheckVolume JOIN TIADev USING (DevID) ORDER BY NodeID, DevID, ApprID";

// ---- future scenarios ----

constexpr auto qryInsFutScen = "INSERT INTO TIAFutureScenario (TIA_ID, Year, GrowthRate, Selected) "
                               "VALUES (:TIA_ID, :Year, :Growth, :Selected)";
constexpr auto qryUpdFutScen =
    "UPDATE TIAFutureScenario SET Year = :Year, GrowthRate = :Rate WHERE RecID = :RecID";
constexpr auto qryUpdSelection =
    "UPDATE TIAFutureScenario SET Selected = (Year = :Year AND GrowthRate = :Rate)" OF_TIA;
constexpr auto qryClearSelection = "UPDATE TIAFutureScenario SET Selected = 0" OF_TIA;
constexpr auto qryDelFutureScenarioByRecID = "DELETE FROM TIAFutureScenario WHERE RecID = :RecID";
constexpr auto qryGetFutScen =
    "SELECT * FROM TIAFutureScenario" OF_TIA " AND Selected = 1 ORDER BY RecID";
constexpr auto qryGetNumberOfFutureScenarios =
    "SELECT COUNT(*) FROM TIAFutureScenario" OF_TIA " AND Year = :Year AND GrowthRate = :Rate";
constexpr auto qryGetFutureInfo =
    "SELECT * FROM TIAFutureScenario" OF_TIA " ORDER BY Year, GrowthRate, RecID";

// ---- reports ----

constexpr auto qryDriveway =
    "SELECT DevID, d.Name, w.DrivewayID, w.NodeID, w.DrivewayDesc, w.Approach FROM TIADev d "
    "JOIN TIADriveway w USING (DevID) WHERE d.Include = 1 ORDER BY DevID, w.RecID";
// One row for the way to and the way from each origin of a driveway.
constexpr auto qryViewTrips =
    "SELECT r.DevID, r.DrivewayID, r.OriginID, "
    "IFNULL(MAX(r.Route) FILTER (WHERE r.Inbound), MAX(r.Route)) AS Route, "
    "printf('%.2f', MAX(d.TripPerc) FILTER (WHERE r.Inbound)) AS InDisp, "
    "IFNULL(MAX(a.Volume) FILTER (WHERE r.Inbound), '---') AS VolIn, "
    "printf('%.2f', MAX(d.TripPerc) FILTER (WHERE NOT r.Inbound)) AS OutDisp, "
    "IFNULL(MAX(a.Volume) FILTER (WHERE NOT r.Inbound), '---') AS VolOut "
    "FROM TIARouting r JOIN TIATripDist d USING (RouteID) JOIN TIATripAssn a USING (RouteID) "
    "GROUP BY r.DevID, r.DrivewayID, r.OriginID ORDER BY r.DrivewayID, r.OriginID";
constexpr auto qryPathNode = "SELECT DISTINCT NodeID FROM TIARoutePaths" OF_TIA
                             " AND DevID IN (SELECT DevID FROM TIADev WHERE Include = 1) "
                             "AND NodeID NOT IN (SELECT NodeID FROM TIAOrigin" OF_TIA
                             " UNION SELECT NodeID FROM TIADriveway" OF_TIA ") ORDER BY NodeID";

#undef OF_TIA
#undef OF_DEV
#undef DELETE_OF_ROUTES
#undef DELETE_ROUTES
#undef WITHOUT_PATH
#undef OF_DIRECTION
#undef TIA_MOVEMENTS
