#include "DataExchange.h"
#include "ClockTimes.h"
#include "PonCombinedFileUnit.h"
#include "PonErrorCheck.h"
#include "PonLayoutFileUnit.h"
#include "PonNetworkSUnit.h"
#include "PonTimingFileUnit.h"
#include "PonVolumeFileUnit.h"

namespace {

constexpr int kMethodBits = 15, kSetPHF = 16;
using DayText = ShortText<8>;

int Written(TSmartTextFile& file, const std::filesystem::path& path, sGroupBy groups = {}) {
    return file.WriteData(path, 0, groups) ? file.recsDone : 0;
}

int DayOf(double date) { // -1 for none
    return date >= 0 && date < 3e6 ? static_cast<int>(date) : -1;
}

constexpr std::string_view kDayLetters = "SMTWHFA", // from Sunday on
    kDayNames[] = {"SUNDAY", "MONDAY", "TUESDAY", "WEDNESDAY", "THURSDAY", "FRIDAY", "SATURDAY"};

sDayWeek DaysOfWeek(const std::string& stored) {
    sDayWeek days;
    for (const char letter : DayLetters(stored).value_or(""))
        days += static_cast<eDayWeek>(kDayLetters.find(letter));
    return days == sDayWeek{Sun, Mon, Tue, Wed, Thu, Fri, Sat} ? sDayWeek{} : days;
}

// The day that a word names or abbreviates; of two capitals, "SA" and "TH" are letters.
int DayNamed(std::string_view word) {
    if (word.size() < 2 || word == "SA" || word == "TH") return -1;
    const auto found = std::ranges::find_if(kDayNames, [name = UpperCase(word)](auto day) {
        return day.starts_with(name) || name == std::string(day) + "S";
    });
    return found == std::end(kDayNames) ? -1 : static_cast<int>(found - kDayNames);
}

} // namespace

CountReduction StoredReduction(const TCNetwork& net) {
    const int method = net.dataPercentile & kMethodBits;
    return {method <= vm75thPeak ? static_cast<VolumeMethod>(method) : vmAllTimes,
            (net.dataPercentile & kSetPHF) != 0};
}

void StoreReduction(TCNetwork& net, CountReduction reduction) {
    net.dataPercentile = static_cast<int16_t>(reduction.method + (reduction.setPHF ? kSetPHF : 0));
}

std::string StoredDays(const TCNetwork& net) {
    DayText text;
    std::memcpy(&text, net.dataDOW, sizeof text);
    return text;
}

void StoreDays(TCNetwork& net, const std::string& letters) {
    DayText text;
    text = letters;
    std::memcpy(net.dataDOW, &text, sizeof text);
}

std::optional<std::string> DayLetters(std::string_view typed) {
    std::array<bool, 7> chosen{};
    int last = -1;
    bool range = false;
    const auto choose = [&](int day) {
        for (int first = range && last >= 0 ? last : day; first != day; first = (first + 1) % 7)
            chosen[static_cast<std::size_t>(first)] = true;
        chosen[static_cast<std::size_t>(day)] = true;
        last = day;
        range = false;
    };
    while (!typed.empty()) {
        const auto isLetter = [](char c) { return (c | 0x20) >= 'a' && (c | 0x20) <= 'z'; };
        const auto end = std::ranges::find_if_not(typed, isLetter);
        const std::string_view word =
            typed.substr(0, static_cast<std::size_t>(end - typed.begin()));
        if (word.empty()) range = range || typed.front() == '-';
        typed.remove_prefix(std::max<std::size_t>(word.size(), 1));
        if (const int day = DayNamed(word); day >= 0) {
            choose(day);
        } else if (SameText(word, "to")) {
            range = true;
        } else if (!SameText(word, "and")) {
            for (const char letter : UpperCase(word)) {
                const std::size_t found = kDayLetters.find(letter);
                if (found == std::string_view::npos) return std::nullopt;
                // the second one of "MTWTF" and "SMTWTFS"
                const bool again = chosen[found] && (letter == 'T' || letter == 'S');
                choose(again ? (letter == 'T' ? Thu : Sat) : static_cast<int>(found));
            }
        }
    }
    std::string letters;
    for (std::size_t day = 0; day < chosen.size(); ++day)
        if (chosen[day]) letters += kDayLetters[day];
    return letters;
}

DataExchange::DataExchange(TSNetwork& edited, int curI, std::string curZone)
    : net(edited), scope{.curI = curI, .curZone = std::move(curZone)} {}

std::string DataExchange::Refuse(const char* what, const char* why) const {
    net.Host().Log(what, why);
    return "";
}

std::string DataExchange::Outcome(const std::string& action, int done, const char* none,
                                  const char* some) {
    records = done;
    return action + ", " + (done == 0 ? none : std::to_string(done) + some);
}

// ---- volumes ----

TTextFilter DataExchange::CountsToRead() const {
    TTextFilter filter = scope;
    if (net.dataTimeFrom >= 0 || net.dataTimeTo > 0) {
        filter.time1 = std::max<int>(net.dataTimeFrom, 0);
        filter.time2 = net.dataTimeTo > 0 ? net.dataTimeTo : kMinutesPerDay;
        if (filter.time2 < filter.time1) filter.time2 += kMinutesPerDay;
    }
    filter.date1 = DayOf(net.dataDateFrom);
    filter.date2 = DayOf(net.dataDateTo);
    if (filter.date2 < 0) filter.date2 = filter.date1;
    if (filter.date2 >= 0) filter.date1 = std::max(filter.date1, 0);
    filter.dow = DaysOfWeek(StoredDays(net));
    return filter;
}

std::string DataExchange::ReadVolumes(const Path& fileOrMask, TVolumeStyle style,
                                      TErrorCheckBase& messages) {
    TVolumeFile file(net);
    const TTextFilter wanted = CountsToRead();
    file.SetFilter(wanted);
    std::string trouble;
    records = file.ReadFiles(fileOrMask, style, [&](const Path& read, int count) {
        messages.AddLog("Info", 0,
                        "Read Volumes, file:" + FromDisplay(read.string()) + "  " +
                            std::to_string(count) + " Records read.");
        if (!file.Trouble().empty()) messages.AddLog("Error", 0, file.Trouble());
        if (trouble.empty() && !file.Trouble().empty()) trouble = " " + file.Trouble();
    });
    for (const std::string& lines : file.leftOut)
        messages.AddLog("Warning", 0, "Left out, " + lines);

    NetTrans trans(net);
    std::vector<std::string> lost;
    for (TCNode* node : net.Nodes()) {
        if (!node->IsIntersection()) continue;
        if (const auto counts = file.IntCounts.find(node->mNodeId); counts != file.IntCounts.end())
            lost.push_back(counts->second.SetIntData(*node, StoredReduction(net), messages));
        else if (net.IsIntInScope(node->mNodeId, scope.curZone, scope.curI))
            messages.AddLogI("Volumes", 0, node->mNodeId, "Read Volumes, No data.");
    }
    trans.end();
    std::erase(lost, "");
    for (const std::string& each : lost) {
        messages.AddLog("Warning", 0, "Left out, " + each);
        net.Host().Log("Data", "Left out, " + each);
    }
    file.leftOut.insert(file.leftOut.begin(), lost.begin(), lost.end());
    std::string leftOut = trouble;
    if (!file.leftOut.empty()) leftOut += " Left out, " + file.leftOut.front();
    if (const std::size_t more = file.leftOut.size(); more > 1)
        leftOut += " (and " + std::to_string(more - 1) + " more in the log)";
    if (file.IntCounts.empty()) {
        records = 0;
        return "Read Volumes, No Intersections Read." + leftOut;
    }
    const int read = static_cast<int>(file.IntCounts.size()), all = net.CountIntersections();
    hour = net.dataTimeFrom;
    if (read == all) {
        if (hour < 0 && file.end - file.begin <= 60) hour = file.begin;
        lastDay = file.lastDay < 0 && wanted.date1 == wanted.date2 ? wanted.date1 : file.lastDay;
    }
    return "Read Volumes, " + std::to_string(read) + " of " + std::to_string(all) +
           " Intersections Read. " + std::to_string(records) + " Records." + leftOut;
}

TTextFilter DataExchange::HourToWrite() const {
    TTextFilter hour = scope;
    hour.date1 = hour.date2 = DayOf(net.dataDate);
    hour.time1 = hour.time2 = net.dataTime;
    hour.duration = 60;
    return hour;
}

std::optional<int> DataExchange::CountReplacedVolumes(const Path& path) const {
    if (DayOf(net.dataDate) < 0 || net.dataTime < 0) return 0;
    TVolumeFile file(net);
    file.SetFilter(HourToWrite());
    return file.CountReplacedIn(path);
}

std::string DataExchange::WriteVolumes(const Path& path) {
    if (DayOf(net.dataDate) < 0) return Refuse("Write Volumes", "Must specify date, try again.");
    if (net.dataTime < 0) return Refuse("Write Volumes", "Must specify time, try again.");
    TVolumeFile file(net);
    file.SetFilter(HourToWrite());
    return Outcome("Write Volumes", Written(file, path, grpByDuration), "No Intersections Written.",
                   " Intersections' Volumes Written.");
}

// ---- timings ----

TTextFilter DataExchange::PlanInFile() const {
    TTextFilter plan = scope;
    plan.planID = UpperCase(net.dataTiming.str());
    return plan;
}

std::string DataExchange::ReadTimings(const Path& path) {
    TTimingFile file(net);
    file.SetFilter(PlanInFile());
    NetTrans trans(net);
    try {
        file.ReadData(path);
    } catch (const std::exception&) {
        trans.end(); // the plans before the bad record have changed, and must be worked out
        throw;
    }
    trans.end();
    return Outcome("Read Timings", file.recsDone, "No Intersections Read.",
                   " Intersections' Timings Read.");
}

int DataExchange::CountReplacedTimings(const Path& path) const {
    if (net.dataTiming.empty()) return 0;
    TTimingFile file(net);
    file.SetFilter(PlanInFile());
    return file.CountReplacedIn(path);
}

std::string DataExchange::WriteTimings(const Path& path) {
    if (net.dataTiming.empty())
        return Refuse("Write Timing", "Must specify timing plan, try again.");
    if (const std::string trouble = TTimingFile::PlanNameTrouble(path, net.dataTiming.str());
        !trouble.empty())
        return Refuse("Write Timing", trouble.c_str());
    TTimingFile file(net);
    file.SetFilter(PlanInFile());
    return Outcome("Write Timings", Written(file, path), "No Intersections Written.",
                   " Intersections' Timings Written.");
}

// ---- phasings and lanes ----

std::string DataExchange::ReadPhasings(const Path& path) {
    TPhasingFile file(net);
    file.SetRecordNames(scope.curI, scope.curZone);
    NetTrans trans(net);
    file.ReadData(path);
    trans.end();
    return Outcome("Read Phasings", file.recsDone, "No Records Read.", " Records Read.");
}

std::string DataExchange::WritePhasings(const Path& path) {
    TPhasingFile file(net);
    file.SetRecordNames(scope.curI, scope.curZone);
    return Outcome("Write Phasings", Written(file, path), "No Records Written.",
                   " Phasing Records Written.");
}

std::string DataExchange::ReadLanes(const Path& path) {
    const auto staging = std::make_unique<TTempDatTable>();
    TLaneFile file(net, *staging);
    file.SetRecordNames(scope.curI, scope.curZone);
    NetTrans trans(net);
    file.ReadData(path);
    TLaneFile::DoTempDat(net, *staging);
    TCombinedFile::RepairChangedNodes(net);
    trans.end();
    return Outcome("Read Lanes", file.recsDone, "No Records Read.", " Records Read.");
}

std::string DataExchange::WriteLanes(const Path& path) {
    const auto unused = std::make_unique<TTempDatTable>();
    TLaneFile file(net, *unused);
    file.SetRecordNames(scope.curI, scope.curZone);
    return Outcome("Write Lanes", Written(file, path), "No Records Written.",
                   " Lane Records Written.");
}

// ---- layout ----

std::string DataExchange::ReadLayout(const Path& path) {
    return Outcome("Read Layout", TLayoutFile(net).ReadLayout(path), "No Records Read.",
                   " Records Read.");
}

std::string DataExchange::WriteLayout(const Path& path) {
    TLayoutFile file(net);
    file.SetFilter(scope);
    return Outcome("Write Layout", Written(file, path), "No Records Written.",
                   " Layout Records Written.");
}
