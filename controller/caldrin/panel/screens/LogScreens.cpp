#include "database/EventLogs.h"
#include "panel/screens/Screens.h"

// Events and alarms: which are logged, their logs, and what is raised now.
namespace caldrin {
namespace {

constexpr uint8_t kLoginEvent = 2;
constexpr int kFirstSystemPoint = 129;

struct LogRing {
    std::span<const EventRecord> slots;
    size_t next, count; // the slot that is written next; the records held
};
using LogOf = LogRing (*)(const Controller&);

LogRing RingByOctets(std::span<const EventRecord> slots, int octets, bool wrapped) {
    const size_t next = std::max(octets, 0) / sizeof(EventRecord);
    return {slots, next, wrapped ? slots.size() : next};
}
LogRing EventLog(const Controller& c) {
    return RingByOctets(c.db.logs.eventLogArea, c.db.logs.eventLogIndex - logIndexBias,
                        c.db.logs.eventLogOverflow);
}
LogRing DetectorLog(const Controller& c) {
    return RingByOctets(c.db.logs.detectorLogArea, c.db.logs.detectorLogIndex - logIndexBias,
                        c.db.logs.detectorLogOverflow);
}
LogRing RecentEvents(const Controller& c) {
    return RingByOctets(c.db.logs.recentEventArea, c.db.logs.recentEventIndex, true);
}
LogRing AlarmBuffer(const Controller& c) {
    return RingByOctets(c.work.log.temporaryEvents, c.work.log.temporaryEventIndex - logIndexBias,
                        false);
}
LogRing SystemAlarms(const Controller& c) {
    return {c.work.master.alarms.systemLog, c.work.master.alarms.systemLogCount,
            c.work.master.alarms.systemLogCount};
}
LogRing SystemEvents(const Controller& c) {
    return {c.db.alarmLog.record, c.db.alarmLog.alarmLogWriteIndex, c.db.alarmLog.alarmLogCount};
}

// Row 1 is the newest record.
template <LogOf kLog> bool LogRowAddressHandler(PanelEngine& panel) {
    const auto [slots, next, count] = kLog(Of(panel));
    const size_t row = panel.state.rowNumber;
    EditArea(panel).logRecord =
        row <= count ? slots[(next + slots.size() - row) % slots.size()] : EventRecord{};
    return true;
}

constexpr const char* kLoginKinds[] = {"COMM", "KYBD", "LOFF"};

PanelText DetailText(const EventRecord& record) {
    const uint8_t* d = record.detail;
    PanelText text;
    const auto hex = [&](int column, uint8_t value) {
        FormatHex(value, std::span(text.chars).subspan(column, 2));
    };
    switch (record.type) {
    case kPointEvent:
        text = PanelText::Of("#%3d %s ", d[0] + 1, d[2] ? " ON" : "OFF");
        hex(9, d[3]);
        return text;
    case kLoginEvent: return PanelText::Of("%s %3d", kLoginKinds[std::min<int>(d[0], 2)], d[1]);
    case kPreemptEvent: return PanelText::Of("%1d %1d %1d", d[0], d[1], d[2]);
    case kCoordinationEvent:
        return PanelText::Of("%2d %2d %2d %2d %3d", d[0], d[1], d[2], d[3], d[4]);
    default:
        text = PanelText::Of("%17s", "");
        for (int k = 0; k < 6; ++k) hex(3 * k, d[k]);
        return text;
    }
}

PanelText LogRowTextHandler(PanelEngine& panel, int) {
    const EventRecord& record = EditArea(panel).logRecord;
    const BcdTime& t = record.time;
    if (!record.type) return {};
    return PanelText::Of("%02X-%02X %02X:%02X%4d%4d %s", t.month, t.day, t.hour, t.minute,
                         int(record.controllerAddress), record.type, DetailText(record).chars);
}

template <LogOf kLog> Screen LogScreen(int records) {
    const int numberWidth = records > 99 ? 3 : 2;
    const std::string picture = Indented(numberWidth - 1, "@") + Indented(39 - numberWidth, "@");
    return Down(Indented(numberWidth - 2, " # Date  Time  Stn Typ Data ----------"), picture,
                {records, 0},
                {RowNumber(numberWidth).Drawn(LogRowAddressHandler<kLog>),
                 Text(LogRowTextHandler, 39 - numberWidth)})
        .Markers(numberWidth)
        .Live(Refresh::Slow)
        .Help(kAlarmHelp);
}

bool RequestClearing(PanelEngine& panel, uint8_t& request, uint8_t value) {
    request = value;
    ShowLogCleared(panel);
    return false;
}
bool ClearAlarmBuffer(PanelEngine& panel) {
    return RequestClearing(panel, Of(panel).work.log.clearBufferRequest, 20);
}
bool ClearEventBuffer(PanelEngine& panel) {
    return RequestClearing(panel, Of(panel).work.log.clearAllRequest, 40);
}
bool ClearMasterLogs(PanelEngine& panel) {
    return RequestClearing(panel, Of(panel).work.log.alarmLogClearRequest, 15);
}

Screen AlarmStatus(Datum points, int firstPoint) {
    return Down("Alarm Status     #'s", "                     @        @", {points.size / 8, 8},
                {EightNumbers(firstPoint), Flags(points)})
        .Subtitle(Line(Indented(23, "12345678")))
        .Markers(33)
        .Live()
        .Help(kAlarmHelp);
}

PanelText ClassDescription(PanelEngine& panel, int eventClass) {
    PanelText text;
    const auto& stored = Of(panel).db.eventClass[eventClass].eventClassDescription;
    std::ranges::transform(stored, text.chars,
                           [](uint8_t c) { return c >= ' ' && c <= '~' ? char(c) : ' '; });
    return text;
}

Screen EventClasses() {
    const Datum cleared = DB(eventClass[0].eventClassClearTime);
    return Down(" #  Clear.Time   Limit Description      ", //
                " @        @     @    @                 @", {7, sizeof(EventClassRecord)},
                {RowNumber(2), Formatted(cleared, Style::Date, FieldType::DateOfSeconds),
                 Formatted(cleared, Style::TimeOfDay, FieldType::TimeOfSeconds),
                 Number(DB(eventClass[0].eventClassLimit)), Text(ClassDescription, 17)})
        .Help(kAlarmHelp);
}

void AddSettings(Screens& screens) {
    screens[95] = EnableScreen("Event Enable     Column.1.2.3.4.5.6.7.8", DB(eventLogEnableMask))
                      .Help(kAlarmHelp);
    screens[68] = EnableScreen("Alarm Enable     Column.1.2.3.4.5.6.7.8", DB(eventUploadMask))
                      .Help(kAlarmHelp);
    screens[257] = Menu("Alarm Enables", {"1.Parameters", "2.Alarm Inputs"}, {114, 302})
                       .Help(kAlarmParametersHelp);
    screens[114] =
        Form("Event/Alarm Parameters", 23,
             {{"Pattern Events", OnOff(DB(eventSettings.patternEventEnable))},
              {"Preempt Events", OnOff(DB(eventSettings.preemptEventLogEnable))},
              {"Alarm # of Input 4", Number(DB(eventSettings.pointOfInput4), kStatusPoints)},
              {"Alarm # of Input 5", Number(DB(eventSettings.pointOfInput5), kStatusPoints)}});
    const Datum flags = DB(inputMaps[0].flags);
    screens[302] =
        Down("Idx Alm#  Function", //
             "  @    @     @@  @", {16, sizeof(InputMapRecord)},
             {RowNumber(), Number(DB(inputMaps[0].point), kStatusPoints), Bit(flags, 7, " |!"),
              Bit(flags, 6, "I|O"), Number(DB(inputMaps[0].source), kInputFunctions - 1)})
            .Markers(20);
    screens[258] = EventClasses();
}

void AddSystemLogs(Screens& screens) {
    screens[132] =
        Menu("Alarms", {"1.Reserved", "2.Enable Events", "3.Enable Alarms"}, {185, 133, 150})
            .Help(kAlarmHelp);
    screens[133] = EnableScreen("Alarm Enable     Column.1.2.3.4.5.6.7.8",
                                DB(master.alarmEnableMask), kFirstSystemPoint);
    screens[150] = EnableScreen("Alarm Enable     Column.1.2.3.4.5.6.7.8",
                                DB(master.alarmSystemLogMask), kFirstSystemPoint);
    screens[169] = Menu("Alarms & Events", {"1.Status   4.Clr Bufs", "2.Alarms", "3.Events"},
                        {154, 162, 161, 184})
                       .Help(kAlarmHelp);
    screens[154] = AlarmStatus(WORK(master.alarms.alarmPoint), kFirstSystemPoint);
    screens[162] = LogScreen<SystemAlarms>(50);
    screens[161] = LogScreen<SystemEvents>(199);
    screens[184] =
        Notice("CAUTION: This clears Master alarms and",
               {"events.  Press Enter to begin...", "press ESC to go back..."}, ClearMasterLogs);
}

} // namespace

void AddLogScreens(Screens& screens) {
    screens[67] =
        Menu("   Events    |   Alarms    |  Evts/Alrms",
             {"1.Enable     |4.Enable     |7.Enables", "2.Show Buffr |5.Show Buffr |8.Status",
              "3.Clear Buffr|6.Clear Buffr|9.Show Dets"},
             {95, 163, 194, 68, 157, 195, 257, 97, 160})
            .Help(kEventsAndAlarmsHelp);
    screens[163] = LogScreen<EventLog>(40);
    screens[157] = LogScreen<AlarmBuffer>(20);
    screens[160] = LogScreen<DetectorLog>(50);
    screens[156] = LogScreen<RecentEvents>(10);
    screens[97] = AlarmStatus(WORK(log.pointState), 1);
    const auto question = {"", "press Enter to begin...", "press ESC to go back..."};
    screens[194] = Notice("CAUTION: This function clears all Events", question, ClearEventBuffer);
    screens[195] = Notice("CAUTION:  This function clears all Alarms", question, ClearAlarmBuffer);
    AddSettings(screens);
    AddSystemLogs(screens);
}

} // namespace caldrin
