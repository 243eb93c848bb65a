#pragma once
#include <filesystem>
#include <string>

// When a file was last written; the earliest date for one that is missing. Its server is asked, as
// what is remembered of a shared folder may be a second old.
std::filesystem::file_time_type LastWritten(const std::filesystem::path& file);

// A file as this program last read or wrote it. Taken at opening and at saving, it tells whether
// somebody else has put another one in its place, whose work a save would remove.
class FileStamp {
public:
    FileStamp() = default; // of no file, which is never replaced
    explicit FileStamp(std::filesystem::path file);
    FileStamp(std::filesystem::path file, std::string state); // as an earlier run has kept it
    const std::string& State() const { return state; }

    bool IsReplaced(const std::filesystem::path& target) const;       // false for any other file
    static std::string Question(const std::filesystem::path& target); // whether to save anyway

private:
    std::filesystem::path file;
    std::string state; // when it was written, and its size
};
