#include "database/Presets.h"
#include "panel/Screens.h"
#include "tables/TableFiles.h"

namespace feyland {
namespace {

constexpr int kSecurityLevel = 9, kUsers = std::extent_v<decltype(StationDatabase::accessCodeTable)>;
constexpr const char *kWritten = "    Database Successfully Backed Up     ",
                     *kRestored = "    Database Successfully Restored      ";
constexpr const char* kFileFailure = "          Error Accessing File          ";

bool StartLogin(PanelEngine& panel) {
    Of(panel).work.panel.typedCode = Of(panel).work.panel.loginUser = 0;
    return true;
}

bool KeepUnsaved(PanelEngine& panel) { // what is no setting changes no database
    panel.PanelCommitPending();
    return true;
}

bool CheckAccessCode(PanelEngine& panel) {
    panel.PanelCommitPending();
    Station& s = Of(panel);
    const uint8_t user = s.work.panel.loginUser;
    const uint16_t typed = std::exchange(s.work.panel.typedCode, 0);
    const bool matches = user && s.db.accessCodeTable[user - 1].code == typed;
    panel.state.accessLevel = !AnyAccessCode(s.db) ? kLevelWithoutCodes : matches ? s.db.accessCodeTable[user - 1].level : 0;
    return matches;
}

bool OpenAccessCodes(PanelEngine& panel) {
    return panel.state.accessLevel >= kSecurityLevel || !AnyAccessCode(Of(panel).db) || panel.RefuseAccess();
}

bool MayChangeDatabase(PanelEngine& panel) {
    return panel.state.accessLevel >= kEntryLevel || panel.RefuseAccess();
}

bool ShowResult(PanelEngine& panel, std::string_view text) {
    for (int row = 1; row < PanelDisplay::kRows; ++row) panel.PanelPrintAt(0, row, PanelText::Of("%40s", ""));
    panel.PanelPrintAt(0, 4, text);
    panel.PanelPrintAt(0, 7, "               ESC-Return               ");
    return true;
}

template <bool (*kExport)(Station&)> bool Export(PanelEngine& panel) {
    return ShowResult(panel, kExport(Of(panel)) ? kWritten : kFileFailure);
}
template <bool (*kImport)(Station&)> bool Import(PanelEngine& panel) {
    return MayChangeDatabase(panel) && ShowResult(panel, kImport(Of(panel)) ? kWritten : kFileFailure);
}

bool BackupDatabase(PanelEngine& panel) {
    return MayChangeDatabase(panel) && ShowResult(panel, Of(panel).database.DatabaseBackupWrite() ? kFileFailure : kWritten);
}
bool RestoreDatabase(PanelEngine& panel) {
    constexpr const char* kResults[] = {kRestored, "       Database Version Mismatch        ", kFileFailure};
    return MayChangeDatabase(panel) && ShowResult(panel, kResults[Of(panel).database.DatabaseBackupRead()]);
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

// The actions write their result on rows 4 and 5, and the last from column 9.
PanelScreen Confirmation(const char* title, const char* first, const char* second, Routine action) {
    return Notice(title, {"", "", "", first, second, "", "         ENT-Continue  ESC-Return"}, action);
}

void AddAccessScreens(Screens& screens) {
    screens[kLogin] =
        Form("Login", 15,
             {{"Enter User #:", Number(WORK(panel.loginUser), kUsers, 1).OpenToAll().After(KeepUnsaved)},
              {"Access Code:", Number(WORK(panel.typedCode), 9999).As(Style::Masked).OpenToAll().After(CheckAccessCode)}});
    screens[kAccessCodes] = Listing("Access Codes", "User  Code  Level", {kUsers, sizeof(AccessCodeRecord)},
                                    {Number(DB(accessCodeTable[0].code), 9999).As(Style::Masked),
                                     Choice(DB(accessCodeTable[0].level), "NONE|||ENTRY||DIAG||SW LD||SECUR")});
}

void AddDatabaseScreens(Screens& screens) {
    const Field preset = FieldOf(LoadDatabaseTable(), "database");
    screens[kPresetSelection] = Form("Initialize Database", 12, {{"Selection:", preset.OpenToAll().After(OpenInitWarning)}});
    screens[kPresetWarning] = Confirmation("Initialize Database", "WARNING: You are about to overwrite the",
                                           "         current database settings.", StationInitDatabase);
    screens[kPresetWarning].pages[0].lines[0] = Line("Selection:", {{24, preset.Shown()}});
    screens[kBackupWarning] =
        Confirmation("Backup Database", "WARNING: The current backup will be", "         overwritten.", BackupDatabase);
    screens[kRestoreWarning] =
        Confirmation("Restore Database", "WARNING: The database will be", "         overwritten.", RestoreDatabase);

    constexpr const char *kFirstLine = "1.Unit Data 4.Control    7.Aux Table",
                         *kSecondLine = "2.Int/Sect  5.TimeBase   8.Signature Tab";
    const Target exportSections{0, Export<ExportSectionFiles>}, importSections{0, Import<ImportSectionFiles>};
    screens[kExportMenu] =
        Menu("Export Data", {kFirstLine, kSecondLine, "3.Messages  6.COS Table  9.Export All"},
             {0, exportSections, 0, {0, Export<ExportControlFiles>}, 0, {0, Export<ExportLevelFiles>}, 0, 0, exportSections});
    screens[kImportMenu] = Menu("Import Data", {kFirstLine, kSecondLine, "3.Messages  6.COS Table  9.Import All"},
                                {0, importSections, 0, {0, Import<ImportControlFiles>}, 0, 0, 0, 0, importSections});
}

} // namespace

void AddUtilityScreens(Screens& screens) {
    screens[kUtilityMenu] =
        Menu("Login and Utilities",
             {"1.Login      4.Init DBase  7.Export Data", "2.SetAccess  5.Backup      8.Import Data", "3.Unit Parms 6.Restore"},
             {{kLogin, StartLogin},
              {kAccessCodes, OpenAccessCodes},
              kUnitParms,
              {kPresetSelection, ClearInitSelection},
              kBackupWarning,
              kRestoreWarning,
              kExportMenu,
              kImportMenu});
    screens[kUnitParms] = Form("Unit Parms", 21,
                               {{"Main Menu", Choice(DB(operatingMode), "MASTER|ADAPTIVE")},
                                {"Panel Timeout(min)", Number(DB(panelTimeOut))},
                                {"Hold Time(s)", Number(DB(holdTime), 65535)},
                                {"Clock Saving", OnOff(DB(clockSaving))}});
    AddAccessScreens(screens);
    AddDatabaseScreens(screens);
}

} // namespace feyland
