#pragma once
#include "DataSum.h"
#include "SimNames.h"
#include <cstddef>
#include <filesystem>
#include <string>

namespace quillon {

std::string TenthsToClockStr(int32_t time); // "7:30 am"

// Sums that tie a recorded run to what it was made from
DataSum CheckSumBytes(const void* data, std::size_t count);
DataSum FileDateCheckSum(const std::filesystem::path& file); // its last change as packed date and
                                                             // time; all bits set for none
// 8 and that of every file that matches
DataSum FilesDateCheckSum(const std::filesystem::path& mask);
uint16_t SettingsCheckSum(std::string_view settings); // never 0

} // namespace quillon
