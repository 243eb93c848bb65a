#pragma once
#include "GLVector.h"
#include <map>
#include <string>
#include <vector>

namespace orvik {

// The pieces of a text between its delimiters, empty ones too.
class StringTokenizer {
public:
    StringTokenizer(std::string_view text, char delimiter);

    bool HasMore() const { return cursor < pieces.size(); }
    const std::string& Next(); // throws std::out_of_range when there is none
    int Count() const { return int(pieces.size()); }

private:
    std::vector<std::string> pieces;
    std::size_t cursor = 0;
};

// A line such as "file=oak.3ds,xsize=12.5". Keys and values count as they are written, blanks too;
// a missing value is "" or 0.
class StringTable {
public:
    void Parse(std::string_view line);
    void Set(const std::string& key, const std::string& value) { values[key] = value; }

    bool HasKey(const std::string& key) const { return values.contains(key); }
    std::string GetString(const std::string& key) const;
    double GetDouble(const std::string& key) const;
    int GetInt(const std::string& key) const;
    GLVector GetVector(const std::string& name) const; // for "rot": xrot, yrot and zrot

private:
    std::map<std::string, std::string> values;
};

int LeadingInteger(std::string_view text);
std::vector<std::string> Lines(std::string_view text); // without their ends, of either kind

} // namespace orvik
