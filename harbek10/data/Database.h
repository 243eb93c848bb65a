#pragma once
#include "TripTypes.h"
#include <map>

class IPrompts;

namespace harbek {

// The data module's way to its connection: statements that are prepared once, transactions that
// nest, and the mark of unsaved changes. Rows come by value, so no query disturbs another.
// Connection and prompts must outlive it.
class Database {
public:
    Database(SqlConnection& connection, IPrompts& user) : conSqlite(connection), prompts(user) {}
    Database(const Database&) = delete;
    Database& operator=(const Database&) = delete;

    SqlConnection& conSqlite;
    bool FHasChanged = false;

    template <typename... Args> Rows Query(std::string_view sql, const Args&... args) {
        return Prepared(sql).Bind(args...).Rows();
    }

    // The first value of the first row; NULL, 0 or the empty text without one.
    template <typename... Args> SqlValue Value(std::string_view sql, const Args&... args) {
        return FirstValue(Prepared(sql).Bind(args...));
    }
    template <typename... Args> Id Int(std::string_view sql, const Args&... args) {
        return SqlRow::ToInt(Value(sql, args...));
    }
    template <typename... Args> std::string Text(std::string_view sql, const Args&... args) {
        return SqlRow::ToText(Value(sql, args...));
    }
    // of "SELECT id, name"
    template <typename... Args> NamedList List(std::string_view sql, const Args&... args) {
        return NamesIn(Query(sql, args...));
    }

    // Both answer the id of the row last inserted. Change marks the project as changed.
    template <typename... Args> Id Run(std::string_view sql, const Args&... args) {
        Prepared(sql).Bind(args...).Run();
        return GetLastID();
    }
    template <typename... Args> Id Change(std::string_view sql, const Args&... args) {
        const Id id = Run(sql, args...);
        FHasChanged = true;
        return id;
    }
    Id GetLastID() const { return conSqlite.LastInsertId(); }

    // All of the work or, when it throws, nothing of it and of the work around it; the mark of
    // changes goes back too.
    void Transacted(const std::function<void()>& work);

    // As Transacted; a failure is shown behind `preface` and answered with false.
    bool Attempt(const std::string& preface, const std::function<void()>& work);
    void Tell(const std::string& text);

protected:
    int64_t Revision(); // differs after every change of any table, and after every rollback

private:
    SqlStatement& Prepared(std::string_view sql);
    static SqlValue FirstValue(SqlStatement& statement);
    static NamedList NamesIn(const Rows& rows);
    void BeginTrans();
    void EndTrans();

    IPrompts& prompts;
    std::map<std::string, SqlStatement, std::less<>> statements;
    int depth = 0;
    int64_t rollbacks = 0;
};

std::string DoMakeNewCleanGUID(); // 32 hexadecimal digits

// A table of a window's own, gone with this object.
class WorkingTable {
public:
    WorkingTable(SqlConnection& connection, const std::string& prefix, const std::string& columns);
    ~WorkingTable();
    WorkingTable(const WorkingTable&) = delete;
    WorkingTable& operator=(const WorkingTable&) = delete;

    const std::string name;

private:
    SqlConnection& database;
};

} // namespace harbek
