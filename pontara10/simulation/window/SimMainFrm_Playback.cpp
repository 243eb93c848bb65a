#include "CommonExceptionsUnit.h"
#include "Folders.h"
#include "PlaybackBar.h"
#include "Prompts.h"
#include "SafeFileWriter.h"
#include "SimMainFrm.h"
#include "SimRecordMultiFrm.h"
#include "SimReportwnFrm.h"
#include "SimSettings.h"
#include "SimstatusFrm.h"
#include <QApplication>

namespace quillon {

void TQL7FrameWnd::ConnectPlaybackBar() {
    const auto steering = [this]<typename... Values>(void (TQL7FrameWnd::*control)(Values...)) {
        return [this, control](Values... values) { Steer([&] { (this->*control)(values...); }); };
    };
    PlaybackBar& bar = *dxPlaybackTab;
    bar.onRewind = steering(&TQL7FrameWnd::RewindClick);
    bar.onFrameBack = steering(&TQL7FrameWnd::FrameBackClick);
    bar.onPlayPause = steering(&TQL7FrameWnd::dxbPlayPauseClick);
    bar.onFrameForward = steering(&TQL7FrameWnd::FrameAdvClick);
    bar.onFastForward = steering(&TQL7FrameWnd::FFClick);
    bar.onSpeed = steering(&TQL7FrameWnd::SetPlaySpeed);
    bar.onRun = steering(&TQL7FrameWnd::ChooseRun);
    bar.onSeek = [this](int32_t offset) { Steer([&] { Seek(OFFSET_FROM_START_TIME, offset); }); };
    statusWindow->onStop = [this] { Steer([this] { scheduler.StopScheduler(); }); };
    statusWindow->onWhy = [this] { LogSeedReasons(scheduler); };
}

// ---- playing ----

void TQL7FrameWnd::SetPlaySpeed(int index) {
    if (!scheduler.IsSeedingOrRecording()) {
        if (index == PlaybackBar::kStop)
            scheduler.StopScheduler();
        else if (index < PlaybackBar::kStop)
            scheduler.StartReversePlayMode(PlaybackBar::MillisecondsATick(index));
        else
            scheduler.StartPlayMode(PlaybackBar::MillisecondsATick(index));
    }
    DisplaySpeed(); // that which holds, whatever was chosen
}

void TQL7FrameWnd::DisplaySpeed() {
    dxPlaybackTab->ShowSpeed(scheduler.GetSpd());
    UpdateCommands();
}

void TQL7FrameWnd::DisplayPlayTime(int32_t tCur) {
    dispTime = tCur;
    dxPlaybackTab->ShowTime({.start = scheduler.GetStartHistTime(),
                             .now = tCur,
                             .finish = scheduler.ScheduledFinishTime()});
}

void TQL7FrameWnd::dxbPlayPauseClick() {
    dxPlaybackTab->IsPlaying() ? scheduler.StopScheduler() : SetPlaySpeed(PlaybackBar::kRealTime);
}

void TQL7FrameWnd::Seek(SIM_TimeOffsetEnum reference, int32_t offset) {
    if (scheduler.IsSeedingOrRecording()) return;
    mCurVideoFrameTick = lastVideoFrameTick = 0; // a video's clock counts from the last jump
    scheduler.SeekSchedulerTime(reference, offset);
}

void TQL7FrameWnd::ContinuousPlay1Click() {
    mContinuousPlay = !mContinuousPlay;
    Settings().WriteBool(kOptionsSection, "Continuous", mContinuousPlay);
}

// ---- recording ----

void TQL7FrameWnd::RecordBtnClick() {
    if (!scheduler.IsSeedingOrRecording() && TakeSavedNetwork()) scheduler.StartRecordMode();
    DisplaySpeed();
}

void TQL7FrameWnd::SyncPlayClick() {
    if (TakeSavedNetwork()) scheduler.StartPlayAndRecordMode(scheduler.mTicksPerPlayDecaSecond);
}

void TQL7FrameWnd::EraseBtnClick() {
    scheduler.Erase();
    FillRunCombo();
}

// The simulation goes on from the time that is shown.
void TQL7FrameWnd::CutRecording() {
    if (scheduler.IsSeedingOrRecording()) return;
    scheduler.StopScheduler();
    TTrafHistoryManager& history = scheduler.mHistoryManager;
    history.SwitchHistToReadOnlyMode(false);
    history.Truncate(std::min(scheduler.NetworkTime(), history.LastSliceTime()));
    scheduler.mCurSimulationInterval = scheduler.nSeedIntvls();
    scheduler.PaintDynamic(100);
    FrameAdvClick();
}

void TQL7FrameWnd::ShowStatus(const std::string& caption, int32_t endTime) {
    reportsAwaitUser = false; // those of the former recording
    scheduler.ClearCountInfo();
    statusWindow->Show(caption, endTime);
    statusWindow->UpdateWnd(scheduler);
}

void TQL7FrameWnd::UpdateStatus() {
    statusWindow->UpdateWnd(scheduler);
}

void TQL7FrameWnd::CloseStatus() {
    statusWindow->hide();
}

// ---- runs ----

void TQL7FrameWnd::RecordMultiClick() {
    if (const auto runs = TRecordMult(this).Show())
        RecordSeveral([&] { scheduler.RecordMultiple(runs->number, runs->first); });
}

void TQL7FrameWnd::RecordSeveral(const std::function<void()>& start) {
    try {
        start();
    } catch (const EFileOpenError& error) { // the user wants an older run's file left alone
        LogWarning(error);
        scheduler.mHistoryManager.OpenHistoryFile(SIM_READ_FILE);
        FillRunCombo();
    }
}

ISimWindow::OldRuns TQL7FrameWnd::AskToDeleteRuns(const std::vector<std::filesystem::path>& names) {
    switch (TMultiRunFileList(this, names).exec()) {
    case mrYes: return OldRuns::Delete;
    case mrNo: return OldRuns::Keep;
    default: return OldRuns::RecordNothing;
    }
}

bool TQL7FrameWnd::MayStoreSettings() {
    const std::filesystem::path& network = mQuillonFrameNet.NetworkFileName;
    if (!isReadOnly || !isReadOnly(network)) return true;
    const std::filesystem::path settings = TCNetwork::SideSettingsPath(network);
    const bool areKept = MayWrite(settings) && MayWrite(settings.parent_path());
    return !areKept ||
           Prompts().Message({"This file was not opened with write privileges.\n"
                              "The settings are kept beside it, for everybody who simulates it.\n"
                              "Do you want to save anyways?",
                              mtConfirmation, mbYes | mbNo}) == mrYes;
}

void TQL7FrameWnd::FillRunCombo() {
    const TTrafHistoryManager& history = scheduler.mHistoryManager;
    const std::vector<int> runs = history.ListRuns();
    const auto open = std::ranges::find(runs, history.HistoryFileName(), [&](int run) {
        return history.PlaceOf(history.MakeHistoryFileName(mQuillonFrameNet.NetworkFileName, run));
    });
    dxPlaybackTab->ShowRuns(runs, open == runs.end() ? 0 : *open);
}

void TQL7FrameWnd::ChooseRun(int run) {
    TTrafHistoryManager& history = scheduler.mHistoryManager;
    scheduler.StopScheduler();
    scheduler.CloseTrajectoryRecording();
    try {
        history.OpenHistoryFile(SIM_READ_FILE,
                                history.MakeHistoryFileName(mQuillonFrameNet.NetworkFileName, run));
    } catch (const EFileOpenError&) { // the user has been told, and wants that file left alone
        history.OpenHistoryFile(SIM_READ_FILE);
    }
    FillRunCombo();
    if (!history.mHistoryManagerState.Has(HIST_STATE_SEEDED)) return scheduler.SeedNetwork();
    // also where the other run stood at that time
    scheduler.SeekHistory(scheduler.GetStartHistTime());
    SetPlaySpeed(PlaybackBar::kRealTime);
}

// ---- results ----

void TQL7FrameWnd::RecordForResults(bool reports) {
    if (reports || scheduler.bRecordingMultiple)
        return RecordSeveral([this] { scheduler.RecordForReports(); });
    if (scheduler.IsSeedingOrRecording()) scheduler.StopScheduler();
    RecordBtnClick();
}

TQL7FrameWnd::Results TQL7FrameWnd::RecordBeforeResults(eSchedState wanted) {
    const bool reports = wanted == SHED_STATE_REPORT_WHEN_DONE;
    const bool records = scheduler.IsSeedingOrRecording();
    const bool hasFormer = records || scheduler.DataAvailable();
    if (!hasFormer || IsSavedAnew()) {
        const char* question =
            hasFormer ? "The network, or a data file that it reads, has changed since it was "
                        "recorded.  Click OK to record it anew now, or Cancel to see the results "
                        "that there are."
            : reports ? "To create reports, MOE data for all intervals must be recorded.  Click OK "
                        "to record data now?"
                      : "To show static graphics, MOE data for all intervals must be recorded.  "
                        "Click OK to record data now?";
        // Nobody loses recordings for an answer that he gave when there were none.
        const int answer = hasFormer ? Prompts().Message({question, mtInformation, mbOK | mbCancel})
                                     : DontAskMessageDlg(question, mtInformation, mbOK | mbCancel,
                                                         reports ? "RecordSeed" : "StaticRecord");
        if (answer != mrOk && !records) return hasFormer ? Results::Ready : Results::Declined;
        if (answer == mrOk) RecordForResults(reports);
        if (!scheduler.IsSeedingOrRecording()) return Results::Declined;
    } else if (!records) {
        return Results::Ready;
    }
    scheduler.mSchedState += wanted;
    SetStatus(reports ? "Reports available after recording"
                      : "Static Graphics available after recording");
    return Results::AfterRecording;
}

void TQL7FrameWnd::CreateReports() {
    const Results results = RecordBeforeResults(SHED_STATE_REPORT_WHEN_DONE);
    // the network may be gone, if what was saved can't be simulated
    if (results != Results::AfterRecording && scheduler.mFileIsReady) RunReportSetup();
}

// Who has waited for results gets them, whatever has been saved meanwhile.
void TQL7FrameWnd::TellOfChanges() {
    SetStatus(IsSavedAnew() ? "The network has changed since this was recorded" : "");
}

// As in the editor, which may be a window of this program or one of its own, or in a dialog of the
// simulation. Its lists of what was found are no such place.
bool TQL7FrameWnd::UserIsElsewhere() const {
    const QWidget* active = QApplication::activeWindow();
    while (active && active != this && !active->isModal()) active = active->parentWidget();
    return active != this;
}

// The dialog would take the keys of who types elsewhere, so it waits until he turns to this window.
void TQL7FrameWnd::ShowReportSetup() {
    TellOfChanges();
    reportsAwaitUser = true;
    if (UserIsElsewhere()) return QApplication::alert(this);
    // not from within the scheduler's work, which the dialog may start anew
    QTimer::singleShot(0, this, [this] {
        Steer([this] {
            if (std::exchange(reportsAwaitUser, false) && scheduler.DataAvailable())
                RunReportSetup();
        });
    });
}

void TQL7FrameWnd::RunReportSetup() {
    SetPlaySpeed(PlaybackBar::kStop);
    if (TfrmSimReportSetup(this, scheduler).Show() == TfrmSimReportSetup::Wanted::RecordNow)
        RecordMultiClick();
}

} // namespace quillon
