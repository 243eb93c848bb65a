#include "tables/TableFiles.h"
#include "tables/Tables.h"
#include "XmlReader.h"

namespace feyland {
namespace {

enum Posting { kOnlyWritten, kPosted };

// The first prefix that a request's name begins with selects the table.
constexpr struct {
    std::string_view prefix;
    const Table& (*table)();
    Posting posting = kPosted;
} kRequests[] = {
    {"belAdapt", PlanFiloTable, kOnlyWritten},
    {"smooth", SmoothedGreenUtilizationTable, kOnlyWritten},
    {"plan", PlanFlioTable, kOnlyWritten},
    {"intersections", IntersectionsTable, kOnlyWritten},
    {"tbcStatus", TbcStatusTable, kOnlyWritten},
    {"schedule", ScheduleSetupTable},
    {"ssmAction", ActionTable},
    {"dayPlan", DayPlanSetupTable},
    {"intersectionSetup", IntersectionSetupTable},
    {"controlMode", ControlModeTable},
    {"timebaseSsmAction", TimebaseSsmActionsTable},
    {"commPort", PortParmsTable},     // "commPortParms"
    {"commSync", SyncBackupRunTable}, // "commSyncAndBackup"
    {"commRetr", RetryTimesTable},    // "commRetryTime"
    {"tbcparam", DstParametersTable}, // "tbcparameters"
    {"intSmoothing", IntSmoothingTable},
    {"detection", DetectorsTable},
    {"travel", TravelTable},
    {"allocAdjust", AllocAdjustTable},
    {"adaptiveEnable", AdaptiveEnableTable},
    {"sectionSetup.xml", SectionSetupTable},
    {"ssmSetup", SsmSetupTable},
    {"commandSetup", CommandSetupTable},
    {"patternCycleLength", PatternCycleLengthTable},
    {"sensorData", SensorDataTable},
    {"ssmVolOcc", VolOccPeriodTable},
    {"detectorGroupCon", DetectorGroupTable}, // "detectorGroupConfig"
    {"commGeneralParms", GeneralParmsTable},
    {"adminLoadDatabas", LoadDatabaseTable}, // "adminLoadDatabase"
    {"datetime", DateTimeTable},
};

} // namespace

const Table* TableOfRoot(std::string_view root) {
    for (const auto& request : kRequests)
        if (request.posting == kPosted && request.table().root == root) return &request.table();
    return nullptr;
}

bool IsRootOfTableFile(std::string_view root) {
    return root == kLevelsToOutputRoot || root == ControlModeStatusTable().root ||
           std::ranges::any_of(kRequests,
                               [&](const auto& request) { return request.table().root == root; });
}

int TableNumberFromName(std::string_view name) {
    const size_t skipped = name.find_first_of("0123456789_");
    return skipped == name.npos ? -1 : LeadingInteger(name.substr(skipped + 1)).value_or(-1);
}

int XMP_WriteTable(Station& station, std::string_view name, const std::filesystem::path& file) {
    for (const auto& request : kRequests) {
        if (!name.starts_with(request.prefix)) continue;
        const Table& table = request.table();
        const int number = TableNumberFromName(name);
        if (table.requested != kNoIndex && !table.records[table.requested].Holds(number)) return 0;
        return WriteTableFile(station, table, number, file) ? 0 : 1;
    }
    return 1;
}

} // namespace feyland
