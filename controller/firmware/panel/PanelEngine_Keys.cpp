#include "panel/PanelEngine.h"
#include "panel/TerminalKeys.h"
#include "PlatformHooks.h"
#include <algorithm>

// The panel task, and what each key means.
namespace firmware {
namespace {

constexpr uint8_t kPrefixSeconds = 20, kSummaryMinutes = 240, kNoTimeout = 255,
                  kShortestTimeout = 2, kLongestBacklight = 11;
constexpr uint8_t kHeldUntilPainted = 2; // of the host's `keyHeld`
// the emulated unit has one terminal port, and its display ignores the handle
constexpr uint32_t panelPort = 0;
constexpr unsigned kChoices = 16;

uint8_t TerminalByte() {
    uint8_t typed = 0;
    if (TerminalBytesReady(panelPort)) TerminalRead(panelPort, typed);
    return typed;
}

uint8_t NextChoice(const PanelItem& item, unsigned choice) {
    for (unsigned step = 1; step <= kChoices; ++step)
        if (const unsigned next = (std::min(choice, kChoices - 1) + step) % kChoices;
            !ChoiceText(item.choices, next).empty())
            return uint8_t(next);
    return 0;
}

const PanelItem* ItemOfHotKey(const PanelPage& page, uint8_t digit) {
    for (const PanelLine& line : page.lines)
        for (const PanelItem& item : line.items)
            if (digit && item.kind == ItemKind::Menu && item.hotKey == digit) return &item;
    return nullptr;
}

constexpr bool IsDigit(uint8_t key) {
    return key >= '0' && key <= '9';
}

constexpr bool MovesCursor(uint8_t key) {
    return (key >= kKeyUp && key <= kKeyLeft) || key == '+' || key == '-';
}

} // namespace

void PanelEngine::Run() {
    PanelTimers& timers = unit.frame.panel;
    if (state.panelKey) {
        RestartTimers();
        PanelControl(unit.display, kBacklightOn);
        PanelKeyTask(state.panelKey);
    } else if (state.paintRequest != Paint::Nothing) {
        PanelRedraw();
    }
    if (state.paintRequest == Paint::Nothing) {
        // tells the host that its key was served
        if (std::exchange(state.hostKeyUnserved, 0)) unit.display.keyHeld = 0;
        RefreshLiveScreen();
    }
    if (std::exchange(timers.toneRequest, 0) && Tone(timers.toneCode) == Tone::Refused &&
        !BeepOff())
        PanelControl(unit.display, kBell);
    WatchIdleTime();
    if (!timers.prefixSeconds) state.prefixActive = 0;
    state.panelKey = PanelReadKey();
    if (state.panelMode == PanelMode::Idle) {
        ShowScreen(content.summaryScreen);
        state.panelMode = PanelMode::Summary;
        timers.idleMinutes = kSummaryMinutes;
    }
}

void PanelEngine::RestartTimers() {
    PanelTimers& timers = unit.frame.panel;
    timers.idleMinutes = std::max(TimeoutMinutes(), kShortestTimeout);
    timers.backlightMinutes = uint8_t(std::min<int>(timers.idleMinutes + 1, kLongestBacklight));
}

void PanelEngine::RefreshLiveScreen() {
    uint8_t& refreshTicks = unit.frame.panel.refreshTicks;
    if (state.viewMode != ViewMode::Fields || Screen().refresh == Refresh::Never || refreshTicks)
        return;
    RequestPaint(Paint::Refresh);
    refreshTicks = uint8_t(Screen().refresh);
}

void PanelEngine::WatchIdleTime() {
    if (state.panelMode == PanelMode::Leaving)
        PanelLeaveMenus();
    else if (state.panelMode != PanelMode::Idle && !unit.frame.panel.idleMinutes &&
             TimeoutMinutes() != kNoTimeout)
        state.panelMode = PanelMode::Leaving;
}

uint8_t PanelEngine::PanelReadKey() {
    uint8_t key = std::exchange(unit.display.pendingKey, 0);
    if (key) {
        state.hostKeyUnserved = 1;
        if (unit.display.keyHeld != kHeldUntilPainted) unit.display.keyHeld = 0;
    } else {
        key = TerminalKey(TerminalByte);
    }
    if (key == kKeyTerminalOn || key == kKeyTerminalOff) state.terminalFlag = key == kKeyTerminalOn;
    return key;
}

void PanelEngine::PanelLeaveMenus() {
    if (state.viewMode == ViewMode::Fields && Screen().onExit) Screen().onExit(*this);
    LeaveCallsMode();
    MenusLeft();
    if (state.accessLevel != 0 && state.accessLevel != kLevelWithoutCodes)
        state.loginStatus.loggedIn = 0;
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

void PanelEngine::OpenHelp() {
    const PanelItem* item = CurrentItem();
    if (!content.help.empty()) ShowHelp(Screen().helpPage, item ? item->helpLine : 0);
}

void PanelEngine::ShowHelp(uint8_t page, int firstLine) {
    state.helpPage = page;
    state.helpTopRow = uint8_t(firstLine);
    ShowView(ViewMode::Help);
}

void PanelEngine::PanelKeyTask(uint8_t key) {
    if (key == kKeyTerminalOn || key == kKeyTerminalOff) return;
    switch (state.panelMode) {
    case PanelMode::Summary:
        state.callsMode = 0;
        state.panelMode = PanelMode::StartScreen;
        return ShowScreen(0);
    case PanelMode::StartScreen:
        if (!HasAccessCodes()) state.accessLevel = kLevelWithoutCodes;
        state.prefixActive = 0;
        state.panelMode = PanelMode::Menus;
        return ShowFirstMenu();
    case PanelMode::Menus: return MenuKey(key);
    default: return;
    }
}

void PanelEngine::MenuKey(uint8_t key) {
    if (std::exchange(state.prefixActive, 0)) {
        unit.frame.panel.prefixSeconds = 0;
        if (!PrefixKey(key)) PrefixedKey(key);
    } else if (key == kKeyPrefix) {
        state.prefixActive = 1;
        unit.frame.panel.prefixSeconds = kPrefixSeconds;
    } else if (key >= 'A' && key <= 'D') {
        SoftKey(key - 'A');
    } else if (state.viewMode == ViewMode::Fields) {
        FieldKey(key);
    } else if (state.viewMode == ViewMode::Help) {
        HelpKey(key);
    } else {
        WarningKey(key);
    }
}

void PanelEngine::SoftKey(int slot) {
    if (const int handler = state.softKeyHandler[slot]) content.softKeyHandlers[handler - 1](*this);
}

void PanelEngine::PrefixedKey(uint8_t key) {
    switch (key) {
    case kKeyEscape:
        if (state.viewMode != ViewMode::Fields) return;
        PanelShowField();
        return RequestTone(Tone::KeyTaken);
    case '1':
        state.callsMode = state.callsMode ? 0 : kOn;
        DropEntry(); // a phase's number is no entry for the field, nor the other way round
        if (state.viewMode == ViewMode::Fields) PanelShowField();
        return RequestTone(Tone::KeyTaken);
    case '5':
    case '6':
    case '7':
    case '8': return SoftKey(key - '5');
    case '9': state.panelMode = PanelMode::Leaving; return RequestTone(Tone::KeyTaken);
    case 'C': return PanelControl(unit.display, kBacklightOn);
    case kKeyPrefix:
        if (state.viewMode == ViewMode::Fields) return OpenHelp();
        if (state.viewMode == ViewMode::Help) ShowView(ViewMode::Fields);
    }
}

void PanelEngine::FieldKey(uint8_t key) {
    const PanelItem* item = CurrentItem();
    if (IsDigit(key)) return DigitKey(key - '0');
    if (item && item->kind == ItemKind::Prompt && MovesCursor(key)) return;
    switch (key) {
    case kKeyUp: return state.callsMode ? PhaseCallEntry(false) : PanelLineUp();
    case kKeyDown: return state.callsMode ? PhaseCallEntry(true) : PanelLineDown();
    case kKeyRight: return PanelNextField();
    case kKeyLeft: return PanelPreviousField();
    case '+': return PanelPageDown();
    case '-': return PanelPageUp();
    case kKeyEscape: return EscapeKey();
    case kKeyHelp: return OpenHelp();
    case '*': return MainMenuKey();
    case kKeyEnter:
        if (item && item->kind == ItemKind::Menu) return PanelSelectItem(*item);
        PanelStoreEntry();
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

void PanelEngine::MainMenuKey() {
    if (!state.screenStackDepth) return;
    if (state.entryPending) {
        PanelWarningBox(WarningBox::NotSaved);
    } else if (!Screen().onExit || Screen().onExit(*this)) {
        LeaveCallsMode();
        ShowFirstMenu();
    }
}

void PanelEngine::WarningKey(uint8_t key) {
    if (key == kKeyEscape) return ShowView(ViewMode::Fields);
    if (key != kKeyEnter || state.messageNumber != WarningBox::NotSaved) return;
    DropEntry();
    ShowView(ViewMode::Fields);
    PanelGoBack();
    LeaveCallsMode();
}

void PanelEngine::AppendDigit(uint8_t digit, int mostDigits) {
    if (state.digitCount >= mostDigits)
        std::shift_left(state.entryDigits, state.entryDigits + state.digitCount--, 1);
    state.entryDigits[state.digitCount++] = digit;
}

bool PanelEngine::StepChoice(const PanelItem& item, uint8_t digit) {
    const int element = item.kind == ItemKind::Choice ? 0 : digit - 1,
              elements = std::max<int>(item.elements, 1);
    if (element < 0 || element >= elements) return false;
    if (!state.entryPending) {
        state.rowNumber = state.lineIndex + 1;
        if (item.onDraw) item.onDraw(*this);
        std::ranges::copy(PanelLoadDigits(item, FieldAddress(item)), state.entryDigits);
    }
    state.digitCount = uint8_t(elements);
    state.entryDigits[element] = NextChoice(item, state.entryDigits[element]);
    return true;
}

void PanelEngine::DigitKey(uint8_t digit) {
    if (state.callsMode) return AppendDigit(digit, 2);
    const PanelItem* item = CurrentItem();
    if (!item) return;
    if (item->kind == ItemKind::Menu) {
        if (const PanelItem* chosen = ItemOfHotKey(Page(), digit)) PanelSelectItem(*chosen);
        return;
    }
    if (item->IsNumeric()) {
        if (!state.entryPending) state.digitCount = 0;
        AppendDigit(digit, item->format.digits);
    } else if (!StepChoice(*item, digit)) {
        return;
    }
    state.entryPending = 1;
    RequestPaint(Paint::Field);
    RequestTone(Tone::KeyTaken);
}

void PanelEngine::PhaseCallEntry(bool call) {
    if (const int digits = std::exchange(state.digitCount, 0)) {
        const int typed =
            digits == 1 ? state.entryDigits[0] : state.entryDigits[0] * 10 + state.entryDigits[1];
        if (!BitOf(typed)) return RequestTone(Tone::Refused);
        state.callsPhase = uint8_t(typed);
    }
    if (state.callsPhase) PlaceCall(state.callsPhase, call);
    RequestTone(state.callsPhase ? Tone::KeyTaken : Tone::Refused);
}

void PanelEngine::HelpKey(uint8_t key) {
    const PanelScreen& help = content.help[state.helpPage];
    const PanelPage& page = help.pages[0];
    const auto scroll = [&](int lines) {
        // an item's help may start below that
        const int lowest = std::max<int>(page.LastWindowTop(), state.helpTopRow);
        ShowHelp(state.helpPage, std::clamp(state.helpTopRow + lines, 0, lowest));
    };
    switch (key) {
    case kKeyUp: return scroll(-1);
    case kKeyDown: return scroll(1);
    case '-': return scroll(-page.WindowRows());
    case '+': return scroll(page.WindowRows());
    case kKeyHelp: return ShowView(ViewMode::Fields);
    case kKeyEscape:
        return help.helpPage == kNoParentPage ? RequestTone(Tone::Refused)
                                              : ShowHelp(help.helpPage);
    case '*': return state.helpPage == 0 ? PanelControl(unit.display, kBacklightOn) : ShowHelp(0);
    default:
        if (const PanelItem* topic = IsDigit(key) ? ItemOfHotKey(page, key - '0') : nullptr)
            ShowHelp(uint8_t(topic->target));
    }
}

} // namespace firmware
