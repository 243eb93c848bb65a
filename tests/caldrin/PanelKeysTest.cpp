#include "panel/ScreenLayout.h"
#include "panel/TerminalKeys.h"
#include "PanelRig.h"
#include "SafeFileWriter.h"

// The engine: keys, cursor, painter and the stored forms of values.
namespace caldrin {
namespace {

using PanelKeys = PanelRig;

TEST_F(PanelKeys, ChangeATimingAndTheFileFollows) {
    Press("111 > 9017");
    EXPECT_EQ(Line(1), "Min Grn    5  17   5   5   5   5   5   5");
    EXPECT_EQ(db.phase[1].phaseMinimumGreen, 5);
    Press("= v 256=");
    EXPECT_TRUE(Rang());
    Press("F~");
    EXPECT_EQ(Line(2), "Gap,Ext  1.0 1.0 1.0 1.0 1.0 1.0 1.0 1.0");
    EXPECT_EQ(c.display.cursorColumn, 15);
    Seconds(7);
    EXPECT_EQ(ReadWholeFile(File()).at(offsetof(ControllerDatabase, phase[1].phaseMinimumGreen)),
              17);
    EXPECT_EQ(work.plan.phaseTableNow[1].phaseMinimumGreen, 17);
}

TEST_F(PanelKeys, TheWindowFollowsTheCursor) {
    Press("111");
    EXPECT_EQ(Line(7), "Walk    +  0   5   0   5   0   5   0   5");
    Press("vvvvvvv");
    EXPECT_EQ(Line(1), "Gap,Ext -1.0 1.0 1.0 1.0 1.0 1.0 1.0 1.0");
    Press("vvvv"); // over "Gap Reduce"
    EXPECT_EQ(Line(c.display.cursorRow).substr(0, 8), " Time B4");
    Press("+ < 44=");
    EXPECT_EQ(Line(0), "<Intervl P.9..10..11..12..13..14..15..16");
    EXPECT_EQ(db.phase[15].phaseDynamicMaxStep, 44);
    Press("--- > 7=");
    EXPECT_EQ(db.phase[0].phaseMinimumGreen, 7);
}

TEST_F(PanelKeys, AnEntryIsNotLeftUnawares) {
    Press("111 9 ~");
    EXPECT_EQ(Line(1).substr(6, 28), "| Last input was NOT saved.|");
    Press("~");
    EXPECT_EQ(Line(1).substr(0, 12), "Min Grn    9");
    Press("* =");
    EXPECT_EQ(Row(0), "Phases");
    EXPECT_EQ(db.phase[0].phaseMinimumGreen, 5);
}

TEST_F(PanelKeys, HelpOpensAtTheFieldAndLeadsUpToItsMenu) {
    Press("111 vvvv ?");
    EXPECT_TRUE(Line(0).starts_with("Yel Clr - "));
    Press("~");
    EXPECT_EQ(Row(0), "Phases Help");
    Press("* 3 3");
    EXPECT_EQ(Row(0), "Split Table Programming");
    Press("~~");
    EXPECT_FALSE(Rang());
    Press("~");
    EXPECT_TRUE(Rang());
    Press("FF");
    EXPECT_TRUE(Line(0).starts_with("Times "));
}

TEST_F(PanelKeys, TheMenusAreLeftByTimeOrByThePrefix) {
    Begin([](ControllerDatabase& stored) {
        stored.unit.panelTimeoutMinutes = stored.unit.systemMasterMode = 1;
    });
    Press("9");
    EXPECT_EQ(Row(3), "3.Preempts   6.Comm");
    Press("F");
    Seconds(21);
    Press("9 7 9 9 0=");
    EXPECT_TRUE(work.panel.panelVehicleCalls[0]);
    EXPECT_TRUE(TicksUntil([&] { return panel.panelMode == PanelMode::Summary; }, 1200) > 900);
    EXPECT_FALSE(work.panel.panelVehicleCalls[0]);
    EXPECT_TRUE(c.display.backlightOn);
    Seconds(61);
    EXPECT_FALSE(c.display.backlightOn);
    EXPECT_EQ(Line(1), "TIMING    |OK         |OK       |TBC    ");
    Press("=");
    EXPECT_EQ(Row(3), "Version: 76.0H Build 0");
    Press("= F9");
    EXPECT_EQ(panel.accessLevel, 0);
}

TEST_F(PanelKeys, PhaseCallsArePlacedUntilEscape) {
    Press("71 F1 12v 3v 3^");
    Ticks(9);
    EXPECT_EQ(Line(0).substr(21, 7), " CALLS ");
    EXPECT_TRUE(work.panel.panelPhaseCalls[11] && !work.panel.panelPhaseCalls[2] && !Rang());
    Press("17v");
    EXPECT_TRUE(Rang());
    Press("~");
    EXPECT_FALSE(work.panel.panelPhaseCalls[11]);
}

TEST(TerminalKeys, AreTheKeypads) {
    static std::string_view waiting;
    const auto next = [] {
        return waiting.empty() ? uint8_t() : uint8_t(std::exchange(waiting, waiting.substr(1))[0]);
    };
    const std::pair<const char*, int> cases[] = {
        {"\33[C", 3},  {"J", 4},       {"\33OS", 5}, {"\33\n", 5}, {"\33OR", 8},
        {"\33OU", 10}, {"\33[PU", 11}, {"\n", 13},   {"f", 70},    {"\t", 0},
        {"\33[", 0},   {"\33[P", 0},   {"g", 0}};
    for (const auto& [bytes, key] : cases) {
        waiting = bytes;
        EXPECT_EQ(TerminalKey(next), key) << bytes;
    }
}

TEST(FieldCodecs, TurnDigitsIntoBytesAndBack) {
    using namespace layout;
    using enum FieldType;
    const Datum byte{0, 1};
    const auto special = [](Field field) { return field.codec.special = true, field; };
    const auto pairs = [&](FieldType type, uint8_t count) {
        Field field = Bits(byte, count).Stored(type, count);
        field.choices = ".|a|b|c";
        return field;
    };
    const Field date = Formatted(byte, Style::Date, Bcd),
                time = Formatted(byte, Style::TimeOfDay, HourMinute);
    const Field months = Formatted(byte, Style::MonthRange, MonthMask),
                pattern = Number(byte, 100).As(Style::Or254And255);
    const Field days = Formatted(byte, Style::DayRange, DayMask);
    const Field weekdays = Number(byte, 10).Stored(Weekdays, 1),
                rule = Formatted(byte, Style::DateOrRule, Bcd);
    const struct {
        Field field;
        std::string_view typed;
        std::vector<uint8_t> stored; // over A5 A5 A5 A5; none: rejected
        std::string_view shown;
    } cases[] = {
        {Number({0, 2}, 65535), "70000"},
        {Number({0, 2}, 999, 1).Plus(1), "300", {0x2B, 0x01}, "300"},
        {Tenths(byte), "5", {5}, " 0.5"},
        {pattern, "254", {254}, "254"},
        {pattern, "253"},
        {date, "022924", {0x31, 0x02, 0x24}, "02-29-24"},
        {date, "022923"},
        {date, "12324"},
        {rule, "030586", {0x05, 0x03, 0x86}, "03-05-FL"},
        {rule, "030686"},
        {time, "2359", {23, 59}, "23:59"},
        {time, "2460"},
        {months, "0305", {0x38, 0}, "03-05"},
        {months, "0000", {0, 0}, "00-00"},
        {months, "1413"},
        {months, "1102"},
        {days, "1731", {0, 0, 0xFE, 0xFF}, "17-31"},
        {days, "2505"},
        {days, "3240"},
        {weekdays, "8", {0x7C}, " 8"},
        {special(Number(byte, 15).As(Style::Or99).Stored(Nibble, 0)), "99", {0xA0}, "99"},
        {Number(byte, 16).Plus(1).Stored(NibbleOrNone, 4), "3", {0x25}, " 3"},
        {special(Number(byte, 3).As(Style::Or9).Stored(TwoBits, 2)), "9", {0xE1}, "9"},
        {special(Number(byte, 7).Stored(ThreeBits, 1)), "6", {0x2D}, "6"},
        {Number(byte, 2).Stored(BitPair, 2), "2", {0xE1}, "2"},
        {Bits(byte, 3), "010", {0xA2}, ".X."},
        {pairs(TwoBitmaps, 8), "01230003", {0x8A, 0x8C}, ".abc...c"},
        {pairs(NibbleBitmaps, 4), "2013", {0x9C}, "b.ac"},
        {pairs(LowNibbles, 8), "01001100", {0xA2, 0xA3}, ".a..aa.."},
        {Number(byte, 999).As(Style::DigitList).Stored(ByteList, 3), "071", {0, 7, 1}, "071"},
        {Number({0, 2}, 9999).As(Style::Masked), "0042", {42, 0}, "  **"},
        {Formatted(byte, Style::TimeOfDay, TimeOfSeconds),
         "0102",
         {0x35, 0x16, 0xA5, 0xA5},
         "01:02"},
    };
    for (const auto& [field, keys, stored, shown] : cases) {
        SCOPED_TRACE(keys);
        std::vector<uint8_t> typed, bytes(8, 0xA5);
        for (const char key : keys) typed.push_back(key - '0');
        ASSERT_EQ(PanelCheckEntry(field, typed, kEntryLevel),
                  stored.empty() ? EntryVerdict::Rejected : EntryVerdict::Accepted);
        if (stored.empty()) continue;
        const PendingValue value = PanelStoreEntry(field, typed, bytes.data());
        EXPECT_EQ(std::vector(value.pendingValue, value.pendingValue + value.pendingLength),
                  stored);
        std::ranges::copy(stored, bytes.begin());
        EXPECT_EQ(std::string_view(FieldText(field, PanelLoadDigits(field, bytes.data()))), shown);
    }
    const uint8_t gap[] = {0x28, 0}, octets[] = {0x1F, 0xA0};
    const Field hex = Number(byte, 9999).As(Style::DigitList).Stored(HexBytes, 2);
    EXPECT_EQ(std::string_view(FieldText(months, PanelLoadDigits(months, gap))), "**-**");
    EXPECT_EQ(std::string_view(FieldText(hex, PanelLoadDigits(hex, octets))), "1FA0");
}

} // namespace
} // namespace caldrin
