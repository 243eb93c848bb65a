#pragma once
#include <span>
#include <string>
#include <vector>

// The database of the trip-generation program. It lives in memory and is built at every start:
// tables and indexes, then the catalogue's rows, then triggers and views.
namespace harbek {

enum class ColumnKind { Integer, Bit, Real, Text, Date };

struct Column {
    const char* name;
    ColumnKind kind = ColumnKind::Integer;
    int length = 0; // of a text; documentation only
    bool nullable = false;
    const char* byDefault = nullptr;
};

struct Table {
    const char* name;
    const char* key;
    std::vector<Column> columns; // behind the key
};

std::span<const Table> ReferenceTables(); // parents first
std::span<const Table> ProjectTables();

struct DBSchema {
    static std::string TablesAndIndexes();
    static std::string Triggers();
    static std::string Views();
};

} // namespace harbek
