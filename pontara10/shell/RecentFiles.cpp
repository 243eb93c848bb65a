#include "RecentFiles.h"
#include "CodePageText.h"
#include <algorithm>

namespace {
constexpr const char* kSection = "Files60";
std::string KeyOf(int position) {
    return "RecentFile" + std::to_string(position);
}
} // namespace

std::vector<std::string> ReadRecentFiles(const IniFile& settings) {
    std::vector<std::string> files;
    for (int position = 1; position <= kRecentFiles; ++position) {
        std::string file = settings.ReadString(kSection, KeyOf(position));
        if (!file.empty()) files.push_back(std::move(file));
    }
    return files;
}

void PutOnTopOfRecentFiles(IniFile& settings, const std::string& file) {
    if (file.empty()) return;
    std::vector<std::string> files = ReadRecentFiles(settings); // without gaps, so none can double an entry
    std::erase_if(files, [&file](const std::string& other) { return SameText(other, file); });
    files.insert(files.begin(), file);
    files.resize(kRecentFiles);
    IniFile::Batch batch(settings);
    for (int position = 1; position <= kRecentFiles; ++position)
        settings.WriteString(kSection, KeyOf(position), files[static_cast<std::size_t>(position - 1)]);
}
