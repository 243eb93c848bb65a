#pragma once
#include "host/FmsInstance.h"
#include "tables/Table.h"

// Every table of the station that travels as a file. Each is made when it is first asked for, and
// never changes.
namespace feyland {

const Table& SectionSetupTable();
const Table& IntersectionSetupTable();
const Table& ControlModeTable();
const Table& CommandSetupTable();
const Table& PatternCycleLengthTable();

const Table& DetectorGroupTable();
const Table& VolOccPeriodTable();
const Table& SensorDataTable();

const Table& SsmSetupTable();
const Table& AdaptiveEnableTable();
const Table& AllocAdjustTable();
const Table& TravelTable();
const Table& DetectorsTable();
const Table& IntSmoothingTable();

const Table& ScheduleSetupTable();
const Table& DayPlanSetupTable();
const Table& ActionTable();
const Table& TimebaseSsmActionsTable();
const Table& DstParametersTable();
const Table& DateTimeTable();

const Table& RetryTimesTable();
const Table& PortParmsTable();
const Table& SyncBackupRunTable();
const Table& GeneralParmsTable();
const Table& LoadDatabaseTable();

// Written, never read.
const Table& ControlModeStatusTable();
const Table& SmoothedGreenUtilizationTable();
const Table& PlanFlioTable();
const Table& PlanFiloTable();
const Table& IntersectionsTable();
const Table& TbcStatusTable();

constexpr const char* kLevelsToOutputRoot = "levelsToOutput"; // of files that no Table describes

const Table* TableOfRoot(std::string_view root); // of a posted file; null: none
bool IsRootOfTableFile(std::string_view root);   // of any file that the station writes

#define DATUM(member) (Datum{STATION_PLACE(member), sizeof std::declval<StationState&>().member})
#define DB(member) DATUM(database.member)
#define WORK(member) DATUM(work.member)
#define FIGURE(Figures, member) (Datum{offsetof(Figures, member), sizeof(Figures::member)})

inline Group Spacer() { // a gap for whoever displays the file
    return {.name = "spacer1", .elements = {elements::Label("spacera1", nullptr, "")}};
}

} // namespace feyland
