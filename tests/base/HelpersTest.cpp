#include "DataSum.h"
#include "FileNames.h"
#include "Geography.h"
#include "IntegerValuesList.h"
#include "LogLines.h"
#include "PonGrapHelpUnit.h"
#include "PonModelBase.h"
#include "RegionalFormats.h"
#include <gmock/gmock.h>
#include <gtest/gtest.h>
#include <numbers>

TEST(Helpers, FixedPointNumbersAndTheirTexts) {
    const struct {
        int32_t value;
        int decimals;
        const char* text;
    } written[] = {{5, 1, "0.5"}, {-123, 2, "-1.23"}, {0, 2, "0.00"}, {7, 0, "7"}, {-5, 1, "-0.5"}};
    for (const auto& c : written) EXPECT_EQ(FixedToStr(c.value, c.decimals), c.text);
    const struct {
        const char* text;
        int decimals, expected;
    } read[] = {{"0.125", 2, 12}, {"0.375", 2, 38}, {" 12.5 ft", 1, 125},   {"-.5", 1, -5},
                {"abc", 1, 0},    {"nan", 1, 0},    {"9e99", 3, 1000000000}};
    for (const auto& c : read) EXPECT_EQ(StrToFixed(c.text, c.decimals), c.expected) << c.text;
    EXPECT_EQ(TenthsToStr(125) + TenthsToStr(120) + TenthsToStr(-5), "12.512-0.5");
    EXPECT_EQ(IntToStrThousands(1234567) + " " + IntToStrThousands(-123456) + " " +
                  IntToStrThousands(999),
              "1,234,567 -123,456 999");

    int beeps = 0;
    SetBeep([&] { ++beeps; });
    EXPECT_EQ(StrToFixed("12.5", 2, 0, true, 1000), 1000);
    EXPECT_EQ(StrToFixed("12.5", 2, 0, false, 1000), 1000);
    SetBeep({});
    EXPECT_EQ(beeps, 1);
}

TEST(Helpers, ParsersForgive) {
    EXPECT_EQ(StrToIntLoose("1,234"), 1234);
    EXPECT_EQ(StrToIntLoose("12 34"), 12);
    EXPECT_EQ(StrToIntLoose("5-"), -5);
    EXPECT_EQ(StrToIntLoose("99999999999999999999999"), 2147483647);
    EXPECT_DOUBLE_EQ(StrToFloatLoose("1.2345678912"), 1.234567891);
    EXPECT_DOUBLE_EQ(StrToFloatLoose("- 1,250.5"), -1250.5);
    EXPECT_TRUE(StreetNameMatches("Main Street", "#main") == false &&
                StreetNameMatches("Route #12", "#12"));
    EXPECT_TRUE(StreetNameMatches("MAIN street", "main Street"));
}

TEST(Times, AreRefusedWhereSomebodyCanBeAskedAgain) {
    const std::pair<const char*, std::optional<int>> cases[] = {
        {"7", 420},   {"7h15", 435},   {"7.15 pm", 1155}, {"1715", 1035},    {"0007", 7},
        {"12 am", 0}, {"25:00", {}},   {"7:60", {}},      {"2400", {}},      {"soon", {}},
        {"", {}},     {"7:15:30", {}}, {"-7", {}},        {"7 PM-8 PM", {}}, {"1 PM 2", {}}};
    for (const auto& [text, minutes] : cases) EXPECT_EQ(TypedTime(text), minutes) << text;
    for (const char* midnight : {"24", "2400", "24:00"}) EXPECT_EQ(TypedEndTime(midnight), 1440);
    EXPECT_EQ(TypedEndTime("2415"), std::nullopt);
    EXPECT_EQ(TypedEndTime("2:4"), 124);
}

TEST(Helpers, ClockTimes) {
    const struct {
        const char* text;
        int minutes;
    } cases[] = {{"12:30 am", 30}, {"12:30 pm", 750}, {"1230", 750}, {"1:05pm", 785},
                 {"", -1},         {"13:05 pm", 785}, {"25:00", 60}};
    for (const auto& c : cases) EXPECT_EQ(StrToMinutes(c.text), c.minutes) << c.text;
    EXPECT_EQ(MinutesToTimeStr(1035), "5:15 pm");
    EXPECT_EQ(MinutesToTimeStr(0), "12:00 am");
    EXPECT_EQ(MinutesToHHMMStr(615), "1015");
    for (const auto& [text, minutes] : {std::pair{"1015", 615},
                                        {"10:15", 615},
                                        {"7:05", 425},
                                        {"7h15", 435},
                                        {"7.15", 435},
                                        {"715.0", 435},
                                        {"5:15 PM", 1035},
                                        {"5:15 PM (peak)", 1035},
                                        {"07:15:00", 435},
                                        {"715 pm", 1155},
                                        {"7 PM", 1140},
                                        {"12 AM", 0},
                                        {"0015 AM", 15},
                                        {"07:00-08:00", 420}, // from ... to ...
                                        {"0730-0930", 450},
                                        {"1:30 PM-2:30 PM", 810},
                                        {"11:00 AM - 1:00 PM", 660},
                                        {"1:30 - 2:30 PM", 810},
                                        {"11:30-1:30 PM", 690},
                                        {"7-9 AM", 420},
                                        {"4:00 a 5:00 PM", 960}, // as Spanish has it
                                        {"AM 10:00 - PM 1:00", 600},
                                        {"7 h", 420},
                                        {"7 00 h", 420},
                                        {"7:15\xA0PM", 1155}, // as newer systems write it
                                        {"3/15/2016 7:00 PM", 1140},
                                        {"", 0}})
        EXPECT_EQ(HHMMStrToMinutes(text), minutes) << text;

    // What one region writes, the others read.
    const RegionalFormats former = Regional();
    SetRegional({.amText = "vorm.", .pmText = "nachm."});
    for (const int time : {0, 615, 1035}) EXPECT_EQ(StrToMinutes(MinutesToTimeStr(time)), time);
    EXPECT_EQ(StrToMinutes("5:15 nachm."), 1035);
    SetRegional(former);
}

TEST(Helpers, TheTimeOfACountMayNameItsEnd) {
    for (const auto& [text, begin, minutes] : {std::tuple{"0715", 435, 0},
                                               {"7:15 PM", 1155, 0},
                                               {"45", 45, 0},
                                               {"07:00-08:00", 420, 60},
                                               {"07:00 - 07:14", 420, 15},
                                               {"7:00 AM to 7:15", 420, 15},
                                               {"11:45 AM - 12:00 PM", 705, 15},
                                               {"1:00 - 3:00 PM", 780, 120},
                                               {"23:45-24:00", 1425, 15},
                                               {"2016-03-15T07:30:00", 450, 0},
                                               {"2016-03-15T07:30:00.000-05:00", 450, 0},
                                               {"2016-03-15 07:30:00+0100", 450, 0},
                                               {"2016-03-15T07:30:00Z", 450, 0},
                                               {"2016-03-15T07:30-05:00", 450, 0},
                                               {"3/15/2016 7:30 - 3/15/2016 7:45", 450, 15},
                                               {"3/15/2016 7:30:00-7:45:00", 450, 15},
                                               {"3/15/2016 7:00", 420, 0},
                                               {"0700 hours", 420, 0},
                                               {"7:00-7:15 (15 min)", 420, 15}}) {
        const auto span = ReadTimeSpan(text);
        ASSERT_TRUE(span) << text;
        EXPECT_EQ(std::pair(span->begin, span->minutes), std::pair(begin, minutes)) << text;
    }
    for (const char* text :
         {"Total", "Peak Hour", "Peak 7:30 - 8:30", "PHF 0.92", "0.2916667", "7", "2575", "", "-",
          "2 Hour Total", "24-hour total", "12 hrs", "(15 min)", "120 minutes"})
        EXPECT_FALSE(ReadTimeSpan(text)) << text;
}

TEST(Helpers, PhaseLists) {
    int32_t phases[4];
    StrToPhaseList("2+6 F", phases);
    EXPECT_THAT(phases, testing::ElementsAre(2, 6, -1, 0));
    StrToPhaseList("2 40,-1 1 2 3 4 5", phases);
    EXPECT_THAT(phases, testing::ElementsAre(2, 1, 2, 3));
    EXPECT_EQ(PhaseListToStr(std::array{2, 6, -1, 4}, ", "), "2, 6, Free");
}

TEST(Helpers, OverriddenValuesCarryTheirMark) {
    SIM_Overridable v{1234};
    EXPECT_FALSE(SetOverriddenValue(v, 1234));
    ResetOverrideMark();
    EXPECT_EQ(OverridableFixedToStr(v, 1), "123.4");
    EXPECT_FALSE(OverrideMarkUsed());
    EXPECT_TRUE(SetOverriddenValue(v, 1235));
    EXPECT_EQ(OverridableFixedToStr(v, 1), "*123.5");
    EXPECT_TRUE(OverrideMarkUsed());
    int32_t read = 0;
    EXPECT_TRUE(ReadOverriddenStr("*123.5", 1, read));
    EXPECT_EQ(read, 1235);
}

TEST(Helpers, WrappingOfCyclesAndAngles) {
    EXPECT_EQ(ModCycle(-10, 60), 50);
    EXPECT_EQ(ModCycle(5, 0), 0);
    EXPECT_EQ(ModCycleNonZero(0, 60), 60);
    double angle = -std::numbers::pi;
    ModPM(angle);
    EXPECT_DOUBLE_EQ(angle, std::numbers::pi);
    const LogLines log;
    angle = 1e9;
    Mod(angle);
    EXPECT_EQ(angle, 0);
    EXPECT_EQ(log.lines, std::vector<std::string>{"Mod: Angle exceeds pi*1000"});
    EXPECT_EQ(std::string() + DelayToLOS(10) + DelayToLOS(80) + DelayToLOS(80.01) + DelayToLOS(-1),
              "AEFF");
}

TEST(Helpers, CheckSumShiftsFromTheLastByteBackwards) {
    uint8_t block[17] = {};
    block[16] = 1; // not shifted
    block[2] = 1;  // 14 bytes before the end: shifted by 14
    block[1] = 1;  // 15 before: starts again
    EXPECT_EQ(DataSum(block, block + 17).plain, 2 + 1 + 16384 + 1);
    EXPECT_EQ(DataSum(block, block).plain, 2);
}

TEST(FileNames, BackupsFollowTheirChain) {
    const struct {
        const char *file, *backup;
    } cases[] = {{"a.PON", "a.~on"}, {"a.~on", "a.#on"},
                 {"a.#on", "a.bak"}, {"x.pond/a.po7", "x.pond/a.~o7"},
                 {"a.bak", "a.ba2"}, {"a.csv", "a.bak"}};
    for (const auto& c : cases) EXPECT_EQ(BackupFileName(c.file), c.backup);
}

TEST(IntegerLists, SortedListKeepsEachValueOnce) {
    TIntegerValuesSortedList list;
    bool changed = false, exact = true;
    for (const int v : {7, 1, 3}) list.AddIntegerValueToSortedList(v, changed);
    EXPECT_TRUE(changed);
    EXPECT_EQ(list.FindClosestInSortedList(5, exact), 2);
    EXPECT_FALSE(exact);
    changed = false;
    list.AddIntegerValueToSortedList(3, changed);
    EXPECT_FALSE(changed);
    EXPECT_EQ(list, (TIntegerValuesList{1, 3, 7}));
    EXPECT_THROW(list[3], RangeError);
}

TEST(Geography, OffsetsPointNorthAndWest) {
    const auto north = LatLonOffsetKm({41, 10}, {40, 10});
    EXPECT_NEAR(north.northSouth, 111.19, 0.01);
    EXPECT_EQ(north.eastWest, 0);
    EXPECT_NEAR(LatLonOffsetKm({0, -1}, {1000, 1000}).eastWest, 111.19, 0.01);
    EXPECT_LT(LatLonOffsetKm({0, 1}, {0, 0}).eastWest, 0);
    const SIM_LatLon a{10, 179}, b{20, -179};
    const SIM_LatLon corner = MergeLatLonBounds(&a, &b);
    EXPECT_EQ(corner.Latitude, 20);
    EXPECT_EQ(corner.Longitude, 179);
}

namespace {
struct Watcher : IModelObserver {
    std::string& heard;
    std::string name;
    std::function<void()> then;
    Watcher(std::string& h, std::string n) : heard(h), name(std::move(n)) {}
    void ModelChanged() override {
        heard += name;
        if (then) then();
    }
};
struct CountedModel : TModelBase {
    int& freed;
    explicit CountedModel(int& f) : freed(f) {}
    ~CountedModel() override { ++freed; }
};
} // namespace

TEST(ModelBase, ObserversMayLeaveWhileTheyAreTold) {
    TModelBase model;
    std::string heard;
    Watcher a(heard, "A"), b(heard, "B"), c(heard, "C");
    for (Watcher* w : {&a, &b, &c}) model.AddObserver(w);
    a.then = [&] {
        model.RemoveObserver(&a);
        model.RemoveObserver(&b);
    };
    model.NotifyObservers();
    EXPECT_EQ(heard, "AC");
}

TEST(ModelBase, FreesTheModelsItOwnsOnly) {
    int freed = 0;
    CountedModel shared(freed);
    {
        TModelBase model;
        model.AddRequiredModel(shared);
        model.AddRequiredModel(std::make_unique<CountedModel>(freed));
    }
    EXPECT_EQ(freed, 1);
}
