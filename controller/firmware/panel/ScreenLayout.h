#pragma once
#include "panel/PanelTables.h"
#include <initializer_list>

// The few shapes in which screens are written down. A line is a picture: its fixed text, with '@'
// where each field ends.
//
//     Down("Pat#   Cycle  Offset",
//          "  @        @       @", {48, sizeof(PatternRecord)},
//          {RowNumber(), Number(cycle, 999), Number(offset, 999)})
//
// A picture that has not one '@' for each field throws std::logic_error.
namespace firmware::layout {

struct Datum { // a member of the unit's state
    Place at;
    uint16_t size;
};

struct Fields;

// An item before it has its place on a screen. Each method answers a changed copy.
struct Field : PanelItem {
    Field Shown() const; // the cursor passes over it
    Field OpenToAll() const;
    Field Right() const;
    Field Plus(uint8_t addend) const; // shown minus stored
    Field As(Style style) const;
    Field Stored(FieldType type, uint8_t n) const;
    Field AlsoTo(Datum second) const;
    Field Drawn(Routine routine) const;
    Field Reached(Routine routine) const;
    Field Before(Routine routine) const;
    Field After(Routine routine) const;
    Field Moved(int bytes, int indexes = 0) const;
    Field Every(int bytes) const; // its own step from record to record, in place of the screen's
    // side by side, so far apart in the data; 0: one behind the other
    Fields Times(int count, int bytes = 0) const;

    uint16_t size = 1;
    int stride = -1;
};
struct Fields : std::vector<Field> {
    Fields() = default;
    Fields(const Field& field) : std::vector<Field>{field} {}
};

Field Number(Datum datum, uint32_t maximum = 255, uint32_t minimum = 0); // as wide as its maximum
Field Tenths(Datum datum, uint32_t maximum = 255);
Field Choice(Datum datum, const char* choices);
Field OnOff(Datum datum, const char* choices = "OFF|ON"); // any value but 0 is the second
Field Bit(Datum datum, int bit, const char* choices = ".|X");
Field Bits(Datum datum, uint8_t count = 8, uint8_t step = 1); // digit d switches the d-th
Field Flags(Datum datum, uint8_t count = 8);                  // a byte each; only shown
Field Formatted(Datum datum, Style style, FieldType type);    // a date, a time of day or a range
Field Text(Composer compose, uint8_t width, int index = 0); // the index counts on with the records
Field Text(Datum characters, uint8_t width);
Field RowNumber(uint8_t width = 3, int first = 1);
Field HeadingText(uint8_t width);

PanelLine Line(std::string_view picture, std::initializer_list<Fields> fields = {});
PanelLine Line(std::string_view picture, const Fields& fields);
void AddToLine(PanelLine& line, int lastColumn, const Field& field);
std::string Under(std::string_view headings); // the picture with a field under the end of each
                                              // word; ".." parts words too
std::string Indented(int column, std::string_view text);

// Each method changes the screen and answers it.
struct Screen : PanelScreen {
    Screen&& Live(Refresh period = Refresh::Fast) &&;
    Screen&& OnEntry(Routine routine) &&;
    Screen&& OnExit(Routine routine) &&;
    Screen&& Markers(int column) &&; // else they get a free column
    Screen&& Help(int page) &&;      // else that of the menu which opens it
    Screen&& Subtitle(PanelLine line) &&;
    Screen&& Then(const PanelLine& line) &&;   // a further line, on each page
    Screen&& Beside(const Screen& further) &&; // as further pages
    // its fields are those of the record that the table index names
    Screen&& OfRecord(int recordStride) &&;
    Screen&& Numbered(int column, int width = 2) &&; // the titles show the heading text there
};

Screen Lines(std::string_view title, std::vector<PanelLine> lines);
Screen Notice(std::string_view title, std::initializer_list<const char*> lines,
              Routine onEnter = nullptr);

// "3.Text" anywhere in the lines is the entry of key 3; `targets` are by key, from 1, and screen 0
// opens nothing.
struct Target {
    Target(int screen, Routine routine = nullptr) : screen(screen), routine(routine) {}
    int screen;
    Routine routine;
};
Screen Menu(std::string_view title, std::initializer_list<const char*> lines,
            std::initializer_list<Target> targets);

struct Row {
    const char* label;
    Fields fields = {}; // none: a line of text
};
// A setting to a line, each ending in the same column; further fields of a row follow to the right.
Screen Form(std::string_view title, int lastColumn, std::initializer_list<Row> rows);

// A record to a column, eight to a page, a page for each title.
struct Columns {
    int lastOfFirst, step; // of the display
    int stride;            // of the records
    int firstRecord = 0;
};
Screen Across(std::initializer_list<std::string> titles, Columns columns,
              std::initializer_list<Row> rows);

// A record to a line.
struct Records {
    int count, stride;
};
Screen Down(std::string_view title, std::string_view picture, Records records,
            std::initializer_list<Fields> fields);
// under its words
Screen Down(std::string_view headings, Records records, std::initializer_list<Fields> fields);

// Asks for a record's number, from 1, and stores it from 0; `open` then opens its screen.
Screen Prompt(const char* text, Datum index, int records, Routine open);
Screen Confirmation(const char* title, std::initializer_list<const char*> warning, Routine action);
PanelLine PresetLine(const Field& preset);
Screen PresetWarning(const char* title, const Field& preset, Routine initialize);
Screen ReservedScreen();
Screen LoginScreen(Datum loginEntry);
Screen AccessCodeScreen(Datum accessCodeTable);

// A help page that scrolls. The paragraphs are broken into lines, and at each '\n'. An item on a
// line that begins with "Walk" opens its screen's help at the line that begins with "Walk -" or
// "Walk-".
Screen HelpText(int parentPage, std::initializer_list<const char*> paragraphs);

// The finished tables: markers have their columns, and screens and items their help.
PanelContent MakeContent(std::vector<Screen> screens, std::vector<Screen> help = {});

} // namespace firmware::layout
