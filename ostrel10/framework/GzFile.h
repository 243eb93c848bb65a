#pragma once
#include <filesystem>
#include <string>
#include <string_view>

namespace ostrel {

// A whole gzip file at once. A file that is not compressed is read as it stands.
class GzFile {
public:
    static constexpr size_t kLargestText = size_t{512} << 20;

    // EFileOpenError when it can't be opened; EInOutError when it is damaged, cut short or unpacks
    // to more than kLargestText.
    static std::string Read(const std::filesystem::path& file);
    static bool IsPacked(const std::filesystem::path& file); // else it is no gzip file
    // Empty on success; else the reason, and the old file stands.
    static std::string Write(const std::filesystem::path& file, std::string_view text);
};

} // namespace ostrel
