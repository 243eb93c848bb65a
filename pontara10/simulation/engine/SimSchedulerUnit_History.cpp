// Slices: how the traffic gets into the history files and out of them; trajectories.
#include "Prompts.h"
#include "SceneRecords.h"
#include "SimSchedulerUnit.h"
#include "SimSignalUnit.h"
#include "SimVehicleUnit.h"

namespace quillon {

namespace {

[[noreturn]] void ThrowMisfit(const HistoryRecord& record) {
    throw EInOutError("History record " + std::to_string(record.tag) + " of " +
                      std::to_string(record.id) + " does not fit the network");
}

} // namespace

// ---- writing ----

void TScheduler::WriteSlices(bool write) {
    if (!write) return;
    WriteHistorySlice(mHistoryManager, false);
    if (mToRecord3d) WriteHistorySlice(m3DHistoryManager, true);
}

void TScheduler::WriteHistorySlice(TTrafHistoryManager& history, bool is3D) {
    if (!history.IsWritable() || NetworkTime() > LastSliceOfHistory()) return;
    // a slice's place in the file is its time
    if (NetworkTime() != history.LastSliceTime() + kTicksPerSlice) {
        if (is3D) return; // it was switched on in the middle of a run
        throw EHistoryWriteError("Time out of range");
    }
    history.StartSlice();
    ForEachVehicle([&](const TVehicle& vehicle) {
        if (!is3D) return vehicle.WriteVehHistoryRecord(history);
        if (TVehicle3D record; vehicle.GetVehicle3DRecord(record)) history.AddRecord(record);
    });
    for (TNode* node : Nodes()) node->WriteNodeHistoryRecord(history, is3D);
    if (is3D) history.AddRecord(TImageData{SceneRecordType::End, 0});
    history.EndSlice();
}

// ---- playing ----

bool TScheduler::PlayHistorySlice() {
    return EndPlayedSlice(ReadNextSlice());
}

// Every slice is whole in itself; the one before tells where the vehicles are drawn from.
bool TScheduler::SeekHistory(int32_t time) {
    ClearVehs();
    const int32_t wanted =
        mHistoryManager.SliceTimeById(mHistoryManager.SliceIdByTime(time + kTicksPerSlice - 1));
    if (mHistoryManager.GetNumSlices() == 0) {
        SetNetworkTime(time);
        return true;
    }
    SetNetworkTime(std::max(wanted - kTicksPerSlice, GetStartHistTime()) - kTicksPerSlice);
    std::string problem;
    while (NetworkTime() < wanted) problem = ReadNextSlice();
    return EndPlayedSlice(problem);
}

// What is wrong with it, if anything; the streets are empty then.
std::string TScheduler::ReadNextSlice() {
    UpdateVehicleEntriesExits();
    IncreaseNetworkTime(kTicksPerSlice);
    for (TNode* node : Nodes()) node->ClearPeds();
    bValidLinks = false;
    try {
        mHistoryManager.SetReadPointer(NetworkTime());
        while (const std::optional<HistoryRecord> record = mHistoryManager.NextRecordPointer())
            PlayRecord(*record);
        return {};
    } catch (const EHistoryWriteError&) { throw; } catch (const TPonError& error) {
        ClearVehs();
        return error.Message;
    }
}

void TScheduler::PlayRecord(const HistoryRecord& record) {
    switch (record.tag) {
    case SIM_VEH_START_RECORD:
        FreeVehicle(record.id);
        VehicleInSlot(record.id);
        return;
    case SIM_VEH_REMOVE_RECORD: return FreeVehicle(record.id);
    case SIM_VEH_LINK_RECORD: {
        TVehicle& vehicle = VehicleInSlot(record.id);
        const std::optional<HistoryRecord> position = mHistoryManager.NextRecordPointer();
        if (!position || position->tag != SIM_VEH_POSITION_RECORD || position->id != record.id ||
            !vehicle.ReadVehHistoryRecord(record.tag, record.bytes) ||
            !vehicle.ReadVehHistoryRecord(position->tag, position->bytes))
            ThrowMisfit(record);
        return;
    }
    case SIM_VEH_POSITION_RECORD:
        if (!VehicleInSlot(record.id).ReadVehHistoryRecord(record.tag, record.bytes))
            ThrowMisfit(record);
        return;
    default:
        if (!Node(record.id)) ThrowMisfit(record);
        Node(record.id)->ReadNodeHistoryRecord(record.tag, record.bytes);
    }
}

bool TScheduler::EndPlayedSlice(const std::string& problem) {
    for (TSignalized* signal : Signals()) signal->LightNodeSignalsBoxes();
    if (problem.empty()) return true;
    context.Log("Error", problem);
    context.Log("Play", "Playback Error");
    SetSchedMode(SCHEDULER_IDLE);
    window.DisplaySpeed();
    Prompts().Message(
        {"The history file is damaged at this time of the run. Record the simulation again.",
         mtWarning, mbOK, "Quillon"});
    return false;
}

// ---- trajectories ----

// Whether they are to be written, and can be.
bool TScheduler::OpenTrajectoryFile() {
    if (!mWriteVehTrajectoryFile || mVehTrajectoryFileOpened) return mWriteVehTrajectoryFile;
    std::filesystem::path name = mHistoryManager.HistoryFileName();
    mVehTrajectoryFileOpened =
        !name.empty() && mSSAM_File.OpenWriteSSAM(name.replace_extension(".trj"));
    if (mVehTrajectoryFileOpened) {
        net.FindExts();
        mSSAM_File.WriteOpeningRecords(net);
        return true;
    }
    context.Log("Record", "SSAM Export has been disabled because the Vehicle Trajectory File "
                          "could not be opened");
    mWriteVehTrajectoryFile = false;
    window.ReleaseTrajectoryButton();
    return false;
}

// After every tick that "Record" records: its time, and who is there then.
void TScheduler::WriteTrajectoryStep() {
    if (mSchedMode != SCHEDULER_RECORD || IsSeeding() || !OpenTrajectoryFile()) return;
    mSSAM_File.WriteTimeStep(static_cast<float>(NetworkTime() - GetStartHistTime()) / 10);
    ForEachVehicle([this](const TVehicle& vehicle) { WriteTrajectoryVehicle(vehicle); });
}

void TScheduler::WriteTrajectoryVehicle(const TVehicle& vehicle) {
    if (const TDrawInfo body = vehicle.GetDrawInfo(100, false); body.bVisible)
        mSSAM_File.WriteVehicle(vehicle, body);
}

void TScheduler::CloseTrajectoryRecording() {
    if (std::exchange(mVehTrajectoryFileOpened, false) && !mSSAM_File.CloseSSAM())
        context.Log("Record", "The Vehicle Trajectory File could not be written completely");
}

} // namespace quillon
