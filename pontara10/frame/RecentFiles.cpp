#include "RecentFiles.h"
#include "CodePageText.h"
#include <algorithm>
#include <QString>

namespace {
std::string KeyOf(int position) {
    return "RecentFile" + std::to_string(position);
}
} // namespace

std::vector<std::string> ReadRecentFiles(const IniFile& settings, const char* section) {
    std::vector<std::string> files;
    for (int position = 1; position <= kRecentFiles; ++position) {
        std::string file = settings.ReadString(section, KeyOf(position));
        if (!file.empty()) files.push_back(std::move(file));
    }
    return files;
}

void PutOnTopOfRecentFiles(IniFile& settings, const std::string& file, const char* section) {
    if (file.empty()) return;
    std::vector<std::string> files = ReadRecentFiles(settings, section); // without gaps, so none can double an entry
    std::erase_if(files, [&file](const std::string& other) { return SameText(other, file); });
    files.insert(files.begin(), file);
    files.resize(kRecentFiles);
    IniFile::Batch batch(settings);
    for (int position = 1; position <= kRecentFiles; ++position)
        settings.WriteString(section, KeyOf(position), files[static_cast<std::size_t>(position - 1)]);
}

std::string ShortenedPath(const std::string& file, int limit) {
    constexpr int kHead = 9;
    const QString path = QString::fromStdString(file);
    return path.size() <= limit ? file : (path.left(kHead) + "..." + path.right(limit - kHead)).toStdString();
}
