#include "SimMainFrm.h"
#include "Backstage.h"
#include "CommonExceptionsUnit.h"
#include "Folders.h"
#include "FormPosition.h"
#include "InfoBoxList.h"
#include "KeyTips.h"
#include "PlaybackBar.h"
#include "PonBingInteractionFrm.h"
#include "Prompts.h"
#include "ReelcastFrm.h"
#include "ReelcastSettingsFrm.h"
#include "Ribbon.h"
#include "ScreenPlace.h"
#include "SimErrchkUnit.h"
#include "SimSettings.h"
#include "SimstatusFrm.h"
#include "SimTextDataUnit.h"
#include "StatusPanel.h"
#include "StoredText.h"
#include <QAbstractEventDispatcher>
#include <QApplication>
#include <QCloseEvent>
#include <QElapsedTimer>
#include <QScreen>

namespace quillon {

namespace {

// Milliseconds
constexpr int kRestingRepaint = 700; // turn signals blink
constexpr int kWorkBetweenEvents = 15;
constexpr int kPauseOfPlayback = 4; // it follows the clock, and has nothing to do most of the time

} // namespace

TQL7FrameWnd::TQL7FrameWnd()
    : SimLogWindows(this), MapPanel1(new TMapPanel6), dxPlaybackTab(new PlaybackBar),
      ListBox1(new InfoBoxList), statusWindow(new TfrmSimStatusWnd(MapPanel1)),
      lblRecordingStatus(new QLabel), mVideoRecorderSettings(new TmVideoRecorderSettings(this)),
      simRecorder(new TSimRecorder(this)) {
    setWindowIcon(Picture("simulation"));
    SetLeastSize(*this, {805, 500});
    resize(QSize(1280, 800).boundedTo(screen()->availableSize()));
    mContinuousPlay = Settings().ReadBool(kOptionsSection, "Continuous", true);
    scheduler.mToRecord3d = Settings().ReadBool(kOptionsSection, "Record3D");

    BuildCommands();
    BuildRibbon();
    BuildPanels();
    BuildBackstage();
    ConnectMapPanel();
    ConnectPlaybackBar();
    qApp->installEventFilter(this);
    new KeyTips(*dxRibbonMain); // the filter that comes last is asked first

    address.emplace(kSimulationTitle,
                    [this](const ProgramMessage& message) { return AnswerMessage(message); });
    address->onRaise = [this] { ComeToFront(); };
    OnQuit = [this] { close(); };
    idle.callOnTimeout([this] { Guarded([this] { AppIdle(); }); });
    connect(QAbstractEventDispatcher::instance(), &QAbstractEventDispatcher::aboutToBlock, &idle,
            [this] { ScheduleWork(); });
    Timer1.callOnTimeout([this] { Guarded([this] { Timer1Timer(); }); });
    Timer1.start(kRestingRepaint);
    DropNetwork();
}

TQL7FrameWnd::~TQL7FrameWnd() {
    qApp->removeEventFilter(this);
    if (address) Guarded([this] { FormClose(); });
    // Controls that speak to the window end while it is whole.
    delete mapArea;
    delete dxRibbonMain;
    delete QuillonRibbonBackstageView;
}

void TQL7FrameWnd::BuildPanels() {
    mapArea = new QWidget;
    MapPanel1->setParent(mapArea);
    ListBox1->setParent(mapArea);
    ListBox1->hide();

    auto* pnlTime = new StatusPanel(dxRibbonMain->Scheme());
    delete pnlTime->layout()->replaceWidget(pnlTime->Status, lblRecordingStatus);
    lblRecordingStatus->setSizePolicy(pnlTime->Status->sizePolicy());
    for (QLabel* unused : {pnlTime->Status, pnlTime->pnlWarning, pnlTime->XCoord, pnlTime->YCoord})
        unused->hide();

    auto* rows = new QVBoxLayout(this);
    rows->setContentsMargins({});
    rows->setSpacing(0);
    rows->addWidget(dxRibbonMain);
    rows->addWidget(mapArea, 1);
    rows->addWidget(pnlTime);
}

void TQL7FrameWnd::Start(const std::filesystem::path& aCurrentFilePath) {
    LoadFormPosition(*this, kPlacementSection);
    show();
    MapPanel1->setFocus();
    const std::filesystem::path last = Settings().ReadString(kFilesSection, "Current");
    OpenNetworkFile(aCurrentFilePath.empty() ? last : std::filesystem::absolute(aCurrentFilePath),
                    Update::Rebuild);
}

void TQL7FrameWnd::ComeToFront() {
    setWindowState(windowState() & ~Qt::WindowMinimized);
    raise();
    activateWindow();
    // What was found while a network was opened keeps the keys until Esc closes it.
    if (!ErrorListIsEmpty()) ErrorList()->activateWindow();
}

void TQL7FrameWnd::SetStatus(const std::string& cap) {
    lblRecordingStatus->setText(ShownText(cap));
}

// ---- idle work ----

bool TQL7FrameWnd::IsScanningData() const {
    return scheduler.gSimDataAcc && scheduler.gSimDataAcc->scanStat != scDone;
}

// Whatever has given the scheduler work, it is seen here before the program waits for its next
// event.
void TQL7FrameWnd::ScheduleWork() {
    const bool works = holds == 0 && scheduler.mFileIsReady && scheduler.WorkToDo();
    if (!works && !IsScanningData()) return idle.stop();
    const bool hurries = IsScanningData() || VideoIsRecording() ||
                         (scheduler.IsSeedingOrRecording() && !scheduler.IsRealTime());
    const int pause = hurries ? 0 : kPauseOfPlayback;
    if (!idle.isActive() || idle.interval() != pause) idle.start(pause);
}

void TQL7FrameWnd::AppIdle() {
    if (IsScanningData()) ContinueScan();
    try {
        if (holds == 0 && scheduler.WorkToDo()) {
            const Hold hold(*this);
            QElapsedTimer working;
            working.start();
            do scheduler.DoWork();
            while (scheduler.IsSeedingOrRecording() && !scheduler.IsRealTime() &&
                   !working.hasExpired(kWorkBetweenEvents));
        }
    } catch (std::exception& error) { RaisePreparedException(error, "TQL7FrameWnd.AppIdle"); }
    ScheduleWork();
}

void TQL7FrameWnd::ContinueScan() {
    try {
        scheduler.gSimDataAcc->ContinueScan();
    } catch (const std::exception& error) { // it would come again with every step
        scheduler.gSimDataAcc->StopScan();
        LogWarning(error);
    }
}

void TQL7FrameWnd::Timer1Timer() {
    if (holds == 0 && !scheduler.WorkToDo() && map.Graphic().display == mdNormal && !isMinimized())
        scheduler.PaintDynamic(100);
}

// ---- closing ----

void TQL7FrameWnd::closeEvent(QCloseEvent* event) {
    if (holds > 0) return event->ignore();
    if (address) Guarded([this] { FormClose(); });
    event->accept();
}

void TQL7FrameWnd::FormClose() {
    const Hold hold(*this);
    address.reset();
    bDisablePaint = true;
    if (isVisible()) SaveFormPosition(*this, kPlacementSection);
    Settings().WriteString(kFilesSection, "Current", mQuillonFrameNet.NetworkFileName.string());
    StopRecordingClick();
    scheduler.StopScheduler(); // finishes a video, too
    scheduler.mHistoryManager.CloseHistoryFile();
    scheduler.CloseTrajectoryRecording();
    DropNetwork();
    CloseErrorList();
    if (ActivityLog()) ActivityLog()->hide();
    simRecorder->hide();
}

// ---- what the user is told ----

void TQL7FrameWnd::LogWarning(const std::exception& error) {
    Log("Warning", MessageOf(error));
}

void TQL7FrameWnd::Busy(bool busy) {
    busy ? QApplication::setOverrideCursor(Qt::WaitCursor) : QApplication::restoreOverrideCursor();
}

void TQL7FrameWnd::Warn(const std::string& text) {
    Prompts().Message({text, mtWarning});
}

void TQL7FrameWnd::FetchMapTiles(TCNetwork& network) {
    if (std::ranges::any_of(network.BingRegions, &BingRegion::used))
        TfrmBing(this, network).DownloadAllRegions();
}

// In the editor's last file: what was found before may be mended there.
void TQL7FrameWnd::CheckForErrors() {
    scheduler.StopScheduler();
    const std::filesystem::path& file = mQuillonFrameNet.NetworkFileName;
    TSNetwork edited;
    const bool isReplaced = mFileStamp.IsReplaced(file) && ReadEdited(file, edited);
    TQuillonErrorCheck check(*this, "Quillon: Check For Errors", Sorting::Enabled);
    if (!check.CheckQuillonForErrors(isReplaced ? edited : mQuillonFrameNet))
        check.AddLog("Info", 0, "There were fatal errors.");
    check.AddLog("Info", 0, "Checking Quillon for errors is finished.");
}

} // namespace quillon
