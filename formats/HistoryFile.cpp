#include "HistoryFile.h"
#include "Errors.h"
#include "SceneRecords.h"
#include <istream>

namespace {

// A month either way: each of a schedule's intervals lasts a day at most.
constexpr int32_t kFarthestTime = 31 * 24 * 36000;

void ReadAt(std::istream& file, int64_t offset, void* data, std::size_t size) {
    file.clear();
    file.seekg(offset);
    file.read(static_cast<char*>(data), static_cast<std::streamsize>(size));
    if (!file) throw EInOutError("The history file ends too early");
}

int64_t SizeOf(std::istream& file) {
    file.clear();
    return file.seekg(0, std::ios::end).tellg();
}

std::span<const uint8_t> Take(std::span<const uint8_t>& slice, std::size_t length) {
    if (slice.size() < length) throw EInOutError("Read Past End of Data");
    const auto record = slice.first(length);
    slice = slice.subspan(length);
    return record;
}

} // namespace

void THistoryInfo::SetSum(const DataSum& network) {
    netChkSum = static_cast<int32_t>(network.plain);
    orderSum = std::max<uint16_t>(static_cast<uint16_t>(network.ordered), 1);
}

bool THistoryInfo::HasSum(const DataSum& network) const {
    THistoryInfo own;
    own.SetSum(network);
    return netChkSum == own.netChkSum && (orderSum == 0 || orderSum == own.orderSum);
}

THistoryInfo ReadHistoryHeader(std::istream& file) {
    THistoryInfo header;
    ReadAt(file, 0, &header, sizeof header);
    return header;
}

std::vector<int64_t> ReadSliceOffsets(std::istream& file, const THistoryInfo& header) {
    const bool sound = header.slicesStored >= 0 && header.slicesStored <= kMaxHistorySlices &&
                       header.mHistInfoStartTime >= -kFarthestTime &&
                       header.mHistInfoStartTime <= kFarthestTime &&
                       header.mHistoryBytesUsed >= kHistoryRecordsOffset &&
                       header.mHistoryBytesUsed <= SizeOf(file);
    if (!sound) throw EInOutError("The header of the history file is damaged");
    std::vector<int64_t> offsets(static_cast<std::size_t>(header.slicesStored));
    ReadAt(file, sizeof header, offsets.data(), offsets.size() * sizeof(int64_t));
    int64_t earliest = kHistoryRecordsOffset;
    for (const int64_t offset : offsets) {
        if (offset < earliest || offset >= header.mHistoryBytesUsed)
            throw EInOutError("The slice table of the history file is damaged");
        earliest = offset + 1;
    }
    return offsets;
}

void ReadHistoryBytes(std::istream& file, int64_t from, int64_t to, std::vector<uint8_t>& bytes) {
    if (from < 0 || to < from || to > SizeOf(file)) throw EInOutError("Read Offset Set Past End");
    bytes.resize(static_cast<std::size_t>(to - from));
    ReadAt(file, from, bytes.data(), bytes.size());
}

std::optional<HistoryRecord> TakeHistoryRecord(std::span<const uint8_t>& slice) {
    if (slice.empty()) throw EInOutError("Read past end of buffer");
    const uint8_t tag = slice.front();
    if (tag == SIM_UNDEFINED_RECORD || tag > SIM_TOLL_PLAZA_RECORD)
        throw EInOutError("Unrecognized History Record " + std::to_string(tag) + "(" +
                          static_cast<char>(tag ? tag : ' ') + ")");
    const auto bytes = Take(slice, kHistoryRecordLengths[tag]);
    if (tag == SIM_END_SLICE_RECORD) return std::nullopt;
    return HistoryRecord{static_cast<SIM_HistoryRecordType>(tag), bytes[1] | bytes[2] << 8, bytes};
}

std::optional<GraphicsRecord> TakeGraphicsRecord(std::span<const uint8_t>& slice) {
    TImageData head{};
    if (!TakeRecord(slice, head) || head.size < 0) throw EInOutError("Read Past End of Data");
    const auto type = static_cast<int16_t>(head.objectType);
    const bool pedestrian = type == TPedInfo{}.mPedInfoTag;
    const auto bytes = Take(slice, pedestrian ? sizeof(TPedInfo)
                                              : sizeof head + static_cast<std::size_t>(head.size));
    if (head.objectType == SceneRecordType::End) return std::nullopt;
    return GraphicsRecord{type, bytes};
}
