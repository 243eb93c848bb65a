#include "Folders.h"
#include "SafeFileWriter.h"
#include <algorithm>
#include <map>
#include <QStandardPaths>

namespace fs = std::filesystem;

namespace {

constexpr const char* kSuiteFolder = "Kestrova";

fs::path Standard(QStandardPaths::StandardLocation location) {
    return QStandardPaths::writableLocation(location).toStdString();
}

bool MakeFolder(const fs::path& folder) {
    std::error_code ignored;
    return fs::is_directory(folder, ignored) || fs::create_directory(folder, ignored);
}

fs::path& OtherProgramFolder() {
    static fs::path folder;
    return folder;
}

bool Exists(const fs::path& path) {
    std::error_code ignored;
    return !path.empty() && fs::exists(path, ignored);
}

// `former` is what the copy began as, so that a change can be told from an older version.
void Follow(const fs::path& shipped, const fs::path& copy, const fs::path& former) {
    const std::string content = ReadWholeFile(shipped), present = ReadWholeFile(copy);
    const bool isChanged = Exists(copy) && present != content && present != ReadWholeFile(former);
    if (isChanged || (present == content && ReadWholeFile(former) == content)) return;
    std::error_code ignored;
    fs::create_directories(copy.parent_path(), ignored);
    fs::create_directories(former.parent_path(), ignored);
    if (ReplaceFile(copy, content).empty()) ReplaceFile(former, content);
}

// The copy is the user's, however the original is protected, and nobody finds half of it.
void TakeOver(const fs::path& original, const fs::path& copy) {
    const fs::path half = copy.string() + ".half";
    std::error_code problem, ignored;
    fs::create_directories(copy.parent_path(), ignored);
    fs::copy(original, half, fs::copy_options::recursive, problem);
    if (!problem) fs::permissions(half, fs::perms::owner_write, fs::perm_options::add, problem);
    if (!problem) fs::rename(half, copy, problem);
    if (problem) fs::remove_all(half, ignored);
}

} // namespace

fs::path GetSpecialFolderPath(int folder) {
    switch (folder) {
    case sfDocuments: return Standard(QStandardPaths::DocumentsLocation);
    case sfDesktop: return Standard(QStandardPaths::DesktopLocation);
    case sfAppData:
    case sfLocalAppData: return Standard(QStandardPaths::GenericDataLocation);
    case sfCommonAppData: return "/var/lib";
    case sfPictures: return Standard(QStandardPaths::PicturesLocation);
    case sfProfile: return Standard(QStandardPaths::HomeLocation);
    default: return {};
    }
}

fs::path GetDefaultDocumentsFolder() {
    for (const int base : {sfDocuments, sfProfile}) {
        const fs::path folder = GetSpecialFolderPath(base) / kSuiteFolder;
        if (MakeFolder(folder)) return folder;
    }
    return {};
}

fs::path ProgramFolder() {
    if (!OtherProgramFolder().empty()) return OtherProgramFolder();
    std::error_code ignored;
    return fs::read_symlink("/proc/self/exe", ignored).parent_path();
}

void SetProgramFolder(fs::path folder) {
    OtherProgramFolder() = std::move(folder);
}

fs::path SuiteDataFolder() {
    return GetSpecialFolderPath(sfAppData) / kSuiteFolder;
}

fs::path ProgramDataPath(std::string_view name) {
    const fs::path own = SuiteDataFolder() / name;
    if (!Exists(own)) TakeOver(ProgramFolder() / name, own);
    return own;
}

bool IsSample(const fs::path& file) {
    std::error_code ignored;
    return !file.empty() &&
           fs::equivalent(file.parent_path(), ProgramFolder() / "Sample Files", ignored);
}

fs::path OwnCopy(const fs::path& shipped) {
    const fs::path name = shipped.filename(), own = SuiteDataFolder() / name,
                   former = SuiteDataFolder() / ".shipped" / name;
    std::error_code ignored;
    if (fs::is_directory(shipped, ignored)) {
        fs::create_directories(own, ignored);
        for (const fs::directory_entry& file : fs::directory_iterator(shipped, ignored))
            if (file.is_regular_file(ignored))
                Follow(file.path(), own / file.path().filename(), former / file.path().filename());
    } else if (Exists(shipped)) {
        Follow(shipped, own, former);
    }
    return Exists(own) ? own : shipped;
}

IniFile& Settings(const std::string& name) {
    static std::map<std::string, IniFile> files;
    const fs::path folder = Standard(QStandardPaths::GenericConfigLocation) / kSuiteFolder;
    return files.try_emplace(name, folder / name).first->second;
}
