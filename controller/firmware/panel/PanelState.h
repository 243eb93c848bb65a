#pragma once
#include "panel/FieldCodec.h"

namespace firmware {

// Digits, 'A' to 'F', '*', '+' and '-' are their characters.
enum PanelKey : uint8_t {
    kKeyUp = 1,
    kKeyDown,
    kKeyRight,
    kKeyLeft,
    kKeyEscape,
    kKeyTerminalOn = 9, // the controller's aux switch
    kKeyTerminalOff,
    kKeyHelp = 12,
    kKeyEnter,
    kKeyPrefix = 'F',
};
enum class PanelMode : uint8_t { Idle, StartScreen, Menus, Leaving, Summary = 6 };
enum class ViewMode : uint8_t { Fields, Help, Warning = 3 };
// Of two requests the later in this list is served. What is being typed is shown by all that print
// its field.
enum class Paint : uint8_t { Nothing, Refresh, Field, Screen };
enum class Tone : uint8_t { KeyTaken = 2, Stored = 10, Refused = 60 };
enum class WarningBox : uint8_t {
    NotSaved,
    CodeRequired,
    RunTimerOn,
    YellowTooShort,
    LevelTooLow,
    LoginNotRecorded,
    PortShared
};
constexpr int kLevelWithoutCodes = 12; // above every level that a user can hold

struct LoginEntry {
    uint8_t user, spare;
    Le16 code;
};
struct LoginStatus {
    uint8_t loggedIn, secondFlag, user;
};

// Where the operator is, and what has been typed.
struct PanelState {
    PanelMode panelMode;
    ViewMode viewMode;
    WarningBox messageNumber;
    Paint paintRequest;
    uint8_t paintPhase; // the next row to paint; 0: no paint is in progress
    uint8_t panelKey, prefixActive, terminalFlag, hostKeyUnserved;
    uint8_t softKeyHandler[4]; // from 1, in the content's list; 0: none
    uint8_t callsMode, callsPhase;

    int32_t accessLevel;
    LoginEntry loginEntry;
    uint8_t loginUser;
    LoginStatus loginStatus;

    uint16_t screenNumber, screenStack[7];
    uint8_t screenStackDepth, tableIndex, savedRecordIndex;
    uint8_t page, itemIndex;
    uint16_t lineIndex, windowTopRow; // of the page's scrolling lines, from 0
    uint16_t rowNumber;               // for routines: the line being drawn or stored, from 1
    uint8_t helpPage, helpTopRow;

    uint8_t entryPending, digitCount, entryDigits[10];
    PendingValue pending;
    Place pendingTarget;
    // of the entry stored last; what titles show of their record
    char itemText[12], headingText[12];
};

} // namespace firmware
