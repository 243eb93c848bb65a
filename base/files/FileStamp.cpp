#include "FileStamp.h"
#include "CodePageText.h"

namespace fs = std::filesystem;

static std::string StateOf(const fs::path& file) {
    std::error_code missing;
    const auto written = fs::last_write_time(file, missing).time_since_epoch().count();
    return missing ? "none"
                   : std::to_string(written) + " " + std::to_string(fs::file_size(file, missing));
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
