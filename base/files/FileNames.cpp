#include "FileNames.h"
#include "CodePageText.h"

namespace fs = std::filesystem;

fs::path BackupFileName(const fs::path& file) {
    static constexpr struct {
        const char *from, *to;
    } kChains[] = {
        {".pon", ".~on"}, {".~on", ".#on"}, {".po7", ".~o7"}, {".~o7", ".#o7"}, {".bak", ".ba2"}};
    const std::string extension = LowerCase(file.extension().string());
    fs::path backup = file;
    for (const auto& chain : kChains)
        if (extension == chain.from) return backup.replace_extension(chain.to);
    return backup.replace_extension(".bak");
}

uint64_t GetFileSize64(const fs::path& file) {
    std::error_code problem;
    const auto size = fs::file_size(file, problem);
    return problem ? 0 : size;
}

int CountFilesInFolder(const fs::path& folder) {
    std::error_code problem;
    int count = 0;
    for (fs::directory_iterator at(folder, problem), end; !problem && at != end;
         at.increment(problem)) {
        std::error_code unreadable;
        if (!at->is_directory(unreadable)) ++count;
    }
    return count;
}
