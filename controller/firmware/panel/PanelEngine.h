#pragma once
#include "EmulatedUnit.h"
#include "panel/PanelState.h"

namespace firmware {

// The keypad, the cursor and the painter of a unit's front panel. It holds no state of its own: a
// unit derives from it, answers the hooks, and makes one for each run of its panel task.
class PanelEngine {
public:
    PanelEngine(EmulatedUnit& unit, PanelState& state, const PanelContent& content)
        : unit(unit), state(state), content(content) {}
    virtual ~PanelEngine() = default;

    void Run(); // one key or one step of a paint

    // For the routines of screens and items.
    void OpenScreen(uint16_t number); // ESC returns to the present one
    void PanelMenuReset();            // enters `state.screenNumber` from its first line
    void MoveToLine(int line);        // the nearest that exists, at the window's top if it can be
    // slots 1-4 are the keys 'A' to 'D'; a handler of the content's list
    void InstallSoftKey(int slot, Routine handler);
    void PanelWritePending();
    void PanelCommitPending(); // writes the accepted entry now; the engine then neither writes nor
                               // reports it
    void DropEntry();
    // of the database, as a stored entry does
    void NoteChange(uint32_t classes = kConfigurationChanged, uint8_t seconds = 5);
    bool PanelWarningBox(WarningBox box); // these two answer false, as a refusing routine does
    bool RefuseAccess() {
        return PanelWarningBox(state.accessLevel ? WarningBox::LevelTooLow
                                                 : WarningBox::CodeRequired);
    }
    void RequestPaint(Paint paint);
    void RequestTone(Tone tone);
    const PanelItem* CurrentItem() const; // null on a screen that only shows

    // of users 1 and up
    virtual std::span<const AccessCodeRecord> AccessCodes() const { return {}; }
    virtual bool RunTimerOn() const { return false; }
    bool HasAccessCodes() const;

    EmulatedUnit& unit;
    PanelState& state;

protected:
    virtual uint16_t FirstMenu() const = 0;
    virtual uint8_t TimeoutMinutes() const = 0; // 255: never
    virtual bool BeepOff() const { return false; }
    // the key after 'F'; true: the engine leaves it alone
    virtual bool PrefixKey(uint8_t /*key*/) { return false; }
    virtual void Changed() {}                               // after NoteChange
    virtual void PlaceCall(int /*phase*/, bool /*call*/) {} // phase-call entry
    virtual void ClearCalls() {}
    virtual void MenusLeft() {}

private:
    const PanelScreen& Screen() const { return content.screens[state.screenNumber]; }
    const PanelPage& Page() const { return Screen().pages[state.page]; }
    Place PlaceOf(const PanelItem& item) const {
        return item.at + state.tableIndex * item.recordStride;
    }
    uint8_t* FieldAddress(const PanelItem& item) const { return &unit.State()[PlaceOf(item)]; }
    ConstBytes Typed() const { return {state.entryDigits, state.digitCount}; }

    // PanelEngine_Keys.cpp
    void RestartTimers();
    void RefreshLiveScreen();
    void WatchIdleTime();
    uint8_t PanelReadKey();
    void PanelKeyTask(uint8_t key);
    void MenuKey(uint8_t key);
    void PrefixedKey(uint8_t key);
    void SoftKey(int slot);
    void FieldKey(uint8_t key);
    void HelpKey(uint8_t key);
    void WarningKey(uint8_t key);
    void DigitKey(uint8_t digit);
    void AppendDigit(uint8_t digit, int mostDigits);
    bool StepChoice(const PanelItem& item, uint8_t digit);
    void EscapeKey();
    void MainMenuKey();
    void PhaseCallEntry(bool call);
    void LeaveCallsMode();
    void PanelLeaveMenus();
    void ShowView(ViewMode view);
    void OpenHelp();
    void ShowHelp(uint8_t page, int firstLine = 0);

    // PanelEngine.cpp
    void ShowScreen(uint16_t number);
    void ShowFirstMenu();
    void PanelSelectItem(const PanelItem& item);
    void PanelGoBack();
    bool PanelStoreEntry(); // true: the cursor may move on
    bool StoreAcceptedEntry(const PanelItem& item);
    void PanelShowField();
    void PanelNextField() { MoveAlongLine(1); }
    void PanelPreviousField() { MoveAlongLine(-1); }
    void PanelLineDown() { MoveAcrossLines(1); }
    void PanelLineUp() { MoveAcrossLines(-1); }
    void PanelPageDown() { MovePage(1); }
    void PanelPageUp() { MovePage(-1); }
    void MoveAlongLine(int step);
    void MoveAcrossLines(int step);
    void MovePage(int step);
    bool EnterLine(int line, int nearColumn);
    bool EnterNextLine(int from, int step, int nearColumn);
    void ScrollTo(int top);
    void CursorArrived();

    // PanelEngine_Painter.cpp
    void PanelRedraw();
    bool PaintNextLine(const PanelPage& page, int top);
    void PaintLine(const PanelLine& line, int row, Paint paint);
    void PanelReprintLine();
    void PaintMarkers(const PanelScreen& screen, const PanelPage& page, int top);
    void PaintWarningBox();
    PanelText ItemText(const PanelItem& item);
    int CursorRow() const { return Page().firstFieldRow() + state.lineIndex - state.windowTopRow; }
    void EndPaint(int column, int row);

    const PanelContent& content;
};

} // namespace firmware
