#include "XmlRecord.h"
#include "CodePageText.h"
#include <algorithm>
#include <charconv>
#include <cmath>

namespace trips {

void XmlRecord::Refuse(std::string_view value, const std::string& reason) const {
    throw XmlError(path + "/" + std::string(value) + " " + reason);
}

std::optional<XmlRecord> XmlRecord::Find(const std::string& name) const {
    const XmlElement* child = element->Find(name);
    if (!child) return std::nullopt;
    return XmlRecord(*child, path);
}

XmlRecord XmlRecord::Child(const std::string& name) const {
    const auto child = Find(name);
    if (!child) Refuse(name, "is missing.");
    return *child;
}

std::vector<XmlRecord> XmlRecord::Numbered(const std::string& stem,
                                           std::string_view countValue) const {
    std::vector<XmlRecord> records;
    const int count = Int(countValue);
    for (int position = 1; position <= count; ++position) records.push_back(Child(stem, position));
    return records;
}

std::vector<XmlRecord> XmlRecord::From(std::string_view name) const {
    std::vector<XmlRecord> records;
    for (const auto& child : element->children)
        if (!records.empty() || child->name == name) records.push_back(XmlRecord(*child, path));
    return records;
}

const std::string* XmlRecord::Raw(std::string_view value) const {
    if (value.starts_with('@')) {
        for (const auto& [name, text] : element->attributes)
            if (name == value.substr(1)) return &text;
        return nullptr;
    }
    const XmlElement* child = element->Find(value);
    return child ? &child->text : nullptr;
}

std::string XmlRecord::Optional(std::string_view value) const {
    return Has(value) ? *Raw(value) : "";
}

std::string XmlRecord::Text(std::string_view value) const {
    if (!Has(value)) Refuse(value, "is missing.");
    return *Raw(value);
}

template <typename Number>
Number XmlRecord::Converted(std::string_view value, const char* kind) const {
    std::string text = Trim(Text(value));
    std::ranges::replace(text, ',', '.');
    Number number{};
    const auto [end, error] = std::from_chars(text.data(), text.data() + text.size(), number);
    if (error != std::errc() || end != text.data() + text.size() ||
        !std::isfinite(static_cast<double>(number)))
        Refuse(value, std::string("is not ") + kind + ": \"" + Text(value).substr(0, 40) + "\".");
    return number;
}

int64_t XmlRecord::Id(std::string_view value) const {
    return Converted<int64_t>(value, "a whole number");
}

int XmlRecord::Int(std::string_view value) const {
    return Converted<int>(value, "a whole number");
}

double XmlRecord::Real(std::string_view value) const {
    return Converted<double>(value, "a number");
}

bool XmlRecord::Truth(std::string_view value) const {
    const std::string text = Trim(Text(value));
    if (!SameText(text, "true") && !SameText(text, "false"))
        Refuse(value, "is neither true nor false.");
    return SameText(text, "true");
}

} // namespace trips
