#pragma once
#include <QColor>
#include <QString>
#include <string>
#include <string_view>
#include <vector>

// The texts of a page, below its structure. A page is in code page 1252; letters of Latin-1 may
// also be in UTF-8.
namespace ostrel {

struct HTMLTag {
    std::string name; // in lower case, with its "/"
    std::vector<std::pair<std::string, std::string>> attributes{};
    std::size_t length = 0; // with both brackets

    bool Has(std::string_view attribute) const;
    std::string Text(std::string_view attribute) const; // empty when it is missing
    std::string Word(std::string_view attribute) const; // in lower case
    // 0 when it is none; at most 20,000 either way
    int Number(std::string_view attribute, int missing = 0) const;
    bool IsPercent(std::string_view attribute) const {
        return Text(attribute).find('%') != std::string::npos;
    }
    QColor Colour(std::string_view attribute, const QColor& missing = {}) const;
};

HTMLTag ParseAttributes(std::string_view text); // of the tag with which the text begins
QColor ParseColour(std::string_view text);
QString DecodeEntities(std::string_view text); // "&#n;" above 255 is that character of Unicode
std::string ResolveUrl(std::string_view address, std::string_view base);
std::string UrlEncode(std::string_view text);

} // namespace ostrel
