#pragma once
#include "snmp/ObjectRows.h"
#include "snmp/ObjectTable.h"
#include "state/ControllerState.h"

// The words in which the object table is written down.
namespace caldrin::object_table {

using namespace firmware::rows;
using Rows = std::vector<SnmpObject>;

#define FIELD(path) (StateField{STATE_PLACE(path), sizeof(std::declval<ControllerState>().path)})
#define DB(path) FIELD(database.path)
#define WORK(path) FIELD(work.path)

inline Row Control(StateField field, int maximum = 255) {
    return Number(field, 0, maximum).Handler(kRemoteControl, kSideEffects);
}
inline Row List(StateField field) {
    return Text(field, kTagOctets, 16).Flags(kTransactionOnly);
}

// All rows by their names; then each group says what its columns are. A row that nobody describes
// reads 0.
class TableBuilder {
public:
    using Columns = std::initializer_list<std::pair<int, Row>>;

    TableBuilder();

    void Under(const Oid& oid) { start = oid; } // the names that follow count from here
    void Group(std::string_view name, Columns columns, SnmpObject::Level first = {},
               SnmpObject::Level second = {});
    void Counters(std::string_view name); // all rows below it

    Rows rows{1};

private:
    Oid start{};
};

void DescribeMakerObjects(TableBuilder& t);

} // namespace caldrin::object_table
