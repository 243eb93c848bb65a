#include "DataFilePlaces.h"
#include "CodePageText.h"
#include "IniFile.h"
#include "PonNetworkUnit.h"
#include "Prompts.h"
#include <algorithm>

namespace fs = std::filesystem;

namespace {

std::string InFolder(const std::string& folder, const std::string& name) {
    return folder.empty() || folder.ends_with('/') || folder.ends_with('\\') ? folder + name
                                                                             : folder + '/' + name;
}

bool Matches(const std::string& name, const std::string& pattern) {
    const std::size_t star = pattern.find('*');
    if (star == std::string::npos) return name == pattern;
    return name.size() >= pattern.size() - 1 && name.starts_with(pattern.substr(0, star)) &&
           name.ends_with(pattern.substr(star + 1));
}

} // namespace

fs::path DataFilePath(const TCNetwork& net, const std::string& stored) {
    std::string text = ToDisplay(stored);
    std::ranges::replace(text, '\\', '/');
    const fs::path folder = net.NetworkFileName.parent_path();
    const bool onDrive = text.size() > 1 && text[1] == ':';
    fs::path path = folder / (onDrive ? fs::path(text).filename() : fs::path(text));
    std::error_code ignored;
    // of another machine or a former place: what came along lies beside the network
    if (const fs::path beside = folder / path.filename();
        !fs::exists(path.parent_path(), ignored) && !FilesMatching(beside).empty())
        path = beside;
    if (fs::exists(path, ignored) || text.find('*') != std::string::npos) return path;
    const std::vector<fs::path> alike = FilesMatching(path);
    return alike.empty() ? path : alike.front();
}

std::vector<fs::path> FilesMatching(const fs::path& mask) {
    const std::string pattern = UpperCase(mask.filename().string());
    std::vector<fs::path> files;
    std::error_code problem, ignored;
    fs::directory_iterator entry(mask.has_parent_path() ? mask.parent_path() : ".", problem);
    for (; !problem && entry != fs::directory_iterator(); entry.increment(problem)) {
        const std::string name = entry->path().filename().string();
        if (!name.starts_with('.') && Matches(UpperCase(name), pattern) &&
            entry->is_regular_file(ignored))
            files.push_back(mask.parent_path() / name);
    }
    // without its ending, or "V230517 (conflicted copy).CSV" would come before "V230517.CSV"
    std::ranges::sort(files, {}, [](const fs::path& file) {
        return std::pair(UpperCase(file.stem().string()), file.filename().string());
    });
    return files;
}

std::vector<fs::path> VolumeFiles(const fs::path& fileOrMask, TVolumeStyle style) {
    return kVolumeStyles[style].pattern ? FilesMatching(fileOrMask) : std::vector{fileOrMask};
}

std::string ReadVolumeDataPath(const IniFile& settings, const std::string& section,
                               TVolumeStyle style) {
    if (const char* pattern = kVolumeStyles[style].pattern)
        return InFolder(settings.ReadString(section, "VolDir"), pattern);
    fs::path file = settings.ReadString(section, "VolFile", "VOLUME.CSV");
    if (!SameText(file.extension().string(), ".CSV")) file.replace_extension(".CSV");
    return file.string();
}

void WriteVolumeDataPath(IniFile& settings, const std::string& section, TVolumeStyle style,
                         const std::string& path) {
    if (kVolumeStyles[style].pattern)
        settings.WriteString(section, "VolDir", path.substr(0, path.find_last_of("/\\") + 1));
    else
        settings.WriteString(section, "VolFile", path);
}

bool BrowseVolumeDataPath(const TCNetwork& net, std::string& path, TVolumeStyle style) {
    const fs::path current = DataFilePath(net, path);
    std::error_code ignored;
    const fs::path start =
        (fs::is_directory(current.parent_path(), ignored) ? current : net.NetworkFileName)
            .parent_path();
    if (const char* pattern = kVolumeStyles[style].pattern) {
        const auto folder = Prompts().ChooseFolder("Select Folder for Volume Data", start);
        if (folder) path = InFolder(FromDisplay(folder->string()), pattern);
        return folder.has_value();
    }
    FilePrompt prompt{.caption = "Select File for Volume Data",
                      .folder = start,
                      .name = current.filename(),
                      .filters = {{"Comma Separated (*.csv)", {"*.csv"}}},
                      .defaultExtension = "csv",
                      .keepsContent = true,
                      .isPlainText = true};
    const auto file = Prompts().SaveFile(prompt);
    if (file) path = FromDisplay(file->string());
    return file.has_value();
}
