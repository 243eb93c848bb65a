#include "snmp/TableBuilder.h"
#include "snmp/ObjectNames.h"
#include <sstream>

namespace caldrin::object_table {
namespace {

void AddNames(Rows& rows, const Oid& start, const std::string& pattern) {
    const size_t open = pattern.find('{'), close = pattern.find('}');
    if (open == pattern.npos) return rows.push_back({.oid = ParseOid(pattern, start)});
    std::istringstream ranges(pattern.substr(open + 1, close - open - 1));
    for (std::string range; std::getline(ranges, range, ',');)
        for (int number = std::stoi(range); number <= std::stoi(range.substr(range.find('-') + 1));
             ++number)
            AddNames(rows, start,
                     pattern.substr(0, open) + std::to_string(number) + pattern.substr(close + 1));
}

} // namespace

TableBuilder::TableBuilder() {
    for (const ObjectNames& group : kObjectNames) {
        std::istringstream words{std::string(group.names)};
        for (std::string word; words >> word;) AddNames(rows, ParseOid(group.start), word);
    }
    for (SnmpObject& row : rows) row.flags = kConstant;
    for (const char* twice : {"3.2.12.1.3.1", "3.2.12.1.32.5.1.1"})
        rows.push_back({.oid = NemaOid(twice), .flags = kConstant | kHidden});
    std::ranges::stable_sort(rows, std::less(), &SnmpObject::oid);
}

void TableBuilder::Group(std::string_view name, Columns columns, SnmpObject::Level first,
                         SnmpObject::Level second) {
    const Oid group = ParseOid(name, start);
    for (SnmpObject& row : rows)
        if (row.oid.length == group.length + 1 && row.oid.StartsWith(group))
            row.level = {first, second};
    for (auto [column, row] : columns) {
        row.oid = group + column;
        row.level = {SnmpObject::Level{first.limit,
                                       row.level[0].stride ? row.level[0].stride : first.stride},
                     second};
        rows.at(std::ranges::find(rows, row.oid, &SnmpObject::oid) - rows.begin()) = row;
    }
}

void TableBuilder::Counters(std::string_view name) {
    for (SnmpObject& row : rows)
        if (row.oid.StartsWith(ParseOid(name, start))) row.type = kTagCounter, row.size = 4;
}

} // namespace caldrin::object_table
