// A history's slices: writing, cutting back, reading; and what stands behind them.
#include "SimHistoryUnit.h"
#include "FileNames.h"
#include "OlderScenes.h"
#include "PonImageFileUnit.h"
#include "SimSchedulerUnit.h"
#include "SimVehTypesUnit.h"

namespace quillon {

namespace {

constexpr std::size_t kWriteBufferSize = 200000;
constexpr sHistState kStoredState{HIST_STATE_SEEDED, ivReportReady};

// The last bytes of a history that has more statistics behind its link information
struct TailMark {
    int64_t offset = 0;
    std::array<char, 8> mark{'Q', 'L', 'S', 'T', 'A', 'T', '0', '1'};
};

[[noreturn]] void ThrowWriteError() {
    throw EHistoryWriteError("Failure to write a history record");
}

} // namespace

// ---- the slice clock ----

void THistoryManager::SetStartTime(int32_t time) {
    if (IsOnlyRead()) return;
    DropSlicesFrom(0);
    mHistoryStartTime = time;
}

int THistoryManager::SliceIdByTime(int32_t time) const {
    return std::clamp((time - mHistoryStartTime) / kTicksPerSlice, 0,
                      std::max(GetNumSlices() - 1, 0));
}

int32_t THistoryManager::SliceTimeById(int id) const {
    return mSliceOffsets.empty()
               ? 0
               : mHistoryStartTime + kTicksPerSlice * std::clamp(id, 0, GetNumSlices() - 1);
}

int64_t THistoryManager::GetSliceOffset(int slice) const {
    return slice < GetNumSlices() ? mSliceOffsets[static_cast<std::size_t>(slice)]
                                  : HistBufferOffset();
}

// ---- writing ----

void THistoryManager::WriteAt(int64_t offset, const void* data, std::size_t size) {
    mHistoryFileStream.clear();
    mHistoryFileStream.seekp(offset);
    if (!mHistoryFileStream
             .write(static_cast<const char*>(data), static_cast<std::streamsize>(size))
             .flush())
        ThrowWriteError();
}

// From here on the file's size tells how far the records have come.
void THistoryManager::InvalidateHeader() {
    if (!IsWritable()) return;
    bFileStable = false;
    const THistoryInfo invalid;
    WriteAt(0, &invalid, sizeof invalid);
    CutFile(writeBufOffset);
}

void THistoryManager::CutFile(int64_t size) {
    std::error_code error;
    std::filesystem::resize_file(mHistoryFileName, static_cast<uintmax_t>(size), error);
    if (error) ThrowWriteError();
}

void THistoryManager::StartSlice() {
    if (GetNumSlices() == kMaxHistorySlices) throw EHistoryWriteError("Too many time slices");
    mSliceOffsets.push_back(HistBufferOffset());
    mSliceIsOpen = true;
}

void THistoryManager::MakeRoomInWriteBuffer(std::size_t size) {
    FlushWriteBuffer();
    mWriteBuffer.resize(std::max(kWriteBufferSize, size));
}

void THistoryManager::FlushWriteBuffer() {
    if (writeBufUsed == 0) return;
    if (bFileStable) InvalidateHeader();
    WriteAt(writeBufOffset, mWriteBuffer.data(), writeBufUsed);
    writeBufOffset += static_cast<int64_t>(std::exchange(writeBufUsed, 0));
}

void THistoryManager::Truncate(int32_t time) {
    if (mSliceOffsets.empty() || IsOnlyRead()) return;
    if (time < mHistoryStartTime || time > LastSliceTime())
        sim.Log("Assert", "Truncate time out of range");
    DropSlicesFrom(SliceIdByTime(time) + 1);
}

void THistoryManager::DropSlicesFrom(int slice) {
    if (slice >= GetNumSlices()) return;
    const int64_t end = GetSliceOffset(slice);
    writeBufOffset = std::min(writeBufOffset, end);
    writeBufUsed = static_cast<std::size_t>(end - writeBufOffset);
    mSliceOffsets.resize(static_cast<std::size_t>(slice));
    mSliceIsOpen = false;
    mUnread = {};
    InvalidateHeader();
}

// Header and table had their room from the start, so they can be written on a full disk.
void THistoryManager::KeepWholeSlices() {
    if (!IsWritable() || (bFileStable && writeBufUsed == 0 && !mSliceIsOpen)) return;
    mHistoryManagerState -= ivReportReady;
    const auto succeeds = [](auto step) {
        try {
            step();
            return true;
        } catch (const EHistoryWriteError&) { return false; }
    };
    const auto keepAll = [this] {
        if (mSliceIsOpen) DropSlicesFrom(GetNumSlices() - 1);
        FlushFile();
    };
    const auto keepWhatWasWritten = [this] {
        const auto written = static_cast<int64_t>(GetFileSize64(mHistoryFileName));
        int whole = GetNumSlices();
        while (whole > 0 && GetSliceOffset(whole) > written) --whole;
        writeBufOffset = GetSliceOffset(whole);
        writeBufUsed = 0;
        mSliceOffsets.resize(static_cast<std::size_t>(whole));
        CutFile(writeBufOffset);
        WriteFrame(MakeHeader());
        mSliceIsOpen = false;
        bFileStable = true;
    };
    const bool kept = succeeds(keepAll) || succeeds(keepWhatWasWritten);
    if (!kept || mSliceOffsets.empty()) mHistoryManagerState -= HIST_STATE_SEEDED;
}

THistoryInfo THistoryManager::MakeHeader() const {
    THistoryInfo header{
        .QLVersion = kHistoryVersion + CIAdjust(),
        .mHistoryBytesUsed = writeBufOffset,
        .mHistInfoStartTime = mHistoryStartTime,
        .slicesStored = GetNumSlices(),
        .StatOffset = writeBufOffset,
        .LinkInfoOffset = writeBufOffset,
        .histState = static_cast<uint8_t>(mHistoryManagerState.ToBits() & kStoredState.ToBits()),
        .settingsSum = sim.gScheduler.SettingsSum()};
    header.SetSum(sim.net.seedChkSum);
    return header;
}

void THistoryManager::WriteFrame(const THistoryInfo& header) {
    std::vector<int64_t> table = mSliceOffsets;
    table.resize(kMaxHistorySlices);
    WriteAt(sizeof header, table.data(), table.size() * sizeof(int64_t));
    WriteAt(0, &header, sizeof header);
}

void THistoryManager::FlushFile() {
    if (!IsWritable()) return;
    FlushWriteBuffer();
    if (bFileStable) return;
    THistoryInfo header = MakeHeader();
    std::fstream extras(mHistoryFileName, std::ios::in | std::ios::out | std::ios::binary);
    writeExtras(extras.seekp(writeBufOffset), header);
    if (!extras.flush()) ThrowWriteError();
    CutFile(extras.tellp());
    WriteFrame(header); // last: it says that all else is there
    bFileStable = true;
}

// ---- reading ----

void THistoryManager::SetReadPointer(int32_t time) {
    mUnread = {};
    if (time < mHistoryStartTime || time > LastSliceTime()) sim.Log("Assert", "Time out of range");
    if (mSliceOffsets.empty()) return;
    const int slice = SliceIdByTime(time);
    const int64_t from = GetSliceOffset(slice), to = GetSliceOffset(slice + 1);
    if (to > writeBufOffset) FlushWriteBuffer();
    ReadHistoryBytes(mHistoryFileStream, from, to, mReadBuffer);
    mUnread = mReadBuffer;
}

std::optional<HistoryRecord> TTrafHistoryManager::NextRecordPointer() {
    return TakeHistoryRecord(mUnread);
}

// ---- extras ----

void TTrafHistoryManager::writeExtras(std::ostream& file, THistoryInfo& header) {
    const bool withStatistics = sHistState::FromBits(header.histState).Has(ivReportReady);
    if (withStatistics) sim.gSimTerrain.WriteStats(file);
    header.LinkInfoOffset = file.tellp();
    sim.gSimTerrain.WriteLinkInfos(file);
    if (!withStatistics) return;
    const TailMark tail{.offset = file.tellp()};
    sim.gSimTerrain.WriteStatsTail(file);
    file.write(reinterpret_cast<const char*>(&tail), sizeof tail);
}

void TTrafHistoryManager::ReadExtras(std::istream& file, const THistoryInfo& header, int run) {
    if (!sHistState::FromBits(header.histState).Has(ivReportReady)) return;
    sim.gSimTerrain.ReadStats(file.seekg(header.StatOffset), run);
    if (!file || file.tellg() != header.LinkInfoOffset)
        throw EInOutError("The statistics are damaged");
    TailMark tail;
    file.seekg(-std::streamoff{sizeof tail}, std::ios::end)
        .read(reinterpret_cast<char*>(&tail), sizeof tail);
    if (tail.mark != TailMark{}.mark) return;
    sim.gSimTerrain.ReadStatsTail(file.seekg(tail.offset), run);
    if (!file) throw EInOutError("The statistics are damaged");
}

void T3dHistoryManager::writeExtras(std::ostream& file, THistoryInfo& header) {
    {
        SIM_SceneFile streets(
            [&file](const void* bytes, int count) {
                file.write(static_cast<const char*>(bytes), count);
            },
            sim.gSimTerrain.settings.visible.items);
        sim.gSimTerrain.MakeNetworkScene(streets, false);
    }
    TSNetwork& net = sim.net;
    header.SetSum(net.GetCheckSum()); // the network as it is now, not as it was seeded
    net.FindExts();
    header.metric = net.mIsMetric != 0;
    header.extents = {MulChk(net.mNetMinX, 10), MulChk(net.mNetMaxY, 10), MulChk(net.mNetMaxX, 10),
                      MulChk(net.mNetMinY, 10)};
    sim.gVehicleTypes.SaveDriverVehicles(); // the viewer reads them there
    sim.gScheduler.SaveIntervals();
    KeepUnitsOfOlderScenes(net);
}

} // namespace quillon
