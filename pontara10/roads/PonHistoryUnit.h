#pragma once
#include "EnumSet.h"
#include "HistoryRecords.h"
#include <string>

enum SIM_HistoryState { ivSeedDirty, ivSeedDirtyData, HIST_STATE_SEEDED, ivReportReady };

// The editor shows no history: its manager takes everything and keeps nothing. The simulation brings its own.
class THistoryManager {
public:
    virtual ~THistoryManager() = default;

    virtual bool OpenHistoryFile(int /*mode*/, const std::string& /*file*/, int /*number*/) { return true; }
    virtual void CloseHistoryFile() {}
    virtual void ClearHistoryManager() {}
    virtual void SwitchHistToReadOnlyMode(bool /*readOnly*/) {}
    virtual void DeleteMultiRunFiles() {}
    virtual bool HistoryFileIsOpened() const { return false; }
    virtual std::string HistoryFileName() const { return {}; }
    virtual int32_t HistoryStartTime() const { return 0; }
    virtual int32_t LastSliceTime() const { return 0; }
    virtual void SetStartTime(int32_t /*time*/) {}
    virtual void SetReadPointer(int32_t /*time*/) {}
    virtual void Truncate(int32_t /*time*/) {}
    virtual void StartSlice() {}
    virtual void AddRecord0(const void* /*bytes*/, int /*length*/) {} // to the current slice

    EnumSet<SIM_HistoryState> mHistoryManagerState;
};

class TTrafHistoryManager : public THistoryManager {
public:
    template <typename Record> void AddRecord(const Record& record) { AddRecord0(&record, sizeof record); }
    virtual void EndSlice() {}
    virtual int32_t GetStartTime() const { return 0; }
    virtual const uint8_t* NextRecordPointer(SIM_HistoryRecordType& /*tag*/, int& /*id*/) { return nullptr; } // no more

    int32_t mCurrentPedId = 0; // the last one given to a pedestrian of the 3D graphics file
};
