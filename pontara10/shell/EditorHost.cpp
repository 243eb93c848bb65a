#include "EditorHost.h"
#include "ActivityLog.h"
#include "CommonExceptionsUnit.h"
#include "DrawnNetwork.h"
#include "PonBingInteractionFrm.h"
#include "PonCombinedFileUnit.h"
#include "PonMainFrm.h"
#include "Prompts.h"
#include "ReportCommands.h"
#include "TrafficImpactCommands.h"
#include <QApplication>

void EditorHost::Log(const std::string& category, const std::string& text) {
    AddToActivityLog(category, text);
}

void EditorHost::Status(const std::string& text) {
    if (text.empty())
        main.DoClearStatus();
    else
        main.DoSetStatus(text, clBlack);
}

void EditorHost::Busy(bool busy) {
    if (busy)
        QApplication::setOverrideCursor(Qt::WaitCursor);
    else
        QApplication::restoreOverrideCursor();
}

void EditorHost::Warn(const std::string& text) {
    Prompts().Message({text, mtWarning});
}

bool EditorHost::Ask(const std::string& key, const std::string& text) {
    return DontAskMessageDlg(text, mtWarning, mbOK | mbCancel, key) == mrOk;
}

INetworkHost::Compatibility EditorHost::AskCompatibility(const std::string& title,
                                                         const std::string& text) {
    const int answer = Prompts().Message({text,
                                          mtInformation,
                                          mbYes | mbNo | mbCancel,
                                          title,
                                          {"Print Reports", "Save File", "Cancel"}});
    switch (answer) {
    case mrYes: return Compatibility::PrintReports;
    case mrNo: return Compatibility::Save;
    default: return Compatibility::Cancel;
    }
}

void EditorHost::FetchMapTiles(TCNetwork& network) {
    if (!IsLoaded(network) || std::ranges::none_of(network.BingRegions, &BingRegion::used)) return;
    Status("Loading BING Images");
    TfrmBing(&main, network).DownloadAllRegions();
    Status("");
}

void EditorHost::PrintPedestrianReports() {
    PreviewPedestrianReports(main);
}

bool EditorHost::Confirm(const std::string& text) {
    return Prompts().Message({text, mtConfirmation, mbYes | mbNo}) == mrYes;
}

ITrafficImpact* EditorHost::TrafficImpact() {
    return main.TrafficImpact() ? &main.TrafficImpact()->study : nullptr;
}

void EditorHost::RequestTiaCheck() {
    if (main.TrafficImpact()) main.TrafficImpact()->RequestTiaCheck();
}

bool EditorHost::IsLoaded(const TCNetwork& network) const {
    return &network == main.FLoadedNetwork;
}

int EditorHost::CurrentNode() const {
    return main.DoGetCurrentI();
}

int EditorHost::CurrentApproach() const {
    return main.DoGetCurrentD();
}

void EditorHost::FreeViews() {
    TMVVMController::GetInstance().FreeViews();
}

void EditorHost::UpdateUI() {
    main.DoUpdateUI();
}

void EditorHost::FileOpened(const std::filesystem::path& file, bool readOnly) {
    main.InitTimeTracker(file, readOnly);
}

void EditorHost::NetworkSaved(const std::filesystem::path& file) {
    SIM_NetworkTerrain& terrain = main.FLoadedNetwork->Drawn().Terrain();
    terrain.WriteVirtualControllers(file);
    try {
        terrain.SaveMapSettings(file);
    } catch (const std::exception& error) { // the network is saved all the same
        Warn("The map settings could not be saved. " + MessageOf(error));
    }
}

bool EditorHost::ReadDataFile(TSNetwork& net, const std::filesystem::path& file, bool merge) {
    return TCombinedFile(net).ReadFile(file, merge);
}

bool EditorHost::WriteDataFile(TSNetwork& net, const std::filesystem::path& file) {
    if (!TCombinedFile(net).writeFile(file)) return false;
    main.DataFileWritten(file);
    return true;
}
