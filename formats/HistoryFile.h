#pragma once
#include "DataSum.h"
#include "HistoryRecords.h"
#include <iosfwd>
#include <optional>
#include <vector>

// The frame of a history (.hst) and of a 3D graphics file (.s3d), see docs/history-files.md: a
// header, a table of where the slices begin, the slices, and extras. Whatever is damaged throws
// EInOutError.

constexpr int32_t kHistoryVersion = 73; // one more when recorded with a controller interface
constexpr int32_t kInvalidHistoryVersion = -1;
constexpr int kMaxHistorySlices = 172800; // a day
constexpr int64_t kHistoryRecordsOffset = 64 + 8 * kMaxHistorySlices;

#pragma pack(push, 1)

struct THistoryInfo {
    int32_t netChkSum = 0;
    int32_t QLVersion = kInvalidHistoryVersion;
    int64_t mHistoryBytesUsed = 0;  // where the slices end
    int32_t mHistInfoStartTime = 0; // of the first slice, in tenths of a second
    int32_t slicesStored = 0;
    int64_t StatOffset = 0;
    int64_t LinkInfoOffset = 0; // in a 3D graphics file the streets
    uint8_t histState = 0;      // 4: seeded; 8: with statistics
    uint8_t AlignByte = 0;
    uint16_t settingsSum = 0; // of the run's settings; 0 in files that don't tell
    // these two in a 3D graphics file only
    struct {
        int32_t left = 0, top = 0, right = 0, bottom = 0;
    } extents;
    uint8_t metric = 0;
    uint8_t reserved = 0;
    uint16_t orderSum = 0; // of the same as `netChkSum`; 0 in files that don't tell

    void SetSum(const DataSum& network);
    bool HasSum(const DataSum& network) const;
};

#pragma pack(pop)

static_assert(sizeof(THistoryInfo) == 64 && offsetof(THistoryInfo, histState) == 40 &&
              offsetof(THistoryInfo, metric) == 60);

// as it stands: the caller knows its version and its network
THistoryInfo ReadHistoryHeader(std::istream& file);
// Where each slice begins: in rising order, and all within the file.
std::vector<int64_t> ReadSliceOffsets(std::istream& file, const THistoryInfo& header);
void ReadHistoryBytes(std::istream& file, int64_t from, int64_t to, std::vector<uint8_t>& bytes);

// Each takes the next record off the front of a slice's bytes, and answers none at the record that
// ends the slice.
struct HistoryRecord {
    SIM_HistoryRecordType tag;
    int id; // of its vehicle or node
    std::span<const uint8_t> bytes;
};
std::optional<HistoryRecord> TakeHistoryRecord(std::span<const uint8_t>& slice);

struct GraphicsRecord {
    int16_t type;                   // 'V', 'D' or a SceneRecordType
    std::span<const uint8_t> bytes; // with its head
};
// also of the streets
std::optional<GraphicsRecord> TakeGraphicsRecord(std::span<const uint8_t>& slice);
