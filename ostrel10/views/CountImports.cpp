#include "CountImports.h"
#include "ClockTimes.h"
#include "CountedTimes.h"
#include "PonApproachIds.h"
#include "PonBufferedFile.h"
#include "Prompts.h"
#include "SafeFileWriter.h"
#include "SpreadsheetCells.h"
#include "StoredText.h"
#include "StudyCombinedFile.h"
#include "TextFields.h"
#include "VolumeTimeDlg.h"
#include <set>
#include <span>

namespace ostrel {

namespace fs = std::filesystem;

namespace {

using Fields = std::vector<std::string>;
constexpr const char* kMalformed = "Layout data malformed, aborting import.";
// as kDirectionBits
constexpr const char* kSides[kDirectionCount] = {"N", "S", "E", "W", "NE", "NW", "SE", "SW"};

void Tell(const std::string& text) {
    Prompts().Message({text, mtWarning});
}

Fields LinesOf(const fs::path& file) {
    Fields lines;
    for (const QByteArray& line : QByteArray::fromStdString(InCodePage(ReadWholeFile(file)))
                                      .replace("\r\n", "\n")
                                      .split('\n'))
        lines.push_back(line.toStdString());
    if (lines.back().empty()) lines.pop_back();
    return lines;
}

// The changes of one import. The document answers them at its end, if there were any.
class Import {
public:
    explicit Import(COstrelDoc& document) : document(document) {
        document.SetUpdatesSuspended(true);
        GetUndoManager().BeginGroup();
    }
    ~Import() noexcept(false) {
        GetUndoManager().EndGroup();
        document.SetUpdatesSuspended(false);
        if (std::uncaught_exceptions()) return;
        if (created)
            document.SetCurrentIntersection(nullptr, document.GetStudy()->intersections.GetAt(0));
        if (created || changed) document.OnModelChanged();
    }
    Import(const Import&) = delete;
    Import& operator=(const Import&) = delete;

    bool changed = false, created = false;

private:
    COstrelDoc& document;
};

// ---- counts ----

struct Movement {
    int32_t direction, turn;
};

std::optional<Movement> MovementTitled(const std::string& title) { // "NBL" to "SWBR", or "SWR"
    const std::size_t turn = title.empty() ? title.npos : std::string("LTR").find(title.back());
    if (turn == title.npos) return std::nullopt;
    const std::string side = title.substr(0, title.size() - 1);
    for (const Direction& direction : kDirections)
        if (side == direction.name || side == direction.boundText)
            return Movement{direction.bit, kMovements[turn]};
    return std::nullopt;
}

std::optional<Time> TimeOfDay(std::string_view text) {
    const auto span = ReadTimeSpan(text);
    return span && span->begin < kMinutesPerDay ? std::optional(Time{span->begin} * 60)
                                                : std::nullopt;
}

enum class Volumes { Normal, Weekend };

// What was counted at each time of day, on average of the days that it was counted on.
// Questionable counts replace none of the study's, and neither does a movement whose cells are
// empty in a whole hour of the clock: somebody else may have counted it.
class AverageDay {
public:
    void Add(int day, Time begin, Movement movement, int64_t vehicles, CountQuality quality,
             bool isFilled = true) {
        if (quality >= cqBad) return;
        if (isFilled) countedHours.emplace(begin / kHour, movement.direction, movement.turn);
        Counts& counts = byTime[{begin, movement.direction, movement.turn}][quality];
        counts.vehicles += vehicles;
        ++counts.number;
        counts.days.insert(day);
        mostDays = std::max(mostDays, static_cast<int>(counts.days.size()));
    }
    void StoreIn(Intersection& intersection, Import& step, Volumes kind = Volumes::Normal) const;
    int MostDays() const { return mostDays; }

private:
    struct Counts {
        int64_t vehicles = 0;
        int number = 0; // a day's peak hour may lie across its hours
        std::set<int> days;
    };
    using Key = std::tuple<Time, int32_t, int32_t>; // with direction and turn
    std::set<Key> countedHours;
    std::map<Key, std::array<Counts, cqBad>> byTime;
    int mostDays = 0;
};

void AverageDay::StoreIn(Intersection& intersection, Import& step, Volumes kind) const {
    const bool weekend = kind == Volumes::Weekend;
    // What rounding cuts off an approach's count goes on to its next: four quarters of 10.5 are 42.
    std::map<int32_t, double> cutOff;
    for (const auto& [when, counts] : byTime) {
        const auto [begin, direction, turn] = when;
        Approach* approach = intersection.FindApproach(direction);
        if (!approach || !countedHours.contains({begin / kHour, direction, turn})) continue;
        const bool questionable = counts[cqGood].number == 0 && counts[cqQuestionable].number > 0;
        const Counts& taken = counts[questionable];
        const double mean = static_cast<double>(taken.vehicles) / std::max(taken.number, 1);
        const double exact = cutOff[direction] + std::min(mean, static_cast<double>(kLargestCount));
        const auto average = static_cast<int32_t>(std::floor(exact + 0.5));
        cutOff[direction] = exact - average;
        step.changed = true;
        if (average > 0 && !weekend) {
            approach->BeginCounts();
            intersection.DropHourWithoutTime(*approach);
        }
        if (UnitVolume* count = weekend ? approach->FindWeekendVehicleVolume(begin, turn)
                                        : approach->FindVehicleVolume(begin, turn)) {
            if (!questionable) count->volume.SetQuietly(average);
        } else if (average > 0) {
            auto added = std::make_shared<UnitVolume>(begin, begin + kQuarterHour, average, turn);
            added->type.value = kVehicleCount;
            (weekend ? approach->weekendVehicleVolumes : approach->vehicleVolumes)
                .Add(added, false);
        }
    }
}

// A longer count is divided among its quarter hours; two turns to one side are one here.
void AddInterval(AverageDay& day, const CountedTimes::Interval& interval) {
    constexpr std::tuple<int, int, int32_t> kTurns[] = {{LN_LEFT_TURN_2, LN_LEFT_TURN, kLeft},
                                                        {LN_THRU, LN_THRU, kThrough},
                                                        {LN_RIGHT_TURN, LN_RIGHT_TURN_2, kRight}};
    using enum CountedTimes::Interval::Cells;
    const int quarters = interval.duration / ::kQuarterHour;
    const TMovementCounts& counts = interval.counts;
    for (int approach = 1; approach <= 9; ++approach) {
        const auto leg = static_cast<std::size_t>(approach);
        if (interval.uncountedLegs.test(leg)) continue;
        for (const auto& [first, last, turn] : kTurns) {
            int64_t vehicles = 0;
            CountQuality quality = cqNone; // no column has it
            // an hour that the main program has written leaves out volumes of 0
            bool isFilled = interval.isStored && interval.countedLegs.test(leg);
            for (int movement = first; movement <= last; ++movement) {
                const CountQuality own = counts.quality[approach][movement];
                const auto cells = interval.cells[approach][movement];
                if (cells == NoColumn || own == cqNone) continue;
                isFilled = isFilled || cells == Filled;
                vehicles += counts.counts[approach][movement];
                quality = quality == cqNone ? own : std::max(quality, own);
            }
            if (quality == cqNone) continue;
            const Movement movement{DirectionNameToBit(kApproachNames[approach]), turn};
            for (int quarter = 0; quarter < quarters; ++quarter) {
                const Time begin = (Time{interval.time} * 60 + quarter * kQuarterHour) % kDay;
                day.Add(interval.day, begin, movement,
                        vehicles / quarters + (quarter < vehicles % quarters), quality, isFilled);
            }
        }
    }
}

bool IsOfWeekend(int day) { // day 0 was a Saturday
    return day >= 0 && day % 7 < 2;
}

// None: nothing is to be imported.
std::optional<Volumes> AskForKindOfVolumes() {
    switch (Prompts().Message({.text = "These counts are of a weekend. Are they weekend volumes?\n"
                                       "\"No\" puts them in the place of normal ones.",
                               .type = mtConfirmation,
                               .buttons = mbYes | mbNo | mbCancel,
                               .defaultResult = mrCancel})) {
    case mrYes: return Volumes::Weekend;
    case mrNo: return Volumes::Normal;
    default: return std::nullopt;
    }
}

void TellOfImport(std::vector<std::string> lines, int mostDays) {
    constexpr std::size_t kMostLines = 20;
    if (mostDays > 1)
        lines.insert(lines.begin(), "Counts of " + std::to_string(mostDays) +
                                        " days: each time of day has their average.");
    if (lines.empty()) return;
    std::string text;
    for (const std::string& line : std::span(lines).first(std::min(lines.size(), kMostLines)))
        text += (text.empty() ? "" : "\n") + line;
    if (lines.size() > kMostLines)
        text += "\n(and " + std::to_string(lines.size() - kMostLines) + " more)";
    Tell(text);
}

void ReadVolFile(AverageDay& day, int number, LeftOutLines& leftOut, const fs::path& file) {
    const Fields lines = LinesOf(file);
    if (lines.size() < 5) return Tell("VOL file contains no data.");
    std::vector<Movement> movements;
    for (const std::string& title : SplitFields(lines[4], " ")) {
        if (const auto movement = MovementTitled(title))
            movements.push_back(*movement);
        else if (title != "TIME")
            return Tell("Bad approach string, unable to continue importing vols.");
    }
    struct Cell {
        Time begin;
        Movement movement;
        Count count;
    };
    std::vector<Cell> cells;
    std::set<int32_t> withVehicles; // directions; the others were somebody else's
    for (std::size_t line = 6; line < lines.size(); ++line) {
        const Fields fields = SplitFields(lines[line], " ");
        if (fields.empty()) continue;
        const auto time = TimeOfDay(fields.front());
        if (!time || *time % kQuarterHour != 0) {
            Tell("Non 15-minute volume, unable to import.");
            break;
        }
        for (std::size_t i = 0; i < std::min(movements.size(), fields.size() - 1); ++i) {
            const Count count = ReadCountWithMark(CountInCell(fields[i + 1], ' '));
            if (count.quality == cqNone)
                leftOut.Add(static_cast<int>(line) + 1, "\"" + fields[i + 1] + "\" is no count");
            if (count.vehicles > 0) withVehicles.insert(movements[i].direction);
            cells.push_back({*time, movements[i], count});
        }
    }
    for (const auto& [begin, movement, count] : cells)
        if (withVehicles.contains(movement.direction))
            day.Add(number, begin, movement, count.vehicles, count.quality);
}

// ---- the layout ----

PropertyBase* LayoutColumn(Intersection& intersection, const std::string& title) {
    SiteInfo& site = intersection.siteInfo;
    const std::pair<const char*, PropertyBase*> own[] = {{"INTID", &intersection.id},
                                                         {"INTNAME", &intersection.nameProperty},
                                                         {"TYPE", &intersection.type},
                                                         {"X", &site.x},
                                                         {"Y", &site.y},
                                                         {"Z", &site.z}};
    for (const auto& [name, property] : own)
        if (title == name) return property;
    IntProperty* const neighbours[] = {&site.nid,  &site.sid,  &site.eid,  &site.wid,
                                       &site.neid, &site.nwid, &site.seid, &site.swid};
    for (int side = 0; side < kDirectionCount; ++side) {
        if (title == std::string(kSides[side]) + "ID") return neighbours[side];
        if (title == std::string(kSides[side]) + "NAME")
            return &intersection.FindApproach(kDirectionBits[side])->nameProperty;
    }
    return nullptr;
}

std::shared_ptr<Intersection> NewIntersection() {
    auto intersection = std::make_shared<Intersection>();
    intersection->CreateDefaultApproaches();
    return intersection;
}

std::vector<fs::path> AskForFiles(const COstrelDoc& document, const char* caption,
                                  const char* description, const char* pattern,
                                  bool several = false) {
    FilePrompt prompt{.caption = caption,
                      .folder = document.GetFolder(),
                      .name = {},
                      .filters = {{description, {pattern}}, {"All Files (*.*)", {"*"}}},
                      .defaultExtension = {},
                      .several = several};
    return Prompts().OpenFiles(prompt);
}

} // namespace

void ImportLayoutFile(COstrelDoc& document, const fs::path& file) {
    const Fields lines = LinesOf(file);
    if (lines.size() < 2 || TitleInCells(lines[0]) != "Layout Data")
        return Tell("Selected file is not a KTDF layout file.");
    const char separator = SeparatorIn(lines[1]);
    const Fields titles = SplitFields(lines[1], {&separator, 1}, {.quotes = true});
    if (!std::ranges::all_of(titles, [blank = NewIntersection()](const std::string& title) {
            return LayoutColumn(*blank, title) != nullptr;
        }))
        return Tell("Bad layout column title string, unable to continue importing layout.");
    const std::size_t idColumn = std::ranges::find(titles, "INTID") - titles.begin();
    Import step(document);
    Fields known;
    for (const std::string& line : std::span(lines).subspan(2)) {
        const Fields fields = SplitCells(line, separator, NumberInCell);
        if (fields.size() > titles.size()) {
            Tell(kMalformed);
            break;
        }
        if (idColumn >= fields.size() || fields[idColumn].empty()) continue;
        if (const int32_t id = ToInteger(fields[idColumn]); document.IntersectionIdExists(id)) {
            known.push_back("Intersection ID " + std::to_string(id) + " exists, skipping...");
            continue;
        }
        const auto intersection = NewIntersection();
        for (std::size_t i = idColumn; i < fields.size(); ++i)
            if (!fields[i].empty() && (i == idColumn || titles[i] != "INTID"))
                LayoutColumn(*intersection, titles[i])->FromString(fields[i]);
        document.GetStudy()->intersections.Add(intersection, false);
        step.created = true;
    }
    TellOfImport(std::move(known), 1);
}

void ImportVolumeFile(COstrelDoc& document, const fs::path& path) {
    CountFile file;
    if (!file.OpenRead(path)) return Tell(file.Trouble());
    LeftOutLines leftOut;
    std::set<int32_t> missing;
    std::map<Intersection*, CountedTimes> counted;
    bool hasTable = false, hasOtherDays = false;
    while (!file.Eof()) {
        const int kind = file.ReadLine();
        hasTable = hasTable || kind == lkHeader;
        if (kind == lkHeader) file.LeaveOutUnknownColumns(leftOut);
        if (kind != lkRecord) continue;
        Intersection* intersection = document.GetStudy()->FindIntersection(file.node);
        if (!file.whyLeftOut.empty() || file.time < 0)
            leftOut.Add(file.LineNumber(),
                        file.whyLeftOut.empty() ? file.NoTimeText() : file.whyLeftOut);
        else if (!intersection)
            missing.insert(file.node);
        else {
            counted[intersection].Add(file, leftOut, file.day, file.time);
            hasOtherDays = hasOtherDays || !IsOfWeekend(file.day);
        }
    }
    if (!hasTable) return Tell("Selected file is not a KTDF volume file.");
    const auto kind = counted.empty() || hasOtherDays ? Volumes::Normal : AskForKindOfVolumes();
    if (!kind) return;

    int mostDays = 0;
    {
        Import step(document);
        for (auto& [intersection, times] : counted) {
            AverageDay day;
            times.ForEach([&](const CountedTimes::Interval& each) { AddInterval(day, each); });
            day.StoreIn(*intersection, step, *kind);
            mostDays = std::max(mostDays, day.MostDays());
        }
    }
    Fields lines;
    for (const int32_t id : missing)
        lines.push_back("Intersection ID " + std::to_string(id) + " does not exist, skipping...");
    for (const auto& [rank, text] : leftOut.Sorted())
        if (std::get<0>(rank) != LeftOutLines::OfEmptyRows) lines.push_back("Left out, " + text);
    TellOfImport(std::move(lines), mostDays);
}

void ImportVolFiles(COstrelDoc& document, const std::vector<fs::path>& files) {
    Intersection* intersection = document.GetCurrentIntersection();
    if (!intersection || files.empty()) return;
    AverageDay day;
    Fields lines;
    int number = 0; // each file is a day
    for (const fs::path& file : files) {
        LeftOutLines leftOut;
        ReadVolFile(day, ++number, leftOut, file);
        for (const auto& [rank, text] : leftOut.Sorted())
            lines.push_back("Left out, " + FromDisplay(file.filename().string()) + ", " + text);
    }
    {
        Import step(document);
        day.StoreIn(*intersection, step);
    }
    TellOfImport(std::move(lines), day.MostDays());
}

void ImportCombinedFile(COstrelDoc& document, const fs::path& file) {
    DBufferedFile archive;
    if (archive.OpenRead(file) != 0)
        return Tell(FromDisplay(file.string()) + " could not be opened.");
    StudyCombinedFile reader(archive, document.GetStudy());
    Import step(document);
    const int before = document.GetStudy()->intersections.GetCount();
    reader.Read();
    // also those ahead of a malformed line
    step.created = document.GetStudy()->intersections.GetCount() > before;
    step.changed = reader.ReadAnyNode();
}

bool ExportCombinedFile(COstrelDoc& document, const fs::path& file, Time from, Time to) {
    DBufferedFile archive;
    const bool opened = archive.OpenWrite(file) == 0;
    if (opened) StudyCombinedFile(archive, document.GetStudy()).Write(from, to);
    if (!opened || !archive.Close()) {
        Tell(FromDisplay(file.string() + " could not be written. " + archive.Error()));
        return false;
    }
    return true;
}

void OnImportLayout(COstrelDoc& document, QWidget*) {
    for (const fs::path& file : AskForFiles(document, "Import KTDF Layout (.csv) File",
                                            "CSV Layout Files (*.csv)", "*.csv"))
        ImportLayoutFile(document, file);
}

void OnImportVolumes(COstrelDoc& document, QWidget*) {
    for (const fs::path& file : AskForFiles(document, "Import KTDF Volume (.csv) File",
                                            "CSV Volume Files (*.csv)", "*.csv"))
        ImportVolumeFile(document, file);
}

void OnImportCombined(COstrelDoc& document, QWidget*) {
    for (const fs::path& file : AskForFiles(document, "Import KTDF Combined (.csv) File",
                                            "CSV Combined Files (*.csv)", "*.csv"))
        ImportCombinedFile(document, file);
}

void OnImportVolFiles(COstrelDoc& document, QWidget*) {
    if (!document.GetCurrentIntersection())
        return Tell("No intersection selected - choose an intersection before proceeding.");
    ImportVolFiles(
        document, AskForFiles(document, "Import .vol File(s)", "VOL Files (*.vol)", "*.vol", true));
}

void OnExportCombined(COstrelDoc& document, QWidget* owner) {
    FilePrompt prompt{
        .caption = "Export as KTDF Combined (.csv) File",
        .folder = document.GetFolder(),
        .name = {},
        .filters = {{"CSV Combined Files (*.csv)", {"*.csv"}}, {"All Files (*.*)", {"*"}}},
        .defaultExtension = "csv"};
    const auto file = Prompts().SaveFile(prompt);
    if (!file) return;
    VolumeTimeDlg times(owner);
    if (times.exec() == QDialog::Accepted)
        ExportCombinedFile(document, *file, times.GetBeginTime(), times.GetEndTime());
}

} // namespace ostrel
