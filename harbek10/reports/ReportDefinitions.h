#pragma once
#include "IniFile.h"
#include "TripTypes.h"
#include <array>

namespace harbek {

// The times that a summary report shows.
struct ReportDefinition {
    struct Row {
        bool use = false;
        TimeSlot time{0, -1}; // neither day nor period chosen
    };
    std::string name{};
    std::array<Row, 4> rows{};
};

std::span<const ReportDefinition> StandardReports();

// The user's own definitions, kept in the settings for all projects. While there is none, a general
// one is made.
class CustomReports {
public:
    explicit CustomReports(IniFile& file);

    NamedList DoPopulateList() const;
    ReportDefinition DoLoadReport(Id id) const;
    Id DoFindReportID() const; // for a new one
    void DoSaveReport(Id id, const ReportDefinition& definition);
    void DoRemoveReport(Id id);

private:
    void DoCreateGeneralReport();

    IniFile& settings;
};

} // namespace harbek
