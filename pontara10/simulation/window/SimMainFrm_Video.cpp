// Two kinds of video: the map as the user sees it, in real time (`simRecorder`), and a playback
// frame by frame.
#include "Folders.h"
#include "Prompts.h"
#include "Reelcast.h"
#include "ReelcastFrm.h"
#include "ReelcastSettingsFrm.h"
#include "RibbonItem.h"
#include "SimMainFrm.h"
#include "SimSettings.h"
#include "StoredText.h"

namespace quillon {

static void Tell(const std::string& text, MessageType type) {
    Prompts().Message({text, type, mbOK, kMessageCaption});
}

static std::string NotWritten(const std::filesystem::path& file) {
    return "The video could not be written to the file\n\n" + FromDisplay(file.string());
}

void TQL7FrameWnd::ShowVideoButton() {
    RibbonItem& button = *Item("dxbRecordVideo");
    button.SetDown(VideoIsRecording() || simRecorder->SV.IsCapturing());
    button.SetHint(VideoIsRecording() ? "Stop Video Recording" : "Record Video");
}

// ---- as the user sees it ----

void TQL7FrameWnd::VideoSettingsClick() {
    if (mQuillonFrameNet.NetworkFileName.empty())
        return Tell("Please open a valid Pontara file.", mtInformation);
    ClearStatus();
    simRecorder->Show(mQuillonFrameNet.NetworkFileName);
}

void TQL7FrameWnd::RecordVideoClick() {
    TScreen2Video& capture = simRecorder->SV;
    if (VideoIsRecording()) return scheduler.StopScheduler();
    if (capture.IsCapturing()) return;
    if (capture.FileName.empty())
        return Tell(
            "Please choose the file in \"Video Settings\" prior to recording the Quillon video.",
            mtInformation);
    if (!capture.Start(MapPanel1->mMapPanelImage))
        return Tell("Failure to start the video recording", mtWarning);
    SetStatus("Recording " + FromDisplay(capture.FileName.string()));
}

void TQL7FrameWnd::StopRecordingClick() {
    TScreen2Video& capture = simRecorder->SV;
    if (VideoIsRecording()) scheduler.StopScheduler();
    if (!capture.IsCapturing()) return;
    const bool complete = capture.Stop();
    SetStatus(complete ? "Recording Complete." : "");
    const std::filesystem::path file = std::exchange(capture.FileName, {});
    if (!complete) Tell(NotWritten(file), mtWarning);
}

// ---- frame by frame ----

void TQL7FrameWnd::mVideoRecorderButtonClick() {
    const bool ends = VideoIsRecording();
    scheduler.StopScheduler();
    if (!ends && mVideoRecorderSettings->Show(mQuillonFrameNet.NetworkFileName,
                                              EvenSize(MapPanel1->mMapPanelImage)))
        StartVideoRecord();
}

void TQL7FrameWnd::StartVideoRecord() {
    const std::filesystem::path file = mVideoRecorderSettings->OutputFile();
    if (file.empty()) return;
    scheduler.mVideoFileName = file;
    scheduler.StartPlayMode(100);
    if (scheduler.mSchedMode != SCHEDULER_PLAY) return;
    const QSize size = EvenSize(MapPanel1->mMapPanelImage);
    const VideoParametersBox& wanted = *mVideoRecorderSettings->parameters;
    if (vr_open_wmv_file(file.c_str(), wanted.FramesPerSecond(), wanted.Preset() == 0, size.width(),
                         size.height(), wanted.Quality(), 24) != 1) {
        scheduler.mVideoFileName.clear();
        return Tell("Failure to start the video recording", mtWarning);
    }
    vr_start_video_record(0);
    mCurVideoFrameTick = lastVideoFrameTick = 0;
    ShowVideoButton();
    SetStatus("Recording video file");
}

// One for each step of the scheduler, however often the map is painted.
void TQL7FrameWnd::AddVideoFrame() {
    if (std::exchange(lastVideoFrameTick, mCurVideoFrameTick) == mCurVideoFrameTick) return;
    CopyToFrame(MapPanel1->mMapPanelImage, {vr_frame_width(), vr_frame_height()},
                vr_frame_color_array());
    if (!vr_add_video_frame()) StopVideoRecord();
}

void TQL7FrameWnd::StopVideoRecord() {
    ClearStatus();
    const std::filesystem::path file = std::exchange(scheduler.mVideoFileName, {});
    const bool ran = VideoIsRecording(), complete = vr_stop_video_record(0) == 1;
    ShowVideoButton();
    if (!ran) return;
    if (complete)
        Tell("Video recording of file\n\n" + FromDisplay(file.string()) + "\n\nis now completed.",
             mtInformation);
    else
        Tell(NotWritten(file), mtWarning);
    scheduler.SetInitialPlayTicks();
}

bool TQL7FrameWnd::VideoIsRecording() const {
    return vr_is_recording() == 1;
}

int TQL7FrameWnd::VideoFramePeriodMillis() const {
    return vr_frame_period_millis();
}

double TQL7FrameWnd::VideoRecordSpeed() const {
    return mVideoRecorderSettings->PlaySpeed();
}

// ---- what a recording writes beside its history ----

void TQL7FrameWnd::Record3dClick() {
    const bool wanted =
        !scheduler.mToRecord3d &&
        Prompts().Message({"A large 3D file will be created during simulation recording. Continue?",
                           mtConfirmation, mbYes | mbNo, kMessageCaption}) == mrYes;
    scheduler.StopScheduler();
    scheduler.mToRecord3d = wanted;
    Settings().WriteBool(kOptionsSection, "Record3D", wanted);
}

void TQL7FrameWnd::SSAMExportClick() {
    scheduler.mWriteVehTrajectoryFile = !scheduler.mWriteVehTrajectoryFile;
}

void TQL7FrameWnd::ReleaseTrajectoryButton() {
    UpdateCommands();
}

} // namespace quillon
