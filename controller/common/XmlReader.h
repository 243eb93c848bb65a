#pragma once
#include <cstdint>
#include <filesystem>
#include <optional>
#include <span>
#include <string_view>

struct XmlAttribute {
    std::string_view name, value;
};

// Hears a file's elements as they are read. All texts are UTF-8 and live only during the call. It
// must not throw.
class XmlHandler {
public:
    virtual ~XmlHandler() = default;
    // in the file's order
    virtual void OnStartElement(std::string_view name,
                                std::span<const XmlAttribute> attributes) = 0;
    // `text` is all that stands between the tag before and this end tag: in one piece, entities
    // resolved, not trimmed.
    virtual void OnEndElement(std::string_view name, std::string_view text) = 0;
};

enum class XmlReading { Whole, NotOpened, Malformed };

// Reads up to the first error, which goes to standard error as "XMP_Parse: <what> at line <n>". The
// handler has then heard everything before it. What is no regular file counts as not opened.
XmlReading ReadXmlFile(const std::filesystem::path& file, XmlHandler& handler);

// The decimal number that a text begins with, after blanks and a sign; one beyond 32 bits is held
// at their limit.
std::optional<int32_t> LeadingInteger(std::string_view text);
