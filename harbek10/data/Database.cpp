#include "Database.h"
#include "CodePageText.h"
#include "Prompts.h"
#include <random>

namespace harbek {

SqlStatement& Database::Prepared(std::string_view sql) {
    const auto found = statements.find(sql);
    return found != statements.end()
               ? found->second
               : statements.emplace(sql, conSqlite.Prepare(sql)).first->second;
}

SqlValue Database::FirstValue(SqlStatement& statement) {
    if (!statement.Next()) return {};
    SqlValue value = statement.Row()[0];
    statement.Reset();
    return value;
}

NamedList Database::NamesIn(const Rows& rows) {
    NamedList list;
    for (const SqlRow& row : rows) list.push_back({row.Int(0), row.Text(1)});
    return list;
}

int64_t Database::Revision() {
    return Int("SELECT total_changes()") + rollbacks;
}

void Database::BeginTrans() {
    if (depth == 0) conSqlite.Execute("BEGIN TRANSACTION");
    ++depth;
}

void Database::EndTrans() {
    if (depth == 1 && conSqlite.InTransaction()) conSqlite.Execute("COMMIT");
    --depth;
}

void Database::Transacted(const std::function<void()>& work) {
    const bool hadChanged = FHasChanged;
    BeginTrans();
    try {
        work();
        EndTrans();
    } catch (...) {
        --depth;
        ++rollbacks;
        FHasChanged = hadChanged;
        if (conSqlite.InTransaction()) conSqlite.Execute("ROLLBACK"); // a trigger may have done so
        throw;
    }
}

bool Database::Attempt(const std::string& preface, const std::function<void()>& work) {
    try {
        Transacted(work);
        return true;
    } catch (const TPonError& error) {
        prompts.Message({FromDisplay(preface + error.Message), mtError});
        return false;
    }
}

void Database::Tell(const std::string& text) {
    prompts.Message({FromDisplay(text)});
}

std::string DoMakeNewCleanGUID() {
    std::random_device random;
    std::string digits(32, '0');
    for (char& digit : digits) digit = "0123456789ABCDEF"[random() % 16];
    return digits;
}

WorkingTable::WorkingTable(SqlConnection& connection, const std::string& prefix,
                           const std::string& columns)
    : name(prefix + DoMakeNewCleanGUID()), database(connection) {
    database.Execute("CREATE TABLE " + name + " (" + columns + ")");
}

WorkingTable::~WorkingTable() {
    try {
        database.Execute("drop table " + name);
    } catch (const SqlError&) {} // then it goes with the database
}

} // namespace harbek
