#include "database/Presets.h"
#include "panel/Screens.h"
#include "tables/TableFiles.h"

namespace feyland {
namespace {

// The menu of files gives way to the result.
bool ShowTransfer(PanelEngine& panel, bool done) {
    PanelPrintAt(panel.unit.display, 0, 1, PanelText::Of("%40s", ""));
    ShowFileResult(panel, done);
    return true;
}

template <bool (*kExport)(Station&)> bool Export(PanelEngine& panel) {
    return ShowTransfer(panel, kExport(Of(panel)));
}
template <bool (*kImport)(Station&)> bool Import(PanelEngine& panel) {
    return MayChangeSettings(panel) && ShowTransfer(panel, kImport(Of(panel)));
}

bool BackupDatabase(PanelEngine& panel) {
    return MayChangeSettings(panel) && BackupDatabaseToFlash(panel);
}
bool RestoreDatabase(PanelEngine& panel) {
    return MayChangeSettings(panel) && RestoreDatabaseFromFlash(panel);
}

bool ClearInitSelection(PanelEngine& panel) {
    Of(panel).work.panel.databasePreset = kNoAction;
    return true;
}
bool OpenInitWarning(PanelEngine& panel) {
    panel.PanelCommitPending();
    panel.OpenScreen(kPresetWarning);
    return true;
}

void AddDatabaseScreens(Screens& screens) {
    const Field preset = FieldOf(LoadDatabaseTable(), "database");
    screens[kPresetSelection] =
        Lines("Initialize Database", {PresetLine(preset.OpenToAll().After(OpenInitWarning))});
    screens[kPresetWarning] = PresetWarning("Initialize Database", preset, StationInitDatabase);
    screens[kBackupWarning] = Confirmation(
        "Backup Database", {"WARNING: The current backup will", "be overwritten."}, BackupDatabase);
    screens[kRestoreWarning] = Confirmation(
        "Restore Database", {"WARNING: The database will", "be overwritten."}, RestoreDatabase);

    constexpr const char *kFirstLine = "1.Unit Data 4.Control    7.Aux Table",
                         *kSecondLine = "2.Int/Sect  5.TimeBase   8.Signature Tab";
    const Target exportSections{0, Export<ExportSectionFiles>},
        importSections{0, Import<ImportSectionFiles>};
    screens[kExportMenu] =
        Menu("Export Data", {kFirstLine, kSecondLine, "3.Messages  6.COS Table  9.Export All"},
             {0,
              exportSections,
              0,
              {0, Export<ExportControlFiles>},
              0,
              {0, Export<ExportLevelFiles>},
              0,
              0,
              exportSections});
    screens[kImportMenu] =
        Menu("Import Data", {kFirstLine, kSecondLine, "3.Messages  6.COS Table  9.Import All"},
             {0, importSections, 0, {0, Import<ImportControlFiles>}, 0, 0, 0, 0, importSections});
}

} // namespace

void AddUtilityScreens(Screens& screens) {
    screens[kUtilityMenu] =
        Menu("Login and Utilities",
             {"1.Login      4.Init DBase  7.Export Data",
              "2.SetAccess  5.Backup      8.Import Data", "3.Unit Parms 6.Restore"},
             {{kLogin, StartLogin},
              {kAccessCodes, OpenAccessCodes},
              kUnitParms,
              {kPresetSelection, ClearInitSelection},
              kBackupWarning,
              kRestoreWarning,
              kExportMenu,
              kImportMenu});
    screens[kUnitParms] = Form("Unit Parms", 30,
                               {{"Main Menu", Choice(DB(operatingMode), "MASTER|ADAPTIVE")},
                                {"Panel Timeout(min)", Number(DB(panelTimeOut))},
                                {"Hold Time(s)", Number(DB(holdTime), 65535)},
                                {"Clock Saving", OnOff(DB(clockSaving))}});
    screens[kLogin] = LoginScreen(WORK(panel.engine.loginEntry));
    screens[kAccessCodes] = AccessCodeScreen(DB(accessCodeTable));
    AddDatabaseScreens(screens);
}

} // namespace feyland
