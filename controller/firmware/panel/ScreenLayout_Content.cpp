#include "panel/ScreenLayout.h"
#include <bitset>

// Help texts, and what is worked out once all screens are known.
namespace firmware::layout {
namespace {

constexpr int kLastColumn = PanelDisplay::kColumns - 1;

std::string_view TakeLine(std::string_view& paragraph) {
    constexpr size_t kWidth = kLastColumn - 1; // the markers stand right of the text
    size_t length = std::min(paragraph.find('\n'), paragraph.size());
    const bool brokenByWriter = length < paragraph.size() && length <= PanelDisplay::kColumns;
    if (length > kWidth && !brokenByWriter) length = std::min(paragraph.rfind(' ', kWidth), kWidth);
    const std::string_view line = paragraph.substr(0, length);
    paragraph.remove_prefix(std::min(length + 1, paragraph.size()));
    return line;
}

// The first gap that all lines leave, if possible one that keeps a marker apart from what follows.
uint8_t FreeColumn(const PanelScreen& screen) {
    std::bitset<2 * PanelDisplay::kColumns> taken;
    for (const PanelPage& page : screen.pages)
        for (const PanelLine& line : page.lines) {
            for (const PanelLabel& label : line.labels)
                for (size_t k = 0; k < label.text.size(); ++k)
                    if (label.text[k] != ' ') taken.set(label.column + k);
            for (const PanelItem& item : line.items)
                for (int k = 0; k < item.width; ++k) taken.set(item.column + k);
        }
    for (const int gap : {2, 1})
        for (int column = 1; column <= kLastColumn; ++column)
            if (taken[column - 1] && !taken[column] && !taken[column + gap - 1])
                return uint8_t(column);
    return kLastColumn;
}

void HandDownHelp(std::vector<PanelScreen>& screens, const PanelScreen& menu) {
    for (const PanelLine& line : menu.pages[0].lines)
        for (const PanelItem& item : line.items) {
            if (item.target == kNoScreen || screens[item.target].helpPage) continue;
            screens[item.target].helpPage = menu.helpPage;
            HandDownHelp(screens, screens[item.target]);
        }
}

uint8_t HelpLineOf(const PanelLine& line, const PanelPage& help) {
    std::string_view label = line.labels.empty() ? std::string_view() : line.labels[0].text;
    label.remove_prefix(std::min(label.find_first_not_of(' '), label.size()));
    label = label.substr(0, label.find("  "));
    for (int number = 0; !label.empty() && number < help.lineCount(); ++number) {
        const std::string_view text = help.lines[number].labels[0].text;
        if (text.starts_with(label) && (text.substr(label.size()).starts_with(" -") ||
                                        text.substr(label.size()).starts_with('-')))
            return uint8_t(number);
    }
    return 0;
}

void SetHelpLines(PanelScreen& screen, const PanelPage& help) {
    for (PanelPage& page : screen.pages)
        for (PanelLine& line : page.lines) {
            const uint8_t helpLine = HelpLineOf(line, help);
            for (PanelItem& item : line.items) item.helpLine = helpLine;
        }
}

} // namespace

Screen HelpText(int parentPage, std::initializer_list<const char*> paragraphs) {
    Screen screen;
    for (std::string_view paragraph : paragraphs) {
        do screen.pages[0].lines.push_back({{{0, std::string(TakeLine(paragraph))}}, {}});
        while (!paragraph.empty());
    }
    return std::move(screen).Markers(kLastColumn).Help(parentPage);
}

PanelContent MakeContent(std::vector<Screen> screens, std::vector<Screen> help) {
    PanelContent content;
    for (Screen& screen : screens) content.screens.push_back(std::move(screen));
    for (Screen& page : help) content.help.push_back(std::move(page));
    for (const PanelScreen& screen : content.screens)
        if (screen.helpPage) HandDownHelp(content.screens, screen);
    for (PanelScreen& screen : content.screens) {
        if (!screen.markerColumn) screen.markerColumn = FreeColumn(screen);
        if (!content.help.empty()) SetHelpLines(screen, content.help[screen.helpPage].pages[0]);
    }
    return content;
}

} // namespace firmware::layout
