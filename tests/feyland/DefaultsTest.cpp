#include "StationRig.h"
#include <gmock/gmock.h>

namespace feyland {
namespace {

using testing::Each;
using testing::ElementsAreArray;

struct Defaults : testing::Test, StationRig {
    std::vector<uint8_t> Image(size_t offset, size_t size) {
        const Bytes part = BytesOf(s.db).subspan(offset, size);
        return {part.begin(), part.end()};
    }
    std::string Text(size_t offset, size_t size) {
        return {reinterpret_cast<char*>(&s.db) + offset, size};
    }
};

TEST_F(Defaults, LieWhereTheFileHasThem) {
    LoadDefaults();
    const std::pair<size_t, std::vector<uint8_t>> kExpected[] = {
        {44218, {0xDE, 0xC0, 0xED, 0xFE}},
        {86654, {0xDE, 0xC0, 0xED, 0xFE}},
        {48872 + 2 * 120 + 40, {0, 254, 5, 2, 1, 1}},                        // section 3, slot 5
        {49272 + 44, {12, 0x2B, 6, 1, 4, 1, 0x89, 0x36, 4, 2, 1, 4, 15, 0}}, // object 2
        {50624 + 4 * 432 + 16 * 18,
         {1, 8, 0, 0, 0, 0, 1, 0, 0, 0, 0, 0, 12}},          // the last of the status message
        {56468 + 308 + 67, {0, 255, 255, 255, 255, 0}},      // route 2
        {57820 + 16, {2, 0, 2, 0, 1, 0, 1, 0, 1, 1, 44, 1}}, // control mode 2
        {58250 + 99 * 30 + 20, {0, 0, 3, 0, 1, 0, 1, 0, 1}}, // action 100, task 3
        {62730 + 24 + 8, {5, 6, 0xFE, 0xED, 7, 10}},         // split and queue channel
        {71182, {6, 0, 0x84, 3, 2, 0, 240, 0}},
    };
    for (const auto& [offset, bytes] : kExpected)
        EXPECT_THAT(Image(offset, bytes.size()), ElementsAreArray(bytes)) << offset;
    EXPECT_THAT(Image(44480, 48), Each(255));
    EXPECT_THAT(Image(65402, 120), Each(170));
    EXPECT_EQ(Text(44222 + 2 * 86 + 4, 11), "\x0ASection 03");
    EXPECT_EQ(s.db.intersectionSetup[47].intersectionDescription.Text(), "Intersection 48");
    EXPECT_EQ(Text(73565 + 52, 6), "spare5");
    EXPECT_EQ(Text(86496, 31), "BUILD 230 on 06/01/11, 10:02:22");
}

TEST_F(Defaults, TheAdaptiveOnesPollOnlyWhenTriggered) {
    LoadDefaults(kAdaptiveOperatingMode);
    for (const int slot : {1, 5, 6}) EXPECT_EQ(s.db.commandSetup[1][slot - 1].commandFrequency, 14);
}

TEST_F(Defaults, AMessageFormRewritesTheDefinitionsAlone) {
    LoadDefaults();
    const std::vector<uint8_t> standard = Image(0, sizeof s.db);
    FMSmsgDefsDefault(s, MessageForm::Short);
    EXPECT_EQ(s.db.messageDefinition[4].variable[5].objectNumber, 11);
    EXPECT_EQ(s.db.messageDefinition[4].variable[6].objectNumber, 0);
    FMSmsgDefsDefault(s, MessageForm::Standard);
    EXPECT_TRUE(Image(0, sizeof s.db) == standard);
}

} // namespace
} // namespace feyland
