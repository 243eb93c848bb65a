#pragma once
#include "EmulatedUnit.h"
#include "panel/PanelState.h"

namespace firmware {

// The keypad, the cursor and the painter of a unit's front panel. It holds no state of its own: a unit derives from it,
// answers the hooks, and makes one for each run of its panel task.
class PanelEngine {
public:
    PanelEngine(EmulatedUnit& unit, PanelState& state, const PanelContent& content)
        : unit(unit), state(state), content(content) {}
    virtual ~PanelEngine() = default;

    void Run(); // one key or one step of a paint

    // For the routines of screens and items.
    void OpenScreen(uint16_t number); // ESC returns to the present one
    void PanelMenuReset();
    void PanelCommitPending(); // writes the accepted entry now; the engine then neither writes nor reports it
    void DropEntry() { state.entryPending = state.digitCount = state.pending.pendingLength = 0; }
    bool PanelWarningBox(WarningBox box); // these two answer false, as a refusing routine does
    bool RefuseAccess() { return PanelWarningBox(state.accessLevel ? WarningBox::LevelTooLow : WarningBox::CodeRequired); }
    void RequestPaint(Paint paint);
    void RequestTone(Tone tone);
    void PanelPrintAt(int column, int row, std::string_view text);
    const PanelItem* CurrentItem() const; // null on a screen that only shows
    PanelText ItemText(const PanelItem& item);

    EmulatedUnit& unit;
    PanelState& state;

protected:
    virtual uint16_t FirstMenu() const = 0;
    virtual bool HasAccessCodes() const = 0;
    virtual uint8_t TimeoutMinutes() const = 0; // 255: never
    virtual bool BeepOff() const { return false; }
    virtual void BacklightKey() { PanelControl(unit.display, kBacklightOn); } // C after the prefix
    virtual void SoftKey(uint8_t /*number*/) {}
    virtual void Stored() {}                                // the engine has written a value
    virtual void PlaceCall(int /*phase*/, bool /*call*/) {} // phase-call entry
    virtual void ClearCalls() {}
    virtual void MenusLeft() {} // the access level is still the operator's

private:
    // PanelEngine_Keys.cpp
    uint8_t PanelReadKey();
    void PanelKeyTask(uint8_t key);
    void PrefixedKey(uint8_t key);
    void FieldKey(uint8_t key);
    void HelpKey(uint8_t key);
    void DigitKey(uint8_t digit);
    void EscapeKey();
    void PhaseCallEntry(bool call);
    void LeaveCallsMode();
    void PanelLeaveMenus();
    void ShowView(ViewMode view);
    void ShowHelp(uint8_t page);

    // PanelEngine.cpp
    const PanelScreen& Screen() const { return content.screens[state.screenNumber]; }
    const PanelPage& Page() const { return Screen().pages[state.page]; }
    static int WindowRows(const PanelPage& page) { return PanelDisplay::kRows - int(page.heading.size()); }
    Place PlaceOf(const PanelItem& item) const { return item.at + state.tableIndex * item.recordStride; }
    ConstBytes Typed() const { return {state.entryDigits, state.digitCount}; }
    void ShowScreen(uint16_t number);
    void PanelSelectItem(const PanelItem& item);
    void PanelGoBack();
    bool PanelStoreEntry();
    void MoveAlongLine(int step);
    void MoveLines(int count);
    void MovePage(int direction);
    bool EnterLine(int line, int nearColumn);

    // PanelEngine_Painter.cpp
    void PanelRedraw();
    void PaintLine(const PanelLine& line, int row);
    void PaintWarningBox();
    void EndPaint(int column, int row);

    const PanelContent& content;
};

} // namespace firmware
