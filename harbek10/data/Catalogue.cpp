#include "Catalogue.h"
#include "CodePageText.h"
#include "SafeFileWriter.h"
#include "Schema.h"
#include "SpreadsheetCells.h"
#include "SqlConnection.h"
#include <algorithm>
#include <charconv>
#include <cmath>
#include <optional>
#include <sstream>

namespace harbek {
namespace {

template <typename Number> SqlValue NumberIn(const std::string& cell, const Column& column) {
    Number number{};
    const auto [end, error] = std::from_chars(cell.data(), cell.data() + cell.size(), number);
    if (error != std::errc() || end != cell.data() + cell.size() ||
        !std::isfinite(static_cast<double>(number)))
        throw TPonError(std::string(column.name) + " can't be \"" + cell + "\"");
    return number;
}

SqlValue ValueIn(const std::string& cell, const Column& column, char separator) {
    if (cell.empty()) return {};
    // A text that isn't in UTF-8 is in the code page.
    if (column.kind == ColumnKind::Text) return InCodePage(cell) == cell ? ToDisplay(cell) : cell;
    const std::string number = NumberInCell(cell, separator);
    return column.kind == ColumnKind::Real ? NumberIn<double>(number, column)
                                           : NumberIn<int64_t>(number, column);
}

// Takes the lines of one file into its table.
class TableLoader {
public:
    TableLoader(SqlConnection& database, const Table& table, std::string_view heading)
        : separator(SeparatorIn(heading)) {
        std::string names, parameters;
        for (const std::string& name : CellsOf(heading, separator)) {
            const auto found = std::ranges::find_if(
                table.columns, [&](const Column& c) { return SameText(c.name, name); });
            if (columns.empty() ? !SameText(name, table.key) : found == table.columns.end())
                throw TPonError(columns.empty()
                                    ? std::string("the first column must be ") + table.key
                                    : "there is no column \"" + name + "\"");
            columns.push_back(columns.empty() ? Column{table.key} : *found);
            names += std::string(names.empty() ? "" : ", ") + columns.back().name;
            parameters += std::string(parameters.empty() ? ":" : ", :") + columns.back().name;
        }
        insert = database.Prepare(std::string("INSERT INTO ") + table.name + " (" + names +
                                  ") VALUES (" + parameters + ")");
    }

    void Take(std::string_view line) {
        const std::vector<std::string> cells = CellsOf(line, separator);
        if (cells.size() != columns.size())
            throw TPonError(std::to_string(cells.size()) + " cells under " +
                            std::to_string(columns.size()) + " headings");
        const int64_t id = SqlRow::ToInt(ValueIn(cells.front(), columns.front(), separator));
        if (id < 1 || id >= kFirstCustomId)
            throw TPonError("the id must lie between 1 and " + std::to_string(kFirstCustomId - 1));
        insert->Reset();
        for (std::size_t i = 0; i < cells.size(); ++i)
            insert->BindName(std::string(":") + columns[i].name,
                             ValueIn(cells[i], columns[i], separator));
        insert->Run();
    }

private:
    char separator;
    std::vector<Column> columns;
    std::optional<SqlStatement> insert;
};

void LoadTable(SqlConnection& database, const Table& table, const std::filesystem::path& file,
               std::vector<std::string>& faults) {
    const std::string content = ReadWholeFile(file);
    if (content.empty()) faults.push_back(file.string() + " is missing or empty.");
    std::istringstream lines(
        content.substr(content.starts_with(kUtf8Signature) ? kUtf8Signature.size() : 0));
    std::optional<TableLoader> loader;
    int number = 1;
    for (std::string line; std::getline(lines, line); ++number) {
        if (line.find_first_not_of(",; \r\t") == std::string::npos) continue;
        try {
            if (loader)
                loader->Take(line);
            else
                loader.emplace(database, table, line);
        } catch (const TPonError& error) {
            faults.push_back(file.filename().string() + ", line " + std::to_string(number) + ": " +
                             error.Message);
            if (!loader) return;
        }
    }
}

} // namespace

std::vector<std::string> LoadCatalogue(SqlConnection& database,
                                       const std::filesystem::path& folder) {
    std::vector<std::string> faults;
    for (const Table& table : ReferenceTables())
        LoadTable(database, table, folder / (std::string(table.name) + ".csv"), faults);

    // A rate that claims an equation without giving one goes by its average.
    database.Run("UPDATE Rate SET HasEquation = 0 WHERE HasEquation AND (EqTypeID IS NULL OR "
                 "IFNULL(Coefficient, 0) = 0)");
    for (const char* table : {"Rate", "HarbekData_PassBy"}) {
        database.Run("DELETE FROM sqlite_sequence WHERE name = ?", table);
        database.Run("INSERT INTO sqlite_sequence (name, seq) VALUES (?, ?)", table,
                     kFirstCustomId - 1);
    }
    return faults;
}

} // namespace harbek
