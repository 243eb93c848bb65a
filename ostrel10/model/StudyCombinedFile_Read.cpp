#include "ClockTimes.h"
#include "PonBufferedFile.h"
#include "Prompts.h"
#include "SpreadsheetCells.h"
#include "StudyCombinedFile.h"
#include "TextFields.h"
#include <cmath>
#include <map>
#include <set>
#include <sstream>

namespace ostrel {
namespace {

using Fields = std::vector<std::string>;

constexpr double kMetresPerFoot = 0.3048, kKilometresPerMile = 1.609344;
constexpr const char* kMalformedLinks = "Link data malformed, aborting import.";
constexpr std::string_view kNodeTitles[] = {"INTID",
                                            "X",
                                            "Y",
                                            "Z",
                                            "DESCRIPTION",
                                            "CBD",
                                            "Inside Radius",
                                            "Outside Radius",
                                            "Roundabout Lanes",
                                            "Circle Speed",
                                            "TYPE"};

void Tell(const std::string& text) {
    if (!text.empty()) Prompts().Message({.text = text, .type = mtWarning});
}

// One message for what concerns many nodes.
class Complaints {
public:
    void Add(const std::string& line) {
        if (said.insert(line).second && said.size() <= kMostLines)
            text += (text.empty() ? "" : "\n") + line;
    }
    void Show() const {
        Tell(said.size() > kMostLines
                 ? text + "\n(and " + std::to_string(said.size() - kMostLines) + " more)"
                 : text);
    }

private:
    static constexpr size_t kMostLines = 20;
    std::set<std::string> said;
    std::string text;
};

std::string_view FieldAt(const Fields& fields, size_t column) {
    return column < fields.size() ? std::string_view(fields[column]) : "";
}

size_t ColumnOf(const Fields& titles, std::string_view title) { // past the end when there is none
    return std::ranges::find(titles, title) - titles.begin();
}

// "*" marks a value that the main program's user has set.
std::string_view Unmarked(std::string_view field) {
    return field.substr(field.starts_with('*') ? 1 : 0);
}

// Counts begin with a quarter hour.
std::optional<Time> SecondsOfScenarioTime(std::string_view text) {
    if (text.find_first_of("0123456789") == text.npos) return std::nullopt; // "PM peak"
    const Time time = Time{StrToMinutes(text)} * 60;
    return time - time % kQuarterHour;
}

bool IsLinkTitle(const std::string& title) {
    return title.empty() || title == "RECORDNAME" || title == "INTID" || DirectionNameToBit(title);
}

bool IsLaneTitle(const std::string& title) {
    constexpr std::string_view kTurns[] = {"U", "L", "T", "R", "L2", "R2"};
    if (title == "RECORDNAME" || title == "INTID" || title == "PED" || title == "HOLD") return true;
    return DirectionNameToBit(title.substr(0, 2)) && std::ranges::count(kTurns, title.substr(2));
}

// Two turns to one side, as "EBL2" and "EBL", are one here.
int32_t MovementOfTitle(std::string_view title) {
    if (title.ends_with('2')) title.remove_suffix(1);
    if (title.ends_with('L')) return kLeft;
    if (title.ends_with('T')) return kThrough;
    return title.ends_with('R') ? kRight : 0;
}

// The distance to the next intersection of the study upstream, through the bends between.
class LinkDistances {
public:
    LinkDistances(const std::vector<Fields>& lines, const Study& study) : study(study) {
        for (const Fields& line : lines) {
            if (FieldAt(line, 0) == "Up ID") upstream[ToInteger(FieldAt(line, 1))] = &line;
            if (FieldAt(line, 0) == "Distance") distances[ToInteger(FieldAt(line, 1))] = &line;
        }
    }
    bool Knows(int32_t node) const { return upstream.contains(node); }
    bool AreWhole() const { return upstream.empty(); } // the file names no nodes upstream

    struct Neighbour {
        const Intersection* intersection = nullptr; // none where the chain reaches none
        double distance = 0;
    };
    // At a bend the street goes on by the leg that doesn't lead back, whatever direction that has.
    Neighbour NeighbourOf(int32_t node, size_t column) const {
        double sum = 0;
        bool summing = true;
        std::set<int32_t> visited{node};
        const auto leadsOn = [&](size_t leg) {
            const std::string_view next = Field(upstream, node, leg);
            return !next.empty() && !visited.contains(ToInteger(next));
        };
        while (leadsOn(column)) {
            const std::string_view distance = Field(distances, node, column);
            summing = summing && !distance.empty();
            if (summing) sum += ToReal(Unmarked(distance));
            node = ToInteger(Field(upstream, node, column));
            if (const Intersection* reached = study.FindIntersection(node)) return {reached, sum};
            visited.insert(node);
            constexpr size_t kFirstLeg = 2, kEnd = kFirstLeg + kDirectionCount;
            for (column = kFirstLeg; column < kEnd && !leadsOn(column);) ++column;
        }
        return {};
    }

private:
    using Lines = std::map<int32_t, const Fields*>;
    static std::string_view Field(const Lines& lines, int32_t node, size_t column) {
        const auto found = lines.find(node);
        return found == lines.end() ? "" : FieldAt(*found->second, column);
    }
    const Study& study;
    Lines upstream, distances;
};

// The first street of the line, and the first other one.
std::string NameOfStreets(const std::vector<std::string>& streets) {
    const auto other = std::ranges::find_if(
        streets, [&](const std::string& street) { return street != streets.front(); });
    return other == streets.end() ? streets.front() : streets.front() + " & " + *other;
}

} // namespace

int StudyCombinedFile::Read() {
    if (!study) return 0;
    ReadSections();
    ReadNetwork();
    const int created = ReadNodes();
    if (nodesRead) {
        ReadLinks();
        ReadLanes();
    }
    return created;
}

// A section begins with its name in brackets and a title line, and ends with an empty line or the
// next section. Of several with one name the first counts.
void StudyCombinedFile::ReadSections() {
    std::string text;
    for (std::string line; !archive.IsEOF() && !archive.Failed(); text.append(line).append("\n"))
        archive.ReadLine(line);
    std::istringstream lines(InCodePage(std::move(text)));
    Section* section = nullptr;
    char separator = ',';
    for (std::string line; std::getline(lines, line);) {
        const std::string name = TitleInCells(line); // of a section or a record
        if (name.starts_with('[')) {
            const auto [added, isNew] =
                sections.try_emplace(name.substr(0, name.find(']') + 1), Section());
            section = isNew ? &added->second : nullptr;
            std::getline(lines, line); // the title
        } else if (name.empty()) {
            section = nullptr;
        } else if (section) {
            if (section->empty()) separator = SeparatorIn(line);
            line.resize(line.find_last_not_of(separator) + 1); // spreadsheets make all as wide
            section->push_back(SplitCells(line, separator,
                                          name.starts_with("Volume") ? CountInCell : NumberInCell));
        }
    }
}

const StudyCombinedFile::Section* StudyCombinedFile::FindSection(const std::string& name) {
    const auto found = sections.find(name);
    if (found == sections.end()) Tell("Could not find " + name + " section. Aborting Import.");
    return found == sections.end() || found->second.size() < 2 ? nullptr : &found->second;
}

void StudyCombinedFile::ReadNetwork() { // a file without this section is complete all the same
    for (const Fields& line : sections["[Network]"]) {
        const auto after = [&](std::string_view key) {
            const size_t column = ColumnOf(line, key) + 1;
            return column < line.size() ? &line[column] : nullptr;
        };
        if (const std::string* date = after("ScenarioDate")) scenarioDate = *date;
        if (const std::string* time = after("ScenarioTime"))
            scenarioSeconds = SecondsOfScenarioTime(scenarioTime = *time);
        if (const std::string* units = after("Metric")) metric = ToInteger(*units) == 1;
    }
}

int StudyCombinedFile::ReadNodes() {
    const Section* section = FindSection("[Nodes]");
    if (!section) return 0;
    const Fields& titles = section->front();
    if (!std::ranges::all_of(titles, [](const std::string& title) {
            return std::ranges::count(kNodeTitles, title);
        })) {
        Tell("Bad node column title string, unable to import KTDF Nodes.");
        return 0;
    }
    if (ColumnOf(titles, "TYPE") == titles.size()) return 0;

    int created = 0;
    std::vector<Intersection*> existing;
    for (const Fields& line : std::span(*section).subspan(1)) {
        if (line.size() > titles.size()) {
            Tell("Layout data malformed, aborting import.");
            nodesRead = false;
            return 0;
        }
        const auto field = [&](std::string_view title) {
            return FieldAt(line, ColumnOf(titles, title));
        };
        const int32_t id = ToInteger(field("INTID")), type = ToInteger(field("TYPE"));
        if (field("INTID").empty() ||
            (type != kSignalized && type != kUnsignalized && type != kRoundabout))
            continue;
        nodesRead = true;
        if (Intersection* known = study->FindIntersection(id)) {
            existing.push_back(known);
            continue;
        }
        auto intersection = std::make_shared<Intersection>();
        intersection->id.value = id;
        if (!field("TYPE").empty()) intersection->type.value = type;
        intersection->siteInfo.x.value = ToInteger(field("X"));
        intersection->siteInfo.y.value = ToInteger(field("Y"));
        intersection->siteInfo.z.value = ToInteger(field("Z"));
        intersection->CreateDefaultApproaches();
        study->intersections.Add(std::move(intersection), false);
        ++created;
    }
    if (!existing.empty()) DecideOnExisting(existing);
    return created;
}

// Boxes that their user may have changed stay as they are in either case.
void StudyCombinedFile::DecideOnExisting(const std::vector<Intersection*>& existing) {
    std::string ids;
    for (const Intersection* intersection : existing)
        ids += (ids.empty() ? "" : ", ") + intersection->id.ToString();
    const std::string hour =
        scenarioSeconds ? " from " + FormatTimeOfDay(*scenarioSeconds).substr(0, 5) + " on" : "";
    const bool replaces =
        Prompts().Message({.text = "The study has these intersections already: " + ids +
                                   ".\nReplace their street names, distances, speed limits, lanes "
                                   "and one hour of volumes" +
                                   hour + " by those of the file?",
                           .type = mtConfirmation,
                           .buttons = mbYes | mbNo}) == mrYes;
    for (Intersection* intersection : existing) {
        if (!replaces) kept.insert(intersection);
        for (const Approach& approach : intersection->approaches)
            if (approach.include.IsSet() || !approach.GetName().empty() ||
                approach.totalLanes.value > 0)
                knownApproaches.insert(&approach);
    }
}

void StudyCombinedFile::Include(Approach& approach) const {
    if (!knownApproaches.contains(&approach)) approach.include.SetQuietly(1);
}

Intersection* StudyCombinedFile::IntersectionToRead(std::string_view id) const {
    Intersection* found = id.empty() ? nullptr : study->FindIntersection(ToInteger(id));
    return kept.contains(found) ? nullptr : found;
}

void StudyCombinedFile::ReadLinks() {
    const Section* section = FindSection("[Links]");
    if (!section) return;
    const Fields& titles = section->front();
    if (!std::ranges::all_of(titles, IsLinkTitle))
        return Tell("Bad link column title string, unable to import KTDF Links.");

    const LinkDistances distances(*section, *study);
    for (const Fields& line : std::span(*section).subspan(1)) {
        if (line.size() > titles.size()) return Tell(kMalformedLinks);
        const std::string_view record = FieldAt(line, ColumnOf(titles, "RECORDNAME")),
                               id = FieldAt(line, ColumnOf(titles, "INTID"));
        Intersection* intersection = IntersectionToRead(id);
        if (!intersection || (record != "Name" && record != "Distance" && record != "Speed"))
            continue;

        std::vector<std::string> streets;
        for (size_t column = 0; column < line.size(); ++column) {
            Approach* approach = intersection->FindApproach(DirectionNameToBit(titles[column]));
            if (!approach || line[column].empty()) continue;
            approachesOfFile.insert(approach);
            Include(*approach);
            if (record == "Name") {
                approach->nameProperty.SetQuietly(line[column]);
                streets.push_back(line[column]);
            } else if (record == "Speed") {
                const double speed = ToReal(Unmarked(line[column]));
                approach->speedLimit.SetQuietly(
                    Truncated(metric ? std::round(speed / kKilometresPerMile) : speed));
            } else if (distances.AreWhole() || distances.Knows(intersection->id.value)) {
                const auto [neighbour, chain] =
                    distances.NeighbourOf(intersection->id.value, column);
                const double distance =
                    distances.AreWhole() ? ToReal(Unmarked(line[column])) : chain;
                if (neighbour && neighbour->type.Equals(kSignalized) &&
                    !knownApproaches.contains(approach))
                    approach->adjCoordSignal.SetQuietly(1);
                approach->adjIntDist.SetQuietly(metric ? std::round(distance / kMetresPerFoot)
                                                       : distance);
            }
        }
        if (!streets.empty()) intersection->nameProperty.SetQuietly(NameOfStreets(streets));
    }
}

void StudyCombinedFile::ReadLanes() {
    const Section* section = FindSection("[Lanes]");
    if (!section) return;
    const Fields& titles = section->front();
    if (!std::ranges::all_of(titles, IsLaneTitle))
        return Tell("Bad lane column title string, unable to import KTDF Links.");

    // "Lanes" ends the sharing of before, so it comes first: "Shared" says the new one.
    Section lines(section->begin() + 1, section->end());
    std::ranges::stable_partition(lines, [&](const Fields& line) {
        return FieldAt(line, ColumnOf(titles, "RECORDNAME")) == "Lanes";
    });
    Complaints skipped;
    for (const Fields& line : lines) {
        if (line.size() > titles.size()) {
            Tell(kMalformedLinks);
            break;
        }
        const std::string record(FieldAt(line, ColumnOf(titles, "RECORDNAME"))),
            id(FieldAt(line, ColumnOf(titles, "INTID")));
        if (id.empty() ||
            (record != "Lanes" && record != "Shared" && record != "Speed" && record != "Volume"))
            continue;
        Intersection* intersection = IntersectionToRead(id);
        if (!study->FindIntersection(ToInteger(id))) {
            skipped.Add("Intersection ID " + id + " does not exist, skipping...");
            continue;
        }
        if (!intersection) continue;
        // By direction and movement; blank cells beside filled ones of an approach are 0.
        std::map<std::pair<int32_t, int32_t>, std::optional<int32_t>> sums;
        for (size_t column = 0; column < line.size(); ++column) {
            const int32_t direction = DirectionNameToBit(titles[column].substr(0, 2));
            if (!direction || line[column].empty()) continue;
            for (const int32_t movement : kMovements) sums.try_emplace({direction, movement});
            std::optional<int32_t>& sum = sums[{direction, MovementOfTitle(titles[column])}];
            const int32_t number = ToInteger(Unmarked(line[column]));
            sum = record == "Shared" ? sum.value_or(0) | number : sum.value_or(0) + number;
        }
        if (record == "Volume" && intersection->HasCounts()) {
            const auto isEntered = [](const auto& sum) { return sum.second.value_or(0) > 0; };
            if (std::ranges::none_of(sums, isEntered)) continue;
            if (!scenarioSeconds) {
                skipped.Add("Intersection ID " + id +
                            " has counts, skipping an hour without a time of day...");
                continue;
            }
        }
        if (record == "Volume")
            for (const Approach& approach : intersection->approaches)
                intersection->DropHourWithoutTime(approach);
        for (const auto& [place, sum] : sums) {
            Approach* approach = intersection->FindApproach(place.first);
            if (!approach) continue;
            approachesOfFile.insert(approach);
            ApplyLaneField(record, *approach, place.second, sum);
        }
    }
    for (const Intersection& intersection : study->intersections) {
        const std::string left = intersection.NamesOf([this](const Approach& approach) {
            return approach.include.IsSet() && knownApproaches.contains(&approach) &&
                   !approachesOfFile.contains(&approach);
        });
        if (!left.empty() && !kept.contains(&intersection))
            skipped.Add("Intersection ID " + intersection.id.ToString() +
                        " keeps approaches that the file lacks: " + left);
    }
    skipped.Show();
}

void StudyCombinedFile::ApplyLaneField(const std::string& record, Approach& approach,
                                       int32_t movement, std::optional<int32_t> value) const {
    const auto store = [&](int32_t number, IntProperty& left, IntProperty& through,
                           IntProperty& right) {
        if (!movement) return;
        if (movement == kLeft) left.SetQuietly(number);
        if (movement == kThrough) through.SetQuietly(number);
        if (movement == kRight) right.SetQuietly(number);
        Include(approach);
    };
    if (record == "Lanes") {
        store(value.value_or(0), approach.leftLanes, approach.thruLanes, approach.rightLanes);
        approach.sharing.SetQuietly(0);
        store(0, approach.leftShare, approach.thruShare, approach.rightShare);
    }
    if (record == "Shared" && value) {
        approach.sharing.SetQuietly(*value);
        store(*value, approach.leftShare, approach.thruShare, approach.rightShare);
    }
    if (record == "Volume") AddHour(approach, movement, value);
}

// Where the study has no count, a blank cell makes none.
void StudyCombinedFile::AddHour(Approach& approach, int32_t movement,
                                std::optional<int32_t> vehicles) const {
    constexpr int32_t kQuarters = 4;
    for (int32_t quarter = 0; quarter < kQuarters; ++quarter) {
        const Time begin = (scenarioSeconds.value_or(0) + quarter * kQuarterHour) % kDay;
        const int32_t hour = vehicles.value_or(0),
                      share = hour / kQuarters + (quarter < hour % kQuarters);
        UnitVolume* counted = approach.FindVehicleVolume(begin, movement);
        if (counted) counted->volume.SetQuietly(share);
        if (counted || !vehicles) continue;
        auto count = std::make_shared<UnitVolume>(begin, begin + kQuarterHour, share, movement);
        count->type.value = scenarioSeconds ? kVehicleCount : kHourWithoutTime;
        approach.vehicleVolumes.Add(std::move(count), false);
    }
}

} // namespace ostrel
