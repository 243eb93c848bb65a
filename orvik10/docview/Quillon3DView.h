#pragma once
#include "AviDialog.h"
#include "ModelPanel.h"
#include "Navigators.h"
#include "ProgressDialog.h"
#include "Quillon3DDoc.h"
#include "RendererFactory.h"
#include "ScenePainter.h"
#include "SIM_ModelPreview.h"
#include "TourPanel.h"
#include "Tours.h"
#include "VcrPanel.h"

namespace orvik {

// They must outlive the view.
struct Panels {
    NavPanel& navigation;
    VcrPanel& playback;
    TourPanel& tours;
    ModelPanel& models;
    VehicleInfoPanel& vehicle;
};

// All that the panels learn of a frame.
struct PlaybackStatus {
    int time = 0;
    int allowedModes = SceneMode;
    PlayMode mode = SceneMode;
    bool tourPlaying = false, objectSelected = false;
    GLVector objectSize;
    double objectAltitude = 0;
    std::optional<VehicleInfo> vehicle;
    int videoMillis = 0; // filmed so far
    QString text;        // for the status bar, when there is news
};

// Shows the document and plays it. The render thread runs the clock and draws; the main thread
// posts it commands, or holds it back while it changes something itself. Everything public is for
// the main thread.
class Quillon3DView : public QWidget,
                      private IDocumentView,
                      private IFrameSource,
                      private Listener {
public:
    explicit Quillon3DView(const Panels& panels, QWidget* parent = nullptr);
    ~Quillon3DView() override;

    Quillon3DDoc& GetDocument() { return mDocument; }
    Scene& GetScene() { return mScene; } // under a hold
    QWindow& ScenePanel() { return *mScenePanel; }
    const PlaybackStatus& Status() const { return shown; }
    RenderLoop::Hold PauseAndWait() override { return RenderLoop::Hold(*mScenePanel); }

    void StartRenderThread();
    void PauseRendering(); // to two frames a second, while another window is the active one
    void ResumeRendering();
    void EnablePanels(bool enabled);
    bool CanRender() const { return mDocument.IsOpen() && !mPaused; }
    bool CanStartActivity() const { return CanRender() && activity == Activity::None; }
    void StopActivities() override;

    int Speed() const { return mSpeed; }
    void SetSpeed(int speed);
    void JumpToTime(int time);
    void SetPlayMode(PlayMode mode);

    void AddSceneryCopyAtLookAt(const std::string& modelName, bool isModelFile);
    void OnImportScenery();
    SIM_ModelPreview& ModelPreview() { return *mModelPreview; }

    enum class Activity { None, RecordingTour, PlayingTour, MakingVideo };
    Activity CurrentActivity() const { return activity; }
    bool IsFilming() const { return filming; }
    void OnRecordTour();
    void OnPauseRecord();
    void OnEndRecordTour();
    void OnPlayTour();
    void OnEndPlayTour();
    void OnGenerateVideo();
    bool StartVideoRecording(const VideoJob& job);
    void StopVideoRecording();

    Event<const QString&> StatusTextChanged;
    Event0 FrameShown;

protected:
    void resizeEvent(QResizeEvent*) override { FitScenePanelToVideo(); }
    void keyPressEvent(QKeyEvent* event) override;
    bool eventFilter(QObject* watched, QEvent* event) override;

private:
    using Clock = std::chrono::steady_clock;

    // ---- the document's calls ----
    void OnHistoryClosed() override;
    void OnHistoryOpened() override;
    void ShowCopyProgress(double part) override;
    const Camera& GetCamera() const override { return mScene.camera; }
    void ApplyDocumentCamera();
    void SetStatusText(const QString& text) { StatusTextChanged.Fire(text); }

    // ---- the render thread (Quillon3DView_Frame.cpp) ----
    void PrepareContext() override { mScene.Create(); }
    Rest RenderFrame(QSize size) override;
    Rest RenderIdle();
    void DrawingFailed() override;
    void Pick(QSize size);
    void AdvanceClock();
    void KeepWithinTour(int time);
    void KeepWithinRecording(int time);
    void ShowFrameRate(double framesPerSecond);
    TourPosition PositionOf(int time) const;
    void SteerCamera(const TimeSlice& slice);
    void Paint(QSize size, const TimeSlice& slice, bool smoothly);
    void AddVideoFrame();
    void Publish();
    void OnMainThread(std::function<void()> call);

    // ---- panels, keys and mouse (Quillon3DView_ComHand.cpp) ----
    enum class Moved { Camera, Object, ObjectIfSelected };
    void ConnectPlayback();
    void ConnectNavigation(NavPanel& panel, Moved moved);
    void ConnectModels();
    void UpdatePanels();
    void UpdateObjectSizes(const PlaybackStatus& former);
    void UpdateVehicleInfo(const PlaybackStatus& former);
    void Navigate(Moved moved, std::optional<NavigationStep> ofCamera,
                  std::optional<NavigationStep> ofObject);
    void OnSceneKeyDown(const QKeyEvent& key);
    bool SetSpeedByKey(const QKeyEvent& key);
    void OnSceneMouseDown(const QMouseEvent& mouse);
    void OnSceneMouseUp() { mScenePanel->unsetCursor(); }
    void OnSceneMouseMove(const QMouseEvent& mouse);
    void DragObject(QPoint way);

    // ---- tours and videos (Quillon3DView_Tours.cpp) ----
    bool StartTourRecording();
    void PauseTourRecording();
    void ResumeTourRecording();
    std::string StopTourRecording(); // empty, or why the file could not be written
    bool StartTourPlaying();
    void StopTourPlaying();
    bool StartTours(std::vector<std::filesystem::path> files);
    void FitScenePanelToVideo();

    NavPanel& mNavPanel;
    VcrPanel& mVcrPanel;
    TourPanel& mTourPanel;
    ModelPanel& mModelPanel;
    VehicleInfoPanel& mVehicleInfoPanel;
    RenderLoop* const mScenePanel;
    QWidget* const panelHolder;
    ProgressDialog* const mProgressDialog;
    SIM_ModelPreview* const mModelPreview;
    VideoSettings mVideoSettings = VideoSettings::FromProfile();
    Activity activity = Activity::None;
    bool filming = false;
    QSize videoSize;
    QPoint lastMouse;
    Qt::KeyboardModifiers modifiers; // of the input that is being handled
    PlaybackStatus shown;
    int speedShown = 0;

    std::atomic<int> mSpeed = 0;
    std::atomic<bool> mRepeat = false, mPaused = false;
    std::mutex statusLock;
    std::optional<PlaybackStatus> published; // until the main thread has taken it

    // For whoever has the turn
    Scene mScene;
    RendererFactory renderers{mScene};
    ScenePainter painter{mScene, renderers};
    Quillon3DDoc mDocument{*this, renderers};
    SceneNavigator mSceneNavigator{mScene};
    ObjectNavigator mObjectNavigator{mScene};
    DazUzorRecorder mRecorder;
    TourPlayer mTourPlayer;
    struct PendingPick {
        QPoint point;
        char kind;
    };
    std::optional<PendingPick> pendingPick;
    std::optional<int> mPendingTime;
    std::optional<Clock::time_point> lastTick, settlesAt;
    double carriedMillis = 0;
    int frameCounter = 0, videoMillis = 0;
    bool videoRunning = false;
    QString news;
    FrameBuffer smooth, evened;
};

} // namespace orvik
