#include "XmlComposer.h"
#include "SafeFileWriter.h"
#include <bit>

namespace {

// The bytes of the character that `text` begins with; 0 when that is no UTF-8 or no character of
// XML.
size_t CharacterLength(std::string_view text) {
    const auto first = uint8_t(text[0]);
    if (first < 0x80) return first >= ' ' || first == '\t' || first == '\n' || first == '\r';

    const auto length = size_t(std::countl_one(first));
    if (length < 2 || length > 4 || length > text.size()) return 0;
    char32_t code = first & (0x7F >> length);
    for (const char next : text.substr(1, length - 1)) {
        if ((next & 0xC0) != 0x80) return 0;
        code = code << 6 | (next & 0x3F);
    }
    constexpr char32_t kLeastOfLength[] = {0, 0, 0x80, 0x800, 0x10000};
    const bool allowed = code <= 0xD7FF || (code >= 0xE000 && code <= 0xFFFD) ||
                         (code >= 0x10000 && code <= 0x10FFFF);
    return allowed && code >= kLeastOfLength[length] ? length : 0;
}

enum class Within { Text, Attribute };

const char* Escape(char character, Within within) {
    const bool inAttribute = within == Within::Attribute;
    switch (character) {
    case '&': return "&amp;";
    case '<': return "&lt;";
    case '\r': return "&#xD;";
    case '>': return inAttribute ? nullptr : "&gt;";
    case '"': return inAttribute ? "&quot;" : nullptr;
    case '\t': return inAttribute ? "&#x9;" : nullptr;
    case '\n': return inAttribute ? "&#xA;" : nullptr;
    default: return nullptr;
    }
}

void AppendEscaped(std::string& document, std::string_view text, Within within) {
    while (!text.empty()) {
        const size_t length = CharacterLength(text);
        if (const char* escape = length ? Escape(text[0], within) : "?")
            document += escape;
        else
            document += text.substr(0, length);
        text.remove_prefix(length ? length : 1);
    }
}

} // namespace

XmlComposer::XmlComposer() : document("<?xml version=\"1.0\" encoding=\"UTF-8\"?>\n") {}

void XmlComposer::StartElement(std::string_view name) {
    FinishStartTag();
    document.append("<").append(name);
    open.emplace_back(name);
    inStartTag = true;
}

void XmlComposer::AddAttribute(std::string_view name, std::string_view value) {
    attributes[std::string(name)] = value;
}

void XmlComposer::AddText(std::string_view text) {
    FinishStartTag();
    AppendEscaped(document, text, Within::Text);
}

void XmlComposer::AddComment(std::string_view text) {
    FinishStartTag();
    document.append("<!--").append(text).append("-->");
}

void XmlComposer::EndElement() {
    FinishStartTag();
    document.append("</").append(open.back()).append(">");
    open.pop_back();
}

bool XmlComposer::Save(const std::filesystem::path& file) const {
    return ReplaceFile(file, document).empty();
}

void XmlComposer::FinishStartTag() {
    if (!inStartTag) return;
    for (const auto& [name, value] : attributes) {
        document.append(" ").append(name).append("=\"");
        AppendEscaped(document, value, Within::Attribute);
        document += '"';
    }
    document += '>';
    attributes.clear();
    inStartTag = false;
}
