#include "panel/screens/Screens.h"

// The unit's time base, and the system master's, which has the same tables.
namespace caldrin {
namespace {

constexpr int kDayPlans = 32;

bool LoadPanelClock(PanelEngine& panel) {
    EditArea(panel).clock = Of(panel).frame.clock.clockBcd;
    return true;
}

bool ApplyPanelClockSetting(PanelEngine& panel) {
    Controller& c = Of(panel);
    BcdTime& entered = EditArea(panel).clock;
    LoadPanelClock(panel);
    if (panel.state.pendingTarget == EDIT(clock.minute).at) entered.second = 0;
    panel.PanelCommitPending();
    if (entered.month == 2 && entered.day == 0x31) entered.day = 0x29; // a date field's "last of February"
    c.clock.SetClockFromDateTime(ClockForm::LocalBcd, {.bcd = entered});
    c.work.coord.clockChanged = c.work.unit.timeBaseRestartRequest = kOn;
    return true;
}

PanelScreen SetDateAndTime() {
    const auto setting = [](Field field) { return field.Drawn(LoadPanelClock).After(ApplyPanelClockSetting); };
    const Field date = Formatted(EDIT(clock.day), Style::Date, FieldType::Bcd);
    const Field time = Formatted(EDIT(clock.minute), Style::TimeOfDay, FieldType::Bcd);
    const Field second = Number(EDIT(clock.second), 59).Stored(FieldType::Bcd, 1);
    const Field weekday = Choice(EDIT(clock.dayOfWeek), "|SUN|MON|TUE|WED|THU|FRI|SAT").Shown();
    PanelScreen screen =
        Lines("Set Date & Time", {Line("Set To", {{16, setting(date)}, {28, setting(time)}, {33, setting(second)}})});
    screen.pages[0].heading.push_back(Line("             Date  Day   Time Secs"));
    screen.pages[0].heading.push_back(
        Line("Current", {{16, date.Shown().Drawn(LoadPanelClock)}, {21, weekday}, {28, time.Shown()}, {33, second.Shown()}}));
    return Live(screen);
}

bool ScheduleChangedHandler(PanelEngine& panel) {
    Of(panel).work.unit.timeBaseRestartRequest = kOn;
    return true;
}

uint8_t& LinkOfPlan(PanelEngine& panel, bool master) {
    ControllerDatabase& db = Of(panel).db;
    return (master ? db.master.systemDayPlanLink : db.dayPlanLink)[panel.state.tableIndex];
}

template <bool kMaster> bool OpenDayPlan(PanelEngine& panel) {
    OpenRecordScreen(panel, kMaster ? 141 : 57);
    EditArea(panel).dayPlanLink = LinkOfPlan(panel, kMaster);
    return true;
}

template <bool kMaster> bool StoreDayPlanLink(PanelEngine& panel) {
    panel.PanelCommitPending();
    LinkOfPlan(panel, kMaster) = EditArea(panel).dayPlanLink;
    Of(panel).database.DatabaseNoteChange(kConfigurationChanged);
    return true;
}

PanelScreen DayPlanScreen(Place at, Routine storeLink) {
    const Field time = Formatted({at, 2}, Style::TimeOfDay, FieldType::HourMinute), action = Number({at + 2, 1}, 100);
    PanelScreen screen = Down("Plan-nn     Evt Time Actn  Evt Time Actn", {8, 2 * sizeof(DayPlanEvent)},
                              {{20, time}, {24, action}, {35, time.Moved(3)}, {39, action.Moved(3)}});
    NumberPairs(screen, 11, 26);
    screen = OfRecord(5, sizeof(DayPlan), screen);
    PanelLine& first = screen.pages[0].lines[0];
    first.labels.push_back({0, "Link:"});
    first.items.insert(first.items.begin(), Line("", {{7, Number(EDIT(dayPlanLink), 24).After(storeLink)}}).items[0]);
    screen.markerColumn = 9;
    return screen;
}

struct ScheduleFields {
    explicit ScheduleFields(Place at)
        : months{at, 2}, dates{Place(at + offsetof(ScheduleRecord, timeBaseScheduleDate)), 4},
          days{Place(at + offsetof(ScheduleRecord, timeBaseScheduleDay)), 1},
          plan(Number({Place(at + offsetof(ScheduleRecord, timeBaseScheduleDayPlan)), 1}, kDayPlans, 1).Plus(1)) {}
    Datum months, dates, days;
    Field plan;
};
constexpr Records kScheduleRecords{100, sizeof(ScheduleRecord)};

PanelScreen EasySchedule(const ScheduleFields& fields) {
    return Down("# Day  Mo:From-Thru DOM:From-Thru Plan", kScheduleRecords,
                {{6, Choice(fields.days, "OFF|SUN|MON|TUE|WED|THU|FRI|SAT|M-F|ALL").Stored(FieldType::Weekdays, 1)},
                 {16, Formatted(fields.months, Style::MonthRange, FieldType::MonthMask)},
                 {30, Formatted(fields.dates, Style::DayRange, FieldType::DayMask)},
                 {36, fields.plan}});
}

PanelScreen AdvancedSchedule(const ScheduleFields& fields) {
    PanelScreen screen = Down("      Day        Month          more~", kScheduleRecords, {{37, fields.plan}}) +
                         Down("<     Date        1111111111222222222233", kScheduleRecords, {});
    screen.pages[0].heading.push_back(Line("  #   SMTWTFS    JFMAMJJASOND     Plan"));
    screen.pages[1].heading.push_back(Line("  #      1234567890123456789012345678901"));
    const auto addBits = [](PanelPage& page, Datum mask, int count, int firstColumn) {
        for (int record = 0; PanelLine & line : page.lines) {
            for (int bit = count; bit >= 1; --bit) {
                line.items.insert(line.items.begin(), Bit(mask, bit).Moved(record * kScheduleRecords.stride));
                line.items.front().column = uint8_t(firstColumn + bit - 1);
            }
            ++record;
        }
    };
    addBits(screen.pages[0], fields.months, 12, 17);
    addBits(screen.pages[0], fields.days, 7, 6);
    addBits(screen.pages[1], fields.dates, 31, 9);
    return screen;
}

enum StatusFigure { kScheduleEvent, kDayPlanNumber, kDayPlanEvent, kAction, kOfMaster };
PanelText TimeBaseFigure(PanelEngine& panel, int figure) {
    const TimeBaseState& own = Of(panel).work.timeBase;
    const SystemTimeBaseState& master = Of(panel).work.master.timeBase;
    const int figures[] = {own.search.scheduleEntryIndex + 1,
                           own.search.activeDayPlanIndex + 1,
                           own.activeEventIndex + 1,
                           own.activeActionNumber,
                           master.search.scheduleEntryIndex + 1,
                           master.search.activeDayPlanIndex + 1,
                           master.tbEventIndex + 1,
                           master.tbAction};
    return PanelText::Of("%3d", (figure < kOfMaster ? own.eventFound : master.tbEventFound) ? figures[figure] : 0);
}

PanelScreen TimeBaseStatus(const char* title, int first) {
    const auto figure = [&](int which) { return Text(TimeBaseFigure, 3, first + which); };
    return Live(
        Lines(title, {Line("   Sched Event #:      Action #:         ", {{20, figure(kScheduleEvent)}, {35, figure(kAction)}}),
                      Line("      Day Plan #:", {{20, figure(kDayPlanNumber)}}),
                      Line("Day Plan Event #:", {{20, figure(kDayPlanEvent)}})}));
}

PanelScreen GpsStatus() {
    const auto date = [](Datum day) { return Formatted(day, Style::Date, FieldType::Bcd).Shown(); };
    const auto time = [](Datum minute) { return Formatted(minute, Style::TimeOfDay, FieldType::Bcd).Shown(); };
#define GPS(member) WORK(panel.gps.member)
    return Live(
        Lines("GPS/WWV Status",
              {Line("  Atmpt                 Resync:", {{15, date(GPS(gpsLastAttempt.day))},
                                                        {21, time(GPS(gpsLastAttempt.minute))},
                                                        {34, OnOff(GPS(gpsResyncRequest), "NO |YES")}}),
               Line("  Sync",
                    {{15, date(GPS(gpsLastSync.day))},
                     {21, time(GPS(gpsLastSync.minute))},
                     {32, Choice(GPS(gpsSyncStatus), "         |OK REPLY |NO REPLY |BAD REPLY|NO SIGNAL|NO PORT  ").Shown()}})}));
}

} // namespace

void AddSchedulerScreens(Screens& screens) {
    screens[28] = Menu(
        "Time Based Scheduler",
        {"1.Set Date/Time 4.Day Plan     7.Status", "2.Easy Schedule 5.Action Table", "3.Adv Schedule  6.Parameters   9.More"},
        {29, 27, 55, 56, 58, 53, 62, 0, 259});
    screens[259] = Menu("Time Based Scheduler - more", {"1.Copy DayPlan", "2.Control", "3.GPS/WWV Status"},
                        {{173, OpenCopy<kCopyDayPlan>}, 54, 260});
    screens[29] = SetDateAndTime();
    screens[173] = CopyScreen("Copy DayPlan Progam", kDayPlans);
    screens[260] = GpsStatus();

    const ScheduleFields own(DB(schedule).at), master(DB(master.systemSchedule).at);
    screens[27] = EasySchedule(own);
    screens[182] = EasySchedule(master);
    screens[55] = AdvancedSchedule(own);
    screens[139] = AdvancedSchedule(master);
    screens[56] = Prompt("Enter Day Plan #", kDayPlans, OpenDayPlan<false>);
    screens[140] = Prompt("Enter Day Plan #", kDayPlans, OpenDayPlan<true>);
    screens[57] = DayPlanScreen(DB(dayPlan).at, StoreDayPlanLink<false>);
    screens[141] = DayPlanScreen(DB(master.systemDayPlans).at, StoreDayPlanLink<true>);
    screens[62] = TimeBaseStatus("           TBC Current Status           ", 0);
    screens[183] = TimeBaseStatus("       Master TBC Current Status     ", kOfMaster);

    const Datum auxiliary = DB(action[0].timebaseAscAuxillaryFunction);
    screens[58] = Down("Actn Patrn Aux-123 Spec-12345678 Pre.1.2", {100, sizeof(TimeBaseAction)},
                       {{8, Pattern(DB(action[0].timebaseAscPattern))},
                        {17, Bits(auxiliary, 3, 1)},
                        {31, Bits(DB(action[0].timebaseAscSpecialFunction), 8, 1)},
                        {37, Number(auxiliary, 3).Stored(FieldType::TwoBits, 4)},
                        {39, Number(auxiliary, 3).Stored(FieldType::TwoBits, 6)}});
    for (int number : {27, 55, 57, 58, 139, 141, 182}) screens[number].onExit = ScheduleChangedHandler;

    const char* weeks = "FIRST|SECOND|THIRD|FOURTH|LAST";
    screens[53] = Form("Time Base Parameters", 20,
                       {{"Daylight Savings", Choice(DB(clock.globalDaylightSaving), "|OTHER|DISABLE|ENABLE US")},
                        {"Sync Reference", Number(DB(timebaseAscPatternSync), 1439)},
                        {"GMT Offset Hours", Number(DB(clock.gmtOffsetHours), 12)},
                        {"GMT Offset Sign", OnOff(DB(clock.gmtOffsetWest), "+|-")},
                        {"Spring Month", Number(DB(clock.dstSpringMonth), 12)},
                        {"Spring Sunday", Choice(DB(clock.dstSpringWeek), weeks)},
                        {"Fall Month", Number(DB(clock.dstFallMonth), 12)},
                        {"Fall Sunday", Choice(DB(clock.dstFallWeek), weeks)}});
    screens[54] = Lines("TBC Control              Spec.Fcn",
                        {Line("Suspend:     Pattern:", {{11, OnOff(WORK(timeBase.timeBaseSuspended))},
                                                        {23, Pattern(WORK(plan.tbPatternOverride))},
                                                        {25, OnOff(WORK(plan.forcedSpecialFunctions[0]), ".|X"), 8, 1}})});
}

} // namespace caldrin
