#include "CommonExceptionsUnit.h"
#include "Folders.h"
#include "InfoBoxList.h"
#include "MapPainting.h"
#include "Prompts.h"
#include "RecentFiles.h"
#include "SimErrchkUnit.h"
#include "SimMainFrm.h"
#include "SimSettings.h"
#include "SimVehTypesUnit.h"
#include <QScopeGuard>

namespace quillon {

namespace fs = std::filesystem;

static std::string TitleFor(const std::string& file) {
    return file.empty() ? kSimulationTitle : kSimulationTitle + (" - " + file);
}

// From the load until the simulation stands again, the drawn nodes refer to stored ones that are
// gone: nothing may paint them or let them work, not even behind a question.
void TQL7FrameWnd::OpenNetworkFile(const fs::path& file, Update update) {
    if (IsOpenElsewhere(file)) {
        Prompts().Message({"File is already in use, please choose another file to open."});
        return OpenBtnClick();
    }
    const Hold hold(*this);
    if (!IsOpen(file)) reportsAwaitUser = false;
    scheduler.StopScheduler();
    const bool quick = update != Update::Rebuild && CanGoOnWith(file);
    const SIM_FileMode history = update == Update::ToRecord ? SIM_WRITE_FILE : SIM_READ_FILE;
    scheduler.mFileIsReady = false;
    bDisablePaint = true;
    ListBox1->setUpdatesEnabled(false);
    const auto finish = qScopeGuard([this] {
        if (!scheduler.mFileIsReady) Guarded([this] { DropNetwork(); });
        ListBox1->setUpdatesEnabled(true);
        UpdateCommands();
        bDisablePaint = false;
        Guarded([this] { RedrawBackground(); });
        ComeToFront(); // a question may have brought the editor there
    });
    if (!quick) ListBox1->CloseAll();
    map.Clear();
    scheduler.clearSeedReason();

    mFileStamp = FileStamp(file);
    if (file.empty() || mQuillonFrameNet.LoadSNetworkFile(file) == 0) return;
    scheduler.gVehicleTypes->SetupConsts();
    UpdateFrameCaption();
    {
        TQuillonErrorCheck check(
            *this, "Quillon: Errors and Warnings", Sorting::Disabled,
            "To sort and review errors, use \"Coding Error Check\" among the options");
        if (!(quick ? UpdateSimulation(check) : BuildSimulation(check, history))) return;
    }
    map.RenewStreets();
    FillRunCombo();
    RestoreView(update);
    scheduler.mFileIsReady = true;
    if (!scheduler.mHistoryManager.mHistoryManagerState.Has(HIST_STATE_SEEDED)) return;
    scheduler.PaintDynamic(100);
    scheduler.SetInitialPlayTicks();
}

// Two windows would write one history.
bool TQL7FrameWnd::IsOpenElsewhere(const fs::path& file) const {
    return !file.empty() && file != mQuillonFrameNet.NetworkFileName &&
           FindWindowByTitle(TitleFor(file.string()), Displays::All);
}

bool TQL7FrameWnd::IsOpen(const fs::path& file) const {
    return scheduler.mFileIsReady && file == mQuillonFrameNet.NetworkFileName;
}

// Reads the file as the editor has left it, with the inputs of this run, so that both can be
// compared.
bool TQL7FrameWnd::ReadEdited(const fs::path& file, TSNetwork& edited) const {
    if (edited.LoadSNetworkFile(file) == 0) return false;
    edited.inputs = mQuillonFrameNet.inputs;
    edited.SetCheckSum();
    return true;
}

// Whether neither the file nor the data that the simulation reads have anything new. A recording
// that is not complete would be lost with another start, so it doesn't stop for what it doesn't
// depend on, such as a street's name.
bool TQL7FrameWnd::IsUpToDate(const fs::path& file) const {
    if (!IsOpen(file) || (scheduler.DataAvailable() && mFileStamp.IsReplaced(file))) return false;
    TSNetwork edited;
    return ReadEdited(file, edited) && edited.GetCheckSum() == mQuillonFrameNet.GetCheckSum();
}

// Whether somebody has saved the network or its data files in a way that changes the simulation. A
// file that is gone or can't be read is no reason to leave the network that there is.
bool TQL7FrameWnd::IsSavedAnew() const {
    const fs::path& file = mQuillonFrameNet.NetworkFileName;
    const bool readsDataFiles = scheduler.bVolData || scheduler.bTimeData;
    TSNetwork edited;
    return (readsDataFiles || mFileStamp.IsReplaced(file)) && ReadEdited(file, edited) &&
           edited.GetCheckSum() != mQuillonFrameNet.GetCheckSum();
}

// With new counts or plans alone it isn't read again, nor are its settings: those of a protected
// folder are kept nowhere else.
bool TQL7FrameWnd::TakeSavedNetwork() {
    if (!scheduler.IsSeedingOrRecording() && IsSavedAnew()) {
        const fs::path file = mQuillonFrameNet.NetworkFileName;
        if (mFileStamp.IsReplaced(file)) {
            OpenNetworkFile(file, Update::ToRecord);
        } else {
            scheduler.SeedWithNewData();
            FillRunCombo();
        }
    }
    return scheduler.mFileIsReady;
}

// Whether the file has changed, and only in what the running simulation can take over. Under
// another name it needs a history of its own.
bool TQL7FrameWnd::CanGoOnWith(const fs::path& file) const {
    TSNetwork edited;
    if (!IsOpen(file) || !ReadEdited(file, edited) || !mQuillonFrameNet.AllowQuick(edited))
        return false;
    const sHistState state = scheduler.mHistoryManager.mHistoryManagerState.Without(ivReportReady);
    return edited.GetCheckSum() != mQuillonFrameNet.GetCheckSum() ||
           state != sHistState(HIST_STATE_SEEDED);
}

static bool Passes(TQuillonErrorCheck& check, const TSNetwork& net) {
    if (check.CheckQuillonForErrors(net)) return true;
    check.EnableSorting();
    return false;
}

bool TQL7FrameWnd::UpdateSimulation(TQuillonErrorCheck& check) {
    if (!Passes(check, mQuillonFrameNet)) return false;
    scheduler.UpdateNetwork();
    return true;
}

bool TQL7FrameWnd::BuildSimulation(TQuillonErrorCheck& check, SIM_FileMode history) {
    // before the former recording goes
    if (history == SIM_WRITE_FILE && !Passes(check, mQuillonFrameNet)) return false;
    try {
        scheduler.MakeNetwork(history);
    } catch (const std::exception& error) {
        LogWarning(error);
        return false;
    }
    if (history == SIM_READ_FILE && !scheduler.DataAvailable() && !Passes(check, mQuillonFrameNet))
        return false;
    BeginWithHistory();
    return true;
}

void TQL7FrameWnd::BeginWithHistory() {
    if (!scheduler.mHistoryManager.mHistoryManagerState.Has(HIST_STATE_SEEDED)) {
        scheduler.SeedReason(srSeedDirty);
        return scheduler.SeedNetwork();
    }
    scheduler.SeekHistory(scheduler.GetStartHistTime());
    if (scheduler.DataAvailable())
        scheduler.StartPlayMode(scheduler.mTicksPerPlayDecaSecond);
    else
        scheduler.SeedReason(srNoStats);
    DisplaySpeed();
}

void TQL7FrameWnd::DropNetwork() {
    scheduler.mFileIsReady = false;
    ListBox1->CloseAll();
    CloseStatus();
    map.Clear();
    scheduler.SetForNoFile();
    mQuillonFrameNet.clear();
    mQuillonFrameNet.NetworkFileName.clear();
    UpdateFrameCaption();
    FillRunCombo();
}

// ---- the view ----

std::optional<ISimHost::MapView> TQL7FrameWnd::ViewOf(const TCNetwork& network) const {
    if (&network != &mQuillonFrameNet || !viewIsOfNetwork) return {};
    const PointInfo& ptScreen10 = MapPanel1->GetPoint();
    return MapView{{ptScreen10.x, ptScreen10.y}, FrameScaleFactor()};
}

// The window's own view holds as long as the editor's has not moved. Who records stays where he is.
void TQL7FrameWnd::RestoreView(Update update) {
    constexpr int kLargestScale = 327670;
    const TSNetwork& net = mQuillonFrameNet;
    const IniFile settings = net.CreateNetIniFileObject();
    const auto stored = [&](const char* key, int otherwise = 0) {
        return settings.ReadInteger(TSNetwork::kViewSection, key, otherwise);
    };
    PointInfo corner{Tenfold(net.mNetworkScreenPoint.x), Tenfold(net.mNetworkScreenPoint.y)};
    int scale = net.mFeetPer4Points * 10;
    if (PointInfo2D{stored("X0"), stored("Y0")} == net.mNetworkScreenPoint &&
        stored("SCALE0") == net.mFeetPer4Points) {
        const int limit = Tenfold(kWorldLimit);
        corner = {std::clamp(stored("X", corner.x), -limit, limit),
                  std::clamp(stored("Y", corner.y), -limit, limit)};
        scale = stored("SCALE", scale);
    } else if (editorsMap && !isMaximized()) { // a smaller window shows as much as the editor
        const QSize there = editorsMap(), here = MapPanel1->size();
        scale = std::max({scale, MulDiv(scale, there.width(), here.width()),
                          MulDiv(scale, there.height(), here.height())});
    }
    if (update != Update::ToRecord) MapPanel1->SetPos(corner, std::clamp(scale, 1, kLargestScale));
    MapPanel1->SetRange(NetworkRange());
    viewIsOfNetwork = true;
}

// ---- title and recent files ----

void TQL7FrameWnd::UpdateFrameCaption() {
    const std::string file = mQuillonFrameNet.NetworkFileName.string();
    viewIsOfNetwork = false;
    setWindowTitle(QString::fromStdString(TitleFor(ShortenedPath(file, 100))));
    if (address) address->SetTitle(TitleFor(file));
    if (!file.empty()) AddRecentFile(file);
}

void TQL7FrameWnd::AddRecentFile(const std::string& file) {
    PutOnTopOfRecentFiles(Settings(), file, kFilesSection);
    FillRecentFiles();
    FRecentDocumentsController.SetCurrentFileName(file);
}

void TQL7FrameWnd::FillRecentFiles() {
    const std::vector<std::string> files = ReadRecentFiles(Settings(), kFilesSection);
    for (auto file = files.rbegin(); file != files.rend(); ++file)
        FRecentDocumentsController.Add(*file);
}

void TQL7FrameWnd::OpenBtnClick() {
    const fs::path file = mQuillonFrameNet.NetworkFileName;
    BrowseFrom(file.empty() ? ProgramFolder() / "Sample Files" : file.parent_path(),
               file.filename());
}

void TQL7FrameWnd::BrowseFrom(const fs::path& folder, const fs::path& name) {
    FilePrompt prompt{.caption = "Open",
                      .folder = folder,
                      .name = name,
                      .filters = {{"Pontara Files", {"*.pon", "*.po7"}}},
                      .defaultExtension = "pon"};
    if (const std::vector<fs::path> chosen = Prompts().OpenFiles(prompt); !chosen.empty())
        OpenNetworkFile(chosen.front(), Update::Rebuild);
    ComeToFront();
}

} // namespace quillon
