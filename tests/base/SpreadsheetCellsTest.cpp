#include "SpreadsheetCells.h"
#include <gmock/gmock.h>

namespace {

using testing::ElementsAre;

TEST(SpreadsheetCells, AreTakenOutOfTheirQuotes) {
    EXPECT_THAT(CellsOf(R"(1, "a, ""b""" ,5'6" high,"Old" Road,"",c,)", ','),
                ElementsAre("1", "a, \"b\"", "5'6\" high", "\"Old\" Road", "", "c", ""));
    EXPECT_THAT(CellsOf("\"a;b\";3,5;", ';'), ElementsAre("a;b", "3,5", ""));
    EXPECT_EQ(QuotedIfItHolds("\"Old\" Road"), "\"\"\"Old\"\" Road\"");
}

TEST(SpreadsheetCells, TitlesKeepOnlyTheQuotesThatTheyNeed) {
    for (const auto& [line, title] :
         {std::pair{R"("60 Minute Counts",,,)", "60 Minute Counts"},
          {R"("Time: 07:00";"60 Minute Counts";"";)", "Time: 07:00;60 Minute Counts"},
          {R"("Elm, 5th","a,"",b","PM",)", R"("Elm, 5th","a,"",b",PM)"},
          {R"("Old" Road,5'6" high,,)", R"("Old" Road,5'6" high)"},
          {"\"two\r\nlines\",", "\"two\r\nlines\""},
          {",,,", ""}})
        EXPECT_EQ(TitleInCells(line), title);
}

TEST(SpreadsheetCells, ComeInUtf8OrInTheCodePage) {
    EXPECT_EQ(InCodePage("Gdańska,Kwiatów,1\u00A0250"), "Gda?ska,Kwiat\xF3w,1\xA0"
                                                        "250");
    for (const char* stored : {"Caf\xC9\xA0: \xE9t\xE9", "VOIL\xC0\xA0!", "ANDR\xC9\x92S", "\xC5"})
        EXPECT_EQ(InCodePage(stored), stored);
}

TEST(SpreadsheetCells, HoldNumbersAsTheirRegionWritesThem) {
    const struct {
        const char *cell, *number, *betweenSemicolons, *count, *countBetweenSemicolons;
    } cases[] = {
        {"4,5", "4.5", "4.5", "4.5", "4.5"},
        {"*-0,92", "*-0.92", "*-0.92", "*-0,92", "*-0,92"},
        {"1,204", "1204", "1.204", "1204", "1204"},
        {"1.204,5", "1204.5", "1204.5", "1204.5", "1204.5"},
        {"1.250", "1.250", "1.250", "1.250", "1250"},
        {"1.250?", "1.250?", "1.250?", "1.250?", "1250?"},
        {"1 250", "1250", "1250", "1250", "1250"},
        {"*1'900,5", "*1900.5", "*1900.5", "*1'900,5", "*1'900,5"},
        {"1'250*", "1'250*", "1'250*", "1250*", "1250*"},
        {"120", "120", "120", "120", "120"},
        {"7:15 PM", "7:15 PM", "7:15 PM", "7:15 PM", "7:15 PM"},
        {"Elm, 5th", "Elm, 5th", "Elm, 5th", "Elm, 5th", "Elm, 5th"},
        {"", "", "", "", ""},
    };
    for (const auto& one : cases) {
        EXPECT_EQ(NumberInCell(one.cell, ','), one.number);
        EXPECT_EQ(NumberInCell(one.cell, ';'), one.betweenSemicolons);
        EXPECT_EQ(CountInCell(one.cell, '\t'), one.count);
        EXPECT_EQ(CountInCell(one.cell, ';'), one.countBetweenSemicolons);
    }
}

} // namespace
