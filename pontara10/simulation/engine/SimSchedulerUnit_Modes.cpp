// The commands that start, stop and redirect the scheduler.
#include "InParallel.h"
#include "Memory.h"
#include "Prompts.h"
#include "SideRun.h"
#include "SimTextDataUnit.h"
#include <ranges>

namespace quillon {

namespace {

constexpr int kRealTimeSpeed = 100;
constexpr sHistState kSeededAndWhole{HIST_STATE_SEEDED, ivReportReady};
constexpr EnumSet<eSchedState, uint8_t> kWhenDone{SHED_STATE_REPORT_WHEN_DONE,
                                                  SHED_STATE_STATICS_WHEN_DONE};

// None is larger than all that the program has by now, the network to copy included.
int64_t CopiesThatMemoryHolds() {
    return FreeMemory() / std::max<int64_t>(UsedMemory(), 1);
}

} // namespace

// ---- both histories ----

int TScheduler::OpenRunIndex() const {
    return bRecordingMultiple ? mCurRunIndex
                              : mHistoryManager.RunOf(mHistoryManager.HistoryFileName());
}

void TScheduler::MakeHistoryWritable() {
    window.StopDazUzor();
    mHistoryManager.SwitchHistToReadOnlyMode(false);
}

// The 3D graphics file is opened only to be recorded; otherwise the last one stays as it is. A user
// who answers that this one is to be left alone now records without it.
void TScheduler::MakeHistoriesWritable() {
    MakeHistoryWritable();
    if (!mToRecord3d || m3DHistoryManager.IsWritable()) return;
    try {
        m3DHistoryManager.OpenHistoryFile(SIM_WRITE_FILE, m3DHistoryManager.MakeHistoryFileName(
                                                              net.NetworkFileName, OpenRunIndex()));
    } catch (const EFileOpenError& error) {
        context.Log("Warning", error.Message);
        mToRecord3d = false;
    }
}

// This finishes the files. False when the disk had no room for that.
bool TScheduler::MakeHistoriesReadOnly() {
    try {
        mHistoryManager.SwitchHistToReadOnlyMode(true);
        m3DHistoryManager.CloseHistoryFile();
        return true;
    } catch (const EHistoryWriteError& error) {
        AbortRun("Warning", error.Message);
        return false;
    }
}

void TScheduler::TruncateHistories(int32_t time) {
    mHistoryManager.Truncate(time);
    if (!m3DHistoryManager.IsWritable()) return;
    // It may have been switched on in the middle of a run,
    if (m3DHistoryManager.GetNumSlices() == 0 || time < m3DHistoryManager.HistoryStartTime()) {
        m3DHistoryManager.SetStartTime(time + kTicksPerSlice);
        m3DHistoryManager.mHistoryManagerState += HIST_STATE_SEEDED;
    }
    // or off for a while.
    m3DHistoryManager.Truncate(std::min(time, m3DHistoryManager.LastSliceTime()));
}

// Nobody is asked about the files that are recorded now anyway.
void TScheduler::DeleteOutdatedRun(int run) const {
    mHistoryManager.DeleteOutdatedRun(run);
    if (mToRecord3d) m3DHistoryManager.DeleteOutdatedRun(run);
}

void TScheduler::CloseHistories() {
    mHistoryManager.CloseHistoryFile();
    m3DHistoryManager.CloseHistoryFile();
    CloseTrajectoryRecording();
}

// The history begins again, with the traffic as it stands now as its only slice. The next recording
// seeds anew.
void TScheduler::RestartHistory() {
    MakeHistoryWritable();
    mHistoryManager.SetStartTime(NetworkTime());
    mHistoryManager.mHistoryManagerState -= ivReportReady;
    mHistoryManager.mHistoryManagerState += ivSeedDirty;
    mCurSimulationInterval = mSeedIntervalsNumber;
    WriteHistorySlice(mHistoryManager, false);
}

void TScheduler::SetTime(int32_t time) {
    SetNetworkTime(time);
    UpdateNodesToNetworkTime();
}

// ---- the network ----

void TScheduler::LoadIntervals(bool defaults) {
    LoadCIConfig(net, mSchedulerCIConfig);
    ReadIntervals(net, defaults);
}

void TScheduler::MakeNetwork(SIM_FileMode history) {
    CloseHistories();
    mSchedState = {};
    mSchedMode = SCHEDULER_IDLE;
    bRecording = false;
    EndSeveralRuns();
    DataAccess().ForgetMissed();
    LoadIntervals(false);
    mCurSimulationInterval = 0;
    CloseCI();
    MakeTerrainFromNetwork(true);
    SetSchedMode(SCHEDULER_IDLE); // for the new controllers
    net.SetCheckSum();
    if (history == SIM_WRITE_FILE) DeleteOutdatedRun(0);
    mHistoryManager.OpenHistoryFile(history);
}

void TScheduler::SeedWithNewData() {
    StopScheduler();
    CloseHistories();
    net.RestoreBack(true);
    DeleteOutdatedRun(0);
    SeedReason(srSeedDirty);
    SeedNetwork();
}

void TScheduler::CopyFrom(const TScheduler& other) {
    net.CopyFrom(other.net);
    static_cast<SimSchedule&>(*this) = other;
    settings = other.settings;
    leftOut = other.leftOut;
    mToRecord3d = other.mToRecord3d;
    mWriteVehTrajectoryFile = other.mWriteVehTrajectoryFile;
    mDivertedHistories = other.mDivertedHistories;
}

void TScheduler::UpdateNetwork() {
    LoadIntervals(false);
    mCurSimulationInterval = mSeedIntervalsNumber;
    CloseCI();
    SIM_NetworkTerrain::UpdateNetwork();
    const DataSum seededWith = net.seedChkSum;
    net.SetCheckSum();
    net.seedChkSum = seededWith;
    SetTime(FirstRecordTime());
    RestartHistory();
    EndSeveralRuns();
    window.DisplayPlayTime(NetworkTime());
    SeedReason(srFileChanged);
    StopScheduler();
}

void TScheduler::ChangeCIConfig(const TCICOnfig& config) {
    try {
        MakeHistoryWritable();              // by the former settings, which decide its version
    } catch (const EFileOpenError& error) { // the user wants the recording left alone
        context.Log("Warning", error.Message);
        mHistoryManager.OpenHistoryFile(SIM_READ_FILE);
        return;
    }
    mSchedulerCIConfig = config;
    if (!SaveCIConfig(net, config)) context.Log("Warning", "The CI options could not be saved.");
    UpdateNetwork();
}

// The drawn nodes go too: they refer to stored ones that may be gone already.
void TScheduler::SetForNoFile() {
    mSchedState -= SHED_STATE_SEEDING;
    mCurSimulationInterval = 0;
    for (THistoryManager* history :
         std::initializer_list<THistoryManager*>{&mHistoryManager, &m3DHistoryManager})
        history->ClearHistoryManager();
    CloseCI();
    ClearTerrain(ScheduleStartTime());
    SetSchedMode(SCHEDULER_IDLE);
    mHistoryManager.mHistoryManagerState += HIST_STATE_SEEDED;
    window.DisplaySpeed();
}

void TScheduler::DirtySeedAndRun(bool bTimingData) {
    sHistState& state = mHistoryManager.mHistoryManagerState;
    if (bTimingData) state += ivSeedDirtyData;
    state = state.Without(kSeededAndWhole) + ivSeedDirty;
    net.SetCheckSum();
}

// ---- playing ----

bool TScheduler::CancelPendingVideo() {
    return !window.VideoIsRecording() && !std::exchange(mVideoFileName, {}).empty();
}

// True when a video was asked for.
bool TScheduler::RefuseVideo(const std::string& reason) {
    if (!CancelPendingVideo()) return false;
    Prompts().Message({reason + "\nVideo recording is stopped.", mtInformation, mbOK, "Quillon"});
    window.StopVideoRecord();
    return true;
}

void TScheduler::SetPace(int tickSpd) {
    mTicksPerPlayDecaSecond =
        mSchedMode == SCHEDULER_PLAY_REC && IsRealTime() ? kRealTimeSpeed : tickSpd;
    SetInitialPlayTicks();
}

void TScheduler::StartPlayback(eSchedMode mode, int tickSpd) {
    SetSchedMode(mode);
    SetPace(tickSpd);
    PaintDynamic(100);
    window.DisplaySpeed();
}

void TScheduler::StartPlayMode(int tickSpd) {
    const std::string unrecorded =
        "The simulation must be reseeded and recorded before creating a video file.";
    if (!IsSeeded()) {
        if (!RefuseVideo(unrecorded)) StartPlayAndRecordMode(tickSpd);
    } else if (GetStartHistTime() >= GetEndHistTime()) {
        RefuseVideo(unrecorded);
    } else if (NetworkTime() == GetEndHistTime()) {
        RefuseVideo("The current time is at the end of simulation.");
        StartPlayAndRecordMode(tickSpd);
    } else if (NetworkTime() < GetStartHistTime()) {
        RefuseVideo("The current time is before of the simulation start time.");
    } else if (NetworkTime() > GetEndHistTime()) {
        RefuseVideo("The current time is after the end of simulation.");
    } else {
        StartPlayback(SCHEDULER_PLAY, tickSpd);
    }
}

void TScheduler::StartReversePlayMode(int tickSpd) {
    if (NetworkTime() > GetStartHistTime() + kTicksPerSlice && NetworkTime() <= GetEndHistTime())
        StartPlayback(SCHEDULER_REV_PLAY, tickSpd);
}

void TScheduler::StopScheduler() {
    if (IsSeedingOrRecording()) {
        window.CloseStatus();
        EndSeveralRuns();
        window.FillRunCombo();
        if (IsSeeding()) mHistoryManager.mHistoryManagerState -= kSeededAndWhole;
        mSchedState = {};
    }
    const eSchedMode stopped = mSchedMode;
    SetSchedMode(SCHEDULER_IDLE);
    if (stopped == SCHEDULER_PLAY_REC && IsRealTime() && IsSeeded()) SeekTo(GetEndHistTime());
    if (stopped == SCHEDULER_REV_PLAY)
        SeekHistory(std::max(NetworkTime() - kTicksPerSlice, GetStartHistTime()));
    PaintDynamic(100);
    window.DisplaySpeed();
    MakeHistoriesReadOnly();
}

void TScheduler::SeekSchedulerTime(SIM_TimeOffsetEnum reference, int32_t time_offset) {
    if (IsRealTime() && IsSeedingOrRecording()) return;
    if (mSchedMode == SCHEDULER_PLAY_REC) StopScheduler();
    const int64_t origin =
        reference == OFFSET_FROM_CURRENT_TIME ? NetworkTime() : GetStartHistTime();
    const int64_t goal = reference == OFFSET_NONE_FROM_START_TIME ? origin : origin + time_offset;
    SeekTo(static_cast<int32_t>(
        std::max<int64_t>(std::min<int64_t>(goal, LastSliceOfHistory()), GetStartHistTime())));
}

// Beyond the history the simulation runs on to that time.
void TScheduler::SeekTo(int32_t time) {
    if (time == NetworkTime()) return;
    if (time <= GetEndHistTime()) {
        SeekHistory(time);
        PaintDynamic(100);
        SetInitialPlayTicks();
    } else if (!IsSeeded()) {
        SeedReason(srSeedDirty);
        SeedNetwork();
    } else if ((NetworkTime() == GetEndHistTime() || SeekHistory(GetEndHistTime())) &&
               PrepareToRecord() && !IsRealTime()) {
        StartPlayAndRecordMode(std::abs(mTicksPerPlayDecaSecond));
        mPlayRecDestTime = time;
    }
}

// ---- recording ----

void TScheduler::SeedNetwork() {
    mHistoryManager.mHistoryManagerState = {};
    MakeHistoriesWritable();
    mHistoryManager.SetStartTime(FirstRecordTime());
    mSchedState += SHED_STATE_SEEDING;
    mCurSimulationInterval = 0;
    ClearVehs();
    // the controllers begin with the stored timings, not with the last of a former run
    net.RestoreBack(true);
    InitSignalHeads();
    SetTime(ScheduleStartTime());
    SetSchedMode(SCHEDULER_IDLE);
    ShowStatus("Seeding Network", FirstRecordTime());
    window.DisplaySpeed();
    SetInitialPlayTicks();
}

bool TScheduler::PrepareToRecord() {
    if (NetworkTime() >= LastSliceOfHistory()) return false;
    mCurSimulationInterval = std::min(mCurSimulationInterval, mIntervalsNumber - 1);
    if (GetStartHistTime() > ScheduledFinishTime() || GetEndHistTime() < FirstRecordTime())
        mHistoryManager.mHistoryManagerState += ivSeedDirtyData;
    if (mHistoryManager.mHistoryManagerState.Has(ivSeedDirtyData)) {
        if (DontAskMessageDlg(
                "Network must be reseeded before recording.  Do you wish to continue?",
                mtInformation, mbOK | mbCancel, "SeedRecord") != mrOk)
            return false;
        SeedReason(srSeedDirty);
        SeedNetwork();
    } else if (!IsSeeded()) {
        SeedReason(srSeedDirty);
        SeedNetwork();
    } else {
        return PrepareToGoOn();
    }
    return true;
}

// A run that was only halted goes on as it stands, any other from a recorded slice, so that the
// next one follows it without a gap, and with the volumes of its interval.
bool TScheduler::PrepareToGoOn() {
    const int32_t recorded = std::clamp(NetworkTime(), GetStartHistTime(), GetEndHistTime());
    if (bTimeData && recorded != GetEndHistTime()) {
        context.Log("Record", "Can only record at end of simulation when using timing data");
        return false;
    }
    if (NetworkTime() == GetEndHistTime() && bValidLinks) return true;
    return GoOnFrom(recorded) && (bTimeData || StartIntervalAtTime());
}

void TScheduler::StartPlayAndRecordMode(int tickSpd) {
    if (IsSeedingOrRecording()) return;
    if (mSchedMode == SCHEDULER_PLAY_REC) {
        SetPace(tickSpd);
        return window.DisplaySpeed();
    }
    if (!PrepareToRecord()) return;
    MakeHistoriesWritable();
    mHistoryManager.mHistoryManagerState -= ivReportReady;
    m3DHistoryManager.mHistoryManagerState -= ivReportReady;
    SetSchedMode(SCHEDULER_PLAY_REC);
    if (!IsSeeding() && IsSeeded()) {
        mCurSimulationInterval = std::max(IntervalAt(NetworkTime()), mSeedIntervalsNumber);
        TruncateHistories(NetworkTime());
        SetPace(tickSpd);
        PaintDynamic(100);
    }
    window.DisplaySpeed();
    mPlayRecDestTime = LastSliceOfHistory();
}

void TScheduler::StartRecordMode() {
    if (IsRealTime() && IsSeedingOrRecording()) return;
    const std::filesystem::path name = mHistoryManager.HistoryFileName();
    // One that its user has deleted can't be finished before it is made anew.
    for (THistoryManager* history :
         std::initializer_list<THistoryManager*>{&mHistoryManager, &m3DHistoryManager})
        if (std::error_code ignored; !std::filesystem::exists(history->HistoryFileName(), ignored))
            history->ClearHistoryManager();
    try {
        mHistoryManager.OpenHistoryFile(SIM_WRITE_FILE, name);
    } catch (const EFileOpenError&) {
        mHistoryManager.OpenHistoryFile(SIM_READ_FILE, name);
        return;
    }
    MakeHistoriesWritable();
    // The seeding of a run in real time is never used again.
    if (IsRealTime()) mHistoryManager.mHistoryManagerState += ivSeedDirty;
    if (NeedsReseeding() || !ReplaySeeding()) SeedNetwork();
    SetSchedMode(SCHEDULER_RECORD);
    SetInitialPlayTicks();
}

bool TScheduler::NeedsReseeding() {
    const auto hasSeeding = [this](const THistoryManager& history) {
        return history.mHistoryManagerState.Has(HIST_STATE_SEEDED) &&
               history.HistoryStartTime() == FirstRecordTime();
    };
    sSeedReasons reasons;
    if (!hasSeeding(mHistoryManager) || mHistoryManager.mHistoryManagerState.Has(ivSeedDirty))
        reasons += srSeedDirty;
    if (mToRecord3d && !hasSeeding(m3DHistoryManager)) reasons += sr3dSeedDirty;
    if (bTimeData) reasons += srTimeData;
    sdReason += reasons;
    return !reasons.Empty();
}

// The history's first slice is the traffic at the end of the seeding.
bool TScheduler::ReplaySeeding() {
    TruncateHistories(FirstRecordTime());
    mHistoryManager.mHistoryManagerState -= ivReportReady;
    if (!GoOnFrom(FirstRecordTime())) return false;
    mCurSimulationInterval = mSeedIntervalsNumber;
    ShowStatus("Recording", ScheduledFinishTime());
    return true;
}

// With what that slice holds, and nothing else of the time before it.
bool TScheduler::GoOnFrom(int32_t time) {
    InitSignalHeads();
    SetTime(time);
    return SeekHistory(time);
}

void TScheduler::RecordMultiple(int runs, int firstRunIndex) {
    StopScheduler();
    if (!mHistoryManager.DeleteMultiRunFiles() || !window.TakeSavedNetwork()) return;
    std::vector<int> numbers;
    std::string taken;
    for (int run = firstRunIndex; std::ssize(numbers) < runs; ++run)
        if (mHistoryManager.IsOfAnotherNetwork(run))
            taken += "\n" + std::to_string(run);
        else
            numbers.push_back(run);
    if (!taken.empty())
        Prompts().Message({"The files of these runs would be those of other networks in this "
                           "folder, so the next free numbers are recorded instead.\n" +
                           taken});
    RecordRuns(numbers);
}

void TScheduler::RecordForReports() {
    // noted before the stop, which drops those of several that are not whole yet
    std::set<int> runs = mRunsToRecord;
    for (const auto& side : mSideRuns) runs.insert(side->Run());
    for (const int run : mHistoryManager.ListRuns()) runs.insert(run);
    if (IsSeedingOrRecording()) StopScheduler();
    if (!window.TakeSavedNetwork()) return;
    std::erase_if(runs, [this](int run) {
        return run == OpenRunIndex() ? DataAvailable() : mHistoryManager.HoldsWholeRun(run);
    });
    if (runs.empty()) return StartRecordMode();
    StopScheduler();
    RecordRuns(std::vector(runs.begin(), runs.end()));
}

void TScheduler::RecordRuns(std::span<const int> runs) {
    CloseHistories();
    bRecordingMultiple = true;
    // Whatever there is to ask about their files is asked now.
    for (const int run : runs | std::views::reverse) {
        mCurRunIndex = run;
        DeleteOutdatedRun(run);
        OpenRun();
        mRunsToRecord.insert(run);
    }
    mCurRunIndex = TakeNextRun();
    SeedNetwork();
    SetSchedMode(SCHEDULER_RECORD);
    StartSideRuns();
    SetInitialPlayTicks();
}

void TScheduler::StartRun() {
    OpenRun();
    SeedNetwork();
}

void TScheduler::OpenRun() {
    try {
        m3DHistoryManager.CloseHistoryFile();
        mHistoryManager.OpenHistoryFile(SIM_WRITE_FILE);
        MakeHistoriesWritable();
    } catch (const EFileOpenError&) {
        EndSeveralRuns();
        throw;
    }
}

// What keeps to the clock, or has a test box, can only run once at a time.
void TScheduler::StartSideRuns() {
    if (IsRealTime() || IsCIActive()) return;
    const auto others = std::min<int64_t>(std::ssize(mRunsToRecord), ThreadsForLongWork());
    mSideRuns.resize(static_cast<std::size_t>(std::min(others, CopiesThatMemoryHolds())));
    try {
        InParallel(static_cast<int>(mSideRuns.size()), [this](int number) {
            mSideRuns[static_cast<std::size_t>(number)] = std::make_unique<SideRun>(*this);
        });
    } catch (const std::bad_alloc&) {} // those that there are take the runs of the others
    std::erase(mSideRuns, nullptr);
    for (const auto& side : mSideRuns) side->Begin(TakeNextRun());
}

int TScheduler::TakeNextRun() {
    return mRunsToRecord.extract(mRunsToRecord.begin()).value();
}

void TScheduler::EndSeveralRuns() {
    bRecordingMultiple = false;
    mRunsToRecord.clear();
    mSideRuns.clear();
}

void TScheduler::Erase() {
    StopScheduler();
    SetTime(FirstRecordTime());
    if (IsSeeded()) SeekHistory(GetStartHistTime());
    SetNetworkTime(FirstRecordTime()); // of a schedule that may have changed
    RestartHistory();
    mSchedState -= kWhenDone;
    MakeHistoriesReadOnly();
    PaintDynamic(100);
}

} // namespace quillon
