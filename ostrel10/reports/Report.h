#pragma once
#include "WarrantRuleSet.h"
#include <span>

namespace ostrel {

// Where the user's copies of the templates, data files and charts lie side by side, with a closing
// slash; empty when no templates are installed.
std::string GetReportsFolder();

// The picture of a warrant's chart there; the pedestrian warrant has a second.
std::string ChartFile(std::string_view stem, const Intersection& intersection, int chart = 0);

// A file of tab-separated cells, put together in memory.
class DataFile {
public:
    using Cells = std::vector<std::string>;
    DataFile(std::string name, const Cells& titles);

    void AddRow(const Cells& cells); // a tab or a line end within a cell becomes a blank
    void AddEmptyRow(const Intersection& intersection, int tabs = 5);

    std::string name, text;
};
using DataFiles = std::vector<DataFile>;

// Writes the data files that a report's template reads; docs/warrant-study.md has their rules. It
// evaluates through the program's rule set, which afterwards holds the results of the last
// intersection.
class Report {
public:
    virtual ~Report() = default;

    // False when anything is missing: `error` says why, and the template must not be shown.
    bool WriteData(const Study* study, std::span<Intersection* const> intersections);
    bool WriteHeaderFooter(const Study& study);
    bool IsOffered() const { return OfferedBy(GetWarrantRuleSet()); }

    // called after each warrant or listing
    [[nodiscard]] Subscription SubscribeToRuleSet(std::function<void()> step);
    // The reports with charts call it with each intersection before they write it.
    [[nodiscard]] Subscription AddListener(std::function<void(Intersection*)> listener);

    std::string key;  // tells the host how many steps an intersection takes
    std::string stem; // of the template; the volume listings choose it while they write
    std::string error;
    Event1<Intersection*> listeners;

protected:
    explicit Report(std::string stem, std::string key = "")
        : key(std::move(key)), stem(std::move(stem)) {}

    virtual bool OfferedBy(const WarrantRuleSet&) const { return true; }
    virtual DataFiles Begin(const Study& study) = 0; // with their header rows
    virtual void Write(Intersection& intersection, WarrantRuleSet& rules, DataFiles& files) = 0;

private:
    bool Save(const DataFile& file);
};

// By its stem: "Matrix", "RawVolumes4", "Warrant4_2009". "Warrant4" is the current standard's form.
// Null for any other.
std::unique_ptr<Report> MakeReport(std::string_view stem);

} // namespace ostrel
