#pragma once
#include "EnumSet.h"
#include <cstdint>
#include <span>
#include <string>

// What happened at a moment, as the simulation records it to play it back.
enum SIM_HistoryRecordType : uint8_t { SIM_CI_CONTROLLER_RECORD = 10 };

enum SIM_HistoryState { ivSeedDirty, ivSeedDirtyData, HIST_STATE_SEEDED, ivReportReady };

// The editor shows no history: its manager takes everything and keeps nothing. The simulation brings its own.
class THistoryManager {
public:
    virtual ~THistoryManager() = default;

    virtual bool OpenHistoryFile(int /*mode*/, const std::string& /*file*/, int /*number*/) { return true; }
    virtual void CloseHistoryFile() {}
    virtual bool HistoryFileIsOpened() const { return false; }
    virtual std::string HistoryFileName() const { return {}; }
    virtual int32_t HistoryStartTime() const { return 0; }
    virtual int32_t LastSliceTime() const { return 0; }

    EnumSet<SIM_HistoryState> mHistoryManagerState;
};

class TTrafHistoryManager : public THistoryManager {
public:
    virtual void AddRecord(std::span<const uint8_t> /*record*/, SIM_HistoryRecordType /*tag*/) {}
    virtual void EndSlice() {}
    virtual int32_t GetStartTime() const { return 0; }

    int32_t mCurrentPedId = 0;
};
