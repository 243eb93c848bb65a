#include "Quillon3DView.h"
#include "Profile.h"
#include "SIM_Log.h"
#include "ViewerFiles.h"

namespace orvik {

constexpr char kShowShadows[] = "Show shadows";

Quillon3DView::Quillon3DView(const Panels& panels, QWidget* parent)
    : QWidget(parent), mNavPanel(panels.navigation), mVcrPanel(panels.playback),
      mTourPanel(panels.tours), mModelPanel(panels.models), mVehicleInfoPanel(panels.vehicle),
      mScenePanel(new RenderLoop(*this)), panelHolder(createWindowContainer(mScenePanel, this)),
      mProgressDialog(new ProgressDialog(this)),
      mModelPreview(new SIM_ModelPreview(this, [this](const std::string& name, bool isFile) {
          AddSceneryCopyAtLookAt(name, isFile);
      })) {
    setFocusPolicy(Qt::StrongFocus);
    setMinimumSize(160, 120);
    mScenePanel->installEventFilter(this);
    const SIM_Log switches;
    painter.show = {.vehicles = switches.GetFlag("Vehicles", true),
                    .scenery = switches.GetFlag("Background", true),
                    .signs = switches.GetFlag("Signs", true),
                    .terrain = switches.GetFlag("Terrain", true),
                    .roads = switches.GetFlag("Roads", true),
                    .shadows = ReadProfileYesNo(kShowShadows)};
    mScene.models.onUnreadable = [this](const std::filesystem::path& file) {
        news = "Cannot read " + QString::fromStdString(file);
    };
    mScene.models.onUnreadableCatalogue = [this](const std::filesystem::path& file) {
        OnMainThread([file] { Tell(file, "File not Found"); });
    };
    mScene.models.EnsureLoaded();

    mModelPanel.shadows->setChecked(painter.show.shadows);
    mVehicleInfoPanel.hide();
    mVcrPanel.SetPlayModes(shown.allowedModes, shown.mode);
    ConnectPlayback();
    ConnectNavigation(mNavPanel, Moved::Camera);
    ConnectNavigation(*mModelPanel.objectNavigation, Moved::Object);
    ConnectModels();
    // After a click in a panel the keys still go to the scene, as the captions of its buttons
    // promise.
    for (QWidget* panel : std::initializer_list<QWidget*>{
             &mNavPanel, &mVcrPanel, &mTourPanel, &mModelPanel, mModelPanel.objectNavigation})
        panel->setFocusProxy(this);
}

Quillon3DView::~Quillon3DView() {
    mScenePanel->Stop();
    mScenePanel->removeEventFilter(this);
    StopActivities();
    WriteProfileYesNo(kShowShadows, painter.show.shadows);
    delete mModelPreview;
}

void Quillon3DView::StartRenderThread() {
    mScenePanel->Start();
}

void Quillon3DView::PauseRendering() {
    mPaused = true;
    SetStatusText("Paused rendering");
}

void Quillon3DView::ResumeRendering() {
    mPaused = false;
    SetStatusText("");
    mScenePanel->Wake();
}

void Quillon3DView::EnablePanels(bool enabled) {
    mNavPanel.setEnabled(enabled && !shown.tourPlaying);
    for (QWidget* panel : std::initializer_list<QWidget*>{&mVcrPanel, &mTourPanel, &mModelPanel})
        panel->setEnabled(enabled);
}

void Quillon3DView::StopActivities() {
    StopVideoRecording();
    OnEndRecordTour();
    OnEndPlayTour();
    const auto hold = PauseAndWait();
    mScene.SetSceneMode();
    mScene.SelectVehicle(nullptr);
    mScene.SelectObject(nullptr);
    painter.DeleteDisplayLists();
    SetSpeed(0);
    mDocument.mHistory.Rewind();
    mPendingTime.reset();
    pendingPick.reset();
}

void Quillon3DView::OnHistoryClosed() {
    painter.DeleteDisplayLists();
    renderers.Clear();
    mScene.models.SyncCustomModels();
    Publish();
}

void Quillon3DView::OnHistoryOpened() {
    ApplyDocumentCamera();
    painter.groundIsMapTiles = mDocument.mGroundIsMapTiles;
    mScene.models.SyncCustomModels();
    mModelPreview->FollowDocument();
    mVcrPanel.SetTimeRange(mDocument.mHistory.GetStartTime(), mDocument.mHistory.GetEndTime());
    SetStatusText("");
    Publish();
}

void Quillon3DView::ShowCopyProgress(double part) {
    SetStatusText(QString("Opening: %1 %").arg(int(100 * part)));
}

void Quillon3DView::ApplyDocumentCamera() {
    gMetricRecording = mDocument.mHistory.IsMetric();
    mScene.SetUnits(gMetricRecording);
    Camera& camera = mScene.camera;
    camera.SetView(GLVector::FromWorld(mDocument.mPosition),
                   GLVector::FromWorld(mDocument.mLookAt));
    if (mDocument.mHistoryMajorVersion == 0)
        mScene.SetViewDistance(mDocument.mExtent, mDocument.mZoom);
    if (camera.eye == camera.lookAt) camera.eye += {0, mScene.DefaultViewHeight(), 1};
    mScene.Initialize(mDocument.mHistory.GetCenterPoint(), camera.lookAt, camera.eye);
}

void Quillon3DView::SetSpeed(int speed) {
    mVcrPanel.SetPlaySpeed(speed); // which tells it back
}

void Quillon3DView::JumpToTime(int time) {
    mScenePanel->Post([this, time] {
        const HistoryManager& history = mDocument.mHistory;
        int earliest = history.GetStartTime(), latest = history.GetEndTime();
        if (mTourPlayer.IsPlaying()) {
            const auto timeOf = [&](TourPosition at) {
                return std::clamp(history.TimeOfSlice(at.slice, at.offset), earliest, latest);
            };
            std::tie(earliest, latest) =
                std::pair(timeOf(mTourPlayer.First()), timeOf(mTourPlayer.Last()));
        }
        mPendingTime = std::clamp(time, earliest, std::max(earliest, latest));
    });
}

void Quillon3DView::SetPlayMode(PlayMode mode) {
    mScenePanel->Post([this, mode] {
        if (mode == SceneMode) mSceneNavigator.SetSceneMode();
        if (mode == RideMode) mSceneNavigator.SetRideMode();
        if (mode == TrackMode) mSceneNavigator.SetTrackMode();
    });
}

void Quillon3DView::AddSceneryCopyAtLookAt(const std::string& modelName, bool isModelFile) {
    if (!mDocument.IsOpen()) return;
    const auto hold = PauseAndWait();
    Scenery& object = mDocument.AddSceneryCopy(modelName, isModelFile);
    mScene.models.SyncCustomModels();
    object.mPosition = mScene.camera.lookAt.Level();
    mScene.SelectObject(&object);
}

void Quillon3DView::OnImportScenery() {
    if (!mDocument.IsOpen()) return;
    FilePrompt prompt{.caption = "Import Scenery File",
                      .folder = mDocument.GetDocumentFolder(),
                      .filters = {{"Orvik Scenery File", {"*.s3x"}}}};
    for (const auto& file : Prompts().OpenFiles(prompt)) mDocument.ImportSceneryFile(file);
    mModelPreview->FollowDocument();
}

} // namespace orvik
