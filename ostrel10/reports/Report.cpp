#include "Report.h"
#include "CodePageText.h"
#include "Folders.h"
#include "ReportColumns.h"
#include "SafeFileWriter.h"

namespace fs = std::filesystem;

namespace ostrel {

std::string GetReportsFolder() {
    std::error_code failed;
    fs::path installed = ProgramFolder() / "Reports";
    if (!fs::exists(installed, failed)) installed = ProgramFolder() / "../Reports";
    return fs::is_directory(installed, failed) ? (OwnCopy(installed) / "").string() : "";
}

std::string ChartFile(std::string_view stem, const Intersection& intersection, int chart) {
    return GetReportsFolder().append(stem) + (chart ? "BSecondChart_" : "Chart_") +
           intersection.id.ToString() + ".bmp";
}

DataFile::DataFile(std::string name, const Cells& titles) : name(std::move(name)) {
    if (!titles.empty()) AddRow(titles);
}

void DataFile::AddRow(const Cells& cells) {
    for (const std::string& cell : cells) {
        if (&cell != &cells.front()) text += '\t';
        for (const char c : cell) text += c == '\t' || c == '\r' || c == '\n' ? ' ' : c;
    }
    text += "\r\n";
}

void DataFile::AddEmptyRow(const Intersection& intersection, int tabs) {
    Cells cells(tabs + 1);
    cells.front() = intersection.id.ToString();
    AddRow(cells);
}

bool Report::WriteData(const Study* study, std::span<Intersection* const> intersections) {
    error.clear();
    if (!study)
        error = "No active study!";
    else if (!IsOffered())
        error = GetWarrantRuleSet().GetName() + std::string("has no such warrant.");
    if (!error.empty() || !WriteHeaderFooter(*study)) return false;
    DataFiles files = Begin(*study);
    for (Intersection* intersection : intersections)
        Write(*intersection, GetWarrantRuleSet(), files);
    return std::ranges::all_of(files, [this](const DataFile& file) { return Save(file); });
}

bool Report::WriteHeaderFooter(const Study& study) {
    const auto standard =
        std::ranges::find(kStandardNames, study.MUTCDMode.value, &StandardName::mode);
    DataFile file("HeaderFooter.txt", {"Header", "Footer", "State", "PrintPageNumber"});
    file.AddRow({study.reportHeader.value, study.reportFooter.value,
                 standard == std::end(kStandardNames) ? "" : standard->name,
                 Text(study.printPageNumber)});
    return Save(file);
}

bool Report::Save(const DataFile& file) {
    const std::string folder = GetReportsFolder();
    error = folder.empty() ? "The reports folder was not found."
                           : FromDisplay(ReplaceFile(folder + file.name, file.text));
    return error.empty();
}

Subscription Report::SubscribeToRuleSet(std::function<void()> step) {
    return GetWarrantRuleSet().changed.Subscribe(std::move(step));
}

Subscription Report::AddListener(std::function<void(Intersection*)> listener) {
    return listeners.Subscribe(std::move(listener));
}

} // namespace ostrel
