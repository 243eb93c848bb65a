#include "DataFilePlaces.h"
#include "CodePageText.h"
#include "IniFile.h"
#include "PonNetworkUnit.h"
#include "Prompts.h"
#include "StoredPaths.h"

namespace fs = std::filesystem;

namespace {

std::string InFolder(const std::string& folder, const std::string& name) {
    return folder.empty() || folder.ends_with('/') || folder.ends_with('\\') ? folder + name
                                                                             : folder + '/' + name;
}

} // namespace

fs::path DataFilePath(const TCNetwork& net, const std::string& stored) {
    return PlaceOfStored(stored, net.NetworkFileName.parent_path());
}

std::string StoredDataFile(const TCNetwork& net, const fs::path& file) {
    return StoredPath(file, net.NetworkFileName.parent_path());
}

std::string ShownDataFile(const TCNetwork& net, const std::string& stored) {
    const bool isNameAlone = stored.find_first_of("/\\") == std::string::npos;
    return isNameAlone ? ToDisplay(stored) : DataFilePath(net, stored).string();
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
        if (folder) path = StoredDataFile(net, *folder / pattern);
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
    if (file) path = StoredDataFile(net, *file);
    return file.has_value();
}
