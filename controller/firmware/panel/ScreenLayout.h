#pragma once
#include "panel/PanelTables.h"
#include <initializer_list>

// The few shapes in which screens are written down.
namespace firmware::layout {

struct Datum { // a member of the unit's state
    Place at;
    uint16_t size;
};

// An item before it has its place on a screen. Each method answers a changed copy.
struct Field : PanelItem {
    Field Shown() const;
    Field OpenToAll() const;
    Field Plus(uint8_t addend) const;
    Field As(Style style) const;
    Field Stored(FieldType type, uint8_t n) const;
    Field Before(Routine routine) const;
    Field After(Routine routine) const;
    Field Drawn(Routine routine) const;
    Field Moved(int bytes, int indexes = 0) const;
};

Field Number(Datum datum, uint32_t maximum = 255, uint32_t minimum = 0);
Field Tenths(Datum datum, uint32_t maximum = 255);
Field Choice(Datum datum, const char* choices);
Field OnOff(Datum datum, const char* choices = "OFF|ON");
Field Bit(Datum datum, int bit, const char* choices = ".|X");
Field Bits(Datum datum, uint8_t count = 8, uint8_t step = 2); // digit d switches the d-th
Field Flags(Datum datum, uint8_t count = 8);                  // a byte each; only shown
Field Formatted(Datum datum, Style style, FieldType type);    // a date, a time of day or a range
Field Text(Composer compose, uint8_t width, int index = 0);

struct Row {
    const char* label;
    Field field = {}; // none: a line of text
    int count = 1;    // fields side by side, which follow each other in the data
    int stride = 1;
};
struct Column {
    int last; // the column of the field's last character
    Field field;
    int count = 1, step = 3, stride = 1; // copies further right
};
struct Records {
    int count, stride;
    int firstNumber = 1, numberColumn = 2; // the last column of a row's number; -1: none
};

PanelLine Line(std::string text, std::initializer_list<Column> columns = {});
PanelScreen Lines(const char* title, std::vector<PanelLine> lines);

// "3.Text" anywhere in the lines is the entry of key 3; `targets` are by key, from 1, and 0 opens nothing.
struct Target {
    Target(int screen, Routine routine = nullptr) : screen(screen), routine(routine) {}
    int screen;
    Routine routine;
};
PanelScreen Menu(const char* title, std::initializer_list<const char*> lines, std::initializer_list<Target> targets);
PanelScreen Notice(const char* title, std::initializer_list<const char*> lines, Routine onEnter = nullptr);

PanelScreen Form(const char* title, int firstColumn, std::initializer_list<Row> rows);
// A record to a column, eight to a page, a page for each title.
PanelScreen Across(std::initializer_list<const char*> titles, int lastOfFirst, int step, int stride,
                   std::initializer_list<Row> rows);
// A record to a line.
PanelScreen Down(const char* title, Records records, std::initializer_list<Column> columns);

PanelScreen operator+(PanelScreen left, const PanelScreen& right); // as further pages
PanelScreen Live(PanelScreen screen, Refresh refresh = Refresh::Fast);
// Of the record that the table index names, whose number is shown at that column of the title.
PanelScreen OfRecord(int numberColumn, int stride, PanelScreen screen);

} // namespace firmware::layout
