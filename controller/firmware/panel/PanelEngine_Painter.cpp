#include "panel/PanelEngine.h"
#include <algorithm>

namespace firmware {
namespace {

struct Box {
    int column;
    const char* lines[6];
};
constexpr const char *kWarningTop = "---------- WARNING ---------",
                     *kEscapeLine = "| ESC=return               |";
constexpr const char *kBottom = "----------------------------",
                     *kWideBottom = "-------------------------------";
constexpr Box kBoxes[] = {
    // by WarningBox
    {6, {kWarningTop, "| Last input was NOT saved.|", "| ENT=continue ESC=return  |", kBottom}},
    {6, {kWarningTop, "| Security code required.  |", kEscapeLine, kBottom}},
    {4,
     {"----------- WARNING -----------", "| Run Timer must be OFF to    |",
      "| process action. Press ESC.  |", kWideBottom}},
    {4,
     {"---------- WARNING ------------", "| Minimum Yellow Clearance is |",
      "| enabled. Yellow Clearance   |", "| must be 3.0 or higher.      |",
      "| ESC=return                  |", kWideBottom}},
    {6, {kWarningTop, "| Security level too low.  |", kEscapeLine, kBottom}},
    {4,
     {kWarningTop, "| Cannot record login, wait|", "| a moment and try again.  |", kEscapeLine,
      kBottom}},
    {4,
     {"------------ ERROR ------------", "| Async/Sync Channels can not | ",
      "| share a port. Press ESC.    | ", kWideBottom}},
};

} // namespace

void PanelEngine::RequestPaint(Paint paint) {
    state.paintRequest = std::max(state.paintRequest, paint);
    state.paintPhase = 0;
}

PanelText PanelEngine::ItemText(const PanelItem& item) {
    if (item.onDraw) item.onDraw(*this);
    if (item.kind == ItemKind::Menu) return {};
    if (item.kind == ItemKind::Text) {
        const PanelText composed = item.compose ? item.compose(*this, item.index) : PanelText{};
        const char* text =
            item.compose ? composed.chars : reinterpret_cast<const char*>(FieldAddress(item));
        PanelText padded;
        std::fill_n(padded.chars, item.width, ' ');
        padded.Put(0, {text, strnlen(text, item.width)});
        return padded;
    }
    if (state.entryPending && &item == CurrentItem())
        return FieldText(item, PanelStoreKeyDigits(item, Typed()));
    if (item.kind == ItemKind::Prompt) return PanelText::Of("%*s", item.width, "");
    return FieldText(item, PanelLoadDigits(item, FieldAddress(item)));
}

void PanelEngine::PaintLine(const PanelLine& line, int row, Paint paint) {
    if (paint == Paint::Screen)
        for (const PanelLabel& label : line.labels)
            PanelPrintAt(unit.display, label.column, row, label.text);
    for (const PanelItem& item : line.items)
        if (paint != Paint::Refresh || !item.Selectable())
            PanelPrintAt(unit.display, item.column, row, ItemText(item));
}

void PanelEngine::PanelReprintLine() {
    state.rowNumber = state.lineIndex + 1;
    PaintLine(Page().lines[state.lineIndex], CursorRow(), Paint::Field);
}

void PanelEngine::PaintWarningBox() {
    const Box& box = kBoxes[int(state.messageNumber)];
    for (int row = 0; row < 6 && box.lines[row]; ++row)
        PanelPrintAt(unit.display, box.column, row, box.lines[row]);
    EndPaint(state.messageNumber == WarningBox::NotSaved ? 39 : 33, 3);
}

// The heading and the first line in the first step, then a line a step. False: that was the last.
bool PanelEngine::PaintNextLine(const PanelPage& page, int top) {
    if (!state.paintPhase) {
        if (state.paintRequest == Paint::Screen) PanelClearScreen(unit.display);
        for (const PanelLine& line : page.heading)
            PaintLine(line, state.paintPhase++, state.paintRequest);
    }
    const int row = state.paintPhase++, line = top + row - page.firstFieldRow();
    state.rowNumber = uint16_t(line + 1);
    if (line < page.lineCount()) PaintLine(page.lines[line], row, state.paintRequest);
    return row + 1 < PanelDisplay::kRows && line + 1 < page.lineCount();
}

// A marker never hides a digit: where a wide field reaches its column, it gives way.
void PanelEngine::PaintMarkers(const PanelScreen& screen, const PanelPage& page, int top) {
    const auto mark = [&](int row, std::string_view marker) {
        if (unit.display.text[row][screen.markerColumn] == ' ')
            PanelPrintAt(unit.display, screen.markerColumn, row, marker);
    };
    if (!screen.markerColumn) return;
    if (top < page.LastWindowTop()) mark(PanelDisplay::kRows - 1, "+");
    if (top > 0) mark(page.firstFieldRow(), "-");
}

void PanelEngine::PanelRedraw() {
    PanelControl(unit.display, kCursorOff);
    unit.frame.panel.panelCursorShown = 0;
    if (state.viewMode == ViewMode::Warning) return PaintWarningBox();
    const bool help = state.viewMode == ViewMode::Help;
    const PanelScreen& screen = help ? content.help[state.helpPage] : Screen();
    const PanelPage& page = help ? screen.pages[0] : Page();
    const PanelItem* item = help ? nullptr : CurrentItem();
    const int top = help ? state.helpTopRow : state.windowTopRow;
    if (state.paintRequest != Paint::Field) {
        if (PaintNextLine(page, top)) return;
    } else if (item) {
        state.rowNumber = state.lineIndex + 1;
        PanelPrintAt(unit.display, item->column, CursorRow(), ItemText(*item));
    }
    PaintMarkers(screen, page, top);
    if (!item) return EndPaint(0, 0);
    EndPaint(item->IsNumeric() || (item->rightAligned && !item->elements) ? item->LastColumn()
                                                                          : item->column,
             CursorRow());
}

void PanelEngine::EndPaint(int column, int row) {
    PanelSetCursor(unit.display, column, row);
    state.paintRequest = Paint::Nothing;
    state.paintPhase = 0;
    PanelControl(unit.display, kCursorOn);
    unit.frame.panel.panelCursorShown = 1;
}

} // namespace firmware
