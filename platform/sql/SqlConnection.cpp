#include "SqlConnection.h"
#include "Arithmetic.h"
#include "CodePageText.h"
#include <charconv>
#include <sqlite3.h>

namespace {

[[noreturn]] void Fail(sqlite3* database) {
    throw SqlError(sqlite3_errmsg(database));
}

void Check(sqlite3* database, int result) {
    if (result != SQLITE_OK) Fail(database);
}

SqlValue ValueOf(sqlite3_value* value) {
    switch (sqlite3_value_type(value)) {
    case SQLITE_NULL: return std::monostate{};
    case SQLITE_INTEGER: return static_cast<int64_t>(sqlite3_value_int64(value));
    case SQLITE_FLOAT: return sqlite3_value_double(value);
    default: {
        const auto* bytes = static_cast<const char*>(sqlite3_value_blob(value));
        return std::string(bytes ? bytes : "", sqlite3_value_bytes(value));
    }
    }
}

void Answer(sqlite3_context* context, const SqlValue& value) {
    if (const auto* whole = std::get_if<int64_t>(&value))
        sqlite3_result_int64(context, *whole);
    else if (const auto* real = std::get_if<double>(&value))
        sqlite3_result_double(context, *real);
    else if (const auto* text = std::get_if<std::string>(&value))
        sqlite3_result_text(context, text->data(), static_cast<int>(text->size()),
                            SQLITE_TRANSIENT);
    else
        sqlite3_result_null(context);
}

void CallFunction(sqlite3_context* context, int count, sqlite3_value** values) {
    std::vector<SqlValue> arguments;
    for (int i = 0; i < count; ++i) arguments.push_back(ValueOf(values[i]));
    try {
        Answer(context,
               (*static_cast<SqlConnection::Function*>(sqlite3_user_data(context)))(arguments));
    } catch (const std::exception& e) { sqlite3_result_error(context, e.what(), -1); }
}

} // namespace

const SqlValue& SqlRow::operator[](int column) const {
    if (column < 0 || column >= Count()) ThrowRangeError("column of a row");
    return fields[column];
}

const SqlValue& SqlRow::operator[](std::string_view column) const {
    for (int i = 0; i < Count(); ++i)
        if (SameText(Name(i), column)) return fields[i];
    throw RangeError("There is no column \"" + std::string(column) + "\"");
}

int64_t SqlRow::ToInt(const SqlValue& value) {
    if (const auto* whole = std::get_if<int64_t>(&value)) return *whole;
    const double real = ToReal(value);
    return std::abs(real) < 9e18 ? static_cast<int64_t>(real) : 0;
}

double SqlRow::ToReal(const SqlValue& value) {
    if (const auto* whole = std::get_if<int64_t>(&value)) return static_cast<double>(*whole);
    if (const auto* real = std::get_if<double>(&value)) return *real;
    double number = 0;
    if (const auto* text = std::get_if<std::string>(&value))
        std::from_chars(text->data(), text->data() + text->size(), number);
    return number;
}

std::string SqlRow::ToText(const SqlValue& value) {
    if (const auto* text = std::get_if<std::string>(&value)) return *text;
    char number[40];
    std::to_chars_result end{number, std::errc()};
    if (const auto* whole = std::get_if<int64_t>(&value))
        end = std::to_chars(number, number + sizeof number, *whole);
    if (const auto* real = std::get_if<double>(&value))
        end = std::to_chars(number, number + sizeof number, *real);
    return std::string(number, end.ptr);
}

SqlStatement::SqlStatement(sqlite3* database, std::string_view sql) {
    sqlite3_stmt* prepared = nullptr;
    const char* rest = nullptr;
    Check(database,
          sqlite3_prepare_v2(database, sql.data(), static_cast<int>(sql.size()), &prepared, &rest));
    statement.reset(prepared);
    if (!prepared) throw SqlError("not a statement");
    if (!Trim(std::string_view(rest, sql.data() + sql.size() - rest)).empty())
        throw SqlError("more than one statement");
}

void SqlStatement::Finalize::operator()(sqlite3_stmt* s) const {
    sqlite3_finalize(s);
}

void SqlStatement::Reset() {
    sqlite3_reset(statement.get());
    sqlite3_clear_bindings(statement.get());
}

void SqlStatement::BindValue(int index, const SqlValue& value) {
    sqlite3_stmt* s = statement.get();
    int result = SQLITE_OK;
    if (const auto* whole = std::get_if<int64_t>(&value))
        result = sqlite3_bind_int64(s, index, *whole);
    else if (const auto* real = std::get_if<double>(&value))
        result = sqlite3_bind_double(s, index, *real);
    else if (const auto* text = std::get_if<std::string>(&value))
        result = sqlite3_bind_text64(s, index, text->data(), text->size(), SQLITE_TRANSIENT,
                                     SQLITE_UTF8);
    else
        result = sqlite3_bind_null(s, index);
    Check(sqlite3_db_handle(s), result);
}

SqlStatement& SqlStatement::BindName(std::string_view parameter, const SqlValue& value) {
    const int index = sqlite3_bind_parameter_index(statement.get(), std::string(parameter).c_str());
    if (index == 0) throw SqlError("no such parameter: " + std::string(parameter));
    BindValue(index, value);
    return *this;
}

bool SqlStatement::Next() {
    const int result = sqlite3_step(statement.get());
    if (result == SQLITE_ROW) return true;
    if (result == SQLITE_DONE) {
        sqlite3_reset(statement.get());
        return false;
    }
    const std::string problem = sqlite3_errmsg(sqlite3_db_handle(statement.get()));
    sqlite3_reset(statement.get());
    throw SqlError(problem);
}

SqlRow SqlStatement::Row() const {
    sqlite3_stmt* s = statement.get();
    const int count = sqlite3_column_count(s);
    if (!names || static_cast<int>(names->size()) != count) {
        std::vector<std::string> columns;
        for (int i = 0; i < count; ++i) columns.emplace_back(sqlite3_column_name(s, i));
        names = std::make_shared<const std::vector<std::string>>(std::move(columns));
    }
    std::vector<SqlValue> values;
    for (int i = 0; i < count; ++i) values.push_back(ValueOf(sqlite3_column_value(s, i)));
    return SqlRow(names, std::move(values));
}

std::vector<SqlRow> SqlStatement::Rows() {
    std::vector<SqlRow> rows;
    while (Next()) rows.push_back(Row());
    return rows;
}

SqlConnection::SqlConnection(const std::string& file) {
    sqlite3* opened = nullptr;
    const int result = sqlite3_open(file.c_str(), &opened);
    database.reset(opened);
    if (result != SQLITE_OK) Fail(opened);
    sqlite3_busy_timeout(opened, 5000);
    EnforceForeignKeys(true);
}

void SqlConnection::Close::operator()(sqlite3* db) const {
    sqlite3_close_v2(db);
}

void SqlConnection::Execute(const std::string& script) {
    Check(database.get(), sqlite3_exec(database.get(), script.c_str(), nullptr, nullptr, nullptr));
}

int64_t SqlConnection::LastInsertId() const {
    return sqlite3_last_insert_rowid(database.get());
}
int SqlConnection::Changes() const {
    return sqlite3_changes(database.get());
}
void SqlConnection::EnforceForeignKeys(bool on) {
    Execute(on ? "PRAGMA foreign_keys = ON" : "PRAGMA foreign_keys = OFF");
}
bool SqlConnection::InTransaction() const {
    return sqlite3_get_autocommit(database.get()) == 0;
}

void SqlConnection::CreateFunction(const std::string& name, int arguments, Function function) {
    const auto free = [](void* f) { delete static_cast<Function*>(f); };
    Check(database.get(), sqlite3_create_function_v2(database.get(), name.c_str(), arguments,
                                                     SQLITE_UTF8, new Function(std::move(function)),
                                                     CallFunction, nullptr, nullptr, free));
}

SqlConnection::Transaction::~Transaction() {
    if (!committed && connection.InTransaction())
        sqlite3_exec(connection.database.get(), "ROLLBACK", nullptr, nullptr, nullptr);
}

void SqlConnection::Transaction::Commit() {
    connection.Execute("COMMIT");
    committed = true;
}

namespace {
std::string Enclosed(std::string_view text, char mark) {
    std::string out{mark};
    for (const char c : text) out += c == mark ? std::string(2, c) : std::string(1, c);
    return out + mark;
}
} // namespace

std::string SqlText(std::string_view text) {
    return Enclosed(text, '\'');
}
std::string SqlName(std::string_view name) {
    return Enclosed(name, '"');
}
