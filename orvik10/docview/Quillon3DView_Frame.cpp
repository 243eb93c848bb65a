#include "ModelRenderers.h"
#include "Quillon3DView.h"
#include "Reelcast.h"
#include "ViewerFiles.h"

namespace orvik {

using namespace std::chrono_literals;

namespace {

constexpr int kSamples = 4;
constexpr auto kPausedFrame = 500ms, kSettling = 120ms;

VehicleInfo InfoOf(const Vehicle& vehicle) {
    const double perHour = gMetricRecording ? 0.036 : 360.0 / 5280; // kilometres or miles
    const Model* model = static_cast<const VehicleRenderer*>(vehicle.renderer)->GetModel();
    return {QString::number(vehicle.info.id),
            model ? QString::fromStdString(std::filesystem::path(model->file).stem())
                  : QString::number(vehicle.VehicleClass()),
            QString::asprintf("%3.1f", vehicle.info.speed3d * perHour),
            QString::asprintf("%3.1f", vehicle.info.accel10 * perHour)};
}

} // namespace

IFrameSource::Rest Quillon3DView::RenderFrame(QSize size) {
    mScene.models.SyncCustomModels();
    if (mDocument.mHistory.GetSliceCount() == 0) return RenderIdle();
    Pick(size);
    AdvanceClock();
    const TimeSlice& slice = *mDocument.mHistory.AcquireCurrentSlice();
    gPlaybackTime = mDocument.mHistory.GetCurrentTime();
    if (slice.IsDamaged()) news = "The recording is damaged at " + FormatTime(gPlaybackTime);
    SteerCamera(slice);

    // Without a graphics card edges are smoothed only where time is no matter: in a video, and once
    // the picture has come to rest.
    const bool settled = settlesAt && Clock::now() >= *settlesAt;
    const bool smoothly = videoRunning || settled || !IsSoftwareRenderer();
    Paint(size, slice, smoothly);
    Publish();

    settlesAt.reset();
    if (mSpeed != 0) return mPaused && !videoRunning ? kPausedFrame : 0ms;
    if (smoothly) return std::nullopt;
    settlesAt = Clock::now() + kSettling;
    return kSettling;
}

IFrameSource::Rest Quillon3DView::RenderIdle() {
    mScene.ClearBuffers();
    return std::nullopt;
}

// In the picture that the user saw
void Quillon3DView::Pick(QSize size) {
    const auto pick = std::exchange(pendingPick, std::nullopt);
    if (!pick || mTourPlayer.IsPlaying()) return;
    // the click may come before the first frame
    gPlaybackTime = mDocument.mHistory.GetCurrentTime();
    mScene.Resize(size);
    mScene.BeginFrame();
    const TimeSlice& list =
        pick->kind == 'V' ? *mDocument.mHistory.AcquireCurrentSlice() : mDocument.mScenery;
    mScene.PickObject(list, pick->kind, pick->point.x(), pick->point.y());
}

TourPosition Quillon3DView::PositionOf(int time) const {
    const int slice = mDocument.mHistory.SliceIndexOfTime(time);
    return {slice, mDocument.mHistory.OffsetInSlice(slice, time)};
}

void Quillon3DView::AdvanceClock() {
    HistoryManager& history = mDocument.mHistory;
    const int speed = mSpeed;
    const Clock::time_point now = Clock::now();
    const double elapsed = lastTick && !mPendingTime
                               ? std::chrono::duration<double, std::milli>(now - *lastTick).count()
                               : 0;
    lastTick = speed != 0 ? std::optional(now) : std::nullopt;
    if (speed != 0 && !mPaused && elapsed > 0) ShowFrameRate(1000 / elapsed);

    int time = std::clamp(mPendingTime.value_or(history.GetCurrentTime()), history.GetStartTime(),
                          history.GetEndTime());
    mPendingTime.reset();
    if (videoRunning) {
        time += vr_frame_period_millis();
        videoMillis += vr_frame_period_millis();
    } else {
        constexpr double kLongestStep = 1e8;
        double whole = 0;
        carriedMillis = std::modf(
            std::clamp(elapsed * speed + carriedMillis, -kLongestStep, kLongestStep), &whole);
        time += int(whole);
    }
    history.SetTime(time);
    mTourPlayer.IsPlaying() ? KeepWithinTour(time) : KeepWithinRecording(time);
}

void Quillon3DView::KeepWithinTour(int time) {
    HistoryManager& history = mDocument.mHistory;
    const auto goTo = [&](TourPosition at) {
        history.SetTime(std::min(history.TimeOfSlice(at.slice, at.offset), history.GetEndTime()));
    };
    if (mTourPlayer.IsAfterLast(PositionOf(time)) || time > history.GetEndTime()) {
        const bool repeat = mRepeat && !videoRunning; // or the video would never end
        if (mTourPlayer.NextFile(repeat)) return goTo(mTourPlayer.First());
        goTo(mTourPlayer.Last());
        mSpeed = 0;
        if (!repeat) return;
        mTourPlayer.Reset();
        OnMainThread([this] {
            OnEndPlayTour();
            Tell("Failure to read the next tour");
        });
    } else if (mTourPlayer.IsBeforeFirst(PositionOf(time))) {
        mSpeed = 0;
        goTo(mTourPlayer.First());
    }
}

void Quillon3DView::KeepWithinRecording(int time) {
    HistoryManager& history = mDocument.mHistory;
    if (time > history.GetEndTime() && mRepeat && !videoRunning) return history.Rewind();
    // a tour that is being recorded never runs back behind it
    const auto written = mRecorder.LastWritten();
    const int earliest =
        written ? history.TimeOfSlice(written->slice, written->offset) : history.GetStartTime();
    if (time >= earliest && time <= history.GetEndTime()) return;
    history.SetTime(std::clamp(time, earliest, history.GetEndTime()));
    mSpeed = 0;
}

void Quillon3DView::ShowFrameRate(double framesPerSecond) {
    constexpr int kFramesBetween = 30;
    if (frameCounter++ < kFramesBetween) return;
    frameCounter = 0;
    news = QString::asprintf("FPS: %.2f", framesPerSecond);
}

void Quillon3DView::SteerCamera(const TimeSlice& slice) {
    const TourPosition now = PositionOf(gPlaybackTime);
    if (const auto record = mTourPlayer.Interpolate(now)) {
        mScene.SetCameraState(slice, record->eye, record->lookAt, record->vehicleId, record->mode);
        if (mTourPlayer.Version() == 0) mScene.SetViewDistance(mDocument.mExtent, record->zoom);
    }
    mScene.UpdateFollowCamera(slice);
    mScene.followedVehicleDrawn = mScene.Mode() != RideMode;
    mScene.selectionShown = mScene.followedVehicleDrawn && !videoRunning;

    if (!mRecorder.IsRecording()) return;
    if (mSpeed < 1) mRecorder.SetForce(true);
    const Vehicle* followed = mScene.FollowedVehicle();
    mRecorder.Record({.at = now,
                      .eye = mScene.camera.eye,
                      .lookAt = mScene.camera.lookAt,
                      .vehicleId = followed ? followed->info.id : -1,
                      .mode = mScene.Mode()});
}

// A video's frames are drawn beside the window, which may be smaller than they are, or covered.
void Quillon3DView::Paint(QSize size, const TimeSlice& slice, bool smoothly) {
    const QSize drawn = videoRunning ? QSize(vr_frame_width(), vr_frame_height()) : size;
    mScene.Resize(drawn);
    if (smoothly) smooth.Bind(drawn, kSamples);
    painter.Paint(mDocument.mHistory, slice, mDocument.mScenery);
    if (!smoothly) return;
    smooth.CopyTo(evened);
    if (videoRunning) AddVideoFrame();
    evened.CopyToSurface(size);
}

void Quillon3DView::AddVideoFrame() {
    bool failed = false;
    if (mSpeed != 0 && !mProgressDialog->IsCancelled()) {
        mScene.ReadFrame({vr_frame_width(), vr_frame_height()}, vr_frame_color_array());
        failed = !vr_add_video_frame();
        if (!failed) return;
    }
    videoRunning = false;
    mSpeed = 0;
    OnMainThread([this, failed] {
        StopVideoRecording();
        if (failed) Tell("Failure to write a frame to the video file. Writing is stopped.");
    });
}

void Quillon3DView::DrawingFailed() {
    mSpeed = 0;
    OnMainThread([this] {
        StopVideoRecording();
        Tell("OpenGL error", "End Render");
    });
}

// The main thread takes only the newest.
void Quillon3DView::Publish() {
    const Vehicle* vehicle = mScene.FollowedVehicle();
    const bool touring = mTourPlayer.IsPlaying();
    PlaybackStatus status{.time = mDocument.mHistory.GetCurrentTime(),
                          .allowedModes = mScene.GetAllowedModes(),
                          .mode = mScene.Mode(),
                          .tourPlaying = touring,
                          .objectSelected = !touring && mScene.SelectedObject(),
                          .objectSize =
                              touring ? GLVector{} : mScene.GetObjectSize().value_or(GLVector{}),
                          .objectAltitude = touring ? 0 : mScene.GetObjectAltitude(),
                          .vehicle = vehicle ? std::optional(InfoOf(*vehicle)) : std::nullopt,
                          .videoMillis = videoMillis,
                          .text = std::exchange(news, {})};
    const std::lock_guard guard(statusLock);
    if (!published) OnMainThread([this] { UpdatePanels(); });
    if (published && status.text.isEmpty()) status.text = published->text;
    published = std::move(status);
}

void Quillon3DView::OnMainThread(std::function<void()> call) {
    QMetaObject::invokeMethod(this, std::move(call), Qt::QueuedConnection);
}

} // namespace orvik
