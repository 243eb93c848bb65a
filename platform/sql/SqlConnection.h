#pragma once
#include "Errors.h"
#include <cstdint>
#include <functional>
#include <memory>
#include <span>
#include <string>
#include <string_view>
#include <variant>
#include <vector>

struct sqlite3;
struct sqlite3_stmt;

// its message is the engine's own text, or that of the trigger that refused
PON_ERROR_CLASS(SqlError, TPonError);

// Null, whole number, real number or text. Texts reach the database byte by byte; its own text
// functions expect UTF-8.
using SqlValue = std::variant<std::monostate, int64_t, double, std::string>;

class SqlRow {
public:
    SqlRow(std::shared_ptr<const std::vector<std::string>> columns, std::vector<SqlValue> values)
        : names(std::move(columns)), fields(std::move(values)) {}

    int Count() const { return static_cast<int>(fields.size()); }
    const std::string& Name(int column) const { return names->at(column); }
    const SqlValue& operator[](int column) const; // RangeError for a column that there isn't
    const SqlValue& operator[](std::string_view column) const;

    // The value as the type that is asked for; null is 0 or the empty text.
    template <typename Column> bool IsNull(Column column) const {
        return (*this)[column].index() == 0;
    }
    template <typename Column> int64_t Int(Column column) const { return ToInt((*this)[column]); }
    template <typename Column> double Real(Column column) const { return ToReal((*this)[column]); }
    template <typename Column> std::string Text(Column column) const {
        return ToText((*this)[column]);
    }

    static int64_t ToInt(const SqlValue& value);
    static double ToReal(const SqlValue& value);
    static std::string ToText(const SqlValue& value);

private:
    std::shared_ptr<const std::vector<std::string>> names;
    std::vector<SqlValue> fields;
};

// A statement that is prepared once and run many times. Others may run on the same connection
// between its rows.
class SqlStatement {
public:
    SqlStatement(sqlite3* database, std::string_view sql);

    // to ?1, ?2 ... in their order; ends a running query
    template <typename... Args> SqlStatement& Bind(const Args&... args) {
        Reset();
        int index = 0;
        (BindValue(++index, Value(args)), ...);
        return *this;
    }
    // ":name"; call Reset before the first one
    SqlStatement& BindName(std::string_view parameter, const SqlValue& value);
    void Reset();

    bool Next(); // false after the last row
    SqlRow Row() const;
    std::vector<SqlRow> Rows(); // all that are left
    void Run() {
        while (Next()) {}
    }

private:
    static SqlValue Value(const SqlValue& value) { return value; }
    static SqlValue Value(std::nullptr_t) { return std::monostate{}; }
    static SqlValue Value(std::string_view text) { return std::string(text); }
    static SqlValue Value(const std::string& text) { return text; }
    static SqlValue Value(const char* text) { return std::string(text); }
    template <typename Number>
    requires std::is_arithmetic_v<Number> || std::is_enum_v<Number>
    static SqlValue Value(Number number) {
        if constexpr (std::is_floating_point_v<Number>)
            return static_cast<double>(number);
        else
            return static_cast<int64_t>(number);
    }
    void BindValue(int index, const SqlValue& value);

    struct Finalize {
        void operator()(sqlite3_stmt* statement) const;
    };
    std::unique_ptr<sqlite3_stmt, Finalize> statement;
    mutable std::shared_ptr<const std::vector<std::string>> names;
};

// One database, in memory unless a file is named. Declared foreign keys are enforced. Values always
// travel as parameters, never inside the statement's text.
class SqlConnection {
public:
    explicit SqlConnection(const std::string& file = ":memory:");

    void Execute(const std::string& script); // any number of statements, in their order
    SqlStatement Prepare(std::string_view sql) { return SqlStatement(database.get(), sql); }
    template <typename... Args>
    std::vector<SqlRow> Query(std::string_view sql, const Args&... args) {
        return Prepare(sql).Bind(args...).Rows();
    }
    // the count of changed rows
    template <typename... Args> int Run(std::string_view sql, const Args&... args) {
        Prepare(sql).Bind(args...).Run();
        return Changes();
    }

    int64_t LastInsertId() const;
    int Changes() const;
    void EnforceForeignKeys(bool on); // has no effect inside a transaction

    // A function for use in statements. It may run statements of its own; an exception makes the
    // calling one fail.
    using Function = std::function<SqlValue(std::span<const SqlValue>)>;
    void CreateFunction(const std::string& name, int arguments, Function function);

    // False as well after a trigger has rolled the whole transaction back.
    bool InTransaction() const;

    // Everything up to Commit, or nothing.
    class Transaction {
    public:
        explicit Transaction(SqlConnection& c) : connection(c) { connection.Execute("BEGIN"); }
        ~Transaction();
        Transaction(const Transaction&) = delete;
        Transaction& operator=(const Transaction&) = delete;
        void Commit(); // SqlError when it has been rolled back meanwhile

    private:
        SqlConnection& connection;
        bool committed = false;
    };

private:
    struct Close {
        void operator()(sqlite3* database) const;
    };
    std::unique_ptr<sqlite3, Close> database;
};

// A text or a name as it stands in a statement; for schemas, which can't have parameters.
std::string SqlText(std::string_view text);
std::string SqlName(std::string_view name);
