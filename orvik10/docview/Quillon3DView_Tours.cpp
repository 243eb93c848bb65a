#include "Quillon3DView.h"
#include "Reelcast.h"
#include "ViewerFiles.h"

namespace orvik {

namespace fs = std::filesystem;

void Quillon3DView::OnRecordTour() {
    if (CanStartActivity() && StartTourRecording())
        mTourPanel.OnRecordStarted();
    else if (activity == Activity::None)
        mTourPanel.OnRecordStopped();
}

bool Quillon3DView::StartTourRecording() {
    SetSpeed(0);
    FilePrompt prompt = TourFilePrompt(mDocument.GetDocumentFolder());
    prompt.name = WithExtension(mDocument.HistoryFileName(), ".s3t");
    prompt.defaultExtension = "s3t";
    const auto file = Prompts().SaveFile(prompt);
    if (!file) return false;
    if (const auto hold = PauseAndWait(); mRecorder.Open(*file, mDocument.HistoryFileName())) {
        activity = Activity::RecordingTour;
        ResumeTourRecording();
        return true;
    }
    Tell("Cannot write the tour file\n\n" + file->string());
    return false;
}

void Quillon3DView::ResumeTourRecording() {
    if (activity != Activity::RecordingTour) return;
    const auto hold = PauseAndWait();
    mRecorder.SetForce(true);
    mRecorder.SetRecording(filming = true);
    mTourPanel.OnPaused();
}

void Quillon3DView::PauseTourRecording() {
    const auto hold = PauseAndWait();
    if (filming) mRecorder.SetForce(true);
    mRecorder.SetRecording(filming = false);
    mTourPanel.OnResumed();
}

void Quillon3DView::OnPauseRecord() {
    filming ? PauseTourRecording() : ResumeTourRecording();
}

std::string Quillon3DView::StopTourRecording() {
    const auto hold = PauseAndWait();
    PauseTourRecording();
    activity = Activity::None;
    SetSpeed(0);
    return mRecorder.Close();
}

void Quillon3DView::OnEndRecordTour() {
    if (activity != Activity::RecordingTour) return;
    const std::string problem = StopTourRecording();
    mTourPanel.OnRecordStopped();
    if (!problem.empty()) Tell(problem);
}

void Quillon3DView::OnPlayTour() {
    if (CanStartActivity() && StartTourPlaying())
        mTourPanel.OnPlayStarted();
    else if (activity == Activity::None)
        mTourPanel.OnPlayStopped();
}

bool Quillon3DView::StartTourPlaying() {
    FilePrompt prompt = TourFilePrompt(mDocument.GetDocumentFolder());
    if (const fs::path usual = WithExtension(mDocument.HistoryFileName(), ".s3t");
        FileExists(prompt.folder / usual))
        prompt.name = usual;
    const auto files = Prompts().OpenFiles(prompt);
    if (files.empty()) return false;
    if (!mDocument.IsBaseOfTour(ReadHeaderValue(files.front()))) {
        Tell("Tour file's 3d base file does not match the current scene file.");
        return false;
    }
    SetSpeed(0);
    if (!StartTours({files.front()})) {
        Tell("Failure to read the first record from the first record file");
        return false;
    }
    activity = Activity::PlayingTour;
    SetSpeed(1);
    return true;
}

bool Quillon3DView::StartTours(std::vector<fs::path> files) {
    const auto hold = PauseAndWait();
    mTourPlayer.SetFiles(std::move(files));
    mProgressDialog->Start(mTourPlayer.TotalDuration());
    if (!mTourPlayer.OpenFirst()) return false;
    mPendingTime.reset();
    mDocument.mHistory.SetSliceTime(mTourPlayer.First().slice, mTourPlayer.First().offset);
    return true;
}

void Quillon3DView::StopTourPlaying() {
    const auto hold = PauseAndWait();
    mTourPlayer.Reset();
    activity = Activity::None;
    SetSpeed(0);
}

void Quillon3DView::OnEndPlayTour() {
    if (activity != Activity::PlayingTour) return;
    StopTourPlaying();
    mTourPanel.OnPlayStopped();
}

void Quillon3DView::OnGenerateVideo() {
    if (CanStartActivity()) {
        mTourPanel.DisableButtons();
        SetSpeed(0);
        AviDialog dialog(this, mDocument.GetDocumentFolder());
        dialog.SetVideoSettings(mVideoSettings);
        if (dialog.exec() == QDialog::Accepted) StartVideoRecording(dialog.Job());
    }
    if (activity == Activity::None) mTourPanel.ResetButtons();
}

bool Quillon3DView::StartVideoRecording(const VideoJob& job) {
    // Rendering may still be paused for the dialog that has just closed.
    if (!mDocument.IsOpen() || activity != Activity::None || job.tours.empty()) return false;
    const VideoSettings& settings = mVideoSettings = job.settings;
    settings.WriteToProfile();
    std::vector<fs::path> files;
    for (const SIM_VideoListItem& tour : job.tours) {
        if (!mDocument.IsBaseOfTour(tour.m3DFileName)) {
            Tell("To play the tour file \"" + tour.mTourFileName +
                 "\" \nyou have to load the history file \"" + tour.m3DFileName + '"');
            return false;
        }
        files.push_back(tour.mFilePath / tour.mTourFileName);
    }

    std::string problem;
    {
        const auto hold = PauseAndWait();
        if (!StartTours(files))
            problem =
                "Video recording: failure to read the first record from the first record file";
        else if (!vr_open_wmv_file(job.output.c_str(), settings.mFramesPerSecond,
                                   settings.mQualityPreset > 0, settings.mFrameWidth,
                                   settings.mFrameHeight,
                                   settings.mIsConstantBitRate ? 0 : settings.mVbrQuality, 24))
            problem = "Cannot write the video file\n\n" + job.output.string();
        else {
            vr_start_video_record();
            activity = Activity::MakingVideo;
            videoRunning = true;
            videoSize = {vr_frame_width(), vr_frame_height()};
            videoMillis = shown.videoMillis = 0;
            SetSpeed(1);
            FitScenePanelToVideo();
            mProgressDialog->show();
            return true;
        }
        mTourPlayer.Reset();
    }
    Tell(problem);
    return false;
}

void Quillon3DView::StopVideoRecording() {
    if (activity != Activity::MakingVideo) return;
    bool complete = false;
    {
        const auto hold = PauseAndWait();
        complete = vr_stop_video_record();
        videoRunning = false;
        mTourPlayer.Reset();
        SetSpeed(0);
    }
    activity = Activity::None;
    videoSize = {};
    FitScenePanelToVideo();
    mProgressDialog->hide();
    mTourPanel.ResetButtons();
    if (!complete && !mProgressDialog->IsCancelled()) Tell("The video file could not be finished.");
}

// While a video is made the panel has its shape, in the middle of the view.
void Quillon3DView::FitScenePanelToVideo() {
    QRect place = rect();
    if (videoSize.isValid()) {
        place.setSize(videoSize.scaled(size().boundedTo(videoSize / devicePixelRatioF()),
                                       Qt::KeepAspectRatio));
        place.moveCenter(rect().center());
    }
    panelHolder->setGeometry(place);
}

} // namespace orvik
