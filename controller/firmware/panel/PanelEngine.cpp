#include "panel/PanelEngine.h"
#include <algorithm>

// Going from screen to screen and from field to field, and storing what was typed.
namespace firmware {
namespace {

bool HasField(const PanelLine& line) {
    return std::ranges::any_of(line.items, &PanelItem::Selectable);
}

int CursorColumn(const PanelItem& item) {
    return item.column + std::max(item.width - 1, 0);
}

} // namespace

const PanelItem* PanelEngine::CurrentItem() const {
    const auto& lines = Page().lines;
    if (state.lineIndex >= lines.size() || state.itemIndex >= lines[state.lineIndex].items.size()) return nullptr;
    const PanelItem& item = lines[state.lineIndex].items[state.itemIndex];
    return item.Selectable() ? &item : nullptr;
}

void PanelEngine::RequestTone(Tone tone) {
    unit.frame.panel.toneRequest = tone == Tone::Stored ? 2 : 1;
    unit.frame.panel.toneCode = uint32_t(tone);
}

bool PanelEngine::PanelWarningBox(WarningBox box) {
    state.messageNumber = box;
    ShowView(ViewMode::Warning);
    RequestTone(Tone::Refused);
    return false;
}

void PanelEngine::PanelMenuReset() {
    Clear(state.softKeys);
    DropEntry();
    state.page = state.lineIndex = state.itemIndex = state.windowTop = 0;
    if (Screen().onEntry) Screen().onEntry(*this);
    for (int line = 0; line < int(Page().lines.size()) && !EnterLine(line, 0);) ++line;
}

void PanelEngine::ShowScreen(uint16_t number) {
    state.screenNumber = number;
    PanelMenuReset();
    ShowView(ViewMode::Fields);
}

void PanelEngine::OpenScreen(uint16_t number) {
    if (state.screenStackDepth < std::size(state.screenStack)) state.screenStack[state.screenStackDepth++] = state.screenNumber;
    ShowScreen(number);
}

void PanelEngine::PanelSelectItem(const PanelItem& item) {
    if (item.onSelect && !item.onSelect(*this)) return;
    if (item.target != kNoScreen) OpenScreen(item.target);
}

void PanelEngine::PanelGoBack() {
    if (Screen().onExit && !Screen().onExit(*this)) return;
    state.tableIndex = 0;
    ShowScreen(state.screenStack[--state.screenStackDepth]);
}

void PanelEngine::PanelCommitPending() {
    std::copy_n(state.pending.pendingValue, std::exchange(state.pending.pendingLength, 0), &unit.State()[state.pendingTarget]);
}

bool PanelEngine::PanelStoreEntry() {
    const PanelItem* item = CurrentItem();
    if (!state.entryPending || !item) return RequestTone(Tone::KeyTaken), true;
    if (item->beforeStore && !item->beforeStore(*this)) return false;
    const Place place = PlaceOf(*item);
    const bool switchesOff = place == content.runEnable && state.entryDigits[0] == 0;
    if (state.accessLevel < kEntryLevel && item->kind != ItemKind::Prompt && !item->openToAll && !switchesOff)
        return DropEntry(), RefuseAccess();
    if (!PanelCheckEntry(*item, Typed())) return RequestTone(Tone::Refused), false;

    state.pending = firmware::PanelStoreEntry(*item, Typed(), &unit.State()[place]);
    state.pendingTarget = place;
    state.entryPending = state.digitCount = 0;
    RequestTone(Tone::Stored);
    RequestPaint(Paint::Values);
    const bool accepted = !item->afterStore || item->afterStore(*this);
    if (!accepted) RequestTone(Tone::Refused);
    if (state.pending.pendingLength) {
        PanelCommitPending();
        unit.database.DatabaseNoteChange(kConfigurationChanged);
        Stored();
    }
    return accepted && item == CurrentItem(); // its routine may have opened another screen
}

// Takes the field nearest to the column, of two the right one. False: the cursor passes over this line.
bool PanelEngine::EnterLine(int line, int nearColumn) {
    const PanelLine& entered = Page().lines[line];
    if (!HasField(entered)) return false;
    int nearest = PanelDisplay::kColumns;
    for (size_t index = 0; index < entered.items.size(); ++index) {
        const int distance = std::abs(CursorColumn(entered.items[index]) - nearColumn);
        if (entered.items[index].Selectable() && distance <= nearest) nearest = distance, state.itemIndex = uint8_t(index);
    }
    state.lineIndex = uint8_t(line);
    return true;
}

void PanelEngine::MoveAlongLine(int step) {
    if (!PanelStoreEntry()) return;
    RequestPaint(Paint::Values);
    if (CurrentItem()) {
        const auto& items = Page().lines[state.lineIndex].items;
        for (int index = state.itemIndex + step; index >= 0 && index < int(items.size()); index += step)
            if (items[index].Selectable()) return void(state.itemIndex = uint8_t(index));
    }
    const int pages = int(Screen().pages.size());
    state.page = uint8_t((state.page + pages + step) % pages);
    if (pages > 1) RequestPaint(Paint::Screen);
    if (!Page().lines.empty()) EnterLine(state.lineIndex, step > 0 ? 0 : PanelDisplay::kColumns);
}

void PanelEngine::MoveLines(int count) {
    if (!PanelStoreEntry()) return;
    const int lines = int(Page().lines.size()), rows = WindowRows(Page()), step = count > 0 ? 1 : -1;
    int top = state.windowTop + count; // a screen that only shows scrolls at once
    if (const PanelItem* item = CurrentItem()) {
        const int column = CursorColumn(*item);
        for (int line = state.lineIndex + step; count && line >= 0 && line < lines; line += step)
            if (EnterLine(line, column)) count -= step;
        top = std::clamp<int>(count < 0 ? 0 : state.windowTop, state.lineIndex - rows + 1, state.lineIndex);
    }
    top = std::clamp(top, 0, std::max(lines - rows, 0));
    RequestPaint(std::exchange(state.windowTop, uint8_t(top)) == top ? Paint::Values : Paint::Screen);
}

void PanelEngine::MovePage(int direction) {
    if (!PanelStoreEntry()) return;
    const int rows = WindowRows(Page()), top = state.windowTop + direction * rows;
    MoveLines(direction * rows);
    if (CurrentItem()) {
        const int lowest = std::min<int>(state.lineIndex, std::max(int(Page().lines.size()) - rows, 0));
        state.windowTop = uint8_t(std::clamp(top, std::max(state.lineIndex - rows + 1, 0), lowest));
    }
    RequestPaint(Paint::Screen);
}

} // namespace firmware
