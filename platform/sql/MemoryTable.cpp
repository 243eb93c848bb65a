#include "MemoryTable.h"

MemoryTable::MemoryTable(SqlConnection& database, std::string name)
    : connection(database), table(SqlName(name)) {}

void MemoryTable::Recreate(const std::vector<Column>& columns) {
    std::string definitions;
    for (const Column& column : columns)
        definitions += (definitions.empty() ? "" : ",") + SqlName(column.name) + " " + column.type;
    shown.clear();
    filter.clear();
    connection.Execute("DROP TABLE IF EXISTS " + table + "; Create Table " + table + "(" +
                       definitions + ")");
    columnCount = columns.size();
}

void MemoryTable::Fill(const std::vector<Record>& records) {
    std::vector<std::string> parameters;
    std::string list;
    for (std::size_t column = 0; column < columnCount; ++column) {
        parameters.push_back(":c" + std::to_string(column));
        list += (column > 0 ? "," : "") + parameters.back();
    }
    SqlConnection::Transaction whole(connection);
    connection.Execute("delete from " + table);
    SqlStatement insert = connection.Prepare("Insert into " + table + " VALUES (" + list + ")");
    for (const Record& record : records) {
        insert.Reset();
        for (std::size_t column = 0; column < columnCount; ++column)
            insert.BindName(parameters[column], record.at(column));
        insert.Run();
    }
    whole.Commit();
    Refresh();
}

void MemoryTable::SetFilter(std::string condition) {
    filter = std::move(condition);
    Refresh();
}

void MemoryTable::Refresh() {
    shown = connection.Query("Select * from " + table + (filter.empty() ? "" : " where " + filter) +
                             " order by rowid");
    if (OnChanged) OnChanged();
}
