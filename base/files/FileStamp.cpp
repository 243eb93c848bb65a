#include "FileStamp.h"
#include "CodePageText.h"

namespace fs = std::filesystem;

FileStamp::FileStamp(fs::path stamped) : file(std::move(stamped)) {
    std::error_code missing;
    written = fs::last_write_time(file, missing);
    size = fs::file_size(file, missing);
}

bool FileStamp::IsReplaced(const fs::path& target) const {
    std::error_code missing;
    if (file.empty() || target != file || !fs::exists(file, missing)) return false;
    const FileStamp now(file);
    return now.written != written || now.size != size;
}

std::string FileStamp::Question(const fs::path& target) {
    return "File '" + FromDisplay(target.string()) +
           "' has been changed by another window or program since it was opened here.\n"
           "Saving replaces those changes. Do you want to save anyway?";
}
