#include "FileStamp.h"
#include "CodePageText.h"
#include <chrono>
#include <fcntl.h>
#include <sys/stat.h>

using namespace std::chrono;
namespace fs = std::filesystem;

fs::file_time_type LastWritten(const fs::path& file) {
    struct statx facts {};
    if (::statx(AT_FDCWD, file.c_str(), AT_STATX_FORCE_SYNC, STATX_MTIME, &facts) != 0)
        return fs::file_time_type::min();
    const auto date = seconds(facts.stx_mtime.tv_sec) + nanoseconds(facts.stx_mtime.tv_nsec);
    return file_clock::from_sys(sys_time<nanoseconds>(date));
}

static std::string StateOf(const fs::path& file) {
    const auto written = LastWritten(file);
    std::error_code missing;
    return written == fs::file_time_type::min()
               ? "none"
               : std::to_string(written.time_since_epoch().count()) + " " +
                     std::to_string(fs::file_size(file, missing));
}

FileStamp::FileStamp(fs::path stamped) : file(std::move(stamped)), state(StateOf(file)) {}

FileStamp::FileStamp(fs::path stamped, std::string kept)
    : file(std::move(stamped)), state(std::move(kept)) {}

bool FileStamp::IsReplaced(const fs::path& target) const {
    std::error_code missing;
    return !file.empty() && target == file && fs::exists(file, missing) && StateOf(file) != state;
}

std::string FileStamp::Question(const fs::path& target) {
    return "File '" + FromDisplay(target.string()) +
           "' has been changed by another window or program since it was opened here.\n"
           "Saving replaces those changes. Do you want to save anyway?";
}
