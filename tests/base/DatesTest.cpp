#include "Dates.h"
#include "RegionalFormats.h"
#include <gtest/gtest.h>

TEST(Dates, AreReadInAnyUsualOrder) {
    const struct {
        const char* text;
        DateFields date;
    } cases[] = {{"03/04/2021", {2021, 3, 4}},     {"25/12/2021", {2021, 12, 25}},
                 {"2021-03-04", {2021, 3, 4}},     {"Dec 25 2021", {2021, 12, 25}},
                 {"25.12.21", {2021, 12, 25}},     {"4.3.2021", {2021, 3, 4}},
                 {"2021-25-12", {2021, 12, 25}},   {"3/4/2021 2:05 pm", {2021, 3, 4, 14, 5}},
                 {"2050-06-01", {2050, 6, 1}},     {"15-Mar-26", {2026, 3, 15}},
                 {"15-Mar-2026", {2026, 3, 15}},   {"2050-Mar-15", {2050, 3, 15}},
                 {"Thu 03/04/2021", {2021, 3, 4}}, {"Thursday, March 4, 2021", {2021, 3, 4}},
                 {"Mar. 4, 2021", {2021, 3, 4}},   {"Tues., Sept. 7, 2021", {2021, 9, 7}}};
    for (const auto& c : cases)
        EXPECT_DOUBLE_EQ(TextToDate(c.text), EncodeDateTime(c.date)) << c.text;
    for (const char* text : {"", "soon", "31/02/2021", "1/2", "mar. 15/03/2016"})
        EXPECT_NEAR(TextToDate(text), Now(), 1e-3) << text;
}

TEST(Dates, AreNotTwistedUntilTheyFit) {
    EXPECT_EQ(ReadShownDate("4.3.21", "dd.MM.yyyy"), 44259);
    EXPECT_EQ(ReadShownDate("3/4/21", "MM/dd/yyyy"), 44259);
    EXPECT_EQ(ReadShownDate("Thu. 4/3/21", "dd/MM/yyyy"), 44259);
    for (const char* dotted : {"4.3.21", "04. 03. 2021", "2021.03.04"}) // everywhere
        EXPECT_EQ(ReadShownDate(dotted, "MM/dd/yyyy"), 44259) << dotted;
    for (const char* text : {"30/2/28", "2/30/2028", "28/2"})
        EXPECT_FALSE(ReadShownDate(text, "MM/dd/yyyy")) << text;
}

TEST(Dates, GiveShortYearsTheirCentury) {
    const int oldest = DecodeDateTime(Now()).year - 30;
    for (const int year : {oldest, oldest + 31, oldest + 99})
        EXPECT_EQ(
            DecodeDateTime(*ReadDateText("1/2/" + std::to_string(year % 100 + 100).substr(1))).year,
            year);
    EXPECT_FALSE(ReadDateText("Main / Elm / 5th"));
}

TEST(Dates, CountDaysFromTheEndOf1899) {
    EXPECT_EQ(EncodeDateTime({1900, 1, 1}), 2);
    EXPECT_EQ(EncodeDateTime({2021, 3, 4, 12}), 44259.5);
    EXPECT_EQ(FormatDateTime("MM/DD/YYYY HH:NN:SS", 44259.999999999), "03/05/2021 00:00:00");
    const RegionalFormats former = Regional();
    SetRegional({.shortDate = "d.M.yy"});
    EXPECT_EQ(DateToDisplayText(true, 44259), "4.3.2021");
    EXPECT_EQ(DateToDisplayText(false, 44259), "03/04/2021");
    EXPECT_EQ(ReadShownDate("4.3.2021"), 44259);
    EXPECT_EQ(ReadShownDate("2021-03-04"), 44259);
    EXPECT_EQ(ReadDateText("03/04/2021"), 44259); // files have the month first everywhere
    SetRegional({.shortDate = "d MMM yyyy"});
    EXPECT_EQ(ReadShownDate(DateToDisplayText(true, 44259)), 44259);
    SetRegional(former);
}
