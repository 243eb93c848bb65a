#pragma once
#include "Report.h"
#include "TextFields.h"

// The columns of the row that a report writes for each intersection.
namespace ostrel {

// A cell's text: flags as "Yes" and "No", an unset one as "No"; real properties with two decimals.
inline std::string Text(std::string text) {
    return text;
}
inline std::string Text(const char* text) {
    return text;
}
inline std::string Text(bool flag) {
    return flag ? "Yes" : "No";
}
inline std::string Text(int32_t number) {
    return std::to_string(number);
}
inline std::string Text(const BoolProperty& flag) {
    return Text(flag.IsSet());
}
inline std::string Text(const PropertyBase& property) {
    return property.ToString();
}
inline std::string Whole(double number) {
    return Decimals(number, 0);
}
inline std::string HoursMet(int32_t hours, int32_t required) {
    return Text(hours) + " Hours met (" + Text(required) + " required)";
}

// The included approaches of the major or the minor street.
struct StreetDescription {
    StreetDescription(const Intersection& intersection, Street street);

    std::vector<const Approach*> approaches;
    std::string name = "-", directions; // the last name that is given; "EB/WB"
    // the second is the last of those after the first
    const Approach *first = nullptr, *second = nullptr;
};

// An intersection that has just been evaluated.
struct Subject {
    Subject(const Intersection& at, WarrantRuleSet& rules)
        : at(at), site(at.siteInfo), rules(rules), major(at, Street::Major),
          minor(at, Street::Minor) {}

    const Intersection& at;
    const SiteInfo& site;
    WarrantRuleSet& rules;
    StreetDescription major, minor;
};

struct Column {
    Column(const char* sharedTitle); // one of those that mean the same in every report
    template <typename Value>
    Column(std::string title, Value value)
        : title(std::move(title)), text([value](const Subject& s) { return Text(value(s)); }) {}

    std::string title;
    std::function<std::string(const Subject&)> text;
};
using Columns = std::vector<Column>;
using S = const Subject&;

DataFile::Cells TitlesOf(const Columns& columns);
DataFile::Cells CellsOf(const Columns& columns, const Subject& subject);
Columns operator+(Columns left, const Columns& right);
DataFile::Cells operator+(DataFile::Cells left, const DataFile::Cells& right);

} // namespace ostrel
