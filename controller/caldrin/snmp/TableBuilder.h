#pragma once
#include "snmp/ObjectTable.h"
#include "state/ControllerState.h"

// The words in which the object table is written down.
namespace caldrin::object_table {

using Rows = std::vector<SnmpObject>;

struct Field {
    Place at;
    size_t size;
};
#define FIELD(path)                                                                                                              \
    Field {                                                                                                                      \
        STATE_PLACE(path), sizeof(std::declval<ControllerState>().path)                                                          \
    }
#define DB(path) FIELD(database.path)
#define WORK(path) FIELD(work.path)

// A row, said in one line: Number(DB(x), 1, 4).Flags(kTransactionOnly).
struct Row : SnmpObject {
    Row Type(uint8_t value) { return type = value, *this; }
    Row Flags(uint16_t value) { return flags |= value, *this; }
    Row Handler(ObjectHandler value, uint8_t newAccess = 0) {
        return handler = value, access = newAccess ? newAccess : access, *this;
    }
    Row ReadOnly() { return access = kReadOnly, *this; }
    Row Stride(size_t octets) { return level[0].stride = uint16_t(octets), *this; }
    Row OneOctetInBlocks() { return blockSize = 1, *this; }
    Row Lengths(Field field, uint8_t atLeast = 0) { return lengths = field.at, shortest = atLeast, *this; }
};

inline Row Number(Field field, int64_t minimum = 0, int64_t maximum = -1) {
    return {{.access = kReadWrite,
             .size = uint8_t(field.size),
             .minimum = minimum,
             .maximum = maximum >= 0 ? maximum : (int64_t(1) << 8 * field.size) - 1,
             .at = field.at}};
}
inline Row Status(Field field, uint8_t type = kTagInteger) {
    return Number(field).ReadOnly().Type(type);
}
inline Row Control(Field field, int maximum = 255) {
    return Number(field, 0, maximum).Handler(kRemoteControl, kSideEffects);
}
inline Row Text(Field field, uint8_t type = kTagOctets, int maximum = 255) {
    return Number(field, 0, maximum).Type(type);
}
inline Row List(Field field) {
    return Text(field, kTagOctets, 16).Flags(kTransactionOnly);
}
inline Row Counted(Field field) {
    return Text({field.at, field.size - 1}, kCountedText);
}
inline Row Constant(int value, uint8_t type = kTagInteger) {
    return {{.type = type, .size = uint8_t(type != kTagInteger ? 4 : value > 255 ? 2 : 1), .maximum = value, .flags = kConstant}};
}
inline Row Index(uint8_t ofLevel = 1) {
    return {{.indexColumn = ofLevel}};
}
inline Row Computed(ObjectHandler handler, uint8_t size = 1, uint8_t type = kTagInteger) {
    return {{.type = type, .size = size, .flags = kComputed, .handler = handler}};
}
inline Row Special(ObjectHandler handler, uint8_t type = kTagOctets, uint16_t flags = 0) {
    return {{.access = kSpecial, .type = type, .flags = flags, .handler = handler}};
}

// All rows by their names; then each group says what its columns are. A row that nobody describes reads 0.
class TableBuilder {
public:
    using Columns = std::initializer_list<std::pair<int, Row>>;

    TableBuilder();

    void Under(const Oid& oid) { start = oid; } // the names that follow count from here
    void Group(std::string_view name, Columns columns, SnmpObject::Level first = {}, SnmpObject::Level second = {});
    void Counters(std::string_view name); // all rows below it

    Rows rows{1};

private:
    Oid start{};
};

void DescribeMakerObjects(TableBuilder& t);

} // namespace caldrin::object_table
