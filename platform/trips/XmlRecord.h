#pragma once
#include "XmlTree.h"
#include <cstdint>
#include <optional>

namespace trips {

// An element whose values are required: what is missing or does not convert is an XmlError that
// names its path. A value is the text of a child or, with "@" before its name, an attribute. The
// element must outlive the record.
class XmlRecord {
public:
    explicit XmlRecord(const XmlElement& e) : element(&e), path(e.name) {}

    XmlRecord Child(const std::string& name) const;
    XmlRecord Child(const std::string& stem, int position) const {
        return Child(stem + std::to_string(position));
    }
    std::optional<XmlRecord> Find(const std::string& name) const;
    // Stem1 ... as many as it says
    std::vector<XmlRecord> Numbered(const std::string& stem, std::string_view countValue) const;
    // the first child of that name and all that follow it
    std::vector<XmlRecord> From(std::string_view name) const;

    bool Has(std::string_view value) const { return Raw(value) != nullptr; }
    std::string Optional(std::string_view value) const; // empty when it is absent
    std::string Text(std::string_view value) const;     // may be empty, but not absent
    int64_t Id(std::string_view value) const;
    int Int(std::string_view value) const;
    double Real(std::string_view value) const; // with "." or ","
    bool Truth(std::string_view value) const;

    [[noreturn]] void Refuse(std::string_view value, const std::string& reason) const;

private:
    XmlRecord(const XmlElement& e, const std::string& parent)
        : element(&e), path(parent + "/" + e.name) {}
    const std::string* Raw(std::string_view value) const;
    template <typename Number> Number Converted(std::string_view value, const char* kind) const;

    const XmlElement* element;
    std::string path;
};

} // namespace trips
