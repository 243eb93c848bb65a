#pragma once
#include "snmp/BerCodec.h"
#include <algorithm>
#include <array>
#include <string_view>
#include <vector>

namespace firmware {

// An object identifier, one octet a sub-identifier: 255 stands for 1206, 254 for any other above
// 127.
struct Oid {
    uint8_t id[20], length;

    constexpr ConstBytes Ids() const { return {id, length}; }
    constexpr Oid operator+(unsigned next) const { // a full one stays as it is
        Oid longer = *this;
        if (length < sizeof id)
            longer.id[longer.length++] = uint8_t(next == 1206 ? 255 : std::min(next, 254u));
        return longer;
    }
    constexpr bool StartsWith(const Oid& start) const {
        return length >= start.length && std::ranges::equal(Ids().first(start.length), start.Ids());
    }
    constexpr bool operator==(const Oid& other) const {
        return std::ranges::equal(Ids(), other.Ids());
    }
    constexpr bool operator<(const Oid& other) const {
        return std::ranges::lexicographical_compare(Ids(), other.Ids());
    }
};

// "1.3.6.1", behind `oid`.
constexpr Oid ParseOid(std::string_view text, Oid oid = {}) {
    unsigned number = 0;
    for (const char c : text) {
        if (c == '.') oid = oid + number;
        number = c == '.' ? 0 : number * 10 + (c - '0');
    }
    return oid + number;
}
constexpr Oid NemaOid(std::string_view text) {
    return ParseOid(text, ParseOid("1.3.6.1.4.1.1206"));
}

Oid OidFromBer(ConstBytes content);
void OidToBer(const Oid& oid, SnmpValue& value);

enum ObjectAccess : uint8_t {
    kReadOnly = 1,
    kReadWrite = 2,
    kSpecial = 5, // the unit reads and stores it
    kSideEffects = 6,
    kSpecialStore = 8, // read and checked as any other; the unit stores it
};

// How a value is stored; the plain BER tags are types too.
enum ObjectType : uint8_t {
    kFromZero = 0x12, // an INTEGER stored one less
    kSigned = 0x32,
    kFixedText = 0x74,   // exactly `size` octets
    kCountedText = 0x84, // a length octet, then up to `size` octets
    kDisplayText = 0x94, // a carriage return must be followed by a line feed
    kReference = 0x16,   // an OBJECT IDENTIFIER stored as an ObjectReference
    kOpaqueItem = 0xC4,  // a whole BER item in ten octets
};

enum ObjectFlag : uint16_t {
    kConstant = 0x1, // the value is `maximum`
    kSparse = 0x20,  // a walk asks the unit which instances there are
    kTransactionOnly = 0x80,
    kHidden = 0x100,     // from a walk
    kBareScalar = 0x200, // answers without its .0 too
    kAdminOnly = 0x1000,
    kComputed = 0x2000,        // the unit's Guard gives the integer
    kZeroAfterReturn = 0x4000, // in a display text a zero will do for the line feed
    kTwoNumbers = 0x8000,      // the number that follows its own is its own too
};

using ObjectIndexes = std::array<uint8_t, 4>; // from 1; 0 for a level that the object lacks

// A managed object of a unit, or a column of a table of them.
struct SnmpObject {
    struct Level {
        uint8_t limit;
        uint16_t stride;
    };

    Oid oid;
    uint16_t number; // by which database files name it
    uint8_t access = kReadOnly, type = kTagInteger, size = 1;
    uint8_t blockSize;        // octets of an integer in a block, if not `size`
    int64_t minimum, maximum; // of a text: of each octet
    uint8_t shortest;         // text that may be set
    uint16_t flags;
    uint8_t indexColumn; // the value is the index of this level
    uint8_t handler;     // the unit's own number for what is particular about the row
    std::array<Level, 4> level;
    Place at;      // of the first instance
    Place lengths; // of a text's length octets, one an instance; 0: it ends at its first zero

    int Levels() const {
        return int(std::ranges::count_if(level, [](Level l) { return l.limit != 0; }));
    }
    int Numbers() const { return flags & kTwoNumbers ? 2 : 1; }
    uint8_t Tag() const;
    Oid NameOf(const ObjectIndexes& index) const;
};

// A unit's objects, in the order of their identifiers. An object keeps its number for ever, since
// database files hold it: those that a unit began with are numbered in this order, and each that
// came later says its own.
class ObjectTable {
public:
    explicit ObjectTable(std::vector<SnmpObject> objects);
    ObjectTable(const ObjectTable&) = delete;
    ObjectTable& operator=(const ObjectTable&) = delete;

    const SnmpObject* begin() const { return objects.data(); }
    const SnmpObject* end() const { return objects.data() + objects.size(); }
    size_t size() const { return objects.size(); }

    // Each gives null where there is none.
    const SnmpObject* Numbered(unsigned number) const;
    const SnmpObject* SnmpFindObject(const Oid& name) const; // the last that is not above the name
    const SnmpObject* Holding(const Oid& name) const;        // whose identifier begins the name

private:
    std::vector<SnmpObject> objects;
    std::vector<const SnmpObject*> byNumber;
};

// One instance of an object.
struct SnmpResolution {
    const SnmpObject* object = nullptr;
    ObjectIndexes index{};
    Place valueLocation = 0;
    uint32_t scratchValue = 0; // of a constant, an index column or a computed object
};

} // namespace firmware
