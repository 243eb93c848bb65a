#pragma once
#include "panel/PanelEngine.h"

// The routines that the panels of all units have in common. One that answers false refuses.
namespace firmware {

// After a record's number was typed into the table index: opens the screen of that record, with the
// number as its heading.
bool OpenRecordScreen(PanelEngine& panel, uint16_t screen);
bool RestoreRecordIndex(PanelEngine& panel); // on entering a record's menu, as when returning to it

// after storing what is no setting: the database is not saved for it
bool CommitUnreported(PanelEngine& panel);
bool RunTimerIsOff(PanelEngine& panel);     // else the entry is dropped and the warning shown
bool MayChangeSettings(PanelEngine& panel); // else the warning is shown

bool StartLogin(PanelEngine& panel);
bool CheckAccessCode(PanelEngine& panel);
bool OpenAccessCodes(PanelEngine& panel);

bool BackupDatabaseToFlash(PanelEngine& panel);
bool RestoreDatabaseFromFlash(PanelEngine& panel);

// Results, printed over the screen.
void ShowFileResult(PanelEngine& panel, bool written);
void ShowImageResult(PanelEngine& panel, int failure);
void ShowLogCleared(PanelEngine& panel);
void CompleteInitialization(PanelEngine& panel); // and has the whole database saved

} // namespace firmware
