#include "tables/Table.h"
#include <algorithm>
#include <stdexcept>

namespace feyland {
namespace {

Element Changed(Element element, auto change) {
    change(element);
    return element;
}

Element Value(const char* name, const char* title, ValueKind kind, Datum datum) {
    return {
        .name = name, .title = title, .kind = kind, .datum = datum, .writable = true, .read = true};
}

Element WithNumbering(Element element, Numbering numbering, int count) {
    const std::string_view name = element.name;
    element.prefix = name.substr(0, name.find('%'));
    element.numbering = numbering;
    element.count = count;
    return element;
}

int ByteOfRank(const Element& element, int rank) { // rank 0: the least significant
    return element.kind == ValueKind::NetworkMask ? element.datum.size - 1 - rank : rank;
}

} // namespace

// clang-format off
Element Element::Carrying(uint8_t by) const { return Changed(*this, [&](Element& e) { e.carried = by; }); }
Element Element::With(const char* attribute, const char* value) const { return Changed(*this, [&](Element& e) { e.attributes[attribute] = value; }); }
Element Element::ByPrefix(const char* beginning) const { return Changed(*this, [&](Element& e) { e.prefix = beginning ? beginning : name; }); }
Element Element::Stepping(int first, int second) const { return Changed(*this, [&](Element& e) { e.steps = {first, second}; }); }
Element Element::Titled(ValueNameList list) const { return Changed(*this, [&](Element& e) { e.titles = list; }); }
Element Element::StoredPlus(int amount) const { return Changed(*this, [&](Element& e) { e.addend = amount; }); }
Element Element::Unwritten() const { return Changed(*this, [](Element& e) { e.written = false; }); }
Element Element::Unread() const { return Changed(*this, [](Element& e) { e.read = false; }); }
Element Element::Status() const { return Changed(*this, [](Element& e) { e.writable = e.read = false; }); }
// clang-format on

Element Element::OfSecondIndex() const {
    return WithNumbering(*this, Numbering::SecondIndex, 1);
}

Element Element::Entries(int entries, int step) const {
    return Changed(WithNumbering(*this, Numbering::Entry, entries),
                   [&](Element& element) { element.entryStep = step; });
}

Element Element::Bits(int bits, int bitOfFirst, int numberOfFirst) const {
    Element element = WithNumbering(*this, Numbering::Bit, bits);
    element.firstBit = bitOfFirst;
    element.firstNumber = numberOfFirst;
    return element;
}

namespace elements {

Element Label(const char* name, const char* title, const char* text) {
    return {.name = name, .title = title, .text = text};
}

Element RecordLabel(const char* name, const char* title, Index index, ValueNameList names) {
    return {.name = name, .title = title, .names = names, .index = index};
}

Element RecordNumber(const char* name, const char* title, Index index) {
    return {.name = name,
            .title = title,
            .kind = ValueKind::RecordNumber,
            .index = index,
            .read = true};
}

Element Number(const char* name, const char* title, Datum datum, uint32_t minimum,
               uint32_t maximum) {
    Element element = Value(name, title, ValueKind::Number, datum);
    element.minimum = minimum;
    element.maximum = maximum;
    return element;
}

Element Address(const char* name, const char* title, Datum datum) {
    return Value(name, title, ValueKind::Address, datum);
}

Element Text(const char* name, const char* title, Datum length, uint32_t capacity) {
    return Changed(Value(name, title, ValueKind::Text, length),
                   [&](Element& element) { element.maximum = capacity; });
}

Element Name(const char* name, const char* title, Datum datum, ValueNameList names) {
    return Changed(Value(name, title, ValueKind::Name, datum),
                   [&](Element& element) { element.names = names; });
}

Element NetworkMask(const char* name, const char* title, Datum datum, ValueNameList names) {
    return Changed(Value(name, title, ValueKind::NetworkMask, datum),
                   [&](Element& element) { element.names = names; });
}

} // namespace elements

const Element& Table::operator[](std::string_view name) const {
    for (const Group& group : groups)
        for (const Element& element : group.elements)
            if (element.datum.size && element.name == name) return element;
    throw std::logic_error(std::string(root) + " has no element " + std::string(name));
}

std::optional<Place> Table::PlaceOf(const Element& element, RecordNumbers record, int entry) const {
    if (entry < 1 || entry > element.count) return {};
    Place place = element.datum.at + (entry - 1) * element.entryStep;
    for (const Index index : {kFirstIndex, kSecondIndex}) {
        const Dimension& dimension = records[index];
        const bool needed = index == kFirstIndex ? dimension.count : Step(element, index);
        if (!needed) continue;
        if (!dimension.Holds(record[index])) return {};
        place += (record[index] - dimension.origin) * Step(element, index);
    }
    return place;
}

std::string Numbered(std::string_view form, int number) {
    std::string text(form);
    if (const size_t at = text.find("%d"); at != text.npos)
        text.replace(at, 2, std::to_string(number));
    return text;
}

uint32_t LoadValue(const Element& element, const uint8_t* stored) {
    uint32_t value = 0;
    for (int rank = 0; rank < element.datum.size; ++rank)
        value |= uint32_t(stored[ByteOfRank(element, rank)]) << 8 * rank;
    return value;
}

void StoreValue(const Element& element, uint8_t* stored, uint32_t value) {
    for (int rank = 0; rank < element.datum.size; ++rank)
        stored[ByteOfRank(element, rank)] = uint8_t(value >> 8 * rank);
}

} // namespace feyland
