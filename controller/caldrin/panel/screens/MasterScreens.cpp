#include "panel/screens/Screens.h"

namespace caldrin {
namespace {

#define MASTER(member) DB(master.member)
#define STATUS(member) Number(WORK(master.member)).Shown()

bool RequestMasterReevaluation(PanelEngine& panel) {
    Of(panel).work.master.timeBase.patternRequested = kOn;
    return true;
}

// Rows of system commands: pattern, second and third octet, system plan, offset.
PanelScreen Commands(const char* title, Records records, Datum first) {
    PanelScreen screen = Down(title, records, {{14, Number({first.at, 1}), 5, 6}});
    screen.pages[0].heading.push_back(Line("          Patrn   2nd   3rd  Plan  Ofst"));
    screen.onExit = RequestMasterReevaluation;
    return screen;
}

} // namespace

void AddMasterScreens(Screens& screens) {
    screens[115] = Menu("Signal System Master",
                        {"1.Parms      4.Traffic Resp 7.Status", "2.OpModes    5.Scheduler    8.Local IPs",
                         "3.Detectors  6.Locals       9.Alarms"},
                        {129, 143, 116, 117, 118, 256, 146, 130, 132});
    screens[117] =
        Menu("Traffic Responsive Tables", {"1.Patterns              7.Offset", "2.Commands  5.Cycle", "3.Mode      6.Split"},
             {155, 123, 124, 0, 125, 126, 127});
    screens[146] = Menu("Status Displays",
                        {"1.Pattern   4.Detectors  7.Alarms", "2.Stations  5.Smoothed   8.Polling", "3.Failures  6.Computed"},
                        {138, 147, 148, 149, 151, 152, 169, 153});
    screens[169] = Menu("Alarms & Events", {"1.Status   4.Clr Bufs", "2.Alarms", "3.Events"}, {154, 162, 161, 184});
    screens[143] = Menu("Master OpModes", {"1.MTEST OpMode", "2.MFAIL OpMode", "3.MFAIL Setup"}, {142, 144, 134});
    screens[118] = Menu(
        "      Master Time Based Scheduler       ",
        {"1.Set Date/Time 4.Day Plan     7.Offsets", "2.Easy Schedule 5.Action Table", "3.Adv Schedule  6.Commands     9.Status"},
        {29, 182, 139, 140, 168, 135, 136, 0, 183});
    screens[132] = Menu("Alarms", {"1.Reserved", "2.Enable Events", "3.Enable Alarms"}, {185, 133, 150});
    screens[133] = EnableScreen("Alarm Enable     Column.1.2.3.4.5.6.7.8", MASTER(alarmEnableMask));
    screens[150] = EnableScreen("Alarm Enable     Column.1.2.3.4.5.6.7.8", MASTER(alarmSystemLogMask));
    screens[129] = Form("Closed Loop Parameters", 22,
                        {{"Master Enable", Choice(MASTER(masterEnable), "OFF|SERIAL|UDP")},
                         {"Pattern Hold Minutes", Number(MASTER(trpHoldMinutes))},
                         {"Sample Minutes", Number(MASTER(sampleIntervalMinutes))},
                         {"Failure Minutes", Number(MASTER(fallback.evaluationMinutes))}});
    screens[142] = Commands("Master Test ....Coord..... ", {1, 0}, MASTER(manualCommand));
    screens[144] = Commands("Mstr Fail ..Coord.", {10, sizeof(SystemCommand)}, MASTER(fallback.command));
    screens[168] = Commands("Actn  Coord..Patrn..Ofst    Comnd.#   ", {97, sizeof(SystemAction)}, MASTER(systemActions));
    screens[134] = Form("Category  Threshld  Coord..Pat  Comnd..#", 14,
                        {{"Requests", Number(MASTER(fallback.threshold[0]))},
                         {"Stations", Number(MASTER(fallback.threshold[1]))},
                         {"Detectors", Number(MASTER(fallback.threshold[2]))}});
    screens[134].onExit = screens[143].onExit = RequestMasterReevaluation;
    screens[256] = Down("Signal System Local Setup", {kLocals, sizeof(LocalRecord)},
                        {{12, Number(MASTER(localTable[0].address), 65535), 2, 10, 2}});
    screens[256].pages[0].heading.push_back(Line("  #   Station  UDP Port"));
    screens[130] = Down("Signal System Local Setup+", {kLocals, sizeof(Ipv4Address)},
                        {{8, Number(MASTER(localIpAddress[0].octet[0])), 4, 4}});

#define DETECTOR(member) Number(MASTER(systemDetectorTable[0].member))
    screens[116] = Prompt("Enter System Detector #", kSystemDetectors, OpenRecord<119>);
    screens[119] = OfRecord(12, sizeof(SystemDetectorRecord),
                            Form("System Det#", 16,
                                 {{"Stations", Number(MASTER(systemDetectorTable[0].source[0].localAddress), 65535), 2, 3},
                                  {"Detectors", DETECTOR(source[0].detector), 2, 3},
                                  {"Group", DETECTOR(group)},
                                  {"Smoothing", DETECTOR(smoothing)},
                                  {"Scale V,O", DETECTOR(scale.volume), 2},
                                  {"Weight V,O", DETECTOR(weight.volume), 2},
                                  {"Limits 1 Hi,Lo", DETECTOR(limits[0].high.volume), 4},
                                  {"Limits 2 Hi,Lo", DETECTOR(limits[1].high.volume), 4},
                                  {"Limits 3 Hi,Lo", DETECTOR(limits[2].high.volume), 4},
                                  {"Substitutes", DETECTOR(substitute[0].volume), 6}}));
    screens[155] = Prompt("Enter Split Level #", 5, OpenRecord<122>);
    screens[122] =
        OfRecord(12, MASTER(patternMatrix[0]).size,
                 Down("Split Level     Offset Levels 1-6", {12, 6}, {{16, Number(MASTER(patternMatrix[0][0][0])), 6, 4}}));
    screens[123] =
        Form("Cmnd Table", 16,
             {{"Cycle Override", Number(MASTER(cycleOverride[0])), 6}, {"Second Override", Number(MASTER(secondOverride))}});
    screens[124] = Down("Mode-   Split of Cycle", {16, 1}, {{12, Number(MASTER(splitOfCycle[0]))}});
    const auto thresholds = [](const char* title, Datum table) {
        return Down(title, {table.size / 2, 2}, {{32, Number({table.at + 1, 1}), 2, 6, -1}});
    };
    screens[125] = thresholds("Cycle          Threshold.....Incr..Decr", MASTER(cycleThresholds));
    screens[126] = thresholds("Split          Threshold.....Incr..Decr", MASTER(splitThresholds));
    screens[127] = thresholds("Offset         Threshold.....Incr..Decr", MASTER(offsetThresholds));
    screens[135] = Down("MTBC Cmds  Limits  Adjust    Mode", {31, sizeof(SystemPlanRecord)},
                        {{16, Number(MASTER(systemPlans[0].limitSet)), 3, 8}});
    screens[136] = Down("  Patn..Cycle..Ofst    Patn..Cycle..Ofst", {32, 4},
                        {{12, Number(MASTER(offsetAdjust[1].cycle)), 2, 6}, {33, Number(MASTER(offsetAdjust[2].cycle)), 2, 6}});
    NumberPairs(screens[136], 3, 24);

    screens[138] =
        Live(Lines("Cnfg....Cor.Pat.Oft.Pln..Cmd..#.AOft.Mci", {Line("Active", {{10, STATUS(selection.systemPatternSource)},
                                                                                {14, STATUS(selection.systemPatternCommand)},
                                                                                {18, STATUS(selection.selectedOffset)},
                                                                                {22, STATUS(selection.activeSystemPlan)},
                                                                                {35, STATUS(selection.offsetAdjust)}})}));
    screens[147] = Live(Down("STATION   POS..STN..CURRENT..CHANGE", {kLocals, 1, 1, 12},
                             {{26, STATUS(polling.localCommState[0])}, {34, STATUS(alarms.previousLocalState[0])}}));
    screens[148] = Live(Form("CATEGORY...THRSHLD..CUR-CNT...NEW", 24,
                             {{"Requests", STATUS(polling.failedRequestCount)},
                              {"Stations", STATUS(responsive.failedLocals)},
                              {"Detectors", STATUS(responsive.failedDetectors)}}));
    screens[149] = Live(Down("System    Nbr..Src..New...Stat..New..", {kSystemDetectors, 1, 1, 12},
                             {{17, STATUS(responsive.detectorSource[0])}, {29, STATUS(responsive.detectorStatus[0])}}));
    screens[151] = Live(Down("Smoothed   Vol   Occ", {kSystemDetectors, 2}, {{13, STATUS(responsive.smoothed[0].volume), 2, 6}}));
    screens[152] =
        Live(Lines("Computed   ....Flow.........Param..Index", {Line("Cycle", {{18, STATUS(responsive.groupValue[0])},
                                                                               {32, STATUS(responsive.compositeVolume)},
                                                                               {39, STATUS(responsive.cycleLevel)}}),
                                                                Line("Split", {{18, STATUS(responsive.groupValue[1])},
                                                                               {32, STATUS(responsive.directionalFigure)},
                                                                               {39, STATUS(responsive.splitLevel)}}),
                                                                Line("Offset", {{18, STATUS(responsive.groupValue[2])},
                                                                                {32, STATUS(responsive.offsetFigure)},
                                                                                {39, STATUS(responsive.offsetLevel)}})}));
    screens[153] = Live(
        Lines("....POLL TIMERS....  ....POLL STATUS....",
              {Line("Pattern              Request",
                    {{18, STATUS(polling.patternResendMinutes)}, {39, STATUS(polling.tx.masterRequestKind)}}),
               Line("Retry                Local", {{18, STATUS(polling.retryMinutes)}, {39, STATUS(polling.tx.local).Plus(1)}}),
               Line("Sample               Retries", {{18, STATUS(polling.sampleMinutes)}, {39, STATUS(polling.tx.txRetries)}})}));
}

} // namespace caldrin
