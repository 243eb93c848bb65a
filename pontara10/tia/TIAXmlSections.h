#pragma once
#include <span>
#include <vector>

// The layout of a TIA's text. Writer and reader both follow this one table.
namespace tia_xml {

// What a field holds. It says how the value is written, and which values the reader takes.
enum class Form {
    Integer,
    Trips,
    Years,
    Percent,
    PercentOrNone,
    Boolean,
    ExactlyTrue, // any other text is false
    Text,        // may be missing
    Date,
    Node,
    NodeOrNone,
    Approach,
    PassByApproach, // or the lowest integer, for a direction that names none
    TIA,            // written, never read
    OwnKey,         // of a development or a route, which gets a new one
    OwnNumber,      // of an origin or a driveway
    Development,    // these four refer to a record further up
    Route,
    Origin,
    Driveway
};

struct Field {
    const char* element;
    Form form;
    const char* column = nullptr; // where it has another name than the element

    const char* Column() const { return column ? column : element; }
};

struct Section {
    const char* group; // an element around it, or null
    const char *element, *count, *record, *table;
    const char* title; // in the activity log
    std::vector<Field> fields;
    Form referredToAs = Form::Integer; // by the records that belong to one of these
};

std::span<const Section> Sections(); // each after those that it refers to

} // namespace tia_xml
