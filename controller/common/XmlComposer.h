#pragma once
#include <filesystem>
#include <map>
#include <string>
#include <string_view>
#include <vector>

// Composes a document in canonical form behind the line <?xml version="1.0" encoding="UTF-8"?>:
// attributes sorted by name, the standard escapes, a start and an end tag even when empty. Line
// ends and indentation are the caller's texts. Values are UTF-8; a byte that XML can't carry
// becomes "?", so the document can always be read.
class XmlComposer {
public:
    XmlComposer();

    void StartElement(std::string_view name);
    void AddAttribute(std::string_view name, std::string_view value); // of the element just started
    void AddText(std::string_view text);
    void AddComment(std::string_view text); // holds no "--"
    void EndElement();

    size_t Depth() const { return open.size(); }
    const std::string& Document() const { return document; } // whole when every element has ended
    bool Save(const std::filesystem::path& file) const;      // a failure leaves the old file

private:
    void FinishStartTag();

    std::string document;
    std::vector<std::string> open;
    std::map<std::string, std::string> attributes;
    bool inStartTag = false;
};
