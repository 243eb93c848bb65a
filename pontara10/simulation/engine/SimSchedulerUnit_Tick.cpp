// Intervals, and the tenth of a second.
#include "CommonExceptionsUnit.h"
#include "SimNodestUnit.h"
#include "SimSchedulerUnit.h"
#include "SimTextDataUnit.h"
#include "TickPasses.h"
#include <chrono>

namespace quillon {

void TScheduler::AdvanceSimulation(bool write) {
    if (NetworkTime() == GetCurIntvl().mIntervalStartTime && !StartIntervalAtTime()) return;
    if (IsRealTime())
        SimulateHistoryStep(write);
    else if (!SimulateHistorySlice(write))
        return;
    if (!WorkToDo() || NetworkTime() < IntervalEndTime(mCurSimulationInterval)) return;
    EndSchedulerSimulationInterval();
    if (++mCurSimulationInterval < mIntervalsNumber || mSchedMode != SCHEDULER_RECORD) return;
    mHistoryManager.mHistoryManagerState += ivReportReady;
    if (mToRecord3d) m3DHistoryManager.mHistoryManagerState += ivReportReady;
}

// ---- intervals ----

// False, with the scheduler stopped, when the interval can't be simulated.
bool TScheduler::StartIntervalAtTime() {
    bValid = true;
    bRecording = mSchedMode == SCHEDULER_RECORD && mCurSimulationInterval >= mSeedIntervalsNumber;
    mCurSimulationInterval = IntervalAt(NetworkTime());
    const bool first = mCurSimulationInterval == 0;
    net.RestoreBack(first);
    if (bVolData) DataAccess().VolRead(GetCurIntvl(), *this, DateOfCounts(GetCurIntvl()));
    if (bTimeData) DataAccess().TimeRead(GetCurIntvl(), *this);
    BeginSchedulerSimulationInterval(first);
    if (bValid) return true;
    StopScheduler();
    context.Log("", "Simulation Stopped!");
    return false;
}

uint32_t TScheduler::RandomSeedOf(int interval) const {
    const auto seed = static_cast<uint32_t>(mScheduledIntervals[0].randomSeed);
    if (seed == 0)
        return static_cast<uint32_t>(std::chrono::steady_clock::now().time_since_epoch().count());
    return seed + static_cast<uint32_t>(OpenRunIndex() + 1000 * interval);
}

void TScheduler::BeginSchedulerSimulationInterval(bool bClear) {
    const int interval = std::min(mCurSimulationInterval, mIntervalsNumber - 1);
    context.random.Seed(RandomSeedOf(interval));
    if (!bValidLinks) RebuildLinkVehicleLists();
    if (interval > 0 && mCurSimulationInterval == mSeedIntervalsNumber &&
        NetworkTime() == GetCurIntvl().mIntervalStartTime) {
        --mCurSimulationInterval; // counts who is there, also where the seeding was only played
                                  // back
        EndSchedulerSimulationInterval();
        ++mCurSimulationInterval;
    }
    for (TNode* node : Nodes()) {
        node->BeginInterval(bClear);
        for (TLink* link : node->Links()) {
            link->SetVol();
            link->BeginLinkSimulationInterval(interval, bClear);
        }
    }
    GatherMemory();
}

void TScheduler::EndSchedulerSimulationInterval() {
    if (mCurSimulationInterval >= mSeedIntervalsNumber && !bRecording) return;
    for (TNode* node : Nodes()) {
        node->EndInterval();
        for (TLink* link : node->Links()) link->EndLinkSimulationInterval(mCurSimulationInterval);
    }
}

// ---- slices ----

// False when it failed, which has ended the run.
bool TScheduler::SimulateHistorySlice(bool write) {
    try {
        UpdateVehicleEntriesExits();
        if (!bValidLinks) RebuildLinkVehicleLists();
        for (int tick = 0; tick < kTicksPerSlice; ++tick) {
            SimulateTick();
            WriteTrajectoryStep();
        }
        WriteSlices(write);
        return true;
    } catch (const std::bad_alloc&) { throw; } catch (const std::exception& error) {
        AbortRun("Exception in Scheduler.TScheduler.SimulateHistorySlice : ", error.what());
        return false;
    }
}

void TScheduler::SimulateHistoryStep(bool write) {
    try {
        if (NetworkTime() % kTicksPerSlice == 0) UpdateVehicleEntriesExits();
        if (!bValidLinks) RebuildLinkVehicleLists();
        SimulateTick();
        WriteTrajectoryStep();
        if (NetworkTime() % kTicksPerSlice == 0) WriteSlices(write);
    } catch (const EHistoryWriteError&) { throw; } catch (std::exception& error) {
        mHistoryManager.KeepWholeSlices();
        m3DHistoryManager.KeepWholeSlices();
        RaisePreparedException(error, "TScheduler.SimulateHistoryStep");
    }
}

// At the start of a slice. Who has left was kept until the history had taken note.
void TScheduler::UpdateVehicleEntriesExits() {
    TCountInfo& counts = mSchedulerCountInfo;
    ForEachVehicle([&](TVehicle& vehicle) {
        if (vehicle.IsOnLane() && vehicle.JustEntered()) {
            ++counts.entered;
            ++counts.enteredMin;
        }
        if (vehicle.mNodeId != 0) return vehicle.SaveCurVehPositionToPrevious();
        FreeVehicle(vehicle.mVehicleId);
        ++counts.exited;
        ++counts.exitedMin;
    });
}

// ---- the tick ----

// Every step is done for all before the next begins.
void TScheduler::SimulateTick() {
    IncreaseNetworkTime(1);
    if (mostVehs >= kMaxVehicles) {
        context.Log("Simulate",
                    "Maximum number of vehicles " + std::to_string(kMaxVehicles) + " is exceeded.");
        return StopScheduler();
    }
    mSchedulerCountInfo.mCountInfoWaiting = 0;
    PassOverNodes<ClearingPass>(*this, [this](TNode& node) {
        node.ClearGapTimes();
        for (TLink* link : node.Links()) {
            link->ClearDownLaneList();
            mSchedulerCountInfo.mCountInfoWaiting += link->mWaitingTopVehicles.SortedListSize() +
                                                     link->mWaitingMidVehicles.SortedListSize();
        }
    });
    PassOverVehicles<LiningUpPass>(*this);
    for (TNode* node : Nodes()) node->SetupTrackingTable();
    PassOverNodes<ServingPass>(*this, [](TNode& node) { node.IncrementNodeTime(); });
    AddTraffic();
    PassOverVehicles<DrivingPass>(*this);
    PassOverVehicles<MovingPass>(*this);
    if (bRecording)
        for (TLink* link : Links()) link->EndLinkTick(mCurSimulationInterval);
}

void TScheduler::AddTraffic() {
    PassOverNodes<ArrivingPass>(
        *this, [this](TNode& node) { node.AddNodeTraffic(mCurSimulationInterval); });
}

} // namespace quillon
