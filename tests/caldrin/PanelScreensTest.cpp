#include "PanelRig.h"
#include <random>
#include <set>

// What must hold for every screen.
namespace caldrin {
namespace {

const PanelContent& kContent = ControllerScreens();

struct EveryScreen : PanelRig, testing::WithParamInterface<char> {
    const PanelItem* Item() const {
        const auto& lines = kContent.screens[panel.screenNumber].pages[panel.page].lines;
        if (lines.empty() || panel.itemIndex >= lines[panel.lineIndex].items.size()) return nullptr;
        const PanelItem& item = lines[panel.lineIndex].items[panel.itemIndex];
        return item.Selectable() ? &item : nullptr;
    }
    std::string Shown(const PanelItem& item) const {
        return Line(c.display.cursorRow).substr(item.column, item.width);
    }

    void Explore();
    void TypeIntoScreen();
    void TypeIntoField(const PanelItem& item);

    std::set<int> visited;
    std::unique_ptr<ControllerDatabase> before = std::make_unique<ControllerDatabase>();
    int fields = 0;
};

size_t StoredSize(const FieldCodec& codec) {
    using enum FieldType;
    switch (codec.type) {
    case Binary:
    case Bcd: return codec.n;
    case DayMask: return 4;
    case HourMinute:
    case MonthMask: return 2;
    default: return 1;
    }
}

// The value differs from the one shown. It is shown afterwards, is reported, and no other byte of
// the database has changed.
void EveryScreen::TypeIntoField(const PanelItem& item) {
    const size_t at = item.at + panel.tableIndex * item.recordStride - STATE_PLACE(database),
                 size = StoredSize(item.codec);
    if (at >= sizeof db) return; // the routines behind the other fields have tests of their own
    const std::string shownBefore = Shown(item), highest = std::to_string(item.format.maximum);
    const Style style = item.format.style;
    const bool twoPairs =
        style == Style::TimeOfDay || style == Style::MonthRange || style == Style::DayRange;
    std::string keys = std::to_string(item.format.maximum - (shownBefore == highest));
    if (twoPairs) keys = "0311";
    if (item.kind != ItemKind::Number) keys = "1";
    Press(keys + "=");

    std::string digits = Shown(item);
    std::erase_if(digits, [](char character) { return !std::isdigit(character); });
    if (item.kind == ItemKind::Number && style != Style::Masked)
        EXPECT_EQ(digits, keys) << Display();
    EXPECT_NE(Shown(item), shownBefore) << Display();
    EXPECT_NE(std::exchange(c.frame.database.dbChangeMask, 0), 0u) << Display();
    const Bytes field = BytesOf(db).subspan(at, size), was = BytesOf(*before).subspan(at, size);
    EXPECT_FALSE(std::ranges::equal(field, was)) << Display();
    if (item.codec.type == FieldType::Bit)
        EXPECT_EQ(field[0] ^ was[0], 1 << item.codec.n) << Display();
    std::ranges::copy(was, field.begin());
    EXPECT_EQ(std::memcmp(&db, before.get(), sizeof db), 0) << Display();
    ++fields;
}

void EveryScreen::TypeIntoScreen() {
    *before = db;
    for (int line = -1; std::exchange(line, panel.lineIndex) != panel.lineIndex; Press("v")) {
        const PanelItem* first = Item();
        do {
            TypeIntoField(*Item());
            Press(">");
        } while (Item() != first && !HasFailure());
    }
}

void EveryScreen::Explore() {
    const int number = panel.screenNumber;
    const PanelItem* item = Item();
    if (!visited.insert(number).second || HasFailure()) return;
    SCOPED_TRACE(number);
    if (!item) {
        const auto& lines = kContent.screens[number].pages[0].lines;
        const bool hasFields =
            std::ranges::any_of(lines, [](const PanelLine& line) { return !line.items.empty(); });
        EXPECT_TRUE(hasFields || Shows("reserved for future") || Shows("not any 'Plus' parameters"))
            << Display();
    } else if (item->kind == ItemKind::Prompt) {
        for (const uint32_t record : {item->format.maximum, 2u}) {
            Press(std::to_string(record) + "=");
            ASSERT_NE(panel.screenNumber, number);
            Explore();
            Press("~");
        }
    } else if (item->kind != ItemKind::Menu) {
        TypeIntoScreen();
    } else if (item->hotKey) {
        for (char key = '1'; key <= '9'; ++key) {
            Press({&key, 1});
            if (panel.screenNumber == number) continue;
            Explore();
            Press("~");
            ASSERT_EQ(panel.screenNumber, number) << Display();
        }
    }
}

TEST_P(EveryScreen, OpensFromItsMenuAndEachFieldChangesOnlyItself) {
    StopRunning();
    Press({&GetParam(), 1});
    Explore();
    EXPECT_TRUE(fields > 0 || GetParam() == '7');
}
INSTANTIATE_TEST_SUITE_P(MainMenu, EveryScreen, testing::Range('1', char('9' + 1)));

TEST(ControllerScreens, NothingIsCutOrCovered) {
    for (const auto* screens : {&kContent.screens, &kContent.help})
        for (int number = 0; const PanelScreen& screen : *screens) {
            SCOPED_TRACE(number++);
            for (const PanelPage& page : screen.pages)
                for (const PanelLine& line : page.lines) {
                    std::string row(2 * PanelDisplay::kColumns, ' ');
                    for (const PanelLabel& label : line.labels)
                        for (size_t k = 0; k < label.text.size(); ++k)
                            if (label.text[k] != ' ') row[label.column + k] = label.text[k];
                    for (const PanelItem& item : line.items) {
                        ASSERT_EQ(row.substr(item.column, item.width).find_first_not_of(' '),
                                  row.npos)
                            << row;
                        row.replace(item.column, item.width, item.width, '_');
                    }
                    ASSERT_EQ(row.find_first_not_of(' ', PanelDisplay::kColumns), row.npos) << row;
                }
        }
}

TEST(ControllerScreens, NoneHasTwoFieldsForOneSetting) {
    constexpr int kWithAFillerPin = 244;
    for (int number = 0; const PanelScreen& screen : kContent.screens) {
        std::set<std::tuple<Place, FieldType, int>> settings;
        for (const PanelPage& page : screen.pages)
            for (const PanelLine& line : page.lines)
                for (const PanelItem& item : line.items)
                    if (item.Selectable() && item.at >= STATE_PLACE(database) &&
                        number != kWithAFillerPin)
                        EXPECT_TRUE(settings.emplace(item.at, item.codec.type, item.codec.n).second)
                            << number;
        ++number;
    }
}

TEST_F(PanelRig, AnyKeysOnAnyDatabaseLeaveAReadableDisplay) {
    const char* rounds = std::getenv("FUZZ_ROUNDS");
    std::mt19937 random(28);
    for (int round = 0; round < (rounds ? std::atoi(rounds) : 1) * int(kContent.screens.size());
         ++round) {
        if (round % 16 == 0)
            for (uint8_t& byte : BytesOf(db).subspan(offsetof(ControllerDatabase, unit)))
                byte = uint8_t(random());
        Press("~F9 ===");
        panel.accessLevel = kLevelWithoutCodes;
        Open(uint16_t(round % kContent.screens.size()));
        constexpr std::string_view kKeys = "00112345789===^vvv<>>++-~?CDF";
        for (int count = 0; count < 40; ++count) {
            Press(kKeys.substr(random() % kKeys.size(), 1));
            ASSERT_TRUE(c.display.cursorRow < PanelDisplay::kRows &&
                        c.display.cursorColumn < PanelDisplay::kColumns)
                << Display();
            for (int row = 0; row < PanelDisplay::kRows; ++row)
                ASSERT_EQ(Line(row).size(), PanelDisplay::kColumns) << Display();
        }
        Ticks(1);
    }
}

} // namespace
} // namespace caldrin
