#include "tables/Tables.h"

namespace feyland {

using namespace elements;

// clang-format off
namespace {

constexpr std::array<Dimension, 2> kActionRecords{
    {{kActions, sizeof StationDatabase::actionTable[0]}, {kActionTasks, sizeof(ActionTask)}}};
#define TASK(member) DB(actionTable[0][0].member)

std::vector<uint8_t> ComputerCalendar(Station& station) {
    HostCalendar calendar = CalendarOf(station.hostClock());
    return {BytesOf(calendar).begin(), BytesOf(calendar).end()};
}

} // namespace

const Table& ScheduleSetupTable() {
#define FIELD(member) DB(scheduleSetup[0].member)
    const auto calendar = [](const char* name, Datum mask, int count) { // bit 0 of a mask is not used
        return Name(name, "%d", mask, kFlagNames).Bits(count, 2, 0);
    };
    static const Table table{
        .root = "scheduleSetup",
        .records = {{{kScheduleEntries, sizeof(ScheduleRecord)}}},
        .groups = {{.name = "schedule", .repeated = kFirstIndex, .carried = kIndex1, .elements = {
            RecordNumber("schedNum", "#", kFirstIndex).Unread(),
            Number("plan", "Plan", FIELD(timeBaseScheduleDayPlan)).StoredPlus(-1),
            calendar("dow%d", FIELD(timeBaseScheduleDay), 7).Titled("Sun|Mon|Tue|Wed|Thu|Fri|Sat"),
            Label("pad1", "_MON", " "),
            calendar("month%da", FIELD(timeBaseScheduleMonth), 12).Titled("Jan|Feb|Mar|Apr|May|Jun|Jul|Aug|Sep|Oct|Nov|Dec")
                .ByPrefix("mon"),
            Label("pad1", "_DOM", " "),
            calendar("dom%da", FIELD(timeBaseScheduleDate), 31),
        }}},
    };
#undef FIELD
    return table;
}

const Table& DayPlanSetupTable() {
#define EVENT(member) DB(dayPlanSetup[0].event[0].member)
    static const Table table{
        .root = "dayPlanSetup",
        .requested = kFirstIndex,
        .records = {{{kDayPlans, sizeof(DayPlan)}, {std::size(DayPlan{}.event), sizeof(DayPlanEvent)}}},
        .groups = {
            {.name = "plan", .repeated = kSecondIndex, .carried = kIndex1 | kIndex2, .elements = {
                RecordNumber("event", "Event", kSecondIndex).Unread(),
                Number("hour", "Hour", EVENT(dayPlanHour), 0, 23),
                Number("min", "Minute", EVENT(dayPlanMinute), 0, 59),
                Number("oid", "Action", EVENT(dayPlanActionNumber), 0, kActions),
            }},
            {.name = "linkTag", .elements = {
                Label("linkTitle", nullptr, "Link"),
                Number("link", nullptr, DB(dayPlanLink[0]), 0, kDayPlans).Stepping(1, 0).Carrying(kIndex1),
            }},
        },
    };
#undef EVENT
    return table;
}

const Table& ActionTable() {
    static const Table table{
        .root = "actionTable",
        .requested = kFirstIndex,
        .records = kActionRecords,
        .groups = {{.name = "task", .repeated = kSecondIndex, .clearsBinding = true, .elements = {
            RecordNumber("taskNum", nullptr, kSecondIndex).Carrying(kIndex1 | kIndex2).Unread(),
            NetworkMask("section%d", "Section %d", TASK(sectionMask), kFlagNames).Bits(kSections),
            Name("actionEnable", "FMS & TBC Mode", TASK(actionEnable), kOverrideNames),
            Name("adaptiveActionEnable", "Adaptive Mode", TASK(adaptiveActionEnable), kAdaptiveModeNames),
            Number("actionOperation", "Pattern", TASK(actionOperation)),
            Name("actionSpecFuncEnable", "SF Mode", TASK(actionSpecFuncEnable), kOverrideNames),
            Name("actionSpecFunct%d", "SF %d", TASK(actionSpecFunct), kFlagNames).Bits(8),
        }}},
    };
    return table;
}

// The same fields: one task of every action.
const Table& TimebaseSsmActionsTable() {
    static const Table table{
        .root = "timebaseSsmActions",
        .requested = kSecondIndex,
        .records = kActionRecords,
        .groups = {{.name = "action", .repeated = kFirstIndex, .clearsBinding = true, .elements = {
            RecordNumber("actionNumber", "Action Num", kFirstIndex).Carrying(kTask),
            NetworkMask("timebaseSsmActionTaskSection%d", "Sec %d", TASK(sectionMask), kSwitchNames).Bits(kSections),
            Number("timebaseSsmActionPattern", "Pattern", TASK(actionOperation), 0, 99),
            Name("timebaseSsmActionPatternEnable", "Pattern Enable", TASK(actionEnable), kOverrideNames),
            Name("timebaseSsmActionAdaptiveEnable", "Adaptive Mode", TASK(adaptiveActionEnable), kAdaptiveModeNames),
            Name("timebaseSsmActionSpecFuncEnable", "SF Enable", TASK(actionSpecFuncEnable), kOverrideNames),
            Name("timebaseSsmActionSpecFunc%d", "SF %d", TASK(actionSpecFunct), kSwitchNames).Bits(8),
        }}},
    };
    return table;
}

const Table& DstParametersTable() {
#define FIELD(member) DB(dstParameters.member)
    constexpr ValueNameList kWeeks = "1|2|3|4|L";
    static const Table table{
        .root = "dstParameters",
        .groups = {
            {.name = "dstStart", .elements = {
                Label("daylightSaving", "Daylight Saving", "Spring"),
                Number("startMon", "Month", FIELD(startMon), 0, 12).ByPrefix(),
                Name("startWeek", "Week", FIELD(startWeek), kWeeks).ByPrefix(),
            }},
            {.name = "dstEnd", .elements = {
                Label("dstEndTag", nullptr, "Fall"),
                Number("endMon", "Month", FIELD(endMon), 0, 12).ByPrefix(),
                Name("endWeek", "Week", FIELD(endWeek), kWeeks).ByPrefix(),
            }},
            Spacer(),
            {.name = "timeZone", .elements = {
                Label("timeZoneTag", nullptr, "GMT Offset"),
                Name("sign", nullptr, FIELD(sign), "+|-").ByPrefix(),
                Number("timeZone", nullptr, FIELD(timeZone), 0, 12),
            }},
            {.name = "timeBaseSync", .elements = {
                Label("timeBaseSyncTag", nullptr, "Time Base Sync Ref"),
                Number("timeBaseSyncRef", nullptr, FIELD(timeBaseSyncRef), 0, 9999),
            }},
            {.name = "dstMode", .elements = {
                Label("dstTag", nullptr, "Daylight Savings"),
                Name("dstEnable", nullptr, FIELD(dstEnable), "|RESERVED|DISABLE|ENABLEUS"),
            }},
        },
    };
#undef FIELD
    return table;
}

// The clock is the computer's: posting this file changes nothing.
const Table& DateTimeTable() {
    static const Table table{
        .root = "dateTime",
        .groups = {{.name = "dateTimeEntries", .elements = {
            Number("year", "Year", FIGURE(HostCalendar, year), 1900, 9999).Unread(),
            Number("month", "Month", FIGURE(HostCalendar, month), 1, 12).Unread(),
            Number("day", "Day", FIGURE(HostCalendar, day), 1, 31).Unread(),
            Label("pad1", " ", "*_*"),
            Number("hour", "Hour", FIGURE(HostCalendar, hour), 0, 23).Unread(),
            Number("minute", "Minute", FIGURE(HostCalendar, minute), 0, 59).Unread(),
            Number("second", "Second", FIGURE(HostCalendar, second), 0, 60).Unread(),
            Label("pad2", " ", " "),
        }}},
        .figures = ComputerCalendar,
    };
    return table;
}
// clang-format on

} // namespace feyland
