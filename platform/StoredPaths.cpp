#include "StoredPaths.h"
#include "CodePageText.h"
#include "IniFile.h"
#include "SpreadsheetCells.h"
#include <algorithm>
#include <functional>
#include <numeric>
#include <QString>

namespace fs = std::filesystem;

namespace {

constexpr std::string_view kWay = "/./"; // behind it stands the way from the settings' folder

bool Exists(const fs::path& path) {
    std::error_code ignored;
    return !path.empty() && fs::exists(path, ignored);
}

std::string InCapitals(const fs::path& name) {
    return QString::fromStdString(name.string()).toUpper().toStdString();
}

bool Matches(const std::string& name, const std::string& pattern) {
    const std::size_t star = pattern.find('*');
    if (star == std::string::npos) return name == pattern;
    return name.size() >= pattern.size() - 1 && name.starts_with(pattern.substr(0, star)) &&
           name.ends_with(pattern.substr(star + 1));
}

// What a folder has of a name or pattern, in any case
std::vector<fs::path> EntriesOf(const fs::path& folder, const fs::path& mask) {
    const std::string pattern = InCapitals(mask);
    std::vector<fs::path> entries;
    std::error_code problem;
    fs::directory_iterator entry(folder.empty() ? "." : folder, problem);
    for (; !problem && entry != fs::directory_iterator(); entry.increment(problem))
        if (const fs::path name = entry->path().filename(); Matches(InCapitals(name), pattern))
            entries.push_back(folder / name);
    return entries;
}

// The path as the disk spells it. Empty when nothing is there, or nothing that a pattern matches.
fs::path OnDisk(const fs::path& path) {
    if (Exists(path)) return path;
    fs::path found = path.root_path();
    for (const fs::path& part : path.relative_path()) {
        if (part.empty()) continue;
        if (part == ".." || Exists(found / part)) {
            found /= part;
            continue;
        }
        const std::vector<fs::path> alike = EntriesOf(found, part);
        if (alike.empty()) return {};
        found = part.string().find('*') == std::string::npos ? alike.front() : found / part;
    }
    return found;
}

// What a stored path may mean, the likeliest first
struct Places {
    fs::path folder; // of the settings
    fs::path own;    // on the way from there; empty when none is told
    fs::path chosen;

    Places(std::string_view stored, const fs::path& ofSettings) : folder(ofSettings) {
        std::string text = PathAsWritten(stored).string();
        if (text.find('\\') != std::string::npos && !Exists(folder / text))
            std::ranges::replace(text, '\\', '/');
        if (text.size() > 1 && text[1] == ':') text.erase(0, text.find_last_of("/:") + 1);
        if (const std::size_t way = text.find(kWay); way != std::string::npos)
            own = (folder / text.substr(way + kWay.size())).lexically_normal();
        chosen = (folder / text).lexically_normal();
    }

    // which may be yet to be written
    fs::path Meant() const {
        for (const fs::path& place : {own, chosen})
            if (const fs::path found = OnDisk(place); !found.empty()) return found;
        return Exists(own.parent_path()) ? own : chosen;
    }

    // The longest end of the chosen path that leads to a file from the settings' folder: both may
    // have been moved before a way was told. Empty when none does.
    fs::path Moved() const {
        for (auto part = chosen.begin(); part != chosen.end(); ++part) {
            const fs::path place =
                std::accumulate(part, chosen.end(), folder, std::divides<fs::path>());
            const fs::path found = Exists(place.parent_path()) ? OnDisk(place) : fs::path();
            if (!found.empty()) return found;
        }
        return {};
    }
};

} // namespace

std::string StoredPath(const fs::path& file, const fs::path& folder) {
    std::string path = file.string();
    const fs::path from = folder.lexically_normal(); // a terminal may have called it "../Elm"
    const std::string way = file.lexically_normal().lexically_relative(from).string();
    if (path.find(kWay) == std::string::npos && !way.empty() && !way.starts_with("../.."))
        path = from.string() + std::string(kWay) + way;
    const std::string text = FromDisplay(path);
    return PathAsWritten(text) == path ? text : path;
}

fs::path PathAsWritten(std::string_view stored) {
    const std::string text(stored);
    return InCodePage(text) == text ? ToDisplay(text) : text; // the page changes only UTF-8
}

fs::path ResolveStoredPath(std::string_view stored, const fs::path& folder) {
    if (Trim(stored).empty()) return {};
    const Places places(stored, folder);
    for (const fs::path& place : {places.own, places.chosen})
        if (const fs::path found = OnDisk(place); !found.empty()) return found;
    return places.Moved();
}

fs::path PlaceOfStored(std::string_view stored, const fs::path& folder) {
    const Places places(stored, folder);
    const fs::path meant = places.Meant();
    if (!OnDisk(meant).empty() || Exists(places.chosen.parent_path())) return meant;
    const fs::path moved = places.Moved();
    return moved.empty() ? meant : moved;
}

void RetellPaths(IniFile& settings, const std::vector<std::string>& sections,
                 const fs::path& former) {
    const fs::path folder = settings.FileName().parent_path();
    IniFile::Batch batch(settings);
    for (const std::string& section : sections)
        for (const std::string& key : settings.ReadSection(section)) {
            // headers and comments may look like paths
            if (key.find("File") == std::string::npos && key != "VolDir") continue;
            const std::string text = settings.ReadString(section, key);
            if (!text.starts_with('/')) continue;
            if (folder == former && text.find(kWay) != std::string::npos) continue;
            const Places places(text, former);
            // What lies elsewhere isn't looked for: its server may be away.
            const bool isElsewhere =
                StoredPath(places.chosen, folder).find(kWay) == std::string::npos &&
                OnDisk(places.own).empty();
            const fs::path meant = isElsewhere ? places.chosen : places.Meant();
            if (isElsewhere || Exists(meant.parent_path()))
                settings.WriteString(section, key, StoredPath(meant, folder));
        }
}

std::vector<fs::path> FilesMatching(const fs::path& mask) {
    std::vector<fs::path> files = EntriesOf(mask.parent_path(), mask.filename());
    std::erase_if(files, [](const fs::path& file) {
        std::error_code ignored;
        return file.filename().string().starts_with('.') || !fs::is_regular_file(file, ignored);
    });
    // without its ending, or "V230517 (conflicted copy).CSV" would come before "V230517.CSV"
    std::ranges::sort(files, {}, [](const fs::path& file) {
        return std::pair(InCapitals(file.stem()), file.filename().string());
    });
    return files;
}
