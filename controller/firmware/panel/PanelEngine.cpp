#include "panel/PanelEngine.h"
#include <algorithm>
#include <cstdio>

// Going from screen to screen and from field to field, and storing what was typed.
namespace firmware {

const PanelItem* PanelEngine::CurrentItem() const {
    const auto& lines = Page().lines;
    if (state.lineIndex >= lines.size() || state.itemIndex >= lines[state.lineIndex].items.size())
        return nullptr;
    const PanelItem& item = lines[state.lineIndex].items[state.itemIndex];
    return item.Selectable() ? &item : nullptr;
}

bool PanelEngine::HasAccessCodes() const {
    return std::ranges::any_of(AccessCodes(),
                               [](const AccessCodeRecord& user) { return user.code != 0; });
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

void PanelEngine::InstallSoftKey(int slot, Routine handler) {
    const auto& known = content.softKeyHandlers;
    const auto found = std::ranges::find(known, handler);
    state.softKeyHandler[slot - 1] = found == known.end() ? 0 : uint8_t(found - known.begin() + 1);
}

void PanelEngine::PanelMenuReset() {
    Clear(state.softKeyHandler);
    DropEntry();
    state.page = state.itemIndex = 0;
    state.lineIndex = state.windowTopRow = 0;
    if (Screen().onEntry) Screen().onEntry(*this);
    EnterNextLine(0, 1, 0);
    ScrollTo(0);
}

void PanelEngine::ShowScreen(uint16_t number) {
    state.screenNumber = number;
    PanelMenuReset();
    ShowView(ViewMode::Fields);
}

void PanelEngine::ShowFirstMenu() {
    state.screenStackDepth = state.tableIndex = 0;
    ShowScreen(FirstMenu());
}

void PanelEngine::OpenScreen(uint16_t number) {
    if (state.screenStackDepth < std::size(state.screenStack))
        state.screenStack[state.screenStackDepth++] = state.screenNumber;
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

void PanelEngine::DropEntry() {
    state.entryPending = state.digitCount = state.pending.pendingLength = 0;
    Clear(state.entryDigits);
}

void PanelEngine::PanelShowField() {
    DropEntry();
    RequestPaint(Paint::Field);
}

void PanelEngine::PanelWritePending() {
    std::copy_n(state.pending.pendingValue, state.pending.pendingLength,
                &unit.State()[state.pendingTarget]);
}

void PanelEngine::PanelCommitPending() {
    PanelWritePending();
    state.pending.pendingLength = 0;
}

void PanelEngine::NoteChange(uint32_t classes, uint8_t seconds) {
    unit.database.DatabaseNoteChange(classes, seconds);
    Changed();
}

bool PanelEngine::PanelStoreEntry() {
    const PanelItem* item = CurrentItem();
    if (!state.entryPending || !item) {
        RequestTone(Tone::KeyTaken);
        return true;
    }
    state.rowNumber = state.lineIndex + 1;
    if (item->beforeStore && !item->beforeStore(*this)) return false;
    const bool switchesRunOff = PlaceOf(*item) == content.runEnable && state.entryDigits[0] == 0;
    switch (switchesRunOff ? EntryVerdict::Accepted
                           : PanelCheckEntry(*item, Typed(), state.accessLevel)) {
    case EntryVerdict::Accepted: return StoreAcceptedEntry(*item);
    case EntryVerdict::AccessRefused: DropEntry(); return RefuseAccess();
    default: RequestTone(Tone::Refused); return false;
    }
}

bool PanelEngine::StoreAcceptedEntry(const PanelItem& item) {
    std::snprintf(state.itemText, sizeof state.itemText, "%.11s",
                  FieldText(item, PanelStoreKeyDigits(item, Typed())).chars);
    const PendingValue value = firmware::PanelStoreEntry(item, Typed(), FieldAddress(item));
    PanelShowField();
    state.pending = value;
    state.pendingTarget = PlaceOf(item);
    RequestTone(Tone::Stored);
    const bool accepted = !item.afterStore || item.afterStore(*this);
    if (!accepted) RequestTone(Tone::Refused);
    if (state.pending.pendingLength) {
        PanelCommitPending();
        if (item.postStoreBase)
            unit.State()[item.postStoreBase + state.tableIndex * item.recordStride] =
                value.pendingValue[0];
        NoteChange();
    }
    Clear(state.pending); // it may be an access code
    // its routine has opened something else
    if (&item != CurrentItem() || state.viewMode != ViewMode::Fields) return false;
    PanelReprintLine();
    return accepted;
}

// Takes the field nearest to the column, of two the right one. False: the cursor passes over this
// line.
bool PanelEngine::EnterLine(int line, int nearColumn) {
    const std::vector<PanelItem>& items = Page().lines[line].items;
    const PanelItem* nearest = nullptr;
    const auto distance = [&](const PanelItem& item) {
        return std::abs(item.LastColumn() - nearColumn);
    };
    for (const PanelItem& item : items)
        if (item.Selectable() && (!nearest || distance(item) <= distance(*nearest)))
            nearest = &item;
    if (!nearest) return false;
    state.lineIndex = uint16_t(line);
    state.itemIndex = uint8_t(nearest - items.data());
    return true;
}

bool PanelEngine::EnterNextLine(int from, int step, int nearColumn) {
    for (int line = from; line >= 0 && line < Page().lineCount(); line += step)
        if (EnterLine(line, nearColumn)) return true;
    return false;
}

// As near to that as the page's length and the cursor, which stays in sight, allow.
void PanelEngine::ScrollTo(int top) {
    if (CurrentItem())
        top = std::clamp<int>(top, state.lineIndex - Page().WindowRows() + 1, state.lineIndex);
    top = std::clamp(top, 0, Page().LastWindowTop());
    if (std::exchange(state.windowTopRow, uint16_t(top)) != top) RequestPaint(Paint::Screen);
}

void PanelEngine::CursorArrived() {
    state.rowNumber = state.lineIndex + 1;
    if (const PanelItem* item = CurrentItem(); item && item->onArrival) item->onArrival(*this);
    RequestPaint(Paint::Field);
}

void PanelEngine::MoveAlongLine(int step) {
    if (!PanelStoreEntry()) return;
    if (CurrentItem()) {
        const std::vector<PanelItem>& items = Page().lines[state.lineIndex].items;
        for (int index = state.itemIndex + step; index >= 0 && index < int(items.size());
             index += step) {
            if (!items[index].Selectable()) continue;
            state.itemIndex = uint8_t(index);
            return CursorArrived();
        }
    }
    const int pages = int(Screen().pages.size()), edge = step > 0 ? 0 : PanelDisplay::kColumns;
    state.page = uint8_t((state.page + pages + step) % pages);
    if (pages > 1) RequestPaint(Paint::Screen);
    const int line = std::min<int>(state.lineIndex, Page().lineCount() - 1);
    if (!EnterNextLine(line, -1, edge)) EnterNextLine(line, 1, edge);
    ScrollTo(state.windowTopRow);
    CursorArrived();
}

// Where no line with a field follows, and on a screen that only shows, the window moves alone.
void PanelEngine::MoveAcrossLines(int step) {
    if (!PanelStoreEntry()) return;
    const PanelItem* item = CurrentItem();
    const bool moved = item && EnterNextLine(state.lineIndex + step, step, item->LastColumn());
    ScrollTo(moved ? state.windowTopRow : state.windowTopRow + step);
    CursorArrived();
}

// The cursor goes a window's height, the window one line less.
void PanelEngine::MovePage(int step) {
    if (!PanelStoreEntry()) return;
    const int rows = Page().WindowRows(), top = state.windowTopRow + step * std::max(rows - 1, 1);
    if (const PanelItem* item = CurrentItem()) {
        const int line = std::clamp(state.lineIndex + step * rows, 0, Page().lineCount() - 1);
        if (!EnterNextLine(line, step, item->LastColumn()))
            EnterNextLine(line, -step, item->LastColumn());
    }
    ScrollTo(top);
    CursorArrived();
    RequestPaint(Paint::Screen);
}

void PanelEngine::MoveToLine(int line) {
    line = std::min(line, Page().lineCount() - 1);
    if (!EnterNextLine(line, 1, 0)) EnterNextLine(line, -1, 0);
    ScrollTo(line);
    CursorArrived();
}

} // namespace firmware
