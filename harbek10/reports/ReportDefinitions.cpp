#include "ReportDefinitions.h"
#include <algorithm>

namespace harbek {
namespace {

const std::string kKey = "Report";

std::string SubkeyOf(Id id) {
    return kKey + "\\REP" + std::to_string(id);
}

ReportDefinition Defined(const char* name, std::initializer_list<TimeSlot> times) {
    ReportDefinition definition{name};
    std::ranges::transform(times, definition.rows.begin(), [](TimeSlot time) {
        return ReportDefinition::Row{true, time};
    });
    return definition;
}

} // namespace

std::span<const ReportDefinition> StandardReports() {
    constexpr TimeSlot kAm{kWeekday, kAmGenerator}, kPm{kWeekday, kPmGenerator};
    static const ReportDefinition reports[] = {
        Defined("Weekday Peak Hour of Adjacent Street Traffic",
                {{kWeekday}, {kWeekday, kAmStreet}, {kWeekday, kPmStreet}}),
        Defined("Weekday Peak Hour of Generator", {{kWeekday}, kAm, kPm}),
        Defined("Saturday Average Daily / Peak Hour of Generator", {{kSaturday}, kAm, kPm}),
        Defined("Sunday Average Daily / Peak Hour of Generator", {{kSunday}, kAm, kPm})};
    return reports;
}

CustomReports::CustomReports(IniFile& file) : settings(file) {
    if (settings.ReadInteger(kKey, "Number") == 0) DoCreateGeneralReport();
}

void CustomReports::DoCreateGeneralReport() {
    DoSaveReport(0, Defined("General Summary Report", {{kWeekday},
                                                       {kWeekday, kAmStreet},
                                                       {kWeekday, kPmStreet},
                                                       {kWeekday, kAmGenerator}}));
}

NamedList CustomReports::DoPopulateList() const {
    NamedList list;
    for (const std::string& subkey : settings.ReadSubkeys(kKey))
        list.push_back({settings.ReadInteger(kKey + "\\" + subkey, "ID"),
                        settings.ReadString(kKey + "\\" + subkey, "Name")});
    return list;
}

ReportDefinition CustomReports::DoLoadReport(Id id) const {
    const std::string subkey = SubkeyOf(id);
    ReportDefinition definition{settings.ReadString(subkey, "Name")};
    for (int i = 0; ReportDefinition::Row & row : definition.rows) {
        const auto value = [&](const char* stem) {
            return settings.ReadInteger(subkey, stem + std::to_string(i));
        };
        row = {value("Use") != 0, {value("DOW"), value("Time")}};
        ++i;
    }
    return definition;
}

Id CustomReports::DoFindReportID() const {
    Id greatest = 0;
    for (const Named& report : DoPopulateList()) greatest = std::max(greatest, report.id);
    return greatest + 1;
}

void CustomReports::DoSaveReport(Id id, const ReportDefinition& definition) {
    IniFile::Batch batch(settings);
    const std::string subkey = SubkeyOf(id);
    settings.WriteInteger(kKey, "Number", settings.ReadInteger(kKey, "Number") + 1);
    settings.WriteString(subkey, "Name", definition.name);
    settings.WriteString(subkey, "ID", std::to_string(id));
    for (int i = 0; const auto& [use, time] : definition.rows) {
        for (const auto& [stem, value] :
             {std::pair{"Use", Id{use}}, {"DOW", time.dow}, {"Time", time.period}})
            settings.WriteString(subkey, stem + std::to_string(i), std::to_string(value));
        ++i;
    }
    if (!batch.Finish()) throw EInOutError(settings.Error());
}

void CustomReports::DoRemoveReport(Id id) {
    if (!settings.DeleteTree(SubkeyOf(id))) throw EInOutError(settings.Error());
    settings.WriteInteger(kKey, "Number", static_cast<int>(DoPopulateList().size()));
}

} // namespace harbek
