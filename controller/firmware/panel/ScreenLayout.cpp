#include "panel/ScreenLayout.h"
#include "panel/PanelEngine.h"
#include <algorithm>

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
    field.width = uint8_t(width);
    return field;
}

void Add(PanelLine& line, const Column& column) {
    for (int copy = 0; copy < column.count; ++copy) {
        Field field = column.field.Moved(copy * column.stride, copy);
        field.column = uint8_t(column.last + copy * column.step + 1 - field.width);
        line.items.insert(std::ranges::upper_bound(line.items, field.column, {}, &PanelItem::column), field);
    }
}

PanelItem MenuItem(int column, int key, Target target) {
    PanelItem item{.kind = ItemKind::Menu, .column = uint8_t(column), .hotKey = uint8_t(key), .onSelect = target.routine};
    if (target.screen) item.target = uint16_t(target.screen);
    return item;
}

} // namespace

// clang-format off
Field Field::Shown() const { return Changed(*this, [](Field& f) { f.readOnly = true; }); }
Field Field::OpenToAll() const { return Changed(*this, [](Field& f) { f.openToAll = true; }); }
Field Field::Plus(uint8_t addend) const { return Changed(*this, [&](Field& f) { f.codec.addend = addend; }); }
Field Field::As(Style style) const { return Changed(*this, [&](Field& f) { f.format.style = style; }); }
Field Field::Stored(FieldType type, uint8_t n) const { return Changed(*this, [&](Field& f) { f.codec.type = type, f.codec.n = n; }); }
Field Field::Before(Routine routine) const { return Changed(*this, [&](Field& f) { f.beforeStore = routine; }); }
Field Field::After(Routine routine) const { return Changed(*this, [&](Field& f) { f.afterStore = routine; }); }
Field Field::Drawn(Routine routine) const { return Changed(*this, [&](Field& f) { f.onDraw = routine; }); }
Field Field::Moved(int bytes, int indexes) const { return Changed(*this, [&](Field& f) { f.at += bytes, f.index += indexes; }); }
// clang-format on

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
    Field field = At(datum, ItemKind::MultiChoice, (count - 1) * step + 1);
    field.choices = ".|X";
    field.elements = count;
    field.elementStep = step;
    return field.Stored(FieldType::BitList, count);
}

Field Flags(Datum datum, uint8_t count) {
    return Bits(datum, count, 1).Stored(FieldType::FlagList, count).Shown();
}

Field Formatted(Datum datum, Style style, FieldType type) {
    const bool date = style == Style::Date;
    Field field = At(datum, ItemKind::Number, date ? 8 : 5);
    field.format = {style, uint8_t(date ? 6 : 4)};
    return field.Stored(type, date ? 3 : 2);
}

Field Text(Composer compose, uint8_t width, int index) {
    return Changed(At({}, ItemKind::Text, width), [&](Field& field) { field.compose = compose, field.index = index; });
}

PanelLine Line(std::string text, std::initializer_list<Column> columns) {
    PanelLine line{{{0, std::move(text)}}, {}};
    for (const Column& column : columns) Add(line, column);
    return line;
}

PanelScreen Lines(const char* title, std::vector<PanelLine> lines) {
    return {.pages = {{{Line(title)}, std::move(lines)}}};
}

PanelScreen Menu(const char* title, std::initializer_list<const char*> lines, std::initializer_list<Target> targets) {
    PanelScreen screen = Notice(title, lines);
    for (PanelLine& line : screen.pages[0].lines)
        for (int key = 1; key <= int(targets.size()); ++key)
            if (const size_t column = line.labels[0].text.find(std::to_string(key) + "."); column != std::string::npos)
                line.items.push_back(MenuItem(int(column), key, targets.begin()[key - 1]));
    return screen;
}

PanelScreen Notice(const char* title, std::initializer_list<const char*> texts, Routine onEnter) {
    std::vector<PanelLine> lines;
    for (const char* text : texts) lines.push_back(Line(text));
    if (onEnter) lines.back().items.push_back(MenuItem(0, 0, {0, onEnter}));
    return Lines(title, std::move(lines));
}

PanelScreen Form(const char* title, int firstColumn, std::initializer_list<Row> rows) {
    std::vector<PanelLine> lines;
    for (const auto& [label, field, count, stride] : rows)
        lines.push_back(Line(label, {{firstColumn + field.width - 1, field, field.width ? count : 0, field.width + 1, stride}}));
    PanelScreen screen = Lines(title, std::move(lines));
    screen.markerColumn = uint8_t(firstColumn - 1);
    return screen;
}

PanelScreen Across(std::initializer_list<const char*> titles, int lastOfFirst, int step, int stride,
                   std::initializer_list<Row> rows) {
    PanelScreen screen{.markerColumn = uint8_t(lastOfFirst - 3)};
    int first = 0;
    for (const char* title : titles) {
        PanelPage page{{Line(title)}, {}};
        for (const Row& row : rows) {
            const int rowStride = stride ? stride : row.stride;
            page.lines.push_back(Line(
                row.label, {{lastOfFirst, row.field.Moved(first * rowStride, first), row.field.width ? 8 : 0, step, rowStride}}));
        }
        screen.pages.push_back(std::move(page));
        first += 8;
    }
    return screen;
}

PanelScreen Down(const char* title, Records records, std::initializer_list<Column> columns) {
    std::vector<PanelLine> lines;
    for (int record = 0; record < records.count; ++record) {
        lines.push_back(Line(
            records.numberColumn < 0 ? "" : PanelText::Of("%*d", records.numberColumn + 1, records.firstNumber + record).chars));
        for (Column column : columns) {
            column.field = column.field.Moved(record * records.stride, record);
            Add(lines.back(), column);
        }
    }
    PanelScreen screen = Lines(title, std::move(lines));
    screen.markerColumn = uint8_t(records.numberColumn + 1);
    return screen;
}

PanelScreen operator+(PanelScreen left, const PanelScreen& right) {
    left.pages.insert(left.pages.end(), right.pages.begin(), right.pages.end());
    return left;
}

PanelScreen Live(PanelScreen screen, Refresh refresh) {
    screen.refresh = refresh;
    return screen;
}

PanelScreen OfRecord(int numberColumn, int stride, PanelScreen screen) {
    const Composer heading = [](PanelEngine& panel, int) { return PanelText::Of("%s", panel.state.headingText); };
    for (PanelPage& page : screen.pages) {
        Add(page.heading[0], {numberColumn, Text(heading, 1)});
        for (PanelLine& line : page.lines)
            for (PanelItem& item : line.items) item.recordStride = uint16_t(stride);
    }
    return screen;
}

} // namespace firmware::layout
