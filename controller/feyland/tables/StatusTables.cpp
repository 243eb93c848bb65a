#include "tables/Tables.h"

// What the station knows at run time.
namespace feyland {

using namespace elements;

// clang-format off
namespace {

constexpr std::array<Dimension, 2> kSslRecords{{{kSections, sizeof(SsmContext)}, {kSslsOfSection, sizeof(SslRecord)}}};
#define SSL(member) WORK(adaptive.context[0].ssl[0].member)

Element Shown(const char* name, const char* title, Datum datum) {
    return Number(name, title, datum).Status();
}

Element SslNumber(const char* name) {
    return RecordNumber(name, "Int Num", kSecondIndex).Carrying(kSection);
}

Element OfEachPhase(const char* name, Datum datum) {
    Element element = Shown(name, "Phs %d", datum).Entries(kPhases);
    element.firstNumber = 0;
    return element;
}

struct TimeBaseFigures { // from 1; 0: none
    uint8_t scheduleEntry, dayPlan, action, event;
};

std::vector<uint8_t> TimeBaseInForce(Station& station) {
    const TimeBaseStatus& status = station.work.sections.timeBase;
    TimeBaseFigures figures{.action = status.FMScurOID};
    if (status.search.scheduleFound) {
        figures.scheduleEntry = status.search.scheduleEntryIndex + 1;
        figures.dayPlan = status.search.activeDayPlanIndex + 1;
    }
    if (figures.action) figures.event = status.dayPlanEvent + 1;
    return {BytesOf(figures).begin(), BytesOf(figures).end()};
}

} // namespace

const Table& ControlModeStatusTable() {
#define FIELD(member) WORK(sections.status[0].member)
    const auto state = [](const char* name, Datum datum) {
        return Shown(name, nullptr, datum).With("enum", "NONE, NOTENABLED, ENABLED, ENABLEDWITHOVERRIDE");
    };
    const auto mode = [](const char* name, Datum datum) {
        return Shown(name, nullptr, datum)
            .With("enum", "NONE, OTHER, TIMEBASEREVERT, ALGORITHM, TIMEBASE, CENTRAL, MANUAL, FAILED");
    };
    const auto number = [](const char* name, Datum datum, const char* maximum = "255") {
        return Shown(name, nullptr, datum).With("min", "0").With("max", maximum);
    };
    const auto mask = [](const char* name, Datum datum) { return Shown(name, nullptr, datum).With("bitfield", "0..7"); };
    static const Table table{
        .root = "controlModeStatus",
        .requested = kFirstIndex,
        .records = {{{kSections, sizeof(SectionStatus)}}},
        .groups = {{.name = "section", .elements = {
            RecordNumber("sectionNumber", nullptr, kFirstIndex),
            state("timebaseOperationEnable", FIELD(timebasePatternState)),
            number("timebaseOperation", FIELD(timebasePattern)),
            state("timebaseSpecFunctEnable", FIELD(timebaseSpecFunctState)),
            mask("timebaseSpecFunct", FIELD(timebaseSpecFunct)),
            number("algorithmOperation", FIELD(algorithmPattern)),
            mask("algorithmSpecFunct", FIELD(algorithmSpecFunct)),
            number("outputPatternInEffect", FIELD(commandedPattern)),
            mask("outputSpecFunctInEffect", FIELD(commandedSpecFunct)),
            mode("outputPatternInEffectMode", FIELD(sectionMode)),
            mode("outputSpecFunctInEffectMode", FIELD(specFunctMode)),
            number("ssmSystemSyncControl", FIELD(cycleTimer)),
            number("numIntersectionsFailed", FIELD(badPatternCount), "48"),
        }}},
    };
#undef FIELD
    return table;
}

const Table& SmoothedGreenUtilizationTable() {
    static const Table table{
        .root = "smoothedGreenUtilization",
        .requested = kFirstIndex,
        .records = kSslRecords,
        .groups = {{.name = "intersection", .repeated = kSecondIndex, .elements = {
            SslNumber("intersectionNumber"),
            OfEachPhase("smoothedGrn%d", SSL(smoothedGreenUtil[0])),
        }}},
    };
    return table;
}

const Table& PlanFlioTable() {
    static const Table table{
        .root = "planFlio",
        .requested = kFirstIndex,
        .records = kSslRecords,
        .groups = {{.name = "intersection", .repeated = kSecondIndex, .elements = {
            SslNumber("intNumber"),
            Shown("period", "Period", SSL(pattern.activeCycleLength)),
            Shown("offset", "StrtTime", SSL(pattern.activeOffset)),
            OfEachPhase("split%d", SSL(pattern.splits[0])),
        }}},
    };
    return table;
}

const Table& PlanFiloTable() {
    const auto flag = [](const char* title, int bit) { // from 0
        return Name("esa", title, SSL(statusFlags), kFlagNames).Bits(1, bit + 1).Status().With("bit", "1");
    };
    static const Table table{
        .root = "planFilo",
        .requested = kFirstIndex,
        .records = kSslRecords,
        .groups = {{.name = "intersection", .repeated = kSecondIndex, .elements = {
            SslNumber("intNumber"),
            Shown("curPeriod", "Current Period", SSL(reportedCycle)),
            Shown("curOffset", "Current Start", SSL(statusByte13)),
            Shown("curSplit", "Next Plan Index", SSL(patternIndex)),
            Shown("sslError", "Last Error SSL", SSL(errors.sslError)),
            Shown("ssmError", "Last Error SSM", SSL(errors.ssmErrorCopy)),
            flag("A", 4), flag("C", 3), flag("W", 2), flag("T", 1), flag("D", 5), flag("S", 0),
        }}},
    };
    return table;
}

const Table& IntersectionsTable() {
#define FIELD(member) WORK(sections.intersection[0].member)
    constexpr ValueNameList kControlModes = "   Free|  Other|SysCtrl|SysStby| Backup| Manual|TimeBas|IntrCon|IntrcBk";
    static const Table table{
        .root = "intersections",
        .records = {{{kIntersections, sizeof(IntersectionStatus)}}},
        .groups = {{.name = "intersection", .repeated = kFirstIndex, .elements = {
            RecordNumber("intersectionNumber", "Intersection Num", kFirstIndex),
            Shown("pattern", "Pattern", FIELD(localPattern)),
            Shown("alarm", "Alarm", FIELD(shortAlarmStatus)),
            Name("controlMode", "ControlMode", FIELD(unitControlStatus), kControlModes).Status(),
            Name("sync", "Sync Status", FIELD(almStat), "Free|STrn|Coor|LTrn").Status(),
            Name("sf", "SF%d", FIELD(localSpecFunct), kFlagNames).Bits(8).Status(),
            Name("comm", "Comm Status", FIELD(commStatus), "      |  Comm|NoResp|Respns|NoAtmt").Status(),
        }}},
    };
#undef FIELD
    return table;
}

const Table& TbcStatusTable() {
    static const Table table{
        .root = "tbcStatus",
        .groups = {{.name = "status", .elements = {
            Shown("statusEventTag", "Sched Event#", FIGURE(TimeBaseFigures, scheduleEntry)),
            Shown("statusDayPlanTag", "Day Plan #", FIGURE(TimeBaseFigures, dayPlan)),
            Shown("action", "Action #", FIGURE(TimeBaseFigures, action)),
            Shown("planEvent", "Plan Event #", FIGURE(TimeBaseFigures, event)),
        }}},
        .figures = TimeBaseInForce,
    };
    return table;
}
// clang-format on

} // namespace feyland
