#include "panel/ScreenLayout.h"
#include "panel/PanelActions.h"
#include <algorithm>
#include <stdexcept>

namespace firmware::layout {
namespace {

template <class Change> Field Changed(Field field, Change change) {
    change(field);
    return field;
}

Field At(Datum datum, ItemKind kind, size_t width) {
    Field field;
    field.kind = kind;
    field.at = datum.at;
    field.size = datum.size;
    field.width = uint8_t(width);
    return field;
}

Fields Joined(std::initializer_list<Fields> groups) {
    Fields all;
    for (const Fields& group : groups) all.insert(all.end(), group.begin(), group.end());
    return all;
}

Field OfRecordNumber(const Field& field, int record, int stride) {
    return field.Moved(record * (field.stride < 0 ? stride : field.stride), record);
}

PanelItem MenuItem(size_t column, int key, Target target) {
    PanelItem item{.kind = ItemKind::Menu,
                   .column = uint8_t(column),
                   .hotKey = uint8_t(key),
                   .onSelect = target.routine};
    if (target.screen) item.target = uint16_t(target.screen);
    return item;
}

PanelLine Label(std::string_view text) {
    return {{{0, std::string(text)}}, {}};
}

} // namespace

// clang-format off
Field Field::Shown() const { return Changed(*this, [](Field& f) { f.readOnly = true; }); }
Field Field::OpenToAll() const { return Changed(*this, [](Field& f) { f.openToAll = true; }); }
Field Field::Right() const { return Changed(*this, [](Field& f) { f.rightAligned = true; }); }
Field Field::Plus(uint8_t addend) const { return Changed(*this, [&](Field& f) { f.codec.addend = addend; }); }
Field Field::As(Style style) const { return Changed(*this, [&](Field& f) { f.format.style = style; }); }
Field Field::Stored(FieldType type, uint8_t n) const { return Changed(*this, [&](Field& f) { f.codec.type = type; f.codec.n = n; }); }
Field Field::AlsoTo(Datum second) const { return Changed(As(Style::CopiedOnStore), [&](Field& f) { f.postStoreBase = second.at; }); }
Field Field::Drawn(Routine routine) const { return Changed(*this, [&](Field& f) { f.onDraw = routine; }); }
Field Field::Reached(Routine routine) const { return Changed(*this, [&](Field& f) { f.onArrival = routine; }); }
Field Field::Before(Routine routine) const { return Changed(*this, [&](Field& f) { f.beforeStore = routine; }); }
Field Field::After(Routine routine) const { return Changed(*this, [&](Field& f) { f.afterStore = routine; }); }
Field Field::Moved(int bytes, int indexes) const { return Changed(*this, [&](Field& f) { f.at += bytes; f.index += indexes; }); }
Field Field::Every(int bytes) const { return Changed(*this, [&](Field& f) { f.stride = bytes; }); }
// clang-format on

Fields Field::Times(int count, int bytes) const {
    Fields copies;
    for (int copy = 0; copy < count; ++copy)
        copies.push_back(Moved(copy * (bytes ? bytes : size), copy));
    return copies;
}

Field Number(Datum datum, uint32_t maximum, uint32_t minimum) {
    Field field = At(datum, ItemKind::Number, std::to_string(maximum).size());
    field.format = {Style::Plain, field.width, minimum, maximum};
    return field.Stored(FieldType::Binary, uint8_t(datum.size));
}

Field Tenths(Datum datum, uint32_t maximum) {
    return Changed(Number(datum, maximum).As(Style::Tenths), [](Field& field) { ++field.width; });
}

Field Choice(Datum datum, const char* choices) {
    Field field = At(datum, ItemKind::Choice, 1);
    field.choices = choices;
    for (int choice = std::ranges::count(std::string_view(choices), '|'); choice >= 0; --choice)
        field.width = std::max(field.width, uint8_t(ChoiceText(choices, choice).size()));
    return field;
}

Field OnOff(Datum datum, const char* choices) {
    return Choice(datum, choices).Stored(FieldType::Flag, 1);
}

Field Bit(Datum datum, int bit, const char* choices) {
    return Choice(datum, choices).Stored(FieldType::Bit, bit % 8).Moved(bit / 8);
}

Field Bits(Datum datum, uint8_t count, uint8_t step) {
    Field field = At({datum.at, 1}, ItemKind::MultiChoice, (count - 1) * step + 1);
    field.choices = ".|X";
    field.elements = count;
    field.elementStep = step;
    return field.Stored(FieldType::BitList, count);
}

Field Flags(Datum datum, uint8_t count) {
    return Changed(Bits(datum, count), [&](Field& field) { field.size = count; })
        .Stored(FieldType::FlagList, count)
        .Shown();
}

Field Formatted(Datum datum, Style style, FieldType type) {
    const bool date = style == Style::Date || style == Style::DateOrRule;
    Field field = At(datum, ItemKind::Number, date ? 8 : 5);
    field.format = {style, uint8_t(date ? 6 : 4)};
    return field.Stored(type, date ? 3 : 2);
}

Field Text(Composer compose, uint8_t width, int index) {
    Field field = At({}, ItemKind::Text, width);
    field.compose = compose;
    field.index = index;
    return field;
}

Field Text(Datum characters, uint8_t width) {
    return At(characters, ItemKind::Text, width);
}

Field RowNumber(uint8_t width, int first) {
    const Composer twoPlaces = [](PanelEngine&, int number) {
        return PanelText::Of("%2d", number);
    };
    const Composer threePlaces = [](PanelEngine&, int number) {
        return PanelText::Of("%3d", number);
    };
    return width <= 2 ? Text(twoPlaces, 2, first) : Text(threePlaces, 3, first);
}

Field HeadingText(uint8_t width) {
    return Text(
        [](PanelEngine& panel, int) { return PanelText::Of("%.11s", panel.state.headingText); },
        width);
}

void AddToLine(PanelLine& line, int lastColumn, const Field& field) {
    PanelItem item = field;
    item.column = uint8_t(lastColumn + 1 - item.width);
    line.items.insert(std::ranges::upper_bound(line.items, item.column, {}, &PanelItem::column),
                      item);
}

std::string Under(std::string_view headings) {
    std::string picture(headings.size(), ' ');
    for (size_t at = 0; at < headings.size(); ++at) {
        const std::string_view rest = headings.substr(at + 1);
        const bool inWord = std::string_view(" .>").find(headings[at]) == std::string_view::npos;
        if (inWord && (rest.empty() || rest[0] == ' ' || rest[0] == '>' || rest.starts_with("..")))
            picture[at] = '@';
    }
    return picture;
}

std::string Indented(int column, std::string_view text) {
    return std::string(column, ' ').append(text);
}

PanelLine Line(std::string_view picture, const Fields& fields) {
    if (std::ranges::count(picture, '@') != std::ssize(fields))
        throw std::logic_error("Fields unlike " + std::string(picture));
    PanelLine line = Label(picture);
    std::string& text = line.labels[0].text;
    for (const Field& field : fields) {
        const size_t last = text.find('@');
        text[last] = ' ';
        AddToLine(line, int(last), field);
    }
    return line;
}

PanelLine Line(std::string_view picture, std::initializer_list<Fields> fields) {
    return Line(picture, Joined(fields));
}

Screen&& Screen::Live(Refresh period) && {
    refresh = period;
    return std::move(*this);
}

Screen&& Screen::OnEntry(Routine routine) && {
    onEntry = routine;
    return std::move(*this);
}

Screen&& Screen::OnExit(Routine routine) && {
    onExit = routine;
    return std::move(*this);
}

Screen&& Screen::Markers(int column) && {
    markerColumn = uint8_t(column);
    return std::move(*this);
}

Screen&& Screen::Help(int page) && {
    helpPage = uint8_t(page);
    return std::move(*this);
}

Screen&& Screen::Subtitle(PanelLine line) && {
    pages.back().heading.push_back(std::move(line));
    return std::move(*this);
}

Screen&& Screen::Then(const PanelLine& line) && {
    for (PanelPage& page : pages) page.lines.push_back(line);
    return std::move(*this);
}

Screen&& Screen::Beside(const Screen& further) && {
    pages.insert(pages.end(), further.pages.begin(), further.pages.end());
    return std::move(*this);
}

Screen&& Screen::OfRecord(int recordStride) && {
    for (PanelPage& page : pages)
        for (PanelLine& line : page.lines)
            for (PanelItem& item : line.items) item.recordStride = uint16_t(recordStride);
    return std::move(*this);
}

Screen&& Screen::Numbered(int column, int width) && {
    for (PanelPage& page : pages)
        AddToLine(page.heading[0], column + width - 1, HeadingText(uint8_t(width)));
    return std::move(*this);
}

Screen Lines(std::string_view title, std::vector<PanelLine> lines) {
    Screen screen;
    screen.pages[0] = {{Label(title)}, std::move(lines)};
    return screen;
}

Screen Notice(std::string_view title, std::initializer_list<const char*> texts, Routine onEnter) {
    std::vector<PanelLine> lines;
    for (const char* text : texts) lines.push_back(Label(text));
    if (onEnter)
        lines.back().items.push_back(
            MenuItem(lines.back().labels[0].text.find_first_not_of(' '), 0, {0, onEnter}));
    return Lines(title, std::move(lines));
}

Screen Menu(std::string_view title, std::initializer_list<const char*> lines,
            std::initializer_list<Target> targets) {
    Screen screen = Notice(title, lines);
    for (PanelLine& line : screen.pages[0].lines) {
        for (int key = 1; const Target& target : targets) {
            if (const size_t column = line.labels[0].text.find(std::to_string(key) + ".");
                column != std::string::npos)
                line.items.push_back(MenuItem(column, key, target));
            ++key;
        }
        std::ranges::sort(line.items, {}, &PanelItem::column);
    }
    return screen;
}

Screen Form(std::string_view title, int lastColumn, std::initializer_list<Row> rows) {
    std::vector<PanelLine> lines;
    for (const Row& row : rows) {
        PanelLine& line = lines.emplace_back(Label(row.label));
        for (const Field& field : row.fields)
            AddToLine(line,
                      line.items.empty() ? lastColumn
                                         : line.items.back().LastColumn() + 1 + field.width,
                      field.Right());
    }
    return Lines(title, std::move(lines));
}

Screen Across(std::initializer_list<std::string> titles, Columns columns,
              std::initializer_list<Row> rows) {
    constexpr int kToAPage = 8;
    Screen screen;
    screen.pages.clear();
    for (const std::string& title : titles) {
        PanelPage& page = screen.pages.emplace_back(PanelPage{{Label(title)}, {}});
        for (const Row& row : rows) {
            PanelLine& line = page.lines.emplace_back(Label(row.label));
            for (int k = 0; k < kToAPage && !row.fields.empty(); ++k)
                AddToLine(
                    line, columns.lastOfFirst + k * columns.step,
                    OfRecordNumber(row.fields[0].Right(), columns.firstRecord + k, columns.stride));
        }
        columns.firstRecord += kToAPage;
    }
    return screen;
}

Screen Down(std::string_view title, std::string_view picture, Records records,
            std::initializer_list<Fields> groups) {
    std::vector<PanelLine> lines;
    for (int record = 0; record < records.count; ++record) {
        Fields fields = Joined(groups);
        for (Field& field : fields) field = OfRecordNumber(field, record, records.stride);
        lines.push_back(Line(picture, fields));
    }
    return Lines(title, std::move(lines));
}

Screen Down(std::string_view headings, Records records, std::initializer_list<Fields> fields) {
    return Down(headings, Under(headings), records, fields);
}

Screen Prompt(const char* text, Datum index, int records, Routine open) {
    Field field = Number(index, records, 1).Plus(1).After(open);
    field.kind = ItemKind::Prompt;
    return Form("", int(std::strlen(text)) + field.width, {{text, field}});
}

Screen Confirmation(const char* title, std::initializer_list<const char*> warning, Routine action) {
    Screen screen =
        Notice(title, {"", "", "", "", "", "", "         ENT-Continue  ESC-Return"}, action);
    for (int line = 1; const char* text : warning) screen.pages[0].lines[line++] = Label(text);
    return screen;
}

PanelLine PresetLine(const Field& preset) {
    return Line("Selection:" + Indented(preset.width, "@"), {preset});
}

// The result is printed over its rows 4, 5 and 7.
Screen PresetWarning(const char* title, const Field& preset, Routine initialize) {
    Screen screen = Confirmation(
        title,
        {"", "", "WARNING: You are about to overwrite the", "         current database settings."},
        initialize);
    screen.pages[0].lines[0] = PresetLine(preset.Shown());
    return screen;
}

Screen ReservedScreen() {
    return Notice("This screen is reserved for future",
                  {"implementation and functionality", "", "Please press ESC to return."});
}

Screen LoginScreen(Datum loginEntry) {
    const Field user = Number({loginEntry.at, 1}, 64, 1).After(CommitUnreported);
    const Field code =
        Number({Place(loginEntry.at + offsetof(LoginEntry, code)), 2}, 9999).After(CheckAccessCode);
    return Form("", 17,
                {{"Enter User #:", user.OpenToAll()},
                 {"Access Code:", code.As(Style::Masked).OpenToAll()}});
}

Screen AccessCodeScreen(Datum table) {
    constexpr int kSize = sizeof(AccessCodeRecord);
    Screen screen = Down("Access   .#..Code..Level", //
                         "          @     @      @", {table.size / kSize, kSize},
                         {RowNumber(2), Number({table.at, 2}, 9999).As(Style::Masked),
                          Choice({Place(table.at + offsetof(AccessCodeRecord, level)), 1},
                                 "NONE|||ENTRY||DIAG||SW LD||SECUR")});
    screen.pages[0].lines[0].labels.push_back({0, "Codes"});
    return std::move(screen).Markers(7);
}

} // namespace firmware::layout
