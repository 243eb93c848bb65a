#include "PonOptDM.h"
#include "CodePageText.h"
#include "Dates.h"
#include "PonApproachIds.h"
#include "Prompts.h"
#include "RegionalFormats.h"
#include <charconv>

namespace {

constexpr const char* kInsertMeasures =
    "INSERT INTO MOENetInfo (NodeID, Cycle, DirectionName, MovementName, unVolume, delayPerc, "
    "BlockDelays, MOEStops, "
    "fuel, NOX, VOC, CO, yellowCutoff, unservedVehs, travelTime, dist, recPI, "
    "LGTotalVolume, ZoneName, Queue50, Queue95, Queue50Note, Queue95Note, "
    "ActEffGr, TotalSplit, TotalDelayVPS, PlanName, ProtPhase, PermPhase, WeightValue, nLanes) "
    "VALUES (?, ?, ?, ?, ?, ?, ?, ?, ?, ?, ?, ?, ?, ?, ?, ?, ?, ?, ?, ?, ?, ?, ?, ?, ?, ?, ?, ?, "
    "?, ?, ?)";

// ?1 is the length of a mile or a kilometre. A cycle without traffic has no figures a vehicle: they
// are 0.
constexpr const char* kRebuild = R"sql(
INSERT INTO MOESummary
SELECT NULL, a.Cycle / 10, NodeID, DirectionName, MovementName, recPI / 3600.0, BlockDelays / 3600.0,
  (BlockDelays + delayPerc) / 3600.0, IFNULL((BlockDelays + delayPerc) / V, 0), MOEStops, IFNULL(MOEStops / V, 0),
  fuel, unservedVehs, yellowCutoff, IFNULL(yellowCutoff / V * 100.0, 0), IFNULL(dist / T / ?1 * 3600.0, 0), CO, NOX, VOC,
  LGTotalVolume, ZoneName, Queue50, Queue50Note, Queue95, Queue95Note, ActEffGr, TotalSplit, TotalDelayVPS, PlanName,
  ProtPhase, PermPhase, WeightValue, nLanes
FROM MOENetInfo a JOIN (SELECT Cycle, TOTAL(unVolume) AS V, TOTAL(travelTime) AS T FROM MOENetInfo GROUP BY Cycle) USING (Cycle)
ORDER BY a.Cycle, RecID)sql";

// The columns of RawMOESummary behind its key: whole number, real number, text.
constexpr std::string_view kRawKinds = "iittrrrrirrrrrrrrritttttrrrtttti";
static_assert(kRawKinds.size() == 32);

std::string RawParameter(size_t item) {
    return ":item" + std::to_string(item);
}

std::string InsertRaw() {
    std::string statement = "INSERT INTO RawMOESummary VALUES (NULL";
    for (size_t item = 0; item < kRawKinds.size(); ++item) statement += ", " + RawParameter(item);
    return statement + ")";
}

SqlValue NullIfBlank(const std::string& text) {
    return Trim(text).empty() ? SqlValue() : text;
}

// Items end at a comma or a blank, except inside double quotes; there a doubled quote stands for
// one.
std::vector<std::string> SplitCommaText(std::string_view text) {
    std::vector<std::string> items;
    size_t at = 0;
    const auto skipBlanks = [&] { at = std::min(text.find_first_not_of(" \t", at), text.size()); };
    for (skipBlanks(); at < text.size(); skipBlanks()) {
        std::string& item = items.emplace_back();
        if (text[at] == '"') {
            for (++at; at < text.size(); item += text[at++])
                if (text[at] == '"' && (++at == text.size() || text[at] != '"')) break;
        } else {
            while (at < text.size() && text[at] != ',' && text[at] != ' ' && text[at] != '\t')
                item += text[at++];
        }
        skipBlanks();
        if (at < text.size() && text[at] == ',') ++at;
    }
    return items;
}

template <typename Number> SqlValue NumberIn(const std::string& item) {
    Number number{};
    const auto [end, problem] = std::from_chars(item.data(), item.data() + item.size(), number);
    if (problem != std::errc() || end != item.data() + item.size())
        throw SqlError("\"" + item + "\" is not a number.");
    return number;
}

SqlValue RawValue(char kind, const std::string& item) {
    switch (kind) {
    case 'i': return NumberIn<int64_t>(item);
    case 'r': return NumberIn<double>(item);
    default: return item;
    }
}

std::string LongTime(TDateTime when) {
    const DateFields time = DecodeDateTime(when);
    const RegionalFormats& region = Regional();
    return std::to_string((time.hour + 11) % 12 + 1) + region.timeSeparator +
           FormatDateTime("nn", when) + region.timeSeparator + FormatDateTime("ss", when) + " " +
           (time.hour < 12 ? region.amText : region.pmText);
}

} // namespace

TdmOpt::TdmOpt(TdmMain& database, TCalcNetwork& network)
    : main(database), net(network), insertMeasures(main.conSqlite.Prepare(kInsertMeasures)),
      insertRaw(main.conSqlite.Prepare(InsertRaw())) {}

void TdmOpt::SetTimeStamp() {
    const TDateTime now = Now();
    Run().RunDate = DateToDisplayText(false, now);
    Run().RunTime = LongTime(now);
}

void TdmOpt::ReportFailedInsert(const std::string& message) {
    if (!std::exchange(failedInsertReported, true)) Prompts().Message({message, mtError});
}

// ---- an optimisation ----

void TdmOpt::Clear() {
    for (const OptTable table :
         {OptTable::MOENetInfo, OptTable::MOESummary, OptTable::RawMOESummary})
        main.TruncateSqliteTable(table);
    failedInsertReported = false;
}

void TdmOpt::MOENetInfo(const Place& place, const TOptMOEData& moeInfo, const TNonMOEData& Extra) {
    const std::string planName =
        Trim(Plan).empty() ? "" : Plan + "-" + std::to_string(place.cycle / 10);
    try {
        insertMeasures
            .Bind(place.node, place.cycle, kApproachNames[place.approach], place.movement,
                  moeInfo.unVolume, moeInfo.delayPerc, moeInfo.Blockdelays, moeInfo.mMOEStops,
                  moeInfo.fuel, moeInfo.NOX, moeInfo.VOC, moeInfo.CO, moeInfo.yellowCutoff,
                  moeInfo.unservedVehs, moeInfo.travelTime, moeInfo.dist, moeInfo.MOEDelayScore(),
                  Extra.LGTotalVolume, NullIfBlank(Trim(Extra.ZoneName)), Extra.Queue50,
                  Extra.Queue95, NullIfBlank(Extra.Queue50Note), NullIfBlank(Extra.Queue95Note),
                  Extra.ActEffGr, Extra.TotalSplit, Extra.TotalDelayVPS, planName,
                  NullIfBlank(Extra.ProtPhase), NullIfBlank(Extra.PermPhase), Extra.WeightValue,
                  Extra.nLanes)
            .Run();
    } catch (const SqlError& error) {
        ReportFailedInsert(std::string("Database error.\r\r") + error.what());
    }
}

void TdmOpt::RebuildMOE() {
    constexpr int kDecimetresPerKilometre = 10000, kFeetPerMile = 5280;
    main.TruncateSqliteTable(OptTable::MOESummary);
    Database().Run(kRebuild, UseMetric() ? kDecimetresPerKilometre : kFeetPerMile);
}

// ---- collected runs ----

void TdmOpt::ResetRawSummary() {
    main.TruncateSqliteTable(OptTable::RawMOESummary);
    failedInsertReported = false;
}

void TdmOpt::RawMOENetInfo(const std::string& RawData) {
    try {
        const std::vector<std::string> items = SplitCommaText(RawData);
        if (items.size() < kRawKinds.size()) throw SqlError("The record is incomplete.");
        insertRaw.Reset();
        for (size_t i = 0; i < kRawKinds.size(); ++i)
            insertRaw.BindName(RawParameter(i), RawValue(kRawKinds[i], items[i]));
        insertRaw.Run();
    } catch (const SqlError& error) {
        ReportFailedInsert(std::string("Unable to insert record.\r\r") + error.what());
    }
}
