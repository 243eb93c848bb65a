#include "panel/PanelEngine.h"
#include "PlatformHooks.h"
#include <algorithm>
#include <cctype>

namespace firmware {
namespace {

constexpr uint8_t kPrefixSeconds = 20, kSummaryMinutes = 240, kNoTimeout = 255, kNoParent = 255, kHighestChoice = 10;

uint8_t TerminalByte() {
    uint8_t typed = 0;
    if (TerminalBytesReady(0)) TerminalRead(0, typed);
    return typed;
}

uint8_t Translated(uint8_t typed, std::string_view from, std::string_view keys) {
    const size_t at = from.find(char(typed));
    return at == from.npos ? 0 : keys[at];
}

uint8_t TerminalKey() {
    const uint8_t typed = TerminalByte();
    if (typed == '\33') {
        const uint8_t kind = TerminalByte();
        if (kind == 'O') return Translated(TerminalByte(), "PQRSTU", "\6\7\10\5\11\12");
        if (kind != '[') return kind == '\n' ? kKeyEscape : 0;
        const uint8_t last = TerminalByte();
        return last == 'P' ? Translated(TerminalByte(), "U", "\13") : Translated(last, "ABCD", "\1\2\3\4");
    }
    if (std::isxdigit(typed)) return uint8_t(std::toupper(typed));
    if (typed <= 8 || (typed >= 11 && typed <= kKeyEnter)) return typed;
    return Translated(typed, "GHIJKL\n*+-", "\1\2\3\4\5\14\15*+-");
}

uint8_t NextChoice(const PanelItem& item, unsigned choice) {
    while (++choice <= kHighestChoice)
        if (!ChoiceText(item.choices, choice).empty()) return uint8_t(choice);
    return ChoiceText(item.choices, 0).empty() ? NextChoice(item, 0) : 0;
}

const PanelItem* ItemOfHotKey(const PanelPage& page, uint8_t digit) {
    for (const PanelLine& line : page.lines)
        for (const PanelItem& item : line.items)
            if (digit && item.kind == ItemKind::Menu && item.hotKey == digit) return &item;
    return nullptr;
}

} // namespace

void PanelEngine::Run() {
    PanelTimers& timers = unit.frame.panel;
    if (state.panelKey) {
        timers.idleMinutes = std::max<uint8_t>(TimeoutMinutes(), 2);
        timers.backlightMinutes = uint8_t(std::min(timers.idleMinutes + 1, 11));
        PanelControl(unit.display, kBacklightOn);
        PanelKeyTask(state.panelKey);
    } else if (state.paintRequest != Paint::Nothing) {
        PanelRedraw();
    }
    if (state.paintRequest == Paint::Nothing) {
        if (std::exchange(state.hostKeyUnserved, 0)) unit.display.keyHeld = 0; // tells the host that its key was served
        if (state.viewMode == ViewMode::Fields && Screen().refresh != Refresh::Never && !timers.refreshTicks) {
            RequestPaint(Paint::Refresh);
            timers.refreshTicks = uint8_t(Screen().refresh);
        }
    }
    if (std::exchange(timers.toneRequest, 0) && Tone(timers.toneCode) == Tone::Refused && !BeepOff())
        PanelControl(unit.display, "\a");

    if (state.panelMode == PanelMode::Leaving)
        PanelLeaveMenus();
    else if (state.panelMode != PanelMode::Idle && !timers.idleMinutes && TimeoutMinutes() != kNoTimeout)
        state.panelMode = PanelMode::Leaving;
    if (!timers.prefixSeconds) state.prefixActive = 0;
    state.panelKey = PanelReadKey();
    if (state.panelMode == PanelMode::Idle) {
        ShowScreen(content.summaryScreen);
        state.panelMode = PanelMode::Summary;
        timers.idleMinutes = kSummaryMinutes;
    }
}

uint8_t PanelEngine::PanelReadKey() {
    uint8_t key = std::exchange(unit.display.pendingKey, 0);
    if (key) {
        state.hostKeyUnserved = 1;
        if (unit.display.keyHeld != 2) unit.display.keyHeld = 0;
    } else {
        key = TerminalKey();
    }
    if (key == kKeyTerminalOn || key == kKeyTerminalOff) state.terminalFlag = key == kKeyTerminalOn;
    return key;
}

void PanelEngine::PanelLeaveMenus() {
    if (state.viewMode == ViewMode::Fields && Screen().onExit) Screen().onExit(*this);
    LeaveCallsMode();
    MenusLeft();
    state.panelMode = PanelMode::Idle;
    state.accessLevel = state.callsPhase = unit.frame.panel.idleMinutes = 0;
}

void PanelEngine::LeaveCallsMode() {
    state.callsMode = 0;
    ClearCalls();
}

void PanelEngine::ShowView(ViewMode view) {
    state.viewMode = view;
    RequestPaint(Paint::Screen);
    RequestTone(Tone::KeyTaken);
}

void PanelEngine::ShowHelp(uint8_t page) {
    if (content.help.empty()) return;
    state.helpPage = page;
    state.helpTop = 0;
    ShowView(ViewMode::Help);
}

void PanelEngine::PanelKeyTask(uint8_t key) {
    if (key == kKeyTerminalOn || key == kKeyTerminalOff || state.panelMode == PanelMode::Leaving) return;
    if (state.panelMode == PanelMode::Summary) {
        state.callsMode = 0;
        state.panelMode = PanelMode::StartScreen;
        ShowScreen(0);
    } else if (state.panelMode == PanelMode::StartScreen) {
        if (!HasAccessCodes()) state.accessLevel = kLevelWithoutCodes;
        state.screenStackDepth = state.prefixActive = state.tableIndex = 0;
        state.panelMode = PanelMode::Menus;
        ShowScreen(FirstMenu());
    } else if (std::exchange(state.prefixActive, 0)) {
        unit.frame.panel.prefixSeconds = 0;
        PrefixedKey(key);
    } else if (key == 'F') {
        state.prefixActive = 1;
        unit.frame.panel.prefixSeconds = kPrefixSeconds;
    } else if (key >= 'A' && key <= 'D') {
        SoftKey(state.softKeys[key - 'A']);
    } else if (state.viewMode == ViewMode::Fields) {
        FieldKey(key);
    } else if (state.viewMode == ViewMode::Help) {
        HelpKey(key);
    } else if (key == kKeyEscape) {
        ShowView(ViewMode::Fields);
    } else if (key == kKeyEnter && state.messageNumber == WarningBox::NotSaved) {
        DropEntry();
        PanelGoBack();
        LeaveCallsMode();
    }
}

void PanelEngine::PrefixedKey(uint8_t key) {
    const bool inFields = state.viewMode == ViewMode::Fields;
    if (key >= '5' && key <= '8') return SoftKey(state.softKeys[key - '5']);
    if (key == 'C') return BacklightKey();
    if (key == 'F' && state.viewMode != ViewMode::Warning)
        return inFields ? ShowHelp(Screen().helpPage) : ShowView(ViewMode::Fields);
    if (key == '9') {
        state.panelMode = PanelMode::Leaving;
    } else if (key == '1' || (key == kKeyEscape && inFields)) {
        if (key == '1') state.callsMode = state.callsMode ? 0 : kOn;
        DropEntry(); // a phase's number is no entry for the field, nor the other way round
        RequestPaint(Paint::Values);
    } else {
        return;
    }
    RequestTone(Tone::KeyTaken);
}

void PanelEngine::FieldKey(uint8_t key) {
    const PanelItem* item = CurrentItem();
    if (key >= '0' && key <= '9') return DigitKey(key - '0');
    if (item && item->kind == ItemKind::Prompt && (key <= kKeyLeft || key == '+' || key == '-')) return;
    switch (key) {
    case kKeyUp: return state.callsMode ? PhaseCallEntry(false) : MoveLines(-1);
    case kKeyDown: return state.callsMode ? PhaseCallEntry(true) : MoveLines(1);
    case kKeyRight: return MoveAlongLine(1);
    case kKeyLeft: return MoveAlongLine(-1);
    case '+': return MovePage(1);
    case '-': return MovePage(-1);
    case kKeyEscape: return EscapeKey();
    case kKeyHelp: return ShowHelp(Screen().helpPage);
    case kKeyEnter: return item && item->kind == ItemKind::Menu ? PanelSelectItem(*item) : void(PanelStoreEntry());
    case '*':
        if (!state.screenStackDepth) return;
        if (state.entryPending) return void(PanelWarningBox(WarningBox::NotSaved));
        if (Screen().onExit && !Screen().onExit(*this)) return;
        state.screenStackDepth = state.tableIndex = 0;
        LeaveCallsMode();
        ShowScreen(FirstMenu());
    }
}

void PanelEngine::EscapeKey() {
    if (!state.screenStackDepth)
        RequestTone(Tone::Refused);
    else if (state.entryPending)
        PanelWarningBox(WarningBox::NotSaved);
    else
        PanelGoBack();
    LeaveCallsMode();
}

void PanelEngine::DigitKey(uint8_t digit) {
    const auto append = [&](int most) {
        if (state.digitCount >= most) std::shift_left(state.entryDigits, state.entryDigits + state.digitCount--, 1);
        state.entryDigits[state.digitCount++] = digit;
    };
    if (state.callsMode) return append(2);
    const PanelItem* item = CurrentItem();
    if (!item) return;
    if (item->kind == ItemKind::Menu) {
        if (const PanelItem* chosen = ItemOfHotKey(Page(), digit)) PanelSelectItem(*chosen);
        return;
    }
    if (item->kind == ItemKind::Number || item->kind == ItemKind::Prompt) {
        if (!state.entryPending) state.digitCount = 0;
        append(item->format.digits);
    } else {
        const int element = item->kind == ItemKind::Choice ? 0 : digit - 1, elements = std::max<int>(item->elements, 1);
        if (element < 0 || element >= elements) return;
        if (item->onDraw) item->onDraw(*this);
        if (!state.entryPending) std::ranges::copy(PanelLoadDigits(*item, &unit.State()[PlaceOf(*item)]), state.entryDigits);
        state.digitCount = uint8_t(elements);
        state.entryDigits[element] = NextChoice(*item, state.entryDigits[element]);
    }
    state.entryPending = 1;
    RequestPaint(Paint::Values);
    RequestTone(Tone::KeyTaken);
}

void PanelEngine::PhaseCallEntry(bool call) {
    if (state.digitCount) {
        const int typed = state.digitCount == 1 ? state.entryDigits[0] : state.entryDigits[0] * 10 + state.entryDigits[1];
        state.digitCount = 0;
        if (!BitOf(typed)) return RequestTone(Tone::Refused);
        state.callsPhase = uint8_t(typed);
    }
    if (state.callsPhase) PlaceCall(state.callsPhase, call);
    RequestTone(state.callsPhase ? Tone::KeyTaken : Tone::Refused);
}

void PanelEngine::HelpKey(uint8_t key) {
    const PanelScreen& help = content.help[state.helpPage];
    const PanelPage& page = help.pages[0];
    const int rows = WindowRows(page), by = key == kKeyDown ? 1 : key == kKeyUp ? -1 : key == '+' ? rows : key == '-' ? -rows : 0;
    if (by) {
        state.helpTop = uint8_t(std::clamp(state.helpTop + by, 0, std::max(int(page.lines.size()) - rows, 0)));
        RequestPaint(Paint::Screen);
    } else if (key == kKeyHelp) {
        ShowView(ViewMode::Fields);
    } else if (key == kKeyEscape) {
        help.helpPage == kNoParent ? RequestTone(Tone::Refused) : ShowHelp(help.helpPage);
    } else if (key == '*') {
        ShowHelp(0);
    } else if (const PanelItem* topic = ItemOfHotKey(page, std::isdigit(key) ? key - '0' : 0)) {
        ShowHelp(uint8_t(topic->target));
    }
}

} // namespace firmware
