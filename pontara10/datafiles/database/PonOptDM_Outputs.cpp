// The files that the results of an optimisation are written to.
#include "CodePageText.h"
#include "PonGrapHelpUnit.h"
#include "PonOptDM.h"
#include "PonTimingFileUnit.h"
#include "Prompts.h"
#include "SafeFileWriter.h"
#include "SpreadsheetCells.h"

namespace fs = std::filesystem;

namespace {

using enum TdmOpt::UnitCaption;
constexpr int kText = -1;

struct Column {
    const char* name;
    const char* caption;
    int decimals = 0;                // at most
    TdmOpt::UnitCaption unit = None; // takes the caption's place
};
using Columns = std::vector<Column>;

constexpr Column kCycle{"Cycle", "Cycle"}, kNode{"Node", "Node"},
    kApproach{"ApproachName", "Approach", kText}, kLaneGroup{"LaneGroupName", "Lane Group", kText},
    kIndex{"RecPI", "Rec PI", 2}, kQueueDelay{"QueueDelay", "Queue Delay (hr)", 2},
    kTotalDelay{"TotalDelay", "Total Delay (hr)", 2}, kStops{"TotalStops", "Total Stops"},
    kFuel{"Fuel", "Fuel", 1, Fuel}, kUnserved{"UnservedVehicles", "Unserved Vehicles", 2},
    kDilemma{"DilemmaVehicles", "Dilemma Vehicles", 2},
    kDilemmaShare{"PctDilemmaVehicles", "Pct Dilemma Vehicles", 6}, kCO{"CO", "CO", 2, CO},
    kNOX{"NOX", "NOX", 2, NOX}, kVOC{"VOC", "VOC", 2, VOC}, kVolume{"LGTotalVolume", "LG Tot Vol"},
    kZone{"ZoneName", "Zone", kText}, kPlan{"PlanName", "Plan", kText},
    kProtected{"ProtPhase", "Prot Phase", kText}, kPermitted{"PermPhase", "Perm Phase", kText},
    kNote50{"Queue50Note", "Queue 50 Note", kText}, kNote95{"Queue95Note", "Queue 95 Note", kText},
    kDelay{"TotalDelayVPS", "Total Delay (s)", 1};

constexpr Column WithDecimals(Column column, int decimals) {
    column.decimals = decimals;
    return column;
}

// clang-format off
const Columns kDetail{
    kCycle, kNode, kApproach, kLaneGroup, kIndex, kQueueDelay, kTotalDelay, kStops, kFuel, kUnserved, kDilemma,
    WithDecimals(kDilemmaShare, 4), kCO, kNOX, kVOC, kVolume, kZone, kPlan, kProtected, kPermitted,
    {"WeightValue", "Weight", 2}, kNote50, kNote95};
const Columns kRawDetail{
    {"SummaryID", "SummaryID"}, kCycle, kNode, kApproach, kLaneGroup, kIndex, kQueueDelay, kTotalDelay,
    {"DelayPerVeh", "Delay Per Veh (s)", 2}, kStops, {"StopsPerVeh", "Stops Per Veh", 6}, kFuel, kUnserved, kDilemma,
    kDilemmaShare, {"AverageSpd", "", 2, AverageSpeed}, kCO, kNOX, kVOC, kVolume, kZone,
    {"Queue50", "", kText, Queue50}, kNote50, {"Queue95", "", kText, Queue95}, kNote95,
    {"ActEffGr", "Act Eff Gr (s)", 2}, {"TotalSplit", "Total Split (s)", 2}, kDelay, kPlan, kProtected, kPermitted,
    {"WeightValue", "WeightValue", kText}, {"nLanes", "Lanes"}};
const Columns kSums{
    kIndex, kQueueDelay, WithDecimals(kTotalDelay, 1), kStops, kFuel, kUnserved, kDilemma, kDilemmaShare, kCO, kNOX, kVOC,
    {"LGTotalVolume", "LG Total Volume"}};
// clang-format on

// The columns of a file. With groups, these come first and the others are summed.
struct Layout {
    Columns groups, values;

    Layout(SummaryKind kind, bool raw) {
        if (kind == SummaryKind::Detail) {
            values = raw ? kRawDetail : kDetail;
            return;
        }
        groups = kind == SummaryKind::ByCycle ? Columns{kCycle} : Columns{kCycle, kNode};
        values = kind == SummaryKind::Delay ? Columns{kDelay} : kSums;
        if (kind == SummaryKind::ByCycleNode && !raw) values.back().caption = "LGTotalVolume";
        if (kind == SummaryKind::ByCycle && raw)
            for (Column& column : values) column.unit = None;
    }

    Columns All() const {
        Columns all = groups;
        all.insert(all.end(), values.begin(), values.end());
        return all;
    }

    std::string Query(OptTable table) const {
        const std::string from = std::string(" FROM ") + TableName(table);
        if (groups.empty()) return "SELECT *" + from + " ORDER BY SummaryID";
        std::string keys, sums;
        for (const Column& column : groups)
            keys += std::string(keys.empty() ? "" : ", ") + column.name;
        for (const Column& column : values)
            sums += std::string(", TOTAL(") + column.name + ") AS " + column.name;
        return "SELECT " + keys + sums + from + " GROUP BY " + keys + " ORDER BY " + keys;
    }
};

std::string ValueText(const SqlRow& row, const Column& column) {
    const std::string_view name = column.name;
    if (column.decimals == kText || row.IsNull(name)) return QuotedIfItHolds(row.Text(name));
    const double scale = std::pow(10, column.decimals);
    std::string text = FloatToStrFixed(column.decimals, std::round(row.Real(name) * scale) / scale +
                                                            0.0); // never "-0"
    if (column.decimals == 0) return text;
    text.erase(text.find_last_not_of('0') + 1);
    if (text.back() == '.') text.pop_back();
    return text;
}

constexpr std::string_view kRun = "RunDate,RunTime";

// Of those that are written here; other results may have come into the same file.
std::string LastHeaderOf(const fs::path& file) {
    const std::string content = ReadWholeFile(file);
    const std::size_t end = content.rfind("," + std::string(kRun));
    if (end == std::string::npos) return "";
    const std::size_t begin = content.find_last_of("\r\n", end) + 1;
    return content.substr(begin, end + 1 + kRun.size() - begin);
}

fs::path AskForFile(const std::string& caption, const fs::path& proposed,
                    const fs::path& unchanged) {
    FilePrompt prompt{.caption = caption,
                      .folder = proposed.parent_path(),
                      .name = proposed.filename(),
                      .filters = {{"csv", {"*.csv"}}, {"All Files", {"*"}}},
                      .defaultExtension = "csv",
                      .keepsContent = true};
    return Prompts().SaveFile(prompt).value_or(unchanged);
}

} // namespace

// ---- summaries ----

std::string TdmOpt::GetUnitCaption(bool metric, UnitCaption kind) {
    switch (kind) {
    case Fuel: return metric ? "Fuel (l)" : "Fuel (gal)";
    case AverageSpeed: return metric ? "Average Spd (kph)" : "Average Spd (mph)";
    case Queue50: return metric ? "Queue 50 (m)" : "Queue 50 (ft)";
    case Queue95: return metric ? "Queue 95 (m)" : "Queue 95 (ft)";
    case CO: return metric ? "CO (g/l)" : "CO (g/gal)";
    case NOX: return metric ? "NOX (g/l)" : "NOX (g/gal)";
    case VOC: return metric ? "VOC (g/l)" : "VOC (g/gal)";
    case None: break;
    }
    return "";
}

bool TdmOpt::WriteSummaryOf(OptTable table, const fs::path& file) {
    const auto failed = [](const std::string& message) {
        Prompts().Message({message, mtCustom});
        return false;
    };
    const Layout layout(FilePrefixID, table == OptTable::RawMOESummary);
    const Columns columns = layout.All();
    std::error_code ignored;
    const bool isNew = !fs::exists(file, ignored);
    const std::string lastHeader = LastHeaderOf(file);
    TTextFile output;
    if (!output.OpenAppend(file))
        return failed(output.Trouble().empty() ? "File in use.  Close file and re-try."
                                               : output.Trouble());
    std::string header;
    for (const Column& column : columns)
        header +=
            (column.unit == None ? column.caption : GetUnitCaption(UseMetric(), column.unit)) + ",";
    header += kRun;
    if (isNew || (!lastHeader.empty() && lastHeader != header)) output.WriteString(header);
    try {
        for (SqlStatement rows = Database().Prepare(layout.Query(table)); rows.Next();) {
            const SqlRow row = rows.Row();
            std::string line;
            for (const Column& column : columns) line += ValueText(row, column) + ",";
            output.WriteString(line + Run().RunDate + "," + Run().RunTime);
        }
    } catch (const SqlError& error) { return failed(error.what()); }
    return output.Close() || failed("Could not write to " + FromDisplay(file.string()) + ".");
}

// ---- names ----

std::string TdmOpt::GetFilePrefix() const {
    constexpr const char* kPrefixes[] = {"MOE", "CYC", "INT", "DLY"};
    return kPrefixes[static_cast<int>(FilePrefixID)];
}

fs::path TdmOpt::GetFilename(const fs::path& DestFile, const std::string& Prefix) const {
    const auto isBlank = [](const fs::path& part) { return Trim(part.string()).empty(); };
    const fs::path folder = isBlank(DestFile.parent_path()) ? net.NetworkFileName.parent_path()
                                                            : DestFile.parent_path();
    const std::string name = isBlank(DestFile.filename())
                                 ? net.NetworkFileName.stem().string() + ".csv"
                                 : DestFile.filename().string();
    return folder / WithDefaultExtension(Prefix + " " + name, "csv");
}

fs::path TdmOpt::WithFilePrefix(const fs::path& file) const {
    constexpr size_t kPrefixAndBlank = 4;
    std::string name = file.filename().string();
    for (const char* prefix : {"MOE ", "CYC ", "INT ", "DLY "})
        if (name.starts_with(prefix)) {
            name.erase(0, kPrefixAndBlank);
            break;
        }
    return GetFilename(file.parent_path() / name, GetFilePrefix());
}

fs::path TdmOpt::GetTimingFile(const fs::path& DestFile) const {
    return AskForFile("Save Timing File ...", GetFilename(DestFile, "Timing"), DestFile);
}

fs::path TdmOpt::GetMOEFile(const fs::path& DestFile) const {
    return AskForFile("Browse MOE File ...", GetFilename(DestFile, "MOE"), DestFile);
}

bool AskDeleteExisting(const fs::path& file, const std::string& kind) {
    std::error_code problem;
    if (!fs::is_regular_file(file, problem)) return true;
    const int answer = Prompts().Message({.text = "Delete existing " + kind + " file?",
                                          .type = mtWarning,
                                          .buttons = mbYes | mbNo | mbCancel,
                                          .defaultResult = mrNo}); // which keeps what it holds
    if (answer != mrYes) return answer == mrNo;
    if (fs::remove(file, problem)) return true;
    Prompts().Message({"File in use.  Close file and re-try.", mtCustom});
    return false;
}

// ---- timings ----

void TdmOpt::CreateTimingFile(const std::string& zone) {
    mZone = zone;
    timingFileFailed = false;
}

void TdmOpt::SetTimingFilter() {
    timingPlanId = UpperCase(Plan + "-" + std::to_string(Cycle / 10));
}

void TdmOpt::WriteTimingData() {
    if (!mZone) return;
    TTextFilter filt;
    filt.curZone = *mZone;
    filt.planID = timingPlanId;
    TTimingFile tf(net, Run());
    tf.SetFilter(filt);
    if (!tf.WriteData(TimingFile)) timingFileFailed = true;
}
