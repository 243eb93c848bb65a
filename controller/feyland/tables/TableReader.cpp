#include "database/Addresses.h"
#include "tables/TableFiles.h"
#include "tables/Tables.h"
#include "XmlReader.h"
#include <algorithm>

namespace feyland {
namespace {

// Attributes act in the file's order and outlive their element: record numbers until a group clears
// them, the length for good, the rest until the next end tag.
class BindingContext final : public XmlHandler {
public:
    explicit BindingContext(Station& station) : station(station) {}
    bool FoundTable() const { return table; }

    void OnStartElement(std::string_view name, std::span<const XmlAttribute> attributes) override {
        if (!table) return void(table = TableOfRoot(name));
        for (const XmlAttribute& attribute : attributes) ReadAttribute(attribute);
        bound = nullptr;
        for (const Group& group : table->groups) EnterGroup(group, name);
        if (const Element* element = ElementNamed(name)) Bind(*element, name);
    }

    void OnEndElement(std::string_view, std::string_view text) override {
        if (bound) TakeValue(*std::exchange(bound, nullptr), text);
        conditions = {};
    }

private:
    struct Conditions {
        uint32_t minimum = 0, maximum = 0;
        uint8_t bit = 0; // from 1; 0: the whole field
        bool skip = false;
    };

    void ReadAttribute(const XmlAttribute& attribute) {
        const auto [name, value] = attribute;
        if (name == "access") conditions.skip = value == "ro";
        const std::optional<int32_t> number = LeadingInteger(value);
        if (!number) return;
        if (name == "min") conditions.minimum = *number;
        if (name == "max") conditions.maximum = *number;
        if (name == "bit") conditions.bit = uint8_t(*number);
        if (name == "length") length = *number;
        if (name == "index1" || name == "section") record[kFirstIndex] = *number;
        if (name == "index2" || name == "task") record[kSecondIndex] = *number;
    }

    void ClearBinding() {
        record = {};
        conditions = {};
    }

    void EnterGroup(const Group& group, std::string_view name) {
        if (group.names) {
            for (int number = 0; number < table->records[kSecondIndex].count; ++number)
                if (name == ValueName(group.names, number)) record[kSecondIndex] = number;
        } else if (const std::string_view form = group.name; form.ends_with("%d")) {
            if (const std::string_view word = form.substr(0, form.size() - 2);
                name.starts_with(word))
                record[kSecondIndex] = LeadingInteger(name.substr(word.size())).value_or(0);
        } else if (group.clearsBinding && name == form) {
            ClearBinding();
        }
    }

    const Element* ElementNamed(std::string_view name) const { // a whole name goes before a prefix
        const Element* byPrefix = nullptr;
        for (const Group& group : table->groups)
            for (const Element& element : group.elements) {
                if (!element.read) continue;
                if (element.prefix.empty() && name == element.name) return &element;
                if (!element.prefix.empty() && name.starts_with(element.prefix))
                    byPrefix = &element;
            }
        return byPrefix;
    }

    void Bind(const Element& element, std::string_view name) {
        if (element.kind == ValueKind::RecordNumber) return void(bound = &element);
        const int number = LeadingInteger(name.substr(element.prefix.size())).value_or(0);
        if (element.numbering == Numbering::SecondIndex) {
            if (!number) return;
            record[kSecondIndex] = number;
        }
        if (const auto place = table->PlaceOf(element, record,
                                              element.numbering == Numbering::Entry ? number : 1)) {
            bound = &element;
            target = &station.State()[*place];
        }
    }

    void TakeValue(const Element& element, std::string_view text) {
        if (element.kind == ValueKind::RecordNumber) {
            record[element.index] = LeadingInteger(text).value_or(record[element.index]);
            return;
        }
        if (element.action) return element.action(station, MatchValueName(element.names, text));
        if (conditions.skip) return;
        switch (element.kind) {
        case ValueKind::Number: return TakeNumber(element, text);
        case ValueKind::Address:
            return StoreValue(element, target, text.empty() ? 0 : NumberOfDotted(text));
        case ValueKind::Text: return TakeText(element, text);
        default: return TakeName(element, MatchValueName(element.names, text));
        }
    }

    void TakeNumber(const Element& element, std::string_view text) {
        const std::optional<int32_t> number = text.empty() ? 0 : LeadingInteger(text);
        if (!number || uint32_t(*number) > conditions.maximum) return;
        const bool isByte = element.datum.size == 1;
        const uint32_t value = isByte ? uint8_t(*number) : uint16_t(*number);
        if (value < conditions.minimum) return;
        if (isByte && conditions.bit) return StoreBit(element, value);
        StoreValue(element, target, value + element.addend);
    }

    void TakeName(const Element& element, uint8_t value) {
        if (conditions.bit) return StoreBit(element, value);
        StoreValue(element, target, element.datum.size == 1 ? value : 0);
    }

    void StoreBit(const Element& element, bool set) {
        if (conditions.bit > 8 * element.datum.size) return;
        const uint32_t mask = 1u << (conditions.bit - 1), before = LoadValue(element, target);
        StoreValue(element, target, set ? before | mask : before & ~mask);
    }

    void TakeText(const Element& element, std::string_view text) {
        if (std::ssize(text) > std::clamp<int64_t>(length, 0, element.maximum)) return;
        target[0] = uint8_t(text.size());
        *std::ranges::copy(text, target + 1).out = 0;
    }

    Station& station;
    const Table* table = nullptr;
    RecordNumbers record = {};
    int32_t length = 0;
    Conditions conditions;
    const Element* bound = nullptr;
    uint8_t* target = nullptr;
};

} // namespace

Posted XMP_Parse(Station& station, const std::filesystem::path& file) {
    BindingContext context(station);
    const XmlReading reading = ReadXmlFile(file, context);
    if (reading == XmlReading::NotOpened) return Posted::NotOpened;
    station.database.DatabaseNoteChange(kWholeDatabaseChanged);
    if (reading == XmlReading::Malformed) return Posted::Malformed;
    return context.FoundTable() ? Posted::Stored : Posted::NoTable;
}

} // namespace feyland
