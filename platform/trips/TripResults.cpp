#include "TripResults.h"
#include "CodePageText.h"
#include "GeneralNumber.h"
#include "XmlRecord.h"
#include <algorithm>
#include <cmath>
#include <span>

namespace trips {
namespace {

using Scope = TripResults::Scope;
using Alternative = TripResults::Alternative;

constexpr std::pair<const char*, TripCount PhaseTotals::*> kTotals[] = {
    {"Unadjusted", &PhaseTotals::unadjusted},
    {"ICTrips", &PhaseTotals::internalCapture},
    {"PassBy", &PhaseTotals::passBy},
    {"Added", &PhaseTotals::added}};
constexpr int kFirstUpTo = 2; // through the first phase would be that phase

// ---- writing ----

template <typename Whole> void SetNumber(XmlElement& element, const char* attribute, Whole number) {
    element.SetAttribute(attribute, std::to_string(number));
}

void SetTrips(XmlElement& element, const TripCount& trips) {
    SetNumber(element, "Enter", trips.enter);
    SetNumber(element, "Exit", trips.exit);
    SetNumber(element, "Total", trips.total);
}

XmlElement& AddScope(XmlElement& parent, const std::string& stem, int position,
                     const Scope& scope) {
    XmlElement& element = parent.Add(stem + std::to_string(position));
    if (stem != "UpTo") SetNumber(element, "ID", scope.id);
    element.SetAttribute("Name", scope.name);
    return element;
}

void WritePeriods(XmlElement& element, const Scope& scope) {
    element.SetAttribute("CompDate", FormatDateTime("mm/dd/yyyy", scope.date));
    SetNumber(element, "NumberTimes", scope.periods.size());
    XmlElement& periods = element.Add("TimePeriods");
    for (int position = 1; const std::string& name : scope.periods)
        periods.SetAttribute("Time" + std::to_string(position++), name);
}

void WriteContent(XmlElement& element, const Scope& scope) {
    WritePeriods(element, scope);
    SetNumber(element, "NumberLandUses", scope.landUses.size());
    for (int position = 1; const auto& landUse : scope.landUses) {
        XmlElement& use = element.Add("LandUse" + std::to_string(position++));
        SetNumber(use, "ID", landUse.id);
        SetNumber(use, "ITE", landUse.ite);
        use.SetAttribute("Name", landUse.name);
        use.SetAttribute("Size", General(landUse.size));
        use.SetAttribute("Units", landUse.units);
    }
}

void WriteVolumes(XmlElement& element, const Scope& scope) {
    SetNumber(element, "NumberTimes", scope.volumes.size());
    for (int position = 1; const auto& volume : scope.volumes) {
        XmlElement& time = element.Add("Time" + std::to_string(position++));
        time.SetAttribute("Name", volume.period);
        for (const auto& [name, line] : kTotals) SetTrips(time.Add(name), volume.totals.*line);
    }
}

void WritePhases(XmlElement& element, const Alternative& alternative,
                 void (*write)(XmlElement&, const Scope&)) {
    SetNumber(element, "NumberPhases", alternative.phases.size());
    for (int position = 1; const Scope& phase : alternative.phases)
        write(AddScope(element, "Phase", position++, phase), phase);
    for (int position = kFirstUpTo; const Scope& through : alternative.throughPhases)
        write(AddScope(element, "UpTo", position++, through), through);
}

void WriteLandUseTrips(XmlElement& element, const Alternative& alternative) {
    std::size_t count = 0;
    for (const Scope& phase : alternative.phases) count += phase.landUses.size();
    SetNumber(element, "NumberLandUses", count);
    XmlElement& list = element.Add("LandUse");
    for (int timePosition = 1; const auto& period : alternative.landUseTrips) {
        XmlElement& time = list.Add("Time" + std::to_string(timePosition++));
        time.SetAttribute("Name", period.period);
        for (int position = 1; const auto& landUse : period.landUses) {
            XmlElement& use = time.Add("LandUse" + std::to_string(position++));
            SetNumber(use, "ID", landUse.id);
            SetTrips(use, landUse.trips);
        }
    }
}

// ---- reading ----

TripCount ReadTrips(const XmlRecord& record) {
    return {
        .total = record.Int("@Total"), .enter = record.Int("@Enter"), .exit = record.Int("@Exit")};
}

// Older files hold a time of day behind the date, or a count of days in its place.
TDateTime ReadDate(const XmlRecord& record) {
    constexpr double kLastDay = 2958465; // of the year 9999
    const std::string text = Trim(record.Text("@CompDate"));
    for (const std::string& date : {text, text.substr(0, text.find(' '))})
        if (const auto day = ReadDateText(date)) return std::floor(*day);
    const double days = record.Real("@CompDate");
    if (days < 0 || days > kLastDay) record.Refuse("@CompDate", "is not a date.");
    return std::floor(days);
}

Scope ReadScope(const XmlRecord& record) {
    Scope scope{.id = record.Has("@ID") ? record.Id("@ID") : 0,
                .name = record.Text("@Name"),
                .date = ReadDate(record)};
    const int count = record.Int("@NumberTimes");
    for (int position = 1; position <= count; ++position) {
        const std::string name =
            record.Child("TimePeriods").Text("@Time" + std::to_string(position));
        if (!Trim(name).empty()) scope.periods.push_back(name);
    }
    return scope;
}

Scope ReadPhase(const XmlRecord& record) {
    Scope scope = ReadScope(record);
    for (const XmlRecord& use : record.Numbered("LandUse", "@NumberLandUses"))
        if (!use.Text("@ITE").empty()) // older files say nothing of a land use without a rate
            scope.landUses.push_back({use.Id("@ID"), use.Int("@ITE"), use.Text("@Name"),
                                      use.Real("@Size"), use.Text("@Units")});
    return scope;
}

void ReadVolumes(const XmlRecord& record, Scope& scope) {
    for (const XmlRecord& time : record.Numbered("Time", "@NumberTimes")) {
        TripResults::Volume volume{time.Text("@Name")};
        for (const auto& [name, line] : kTotals) volume.totals.*line = ReadTrips(time.Child(name));
        if (std::ranges::count(scope.periods, volume.period) == 0)
            scope.periods.push_back(volume.period); // older files
        scope.volumes.push_back(volume);
    }
}

// Older files order the phases of the two halves differently.
Scope& SameScope(const XmlRecord& record, std::vector<Scope>& scopes, std::size_t likely) {
    const auto same = [&](const Scope& scope) {
        return record.Has("@ID") ? scope.id == record.Id("@ID")
                                 : scope.name == record.Text("@Name");
    };
    if (likely < scopes.size() && same(scopes[likely])) return scopes[likely];
    const auto found = std::ranges::find_if(scopes, same);
    if (found == scopes.end()) record.Refuse("@Name", "is not a part of the project.");
    return *found;
}

void ReadLandUseTrips(const XmlRecord& record, Alternative& alternative) {
    const int count = record.Int("@NumberTimes");
    for (int position = 1; position <= count; ++position) {
        const XmlRecord time = record.Child("LandUse").Child("Time", position);
        TripResults::PeriodTrips period{time.Text("@Name")};
        for (const XmlRecord& use : time.From("LandUse1"))
            if (use.Id("@ID") != 0) period.landUses.push_back({use.Id("@ID"), ReadTrips(use)});
        alternative.landUseTrips.push_back(period);
    }
}

Alternative ReadAlternative(const XmlRecord& structure, const XmlRecord& volume) {
    Alternative alternative{ReadScope(structure)};
    for (const XmlRecord& phase : structure.Numbered("Phase", "@NumberPhases"))
        alternative.phases.push_back(ReadPhase(phase));
    const int phases = static_cast<int>(alternative.phases.size());
    for (int position = kFirstUpTo; position < phases; ++position)
        alternative.throughPhases.push_back(ReadPhase(structure.Child("UpTo", position)));

    ReadVolumes(volume, alternative);
    for (int position = 1; position <= phases; ++position) {
        const XmlRecord phase = volume.Child("Phase", position);
        ReadVolumes(phase, SameScope(phase, alternative.phases, position - 1));
    }
    for (int position = kFirstUpTo; position < phases; ++position) {
        const XmlRecord through = volume.Child("UpTo", position);
        ReadVolumes(through, SameScope(through, alternative.throughPhases, position - kFirstUpTo));
    }
    ReadLandUseTrips(volume, alternative);
    return alternative;
}

// Earlier versions counted all phases of a day through the first of them, and listed their land
// uses.
bool CountsLaterPhases(const Alternative& alternative) {
    std::size_t position = kFirstUpTo;
    return std::ranges::any_of(alternative.throughPhases, [&](const Scope& through) {
        std::size_t landUses = 0;
        for (const Scope& phase : std::span(alternative.phases).first(position++))
            landUses += phase.landUses.size();
        return through.landUses.size() > landUses;
    });
}

} // namespace

bool IsDailyPeriod(std::string_view periodName) {
    return periodName == "Weekday Average Daily Trips" ||
           periodName == "Friday Average Daily Trips" ||
           periodName == "Saturday Average Daily Trips" ||
           periodName == "Sunday Average Daily Trips";
}

void WriteTripResults(const TripResults& results, XmlElement& root) {
    XmlElement& section = root.Add("TIA");
    XmlElement& project = section.Add("Project");
    XmlElement& volumes = section.Add("Volume");
    project.SetAttribute("Name", results.name);
    project.SetAttribute("Description", results.description);
    SetNumber(project, "NumberAlternatives", results.alternatives.size());
    for (int position = 1; const Alternative& alternative : results.alternatives) {
        XmlElement& structure = AddScope(project, "Alternative", position, alternative);
        WritePeriods(structure, alternative);
        WritePhases(structure, alternative, WriteContent);
        if (!alternative.throughPhases.empty())
            SetNumber(structure, "NumberUpTo", alternative.throughPhases.size());

        XmlElement& volume = AddScope(volumes, "Alternative", position++, alternative);
        WriteVolumes(volume, alternative);
        WritePhases(volume, alternative, WriteVolumes);
        WriteLandUseTrips(volume, alternative);
    }
}

std::optional<TripResults> ReadTripResults(const XmlElement& root) {
    const auto section = XmlRecord(root).Find("TIA");
    if (!section) return std::nullopt;
    const XmlRecord project = section->Child("Project");
    TripResults results{project.Optional("@Name"), project.Optional("@Description")};
    for (int position = 1;
         const XmlRecord& structure : project.Numbered("Alternative", "@NumberAlternatives"))
        results.alternatives.push_back(
            ReadAlternative(structure, section->Child("Volume").Child("Alternative", position++)));
    if (std::ranges::any_of(results.alternatives, CountsLaterPhases)) return std::nullopt;
    return results;
}

} // namespace trips
