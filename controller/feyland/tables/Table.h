#pragma once
#include "panel/ScreenLayout.h"
#include "tables/ValueNames.h"
#include <array>
#include <map>
#include <optional>
#include <vector>

// A table of the station, said once: the file writer, the reader and the front panel all work from
// this description.
//
//   <root>                          a Table
//     <group>                       a Group, once or for each record
//       <element ...>value</...>    an Element, or a numbered run of them
//
// Two record numbers, the first and the second index, choose the record that an element stands for.
namespace feyland {

class FmsInstance;
using firmware::Place;
using firmware::layout::Datum;

enum Index : uint8_t { kFirstIndex, kSecondIndex, kNoIndex };
using RecordNumbers = std::array<int, 2>; // by Index

enum class ValueKind : uint8_t {
    Label,
    RecordNumber,
    Number,
    Address,     // a number, the first octet most significant
    Text,        // a length byte, the characters and a zero
    Name,        // of a byte or a bit
    NetworkMask, // named bits, the most significant byte first
};

// What the number in an element's name is.
enum class Numbering : uint8_t {
    None,
    SecondIndex,
    Entry, // of a row of bytes
    Bit,   // only for the eye: the attribute "bit" chooses
};

// The attributes by which a file names its records: two for the first index, two for the second.
enum Carried : uint8_t { kSection = 1, kIndex1 = 2, kTask = 4, kIndex2 = 8, kEntryAsIndex2 = 16 };

struct Element {
    const char* name;  // "%d" stands for its number, here and in the title
    const char* title; // null: none
    ValueKind kind = ValueKind::Label;
    uint8_t carried = 0;
    std::map<std::string, std::string> attributes = {}; // beside those that follow from the rest

    Datum datum = {}; // in the first record
    // bytes to the next record, by Index, where they are not the table's
    std::optional<std::array<int, 2>> steps;
    uint32_t minimum = 0, maximum = 0; // of a text: its capacity
    ValueNameList names = nullptr;
    int addend = 0; // stored minus shown

    Numbering numbering = Numbering::None;
    int count = 1, firstNumber = 1, firstBit = 1, entryStep = 0; // of a run
    ValueNameList titles = nullptr;                              // of a run, in place of `title`

    Index index = kNoIndex;     // of a record number, or of a label that is one of `names`
    const char* text = nullptr; // written in place of a value; "%d" stands for the second index
    std::string prefix = {}; // a posted name need only begin so; empty: it must be the whole name
    bool writable = false, written = true, read = false;
    // takes the posted value in place of the table, whatever its access
    void (*action)(FmsInstance&, uint8_t value) = nullptr;

    // Each answers a changed copy.
    Element Carrying(uint8_t carried) const;
    Element With(const char* attribute, const char* value) const;
    Element ByPrefix(const char* beginning = nullptr) const; // its whole name, unless given
    Element Stepping(int firstStep, int secondStep) const;
    Element OfSecondIndex() const;
    Element Entries(int count, int step = 1) const;
    Element Bits(int count, int firstBit = 1, int firstNumber = 1) const;
    Element Titled(ValueNameList titles) const;
    Element StoredPlus(int addend) const;
    Element Unwritten() const;
    Element Unread() const;
    Element Status() const; // only shown, without its range or its list of names
};

namespace elements {
Element Label(const char* name, const char* title, const char* text);
// the first name for the first record
Element RecordLabel(const char* name, const char* title, Index index, ValueNameList names);
// when posted, it chooses the record
Element RecordNumber(const char* name, const char* title, Index index);
Element Number(const char* name, const char* title, Datum datum, uint32_t minimum = 0,
               uint32_t maximum = 255);
Element Address(const char* name, const char* title, Datum datum);
Element Text(const char* name, const char* title, Datum length, uint32_t capacity);
Element Name(const char* name, const char* title, Datum datum, ValueNameList names);
Element NetworkMask(const char* name, const char* title, Datum datum, ValueNameList names);
} // namespace elements

struct Group {
    const char* name;          // with "%d": a posted name's number is the second index
    Index repeated = kNoIndex; // written for each record of that index,
    int count = 0;             // or for only so many
    uint8_t carried = 0;
    bool clearsBinding = false;    // the record numbers must be given anew inside it
    ValueNameList names = nullptr; // in place of `name`, by second index, which a posted name sets
    std::vector<Element> elements;
};

struct Dimension {
    int count = 0, step = 0; // records, and the bytes from one to the next
    int origin = 1;          // the number of the first record
    bool Holds(int number) const { return number >= origin && number - origin < count; }
};

struct Table {
    const char* root;
    Index requested = kNoIndex; // what the number in a request's name is
    std::array<Dimension, 2> records = {};
    std::vector<Group> groups;
    // for values that are worked out: places count in its answer
    std::vector<uint8_t> (*figures)(FmsInstance&) = nullptr;

    // the element that holds that value; it must exist
    const Element& operator[](std::string_view name) const;
    int Step(const Element& element, Index index) const {
        return element.steps ? (*element.steps)[index] : records[index].step;
    }
    // None when a number that the element needs is not known or lies outside the table.
    std::optional<Place> PlaceOf(const Element& element, RecordNumbers record, int entry) const;
};

std::string Numbered(std::string_view form, int number); // the number in place of "%d"

uint32_t LoadValue(const Element& element, const uint8_t* stored);
void StoreValue(const Element& element, uint8_t* stored, uint32_t value);

} // namespace feyland
