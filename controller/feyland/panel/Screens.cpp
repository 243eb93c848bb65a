#include "panel/Screens.h"

namespace feyland {
namespace {

// A screen with "##" in its title shows the chosen record, and there its number.
void TieToRecord(PanelScreen& screen) {
    for (PanelPage& page : screen.pages) {
        if (page.heading.empty()) continue;
        if (const size_t column = page.heading[0].labels[0].text.find("##");
            column != std::string::npos) {
            AddToLine(page.heading[0], int(column) + 2, HeadingText(3));
            screen.onEntry = RestoreRecordIndex;
        }
    }
}

void AddMainMenus(Screens& screens) {
    screens[kIdentificationScreen] = Notice("Bellweir Field Management Station",
                                            {"", "", "", "Version: 1.48.0A", "Modules: Master"});
    screens[kIdentificationScreen].pages[0].lines[3].labels.push_back({20, "Build 2290"});
    screens[kReservedScreen] = ReservedScreen();
    screens[kMainMenu] =
        Menu("Main Menu",
             {"1.SSM        4.Scheduler 7.Status", "2.Intersect  5.Sensors   8.Utils",
              "3.SSMAction  6.Comm      9.More"},
             {kSsmPrompt, kIntersectionSetup, kActionPrompt, kSchedulerMenu, kSensorMenu,
              kCommunicationMenu, kStatusMenu, kUtilityMenu, kMoreMenu});
    screens[kMoreMenu] = Menu("Main Menu - more", {"1.AdaptiveSSM", "2.AdaptiveSSL"},
                              {kAdaptiveSsmPrompt, kAdaptiveSslPrompt});
    screens[kAdaptiveMainMenu] =
        Menu("Main Menu",
             {"1.AdaptiveSSM 4.Scheduler 7.Status", "2.AdaptiveSSL 5.SSMAction 8.Login,Utils",
              "3.Intersect   6.Comm"},
             {kAdaptiveSsmPrompt, kAdaptiveSslPrompt, kIntersectionSetup, kSchedulerMenu,
              kActionPrompt, kCommunicationMenu, kStatusMenu, kUtilityMenu});
}

PanelContent MakeStationContent() {
    Screens screens(kScreenCount);
    for (auto add :
         {AddMainMenus, AddSectionScreens, AddSensorScreens, AddAdaptiveScreens,
          AddSchedulerScreens, AddCommunicationScreens, AddStatusScreens, AddUtilityScreens})
        add(screens);
    std::ranges::for_each(screens, TieToRecord);
    PanelContent content = MakeContent(std::move(screens));
    content.summaryScreen = kSummaryScreen;
    content.runEnable = STATION_PLACE(database.run);
    return content;
}

Field PlainField(const Element& element) {
    if (!element.names)
        return Number(element.datum, element.maximum, element.minimum)
            .Plus(uint8_t(-element.addend));
    if (element.numbering != Numbering::Bit) return Choice(element.datum, element.names);
    if (element.count == 1) return Bit(element.datum, element.firstBit - 1);
    const int lowestByte = element.kind == ValueKind::NetworkMask ? element.datum.size - 1 : 0;
    return Bits(element.datum, uint8_t(element.count), 1).Moved(lowestByte);
}

std::vector<int> WordEnds(std::string_view text) {
    std::vector<int> ends;
    for (size_t at = 0; at < text.size(); ++at)
        if (text[at] != ' ' && (at + 1 == text.size() || text[at + 1] == ' '))
            ends.push_back(int(at));
    return ends;
}

} // namespace

const PanelContent& StationScreens() {
    static const PanelContent content = MakeStationContent();
    return content;
}

Field FieldOf(const Table& table, std::string_view name) {
    return FieldOf(table, table[name]);
}

Field FieldOf(const Table& table, const Element& element) {
    Field field = PlainField(element);
    field.readOnly = !element.writable;
    return table.requested == kFirstIndex ? Per(table.Step(element, kFirstIndex), field) : field;
}

Field Per(size_t recordSize, Field field) {
    field.recordStride = uint16_t(recordSize);
    return field;
}

Records RecordsOf(const Table& table, Index index) {
    return {table.records[index].count, table.records[index].step};
}

void AddToLine(PanelLine& line, const Column& column) {
    for (int copy = 0; copy < column.count; ++copy)
        AddToLine(line, column.last + copy * column.step,
                  column.field.Moved(copy * column.stride, copy));
}

PanelLine LineWith(std::string_view text, std::initializer_list<Column> columns) {
    PanelLine line = Line(text);
    for (const Column& column : columns) AddToLine(line, column);
    return line;
}

Screen Listing(const char* title, const char* headings, Records records,
               const std::vector<Field>& fields) {
    const std::vector<int> ends = WordEnds(headings);
    std::vector<PanelLine> lines;
    for (int record = 0; record < records.count; ++record) {
        PanelLine& line = lines.emplace_back(Line(PanelText::Of("%*d", ends[0] + 1, record + 1)));
        for (size_t field = 0; field < fields.size(); ++field)
            AddToLine(line, ends.at(field + 1),
                      fields[field].Moved(record * records.stride, record));
    }
    Screen screen = Lines(title ? title : headings, std::move(lines)).Markers(ends[0] + 1);
    return title ? std::move(screen).Subtitle(Line(headings)) : std::move(screen);
}

Screen Named(ValueNameList names, Screen screen) {
    for (int number = 0; PanelLine & line : screen.pages[0].lines)
        line.labels[0].text = ChoiceText(names, number++);
    return screen;
}

void AddAddress(PanelLine& line, int firstColumn, Field firstOctet, int stride) {
    line.labels.push_back({firstColumn + 3, ".   .   ."});
    AddToLine(line, {firstColumn + 2, firstOctet, 4, 4, stride});
}

void AddAddressNumber(PanelLine& line, int firstColumn, const Field& number) {
    AddAddress(line, firstColumn, Per(number.recordStride, Number({number.at + 3, 1})), -1);
}

Screen RecordPrompt(const char* text, int records, Routine open) {
    return Prompt(text, WORK(panel.engine.tableIndex), records, open);
}

} // namespace feyland
