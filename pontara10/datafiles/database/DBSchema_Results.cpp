// The measures of effectiveness (MOE) of optimisation runs. MOENetInfo counts cycles in tenths of a
// second and delays in vehicle-seconds; the two summaries hold seconds and vehicle-hours.
#include "DBSchema.h"

namespace {

constexpr const char* kMeasures = R"sql(
  CAST(ROUND(SUM(recPI) / 3600) AS bigint) AS RecPI,
  ROUND(SUM(BlockDelays) / 3600) AS QueueDelay,
  ROUND(SUM(BlockDelays + delayPerc) / 3600) AS TotalDelay,
  ROUND(SUM(BlockDelays + delayPerc) / SUM(unVolume)) AS DelayPerVeh,
  SUM(MOEStops) AS TotalStops,
  ROUND(CAST(SUM(MOEStops) AS REAL) / SUM(unVolume), 2) AS StopsPerVeh,
  ROUND(SUM(fuel)) AS Fuel,
  ROUND(SUM(unservedVehs)) AS UnservedVehicles,
  ROUND(SUM(yellowCutoff)) AS DilemmaVehicles,
  CAST(ROUND(SUM(yellowCutoff) / (SUM(unVolume) / 100.0)) AS integer) || '%' AS PctDilemmaVehicles,
  ROUND(SUM(dist) / SUM(travelTime) * 3600) AS AverageSpd,
  ROUND(SUM(CO)) AS CO, ROUND(SUM(NOX)) AS NOx, ROUND(SUM(VOC)) AS VOC
)sql";

struct SummaryView {
    const char *name, *labels, *groupsAfterCycle;
};
constexpr SummaryView kSummaryViews[] = {
    {"vw_MOERaw", "", ""},
    {"vw_MOESummary", "'' AS Node, '' AS Approach, '' AS LaneGroup,", ""},
    {"vw_MOESummaryDirection", "NodeID AS Node, DirectionName AS Approach, '' AS LaneGroup,",
     ", NodeID, DirectionName"},
    {"vw_MOESummaryMovement",
     "NodeID AS Node, DirectionName AS Approach, MovementName AS LaneGroup,",
     ", NodeID, DirectionName, MovementName"},
    {"vw_MOESummaryNode", "NodeID AS Node, '' AS Approach, '' AS LaneGroup,", ", NodeID"},
    {"vw_MOETop", "'' AS Node, '' AS Approach, '' AS Movement,", ""},
};

std::string SummaryTable(const std::string& name, const std::string& weightType) {
    return "CREATE TABLE [" + name + R"sql(] (
  [SummaryID] integer PRIMARY KEY AUTOINCREMENT NOT NULL, [Cycle] integer NOT NULL, [Node] integer NOT NULL,
  [ApproachName] text NOT NULL COLLATE NOCASE, [LaneGroupName] text NOT NULL COLLATE NOCASE, [RecPI] REAL NOT NULL,
  [QueueDelay] REAL NOT NULL, [TotalDelay] REAL NOT NULL, [DelayPerVeh] REAL NOT NULL, [TotalStops] integer NOT NULL,
  [StopsPerVeh] REAL NOT NULL, [Fuel] REAL NOT NULL, [UnservedVehicles] REAL NOT NULL, [DilemmaVehicles] REAL NOT NULL,
  [PctDilemmaVehicles] REAL NOT NULL, [AverageSpd] REAL NOT NULL, [CO] REAL NOT NULL, [NOX] REAL NOT NULL,
  [VOC] REAL NOT NULL, [LGTotalVolume] integer NOT NULL, [ZoneName] text COLLATE NOCASE,
  [Queue50] text NOT NULL COLLATE NOCASE, [Queue50Note] text COLLATE NOCASE, [Queue95] text NOT NULL COLLATE NOCASE,
  [Queue95Note] text COLLATE NOCASE, [ActEffGr] REAL NOT NULL, [TotalSplit] REAL NOT NULL, [TotalDelayVPS] REAL NOT NULL,
  [PlanName] text NOT NULL COLLATE NOCASE, [ProtPhase] text COLLATE NOCASE, [PermPhase] text COLLATE NOCASE,
  [WeightValue] )sql" +
           weightType + R"sql(, [nLanes] integer NOT NULL);
)sql";
}

} // namespace

std::string schema::ResultTables() {
    return R"sql(
CREATE TABLE [MOENetInfo] (
  [RecID] integer PRIMARY KEY AUTOINCREMENT NOT NULL, [NodeID] integer NOT NULL, [Cycle] integer NOT NULL,
  [DirectionName] text NOT NULL COLLATE NOCASE, [MovementName] text NOT NULL COLLATE NOCASE, [unVolume] integer NOT NULL,
  [delayPerc] REAL NOT NULL, [BlockDelays] REAL NOT NULL, [MOEStops] integer NOT NULL, [fuel] REAL NOT NULL,
  [NOX] REAL NOT NULL, [VOC] REAL NOT NULL, [CO] REAL NOT NULL, [yellowCutoff] REAL NOT NULL, [unservedVehs] REAL NOT NULL,
  [travelTime] REAL NOT NULL, [dist] REAL NOT NULL, [recPI] REAL NOT NULL, [LGTotalVolume] integer NOT NULL,
  [ZoneName] text COLLATE NOCASE, [Queue50] text NOT NULL COLLATE NOCASE, [Queue95] text NOT NULL COLLATE NOCASE,
  [Queue50Note] text COLLATE NOCASE, [Queue95Note] text COLLATE NOCASE, [ActEffGr] REAL NOT NULL, [TotalSplit] REAL NOT NULL,
  [TotalDelayVPS] REAL NOT NULL, [PlanName] text NOT NULL COLLATE NOCASE, [ProtPhase] text COLLATE NOCASE,
  [PermPhase] text COLLATE NOCASE, [WeightValue] REAL, [nLanes] integer NOT NULL);
)sql" + SummaryTable("MOESummary", "REAL") +
           SummaryTable("RawMOESummary", "text COLLATE NOCASE");
}

std::string schema::ResultViews() {
    std::string script;
    for (const SummaryView& view : kSummaryViews)
        script += std::string("CREATE VIEW ") + view.name + " AS SELECT m.Cycle / 10 AS Cycle, " +
                  view.labels + kMeasures + "FROM MOENetInfo m GROUP BY m.Cycle" +
                  view.groupsAfterCycle + ";\n";
    return script + "CREATE VIEW vw_Test AS SELECT * FROM vw_MOESummary UNION SELECT * FROM "
                    "vw_MOESummaryNode "
                    "UNION SELECT * FROM vw_MOESummaryDirection UNION SELECT * FROM "
                    "vw_MOESummaryMovement;\n";
}
