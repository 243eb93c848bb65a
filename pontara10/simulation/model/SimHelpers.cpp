#include "SimHelpers.h"
#include "ClockTimes.h"
#include "FileStamp.h"
#include "StoredPaths.h"
#include <chrono>
#include <ctime>

namespace quillon {

std::string TenthsToClockStr(int32_t time) {
    return MinutesToTimeStr(time / 600);
}

DataSum CheckSumBytes(const void* data, std::size_t count) {
    return {data, static_cast<const std::byte*>(data) + count};
}

uint16_t SettingsCheckSum(std::string_view settings) {
    uint32_t sum = 2166136261; // FNV-1a
    for (const char c : settings)
        sum = static_cast<uint32_t>(uint64_t{sum ^ static_cast<uint8_t>(c)} * 16777619);
    return static_cast<uint16_t>(std::max<uint32_t>((sum >> 16 ^ sum) & 0xFFFF, 1));
}

DataSum FileDateCheckSum(const std::filesystem::path& file) {
    using namespace std::chrono;
    const auto written = LastWritten(file);
    if (written == file_clock::time_point::min()) return ~0u;
    const std::time_t moment = system_clock::to_time_t(floor<seconds>(file_clock::to_sys(written)));
    std::tm local{};
    if (!localtime_r(&moment, &local)) return 3;
    const auto date =
        static_cast<uint32_t>((local.tm_year - 80) << 9 | (local.tm_mon + 1) << 5 | local.tm_mday);
    const auto time =
        static_cast<uint32_t>(local.tm_hour << 11 | local.tm_min << 5 | local.tm_sec / 2);
    return date << 16 | time;
}

DataSum FilesDateCheckSum(const std::filesystem::path& mask) {
    DataSum sum = 8;
    for (const auto& file : FilesMatching(mask)) sum += FileDateCheckSum(file);
    return sum;
}

} // namespace quillon
