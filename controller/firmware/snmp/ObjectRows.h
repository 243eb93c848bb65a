#pragma once
#include "snmp/SnmpObject.h"

// Words in which a unit writes its object table down. Its file says what its state is
// (`using State = ControllerState;`), and then the objects, table by table:
//
//     t.Group("4.7.1",
//             {{1, Index()}, {2, Number(DB(pattern[0].patternCycleTime), 0, 999)}},
//             EACH(database.pattern));
namespace firmware::rows {

struct StateField {
    Place at;
    size_t size;
};
#define FIELD(path) (StateField{offsetof(State, path), sizeof(std::declval<State>().path)})
#define DB(path) FIELD(database.path)
#define WORK(path) FIELD(work.path)

// The index levels of an array of records, or of an array of such arrays.
using Level = SnmpObject::Level;
using Levels = std::array<Level, 4>;
template <class Array> Levels LevelsOf(size_t depth = 0, Levels levels = {}) {
    if constexpr (std::is_array_v<Array>) {
        using Element = std::remove_extent_t<Array>;
        levels[depth] = {std::extent_v<Array>, sizeof(Element)};
        return LevelsOf<Element>(depth + 1, levels);
    }
    return levels;
}
#define EACH(path) LevelsOf<decltype(std::declval<State>().path)>()

// A row, said in one line: Number(DB(x), 1, 4).Flags(kTransactionOnly).
struct Row : SnmpObject {
    // Of an object that a later edition adds: the next that no object of the unit has had.
    Row Numbered(uint16_t value) { return number = value, *this; }
    Row Type(uint8_t value) { return type = value, *this; }
    Row Flags(uint16_t value) { return flags |= value, *this; }
    Row Handler(uint8_t value, uint8_t newAccess = 0) {
        return handler = value, access = newAccess ? newAccess : access, *this;
    }
    Row ReadOnly() { return access = kReadOnly, *this; }
    Row Stride(size_t octets) { return level[0].stride = uint16_t(octets), *this; }
    Row OneOctetInBlocks() { return blockSize = 1, *this; }
    Row Lengths(StateField field, uint8_t atLeast = 0) {
        return lengths = field.at, shortest = atLeast, *this;
    }
};

inline Row Number(StateField field, int64_t minimum = 0, int64_t maximum = -1) {
    return {{.access = kReadWrite,
             .size = uint8_t(field.size),
             .minimum = minimum,
             .maximum = maximum >= 0 ? maximum : (int64_t(1) << 8 * field.size) - 1,
             .at = field.at}};
}
inline Row Status(StateField field, uint8_t type = kTagInteger) {
    return Number(field).ReadOnly().Type(type);
}
inline Row Text(StateField field, uint8_t type = kTagOctets, int maximum = 255) {
    return Number(field, 0, maximum).Type(type);
}
inline Row CountedText(StateField field) {
    return Text({field.at, field.size - 1}, kCountedText);
}
inline uint8_t BytesOfConstant(int value, uint8_t type) {
    if (type != kTagInteger) return 4;
    return value > 255 ? 2 : 1;
}
inline Row Constant(int value, uint8_t type = kTagInteger) {
    return {
        {.type = type, .size = BytesOfConstant(value, type), .maximum = value, .flags = kConstant}};
}
inline Row Index(uint8_t ofLevel = 1) {
    return {{.indexColumn = ofLevel}};
}
inline Row Computed(uint8_t handler, uint8_t size = 1, uint8_t type = kTagInteger) {
    return {{.type = type, .size = size, .flags = kComputed, .handler = handler}};
}
inline Row Special(uint8_t handler, uint8_t type = kTagOctets, uint16_t flags = 0) {
    return {{.access = kSpecial, .type = type, .flags = flags, .handler = handler}};
}

struct Columns {
    Columns(int only) : first(only), last(only) {}
    Columns(int first, int last) : first(first), last(last) {}
    int first, last;
};

class TableBuilder {
public:
    using Rows = std::initializer_list<std::pair<Columns, Row>>;

    void Under(const Oid& oid) { start = oid; } // the names that follow count from here

    void Object(std::string_view name, Row row) { Add(ParseOid(name, start), row); }

    // A column with a stride of its own keeps it for the first level.
    void Group(std::string_view name, Rows columns, const Levels& levels = {}) {
        for (auto [range, row] : columns) {
            const uint16_t ownStride = std::exchange(row.level, levels)[0].stride;
            if (ownStride) row.level[0].stride = ownStride;
            for (int column = range.first; column <= range.last; ++column)
                Add(ParseOid(name, start) + column, row);
        }
    }

    // What nobody keeps.
    void Zeros(std::string_view name, std::initializer_list<Columns> columns,
               uint8_t type = kTagCounter) {
        for (const Columns& range : columns) Group(name, {{range, Constant(0, type)}});
    }

    std::vector<SnmpObject> objects;

private:
    void Add(const Oid& oid, SnmpObject row) { row.oid = oid, objects.push_back(row); }

    Oid start{};
};

} // namespace firmware::rows
