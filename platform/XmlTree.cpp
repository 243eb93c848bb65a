#include "XmlTree.h"
#include "SafeFileWriter.h"
#include <algorithm>
#include <fstream>
#include <QXmlStreamReader>
#include <QXmlStreamWriter>
#include <sstream>

namespace {

constexpr std::size_t kDeepest = 1000; // a document nested deeper is a fault or an attack

QString FromUtf8(std::string_view text) {
    return QString::fromUtf8(text.data(), static_cast<qsizetype>(text.size()));
}

void Write(QXmlStreamWriter& writer, const XmlElement& element) {
    writer.writeStartElement(FromUtf8(element.name));
    for (const auto& [name, value] : element.attributes)
        writer.writeAttribute(FromUtf8(name), FromUtf8(value));
    if (!element.text.empty()) writer.writeCharacters(FromUtf8(element.text));
    for (const auto& child : element.children) Write(writer, *child);
    writer.writeEndElement();
}

} // namespace

const XmlElement* XmlElement::Find(std::string_view child) const {
    const auto found = std::find_if(children.begin(), children.end(),
                                    [&](const auto& c) { return c->name == child; });
    return found == children.end() ? nullptr : found->get();
}

std::vector<const XmlElement*> XmlElement::All(std::string_view child) const {
    std::vector<const XmlElement*> found;
    for (const auto& c : children)
        if (c->name == child) found.push_back(c.get());
    return found;
}

std::string XmlElement::TextOf(std::string_view child) const {
    const XmlElement* found = Find(child);
    return found ? found->text : "";
}

std::string XmlElement::Attribute(std::string_view attribute) const {
    for (const auto& [key, value] : attributes)
        if (key == attribute) return value;
    return "";
}

XmlElement& XmlElement::Add(std::string child, std::string childText) {
    return *children.emplace_back(
        std::make_unique<XmlElement>(std::move(child), std::move(childText)));
}

void XmlElement::SetAttribute(std::string_view attribute, std::string value) {
    for (auto& [key, old] : attributes)
        if (key == attribute) {
            old = std::move(value);
            return;
        }
    attributes.emplace_back(attribute, std::move(value));
}

std::unique_ptr<XmlElement> ParseXml(std::string_view document) {
    QXmlStreamReader reader(QByteArray(document.data(), static_cast<qsizetype>(document.size())));
    std::unique_ptr<XmlElement> root;
    std::vector<XmlElement*> open;
    while (!reader.atEnd()) {
        reader.readNext();
        if (reader.isStartElement()) {
            if (open.size() >= kDeepest)
                throw XmlError("Line " + std::to_string(reader.lineNumber()) +
                               ": nested too deeply");
            const std::string name = reader.qualifiedName().toString().toStdString();
            if (!root) root = std::make_unique<XmlElement>(name);
            XmlElement& element = open.empty() ? *root : open.back()->Add(name);
            for (const auto& attribute : reader.attributes())
                element.attributes.emplace_back(attribute.qualifiedName().toString().toStdString(),
                                                attribute.value().toString().toStdString());
            open.push_back(&element);
        } else if (reader.isEndElement()) {
            open.pop_back();
        } else if (reader.isCharacters() && !reader.isWhitespace() && !open.empty()) {
            open.back()->text += reader.text().toString().toStdString();
        }
    }
    if (reader.hasError())
        throw XmlError("Line " + std::to_string(reader.lineNumber()) + ": " +
                       reader.errorString().toStdString());
    return root;
}

std::unique_ptr<XmlElement> ReadXmlFile(const std::filesystem::path& file) {
    std::error_code ignored;
    if (!std::filesystem::is_regular_file(file, ignored) || !std::ifstream(file))
        throw EFileOpenError("Can't open " + file.string());
    return ParseXml(ReadWholeFile(file));
}

std::string WriteXml(const XmlElement& root, bool indented, int blanksALevel) {
    QByteArray bytes;
    QXmlStreamWriter writer(&bytes);
    writer.setAutoFormatting(indented);
    writer.setAutoFormattingIndent(blanksALevel);
    writer.writeStartDocument();
    Write(writer, root);
    writer.writeEndDocument();
    return bytes.toStdString();
}
