#include "database/Addresses.h"
#include "tables/TableFiles.h"
#include "tables/XmlWriter.h"
#include <algorithm>

namespace feyland {
namespace {

using Holds = XmlWriter::Holds;

class TableWriter {
public:
    TableWriter(const Table& table, ConstBytes values, int requested)
        : table(table), values(values) {
        if (table.requested != kNoIndex) record[table.requested] = requested;
    }

    bool Write(const std::filesystem::path& file) {
        writer.XmlStartElement(Holds::Elements, table.root);
        for (const Group& group : table.groups) WriteGroups(group);
        writer.XmlEndElement(Holds::Elements);
        return writer.XmlWriterClose(file);
    }

private:
    void WriteGroups(const Group& group) {
        if (group.repeated == kNoIndex) return WriteGroup(group);
        const Dimension& records = table.records[group.repeated];
        for (int done = 0; done < (group.count ? group.count : records.count); ++done) {
            record[group.repeated] = records.origin + done;
            WriteGroup(group);
        }
    }

    void WriteGroup(const Group& group) {
        const int second = record[kSecondIndex];
        writer.XmlStartElement(Holds::Elements, group.names ? ValueName(group.names, second)
                                                            : Numbered(group.name, second));
        AddRecordNumbers(group.carried, 0);
        for (const Element& element : group.elements)
            for (int entry = 1; element.written && entry <= element.count; ++entry)
                WriteElement(element, entry);
        writer.XmlEndElement(Holds::Elements);
    }

    void WriteElement(const Element& element, int entry) {
        const int number = element.numbering == Numbering::SecondIndex
                               ? record[kSecondIndex]
                               : element.firstNumber + entry - 1;
        writer.XmlStartElement(Holds::Text, Numbered(element.name, number));
        writer.XmlAddAttribute("access", element.writable ? "rw" : "ro");
        if (element.title) writer.XmlAddAttribute("ctitle", Numbered(element.title, entry));
        if (element.titles) writer.XmlAddAttribute("ctitle", ValueName(element.titles, entry - 1));
        AddRecordNumbers(element.carried, entry);
        if (element.writable) AddWhatItAccepts(element, entry);
        for (const auto& [name, value] : element.attributes) writer.XmlAddAttribute(name, value);
        writer.XmlAddText(TextOf(element, entry));
        writer.XmlEndElement(Holds::Text);
    }

    void AddRecordNumbers(uint8_t carried, int entry) {
        if (carried & kSection) writer.XmlAddAttribute("section", record[kFirstIndex]);
        if (carried & kIndex1) writer.XmlAddAttribute("index1", record[kFirstIndex]);
        if (carried & kTask) writer.XmlAddAttribute("task", record[kSecondIndex]);
        if (carried & kIndex2) writer.XmlAddAttribute("index2", record[kSecondIndex]);
        if (carried & kEntryAsIndex2) writer.XmlAddAttribute("index2", entry);
    }

    void AddWhatItAccepts(const Element& element, int entry) {
        if (element.kind == ValueKind::Number) {
            writer.XmlAddAttribute("min", element.minimum);
            writer.XmlAddAttribute("max", element.maximum);
        }
        if (element.kind == ValueKind::Text) writer.XmlAddAttribute("length", element.maximum);
        if (element.names) writer.XmlAddAttribute("enum", FormatValueNames(element.names));
        if (element.numbering == Numbering::Bit)
            writer.XmlAddAttribute("bit", element.firstBit + entry - 1);
    }

    std::string TextOf(const Element& element, int entry) const {
        if (element.text) return Numbered(element.text, record[kSecondIndex]);
        if (element.kind == ValueKind::RecordNumber) return std::to_string(record[element.index]);
        if (element.kind == ValueKind::Label)
            return ValueName(element.names,
                             record[element.index] - table.records[element.index].origin);

        const uint8_t* stored = &values[table.PlaceOf(element, record, entry).value()];
        const uint32_t value = LoadValue(element, stored);
        switch (element.kind) {
        case ValueKind::Number: return std::to_string(int64_t(value) - element.addend);
        case ValueKind::Address: return DottedAddress(AddressOf(value)).text;
        case ValueKind::Text: return {stored + 1, stored + 1 + std::min(value, element.maximum)};
        default:
            return ValueName(element.names, element.numbering == Numbering::Bit
                                                ? value >> (element.firstBit + entry - 2) & 1
                                                : value);
        }
    }

    const Table& table;
    const ConstBytes values;
    RecordNumbers record = {};
    XmlWriter writer;
};

} // namespace

bool WriteTableFile(Station& station, const Table& table, int requested,
                    const std::filesystem::path& file) {
    if (table.figures) return TableWriter(table, table.figures(station), requested).Write(file);
    return TableWriter(table, station.State(), requested).Write(file);
}

} // namespace feyland
