#include "panel/screens/Screens.h"

namespace caldrin {
namespace {

#define MASTER(member) DB(master.member)
#define RUNNING(member) WORK(master.member)
constexpr uint16_t kSystemDetectorScreen = 119, kPatternMatrixScreen = 122;
constexpr int kSystemPlans = 31, kLevels = 6;

// Where a command's pattern comes from: the unit's own, the one beside it, by traffic (internal,
// external), none.
constexpr const char* kPatternSources = "---|LOC|PAT||TRI|TRE|||SBY";
constexpr const char* kComputationSources = "INTERNAL|EXTERNAL";

bool RequestMasterReevaluation(PanelEngine& panel) {
    Of(panel).work.master.timeBase.patternRequested = kOn;
    return true;
}

struct CommandFields {
    explicit CommandFields(Place at)
        : source(Choice(MEMBER(SystemCommand, at, pattern), kPatternSources)),
          pattern(Pattern(MEMBER(SystemCommand, at, second))),
          offset(Number(MEMBER(SystemCommand, at, offset), 3)),
          command(Number(MEMBER(SystemCommand, at, third))),
          plan(Number(MEMBER(SystemCommand, at, systemPlan), kSystemPlans)) {}
    Field source, pattern, offset, command, plan;
};

Screen OneCommand(const char* title, Place at, int lastColumn) {
    const CommandFields fields(at);
    return Form(title, lastColumn,
                {{"Coord", fields.source},
                 {"Pattern", fields.pattern},
                 {"Offset", fields.offset},
                 {"Command", fields.command},
                 {"Command #", fields.plan}})
        .OnExit(RequestMasterReevaluation);
}

PanelText FailureCategory(PanelEngine&, int category) {
    constexpr const char* kCategories[] = {"Requests", "Stations", "Detectors"};
    return PanelText::Of("%s", kCategories[category]);
}

void AddOperatingModes(Screens& screens) {
    screens[143] = Menu("Master OpModes", {"1.MTEST OpMode", "2.MFAIL OpMode", "3.MFAIL Setup"},
                        {142, 144, 134})
                       .OnExit(RequestMasterReevaluation);
    screens[142] = OneCommand("Master Test ....Coord..... ", MASTER(manualCommand).at, 20);
    screens[144] = OneCommand("Mstr Fail ..Coord.", RUNNING(responsive.systemCommand).at, 16);
    screens[145] =
        OneCommand("Master TBC  ....Coord.....  ", RUNNING(timeBase.currentSystemAction).at, 20);
    const CommandFields fallback(MASTER(fallback.command).at);
    screens[134] = Down("Category  Threshld  Coord..Pat  Comnd..#", //
                        "        @        @      @    @      @  @", {3, sizeof(SystemCommand)},
                        {Text(FailureCategory, 9), Number(MASTER(fallback.threshold[0])).Every(1),
                         fallback.source, fallback.pattern, fallback.command, fallback.plan})
                       .Then(Line("Count Requests Over   @ Minutes",
                                  {Number(MASTER(fallback.evaluationMinutes))}))
                       .OnExit(RequestMasterReevaluation);
}

void AddScheduler(Screens& screens) {
    screens[118] =
        Menu("      Master Time Based Scheduler       ",
             {"1.Set Date/Time 4.Day Plan     7.Offsets", "2.Easy Schedule 5.Action Table",
              "3.Adv Schedule  6.Commands     9.Status"},
             {29, 182, 139, 140, 168, 135, 136, 0, 183})
            .Help(kSchedulerHelp);
    const CommandFields action(MASTER(systemActions).at);
    screens[168] = Down(
        "Actn  Coord..Patrn..Ofst    Comnd.#   ", //
        "   @      @      @     @       @  @",
        {std::extent_v<decltype(MasterDatabase::systemActions)>, sizeof(SystemAction)},
        {RowNumber(), action.source, action.pattern, action.offset, action.command, action.plan});
    const std::string_view columns = "Cmd#  Limits  OfstAdj      Mode";
    screens[135] =
        Down("MTBC Cmds", Under(columns), {kSystemPlans, sizeof(SystemPlanRecord)},
             {RowNumber(), Number(MASTER(systemPlans[0].limitSet), 3, 1).Plus(1),
              OnOff(MASTER(systemPlans[0].offsetAdjust)).Right(),
              Choice(MASTER(systemPlans[0].mode), "NORMAL|STANDBY|OFFSET 1|SPLIT 1").Right()})
            .Subtitle(Line(columns));
    const Fields adjustment = Number(MASTER(offsetAdjust[1].cycle)).Times(2),
                 next = Number(MASTER(offsetAdjust[2].cycle)).Times(2);
    screens[136] =
        Down("  Patn..Cycle..Ofst    Patn..Cycle..Ofst", {32, 2 * sizeof(OffsetAdjustRecord)},
             {RowsTwoRecords(0), adjustment, RowsTwoRecords(1), next});
}

bool OpenSystemDetector(PanelEngine& panel) {
    return OpenRecordScreen(panel, kSystemDetectorScreen);
}

Screen SystemDetector() {
#define DETECTOR(member) MASTER(systemDetectorTable[0].member)
    const auto source = [](Datum datum, uint32_t maximum) {
        return Number(datum, maximum).Times(2, sizeof(SystemDetectorRecord::Source));
    };
    const auto figures = [](const char* label, Datum both) {
        return Line(PanelText::Of("%-19s@      @", label), Number({both.at, 1}).Times(2));
    };
    Screen screen = Lines(
        "System Det#",
        {Line("Group              @", {Number(DETECTOR(group), 3, 1).Plus(1)}),
         Line("Smoothing %        @", {Number(DETECTOR(smoothing), 100)}),
         Line("Source           1st    2nd"),
         Line("  Station          @      @", source(DETECTOR(source[0].localAddress), 65535)),
         Line("  Detector         @      @", source(DETECTOR(source[0].detector), kDetectors)),
         Line("                 Vol    Occ"), figures("Scale", DETECTOR(scale)),
         figures("Weight", DETECTOR(weight))});
    for (Place set = 0; set < 3; ++set) {
        const Place limits = DETECTOR(limits).at + set * DETECTOR(limits[0]).size;
        screen.pages[0].lines.insert(
            screen.pages[0].lines.end(),
            {figures(PanelText::Of("Limits %u High", set + 1).chars, {limits}),
             figures("         Low", {Place(limits + sizeof(DetectorFigures))}),
             figures("  Substitute",
                     {Place(DETECTOR(substitute).at + set * sizeof(DetectorFigures))})});
    }
    return std::move(screen).OfRecord(sizeof(SystemDetectorRecord)).Numbered(12).Markers(29);
}

// Each table of the matrix has its internal half, then its external one.
bool TrOffsetTableHandler(PanelEngine& panel) {
    panel.PanelCommitPending();
    const PanelEditArea& edit = EditArea(panel);
    std::snprintf(panel.state.headingText, sizeof panel.state.headingText, "%.3s,OFT-%d",
                  ChoiceText(kComputationSources, edit.trSource).data(), edit.trTable + 1);
    panel.state.tableIndex = uint8_t(edit.trSource + 2 * edit.trTable);
    panel.OpenScreen(kPatternMatrixScreen);
    return true;
}

bool TrSourceTitleHandler(PanelEngine& panel) {
    panel.PanelCommitPending();
    panel.state.tableIndex = EditArea(panel).trSource;
    std::snprintf(panel.state.headingText, sizeof panel.state.headingText, "%s",
                  panel.state.tableIndex ? "EXTRNL" : "INTRNL");
    panel.RequestPaint(Paint::Screen);
    return true;
}

Screen Thresholds(const char* title, Datum table) {
    const Composer levels = [](PanelEngine&, int level) {
        return PanelText::Of("%d - %d", level + 1, level + 2);
    };
    return Down(title, "         Levels      @          @     @",
                {table.size / int(sizeof(LevelBoundary)), sizeof(LevelBoundary)},
                {Text(levels, 5), Number(MEMBER(LevelBoundary, table.at, up)),
                 Number(MEMBER(LevelBoundary, table.at, down))});
}

void AddTrafficResponsive(Screens& screens) {
    screens[117] =
        Menu("Traffic Responsive Tables",
             {"1.Patterns              7.Offset", "2.Commands  5.Cycle", "3.Mode      6.Split"},
             {155, 123, 124, 0, 125, 126, 127});
    const Field source = Choice(EDIT(trSource), kComputationSources).OpenToAll();
    screens[155] = Form("", 27,
                        {{"Table (split level)",
                          Number(EDIT(trTable), 5, 1).Plus(1).OpenToAll().After(CommitUnreported)},
                         {"Source", source.After(TrOffsetTableHandler)}});
    screens[kPatternMatrixScreen] =
        Down("", "Cycle Lvl  @      @   @   @   @   @   @", {kLevels, kLevels},
             {RowNumber(2), Pattern(MASTER(patternMatrix[0][0][0])).Times(kLevels)})
            .Subtitle(Line("     Offset Level 1...2...3...4...5...6"))
            .OfRecord(kLevels * kLevels)
            .Numbered(0, 9);
    const std::string_view columns = "CycleIndex  Split";
    screens[123] = Down("Cmnd Table", Under(columns), {16, 1},
                        {RowNumber(), Number(MASTER(splitOfCycle[0]), kSplits)})
                       .Subtitle(Line(columns));
    screens[124] = Lines("Mode-", {Line("Cycle Level       1...2...3...4...5...6"),
                                   Line("Override          @   @   @   @   @   @",
                                        Number(MASTER(cycleOverride[0])).Times(kLevels))})
                       .OfRecord(kLevels)
                       .Then(Line("Source            @", {source.After(TrSourceTitleHandler)}))
                       .Numbered(5, 6)
                       .OnEntry(TrSourceTitleHandler);
    screens[125] = Thresholds("Cycle          Threshold.....Incr..Decr", MASTER(cycleThresholds));
    screens[126] = Thresholds("Split          Threshold.....Incr..Decr", MASTER(splitThresholds));
    screens[127] = Thresholds("Offset         Threshold.....Incr..Decr", MASTER(offsetThresholds));
}

Screen PatternStatus() {
    const auto command = [](const char* label, Place at) {
        const CommandFields fields(at);
        return Line(PanelText::Of("%-10s@   @   @        @  @", label),
                    {fields.source.Shown(), fields.pattern.Shown(), fields.offset.Shown(),
                     fields.command.Shown(), fields.plan.Shown()});
    };
#define SELECTED(member) RUNNING(selection.member)
    return Lines("Cnfg....Cor.Pat.Oft.Pln..Cmd..#.AOft.Mci",
                 {Line("Active    @   @   @   @    @  @    @   @",
                       {Choice(SELECTED(patternSourcePattern), kPatternSources).Shown(),
                        Figure(SELECTED(selectedSecond)), Figure(SELECTED(offsetIndex)).Plus(1),
                        Figure(SELECTED(systemPatternCommand)), Figure(SELECTED(thirdOctet)),
                        Number(SELECTED(activeSystemPlan), 99).Shown(),
                        Figure(SELECTED(offsetAdjust)), Figure(SELECTED(cycleIndex)).Plus(1)}),
                  command("Test", WORK(now.manualCommand).at),
                  command("Fail", RUNNING(responsive.systemCommand).at),
                  command("TBC", RUNNING(timeBase.currentSystemAction).at)})
        .Live();
}

template <int kCategory> PanelText FallbackMark(PanelEngine& panel, int) {
    return Of(panel).work.master.responsive.fallbackInForce == kCategory + 1 ? PanelText{"X"}
                                                                             : PanelText{"."};
}

template <int kCategory> PanelLine FailureLine(Datum count) {
    return Line("        @        @        @     @",
                {Text(FailureCategory, 9, kCategory),
                 Figure(WORK(now.fallback.threshold[kCategory])), Figure(count),
                 Text(FallbackMark<kCategory>, 1)});
}

bool SystemDetectorPickHandler(PanelEngine& panel) {
    EditArea(panel).systemDetector = uint8_t(panel.state.rowNumber);
    return true;
}

void AddEquipmentStatus(Screens& screens) {
    const auto state = [](Datum first) {
        return Choice(first,
                      "GOOD|MISS 1|MISS 2|MISS 3|MISS 4|MISS 5|MISS 6|MISS 7|FAILED|RETRY|NONE")
            .Right()
            .Shown();
    };
    screens[147] =
        Down("STATION   POS..STN..CURRENT..CHANGE", //
             "           @      @       @       @", {kLocals, 1},
             {RowNumber(),
              Number(MASTER(localTable[0].address), 65535).Shown().Every(sizeof(LocalRecord)),
              state(RUNNING(polling.localCommState[0])),
              state(RUNNING(alarms.previousLocalState[0]))})
            .Markers(7)
            .Live();
    screens[148] = Lines("CATEGORY...THRSHLD..CUR-CNT...NEW",
                         {FailureLine<0>(RUNNING(polling.failedRequestCount)),
                          FailureLine<1>(RUNNING(responsive.failedLocals)),
                          FailureLine<2>(RUNNING(responsive.failedDetectors))})
                       .Live();
    constexpr int kFirstDetectorPoint = 24;
    const Datum source = RUNNING(responsive.detectorSource[0]);
    screens[149] =
        Down("System    Nbr..Src..New...Stat..New..", //
             "Detector    @    @    @      @    @", {kSystemDetectors, 1},
             {Figure(EDIT(systemDetector)).Every(0).Drawn(SystemDetectorPickHandler),
              Choice(source, "1ST|2ND|SUB|---").Shown(), Choice(source, ".|X|X|.").Shown(),
              Figure(RUNNING(responsive.detectorStatus[0])),
              OnOff(RUNNING(alarms.alarmPoint[kFirstDetectorPoint]), ".|X").Shown()})
            .Markers(38)
            .Live();
}

void AddStatus(Screens& screens) {
    screens[146] = Menu("Status Displays",
                        {"1.Pattern   4.Detectors  7.Alarms", "2.Stations  5.Smoothed   8.Polling",
                         "3.Failures  6.Computed"},
                        {138, 147, 148, 149, 151, 152, 169, 153});
    screens[138] = PatternStatus();
    AddEquipmentStatus(screens);
#define COMPUTED(member) Figure(RUNNING(responsive.member))
    const std::string_view columns = "Det#    Vol    Occ";
    screens[151] = Down("Smoothed", Under(columns), {kSystemDetectors, sizeof(DetectorFigures)},
                        {RowNumber(), COMPUTED(smoothed[0].volume).Times(2)})
                       .Subtitle(Line(columns))
                       .Live();
    screens[152] = Lines("Computed   ....Flow.........Param..Index",
                         {Line("Group 1           @  Cycle      @      @",
                               {COMPUTED(groupValue[0]), COMPUTED(compositeVolume),
                                COMPUTED(cycleLevel).Plus(1)}),
                          Line("Group 2           @  Split      @      @",
                               {COMPUTED(groupValue[1]), COMPUTED(directionalFigure),
                                COMPUTED(splitLevel).Plus(1)}),
                          Line("Group 3           @  Offset     @      @",
                               {COMPUTED(groupValue[2]), COMPUTED(offsetFigure),
                                COMPUTED(offsetLevel).Plus(1)})})
                       .Live();
#define POLLING(member) Figure(RUNNING(polling.member))
    screens[153] = Lines("....POLL TIMERS....  ....POLL STATUS....",
                         {Line("Pattern           @  Request           @",
                               {POLLING(patternResendMinutes), POLLING(tx.masterRequestKind)}),
                          Line("Retry             @  Local             @",
                               {POLLING(retryMinutes), POLLING(tx.local).Plus(1)}),
                          Line("Sample            @  Retries           @",
                               {POLLING(sampleMinutes), POLLING(tx.txRetries)}),
                          Line("Time              @  Reply Seconds     @",
                               {Figure(RUNNING(timeSyncMinutes)), POLLING(tx.txReplySeconds)})})
                       .Live();
}

void AddLocals(Screens& screens) {
    const std::string_view columns = "Pos#   Station   UdpPort";
    screens[256] = screens[254] =
        Down("Signal System Local Setup", Under(columns), {kLocals, sizeof(LocalRecord)},
             {RowNumber(), Number(MASTER(localTable[0].address), 65535).Times(2)})
            .Subtitle(Line(columns));
    screens[130] = Down("Signal System Local Setup+", "   @      @.  @.  @.  @",
                        {kLocals, sizeof(Ipv4Address)},
                        {RowNumber(), Number(MASTER(localIpAddress[0].octet[0])).Times(4)})
                       .Subtitle(Line("Pos#         IP Address"));
}

} // namespace

void AddMasterScreens(Screens& screens) {
    screens[115] =
        Menu("Signal System Master",
             {"1.Parms      4.Traffic Resp 7.Status", "2.OpModes    5.Scheduler    8.Local IPs",
              "3.Detectors  6.Locals       9.Alarms"},
             {129, 143, 116, 117, 118, 256, 146, 130, 132});
    screens[129] = Form("Closed Loop Parameters", 27,
                        {{"Master Enable", Choice(MASTER(masterEnable), "OFF|SERIAL|UDP")},
                         {"Pattern Hold Minutes", Number(MASTER(trpHoldMinutes))},
                         {"Sample Minutes", Number(MASTER(sampleIntervalMinutes))}});
    screens[116] = RecordPrompt("Enter System Detector #", kSystemDetectors, OpenSystemDetector);
    screens[kSystemDetectorScreen] = SystemDetector();
    AddOperatingModes(screens);
    AddTrafficResponsive(screens);
    AddScheduler(screens);
    AddLocals(screens);
    AddStatus(screens);
}

} // namespace caldrin
