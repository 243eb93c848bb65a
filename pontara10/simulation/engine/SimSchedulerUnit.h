#pragma once
#include "PonSSAMUnit.h"
#include "SimCIConfig.h"
#include "SimHistoryUnit.h"
#include "SimNetManagerUnit.h"
#include "SimNetworkUnit.h"
#include "SimSchedule.h"
#include <set>

namespace quillon {

class SideRun;

enum eSchedMode : uint8_t {
    SCHEDULER_IDLE,
    SCHEDULER_PLAY_REC, // simulates at the speed of playback
    SCHEDULER_PLAY,
    SCHEDULER_REV_PLAY,
    SCHEDULER_RECORD // simulates as fast as it can, and counts statistics
};
enum eSchedState : uint8_t {
    SHED_STATE_SEEDING,
    SHED_STATE_REPORT_WHEN_DONE,
    SHED_STATE_STATICS_WHEN_DONE
};
enum SIM_TimeOffsetEnum : uint8_t {
    OFFSET_FROM_START_TIME,
    OFFSET_FROM_CURRENT_TIME,
    OFFSET_NONE_FROM_START_TIME
};

struct TCountInfo {
    int32_t curTime = 0;
    int32_t active = 0, entered = 0, exited = 0;
    int32_t mCountInfoWaiting = 0; // to enter
    int32_t stopped = 0;
    int32_t enteredMin = 0, exitedMin = 0; // since NewMinCountInfo
};

// Runs a simulation: it fills the streets, records the scheduled intervals and plays them back.
//
//     net.LoadSNetworkFile(name);  scheduler.MakeNetwork();  scheduler.mFileIsReady = true;
//     scheduler.StartRecordMode();
//     while (scheduler.WorkToDo()) scheduler.DoWork(); // the window does so whenever it is idle
//
// A command only sets the mode; the work is done in small units by DoWork. Network and window
// outlive the scheduler.
class TScheduler : public SIM_NetworkTerrain,
                   public SimSchedule,
                   private ITerrainHooks,
                   private ISimInputs {
public:
    TScheduler(TSNetwork& a_net, ISimWindow& window);
    ~TScheduler() override; // finishes the history files

    // The network was loaded; was loaded anew with changes that the run can take; is gone; or the
    // run's settings changed.
    void MakeNetwork(SIM_FileMode history = SIM_READ_FILE); // for writing: it is recorded anew
    void CopyFrom(const TScheduler& other); // network and settings, without the terrain
    void UpdateNetwork();
    void ChangeCIConfig(const TCICOnfig& config); // drops what has been recorded
    void SetForNoFile();
    void DirtySeedAndRun(bool bTimingData);
    void CloseCI();
    void CloseTrajectoryRecording();

    // Commands. A speed is the real milliseconds that a tick takes: 100 is real time.
    void StartPlayMode(int tickSpd);
    void StartReversePlayMode(int tickSpd);
    void StartPlayAndRecordMode(int tickSpd);
    void StartRecordMode();
    // As many at once as there are processors, and as memory holds. A number by which another
    // network's file is called is passed over.
    void RecordMultiple(int runs, int firstRunIndex);
    void RecordForReports(); // each run beside the network that no longer fits it, then its own
    void SeedNetwork();
    void SeedWithNewData(); // the counts or plans in its files have changed, but not the network
    void StopScheduler();
    void SeekSchedulerTime(SIM_TimeOffsetEnum reference, int32_t time_offset);
    void Erase();

    // The loop. A failure stops it with a line in the log.
    bool WorkToDo() const { return mSchedMode != SCHEDULER_IDLE || IsSeeding(); }
    void DoWork();
    void SetInitialPlayTicks(); // the pace is counted from now

    bool IsSeeding() const { return mSchedState.Has(SHED_STATE_SEEDING); }
    bool IsSeedingOrRecording() const { return IsSeeding() || mSchedMode == SCHEDULER_RECORD; }
    bool DataAvailable() const { return mHistoryManager.mHistoryManagerState.Has(ivReportReady); }
    int GetSpd() const; // of the speed control: 0 fastest backwards, 5 at rest, 10 fastest forwards
    int32_t GetStartHistTime() const { return mHistoryManager.HistoryStartTime(); }
    int32_t GetEndHistTime() const { return mHistoryManager.LastSliceTime(); }
    void SeedReason(eSeedReason reason) { sdReason += reason; }
    void clearSeedReason() { sdReason = {}; }

    bool IsRealTime() const { return mSchedulerCIConfig.mIsRealTime; }
    bool IsCIActive() const { return mSchedulerCIConfig.mIsCIActive; }
    // the port of a node's real controller, or 0
    int NodeCIRecordId(int node, int& type, int& map) const;

    // Intervals
    void LoadIntervals(bool defaults);
    void SaveIntervals() { WriteIntervals(net); }
    const TInterval& GetCurIntvl() const {
        return mScheduledIntervals[std::min(mCurSimulationInterval, mIntervalsNumber - 1)];
    }
    void BeginSchedulerSimulationInterval(bool bClear);
    uint32_t RandomSeedOf(int interval) const; // with a stored seed of 0 each run differs
    // Of drivers, vehicles, and which data files are read for which plans and day: what the
    // network's own checksum leaves out
    uint16_t SettingsSum() const;
    bool HasSettingsOf(const THistoryInfo& recording) const;
    TDataAcc& DataAccess(); // made on first use

    void AdvanceSimulation(bool write); // a slice, or in real time a tick; begins and ends
                                        // intervals as their times come
    void SimulateTick();
    // The vehicles and signals of the first slice at or after the time. A damaged one stops the
    // scheduler, and answers false.
    bool SeekHistory(int32_t time);

    // What the window shows. The interpolation is the percentage of the way from the slice before
    // to the current one.
    void PaintDynamic(int intrp);
    void DrawScene(SIM_Scene& scene, int interplt, bool bPrint);
    std::unique_ptr<SIM_Scene> MakeSchedulerScene(); // the streets
    void MouseDown(const PointInfo& point);
    void ClearCountInfo() { mSchedulerCountInfo = {.curTime = NetworkTime()}; }
    void NewMinCountInfo() { mSchedulerCountInfo.enteredMin = mSchedulerCountInfo.exitedMin = 0; }
    TCountInfo GetCountInfo();
    int OpenRunIndex() const; // which of several runs is open; 0: the network's own recording

    TSNetwork& net;
    TTrafHistoryManager mHistoryManager;
    T3dHistoryManager m3DHistoryManager;
    // could not be made under these names, and are in the temporary folder
    std::set<std::filesystem::path> mDivertedHistories;
    std::unique_ptr<TDataAcc> gSimDataAcc;
    TCICOnfig mSchedulerCIConfig;

    // The window sets these
    bool mFileIsReady = false;
    bool mToRecord3d = false;
    bool mWriteVehTrajectoryFile = false;
    std::filesystem::path mVideoFileName; // of a video that is asked for
    EnumSet<eSchedState, uint8_t> mSchedState;

    // and reads these.
    eSchedMode mSchedMode = SCHEDULER_IDLE;
    int32_t mTicksPerPlayDecaSecond = 100;
    int32_t m_interplt = 0; // of the last paint
    bool bRecordingMultiple = false;
    int32_t mCurRunIndex = 0;
    bool mLacksMemory = false; // which ended its last run
    sSeedReasons sdReason;

private:
    std::shared_ptr<::TSignalController> MakeController(TCNode& node) override;
    DataSum CheckSum() const override;
    void LoadMapSettings() override { LoadMapSettingsFromINI(); }
    void FlushHistory(const TSNetwork& cleared) override;

    // SimSchedulerUnit.cpp
    void Seed();
    void Record();
    void Play();
    void PlayBackwards();
    bool WaitsForTestBox();
    bool IsAheadOfTheClock();
    int64_t NetworkTimeMs() const { return int64_t{NetworkTime()} * 100; }
    int64_t PlayTargetMs();
    bool RepaintDue() const;
    bool ReachedEnd() const;
    void EndPlay(bool destinationReached);
    void EndReversePlay();
    void EndSeeding();
    void EndRecording();
    bool StartNextRun();
    bool TendSideRuns();
    bool EndSideRunsForTheirMemory();
    int TakeNextRun();
    bool AwaitsSideRuns();
    void SetSchedMode(eSchedMode mode);
    bool FallsBehind(uint32_t begun) const;
    void ShowStatus(const std::string& work, int32_t endTime);
    void AbortRun(const std::string& kind, const std::string& message);

    // _Modes.cpp
    bool IsSeeded() const { return mHistoryManager.mHistoryManagerState.Has(HIST_STATE_SEEDED); }
    bool CancelPendingVideo();
    bool RefuseVideo(const std::string& reason);
    void SetPace(int tickSpd);
    void StartPlayback(eSchedMode mode, int tickSpd);
    bool NeedsReseeding();
    bool ReplaySeeding();
    bool GoOnFrom(int32_t time);
    void SeekTo(int32_t time);
    bool PrepareToRecord();
    bool PrepareToGoOn();
    void SetTime(int32_t time);
    void RestartHistory();
    void RecordRuns(std::span<const int> runs);
    void StartRun();
    void OpenRun();
    void StartSideRuns();
    void EndSeveralRuns();
    void DeleteOutdatedRun(int run) const;
    void CloseHistories();
    void MakeHistoryWritable();
    void MakeHistoriesWritable();
    bool MakeHistoriesReadOnly();
    void TruncateHistories(int32_t time);

    // _Tick.cpp
    bool StartIntervalAtTime();
    void EndSchedulerSimulationInterval();
    bool SimulateHistorySlice(bool write);
    void SimulateHistoryStep(bool write);
    void UpdateVehicleEntriesExits();
    void AddTraffic();

    // _History.cpp
    void WriteSlices(bool write);
    void WriteHistorySlice(TTrafHistoryManager& history, bool is3D);
    bool PlayHistorySlice();
    bool EndPlayedSlice(const std::string& problem);
    std::string ReadNextSlice();
    void PlayRecord(const HistoryRecord& record);
    bool OpenTrajectoryFile();
    void WriteTrajectoryStep();
    void WriteTrajectoryVehicle(const TVehicle& vehicle);

    ISimWindow& window;
    std::set<int> mRunsToRecord;                     // of several, those that nobody has begun
    std::vector<std::unique_ptr<SideRun>> mSideRuns; // beside the one that is shown
    SSAM_File mSSAM_File;
    bool mVehTrajectoryFileOpened = false;
    TCountInfo mSchedulerCountInfo;
    uint32_t mPlayInitialTicks = 0;       // the pace's origin by the clock
    int64_t mPlayInitialNetworkTicks = 0; // and in milliseconds of network time
    uint32_t mLastPaintTicks = 0;
    int32_t mPlayRecDestTime = 0;
};

} // namespace quillon
