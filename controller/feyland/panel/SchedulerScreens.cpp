#include "panel/Screens.h"

namespace feyland {
namespace {

bool OpenDayPlan(PanelEngine& panel) {
    return OpenRecordScreen(panel, kDayPlan);
}
bool OpenTimebaseAction(PanelEngine& panel) {
    return OpenRecordScreen(panel, kAction);
}

Screen ScheduleScreen() {
    const Table& table = ScheduleSetupTable();
    const Records records = RecordsOf(table, kFirstIndex);
    Field plan = FieldOf(table, "plan");
    plan.format.minimum = 1; // a file may name a day plan that does not exist
    plan.format.maximum = kDayPlans;

    Screen screen = Listing("Schedule     Day       Month       more>",
                            "  #  Plan    SMTWTFS   JFMAMJJASOND", records, {plan})
                        .Beside(Listing("<more    Date     1111111111222222222233",
                                        "  #      1234567890123456789012345678901", records, {}));
    const auto addBits = [&](PanelPage& page, const Element& mask, int firstColumn) {
        for (int record = 0; record < records.count; ++record)
            for (int entry = 0; entry < mask.count; ++entry)
                AddToLine(
                    page.lines[record],
                    {firstColumn + entry,
                     Bit(mask.datum, mask.firstBit - 1 + entry).Moved(record * records.stride)});
    };
    addBits(screen.pages[0], table["dow%d"], 13);
    addBits(screen.pages[0], table["month%da"], 23);
    addBits(screen.pages[1], table["dom%da"], 9);
    return screen;
}

Screen DayPlanScreen() {
    const Table& table = DayPlanSetupTable();
    const auto field = [&](const char* name) { return FieldOf(table, name); };
    Screen screen =
        Listing("Day Plan-##", "Event  Hour Minute  Action", RecordsOf(table, kSecondIndex),
                {field("hour"), field("min"), field("oid")});
    PanelLine& first = screen.pages[0].lines[0];
    first.labels.push_back({31, "Link:"});
    AddToLine(first, {38, field("link")});
    return screen;
}

Screen ActionScreen() {
    const Table& table = ActionTable();
    const auto field = [&](const char* name) { return FieldOf(table, name); };
    return Listing("Act##  Sections             SpecFunc",
                   "Task   123  Mode Adapt Pat Mode 12345678", RecordsOf(table, kSecondIndex),
                   {field("section%d"), field("actionEnable"), field("adaptiveActionEnable"),
                    field("actionOperation"), field("actionSpecFuncEnable"),
                    field("actionSpecFunct%d")});
}

Screen ParameterScreen() {
    const auto field = [](const char* name) { return FieldOf(DstParametersTable(), name); };
    return Lines(
        "Time Base Parameters",
        {LineWith("Daylight Savings", {{26, field("dstEnable")}}),
         LineWith("  Spring  Month     Week", {{17, field("startMon")}, {26, field("startWeek")}}),
         LineWith("  Fall    Month     Week", {{17, field("endMon")}, {26, field("endWeek")}}),
         LineWith("GMT Offset", {{23, field("sign")}, {26, field("timeZone")}}),
         LineWith("Time Base Sync Ref", {{26, field("timeBaseSyncRef")}})});
}

PanelText TimeBaseFigure(PanelEngine& panel, int place) {
    return PanelText::Of("%3d", TbcStatusTable().figures(Of(panel))[place]);
}

Screen TimeBaseStatusScreen() {
    std::vector<PanelLine> lines;
    for (const Element& figure : TbcStatusTable().groups[0].elements)
        lines.push_back(
            LineWith(figure.title, {{16, Text(TimeBaseFigure, 3, int(figure.datum.at))}}));
    return Lines("Scheduler Status", std::move(lines)).Live();
}

} // namespace

void AddSchedulerScreens(Screens& screens) {
    screens[kSchedulerMenu] =
        Menu("Time Based Scheduler",
             {"1.Date/Time  4.Action Table  7.Status", "2.Schedule   5.Parameters", "3.Day Plan"},
             {kDateAndTime, kSchedule, kDayPlanPrompt, kActionPrompt, kTimeBaseParameters, 0,
              kTimeBaseStatus});
    screens[kDateAndTime] =
        Lines("Date & Time", {LineWith("", {{20, Text(ClockText, 21)}}), Line(""),
                              Line("The clock is the host computer's.")})
            .Live();
    screens[kSchedule] = ScheduleScreen();
    screens[kDayPlanPrompt] = RecordPrompt("Enter Day Plan #", kDayPlans, OpenDayPlan);
    screens[kDayPlan] = DayPlanScreen();
    screens[kActionPrompt] =
        RecordPrompt("Enter Timebase Action Number #", kActions, OpenTimebaseAction);
    screens[kAction] = ActionScreen();
    screens[kTimeBaseParameters] = ParameterScreen();
    screens[kTimeBaseStatus] = TimeBaseStatusScreen();
}

PanelText ClockText(PanelEngine& panel, int) {
    const BcdTime& now = panel.unit.frame.clock.clockBcd;
    return PanelText::Of("%3s %02X-%02X-%02X %02X:%02X:%02X",
                         ValueName("|SUN|MON|TUE|WED|THU|FRI|SAT", now.dayOfWeek).c_str(),
                         now.month, now.day, now.year, now.hour, now.minute, now.second);
}

} // namespace feyland
