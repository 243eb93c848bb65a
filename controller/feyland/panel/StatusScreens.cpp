#include "panel/Screens.h"
#include "sections/Sections.h"

namespace feyland {
namespace {

constexpr ValueNameList kModeNames = "None|Other|TbRevert|Algorithm|Timebase|Central|Manual|Failed";

Field SectionFigure(const char* name) {
    return FieldOf(ControlModeStatusTable(), name);
}
Field SectionMask(const char* name) {
    return Per(sizeof(SectionStatus), Bits(ControlModeStatusTable()[name].datum, 8, 1).Shown());
}
// Null: it has no intersections, so its status means nothing.
const SectionStatus* StatusInUse(PanelEngine& panel, int section) {
    const Station& s = Of(panel);
    return MembersOf(s, section).empty() ? nullptr : &s.work.sections.status[section];
}
template <uint8_t SectionStatus::*mode> PanelText ChosenBy(PanelEngine& panel, int) {
    const SectionStatus* status = StatusInUse(panel, panel.state.tableIndex);
    return status ? PanelText::Of("%s", ValueName(kModeNames, status->*mode).c_str()) : PanelText{};
}
PanelText IntersectionsFailed(PanelEngine& panel, int) {
    const SectionStatus* status = StatusInUse(panel, panel.state.tableIndex);
    return status ? PanelText::Of("%2d", status->badPatternCount) : PanelText{};
}

Screen SectionStatusScreen() {
    const auto source = [](const char* label, const char* pattern, const char* functions) {
        return LineWith(label, {{17, SectionFigure(pattern)}, {30, SectionMask(functions)}});
    };
    Screen screen =
        Lines("Section-## Status",
              {source("Timebase", "timebaseOperation", "timebaseSpecFunct"),
               source("Algorithm", "algorithmOperation", "algorithmSpecFunct"),
               source("In Effect", "outputPatternInEffect", "outputSpecFunctInEffect"),
               LineWith("Chosen By", {{19, Text(ChosenBy<&SectionStatus::sectionMode>, 9)},
                                      {31, Text(ChosenBy<&SectionStatus::specFunctMode>, 9)}}),
               LineWith("Cycle Timer", {{17, SectionFigure("ssmSystemSyncControl")}}),
               LineWith("Ints Failed", {{17, Text(IntersectionsFailed, 2)}})});
    screen.pages[0].heading.push_back(Line("           Pattern  SF 12345678"));
    return std::move(screen).Live();
}

// What stands behind the section's number
PanelText SectionSummary(PanelEngine& panel, int section) {
    const SectionStatus* status = StatusInUse(panel, section);
    if (!status) return {};
    return PanelText::Of("%8d  %-9s  %10d", status->commandedPattern,
                         ValueName(kModeNames, status->sectionMode).c_str(),
                         status->badPatternCount);
}

Screen SummaryScreen() {
    constexpr std::string_view kHeadings = "Section  Pattern  Chosen.By  IntsFailed";
    Screen screen = Listing("Field Management Station", kHeadings.data(), {kSections}, {});
    for (int section = 0; PanelLine & line : screen.pages[0].lines)
        AddToLine(line, int(kHeadings.size()) - 1, Text(SectionSummary, 31, section++));
    std::vector<PanelLine>& heading = screen.pages[0].heading;
    heading.insert(
        heading.begin() + 1,
        {LineWith("                          Run System",
                  {{20, Text(ClockText, 21)}, {39, FieldOf(SyncBackupRunTable(), "run").Shown()}}),
         Line("")});
    return std::move(screen).Live();
}

// ENTER acts on whichever line the cursor has been scrolled to.
Screen Resettable(Screen screen) {
    for (PanelPage& page : screen.pages)
        for (PanelLine& line : page.lines)
            line.items.insert(line.items.begin(),
                              {.kind = ItemKind::Menu, .onSelect = ResetCommStatus});
    return std::move(screen).Live();
}

Screen IntersectionStatusScreen() {
    const Table& table = IntersectionsTable();
    const Records records = RecordsOf(table, kFirstIndex);
    const auto field = [&](const char* name) { return FieldOf(table, name); };
    constexpr const char* kTitle = " ** Press Enter to reset comm status **>";
    return Resettable(Listing(kTitle, "Int  Pattern  Alarm Control Sync   Comm", records,
                              {field("pattern"), field("alarm"), field("controlMode"),
                               field("sync"), field("comm")})
                          .Beside(Listing(kTitle, "Int  SF.12345678", records, {field("sf")})));
}

Screen IntersectionCounterScreen() {
    const Field notCounted = Text([](PanelEngine&, int) { return PanelText{"-"}; }, 1);
#define COUNTER(member) Number(WORK(sections.counters[0].member), 99999).Shown()
    return Resettable(Listing(nullptr, "Int CommFail Syncs PatSets     TX     RX",
                              {kIntersections, sizeof(IntersectionCounters)},
                              {COUNTER(silenceSeconds), notCounted, COUNTER(badPatternLogs),
                               COUNTER(requestCount), COUNTER(responseCount)}));
#undef COUNTER
}

Screen PortStatusScreen() {
    const auto count = [](Datum counter) { return Number(counter, UINT32_MAX).Shown(); };
    return Form("Comm Ports        ENET0", 22,
                {{"Received", count(DATUM(instance.datagramsIn))},
                 {"Dropped", count(DATUM(instance.datagramsDropped))},
                 {"Sent", count(DATUM(instance.datagramsOut))}})
        .Live();
}

} // namespace

void AddStatusScreens(Screens& screens) {
    screens[kStatusMenu] =
        Menu("Status Displays", {"1.Intersect 4.Scheduler", "2.Int Comm", "3.Comm Ports"},
             {kIntersectionStatus, kIntersectionCounters, kPortStatus, kTimeBaseStatus});
    screens[kSummaryScreen] = SummaryScreen();
    screens[kSectionStatus] = SectionStatusScreen();
    screens[kIntersectionStatus] = IntersectionStatusScreen();
    screens[kIntersectionCounters] = IntersectionCounterScreen();
    screens[kPortStatus] = PortStatusScreen();
}

} // namespace feyland
