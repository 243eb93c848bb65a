#include "CodePageText.h"
#include <gtest/gtest.h>

TEST(CodePageText, AllStoredBytesSurviveTheWayToTheScreenAndBack) {
    std::string stored;
    for (int i = 0; i < 256; ++i) stored += static_cast<char>(i);
    EXPECT_EQ(FromDisplay(ToDisplay(stored)), stored);
    EXPECT_EQ(ToDisplay("Caf\xE9 \x80"), "Café €");
    EXPECT_EQ(FromDisplay("日é\xC3"), "?\xE9?");
}

TEST(CodePageText, ComparesWithoutRegardToCase) {
    EXPECT_TRUE(SameText("Stra\xDF"
                         "e \xC9tang",
                         "STRA\xDF"
                         "E \xE9TANG"));
    EXPECT_FALSE(SameText("A", "AB"));
}

TEST(ShortText, CutsWhatIsTooLongAndTrustsNoStoredLength) {
    ShortText<7> zone{};
    zone = "Downtown";
    EXPECT_EQ(zone.str(), "Downtow");
    zone.length = 200;
    EXPECT_EQ(zone.str().size(), 7u);
}
