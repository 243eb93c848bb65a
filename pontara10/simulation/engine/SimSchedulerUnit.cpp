// The scheduler's loop: a unit of work in each mode, its pace, and how the modes end.
#include "SimSchedulerUnit.h"
#include "Prompts.h"
#include "SideRun.h"
#include "SimHelpers.h"
#include "SimSignalUnit.h"
#include "SimTextDataUnit.h"
#include "SimVehTypesUnit.h"

namespace quillon {

namespace {

constexpr int kMsPerTick = 100, kMsPerSlice = kTicksPerSlice * kMsPerTick;
constexpr uint32_t kPlayPaintPeriod = 50, kRecordPaintPeriod = 1000; // milliseconds
// of one call: the window must not freeze where playing is slower than the clock
constexpr uint32_t kLongestWork = 100;
constexpr int kIdleSleep = 10;

uint32_t TickDiff(uint32_t earlier, uint32_t later) {
    return later - earlier;
}

// How far playback has come from the slice before the current one to that
int PercentOfSlice(int64_t targetMs, int64_t sliceMs) {
    return static_cast<int>(
        std::clamp<int64_t>((targetMs - sliceMs + kMsPerSlice) * 100 / kMsPerSlice, 0, 100));
}

} // namespace

TScheduler::TScheduler(TSNetwork& a_net, ISimWindow& a_window)
    : SIM_NetworkTerrain(a_net, *this, a_window), net(a_net), mHistoryManager(context),
      m3DHistoryManager(context), window(a_window) {
    hooks = this;
    net.inputs = this;
}

TScheduler::~TScheduler() {
    for (THistoryManager* history :
         std::initializer_list<THistoryManager*>{&mHistoryManager, &m3DHistoryManager}) {
        try {
            history->CloseHistoryFile();
        } catch (const std::exception& error) {
            context.Log("Warning", error.what());
            if (dynamic_cast<const EHistoryWriteError*>(&error)) history->KeepWholeSlices();
        }
    }
    ClearTerrain(0);
    net.inputs = nullptr;
}

std::shared_ptr<::TSignalController> TScheduler::MakeController(TCNode& node) {
    return MakeSignalController(context, node);
}

DataSum TScheduler::CheckSum() const {
    // Earlier versions recorded counts from a file without the study: such a run is out of date.
    const uint32_t countsWithStudy = bVolData && net.hasStudy ? 1 : 0;
    return IntervalsCheckSum() + gFuelInfoManager.CheckSum() + gVehicleTypes->checkSum() +
           DataFilesCheckSum(net) + countsWithStudy;
}

uint16_t TScheduler::SettingsSum() const {
    return SettingsCheckSum(DataChoice(net) + gVehicleTypes->Behaviour());
}

bool TScheduler::HasSettingsOf(const THistoryInfo& recording) const {
    return recording.settingsSum == 0 || recording.settingsSum == SettingsSum();
}

// The files' extras are made of the network, so they are finished while it stands.
void TScheduler::FlushHistory(const TSNetwork& cleared) {
    if (&cleared != &net) return;
    if (IsSeeded()) mHistoryManager.FlushFile();
}

TDataAcc& TScheduler::DataAccess() {
    if (!gSimDataAcc) gSimDataAcc = std::make_unique<TDataAcc>(net);
    return *gSimDataAcc;
}

int TScheduler::NodeCIRecordId(int node, int& type, int& map) const {
    const auto& records = mSchedulerCIConfig.mCIConfigRecords;
    for (int port = 1; IsCIActive() && port <= records.last; ++port) {
        if (records[port].node != node) continue;
        type = records[port].type;
        map = records[port].map;
        return port;
    }
    return 0;
}

// The ports must be free before new controllers ask for them.
void TScheduler::CloseCI() {
    bool closed = false;
    for (TSignalized* signal : Signals()) {
        if (!signal->mSignalController || !signal->mSignalController->UsesTestBox()) continue;
        signal->mActuatedController = nullptr;
        signal->mSignalController.reset();
        signal->drawn.mSignalController.reset();
        closed = true;
    }
    if (closed) window.Sleep(100); // for the threads that serve them to end
}

// ---- modes ----

void TScheduler::SetSchedMode(eSchedMode mode) {
    mSchedMode = mode;
    if (window.VideoIsRecording()) window.StopVideoRecord();
    CloseTrajectoryRecording();
}

int TScheduler::GetSpd() const {
    if (mSchedMode == SCHEDULER_IDLE || mSchedMode == SCHEDULER_RECORD) return 5;
    constexpr int kFastSpeeds[] = {12, 25, 50, 100};
    const auto slowness =
        static_cast<int>(std::ranges::find(kFastSpeeds, mTicksPerPlayDecaSecond) - kFastSpeeds);
    return mSchedMode == SCHEDULER_REV_PLAY ? slowness : 10 - slowness;
}

void TScheduler::ShowStatus(const std::string& work, int32_t endTime) {
    window.ShowStatus(bRecordingMultiple ? work + ", Run " + std::to_string(mCurRunIndex) : work,
                      endTime);
}

// ---- pace ----

void TScheduler::SetInitialPlayTicks() {
    mPlayInitialTicks = window.TickCount();
    mPlayInitialNetworkTicks = NetworkTimeMs();
}

// The network time that should be on the screen now
int64_t TScheduler::PlayTargetMs() {
    const int64_t elapsed = TickDiff(mPlayInitialTicks, window.TickCount());
    if (IsSeedingOrRecording()) return mPlayInitialNetworkTicks + elapsed;
    if (mSchedMode == SCHEDULER_PLAY && window.VideoIsRecording()) {
        window.mCurVideoFrameTick +=
            Round(window.VideoFramePeriodMillis() * window.VideoRecordSpeed());
        return mPlayInitialNetworkTicks + window.mCurVideoFrameTick;
    }
    const int64_t speed = std::max(mTicksPerPlayDecaSecond, 1),
                  played = (elapsed * kMsPerTick + speed / 2) / speed;
    return mPlayInitialNetworkTicks + (mSchedMode == SCHEDULER_REV_PLAY ? -played : played);
}

bool TScheduler::WaitsForTestBox() {
    if (!IsCIActive() || window.TestBoxReady(NetworkTime())) return false;
    window.Sleep(1); // a step that is due must not wait
    return true;
}

bool TScheduler::IsAheadOfTheClock() {
    return IsRealTime() && NetworkTimeMs() > PlayTargetMs();
}

bool TScheduler::RepaintDue() const {
    const uint32_t sincePaint = TickDiff(mLastPaintTicks, window.TickCount());
    if (IsSeedingOrRecording()) return IsRealTime() || sincePaint >= kRecordPaintPeriod;
    if (mSchedMode == SCHEDULER_PLAY && window.VideoIsRecording()) return true;
    return mSchedMode != SCHEDULER_IDLE && sincePaint >= kPlayPaintPeriod;
}

// ---- work ----

void TScheduler::DoWork() {
    if (!mFileIsReady) return window.Sleep(kIdleSleep);
    try {
        if (!TendSideRuns()) return;
        if (IsSeeding())
            Seed();
        else if (mSchedMode == SCHEDULER_RECORD)
            Record();
        else if (mSchedMode == SCHEDULER_REV_PLAY)
            PlayBackwards();
        else if (mSchedMode != SCHEDULER_IDLE)
            Play();
    } catch (const EHistoryWriteError& error) {
        AbortRun("Warning", error.Message);
    } catch (const std::exception& error) {
        mLacksMemory = dynamic_cast<const std::bad_alloc*>(&error);
        if (mLacksMemory && EndSideRunsForTheirMemory()) return SeedNetwork();
        mFileIsReady = false; // first: what has failed may be the painting
        context.Log("Warning", error.what());
        StopScheduler();
    }
}

void TScheduler::Seed() {
    if (WaitsForTestBox() || IsAheadOfTheClock()) return;
    if (mCurSimulationInterval >= mSeedIntervalsNumber) return EndSeeding();
    AdvanceSimulation(false);
    if (!RepaintDue()) return;
    PaintDynamic(100);
    window.UpdateStatus();
}

void TScheduler::Record() {
    if (WaitsForTestBox() || IsAheadOfTheClock()) return;
    if (!ReachedEnd())
        AdvanceSimulation(true);
    else if (AwaitsSideRuns())
        window.Sleep(kIdleSleep);
    else
        return EndRecording();
    if (!RepaintDue()) return;
    window.UpdateStatus();
    PaintDynamic(100);
}

void TScheduler::Play() {
    const eSchedMode mode = mSchedMode;
    if (mode == SCHEDULER_PLAY_REC && WaitsForTestBox()) return;
    const int64_t target = PlayTargetMs();
    const uint32_t begun = window.TickCount();
    while (NetworkTimeMs() < target) {
        if (ReachedEnd())
            return EndPlay(mode == SCHEDULER_PLAY_REC && NetworkTime() >= mPlayRecDestTime);
        if (mode == SCHEDULER_PLAY)
            PlayHistorySlice();
        else
            AdvanceSimulation(true);
        if (mSchedMode != mode) return;
        if (FallsBehind(begun) && NetworkTimeMs() < target) {
            SetInitialPlayTicks();
            break;
        }
    }
    if (RepaintDue()) PaintDynamic(PercentOfSlice(target, NetworkTimeMs()));
}

void TScheduler::PlayBackwards() {
    int64_t target = PlayTargetMs();
    const uint32_t begun = window.TickCount();
    while (NetworkTimeMs() - kMsPerSlice >= target) {
        if (ReachedEnd()) return EndReversePlay();
        if (!SeekHistory(NetworkTime() - kTicksPerSlice)) return;
        if (FallsBehind(begun) && NetworkTimeMs() - kMsPerSlice >= target) {
            SetInitialPlayTicks();
            target = NetworkTimeMs();
        }
    }
    if (RepaintDue()) PaintDynamic(PercentOfSlice(target, NetworkTimeMs()));
}

// A video has its own clock.
bool TScheduler::FallsBehind(uint32_t begun) const {
    return TickDiff(begun, window.TickCount()) >= kLongestWork && !window.VideoIsRecording();
}

// ---- ends ----

bool TScheduler::ReachedEnd() const {
    switch (mSchedMode) {
    case SCHEDULER_PLAY_REC:
        return NetworkTime() >= std::min(ScheduledFinishTime(), mPlayRecDestTime);
    case SCHEDULER_RECORD: return NetworkTime() >= ScheduledFinishTime();
    case SCHEDULER_PLAY: return NetworkTime() >= GetEndHistTime();
    case SCHEDULER_REV_PLAY: return NetworkTime() - kTicksPerSlice <= GetStartHistTime();
    case SCHEDULER_IDLE: break;
    }
    return false;
}

void TScheduler::EndPlay(bool destinationReached) {
    if (RepaintDue()) PaintDynamic(100);
    const bool again = window.ContinuousPlay() && !destinationReached;
    SetSchedMode(again ? SCHEDULER_PLAY : SCHEDULER_IDLE);
    if (again) SeekSchedulerTime(OFFSET_FROM_START_TIME, 0);
    window.DisplaySpeed();
    MakeHistoriesReadOnly();
}

void TScheduler::EndReversePlay() {
    SeekHistory(GetStartHistTime());
    PaintDynamic(100);
    SetSchedMode(SCHEDULER_IDLE);
    window.DisplaySpeed();
}

void TScheduler::EndSeeding() {
    SetSchedMode(SCHEDULER_RECORD);
    ShowStatus("Recording", ScheduledFinishTime());
    if (RepaintDue()) PaintDynamic(100);
    m3DHistoryManager.SetStartTime(GetStartHistTime());
    WriteSlices(true);
    mSchedState -= SHED_STATE_SEEDING;
    mHistoryManager.mHistoryManagerState += HIST_STATE_SEEDED;
    m3DHistoryManager.mHistoryManagerState += HIST_STATE_SEEDED;
    if (!IsRealTime() && !GoOnFrom(FirstRecordTime())) return; // as every later recording does
    SetInitialPlayTicks();
}

void TScheduler::EndRecording() {
    SetSchedMode(SCHEDULER_IDLE);
    window.DisplaySpeed();
    window.CloseStatus();
    PaintDynamic(100);
    if (!MakeHistoriesReadOnly() || (bRecordingMultiple && StartNextRun())) return;
    if (mSchedState.Has(SHED_STATE_REPORT_WHEN_DONE)) {
        mSchedState -= SHED_STATE_REPORT_WHEN_DONE;
        window.ShowReportSetup();
    } else if (mSchedState.Has(SHED_STATE_STATICS_WHEN_DONE)) {
        mSchedState -= SHED_STATE_STATICS_WHEN_DONE;
        window.doMapDisplay();
    } else {
        SeekSchedulerTime(OFFSET_FROM_START_TIME, 0);
        StartPlayMode(mTicksPerPlayDecaSecond);
    }
}

// After the last of several runs comes the network's own, unless that stands already.
bool TScheduler::StartNextRun() {
    CloseHistories();
    if (!mRunsToRecord.empty()) {
        mCurRunIndex = TakeNextRun();
        StartRun();
        return true;
    }
    EndSeveralRuns();
    window.FillRunCombo();
    mHistoryManager.DeleteOutdatedRun(0);
    mHistoryManager.OpenHistoryFile(SIM_READ_FILE);
    if (DataAvailable()) return false;
    if (mToRecord3d) m3DHistoryManager.DeleteOutdatedRun(0);
    StartRecordMode();
    return true;
}

// Who has ended gets the next run, unless it found no memory: then others take its own. False when
// one was stopped, which ends them all.
bool TScheduler::TendSideRuns() {
    for (auto side = mSideRuns.begin(); side != mSideRuns.end();) {
        if ((*side)->IsAtWork()) {
            ++side;
            continue;
        }
        if ((*side)->LacksMemory()) {
            mRunsToRecord.insert((*side)->Run());
            side = mSideRuns.erase(side);
            continue;
        }
        if (const std::optional<std::string> problem = (*side)->End(context)) {
            AbortRun("Warning", *problem);
            return false;
        }
        if (!mRunsToRecord.empty())
            (*side++)->Begin(TakeNextRun());
        else
            side = mSideRuns.erase(side);
    }
    return true;
}

// Their runs are recorded later. False when there were none.
bool TScheduler::EndSideRunsForTheirMemory() {
    const bool any = !mSideRuns.empty();
    for (const auto& side : mSideRuns)
        if (side->IsAtWork() || side->LacksMemory()) mRunsToRecord.insert(side->Run());
    mSideRuns.clear();
    return any;
}

// When none is left to record here, the window shows the first of those that are still on their
// way.
bool TScheduler::AwaitsSideRuns() {
    if (mSideRuns.empty() || !mRunsToRecord.empty()) return false;
    const int awaited = mSideRuns.front()->Run();
    if (std::exchange(mCurRunIndex, awaited) != awaited)
        ShowStatus("Recording", ScheduledFinishTime());
    return true;
}

// A recording that has broken must not look finished.
void TScheduler::AbortRun(const std::string& kind, const std::string& message) {
    context.Log(kind, message);
    mHistoryManager.KeepWholeSlices();
    m3DHistoryManager.KeepWholeSlices();
    ClearVehs(); // they may stand in the middle of a tick
    mSchedState -= {SHED_STATE_REPORT_WHEN_DONE, SHED_STATE_STATICS_WHEN_DONE};
    const bool several = bRecordingMultiple;
    StopScheduler();
    EndSeveralRuns();
    if (several) window.FillRunCombo();
    if (IsSeeded() && SeekHistory(GetEndHistTime())) PaintDynamic(100);
    Prompts().Message({"The simulation was stopped before its end. What was recorded until then "
                       "can be played.\n\n" +
                           message,
                       mtWarning, mbOK, "Quillon"});
}

} // namespace quillon
