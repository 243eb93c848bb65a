#pragma once
#include "Overridable.h"
#include <functional>
#include <string>
#include <vector>

// The inputs and results of an analysis as rows, said once for its sheet and its report in both
// editions. `Column` is what one column stands for: a crosswalk, a lane, an approach.

enum class Medium { Sheet, Report }; // for the few tables whose rows differ in order or rounding

// What a cell holds: nothing, a whole number with the row's decimals implied, or a text.
struct Figure {
    enum class Kind { None, Number, Text };

    Figure() = default;
    Figure(int value) : kind(Kind::Number), number(value) {}
    Figure(SIM_Overridable value)
        : kind(Kind::Number), number(OverridableValue(value)), entered(IsOverridden(value)) {}
    Figure(std::string value) : kind(Kind::Text), text(std::move(value)) {}
    Figure(const char* value) : Figure(std::string(value)) {}
    Figure(char letter) : Figure(letter ? std::string(1, letter) : std::string()) {}
    Figure(double) = delete; // say how it is rounded

    Kind kind = Kind::None;
    int number = 0;
    bool entered = false; // by the user, over a computed value
    std::string text;
};

// How a sheet takes a row's entries.
enum class Input { None, Number, Overridable, Check, Choice };

struct RowFormat {
    std::string label{};       // in the sheet
    std::string reportLabel{}; // where it differs
    std::string tip{};         // where it is not the label
    int decimals = 0;
    Input input = Input::None;
    int lowest = 0, highest = 0;
    std::vector<std::string> choices{};
    bool printed = true; // else the sheet alone has the row

    const std::string& ReportLabel() const { return reportLabel.empty() ? label : reportLabel; }
    std::string Printed(const Figure& figure) const;
};

template <class Column> struct ResultRow {
    RowFormat format;
    std::function<Figure(const Column&)> figure;
    // Inside the caller's transaction. In an overridable row 0 brings the computed value back.
    std::function<void(const Column&, int value)> enter{};
};
template <class Column> using ResultRows = std::vector<ResultRow<Column>>;

int Scaled(double value, int decimals); // to implied decimals, halves to even; held to 32 bits
std::string HalvesAway(double value, int decimals); // 7.25 is "7.3"
double RoundToDecimals(double value, int n);        // halves up; -1.25 is -1.2

class TCApproach;
const char* RightChannelName(const TCApproach& approach); // "-" for a type that has none
