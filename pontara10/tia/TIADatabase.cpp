#include "TIADatabase.h"
#include "CommonExceptionsUnit.h"
#include <algorithm>

namespace {

// "int TdmTIA::DoAddOrigin(int, ...)" gives "TdmTIA.DoAddOrigin".
std::string MethodLabel(std::string signature) {
    constexpr std::string_view unnamed = "(anonymous namespace)::";
    for (std::size_t at; (at = signature.find(unnamed)) != std::string::npos;)
        signature.erase(at, unnamed.size());
    signature.resize(std::min(signature.find('('), signature.size()));
    std::string label = signature.substr(signature.find_last_of(" &*") + 1);
    if (const std::size_t scope = label.find("::"); scope != std::string::npos)
        label.replace(scope, 2, ".");
    return label;
}

std::vector<std::string> ParameterNames(std::string_view sql) {
    std::vector<std::string> names;
    for (std::size_t start = sql.find(':'); start != std::string_view::npos;
         start = sql.find(':', start + 1)) {
        std::size_t end = start + 1;
        while (end < sql.size() &&
               (std::isalnum(static_cast<unsigned char>(sql[end])) || sql[end] == '_'))
            ++end;
        const std::string name(sql.substr(start, end - start));
        if (std::ranges::find(names, name) == names.end()) names.push_back(name);
    }
    return names;
}

} // namespace

TIADatabase::Batch& TIADatabase::Prepared(std::string_view sql) {
    if (const auto known = prepared.find(sql); known != prepared.end()) return known->second;
    std::vector<std::string> order = ParameterNames(sql);
    std::erase(order, ":TIA_ID");
    Batch batch{.commands = {}, .arguments = order.size()};
    for (std::size_t start = 0; start < sql.size();) {
        const std::string_view text = sql.substr(start, sql.find(';', start) - start);
        Command command{conSqlite.Prepare(text), {}};
        for (const std::string& name : ParameterNames(text)) {
            const auto place = std::ranges::find(order, name);
            command.parameters.emplace_back(
                name, place == order.end() ? -1 : static_cast<int>(place - order.begin()));
        }
        batch.commands.push_back(std::move(command));
        start += text.size() + 1;
    }
    return prepared.emplace(sql, std::move(batch)).first->second;
}

std::vector<SqlRow> TIADatabase::Execute(const Statement& statement,
                                         const std::vector<SqlValue>& arguments) {
    try {
        Batch& batch = Prepared(statement.sql);
        if (arguments.size() != batch.arguments)
            throw SqlError("wrong number of values for " + std::string(statement.sql));
        std::vector<SqlRow> rows;
        const auto run = [&] {
            for (Command& command : batch.commands) {
                command.statement.Reset();
                for (const auto& [name, argument] : command.parameters)
                    command.statement.BindName(name,
                                               argument < 0 ? Value(iTIAID) : arguments[argument]);
                rows = command.statement.Rows();
            }
        };
        batch.commands.size() > 1 ? Atomically(run) : run();
        return rows;
    } catch (std::exception& e) {
        RaisePreparedException(e, statement.label.empty()
                                      ? MethodLabel(statement.caller.function_name())
                                      : statement.label);
    }
}

void TIADatabase::Atomically(const std::function<void()>& work) {
    if (conSqlite.InTransaction()) return work();
    SqlConnection::Transaction transaction(conSqlite);
    work();
    transaction.Commit();
}
