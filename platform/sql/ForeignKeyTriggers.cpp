#include "ForeignKeyTriggers.h"
#include "SqlConnection.h"

namespace {

std::string Refuse(const std::string& operation, const std::string& table,
                   const std::string& trigger) {
    return "SELECT RAISE(ROLLBACK, " +
           SqlText(operation + " on table " + table + " violates foreign key constraint " +
                   trigger) +
           ")";
}

std::string Trigger(const std::string& name, const std::string& event, const std::string& table,
                    const std::string& body) {
    return "CREATE TRIGGER " + SqlName(name) + " BEFORE " + event + " ON " + SqlName(table) +
           " FOR EACH ROW BEGIN\r\n  " + body + ";\r\nEND;\r\n";
}

} // namespace

ForeignKeyTriggers::ForeignKeyTriggers(const ForeignKey& key) {
    const std::string stem =
        key.child + "_" + key.column + "_" + key.parent + "_" + key.parentColumn;
    const auto nameOr = [&](const std::string& own) { return own.empty() ? stem : own; };
    const auto shown = [&](const std::string& prefix, const std::string& own) {
        return prefix + (key.messageName.empty() ? nameOr(own) : key.messageName);
    };

    const std::string child = SqlName(key.child), column = SqlName(key.column);
    const std::string parent = SqlName(key.parent), parentColumn = SqlName(key.parentColumn);
    const std::string orphan =
        " WHERE " + (key.nullable ? "NEW." + column + " IS NOT NULL AND " : std::string()) +
        "(SELECT " + parentColumn + " FROM " + parent + " WHERE " + parentColumn + " = NEW." +
        column + ") IS NULL";
    const std::string children = child + " WHERE " + column + " = OLD." + parentColumn;

    onInsert = Trigger("fki_" + nameOr(key.insertName), "INSERT", key.child,
                       Refuse("insert", key.child, shown("fki_", key.insertName)) + orphan);
    onUpdate = Trigger("fku_" + nameOr(key.updateName), "UPDATE", key.child,
                       Refuse("update", key.child, shown("fku_", key.updateName)) + orphan);
    onDelete = Trigger("fkd_" + nameOr(key.deleteName), "DELETE", key.parent,
                       key.cascade ? "DELETE FROM " + children
                                   : Refuse("delete", key.parent, shown("fkd_", key.deleteName)) +
                                         " WHERE EXISTS (SELECT 1 FROM " + children + ")");
}
