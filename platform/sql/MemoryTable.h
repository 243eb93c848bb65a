#pragma once
#include "SqlConnection.h"

// A table that a window shows: its owner defines and fills it, and the window reads the records
// that pass the filter, in the order in which they came. Names of columns are compared without
// regard to case.
class MemoryTable {
public:
    struct Column {
        std::string name, type{}; // "TEXT", "REAL", "INTEGER" or none
    };
    using Record = std::vector<SqlValue>;

    MemoryTable(SqlConnection& connection, std::string name); // the connection outlives the table

    void Recreate(const std::vector<Column>& columns); // empty and unfiltered
    // in place of the former ones; all of them or none
    void Fill(const std::vector<Record>& records);

    const std::string& Filter() const { return filter; }
    void SetFilter(std::string condition); // SQL of the program's own; empty lets all pass

    const std::vector<SqlRow>& Records() const { return shown; }
    std::function<void()> OnChanged; // after Fill and SetFilter

private:
    void Refresh();

    SqlConnection& connection;
    const std::string table; // quoted
    std::size_t columnCount = 0;
    std::string filter;
    std::vector<SqlRow> shown;
};
