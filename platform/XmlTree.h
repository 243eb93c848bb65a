#pragma once
#include "Errors.h"
#include <filesystem>
#include <memory>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

PON_ERROR_CLASS(XmlError, TPonError); // the document is not well-formed; the message says where

// An element with its attributes, its text and its children in their order. Texts are UTF-8.
class XmlElement {
public:
    explicit XmlElement(std::string elementName, std::string elementText = {})
        : name(std::move(elementName)), text(std::move(elementText)) {}

    std::string name, text; // the text is that of all parts between the children
    std::vector<std::pair<std::string, std::string>> attributes;
    std::vector<std::unique_ptr<XmlElement>> children;

    // the first of that name, null without one
    const XmlElement* Find(std::string_view child) const;
    XmlElement* Find(std::string_view child) {
        return const_cast<XmlElement*>(std::as_const(*this).Find(child));
    }
    std::vector<const XmlElement*> All(std::string_view child) const;
    std::string TextOf(std::string_view child) const; // empty without one
    std::string Attribute(std::string_view attribute) const;

    XmlElement& Add(std::string child, std::string childText = {});
    void SetAttribute(std::string_view attribute, std::string value);
};

// Neither reads other files nor follows addresses that the document names.
std::unique_ptr<XmlElement> ParseXml(std::string_view document);
// EFileOpenError when it can't be read
std::unique_ptr<XmlElement> ReadXmlFile(const std::filesystem::path& file);

// with its declaration, in UTF-8
std::string WriteXml(const XmlElement& root, bool indented = true, int blanksALevel = 4);
