#include "database/Presets.h"
#include "panel/screens/Screens.h"
#include "PlatformHooks.h"

namespace caldrin {
namespace {

constexpr uint16_t kInitWarning = 35, kDatakeyWarning = 298;

bool OpenInitDatabaseMenu(PanelEngine& panel) {
    return RunTimerIsOff(panel);
}

bool ClearInitSelection(PanelEngine& panel) {
    EditArea(panel).databasePreset = kNoAction;
    return true;
}

bool OpenFlashUtilities(PanelEngine& panel) {
    return ClearInitSelection(panel) && RunTimerIsOff(panel);
}

bool OpenInitWarning(PanelEngine& panel) {
    panel.PanelCommitPending();
    panel.OpenScreen(kInitWarning);
    return true;
}

bool InitDatabasePreset(PanelEngine& panel) {
    const auto preset = DatabasePreset(EditArea(panel).databasePreset);
    if (preset == kNoAction || (preset != kFullClear && !MayChangeSettings(panel))) return false;
    LoadDatabasePreset(Of(panel), preset);
    if (preset != kFullClear && preset != kNoTables) panel.RequestTone(Tone::Stored);
    CompleteInitialization(panel);
    return false;
}

void AddInitialization(Screens& screens) {
    const Field preset = Choice(EDIT(databasePreset),
                                "NO ACTION|FULL-CLEAR|FULL-STD8|FULL-DIAMD||FULL-GATE|FULL-NYSDOT "
                                "8|FULL-NYSDOT 0|FULL-MODE 7|FULL-CALTRANS");
    screens[30] = Menu("Initialize Database", {"1.Initialize"}, {{31, ClearInitSelection}});
    screens[31] =
        Lines("Initialize Database", {PresetLine(preset.OpenToAll().After(OpenInitWarning))});
    screens[34] =
        Lines("Clear & Initial Controller", {PresetLine(preset.OpenToAll().After(OpenInitWarning))})
            .OnEntry(ClearInitSelection);
    screens[kInitWarning] =
        PresetWarning("Initialize Database", preset, InitDatabasePreset).Help(kUtilityHelp);
    screens[36] =
        PresetWarning("CAUTION:  You are about to initialize", preset, InitDatabasePreset);
}

bool ArmImageCapture(PanelEngine& panel) {
    Of(panel).work.panel.image.imageDumpArmed = 1;
    Of(panel).work.panel.image.imageDumpTriggered = 0;
    ShowImageResult(panel, 0);
    return true;
}

bool SaveControllerImage(PanelEngine& panel) {
    ShowImageResult(panel, WriteImageDump(Of(panel)));
    return true;
}

bool LoadControllerImage(PanelEngine& panel) {
    if (!RunTimerIsOff(panel)) return false;
    ShowImageResult(panel, ReadImageDump(Of(panel)));
    return true;
}

void AddTriggers(Screens& screens) {
#define TRIGGERS(member) DB(imageTriggers.member)
#define IMAGE(member) WORK(panel.image.member)
    const auto both = [](const char* label, const Field& field) {
        return Line(PanelText::Of("%-19s@           @", label), field.Times(2));
    };
    const auto word = [](Datum datum) { return Number(datum, UINT32_MAX); };
    const auto flag = [](Datum datum) { return OnOff(datum, "NO|YES").Right().Shown(); };
    const PanelLine heading = Line("           Trigger 1   Trigger 2");
    screens[216] =
        Lines("Image Dump Trigger Setup",
              {both("offset", word(TRIGGERS(triggerOffset[0]))),
               both("mask", word(TRIGGERS(triggerMask[0]))),
               both("value", word(TRIGGERS(triggerValue[0]))),
               both("func", Choice(TRIGGERS(triggerFunction[0]), "OFF|=|!=|<|<=|>|>=").Right()),
               both("result", flag(IMAGE(statusCopy[0].triggerResult[0]))),
               Line("latch:    @           write:   @",
                    {Bit(TRIGGERS(triggerFlags), 0, "NO|YES").Right(),
                     Bit(TRIGGERS(triggerFlags), 1, "NO|YES").Right()})})
            .Subtitle(heading)
            .Live();
    screens[217] = Lines("Image Dump Trigger Status",
                         {both("avalue", word(IMAGE(triggerActual[0])).Shown()),
                          both("tvalue", word(IMAGE(triggerTarget[0])).Shown()),
                          both("result", flag(IMAGE(statusCopy[1].triggerResult[0]))), Line(""),
                          Line("io    @   armed    @  trig'd   @",
                               {flag(IMAGE(statusCopy[1].ioTriggerActive)),
                                flag(IMAGE(imageDumpArmed)), flag(IMAGE(imageDumpTriggered))})})
                       .Subtitle(heading)
                       .Live();
}

void AddImages(Screens& screens) {
    screens[274] = Menu("Image Dump Utilities",
                        {"1.Arm           4.Triggers     7.Status", "2.Save Image", "3.Load Image"},
                        {275, 276, 277, 216, 0, 0, 217});
    screens[275] = Confirmation(
        "Arm Controller Image",
        {"WARNING: Arming image capture will", "overwrite the stored image."}, ArmImageCapture);
    screens[276] =
        Confirmation("Save Controller Image",
                     {"WARNING: You are about to overwrite the", "currently stored image."},
                     SaveControllerImage);
    screens[277] =
        Confirmation("Load Controller Image",
                     {"WARNING:Loading image can cause improper",
                      "operation. If you choose to load an", "image, then before operating the",
                      "intersection, clear & init database", "and cycle power."},
                     LoadControllerImage);
    AddTriggers(screens);
}

bool OpenDatakeyWarning(PanelEngine& panel) {
    panel.PanelCommitPending();
    panel.OpenScreen(kDatakeyWarning);
    return true;
}

bool TransferWithDatakey(PanelEngine& panel) {
    if (!RunTimerIsOff(panel)) return false;
    const bool done =
        panel.unit.database.DatabaseTransfer(TransferDirection(EditArea(panel).transferDirection));
    PanelPrintAt(panel.unit.display, 0, 4,
                 done ? "                Complete" : "        Error Accessing Datakey");
    return true;
}

void AddBackups(Screens& screens) {
    screens[303] = Menu("Flash Utilities", {"1.Backup Database", "2.Restore Database"}, {304, 305});
    screens[304] = Confirmation("Backup Database To Flash",
                                {"WARNING: The current backup will", "be overwritten."},
                                BackupDatabaseToFlash);
    screens[305] =
        Confirmation("Restore Database From Flash",
                     {"WARNING: The database will", "be overwritten."}, RestoreDatabaseFromFlash);
    screens[297] =
        Form("Datakey Utilities", 19,
             {{"Database",
               Choice(EDIT(transferDirection), "TO KEY|FROM KEY").After(OpenDatakeyWarning)}});
    screens[kDatakeyWarning] = Confirmation(
        "Datakey Utilities", {"WARNING: The receiving database will", "be overwritten."},
        TransferWithDatakey);
}

// The command is meant for a controller's disk: it is logged, never run.
bool RemoveSoftware(PanelEngine& panel) {
    panel.PanelCommitPending();
    if (std::exchange(EditArea(panel).typedRemovalCode, 0) == Of(panel).panelCodes.removalCode)
        std::fputs("del /f0/opexec;deldir -q /f0/BRENIX;break\n", stderr);
    return true;
}

Screen SoftwareRemoval() {
    const Composer prompt = [](PanelEngine& panel, int) {
        return PanelText::Of("Enter the Code (%d):", Of(panel).panelCodes.removalCode);
    };
    return Lines(
        "\aWARNING WARNING WARNING WARNING WARNING",
        {Line(""), Line("The software will be completely removed."),
         Line("This will take a few minutes."), Line(""),
         Line("                     @    @",
              {Text(prompt, 22), Number(EDIT(typedRemovalCode), 9999).After(RemoveSoftware)}),
         Line(""), Line("WARNING WARNING WARNING WARNING WARNING")});
}

bool ClearControllerFault(PanelEngine& panel) {
    Controller& c = Of(panel);
    MonitorState& monitor = c.work.monitor;
    PanelStub();
    ClearCabinetFaultState(c);
    monitor.alarmServiceFault = monitor.alarmCycleFail = 0;
    c.work.rings.ringStartupResult = 0; // the next start checks the rings again
    const uint16_t cycleFaultTime = c.db.monitorSettings.cycleFaultTime;
    std::ranges::fill(monitor.phaseSecondCounter,
                      cycleFaultTime ? cycleFaultTime : monitor.cycleLimit);
    panel.RequestTone(Tone::Stored);
    return false;
}

} // namespace

void AddUtilityScreens(Screens& screens) {
    screens[91] =
        Menu("Login and Utilities",
             {"1.Login     4.Init DBase 7.Clear Fault", "2.SetAccess 5.ImageUtils 8.Reserved     ",
              "3.FlashUtils             9.Remove Softwr"},
             {{92, StartLogin},
              {93, OpenAccessCodes},
              {303, OpenFlashUtilities},
              {30, OpenInitDatabaseMenu},
              274,
              0,
              204,
              0,
              77})
            .Help(kUtilityHelp);
    screens[92] = LoginScreen(WORK(panel.engine.loginEntry));
    screens[93] = AccessCodeScreen(DB(accessCodeTable));
    screens[77] = SoftwareRemoval();
    screens[204] = Notice("Clear Controller Fault", {"", "Press ENTR to Clear a Fault ..."},
                          ClearControllerFault)
                       .Help(kControllerFaultHelp);
    AddInitialization(screens);
    AddImages(screens);
    AddBackups(screens);
}

} // namespace caldrin
