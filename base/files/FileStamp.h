#pragma once
#include <cstdint>
#include <filesystem>
#include <string>

// A file as this program last read or wrote it. Taken at opening and at saving, it tells whether
// somebody else has put another one in its place, whose work a save would remove.
class FileStamp {
public:
    FileStamp() = default; // of no file, which is never replaced
    explicit FileStamp(std::filesystem::path file);

    bool IsReplaced(const std::filesystem::path& target) const;       // false for any other file
    static std::string Question(const std::filesystem::path& target); // whether to save anyway

private:
    std::filesystem::path file;
    std::filesystem::file_time_type written;
    std::uintmax_t size = 0;
};
