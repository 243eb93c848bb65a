#pragma once
#include "XmlComposer.h"

namespace feyland {

// The layout of the station's files: an element to a line, indented by a tab for each element
// around it.
class XmlWriter {
public:
    enum class Holds { Text, Elements };

    void XmlStartElement(Holds content, std::string_view name);
    void XmlAddAttribute(std::string_view name, std::string_view value) {
        composer.AddAttribute(name, value);
    }
    void XmlAddAttribute(std::string_view name, int64_t value) {
        composer.AddAttribute(name, std::to_string(value));
    }
    void XmlAddText(std::string_view text) { composer.AddText(text); }
    void XmlEndElement(Holds content);

    // a failure leaves the old file
    bool XmlWriterClose(const std::filesystem::path& file) const { return composer.Save(file); }

private:
    XmlComposer composer;
    bool lineEndDue = false; // it waits for the start tag's attributes
};

} // namespace feyland
