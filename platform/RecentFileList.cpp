#include "RecentFileList.h"
#include "CodePageText.h"

std::vector<std::string> RecentFileList::Files() const {
    std::vector<std::string> files;
    for (int position = 1; position <= length; ++position) {
        std::string file = settings.ReadString(section, prefix + std::to_string(position));
        if (!file.empty()) files.push_back(std::move(file));
    }
    return files;
}

std::vector<std::string> RecentFileList::Without(const std::string& file) const {
    std::vector<std::string> files = Files();
    std::erase_if(files, [&file](const std::string& other) { return SameText(other, file); });
    return files;
}

void RecentFileList::PutOnTop(const std::string& file) {
    if (file.empty()) return;
    std::vector<std::string> files = Without(file);
    files.insert(files.begin(), file);
    Write(std::move(files));
}

void RecentFileList::Remove(const std::string& file) {
    Write(Without(file));
}

void RecentFileList::Write(std::vector<std::string> files) {
    files.resize(length);
    IniFile::Batch batch(settings);
    for (int i = 0; i < length; ++i)
        settings.WriteString(section, prefix + std::to_string(i + 1), files[i]);
}
