#pragma once
#include "FileStamp.h"
#include "KeyCodes.h"
#include "ProgramMessages.h"
#include "RecentDocuments.h"
#include "SimLogWindows.h"
#include "SimMap.h"
#include "SimSchedulerUnit.h"
#include <map>
#include <QTimer>

class Backstage;
class QLabel;
class Ribbon;
class RibbonItem;

namespace quillon {

class InfoBoxList;
class PlaybackBar;
class TfrmSimStatusWnd;
class TmVideoRecorderSettings;
class TQuillonErrorCheck;
class TSimRecorder;

// The simulation's main window. It owns a network of its own with its scheduler, lets that work
// whenever the program is idle, and shows the traffic. Its code is divided by topic:
//   SimMainFrm.cpp            life, idle work, what the user is told
//   SimMainFrm_Commands.cpp   the ribbon and the keys
//   SimMainFrm_Open.cpp       opening networks, recent files
//   SimMainFrm_Playback.cpp   playing, recording, runs, results
//   SimMainFrm_Map.cpp        view, static graphics, information boxes
//   SimMainFrm_Print.cpp      the map on paper
//   SimMainFrm_Messages.cpp   the editor and the 3D viewer
//   SimMainFrm_Video.cpp      videos and further outputs
class TQL7FrameWnd : public QWidget, public ISimWindow, public SimLogWindows {
public:
    TQL7FrameWnd();
    ~TQL7FrameWnd() override;

    // shows itself with that network, or else with its last one
    void Start(const std::filesystem::path& aCurrentFilePath);
    void AppIdle(); // some milliseconds of work
    void ComeToFront();

    TSNetwork& FrameNet() { return mQuillonFrameNet; }
    TScheduler& Scheduler() { return scheduler; }
    RibbonItem* Item(const std::string& name) const { return items.at(name); }
    void SetStatus(const std::string& cap);
    void ClearStatus() { SetStatus(""); }

    // Files
    enum class Update { Rebuild, QuickIfPossible, ToRecord };
    void OpenNetworkFile(const std::filesystem::path& file, Update update);
    // from the editor; refused while a dialog is open
    bool TakeOverFile(const std::filesystem::path& file);

    // whether the editor has opened it so; none for a simulation without one
    std::function<bool(const std::filesystem::path& file)> isReadOnly;
    std::function<QSize()> editorsMap; // none likewise

    // Playback
    void SetPlaySpeed(int index); // of the speed selector
    void RecordMultiClick();
    void RecordSeveral(const std::function<void()>& start);
    void ChooseRun(int run);

    // Map
    int FrameScaleFactor() const { return MapPanel1->GetScle(); }
    void ZoomToInt(int i);
    void AskForStatics(eMapDisplay display, int interval); // records first where that is needed
    void PrintMapPage(QPainter& canvas, class TPrinterObject& printer);

    void StartVideoRecord();

    // ---- for the scheduler ----
    bool ShowsMap() const override { return true; }
    MapSight Sight() const override { return map.Sight(); }
    void UpdatePaintMap(std::unique_ptr<SIM_Scene> veh_scene) override;
    void DisplayPlayTime(int32_t tCur) override;
    void DisplaySpeed() override;
    void doMapDisplay() override;
    void StopDazUzor() override;
    void UpdateChildren() override;
    bool IsChild(eObType ot, int id, bool bDel) override;
    void AddInfoLine(eObType ot, int id) override;
    void ShowStatus(const std::string& caption, int32_t endTime) override;
    void UpdateStatus() override;
    void CloseStatus() override;
    void FillRunCombo() override;
    void ShowReportSetup() override;
    OldRuns AskToDeleteRuns(const std::vector<std::filesystem::path>& names) override;
    bool TakeSavedNetwork() override;
    bool MayStoreSettings() override;
    void ReleaseTrajectoryButton() override;
    bool ContinuousPlay() const override { return mContinuousPlay; }
    bool VideoIsRecording() const override;
    int VideoFramePeriodMillis() const override;
    double VideoRecordSpeed() const override;
    void StopVideoRecord() override;

    // ---- for the network ----
    void Status(const std::string& text) override { SetStatus(text); }
    void Busy(bool busy) override;
    void Warn(const std::string& text) override;
    void FetchMapTiles(TCNetwork& network) override;
    std::optional<MapView> ViewOf(const TCNetwork& network) const override;

    TMapPanel6* const MapPanel1;
    PlaybackBar* const dxPlaybackTab;
    InfoBoxList* const ListBox1;
    TfrmSimStatusWnd* const statusWindow;
    QLabel* const lblRecordingStatus;
    TmVideoRecorderSettings* const mVideoRecorderSettings;
    TSimRecorder* const simRecorder;

protected:
    void closeEvent(QCloseEvent* event) override;
    void changeEvent(QEvent* event) override;
    void wheelEvent(QWheelEvent* event) override;
    bool eventFilter(QObject* watched, QEvent* event) override;

private:
    // The scheduler may ask its user in the middle of a call. While a hold lives, no further work
    // of it begins.
    class Hold {
    public:
        explicit Hold(TQL7FrameWnd& window) : holds(++window.holds) {}
        ~Hold() { --holds; }
        Hold(const Hold&) = delete;

    private:
        int& holds;
    };
    struct Command;

    // Life
    void BuildPanels();
    void ScheduleWork();
    bool IsScanningData() const;
    void ContinueScan();
    void Timer1Timer();
    void FormClose();
    void LogWarning(const std::exception& error);
    void CheckForErrors();

    // Commands
    static std::span<const Command> Commands();
    void BuildCommands();
    void BuildRibbon();
    void BuildBackstage();
    void UpdateCommands();
    // of the playback bar or a key; guarded, held, and only with a network
    void Steer(const std::function<void()>& control);
    bool FormKeyDown(uint16_t key, Shift shift); // true uses the key up
    bool FormKeyPress(char character);
    void ShowParameters(int page);

    // Files
    bool IsOpenElsewhere(const std::filesystem::path& file) const;
    bool IsOpen(const std::filesystem::path& file) const;
    bool ReadEdited(const std::filesystem::path& file, TSNetwork& edited) const;
    bool IsUpToDate(const std::filesystem::path& file) const;
    bool IsSavedAnew() const;
    void TellOfChanges(); // since what is shown was recorded
    bool CanGoOnWith(const std::filesystem::path& file) const;
    bool UpdateSimulation(TQuillonErrorCheck& check);
    bool BuildSimulation(TQuillonErrorCheck& check, SIM_FileMode history);
    void BeginWithHistory();
    void DropNetwork();
    void RestoreView(Update update);
    void UpdateFrameCaption();
    void AddRecentFile(const std::string& file);
    void FillRecentFiles();
    void OpenBtnClick();
    void BrowseFrom(const std::filesystem::path& folder, const std::filesystem::path& name = {});

    // Playback
    void ConnectPlaybackBar();
    void Seek(SIM_TimeOffsetEnum reference, int32_t offset);
    void RewindClick() { Seek(OFFSET_FROM_START_TIME, 0); }
    void FFClick() {
        Seek(OFFSET_FROM_START_TIME, scheduler.GetEndHistTime() - scheduler.GetStartHistTime());
    }
    void FrameAdvClick() { Seek(OFFSET_FROM_CURRENT_TIME, kTicksPerSlice); }
    void FrameBackClick() { Seek(OFFSET_FROM_CURRENT_TIME, -kTicksPerSlice); }
    void dxbPlayPauseClick();
    void RecordBtnClick();
    void SyncPlayClick();
    void EraseBtnClick();
    void CutRecording();
    void ContinuousPlay1Click();
    bool UserIsElsewhere() const;
    enum class Results { Ready, AfterRecording, Declined };
    void RecordForResults(bool reports);
    Results RecordBeforeResults(eSchedState wanted);
    void CreateReports();
    void RunReportSetup();

    // Map
    void ConnectMapPanel();
    void MapPanel1SetStatus(eLineStat ls, const std::string& stat, bool bSetStat);
    void MapPanel1MouseDown(eLineStat ls, Qt::MouseButton button, const PointInfo& pt);
    RectInfo NetworkRange() const;
    void FormResize();
    void RedrawBackground();
    void ComposeMap();
    void DragMapClick();
    void ZoomScaleClick();
    void StaticGraphicsClick();
    void ShowStatics();
    void ShowNormalMap();
    void MapSettingsClick();
    void SelectIntersectionClick();

    // Paper
    void PrintMapWindow();
    QString PrintWindowTitle() const;
    QString PrintViewDescription() const;
    void PrintMapContent(QPainter& canvas, const WorldInfo& world, const TPrinterObject& printer);

    // Other programs
    int AnswerMessage(const ProgramMessage& message);
    void DazUzorClick();

    // Videos and further outputs
    void VideoSettingsClick();
    void RecordVideoClick();
    void StopRecordingClick();
    void mVideoRecorderButtonClick();
    void AddVideoFrame();
    void ShowVideoButton();
    void Record3dClick();
    void SSAMExportClick();

    std::map<std::string, RibbonItem*> items;
    Ribbon* dxRibbonMain = nullptr;
    Backstage* QuillonRibbonBackstageView = nullptr;
    QWidget* mapArea = nullptr; // holds the map and the information boxes
    TRecentDocumentsController FRecentDocumentsController;
    // under the whole name of its file, which the title may shorten
    std::optional<ProgramWindow> address;

    QTimer idle, Timer1;
    int holds = 0;
    bool bDisablePaint = true;
    bool viewIsOfNetwork = false; // not still that of the one before
    bool mContinuousPlay = true;
    int32_t dispTime = 0;
    int32_t lastVideoFrameTick = 0;
    StaticGraphic pending;         // until the recording ends
    bool reportsAwaitUser = false; // since it has ended

    FileStamp mFileStamp; // of the network's file, as it was read
    TSNetwork mQuillonFrameNet{*this};
    TScheduler scheduler{mQuillonFrameNet, *this};
    SimMap map{*MapPanel1, scheduler};
};

} // namespace quillon
