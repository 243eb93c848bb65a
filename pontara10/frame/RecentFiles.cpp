#include "RecentFiles.h"
#include "RecentFileList.h"
#include <QString>

static RecentFileList ListIn(IniFile& settings, const char* section) {
    return {settings, section, "RecentFile", kRecentFiles};
}

std::vector<std::string> ReadRecentFiles(IniFile& settings, const char* section) {
    return ListIn(settings, section).Files();
}

void PutOnTopOfRecentFiles(IniFile& settings, const std::string& file, const char* section) {
    if (!file.empty()) ListIn(settings, section).PutOnTop(file);
}

std::string ShortenedPath(const std::string& file, int limit) {
    constexpr int kHead = 9;
    const QString path = QString::fromStdString(file);
    return path.size() <= limit
               ? file
               : (path.left(kHead) + "..." + path.right(limit - kHead)).toStdString();
}
