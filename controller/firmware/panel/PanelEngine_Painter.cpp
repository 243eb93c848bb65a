#include "panel/PanelEngine.h"
#include <algorithm>

namespace firmware {
namespace {

constexpr int kRows = PanelDisplay::kRows, kColumns = PanelDisplay::kColumns;

struct Box {
    int column;
    const char* lines[6];
};
constexpr const char *kWarningTop = "---------- WARNING ---------", *kEscapeLine = "| ESC=return               |";
constexpr const char *kBottom = "----------------------------", *kWideBottom = "-------------------------------";
constexpr Box kBoxes[] = {
    // by WarningBox
    {6, {kWarningTop, "| Last input was NOT saved.|", "| ENT=continue ESC=return  |", kBottom}},
    {6, {kWarningTop, "| Security code required.  |", kEscapeLine, kBottom}},
    {4, {"----------- WARNING -----------", "| Run Timer must be OFF to    |", "| proceess action. Press ESC. |", kWideBottom}},
    {4,
     {"---------- WARNING ------------", "| Minimum Yellow Clearance is |", "| enabled. Yellow Clearance   |",
      "| must be 3.0 or higher.      |", "| ESC=return                  |", kWideBottom}},
    {6, {kWarningTop, "| Security level too low.  |", kEscapeLine, kBottom}},
    {4, {kWarningTop, "| Cannot record login, wait|", "| a moment and try again.  |", kEscapeLine, kBottom}},
    {4, {"------------ ERROR ------------", "| Async/Sync Channels can not | ", "| share a port. Press ESC.    | ", kWideBottom}},
};

void PanelClearScreen(PanelDisplay& display) {
    for (char* row : display.text) *std::fill_n(row, kColumns, ' ') = 0;
}

} // namespace

void PanelEngine::PanelPrintAt(int column, int row, std::string_view text) {
    if (row < 0 || row >= kRows || column < 0 || column >= kColumns) return;
    if (text.starts_with('\a')) PanelControl(unit.display, "\a"), text.remove_prefix(1);
    text.copy(&unit.display.text[row][column], kColumns - column);
    unit.display.text[row][kColumns] = 0;
}

void PanelEngine::RequestPaint(Paint paint) {
    state.paintRequest = std::max(state.paintRequest, paint);
    state.paintPhase = 0;
}

PanelText PanelEngine::ItemText(const PanelItem& item) {
    if (item.onDraw) item.onDraw(*this);
    if (item.compose) return item.compose(*this, item.index);
    if (item.kind == ItemKind::Menu) return {};
    if (state.entryPending && &item == CurrentItem()) return FieldText(item, PanelStoreKeyDigits(item, Typed()));
    if (item.kind == ItemKind::Prompt) return PanelText::Of("%*s", item.width, "");
    return FieldText(item, PanelLoadDigits(item, &unit.State()[PlaceOf(item)]));
}

void PanelEngine::PaintLine(const PanelLine& line, int row) {
    if (state.paintRequest == Paint::Screen)
        for (const PanelLabel& label : line.labels) PanelPrintAt(label.column, row, label.text);
    for (const PanelItem& item : line.items)
        if (state.paintRequest != Paint::Refresh || !item.Selectable()) PanelPrintAt(item.column, row, ItemText(item));
}

void PanelEngine::PaintWarningBox() {
    const Box& box = kBoxes[int(state.messageNumber)];
    for (int row = 0; row < 6 && box.lines[row]; ++row) PanelPrintAt(box.column, row, box.lines[row]);
    EndPaint(state.messageNumber == WarningBox::NotSaved ? 39 : 33, 3);
}

// The heading and the first line in the first step, then a line a step.
void PanelEngine::PanelRedraw() {
    PanelControl(unit.display, "\33[?25l");
    unit.frame.panel.panelCursorShown = 0;
    if (state.viewMode == ViewMode::Warning) return PaintWarningBox();
    const bool help = state.viewMode == ViewMode::Help;
    const PanelScreen& screen = help ? content.help[state.helpPage] : Screen();
    const PanelPage& page = screen.pages[help ? 0 : state.page];
    const int top = help ? state.helpTop : state.windowTop, firstRow = int(page.heading.size()), lines = int(page.lines.size());
    if (!state.paintPhase) {
        if (state.paintRequest == Paint::Screen) PanelClearScreen(unit.display);
        for (; state.paintPhase < firstRow; ++state.paintPhase) PaintLine(page.heading[state.paintPhase], state.paintPhase);
    }
    const int row = state.paintPhase++, line = top + row - firstRow;
    if (line < lines) PaintLine(page.lines[line], row);
    if (row + 1 < kRows && line + 1 < lines) return;

    if (screen.markerColumn && line + 1 < lines) PanelPrintAt(screen.markerColumn, kRows - 1, "+");
    if (screen.markerColumn && top > 0) PanelPrintAt(screen.markerColumn, firstRow, "-");
    const PanelItem* item = help ? nullptr : CurrentItem();
    if (!item) return EndPaint(0, 0);
    const bool number = item->kind == ItemKind::Number || item->kind == ItemKind::Prompt;
    EndPaint(item->column + (number ? item->width - 1 : 0), firstRow + state.lineIndex - top);
}

void PanelEngine::EndPaint(int column, int row) {
    unit.display.cursorColumn = uint8_t(column);
    unit.display.cursorRow = uint8_t(row);
    state.paintRequest = Paint::Nothing;
    state.paintPhase = 0;
    PanelControl(unit.display, "\33[?25h");
    unit.frame.panel.panelCursorShown = 1;
}

} // namespace firmware
