#pragma once
#include "SqlConnection.h"
#include <map>
#include <source_location>

// Runs the statements of a traffic impact analysis (TIA) on the shared connection, which must
// outlive it.
//
// :TIA_ID is always the current TIA. The other parameters take the call's arguments in the order in
// which the text first names them. A text of several commands is a batch: it takes effect as a
// whole or not at all. Texts are UTF-8. An error leaves as a prepared exception under the
// statement's label, or else the calling method's: "TdmTIA.InsRoutes".
class TIADatabase {
public:
    struct Statement {
        template <typename Text>
        Statement(const Text& text, std::source_location at = std::source_location::current())
            : sql(text), caller(at) {}
        Statement(std::string_view text, std::string errorLabel)
            : sql(text), label(std::move(errorLabel)) {}
        std::string_view sql;
        std::string label;
        std::source_location caller;
    };

    explicit TIADatabase(SqlConnection& shared) : conSqlite(shared) {}

    template <typename... Args>
    std::vector<SqlRow> Rows(const Statement& statement, const Args&... args) {
        return Execute(statement, {Value(args)...});
    }
    template <typename... Args> void Run(const Statement& statement, const Args&... args) {
        Rows(statement, args...);
    }
    // the key of the new row
    template <typename... Args> int Insert(const Statement& statement, const Args&... args) {
        Rows(statement, args...);
        return static_cast<int>(conSqlite.LastInsertId());
    }
    // null without a row
    template <typename... Args> SqlValue First(const Statement& statement, const Args&... args) {
        const std::vector<SqlRow> rows = Rows(statement, args...);
        return rows.empty() ? SqlValue() : rows.front()[0];
    }
    // 0 without a row
    template <typename... Args> int Number(const Statement& statement, const Args&... args) {
        return static_cast<int>(SqlRow::ToInt(First(statement, args...)));
    }
    std::vector<SqlRow> Execute(const Statement& statement, const std::vector<SqlValue>& arguments);

    void Atomically(const std::function<void()>& work); // calls may nest

    SqlConnection& conSqlite;

protected:
    int iTIAID = -1;

private:
    template <typename T> static SqlValue Value(const T& value) {
        if constexpr (std::is_integral_v<T> || std::is_enum_v<T>)
            return static_cast<int64_t>(value);
        else
            return value;
    }

    struct Command {
        SqlStatement statement;
        // with the number of its argument, -1 for the TIA
        std::vector<std::pair<std::string, int>> parameters;
    };
    struct Batch {
        std::vector<Command> commands;
        std::size_t arguments = 0;
    };
    Batch& Prepared(std::string_view sql);

    std::map<std::string, Batch, std::less<>> prepared;
};

inline int IntOf(const SqlRow& row, std::string_view column) {
    return static_cast<int>(row.Int(column));
}
