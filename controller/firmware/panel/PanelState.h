#pragma once
#include "panel/FieldCodec.h"

namespace firmware {

enum PanelKey : uint8_t {
    kKeyUp = 1,
    kKeyDown,
    kKeyRight,
    kKeyLeft,
    kKeyEscape,
    kKeyTerminalOn = 9,
    kKeyTerminalOff,
    kKeyHelp = 12,
    kKeyEnter,
};
enum class PanelMode : uint8_t { Idle, StartScreen, Menus, Leaving, Summary = 6 };
enum class ViewMode : uint8_t { Fields, Help, Warning = 3 };
enum class Paint : uint8_t { Nothing, Refresh, Values, Screen }; // each includes those before it
enum class Tone : uint8_t { KeyTaken = 2, Stored = 10, Refused = 60 };
enum class WarningBox : uint8_t { NotSaved, CodeRequired, RunTimerOn, YellowTooShort, LevelTooLow, LoginNotRecorded, PortShared };
constexpr int kEntryLevel = 3, kLevelWithoutCodes = 12;

// Where the operator is, and what has been typed.
struct PanelState {
    PanelMode panelMode;
    ViewMode viewMode;
    WarningBox messageNumber;
    Paint paintRequest;
    uint8_t paintPhase; // the next row to paint; 0: no paint is in progress
    uint8_t panelKey, prefixActive, terminalFlag, hostKeyUnserved;
    uint8_t softKeys[4]; // the unit's numbers for them; 0: none
    uint8_t callsMode, callsPhase;
    int32_t accessLevel;

    uint16_t screenNumber, screenStack[7];
    uint8_t screenStackDepth, tableIndex, savedRecordIndex;
    uint8_t page, lineIndex, itemIndex, windowTop, helpPage, helpTop;

    uint8_t entryPending, digitCount, entryDigits[10];
    PendingValue pending;
    Place pendingTarget;
    char headingText[8];
};

} // namespace firmware
