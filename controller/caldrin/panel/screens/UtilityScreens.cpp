#include "database/Presets.h"
#include "panel/screens/Screens.h"

namespace caldrin {
namespace {

constexpr int kFlashUtilities = 303, kHighestLevel = 9;

bool StartLogin(PanelEngine& panel) {
    EditArea(panel).typedCode = EditArea(panel).loginUser = 0;
    return true;
}

bool CheckAccessCode(PanelEngine& panel) {
    panel.PanelCommitPending();
    Controller& c = Of(panel);
    const uint8_t user = EditArea(panel).loginUser;
    const uint16_t typed = std::exchange(EditArea(panel).typedCode, 0);
    const bool matches = user && c.db.accessCodeTable[user - 1].code == typed;
    panel.state.accessLevel = matches ? c.db.accessCodeTable[user - 1].level : AnyAccessCode(c.db) ? 0 : kLevelWithoutCodes;
    if (matches) c.work.panel.loginUser = user, c.work.panel.loggedIn = 1;
    return matches;
}

bool OpenAccessCodes(PanelEngine& panel) {
    return panel.state.accessLevel >= kHighestLevel || !AnyAccessCode(Of(panel).db) || panel.RefuseAccess();
}

bool ShowResult(PanelEngine& panel, std::string_view text,
                std::string_view lastRow = "               ESC-Return               ") {
    for (int row = 2; row < PanelDisplay::kRows; ++row) panel.PanelPrintAt(0, row, PanelText::Of("%40s", ""));
    panel.PanelPrintAt(0, 4, text);
    panel.PanelPrintAt(0, 7, lastRow);
    return true;
}

bool InitDatabasePreset(PanelEngine& panel) {
    const auto preset = DatabasePreset(EditArea(panel).databasePreset);
    if (preset == kNoAction) return false;
    if (preset != kFullClear && panel.state.accessLevel < kEntryLevel) return panel.RefuseAccess();
    LoadDatabasePreset(Of(panel), preset);
    Of(panel).database.DatabaseNoteChange(kWholeDatabaseChanged);
    Of(panel).work.plan.planReloadCountdown = 5;
    panel.RequestTone(Tone::Stored);
    return !ShowResult(panel, "        Initialization Complete        ", "ESC-Continue");
}

bool ShowImageResult(PanelEngine& panel, int failure) {
    return ShowResult(panel, failure ? "          Error Accessing Image         " : "                Complete                ");
}

bool ArmImageCapture(PanelEngine& panel) {
    Of(panel).work.panel.image.imageDumpArmed = 1;
    Of(panel).work.panel.image.imageDumpTriggered = 0;
    return ShowImageResult(panel, 0);
}
bool SaveControllerImage(PanelEngine& panel) {
    return ShowImageResult(panel, WriteImageDump(Of(panel)));
}
bool LoadControllerImage(PanelEngine& panel) {
    return RunTimerIsOff(panel) && ShowImageResult(panel, ReadImageDump(Of(panel)));
}

constexpr const char* kFileFailure = "          Error Accessing File          ";
bool BackupDatabaseToFlash(PanelEngine& panel) {
    return RunTimerIsOff(panel) &&
           ShowResult(panel,
                      Of(panel).database.DatabaseBackupWrite() ? kFileFailure : "    Database Successfully Backed Up     ");
}
bool RestoreDatabaseFromFlash(PanelEngine& panel) {
    constexpr const char* kResults[] = {"    Database Successfully Restored      ", "       Database Version Mismatch        ",
                                        kFileFailure};
    return RunTimerIsOff(panel) && ShowResult(panel, kResults[Of(panel).database.DatabaseBackupRead()]);
}

int RemovalCode() {
    static const int removalCode = std::atoi(ControllerSettings().ReadString("Panel", "RemovalCode", "6483").c_str());
    return removalCode;
}

bool RemoveSoftware(PanelEngine& panel) { // the command is meant for a controller's disk: it is logged, never run
    panel.PanelCommitPending();
    if (EditArea(panel).typedCode == RemovalCode()) std::fputs("del /f0/opexec;deldir -q /f0/BRENIX;break\n", stderr);
    return true;
}

bool ClearControllerFault(PanelEngine& panel) {
    MonitorState& monitor = Of(panel).work.monitor;
    monitor.phaseFault = monitor.phaseFaultPrev = monitor.preemptFault = monitor.cycleFailFlag = monitor.alarmServiceFault =
        monitor.alarmCycleFail = 0;
    ClearCabinetFaultState(Of(panel));
    std::ranges::fill(monitor.phaseSecondCounter,
                      std::max<uint16_t>(Of(panel).db.monitorSettings.cycleFaultTime, monitor.cycleLimit));
    panel.RequestTone(Tone::Stored);
    return false;
}

template <uint8_t LogState::*kRequest, uint8_t kValue> bool ClearLog(PanelEngine& panel) {
    Of(panel).work.log.*kRequest = kValue;
    for (int row : {2, 3}) panel.PanelPrintAt(0, row, PanelText::Of("%-40s", row == 3 ? "          DONE" : ""));
    panel.RequestTone(Tone::Stored);
    return false;
}

PanelScreen Confirmation(const char* title, const char* first, const char* second, Routine action) {
    return Notice(title, {"", first, second, "", "", "", "ENT-Continue  ESC-Return"}, action);
}

void AddImageScreens(Screens& screens) {
    screens[274] = Menu("Image Dump Utilities", {"1.Arm           4.Triggers     7.Status", "2.Save Image", "3.Load Image"},
                        {275, 276, 277, 216, 0, 0, 217});
    screens[275] = Confirmation("Arm Controller Image", "WARNING: Arming image capture will", "overwrite the stored image.",
                                ArmImageCapture);
    screens[276] = Confirmation("Save Controller Image", "WARNING: You are about to overwrite the", "currently stored image.",
                                SaveControllerImage);
    screens[277] = Notice("Load Controller Image",
                          {"", "WARNING:Loading image can cause improper", "operation. If you choose to load an",
                           "image, then before operating the", "intersection, clear & init database", "and cycle power.",
                           "ENT-Continue  ESC-Return"},
                          LoadControllerImage);
    const auto word = [](Datum datum) { return Number(datum, UINT32_MAX); };
    screens[216] = Form("Image Dump Trigger Setup", 10,
                        {{"offset", word(DB(imageTriggers.triggerOffset[0])), 2, 4},
                         {"mask", word(DB(imageTriggers.triggerMask[0])), 2, 4},
                         {"value", word(DB(imageTriggers.triggerValue[0])), 2, 4},
                         {"func", Choice(DB(imageTriggers.triggerFunction[0]), "OFF       |=|!=|<|<=|>|>="), 2},
                         {"latch:", Bit(DB(imageTriggers.triggerFlags), 0, "NO|YES")},
                         {"write:", Bit(DB(imageTriggers.triggerFlags), 1, "NO|YES")}});
    const auto flag = [](Datum datum) { return OnOff(datum, "NO        |YES").Shown(); };
    screens[217] = Live(Form("Image Dump Trigger Status", 10,
                             {{"armed", flag(WORK(panel.image.imageDumpArmed))},
                              {"trig'd", flag(WORK(panel.image.imageDumpTriggered))},
                              {"io", flag(WORK(panel.image.ioTriggerActive))},
                              {"result", flag(WORK(panel.image.triggerResult[0])), 2},
                              {"avalue", word(WORK(panel.image.triggerActual[0])).Shown(), 2, 4},
                              {"tvalue", word(WORK(panel.image.triggerTarget[0])).Shown(), 2, 4}}));
}

} // namespace

void AddUtilityScreens(Screens& screens) {
    screens[91] = Menu(
        "Login and Utilities",
        {"1.Login     4.Init DBase 7.Clear Fault", "2.SetAccess 5.ImageUtils 8.Reserved     ",
         "3.FlashUtils             9.Remove Softwr"},
        {{92, StartLogin}, {93, OpenAccessCodes}, {kFlashUtilities, RunTimerIsOff}, {30, RunTimerIsOff}, 274, 0, 204, 0, 77});
    screens[92] = Form("", 15,
                       {{"Enter User #:", Number(EDIT(loginUser), 64, 1).OpenToAll()},
                        {"Access Code:", Number(EDIT(typedCode), 9999).As(Style::Masked).OpenToAll().After(CheckAccessCode)}});
    screens[93] = Down("Access   .#..Code..Level", {64, sizeof(AccessCodeRecord), 1, 10},
                       {{16, Number(DB(accessCodeTable[0].code), 9999).As(Style::Masked)},
                        {23, Choice(DB(accessCodeTable[0].level), "NONE|||ENTRY||DIAG||SW LD||SECUR")}});
    screens[93].pages[0].lines[0].labels.push_back({0, "Codes"});

    const Field preset =
        Choice(EDIT(databasePreset),
               "NO ACTION|FULL-CLEAR|FULL-STD8|FULL-DIAMD||FULL-GATE|FULL-NYSDOT 8|FULL-NYSDOT 0|FULL-MODE 7|FULL-CALTRANS");
    const Routine ClearInitSelection = [](PanelEngine& panel) { return EditArea(panel).databasePreset = kNoAction, true; };
    const Routine OpenInitWarning = [](PanelEngine& panel) { return panel.PanelCommitPending(), panel.OpenScreen(35), true; };
    screens[30] = Menu("Initialize Database", {"1.Initialize"}, {{31, ClearInitSelection}});
    screens[31] = Form("Initialize Database", 12, {{"Selection:", preset.OpenToAll().After(OpenInitWarning)}});
    screens[35] = Confirmation("Initialize Database", "WARNING: You are about to overwrite the", "current database settings.",
                               InitDatabasePreset);
    screens[35].pages[0].lines[0] = Line("Selection:", {{24, preset.Shown()}});

    screens[kFlashUtilities] = Menu("Flash Utilities", {"1.Backup Database", "2.Restore Database"}, {304, 305});
    screens[304] =
        Confirmation("Backup Database To Flash", "WARNING: The current backup will", "be overwritten.", BackupDatabaseToFlash);
    screens[305] =
        Confirmation("Restore Database From Flash", "WARNING: The database will", "be overwritten.", RestoreDatabaseFromFlash);
    screens[77] =
        Lines("\aWARNING WARNING WARNING WARNING WARNING",
              {Line(""), Line("The software will be completely removed."), Line("This will take a few minutes."), Line(""),
               Line(PanelText::Of("Enter the Code (%d):", RemovalCode()).chars,
                    {{26, Number(EDIT(typedCode), 9999).After(RemoveSoftware)}}),
               Line(""), Line("WARNING WARNING WARNING WARNING WARNING")});
    screens[204] = Notice("Clear Controller Fault", {"", "Press ENTR to Clear a Fault ..."}, ClearControllerFault);
    AddImageScreens(screens);

    screens[67] = Menu("   Events    |   Alarms    |  Evts/Alrms",
                       {"1.Enable     |4.Enable     |7.Enables", "2.Show Buffr |5.Show Buffr |8.Status",
                        "3.Clear Buffr|6.Clear Buffr|9.Show Dets"},
                       {95, 163, 194, 68, 157, 195, 257, 97, 160});
    const auto question = {"", "press Enter to begin...", "press ESC to go back..."};
    screens[194] = Notice("CAUTION: This function clears all Events", question, ClearLog<&LogState::clearAllRequest, 40>);
    screens[195] = Notice("CAUTION:  This function clears all Alarms", question, ClearLog<&LogState::clearBufferRequest, 20>);
    screens[184] =
        Notice("CAUTION: This clears Master alarms and", {"events.  Press Enter to begin...", "press ESC to go back..."},
               ClearLog<&LogState::alarmLogClearRequest, 15>);
}

} // namespace caldrin
