#include "EditorHost.h"
#include "ActivityLog.h"
#include "PonCombinedFileUnit.h"
#include "PonLinkUnit.h"
#include "PonMainFrm.h"
#include "PonMapFrm.h"
#include "PonNodestUnit.h"
#include "Prompts.h"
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

bool EditorHost::Confirm(const std::string& text) {
    return Prompts().Message({text, mtConfirmation, mbYes | mbNo}) == mrYes;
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

void EditorHost::UpdateUI() {
    main.DoUpdateUI();
}

void EditorHost::FileOpened(const std::filesystem::path& file, bool readOnly) {
    main.InitTimeTracker(file, readOnly);
}

int EditorHost::DrawnLinkLength(int node, int approach) const {
    const TNode* drawn = MapWnd ? MapWnd->gNetworkTerrain.DrawnNode(node) : nullptr;
    const TLink* link = drawn ? drawn->GetLink(approach) : nullptr;
    return link ? link->mLinkLength : -1;
}

std::optional<DrawnCrossing> EditorHost::MeasureCrossing(int node, int approach) const {
    return MapWnd ? MapWnd->gNetworkTerrain.MeasureCrossing(node, approach) : std::nullopt;
}

void EditorHost::NetworkSaved(const std::filesystem::path& file) {
    if (!MapWnd) return;
    MapWnd->gNetworkTerrain.SaveMapSettings(file);
    MapWnd->gNetworkTerrain.WriteVirtualControllers(file);
}

void EditorHost::NodeReplaced(int node) {
    if (MapWnd) MapWnd->gNetworkTerrain.UpdateReferences(node);
}

void EditorHost::ConvertDrawnUnits(double lengthFactor) {
    if (MapWnd) MapWnd->gNetworkTerrain.settings.ConvertUnits(lengthFactor);
}

bool EditorHost::ReadDataFile(TSNetwork& net, const std::filesystem::path& file, bool merge) {
    return TCombinedFile(net).ReadFile(file, merge);
}

bool EditorHost::WriteDataFile(TSNetwork& net, const std::filesystem::path& file) {
    if (!TCombinedFile(net).writeFile(file)) return false;
    main.DataFileWritten(file);
    return true;
}
