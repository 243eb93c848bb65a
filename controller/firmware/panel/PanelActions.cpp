#include "panel/PanelActions.h"
#include <cstdio>

namespace firmware {
namespace {

constexpr int kLevelForAccessCodes = 9;
constexpr std::string_view kBlankRow = "                                        ";
constexpr std::string_view kFileFailure = "          Error Accessing File          ";

void ShowResult(PanelEngine& panel, std::string_view result,
                std::string_view lastRow = "               ESC-Return               ") {
    const PlacedText texts[] = {{2, 0, kBlankRow}, {3, 0, kBlankRow}, {4, 0, result},
                                {5, 0, kBlankRow}, {6, 0, kBlankRow}, {7, 0, lastRow}};
    PanelPrintTexts(panel.unit.display, texts);
}

void ShowFileAccess(PanelEngine& panel) {
    ShowResult(panel, "     Accessing File, Please Wait...     ", kBlankRow);
}

} // namespace

bool OpenRecordScreen(PanelEngine& panel, uint16_t screen) {
    PanelState& state = panel.state;
    panel.PanelCommitPending();
    std::snprintf(state.headingText, sizeof state.headingText, "%s",
                  state.itemText + std::strspn(state.itemText, " "));
    state.savedRecordIndex = state.tableIndex;
    panel.OpenScreen(screen);
    return true;
}

bool RestoreRecordIndex(PanelEngine& panel) {
    panel.state.tableIndex = panel.state.savedRecordIndex;
    return true;
}

bool CommitUnreported(PanelEngine& panel) {
    panel.PanelCommitPending();
    return true;
}

bool RunTimerIsOff(PanelEngine& panel) {
    if (!panel.RunTimerOn()) return true;
    panel.DropEntry();
    return panel.PanelWarningBox(WarningBox::RunTimerOn);
}

bool MayChangeSettings(PanelEngine& panel) {
    return panel.state.accessLevel >= kEntryLevel || panel.RefuseAccess();
}

bool StartLogin(PanelEngine& panel) {
    Clear(panel.state.loginEntry);
    return true;
}

bool CheckAccessCode(PanelEngine& panel) {
    panel.PanelCommitPending();
    PanelState& state = panel.state;
    const std::span users = panel.AccessCodes();
    const uint8_t user = state.loginEntry.user;
    // a code does not stay in the state
    const uint16_t typed = std::exchange(state.loginEntry.code, 0);
    const bool isNoCode = typed == 0 && panel.HasAccessCodes(); // but what a user without one has
    if (user < 1 || user > users.size() || users[user - 1].code != typed || isNoCode) {
        state.accessLevel = panel.HasAccessCodes() ? 0 : kLevelWithoutCodes;
        return false;
    }
    state.accessLevel = users[user - 1].level;
    state.loginUser = user;
    state.loginStatus = {.loggedIn = 1, .secondFlag = 0, .user = user};
    return true;
}

bool OpenAccessCodes(PanelEngine& panel) {
    return panel.state.accessLevel >= kLevelForAccessCodes || !panel.HasAccessCodes() ||
           panel.RefuseAccess();
}

bool BackupDatabaseToFlash(PanelEngine& panel) {
    if (!RunTimerIsOff(panel)) return false;
    ShowFileAccess(panel);
    ShowFileResult(panel, panel.unit.database.DatabaseBackupWrite() == 0);
    return true;
}

bool RestoreDatabaseFromFlash(PanelEngine& panel) {
    if (!RunTimerIsOff(panel)) return false;
    ShowFileAccess(panel);
    switch (panel.unit.database.DatabaseBackupRead()) {
    case 1: ShowResult(panel, "       Database Version Mismatch        "); break;
    case 2: ShowResult(panel, kFileFailure); break;
    default:
        ShowResult(panel, "    Database Successfully Restored      ");
        panel.NoteChange(kWholeDatabaseChanged);
    }
    return true;
}

void ShowFileResult(PanelEngine& panel, bool written) {
    ShowResult(panel, written ? "    Database Successfully Backed Up     " : kFileFailure);
}

void ShowImageResult(PanelEngine& panel, int failure) {
    ShowResult(panel, failure ? "          Error Accessing Image         "
                              : "                Complete                ");
}

void ShowLogCleared(PanelEngine& panel) {
    constexpr PlacedText kInProgress[] = {
        {2, 0, kBlankRow}, {3, 0, kBlankRow}, {3, 10, "in progress"}};
    constexpr PlacedText kDone[] = {{3, 0, kBlankRow}, {3, 10, "DONE"}};
    PanelPrintTexts(panel.unit.display, kInProgress);
    panel.RequestTone(Tone::Stored);
    PanelPrintTexts(panel.unit.display, kDone);
}

void CompleteInitialization(PanelEngine& panel) {
    constexpr PlacedText kComplete[] = {{4, 0, "        Initialization Complete        "},
                                        {5, 9, "                              "},
                                        {7, 9, "ESC-Continue            "}};
    PanelPrintTexts(panel.unit.display, kComplete);
    panel.NoteChange(kWholeDatabaseChanged);
}

} // namespace firmware
