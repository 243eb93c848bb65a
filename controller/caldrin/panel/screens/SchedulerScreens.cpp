#include "panel/screens/Screens.h"
#include "PlatformHooks.h"

// The unit's time base, and the system master's, which has the same tables.
namespace caldrin {
namespace {

constexpr int kDayPlans = 32, kActions = 100, kHighestLink = 24;
constexpr uint16_t kDayPlanScreen = 57, kMasterDayPlanScreen = 141;

bool LoadPanelClock(PanelEngine& panel) {
    panel.unit.clock.UpdateLocalTime();
    EditArea(panel).clock = SecondsToBcdTime(panel.unit.frame.clock.localSeconds);
    return true;
}

void ApplyPanelClockSetting(Controller& c, BcdTime entered) {
    // a date field's "last of February"
    if (entered.month == 2 && entered.day == 0x31) entered.day = 0x29;
    RtcInit(0);
    c.clock.SetClockFromDateTime(ClockForm::LocalBcd, {.bcd = entered});
    c.frame.clock.hourChangePending = c.work.coord.clockChanged =
        c.work.unit.timeBaseRestartRequest = kOn;
}

// The other fields keep what the clock reads now.
bool ClockFieldHandler(PanelEngine& panel) {
    Controller& c = Of(panel);
    BcdTime& entered = EditArea(panel).clock;
    const bool newMinute = panel.state.pendingTarget == EDIT(clock.minute).at;
    LoadPanelClock(panel);
    if (newMinute) entered.second = 0;
    if (newMinute || panel.state.pendingTarget == EDIT(clock.second).at)
        c.instance.subTickCount = 0;
    panel.PanelCommitPending();
    ApplyPanelClockSetting(c, entered);
    return true;
}

Screen SetDateAndTime() {
    const Field date = Formatted(EDIT(clock.day), Style::Date, FieldType::Bcd);
    const Field weekday = Choice(EDIT(clock.dayOfWeek), "|SUN|MON|TUE|WED|THU|FRI|SAT");
    const Field time = Formatted(EDIT(clock.minute), Style::TimeOfDay, FieldType::Bcd);
    const Field second = Number(EDIT(clock.second), 59).Stored(FieldType::Bcd, 1);
    const auto setting = [](Field field) {
        return field.Drawn(LoadPanelClock).After(ClockFieldHandler);
    };
    return Lines("Set Date & Time",
                 {Line("Current         @    @      @    @",
                       {date.Shown().Drawn(LoadPanelClock), weekday.Shown(), time.Shown(),
                        second.Shown()}),
                  Line("Set To          @    @      @    @",
                       {setting(date), setting(weekday), setting(time), setting(second)})})
        .Subtitle(Line("             Date  Day   Time Secs"))
        .Live();
}

bool ScheduleChangedHandler(PanelEngine& panel) {
    Of(panel).work.unit.timeBaseRestartRequest = kOn;
    return true;
}

bool OpenDayPlan(PanelEngine& panel, uint16_t screen, ConstBytes links) {
    OpenRecordScreen(panel, screen);
    EditArea(panel).dayPlanLink = links[panel.state.tableIndex];
    return true;
}
bool OpenDayPlanA(PanelEngine& panel) {
    return OpenDayPlan(panel, kDayPlanScreen, Of(panel).db.dayPlanLink);
}
bool OpenDayPlanB(PanelEngine& panel) {
    return OpenDayPlan(panel, kMasterDayPlanScreen, Of(panel).db.master.systemDayPlanLink);
}

bool StoreLink(PanelEngine& panel, Bytes links) {
    panel.PanelCommitPending();
    links[panel.state.tableIndex] = EditArea(panel).dayPlanLink;
    panel.NoteChange();
    return true;
}
bool StoreDayPlanLink(PanelEngine& panel) {
    return StoreLink(panel, Of(panel).db.dayPlanLink);
}
bool StoreMasterDayPlanLink(PanelEngine& panel) {
    return StoreLink(panel, Of(panel).db.master.systemDayPlanLink);
}

Screen DayPlanScreen(Place at, Routine storeLink) {
    constexpr int kSize = sizeof(DayPlanEvent);
    const Field time = Formatted({at, 2}, Style::TimeOfDay, FieldType::HourMinute);
    const Field action = Number(MEMBER(DayPlanEvent, at, dayPlanActionNumber), kActions);
    Screen screen = Down("Plan-nn     Evt Time Actn  Evt Time Actn", //
                         "             @      @   @   @      @   @", {8, 2 * kSize},
                         {RowsTwoRecords(0), time, action, RowsTwoRecords(1), time.Moved(kSize),
                          action.Moved(kSize)})
                        .OfRecord(sizeof(DayPlan));
    PanelLine& first = screen.pages[0].lines[0];
    first.labels.push_back({0, "Link:"});
    AddToLine(first, 7, Number(EDIT(dayPlanLink), kHighestLink).After(storeLink));
    return std::move(screen)
        .Numbered(5)
        .Markers(10)
        .OnExit(ScheduleChangedHandler)
        .Help(kSchedulerHelp);
}

#define SCHEDULE(member) MEMBER(ScheduleRecord, at, timeBaseSchedule##member)
constexpr Records kScheduleRecords{100, sizeof(ScheduleRecord)};

Field PlanOfSchedule(Place at) {
    return Number(SCHEDULE(DayPlan), kDayPlans, 1).Plus(1);
}

Screen EasySchedule(Place at) {
    return Down(Indented(2, "# Day  Mo:From-Thru DOM:From-Thru Plan"), //
                "  @   @           @             @      @", kScheduleRecords,
                {RowNumber(),
                 Choice(SCHEDULE(Day), "OFF|SUN|MON|TUE|WED|THU|FRI|SAT|M-F|ALL")
                     .Stored(FieldType::Weekdays, 1),
                 Formatted(SCHEDULE(Month), Style::MonthRange, FieldType::MonthMask),
                 Formatted(SCHEDULE(Date), Style::DayRange, FieldType::DayMask),
                 PlanOfSchedule(at)})
        .Markers(10)
        .OnExit(ScheduleChangedHandler);
}

Fields BitsFromOne(Datum mask, int count) {
    Fields bits;
    for (int bit = 1; bit <= count; ++bit) bits.push_back(Bit(mask, bit));
    return bits;
}

Screen AdvancedSchedule(Place at) {
    return Down("      Day        Month          more~", //
                "  @   @@@@@@@    @@@@@@@@@@@@       @", kScheduleRecords,
                {RowNumber(), BitsFromOne(SCHEDULE(Day), 7), BitsFromOne(SCHEDULE(Month), 12),
                 PlanOfSchedule(at)})
        .Subtitle(Line("  #   SMTWTFS    JFMAMJJASOND    Plan"))
        .Beside(Down("<     Date     1111111111222222222233", //
                     "  @   @@@@@@@@@@@@@@@@@@@@@@@@@@@@@@@", kScheduleRecords,
                     {RowNumber(), BitsFromOne(SCHEDULE(Date), 31)})
                    .Subtitle(Line("  #   1234567890123456789012345678901")))
        .OnExit(ScheduleChangedHandler);
}

Screen ActionTable() {
    const Datum auxiliary = DB(action[0].timebaseAscAuxillaryFunction);
    return Down("Actn Patrn Aux-123 Spec-12345678 Pre.1.2", //
                "   @     @       @             @     @ @", {kActions, sizeof(TimeBaseAction)},
                {RowNumber(), Pattern(DB(action[0].timebaseAscPattern)), Bits(auxiliary, 3),
                 Bits(DB(action[0].timebaseAscSpecialFunction)),
                 Number(auxiliary, 3).Stored(FieldType::TwoBits, 4),
                 Number(auxiliary, 3).Stored(FieldType::TwoBits, 6)})
        .OnExit(ScheduleChangedHandler);
}

TimeBaseStatus StatusOf(bool valid, const ScheduleSearch& search, int eventIndex, uint8_t action) {
    if (!valid) return {};
    return {uint8_t(search.scheduleEntryIndex + 1), uint8_t(search.activeDayPlanIndex + 1),
            uint8_t(eventIndex + 1), action};
}

bool LoadTimeBaseStatus(PanelEngine& panel) {
    const TimeBaseState& local = Of(panel).work.timeBase;
    const SystemTimeBaseState& master = Of(panel).work.master.timeBase;
    EditArea(panel).localTimeBase =
        StatusOf(local.eventFound, local.search, local.activeEventIndex, local.activeActionNumber);
    EditArea(panel).masterTimeBase =
        StatusOf(master.tbEventFound, master.search, master.tbEventIndex, master.tbAction);
    return true;
}

Screen TimeBaseStatusScreen(const char* title, Place at) {
#define STATUS(member) Figure(MEMBER(TimeBaseStatus, at, member))
    PanelLine first = Line("   Sched Event #:      Action #:         ");
    AddToLine(first, 20, STATUS(scheduleEvent).Drawn(LoadTimeBaseStatus));
    AddToLine(first, 35, STATUS(action));
    return Lines(title, {first, Line("      Day Plan #:   @", {STATUS(dayPlan)}),
                         Line("Day Plan Event #:   @", {STATUS(dayPlanEvent)})})
        .Live();
}

Screen GpsStatus() {
#define GPS(member) WORK(panel.gps.member)
    const auto date = [](Datum day) { return Formatted(day, Style::Date, FieldType::Bcd).Shown(); };
    const auto time = [](Datum minute) {
        return Formatted(minute, Style::TimeOfDay, FieldType::Bcd).Shown();
    };
    PanelLine attempt = Line("  Atmpt                 Resync:");
    AddToLine(attempt, 15, date(GPS(gpsLastAttempt.day)));
    AddToLine(attempt, 21, time(GPS(gpsLastAttempt.minute)));
    AddToLine(attempt, 34, OnOff(GPS(gpsResyncRequest), "NO |YES").After(CommitUnreported));
    const Field status =
        Choice(GPS(gpsSyncStatus), "         |OK REPLY |NO REPLY |BAD REPLY|NO SIGNAL|NO PORT  ")
            .Shown();
    return Lines("GPS/WWV Status", {attempt, Line("  Sync         @     @          @",
                                                  {date(GPS(gpsLastSync.day)),
                                                   time(GPS(gpsLastSync.minute)), status})})
        .Live();
}

Screen TimeBaseParameters() {
    const char* weeks = "FIRST|SECOND|THIRD|FOURTH|LAST";
    return Form("Time Base Parameters", 29,
                {{"Daylight Savings",
                  Choice(DB(clock.globalDaylightSaving), "|OTHER|DISABLE|ENABLE US")},
                 {"Sync Reference", Number(DB(timebaseAscPatternSync), 1439)},
                 {"GMT Offset Hours", Number(DB(clock.gmtOffsetHours), 12)},
                 {"GMT Offset Sign", OnOff(DB(clock.gmtOffsetWest), "+|-")},
                 {"Spring Month", Number(DB(clock.dstSpringMonth), 12)},
                 {"Spring Sunday", Choice(DB(clock.dstSpringWeek), weeks)},
                 {"Fall Month", Number(DB(clock.dstFallMonth), 12)},
                 {"Fall Sunday", Choice(DB(clock.dstFallWeek), weeks)}})
        .Markers(32);
}

Screen TimeBaseControl() {
    return Lines("TBC Control              Spec.Fcn",
                 {Line("Pattern      @           @@@@@@@@",
                       {Pattern(WORK(plan.tbPatternOverride)).After(CommitUnreported),
                        OnOff(WORK(plan.forcedSpecialFunctions[0]), ".|X")
                            .After(CommitUnreported)
                            .Times(8)}),
                  Line("Suspend      @",
                       {OnOff(WORK(timeBase.timeBaseSuspended)).Right().After(CommitUnreported)})})
        .Subtitle(Line(Indented(25, "12345678")));
}

} // namespace

void AddSchedulerScreens(Screens& screens) {
    screens[28] = Menu("Time Based Scheduler",
                       {"1.Set Date/Time 4.Day Plan     7.Status", "2.Easy Schedule 5.Action Table",
                        "3.Adv Schedule  6.Parameters   9.More"},
                       {29, 27, 55, 56, 58, 53, 62, 0, 259})
                      .Help(kSchedulerHelp);
    screens[259] =
        Menu("Time Based Scheduler - more", {"1.Copy DayPlan", "2.Control", "3.GPS/WWV Status"},
             {{173, OpenDayPlanCopy}, 54, 260});
    screens[29] = SetDateAndTime();
    screens[27] = EasySchedule(DB(schedule).at);
    screens[55] = AdvancedSchedule(DB(schedule).at);
    screens[56] = RecordPrompt("Enter Day Plan #", kDayPlans, OpenDayPlanA);
    screens[kDayPlanScreen] = DayPlanScreen(DB(dayPlan).at, StoreDayPlanLink);
    screens[58] = ActionTable();
    screens[53] = TimeBaseParameters();
    screens[62] =
        TimeBaseStatusScreen("           TBC Current Status           ", EDIT(localTimeBase).at);
    screens[54] = TimeBaseControl();
    screens[260] = GpsStatus();

    screens[182] = EasySchedule(DB(master.systemSchedule).at);
    screens[139] = AdvancedSchedule(DB(master.systemSchedule).at);
    screens[140] = RecordPrompt("Enter Day Plan #", kDayPlans, OpenDayPlanB);
    screens[kMasterDayPlanScreen] =
        DayPlanScreen(DB(master.systemDayPlans).at, StoreMasterDayPlanLink);
    screens[183] =
        TimeBaseStatusScreen("       Master TBC Current Status     ", EDIT(masterTimeBase).at);
}

} // namespace caldrin
