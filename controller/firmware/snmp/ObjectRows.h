#pragma once
#include "snmp/SnmpObject.h"

// Words in which a unit writes its object table down.
namespace firmware::rows {

struct StateField {
    Place at;
    size_t size;
};

// A row, said in one line: Number(DB(x), 1, 4).Flags(kTransactionOnly).
struct Row : SnmpObject {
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

} // namespace firmware::rows
