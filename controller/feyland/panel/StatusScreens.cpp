#include "panel/Screens.h"

namespace feyland {
namespace {

constexpr ValueNameList kModeNames = "None|Other|TbRevert|Algorithm|Timebase|Central|Manual|Failed";

Field SectionFigure(const char* name) {
    return FieldOf(ControlModeStatusTable(), name);
}
Field SectionMask(const char* name) {
    return Per(sizeof(SectionStatus), Bits(ControlModeStatusTable()[name].datum, 8, 1).Shown());
}
Field SectionMode(const char* name) {
    return Per(sizeof(SectionStatus),
               Choice(ControlModeStatusTable()[name].datum, kModeNames).Shown());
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
               LineWith("Chosen By", {{19, SectionMode("outputPatternInEffectMode")},
                                      {31, SectionMode("outputSpecFunctInEffectMode")}}),
               LineWith("Cycle Timer", {{17, SectionFigure("ssmSystemSyncControl")}}),
               LineWith("Ints Failed", {{17, SectionFigure("numIntersectionsFailed")}})});
    screen.pages[0].heading.push_back(Line("           Pattern  SF 12345678"));
    return std::move(screen).Live();
}

Screen SummaryScreen() {
    Screen screen = Listing("Field Management Station", "Section  Pattern  Chosen.By  IntsFailed",
                            {kSections, sizeof(SectionStatus)},
                            {Per(0, SectionFigure("outputPatternInEffect")),
                             Per(0, SectionMode("outputPatternInEffectMode")),
                             Per(0, SectionFigure("numIntersectionsFailed"))});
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
