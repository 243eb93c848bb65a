#include "snmp/ComposedObjects.h"

namespace caldrin {
namespace {

struct BlockType {
    uint8_t limit[2];
    std::string_view table;
    uint8_t columns[23];
};
constexpr BlockType kBlockTypes[] = {
    {{16}, "4.2.1.1.2.1", {2,  3,  4,  5,  6,  7,  8,  9,  10, 11, 12,
                           13, 14, 15, 16, 17, 18, 19, 20, 21, 22, 23}},
    {{64}, "4.2.1.2.2.1", {2, 4, 5, 6, 7, 8, 9, 10, 11, 12}},
    {{8}, "4.2.1.2.7.1", {2, 3, 4, 5}},
    {{48}, "4.2.1.4.7.1", {2, 3, 5}},
    {{32, 16}, "4.2.1.4.9.1", {4, 3, 5}},
    {{100}, "4.2.1.5.3.1", {2, 3, 4}},
    {{6}, "4.2.1.6.2.1", {2,  3,  4,  5,  6,  7,  8,  9,  10, 11, 12, 13,
                          14, 15, 17, 18, 19, 20, 21, 22, 23, 24, 25}},
    {{16, 4}, "4.2.1.7.3.1", {3}},
    {{24}, "4.2.1.8.2.1", {2, 3, 4, 5}},
    {{16}, "4.2.1.9.2.1", {3, 4, 5, 6, 7}},
    {{18}, "4.2.1.10.2.1", {2, 3}},
    {{100}, "4.2.6.3.3.2.1", {2, 5, 3, 4}},
    {{32, 16}, "4.2.6.3.3.5.1", {3, 5, 4}},
    {{50}, "4.2.6.4.2.1", {2, 8, 7, 6, 5, 4, 3}},
    {{7}, "4.2.6.4.6.1", {2, 4, 3}},
    {{13, 127}, "4.1.3.1.1", {3}},
    {{13}, "4.1.3.3.1", {1}},
    {{13}, "4.1.3.3.1", {2}},
    {}, // the scalars below
};
constexpr std::string_view kBlockScalars[] = {
    "4.1.2.2.1", "4.2.6.3.5", "4.2.6.3.2", "4.2.1.5.1", "4.2.1.4.4", "4.2.1.4.3",  "4.2.1.4.2",
    "4.2.1.4.1", "4.2.1.3.4", "4.2.1.3.3", "4.2.1.3.2", "4.2.1.3.1", "4.2.1.2.5.2"};

struct BlockHeader {
    uint8_t version, type;
    struct {
        uint8_t start, count;
    } range[2];
    uint8_t unused[6];

    explicit BlockHeader(ConstBytes octets) : version(), type(), range(), unused() {
        std::copy_n(octets.begin(), std::min(octets.size(), sizeof *this), BytesOf(*this).begin());
    }
    const BlockType& Type() const { return kBlockTypes[type]; }
    size_t Size() const {
        if (Type().limit[1]) return 6;
        return Type().limit[0] ? 4 : 2;
    }
    int Start(int level) const { return Type().limit[level] ? range[level].start : 0; }
    int Count(int level) const { return Type().limit[level] ? range[level].count : 1; }

    uint8_t FailingOctet(bool full) const { // from 1
        if (version != 0) return 1;
        if (type >= std::size(kBlockTypes)) return 2;
        for (uint8_t level = 0; level < 2 && Type().limit[level]; ++level) {
            if (Start(level) == 0 || Start(level) > Type().limit[level]) return 3 + 2 * level;
            if (Count(level) == 0 || Start(level) + Count(level) - 1 > Type().limit[level])
                return 4 + 2 * level;
        }
        for (uint8_t at = 0; full && at < sizeof unused; ++at)
            if (unused[at]) return 7 + at;
        return 0;
    }
};

template <class Visit> int ForEachValue(SnmpAgent& agent, const BlockHeader& header, Visit visit) {
    int status = kNoError;
    const BlockType& type = header.Type();
    for (const std::string_view scalar : kBlockScalars)
        if (type.table.empty() && !status)
            status = visit(agent.Objects().Holding(NemaOid(scalar)), ObjectIndexes{});
    for (int first = header.Start(0); first < header.Start(0) + header.Count(0); ++first)
        for (int second = header.Start(1); second < header.Start(1) + header.Count(1); ++second)
            for (const uint8_t column : type.columns)
                if (column && !status)
                    status = visit(agent.Objects().Holding(NemaOid(type.table) + column),
                                   ObjectIndexes{uint8_t(first), uint8_t(second)});
    return status;
}

} // namespace

int BlockHeaderCheck(Controller& c, ConstBytes header, bool full) {
    c.work.snmp.blockErrorStatus = BlockHeader(header).FailingOctet(full);
    return c.work.snmp.blockErrorStatus ? kBadValue : kNoError;
}

int ReadBlock(Controller& c, SnmpAgent& agent, SnmpValue& value) {
    const ConstBytes control = c.work.snmp.blockGetControl;
    if (const int status = BlockHeaderCheck(c, control, true)) return status;
    const BlockHeader header(control);
    const int instances = header.Count(0) * header.Count(1);
    value.SetOctets(kTagOctets, control.first(header.Size()));
    value.data[value.length++] = uint8_t(instances >> 8);
    value.data[value.length++] = uint8_t(instances);
    return ForEachValue(agent, header, [&](const SnmpObject* object, const ObjectIndexes& index) {
        return agent.AppendToBlock(object, index, value);
    });
}

int WriteBlock(Controller& c, SnmpAgent& agent, ConstBytes block, SetPass pass) {
    if (const int status = BlockHeaderCheck(c, block, false)) return status;
    const BlockHeader header(block);
    if (block.size() < header.Size() + 2) return kBadValue;
    block = block.subspan(header.Size() + 2);
    return ForEachValue(agent, header, [&](const SnmpObject* object, const ObjectIndexes& index) {
        return agent.TakeFromBlock(object, index, block, pass);
    });
}

} // namespace caldrin
