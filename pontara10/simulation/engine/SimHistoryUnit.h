#pragma once
#include "EnumSet.h"
#include "Errors.h"
#include "FileLock.h"
#include "HistoryFile.h"
#include "SimContext.h"
#include <filesystem>
#include <fstream>
#include <span>
#include <vector>

namespace quillon {

enum eHistState : uint8_t {
    ivSeedDirty,       // the history no longer matches the network
    ivSeedDirtyData,   // it does not cover the schedule
    HIST_STATE_SEEDED, // seeding has ended
    ivReportReady      // the last interval has ended, and the statistics are whole
};
using sHistState = EnumSet<eHistState, uint8_t>;

// Why a network had to be seeded
enum eSeedReason : uint8_t {
    srNoFile,
    srFileCheckSum,
    srVersion,
    srNoStats,
    srSeedDirty,
    sr3dSeedDirty,
    srTimeData,
    srFileChanged
};
using sSeedReasons = EnumSet<eSeedReason, uint8_t>;

enum SIM_FileMode : uint8_t { SIM_WRITE_FILE, SIM_READ_FILE };

// the disk is full, or the file has no room for another slice
PON_ERROR_CLASS(EHistoryWriteError, EInOutError);

// One history file (docs/history-files.md): it opens and checks it, adds slices, cuts them back and
// finds them again.
//
// From the first record after a flush until the next flush the header on the disk is invalid, so a
// file left by a crash is refused. Closing flushes a seeded history and deletes any other.
class THistoryManager {
public:
    explicit THistoryManager(SimContext& context) : sim(context) {}
    virtual ~THistoryManager() = default; // whoever wants the file finished closes it first
    THistoryManager(const THistoryManager&) = delete;
    THistoryManager& operator=(const THistoryManager&) = delete;

    // Names: run 3 of "net.pon" is "net-3.hst", run 0 "net.hst".
    virtual const char* FileExtension() const { return ".hst"; }
    std::filesystem::path MakeHistoryFileName(const std::filesystem::path& name, int run) const;
    // the temporary folder, if it had to go there
    std::filesystem::path PlaceOf(const std::filesystem::path& name) const;
    std::string GetRunNumber(const std::filesystem::path& name = {}) const;
    const std::filesystem::path& HistoryFileName() const { return mHistoryFileName; }
    int RunOf(const std::filesystem::path& history) const; // of several, by its file's name
    // Whether a network "net-2" stands beside "net", whose run 2 would replace its recording
    bool IsOfAnotherNetwork(int run) const;
    std::vector<int> ListRuns() const; // that have a history beside the network, in rising order
    bool HoldsWholeRun(int run) const; // of the network as it is now
    // When the user agrees. False for one who would rather record none.
    bool DeleteMultiRunFiles();
    // Makes room for a run that is recorded now anyway, so that nobody is asked about its old file.
    void DeleteOutdatedRun(int run) const;

    // Without a name the network's. A file that is missing is made; one that doesn't fit the
    // network is made anew when the user agrees, else this throws. `run` is where the file's
    // statistics go: 0 for the one that is shown.
    bool OpenHistoryFile(SIM_FileMode mode, const std::filesystem::path& name = {}, int run = 0);
    // For reports: reads the statistics of another run's file and changes nothing else. False, with
    // a line in the log, for a file that is not a whole run of this network.
    bool ReadRunStatistics(const std::filesystem::path& name, int run);
    bool HistoryFileIsOpened() const { return mHistoryFileStream.is_open(); }
    bool IsWritable() const { return HistoryFileIsOpened() && !bReadOnly; }
    bool IsOnlyRead() const { return HistoryFileIsOpened() && bReadOnly; }
    void SwitchHistToReadOnlyMode(bool readOnly);
    void FlushFile();
    void CloseHistoryFile();
    void ClearHistoryManager();
    int CIAdjust() const;

    // The slice clock
    void SetStartTime(int32_t time); // drops all slices, except of a file that is only read
    int32_t HistoryStartTime() const { return mHistoryStartTime; }
    int GetNumSlices() const { return static_cast<int>(mSliceOffsets.size()); }
    int32_t LastSliceTime() const {
        return mHistoryStartTime + kTicksPerSlice * (GetNumSlices() - 1);
    }
    int SliceIdByTime(int32_t time) const;
    int32_t SliceTimeById(int id) const;

    // Writing throws EHistoryWriteError; KeepWholeSlices then makes the best of what is on the
    // disk.
    void StartSlice();
    void AddRecord0(const void* data, int length) {
        const auto size = static_cast<std::size_t>(length);
        if (writeBufUsed + size > mWriteBuffer.size()) MakeRoomInWriteBuffer(size);
        std::memcpy(mWriteBuffer.data() + writeBufUsed, data, size);
        writeBufUsed += size;
    }
    void Truncate(int32_t time); // the slice of that time stays
    void KeepWholeSlices();

    void SetReadPointer(int32_t time);

    sHistState mHistoryManagerState;
    int32_t mCurrentPedId = 0; // the last one given to a pedestrian of the 3D graphics file

protected:
    // What follows the slices. The file stands at their end.
    virtual void writeExtras(std::ostream& /*file*/, THistoryInfo& /*header*/) {}
    virtual void ReadExtras(std::istream& /*file*/, const THistoryInfo& /*header*/, int /*run*/) {}
    virtual bool IsWorthKeeping() const { return mHistoryManagerState.Has(HIST_STATE_SEEDED); }

    SimContext& sim;
    bool mSliceIsOpen = false;        // the last one has not been ended
    std::span<const uint8_t> mUnread; // of the slice that is being read

private:
    void OpenFile(SIM_FileMode mode, std::filesystem::path name, int run);
    bool OpenStream(SIM_FileMode mode);
    void OpenExisting(SIM_FileMode mode, int run);
    std::optional<eSeedReason> Misfit(const THistoryInfo& header, SIM_FileMode mode) const;
    std::string WhyNoWholeRun(const THistoryInfo& header) const; // empty for one
    void TakeOver(const THistoryInfo& header, int run);
    void Refuse(const std::string& problem, const char* error);
    [[noreturn]] void GiveUp(const char* error);
    void CreateFile();
    void TellOfTemporaryFolder(const EInOutError& error) const;
    void CreateAsNamed();
    void CloseStream();
    void Reset();

    THistoryInfo MakeHeader() const;
    void WriteAt(int64_t offset, const void* data, std::size_t size);
    void WriteFrame(const THistoryInfo& header);
    void CutFile(int64_t size);
    void InvalidateHeader();
    void FlushWriteBuffer();
    void MakeRoomInWriteBuffer(std::size_t size);
    void DropSlicesFrom(int slice);
    // of the next record
    int64_t HistBufferOffset() const { return writeBufOffset + static_cast<int64_t>(writeBufUsed); }
    int64_t GetSliceOffset(int slice) const; // for the one after the last, the end of the records

    std::filesystem::path mHistoryFileName;
    std::fstream mHistoryFileStream;
    FileLock mLock; // while it is open for writing
    bool bReadOnly = true;
    bool bFileStable = false; // header and table on the disk are valid and say what is known here
    int32_t mHistoryStartTime = kEmptyHistoryStart;
    std::vector<int64_t> mSliceOffsets;

    std::vector<uint8_t> mWriteBuffer, mReadBuffer;
    int64_t writeBufOffset = kHistoryRecordsOffset; // the file holds all before it
    std::size_t writeBufUsed = 0;

    static constexpr int32_t kEmptyHistoryStart = 252000;
};

// Vehicles, controllers and pedestrians for playback; then the statistics.
class TTrafHistoryManager : public THistoryManager {
public:
    using THistoryManager::THistoryManager;

    template <typename Record> void AddRecord(const Record& record) {
        AddRecord0(&record, sizeof record);
    }
    void EndSlice() {
        AddRecord(SIM_END_SLICE_RECORD);
        mSliceIsOpen = false;
    }
    // The next one of the slice at the read pointer; none at its end. EInOutError for what is no
    // record.
    std::optional<HistoryRecord> NextRecordPointer();

protected:
    void writeExtras(std::ostream& file, THistoryInfo& header) override;
    void ReadExtras(std::istream& file, const THistoryInfo& header, int run) override;
};

// What the 3D viewer draws in every slice; then the streets.
class T3dHistoryManager : public TTrafHistoryManager {
public:
    using TTrafHistoryManager::TTrafHistoryManager;
    const char* FileExtension() const override { return ".s3d"; }

protected:
    void writeExtras(std::ostream& file, THistoryInfo& header) override;
    void ReadExtras(std::istream&, const THistoryInfo&, int) override {}
    bool IsWorthKeeping() const override {
        return TTrafHistoryManager::IsWorthKeeping() && GetNumSlices() > 1;
    }
};

} // namespace quillon
