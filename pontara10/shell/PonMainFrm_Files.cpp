// Opening, saving and merging networks.
#include "ActivityLog.h"
#include "CodePageText.h"
#include "CommonExceptionsUnit.h"
#include "Folders.h"
#include "NetworkFiles.h"
#include "PonMainFrm.h"
#include "PonMapFrm.h"
#include "PonMergeOptionsFrm.h"
#include "PonScenarioFrm.h"
#include "PonTemplateOptFrm.h"
#include "PonTIAVolumes.h"
#include "Prompts.h"
#include "StoredText.h"
#include "TrafficImpactCommands.h"
#include "viewPontaraChildBase.h"

namespace fs = std::filesystem;

// True when the network may be replaced or handed on.
bool TfrmPontaraMain::AskSaveChanges(bool force) {
    DoFrameSaveData();
    if (!network.mNetworkIsChanged && !force) return true;
    if (!force) {
        network.Autosave(); // the program may be ended before the question is answered
        const int answer = Prompts().Message(
            {"The file has changed.  Save Changes?", mtConfirmation, mbYes | mbNo | mbCancel});
        if (answer != mrYes) return answer == mrNo;
    }
    return Store(IsBehindOwner());
}

bool TfrmPontaraMain::IsBehindOwner() const {
    return !network.SDWIsLocked() && network.FileIsReplaced();
}

// False when it has come to nothing.
bool TfrmPontaraMain::Store(bool underNewName) {
    trafficImpact->KeepVolumesCurrent();
    const fs::path file = network.NetworkFileName;
    if (HasExtension(file, "pon") && !IsSample(file) && !underNewName) {
        network.SaveFileEx(file, true, static_cast<TCNetwork::FileFormat>(FFileType));
        UpdateCaption(); // who had the file may have left it
    } else {
        SaveAs(false);
    }
    return !network.mNetworkIsChanged;
}

void TfrmPontaraMain::OpenNetworkDialog(bool combined, const fs::path& folder) {
    if (!AskSaveChanges(false)) return;
    FilePrompt prompt;
    prompt.caption = "Open File";
    prompt.folder = folder.empty() ? fs::path(FLastFolder) : folder;
    prompt.filters = OpenFilters();
    prompt.filter = combined ? kOpenCombined : kOpenNetwork;
    prompt.defaultExtension = "pon";
    const auto chosen = Prompts().OpenFiles(prompt);
    if (!chosen.empty()) LoadNetwork(chosen.front());
}

void TfrmPontaraMain::OpenNetworkFile(const fs::path& file) {
    if (AskSaveChanges(false)) LoadNetwork(file);
}

bool TfrmPontaraMain::FollowOwner() {
    DoFrameSaveData();
    const fs::path file = network.NetworkFileName;
    return network.mNetworkIsChanged || !IsBehindOwner() || LoadNetwork(file, true);
}

// A file that can't be opened leaves everything as it was, the selection included.
bool TfrmPontaraMain::LoadNetwork(const fs::path& file, bool readOnly) {
    auto result = TSNetwork::OpenResult::OpenedDamaged; // where showing it fails, it is the open
                                                        // one all the same
    Guarded([&] { result = network.OpenFile(file, readOnly); });
    if (result == TSNetwork::OpenResult::Refused) return false;
    FFileType = static_cast<int16_t>(TCNetwork::FileFormat::Current);
    FFrameNodeId = FFrameApproachId = 0;
    for (TChildForm* form : FChildForms)
        if (auto* sheet = dynamic_cast<IPropertySheet*>(form)) sheet->SetPropFormNodeId(0);
    if (auto* view = As<TviewPontaraChildBaseForm>(cwDXHCM6thAuto)) view->SetPropFormNodeId(0);
    FLastFolder = file.parent_path().string();
    UpdateCaption();
    backstage->hide();
    if (HasExtension(file, "csv")) ShowDataFileRead(file);
    return true;
}

void TfrmPontaraMain::ShowDataFileRead(const fs::path& file) {
    DoSetStatus(FromDisplay(file.string()) + " File Read.", clGreen);
}

void TfrmPontaraMain::DataFileWritten(const fs::path& file) {
    DoWriteRecentFiles(file.string());
    DoSetStatus(FromDisplay(file.string()) + " File Written.", clBlue);
}

void TfrmPontaraMain::NewNetwork() {
    if (!AskSaveChanges(false)) return;
    DoHideChildWindows();
    ShowEmptyNetwork();
}

void TfrmPontaraMain::ShowEmptyNetwork() {
    std::error_code ignored;
    fs::remove(TCNetwork::SideSettingsPath({}), ignored); // the former unnamed network's
    trafficImpact->study.ReadStudy(std::nullopt);
    network.ClearUpdate();
    FFileType = static_cast<int16_t>(TCNetwork::FileFormat::Current);
    UpdateCaption();
    UpdateRibbonState(); // the steps to undo went after the windows had been refreshed
}

void TfrmPontaraMain::Save() {
    DoFrameSaveData();
    Store(false);
    network.bToBackup = true;
}

void TfrmPontaraMain::SaveAs(bool combined) {
    DoFrameSaveData();
    const fs::path current = network.NetworkFileName;
    FilePrompt prompt;
    prompt.caption = "Save File As";
    prompt.folder = current.empty() ? fs::path(FLastFolder) : current.parent_path();
    if (IsSample(prompt.folder / current.filename())) prompt.folder = GetDefaultDocumentsFolder();
    prompt.filters = SaveFilters();
    prompt.filter = combined ? kSaveCombined : kSaveNetwork;
    prompt.defaultExtension = SaveTypes()[static_cast<std::size_t>(prompt.filter)].extension;
    prompt.name = current.filename();
    if (!current.empty()) prompt.name.replace_extension(prompt.defaultExtension);
    if (IsBehindOwner() && SameText(prompt.name.string(), current.filename().string()))
        prompt.name.clear();
    const auto chosen = Prompts().SaveFile(prompt);
    if (!chosen) return;

    const SaveType& type = SaveTypes()[static_cast<std::size_t>(prompt.filter)];
    const fs::path file = WithExtension(*chosen, type.extension);
    if (file != *chosen && !MayReplace({file})) return;
    SaveUnderName(file, type.format);
    if (network.CountIntersections() <= 1) TScenarioWnd(this).Show(network);
    FLastFolder = file.parent_path().string();
}

void TfrmPontaraMain::SaveUnderName(const fs::path& file, TCNetwork::FileFormat format) {
    const fs::path current = network.NetworkFileName;
    trafficImpact->KeepVolumesCurrent();
    if (file != current) network.bToBackup = true;
    if (!network.SaveFileEx(file, false, format)) return;
    FFileType = static_cast<int16_t>(format); // later saves keep to it
    network.NetworkFileName = file;
    network.SDWOpen();
    network.bToBackup = true;
    UpdateCaption();
    UpdateRibbonState();
    RenameTimeTracker(file);
}

void TfrmPontaraMain::SavePart() {
    const bool nodeAlone = FFrameNodeId > 0 && FFrameApproachId == 0;
    if (!nodeAlone && FSelectedNodeIdList.Len() == 0) {
        AddToActivityLog("Info", "To Save Part of a file, select one or more intersections first.");
        return;
    }
    DoFrameSaveData();
    FilePrompt prompt;
    prompt.caption = "Save Part of Network As";
    prompt.filters = SaveFilters();
    prompt.filters.resize(kSaveCombined); // the network files of all versions
    prompt.filter = static_cast<int>(
        std::ranges::find(SaveTypes(), static_cast<TCNetwork::FileFormat>(FFileType),
                          &SaveType::format) -
        SaveTypes().begin());
    prompt.defaultExtension = "pon";
    if (!network.NetworkFileName.empty()) {
        const fs::path part = PartFileName(network.NetworkFileName);
        prompt.folder = part.parent_path();
        prompt.name = part.filename();
    }
    const auto chosen = Prompts().SaveFile(prompt);
    if (!chosen) return;
    const fs::path file = WithExtension(*chosen, "pon");
    if (file != *chosen && !MayReplace({file})) return;
    TIntegerValuesList nodes = FSelectedNodeIdList;
    if (nodes.Len() == 0) nodes.AddIntegerValueToList(FFrameNodeId);
    network.SavePartFile(file, nodes, SaveTypes()[static_cast<std::size_t>(prompt.filter)].format);
}

void TfrmPontaraMain::MergeNetwork() {
    if (!AskSaveChanges(false)) return;
    TMergeWnd dialog(this, NetworkFile());
    dialog.MergeFile = [this](const std::string& file, sMergeOptions options) {
        network.MergeFile(file, options);
    };
    dialog.MergeDataFile = [this](const std::string& file) {
        if (!network.MergeDataFile(file)) return;
        DoWriteRecentFiles(file);
        ShowDataFileRead(file);
    };
    dialog.Show();
}

// Into every selected intersection, or into the current one.
void TfrmPontaraMain::MergeTemplate(const fs::path& file,
                                    const std::function<sMergeOptions(int node)>& optionsFor) {
    DoFrameSaveData();
    TIntegerValuesList nodes = FSelectedNodeIdList;
    if (nodes.Len() == 0) nodes.AddIntegerValueToList(FFrameNodeId);
    NetTrans oneStep(network);
    for (const int node : nodes) {
        FFrameNodeId = node;
        if (!network.MergeFile(file, optionsFor(node))) break;
    }
    oneStep.end();
    const int last = nodes[nodes.Len() - 1]; // the merge has dropped the selection
    if (last > 0) DoOpenPropertyForm(FCurrentFormType, last, 0, false, fvUseCurrent);
}

static bool HasTraffic(const TCNode& node) {
    bool any = false;
    ForEachLaneGroup(node, [&](const TCLaneGroup& group) { any |= CarriesTraffic(group); });
    return any;
}

static fs::path StoredTemplate(int number) {
    return OwnCopy(ProgramFolder() / "Template") / ("template" + std::to_string(number) + ".tf");
}

// Their own descriptions tell them apart.
void TfrmPontaraMain::DescribeStoredTemplates() {
    for (int number = 1; number <= 6; ++number) {
        TCNetwork stored;
        const fs::path file = StoredTemplate(number);
        if (!fs::exists(file) || stored.LoadFile(file) != TCNetwork::LoadResult::Loaded) continue;
        if (!stored.FileDesc.empty())
            Item("miTemplate" + std::to_string(number))->SetHint(ShownText(stored.FileDesc));
    }
}

// Traffic, and a timing made for it, are not replaced by a template's examples.
void TfrmPontaraMain::MergeStoredTemplate(int number) {
    MergeTemplate(StoredTemplate(number), [this](int node) {
        const TCNode* intersection = network.NetNode(node);
        sMergeOptions options{moByID, moLane, moTemplate};
        if (!intersection || !HasTraffic(*intersection)) options += {moVolume, moTiming};
        return options;
    });
}

void TfrmPontaraMain::AskForTemplate() {
    TTemplateOptions dialog(this);
    if (dialog.exec() != QDialog::Accepted) return;
    sMergeOptions options{moByID, moTemplate};
    if (dialog.GetIsLanes()) options += moLane;
    if (dialog.GetIsVolumes()) options += moVolume;
    if (dialog.GetIsTimings()) options += moTiming;
    MergeTemplate(dialog.GetFileName(), [options](int) { return options; });
}
