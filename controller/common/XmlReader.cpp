#include "XmlReader.h"
#include <algorithm>
#include <cstdio>
#include <expat.h>
#include <fstream>
#include <memory>
#include <string>
#include <vector>

namespace {

constexpr std::streamsize kBlockSize = 100000;

struct Listener {
    XmlHandler& handler;
    std::string text = {};
    std::vector<XmlAttribute> attributes = {};

    static void Start(void* self, const char* name, const char** pairs) {
        auto& listener = *static_cast<Listener*>(self);
        listener.text.clear();
        listener.attributes.clear();
        for (; *pairs; pairs += 2) listener.attributes.push_back({pairs[0], pairs[1]});
        listener.handler.OnStartElement(name, listener.attributes);
    }
    static void Text(void* self, const char* piece, int length) {
        static_cast<Listener*>(self)->text.append(piece, length);
    }
    static void End(void* self, const char* name) {
        auto& listener = *static_cast<Listener*>(self);
        listener.handler.OnEndElement(name, listener.text);
        listener.text.clear();
    }
};

} // namespace

XmlReading ReadXmlFile(const std::filesystem::path& file, XmlHandler& handler) {
    std::error_code ignored;
    // opening a pipe would wait for its writer
    if (!is_regular_file(file, ignored)) return XmlReading::NotOpened;
    std::ifstream input(file, std::ios::binary);
    const std::unique_ptr<XML_ParserStruct, decltype(&XML_ParserFree)> parser(
        XML_ParserCreate(nullptr), XML_ParserFree);
    if (!input || !parser) return XmlReading::NotOpened;

    Listener listener{handler};
    XML_SetUserData(parser.get(), &listener);
    XML_SetElementHandler(parser.get(), Listener::Start, Listener::End);
    XML_SetCharacterDataHandler(parser.get(), Listener::Text);

    std::vector<char> block(kBlockSize);
    for (bool last = false; !last;) {
        last = input.read(block.data(), kBlockSize).gcount() < kBlockSize;
        if (XML_Parse(parser.get(), block.data(), int(input.gcount()), last) == XML_STATUS_ERROR) {
            std::fprintf(stderr, "XMP_Parse: %s at line %d\n",
                         XML_ErrorString(XML_GetErrorCode(parser.get())),
                         int(XML_GetCurrentLineNumber(parser.get())));
            return XmlReading::Malformed;
        }
    }
    return XmlReading::Whole;
}

std::optional<int32_t> LeadingInteger(std::string_view text) {
    text.remove_prefix(std::min(text.find_first_not_of(" \t\r\n"), text.size()));
    const bool negative = text.starts_with('-');
    if (negative || text.starts_with('+')) text.remove_prefix(1);
    const std::string_view digits = text.substr(0, text.find_first_not_of("0123456789"));
    if (digits.empty()) return {};
    int64_t number = 0;
    for (const char digit : digits)
        number = std::min<int64_t>(number * 10 + (digit - '0'), INT32_MAX);
    return int32_t(negative ? -number : number);
}
