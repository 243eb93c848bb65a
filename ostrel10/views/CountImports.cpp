#include "CountImports.h"
#include "ClockTimes.h"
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
        document.freshStudy = false;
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

    void Refuse(const std::string& count) { // tells of the first
        if (!std::exchange(refused, true)) Tell("\"" + count + "\" is no count, skipping...");
    }

    bool changed = false, created = false;

private:
    COstrelDoc& document;
    bool refused = false;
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

// No warrant reads U-turns and second turns.
bool IsOtherTurn(const std::string& title) {
    constexpr std::string_view kOthers[] = {"U", "L2", "R2"};
    return DirectionNameToBit(title.substr(0, 2)) && std::ranges::count(kOthers, title.substr(2));
}

bool IsColumnOfCounts(const std::string& title) {
    return title == "DATE" || title == "TIME" || title == "INTID" || MovementTitled(title) ||
           IsOtherTurn(title);
}

// Stands behind some title lines.
std::size_t LineOfColumns(const Fields& lines) {
    for (std::size_t line = 1; line < lines.size(); ++line) {
        const Fields fields = SplitCells(lines[line], SeparatorIn(lines[line]), CountInCell);
        if (fields.size() > 1 && std::ranges::any_of(fields, IsColumnOfCounts)) return line;
    }
    return lines.size();
}

std::optional<Time> TimeOfDay(std::string_view text) {
    const Time time = Time{HHMMStrToMinutes(text)} * 60;
    return time >= 0 && time < kDay ? std::optional(time) : std::nullopt;
}

// "?" marks a questionable count, which replaces no other, and "*" a bad one.
void AddVehicleVolume(Import& step, Intersection& intersection, Movement movement, Time begin,
                      const std::string& text) {
    Approach* approach = intersection.FindApproach(movement.direction);
    if (!approach || text.ends_with('*')) return;
    const bool questionable = text.ends_with('?');
    const auto vehicles = ReadCount(text.substr(0, text.size() - questionable));
    if (!vehicles) return step.Refuse(text);
    step.changed = true;
    intersection.DropHourWithoutTime();
    if (UnitVolume* count = approach->FindVehicleVolume(begin, movement.turn)) {
        if (!questionable) count->volume.SetQuietly(Truncated(*vehicles));
        return;
    }
    auto count = std::make_shared<UnitVolume>(begin, begin + kQuarterHour, Truncated(*vehicles),
                                              movement.turn);
    count->type.value = kVehicleCount;
    approach->vehicleVolumes.Add(count, false);
}

class VolumeLines {
public:
    VolumeLines(COstrelDoc& document, Fields titles)
        : step(document), study(*document.GetStudy()), titles(std::move(titles)) {
        for (const std::string& title : this->titles) movements.push_back(MovementTitled(title));
    }

    void Read(const Fields& fields) {
        Intersection* intersection = nullptr;
        std::optional<Time> time;
        for (std::size_t i = 0; i < fields.size(); ++i) {
            const std::string& field = fields[i];
            if (field.empty()) continue;
            if (titles[i] == "TIME") time = TimeOfDay(field);
            if (titles[i] == "INTID" &&
                !(intersection = study.FindIntersection(ToInteger(field)))) {
                if (missing.insert(ToInteger(field)).second)
                    Tell("Intersection ID " + field + " does not exist, skipping...");
                return;
            }
            if (!movements[i]) continue;
            if (intersection && time)
                AddVehicleVolume(step, *intersection, *movements[i], *time, field);
            else if (!std::exchange(toldOfSkipping, true))
                Tell("A line without a time of day or an intersection ID before its counts, "
                     "skipping...");
        }
    }

private:
    Import step;
    const Study& study;
    const Fields titles;
    std::vector<std::optional<Movement>> movements;
    std::set<int32_t> missing;
    bool toldOfSkipping = false;
};

void ImportVolFile(Import& step, Intersection& intersection, const fs::path& file) {
    const Fields lines = LinesOf(file);
    if (lines.size() < 5) return Tell("VOL file contains no data.");
    std::vector<Movement> movements;
    for (const std::string& title : SplitFields(lines[4], " ")) {
        if (const auto movement = MovementTitled(title))
            movements.push_back(*movement);
        else if (title != "TIME")
            return Tell("Bad approach string, unable to continue importing vols.");
    }
    for (std::size_t line = 6; line < lines.size(); ++line) {
        const Fields fields = SplitFields(lines[line], " ");
        if (fields.empty()) continue;
        const auto time = TimeOfDay(fields.front());
        if (!time || *time % kQuarterHour != 0)
            return Tell("Non 15-minute volume, unable to import.");
        for (std::size_t i = 0; i < std::min(movements.size(), fields.size() - 1); ++i)
            AddVehicleVolume(step, intersection, movements[i], *time,
                             CountInCell(fields[i + 1], ' '));
    }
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
    if (lines.size() < 2 || lines[0] != "Layout Data")
        return Tell("Selected file is not a KTDF layout file.");
    const char separator = SeparatorIn(lines[1]);
    const Fields titles = SplitFields(lines[1], {&separator, 1});
    if (!std::ranges::all_of(titles, [blank = NewIntersection()](const std::string& title) {
            return LayoutColumn(*blank, title) != nullptr;
        }))
        return Tell("Bad layout column title string, unable to continue importing layout.");
    const std::size_t idColumn = std::ranges::find(titles, "INTID") - titles.begin();
    Import step(document);
    for (const std::string& line : std::span(lines).subspan(2)) {
        const Fields fields = SplitCells(line, separator, NumberInCell);
        if (fields.size() > titles.size()) return Tell(kMalformed);
        if (idColumn >= fields.size() || fields[idColumn].empty()) continue;
        if (const int32_t id = ToInteger(fields[idColumn]); document.IntersectionIdExists(id)) {
            Tell("Intersection ID " + std::to_string(id) + " exists, skipping...");
            continue;
        }
        const auto intersection = NewIntersection();
        for (std::size_t i = idColumn; i < fields.size(); ++i)
            if (!fields[i].empty() && (i == idColumn || titles[i] != "INTID"))
                LayoutColumn(*intersection, titles[i])->FromString(fields[i]);
        document.GetStudy()->intersections.Add(intersection, false);
        step.created = true;
    }
}

void ImportVolumeFile(COstrelDoc& document, const fs::path& file) {
    const Fields lines = LinesOf(file);
    if (lines.empty() || lines[0].find("Turning Movement Count") == std::string::npos)
        return Tell("Selected file is not a KTDF volume file.");
    const std::size_t columns = LineOfColumns(lines);
    if (std::ranges::none_of(std::span(lines).first(columns), [](const std::string& line) {
            return line.find("15 Minute Counts") != std::string::npos;
        }))
        return Tell("Volumes are not in 15 minute counts.");
    const std::string heading = columns < lines.size() ? lines[columns] : "";
    const char separator = SeparatorIn(heading);
    const Fields titles = CellsOf(heading, separator);
    if (!std::ranges::all_of(titles, IsColumnOfCounts))
        return Tell("Bad volume column title string, unable to continue importing KTDF volumes.");
    VolumeLines reader(document, titles);
    for (const std::string& line : std::span(lines).subspan(columns + 1)) {
        const Fields fields = SplitCells(line, separator, CountInCell);
        if (fields.size() > titles.size()) return Tell(kMalformed);
        reader.Read(fields);
    }
}

void ImportVolFiles(COstrelDoc& document, const std::vector<fs::path>& files) {
    if (!document.GetCurrentIntersection() || files.empty()) return;
    Import step(document);
    for (const fs::path& file : files)
        ImportVolFile(step, *document.GetCurrentIntersection(), file);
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
    document.freshStudy = false;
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
